// Shapes and what contains other objects; which element stands for which kind of object.
#include "cutting/catalogue/material_preset.h"
#include "document/effects/rhinestone.h"
#include "document/objects/canvas.h"
#include "document/objects/group_path.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "formats/native/elements.h"
#include "formats/native/vtel.h"
#include "platform/system/cancel.h"

namespace {

// Gives all kinds the same signature, so that the function for a class can stand in the create
// column of Kinds. The pointer to the concrete class turns into an ObjectPtr on return.
template<class Object>
ObjectPtr New()
{
    return std::make_unique<Object>();
}

constexpr int DeepestObject = 490; // no reader opens documents whose elements lie deeper

// Any other name makes a shape.
constexpr struct {
    // Compared with the element's name by CreateObjectForElement. The names have to stay equal to
    // the tags that the Write methods emit, or a saved object comes back as a shape.
    const char* element;
    ObjectPtr (*create)();
    // An entry counts only where Since accepts this number. A group_canvas element read where
    // Since(5) fails matches no entry and therefore becomes a shape.
    int since = 3;
} Kinds[] = {
    {"shape", New<CVX_VornObjectShape>},
    {"group_text", New<CVX_VornObjectGroupText>},
    {"group_text_vert", New<CVX_VornObjectGroupTextVertical>},
    {"group_text_arch", New<CVX_VornObjectGroupTextArch>, 4},
    {"group_text_path", New<CVX_VornObjectGroupTextPath>},
    {"shape_rhinestone", New<CVX_VornObjectRhinestone>},
    {"image", New<CVX_VornObjectImage>},
    {"group", New<CVX_VornObjectGroup>},
    {"group_folder", New<CVX_VornObjectGroupFolder>},
    {"group_path", New<CVX_VornObjectGroupPath>},
    {"group_canvas", New<CVX_VornObjectCanvas>, 5},
};

} // namespace

// Any kind of object

ObjectPtr CVX_VornVtel::CreateObjectForElement(const CVX_XmlElement& element)
{
    // Name and version are tested together, so an element that is too new for the document is
    // treated just like an unknown name.
    const auto kind = std::ranges::find_if(
        Kinds, [&](const auto& each) { return element.IsNamed(each.element) && Since(each.since); });
    ObjectPtr object = kind != std::end(Kinds) ? kind->create() : New<CVX_VornObjectShape>();
    // The new object is handed out only if its reader accepted it. Null therefore means refused or
    // cancelled, and callers have to test for it before they use the result.
    return ReadObjectElement(*object, element) ? std::move(object) : nullptr;
}

// Adds what can be read in document order and leaves out the elements for which
// CreateObjectForElement gives null. One bad child does not fail the list: the result is true even
// if nothing was added.
bool CVX_VornVtel::ReadObjectList(CVX_VornObject& container, const CVX_XmlElement& element)
{
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (ObjectPtr object = CreateObjectForElement(child))
            container.PutBackChild(std::move(object));
    }
    return true;
}

// A few bytes can ask for a great many lines. When a document has had its share, further objects keep their settings
// but show no effect until they are edited.
void CVX_VornVtel::BuildEffects(CVX_VornObject& object)
{
    // The limit is tested before an object is built, so the object that crosses it is still
    // completed. At 1,999,999 points another 5,000 are built, the sum becomes 2,004,999, and the
    // objects after it are passed over.
    constexpr size_t MostEffectPoints = 2'000'000;
    for (const ObjectPtr& child : object.Children())
        BuildEffects(*child);
    // Only objects without children get past this line; containers just hand the call down. The
    // limit applies to foreign files alone. The sum lives in a member that is not reset here, so
    // it runs on from one page to the next.
    if (!object.Children().empty() || IsCancelled() || (context.foreign_files && effect_points_ > MostEffectPoints))
        return;
    object.RebuildEffects();
    if (const CVX_VornObject* generated = object.GetGeneratedChild())
        effect_points_ += generated->Path().CountPoints();
}

