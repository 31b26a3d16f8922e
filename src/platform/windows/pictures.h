// The drawings of resources/pictures, as fine as what they are drawn on.
#pragma once

#include "platform/rect.h"
#include "platform/types.h"

SIZE GetPictureSize(int id); // 0 by 0 when it is missing
bool DrawPicture(HDC, int id, const RECT& area);
