/*
 * Opens a PDF with PoDoFo and answers questions about its objects without letting an exception
 * out. The constructor of Document reads the whole file, parses it, flattens the page tree into
 * pages and notes the layers that are hidden at first. From then on callers go from Value to
 * Value, each a pointer into the objects that Document owns, so none may be used after it is gone.
 * Input passes through GuardedInput, which limits nesting, and unpacked data through
 * LimitedOutput, which limits size.
 */
#include "formats/pdf/reader/document.h"

#include "formats/pdf/reader/content_scanner.h"
#include "formats/pdf/reader/printed_file.h"
#include "formats/postscript/filters.h"
#include "foundation/file_path.h"
#include "platform/system/files.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <openssl/crypto.h>
#include <openssl/provider.h>
#include <podofo/podofo.h>
#include <set>

using namespace PoDoFo;

namespace vxpdf {

namespace {

constexpr size_t LongestStream = 256 << 20; // a few kilobytes can unpack to any size
constexpr size_t MostFilters = 16;
constexpr int DeepestPageTree = 256;
constexpr intptr_t MostStack = 256 << 10; // in bytes, for the library
constexpr uint64_t LongestFile = 1 << 30;

// Collects what a filter chain writes. When a filter fails halfway, the bytes written before
// remain, and Value::Stream hands them out.
class LimitedOutput : public PdfOutputStream {
public:
    pdf_long Write(const char* data, pdf_long size) override
    {
        if (bytes.size() + size > LongestStream) {
            // Emptied so that Value::Stream doesn't take the first part of an oversized stream for
            // the sound part of a damaged one.
            bytes.clear();
            PODOFO_RAISE_ERROR(ePdfError_OutOfMemory);
        }
        bytes.append(data, size);
        return size;
    }
    void Close() override {}

    std::string bytes;
};

// Each filter calls the next. By itself the library would take a picture's bits for parameters of its filter, and
// refuse black and white ones.
void Unpack(const PdfObject& owner, const PdfStream& stream, LimitedOutput& output)
{
    const TVecFilters filters = PdfFilterFactory::CreateFilterList(&owner);
    if (filters.size() > MostFilters)
        PODOFO_RAISE_ERROR(ePdfError_UnsupportedFilter);
    if (filters.empty())
        return stream.GetCopy(&output);
    const PdfDictionary& entries = owner.GetDictionary();
    const std::unique_ptr<PdfOutputStream> decoder(
        PdfFilterFactory::CreateDecodeStream(filters, &output, entries.HasKey("DecodeParms") ? &entries : nullptr));
    stream.GetCopy(decoder.get());
    // Filters may still hold back their last bytes; closing makes them pass these on to the
    // output.
    decoder->Close();
}

intptr_t GetStackPlace()
{
    // The address of a frame is enough to tell how far the stack has grown between two calls.
    return reinterpret_cast<intptr_t>(__builtin_frame_address(0));
}

// The library reads arrays and dictionaries by recursion, without a limit. Its input ends before the stack does.
class GuardedInput : public PdfInputDevice {
public:
    explicit GuardedInput(std::string_view bytes) : PdfInputDevice(bytes.data(), bytes.size()) {}

