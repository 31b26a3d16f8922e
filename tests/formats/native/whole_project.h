// A project with everything in it, and how it looks.
#pragma once

#include "cutting/catalogue/material_preset.h"
#include "document/objects/canvas.h"
#include "document/objects/group_path.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "document/style/pen.h"
#include "formats/native/documents.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"

#include <numeric>

inline constexpr int Columns = 10, Resolution = 96;

struct WholeProject : Documents {
    WholeProject()
    {
        RegisterMediaImporters();
        SetSideFileFolder(CVX_FilePath(side_files.Path()));
        CVX_Image photo;
        photo.Allocate(60, 40, 32);
        for (int y = 0; y < 40; ++y) {
            for (int x = 0; x < 60; ++x) {
                const uint8_t color[] = {uint8_t(x * 4), uint8_t(y * 6), 90, uint8_t(x < 30 ? 255 : 128)};
                std::ranges::copy(color, photo.Row(y) + 4 * x);
            }
        }
        EXPECT_TRUE(picture.WriteAll(*photo.EncodePng(), true));
    }
    ~WholeProject() override
    {
        project.DeletePages();
        SetSideFileFolder({});
        CVX_MediaImporterRegistry::DeleteAll();
    }

    // Into the next cell of the page, an inch and a half large
    template<class Object>
    Object& Place(std::unique_ptr<Object> object)
    {
        Object& added = Add(*layer, std::move(object));
        added.SetPosition(0.2 + cell % Columns * 1.5, 0.2 + cell / Columns * 1.5);
        ++cell;
        return added;
    }
    template<class Change>
    CVX_VornObjectShape& PlaceShape(Change change)
    {
        auto shape = MakeShape();
        change(*shape);
        return Place(std::move(shape));
    }
    static std::unique_ptr<CVX_VornObjectShape> MakeShape()
    {
        auto shape = MakeCircle(0.5, 0.5, 0.5);
        shape->Path().AddCircle({0.3 * K, 0.3 * K, 0.7 * K, 0.7 * K});
        shape->SetFillColor(CVX_VornColor::FromColorRef(0x4080C0));
        return shape;
    }
    std::unique_ptr<CVX_VornObjectImage> MakeImage(const CVX_Rect* crop = nullptr) const
    {
        auto image = std::make_unique<CVX_VornObjectImage>();
        EXPECT_TRUE(image->SetPictureFromFile(picture, crop));
        return image;
    }

    void AddStyles();
    void AddEffects();
    void AddGroups();
    void AddTexts();
    void AddPictures();

    TemporaryFolder side_files;
    const CVX_FilePath picture{folder.Path(L"photo.png")};
    CVX_VornObject* layer = &Add<CVX_VornObjectGroupFolder>(root);
    int cell = 0;
};

