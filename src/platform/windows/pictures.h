// The program's icons, cursors and pictures, as fine as what they are drawn on.
#pragma once

#include "platform/drawing/drawing.h"
#include "platform/system/resource.h"

// Without a size, an icon has the one that it was drawn for. The caller destroys icons.
HICON LoadIconW(HINSTANCE, IconId, int width = 0, int height = 0);
HCURSOR LoadCursorW(HINSTANCE, CursorId); // kept: the same handle each time

// The drawings of resources/pictures
SIZE GetPictureSize(PictureId id); // 0 by 0 when it is missing
bool DrawPicture(HDC, PictureId id, const RECT& area);
