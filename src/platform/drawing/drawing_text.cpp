// Fonts and text, through pango.
#include "platform/drawing/private/drawing_core.h"
#include "platform/system/text.h"

#include <algorithm>
#include <map>
#include <numbers>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>
#include <tuple>
#include <utility>

using namespace drawing;

namespace {

// The program's own font, by which the dialogs are measured; it has the widths of the one that texts ask for.
constexpr char default_face[] = "Liberation Sans";

// An empty name and "Arial" in any case give the default face; other names go to pango as UTF-8.
std::string GetFace(const std::wstring& name)
{
    return name.empty() || EqualsIgnoreCase(name, L"Arial") ? default_face : ToUtf8(name);
}

struct LayoutRelease {
    void operator()(PangoLayout* layout) const { g_object_unref(layout); }
};
using Layout = std::unique_ptr<PangoLayout, LayoutRelease>;

// Ascent and descent are each rounded up before they are added, so tmHeight is exactly their sum:
// 10.2 and 3.3 give 11 + 4 = 15, not 14. tmExternalLeading keeps its 0.
TEXTMETRICW Measure(const PangoFontDescription* description)
{
    PangoFontMetrics* metrics = pango_context_get_metrics(GetTextContext(), description, nullptr);
    TEXTMETRICW result;
    result.tmAscent = PANGO_PIXELS_CEIL(pango_font_metrics_get_ascent(metrics));
    result.tmDescent = PANGO_PIXELS_CEIL(pango_font_metrics_get_descent(metrics));
    result.tmHeight = result.tmAscent + result.tmDescent;
    result.tmAveCharWidth = PANGO_PIXELS(pango_font_metrics_get_approximate_char_width(metrics));
    pango_font_metrics_unref(metrics);
    return result;
}

// The context must have a font selected, as the pointer is followed without a test.
const Font& GetFont(HDC dc)
{
    return *static_cast<Font*>(dc->settings.font.object.get());
}

// The byte count goes along, so the text needs no closing zero. The layout comes back without
// width, alignment or cutting; LayOut adds those.
Layout MakeLayout(const Font& font, const std::string& text)
{
    Layout layout(pango_layout_new(GetTextContext()));
    pango_layout_set_font_description(layout.get(), font.description);
    pango_layout_set_text(layout.get(), text.data(), static_cast<int>(text.size()));
    if (font.settings.lfUnderline || font.settings.lfStrikeOut) {
        // New attributes reach over the whole text until their indexes are set. The list takes
        // over each attribute put in, and the layout holds its own reference to the list, so ours
        // is given back.
        PangoAttrList* attributes = pango_attr_list_new();
        if (font.settings.lfUnderline)
            pango_attr_list_insert(attributes, pango_attr_underline_new(PANGO_UNDERLINE_SINGLE));
        if (font.settings.lfStrikeOut)
            pango_attr_list_insert(attributes, pango_attr_strikethrough_new(true));
        pango_layout_set_attributes(layout.get(), attributes);
        pango_attr_list_unref(attributes);
    }
    return layout;
}

// Takes the marks of access keys out: "&" underlines what follows, "&&" is one "&". Gives the byte where the underlined
// letter begins, or -1.
int TakePrefixes(std::string& text)
{
    int underlined = -1;
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        // "a&&b&c" becomes "a&bc" and gives 3. With several marks the last one counts, and a lone
        // "&" at the very end stays as text. Going by bytes is fine, because "&" never occurs
        // inside a longer UTF-8 sequence.
        if (text[i] == '&' && i + 1 < text.size()) {
            ++i;
            if (text[i] != '&')
                underlined = static_cast<int>(plain.size());
        }
        plain += text[i];
    }
    text = plain;
    return underlined;
}

