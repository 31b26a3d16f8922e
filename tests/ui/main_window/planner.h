// A user who now and then has a plan: many commands are about something that hardly comes about by chance.
#pragma once

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/cutter_list.h"
#include "cutting/catalogue/reg_marks.h"
#include "document/project/page.h"
#include "platform/printing/printing.h"
#include "platform/system/threads.h"
#include "resources/dialogs/files_and_preferences.h"
#include "resources/dialogs/objects_and_pages.h"
#include "testing/window_items.h"
#include "ui/main_window/monkey.h"

#include <deque>

class Planner : public Monkey {
protected:
    Planner()
    {
        printer_.pdf_path = folder.Path(L"sheet.pdf");
        printer_.in_dialog = [](std::vector<PrintOption>& options) {
            if (options.size() > 1)        // else it is the page's setup
                options[1].checked = true; // registration marks
            return true;
        };
    }

    // Each part of a plan is a step of its own, and others may come between.
    void StepOrPlan()
    {
        if (!window.GetCurrentPage() || GetCapture() || !canvas.IsVisible())
            return Step();
        if (plan_.empty() && Below(6) == 0)
            Plan();
        if (plan_.empty() || Below(5) == 0)
            return Step();
        step_name_ += " planned";
        if (canvas.GetBaseToolType() != CVX_VornToolType::Arrow)
            return window.SetTool(CVX_VornToolType::Arrow); // another may have something in hand
        const auto part = std::move(plan_.front());
        plan_.pop_front();
        part();
    }

private:
    void Plan()
    {
        using namespace command;
        switch (Below(uses_projects_ ? 19 : 18)) {
        case 0:
            Draw({MakeCircle(3, 4, 2), MakeRectangle(4, 3, 3, 1)});
            return RunOneOf({Union, Intersection, Exclude, FrontMinusBack, BackMinusFront, Knockout});
        case 1:
            Draw({MakeCircle(3, 4, 2), MakeRectangle(7, 3, 3, 1), MakeCircle(5, 8, 1)});
            RunOneOf({Merge, Group, Nest, AlignLeft, AlignRight, AlignTop, AlignBottom, AlignCenters,
                      AlignHorizontalCenter, AlignVerticalCenter, DistributeLeft, DistributeCenterHorizontally,
                      DistributeRight, DistributeSpaceHorizontally, DistributeTop, DistributeCenterVertically,
                      DistributeBottom, DistributeSpaceVertically});
            return RunOneOf({BreakApart, Ungroup, Simplify, OffsetPath, BringForward, SendBackward, LayerToTop});
        case 2:
            Draw({MakeRectangle(2, 3, 4, 2), MakeCircle(4, 4, 2)});
            RunOneOf({SetClipPath});
            return RunOneOf({ReleaseClipPath});
        case 3:
            Draw({MakeRectangle(2, 3, 4, 2), MakeCircle(4, 4, 2)});
            RunOneOf({SetMask});
            return RunOneOf({ReleaseMask});
        case 4: Draw({MakeLine({2, 6}, {9, 3}), MakeCircle(3, 8, 0.4)}); return RunOneOf({ObjectOnPath});
        case 5:
            Draw({MakeLine({2, 2}, {5, 4}), MakeLine({5, 4}, {8, 2})});
            RunOneOf({JoinPaths});
            return RunOneOf({ClosePath, ReversePath, StrokeToPath, Simplify, PathDetails});
        case 6:
            Draw({MakeRectangle(2, 3, 4, 2)});
            RunOneOf({Lattice, LineFill, Pierce, Rhinestones});
            RunOneOf({RemoveEffects, Duplicate, Scale});
            return RunOneOf({RemoveEffects});
        case 7:
            Then([this] { PlaceFile(Below(2) ? L"photo.jpg" : L"transparent.png"); });
            RunOneOf({Grayscale, BlackAndWhite, BrightnessContrast, Halftone});
            return RunOneOf({Grayscale, Halftone, Duplicate});
        case 8: Draw({MakeRectangle(2, 3, 4, 2)}); return Then([this] { SplitRectangle(); });
        case 9:
            if (Project().Pages().size() < 4)
                RunOneOf({command::AddPage});
            Draw({MakeCircle(3, 4, 2)});
            RunOneOf({SendLayerToPage});
            return RunOneOf({SendLayerToPage, DeletePage});
        case 10: Then([this] { Trace(); }); return RunOneOf({Simplify, ClosePath, ReversePath});
        case 11:
            Then([this] { Write(); });
            Then([this] {
                if (!Layers().empty())
                    Select({Layers().back().get()});
            });
            RunOneOf({TextSize1, TextSize2, TextSize3, TextSize4, TextSize5, TextSize6, TextSize7, TextSize8, TextSize9,
                      TextSize10, TextSizeCustom, FontPreview});
            for (int i = 0; i < 3; i++)
                Then([this] { UseSection(SectionId::Text); });
            return;
        case 12:
            Draw({MakeCircle(3, 4, 2), MakeRectangle(7, 3, 3, 1)});
            return RunOneOf({Extrude3D,         Rotate3D,   Arch,         BarrelDistortion,
                             BridgeWarp,        Bulge,      Canned,       DropShadow,
                             TitleCrawl,        Wave,       Wrapper,      CastShadow,
                             Perspective,       RandomEdge, SphericalMap, ShadowLayer,
                             SymmetricalMirror, Weeding,    Rotate,       Scale});
        case 13:
            Draw({MakeCircle(5, 5, 2)});
            Then([this] { PrintWithMarks(); });
            return RunOneOf({MatVertical, MatHorizontal, DeletePage, Scale});
        case 14:
            Draw({MakeCircle(3, 4, 2)});
            RunOneOf({Hide, HideAll, HideAllLayers});
            return RunOneOf({ShowAll, ShowAllLayers, ToggleAllLayersVisible});
        case 15:
            Draw({MakeCircle(3, 4, 2)});
            RunOneOf({Lock, LockAll, LockAllLayers});
            return RunOneOf({UnlockAll, UnlockAllLayers, ToggleAllLayersLocked});
        case 16:
            RunOneOf({AddLayerFolder, EditGuidelines});
            Then([this] { AddGuideline(); });
            RunOneOf({LockGuidelines, RemoveEmptyLayers});
            return RunOneOf({UnlockGuidelines, RemoveEmptyLayers, ClearGuidelines});
        case 17:
            Draw({MakeCircle(3, 4, 2), MakeRectangle(7, 3, 3, 1)});
            Then([this] { EditLineStyle(dialog::line_style::Add); });
            Draw({MakeCircle(6, 8, 1)});
            return Then([this] { EditLineStyle(OneOf({dialog::line_style::Add, dialog::line_style::Replace})); });
        default:
            Draw({MakeCircle(3, 4, 2)});
            RunOneOf({Copy, Cut});
            Then([this] { Below(2) ? void(NewProject()) : void(window.ActivateProject(Below(3))); });
            RunOneOf({Paste, PasteInPlace, PasteAutoFill});
            return RunOneOf({Paste});
        }
    }