// What objects generate depends on where they are seen, so it is made once everything around them was read.
bool CVX_VornVtel::ReadObjectElement(CVX_VornObject& object, const CVX_XmlElement& element)
{
    // Leaves before the depth is raised, so a cancelled read keeps the counter balanced.
    if (IsCancelled())
        return false;
    ++reading_depth_;
    const bool accepted = ReadByType(object, element);
    // The decrement comes first in the condition because it must also happen when the object was
    // refused. Only the outermost call gets to zero and then handles the whole tree at once.
    // ReadPage raises the counter itself, so objects on a page never get here with zero; the page
    // refreshes its root instead.
    if (--reading_depth_ == 0 && accepted) {
        object.RefreshGeometry(0);
        BuildEffects(object);
    }
    return accepted;
}

bool CVX_VornVtel::ReadByType(CVX_VornObject& object, const CVX_XmlElement& element)
{
    // The class of the object decides, not the name of the element. An unknown element, for which
    // a shape was made, is thus read by ReadShape. The casts to references throw std::bad_cast if
    // GetType names a kind that the class does not have, so a new class needs a type that fits its
    // case here.
    switch (object.GetType()) {
    case CVX_VornObjectType::Group: return ReadGroup(object, element);
    case CVX_VornObjectType::Shape: return ReadShape(object, element);
    case CVX_VornObjectType::Glyph: return ReadGlyph(dynamic_cast<CVX_VornObjectGlyph&>(object), element);
    case CVX_VornObjectType::Text: return ReadGroupText(dynamic_cast<CVX_VornObjectGroupText&>(object), element);
    case CVX_VornObjectType::Image: return ReadImage(dynamic_cast<CVX_VornObjectImage&>(object), element);
    case CVX_VornObjectType::Folder: return ReadGroupFolder(object, element);
    case CVX_VornObjectType::GroupPath: return ReadGroupPath(dynamic_cast<CVX_VornObjectGroupPath&>(object), element);
    case CVX_VornObjectType::Canvas: return ReadGroupCanvas(dynamic_cast<CVX_VornObjectCanvas&>(object), element);
    default: return ReadObject(object, element);
    }
}

void CVX_VornVtel::WriteObjectElement(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    // The depth counts nested objects, starting before the increment below: with a counter that
    // begins at 0, the object on level 490 is still written and one on level 491 discards the
    // output. All containers write their children through this method, so the test covers every
    // level.
    if (writing_depth_ >= DeepestObject || IsCancelled())
        return writer.Discard(); // the old file stays
    ++writing_depth_;
    WriteByType(object, writer);
    --writing_depth_;
}

// The counterpart of ReadByType. Both switches have to be changed together, since an object
// written in one form must find the reader that knows this form.
void CVX_VornVtel::WriteByType(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    switch (object.GetType()) {
    case CVX_VornObjectType::Group: return WriteGroup(object, writer);
    case CVX_VornObjectType::Shape: return WriteShape(object, writer);
    case CVX_VornObjectType::Glyph: return WriteGlyph(dynamic_cast<const CVX_VornObjectGlyph&>(object), writer);
    case CVX_VornObjectType::Text: return WriteGroupText(dynamic_cast<const CVX_VornObjectGroupText&>(object), writer);
    case CVX_VornObjectType::Image: return WriteImage(dynamic_cast<const CVX_VornObjectImage&>(object), writer);
    case CVX_VornObjectType::Folder: return WriteGroupFolder(object, writer);
    case CVX_VornObjectType::GroupPath: {
        const auto& group = dynamic_cast<const CVX_VornObjectGroupPath&>(object);
        // ReadGroupPath puts children into the group only if it found both a text and a source.
        // Without a text the remaining child would be lost on reading, so the object is saved as a
        // plain group, which keeps it.
        return group.GetTextChild() ? WriteGroupPath(group, writer) : WriteGroup(group, writer); // read as a pair only
    }
    case CVX_VornObjectType::Canvas:
        // Kinds knows group_canvas only from 5 on. In an earlier version the element would be read
        // as a shape, and ReadShape passes over the objects inside it. As a group the children
        // survive.
        if (!Since(5))
            return WriteGroup(object, writer);
        return WriteGroupCanvas(dynamic_cast<const CVX_VornObjectCanvas&>(object), writer);
    default: return WriteObject(object, writer);
    }
}

