// Draws one object for each way in which objects can look, and saves the sheet as a picture.
#include "document/effects/effect_settings.h"
#include "document/objects/canvas.h"
#include "document/objects/weed_box.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "document/style/pen.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"
#include "imaging/gdi_font.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"
#include "platform/system/text.h"

#include <cstdio>
#include <filesystem>
#include <unistd.h>

namespace {

// A row is a label above a cell, 14 + 110 = 124 high, and the sheet is 12 * 110 = 1320 wide.
constexpr int Cell = 110, Label = 14, Columns = 12;
// Coordinates below are given in inches and multiplied by this for paths.
constexpr double K = InternalUnitsFactor;
// The lowest byte is red and the third is blue, as in a Windows COLORREF: 0x3030D0 has 0xD0 of
// red.
constexpr uint32_t Red = 0x3030D0, Green = 0x40A040, Blue = 0xD07030, Yellow = 0x30D0F0;

using Shape = std::unique_ptr<CVX_VornObjectShape>;

// Everything is about an inch large.
Shape Rectangle(const Bounds& inches, uint32_t color = Blue)
{
    // The other shapes start from this one too, to share its fill color and dark outline, and then
    // replace the path.
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->Path().AddRectangle({inches.left * K, inches.top * K, inches.right * K, inches.bottom * K});
    shape->SetFillColor(CVX_VornColor::FromColorRef(color));
    shape->SetStrokeColor(CVX_VornColor::FromColorRef(0x202020));
    return shape;
}

Shape Circle(Point center, double radius, uint32_t color = Blue)
{
    Shape shape = Rectangle({}, color);
    // Takes out the empty rectangle that came with the colors, so that the circle is the only
    // subpath.
    shape->Path().Clear();
    shape->Path().AddCircle(
        {(center.x - radius) * K, (center.y - radius) * K, (center.x + radius) * K, (center.y + radius) * K});
    return shape;
}

Shape Star(uint32_t color = Blue)
{
    Shape shape = Rectangle({}, color);
    shape->Path().Clear();
    // Each step turns by 2/5 of a circle, 144 degrees, so the lines cross. The sixth point, at 720
    // degrees, falls on the first, which lets the end be detected as closed. The middle is
    // enclosed twice, so the even-odd and winding rules fill it differently.
    for (int i = 0; i <= 5; ++i) {
        const double angle = i * 2 * 3.141592653589793 * 2 / 5;
        shape->Path().LineTo(Point{0.5 + 0.5 * std::sin(angle), 0.5 - 0.5 * std::cos(angle)} * K);
    }
    shape->Path().EndSubpath(Ending::DetectClosed);
    return shape;
}

Shape Ring()
{
    Shape shape = Circle({0.5, 0.5}, 0.45);
    // A second subpath in the same path: radius 0.2 inside the outer circle of 0.45, around the
    // same center.
    shape->Path().AddCircle({0.3 * K, 0.3 * K, 0.7 * K, 0.7 * K});
    return shape;
}

Shape Line()
{
    Shape shape = Rectangle({});
    shape->Path().Clear();
    // An open path with two free ends and one sharp corner, drawn thick, so that caps and joins
    // can both be seen.
    shape->Path().MoveTo({0.1 * K, 0.9 * K});
    shape->Path().LineTo({0.5 * K, 0.1 * K});
    shape->Path().LineTo({0.9 * K, 0.9 * K});
    shape->Path().EndSubpath();
    shape->SetFillType(FillType::None);
    shape->SetStrokeWidth(14);
    return shape;
}

CVX_Image Photograph()
{
    CVX_Image picture;
    picture.Allocate(96, 96, 32);
    for (int y = 0; y < 96; ++y) {
        for (int x = 0; x < 96; ++x) {
            uint8_t* pixel = picture.Row(y) + 4 * x;
            // Runs from 0 at the left edge to 95 * 255 / 95 = 255 at the right one; the next byte
            // does the same from top to bottom.
            pixel[0] = static_cast<uint8_t>(x * 255 / 95);
            pixel[1] = static_cast<uint8_t>(y * 255 / 95);
            pixel[2] = 128;
            // A disc of radius 20 in the middle gets 60 instead of 255 in the fourth byte.
            pixel[3] = std::hypot(x - 48, y - 48) < 20 ? 60 : 255;
        }
    }
    return picture;
}

// Takes over the children and keeps their order. The order matters to the callers: where a group
// clips or masks, they put the clipping or masking object last.
ObjectPtr Group(ClipMode mode, std::vector<ObjectPtr> children)
{
    auto group = std::make_unique<CVX_VornObjectGroup>();
    for (ObjectPtr& child : children)
        group->AddChild(std::move(child));
    group->SetClipMode(mode);
    return group;
}

// Braces can't fill a vector with unique_ptr, since an initializer list is copied from. The fold
// pushes from left to right, so the objects keep the order of the arguments.
template<class... Objects>
std::vector<ObjectPtr> List(Objects... objects)
{
    std::vector<ObjectPtr> list;
    (list.push_back(std::move(objects)), ...);
    return list;
}

// A picture divided into cells that Add fills from left to right and from top to bottom. number_
// is the next free cell, and nothing checks it against the number of rows, so the caller must ask
// for enough of them.
class Sheet {
public:
    explicit Sheet(int rows)
    {
        context_.Create(Columns * Cell, rows * (Cell + Label), SurfaceKind::Picture);
        context_.FillAll(0xFFFFFF);
    }

