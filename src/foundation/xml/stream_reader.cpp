/*
 * Turns expat's callbacks into a pull interface: NextElement feeds growing chunks of the file to
 * the parser until a start tag arrives. OnStart records the element and suspends the parser, so
 * that the attributes still point into expat's memory while the caller looks at them. The next
 * call resumes there before more is read. OnEnd marks an element as ended, and the following start
 * tag removes it, which keeps it usable behind its end tag and makes the size of the stack the
 * depth.
 */
#include "foundation/xml/stream_reader.h"

#include "foundation/encodings/base64_codec.h"
#include "foundation/file_path.h"
#include "platform/system/files.h"

#include <algorithm>
#include <cstring>
#include <expat.h>

namespace {

constexpr int smallest_chunk = 1024;
constexpr int largest_chunk = 64 << 20;
constexpr size_t deepest_element = 1000;

} // namespace

const char* CVX_XmlSaxElement::FindAttribute(const char* attribute) const
{
    for (const char** pair = attributes; pair && *pair; pair += 2) {
        if (std::strcmp(pair[0], attribute) == 0)
            return pair[1];
    }
    return nullptr;
}

std::optional<std::string> CVX_XmlSaxElement::GetBase64Attribute() const
{
    const char* text = FindAttribute("data");
    std::string bytes = text ? CVX_Base64Codec::Decode(text) : "";
    if (bytes.empty())
        return std::nullopt;
    return bytes;
}

bool CVX_XmlReaderSAX::Open(const CVX_FilePath& path)
{
    return Start(std::fopen(NativePath(path.GetPath()).c_str(), "re"));
}

bool CVX_XmlReaderSAX::OpenMemory(std::string_view text)
{
    if (text.empty() || !Start(fmemopen(const_cast<char*>(text.data()), text.size(), "r")))
        return false;
    // Start has made a new parser, so the handler has to be set behind it. A stop that can't be
    // resumed makes NextElement return null.
    XML_SetStartDoctypeDeclHandler(parser_, [](void* reader, const char*, const char*, const char*, int) {
        XML_StopParser(static_cast<CVX_XmlReaderSAX*>(reader)->parser_, XML_FALSE);
    });
    return true;
}

bool CVX_XmlReaderSAX::Start(FILE* file)
{
    Close();
    file_ = file;
    if (!file_)
        return false;
    std::setvbuf(file_, nullptr, _IONBF, 0);
    parser_ = XML_ParserCreate(nullptr);
    if (!parser_) {
        Close();
        return false;
    }
    XML_SetUserData(parser_, this);
    XML_SetElementHandler(parser_, OnStart, OnEnd);
    return true;
}

CVX_XmlSaxElement* CVX_XmlReaderSAX::NextElement()
{
    current_ = nullptr;
    int chunk_size = smallest_chunk;
    while (parser_ && !current_) {
        XML_ParsingStatus status;
        XML_GetParsingStatus(parser_, &status);
        if (status.parsing == XML_FINISHED)
            return nullptr;
        // Several start tags may lie in one chunk: the rest of it must be parsed before
        // XML_GetBuffer gives room for more.
        if (status.parsing == XML_SUSPENDED) {
            if (XML_ResumeParser(parser_) == XML_STATUS_ERROR)
                return nullptr;
            continue;
        }
        void* chunk = XML_GetBuffer(parser_, chunk_size);
        if (!chunk)
            return nullptr;
        size_t size = std::fread(chunk, 1, chunk_size, file_);
        if (std::ferror(file_) || XML_ParseBuffer(parser_, static_cast<int>(size), size == 0) == XML_STATUS_ERROR)
            return nullptr;
        // A tag that isn't complete yet is parsed from its start again with each chunk: with a picture in an attribute,
        // equal chunks would take minutes.
        chunk_size = std::min(chunk_size * 2, largest_chunk);
    }
    return current_;
}

bool CVX_XmlReaderSAX::IsWhole() const
{
    // Zero stands for a parser that has not begun. XML_FINISHED is also the state after an error,
    // hence the look at the error code.
    XML_ParsingStatus status = {};
    if (parser_)
        XML_GetParsingStatus(parser_, &status);
    return status.parsing == XML_FINISHED && XML_GetErrorCode(parser_) == XML_ERROR_NONE;
}

void CVX_XmlReaderSAX::OnStart(void* reader, const char* name, const char** attributes)
{
    auto& self = *static_cast<CVX_XmlReaderSAX*>(reader);
    // With b closed inside a, the start of c removes b and leaves a, so c has depth 2.
    while (!self.elements_.empty() && self.elements_.back()->ended)
        self.elements_.pop_back();
    if (self.elements_.size() >= deepest_element) {
        XML_StopParser(self.parser_, XML_FALSE);
        return;
    }
    self.elements_.push_back(std::make_unique<CVX_XmlSaxElement>(CVX_XmlSaxElement{name, attributes}));
    self.current_ = self.elements_.back().get();
    XML_StopParser(self.parser_, XML_TRUE);
}

void CVX_XmlReaderSAX::OnEnd(void* reader, const char*)
{
    auto& elements = static_cast<CVX_XmlReaderSAX*>(reader)->elements_;
    // Ended elements lie above the open ones, so the first open one from the top is what this tag
    // closes.
    auto open = std::find_if(elements.rbegin(), elements.rend(), [](const auto& element) { return !element->ended; });
    if (open != elements.rend())
        (*open)->ended = true;
}

bool CVX_XmlReaderSAX::Close()
{
    if (parser_)
        XML_ParserFree(parser_);
    if (file_)
        std::fclose(file_);
    parser_ = nullptr;
    file_ = nullptr;
    elements_.clear();
    current_ = nullptr;
    return true;
}