// Shapes

void CVX_VornVtel::WriteOwnElements(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    WriteTransform(object, writer);
    WritePathList(object, writer);
    WriteRhinestone(object, writer);
    WriteLattice(object, writer);
    // Each element is left out of versions that come before it: line fill and pierce need 4, the
    // gradient further down needs 3. The readers make no such test and take the elements wherever
    // they find them.
    if (Since(4)) {
        WriteLineFill(object, writer);
        WritePierce(object, writer);
    }
    WritePatternFill(object, writer);
    if (Since(3))
        WriteGradientFill(object, writer);
    WriteMaterialPreset(object, writer);
}

// Each branch fills a local value first and passes it to the object only if its reader accepted
// the element, so refused settings leave the object as it was. Names that match no branch are
// ignored, which lets ReadShape and ReadObject send everything here that they do not know
// themselves.
void CVX_VornVtel::ReadSettingsElement(CVX_VornObject& object, const CVX_XmlElement& element)
{
    if (element.IsNamed("rhinestone")) {
        CVX_RhinestoneSettings settings;
        if (ReadRhinestone(settings, element))
            object.SetRhinestoneSettings(&settings, false);
    } else if (element.IsNamed("lattice")) {
        CVX_LatticeSettings settings;
        if (ReadLattice(settings, element))
            object.SetLatticeSettings(&settings, false);
    } else if (element.IsNamed("linefill")) {
        // Unlike the other settings, these start from CurrentLineFillSettings, so whatever
        // ReadLineFill leaves untouched has the current value.
        CVX_LineFillSettings settings = CurrentLineFillSettings;
        if (ReadLineFill(settings, element))
            object.SetLineFillSettings(&settings, false);
    } else if (element.IsNamed("pierce")) {
        double spacing = 0.05;
        if (ReadPierce(spacing, element))
            object.SetPierceSettings(&spacing, false);
    } else if (element.IsNamed("pattern_fill")) {
        CVX_VornPatternFill fill;
        if (ReadPatternFill(fill, element))
            object.SetPatternFill(&fill);
    } else if (element.IsNamed("gradient_fill")) {
        CVX_VornGradient gradient;
        if (ReadGradientFill(gradient, element))
            object.SetGradient(&gradient);
    } else if (element.IsNamed("cmpreset")) {
        CVX_VornCutMaterialPreset preset;
        CutDrawType type = CutDrawType::Cut; // presets change it
        // The draw type is fetched before the preset is set and put back afterwards, so the
        // object's own type wins. If the preset is refused, the same type is simply set again.
        object.GetCutDrawType(type);
        if (ReadMaterialPreset(preset, element))
            object.SetCutMaterialPreset(&preset);
        object.SetCutDrawType(type);
    }
}

// Sets the object's own matrix and style once more. ReadShape and ReadObject call it after their
// loops, when outlines, transform and settings have all been taken in, whatever their order in the
// document.
void CVX_VornVtel::ShowObject(CVX_VornObject& object)
{
    object.SetMatrix(object.GetMatrix(), StoreMatrix);
    ObjectStyle style = ObjectStyle::Normal;
    object.GetStyle(style);
    object.SetStyle(style, true);
}

void CVX_VornVtel::WriteShape(const CVX_VornObject& shape, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<shape ");
    WriteObjectAttributes(shape, writer);
    writer.AppendRaw(" >\n");
    WriteOwnElements(shape, writer);
    writer.AppendRaw("</shape>\n");
}

