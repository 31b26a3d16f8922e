#include "foundation/xml/reader.h"

#include "foundation/xml/long_values.h"
#include "foundation/xml/own_text.h"
#include "foundation/xml/packed_attributes.h"
#include "platform/system/cancel.h"
#include "platform/system/files.h"

#include <algorithm>
#include <climits>
#include <fcntl.h>
#include <libxml/SAX2.h>
#include <libxml/parser.h>
#include <libxml/parserInternals.h>
#include <span>
#include <string>
#include <string_view>
#include <unistd.h>
#include <unordered_map>
#include <utility>
#include <vector>

namespace {

constexpr size_t part_size = 256 * 1024; // of a text that is read

constexpr int options = XML_PARSE_NOERROR | XML_PARSE_NOWARNING | XML_PARSE_HUGE | XML_PARSE_COMPACT;

// What XML_PARSE_HUGE leaves unlimited, but a hostile file must not use: text that entities multiply, and elements
// nested so deep that whoever walks them runs out of stack.
constexpr uint64_t most_entity_text = 1'000'000;
constexpr size_t most_default_namespace_text = 1000; // every element gets a copy
constexpr int deepest_entity = 40;
constexpr int deepest_element = 1000;
constexpr int most_attributes = 1000;        // of an element: the library compares each with all before it
constexpr int most_default_attributes = 200; // of all elements, likewise
constexpr int most_namespaces = 1000;        // declared by an element and those around it, likewise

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
        int default_attributes = 0;
        for (const xmlNode* node = context->myDoc->intSubset->children; node; node = node->next) {
            namespace_text += SizeOfDefaultNamespace(*node);
            default_attributes += node->type == XML_ATTRIBUTE_DECL &&
                                  reinterpret_cast<const xmlAttribute*>(node)->defaultValue != nullptr;
            if (namespace_text > most_default_namespace_text || default_attributes > most_default_attributes ||
                (node->type == XML_ENTITY_DECL && lengths.Of(node->name) > most_entity_text))
                return Refuse(context);
        }
    }
    xmlSAX2ExternalSubset(context, name, public_id, system_id);
}

// What the handlers of one parser keep between their calls.
struct Reading {
    // The text as it is kept. Copies of a photograph have megabytes each, which are the same.
    std::string_view Keep(std::string_view text)
    {
        if (const std::optional<std::string_view> value = long_values.Find(text))
            return *value;
        constexpr size_t long_text = 100'000;
        const auto known = text.size() < long_text ? long_texts.end() : std::ranges::find(long_texts, text);
        if (known != long_texts.end())
            return *known;
        char* copy = static_cast<char*>(attributes.allocate(text.size() + 1, 1));
        *std::copy(text.begin(), text.end(), copy) = '\0';
        const std::string_view kept(copy, text.size());
        if (text.size() >= long_text)
            long_texts.push_back(kept);
        return kept;
    }

    std::pmr::memory_resource& attributes;
    LongValues long_values = LongValues(attributes);
    std::vector<std::string_view> long_texts = {};
    uint64_t parameter_text = 0;
    uint64_t attribute_text = 0; // of entities in attributes
};

