#include "ui/cut/preview/machine_picture.h"

#include "cutting/catalogue/cutter.h"
#include "cutting/catalogue/cutter_brand.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// ---- The machines, in inches ----

struct CVX_VornControlCutPreview_Cutter::Look {
    enum class Width { Fixed, WholeFeet, ByModel };
    enum class Side { Near, Far, ByOrigin };      // the bar stands before the mat, or over its last inches
    enum class Guide { Left, Right, ModelWidth }; // where along the bar the mat is laid
    struct Size {
        double width = 0, height = 0;
    };

    Size end, bar;
    Width width = Width::Fixed;
    double body_height = 0;
    double bar_drop = 0; // below the top of the ends
    Side side = Side::Near;
    Guide guide = Guide::Left;
    double guide_inset = 0; // of the mat's edge from that end of the bar
    Size panel{};
    double panel_inset = 0;
    bool panel_below = false; // the bar; else on it
    Size foot{};
    double rounding = 0.3;
    uint32_t shell = 0xE4E6E9, trim = 0x3A3F46; // 0xRRGGBB
    double bar_opacity = 1;
    bool turns_job = false;
};

namespace {

using Look = CVX_VornControlCutPreview_Cutter::Look;
using enum Look::Side;
using enum Look::Guide;
using enum Brand;

constexpr Look Desktop(double bar_width, Look::Guide guide, double inset, uint32_t trim)
{
    return {.end = {2.2, 4.6},
            .bar = {bar_width, 2.6},
            .body_height = 4.4,
            .guide = guide,
            .guide_inset = inset,
            .rounding = 0.8,
            .shell = 0xF2F3F4,
            .trim = trim};
}

constexpr Look OpenFrame(double bar_width, double end_width, uint32_t shell, uint32_t trim)
{
    return {.end = {end_width, 5},
            .bar = {bar_width, 2},
            .body_height = 5,
            .side = Far,
            .guide = Right,
            .rounding = 0.5,
            .shell = shell,
            .trim = trim,
            .bar_opacity = 0.3};
}

constexpr Look SignCutter(uint32_t shell, uint32_t trim, Look::Size panel, double panel_inset, double bar_drop = 0)
{
    return {.end = {2.6, 5.6},
            .bar = {0, 2.2},
            .width = Look::Width::WholeFeet,
            .body_height = 5.4,
            .bar_drop = bar_drop,
            .side = ByOrigin,
            .panel = panel,
            .panel_inset = panel_inset,
            .shell = shell,
            .trim = trim,
            .bar_opacity = 0.4};
}

constexpr Look cameo = [] {
    Look look = Desktop(15, ModelWidth, 2, 0x58B7C4);
    look.width = Look::Width::ByModel;
    return look;
}();
constexpr Look portrait = Desktop(11, ModelWidth, 10, 0x58B7C4), sd = Desktop(11, ModelWidth, 10, 0x7D8792);
constexpr Look i_craft = Desktop(14, Left, 1, 0xD9608C);
constexpr Look pazzles = {.end = {2, 4.4},
                          .bar = {14.5, 2.6},
                          .body_height = 4.4,
                          .guide = Right,
                          .guide_inset = 1.5,
                          .panel = {2.6, 1.4},
                          .foot = {1.5, 1.6},
                          .rounding = 0.7,
                          .trim = 0xB8428A};
constexpr Look emalto = {.end = {2.4, 4},
                         .bar = {12, 2},
                         .body_height = 4,
                         .side = Far,
                         .panel = {2.4, 0.9},
                         .panel_below = true,
                         .rounding = 0.6,
                         .trim = 0x6FA05A,
                         .bar_opacity = 0.3,
                         .turns_job = true};
constexpr Look knk_force = OpenFrame(16.5, 2.8, 0x44484F, 0xC8423C), knk_zing = OpenFrame(15, 2.4, 0xE4E6E9, 0x2F6FB5);
constexpr Look koala = OpenFrame(13, 2, 0xEDE8DC, 0x6FA05A), sky_cut = OpenFrame(16, 2.6, 0xE4E6E9, 0x3E9BD6);
constexpr Look rilo = OpenFrame(15, 2.4, 0xF2F3F4, 0x2B76BC);
constexpr Look gazelle = [] {
    Look look = SignCutter(0xD9D2EA, 0x6650A0, {2.4, 1.2}, 2);
    look.width = Look::Width::Fixed;
    look.bar.width = 14;
    look.bar_opacity = 0.5;
    return look;
}();
constexpr Look gcc = SignCutter(0xD5D8DC, 0x2F6FB5, {3, 1.4}, 1.5), roland = SignCutter(0xC9CDD2, 0x27456F, {}, 0);
constexpr Look silver_bullet = SignCutter(0xBFC4CA, 0x3A3F46, {3, 1.4}, 0);
constexpr Look us_cutter = SignCutter(0xE4E6E9, 0x4A5563, {3.4, 1.4}, 1.5, 0.6);

const Look* FindSilhouetteLook(int32_t model)
{
    switch (model) {
    case model_of::silhouette::SD: return &sd;
    case model_of::silhouette::Cameo: return &cameo;
    case model_of::silhouette::Portrait: return &portrait;
    default: return nullptr;
    }
}

const Look* FindLook(const CVX_VornCutter& cutter)
{
    const int32_t model = cutter.GetCurrentModel();
    // clang-format off
    switch (cutter.brand.id) {
    case Janome: case Xyron: return nullptr;
    case BlackCat: case Foison: case PlotterGeneric: case SilverBullet: return &silver_bullet;
    case Pembrolin: return &emalto;
    case BossKut: return &gazelle;
    case Gcc: return model == model_of::gcc::ICraft ? &i_craft : &gcc;
    case Knk: return model == model_of::knk::Zing ? &knk_zing : &silver_bullet;
    case KnkForce: return &knk_force;
    case KnkOrbit: return &knk_zing;
    case Koala: case MyDigiDi: return &koala;
    case Pazzles: case PazzlesVue: return &pazzles;
    case Roland: return &roland;
    case Silhouette: return FindSilhouetteLook(model);
    case SilhouetteCameo3: case SilhouetteCameo4: case SilhouetteCurio: return &cameo;
    case SilhouettePortrait2: return &portrait;
    case SkyCut: return &sky_cut;
    case Quorvanta: return &rilo;
    default: return &us_cutter;
    }
    // clang-format on
}

// ---- The pieces ----

Bounds Place(double left, double top, Look::Size size)
{
    return {left, top, left + size.width, top + size.height};
}

void FillPiece(cairo_t* cairo, const Bounds& piece, double rounding, uint32_t color, double opacity = 1)
{
    constexpr double quarter = std::numbers::pi / 2;
    const double radius = std::min({rounding, piece.Width() / 2, piece.Height() / 2});
    cairo_new_path(cairo);
    cairo_arc(cairo, piece.right - radius, piece.top + radius, radius, -quarter, 0);
    cairo_arc(cairo, piece.right - radius, piece.bottom - radius, radius, 0, quarter);
    cairo_arc(cairo, piece.left + radius, piece.bottom - radius, radius, quarter, 2 * quarter);
    cairo_arc(cairo, piece.left + radius, piece.top + radius, radius, 2 * quarter, 3 * quarter);
    cairo_close_path(cairo);
    cairo_set_source_rgba(cairo, (color >> 16) / 255.0, (color >> 8 & 0xFF) / 255.0, (color & 0xFF) / 255.0, opacity);
    cairo_fill_preserve(cairo);
    cairo_set_source_rgba(cairo, 0, 0, 0, 0.35 * opacity);
    cairo_set_line_width(cairo, 0.03);
    cairo_stroke(cairo);
}

void DrawEnd(cairo_t* cairo, const Bounds& end, const Look& look)
{
    FillPiece(cairo, end, look.rounding, look.shell);
    const double middle = end.Center().x;
    FillPiece(cairo, {middle - 0.18, end.top + 0.7, middle + 0.18, end.bottom - 0.7}, 0.18, look.trim);
}

// With its rail, the rollers and the carriage
void DrawBar(cairo_t* cairo, const Bounds& bar, const Look& look)
{
    constexpr uint32_t steel = 0x8E959E, rubber = 0x2A2D31;
    const double rail = bar.bottom - 0.6, opacity = look.bar_opacity;
    FillPiece(cairo, bar, 0, opacity < 1 ? steel : look.shell, opacity);
    FillPiece(cairo, {bar.left, rail - 0.09, bar.right, rail + 0.09}, 0, steel, opacity);
    for (const double roller : {bar.left + 1.2, bar.right - 1.2})
        FillPiece(cairo, {roller - 0.3, rail - 0.22, roller + 0.3, rail + 0.22}, 0.08, rubber, opacity);
    FillPiece(cairo, {bar.left + 2.2, rail - 0.8, bar.left + 3.3, rail + 0.4}, 0.15, look.trim, opacity);
}

void DrawPanel(cairo_t* cairo, const Bounds& panel, const Look& look)
{
    constexpr uint32_t display = 0xBFE3D0;
    const double margin = panel.Height() / 5, middle = panel.Center().x;
    FillPiece(cairo, panel, 0.15, look.trim, look.bar_opacity);
    FillPiece(cairo, {panel.left + margin, panel.top + margin, middle, panel.bottom - margin}, 0.05, display,
              look.bar_opacity);
    for (const double key : {middle + margin, middle + 2.6 * margin}) {
        FillPiece(cairo, Place(key, panel.Center().y - margin / 2, {margin, margin}), margin, look.shell,
                  look.bar_opacity);
    }
}

} // namespace