// `from` is a byte index into the layout's own text and must lie before its end. The end index is
// taken from the next character, so a letter of several bytes is underlined whole.
void Underline(PangoLayout* layout, int from)
{
    const char* letter = pango_layout_get_text(layout) + from;
    PangoAttribute* line = pango_attr_underline_new(PANGO_UNDERLINE_LOW);
    line->start_index = static_cast<guint>(from);
    line->end_index = static_cast<guint>(g_utf8_next_char(letter) - pango_layout_get_text(layout));
    PangoAttrList* old = pango_layout_get_attributes(layout);
    // Setting a list replaces the former one, so the underline or strikeout of the font is copied
    // over first.
    PangoAttrList* attributes = old ? pango_attr_list_copy(old) : pango_attr_list_new();
    pango_attr_list_insert(attributes, line);
    pango_layout_set_attributes(layout, attributes);
    pango_attr_list_unref(attributes);
}

// A text as it is drawn: in lines, aligned, cut.
struct LaidOut {
    std::shared_ptr<Object> font; // keeps the address in the key from being given again
    Layout layout;
    SIZE size;
    // Not 0 when the text is aligned inside a width: a line of 40 centred in 100 begins at 30.
    int left = 0; // where the lines begin
};

// `room` is -1 where there is no end to it.
LaidOut LayOut(HDC dc, std::wstring_view wide_text, UINT format, SIZE room)
{
    std::string text = ToUtf8(wide_text);
    // This has to come before the layout is made, since it shortens the text and its result counts
    // bytes of the shortened one.
    const int underlined = format & DT_NOPREFIX ? -1 : TakePrefixes(text);
    LaidOut result{dc->settings.font.object, MakeLayout(GetFont(dc), text), {}, 0};
    PangoLayout* layout = result.layout.get();
    if (underlined >= 0 && !(format & DT_HIDEPREFIX))
        Underline(layout, underlined);
    pango_layout_set_single_paragraph_mode(layout, format & DT_SINGLELINE);
    if (format & (DT_END_ELLIPSIS | DT_PATH_ELLIPSIS))
        pango_layout_set_ellipsize(layout, format & DT_PATH_ELLIPSIS ? PANGO_ELLIPSIZE_MIDDLE : PANGO_ELLIPSIZE_END);
    pango_layout_set_wrap(layout, PANGO_WRAP_WORD_CHAR);
    if (room.cx >= 0)
        pango_layout_set_width(layout, room.cx * PANGO_SCALE);
    // Pango heeds the height only when it cuts with an ellipsis. Without one, cutting leaves a
    // single line of each paragraph.
    if (room.cy >= 0)
        pango_layout_set_height(layout, room.cy * PANGO_SCALE);
    pango_layout_set_alignment(layout, format & DT_CENTER  ? PANGO_ALIGN_CENTER
                                       : format & DT_RIGHT ? PANGO_ALIGN_RIGHT
                                                           : PANGO_ALIGN_LEFT);
    PangoRectangle extents;
    // The logical extents are used, not the inked ones, so blanks and line height count even where
    // nothing is drawn. The width is rounded up, so that a rectangle of this size holds the text.
    pango_layout_get_extents(layout, nullptr, &extents);
    result.size = {PANGO_PIXELS_CEIL(extents.width), PANGO_PIXELS(extents.height)};
    result.left = PANGO_PIXELS(extents.x);
    return result;
}

// Finding the letters' shapes and places takes most of the time of a short text, and windows draw the same ones again
// and again.
const LaidOut& FindLaidOut(HDC dc, std::wstring_view text, UINT format, SIZE room)
{
    constexpr size_t most_texts = 1000, longest_text = 200;
    using Key = std::tuple<const Object*, UINT, int, int, std::wstring>;
    // One map for each thread, like the pango context the layouts are made with, so no lock is
    // needed.
    thread_local std::map<Key, LaidOut> kept;
    if (text.size() > longest_text) {
        // Long texts would make big keys, so just the latest one is held, and it is laid out anew
        // on each call.
        thread_local LaidOut last;
        last = LayOut(dc, text, format, room);
        return last;
    }
    // Flags that LayOut reads must be listed here, or two different layouts would share a key. The
    // others are left out so that measuring with DT_CALCRECT and then drawing can find the same
    // entry; word breaking shows in `room`.
    constexpr UINT shaping =
        DT_CENTER | DT_RIGHT | DT_SINGLELINE | DT_NOPREFIX | DT_HIDEPREFIX | DT_END_ELLIPSIS | DT_PATH_ELLIPSIS;
    Key key(dc->settings.font.object.get(), format & shaping, room.cx, room.cy, text);
    const auto found = kept.find(key);
    if (found != kept.end())
        return found->second;
    // The whole map is dropped at the limit, which also lets go of fonts that only its entries
    // still held.
    if (kept.size() >= most_texts)
        kept.clear();
    return kept.emplace(std::move(key), LayOut(dc, text, format, room)).first->second;
}

