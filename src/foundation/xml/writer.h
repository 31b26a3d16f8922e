// Writes XML as a stream: the caller writes the markup, the writer the values in it.
#pragma once

#include "foundation/file_path.h"
#include "platform/system/files.h"

#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>

struct CVX_VornColor;

struct CVX_XmlWriterOptions {
    bool relative_paths = false; // to the document's folder
    bool declaration = false;    // the header is an XML declaration, not an element "xml" around the document
    bool header = false;
    bool exact = false; // numbers and colors come back to the last bit, which takes more room
    bool brief = false; // the file is of no use after a crash, and is written much quicker
};

// Into a file, which takes the place of an old one when Close succeeds.
class CVX_XmlWriter {
public:
    CVX_XmlWriter() = default;
    virtual ~CVX_XmlWriter() = default; // without a Close, as Discard: half a document replaces nothing
    CVX_XmlWriter(const CVX_XmlWriter&) = delete;
    CVX_XmlWriter& operator=(const CVX_XmlWriter&) = delete;

    bool Open(const CVX_FilePath& path, const CVX_XmlWriterOptions& options, bool overwrite);
    bool Close();   // false after any failed write; the old file is then still there
    void Discard(); // gives the document up

    // Markup, as it is
    void StartElement(const wchar_t* name, bool self_closing);
    CVX_XmlWriter& AppendRaw(std::string_view utf8);
    CVX_XmlWriter& AppendText(const wchar_t* text);

    // Values
    CVX_XmlWriter& AppendBool(bool value) { return AppendRaw(value ? "true" : "false"); }
    CVX_XmlWriter& AppendInt(int32_t value) { return AppendInt64(value); }
    CVX_XmlWriter& AppendUInt(uint32_t value) { return AppendInt64(value); }
    CVX_XmlWriter& AppendULong(uint32_t value) { return AppendInt64(value); }
    CVX_XmlWriter& AppendInt64(int64_t value);
    CVX_XmlWriter& AppendDouble(double value); // six significant digits, unless exact
    CVX_XmlWriter& AppendFloat(float value) { return AppendDouble(value); }
    void WriteColor(const CVX_VornColor& color);
    bool IsExact() const { return options_.exact; }

    // Texts, escaped so that they come back as they were, but for control characters that XML can't hold
    void WriteText(const wchar_t* text);
    void WriteBufferText(std::wstring_view text);
    void WritePath(const CVX_FilePath& path);
    void WriteEscaped(std::string_view utf8, bool keep); // `keep`: characters beyond ASCII stay, else references

    // Bytes, as Base64 in one line. The number of characters written.
    int WriteBase64(const void* bytes, int size);

protected:
    void Start(const CVX_XmlWriterOptions& options);

    // Leaves no copy of a document in freed memory.
    template<class T>
    struct WipingAllocator : std::allocator<T> {
        void deallocate(T* memory, size_t count)
        {
            explicit_bzero(memory, count * sizeof(T));
            std::allocator<T>::deallocate(memory, count);
        }
    };
    std::basic_string<char, std::char_traits<char>, WipingAllocator<char>> text_; // what is not in the file yet

private:
    bool open_ = false;
    FileReplacement file_;
    CVX_FilePath document_path_;
    CVX_XmlWriterOptions options_;
};

// Into memory, for documents that are processed further. Their paths stay absolute.
class CVX_XmlWriterMemory : public CVX_XmlWriter {
public:
    bool Open(const CVX_XmlWriterOptions& options);
    std::string_view GetDocument() const { return text_; }
};
