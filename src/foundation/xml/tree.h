// A small tree of XML elements, for changing one place in a file of the user's: all else is written back as it was
// read.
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

// What an element contains, in order: elements, and texts and other markup between them.
struct XmlTreeNode {
    enum class Kind { Element, Text, Markup } kind = Kind::Element;
    std::unique_ptr<XmlTreeElement> element;
    std::string text; // of markup (comments, instructions, references to entities) exactly as it stands in the file
};

struct XmlTreeElement {
    std::string name;
    XmlTreeElement* parent = nullptr;
    std::vector<XmlTreeAttribute> attributes;
    std::vector<XmlTreeNode> nodes;
    bool indented = true; // each element in it gets a line of its own
};

struct XmlTree {
    std::string version = "1.0";
    int standalone = 0;             // not given, "no", "yes"
    std::string preamble, epilogue; // before and after the root element: document type, comments
    std::unique_ptr<XmlTreeElement> root;
};

std::unique_ptr<XmlTree> XmlTreeParserLoad(const CVX_FilePath& path); // null when the file can't be read or parsed
bool XmlTreeWrite(const XmlTree& tree, const CVX_FilePath& path);     // in UTF-8; false leaves an old file as it was

// Null when there is none of that name.
XmlTreeElement* XmlTreeElementFindChild(const XmlTreeElement& element, std::string_view name);
const XmlTreeAttribute* XmlTreeElementFindAttribute(const XmlTreeElement& element, std::string_view name);

XmlTreeElement& XmlTreeElementAddChild(XmlTreeElement& element, std::string_view name);
void XmlTreeElementSetAttribute(XmlTreeElement& element, std::string_view name, std::string_view value);
void XmlTreeElementFree(XmlTreeElement& element); // takes it out of its parent
