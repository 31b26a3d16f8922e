// Pictures of one size, for list views, trees and tabs.
#pragma once

#include "platform/system/rect.h"
#include "platform/system/types.h"

struct ImageList;
using HIMAGELIST = ImageList*;

HIMAGELIST ImageList_Create(int width, int height);
void ImageList_Destroy(HIMAGELIST);
SIZE ImageList_GetIconSize(HIMAGELIST);
// The pixels are copied. The index of the new picture, -1 without one.
int ImageList_Add(HIMAGELIST, HBITMAP);
int ImageList_AddIcon(HIMAGELIST, HICON);
void ImageList_Draw(HIMAGELIST, int index, HDC, int x, int y, bool dimmed = false);