    void Then(std::function<void()> part) { plan_.push_back(std::move(part)); }
    void RunOneOf(std::initializer_list<int> commands)
    {
        Then([this, command = OneOf(commands)] {
            step_name_ += " command " + std::to_string(command);
            Command(command);
        });
    }

    void Draw(std::initializer_list<std::shared_ptr<CVX_VornObject>> shapes) // and select them
    {
        const auto drawn = std::make_shared<std::vector<int32_t>>();
        Then([this, drawn, shapes = std::vector(shapes)] {
            for (const auto& shape : shapes) {
                drawn->push_back(window.AddCopy(*shape)->GetId());
                RunMessages();
            }
        });
        Then([this, drawn] {
            Selection().Clear();
            for (const int32_t id : *drawn)
                Selection().AddObject(FindObjectById(Page().Root(), id));
            window.UpdateTextObjects();
            window.Notify(Change::Selection);
        });
    }

    static std::shared_ptr<CVX_VornObject> MakeLine(Point from, Point to)
    {
        auto line = std::make_shared<CVX_VornObjectShape>();
        line->Path().MoveTo({from.x * K, from.y * K});
        line->Path().LineTo({to.x * K, to.y * K});
        line->Path().EndSubpath();
        return line;
    }

    void Write()
    {
        window.SetTool(CVX_VornToolType::Text);
        const POINT place = PixelOf(2 + Below(6), 2 + Below(8));
        Click(canvas.GetWindow(), place.x, place.y);
        Type(OneOf({L"Ag fi", L"Ä.", L"one\ntwo"}));
        window.SetTool(CVX_VornToolType::Arrow);
    }

    void SplitRectangle()
    {
        pressed_ = true;
        window.SetTool(CVX_VornToolType::ArrowNode);
        const POINT from = PixelOf(1.5, 2.5), to = PixelOf(2.5, 5.5); // round two corners
        Drag(canvas.GetWindow(), from, to);
        Command(command::SplitPath);
    }

    void EditLineStyle(int button)
    {
        WhenIdle([=, this] {
            const HWND dialog = GetActiveWindow();
            for (const int length : {0, 1}) {
                SetFocus(GetDlgItem(dialog, dialog::line_style::FirstLength + length));
                SendMessageW(GetFocus(), EM_SETSEL, 0, -1);
                Type(std::to_wstring(1 + Below(30)));
            }
            ClickItem(dialog, button);
        });
        step_name_ += " line style";
        CVX_VornPropertiesUI4& panel = window.GetPanel();
        panel.ShowSection(SectionId::Appearance);
        ClickItem(panel.GetSection(SectionId::Appearance).GetWindow(), 1143);
        canvas.Focus();
    }

    void AddGuideline()
    {
        WhenIdle([] {
            ClickItem(GetActiveWindow(), dialog::guidelines::Add);
            ClickItem(GetActiveWindow(), IDOK);
        });
        step_name_ += " guideline";
        Command(command::EditGuidelines);
    }

    void Trace()
    {
        using namespace dialog::trace_image;
        WhenIdle([this] {
            const HWND dialog = GetActiveWindow();
            NextFile(folder.Path(Below(2) ? L"photo.jpg" : L"transparent.png"));
            ClickItem(dialog, ChooseImage);
            ClickItem(dialog, OneOf({BreakApart, AddImageLayer, ShowNodes}));
            while (IsWindowVisible(FindItem(dialog, Progress))) {
                Advance(300);
                WaitEvent().Wait(1);
            }
            ClickItem(dialog, IDOK);
        });
        step_name_ += " trace";
        Command(command::TraceImage);
    }

    // For a machine that looks for them
    void PrintWithMarks()
    {
        step_name_ += " print";
        const auto& all = FindCutterList(CVX_VornCutterList::catalogue)->GetCutters();
        CVX_VornCutter* cutter = *std::ranges::find(all, Brand::Gcc, [](const auto* each) { return each->brand.id; });
        CVX_VornCutterList& users = *FindCutterList(CVX_VornCutterList::user_list);
        users.Add(cutter);
        users.SetCurrent(cutter);
        window.OnCutterChanged();
        GetCurrentRegMarks()->SetOffsetType(OneOf({RegMarksPlace::Paper, RegMarksPlace::Design}));
        Command(command::Print);
        users.Remove(cutter);
        window.OnCutterChanged();
    }

    StandInPrinter printer_;

protected:
    std::deque<std::function<void()>> plan_;
};
