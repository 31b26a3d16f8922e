#include "foundation/xml/reader.h"

#include "platform/system/files.h"

#include <climits>
#include <fcntl.h>
#include <libxml/SAX2.h>
#include <libxml/parser.h>
#include <libxml/parserInternals.h>
#include <string>
#include <string_view>
#include <unistd.h>
#include <unordered_map>

namespace {

constexpr int options = XML_PARSE_NOERROR | XML_PARSE_NOWARNING | XML_PARSE_HUGE | XML_PARSE_COMPACT;

// What XML_PARSE_HUGE leaves unlimited, but a hostile file must not use: text that entities multiply, and elements
// nested so deep that whoever walks them runs out of stack.
constexpr uint64_t most_entity_text = 1'000'000;
constexpr size_t most_default_namespace_text = 1000; // every element gets a copy
constexpr int deepest_entity = 40;
constexpr int deepest_element = 1000;

// The library's start and end, once in the life of the process: its end must not meet a document that is being read.
void StartLibrary()
{
    static const struct Library {
        Library() { xmlInitParser(); }
        ~Library() { xmlCleanupParser(); }
    } library;
}

void Refuse(xmlParserCtxtPtr context)
{
    xmlStopParser(context);
    context->wellFormed = 0;
}

std::string_view View(const xmlChar* text)
{
    return text ? reinterpret_cast<const char*>(text) : "";
}

// How long the texts of a document's entities are once the entities in them are replaced.
class EntityLengths {
public:
    explicit EntityLengths(xmlDocPtr document) : document_(document) {}

    // At most a little above most_entity_text; more for entities that contain themselves.
    uint64_t Of(const xmlChar* name, int depth = 0)
    {
        if (depth > deepest_entity)
            return most_entity_text + 1;
        auto known = lengths_.find(View(name));
        if (known != lengths_.end())
            return known->second;
        const xmlEntity* entity = xmlGetDocEntity(document_, name);
        if (!entity || entity->etype == XML_INTERNAL_PREDEFINED_ENTITY)
            return 1;
        std::string_view text = View(entity->content);
        uint64_t length = text.size();
        for (size_t start = text.find('&'); start != text.npos && length <= most_entity_text;) {
            size_t end = text.find(';', start);
            if (end == text.npos)
                break;
            std::string inner(text.substr(start + 1, end - start - 1));
            length += Of(reinterpret_cast<const xmlChar*>(inner.c_str()), depth + 1);
            start = text.find('&', end);
        }
        return lengths_[View(entity->name)] = length;
    }

private:
    xmlDocPtr document_;
    std::unordered_map<std::string_view, uint64_t> lengths_;
};

size_t SizeOfDefaultNamespace(const xmlNode& declaration)
{
    if (declaration.type != XML_ATTRIBUTE_DECL)
        return 0;
    const auto& attribute = reinterpret_cast<const xmlAttribute&>(declaration);
    const bool is_namespace = View(attribute.prefix) == "xmlns" || View(attribute.name) == "xmlns";
    return is_namespace ? sizeof(xmlNs) + View(attribute.name).size() + View(attribute.defaultValue).size() : 0;
}

void RefuseDocumentType(void* user_data, const xmlChar*, const xmlChar*, const xmlChar*)
{
    Refuse(static_cast<xmlParserCtxtPtr>(user_data));
}

// Called when all declarations were read and no element yet.
void OnDeclarationsEnd(void* user_data, const xmlChar* name, const xmlChar* public_id, const xmlChar* system_id)
{
    auto* context = static_cast<xmlParserCtxtPtr>(user_data);
    if (context->myDoc && context->myDoc->intSubset) {
        EntityLengths lengths(context->myDoc);
        size_t namespace_text = 0;
        for (const xmlNode* node = context->myDoc->intSubset->children; node; node = node->next) {
            namespace_text += SizeOfDefaultNamespace(*node);
            if (namespace_text > most_default_namespace_text ||
                (node->type == XML_ENTITY_DECL && lengths.Of(node->name) > most_entity_text))
                return Refuse(context);
        }
    }
    xmlSAX2ExternalSubset(context, name, public_id, system_id);
}

xmlEntityPtr OnParameterEntity(void* user_data, const xmlChar* name)
{
    auto* context = static_cast<xmlParserCtxtPtr>(user_data);
    xmlEntityPtr entity = xmlSAX2GetParameterEntity(context, name);
    auto* text_so_far = static_cast<uint64_t*>(context->_private);
    *text_so_far += entity ? entity->length + 1 : 0;
    if (*text_so_far <= most_entity_text)
        return entity;
    Refuse(context);
    return nullptr;
}

void OnStart(void* user_data, const xmlChar* name, const xmlChar* prefix, const xmlChar* uri, int namespace_count,
             const xmlChar** namespaces, int attribute_count, int default_count, const xmlChar** attributes)
{
    auto* context = static_cast<xmlParserCtxtPtr>(user_data);
    if (context->nodeNr >= deepest_element)
        return Refuse(context);
    xmlSAX2StartElementNs(context, name, prefix, uri, namespace_count, namespaces, attribute_count, default_count,
                          attributes);
}

uint64_t EntityTextIn(const xmlNode* siblings, EntityLengths& lengths)
{
    uint64_t total = 0;
    for (; siblings; siblings = siblings->next) {
        if (siblings->type == XML_ENTITY_REF_NODE)
            total += lengths.Of(siblings->name);
    }
    return total;
}

// Whether the whole document, with every entity replaced, keeps to the limit.
bool UsesEntitiesSparingly(xmlDocPtr document)
{
    if (!document->intSubset || !document->intSubset->entities)
        return true;
    EntityLengths lengths(document);
    uint64_t total = 0;
    const xmlNode* node = xmlDocGetRootElement(document);
    while (node && total <= most_entity_text) {
        if (node->type == XML_ELEMENT_NODE) {
            total += EntityTextIn(node->children, lengths);
            for (const xmlAttr* attribute = node->properties; attribute; attribute = attribute->next)
                total += EntityTextIn(attribute->children, lengths);
            if (node->children) {
                node = node->children;
                continue;
            }
        }
        while (node && !node->next)
            node = node->parent;
        if (node)
            node = node->next;
    }
    return total <= most_entity_text;
}

// `read` gets a parser context and returns the document or null.
template<class Read>
xmlDocPtr Parse(DocumentType type, Read read)
{
    StartLibrary();
    xmlParserCtxtPtr context = xmlNewParserCtxt();
    if (!context)
        return nullptr;
    uint64_t parameter_text = 0;
    context->_private = &parameter_text;
    if (type == DocumentType::Refused)
        context->sax->internalSubset = RefuseDocumentType;
    context->sax->externalSubset = OnDeclarationsEnd;
    context->sax->getParameterEntity = OnParameterEntity;
    context->sax->startElementNs = OnStart;
    xmlDocPtr document = read(context);
    xmlFreeParserCtxt(context);
    return document;
}

} // namespace