xmlEntityPtr OnParameterEntity(void* user_data, const xmlChar* name)
{
    auto* context = static_cast<xmlParserCtxtPtr>(user_data);
    xmlEntityPtr entity = xmlSAX2GetParameterEntity(context, name);
    uint64_t& text_so_far = static_cast<Reading*>(context->_private)->parameter_text;
    text_so_far += entity ? entity->length + 1 : 0;
    if (text_so_far <= most_entity_text)
        return entity;
    Refuse(context);
    return nullptr;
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

// Whether the texts of a document, with every entity replaced, keep to the limit.
bool UsesEntitiesSparingly(xmlDocPtr document, uint64_t total)
{
    if (!document->intSubset || !document->intSubset->entities)
        return true;
    EntityLengths lengths(document);
    const xmlNode* node = xmlDocGetRootElement(document);
    while (node && total <= most_entity_text) {
        if (node->type == XML_ELEMENT_NODE) {
            total += EntityTextIn(node->children, lengths);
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

// The text of an attribute as the parser hands it over, with the entities in it replaced. Empty when they are too long.
std::string ReplaceEntities(xmlParserCtxtPtr context, std::string_view raw)
{
    xmlNodePtr pieces = xmlStringLenGetNodeList(context->myDoc, reinterpret_cast<const xmlChar*>(raw.data()),
                                                static_cast<int>(raw.size()));
    uint64_t& total = static_cast<Reading*>(context->_private)->attribute_text;
    EntityLengths lengths(context->myDoc);
    total += EntityTextIn(pieces, lengths);
    xmlChar* text = nullptr;
    if (total <= most_entity_text)
        text = xmlNodeListGetString(context->myDoc, pieces, 1);
    else
        Refuse(context);
    std::string replaced(View(text));
    xmlFree(text);
    xmlFreeNodeList(pieces);
    return replaced;
}

void OnStart(void* user_data, const xmlChar* name, const xmlChar* prefix, const xmlChar* uri, int namespace_count,
             const xmlChar** namespaces, int attribute_count, int default_count, const xmlChar** attributes)
{
    auto* context = static_cast<xmlParserCtxtPtr>(user_data);
    const int depth = context->nodeNr;
    if (depth >= deepest_element)
        return Refuse(context);
    xmlSAX2StartElementNs(context, name, prefix, uri, namespace_count, namespaces, 0, 0, nullptr);
    attribute_count -= default_count; // those stay with their declaration, or a small file could take any memory
    if (attribute_count == 0 || context->nodeNr == depth)
        return;

    struct Given {
        const xmlChar *name, *prefix, *uri, *value, *end;
    };
    const std::span given(reinterpret_cast<const Given*>(attributes), attribute_count);
    Reading& reading = *static_cast<Reading*>(context->_private);
    auto* packed = static_cast<PackedAttribute*>(
        reading.attributes.allocate((given.size() + 1) * sizeof(PackedAttribute), alignof(PackedAttribute)));
    context->node->_private = packed;
    for (const Given& each : given) {
        // A prefix that isn't declared belongs to the name.
        const xmlChar* full_name =
            each.prefix && !each.uri ? xmlDictQLookup(context->dict, each.prefix, each.name) : each.name;
        const std::string_view raw(reinterpret_cast<const char*>(each.value), each.end - each.value);
        const bool is_plain = raw.find('&') == raw.npos;
        std::construct_at(packed++, reinterpret_cast<const char*>(full_name),
                          reading.Keep(is_plain ? raw : ReplaceEntities(context, raw)));
    }
    std::construct_at(packed);
}

} // namespace

void CVX_XmlReader::Free::operator()(xmlDoc* document) const
{
    xmlFreeDoc(document);
}

// `read` returns the next part of the text, which is empty at the end; nothing after an error. A copy of it begins
// anew.
template<class Read>
bool CVX_XmlReader::Parse(Read read, bool shortens)
{
    const Read read_again = read;
    struct Source {
        // Fills a buffer and returns how much there was for it
        int Fill(char* buffer, int size)
        {
            while (at == text.size() && !has_ended) {
                const std::optional<std::string_view> part = read();
                if (!part)
                    return -1;
                has_ended = part->empty();
                text = has_ended ? values.End() : shortens ? values.Shorten(*part) : std::string(*part);
                at = 0;
            }
            const size_t count = text.copy(buffer, size, at);
            at += count;
            return static_cast<int>(count);
        }

        Read& read;
        LongValues& values;
        const bool shortens;
        xmlParserCtxtPtr context;
        std::string text = {};
        size_t at = 0;
        bool has_ended = false;
    };
    StartLibrary();
    own_root_ = nullptr;
    attributes_.release();
    xmlParserCtxtPtr context = xmlNewParserCtxt();
    if (!context)
        return false;
    Reading reading{attributes_};
    context->_private = &reading;
    if (type_ == DocumentType::Refused)
        context->sax->internalSubset = RefuseDocumentType;
    context->sax->externalSubset = OnDeclarationsEnd;
    context->sax->getParameterEntity = OnParameterEntity;
    context->sax->startElementNs = OnStart;
    Source source{read, reading.long_values, shortens, context};
    const auto read_on = [](void* from, char* buffer, int size) -> int {
        auto& document = *static_cast<Source*>(from);
        const xmlParserCtxtPtr parser = document.context;
        // The library tells of an element only when it has compared all its attributes, but makes room as they come:
        // five places for each, two for a namespace, and at most twice as many as it needs.
        const bool has_too_many = parser->maxatts > 2 * 5 * most_attributes || parser->nsMax > 2 * 2 * most_namespaces;
        return has_too_many || IsCancelled() ? -1 : document.Fill(buffer, size);
    };
    document_.reset(xmlCtxtReadIO(context, read_on, nullptr, &source, nullptr, nullptr, options));
    xmlFreeParserCtxt(context);
    if (document_ && reading.long_values.HasLost())
        return Parse(read_again, false);
    if (document_ &&
        !(xmlDocGetRootElement(document_.get()) && UsesEntitiesSparingly(document_.get(), reading.attribute_text)))
        document_.reset();
    return document_ != nullptr;
}

bool CVX_XmlReader::Open(const CVX_FilePath& path)
{
    document_.reset();
    int file = open(NativePath(path.GetPath()).c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return false;
    std::vector<char> block(part_size);
    const bool parsed = Parse([&, is_start = true]() mutable -> std::optional<std::string_view> {
        if (std::exchange(is_start, false))
            lseek(file, 0, SEEK_SET);
        const ssize_t count = read(file, block.data(), block.size());
        if (count < 0)
            return std::nullopt;
        return std::string_view(block.data(), count);
    });
    close(file);
    return parsed;
}

bool CVX_XmlReader::OpenMemory(std::string_view data)
{
    document_.reset();
    if (data.size() > INT_MAX)
        return false;
    return Parse([data]() mutable {
        const std::string_view part = data.substr(0, part_size);
        data.remove_prefix(part.size());
        return std::optional(part);
    });
}

bool CVX_XmlReader::OpenOwn(std::string text)
{
    document_.reset();
    attributes_.release();
    own_text_ = std::move(text);
    own_root_ = ParseOwnText(own_text_, attributes_);
    return own_root_ != nullptr;
}

CVX_XmlElement CVX_XmlReader::GetRoot() const
{
    if (own_root_)
        return CVX_XmlElement(own_root_);
    return document_ ? CVX_XmlElement(xmlDocGetRootElement(document_.get())) : CVX_XmlElement();
}