bool CVX_VornVtel::ReadShape(CVX_VornObject& shape, const CVX_XmlElement& element)
{
    ReadObjectAttributes(shape, element);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        // The name of the outline element belongs to the dialect being read, so it is tested
        // before the fixed names.
        if (child.IsNamed(dialect_.outline_element))
            ReadPathList(shape, child);
        else if (child.IsNamed("transform"))
            ReadTransform(shape, child);
        else
            ReadSettingsElement(shape, child);
    }
    ShowObject(shape);
    return true;
}

void CVX_VornVtel::WriteObject(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    const char* name = object.Children().empty() ? "object" : "object_group";
    writer.AppendRaw("<").AppendRaw(name).AppendRaw(" ");
    WriteObjectAttributes(object, writer);
    writer.AppendRaw(" >\n");
    WriteOwnElements(object, writer);
    for (const ObjectPtr& child : object.Children())
        WriteObjectElement(*child, writer);
    writer.AppendRaw("</").AppendRaw(name).AppendRaw(">\n");
}

bool CVX_VornVtel::ReadObject(CVX_VornObject& object, const CVX_XmlElement& element)
{
    ReadObjectAttributes(object, element);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        // From 4 on the outlines of such an object have a fixed name; before that they share the
        // name that the dialect gives to the outlines of shapes.
        if (child.IsNamed(Since(4) ? "outlines" : dialect_.outline_element))
            ReadPathList(object, child);
        else if (child.IsNamed("transform"))
            ReadTransform(object, child);
        else if (!ReadDirectChild(object, child, "object", "object_group"))
            ReadSettingsElement(object, child);
    }
    ShowObject(object);
    return true;
}

// Containers. Their matrices come last, so that the children are mapped through them once.

void CVX_VornVtel::WriteChildren(const CVX_VornObject& container, CVX_XmlWriter& writer)
{
    // The element is written even if there are no children. Each child goes through
    // WriteObjectElement, so the depth limit and cancelling work inside containers too.
    writer.AppendRaw("<objects>\n");
    for (const ObjectPtr& child : container.Children())
        WriteObjectElement(*child, writer);
    writer.AppendRaw("</objects>\n");
}

// Handles children that lie directly in the container instead of inside an objects element. The
// caller supplies the two names, since they differ between containers and general objects. False
// for any other name tells the caller that the element was not used.
bool CVX_VornVtel::ReadDirectChild(CVX_VornObject& container, const CVX_XmlElement& element, const char* shape_name,
                                   const char* group_name)
{
    ObjectPtr child;
    if (element.IsNamed(shape_name))
        child = New<CVX_VornObjectShape>();
    else if (element.IsNamed(group_name))
        child = New<CVX_VornObjectGroup>();
    else
        return false;
    ReadObjectElement(*child, element);
    return container.PutBackChild(std::move(child));
}

void CVX_VornVtel::WriteGroup(const CVX_VornObject& group, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<group ");
    WriteObjectAttributes(group, writer);
    writer.AppendRaw(" >\n");
    WriteTransform(group, writer);
    // Of its own elements a group writes only the transform and the preset, which are also the
    // only ones that ReadGroup looks for.
    WriteMaterialPreset(group, writer);
    WriteChildren(group, writer);
    writer.AppendRaw("</group>\n");
}

bool CVX_VornVtel::ReadGroup(CVX_VornObject& group, const CVX_XmlElement& element)
{
    // Collected here and set after the loop, because the transform element is written before the
    // children and must not take effect before they are in the group.
    CVX_Matrix3x3 matrix;
    ReadObjectAttributes(group, element);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("transform"))
            ReadTransformInto(matrix, child);
        else if (child.IsNamed("cmpreset"))
            ReadSettingsElement(group, child);
        else if (child.IsNamed("objects"))
            ReadObjectList(group, child);
        else
            ReadDirectChild(group, child, "shape", "group");
    }
    group.SetMatrix(matrix, StoreMatrix);
    return true;
}

