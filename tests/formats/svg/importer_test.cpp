/*
 * Imports small SVG drawings, from memory or from temporary files, and compares the resulting
 * object trees with short texts. Svg wraps a fragment in a root element, Import hands it to a new
 * importer, and Leaves, Outlines, BoundsOf, Paints and Tree turn the result into strings, so that
 * a table can hold input and expectation side by side. Tests that need to know what was left out
 * keep the importer and ask it after the import. The folder for side files and the resolution in
 * the preferences are shared by the tests, so those that change them set them again at their end.
 */
#include "document/effects/object_utils.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "formats/svg/importer.h"
#include "foundation/encodings/base64_codec.h"
#include "foundation/settings/preferences.h"
#include "imaging/image.h"
#include "testing/disk.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#define ZLIB_CONST
#include <zlib.h>

namespace {

// Without the first flag a drawing is moved until its bounds begin at 0,0. Without the second a
// bare number is taken at 72 to the inch by default, so that 144 would come out as 192.
constexpr ImportFlags AsWritten = ImportFlag::KeepPosition | ImportFlag::At96Dpi;
const std::string Square = "width='10' height='10'";

// The root declares no namespaces although the cases use prefixes such as xlink and inkscape, so
// the importer has to accept these undeclared.
std::string Svg(const std::string& content, const std::string& attributes = "")
{
    return "<svg " + attributes + ">" + content + "</svg>";
}

// The result is null when nothing of the drawing could be used or the import was refused. Leaves
// and BoundsOf can take that, but callers that go on to GetChild need a drawing that succeeds.
ObjectPtr Import(const std::string& content, const std::string& attributes = "", ImportFlags flags = AsWritten)
{
    return CVX_VornObjectImporterSvg().ImportFromMemory(Svg(content, attributes), flags);
}

// The links point into the tree that root owns, so root must outlive them. A null root gives an
// empty list.
ObjectLinks Leaves(const ObjectPtr& root)
{
    ObjectLinks leaves;
    if (root)
        root->CollectLeaves(leaves, 0);
    return leaves;
}

// Rounding to hundredths keeps the noise of floating point out of the comparison, and %g drops
// trailing zeros, so 10.0001 is written as 10. Adding 0.0 keeps -0 from showing up.
std::string Text(Point point)
{
    return ToUtf8(Format(L"%g,%g", std::round(point.x * 100) / 100 + 0.0, std::round(point.y * 100) / 100 + 0.0));
}

// "0,0 (1,1) (2,2) 3,3 z | ...", control points in brackets
std::string Outlines(const ObjectPtr& root)
{
    std::string text;
    for (const CVX_VornObject* leaf : Leaves(root)) {
        for (const auto& subpath : leaf->Path().Subpaths()) {
            text += text.empty() ? "" : " |";
            for (const CVX_VornPathPoint* point : subpath->Points())
                text += point->IsControl() ? " (" + Text(point->Position()) + ")" : " " + Text(point->Position());
            text += subpath->closed ? " z" : "";
        }
    }
    // Each point brings a space in front of it, the first one too, and that one is cut off here.
    // An empty text has none, and substr(1) would throw on it.
    return text.empty() ? text : text.substr(1);
}

std::string BoundsOf(const CVX_VornObject* object)
{
    // A null object reads like empty bounds, so a failed import shows up as a wrong text and not
    // as a crash.
    const Bounds box = object ? object->GetBounds() : Bounds();
    return Text({box.left, box.top}) + " " + Text({box.right, box.bottom});
}

// "fill/stroke" of each shape, as in SVG, each with its opacity when it has one
std::string Paints(const ObjectPtr& root)
{
    const auto hex = [](const CVX_VornColor& color) {
        // A color reference keeps red in its lowest byte, so 0xFF0000 is written as 0000ff, which
        // is blue.
        const uint32_t packed = color.ToColorRef();
        return ToUtf8(Format(L"%02x%02x%02x", packed & 255, packed >> 8 & 255, packed >> 16));
    };
    const auto share = [](double opacity) {
        // Full opacity is left out, and others are rounded to hundredths: 0.125 becomes @0.13.
        return opacity == 1 ? "" : ToUtf8(Format(L"@%g", std::round(opacity * 100) / 100));
    };
    std::string text;
    for (const CVX_VornObject* leaf : Leaves(root)) {
        FillType fill_type;
        StrokeType stroke_type;
        CVX_VornColor fill, stroke;
        leaf->GetFillType(fill_type), leaf->GetFillColor(fill);
        leaf->GetStrokeType(stroke_type), leaf->GetStrokeColor(stroke);
        text += text.empty() ? "" : " ";
        text += fill_type == FillType::Color ? hex(fill) : fill_type == FillType::Gradient ? "gradient" : "none";
        text += fill_type == FillType::None ? "" : share(ValueOf(*leaf, &CVX_VornObject::GetFillOpacity));
        if (stroke_type != StrokeType::None)
            text += "/" + hex(stroke) + share(ValueOf(*leaf, &CVX_VornObject::GetStrokeOpacity));
    }
    return text;
}

// Containers show brackets even around nothing, and nameless objects add no text, so "r[]" can be
// a group with one nameless line in it.
std::string Tree(const CVX_VornObject& object)
{
    std::string children;
    for (const ObjectPtr& child : object.Children())
        children += (children.empty() ? "" : ",") + Tree(*child);
    return object.name.ToUtf8() + (object.IsContainer() ? "[" + children + "]" : "");
}

std::string Repeat(const std::string& text, int count)
{
    std::string all;
    while (count-- > 0)
        all += text;
    return all;
}

std::string Gzip(const std::string& text)
{
    z_stream stream = {};
    // Adding 16 to the window bits asks zlib for a gzip header and trailer in place of its own.
    deflateInit2(&stream, 1, Z_DEFLATED, MAX_WBITS + 16, 8, Z_DEFAULT_STRATEGY);
    // deflateBound gives room enough for the worst case, so one call with Z_FINISH completes the
    // stream. The string is cut to the real length afterwards.
    std::string packed(deflateBound(&stream, text.size()), 0);
    stream.next_in = reinterpret_cast<const Bytef*>(text.data());
    stream.avail_in = static_cast<uInt>(text.size());
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = static_cast<uInt>(packed.size());
    deflate(&stream, Z_FINISH);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return packed;
}

using Cases = std::initializer_list<std::pair<std::string, std::string>>;

} // namespace

// Paths come in the terse forms that programs write: numbers without gaps, repeated pairs without
// a letter, curves that mirror the control point before them. At the first thing that can't be
// read, be it an unknown letter or a number too large such as 1e999, the path ends and keeps what
// came before.
TEST(SvgImport, PathData)
{
    // Quadratic curves become cubic ones with control points two thirds of the way: from 0,0 by
    // 3,3 to 6,0 gives 2,2 and 4,2. A quarter circle of radius 10 has its control points 5.52 from
    // its ends. Flags of arcs are cut to whole numbers, so 0.9 and 1.9 act like 0 and 1, and they
    // may stick to the next number. Radii too small grow until the arc reaches its end, as from 1
    // to 10 for a distance of 20.
    for (const auto& [data, expected] : Cases{
             {"M1 2 3 4 5 6", "1,2 3,4 5,6"},
             {"m10,10 20,20h5v-5H0V1e1", "10,10 30,30 35,30 35,25 0,25 0,10"},
             {"M0 0L9 0 9 9ZL", "0,0 9,0 9,9 0,0 z"},
             {"M0 0L9 9 X 1 1", "0,0 9,9"},
             {"M.5.5-1-1e-400", "0.5,0.5 -1,0"},
             {"M0 0L9 9 1e999 0", "0,0 9,9"},
             {"M0 0L3 0S6 3 9 0s6 3 9 0", "0,0 3,0 (3,0) (6,3) 9,0 (12,-3) (15,3) 18,0"},
             {"M0 0Q3 3 6 0T12 0", "0,0 (2,2) (4,2) 6,0 (8,-2) (10,-2) 12,0"},
             {"M0 0 9 0 9 9 0 .2M20 20 30 30", "0,0 9,0 9,9 0,0.2 z | 20,20 30,30"},
             {"M1 1 9 1 9 9zl0 9zc1 1 2 2 3 3", "1,1 9,1 9,9 1,1 z | 1,1 1,10 1,1 z | 1,1 (2,2) (3,3) 4,4"},
             {"M5 5", ""},
             // Arcs
             {"M0 0A10 10 0 0 1 10 10", "0,0 (5.52,0) (10,4.48) 10,10"},
             {"M0 0a10 10 0 0110 10", "0,0 (5.52,0) (10,4.48) 10,10"},
             {"M0 0a.5.5 0 01.5.5", "0,0 (0.28,0) (0.5,0.22) 0.5,0.5"},
             {"M0 0a10 10 0 0.9 1.9 10 10", "0,0 (5.52,0) (10,4.48) 10,10"},
             {"M0 0A10 10 0 0 0 10 10", "0,0 (0,5.52) (4.48,10) 10,10"},
             {"M0 0A20 10 90 0 1 10 20", "0,0 (5.52,0) (10,8.95) 10,20"},
             {"M0 0A1 1 0 1 1 20 0", "0,0 (0,-5.52) (4.48,-10) 10,-10 (15.52,-10) (20,-5.52) 20,0"},
             {"M0 0A0 5 0 0 1 9 9A5 5 0 1 1 9 9", "0,0 9,9"},
         })
        EXPECT_EQ(Outlines(Import("<path stroke='red' d='" + data + "'/>")), expected) << data;
    // The long way round is three quarters of a circle about 10,0 with radius 10, so the box
    // reaches from -10 to 10 in height.
    EXPECT_EQ(BoundsOf(Import("<path d='M0 0A10 10 0 1 1 10 10'/>").get()), "0,-10 20,10");

    const std::string dots = "<path stroke='red' stroke-width='10' d='M5 5zM9 9M20 5h0' stroke-linecap=";
    EXPECT_EQ(Outlines(Import(dots + "'round'/>")), "19.95,5 20.05,5 | 4.95,5 5.05,5");
    // Without a stroke there is no dot either.
    EXPECT_EQ(Outlines(Import("<path stroke-linecap='round' d='M5 5z'/>")), "");
}