void ShowLayout(HDC dc, const LaidOut& text, double x, double y)
{
    cairo_t* cairo = DcCairo(dc);
    cairo_save(cairo);
    cairo_translate(cairo, x, y);
    const Settings& settings = dc->settings;
    // The turn follows the shift, so the text turns about (x, y). Cairo's angles grow clockwise
    // with y pointing down, hence the minus: 900 tenths become -pi/2, and the text runs upwards.
    if (GetFont(dc).settings.lfEscapement)
        cairo_rotate(cairo, -GetFont(dc).settings.lfEscapement * std::numbers::pi / 1800);
    // The ground is filled before the letters, or it would cover them, and in the turned
    // coordinates, so it follows slanted text.
    if (settings.back_mode == OPAQUE) {
        SetSource(cairo, settings.back_color);
        cairo_rectangle(cairo, text.left, 0, text.size.cx, text.size.cy);
        cairo_fill(cairo);
    }
    SetSource(cairo, settings.text_color);
    cairo_move_to(cairo, 0, 0);
    pango_cairo_show_layout(cairo, text.layout.get());
    cairo_restore(cairo);
}

} // namespace

// Each thread makes its context on first use and releases it when the thread ends. Callers borrow
// the pointer and must not unref it.
PangoContext* drawing::GetTextContext()
{
    struct Context {
        // Widths don't depend on the screen: a dialog measured once fits everywhere.
        Context() : context(pango_font_map_create_context(pango_cairo_font_map_get_default()))
        {
            cairo_font_options_t* options = cairo_font_options_create();
            cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
            cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_SLIGHT);
            cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_ON);
            pango_cairo_context_set_font_options(context, options);
            pango_cairo_context_set_resolution(context, 96);
            cairo_font_options_destroy(options);
        }
        ~Context() { g_object_unref(context); }
        PangoContext* context;
    };
    thread_local const Context context;
    return context.context;
}

HFONT CreateFontIndirectW(const LOGFONTW& settings)
{
    auto font = std::make_shared<Font>();
    font->settings = settings;
    font->description = pango_font_description_new();
    pango_font_description_set_family(font->description, GetFace(settings.lfFaceName).c_str());
    // A weight of 0 means the normal 400; others are held between 100 and 1000.
    pango_font_description_set_weight(font->description, static_cast<PangoWeight>(std::clamp(
                                                             settings.lfWeight ? settings.lfWeight : 400, 100, 1000)));
    pango_font_description_set_style(font->description, settings.lfItalic ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);
    double size = settings.lfHeight ? std::abs(settings.lfHeight) : 12;
    if (settings.lfHeight > 0) { // a line of that height
        // The ratio of line height to font size is known only by measuring, and a large sample
        // keeps the rounding small. If 1000 measures 1150, a line of 23 needs 23 * 1000 / 1150 =
        // 20. The max keeps a height of 0 from being divided by.
        constexpr int sample = 1000;
        pango_font_description_set_absolute_size(font->description, sample * PANGO_SCALE);
        size *= double(sample) / std::max(Measure(font->description).tmHeight, 1);
    }
    pango_font_description_set_absolute_size(font->description, size * PANGO_SCALE);
    // Measured once here, at the final size, so GetTextMetricsW only has to read it.
    font->metrics = Measure(font->description);
    return static_cast<HFONT>(Keep(font));
}

void LookUpFontsAgain()
{
    pango_fc_font_map_config_changed(PANGO_FC_FONT_MAP(pango_cairo_font_map_get_default()));
}

// Gives the settings as they were passed in, so a face that was replaced still has its asked name.
// On failure `settings` is left alone.
bool GetObjectW(HFONT handle, LOGFONTW& settings)
{
    const auto font = Find<Font>(handle);
    if (font)
        settings = font->settings;
    return font != nullptr;
}

