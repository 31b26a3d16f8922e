#include "cutting/catalogue/material_preset.h"
#include "document/design.h"
#include "document/effects/effect_settings.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "document/style/pen.h"

#include <functional>

namespace {

const CVX_VornColor Red = CVX_VornColor::FromColorRef(0x0000FF);
const CVX_VornColor Blue = CVX_VornColor::FromColorRef(0xFF0000);

} // namespace

TEST(ObjectStyle, OnlyRealChangesCount)
{
    CVX_VornObjectShape shape;
    const CVX_VornPen pen;
    const struct {
        const char* name;
        std::function<void()> set;
        bool counts;
    } cases[] = {
        {"a color", [&] { shape.SetFillColor(Red); }, true},
        {"the same color", [&] { shape.SetFillColor(Red); }, false},
        {"the same color as inks",
         [&] {
             CVX_VornColor inks = Red;
             inks.mode = ColorMode::Cmyk;
             shape.SetFillColor(inks);
         },
         true},
        {"fill type: keep", [&] { shape.SetFillType(FillType::Keep); }, false},
        {"a pen", [&] { shape.SetPen(&pen); }, true},
        {"the same pen", [&] { shape.SetPen(&pen); }, false},
        {"another color for it", [&] { shape.SetStrokeColor(Red); }, true},
        {"its own color again", [&] { shape.SetPen(&pen); }, true},
        {"stroke type: keep", [&] { shape.SetStrokeType(StrokeType::Keep); }, false},
        {"cut type: keep", [&] { shape.SetCutDrawType(CutDrawType::Keep); }, false},
        {"cut type", [&] { shape.SetCutDrawType(CutDrawType::Draw); }, true},
        {"width 0", [&] { EXPECT_FALSE(shape.SetStrokeWidth(0)); }, false},
        {"width", [&] { EXPECT_TRUE(shape.SetStrokeWidth(2)); }, true},
        {"the same width", [&] { EXPECT_TRUE(shape.SetStrokeWidth(2)); }, false},
        {"scaled by 0", [&] { shape.ScaleStrokeWidth(0); }, false},
        {"no opacity below 0", [&] { EXPECT_FALSE(shape.SetFillOpacity(-0.5)); }, true},
        {"opacity 0", [&] { EXPECT_TRUE(shape.SetFillOpacity(0)); }, false},
        {"negative miter limit", [&] { EXPECT_FALSE(shape.SetMiterLimit(-1)); }, false},
        {"tool below 0", [&] { shape.SetTool(-3); }, false},
        {"hiding", [&] { shape.SetVisible(false); }, true},
        {"hiding again", [&] { shape.SetVisible(false); }, false},
    };
    for (const auto& each : cases) {
        ObjectChangeCounter = 0;
        each.set();
        EXPECT_EQ(ObjectChangeCounter != 0, each.counts) << each.name;
    }
    double opacity = 1;
    shape.GetFillOpacity(opacity);
    EXPECT_EQ(opacity, 0);
}

TEST(ObjectStyle, ContainersSpeakForTheirChildren)
{
    CVX_VornObjectGroup group;
    CVX_VornColor color;
    EXPECT_EQ(group.GetFillColor(color), Agreement::Empty);

    auto& first = Add(group, MakeRectangle(0, 0, 1, 1));
    Add<CVX_VornObjectGroup>(group); // has no value and doesn't count
    auto& inner = Add<CVX_VornObjectGroup>(group);
    auto& second = Add(inner, MakeRectangle(0, 0, 1, 1));
    first.SetFillColor(Red);
    second.SetFillColor(Blue);
    EXPECT_EQ(group.GetFillColor(color), Agreement::Differ);
    EXPECT_TRUE(color.Equals(Red));

    group.SetFillColor(Blue);
    EXPECT_EQ(group.GetFillColor(color), Agreement::Same);
    EXPECT_TRUE(color.Equals(Blue));
    EXPECT_FALSE(group.SetStrokeWidth(-1));

    // A clip mode is the group's own.
    group.SetClipMode(ClipMode::Mask);
    EXPECT_EQ(first.GetClipMode(), ClipMode::None);
}

TEST(ObjectStyle, DeepGroupsDoNotHang)
{
    ObjectPtr object = MakeRectangle(0, 0, 1, 1);
    for (int depth = 0; depth < 60; ++depth) {
        auto group = std::make_unique<CVX_VornObjectGroup>();
        group->AddChild(std::move(object));
        object = std::move(group);
    }
    CVX_VornCutMaterialPreset preset;
    EXPECT_EQ(object->Clone()->GetCutMaterialPreset(preset), Agreement::Empty);
}

