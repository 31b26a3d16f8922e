// Outlines and matrices.
#include "formats/native/elements.h"
#include "formats/native/point_text.h"
#include "formats/native/vtel.h"
#include "platform/system/cancel.h"

void CVX_VornVtel::WritePathList(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    const auto new_key = [this](uint32_t below) { return plain_points_ ? 0 : NewPointKey(below); };
    PointKeys keys{.list = new_key(ListKeys), .plain = plain_points_, .older = !Since(5)};
    writer.AppendRaw("<path_list");
    WriteAttribute(writer, "emw", object.em_width);
    WriteAttribute(writer, "emh", object.em_height);
    WriteUnsigned(writer, "emx", keys.list);
    writer.AppendRaw(" >\n");
    std::string points;
    for (const auto& contour : object.Path().Subpaths()) {
        if (IsCancelled())
            break;
        keys.contour = new_key(ContourKeys);
        ++keys.index;
        writer.AppendRaw("<").AppendRaw(dialect_.contour_element);
        WriteUnsigned(writer, "i", keys.index);
        WriteAttribute(writer, "t", contour->nestingRole, RoleLetters);
        WriteUnsigned(writer, "s", keys.contour);
        if (contour->pierce)
            WriteAttribute(writer, "pierce", true);
        if (!contour->Points().empty()) {
            points.assign(" pts=\"");
            AppendPointText(points, *contour, keys);
            writer.AppendRaw(points).AppendRaw("\"");
        }
        writer.AppendRaw("/>\n");
    }
    writer.AppendRaw("</path_list>\n");
}

bool CVX_VornVtel::ReadPathList(CVX_VornObject& object, const CVX_XmlElement& element)
{
    ReadNumber(element, "emw", object.em_width);
    ReadNumber(element, "emh", object.em_height);
    const uint32_t emx = ReadUnsigned(element, "emx");
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (IsCancelled())
            break;
        if (child.IsNamed(dialect_.contour_element))
            ReadPathElement(object, child, emx);
    }
    object.Path().DetachSubpath(); // what is left of a faulty one
    return true;
}

CVX_VornSubpath* CVX_VornVtel::ReadPathElement(CVX_VornObject& object, const CVX_XmlElement& element, uint32_t emx)
{
    CVX_XmlNode points;
    if (!element.GetAttribute("pts", points))
        return nullptr;
    const PointKeys keys{emx, ReadUnsigned(element, "s"), ReadUnsigned(element, "i"), plain_points_, !Since(5)};
    CVX_VornSubpath* contour = ReadPointText(points.GetUtf8(), keys, object.Path());
    if (!contour) {
        context.error_code = 1;
        return nullptr;
    }
    ReadAttribute(element, "t", contour->nestingRole, RoleLetters);
    ReadAttribute(element, "pierce", contour->pierce);
    return contour;
}

void CVX_VornVtel::WriteMatrix(const char* name, const CVX_Matrix3x3& matrix, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<").AppendRaw(name);
    char cell[] = "a";
    for (const double* value : Cells(matrix)) {
        WriteAttribute(writer, cell, *value);
        ++*cell;
    }
    writer.AppendRaw(" />\n");
}

void CVX_VornVtel::WriteTransform(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    WriteMatrix("transform", object.GetMatrix(), writer);
}

bool CVX_VornVtel::ReadTransform(CVX_VornObject& object, const CVX_XmlElement& element)
{
    CVX_Matrix3x3 matrix = object.GetMatrix();
    ReadTransformInto(matrix, element);
    object.SetMatrix(matrix, StoreMatrix | SkipPath);
    return true;
}

bool CVX_VornVtel::ReadTransformInto(CVX_Matrix3x3& matrix, const CVX_XmlElement& element)
{
    char cell[] = "a";
    for (double* value : Cells(matrix)) {
        ReadAttribute(element, cell, *value);
        ++*cell;
    }
    // Texts that are no numbers read as 0, and old programs wrote -1 for no matrix.
    const auto cells = Cells(matrix);
    for (const double nothing : {0.0, -1.0}) {
        if (std::ranges::all_of(cells, [=](const double* value) { return *value == nothing; }))
            matrix = {};
    }
    return true;
}
