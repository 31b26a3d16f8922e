/*
 * Collects markup and converted values as UTF-8 and passes them on to a file, or keeps them in
 * memory. Open starts a document, the value methods all end in AppendRaw, and Close adds the end
 * and commits the file. AppendRaw holds text back until there is enough for one larger write, so
 * the file lags behind the calls before Close. Without an open file the text just grows, and Close
 * leaves it there for GetDocument. Calls outside Open and Close add nothing.
 */
#include "foundation/xml/writer.h"

#include "foundation/color.h"
#include "foundation/encodings/base64_codec.h"
#include "foundation/xml/escape.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace {

constexpr size_t flush_size = 64 * 1024;

// Six significant digits, as "%g" writes them, for numbers that need no exponent: the bulk of every document, and
// several times faster than the general way. Null for all other numbers.
char* WriteCommonNumber(double value, char* out)
{
    constexpr double powers[] = {1e0, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9};
    double size = std::fabs(value);
    // Written so that NaN fails too. Below 1e-4 nine decimals would no longer give six digits, and
    // from 999999 on rounding can reach a million, which needs an exponent. Zero also goes the
    // general way.
    if (!(size >= 1e-4 && size < 999999))
        return nullptr;
    // Finds the decimals that bring six digits before the point: 3.14159265 gets 5 and becomes
    // 314159.265, 0.05 gets 7 and becomes 500000.
    int decimals = 5;
    while (size >= powers[6 - decimals] && decimals > 0)
        decimals--;
    while (decimals < 9 && size * powers[decimals] < 1e5)
        decimals++;

    // The product and what its rounding lost are together exact, so that halves round as the exact value says.
    double scaled = size * powers[decimals];
    double lost = std::fma(size, powers[decimals], -scaled);
    double whole = std::floor(scaled);
    double above_half = scaled - whole - 0.5;
    auto digits = static_cast<uint32_t>(whole);
    // An exact half goes to the even neighbour: 100000.5 gives 100000, 100001.5 gives 100002.
    if (above_half > 0 || (above_half == 0 && (lost > 0 || (lost == 0 && digits % 2 == 1))))
        digits++;
    // This also takes care of a carry into a seventh digit: 99999.97 rounds to 1000000 with one
    // decimal and ends as 100000 with none.
    for (; decimals > 0 && digits % 10 == 0; decimals--)
        digits /= 10;

    if (std::signbit(value))
        *out++ = '-';
    char text[16];
    char* end = std::to_chars(text, text + sizeof text, digits).ptr;
    auto count = static_cast<int>(end - text);
    // 0.05 is by now the digit 5 with 2 decimals, so one zero is filled in before it.
    if (count <= decimals) {
        *out++ = '0';
        *out++ = '.';
        out = std::fill_n(out, decimals - count, '0');
        return std::copy(text, end, out);
    }
    out = std::copy(text, end - decimals, out);
    if (decimals > 0)
        *out++ = '.';
    return std::copy(end - decimals, end, out);
}

} // namespace

bool CVX_XmlWriter::Open(const CVX_FilePath& path, const CVX_XmlWriterOptions& options, bool overwrite)
{
    Discard();
    if ((!overwrite && path.Exists()) || !file_.Open(path.GetPath()))
        return false;
    if (options.brief)
        file_.SkipFlush();
    document_path_ = path;
    Start(options);
    return true;
}

void CVX_XmlWriter::Start(const CVX_XmlWriterOptions& options)
{
    options_ = options;
    // AppendRaw drops what comes while the writer isn't open, so this must precede the header.
    open_ = true;
    text_.clear();
    if (options.header)
        AppendRaw(options.declaration ? "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n"
                                      : "<xml version=\"1.0\" encoding=\"UTF-8\">\n");
}

bool CVX_XmlWriter::Close()
{
    if (!open_)
        return false;
    // Ends the element that Start has put around the document, and must come before open_ is
    // cleared.
    AppendRaw(options_.header && !options_.declaration ? "\n</xml>\n" : "\n");
    open_ = false;
    if (!file_.IsOpen())
        return true;
    file_.Write(text_);
    text_.clear();
    return file_.Commit();
}

void CVX_XmlWriter::Discard()
{
    open_ = false;
    text_.clear();
    file_.Discard();
}

CVX_XmlWriter& CVX_XmlWriter::AppendRaw(std::string_view utf8)
{
    if (!open_)
        return *this;
    if (text_.size() + utf8.size() < flush_size || !file_.IsOpen()) {
        text_ += utf8;
        return *this;
    }
    // The waiting text goes first to keep the order. The new piece follows without being copied
    // into text_.
    file_.Write(text_);
    file_.Write(utf8);
    text_.clear();
    return *this;
}

void CVX_XmlWriter::StartElement(const wchar_t* name, bool self_closing)
{
    AppendRaw("<").AppendText(name).AppendRaw(self_closing ? " />\n" : " ");
}

CVX_XmlWriter& CVX_XmlWriter::AppendText(const wchar_t* text)
{
    return AppendRaw(ToUtf8(text ? text : L""));
}

