#include "ui/canvas/cursor_kind.h"

#include "platform/windows/pictures.h"

HCURSOR LoadCanvasCursor(CVX_VornCursorKind kind)
{
    using enum CVX_VornCursorKind;
    const auto own = [](int id) { return LoadCursorW(GetProgramModule(), id); };
    switch (kind) {
    case Arrow: return LoadSystemCursor(IDC_ARROW);
    case Select: break;
    case Nodes: return own(330);
    case OverSegment: return own(331);
    case OverNode: return own(332);
    case Cross: return LoadSystemCursor(IDC_CROSS);
    case Pen: return own(333);
    case PenAdd: return own(334);
    case PenRemove: return own(337);
    case PenContinue: return own(335);
    case PenClose: return own(336);
    case PenStart: return own(338);
    case Hand: return own(290);
    case Grab: return own(378);
    case Move: return LoadSystemCursor(IDC_SIZEALL);
    case SizeVertically: return LoadSystemCursor(IDC_SIZENS);
    case SizeHorizontally: return LoadSystemCursor(IDC_SIZEWE);
    case SizeFalling: return LoadSystemCursor(IDC_SIZENWSE);
    case SizeRising: return LoadSystemCursor(IDC_SIZENESW);
    case OverText:
    case Beam: return LoadSystemCursor(IDC_IBEAM);
    case NewText: return own(108);
    case NewVerticalText: return own(109);
    case NewPathText: return own(339);
    case NewArchText: return own(110);
    case ZoomIn: return own(291);
    case ZoomOut: return own(292);
    case EyeDropper: return own(496);
    case RotateTopLeft: return own(830);
    case SkewTop: return own(826);
    case RotateTopRight: return own(831);
    case SkewRight: return own(833);
    case RotateBottomRight: return own(829);
    case SkewBottom: return own(832);
    case RotateBottomLeft: return own(828);
    case SkewLeft: return own(827);
    }
    return own(106);
}

POINT GetHotOffset(CVX_VornCursorKind kind)
{
    using enum CVX_VornCursorKind;
    if (kind >= Pen && kind <= PenStart)
        return {6, 1};
    if (kind >= NewText && kind <= NewArchText)
        return {8, 8};
    return {};
}
