/*
 * Turns a pointer kind into a Windows cursor handle, either one of the system's or one from the
 * program's own resources, and gives the offset that belongs to that kind. The offsets go by
 * ranges of enumerators, so they depend on the order in the header.
 */
#include "ui/canvas/cursor_kind.h"

#include "platform/windows/pictures.h"
#include "resources/cursors.h"

HCURSOR LoadCanvasCursor(CVX_VornCursorKind kind)
{
    using enum CVX_VornCursorKind;
    const auto own = [](CursorId id) { return LoadCursorW(GetProgramModule(), id); };
    switch (kind) {
    case Arrow: return LoadSystemCursor(IDC_ARROW);
    // Leaves the switch for the return at the end, which also serves a value outside the
    // enumeration, so a caller still gets the Select cursor.
    case Select: break;
    case Nodes: return own(cursor::Nodes);
    case OverSegment: return own(cursor::OverSegment);
    case OverNode: return own(cursor::OverNode);
    case Cross: return LoadSystemCursor(IDC_CROSS);
    case Pen: return own(cursor::Pen);
    case PenAdd: return own(cursor::PenAdd);
    case PenRemove: return own(cursor::PenRemove);
    case PenContinue: return own(cursor::PenContinue);
    case PenClose: return own(cursor::PenClose);
    case PenStart: return own(cursor::PenStart);
    case Hand: return own(cursor::OpenHand);
    case Grab: return own(cursor::ClosedHand);
    case Move: return LoadSystemCursor(IDC_SIZEALL);
    case SizeVertically: return LoadSystemCursor(IDC_SIZENS);
    case SizeHorizontally: return LoadSystemCursor(IDC_SIZEWE);
    case SizeFalling: return LoadSystemCursor(IDC_SIZENWSE);
    case SizeRising: return LoadSystemCursor(IDC_SIZENESW);
    case OverText:
    case Beam: return LoadSystemCursor(IDC_IBEAM);
    case NewText: return own(cursor::Text);
    case NewVerticalText: return own(cursor::VerticalText);
    case NewPathText: return own(cursor::PathText);
    case NewArchText: return own(cursor::ArchText);
    case ZoomIn: return own(cursor::ZoomIn);
    case ZoomOut: return own(cursor::ZoomOut);
    case EyeDropper: return own(cursor::Eyedropper);
    case RotateTopLeft: return own(cursor::RotateTopLeft);
    case SkewTop: return own(cursor::SkewTop);
    case RotateTopRight: return own(cursor::RotateTopRight);
    case SkewRight: return own(cursor::SkewRight);
    case RotateBottomRight: return own(cursor::RotateBottomRight);
    case SkewBottom: return own(cursor::SkewBottom);
    case RotateBottomLeft: return own(cursor::RotateBottomLeft);
    case SkewLeft: return own(cursor::SkewLeft);
    }
    return own(cursor::Select);
}

POINT GetHotOffset(CVX_VornCursorKind kind)
{
    using enum CVX_VornCursorKind;
    // Takes in the six pen kinds, 6 to 11, by their order: PenContinue (9) gives {6, 1}, Hand (12)
    // doesn't. A kind put between Pen and PenStart gets this offset too.
    if (kind >= Pen && kind <= PenStart)
        return {6, 1};
    // The same for 21 to 24; OverText and Beam lie before it and end up with {0, 0}.
    if (kind >= NewText && kind <= NewArchText)
        return {8, 8};
    return {};
}
