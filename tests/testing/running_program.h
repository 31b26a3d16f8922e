// The whole program with its real main window, without a display. For benchmarks; tests take main_window.h.
#pragma once

#include "app/application.h"
#include "app/wiring.h"
#include "document/style/default_style.h"
#include "document/text/glyph_attributes.h"
#include "foundation/language.h"
#include "foundation/settings/preferences.h"
#include "platform/windows/testing.h"
#include "ui/canvas/control_mat.h"
#include "ui/main_window/main_window.h"
#include "undo/project_history.h"

// It starts with the default preferences, without library window and project, and ends without a question.
class RunningProgram {
public:
    // `prepare` runs when there is a platform and no window yet: for SetScreen, preferences and answers.
    explicit RunningProgram(const std::function<void()>& prepare = {})
    {
        if (prepare)
            prepare();
        window.Create(nullptr);
        window.Show();
        RunMessages();
    }
    ~RunningProgram()
    {
        window.NotifyTools();
        for (const std::unique_ptr<CVX_VornProject>& project : window.GetDataList().Projects())
            HistoryOf(*project).DeleteUndoFiles(true);
    }

    // An empty mat of 12 by 12 inches, fitted to the window
    CVX_VornProject& NewProject()
    {
        auto project = std::make_unique<CVX_VornProject>();
        project->title = window.GetDataList().GetNextUntitledName();
        CVX_VornProject& added = window.AddProject(std::move(project));
        RunMessages();
        return added;
    }

    // The current ones
    CVX_VornProject& Project() const { return *window.GetCurrentProject(); }
    CVX_VornPage& Page() const { return *window.GetCurrentPage(); }
    CVX_VornSelection& Selection() const { return Page().selection; }
    CVX_UndoManager_Vorn& History() const { return HistoryOf(Project()); }
    const std::vector<ObjectPtr>& Layers() const { return Page().Root().Children(); }

    void Command(int id) { Choose(window.GetWindow(), id); }

    // The canvas's pixel of a point on the mat, in inches
    POINT PixelOf(double x, double y) const
    {
        const Point pixel = canvas.DocumentToScreen({x, y});
        return {static_cast<int>(std::lround(pixel.x)), static_cast<int>(std::lround(pixel.y))};
    }

private:
    struct Start {
        Start()
        {
            WireLayers();
            application.OnAppInit();
            GetPreferences().SetDefaults();
            LoadLanguageModule(GetPreferences().language_code = L"EN"); // a test before may have kept another
            GetPreferences().shapes_window_shown = false;
            CVX_VornRecentEntries().Save();
            CurrentGlyphAttributes = {};
            GetDefaultStyle() = {};
        }
        ~Start() { application.OnAppExit(); }

        HeadlessPlatform platform;
        CVX_Application application;
    } start_;

public:
    MainWindow window;
    CVX_VornControlMatUI& canvas = window.GetMatUI();

private:
    PretendedLoop loop_{[this](MSG& message) { HandleProgramMessage(window.GetWindow(), message); }};
};
