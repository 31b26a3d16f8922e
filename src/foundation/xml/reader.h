// Reads a whole XML document and gives access to its elements.
#pragma once

#include "foundation/file_path.h"
#include "foundation/xml/element.h"
#include "foundation/xml/node.h"

#include <memory>
#include <string_view>

struct _xmlDoc;

class CVX_XmlReader {
public:
    CVX_XmlReader() = default;
    CVX_XmlReader(const CVX_XmlReader&) = delete;
    CVX_XmlReader& operator=(const CVX_XmlReader&) = delete;

    // False when the document is not well formed.
    bool Open(const CVX_FilePath& path);
    bool OpenMemory(std::string_view data);

    CVX_XmlElement GetRoot() const; // none before a document was opened
    bool DeclaresEntities() const;

private:
    struct Free {
        void operator()(_xmlDoc* document) const;
    };
    bool Keep(_xmlDoc* document);

    std::unique_ptr<_xmlDoc, Free> document_;
    CVX_FilePath path_;
};
