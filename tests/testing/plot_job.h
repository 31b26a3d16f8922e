// Reads what any model of the catalogue was sent.
#pragma once

#include "cutting/catalogue/cutter_brand.h"
#include "devices/binary/gpgl_device.h"
#include "testing/binary_protocols.h"
#include "testing/plotter.h"

// What the machine makes of its bytes, in the axes of MapPoint
inline SimulatedPlotter PlotJob(CVX_VornCutter& cutter, const std::string& bytes, HolderKind tool = HolderKind::Blade)
{
    CVX_VornCutterSettings& settings = cutter.GetSettings();
    const bool drags_blade = tool == HolderKind::Blade && !settings.HasOption(ModelOption::CompensatesBlade);
    SimulatedPlotter plotter(drags_blade ? settings.GetCutTool(0)->offset : 0);
    const std::wstring_view brand = cutter.brand.key;
    if (brand == L"Roland" && cutter.GetModelName() == L"STIKA")
        plotter.axes = [](Point numbers) { return Point{numbers.y, numbers.x}; };
    if (brand == L"janome")
        plotter.axes = [](Point numbers) { return Point{-numbers.x, numbers.y}; };
    if (dynamic_cast<GpglDevice*>(
            cutter.CreateDevice().get())) { // y comes first, and the machine turns its blade by itself
        const double mat_edge = brand == L"silhouette_portrait" ? 40 : 0;
        plotter.axes = [=](Point numbers) { return Point{numbers.y, numbers.x - mat_edge}; };
        plotter.blade_offset = 0;
    }
    if (brand == L"pembrolin")
        PlotEmalto(bytes, plotter);
    else if (brand == L"pazzles" || brand == L"pazzlesvue")
        PlotPazzles(bytes, plotter);
    else
        plotter.Read(bytes);
    return plotter;
}
