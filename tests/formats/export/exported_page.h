// A page to export, filled from SVG text.
#pragma once

#include "cutting/catalogue/cutter.h"
#include "cutting/catalogue/cutter_list.h"
#include "document/project/page.h"
#include "document/project/project.h"
#include "formats/export/exporter.h"
#include "formats/svg/importer.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

// Makes sure the current cutter has registration marks. It returns at once if that is so, which
// makes repeated calls cheap, and the choice outlasts the test that made it.
inline void UseCutterWithMarks()
{
    if (GetCurrentRegMarks())
        return;
    CVX_VornCutterList& cutters = *CVX_VornCutterList::Create(CVX_VornCutterList::user_list);
    CVX_VornCutterList& catalogue = *CVX_VornCutterList::Create(CVX_VornCutterList::catalogue);
    catalogue.BuildCatalogue(0);
    for (CVX_VornCutter* cutter : catalogue.GetCutters()) {
        // Tries one cutter after another as the current one. After the first with marks the rest
        // are skipped, while those tried before it stay in the user list.
        if (!GetCurrentRegMarks()) {
            cutters.Add(cutter);
            cutters.SetCurrent(cutter);
        }
    }
}

class ExportedPage : public testing::Test {
protected:
    ExportedPage()
    {
        project.SetMatSize(12, 12);
        project.cut_area = {0, 0, 12, 12}; // whichever cutter an earlier test chose
    }

    // One element, in internal units
    CVX_VornObject& Add(const std::string& element)
    {
        const ObjectPtr drawing = CVX_VornObjectImporterSvg().ImportFromMemory(
            "<svg>" + element + "</svg>", ImportFlag::KeepPosition | ImportFlag::At96Dpi);
        // Takes the first child out of the imported drawing, which ends with this function.
        // Further elements in the string would be lost with it.
        page.Root().AddChild(drawing->DetachChild(drawing->GetChild(0)));
        return *page.Root().Children().back();
    }

    TemporaryFolder folder;
    // Built from folder, which therefore has to be declared before it. The same holds for page and
    // project below.
    CVX_FilePath file{folder.Path(L"abc.out")};
    CVX_VornProject project;
    CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
    CVX_VornExportOptions options;
};
