// Reads XML from one start tag to the next: for a look at the first elements of a large document, or for a document of
// a stranger, since it takes little more memory than its longest tag.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CVX_FilePath;
struct XML_ParserStruct;

struct CVX_XmlSaxElement {
    std::string name;
    const char** attributes = nullptr; // names and values in turn, then null; gone with the next element
    bool ended = false;

    bool IsNamed(const char* other) const { return name == other; }
    const char* FindAttribute(const char* attribute) const; // null when there is none
    std::optional<std::string> GetBase64Attribute() const;  // what the attribute "data" holds
};

class CVX_XmlReaderSAX {
public:
    CVX_XmlReaderSAX() = default;
    ~CVX_XmlReaderSAX() { Close(); }
    CVX_XmlReaderSAX(const CVX_XmlReaderSAX&) = delete;
    CVX_XmlReaderSAX& operator=(const CVX_XmlReaderSAX&) = delete;

    bool Open(const CVX_FilePath& path);
    bool OpenMemory(std::string_view text); // the caller keeps the text; a DOCTYPE ends the document
    // Null at the end and at the first error. An element stays until the first start tag behind its end.
    CVX_XmlSaxElement* NextElement();
    bool Close();

    size_t GetDepth() const { return elements_.size(); } // of the last element; 1 for the root
    bool IsWhole() const;                                // the document has ended, and without an error

private:
    bool Start(FILE* file);
    static void OnStart(void* reader, const char* name, const char** attributes);
    static void OnEnd(void* reader, const char* name);

    XML_ParserStruct* parser_ = nullptr;
    FILE* file_ = nullptr;
    std::vector<std::unique_ptr<CVX_XmlSaxElement>> elements_; // the open ones, then those that have just ended
    CVX_XmlSaxElement* current_ = nullptr;
};