inline void WholeProject::AddStyles()
{
    for (int i = 0; i < 2; ++i)
        PlaceShape([=](auto& s) { s.SetFillRule(FillRule(i)); });
    PlaceShape([](auto& s) { s.SetFillType(FillType::None); });
    PlaceShape([](auto& s) { s.SetFillOpacity(0.3); });
    for (int i = 0; i < 2; ++i) {
        CVX_VornGradient gradient;
        gradient.kind = GradientKind(i);
        gradient.SetStops({{0, CVX_VornColor::FromColorRef(0x3030D0), 1},
                           {0.3f, CVX_VornColor::FromColorRef(0x30D0F0), 0.7f},
                           {1, CVX_VornColor::FromColorRef(0xD07030), 0.2f}});
        auto& shape = PlaceShape([&](auto& s) {
            s.SetFillType(FillType::Gradient);
            s.SetGradient(&gradient, &s.GetBounds());
        });
        shape.RotateAboutCenter(40);
        shape.Scale(1, 1.01, BakePoints | StoreMatrix);
    }
    for (int i = 0; i < 3; ++i) {
        PlaceShape([=](auto& s) {
            s.SetStrokeWidth(8);
            s.SetStrokeCap(StrokeCap(i));
            s.SetStrokeJoin(StrokeJoin(i));
            s.SetMiterLimit(1 + i);
            s.SetStrokeOpacity(0.4 + i * 0.2);
        });
    }
    PlaceShape([](auto& s) { s.SetStrokeType(StrokeType::None); });
    CVX_VornLineStyle dashes;
    dashes.stroke_custom = true;
    dashes.lengths = {12, 5, 3, 5};
    dashes.Normalize();
    PlaceShape([&](auto& s) { s.SetDashStyle(GetLineStyleList().FindStored(dashes), true); });
    PlaceShape([](auto& s) {
        CVX_VornPen pen;
        pen.name = L"red";
        pen.set_name = L"pens";
        pen.color = CVX_VornColor::FromColorRef(0x0000FF);
        auto set = std::make_unique<CVX_VornPenSet>();
        set->name = pen.set_name;
        set->AddPen(std::make_unique<CVX_VornPen>(pen));
        GetDefaultPenLibrary().sets.push_back(std::move(set));
        s.SetStrokeType(StrokeType::Pen);
        s.SetPen(&pen);
    });
    for (int i = 0; i < 12; ++i)
        PlaceShape([=](auto& s) { s.SetBlendMode(BlendMode(i)); });
    for (int i = 0; i < 9; ++i) {
        if (CutDrawType(i) != CutDrawType::Score)
            PlaceShape([=](auto& s) { s.SetCutDrawType(CutDrawType(i)); });
    }
    PlaceShape([](auto& s) { s.SetWeld(true); }).SetTool(2);
    PlaceShape([](auto& s) {
        CVX_VornCutMaterialPreset preset;
        preset.name = L"Vinyl";
        s.SetCutMaterialPreset(&preset);
    });
    PlaceShape([](auto& s) { s.name = L"\u8702 & <bee>"; }).SetVisible(false);
    PlaceShape([](auto& s) { s.SetKeepAspectRatio(true); }).SetLocked(true);
}

inline void WholeProject::AddEffects()
{
    for (int i = 0; i < 3; ++i) {
        for (const ObjectStyle style : {ObjectStyle::Shadow, ObjectStyle::Blackout, ObjectStyle::ShadowBlackout}) {
            PlaceShape([=](auto& s) {
                s.SetShadowType(ShadowType(i), false);
                s.SetShadowSize(0.08);
                s.SetStyle(style, true);
            }).RotateAboutCenter(20);
        }
    }
    CVX_RhinestoneSettings stones;
    stones.spacingmm = 2.2;
    for (int i = 0; i < 2; ++i) {
        stones.fill = stones.aa = i;
        PlaceShape([&](auto& s) { s.SetRhinestoneSettings(&stones, true); });
    }
    CVX_LatticeSettings lattice;
    lattice.bar_width = 0.04;
    lattice.gap = 0.1;
    CVX_LineFillSettings lines;
    lines.Angle = 30;
    lines.CrosshatchCount = 1;
    const double spacing = 0.08;
    for (int i = 0; i < 2; ++i) {
        lattice.inverse = lines.KeepOriginal = i;
        PlaceShape([&](auto& s) { s.SetLatticeSettings(&lattice, true); }).RotateAboutCenter(10);
        PlaceShape([&](auto& s) { s.SetLineFillSettings(&lines, true); }).RotateAboutCenter(10);
    }
    PlaceShape([&](auto& s) { s.SetPierceSettings(&spacing, true); }).Scale(1.01, 1.02, StoreMatrix);
}

