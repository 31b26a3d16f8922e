/*
 * Builds a tree of libxml2 nodes from a text in one pass, without the library's parser. Parse
 * jumps from one '<' to the next and lets StartElement or EndElement read the tag; `open_` is the
 * innermost element not yet closed, to which new ones are added. Names and values stay where they
 * are in the text: a NUL is written behind each, and references are replaced in place. The first
 * tag that doesn't fit ends the parse without a result.
 */
#include "foundation/xml/own_text.h"

#include "foundation/xml/packed_attributes.h"
#include "platform/system/text.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <libxml/tree.h>
#include <utility>
#include <vector>

namespace {

constexpr int deepest_element = 1000; // whoever walks them must not run out of stack

// A tab or carriage return is no separator here and becomes part of a name.
bool IsBlank(char character)
{
    return character == ' ' || character == '\n';
}

// In its place, as it only gets shorter. False for what the program doesn't write.
bool ReplaceReferences(char* text, char*& end)
{
    constexpr std::pair<std::string_view, char> Entities[] = {
        {"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}};
    char* out = text;
    for (char* at = text; at < end;) {
        if (*at != '&') {
            *out++ = *at++;
            continue;
        }
        char* stop = static_cast<char*>(std::memchr(at, ';', end - at));
        if (!stop)
            return false;
        const std::string_view name(at + 1, stop - at - 1);
        const auto entity = std::ranges::find(Entities, name, &std::pair<std::string_view, char>::first);
        if (entity != std::end(Entities)) {
            *out++ = entity->second;
        } else {
            uint32_t code = 0;
            // `code` stays 0 when there are no digits or too many for 32 bits, so the test for 0
            // refuses these too. So are decimal references such as "&#233;".
            if (!name.starts_with("#x") || std::from_chars(at + 3, stop, code, 16).ptr != stop || code == 0)
                return false;
            out = std::ranges::copy(ToUtf8(std::wstring(1, static_cast<wchar_t>(code))), out).out;
        }
        at = stop + 1;
    }
    end = out;
    return true;
}

class Parser {
public:
    Parser(std::string& text, std::pmr::memory_resource& memory)
        : at_(text.data()), end_(at_ + text.size()), memory_(memory)
    {
    }

    const xmlNode* Parse()
    {
        while ((at_ = static_cast<char*>(std::memchr(at_, '<', end_ - at_)))) {
            if (!(*++at_ == '/' ? EndElement() : StartElement()))
                return nullptr;
        }
        // An element still open means that its end is missing. A text without elements gives null
        // as well.
        return open_ ? nullptr : root_;
    }

private:
    // Ends the name with a NUL, and gives the character that was there.
    char TakeName()
    {
        while (at_ < end_ && !IsBlank(*at_) && *at_ != '=' && *at_ != '/' && *at_ != '>')
            ++at_;
        // The character is gone from the text afterwards, so callers must use the one returned;
        // `at_` still points to its place.
        return std::exchange(*at_, '\0');
    }

    bool EndElement()
    {
        const char* name = ++at_;
        if (TakeName() != '>' || !open_ || std::strcmp(name, reinterpret_cast<const char*>(open_->name)) != 0)
            return false;
        ++at_;
        open_ = open_->parent;
        --depth_;
        return true;
    }

    bool StartElement()
    {
        // All nodes share it, so that code which passes on a node's `doc` finds a document, though
        // one without entities.
        static xmlDoc document = {}; // without a document type
        auto* node = static_cast<xmlNode*>(memory_.allocate(sizeof(xmlNode), alignof(xmlNode)));
        *node = {};
        node->type = XML_ELEMENT_NODE;
        node->doc = &document;
        node->name = reinterpret_cast<const xmlChar*>(at_);
        node->parent = open_;
        if (open_) {
            node->prev = open_->last;
            (open_->last ? open_->last->next : open_->children) = node;
            open_->last = node;
        } else if (std::exchange(root_, node)) {
            return false;
        }

        attributes_.clear();
        char next = TakeName();
        for (;; next = TakeAttribute()) {
            while (IsBlank(next))
                next = *++at_;
            if (next == '/' || next == '>')
                break;
            if (next == '\0' || next == '=' || next == '"')
                return false;
        }
        if (!attributes_.empty()) {
            attributes_.emplace_back();
            auto* packed = static_cast<PackedAttribute*>(
                memory_.allocate(attributes_.size() * sizeof(PackedAttribute), alignof(PackedAttribute)));
            std::uninitialized_copy(attributes_.begin(), attributes_.end(), packed);
            node->_private = packed;
        }
        // An element that ends here never becomes `open_` and doesn't count in `depth_`.
        if (next == '/')
            return *++at_ == '>';
        ++at_;
        open_ = node;
        // So 999 elements may be open at once; the 1000th is refused.
        return ++depth_ < deepest_element;
    }

    // Gives the character behind it; a NUL after an error.
    char TakeAttribute()
    {
        const char* name = at_;
        if (TakeName() != '=' || at_[1] != '"')
            return '\0';
        char* value = at_ + 2;
        char* quote = static_cast<char*>(std::memchr(value, '"', end_ - value));
        if (!quote)
            return '\0';
        // For "a&amp;b" the value ends after 3 characters instead of 7, but reading goes on behind
        // `quote`, which doesn't move.
        char* value_end = quote;
        if (std::memchr(value, '&', quote - value) && !ReplaceReferences(value, value_end))
            return '\0';
        *value_end = '\0';
        attributes_.push_back({name, {value, value_end}});
        at_ = quote + 1;
        return *at_;
    }

    char *at_, *end_; // there is a NUL
    std::pmr::memory_resource& memory_;
    xmlNode *root_ = nullptr, *open_ = nullptr;
    int depth_ = 0;
    std::vector<PackedAttribute> attributes_; // of the element that is being read
};

} // namespace

// The result points into `text`, which must stay in place and unchanged as long as the nodes are
// used. After a failure part of it may be overwritten already, so it can't be parsed again.
const xmlNode* ParseOwnText(std::string& text, std::pmr::memory_resource& memory)
{
    return Parser(text, memory).Parse();
}