    // Objects are fitted into the cell by its size alone: an inch and a margin.
    template<class Object>
    void Add(const wchar_t* label, const std::unique_ptr<Object>& object, DrawFlags flags = DrawStrokes | DrawFills)
    {
        // Cell 14 is the third in the second row: left is 14 % 12 * 110 = 220, top is 14 / 12 *
        // 124 = 124.
        const int left = number_ % Columns * Cell;
        const int top = number_ / Columns * (Cell + Label);
        ++number_;
        CVX_GdiFont font;
        context_.SetSourceRgb(0);
        context_.SelectFont(font);
        cairo_set_font_size(context_.Cairo(), 10);
        context_.DrawText(label, {left, top, left + Cell, top + Label - 3}, TextAlignment::Center);
        // Save and Restore enclose the shift to this cell; without them the shifts would add up
        // from one object to the next.
        context_.Save();
        // A margin of 7 on both sides leaves 110 - 14 = 96 for the inch.
        cairo_translate(context_.Cairo(), left + 7, top + Label + 7);
        // Passed with every object, for the flags that replace an object's own colors, such as
        // FillWithColor and StrokeWithColor.
        const CVX_VornColor color = CVX_VornColor::FromColorRef(0x8000FF);
        object->Draw(context_, flags, &color, &color);
        context_.Restore();
    }
    // Rounds up to a full row: 22 becomes 24, while 12 stays 12, so a row that is just full leaves
    // no empty one behind it.
    void NextRow() { number_ = (number_ + Columns - 1) / Columns * Columns; }
    bool Save(const CVX_FilePath& file) const { return context_.SavePng(file); }

private:
    CVX_GraphicsContext context_;
    int number_ = 0;
};

// Takes the shape and gives the same one back, so that a cell can be made and altered within one
// expression.
template<class Change>
Shape Changed(Shape shape, Change change)
{
    change(*shape);
    return shape;
}

CVX_VornGradient MakeGradient(GradientKind kind)
{
    CVX_VornGradient gradient;
    gradient.kind = kind;
    gradient.SetStops({{0, CVX_VornColor::FromColorRef(Red), 1},
                       {0.5, CVX_VornColor::FromColorRef(Yellow), 1},
                       {1, CVX_VornColor::FromColorRef(Blue), 0.2}});
    return gradient;
}

// Fills exactly the twelve cells of a row; another one here would push the later rows down and
// need a seventh row in main.
void AddFills(Sheet& sheet, const CVX_FilePath& picture)
{
    const auto with_type = [](FillType type) { return Changed(Star(), [&](auto& s) { s.SetFillType(type); }); };
    sheet.Add(L"no fill", with_type(FillType::None));
    sheet.Add(L"color", with_type(FillType::Color));
    sheet.Add(L"winding", Changed(Star(), [](auto& s) { s.SetFillRule(FillRule::Winding); }));
    sheet.Add(L"opacity 0.4", Changed(Star(), [](auto& s) { s.SetFillOpacity(0.4); }));
    for (const GradientKind kind : {GradientKind::Linear, GradientKind::Radial}) {
        const CVX_VornGradient gradient = MakeGradient(kind);
        Shape shape = Changed(Star(), [&](auto& s) {
            s.SetFillType(FillType::Gradient);
            // The gradient is laid out by the bounds of the star, whose path is already complete
            // at this point.
            s.SetGradient(&gradient, &s.GetBounds());
            s.SetSelected(true, false);
        });
        sheet.Add(kind == GradientKind::Linear ? L"linear" : L"radial", shape);
        // Draws the same shape a second time, which works because Add only borrows it.
        sheet.Add(L"its axis", shape, DrawFills | DrawGradientAxis);
    }
    CVX_VornPatternFill pattern;
    pattern.SetFromFile(picture);
    pattern.tile_width = pattern.tile_height = 0.3;
    // Makes a new ring on each call, so turning the second doesn't touch the first.
    const auto patterned = [&] {
        return Changed(Ring(), [&](auto& s) {
            s.SetFillType(FillType::Pattern);
            s.SetPatternFill(&pattern);
        });
    };
    sheet.Add(L"pattern", patterned());
    sheet.Add(L"turned", Changed(patterned(), [](auto& s) { s.RotateAboutCenter(30); }));
    auto image = std::make_unique<CVX_VornObjectImage>();
    image->SetPictureFromFile(picture);
    image->SetSize(1, 1);
    sheet.Add(L"image", std::move(image));
    auto missing = std::make_unique<CVX_VornObjectImage>();
    missing->SetPictureFromFile(picture);
    missing->SetSize(1, 1);
    // The order matters: the picture is set first, then its file is deleted, and only then is the
    // object drawn, so the cell shows an image whose file is gone.
    missing->side_file.Delete();
    sheet.Add(L"missing image", missing);
    sheet.NextRow();
}

void AddStrokes(Sheet& sheet)
{
    // Static, because the shape is given its address: the style lives until the program ends,
    // longer than the shape.
    static CVX_VornLineStyle dashes;
    dashes.lengths = {12, 5, 3, 5};
    sheet.Add(L"no stroke", Changed(Star(), [](auto& s) { s.SetStrokeType(StrokeType::None); }));
    sheet.Add(L"hairline", Changed(Line(), [](auto& s) { s.SetStrokeWidth(0.05); }));
    // Line as it is, with the cap and join that a new shape starts with.
    sheet.Add(L"butt, miter", Line());
    sheet.Add(L"round", Changed(Line(), [](auto& s) {
                  s.SetStrokeCap(StrokeCap::Round);
                  s.SetStrokeJoin(StrokeJoin::Round);
              }));
    sheet.Add(L"square, bevel", Changed(Line(), [](auto& s) {
                  s.SetStrokeCap(StrokeCap::Square);
                  s.SetStrokeJoin(StrokeJoin::Bevel);
              }));
    // At a limit of 1 a miter is cut off at any real corner, so this should look like a bevel.
    sheet.Add(L"miter limit 1", Changed(Line(), [](auto& s) { s.SetMiterLimit(1); }));
    sheet.Add(L"opacity 0.4", Changed(Line(), [](auto& s) { s.SetStrokeOpacity(0.4); }));
    sheet.Add(L"dashes", Changed(Line(), [](auto& s) {
                  s.SetStrokeWidth(2);
                  s.SetDashStyle(&dashes, true);
              }));
    sheet.Add(L"pen", Changed(Line(), [](auto& s) {
                  CVX_VornPen pen;
                  pen.color = CVX_VornColor::FromColorRef(Red);
                  s.SetStrokeType(StrokeType::Pen);
                  s.SetPen(&pen);
              }));
    auto box = std::make_unique<CVX_VornObjectWeedBox>();
    // Static for the same reason as the dashes: the box is given a plain pointer to it.
    static const Shape surrounded = Star();
    box->Build({surrounded.get()}, 0, 0);
    // Three lines at different heights, of the kind that goes around objects, with the star in
    // their way.
    for (const double at : {0.2, 0.5, 0.8})
        box->AddHorizontalLine(0.5, at, WeedLineKind::AroundObjects);
    box->SetFillType(FillType::None);
    sheet.Add(L"weed box", std::move(box));
    sheet.NextRow();
}

void AddStyles(Sheet& sheet)
{
    const auto shadowed = [](ShadowType type, ObjectStyle style) {
        return Changed(Ring(), [&](auto& s) {
            // Makes room for the shadow: 0.8 of the size, placed at 0.1, leaves 0.1 on each side.
            // The position is set after scaling, so that scaling can't move it again.
            s.Scale(0.8, 0.8, BakePoints | StoreMatrix);
            s.SetPosition(0.1, 0.1);
            s.SetShadowType(type, false);
            s.SetStyle(style, true);
        });
    };
    sheet.Add(L"shadow", shadowed(ShadowType::Rounded, ObjectStyle::Shadow));
    sheet.Add(L"blackout", shadowed(ShadowType::Rounded, ObjectStyle::Blackout));
    sheet.Add(L"shadow blackout", shadowed(ShadowType::Pointed, ObjectStyle::ShadowBlackout));

    CVX_RhinestoneSettings stones;
    stones.spacingmm = 2.2;
    CVX_LatticeSettings lattice;
    lattice.bar_width = 0.04;
    lattice.gap = 0.1;
    CVX_LineFillSettings lines;
    lines.Angle = 30;
    const double spacing = 0.08;
    sheet.Add(L"rhinestones", Changed(Ring(), [&](auto& s) { s.SetRhinestoneSettings(&stones, true); }));
    // The settings are shared with the cell before, which is already drawn by now; setting this
    // earlier would change that one too.
    stones.fill = true;
    sheet.Add(L"filled", Changed(Star(), [&](auto& s) { s.SetRhinestoneSettings(&stones, true); }));
    sheet.Add(L"lattice", Changed(Ring(), [&](auto& s) { s.SetLatticeSettings(&lattice, true); }));
    sheet.Add(L"line fill", Changed(Ring(), [&](auto& s) { s.SetLineFillSettings(&lines, true); }));
    sheet.Add(L"pierce", Changed(Ring(), [&](auto& s) {
                  s.SetStrokeWidth(3);
                  s.SetPierceSettings(&spacing, true);
              }));
    // Pierced like the one before, but drawn with DrawSourceItself and the normal stroke width.
    sheet.Add(L"the ring itself", Changed(Ring(), [&](auto& s) { s.SetPierceSettings(&spacing, true); }),
              DrawStrokes | DrawFills | DrawSourceItself);
    sheet.NextRow();
}

void AddGroups(Sheet& sheet, const CVX_FilePath& picture)
{
    // Five bars, 0.1 high with gaps of 0.1, in turn green and red, so that clipped edges and
    // see-through parts show. A group takes over its children, so each one needs a new list.
    const auto stripes = [] {
        std::vector<ObjectPtr> list;
        for (int i = 0; i < 5; ++i)
            list.push_back(Rectangle({0, i * 0.2, 1, i * 0.2 + 0.1}, i % 2 ? Red : Green));
        return list;
    };
    // Puts the given object behind the stripes in the list, where it serves as clip or mask in the
    // groups that have one.
    const auto with = [&](ObjectPtr last) {
        std::vector<ObjectPtr> list = stripes();
        list.push_back(std::move(last));
        return list;
    };
    const auto gradient_mask = [] {
        CVX_VornGradient fade;
        return Changed(Rectangle({0, 0, 1, 1}), [&](auto& s) {
            // Leaves only the gradient in the mask, without an outline around it.
            s.SetStrokeType(StrokeType::None);
            s.SetFillType(FillType::Gradient);
            s.SetGradient(&fade, &s.GetBounds());
        });
    };
    sheet.Add(L"group", Group(ClipMode::None, with(Star())));
    sheet.Add(L"clipped", Group(ClipMode::Path, with(Star())));
    sheet.Add(L"clip, winding",
              Group(ClipMode::Path, with(Changed(Star(), [](auto& s) { s.SetFillRule(FillRule::Winding); }))));
    // The clip is a group of two circles that don't touch: their centers are 0.57 apart and their
    // radii add up to 0.5.
    sheet.Add(
        L"clip by group",
        Group(ClipMode::Path, with(Group(ClipMode::None, List(Circle({0.3, 0.3}, 0.25), Circle({0.7, 0.7}, 0.25))))));
    // The inner group is cut by the star, and the outer one then cuts the result to its left half.
    sheet.Add(L"clip in clip",
              Group(ClipMode::Path, List(Group(ClipMode::Path, with(Star())), Rectangle({0, 0, 0.5, 1}))));
    sheet.Add(L"mask", Group(ClipMode::Mask, with(gradient_mask())));
    auto image = std::make_unique<CVX_VornObjectImage>();
    image->SetPictureFromFile(picture);
    image->SetSize(1, 1);
    sheet.Add(L"picture mask", Group(ClipMode::Mask, with(std::move(image))));
    ObjectPtr turned = Group(ClipMode::Mask, with(gradient_mask()));
    turned->RotateAboutCenter(30);
    // A square of one inch turned by 30 degrees is 0.87 + 0.5 = 1.37 wide; 0.7 of that is 0.96 and
    // fits the cell again.
    turned->Scale(0.7, 0.7, StoreMatrix);
    sheet.Add(L"turned mask", turned);
    auto canvas = std::make_unique<CVX_VornObjectCanvas>();
    for (ObjectPtr& child : stripes())
        canvas->AddChild(std::move(child));
    sheet.Add(L"canvas", std::move(canvas));
    auto text = CVX_VornObjectGroupText::Create(TextLayout::Horizontal);
    CVX_GlyphAttributes attributes;
    attributes.font.CreateByName(L"DejaVu Sans");
    attributes.size = 0.5;
    for (const wchar_t letter : {L'A', L'g', L'8'}) {
        auto glyph = std::make_unique<CVX_VornObjectGlyph>(letter, TextLayout::Horizontal, attributes);
        // A letter without an outline is left out, so a font that lacks it doesn't stop the sheet.
        if (glyph->LoadOutline())
            text->InsertGlyphAtCaret(std::move(glyph), nullptr);
    }
    text->SetPosition(0, 0.2);
    sheet.Add(L"text", std::move(text));
    sheet.NextRow();
}

void AddBlendModes(Sheet& sheet)
{
    // The order must be that of BlendMode, because the loop uses one number both as the index here
    // and as the mode.
    static constexpr const wchar_t* names[] = {L"normal",     L"multiply",   L"screen",      L"overlay",
                                               L"darken",     L"lighten",    L"color dodge", L"color burn",
                                               L"hard light", L"soft light", L"difference",  L"exclusion"};
    for (int mode = 0; mode < 12; ++mode) {
        const CVX_VornGradient gradient = MakeGradient(GradientKind::Linear);
        Shape below = Changed(Rectangle({0, 0, 1, 0.7}), [&](auto& s) {
            s.SetFillType(FillType::Gradient);
            s.SetGradient(&gradient, &s.GetBounds());
        });
        // The circle reaches from 0.2 to 1 and the gradient ends at 0.7, so each cell shows the
        // mode both over the gradient and over what lies behind the group.
        Shape above =
            Changed(Circle({0.5, 0.6}, 0.4, Green), [&](auto& s) { s.SetBlendMode(static_cast<BlendMode>(mode)); });
        sheet.Add(names[mode], Group(ClipMode::None, List(std::move(below), std::move(above))));
    }
}

void AddFlags(Sheet& sheet)
{
    // Makes the same four objects for each cell, so that cells differ only by their flags. The
    // objects differ in what flags ask about: cut type, selection, layer color and a selected
    // node.
    const auto design = [] {
        Shape square = Rectangle({0, 0, 0.6, 0.6}, Yellow);
        Shape circle = Changed(Circle({0.6, 0.6}, 0.35, Green), [](auto& s) {
            s.SetCutDrawType(CutDrawType::Draw);
            s.SetStrokeWidth(5);
            s.SetLayerColor(CVX_VornColor::FromColorRef(Red));
            s.Path().Subpaths()[0]->FirstPoint()->selected = true;
            s.SetSelected(true, false);
        });
        Shape score = Changed(Line(), [](auto& s) {
            s.SetCutDrawType(CutDrawType::Score);
            // Thinner than the 14 of Line, so that it doesn't cover the other objects.
            s.SetStrokeWidth(3);
        });
        Shape print =
            Changed(Rectangle({0.7, 0, 1, 0.3}, Red), [](auto& s) { s.SetCutDrawType(CutDrawType::PrintCutPrint); });
        return Group(ClipMode::None, List(std::move(square), std::move(circle), std::move(score), std::move(print)));
    };
    sheet.Add(L"canvas", design(), DrawStrokes | DrawFills | DrawTranslucent);
    sheet.Add(L"outlines", design(), DrawStrokes | DrawOutlines);
    sheet.Add(L"hover", design(), DrawStrokes | StrokeWithColor | KeepLineWidth | DrawOutlines);
    sheet.Add(L"nodes 0x40", design(), DrawNodeMarks);
    sheet.Add(L"small", design(), DrawStrokes | DrawNodeMarks | DrawSmallNodeMarks);
    sheet.Add(L"layer color", design(), DrawStrokes | StrokeInLayerColor | DrawSourceItself);
    sheet.Add(L"cut preview", design(), DrawFullPictures | DrawCutPreview);
    sheet.Add(L"red, blue", design(), DrawFullPictures | DrawCutPreview | CutRedDrawBlue);
    // The bent line is the one with the cut type Score, so it is what SkipScored concerns.
    sheet.Add(L"no score", design(), DrawStrokes | DrawFills | DrawFullPictures | SkipScored);
    // The circle is the only one of the four that design selects.
    sheet.Add(L"selected", design(), DrawStrokes | DrawFills | DrawSelectedOnly);
    sheet.Add(L"one color", design(), DrawStrokes | DrawFills | FillWithColor | StrokeWithColor);
    sheet.Add(L"as mask", design(), DrawStrokes | DrawFills | DrawAsMask);
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 2) {
        std::puts("Usage: specimen <picture.png>");
        return 1;
    }
    // The process number keeps runs at the same time out of each other's folder.
    const std::filesystem::path work = std::filesystem::temp_directory_path() / ("specimen" + std::to_string(getpid()));
    std::filesystem::create_directory(work);
    // Must come before the first object that takes a picture, so that the side files land in the
    // folder that is removed at the end.
    SetSideFileFolder(CVX_FilePath(work.wstring()));
    CVX_FilePath picture((work / "photograph.png").wstring());
    // The objects load their picture from a file, so the drawn one has to be written first.
    picture.WriteAll(*Photograph().EncodePng(), true);
    RegisterMediaImporters();

    // One row for each of the six functions below; a further one needs a larger number here.
    Sheet sheet(6);
    AddFills(sheet, picture);
    AddStrokes(sheet);
    AddStyles(sheet);
    AddGroups(sheet, picture);
    AddBlendModes(sheet);
    AddFlags(sheet);
    const bool saved = sheet.Save(CVX_FilePath(FromUtf8(argv[1])));
    // Removed only after drawing and saving, as the objects get their pictures from this folder.
    // The exit code still tells whether the sheet was saved.
    std::filesystem::remove_all(work);
    return saved ? 0 : 1;
}
