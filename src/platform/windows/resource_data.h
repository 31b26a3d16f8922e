// The compiled form of resources: tools/rescomp writes it, the loader reads it. Everything is checked while it is read,
// since a language module is a file that anybody may have made.
#pragma once

#include "platform/windows/dialog.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct MenuItemTemplate {
    enum class Kind { Command, Popup, Separator } kind = Kind::Command;
    unsigned id = 0;
    std::wstring text, shortcut;
    std::vector<MenuItemTemplate> items;
};
std::string EncodeMenu(const std::vector<MenuItemTemplate>&);
std::optional<std::vector<MenuItemTemplate>> DecodeMenu(std::span<const std::byte>);

struct Accelerator {
    bool control = false, shift = false, alt = false;
    unsigned key = 0;
    unsigned command = 0;
};
std::string EncodeAccelerators(const std::vector<Accelerator>&);
std::optional<std::vector<Accelerator>> DecodeAccelerators(std::span<const std::byte>);

std::string EncodeDialog(const DialogTemplate&);
std::optional<DialogTemplate> DecodeDialog(std::span<const std::byte>);

// An icon or a cursor: the same picture as PNG for screens of factor 1 and 2, and the cursor's hot spot.
struct PictureData {
    POINT hot_spot;
    std::string png[2];
};
std::string EncodePicture(const PictureData&);
std::optional<PictureData> DecodePicture(std::span<const std::byte>);
