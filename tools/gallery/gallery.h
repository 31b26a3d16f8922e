#pragma once

#include "platform/windows/window.h"

#include <string_view>

enum class Language { English, German };

HWND OpenGallery(Language);                 // closing it ends the program
bool SaveGallery(std::wstring_view folder); // false when a file can't be written
