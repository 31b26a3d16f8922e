// Plain types and handles that the headers of this layer share.
#pragma once

#include <cstdint>

using UINT = uint32_t;
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

// Handles. Those of windows and drawing objects are numbers that are never given twice, and never addresses: a call
// with the handle of something that is gone does nothing.
struct WindowHandle;
using HWND = WindowHandle*;

struct DeviceContext;
using HDC = DeviceContext*;

struct DrawingObject {};
struct BrushObject : DrawingObject {};
struct PenObject : DrawingObject {};
struct FontObject : DrawingObject {};
struct BitmapObject : DrawingObject {};
struct IconObject : DrawingObject {};
using HGDIOBJ = DrawingObject*;
using HBRUSH = BrushObject*;
using HPEN = PenObject*;
using HFONT = FontObject*;
using HBITMAP = BitmapObject*;
using HICON = IconObject*;
using HCURSOR = HICON; // an icon with a hot spot

struct Module; // resources of the program or of a language
using HINSTANCE = Module*;

struct Menu;
using HMENU = Menu*;

// Two 16-bit values in one parameter, as many messages carry them.
constexpr UINT LowWord(intptr_t value)
{
    return static_cast<uint16_t>(value);
}
constexpr UINT HighWord(intptr_t value)
{
    return static_cast<uint16_t>(value >> 16);
}
constexpr int SignedLowWord(intptr_t value)
{
    return static_cast<int16_t>(value);
}
constexpr int SignedHighWord(intptr_t value)
{
    return static_cast<int16_t>(value >> 16);
}
constexpr LPARAM MakeLong(int low, int high)
{
    return static_cast<int32_t>(static_cast<uint16_t>(low) | static_cast<uint32_t>(static_cast<uint16_t>(high)) << 16);
}