std::optional<CVX_VornControlCutPreview_Cutter> CVX_VornControlCutPreview_Cutter::Build(const CVX_VornCutter& cutter,
                                                                                        double across, double along)
{
    CVX_VornControlCutPreview_Cutter picture;
    picture.look_ = FindLook(cutter);
    if (!picture.look_)
        return std::nullopt;
    const Look& look = *picture.look_;

    Look::Size bar = look.bar;
    double model_width = 0;
    if (look.width == Look::Width::WholeFeet) {
        bar.width = 12 * std::max(std::floor((across + 11) / 12), 1.0) + 1;
    } else if (look.width == Look::Width::ByModel) {
        switch (cutter.GetCurrentModel()) {
        case model_of::silhouette_cameo4::Cameo4: model_width = 12; break;
        case model_of::silhouette_cameo4::Plus: model_width = 15; break;
        case model_of::silhouette_cameo4::Pro: model_width = 24; break;
        default: model_width = across;
        }
        bar.width *= model_width / 12;
    }

    const bool far = look.side == Far || (look.side == ByOrigin && cutter.GetOriginCorner() != OriginCorner::TopLeft);
    const double inset = look.side == ByOrigin && far ? 0.5 : look.guide_inset;
    const double left = look.guide == Left ? -inset : (look.guide == Right ? across : model_width) + inset - bar.width;
    const double right = left + bar.width;
    const double bar_top = (far ? along : 0) - bar.height - (look.panel_below ? look.panel.height : 0);
    const double top = bar_top - look.bar_drop;

    picture.bar_ = Place(left, bar_top, bar);
    picture.left_end_ = Place(left - look.end.width, top, look.end);
    picture.right_end_ = Place(right, top, look.end);
    picture.body_ = Place(left, top, {bar.width, look.body_height});
    if (look.panel.width > 0) {
        const double panel_top =
            look.panel_below ? picture.bar_.bottom : bar_top + (bar.height - look.panel.height) / 2;
        picture.panel_ = Place(right - look.panel_inset - look.panel.width, panel_top, look.panel);
    }
    if (look.foot.width > 0)
        picture.foot_ = Place(right - look.foot.width, picture.bar_.bottom, look.foot);
    return picture;
}

Bounds CVX_VornControlCutPreview_Cutter::GetBounds() const
{
    return {left_end_.left, left_end_.top, right_end_.right, std::max(left_end_.bottom, body_.bottom)};
}

bool CVX_VornControlCutPreview_Cutter::TurnsJob() const
{
    return look_->turns_job;
}

void CVX_VornControlCutPreview_Cutter::Draw(cairo_t* cairo) const
{
    constexpr uint32_t table = 0xA9AEB5;
    FillPiece(cairo, body_, 0, table);
    DrawBar(cairo, bar_, *look_);
    DrawEnd(cairo, left_end_, *look_);
    DrawEnd(cairo, right_end_, *look_);
    if (foot_)
        FillPiece(cairo, *foot_, 0.15, look_->shell);
    if (panel_)
        DrawPanel(cairo, *panel_, *look_);
}