// Radii of a rectangle are capped at half its sides: ry=50 on a height of 20 becomes 10. A group
// that yields nothing must not leave its transform behind for the next element, and markup that
// breaks off keeps the shapes read before it.
TEST(SvgImport, ShapesAndTransforms)
{
    // The line runs from 1,1 to 2,1, not from the origin, so that the order and the center of a
    // transform show in the result. matrix(1 2 3 4 5 6) takes 1,1 to 1+3+5=9 and 2+4+6=12.
    const auto line = [](const std::string& transform) {
        return "<line x1='1' y1='1' x2='2' y2='1' transform='" + transform + "'/>";
    };
    for (const auto& [content, expected] : Cases{
             {"<rect x='1' y='2' width='3' height='4'/>", "1,2 4,2 4,6 1,6 1,2 z"},
             {"<rect width='30' height='20' ry='50' rx='10'/>",
              "10,0 20,0 (25.52,0) (30,4.48) 30,10 (30,15.52) (25.52,20) 20,20 10,20 (4.48,20) (0,15.52) 0,10 "
              "(0,4.48) (4.48,0) 10,0 z"},
             {"<circle r='10'/>", "-10,0 (-10,-5.52) (-5.52,-10) 0,-10 (5.52,-10) (10,-5.52) 10,0 (10,5.52) (5.52,10) "
                                  "0,10 (-5.52,10) (-10,5.52) -10,0 z"},
             {"<circle r='0'/><text> </text><g/>", ""},
             {"<polygon points='0,0 9,0 9,9'/><polyline points='1 1 2 2,'/>", "0,0 9,0 9,9 0,0 z | 1,1 2,2"},
             {line("translate(10,20) scale(2) "), "12,22 14,22"},
             {line("rotate(90)"), "-1,1 -1,2"},
             {line("rotate(90 1 1)"), "1,1 1,2"},
             {line("skewX(45)"), "2,1 3,1"},
             {line("matrix(1 2 3 4 5 6)"), "9,12 10,14"},
             {"<g transform='scale(2 3)'>" + line("translate(5)") + "</g>", "12,3 14,3"},
             {line("scale(1e15)") + line(""), "1,1 2,1"},
             {"<a><switch>" + line("") + "</switch></a><unknown>" + line("scale(2)") + "</unknown>", "1,1 2,1"},
             {"<g display='none'>" + line("") + "</g><line x2='5' visibility='hidden'/>", ""},
             {"<marker>" + line("") + "</marker><defs>" + line("") + "</defs><symbol>" + line("") + "</symbol>", ""},
             {"<g transform='translate(5)'><pattern/></g>" + line(""), "1,1 2,1"},
             {"<svg:line x2='5'/><other:line x2='6'/>", "0,0 5,0"},
             {line("") + "<path d='M0 0 5", "1,1 2,1"},
         })
        EXPECT_EQ(Outlines(Import(content)), expected) << content;
}

// The rectangle fills the view, so its box is the size that the drawing was given. If the
// proportions of width and height differ from those of the view box, the smaller scale counts,
// with slice the larger one, and with none each side has its own.
TEST(SvgImport, Sizes)
{
    const std::string page = "<rect width='100%' height='100%'/>";
    // Bare numbers are 72 to the inch here, as no flags are given: a width of 144 is two inches or
    // 192, and a view box twice as wide as high makes the height 96, whatever the 999 says. With
    // slice the scale is 144/50=2.88, which makes 288 by 144, or 384 by 192.
    for (const auto& [root, expected] : Cases{
             {"width='8.5in' height='11in' viewBox='0 0 612 792'", "0,0 816,1056"},
             {"width='254mm' height='127' viewBox='0 0 2000 1000'", "0,0 960,480"},
             {"width='2.54cm' viewBox='0 0 10 20'", "0,0 96,192"},
             {"width='144' height='999' viewBox='0 0 100 50'", "0,0 192,96"},
             {"width='144' height='144' viewBox='0 0 100 50' preserveAspectRatio='xMidYMid'", "0,0 192,96"},
             {"width='144' height='144' viewBox='0 0 100 50' preserveAspectRatio='xMinYMax slice'", "0,0 384,192"},
             {"width='1in' height='3in' viewBox='0 0 100 50'", "0,0 96,48"},
             {"width='1in' height='3in' viewBox='0 0 100 50' preserveAspectRatio='none'", "0,0 96,288"},
             {"viewBox='5 5 72 36'", "0,0 96,48"},
             {"width='3in' height='1in'", "0,0 288,96"},
         })
        EXPECT_EQ(BoundsOf(Import(page, root, {}).get()), expected) << root;

    EXPECT_EQ(BoundsOf(Import("<rect width='50%' height='20'/>", "viewBox='0 0 200 50'").get()), "0,0 100,20");
    // Lengths with a unit don't depend on the resolution that bare numbers are read with.
    EXPECT_EQ(BoundsOf(Import("<rect width='2in' height='25.4mm'/>", "", {}).get()), "0,0 192,96");
    // The root's width fixes the scale: 192 units are two inches, so a unit is 1/96 inch and the
    // bare height of 48 stays 48.
    EXPECT_EQ(BoundsOf(Import("<rect width='2in' height='48'/>", "width='2in' viewBox='0 0 192 96'", {}).get()),
              "0,0 192,48");
    // A radius in percent refers to the diagonal divided by the square root of two: that of 70 by
    // 10 is 50, so 10% is 5. The center is at half of 70.
    EXPECT_EQ(BoundsOf(Import("<circle cx='50%' r='10%'/>", "viewBox='0 0 70 10'").get()), "30,-5 40,5");
    const ObjectPtr nested = Import("<svg x='5' width='1in' height='1in' viewBox='0 0 10 10'><rect " + Square +
                                    "/></svg><rect " + Square + "/>");
    // The inner drawing maps 10 units to one inch, and its x is not scaled with them: 5 to 5+96.
    // The rectangle after it is back in the outer coordinates.
    EXPECT_EQ(BoundsOf(Leaves(nested)[0]), "5,0 101,96");
    EXPECT_EQ(BoundsOf(Leaves(nested)[1]), "0,0 10,10");

    const std::string square = "<rect x='30' y='60' width='300' height='300'/>";
    // The preference is a choice and not a number of dots: with 4, 300 units make one inch.
    GetPreferences().svg_dpi = 4;
    EXPECT_EQ(BoundsOf(Import(square, "", {}).get()), "0,0 96,96");
    // The flag for 72 goes before the preference, and before the flag for 96 that AsWritten
    // contains: 30*96/72=40.
    EXPECT_EQ(BoundsOf(Import(square, "", AsWritten | ImportFlag::At72Dpi).get()), "40,80 440,480");
    GetPreferences().svg_dpi = 0;
}

