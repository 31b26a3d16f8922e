// A user at a machine whose head can be seen: it goes where the bytes say that the machine has got.
#pragma once

#include "cutting/catalogue/cutter_brand.h"
#include "platform/web/web_view.h"
#include "testing/cutting_user.h"
#include "testing/plotter.h"
#include "ui/printcut/machine_dialogs.h"

namespace item {
enum { Calibrate = 1449, Prev = 1450, Next = 1451, Print = 1452, Hints = 1457, Position = 1460, JogPad = 1461 };
}

struct MachineUserTest : CuttingUserTest {
    CVX_VornCutterSettings& UseModel(std::wstring_view brand_key, std::wstring_view model = {})
    {
        const auto& all = FindCutterList(CVX_VornCutterList::catalogue)->GetCutters();
        cutter = *std::ranges::find_if(all, [&](CVX_VornCutter* each) { return each->brand.key == brand_key; });
        TextList models;
        cutter->FillModelList(models);
        const auto row = model.empty() ? models.begin() : std::ranges::find(models, model);
        cutter->SetCurrentModel(static_cast<int32_t>(row - models.begin()));
        cutter->SelectModelByName(*row);
        UseCutter(*cutter);
        return Settings();
    }
    CVX_VornCutterSettings& Settings() const { return cutter->GetSettings(); }

    // In the numbers that the machine is sent at first. The end of a page makes the head's place the origin.
    SimulatedPlotter Plot() const
    {
        SimulatedPlotter plotter(blade_offset);
        const bool rewinds = cutter->brand.key == std::wstring_view(L"gccicraft"); // instead
        Point origin;
        int pages = 0;
        plotter.axes = [&](Point numbers) {
            if (std::exchange(pages, plotter.page_ends) != plotter.page_ends && !rewinds)
                origin = plotter.position;
            return origin + numbers;
        };
        plotter.Read(machine->bytes);
        plotter.axes = {};
        return plotter;
    }

    // From steps to the right and down, as the user sees the sheet, to the machine's numbers
    Point ToAxes(Point way) const
    {
        const Brand brand = cutter->brand.id;
        return brand == Brand::Janome ? Point{-way.y, way.x} : brand == Brand::KnkForce ? -way : Point{-way.y, -way.x};
    }

    // With the arrow keys, in ever smaller steps
    void JogTo(Point target)
    {
        constexpr UINT step_keys[] = {MOD_CONTROL | MOD_SHIFT, MOD_CONTROL, 0, MOD_SHIFT};
        const std::pair<UINT, Point> arrows[] = {
            {VK_LEFT, {-1, 0}}, {VK_RIGHT, {1, 0}}, {VK_UP, {0, -1}}, {VK_DOWN, {0, 1}}};
        for (int size = 3; size >= 0; --size) {
            for (const auto& [key, direction] : arrows) {
                const double steps = Dot(target - Plot().position, ToAxes(direction)) / Settings().jog_steps[size];
                for (int presses = static_cast<int>(steps + (size ? 0 : 0.5)); presses > 0; --presses)
                    Press(key, step_keys[size]);
            }
        }
        EXPECT_LE(Distance(Plot().position, target), 1.5) << "the head doesn't get there";
    }

    // Where the laser pointer stands from the blade, on the side that the brand has it
    Point PointerAt(Point offset) const
    {
        const Brand brand = cutter->brand.id;
        if (brand == Brand::BossKut || brand == Brand::Janome)
            return {offset.x, -offset.y};
        if (brand == Brand::Rheinstern || brand == Brand::USCutter)
            return -offset;
        return cutter->GetModelName().find(L"Platinum") != std::wstring::npos ? offset : Point{-offset.x, offset.y};
    }

    // Its path below "Hints", without the extension; it must be there.
    static std::string HintPage(HWND dialog, int pane = item::Hints)
    {
        const std::string address = RecordedWebView::Over(GetDlgItem(dialog, pane))->GetAddress();
        EXPECT_TRUE(CVX_FilePath(FromUtf8(address.substr(std::size("file://") - 1))).Exists()) << address;
        const size_t start = address.rfind("Hints/") + std::size("Hints/") - 1;
        return address.substr(start, address.rfind('.') - start);
    }

    static std::wstring Text(HWND dialog, int id) { return GetWindowTextW(GetDlgItem(dialog, id)); }

    CVX_VornCutter* cutter = nullptr;
    double blade_offset = 0; // in steps
};
