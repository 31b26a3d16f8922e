/*
 * Builds windows full of the program's controls in English and German, either to stay open for
 * trying out or to be saved as PNG pictures. MakeSamples is the one table of small controls, which
 * the windows lay out in different ways; AddLargeControls adds lists, a tree and a dialog at fixed
 * places. Some code picks a sample by its index or a control by its pixels, so table and layout
 * have to be changed with care. The pictures of states come from mouse and focus events sent to
 * live controls, whose order matters, with the window copied after each state.
 */
#include "gallery.h"

#include "platform/controls/controls.h"
#include "platform/drawing/theme.h"
#include "platform/windows/dialog.h"
#include "platform/windows/testing.h"

#include <array>
#include <cairo/cairo.h>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace {

struct Text {
    // Left empty, as {} does, both pointers are null, which AddSample takes as no text.
    const wchar_t *english, *german;
    const wchar_t* In(Language language) const { return language == Language::German ? german : english; }
};

// ---- Small controls, each in all its states ----

struct Sample {
    Text label;
    const wchar_t* window_class;
    UINT style;
    Text text;
    SIZE size;
    // Runs once after the control is created, for what the style can't set; may be empty.
    std::function<void(HWND)> prepare;
};

void AddRows(HWND combo, Language language, const std::vector<Text>& rows)
{
    for (const Text& row : rows)
        SendMessageW(combo, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(row.In(language)));
    // Selects the second row, so callers must pass at least two.
    SendMessageW(combo, CB_SETCURSEL, 1);
}

cairo_surface_t* DrawIcon(int size, int fineness, COLORREF color)
{
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, size * fineness, size * fineness);
    HDC dc = CreateSurfaceDC(surface);
    // The scale lets the same coordinates serve both sizes: at fineness 2 an icon of 16 is drawn
    // on 32 by 32 pixels.
    cairo_scale(DcCairo(dc), fineness, fineness);
    theme::FillRounded(dc, {1, 1, size - 1, size - 1}, color, size / 4.0);
    theme::DrawTick(dc, {0, 0, size, size}, theme::Text);
    DeleteDC(dc);
    return surface;
}

HICON MakeIcon(int size, COLORREF color)
{
    // One picture of plain and one of double fineness, so that the icon has the pixels for a
    // screen at scale 2 as well.
    cairo_surface_t *plain = DrawIcon(size, 1, color), *fine = DrawIcon(size, 2, color);
    HICON icon = CreateIcon(plain, fine);
    cairo_surface_destroy(plain);
    cairo_surface_destroy(fine);
    return icon;
}