// What can't be read as a color falls back to black, while a reference to nothing paints nothing
// unless a color stands after it. Channels are capped, so 300 becomes ff, and the short #f008 has
// the opacity 0x88/255, about 0.53.
TEST(SvgImport, ColorsAndWhereTheyComeFrom)
{
    // These rectangles lie on top of each other unless a case moves one. The case with nested
    // opacities does so with x='30', since shapes that overlap would get a mask for the whole
    // group, as tested further down.
    const auto rect = [](const std::string& attributes) { return "<rect " + Square + " " + attributes + "/>"; };
    // In the case of nested opacities the fill gets 0.5*0.5*0.5=0.125 and the stroke 0.5*0.5=0.25.
    // For custom properties, --b is worked out where it is set: it takes lime from the root, and
    // the blue --a further down doesn't change it. A property that refers to itself counts as
    // missing. A switch draws just the first child whose conditions hold.
    for (const auto& [content, expected] : Cases{
             {rect("") + rect("fill='#f00'") + rect("fill='#12aB34'") + rect("fill='#f008'") + rect("fill='#f'"),
              "000000 ff0000 12ab34 ff0000@0.53 000000"},
             {rect("fill='rgb(1, 2,300)'") + rect("fill='rgb(100%,0,0)'") + rect("fill='DarkOrange'") +
                  rect("fill='rgba(0,128,0,.5)'") + rect("fill='hsl(120 100% 25% / 40%)'"),
              "0102ff ff0000 ff8c00 008000@0.5 008000@0.4"},
             {"<g color='lime' fill='red' stroke='blue'>" + rect("fill='currentColor'") + rect("fill='nothing'") +
                  rect("fill='none' stroke='none'") + "</g>" + rect("stroke='red' stroke-width='0'"),
              "00ff00/0000ff ff0000/0000ff none 000000"},
             {"<line x2='9' stroke='red'/><path d='M0 0h9v9' stroke='red'/>", "none/ff0000 000000/ff0000"},
             {rect("fill='light-dark(#ff0, black)'") + rect("fill='RebeccaPurple'"), "ffff00 663399"},
             {rect("fill='url(#absent)' stroke='blue'") + rect("fill='url(\"#absent\") red'"), "none/0000ff ff0000"},
             {"<pattern id='p'>" + rect("fill='url(#p)'") + "</pattern>" + rect("fill='url(#p)'"), "none"},
             // Sheets go over attributes, and the style attribute over both, wherever the sheet stands.
             {rect("class='a b' fill='red'") + rect("class='b' style='fill:lime !important'") + rect("id='c'") +
                  "<style>@import 'x'; .a{fill:none} /* .a{fill:red} */ .a, .b {stroke: blue} rect.b{fill:white}"
                  "</style><style><![CDATA[ #c{fill:aqua} * {fill:red} svg > g > rect {fill:blue} .a rect {fill:red}]]>"
                  "</style><g>" +
                  rect("") + "</g>",
              "ffffff/0000ff 00ff00/0000ff 00ffff 0000ff"},
             {"<style>.a{display:none}</style>" + rect("class='a'"), ""},
             {rect("fill='var(--a, rgb(255, 0, 0))'") + rect("fill='var(--a)'"), "ff0000 000000"},
             {"<style>:root{--a:lime;--b:var( --a );--c:var(--c)} .x{fill:var(--b,red)}</style><g style='--a:blue'>" +
                  rect("class='x'") + rect("style='--b:rgb(9, 9, 9)' class='x'") + rect("fill='var(--c)'") + "</g>" +
                  rect("fill='var(--none, var(--a))'"),
              "00ff00 090909 000000 00ff00"},
             // An opacity counts for all that lies below it, and once.
             {"<g opacity='.5' fill-opacity='.5'><g opacity='50%'>" + rect("stroke='red'") +
                  rect("fill-opacity='1' opacity='.5' x='30'") + "</g></g>",
              "000000@0.13/ff0000@0.25 000000@0.13"},
             // What is important in a sheet counts more than the style attribute, unless that says so too.
             {"<style>rect{fill:red !important;stroke:lime}</style>" + rect("style='fill:blue;stroke:aqua'") +
                  rect("style='fill:blue ! important'"),
              "ff0000/00ffff 0000ff/00ff00"},
             {"<switch><foreignObject/><g requiredExtensions='x'>" + rect("") + "</g><g systemLanguage='fr'>" +
                  rect("fill='lime'") + "</g><g systemLanguage='de, en-US'>" + rect("fill='red'") + "</g>" + rect("") +
                  "</switch>",
              "ff0000"},
         })
        EXPECT_EQ(Paints(Import(content)), expected) << content;
}

// Geometry in a style goes over the attribute of the same name, and a transform there replaces the
// attribute; the two are not combined.
TEST(SvgImport, StylesPlaceShapesToo)
{
    const std::string rect = "<rect " + Square + " ";
    // In the third case the rightmost step acts first: the width doubles to 20, the quarter turn
    // lays it downwards with x from -10 to 0, and the shift by 4,2 gives -6,2 to 4,22. Scaling by
    // 3 about x=10 leaves the right edge where it is and takes the left one to 10-30=-20. A square
    // turned about its own center keeps its box.
    for (const auto& [content, expected] : Cases{
             {rect + "style='x:5px;width:20px;height:1mm'/>", "5,0 25,3.78"},
             {"<style>circle{r:7;cx:8}</style><circle r='1' cy='7'/>", "1,0 15,14"},
             {rect + "transform='scale(9)' style='transform:translate(4px, 2px) rotate(.25turn) scaleX(2)'/>",
              "-6,2 4,22"},
             {rect + "style='transform:scale(3);transform-origin:10px 0'/>", "-20,0 10,30"},
             {rect + "x='10' style='transform:rotate(90deg);transform-origin:center;transform-box:fill-box'/>",
              "10,0 20,10"},
         })
        EXPECT_EQ(BoundsOf(Import(content, "style='width:9in'").get()), expected) << content;
}

// Visibility is inherited, but a child can take it back, unlike display='none'. Hidden shapes stay
// in the tree with their flag cleared.
TEST(SvgImport, ShapesCanBeSeenInAHiddenGroup)
{
    const ObjectPtr root =
        Import("<g stroke='red' visibility='hidden'><line x2='1'/><line x2='2' visibility='visible'/></g>"
               "<g visibility='hidden'><line stroke='red' x2='3'/></g>");
    std::string seen;
    for (const CVX_VornObject* leaf : Leaves(root))
        seen += leaf->IsVisible() ? "1" : "0";
    EXPECT_EQ(seen, "010");
    // A group counts as visible as soon as one of its children is, for otherwise it would hide the
    // line that asked to be seen.
    EXPECT_TRUE(root->GetChild(0)->IsVisible());
    EXPECT_FALSE(root->GetChild(1)->IsVisible());
}

// Machines cut all outlines that are there.
TEST(SvgImport, OutlinesAreThoseThatAreSeen)
{
    // A frame the size of an icon, which icon sets often put around their drawing without any
    // paint.
    const std::string frame = "<path d='M0 0H24V24H0z' ";
    for (const std::string unseen : {"fill='none'/>", "opacity='0'/>", "fill-opacity='0'/>"}) {
        // The frame stays in the tree but is hidden, since the circle shows that the drawing has
        // shapes to be seen.
        const ObjectPtr root = Import(frame + unseen + "<circle r='5'/>");
        EXPECT_FALSE(root->GetChild(0)->IsVisible()) << unseen;
        EXPECT_TRUE(root->GetChild(1)->IsVisible()) << unseen;
        EXPECT_TRUE(Import(frame + unseen + "<circle r='5'/>", "vorn:dpi='96'")->GetChild(0)->IsVisible())
            << "the user made it for the machine";
    }
    // When no shape in the drawing has a fill or a stroke, hiding them would leave nothing, so
    // they stay visible.
    EXPECT_TRUE(Import(frame + "fill='none'/>")->GetChild(0)->IsVisible()) << "a drawing of lines for machines";
    EXPECT_FALSE(Import("<g opacity='0'>" + frame + "/></g><circle r='5'/>")->GetChild(0)->IsVisible());

    // A fill alone shows the borders of its area: the open subpath is closed, and the one from 1,1
    // to 2,1 goes because it encloses nothing. With a stroke, in the next check, both stay open as
    // they are drawn.
    EXPECT_EQ(Outlines(Import("<path d='M0 0H9V9M1 1H2'/>")), "0,0 9,0 9,9 0,0 z") << "the fill's edge";
    EXPECT_EQ(Outlines(Import("<path d='M0 0H9V9M1 1H2' stroke='red'/>")), "0,0 9,0 9,9 | 1,1 2,1");
}

// What lies over something else hides it, also in a group that is half transparent.
TEST(SvgImport, GroupsFadeAsAWhole)
{
    // The two rectangles overlap. Making each half transparent would let the red one shine through
    // the blue one, so the shapes stay opaque and a white cover of opacity 0.5 fades the group.
    const ObjectPtr root = Import("<g opacity='.5'><rect fill='red' " + Square +
                                  "/><rect fill='blue' stroke='red' x='5' " + Square + "/></g>");
    EXPECT_EQ(Paints(root), "ff0000 0000ff/ff0000 ffffff@0.5");
    const CVX_VornObject& group = *root->GetChild(0);
    EXPECT_EQ(group.GetClipMode(), ClipMode::Mask);
    // The blue rectangle ends at 15, its stroke at 15.5, and the cover is extended to whole
    // numbers, hence 16 and 11.
    EXPECT_EQ(BoundsOf(group.GetChild(2)), "0,-1 16,11"); // with the stroke
    EXPECT_FALSE(group.GetChild(2)->CanBeCut());
    EXPECT_EQ(CollectPathBearingObjects(*root).size(), 2u) << "an offset goes around the shapes, not around the mask";
    // Setting a color on the root reaches the shapes inside. The cover must keep its white, as it
    // would fade the group differently in another color.
    root->SetFillColor(CVX_VornColor::FromColorRef(0));
    root->SetCutDrawType(CutDrawType::Cut);
    EXPECT_EQ(Paints(root), "000000 000000/ff0000 ffffff@0.5") << "what the group is given is not for its mask";
    EXPECT_FALSE(group.GetChild(2)->CanBeCut());

    // A gradient on a stroke makes three objects: the line itself in the average color, 7f0000
    // between black and red, a shape filled with the gradient, and a white copy of the line that
    // masks it.
    const ObjectPtr line = Import("<linearGradient id='g'><stop/><stop offset='1' stop-color='red'/></linearGradient>"
                                  "<path d='M0 0h9v9' fill='none' stroke='url(#g)'/>");
    EXPECT_EQ(Paints(line), "none/7f0000 gradient none/ffffff");
    // A new color for the line must not stay hidden under the gradient, so the mask's stroke goes
    // to opacity 0 and the gradient vanishes.
    line->SetStrokeColor(CVX_VornColor::FromColorRef(0xFF0000));
    EXPECT_EQ(Paints(line), "none/0000ff gradient none/ffffff@0");

    // With a stop that can be seen through, the plain line below would show, so it starts at
    // opacity 0. A new color makes it opaque again.
    const ObjectPtr clear = Import("<linearGradient id='g'><stop/><stop offset='1' stop-opacity='0'/></linearGradient>"
                                   "<path d='M0 0h9v9' fill='none' stroke='url(#g)'/>");
    EXPECT_EQ(Paints(clear), "none/000000@0 gradient none/ffffff") << "nothing is seen through the colors";
    clear->SetStrokeColor(CVX_VornColor::FromColorRef(0xFF0000));
    EXPECT_EQ(Paints(clear), "none/0000ff gradient none/ffffff@0");
}

