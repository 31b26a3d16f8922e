/*
 * Reads an XML file into a tree that keeps white space, comments and references as nodes, lets a
 * caller change elements and attributes in it, and writes it back. Loading runs expat over the
 * whole text in one go; its callbacks append to the innermost open element, or to the texts before
 * and behind the root. Adding and removing elements adjusts the blank texts around them, so that
 * the lines stay in order. Writing adds line breaks inside an element just where it holds nothing
 * but elements.
 */
#include "foundation/xml/tree.h"

#include "foundation/file_path.h"
#include "foundation/xml/escape.h"
#include "platform/system/files.h"

#include <algorithm>
#include <climits>
#include <expat.h>

namespace {

constexpr int blanks_per_level = 3;
constexpr int deepest_element = 1000; // a file must not use up the stack
constexpr std::string_view white_space = " \t\n\v\f\r";

bool IsBlank(const XmlTreeNode& node)
{
    return node.kind == XmlTreeNode::Kind::Text && node.text.find_first_not_of(white_space) == std::string::npos;
}

std::string Trimmed(const std::string& text)
{
    size_t start = text.find_first_not_of(white_space);
    return start == text.npos ? "" : text.substr(start, text.find_last_not_of(white_space) + 1 - start);
}

// Builds the tree from what expat reports.
class Parser {
public:
    Parser() : tree_(std::make_unique<XmlTree>())
    {
        XML_SetUserData(expat_.get(), this);
        XML_SetXmlDeclHandler(expat_.get(), OnDeclaration);
        XML_SetElementHandler(expat_.get(), OnStart, OnEnd);
        XML_SetCharacterDataHandler(expat_.get(), OnText);
        // This handler also gets references to entities, which then aren't replaced.
        XML_SetDefaultHandler(expat_.get(), OnOther);
        XML_SetCdataSectionHandler(
            expat_.get(), [](void* self) { OnCdata(self, true); }, [](void* self) { OnCdata(self, false); });
    }

    std::unique_ptr<XmlTree> Parse(const std::string& text)
    {
        // The length is an int here, which is why XmlTreeParserLoad reads no more than INT_MAX
        // bytes. Success also means that there is a root, so it is used below without a check.
        if (XML_Parse(expat_.get(), text.data(), static_cast<int>(text.size()), true) != XML_STATUS_OK)
            return nullptr;
        tree_->preamble = Trimmed(tree_->preamble);
        tree_->epilogue = Trimmed(tree_->epilogue);
        // White space between tags counts as text too. A document without any has no layout to
        // keep, and the writer then gives its elements lines.
        tree_->root->indented = !has_text_;
        return std::move(tree_);
    }

private:
    static Parser& Self(void* self) { return *static_cast<Parser*>(self); }

    static void OnDeclaration(void* self, const char* version, const char*, int standalone)
    {
        if (version)
            Self(self).tree_->version = version;
        // Expat reports -1 for none, 0 for "no" and 1 for "yes"; the sum gives 0, 1 and 2, so that
        // 0 can be the default.
        Self(self).tree_->standalone = standalone + 1;
    }

    static void OnStart(void* self, const char* name, const char** attributes)
    {
        Parser& parser = Self(self);
        auto element = std::make_unique<XmlTreeElement>();
        element->name = name;
        element->parent = parser.open_;
        // Elements that were read keep the layout of the file; added ones have the default, true,
        // and get lines for their own children.
        element->indented = false;
        for (; *attributes; attributes += 2)
            element->attributes.push_back({attributes[0], attributes[1]});
        XmlTreeElement* added = element.get();
        if (parser.open_)
            parser.open_->nodes.push_back({XmlTreeNode::Kind::Element, std::move(element), {}});
        else
            parser.tree_->root = std::move(element);
        parser.open_ = added;
        // The stop makes XML_Parse fail, so a deeper document gives no tree. AppendElement and the
        // destructors recurse once per level, which needs this limit.
        if (++parser.depth_ > deepest_element)
            XML_StopParser(parser.expat_.get(), XML_FALSE);
    }

    static void OnEnd(void* self, const char*)
    {
        Self(self).open_ = Self(self).open_->parent;
        Self(self).depth_--;
    }

    static void OnText(void* self, const char* text, int size)
    {
        Self(self).has_text_ = true;
        // Text in a CDATA section stands unescaped in the file and must be written back that way,
        // so it joins the section's markers in one markup node.
        Self(self).Add(Self(self).in_cdata_ ? XmlTreeNode::Kind::Markup : XmlTreeNode::Kind::Text, {text, text + size});
    }

    static void OnCdata(void* self, bool starts)
    {
        Self(self).in_cdata_ = starts;
        Self(self).Add(XmlTreeNode::Kind::Markup, starts ? "<![CDATA[" : "]]>");
    }

    static void OnOther(void* self, const char* markup, int size)
    {
        Parser& parser = Self(self);
        std::string_view text(markup, size);
        if (parser.open_)
            parser.Add(XmlTreeNode::Kind::Markup, text);
        else
            (parser.tree_->root ? parser.tree_->epilogue : parser.tree_->preamble) += text;
    }

    void Add(XmlTreeNode::Kind kind, std::string_view text)
    {
        // Expat may give one text in several pieces, for instance at line breaks. They are joined
        // because IsBlank must see the whole text between two tags.
        std::vector<XmlTreeNode>& nodes = open_->nodes;
        if (nodes.empty() || nodes.back().kind != kind)
            nodes.push_back({kind, nullptr, {}});
        nodes.back().text += text;
    }

