// The open projects of the program's main window, and what they share.
#pragma once

#include "document/project/project.h"
#include "document/text/font_library.h"

// The page of the printer that documents are printed on. In inches.
struct CVX_PrinterPage {
    CVX_WideBuffer printer_name;
    double horizontal_resolution = 300, vertical_resolution = 300; // dots per inch; nothing reads them
    double paper_width = 1, paper_height = 1;
    Bounds margins; // that it can't print on
};

class CVX_VornDataList {
public:
    // There is one at a time, for code that doesn't know the main window.
    static std::unique_ptr<CVX_VornDataList> Create(); // none while there is one
    static CVX_VornDataList* GetActive();
    static CVX_VornDataList* GetOwn(); // the same, but none on a worker, which has no business with the projects
    ~CVX_VornDataList();
    CVX_VornDataList(const CVX_VornDataList&) = delete;
    CVX_VornDataList& operator=(const CVX_VornDataList&) = delete;

    const std::vector<std::unique_ptr<CVX_VornProject>>& Projects() const { return projects_; } // as their tabs stand
    CVX_VornProject* GetCurrentProject() const { return current_; }
    void SetCurrentProject(CVX_VornProject* project) { current_ = project; }

    CVX_VornProject* AddProject(std::unique_ptr<CVX_VornProject> project); // and makes it current
    bool RemoveProject(uint32_t id);                                       // the one before it becomes current
    bool MoveProject(int from, int to);                                    // in front of the one at `to`
    CVX_WideBuffer GetNextUntitledName() const;

    CVX_VornFontLibrary& GetFontLibrary() { return fonts_; }

    CVX_PrinterPage printer;

private:
    CVX_VornDataList() = default;

    std::vector<std::unique_ptr<CVX_VornProject>> projects_;
    CVX_VornProject* current_ = nullptr;
    CVX_VornFontLibrary fonts_;
};