TEXTMETRICW GetTextMetricsW(HDC dc)
{
    return GetFont(dc).metrics;
}

COLORREF SetTextColor(HDC dc, COLORREF color)
{
    // Only the three colour bytes are kept; the top byte is dropped.
    return std::exchange(dc->settings.text_color, color & 0xFFFFFF);
}

COLORREF GetTextColor(HDC dc)
{
    return dc->settings.text_color;
}

COLORREF SetBkColor(HDC dc, COLORREF color)
{
    return std::exchange(dc->settings.back_color, color & 0xFFFFFF);
}

int SetBkMode(HDC dc, BackgroundMode mode)
{
    return std::exchange(dc->settings.back_mode, mode);
}

bool TextOutW(HDC dc, int x, int y, std::wstring_view text)
{
    if (!dc)
        return false;
    ShowLayout(dc, FindLaidOut(dc, text, DT_SINGLELINE | DT_NOPREFIX, {-1, -1}), x, y);
    return true;
}

SIZE GetTextExtentPoint32W(HDC dc, std::wstring_view text)
{
    // Same flags and room as in TextOutW, so a text measured and then drawn is laid out once and
    // the sizes agree.
    return FindLaidOut(dc, text, DT_SINGLELINE | DT_NOPREFIX, {-1, -1}).size;
}

PangoLayout* CreateTextLayout(HDC dc, std::wstring_view text)
{
    // Made fresh rather than taken from the kept ones, so the caller may change it; release hands
    // over the one reference.
    return MakeLayout(GetFont(dc), ToUtf8(text)).release();
}

int DrawTextW(HDC dc, std::wstring_view text, RECT& area, UINT format)
{
    const bool single = format & DT_SINGLELINE;
    // Never below 0, because LayOut takes a negative width as no limit.
    const int room = std::max(area.Width(), 0);
    const bool wrapped = format & DT_WORDBREAK && !single;
    const bool cut = format & (DT_END_ELLIPSIS | DT_PATH_ELLIPSIS);
    const bool bounded = wrapped || cut;
    const int height = wrapped && cut ? std::max(area.Height(), 1) : -1; // cut in the last line that fits
    const LaidOut& laid_out = FindLaidOut(dc, text, format, {bounded ? room : -1, height});
    const SIZE size = laid_out.size;
    if (format & DT_CALCRECT) {
        area.right = area.left + size.cx;
        area.bottom = area.top + size.cy;
        return size.cy;
    }

    // Inside a width of its own the text is aligned already.
    int x = area.left, y = area.top;
    // Without a width pango has nothing to align in, so the block is moved as a whole: 40 wide in
    // a room of 100 starts 30 in when centred and 60 in when right-aligned.
    if (!bounded)
        x += format & DT_CENTER ? (room - size.cx) / 2 : format & DT_RIGHT ? room - size.cx : 0;
    if (single)
        y += format & DT_VCENTER ? (area.Height() - size.cy) / 2 : format & DT_BOTTOM ? area.Height() - size.cy : 0;
    // Clipping is left out when the text fits its area anyway.
    const bool clip = !(format & DT_NOCLIP) &&
                      !(x >= area.left && y >= area.top && x + size.cx <= area.right && y + size.cy <= area.bottom);
    cairo_t* cairo = DcCairo(dc);
    if (clip) {
        cairo_save(cairo);
        // cairo_save doesn't put the path aside, so remains of an earlier one would join the clip.
        cairo_new_path(cairo);
        cairo_rectangle(cairo, area.left, area.top, area.Width(), area.Height());
        cairo_clip(cairo);
    }
    ShowLayout(dc, laid_out, x, y);
    if (clip)
        cairo_restore(cairo);
    return size.cy;
}

int DrawTextW(HDC dc, std::wstring_view text, const RECT& area, UINT format)
{
    // The copy is not const, so the call reaches the other overload; with DT_CALCRECT just the
    // height comes back.
    RECT copy = area;
    return DrawTextW(dc, text, copy, format);
}