std::vector<Sample> MakeSamples(Language language)
{
    const auto check = [](UINT state) { return [state](HWND window) { SendMessageW(window, BM_SETCHECK, state); }; };
    const auto icon = [](HWND window) {
        SendMessageW(window, BM_SETIMAGE, IMAGE_ICON, reinterpret_cast<LPARAM>(MakeIcon(16, theme::HotAccent)));
    };
    // Copied into the two combo samples by their [=], since this vector is gone by the time they
    // run.
    const std::vector<Text> rows = {{L"Millimetres", L"Millimeter"},
                                    {L"Inches", L"Zoll (Inch)"},
                                    {L"Points per inch", L"Punkte je Zoll, gerundet"}};
    const SIZE button{110, theme::ControlHeight}, mark{130, 18}, field{130, theme::ControlHeight};
    // SaveLargeControls counts on the drop list at index 15 and AddSamplesOnGround on the picture
    // button at index 3, so new samples belong at the end, or those numbers must move with them.
    return {
        {{L"Push button", L"Schaltfläche"}, WC_BUTTON, BS_PUSHBUTTON, {L"&Preview", L"&Vorschau zeigen"}, button, {}},
        {{L"Default", L"Vorgabe"}, WC_BUTTON, BS_DEFPUSHBUTTON, {L"OK", L"Übernehmen"}, button, {}},
        {{L"With picture", L"Mit Bild"}, WC_BUTTON, BS_PUSHBUTTON, {L"Import", L"Importieren"}, button, icon},
        {{L"Picture only", L"Nur Bild"}, WC_BUTTON, BS_ICON, {L"", L""}, {24, 24}, icon},
        {{L"Toggle, off", L"Umschalter, aus"},
         WC_BUTTON,
         BS_AUTOCHECKBOX | BS_PUSHLIKE,
         {L"Snap", L"Einrasten"},
         button,
         {}},
        {{L"Toggle, on", L"Umschalter, ein"},
         WC_BUTTON,
         BS_AUTOCHECKBOX | BS_PUSHLIKE,
         {L"Snap", L"Einrasten"},
         button,
         check(BST_CHECKED)},
        {{L"Check box", L"Kontrollkästchen"},
         WC_BUTTON,
         BS_AUTOCHECKBOX,
         {L"&Weld all", L"Alles &verschmelzen"},
         mark,
         {}},
        {{L"Checked", L"Angekreuzt"},
         WC_BUTTON,
         BS_AUTOCHECKBOX,
         {L"Weld all", L"Alles verschmelzen"},
         mark,
         check(BST_CHECKED)},
        {{L"Three-state", L"Drei Zustände"},
         WC_BUTTON,
         BS_AUTO3STATE,
         {L"Mixed", L"Unterschiedlich"},
         mark,
         check(BST_INDETERMINATE)},
        {{L"Radio button", L"Optionsfeld"}, WC_BUTTON, BS_RADIOBUTTON, {L"Portrait", L"Hochformat"}, mark, {}},
        {{L"Chosen", L"Gewählt"}, WC_BUTTON, BS_RADIOBUTTON, {L"Landscape", L"Querformat"}, mark, check(BST_CHECKED)},
        {{L"Label", L"Beschriftung"}, WC_STATIC, SS_LEFT, {L"Blade offset:", L"Messerversatz:"}, {130, 13}, {}},
        {{L"Edit box", L"Eingabefeld"}, WC_EDIT, ES_AUTOHSCROLL, {L"12.50 mm", L"12,50 mm Versatz"}, field, {}},
        {{L"Read only", L"Nur lesbar"}, WC_EDIT, ES_AUTOHSCROLL | ES_READONLY, {L"0.250 mm", L"0,250 mm"}, field, {}},
        {{L"With arrows", L"Mit Pfeilen"},
         WC_EDIT,
         ES_AUTOHSCROLL,
         {L"100", L"100"},
         {70, theme::ControlHeight},
         [](HWND window) {
             const RECT client = GetClientRect(window);
             CreateWindowExW(0, UPDOWN_CLASS, L"", WS_CHILD | WS_VISIBLE | UDS_ALIGNRIGHT, client.right - 16, 0, 16,
                             client.bottom, window);
         }},
        {{L"Drop list", L"Auswahlliste"},
         WC_COMBOBOX,
         CBS_DROPDOWNLIST,
         {},
         field,
         [=](HWND window) { AddRows(window, language, rows); }},
        {{L"Combo box", L"Kombinationsfeld"},
         WC_COMBOBOX,
         CBS_DROPDOWN,
         {},
         field,
         [=](HWND window) { AddRows(window, language, rows); }},
        {{L"Trackbar", L"Schieberegler"},
         TRACKBAR_CLASS,
         TBS_HORZ,
         {},
         field,
         [](HWND window) { SendMessageW(window, TBM_SETPOS, 1, 40); }},
        {{L"With ticks", L"Mit Teilung"},
         TRACKBAR_CLASS,
         TBS_AUTOTICKS,
         {},
         {130, 26},
         [](HWND window) {
             SendMessageW(window, TBM_SETTICFREQ, 10);
             SendMessageW(window, TBM_SETPOS, 1, 60);
         }},
        {{L"Up-down", L"Zählpfeile"}, UPDOWN_CLASS, 0, {}, {18, 24}, {}},
        {{L"Scroll bar", L"Bildlaufleiste"}, WC_SCROLLBAR, SBS_HORZ, {}, {130, theme::ScrollBarWidth}, {}},
        {{L"Progress", L"Fortschritt"},
         PROGRESS_CLASS,
         0,
         {},
         {130, 12},
         [](HWND window) { SendMessageW(window, PBM_SETPOS, 60); }},
    };
}

// In pixels: the height of a row, and the widths of a label, of one column of samples and of the
// border. CopySample cuts out cells of sample_width by sample_height, so a sample must fit into
// one.
constexpr int sample_height = 30, label_width = 130, sample_width = 150, margin = 16;

// A dialog without items: they are added by hand.
LRESULT GalleryProcedure(HWND window, UINT message, WPARAM, LPARAM second)
{
    // Closing a gallery window ends the message loop, even when a second one is still open.
    if (message == WM_CLOSE)
        PostQuitMessage(0);
    // A tip asks for its text when it is about to appear, since AddTips registers none. The
    // language is the one that AddTips put into the user data.
    if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(second)->code == TTN_GETDISPINFOW)
        reinterpret_cast<NMTTDISPINFOW*>(second)->lpszText =
            const_cast<wchar_t*>(GetWindowLongPtrW(window, GWLP_USERDATA) == static_cast<int>(Language::German)
                                     ? L"Schneidet alles, was auf der Matte liegt"
                                     : L"Cuts everything on the mat");
    return message == WM_SETFOCUS; // else the first item would get it
}