CVX_XmlWriter& CVX_XmlWriter::AppendInt64(int64_t value)
{
    char text[24];
    return AppendRaw({text, std::to_chars(text, text + sizeof text, value).ptr});
}

CVX_XmlWriter& CVX_XmlWriter::AppendDouble(double value)
{
    char text[40];
    // Minus zero would lose its sign as an integer. The limit keeps infinity out, and the cast
    // within the range of int64_t.
    if (options_.exact && value == std::trunc(value) && std::fabs(value) < 1e15 && !(value == 0 && std::signbit(value)))
        return AppendInt64(static_cast<int64_t>(value)); // several times as fast
    if (options_.exact)
        return AppendRaw({text, std::to_chars(text, text + sizeof text, value).ptr});
    if (char* end = WriteCommonNumber(value, text))
        return AppendRaw({text, end});
    char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::general, 6).ptr;
    // Exponents have three digits.
    if (end - text > 4 && end[-4] == 'e') {
        // 1e+20 becomes 1e+020: the last two digits move one place to the right and a zero fills
        // the gap. In 1e+100 the sign stands at end[-4], so it stays as it is.
        end = std::copy_backward(end - 2, end, end + 1) + 2;
        end[-3] = '0';
    }
    return AppendRaw({text, end});
}

void CVX_XmlWriter::WriteColor(const CVX_VornColor& color)
{
    if (options_.exact) {
        // The value of ColorMode is the index, so the order here must follow that of the
        // enumeration.
        constexpr std::string_view Modes[] = {"cmyk", "rgb", "rgb-hsv", "rgb-gray"};
        AppendRaw(Modes[static_cast<size_t>(color.mode)]);
        const bool is_inks = color.mode == ColorMode::Cmyk;
        for (const double value : {is_inks ? color.cyan : color.red, is_inks ? color.magenta : color.green,
                                   is_inks ? color.yellow : color.blue})
            AppendRaw(";").AppendDouble(value);
        if (is_inks)
            AppendRaw(";").AppendDouble(color.black);
        return;
    }
    if (color.mode == ColorMode::Cmyk)
        AppendText(Format(L"cmyk;%.4f;%.4f;%.4f;%.4f", color.cyan, color.magenta, color.yellow, color.black).c_str());
    else
        AppendText(Format(L"rgb;%.4f;%.4f;%.4f", color.red, color.green, color.blue).c_str());
}

void CVX_XmlWriter::WriteText(const wchar_t* text)
{
    WriteBufferText(text ? text : L"");
}

void CVX_XmlWriter::WriteBufferText(std::wstring_view text)
{
    const auto is_plain = [](wchar_t character) {
        return (character >= L'a' && character <= L'z') || (character >= L'A' && character <= L'Z');
    };
    // These letters need no escaping and are single bytes in UTF-8, so both conversions are
    // skipped. The limit is the size of the array.
    if (text.size() <= 16 && std::ranges::all_of(text, is_plain)) { // most are words, or empty
        std::array<char, 16> word;
        std::ranges::copy(text, word.begin());
        AppendRaw({word.data(), text.size()});
        return;
    }
    WriteEscaped(ToUtf8(text), true);
}

void CVX_XmlWriter::WritePath(const CVX_FilePath& path)
{
    if (!options_.relative_paths || document_path_.IsEmpty())
        return WriteBufferText(path.GetPath());
    std::wstring relative = MakeRelativePath(document_path_, path);
    if (relative.find(L'\\') != relative.npos) // in a name it would come back as a folder's end
        return WriteBufferText(path.GetPath());
    if (!relative.starts_with(L'/')) // documents name files beside them with backslashes
        std::replace(relative.begin(), relative.end(), L'/', L'\\');
    WriteBufferText(relative);
}

void CVX_XmlWriter::WriteEscaped(std::string_view utf8, bool keep)
{
    std::string escaped;
    escaped.reserve(utf8.size() + utf8.size() / 8);
    AppendEscaped(escaped, utf8, "\t\n\r");
    if (keep) {
        AppendRaw(escaped);
        return;
    }
    std::string plain;
    // The escaping came first, so that the ampersands of the references added here aren't escaped
    // again.
    for (wchar_t character : FromUtf8(escaped)) {
        if (character < 0x80)
            plain += static_cast<char>(character);
        else
            AppendReference(plain, character);
    }
    AppendRaw(plain);
}

int CVX_XmlWriter::WriteBase64(const void* bytes, int size)
{
    if (!bytes)
        return 0;
    // A multiple of three leaves padding to the last piece, so that the pieces join into one valid
    // text. 49152 bytes give 65536 characters, which is flush_size: a full piece goes straight to
    // an open file.
    constexpr size_t piece = 3 << 14; // whole groups
    size_t written = 0;
    for (std::string_view rest(static_cast<const char*>(bytes), size); !rest.empty();) {
        const std::string text = CVX_Base64Codec::Encode(rest.substr(0, piece));
        AppendRaw(text);
        written += text.size();
        rest.remove_prefix(std::min(piece, rest.size()));
    }
    return static_cast<int>(written);
}

bool CVX_XmlWriterMemory::Open(const CVX_XmlWriterOptions& options)
{
    text_.reserve(2000); // for most objects
    Start(options);
    return true;
}