    struct Free {
        void operator()(XML_Parser parser) const { XML_ParserFree(parser); }
    };
    std::unique_ptr<XML_ParserStruct, Free> expat_{XML_ParserCreate(nullptr)};
    std::unique_ptr<XmlTree> tree_;
    XmlTreeElement* open_ = nullptr;
    int depth_ = 0;
    bool in_cdata_ = false;
    bool has_text_ = false;
};

void AppendAttribute(std::string& out, std::string_view name, std::string_view value)
{
    out.append(" ").append(name).append("=\"");
    // A parser turns literal tabs and line breaks in a value into spaces, so they are named here
    // to be escaped as well.
    AppendEscaped(out, value, "\t\n\r");
    out += '"';
}

void AppendElement(std::string& out, const XmlTreeElement& element, int depth, bool own_line)
{
    if (own_line)
        out.append(depth * blanks_per_level, ' ');
    out.append("<").append(element.name);
    for (const XmlTreeAttribute& attribute : element.attributes)
        AppendAttribute(out, attribute.name, attribute.value);

    // One text or comment among the nodes rules out line breaks, since these would add to the
    // content. Children get inner_lines as their own_line, so the layout is handed down: below an
    // indented root, the first level stands 3 blanks in, the next one 6.
    bool inner_lines = (own_line || element.indented) && !element.nodes.empty() &&
                       std::all_of(element.nodes.begin(), element.nodes.end(),
                                   [](const XmlTreeNode& node) { return node.kind == XmlTreeNode::Kind::Element; });
    out += element.nodes.empty() ? "/>" : inner_lines ? ">\n" : ">";
    for (const XmlTreeNode& node : element.nodes) {
        if (node.kind == XmlTreeNode::Kind::Element)
            AppendElement(out, *node.element, depth + 1, inner_lines);
        else if (node.kind == XmlTreeNode::Kind::Text)
            AppendEscaped(out, node.text, "\r");
        else
            out += node.text;
    }
    if (inner_lines)
        out.append(depth * blanks_per_level, ' ');
    if (!element.nodes.empty())
        out.append("</").append(element.name).append(">");
    if (own_line)
        out += '\n';
}

} // namespace

std::unique_ptr<XmlTree> XmlTreeParserLoad(const CVX_FilePath& path)
{
    std::optional<std::string> text = ReadWholeFile(path.GetPath(), INT_MAX);
    return text ? Parser().Parse(*text) : nullptr;
}

bool XmlTreeWrite(const XmlTree& tree, const CVX_FilePath& path)
{
    std::string out = "<?xml";
    AppendAttribute(out, "version", tree.version);
    // Expat delivers UTF-8 whatever the file was in, so the old encoding isn't kept.
    AppendAttribute(out, "encoding", "UTF-8");
    if (tree.standalone != 0)
        AppendAttribute(out, "standalone", tree.standalone == 1 ? "no" : "yes");
    out += "?>\n\n";
    if (!tree.preamble.empty())
        out.append(tree.preamble).append("\n\n");
    AppendElement(out, *tree.root, 0, false);
    out += '\n';
    if (!tree.epilogue.empty())
        out.append(tree.epilogue).append("\n");
    return ReplaceWholeFile(path.GetPath(), out);
}

XmlTreeElement* XmlTreeElementFindChild(const XmlTreeElement& element, std::string_view name)
{
    for (const XmlTreeNode& node : element.nodes) {
        if (node.element && node.element->name == name)
            return node.element.get();
    }
    return nullptr;
}

const XmlTreeAttribute* XmlTreeElementFindAttribute(const XmlTreeElement& element, std::string_view name)
{
    auto found = std::find_if(element.attributes.begin(), element.attributes.end(),
                              [&](const XmlTreeAttribute& attribute) { return attribute.name == name; });
    return found == element.attributes.end() ? nullptr : &*found;
}

XmlTreeElement& XmlTreeElementAddChild(XmlTreeElement& element, std::string_view name)
{
    auto child = std::make_unique<XmlTreeElement>();
    child->name = name;
    child->parent = &element;
    XmlTreeElement& added = *child;
    std::vector<XmlTreeNode>& nodes = element.nodes;
    // Where the others have lines of their own, so has the new one: before the white space that leads to the end tag.
    if (!nodes.empty() && IsBlank(nodes.front()) && IsBlank(nodes.back())) {
        // If the first text is a line break with 3 blanks and the last a bare line break, the new
        // element gets the 3 blanks before it and the bare break behind it. The copy is needed
        // because the last text is overwritten before it is added again.
        std::string last = nodes.back().text;
        nodes.back().text = nodes.front().text;
        nodes.push_back({XmlTreeNode::Kind::Element, std::move(child), {}});
        nodes.push_back({XmlTreeNode::Kind::Text, nullptr, last});
    } else {
        nodes.push_back({XmlTreeNode::Kind::Element, std::move(child), {}});
    }
    return added;
}

void XmlTreeElementSetAttribute(XmlTreeElement& element, std::string_view name, std::string_view value)
{
    auto found = std::find_if(element.attributes.begin(), element.attributes.end(),
                              [&](const XmlTreeAttribute& attribute) { return attribute.name == name; });
    if (found == element.attributes.end())
        element.attributes.push_back({std::string(name), std::string(value)});
    else
        found->value = value;
}

void XmlTreeElementFree(XmlTreeElement& element)
{
    if (!element.parent)
        return;
    std::vector<XmlTreeNode>& nodes = element.parent->nodes;
    auto own = std::find_if(nodes.begin(), nodes.end(),
                            [&](const XmlTreeNode& node) { return node.element.get() == &element; });
    // The blank text before the element goes with it, and the one behind it then leads to the next
    // tag, so no empty line is left. Without blank text on both sides, the texts around it stay as
    // they are.
    bool on_own_line = own != nodes.begin() && IsBlank(own[-1]) && own + 1 != nodes.end() && IsBlank(own[1]);
    nodes.erase(on_own_line ? own - 1 : own, own + 1);
}