HWND MakeWindow(std::wstring_view title, SIZE size)
{
    // Without WS_VISIBLE the window stays hidden until the caller has added its controls and shows
    // it.
    DialogTemplate dialog;
    dialog.title = title;
    dialog.style = WS_CAPTION | WS_SYSMENU | WS_CLIPCHILDREN | DS_CENTER;
    dialog.in_pixels = true;
    dialog.width = size.cx;
    dialog.height = size.cy;
    return CreateDialogIndirectParamW(dialog, nullptr, GalleryProcedure, 0);
}

HWND AddLabel(HWND parent, std::wstring_view text, int x, int y, int width)
{
    return CreateWindowExW(0, WC_STATIC, text, WS_CHILD | WS_VISIBLE | SS_CENTERIMAGE, x, y, width, sample_height - 8,
                           parent);
}

HWND AddSample(HWND parent, const Sample& sample, Language language, int x, int y, bool enabled)
{
    // Centres the control in a line of 22 pixels, the height of AddLabel: a height of 18 moves it
    // down by 2, one of 24 up by 1. WS_GROUP makes each control its own group, so the arrow keys
    // don't pass from one sample to the next.
    HWND window = CreateWindowExW(
        0, sample.window_class, sample.text.english ? sample.text.In(language) : L"",
        WS_CHILD | WS_VISIBLE | WS_TABSTOP | WS_GROUP | (enabled ? 0 : UINT{WS_DISABLED}) | sample.style, x,
        y + (sample_height - 8 - sample.size.cy) / 2, sample.size.cx, sample.size.cy, parent);
    if (sample.prepare)
        sample.prepare(window);
    return window;
}

// ---- Large controls ----

void AddColumn(HWND list, const wchar_t* title, int width, int format = LVCFMT_LEFT)
{
    LVCOLUMNW column;
    column.mask = LVCF_TEXT | LVCF_WIDTH | LVCF_FMT;
    column.pszText = const_cast<wchar_t*>(title);
    column.cx = width;
    column.fmt = format;
    // An index beyond the last column appends, which 100 does for lists this short.
    SendMessageW(list, LVM_INSERTCOLUMNW, 100, reinterpret_cast<LPARAM>(&column));
}

void AddRow(HWND list, const std::vector<std::wstring>& texts, int image)
{
    // The first text makes the row and the rest fill its further columns, so texts must hold at
    // least one.
    LVITEMW item;
    item.mask = LVIF_TEXT | LVIF_IMAGE;
    item.iItem = INT32_MAX;
    item.iImage = image;
    item.pszText = const_cast<wchar_t*>(texts[0].c_str());
    // The list answers with the place the row really got, which the further texts need, as
    // INT32_MAX merely asks for the end.
    const auto row = SendMessageW(list, LVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&item));
    for (size_t i = 1; i < texts.size(); ++i) {
        item.iSubItem = static_cast<int>(i);
        item.pszText = const_cast<wchar_t*>(texts[i].c_str());
        SendMessageW(list, LVM_SETITEMTEXTW, row, reinterpret_cast<LPARAM>(&item));
    }
}

struct ImageListRelease {
    void operator()(HIMAGELIST images) const { ImageList_Destroy(images); }
};

HIMAGELIST GetImages(int size)
{
    // One list per size, built when first asked for and kept until the program ends. The views get
    // a bare pointer and share it; the icons hold both finenesses, so a later change of scale
    // needs no new list.
    static std::map<int, std::unique_ptr<ImageList, ImageListRelease>> lists;
    auto& images = lists[size];
    if (!images) {
        images.reset(ImageList_Create(size, size));
        // Four pictures, which is why callers take their index modulo 4.
        for (COLORREF color : {theme::HotAccent, RGB(0xC8, 0x5C, 0x3C), RGB(0x4C, 0xA0, 0x5C), RGB(0xC0, 0x98, 0x30)})
            ImageList_AddIcon(images.get(), MakeIcon(size, color));
    }
    return images.get();
}

HWND Add(HWND parent, const wchar_t* window_class, std::wstring_view text, UINT style, RECT place)
{
    // The place is given by its corners: {352, 242, 580, 320} makes a control of 228 by 78 pixels.
    return CreateWindowExW(0, window_class, text, WS_CHILD | WS_VISIBLE | WS_TABSTOP | style, place.left, place.top,
                           place.Width(), place.Height(), parent);
}

