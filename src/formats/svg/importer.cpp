#include "formats/svg/importer.h"

#include "document/objects/object_tree.h"
#include "formats/svg/object_builder.h"
#include "foundation/settings/preferences.h"

#include <ranges>

namespace {

// In internal units, some 26 km. Transforms can take a shape anywhere, and beyond what is a number.
constexpr double FarthestPlace = 1e8;

double GetUnitsPerInch(ImportFlags flags)
{
    if (flags.Has(ImportFlag::At72Dpi))
        return 72;
    return flags.Has(ImportFlag::At96Dpi) ? 96 : SvgUnitsPerInch();
}

bool IsInReach(const CVX_VornObject& leaf)
{
    const Bounds& box = leaf.GetHullBounds();
    const CVX_Matrix3x3 matrix = leaf.GetWorldMatrix();
    const auto is_below = [](double limit) { return [=](double value) { return std::abs(value) < limit; }; };
    return std::ranges::all_of(std::array{box.left, box.top, box.right, box.bottom}, is_below(FarthestPlace)) &&
           std::ranges::all_of(std::array{matrix.m00, matrix.m01, matrix.m10, matrix.m11}, is_below(1e100));
}

// Whether anything of the object is left
bool RemoveWhatIsOutOfReach(CVX_VornObject& object)
{
    if (!object.IsContainer())
        return IsInReach(object);
    for (CVX_VornObject* child : ChildrenOf(object) | std::views::reverse) {
        if (!RemoveWhatIsOutOfReach(*child) && !IsClip(*child))
            object.RemoveChild(child);
    }
    return !GetMembers(object).empty();
}

// The last one; the marks are taken off all.
CVX_VornObject* FindRegMarksShape(CVX_VornObject& object)
{
    CVX_VornObject* found = std::exchange(object.tag, 0) == SvgObjectBuilder::RegMarksTag ? &object : nullptr;
    for (const ObjectPtr& child : object.Children()) {
        if (CVX_VornObject* below = FindRegMarksShape(*child))
            found = below;
    }
    return found;
}

} // namespace

double SvgUnitsPerInch()
{
    static constexpr double by_code[] = {72, 90, 96, 100, 300};
    const int32_t code = GetPreferences().svg_dpi;
    return by_code[code >= 0 && code < std::ssize(by_code) ? code : 0];
}

ObjectPtr CVX_VornObjectImporterSvg::Import(const CVX_FilePath& file, ImportFlags flags)
{
    SvgObjectBuilder builder(GetUnitsPerInch(flags));
    vxsvgparser::CVX_SvgParser(builder).ParseFile(file);
    ObjectPtr root = Finish(builder, flags);
    if (root) {
        root->name = file.GetFileName();
        root->SetLibrary(root->name.GetText());
        root->SetSourceFile(file);
    }
    return root;
}

ObjectPtr CVX_VornObjectImporterSvg::ImportFromMemory(std::string_view text, ImportFlags flags)
{
    SvgObjectBuilder builder(GetUnitsPerInch(flags));
    vxsvgparser::CVX_SvgParser(builder).ParseMemory(text);
    return Finish(builder, flags);
}

bool CVX_VornObjectImporterSvg::CanImport(const CVX_FilePath& file)
{
    return vxsvgparser::CVX_SvgParser::ReadText(file).has_value();
}

ObjectPtr CVX_VornObjectImporterSvg::Finish(SvgObjectBuilder& builder, ImportFlags flags)
{
    ObjectPtr root = builder.TakeRoot();
    left_out = builder.left_out;
    page = builder.page;
    if (!root)
        return nullptr;
    missing_fonts = builder.missing_fonts;
    root->TransformGeometry(builder.GetPlacement(), StoreMatrix);
    if (!RemoveWhatIsOutOfReach(*root))
        return nullptr;
    builder.FitLooks(*root);
    builder.ApplyFilters(*root);
    left_out = builder.left_out;
    const Point corner = {root->GetBounds().left, root->GetBounds().top};
    if (!flags.Has(ImportFlag::KeepPosition) && corner != Point())
        root->TransformGeometry(Translation(-corner), StoreMatrix);
    if (CVX_VornObject* marks = FindRegMarksShape(*root))
        reg_marks_ = marks->DetachFromParent();
    return root;
}

ImportedDrawing ImportSvg(const CVX_FilePath& file, int32_t)
{
    CVX_VornObjectImporterSvg importer;
    ImportedDrawing drawing = {importer.Import(file)};
    drawing.left_out = importer.left_out;
    drawing.missing_fonts = importer.missing_fonts;
    drawing.page = importer.page;
    if (const CVX_VornObject* marks = importer.GetRegMarksShape())
        drawing.frame = marks->GetBounds();
    return drawing;
}