    int Look() const override
    {
        // The tokenizer peeks at its input through this method, so deep nesting is noticed while
        // it is being read. The distance has no sign because objects are also read later on,
        // perhaps from a shallower frame than the one that made the input.
        if (std::abs(GetStackPlace() - start_) > MostStack)
            PODOFO_RAISE_ERROR(ePdfError_ValueOutOfRange);
        return PdfInputDevice::Look();
    }

private:
    const intptr_t start_ = GetStackPlace();
};

// While it opens a file, the library unpacks the streams that hold its objects and their table to any size, and reads
// them from an input of its own. They are tried within the limits first.
class TriedStream : public PdfMemStream {
public:
    using PdfMemStream::PdfMemStream;

private:
    void EndAppendImpl() override
    {
        PdfMemStream::EndAppendImpl();
        // The output is thrown away at the end. What counts is that unpacking or reading raises an
        // error here when it goes past a limit.
        LimitedOutput output;
        Unpack(*m_pParent, *this, output);

        const PdfDictionary& entries = m_pParent->GetDictionary();
        const PdfRefCountedInputDevice input(new GuardedInput(output.bytes));
        const PdfRefCountedBuffer buffer(4096);
        PdfTokenizer table(input, buffer);
        // A stream of objects starts with N pairs of object number and offset, and offsets count
        // from First. With First at 10, the pair "6 20" puts object 6 at byte 30. Streams without
        // N are only unpacked.
        for (pdf_int64 count = entries.GetKeyAsLong("N", 0); count > 0; --count) {
            table.GetNextNumber();
            const uint64_t offset = table.GetNextNumber();
            const std::streamoff next = input.Device()->Tell();
            // The sum is unsigned, so that huge numbers from the file wrap instead of overflowing
            // a signed type.
            input.Device()->Seek(static_cast<std::streamoff>(offset + entries.GetKeyAsLong("First", 0)));
            PdfVariant object;
            PdfTokenizer(input, buffer).GetNextVariant(object, nullptr);
            // Reading the last object may hit the end of the input. That state has to be cleared
            // before going back to the next pair in the table.
            input.Device()->Clear();
            input.Device()->Seek(next);
        }
    }
};

struct TriedStreams : PdfVecObjects::StreamFactory {
    PdfStream* CreateStream(PdfObject* parent) override { return new TriedStream(parent); }
};

// Pictures in the content may use short names, for keys as well as values. A name that isn't in
// the table comes back as it is.
PdfName WriteOut(const PdfName& name)
{
    static const std::map<std::string_view, const char*> names = {{"BPC", "BitsPerComponent"},
                                                                  {"CS", "ColorSpace"},
                                                                  {"D", "Decode"},
                                                                  {"DP", "DecodeParms"},
                                                                  {"F", "Filter"},
                                                                  {"H", "Height"},
                                                                  {"IM", "ImageMask"},
                                                                  {"W", "Width"},
                                                                  {"G", "DeviceGray"},
                                                                  {"RGB", "DeviceRGB"},
                                                                  {"CMYK", "DeviceCMYK"},
                                                                  {"I", "Indexed"},
                                                                  {"AHx", "ASCIIHexDecode"},
                                                                  {"A85", "ASCII85Decode"},
                                                                  {"LZW", "LZWDecode"},
                                                                  {"Fl", "FlateDecode"},
                                                                  {"RL", "RunLengthDecode"},
                                                                  {"CCF", "CCITTFaxDecode"},
                                                                  {"DCT", "DCTDecode"}};
    const auto found = names.find(name.GetName());
    return found == names.end() ? name : PdfName(found->second);
}

// Rewrites names at every level, so "/CS [/I /RGB 1 <00FF>]" becomes "/ColorSpace [/Indexed
// /DeviceRGB 1 <00FF>]". It recurses as deep as the value nests, which GuardedInput has limited
// when the entries were read.
PdfVariant WriteOut(const PdfVariant& value)
{
    if (value.IsName())
        return WriteOut(value.GetName());
    if (value.IsArray()) {
        PdfArray array;
        for (const PdfObject& element : value.GetArray())
            array.push_back(WriteOut(static_cast<const PdfVariant&>(element)));
        return array;
    }
    if (!value.IsDictionary())
        return value;
    PdfDictionary dictionary;
    for (const auto& [key, entry] : value.GetDictionary().GetKeys())
        dictionary.AddKey(WriteOut(key), WriteOut(static_cast<const PdfVariant&>(*entry)));
    return dictionary;
}

// Appends the pages below a node in reading order. The page is passed by value: each node
// overwrites the entries it has itself and hands the copy to its kids, so siblings don't affect
// each other.
void CollectPages(Value node, Page page, int depth, std::set<const void*>& seen, std::vector<Page>& pages)
{
    if (!node.IsDictionary() || depth > DeepestPageTree)
        return;
    if (const Value resources = node["Resources"])
        page.resources = resources;
    if (const Value box = node["MediaBox"])
        page.media_box = box;
    if (const Value box = node["CropBox"])
        page.crop_box = box;
    if (const Value rotation = node["Rotate"])
        page.rotation = rotation;
    const Value kids = node["Kids"];
    // A node without kids is a page unless it says that it is a Pages node, which is then simply
    // empty. Contents are read only here, as they aren't inherited.
    if (!kids && node["Type"].Name() != "Pages") {
        page.contents = node["Contents"];
        pages.push_back(page);
    } else if (seen.insert(kids.Identity()).second) {
        // Each array of kids is walked once, which ends cycles and keeps a shared branch from
        // multiplying the pages.
        for (size_t i = 0; i < kids.Size(); ++i)
            CollectPages(kids.At(i), page, depth + 1, seen, pages);
    }
}

// Layers are told apart by the address of their object, which is the same through whatever
// reference they are reached.
std::set<const void*> FindHiddenLayers(const Value& properties)
{
    const Value at_first = properties["D"];
    std::set<const void*> hidden;
    const auto hide = [&](const Value& layers, bool hides) {
        for (size_t i = 0; i < layers.Size(); ++i)
            hides ? void(hidden.insert(layers.At(i).Identity())) : void(hidden.erase(layers.At(i).Identity()));
    };
    // The order matters: the base state comes first, then the exceptions to it. A layer listed
    // under both ON and OFF ends up hidden.
    if (at_first["BaseState"].Name() == "OFF")
        hide(properties["OCGs"], true);
    hide(at_first["ON"], false);
    hide(at_first["OFF"], true);
    return hidden;
}

// Undoes the filters with the program's own decoders, in the order in which they are listed. The
// output of each step is the input of the next, and a step that gives nothing ends the chain.
std::optional<std::string> UnpackHere(const Value& stream, const Value& filter, size_t count)
{
    std::optional<std::string> bytes = stream.RawStream();
    const Value all = stream["DecodeParms"];
    for (size_t i = 0; bytes && i < std::min(count, MostFilters); ++i) {
        // An array has parameters for each filter by position; a single dictionary serves
        // whichever filter there is.
        const Value parameters = all.IsArray() ? all.At(i) : all;
        postscript::FilterStep step = postscript::FilterNamed((filter.IsArray() ? filter.At(i) : filter).Name());
        step.predictor = parameters["Predictor"].Integer(1);
        // Both numbers come from the file, so they are brought into a range before the decoder
        // computes with them. Missing ones get the defaults of the format.
        step.colors = std::clamp(parameters["Colors"].Integer(1), 1, 32);
        step.bits = std::clamp(parameters["BitsPerComponent"].Integer(8), 1, 16);
        step.columns = parameters["Columns"].Integer(1);
        bytes = postscript::Decode(step, *bytes, LongestStream);
    }
    return bytes;
}

} // namespace

// Objects are parsed when they are first asked for their type.
Value::Value(const PdfVecObjects* objects, const PdfObject* object) : objects_(objects)
{
    try {
        // A reference may lead to another one. A chain that goes in a circle is still a reference
        // after the last step and so counts as missing.
        for (int step = 0; object && object->IsReference() && step < DeepestNesting; ++step)
            object = objects->GetObject(object->GetReference());
        if (object && !object->IsNull() && !object->IsReference())
            object_ = object;
    } catch (...) {
        object_ = nullptr;
    }
}

std::optional<double> Value::Number() const
{
    if (object_ && object_->IsNumber())
        return static_cast<double>(object_->GetNumber());
    if (object_ && object_->IsReal() && std::isfinite(object_->GetReal()))
        return object_->GetReal();
    return std::nullopt;
}

int Value::Integer(int otherwise) const
{
    // The bounds lie within int, so the cast is defined for any number: 3e9 becomes 2000000000.
    // Fractions are cut off, 2.7 giving 2.
    return static_cast<int>(std::clamp(Number().value_or(otherwise), -2e9, 2e9));
}

bool Value::IsTrue() const
{
    return object_ && object_->IsBool() && object_->GetBool();
}

std::string Value::Name() const
{
    return object_ && object_->IsName() ? object_->GetName().GetName() : "";
}

std::string Value::String() const
{
    if (!object_ || !(object_->IsString() || object_->IsHexString()) || !object_->GetString().IsValid())
        return {};
    const PdfString& text = object_->GetString();
    // The library takes these two bytes for a byte order mark, also in a palette.
    return (text.IsUnicode() ? "\xFE\xFF" : "") + std::string(text.GetString(), text.GetLength());
}

bool Value::IsArray() const
{
    return object_ && object_->IsArray();
}

size_t Value::Size() const
{
    return IsArray() ? object_->GetArray().size() : 0;
}

Value Value::At(size_t index) const
{
    // An index past the end gives an empty Value, also for what is no array, so callers needn't
    // check first.
    return index < Size() ? Value(objects_, &object_->GetArray()[index]) : Value();
}

std::vector<double> Value::Numbers() const
{
    std::vector<double> numbers(Size());
    for (size_t i = 0; i < numbers.size(); ++i)
        numbers[i] = At(i).Number().value_or(0);
    return numbers;
}

CVX_Matrix3x3 Value::Matrix() const
{
    const std::vector<double> m = Numbers();
    // The six numbers fill the first two columns row by row, and the third column is 0, 0, 1.
    return m.size() == 6 ? CVX_Matrix3x3{m[0], m[1], 0, m[2], m[3], 0, m[4], m[5], 1} : CVX_Matrix3x3();
}

bool Value::IsDictionary() const
{
    return object_ && object_->IsDictionary();
}

Value Value::operator[](const std::string& key) const
{
    // A missing key gives an empty Value, which can be asked for a key again. That is why lookups
    // can be chained without checks in between.
    return IsDictionary() ? Value(objects_, object_->GetDictionary().GetKey(PdfName(key))) : Value();
}

std::optional<std::string> Value::Stream() const
{
    const Value filter = (*this)["Filter"], parameters = (*this)["DecodeParms"];
    // One filter may stand as a name, several as an array. A single one that needs the program's
    // own decoder sends the whole chain there.
    const size_t count = filter.IsArray() ? filter.Size() : filter ? 1 : 0;
    for (size_t i = 0; i < count; ++i) {
        // The library ends where an LZW code stands for one that is only being made, and at samples of odd bits.
        const std::string name = (filter.IsArray() ? filter.At(i) : filter).Name();
        const int bits = (parameters.IsArray() ? parameters.At(i) : parameters)["BitsPerComponent"].Integer(8);
        if (name == "LZWDecode" || (name == "FlateDecode" && bits != 8))
            return UnpackHere(*this, filter, count);
    }
    LimitedOutput output;
    try {
        if (!IsDictionary() || !object_->HasStream())
            return std::nullopt;
        // An empty stream skips the filters and gives an empty string, unlike an object that has
        // no stream, which gives nullopt.
        if (object_->GetStream()->GetLength() > 0)
            Unpack(*object_, *object_->GetStream(), output);
    } catch (...) {
        // Something was unpacked before the fault, so it is returned below; only a stream that
        // yielded nothing counts as failed.
        if (output.bytes.empty())
            return std::nullopt;
    }
    return std::move(output.bytes);
}

std::string Value::RawStream() const
{
    LimitedOutput output;
    try {
        if (IsDictionary() && object_->HasStream() && object_->GetStream()->GetLength() > 0)
            object_->GetStream()->GetCopy(&output);
    } catch (...) {
        // Unlike Stream, this keeps no part of what was read before a fault.
        return {};
    }
    return std::move(output.bytes);
}

// Files that are only protected against changes open without a password. Their ciphers are so old that the crypto
// library keeps them apart from the others.
void LoadOldCiphers()
{
    static OSSL_PROVIDER *usual = nullptr, *old = nullptr;
    [[maybe_unused]] static const bool loaded = [] {
        // Loading any provider by hand stops OpenSSL from loading its default one by itself, so
        // both are named. The static initializer runs this once per process, however many
        // documents are opened.
        usual = OSSL_PROVIDER_load(nullptr, "default");
        old = OSSL_PROVIDER_load(nullptr, "legacy");
        return OPENSSL_atexit([] {
            OSSL_PROVIDER_unload(old);
            OSSL_PROVIDER_unload(usual);
        });
    }();
}

struct Document::Parsed {
    // Declared before the parser, which gets its address and so has to be destroyed first.
    PdfVecObjects objects;
    PdfParser parser{&objects}; // keeps the key of an encrypted file
};

Document::Document(const CVX_FilePath& file)
{
    [[maybe_unused]] static const bool is_quiet = (PdfError::EnableDebug(false), PdfError::EnableLogging(false), true);
    auto bytes = IsRegularFile(file.GetPath()) ? ReadWholeFile(file.GetPath(), LongestFile) : std::nullopt;
    if (!bytes || bytes->empty())
        return;
    // An empty result means that the bytes hold no such PDF, and they are then parsed as they are.
    if (std::string printed = TakePdfFromPostscript(*bytes); !printed.empty())
        bytes = std::move(printed);
    try {
        // Has to come before parsing, since that is when the key of an encrypted file is worked
        // out.
        LoadOldCiphers();
        static TriedStreams tried;
        parsed_ = std::make_unique<Parsed>();
        PdfVecObjects& objects = parsed_->objects;
        objects.SetAutoDelete(true);
        objects.SetStreamFactory(&tried);
        parsed_->parser.ParseFile(PdfRefCountedInputDevice(new GuardedInput(*bytes)), true);
        // Only the streams read while the file opens are tried in advance. Later ones meet the
        // limits when Stream or RawStream is called, so unpacking them here too would be wasted
        // work.
        objects.SetStreamFactory(nullptr);
        std::set<const void*> seen;
        const Value root = Value(&objects, parsed_->parser.GetTrailer())["Root"];
        CollectPages(root["Pages"], {}, 0, seen, pages);
        hidden_layers_ = FindHiddenLayers(root["OCProperties"]);
    } catch (const PdfError& error) {
        // Tells a file that is locked from one that is broken; both end up without pages.
        is_locked =
            error.GetError() == ePdfError_InvalidPassword || error.GetError() == ePdfError_InvalidEncryptionDict;
        pages.clear();
    } catch (...) {
        pages.clear();
    }
}

Document::~Document() = default;

// Of several, as a rule one that is shown is enough.
bool Document::IsHidden(const Value& layer) const
{
    if (!layer)
        return false;
    const Value several = layer["OCGs"];
    // The entry may also name a single layer, or be missing when the value given is itself a
    // layer.
    if (!several.IsArray())
        return hidden_layers_.contains((several ? several : layer).Identity());
    size_t hidden = 0;
    for (size_t i = 0; i < several.Size(); ++i)
        hidden += hidden_layers_.contains(several.At(i).Identity());
    // With one of three layers hidden, the content is still shown, unless the policy AllOn wants
    // all three visible. An empty list hides nothing.
    return hidden > 0 && (hidden == several.Size() || layer["P"].Name() == "AllOn");
}

// Turns the picture into an ordinary object with a stream, so that callers can treat it like one
// from the resources. Each call adds another object. It needs a document that was opened, as
// parsed_ is not set otherwise.
Value Document::AddPicture(const InlinePicture& picture)
{
    try {
        // The entries stand bare between BI and ID; with these brackets the tokenizer reads them
        // as one dictionary.
        const std::string text = "<<" + std::string(picture.entries) + ">>";
        PdfVariant entries;
        PdfTokenizer(PdfRefCountedInputDevice(new GuardedInput(text)), PdfRefCountedBuffer(4096))
            .GetNextVariant(entries, nullptr);
        PdfObject& object = *parsed_->objects.CreateObject(WriteOut(entries));
        PdfMemoryInputStream data(picture.data.data(), static_cast<pdf_long>(picture.data.size()));
        // The data goes in as it is, still packed. The Filter entry, by now under its long name,
        // tells Stream how to unpack it.
        object.GetStream()->SetRawData(&data, static_cast<pdf_long>(picture.data.size()));
        return Value(&parsed_->objects, &object);
    } catch (...) {
        return {};
    }
}

} // namespace vxpdf