HWND MakeListView(HWND parent, Language language, RECT place)
{
    const bool german = language == Language::German;
    HWND list = Add(parent, WC_LISTVIEW, L"", LVS_REPORT | LVS_SHOWSELALWAYS, place);
    SendMessageW(list, LVM_SETEXTENDEDLISTVIEWSTYLE, 0,
                 LVS_EX_FULLROWSELECT | LVS_EX_CHECKBOXES | LVS_EX_HEADERDRAGDROP);
    SendMessageW(list, LVM_SETIMAGELIST, LVSIL_SMALL, reinterpret_cast<LPARAM>(GetImages(16)));
    AddColumn(list, german ? L"Werkstoff" : L"Material", 130);
    AddColumn(list, german ? L"Geschwindigkeit" : L"Speed", 106, LVCFMT_RIGHT);
    AddColumn(list, german ? L"Andruck" : L"Pressure", 70, LVCFMT_RIGHT);
    const std::array<Text, 5> names = {{{L"Copy paper", L"Kopierpapier"},
                                        {L"Cardstock, textured", L"Strukturierter Fotokarton"},
                                        {L"Vinyl", L"Klebefolie"},
                                        {L"Heat transfer", L"Aufbügelfolie für Textilien"},
                                        {L"Chipboard", L"Graupappe"}}};
    // Names repeat after five rows and pictures after four: row 5, counted from 0, is Copy paper
    // again, with speed 20, pressure 55 and picture 1.
    for (int i = 0; i < 14; ++i)
        AddRow(list, {names[i % 5].In(language), std::to_wstring(5 + 3 * i), std::to_wstring(50 + i)}, i % 4);
    LVITEMW state;
    // The row is the number sent with the message, here 2. Mask and state get the same bits, so
    // both are switched on and the rest stays as it is.
    state.stateMask = state.state = LVIS_SELECTED | LVIS_FOCUSED;
    SendMessageW(list, LVM_SETITEMSTATE, 2, reinterpret_cast<LPARAM>(&state));
    // Bits 12 to 15 hold the number of the state picture, and with check boxes 2 means ticked,
    // hence 0x2000 for row 1.
    state.stateMask = 0xF000;
    state.state = 0x2000;
    SendMessageW(list, LVM_SETITEMSTATE, 1, reinterpret_cast<LPARAM>(&state));
    SendMessageW(list, LVM_SETSORTMARK, 0, false);
    return list;
}

HWND MakeIconView(HWND parent, Language language, RECT place)
{
    HWND list = Add(parent, WC_LISTVIEW, L"", LVS_ICON | LVS_SHOWSELALWAYS, place);
    SendMessageW(list, LVM_SETIMAGELIST, LVSIL_NORMAL, reinterpret_cast<LPARAM>(GetImages(32)));
    const std::vector<Text> names = {
        {L"Butterfly", L"Schmetterling"},    {L"Snowflake with six arms", L"Schneeflocke mit sechs Armen"},
        {L"Gift box", L"Geschenkschachtel"}, {L"Oak leaf", L"Eichenblatt"},
        {L"Lace border", L"Spitzenbordüre"}, {L"Envelope", L"Briefumschlag"}};
    for (size_t i = 0; i < names.size(); ++i)
        AddRow(list, {names[i].In(language)}, static_cast<int>(i % 4));
    LVITEMW state;
    state.stateMask = state.state = LVIS_SELECTED;
    SendMessageW(list, LVM_SETITEMSTATE, 1, reinterpret_cast<LPARAM>(&state));
    return list;
}

HTREEITEM AddTreeItem(HWND tree, HTREEITEM parent, const wchar_t* text, int image)
{
    // The handle of a parent comes back from this call, so items have to be added from the top
    // down.
    TVINSERTSTRUCTW insert;
    insert.hParent = parent;
    insert.item.mask = TVIF_TEXT | TVIF_IMAGE;
    insert.item.pszText = const_cast<wchar_t*>(text);
    insert.item.iImage = image;
    return reinterpret_cast<HTREEITEM>(SendMessageW(tree, TVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&insert)));
}

HWND MakeTree(HWND parent, Language language, RECT place)
{
    const bool german = language == Language::German;
    HWND tree = Add(parent, WC_TREEVIEW, L"", TVS_HASBUTTONS | TVS_SHOWSELALWAYS, place);
    SendMessageW(tree, TVM_SETIMAGELIST, 0, reinterpret_cast<LPARAM>(GetImages(16)));
    const HTREEITEM library = AddTreeItem(tree, TVI_ROOT, german ? L"Meine Bibliothek" : L"My library", 0);
    const HTREEITEM seasons = AddTreeItem(tree, library, german ? L"Jahreszeiten" : L"Seasons", 3);
    AddTreeItem(tree, seasons, german ? L"Frühling" : L"Spring", 2);
    const HTREEITEM winter = AddTreeItem(tree, seasons, german ? L"Winter und Weihnachten" : L"Winter", 2);
    AddTreeItem(tree, library, german ? L"Karten und Umschläge" : L"Cards and envelopes", 3);
    const HTREEITEM shop = AddTreeItem(tree, TVI_ROOT, german ? L"Gekaufte Motive" : L"Purchased designs", 1);
    AddTreeItem(tree, shop, L"2023", 3);
    // An item can be opened once it has children, so this follows the adding. The purchased
    // designs stay closed and show the other kind of button.
    SendMessageW(tree, TVM_EXPAND, TVE_EXPAND, reinterpret_cast<LPARAM>(library));
    SendMessageW(tree, TVM_EXPAND, TVE_EXPAND, reinterpret_cast<LPARAM>(seasons));
    SendMessageW(tree, TVM_SELECTITEM, TVGN_CARET, reinterpret_cast<LPARAM>(winter));
    return tree;
}