TEST(SvgImport, AStrokeBelowItsFillIsTheEdgeAroundIt)
{
    // The default order, fill and then stroke, fits into one shape with both paints.
    const std::string letter = "<path d='M0 0h20v20H0z' fill='yellow' stroke='red' stroke-width='4' paint-order='";
    EXPECT_EQ(Paints(Import(letter + "fill stroke'/>")), "ffff00/ff0000");
    // With the stroke below, half of its width is covered. Two shapes arrive: a red one that
    // reaches 4/2=2 beyond the path on each side, and the yellow one over it.
    const ObjectPtr root = Import(letter + "stroke'/>");
    EXPECT_EQ(Paints(root), "ff0000 ffff00");
    EXPECT_EQ(BoundsOf(Leaves(root).front()), "-2,-2 22,22");
    EXPECT_EQ(BoundsOf(Leaves(root).back()), "0,0 20,20");
}

TEST(SvgImport, MarkersTakeTheColorsOfTheirLine)
{
    // The marker swaps the paints of the line that uses it, so they come out in reverse. The lime
    // is the color where the line stands, not where the marker is defined.
    const ObjectPtr arrow =
        Import("<marker id='m'><path d='M0 0h3v3z' fill='context-stroke' stroke='context-fill'/></marker>"
               "<g color='lime'><path d='M0 0h9v9' fill='red' stroke='currentColor' style='marker-end:url(#m)'/></g>");
    EXPECT_EQ(Paints(arrow), "ff0000/00ff00 00ff00/ff0000");
}

TEST(SvgImport, InnerDrawingsAreSeenInTheirViewOnly)
{
    // A view cuts off what lies outside it, but a clip is made just when something does. With a
    // view box of 9 the square of 10 sticks out; with 10 it fits exactly.
    const auto is_clipped = [](const std::string& attributes) {
        const ObjectPtr drawing =
            Import("<svg width='10' height='10'" + attributes + "><rect width='10' height='10'/></svg>");
        return drawing->GetChild(0)->GetClipMode() == ClipMode::Path;
    };
    EXPECT_FALSE(is_clipped(" viewBox='0 0 10 10'"));
    EXPECT_TRUE(is_clipped(" viewBox='0 0 9 9'"));
    EXPECT_FALSE(is_clipped(" viewBox='0 0 9 9' overflow='visible'"));
}

TEST(SvgImport, MarkersLieOnTheirNodes)
{
    // The marker is a line of length 1 whose tip, at refX, is laid on the node, so its other end
    // shows the direction. It is defined in a group without fill to keep areas out of the
    // outlines.
    const std::string arrow = "<g fill='none'><marker id='m' refX='1' orient='auto'><line x2='1'/></marker></g>";
    // Markers grow with the stroke: at width 3 the line reaches from 9,6 to 9,9. At a corner they
    // take the middle between both directions, so the one at 14,0 comes in at 45 degrees, 0.71
    // back on each axis. At the start of a curve the first control point sets the direction.
    // Rectangles take no markers.
    for (const auto& [line, expected] : Cases{
             {"<path d='M0 0H9V9' marker-end='url(#m)' stroke-width='3'/>", "0,0 9,0 9,9 | 9,6 9,9"},
             {"<g marker='url(#m)' transform='translate(5)'><polyline points='0 0 9 0 9 9'/></g>",
              "5,0 14,0 14,9 | 4,0 5,0 | 13.29,-0.71 14,0 | 14,8 14,9"},
             {"<path d='M0 0C0 5 5 9 9 9' marker-start='url(#m)'/>", "0,0 (0,5) (5,9) 9,9 | 0,-1 0,0"},
             {"<rect marker='url(#m)' " + Square + "/>", "0,0 10,0 10,10 0,10 0,0 z"},
         })
        EXPECT_EQ(Outlines(Import(arrow + "<g stroke='red'>" + line + "</g>")), expected) << line;

    // A marker is 3 wide unless it says otherwise and here 2 high, so a shape 5 high sticks out. A
    // view box of that height shrinks it until it fits.
    const auto is_clipped = [](const std::string& attributes) {
        const ObjectPtr drawing =
            Import("<marker id='m' markerHeight='2' " + attributes + "><rect width='1' height='5'/>" +
                   "</marker><line x2='9' marker-end='url(#m)'/>");
        return drawing->GetChild(1)->GetClipMode() == ClipMode::Path;
    };
    EXPECT_TRUE(is_clipped(""));
    EXPECT_FALSE(is_clipped("viewBox='0 0 9 5'"));
    EXPECT_FALSE(is_clipped("overflow='visible'"));
}

// A letter of this font is 6.02 wide, with 0.67 free on each side of an H, which is 7.29 high.
TEST(SvgImport, TextsArriveAsOutlines)
{
    // The expected boxes follow from the shapes of the letters, so they hold just where DejaVu
    // Sans Mono is installed.
    const auto boxes = [](const std::string& content) {
        std::string text;
        const ObjectPtr root = Import("<g font-family='DejaVu Sans Mono' font-size='10'>" + content + "</g>");
        for (const CVX_VornObject* leaf : Leaves(root))
            text += (text.empty() ? "" : " | ") + BoundsOf(leaf);
        return text;
    };
    // Runs of white space count as one space, also across a tspan: the second H starts at
    // 5+2*6.02=17.04 and its ink at 17.71. Centering covers the whole line, so two letters begin
    // at 5-6.02, while a tspan with an x of its own starts a new line to align. An em is the font
    // size in force: '2em' within 10 gives 20.
    for (const auto& [content, expected] : Cases{
             {"<text x='5' y='20'>H</text>", "5.67,12.71 10.35,20"},
             {"<text x='5' y='20'>\n  H\n<tspan> H </tspan>\n</text>", "5.67,12.71 10.35,20 | 17.71,12.71 22.39,20"},
             {"<text x='5' y='20' xml:space='preserve'>  H</text>", "17.71,12.71 22.39,20"},
             {"<text x='5' y='20' text-anchor='middle'>H<tspan fill='red'>H</tspan></text>",
              "-0.35,12.71 4.33,20 | 5.67,12.71 10.35,20"},
             {"<text text-anchor='end'><tspan x='9' y='1em'>HH</tspan><tspan x='9' dy='1.2em'>H</tspan></text>",
              "-2.37,2.71 8.33,10 | 3.65,14.71 8.33,22"},
             {"<text x='0 20' dx='1' dy='0 5'>HHH</text>", "1.67,-7.29 31.37,5"},
             {"<text font-size='2em' letter-spacing='2'>HH</text>", "1.34,-14.58 24.74,0"},
             {"<text rotate='90'>H</text>", "0,0.67 7.29,5.35"},
             {"<text style='font: bold 2em/1.5 DejaVu Sans Mono, serif' font-family='none'>i</text>",
              "1.4,-16.26 11.38,0"},
             {"<text font-weight='bold' font-size='2em'>i</text>", "1.4,-16.26 11.38,0"},
             {"<text>H<tspan display='none'>H</tspan><a>H</a><title>H</title></text>",
              "0.67,-7.29 5.35,0 | 6.69,-7.29 11.37,0"},
         })
        EXPECT_EQ(boxes(content), expected) << content;

    // A text of one piece becomes a shape that bears its id. One with a tspan becomes a group, and
    // the letters outside the tspan take the name of the text as well.
    const ObjectPtr root =
        Import("<text id='name' font-weight='bold'>a</text><text id='two'>a<tspan id='b'>b</tspan></text>");
    EXPECT_EQ(Tree(*root), "[name,two[two,b]]");
}

