// The look of the program in one place: colours, sizes, and the shapes of which controls, menus and dialogs are made.
#pragma once

#include "platform/drawing/drawing.h"

#include <optional>

namespace theme {

constexpr COLORREF Gray(int level)
{
    return RGB(level, level, level);
}

// ---- Colours ----

inline constexpr COLORREF Ground = Gray(0x56); // of dialogs
inline constexpr COLORREF ToolOptionsGround = Gray(0x36);
inline constexpr COLORREF PanelGround = Gray(0xAC);
inline constexpr COLORREF StatusBarGround = Gray(0xA8);

// What stands on the dialogs' ground; for any other ground ask PaletteOn.
inline constexpr COLORREF Text = Gray(0xFF);
inline constexpr COLORREF QuietText = Gray(0xC8); // shortcuts, hints
inline constexpr COLORREF DisabledText = Gray(0xA4);

inline constexpr COLORREF Field = Gray(0x3C); // where the user writes or chooses
inline constexpr COLORREF DisabledField = Gray(0x4E);
inline constexpr COLORREF HotRow = Gray(0x4A);
inline constexpr COLORREF IdleSelection = Gray(0x6A); // selected rows of a list without the focus
inline constexpr COLORREF Header = Gray(0x4C);        // titles of columns

inline constexpr COLORREF Face = Gray(0x70); // what the user presses
inline constexpr COLORREF HotFace = Gray(0x80);
inline constexpr COLORREF PressedFace = Gray(0x48);
inline constexpr COLORREF DisabledFace = Gray(0x5C);

inline constexpr COLORREF Edge = Gray(0x34);
inline constexpr COLORREF HotEdge = Gray(0x94);
inline constexpr COLORREF DisabledEdge = Gray(0x48);
inline constexpr COLORREF Line = Gray(0x74); // between things on the ground

inline constexpr COLORREF Accent = RGB(0x2B, 0x76, 0xBC); // default button, tick, selected row
inline constexpr COLORREF HotAccent = RGB(0x38, 0x87, 0xD0);
inline constexpr COLORREF PressedAccent = RGB(0x1F, 0x5C, 0x96);
inline constexpr COLORREF Focus = RGB(0x82, 0xC4, 0xFF);

inline constexpr COLORREF ScrollGround = Gray(0x48);
inline constexpr COLORREF ScrollThumb = Gray(0x8C);

inline constexpr COLORREF Menu = Gray(0x44);
inline constexpr COLORREF Tip = Gray(0x2C);

inline constexpr double DimmedPicture = 0.4; // how much is left of it in a disabled control

// The colours that are legible on one ground.
struct Palette {
    bool is_light = false;
    COLORREF text = Text, quiet_text = QuietText, disabled_text = DisabledText;
    COLORREF field = Field, disabled_field = DisabledField, selection = Accent, idle_selection = IdleSelection;
    COLORREF face = Face, hot_face = HotFace, pressed_face = PressedFace, disabled_face = DisabledFace;
    COLORREF edge = Edge, hot_edge = HotEdge, disabled_edge = DisabledEdge, mark_edge = Gray(0x90);
    COLORREF line = Line, track = Edge, hot_ground = Gray(0x66), header = Header;
    COLORREF accent = HotAccent, focus = Focus;
};
const Palette& PaletteOn(COLORREF ground);

// ---- Sizes in pixels ----

inline constexpr int ControlHeight = 22; // buttons, edit boxes, drop lists
inline constexpr int RowHeight = 20;
inline constexpr int MarkSize = 14; // check boxes, radio buttons
inline constexpr int ScrollBarWidth = 14;
inline constexpr int Padding = 6; // from an edge to the text
inline constexpr int Gap = 6;     // from a mark or picture to its text
inline constexpr double Radius = 3;

// ---- Shapes ----

struct State {
    bool enabled = true;
    bool hot = false; // under the mouse
    bool pressed = false;
    bool focused = false;
    bool read_only = false;   // of a field
    COLORREF ground = Ground; // on which the control stands
};

enum class Mark { None, Checked, Mixed };
enum class Direction { Left, Up, Right, Down };

void FillArea(HDC, const RECT&, COLORREF);
void FillRounded(HDC, const RECT&, COLORREF, double radius = Radius);
void DrawButton(HDC, const RECT&, State, bool accent = false);
void DrawToggle(HDC, const RECT&, State, bool on);     // a button that stays down
void DrawFlatButton(HDC, const RECT&, State, bool on); // nothing while it is at rest and off
void DrawField(HDC, const RECT&, State);               // edit boxes, lists
COLORREF GetFieldColor(State);                         // its ground
void DrawFrame(HDC, const RECT&, COLORREF);            // one pixel, inside
void DrawCheckBox(HDC, const RECT&, Mark, State);
void DrawRadioButton(HDC, const RECT&, bool checked, State);
void DrawArrow(HDC, const RECT&, Direction, COLORREF); // small, in the middle
void DrawTick(HDC, const RECT&, COLORREF);

// In the middle. Icons are drawn for dark grounds: on a light one their light lines turn dark.
void DrawIcon(HDC, const RECT&, HICON, State);
// A band with a bold title; with an arrow when the section can be opened and closed.
void DrawSectionHeader(HDC, const RECT&, std::wstring_view title, State, std::optional<Direction> arrow = {});
// The ground of one row of a list or menu that draws itself, `ground` being the list's. Sets the colour of its text.
void DrawRow(HDC, const RECT&, State, bool selected);

} // namespace theme