constexpr wchar_t note_english[] =
    L"Cut one test square first. When it doesn't come loose, raise the pressure by one or two steps.\n\n"
    L"Clean the blade after each sheet of vinyl.";
constexpr wchar_t note_german[] =
    L"Schneiden Sie zuerst ein Probequadrat. Löst es sich nicht, erhöhen Sie den Andruck um ein bis zwei Stufen.\n\n"
    L"Reinigen Sie das Messer nach jedem Bogen Klebefolie.";

void AddTabs(HWND parent, Language language, RECT place)
{
    HWND tabs = Add(parent, WC_TABCONTROL, L"", 0, place);
    for (const Text& title : {Text{L"General", L"Allgemein"}, Text{L"Cut by colour", L"Schneiden nach Farbe"},
                              Text{L"Advanced", L"Erweiterte Einstellungen"}}) {
        TCITEMW item;
        item.mask = TCIF_TEXT;
        item.pszText = const_cast<wchar_t*>(title.In(language));
        SendMessageW(tabs, TCM_INSERTITEMW, 100, reinterpret_cast<LPARAM>(&item));
    }
}

// A dialog as the program has them.
void AddDialogSample(HWND parent, Language language, int x, int y)
{
    const bool german = language == Language::German;
    const int column = german ? 130 : 90;
    AddTabs(parent, language, {x, y, x + 420, y + 30});
    int top = y + 42;
    // Adds a label with its control and moves top on by 30, so the order of the calls is the order
    // on the page. With y = 16 the rows stand at 58, 88 and 118, the frame at 152 and the buttons
    // at 238.
    const auto row = [&](std::wstring_view label, const wchar_t* kind, UINT style, std::wstring_view text, int width) {
        AddLabel(parent, label, x, top, column);
        HWND window = Add(parent, kind, text, style, {x + column, top, x + column + width, top + theme::ControlHeight});
        top += 30;
        return window;
    };
    AddRows(row(german ? L"Schneideart:" : L"Cut type:", WC_COMBOBOX, CBS_DROPDOWNLIST, L"", 150), language,
            {{L"Cut", L"Schneiden"}, {L"Draw (Pen)", L"Zeichnen (Stift)"}});
    SendMessageW(row(german ? L"Geschwindigkeit:" : L"Speed:", TRACKBAR_CLASS, TBS_HORZ, L"", 150), TBM_SETPOS, 1, 70);
    row(german ? L"Messerversatz:" : L"Blade offset:", WC_EDIT, ES_AUTOHSCROLL, L"0.250 mm", 80);
    top += 4;
    Add(parent, WC_BUTTON, german ? L"Mehrfach schneiden" : L"Several passes", BS_GROUPBOX,
        {x, top, x + 420, top + 72});
    HWND mark = Add(parent, WC_BUTTON, german ? L"Tiefe je Durchgang erhöhen" : L"Deeper with each pass",
                    BS_AUTOCHECKBOX, {x + 12, top + 20, x + 200, top + 38});
    SendMessageW(mark, BM_SETCHECK, BST_CHECKED);
    // WS_GROUP starts the radio group and the next button joins it by lacking the style, so
    // choosing one clears the other.
    Add(parent, WC_BUTTON, german ? L"Zuerst innen" : L"Inside first", BS_AUTORADIOBUTTON | WS_GROUP,
        {x + 12, top + 44, x + 130, top + 62});
    SendMessageW(Add(parent, WC_BUTTON, german ? L"Zuerst außen" : L"Outside first", BS_AUTORADIOBUTTON,
                     {x + 140, top + 44, x + 270, top + 62}),
                 BM_SETCHECK, BST_CHECKED);
    top += 86;
    Add(parent, WC_BUTTON, german ? L"Vorgaben laden" : L"Defaults", BS_PUSHBUTTON,
        {x, top, x + 100, top + theme::ControlHeight});
    Add(parent, WC_BUTTON, german ? L"Abbrechen" : L"Cancel", BS_PUSHBUTTON,
        {x + 252, top, x + 332, top + theme::ControlHeight});
    Add(parent, WC_BUTTON, german ? L"Schneiden" : L"Cut", BS_DEFPUSHBUTTON,
        {x + 340, top, x + 420, top + theme::ControlHeight});
}