TEST(SvgImport, PatternsAreTiles)
{
    // Pictures made during the import are written to the folder for side files, so it is turned to
    // one that goes away with the test.
    const TemporaryFolder folder;
    const CVX_FilePath side_files = GetSideFileFolder();
    SetSideFileFolder(CVX_FilePath(folder.Path()));
    const std::string dot = "<rect width='2' height='5' fill='lime'/>";
    // Three ways to write one tile, 4 by 5 with a start at 1: in units of the drawing, in shares
    // of the shape's box of 10 (0.1, 40% and 0.5), and inherited from another pattern with a
    // shift. The shape stands before its pattern, so references must work forwards.
    for (const std::string& pattern : {
             "<pattern id='p' x='1' width='4' height='5' patternUnits='userSpaceOnUse'>" + dot + "</pattern>",
             "<pattern id='p' x='.1' width='40%' height='.5'>" + dot + "</pattern>",
             "<pattern id='p' xlink:href='#q' patternTransform='translate(1)'/>"
             "<pattern id='q' width='4' height='5' patternUnits='userSpaceOnUse' viewBox='0 0 4 5'>" +
                 dot + "</pattern>",
         }) {
        CVX_VornObjectImporterSvg importer;
        const ObjectPtr root = importer.ImportFromMemory(
            Svg("<g fill='url(#p)' transform='scale(2)'><rect " + Square + "/></g>" + pattern), AsWritten);
        EXPECT_FALSE(importer.left_out);
        CVX_VornObject& shape = *Leaves(root)[0];
        CVX_Image picture;
        ASSERT_TRUE(shape.GetPatternObject() && shape.GetPatternObject()->RenderPicture(picture)) << pattern;
        // At scale 2 the tile is 8 pixels wide, and the dot covers pixels 2 to 5. Reading the
        // opacity at 1, 3, 5 and so on gives one sign per unit: a gap, two of the dot, two of the
        // gap, and again.
        std::string row; // every other pixel
        for (int x = 1; x < picture.width; x += 2)
            row += picture.Row(3)[4 * x + 3] > 128 ? "#" : ".";
        EXPECT_EQ(row, ".##..##..#") << pattern;
    }

    // A pattern much larger than its shapes, used 120 times: drawing it anew each time, filter
    // included, would cost too much. No shape may lose its fill over this.
    CVX_VornObjectImporterSvg importer; // many shapes of one large pattern, and filters in it
    const ObjectPtr root = importer.ImportFromMemory(
        Svg("<filter id='f'><feOffset/></filter><pattern id='p' width='400' height='400' patternUnits='userSpaceOnUse'>"
            "<g><rect filter='url(#f)' width='400' height='400'/></g></pattern>" +
            Repeat("<rect fill='url(#p)' " + Square + "/><rect " + Square + "/>", 120)),
        AsWritten);
    EXPECT_FALSE(importer.left_out);
    EXPECT_EQ(Leaves(root).size(), 240u);
    for (const CVX_VornObject* shape : Leaves(root))
        EXPECT_EQ(ValueOf(*shape, &CVX_VornObject::GetFillOpacity), 1);
    SetSideFileFolder(side_files);
}

// What a filter adds is a picture, and the blade still finds the outlines.
TEST(SvgImport, FiltersBecomePictures)
{
    const TemporaryFolder folder;
    const CVX_FilePath side_files = GetSideFileFolder();
    SetSideFileFolder(CVX_FilePath(folder.Path()));
    struct Row {
        std::string steps, order; // of picture and shape, from the bottom up
        uint32_t color;           // where the shadow falls, and how opaque that is, in the highest byte
        double opacity;           // of the shape
    };
    // The filters move or color a copy 20 to the right of the square. If the result no longer
    // contains the original, the shape turns invisible with opacity 0 but remains for cutting. The
    // color matrix swaps red and blue, and the opacity of 0.5 arrives as 0x80 in the highest byte.
    // Turbulence isn't drawn, so the shape stays as it was and the filter is reported.
    for (const Row& row : {
             Row{"<feOffset dx='20'/>", "shape,picture", 0xFF0000FF, 0},
             {"<feFlood flood-color='blue' result='b'/><feOffset in='SourceAlpha' dx='20' result='o'/><feComposite "
              "in='b' "
              "operator='in' in2='o' result='s'/><feMerge><feMergeNode in='s'/><feMergeNode "
              "in='SourceGraphic'/></feMerge>",
              "picture,shape", 0xFFFF0000, 1},
             {"<feDropShadow dx='20' dy='0' stdDeviation='0' flood-color='lime' flood-opacity='.5'/>", "picture,shape",
              0x8000FF00, 1},
             {"<feColorMatrix values='0 0 1 0 0 0 1 0 0 0 1 0 0 0 0 0 0 0 1 0'/><feOffset dx='20'/>", "shape,picture",
              0xFFFF0000, 0},
             {"<feTurbulence/>", "shape", 0, 1},
         }) {
        CVX_VornObjectImporterSvg importer;
        const ObjectPtr root = importer.ImportFromMemory(
            Svg("<filter id='f' x='0' y='0' width='50' height='10' filterUnits='userSpaceOnUse' "
                "color-interpolation-filters='sRGB'>" +
                row.steps + "</filter><rect filter='url(#f)' fill='red' " + Square + "/>"),
            AsWritten);
        std::string order;
        for (CVX_VornObject* child : Leaves(root)) {
            const auto* picture = dynamic_cast<const CVX_VornObjectImage*>(child);
            order += (order.empty() ? "" : ",") + std::string(picture ? "picture" : "shape");
            CVX_Image pixels;
            if (picture && picture->LoadImage(pixels)) {
                const uint8_t* pixel = pixels.Row(pixels.height / 2) + 4 * (pixels.width / 2); // at 25,5
                // The bytes of a pixel are red, green, blue and opacity, put together with red
                // lowest: 0xFF0000FF is opaque red and 0xFFFF0000 opaque blue.
                EXPECT_EQ(pixel[0] | pixel[1] << 8 | pixel[2] << 16 | uint32_t(pixel[3]) << 24, row.color) << row.steps;
                EXPECT_EQ(BoundsOf(picture), "19.84,0 30.4,10.24"); // whole pixels, none of them empty
                EXPECT_FALSE(picture->CanBeCut());
            } else {
                EXPECT_EQ(ValueOf(*child, &CVX_VornObject::GetFillOpacity), row.opacity) << row.steps;
                EXPECT_TRUE(child->CanBeCut());
            }
        }
        EXPECT_EQ(order, row.order) << row.steps;
        EXPECT_EQ(importer.left_out, FlagIf(order == "shape", LeftOut::Filters));
    }
    SetSideFileFolder(side_files);
}

TEST(SvgImport, StrokesFollowTheScaleOfTheDrawing)
{
    // Writes the width, rounded to hundredths, and after it the lengths of the dashes, which are
    // kept in the final scale and not as multiples of the width.
    const auto stroke_of = [](const std::string& attributes, const std::string& root = "") {
        const ObjectPtr drawing = Import("<path d='M0 0H40V30' stroke='red' " + attributes + "/>", root);
        const CVX_VornObject& shape = *drawing->GetChild(0);
        std::string text =
            ToUtf8(Format(L"%g", std::round(ValueOf(shape, &CVX_VornObject::GetStrokeWidth) * 100) / 100));
        for (const double length : shape.HasDash() ? shape.GetDashStyle()->GetPattern() : std::vector<double>())
            text += ToUtf8(Format(L" %g", length));
        return text;
    };
    const std::string paper = "width='100mm' height='100mm' viewBox='0 0 100 100'";
    // A unit is a millimeter here, or 3.78: the width 0.5 becomes 1.89 and the dash of 5 becomes
    // 18.9. The dash of 0.1 would be 0.38 and is raised to 1. An odd number of lengths is written
    // twice, so that dashes and gaps alternate.
    EXPECT_EQ(stroke_of("stroke-width='.5' stroke-dasharray='5,.1 2'", paper), "1.89 18.9 1 7.56 18.9 1 7.56");
    EXPECT_EQ(stroke_of("stroke-width='3mm' stroke-dasharray='5mm'"), "11.34 18.9 18.9");
    EXPECT_EQ(stroke_of("stroke-width='2' transform='scale(3)'"), "6");
    EXPECT_EQ(stroke_of("transform='scale(3)' style='stroke:none'"), "1");
    EXPECT_EQ(
        stroke_of("stroke-width='2' transform='scale(3)' stroke-dasharray='4' vector-effect='non-scaling-stroke'"),
        "2 4 4");
    // An uneven scale has no single width, so the average by length is taken: 80 at 7 and 30 at 14
    // give (560+420)/110=8.91.
    EXPECT_EQ(stroke_of("stroke-width='7' transform='scale(2 1)'"), "8.91"); // 14 where it goes down, 7 elsewhere
    // Dashes without a stroke are dropped.
    EXPECT_FALSE(Import("<rect stroke-dasharray='4' " + Square + "/>")->GetChild(0)->HasDash());

    // The paths take these values from their group, and asking the drawing gives one value because
    // both agree on it. The fill rule is asked for each path, since there they differ.
    const ObjectPtr drawing = Import("<g stroke='red' stroke-linecap='round' stroke-linejoin='bevel' "
                                     "stroke-miterlimit='7' mix-blend-mode='screen'><path d='M0 0H9V9z'/><path "
                                     "fill-rule='evenodd' d='M0 0H9V9z'/></g>");
    EXPECT_EQ(ValueOf(*drawing, &CVX_VornObject::GetStrokeCap), StrokeCap::Round);
    EXPECT_EQ(ValueOf(*drawing, &CVX_VornObject::GetStrokeJoin), StrokeJoin::Bevel);
    EXPECT_EQ(ValueOf(*drawing, &CVX_VornObject::GetMiterLimit), 7);
    EXPECT_EQ(ValueOf(*drawing, &CVX_VornObject::GetBlendMode), BlendMode::Screen);
    EXPECT_EQ(ValueOf(*Leaves(drawing)[0], &CVX_VornObject::GetFillRule), FillRule::Winding);
    EXPECT_EQ(ValueOf(*Leaves(drawing)[1], &CVX_VornObject::GetFillRule), FillRule::EvenOdd);
}

