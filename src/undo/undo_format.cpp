#include "undo/undo_format.h"

#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/project/page.h"
#include "document/text/text.h"
#include "formats/native/elements.h"
#include "undo/object_finder.h"
#include "undo/project_history.h"

#include <tuple>

namespace {

std::string NameOfFirstCell(std::string_view prefix, std::string_view suffix)
{
    return std::string(prefix).append("a").append(suffix);
}

} // namespace

UndoFormat::UndoFormat(CVX_VornProject& edited, HeldPictures& pictures, bool is_redo)
    : project(edited), finder(HistoryOf(edited).GetFinder()), redo(is_redo), pictures_(pictures)
{
    context.project = &project;
    context.save_flags = WriteSnapshot;
    context.load_flags = ReadKeepsEmptyTexts;
    plain_points_ = true;
}

void UndoFormat::WriteImage(const CVX_VornObjectImage& image, CVX_XmlWriter& writer)
{
    pictures_.insert(image.HoldFiles());
    CVX_VornVtelV5::WriteImage(image, writer);
}

void UndoFormat::WritePatternFill(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    if (const CVX_VornObjectPattern* pattern = object.GetPatternObject())
        pictures_.insert(pattern->fill.HoldFiles());
    CVX_VornVtelV5::WritePatternFill(object, writer);
}

void UndoFormat::WritePathList(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    CVX_VornVtelV5::WritePathList(object, writer);
    if (const CVX_VornObject* shadow = object.GetShadowObject()) {
        writer.AppendRaw("<shadow>\n");
        CVX_VornVtelV5::WritePathList(*shadow, writer);
        writer.AppendRaw("</shadow>\n");
    }
}

void UndoFormat::WriteObjectAttributes(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    CVX_VornVtelV5::WriteObjectAttributes(object, writer);
    if (const auto* text = dynamic_cast<const CVX_VornObjectGroupText*>(&object); text && text->GetFrame())
        WriteMatrixAttributes(writer, *text->GetFrame(), "frame_");
}

bool UndoFormat::ReadObjectAttributes(CVX_VornObject& object, const CVX_XmlElement& element)
{
    if (auto* text = dynamic_cast<CVX_VornObjectGroupText*>(&object); text && HasAttribute(element, "frame_a"))
        text->SetFrame(ReadMatrixAttributes(element, "frame_"));
    return CVX_VornVtelV5::ReadObjectAttributes(object, element);
}

void UndoFormat::WritePageObjects(const CVX_VornPage& page, CVX_XmlWriter& writer)
{
    WriteChildren(page.Root(), writer);
}

void UndoFormat::WriteChildren(const CVX_VornObject& container, CVX_XmlWriter& writer)
{
    if (writes_children)
        CVX_VornVtelV5::WriteChildren(container, writer);
    else
        writer.AppendRaw("<objects>").AppendRaw(ChildrenMark).AppendRaw("</objects>\n");
}

void UndoFormat::ReadSettingsElement(CVX_VornObject& object, const CVX_XmlElement& element)
{
    if (!element.IsNamed("shadow"))
        return CVX_VornVtelV5::ReadSettingsElement(object, element);
    auto shadow = std::make_unique<CVX_VornObjectShape>();
    ReadPathList(*shadow, FindChild(element, "path_list"));
    object.SetShadowObject(std::move(shadow));
}

ObjectPtr UndoFormat::ReadNewObject(const CVX_XmlElement& element)
{
    ObjectPtr object;
    if (element.IsNamed("glyph")) {
        object = std::make_unique<CVX_VornObjectGlyph>();
        ReadObjectElement(*object, element);
    } else {
        object = CreateObjectForElement(element);
    }
    return context.error_code == 0 ? std::move(object) : nullptr;
}

std::unique_ptr<CVX_VornPage> UndoFormat::ReadNewPage(const CVX_XmlElement& element)
{
    auto counters = std::tie(project.next_page_id, project.page_name_number, project.page_color_index);
    const std::tuple<int32_t, int32_t, int32_t> before = counters; // the page isn't new to the user
    auto page = std::make_unique<CVX_VornPage>(project);
    counters = before;
    return ReadPage(*page, element) && context.error_code == 0 ? std::move(page) : nullptr;
}

CVX_XmlElement UndoFormat::GetWantedState(const CVX_XmlElement& item) const
{
    return FindChild(item, redo ? "attr1" : "attr0");
}

CVX_XmlElement UndoFormat::GetOtherState(const CVX_XmlElement& item) const
{
    return FindChild(item, redo ? "attr0" : "attr1");
}

int32_t ReadId(const CVX_XmlElement& element, const char* name)
{
    CVX_XmlNode node;
    return element.GetAttribute(name, node) ? node.GetInt(-1) : -1;
}

void WriteMatrixAttributes(CVX_XmlWriter& writer, const CVX_Matrix3x3& matrix, std::string_view prefix,
                           std::string_view suffix)
{
    std::string name = NameOfFirstCell(prefix, suffix);
    for (const double* cell : Cells(matrix)) {
        WriteAttribute(writer, name.c_str(), *cell);
        ++name[prefix.size()];
    }
}

CVX_Matrix3x3 ReadMatrixAttributes(const CVX_XmlElement& element, std::string_view prefix, std::string_view suffix)
{
    CVX_Matrix3x3 matrix;
    std::string name = NameOfFirstCell(prefix, suffix);
    for (double* cell : Cells(matrix)) {
        ReadAttribute(element, name.c_str(), *cell);
        ++name[prefix.size()];
    }
    const bool is_none = std::ranges::all_of(Cells(matrix), [](const double* cell) { return *cell == -1; });
    return is_none ? CVX_Matrix3x3() : matrix;
}

void PutBackObject(CVX_VornObject& parent, ObjectPtr object, int index, ObjectFinder& finder)
{
    CVX_VornObject& added = *object;
    parent.PutBackChild(std::move(object), index);
    if (!IsIdentityMatrix(parent.GetWorldMatrix()))
        added.RebuildEffects(); // they are made where the object is seen
    finder.RememberAll(added);
}