void CVX_VornVtel::WriteGroupFolder(const CVX_VornObject& folder, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<group_folder ");
    WriteObjectAttributes(folder, writer);
    writer.AppendRaw(" >\n");
    WriteChildren(folder, writer);
    writer.AppendRaw("</group_folder>\n");
}

// A folder has no transform of its own: WriteGroupFolder writes none, and a transform element
// found here is ignored.
bool CVX_VornVtel::ReadGroupFolder(CVX_VornObject& folder, const CVX_XmlElement& element)
{
    ReadObjectAttributes(folder, element);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("objects"))
            ReadObjectList(folder, child);
        else
            ReadDirectChild(folder, child, "shape", "group");
    }
    return true;
}

void CVX_VornVtel::WriteGroupPath(const CVX_VornObjectGroupPath& group, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<group_path ");
    WriteObjectAttributes(group, writer);
    const CVX_VornObject* source = group.GetSourceChild();
    // Left out when the source has no guide path; ReadGroupPath then starts from 0.
    if (source && source->GetGuidePath())
        WriteAttribute(writer, "start_length", group.GetStartLength());
    writer.AppendRaw(" >\n");
    WriteTransform(group, writer);
    WriteChildren(group, writer);
    writer.AppendRaw("</group_path>\n");
}

bool CVX_VornVtel::ReadGroupPath(CVX_VornObjectGroupPath& group, const CVX_XmlElement& element)
{
    CVX_Matrix3x3 matrix;
    double start_length = 0;
    ObjectPtr text, source;
    ReadObjectAttributes(group, element);
    ReadNumber(element, "start_length", start_length);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("transform"))
            ReadTransformInto(matrix, child);
        if (!child.IsNamed("objects"))
            continue;
        // Members are told apart by type: a text object becomes the text, anything else the
        // source. If there are several of one kind, the last replaces those before it.
        for (const CVX_XmlElement& member : CVX_XmlNodeList(child)) {
            ObjectPtr object = CreateObjectForElement(member);
            // Before 4 one unreadable member makes the whole group fail, and ReadObjectList then
            // leaves it out. From 4 on only that member is skipped.
            if (!object && !Since(4))
                return false;
            if (object && object->GetType() == CVX_VornObjectType::Text)
                text = std::move(object);
            else if (object)
                source = std::move(object);
        }
    }
    // The children are added as a pair, source first and text second. With only one of them the
    // group stays empty but is still accepted. The text loses the matrix it was read with before
    // it joins the group.
    if (text && source) {
        text->SetMatrix({}, StoreMatrix);
        group.PutBackChild(std::move(source));
        group.PutBackChild(std::move(text));
    }
    // Set after the children are in place, and followed by the matrix, which again comes last.
    group.SetStartLength(start_length);
    group.SetMatrix(matrix, StoreMatrix);
    return true;
}

void CVX_VornVtel::WriteGroupCanvas(const CVX_VornObjectCanvas& canvas, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<group_canvas ");
    WriteObjectAttributes(canvas, writer);
    // WriteFile adds an attribute, so it has to stay before the end of the opening tag.
    WriteFile("srcpath", canvas.GetSourceFile(), writer);
    writer.AppendRaw(" >\n");
    WriteTransform(canvas, writer);
    WriteChildren(canvas, writer);
    writer.AppendRaw("</group_canvas>\n");
}

bool CVX_VornVtel::ReadGroupCanvas(CVX_VornObjectCanvas& canvas, const CVX_XmlElement& element)
{
    std::wstring source;
    if (ReadAttribute(element, "srcpath", source))
        canvas.SetSourceFile(CVX_FilePath(source));
    // Apart from the source file a canvas is read like a group, which takes in the attributes,
    // transform, preset and children.
    return ReadGroup(canvas, element);
}
