// The strip under the quick bar, which shows the options of the current tool.
#pragma once

#include "ui/main_window/bars/bar.h"

#include <map>

class CVX_VornFooterSectionUI;

class CVX_VornFooterUI : public Bar {
public:
    explicit CVX_VornFooterUI(CVX_VornWorkspaceUI& workspace);
    ~CVX_VornFooterUI() override;

    CVX_Dialog* GetCurrentSection() const; // none for tools without options
    void DataToControls() override;

protected:
    void OnSize(int width, int height) override;

private:
    void ShowCurrentOptions();
    void SetTool(CVX_VornToolType tool);
    void ShowMeasurement(Point from, Point to); // of the ruler, in inches

    std::map<CVX_VornToolType, std::unique_ptr<CVX_VornFooterSectionUI>> sections_; // made when they are first shown
    CVX_VornFooterSectionUI* current_ = nullptr;
    std::optional<CVX_VornToolType> tool_;
    ChangeWatch watch_;
};