inline void WholeProject::AddGroups()
{
    for (int i = 0; i < 3; ++i) {
        for (const bool turned : {false, true}) {
            auto inner = std::make_unique<CVX_VornObjectGroup>();
            Add(*inner, MakeRectangle(0, 0, 0.6, 0.6)).SetFillColor(CVX_VornColor::FromColorRef(0x30D0F0));
            Add(*inner, MakeShape());
            inner->SetClipMode(ClipMode(i));
            auto outer = std::make_unique<CVX_VornObjectGroup>();
            CVX_VornObject& child = Add(*outer, std::move(inner));
            Add(*outer, MakeCircle(0.8, 0.8, 0.2));
            if (turned) {
                child.RotateAboutCenter(25);
                outer->Scale(0.8, -0.6, StoreMatrix);
                outer->RotateAboutCenter(30);
            }
            Place(std::move(outer)).SetClipMode(ClipMode((i + 1) % 3));
        }
    }
}

inline void WholeProject::AddTexts()
{
    for (const TextLayout layout : {TextLayout::Horizontal, TextLayout::Vertical, TextLayout::Arched}) {
        for (int i = 0; i < 4; ++i) {
            auto text = CVX_VornObjectGroupText::Create(layout);
            if (auto* arch = dynamic_cast<CVX_VornObjectGroupTextArch*>(text.get()))
                arch->SetRadius(0.6, true);
            Type(*text, L"Ag i\nWeed", Attributes(0.3));
            text->SetAlignment(LineAlignment(i));
            auto& placed = Place(std::move(text));
            if (i == 2)
                placed.RotateAboutCenter(30);
        }
    }
    auto group = std::make_unique<CVX_VornObjectGroupPath>();
    Add(*group, MakeCircle(0.5, 0.5, 0.4));
    auto& text = Add<CVX_VornObjectGroupTextPath>(*group);
    Type(text, L"round", Attributes(0.2));
    group->SetStartLength(20);
    Place(std::move(group)).RotateAboutCenter(30);
}

inline void WholeProject::AddPictures()
{
    const CVX_Rect crop = {10, 5, 50, 30};
    Place(MakeImage());
    Place(MakeImage(&crop)).RotateAboutCenter(30);
    Place(MakeImage()).FlipHorizontal(false, 0);
    auto group = std::make_unique<CVX_VornObjectGroup>();
    Add(*group, MakeImage(&crop)).Scale(1.5, 2, StoreMatrix);
    Place(std::move(group)).RotateAboutCenter(-20);
    CVX_VornPatternFill pattern;
    EXPECT_TRUE(pattern.SetFromFile(picture));
    pattern.tile_width = pattern.tile_height = 0.3;
    for (int i = 0; i < 6; ++i) {
        pattern.offset_type = TileOffset(i % 3);
        pattern.offset = 0.25;
        pattern.rotation = 15 * i;
        pattern.mirror_horizontal = i == 1;
        pattern.transform_sync = i < 3;
        PlaceShape([&](auto& s) {
            s.SetFillType(FillType::Pattern);
            s.SetPatternFill(&pattern);
        }).RotateAboutCenter(25);
    }
}

inline void Draw(const CVX_VornPage& page, CVX_GraphicsContext& context)
{
    context.Create(Columns * Resolution * 3 / 2 + 20, 18 * Resolution, SurfaceKind::Picture);
    context.FillAll(0xFFFFFF);
    if (page.GetCanvas())
        page.GetCanvas()->Draw(context, DrawStrokes | DrawFills, nullptr, nullptr);
    for (const ObjectPtr& layer : page.Root().Children())
        layer->Draw(context, DrawStrokes | DrawFills, nullptr, nullptr);
}

// Numbers are rounded when they are stored, which moves few edges by more than a shade.
inline int CountDifferences(const CVX_GraphicsContext& a, const CVX_GraphicsContext& b)
{
    const uint8_t* x = cairo_image_surface_get_data(a.Surface());
    const uint8_t* y = cairo_image_surface_get_data(b.Surface());
    return std::transform_reduce(x, x + a.GetStride() * a.Height(), y, 0, std::plus(),
                                 [](int one, int other) { return std::abs(one - other) > 24; });
}
