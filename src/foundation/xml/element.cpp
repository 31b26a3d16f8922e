#include "foundation/xml/element.h"

#include "foundation/xml/packed_attributes.h"

#include <cstring>
#include <libxml/tree.h>

namespace {

const char* Narrow(const xmlChar* text)
{
    return reinterpret_cast<const char*>(text);
}

} // namespace

CVX_WideBuffer CVX_XmlElement::GetName() const
{
    CVX_WideBuffer name;
    if (node_)
        name.AssignUtf8(Narrow(node_->name));
    return name;
}

bool CVX_XmlElement::IsNamed(std::string_view name) const
{
    return node_ && name == Narrow(node_->name);
}

bool CVX_XmlElement::GetAttribute(const char* name, CVX_XmlNode& value) const
{
    // Most are asked for in their order, so the search goes on behind the one that was found last.
    const auto* first = node_ ? static_cast<const PackedAttribute*>(node_->_private) : nullptr;
    const PackedAttribute* start = first ? first + node_->extra : nullptr;
    const auto find = [name](const PackedAttribute* attribute, const PackedAttribute* end) {
        while (attribute != end && attribute->name &&
               !(*name == *attribute->name && std::strcmp(name, attribute->name) == 0))
            ++attribute;
        return attribute != end && attribute->name ? attribute : nullptr;
    };
    const PackedAttribute* found = first ? find(start, nullptr) : nullptr;
    if (first && !found)
        found = find(first, start);
    if (found) {
        const_cast<xmlNode*>(node_)->extra = static_cast<unsigned short>(found + 1 - first);
        value.element_ = nullptr;
        value.text_ = found->value;
        return true;
    }
    if (!node_ || !node_->doc->intSubset)
        return false;
    const auto* declared = reinterpret_cast<const xmlAttribute*>(
        xmlHasProp(node_, reinterpret_cast<const xmlChar*>(name))); // the node has none of its own
    if (!declared)
        return false;
    value.element_ = nullptr;
    value.text_ = Narrow(declared->defaultValue);
    return true;
}

CVX_XmlNodeList::CVX_XmlNodeList(const CVX_XmlElement& parent)
    : parent_(parent.node_),
      first_(parent.node_ ? xmlFirstElementChild(const_cast<xmlNode*>(parent.node_)) : nullptr), asked_{first_}
{
}

int CVX_XmlNodeList::Count() const
{
    if (count_ < 0)
        count_ = static_cast<int>(xmlChildElementCount(const_cast<xmlNode*>(parent_)));
    return count_;
}

CVX_XmlElement CVX_XmlNodeList::Item(int index) const
{
    if (index < 0)
        return {};
    if (index < asked_index_) {
        asked_ = begin();
        asked_index_ = 0;
    }
    for (; asked_index_ < index && asked_ != end(); asked_index_++)
        ++asked_;
    return *asked_;
}

CVX_XmlNodeList::Iterator& CVX_XmlNodeList::Iterator::operator++()
{
    element.node_ = xmlNextElementSibling(const_cast<xmlNode*>(element.node_));
    return *this;
}

CVX_XmlElement FindChild(const CVX_XmlElement& parent, std::string_view name)
{
    for (const CVX_XmlElement& child : CVX_XmlNodeList(parent)) {
        if (child.IsNamed(name))
            return child;
    }
    return {};
}
