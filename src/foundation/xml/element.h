// Elements of a document that a CVX_XmlReader holds. They are valid as long as the reader.
#pragma once

#include "foundation/wide_buffer.h"
#include "foundation/xml/node.h"

#include <string_view>

struct _xmlNode;

class CVX_XmlElement {
public:
    CVX_XmlElement() = default; // no element
    explicit operator bool() const { return node_ != nullptr; }

    CVX_WideBuffer GetName() const;
    bool IsNamed(std::string_view name) const;
    bool GetAttribute(const char* name, CVX_XmlNode& value) const; // false leaves `value` as it was

private:
    friend class CVX_XmlNode;
    friend class CVX_XmlNodeList;
    friend class CVX_XmlReader;
    explicit CVX_XmlElement(const _xmlNode* node) : node_(node) {}

    const _xmlNode* node_ = nullptr;
};

// The elements directly in an element: for (CVX_XmlElement child : CVX_XmlNodeList(element)).
class CVX_XmlNodeList {
public:
    explicit CVX_XmlNodeList(const CVX_XmlElement& parent);

    int Count() const;
    CVX_XmlElement Item(int index) const; // no element behind the last

    struct Iterator {
        CVX_XmlElement element;
        const CVX_XmlElement& operator*() const { return element; }
        Iterator& operator++();
        bool operator==(const Iterator& other) const { return element.node_ == other.element.node_; }
    };
    Iterator begin() const { return {first_}; }
    Iterator end() const { return {}; }

private:
    const _xmlNode* parent_;
    CVX_XmlElement first_;
    mutable int count_ = -1;
    mutable Iterator asked_; // what Item answered last, so that a loop over all items takes single steps
    mutable int asked_index_ = 0;
};

CVX_XmlElement FindChild(const CVX_XmlElement& parent, std::string_view name); // the first, or none