TEST(SvgImport, GradientsLieWhereTheyAreDrawn)
{
    const std::string stops = "<stop/><stop offset='1' stop-color='white'/>";
    // The group shifts the rectangle by 100, so the expected points show that gradients are kept
    // in the coordinates of the page, not of the shape.
    const auto gradient_of = [&](const std::string& definition, const std::string& attributes = "") {
        const ObjectPtr root = Import("<g transform='translate(100)'><rect width='40' height='20' fill='url(#a)' " +
                                      attributes + "/></g>" + definition);
        const CVX_VornGradient* gradient = Leaves(root)[0]->EditGradient();
        if (!gradient)
            return std::string("none");
        const GradientGeometry& seen = gradient->displayed;
        std::string text = Text(seen.start) + " " + Text(seen.end);
        // For a circle the vector from center to rim follows, and then the ratio of the other
        // radius to it.
        if (gradient->kind == GradientKind::Radial)
            text += " " + Text(seen.end_radius - seen.end) + ToUtf8(Format(L" x %g", gradient->ellipse.m11));
        // One channel is enough, because the stops run from black to white.
        for (const GradientStop& stop : gradient->stops)
            text += ToUtf8(Format(L" %.2f:%02x", stop.offset, stop.color.ToColorRef() & 255));
        return text;
    };
    // For the diagonal gradient further down, the lines of equal color run along 40,-20 once the
    // unit square is stretched to 40 by 20. The direction square to them is 1,2, and the far
    // corner at 40,20 projected onto it gives 16,32.
    const std::string linear = "<linearGradient id='a' ", radial = "<radialGradient id='a' ";
    // In shares of the shape's bounds, unless it says otherwise
    EXPECT_EQ(gradient_of(linear + ">" + stops + "</linearGradient>"), "100,0 140,0 0.00:00 1.00:ff");
    EXPECT_EQ(gradient_of(linear + "x1='5' x2='30' gradientUnits='userSpaceOnUse'>" + stops + "</linearGradient>"),
              "105,0 130,0 0.00:00 1.00:ff");
    // Square to its lines of equal color: those of this one lead from corner to corner.
    EXPECT_EQ(gradient_of(linear + "y2='1'>" + stops + "</linearGradient>"), "100,0 116,32 0.00:00 1.00:ff");
    // Radius 0.5 of the box is 20 across and 10 down, hence the ratio 0.5.
    EXPECT_EQ(gradient_of(radial + ">" + stops + "</radialGradient>"), "120,10 120,10 20,0 x 0.5 0.00:00 1.00:ff");
    // The scale doubles the height to 40, so both radii are 20, and the turn points the first one
    // downwards. The center 20,10 goes to -20,20, and with the shift to 80,20.
    EXPECT_EQ(gradient_of(radial + ">" + stops + "</radialGradient>", "transform='rotate(90) scale(1 2)'"),
              "80,20 80,20 0,20 x 1 0.00:00 1.00:ff");
    // Reflection is written out as further stops: the gradient covers half of the width, so the
    // second half runs back from white to black, and the end moves to 140.
    EXPECT_EQ(gradient_of(linear + "x2='.5' spreadMethod='reflect'>" + stops + "</linearGradient>"),
              "100,0 140,0 0.00:00 0.50:ff 0.50:ff 1.00:00");
    // What is missing comes from the one that it refers to, which may come later.
    EXPECT_EQ(gradient_of(linear +
                          "href='#b' x2='.5'/><radialGradient id='b' x:href='#c'/><linearGradient id='c' "
                          "x1='.25' xlink:href='#a'>" +
                          stops + "</linearGradient>"),
              "110,0 120,0 0.00:00 1.00:ff");
    // One stop is no gradient but a plain color.
    EXPECT_EQ(gradient_of(linear + "><stop stop-color='red'/></linearGradient>"), "none"); // but red
}

TEST(SvgImport, Use)
{
    // Of two elements with the same id the first counts. The x of a use lies inside its transform:
    // (0+5)*2=10. A symbol with a view box is fitted into the size of the use. A group that uses
    // itself is drawn once. In a drawing without a size, percentages refer to 100.
    for (const auto& [content, expected] : Cases{
             {"<use xlink:href='#a' x='5' transform='scale(2)'/><defs><line id='a' x2='1'/><line id='a' "
              "x2='7'/></defs>",
              "10,0 12,0"},
             {"<symbol id='s' viewBox='0 0 1 1'><line x2='1'/></symbol><use xlink:href='#s' width='9' height='9'/>",
              "0,0 9,0"},
             {"<symbol id='s'><line x2='1'/></symbol><use xlink:href='#s' y='4'/>", "0,4 1,4"},
             {"<defs><g id='g'><marker/><line x2='1'/></g></defs><use href='#g'/>", "0,0 1,0"},
             {"<svg x='5' y='6' width='9' height='9'><line x2='100%'/></svg>", "5,6 14,6"},
             {"<svg x='50%' y='10%' width='10' height='9'><line x2='100%'/></svg>", "50,10 60,10"},
             {"<g id='g'><line x2='1'/><use xlink:href='#g'/></g>", "0,0 1,0"},
         })
        EXPECT_EQ(Outlines(Import(content)), expected) << content;
}

