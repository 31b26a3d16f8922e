#include "ui/file_dialogs/scratch_project.h"

#include "document/project/page.h"
#include "formats/export/exporter.h"
#include "undo/project_history.h"

#include <cmath>

ScratchProject::ScratchProject()
{
    project_.SetCurrentPage(&project_.AddPage(std::make_unique<CVX_VornPage>(project_)));
}

ScratchProject::~ScratchProject()
{
    HistoryOf(project_).DeleteUndoFiles(true);
}

bool ScratchProject::Export(ObjectPtr object, const CVX_FilePath& file)
{
    const auto thousandths = [](double inches) {
        return static_cast<int32_t>(std::clamp(std::ceil(inches * 1000), 1.0, double(MaximumMatWidth)));
    };
    object->SetPosition(0, 0);
    project_.mat_orientation = MatOrientation::Vertical;
    project_.mat_hu = project_.material_hu = thousandths(object->GetWidth());
    project_.mat_wu = project_.material_wu = thousandths(object->GetHeight());

    CVX_VornPage& page = *project_.GetCurrentPage();
    page.Root().AddChild(std::move(object));
    CVX_VornExportOptions options;
    const std::unique_ptr<CVX_VornObjectExporter> exporter = MakeExporter(file.GetExtension());
    const bool written = exporter && exporter->Export(project_, &page, file, options);
    page.Root().RemoveAllChildren();
    return written;
}