SIZE AddLargeControls(HWND window, Language language)
{
    const bool german = language == Language::German;
    MakeListView(window, language, {margin, margin, 340, 230});
    MakeIconView(window, language, {margin, 242, 340, 440});
    MakeTree(window, language, {352, margin, 580, 230});
    Add(window, WC_EDIT, german ? note_german : note_english, ES_MULTILINE | ES_WANTRETURN, {352, 242, 580, 320});
    Add(window, WC_EDIT, L"שלום עולם", ES_AUTOHSCROLL, {352, 332, 580, 354});
    // The columns need 306 pixels and the disabled list is 228 wide, so it can't show them at
    // once.
    HWND disabled = MakeListView(window, language, {352, 366, 580, 440});
    EnableWindow(disabled, false);
    AddDialogSample(window, language, 604, margin);
    Add(window, WC_SCROLLBAR, L"", SBS_VERT, {604, 320, 604 + theme::ScrollBarWidth, 440});
    Add(window, TRACKBAR_CLASS, L"", TBS_VERT, {640, 320, 662, 440});
    HWND marquee = Add(window, PROGRESS_CLASS, L"", PBS_MARQUEE, {680, 320, 860, 332});
    SendMessageW(marquee, PBM_SETMARQUEE, 1, 50);
    // The room taken, border included: 1040 by 456. SaveLargeControls makes its window 1060 by 460
    // and OpenGallery puts the small controls below this height, so both depend on these numbers.
    return {604 + 420 + margin, 440 + margin};
}

// ---- Pictures ----

struct Sheet {
    cairo_surface_t* surface;
    HDC dc;
    Sheet(int width, int height, double scale)
        : surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, static_cast<int>(width * scale),
                                             static_cast<int>(height * scale)))
    {
        // Drawing goes on in unscaled units, while a sheet of 912 by 722 at scale 2 has 1824 by
        // 1444 pixels.
        cairo_surface_set_device_scale(surface, scale, scale);
        dc = CreateSurfaceDC(surface);
        theme::FillArea(dc, {0, 0, width, height}, theme::Ground);
        SetTextColor(dc, theme::Text);
        SetBkMode(dc, TRANSPARENT);
    }
    ~Sheet()
    {
        DeleteDC(dc);
        cairo_surface_destroy(surface);
    }
    // A copy would destroy the same surface and DC a second time.
    Sheet(const Sheet&) = delete;
    Sheet& operator=(const Sheet&) = delete;
};

// Copies what a window shows of one sample.
void CopySample(Sheet& sheet, HWND window, int from_x, int from_y, int x, int y)
{
    cairo_t* cr = DcCairo(sheet.dc);
    cairo_save(cr);
    // The clip keeps neighbouring samples out of the cell, and the save and restore around it lift
    // the clip again for the next copy.
    cairo_rectangle(cr, x, y, sample_width, sample_height);
    cairo_clip(cr);
    // Moves the whole picture so that the wanted cell falls on (x, y). Row 2 begins at 60 in the
    // window and at 106 on the sheet, so the picture is placed at y = 46.
    cairo_set_source_surface(cr, Picture(window), x - from_x, y - from_y);
    cairo_paint(cr);
    cairo_restore(cr);
}

bool SaveStates(Language language, double scale, std::wstring_view path)
{
    const std::vector<Sample> samples = MakeSamples(language);
    const int count = static_cast<int>(samples.size());
    HWND window = MakeWindow(L"", {2 * sample_width + margin, count * sample_height + 60});
    std::vector<HWND> controls;
    // Two copies of each sample stand side by side, enabled on the left and disabled 150 pixels to
    // the right. Mouse and focus go to the left ones alone, so just these are kept.
    for (int i = 0; i < count; ++i) {
        controls.push_back(AddSample(window, samples[i], language, 4, i * sample_height + 4, true));
        AddSample(window, samples[i], language, sample_width + 4, i * sample_height + 4, false);
    }
    ShowWindow(window, SW_SHOW);

    const std::array<Text, 5> states = {{{L"Normal", L"Normal"},
                                         {L"Under the mouse", L"Unter der Maus"},
                                         {L"Pressed", L"Gedrückt"},
                                         {L"With the focus", L"Mit dem Fokus"},
                                         {L"Disabled", L"Gesperrt"}}};
    Sheet sheet(2 * margin + label_width + 5 * sample_width, 2 * margin + (count + 1) * sample_height, scale);
    for (int i = 0; i < 5; ++i)
        DrawTextW(sheet.dc, states[i].In(language),
                  RECT{margin + label_width + i * sample_width + 4, margin, 2000, margin + 20}, DT_SINGLELINE);
    const int far = count * sample_height + 50; // where the mouse touches nothing
    for (int i = 0; i < count; ++i) {
        HWND control = controls[i];
        const RECT client = GetClientRect(control);
        const int y = margin + (i + 1) * sample_height, left = margin + label_width, from = i * sample_height;
        // A third of the way in from the left and the top hits the control itself; on an up-down,
        // half the width and a third of the height hit the upper arrow.
        const int x = client.right / (samples[i].window_class == UPDOWN_CLASS ? 2 : 3), middle = client.bottom / 3;
        DrawTextW(sheet.dc, samples[i].label.In(language), RECT{margin, y, left, y + sample_height},
                  DT_SINGLELINE | DT_VCENTER);
        // Taken before the mouse has touched the control; the later columns build on the events in
        // this order.
        CopySample(sheet, window, 0, from, left, y);
        MoveMouse(control, x, middle);
        CopySample(sheet, window, 0, from, left + sample_width, y);
        PressMouse(control, x, middle);
        CopySample(sheet, window, 0, from, left + 2 * sample_width, y);
        // Let go away from the control, so that the press isn't completed as a click and a check
        // box keeps its mark. The point lies inside the window but below its last row of samples.
        ReleaseMouse(window, 2 * sample_width, far);
        // A press opens the list of a combo box, which would still be open in the focus column.
        SendMessageW(control, CB_SHOWDROPDOWN, false);
        MoveMouse(window, 2 * sample_width, far);
        SetFocus(control);
        RunMessages();
        CopySample(sheet, window, 0, from, left + 3 * sample_width, y);
        // The window itself takes the focus back and GalleryProcedure keeps it there, so the next
        // row starts without one.
        SetFocus(window);
        RunMessages();
        CopySample(sheet, window, sample_width, from, left + 4 * sample_width, y);
    }
    const bool saved = WritePng(sheet.surface, path);
    DestroyWindow(window);
    return saved;
}