TEST(SvgImport, ClipPathsAndMasksWrapTheirElement)
{
    // The clip path refers to itself, which must not lead into a loop, and the mask stands after
    // the group that uses it. The text has no letters, so it leaves neither a shape nor a clip
    // behind.
    const ObjectPtr root =
        Import("<clipPath id='c'><rect id='k' rx='2' clip-path='url(#c)' " + Square + "/></clipPath>" +
               "<rect id='a' fill='red' clip-path='url(#c)' transform='translate(5)' " + Square + "/>" +
               "<g id='b' mask='url(#m)' transform='scale(2)'><rect id='in' " + Square + "/></g>" +
               "<text clip-path='url(#c)'/><rect id='plain' " + Square + "/>" +
               "<mask id='m'><rect id='w' rx='2' fill='white' " + Square + "/></mask>");
    EXPECT_EQ(Tree(*root), "[a<clipped>[a,<ClipPath>[c <clipping>[k]]],b<masked>[b[in],<Mask>[m <mask>[w]]],plain]");
    EXPECT_EQ(root->GetClipMode(), ClipMode::None);
    EXPECT_EQ(root->GetChild(0)->GetClipMode(), ClipMode::Path);
    EXPECT_EQ(root->GetChild(1)->GetClipMode(), ClipMode::Mask);
    // The cover moves with the transform of the element it covers, here by 5, and the mask after
    // it grows with the scale of 2.
    EXPECT_EQ(BoundsOf(root->GetChild(0)->GetChild(1)), "5,0 15,10");
    EXPECT_EQ(BoundsOf(root->GetChild(1)->GetChild(1)), "0,0 20,20");
    EXPECT_TRUE(Paints(root).ends_with("ffffff 000000"));

    // A cover that hides nothing goes; a shadow and the corners of a bow tie are hidden.
    const std::string filter = "<filter id='f' x='0' y='0' width='2' height='2'><feOffset dx='9'/></filter>";
    // A cover that encloses everything below it is dropped. The box alone can't decide that: the
    // bow tie has a box of 12 by 12 and still cuts corners off the square, and the shadow lands 9
    // to the right, beyond the cover.
    const auto clipped = [&](const std::string& path, const std::string& attributes) {
        const ObjectPtr drawing = Import(filter + "<clipPath id='c'><path d='" + path + "'/></clipPath>" +
                                         "<g clip-path='url(#c)'><rect " + attributes + Square + "/></g>");
        return drawing->GetChild(0)->GetClipMode() == ClipMode::Path;
    };
    EXPECT_FALSE(clipped("M0 0H12V12H0z", ""));
    EXPECT_FALSE(clipped("M0 0H12V12H0zM0 0", "")) << "as many programs write it";
    EXPECT_TRUE(clipped("M0 0H12V12H0z", "filter='url(#f)' "));
    EXPECT_TRUE(clipped("M0 0L12 12V0L0 12z", ""));

    // Boxes of what is covered and of its cover
    const auto covered = [](const std::string& content) {
        const ObjectPtr drawing = Import(content);
        const CVX_VornObject& group = *drawing->GetChild(0);
        return BoundsOf(group.GetChild(0)) + " | " + BoundsOf(group.GetChild(1)) + " " + Paints(drawing);
    };
    // Its rounded corners make sure that it hides something. A plain square of the same size as
    // the element would be dropped, and there would be no cover to measure.
    const std::string white = "<rect width='1' height='1' rx='.1' ";
    // The mask takes the white fill from the group around its definition but not that group's
    // opacity, which isn't inherited. Its unit square is laid on the box of what it covers, 10 to
    // 20, and moves along by 5.
    EXPECT_EQ(covered("<g fill='red' mask='url(#m)' transform='translate(5)'><rect x='10' " + Square +
                      "/></g><g fill='white' opacity='.5'><mask id='m' maskContentUnits='objectBoundingBox'>" + white +
                      "/></mask></g>"),
              "15,0 25,10 | 15,0 25,10 ff0000 ffffff");
    EXPECT_EQ(covered("<rect clip-path='url(#c)' " + Square + "/><clipPath id='c' transform='scale(4)'>" + white +
                      "stroke-dasharray='1'/></clipPath>"),
              "0,0 10,10 | 0,0 4,4 000000 000000");
    // The transform of the clip path acts after the fit to the box: 10 to 20 becomes 15 to 25, and
    // not 5 times the width further on.
    EXPECT_EQ(covered("<rect x='10' clip-path='url(#c)' " + Square +
                      "/><clipPath id='c' clipPathUnits='objectBoundingBox' transform='translate(5)'>" + white +
                      "/></clipPath>"),
              "10,0 20,10 | 15,0 25,10 000000 000000");
    // A mask that goes by opacity ignores color, so the red arrives as white with the opacity it
    // had.
    EXPECT_EQ(covered("<rect mask='url(#m)' " + Square + "/><mask id='m' style='mask-type:alpha'>" + white +
                      "fill='red' opacity='.5'/></mask>"),
              "0,0 10,10 | 0,0 1,1 000000 ffffff@0.5");

    // A mask ends at its own borders, which lie a little outside of what it covers.
    const auto masked = [&](const std::string& mask, const std::string& content) {
        // The rectangle in the mask is far larger than the square, so the borders of the mask
        // decide where it ends. By default they lie a tenth of the size outside, from -1 to 11.
        const ObjectPtr drawing = Import("<mask id='m' " + mask + "><rect x='-50' width='90' height='90' " + content +
                                         "/></mask><rect mask='url(#m)' " + Square + "/>");
        const CVX_VornObject& cover = *drawing->GetChild(0)->GetChild(1);
        return cover.GetClipMode() == ClipMode::Path ? BoundsOf(cover.GetChild(1)) : "whole";
    };
    EXPECT_EQ(masked("", ""), "-1,0 11,11"); // there is nothing of it further up
    // In units of the drawing 50% is half of 100, so the mask ends at 3+50=53.
    EXPECT_EQ(masked("maskUnits='userSpaceOnUse' x='2' y='3' width='4' height='50%'", ""), "2,3 6,53");
    // In shares of the box this region spans -90 to 110, which holds the whole rectangle, so no
    // clip is needed.
    EXPECT_EQ(masked("x='-9' y='-9' width='20' height='20'", ""), "whole");

    // The borders of a page, which drawings have around them
    const auto framed = [](const std::string& content) {
        return Import("<g clip-path='url(#c)'>" + content + "</g><clipPath id='c'><rect " + Square + "/></clipPath>")
            ->GetChild(0)
            ->GetClipMode();
    };
    // The circle touches the frame and fits. A stroke, in the next check, adds 0.5 on each side
    // and needs the clip again, while the rectangle set in by 0.5 fits with its stroke.
    EXPECT_EQ(framed("<circle cx='5' cy='5' r='5'/>"), ClipMode::None);
    EXPECT_EQ(framed("<circle cx='5' cy='5' r='5' stroke='red'/>"), ClipMode::Path);
    EXPECT_EQ(framed("<rect x='.5' y='.5' width='9' height='9' stroke='red'/>"), ClipMode::None);
    const std::string page = "<clipPath id='p'><rect fill='none' width='9' height='9'/></clipPath>";
    const ObjectPtr clipped_clip =
        Import("<rect id='a' clip-path='url(#c)' " + Square + "/>" + page +
               "<clipPath id='c'><circle r='4' cx='4' cy='4' clip-path='url(#p)'/></clipPath>");
    EXPECT_EQ(Tree(*clipped_clip), "[a<clipped>[a,<ClipPath>[c <clipping>[[]]]]]");

    // A clip on the root element goes around a group inside, so that what the importer returns is
    // still a folder. The lines have no names, which leaves their brackets empty.
    const ObjectPtr clipped_root =
        Import("<clipPath id='c'><line x2='1'/></clipPath><line x2='2'/>", "id='r' clip-path='url(#c)'");
    EXPECT_EQ(clipped_root->GetType(), CVX_VornObjectType::Folder);
    EXPECT_EQ(Tree(*clipped_root), "<svg>[r<clipped>[r[],<ClipPath>[c <clipping>[]]]]");
}

TEST(SvgImport, WhatIsLeftOutIsNamed)
{
    // The definitions come with every case and contain text, a filter and a pattern. What nobody
    // uses must not be reported, as the first case shows.
    const std::string stops = "<stop/><stop offset='1'/>";
    const std::string line = "<line x2='1'/>", definitions = "<linearGradient id='g'>" + stops +
                                                             "</linearGradient><marker id='m'>" + line +
                                                             "</marker><filter id='f'/><pattern id='p'/><defs><text>a"
                                                             "</text></defs>";
    using Expected = std::pair<std::string, Flags<LeftOut>>;
    // An unseen path is reported when it might be part of the drawing, but not when it frames
    // everything, as a page does. The marker in the case with a filter arrives and isn't named.
    for (const auto& [content, expected] :
         {Expected{line + "<text> <tspan/> </text>", {}},
          Expected{"<text><textPath>a</textPath></text>", LeftOut::Texts},
          Expected{"<flowRoot><flowRegion>" + line + "</flowRegion><flowPara>a</flowPara></flowRoot>", LeftOut::Texts},
          Expected{"<text>\u05D0</text>", LeftOut::Texts}, // runs from right to left
          Expected{"<path fill='none' d='M0 0h1'/><circle r='5'/>", LeftOut::Looks},
          Expected{"<path fill='none' d='M0 0h100v100H0z'/><circle r='5'/>", {}}, // the page
          Expected{"<g marker='url(#m)' filter='url(#f)'>" + line + "</g>", LeftOut::Filters},
          Expected{"<rect stroke='url(#g)' " + Square + "/>", {}},
          Expected{"<rect fill='url(#p)' " + Square + "/><image href='absent.png'/>",
                   LeftOut::Patterns | LeftOut::Pictures}}) {
        // The importer must outlive the call here, as its report is read from it afterwards.
        CVX_VornObjectImporterSvg importer;
        importer.ImportFromMemory(Svg(definitions + content));
        EXPECT_EQ(importer.left_out, expected) << content;
    }

    CVX_VornObjectImporterSvg importer;
    importer.ImportFromMemory(Svg("<text font-family=\"'Lost', serif\">a</text><text font-family='Gone, DejaVu Sans'>a"
                                  "</text><text font-family='monospace'>a</text>"));
    EXPECT_EQ(importer.missing_fonts, std::set<std::wstring>{L"Lost"});
}

TEST(SvgImport, IdsSayWhatIsDoneWithShapes)
{
    // What follows the dot in an id says how the shape is cut and is taken off the name. Just the
    // last such ending counts, so "cut.DRAW.SCORE" keeps DRAW in its name. The lengths after PERF
    // are in 1/72 inch: 12 and 6 become 16 and 8. If one is zero or absent, both are 4.
    const struct {
        std::string id, name;
        CutDrawType type;
        std::vector<double> dashes = {};
    } cases[] = {{"cut.DRAW", "cut", CutDrawType::Draw},
                 {"a.P2CP1", "a", CutDrawType::PrintCutPrint},
                 {"ä.P2CC", "ä", CutDrawType::PrintCutCut},
                 {"cut.DRAW.SCORE", "cut.DRAW", CutDrawType::Cut, {4, 4}},
                 {"frame.PERF.12.6", "frame", CutDrawType::Cut, {16, 8}},
                 {"frame.PERF.0.6", "frame", CutDrawType::Cut, {4, 4}},
                 {"frame.PERF.3", "frame", CutDrawType::Cut, {4, 4}}};
    for (const auto& row : cases) {
        const ObjectPtr root = Import("<line x2='5' id='" + row.id + "'/>");
        const CVX_VornObject& shape = *root->GetChild(0);
        CutDrawType type;
        shape.GetCutDrawType(type);
        EXPECT_EQ(shape.name.ToUtf8(), row.name);
        EXPECT_EQ(type, row.type) << row.id;
        EXPECT_EQ(shape.HasDash() ? shape.GetDashStyle()->GetPattern() : std::vector<double>(), row.dashes) << row.id;
    }
}

TEST(SvgImport, NamesAreThoseThatTheUserGave)
{
    // A label goes before the id, unless the id carries an instruction for cutting. Codes such as
    // _x0020_ turn into their characters, two halves of a surrogate pair into one, and what only
    // resembles a code stays as it is.
    for (const auto& [attributes, name] : Cases{
             {"id='layer1' inkscape:label='Cut'", "Cut"},
             {"id='a-2' data-name='a &amp; b'", "a & b"},
             {"id='Layer_x0020_1_x5F_b'", "Layer 1_b"},
             {"id='_xD83D__xDE00_'", "\xF0\x9F\x98\x80"},
             {"id='_x_xyz_xE4_x'", "_x_xyzäx"},
             {"id='a.DRAW' inkscape:label='b'", "a"},
         })
        EXPECT_EQ(Import("<line x2='5' " + attributes + "/>")->GetChild(0)->name.ToUtf8(), name);
}