TEST(ObjectStyle, WhatClipsAGroupTakesNoneOfItsLook)
{
    CVX_VornObjectGroup group;
    auto& member = Add(group, MakeRectangle(0, 0, 2, 2));
    auto& clip = Add(group, MakeRectangle(0, 0, 1, 1));
    group.SetClipMode(ClipMode::Mask);
    const CVX_LatticeSettings lattice;
    group.SetFillColor(Red);
    group.SetFillType(FillType::None);
    group.SetStrokeWidth(5);
    group.SetStyle(ObjectStyle::Shadow, true);
    group.SetLatticeSettings(&lattice, true);
    group.SetTool(1); // of a photograph, the clip is what is cut
    EXPECT_TRUE(member.HasEffects() && !clip.HasEffects() && !HasShadowStyle(clip) && clip.HasFill());
    EXPECT_EQ(ValueOf(clip, &CVX_VornObject::GetStrokeWidth), 1);
    EXPECT_EQ(ValueOf(clip, &CVX_VornObject::GetTool), 1);
    double width = 0;
    EXPECT_EQ(group.GetStrokeWidth(width), Agreement::Same);
    EXPECT_EQ(width, 5);
}

TEST(ObjectStyle, NoFillDropsTheGradient)
{
    CVX_VornObjectShape shape;
    CVX_VornGradient gradient;
    shape.SetGradient(&gradient);
    const CVX_VornGradient* held = nullptr;
    shape.GetGradient(held);
    shape.SetGradient(held); // its own
    ASSERT_EQ(shape.GetGradient(held), Agreement::Same);
    EXPECT_EQ(held->stops.size(), 2u);
    shape.SetFillType(FillType::None);
    shape.SetGradient(&gradient);
    shape.SetFillType(FillType::None); // it was none already
    shape.GetGradient(held);
    EXPECT_EQ(held, nullptr);
}

TEST(ObjectStyle, PresetsDecideBetweenCuttingAndDrawing)
{
    CVX_VornObjectGroup group;
    auto& shape = Add(group, MakeRectangle(0, 0, 1, 1));
    CVX_VornCutMaterialPreset preset;
    preset.name = L"Felt pen";
    preset.type = PresetType::Draw;
    shape.SetCutMaterialPreset(&preset);
    CutDrawType type = CutDrawType::Cut;
    shape.GetCutDrawType(type);
    EXPECT_EQ(type, CutDrawType::Draw);

    ObjectChangeCounter = 0;
    shape.SetCutMaterialPreset(&preset);
    EXPECT_EQ(ObjectChangeCounter, 0u);

    CVX_VornCutMaterialPreset common;
    EXPECT_EQ(group.GetCutMaterialPreset(common), Agreement::Same);
    EXPECT_EQ(common.name, L"Felt pen");
    Add(group, MakeRectangle(0, 0, 1, 1));
    EXPECT_EQ(group.GetCutMaterialPreset(common), Agreement::Differ);
    group.SetCutMaterialPreset(&preset);
    const ObjectPtr copy = group.Clone();
    EXPECT_TRUE(copy->PeekCutMaterialPreset() && copy->GetChild(1)->PeekCutMaterialPreset());
}

TEST(ObjectStyle, PropertiesAreCopiedByGroups)
{
    CVX_VornObjectShape source;
    source.SetFillColor(Red);
    const CVX_VornPen pen; // that it had before
    source.SetPen(&pen);
    source.SetStrokeColor(Blue);
    source.SetStrokeWidth(3);
    source.SetTool(2);
    source.SetLocked(true);
    source.name = L"source";
    CVX_VornLineStyle dashes;
    dashes.lengths = {3, 1};
    source.SetDashStyle(&dashes, false);

    const auto has = [&](const CVX_VornObject& target) {
        CVX_VornColor fill, stroke;
        double width = 0;
        int32_t tool = 0;
        target.GetFillColor(fill);
        target.GetStrokeColor(stroke);
        target.GetStrokeWidth(width);
        target.GetTool(tool);
        return std::array{fill.Equals(Red), stroke.Equals(Blue) && width == 3 && target.HasDash(),
                          target.name == L"source", target.IsLocked(), tool == 2};
    };
    const struct {
        CopyFlags flags;
        std::array<bool, 5> copied; // the tool always is
    } cases[] = {
        {0, {false, false, false, false, true}},
        {CopyFill, {true, false, false, false, true}},
        {CopyStroke, {false, true, false, false, true}},
        {CopyNames | CopyVisibility, {false, false, true, true, true}},
        {CopyEverything, {true, true, true, true, true}},
    };
    for (const auto& each : cases) {
        CVX_VornObjectShape target;
        source.CopyProperties(target, each.flags);
        EXPECT_EQ(has(target), each.copied) << each.flags.Bits();
    }
}

TEST(ObjectStyle, TheRootItselfIsNeverHidden)
{
    CVX_VornObjectRoot root;
    auto& layer = Add<CVX_VornObjectGroupFolder>(root);
    auto& shown = Add(layer, MakeRectangle(0, 0, 1, 1));
    auto& hidden = Add(layer, MakeRectangle(0, 0, 1, 1));
    hidden.SetVisible(false);
    layer.ToggleVisible();
    EXPECT_FALSE(shown.IsVisible());
    EXPECT_TRUE(hidden.IsVisible());
    root.SetVisible(false);
    root.SetLocked(true);
    EXPECT_TRUE(root.IsVisible() && !root.IsLocked());
    EXPECT_TRUE(!layer.IsVisible() && !hidden.IsVisible() && hidden.IsLocked());
}
