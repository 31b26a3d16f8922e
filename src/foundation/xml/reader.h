// Reads a whole XML document and gives access to its elements.
#pragma once

#include "foundation/file_path.h"
#include "foundation/xml/element.h"
#include "foundation/xml/node.h"

#include <memory>
#include <memory_resource>
#include <string>
#include <string_view>

struct _xmlDoc;
struct _xmlNode;

// A "DOCTYPE". The program writes none; drawings of other programs have harmless ones.
enum class DocumentType { Allowed, Refused };

class CVX_XmlReader {
public:
    explicit CVX_XmlReader(DocumentType type = DocumentType::Allowed) : type_(type) {}
    CVX_XmlReader(const CVX_XmlReader&) = delete;
    CVX_XmlReader& operator=(const CVX_XmlReader&) = delete;

    // False when the document is not well formed.
    bool Open(const CVX_FilePath& path);
    bool OpenMemory(std::string_view data);
    bool OpenOwn(std::string text); // what the program has just written, without texts between its elements

    CVX_XmlElement GetRoot() const; // none before a document was opened

private:
    struct Free {
        void operator()(_xmlDoc* document) const;
    };
    template<class Read>
    bool Parse(Read read, bool shortens = true);

    DocumentType type_;
    std::pmr::monotonic_buffer_resource attributes_; // of all elements
    std::unique_ptr<_xmlDoc, Free> document_;
    std::string own_text_;
    const _xmlNode* own_root_ = nullptr;
};