TEST(SvgImport, FilesPlainAndPacked)
{
    const TemporaryFolder folder;
    // The byte 0x80 is the euro sign in windows-1252 and no valid UTF-8, so the name checked below
    // comes out right just if the declared encoding is followed.
    const std::string text = "<?xml version='1.0' encoding='windows-1252'?>" +
                             Svg("<g transform='scale(3)'><rect id='m.REGMARKS' x='1' y='1' " + Square +
                                 "/></g><rect id='\x80' x='6' y='6' width='3' height='3'/>");
    // White space before the declaration is accepted, and a packed file is known by its content,
    // as its name says svg and not svgz.
    for (const std::string& bytes : {"\r\n " + text, Gzip(text)}) {
        const CVX_FilePath file(folder.Path(L"a.svg"));
        file.WriteAll(bytes, true);
        const ImportedDrawing drawing = ImportSvg(file, 0);
        ASSERT_TRUE(drawing.object && drawing.frame);
        EXPECT_EQ(drawing.object->name, L"a.svg");
        EXPECT_EQ(drawing.object->GetSourceFile().GetPath(), file.GetPath());
        EXPECT_EQ(drawing.object->Children().back()->name, L"€");
        // Numbers count 72 to the inch. The marks reach from 3 to 33, or 4 to 44, which makes the
        // frame 40 wide. The small rectangle is at 8 to 12, and measured from the corner of the
        // frame at 4 to 8.
        EXPECT_EQ(BoundsOf(drawing.object.get()), "4,4 8,8");
        EXPECT_NEAR(drawing.frame->right, 40, 1e-9);
    }
    EXPECT_FALSE(ImportSvg(CVX_FilePath(folder.Path(L"absent.svg")), 0).object);
}

TEST(SvgImport, PicturesKeepStraightColors)
{
    const TemporaryFolder folder;
    CVX_Image picture;
    picture.Allocate(2, 1, 32);
    // The first pixel is half transparent. If its color were multiplied by the opacity on the way,
    // 200 would become 100, and the comparison of bytes would fail.
    std::ranges::copy(std::array{200, 100, 50, 128, 1, 2, 3, 255}, picture.pixels.data());
    CVX_FilePath(folder.Path(L"p.png")).WriteAll(*picture.EncodePng(), true);
    // Opening a pipe that nobody writes to blocks, so the importer has to find out what a file is
    // before it reads it.
    mkfifo(NativePath(folder.Path(L"pipe")).c_str(), 0600);

    const CVX_FilePath file(folder.Path(L"a.svg"));
    // The drawing is written to a file because a relative reference needs a folder to start from.
    const auto import = [&](const std::string& reference) {
        file.WriteAll(
            Svg("<image x='1' y='2' width='8' height='3' transform='scale(2)' xlink:href='" + reference + "'/>"), true);
        return CVX_VornObjectImporterSvg().Import(file, AsWritten);
    };
    const std::string code = CVX_Base64Codec::Encode(*picture.EncodePng());
    // The type in a data address may be in capitals or absent, and line breaks may stand inside
    // the code. %70 is the letter p.
    for (const std::string& reference :
         {"data:image/PNG;base64," + code, "data:;base64," + code.substr(0, 40) + "%0D%0A" + code.substr(40),
          std::string("p.png"), std::string("%70.png"), ToUtf8(folder.Path(L"p.png")),
          "file://" + ToUtf8(folder.Path(L"p.png"))}) {
        const ObjectPtr root = import(reference);
        ASSERT_TRUE(root) << reference;
        // The picture is twice as wide as high, so in 8 by 3 it becomes 6 by 3 and is centered: 2
        // to 8, doubled 4 to 16.
        EXPECT_EQ(BoundsOf(root.get()), "4,4 16,10");
        CVX_Image loaded;
        ASSERT_TRUE(dynamic_cast<CVX_VornObjectImage&>(*root->GetChild(0)).LoadImage(loaded));
        EXPECT_TRUE(std::ranges::equal(loaded.pixels, picture.pixels));
    }
    // A device that delivers zeros without end must be refused like the pipe. As the picture is
    // all there is in the drawing, no object comes back.
    for (const char* reference : {"pipe", "file:///dev/zero", "absent.png", "data:image/png;base64,AAAA"})
        EXPECT_FALSE(import(reference)) << reference;
}

TEST(SvgImport, APhotographIsStoredOnceAsItIs)
{
    const TemporaryFolder folder;
    CVX_Image picture;
    picture.Allocate(8, 8, 24);
    std::ranges::fill(picture.pixels, uint8_t(100));
    const std::string photo = *picture.EncodeJpeg();
    CVX_FilePath(folder.Path(L"p.jpg")).WriteAll(photo, true);
    const CVX_FilePath file(folder.Path(L"a.svg"));
    file.WriteAll(Svg("<image href='p.jpg' width='8'/><image href='p.jpg' x='20' width='16'/>"), true);
    const ObjectPtr root = CVX_VornObjectImporterSvg().Import(file, AsWritten);
    ASSERT_TRUE(root && root->Children().size() == 2);
    const auto& first = dynamic_cast<const CVX_VornObjectImage&>(*root->GetChild(0));
    const auto& second = dynamic_cast<const CVX_VornObjectImage&>(*root->GetChild(1));
    // The bytes are compared and not the pixels, since packing a JPEG again would lose quality.
    EXPECT_EQ(first.side_file.ReadAll(), photo);
    // Both uses share one side file, though they are drawn in different sizes.
    EXPECT_EQ(second.side_file.GetPath(), first.side_file.GetPath());
    // The missing height follows from the picture, which is square: 16 wide, so 16 high.
    EXPECT_EQ(BoundsOf(root->GetChild(1)), "20,0 36,16");
}

TEST(SvgImport, HostileFilesEnd)
{
    const std::string line = "<line x2='1'/>";
    // Groups nested this deep would use up the stack if each level called the next, so one of the
    // two lines is given up.
    EXPECT_EQ(Leaves(Import(Repeat("<g>", 50000) + line + Repeat("</g>", 50000) + line)).size(), 1u);

    // Each level uses the one below ten times, so the tenth stands for 10 to the power of 10
    // copies, and none of them draws a thing. A limit on shapes alone wouldn't stop this; the work
    // itself has to be counted. The line at the end must still arrive.
    std::string uses = "<g id='0'/>", clips = "<clipPath id='0'/>";
    for (int level = 1; level <= 10; ++level) {
        const std::string id = std::to_string(level), below = std::to_string(level - 1);
        uses += "<g id='" + id + "'>" + Repeat("<use xlink:href='#" + below + "'/>", 10) + "</g>";
        clips += "<clipPath id='" + id + "'>" + Repeat("<g clip-path='url(#" + below + ")'/>", 10) + "</clipPath>";
    }
    EXPECT_EQ(Leaves(Import(uses + line)).size(), 1u);
    EXPECT_EQ(Leaves(Import(clips + "<g clip-path='url(#10)'/>" + line)).size(), 1u);

    // A thousand letters used a thousand times would be a million outlines, so the uses stop long
    // before that.
    const std::string text = "<text id='t'>" + Repeat("a", 1000) + "</text>";
    EXPECT_LT(Leaves(Import(text + Repeat("<use href='#t'/>", 1000))).size(), 100u);
    // A text broken into hundreds of thousands of pieces is refused as a whole.
    EXPECT_FALSE(Import("<text>" + Repeat("a<a/>", 200'000) + "</text>"));

    // Two masked rectangles on each of 40 levels double the work each time, up to 2 to the power
    // of 40.
    std::string masks = "<mask id='m40'/>", rules;
    for (int level = 0; level < 40; ++level) {
        const std::string rect = "<rect mask='url(#m" + std::to_string(level + 1) + ")' " + Square + "/>";
        masks += "<mask id='m" + std::to_string(level) + "'>" + rect + rect + "</mask>";
    }
    EXPECT_LT(Leaves(Import(masks + "<rect mask='url(#m0)' " + Square + "/>")).size(), 10'000u);
    // The rule asks for an element of class a, which doesn't occur, below five groups. With 100
    // groups to choose from, trying out each combination for 20000 rules and 9999 paths would take
    // practically for ever. Nothing is compared: the test is that the import returns.
    for (int i = 0; i < 20'000; ++i)
        rules += "g g g g g .a path{fill:red}";
    Import("<style>" + rules + "</style>" + Repeat("<g>", 100) + Repeat("<path d='M0 0h1'/>", 9999) +
           Repeat("</g>", 100));

    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"a.svgz"));
    // Gzip files may consist of several parts in a row. The 300 parts of spaces are small when
    // packed but unpack to 300 million bytes, so the limit has to apply to the sum and not to a
    // single part.
    file.WriteAll(Gzip("<svg>" + line) + Repeat(Gzip(std::string(1'000'000, ' ')), 300), true);
    EXPECT_FALSE(CVX_VornObjectImporterSvg().Import(file));
}