// The window with the pop-ups that lie above it.
bool SaveWithPopups(HWND window, double scale, std::wstring_view path)
{
    const RECT place = GetWindowRect(window);
    Sheet sheet(place.Width(), place.Height(), scale);
    // Places a window by its distance from the main one on the screen; what sticks out beyond the
    // main window is lost, as the sheet has just its size.
    const auto paint = [&](HWND shown) {
        cairo_t* cr = DcCairo(sheet.dc);
        const RECT at = GetWindowRect(shown);
        cairo_set_source_surface(cr, Picture(shown), at.left - place.left, at.top - place.top);
        cairo_paint(cr);
    };
    paint(window);
    EnumThreadWindows([&](HWND other) {
        if (other != window && IsWindowVisible(other))
            paint(other);
        return true;
    });
    return WritePng(sheet.surface, path);
}

HWND AddTips(HWND window, Language language)
{
    SetWindowLongPtrW(window, GWLP_USERDATA, static_cast<int>(language));
    HWND tip = CreateWindowExW(WS_EX_TOPMOST, TOOLTIPS_CLASS, L"", WS_POPUP | TTS_ALWAYSTIP | TTS_NOPREFIX,
                               CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, window);
    // Covers the children present now, so this must be called after the controls were added. The
    // tip is a pop-up and isn't among them.
    for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        TOOLINFOW tool;
        // The control's handle serves as its id, and the tip watches the mouse over it by itself.
        tool.uFlags = TTF_IDISHWND | TTF_SUBCLASS;
        tool.hwnd = window;
        tool.uId = reinterpret_cast<uintptr_t>(child);
        tool.lpszText = LPSTR_TEXTCALLBACKW;
        SendMessageW(tip, TTM_ADDTOOLW, 0, reinterpret_cast<LPARAM>(&tool));
    }
    return tip;
}

bool SaveLargeControls(Language language, double scale, std::wstring_view path)
{
    HWND window = MakeWindow(L"", {1060, 460});
    AddLargeControls(window, language);
    HWND list = AddSample(window, MakeSamples(language)[15], language, 700, 336, true);
    AddTips(window, language);
    ShowWindow(window, SW_SHOW);
    RunMessages();
    // The point lies on the Cancel button, which spans x 856 to 936 and starts at y 238, and must
    // follow it when the dialog sample moves.
    MoveMouse(window, 900, 240); // rests on a button
    // A tip comes up after the mouse has rested for a while, so time must pass before the picture
    // is taken.
    Advance(600);
    SendMessageW(list, CB_SHOWDROPDOWN, true);
    RunMessages();
    const bool saved = SaveWithPopups(window, scale, path);
    DestroyWindow(window);
    return saved;
}

// ---- The same on every ground ----

LRESULT GroundProcedure(HWND window, UINT message, WPARAM, LPARAM)
{
    return message == WM_CTLCOLORDLG ? GetWindowLongPtrW(window, GWLP_USERDATA) : 0;
}

