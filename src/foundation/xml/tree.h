// A small tree of XML elements for changing one place in somebody else's file: all else is written back as it was read.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class CVX_FilePath;

struct XmlTreeAttribute {
    std::string name, value;
};

struct XmlTreeElement;

// What an element contains, in order: elements, and between them texts and markup.
struct XmlTreeNode {
    std::unique_ptr<XmlTreeElement> element;
    std::string text;       // without an element
    bool is_markup = false; // the text is written as it is: comments, instructions, references to entities
};

struct XmlTreeElement {
    std::string name;
    XmlTreeElement* parent = nullptr;
    std::vector<XmlTreeAttribute> attributes;
    std::vector<XmlTreeNode> nodes;
};

struct XmlTree {
    std::string version = "1.0";
    int standalone = 0;   // not given, "no", "yes"
    std::string preamble; // all between the declaration and the root element
    std::unique_ptr<XmlTreeElement> root;
};

std::unique_ptr<XmlTree> XmlTreeParserLoad(const CVX_FilePath& path); // null when the file can't be read or parsed
// Indented, but for elements with texts between their children. An old file stays unless all was written.
bool XmlTreeWrite(const XmlTree& tree, const CVX_FilePath& path);

// Null when there is none of that name.
XmlTreeElement* XmlTreeElementFindChild(const XmlTreeElement& element, std::string_view name);
const XmlTreeAttribute* XmlTreeElementFindAttribute(const XmlTreeElement& element, std::string_view name);

XmlTreeElement& XmlTreeElementAddChild(XmlTreeElement& element, std::string_view name);
void XmlTreeElementSetAttribute(XmlTreeElement& element, std::string_view name, std::string_view value);
void XmlTreeElementFree(XmlTreeElement& element); // takes it out of its parent