void CVX_XmlReader::Free::operator()(xmlDoc* document) const
{
    xmlFreeDoc(document);
}

bool CVX_XmlReader::Open(const CVX_FilePath& path)
{
    document_.reset();
    path_ = path;
    int file = open(NativePath(path.GetPath()).c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return false;
    // The library's own reading of files reports errors to the terminal.
    auto read_file = [](void* source, char* buffer, int size) {
        return static_cast<int>(read(*static_cast<int*>(source), buffer, size));
    };
    auto close_file = [](void* source) { return close(*static_cast<int*>(source)); };
    return Keep(Parse(type_, [&](auto* context) {
        return xmlCtxtReadIO(context, read_file, close_file, &file, nullptr, nullptr, options);
    }));
}

bool CVX_XmlReader::OpenMemory(std::string_view data)
{
    document_.reset();
    path_ = CVX_FilePath();
    if (data.size() > INT_MAX)
        return false;
    return Keep(Parse(type_, [&](auto* context) {
        return xmlCtxtReadMemory(context, data.data(), static_cast<int>(data.size()), nullptr, nullptr, options);
    }));
}

bool CVX_XmlReader::Keep(xmlDoc* document)
{
    document_.reset(document);
    if (document && !(xmlDocGetRootElement(document) && UsesEntitiesSparingly(document)))
        document_.reset();
    return document_ != nullptr;
}

CVX_XmlElement CVX_XmlReader::GetRoot() const
{
    return document_ ? CVX_XmlElement(xmlDocGetRootElement(document_.get()), &path_) : CVX_XmlElement();
}
