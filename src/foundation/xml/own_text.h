// The program's own texts, as CVX_XmlWriter makes them, read several times as fast as the library reads any XML.
#pragma once

#include <memory_resource>
#include <string>

struct _xmlNode;

// Elements and attributes alone: texts between them are passed over, a document type is refused. The nodes and their
// attributes lie in `memory` and in `text`, which is changed. None when it isn't well formed.
const _xmlNode* ParseOwnText(std::string& text, std::pmr::memory_resource& memory);