void AddSamplesOnGround(HWND ground, Language language)
{
    std::vector<Sample> samples = MakeSamples(language);
    // A copy and not a reference, because adding to samples may move its contents.
    const Sample picture = samples[3];
    samples.push_back({{}, WC_STATIC, SS_HEADER, {L"Appearance", L"Aussehen"}, {130, theme::RowHeight}, {}});
    samples.push_back({{}, WC_TABCONTROL, 0, {}, {130, 26}, [](HWND tabs) {
                           for (std::wstring title : {L"Stroke", L"Fill"}) {
                               TCITEMW item;
                               item.mask = TCIF_TEXT;
                               item.pszText = title.data();
                               // Index 0 puts a tab in front of the others, so they stand as Fill,
                               // Stroke.
                               SendMessageW(tabs, TCM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&item));
                           }
                       }});
    int y = margin;
    for (const Sample& sample : samples) {
        AddSample(ground, sample, language, margin, y, true);
        AddSample(ground, sample, language, margin + sample_width, y, false);
        y += sample_height;
    }
    int x = margin;
    // A last row of picture toggles in two looks, four of each without gaps: off, on, off and
    // disabled.
    for (const UINT look : {BS_FLAT, BS_JOINED}) {
        Sample toggle = picture;
        toggle.style |= look | BS_AUTOCHECKBOX | BS_PUSHLIKE;
        for (int i = 0; i < 4; ++i, x += toggle.size.cx)
            SendMessageW(AddSample(ground, toggle, language, x, y, i < 3), BM_SETCHECK, i == 1);
        x += margin;
    }
}

HWND MakeGrounds(Language language)
{
    constexpr COLORREF grounds[] = {theme::Ground, theme::ToolOptionsGround, theme::PanelGround,
                                    theme::StatusBarGround};
    DialogTemplate panel;
    panel.style = WS_CHILD | WS_VISIBLE;
    panel.in_pixels = true;
    panel.width = 2 * sample_width + margin;
    // Three rows beyond the table: the header, the tabs and the picture toggles that
    // AddSamplesOnGround adds.
    panel.height = static_cast<int>(MakeSamples(language).size() + 3) * sample_height + 2 * margin;
    HWND window = MakeWindow(L"Grounds", {panel.width * static_cast<int>(std::size(grounds)), panel.height});
    for (const COLORREF color : grounds) {
        HWND ground = CreateDialogIndirectParamW(panel, window, GroundProcedure, 0);
        // The brush must be in place before the window is shown, since GroundProcedure takes it
        // from there when the background is painted.
        SetWindowLongPtrW(ground, GWLP_USERDATA, reinterpret_cast<intptr_t>(CreateSolidBrush(color)));
        AddSamplesOnGround(ground, language);
        panel.x += panel.width;
    }
    ShowWindow(window, SW_SHOW);
    return window;
}

} // namespace

HWND OpenGallery(Language language)
{
    // The grounds come with the English gallery alone, so opening both languages shows them once.
    if (language == Language::English)
        MakeGrounds(language);
    // The size isn't known before the controls are laid out, so it is set at the end.
    HWND window = MakeWindow(language == Language::German ? L"Bedienelemente" : L"Controls", {});
    const SIZE large = AddLargeControls(window, language);
    const std::vector<Sample> samples = MakeSamples(language);
    // Rounded up, so with an odd number the first column gets the extra sample and no third column
    // begins.
    const int count = static_cast<int>(samples.size()), half = (count + 1) / 2;
    for (int i = 0; i < count; ++i) {
        // i / half gives the column and i % half the row: of 22 samples number 13 goes to column
        // 1, row 2, at x = 16 + 520 and y = 456 + 60.
        const int x = margin + i / half * (large.cx / 2), y = large.cy + i % half * sample_height;
        AddLabel(window, samples[i].label.In(language), x, y, label_width);
        AddSample(window, samples[i], language, x + label_width, y, true);
        AddSample(window, samples[i], language, x + label_width + sample_width, y, false);
    }
    AddTips(window, language);
    // Different corners keep the second window from covering the first.
    const int corner = language == Language::German ? 80 : 40;
    SetWindowPos(window, HWND_TOP, corner, corner, large.cx, large.cy + half * sample_height + margin, 0);
    ShowWindow(window, SW_SHOW);
    return window;
}

bool SaveGallery(std::wstring_view folder)
{
    bool saved = true;
    for (int scale : {1, 2}) {
        // The screen is set before the platform is created, and the platform is built anew for
        // each scale.
        SetScreen({1600, 1200}, scale);
        HeadlessPlatform platform;
        for (Language language : {Language::English, Language::German}) {
            const std::wstring end = std::wstring(language == Language::German ? L"-german" : L"-english") +
                                     (scale == 2 ? L"@2x.png" : L".png");
            // The &= makes the call even after a failure, so one picture that can't be written
            // doesn't stop the others.
            saved &= SaveStates(language, scale, std::wstring(folder) + L"/states" + end);
            saved &= SaveLargeControls(language, scale, std::wstring(folder) + L"/controls" + end);
            HWND grounds = MakeGrounds(language);
            saved &= SavePicture(grounds, std::wstring(folder) + L"/grounds" + end);
            // Has to go while the platform, which ends with this round, is still there.
            DestroyWindow(grounds);
        }
    }
    return saved;
}
