/*
 * Ends an import, either with an error code and no object or with a drawing that has points and a
 * bearable size.
 */
#include "formats/foreign/foreign_importer.h"

#include "platform/system/cancel.h"

ObjectPtr ForeignImporter::Fail(ForeignError error)
{
    error_code = static_cast<uint32_t>(error);
    return nullptr;
}

ObjectPtr ForeignImporter::Finish(ObjectPtr drawing, const CVX_FilePath& file)
{
    constexpr double LongestSide = 1e8;
    if (drawing->CountPoints(true) == 0 || IsCancelled())
        return Fail(ForeignError::NothingRecognized);
    const Bounds& box = drawing->GetHullBounds();
    // Put as a negation so that a size of NaN fails too.
    if (!(box.Width() <= LongestSide && box.Height() <= LongestSide))
        return Fail(ForeignError::TooLarge);
    drawing->SetSourceFile(file);
    return drawing;
}

ObjectPtr ForeignImporter::OnlyChildOrAll(ObjectPtr group)
{
    if (group->Children().size() != 1)
        return group;
    // Detached so that it outlives the group, which ends with this call.
    ObjectPtr child = group->DetachChild(group->GetChild(0));
    child->name = group->name;
    return child;
}
