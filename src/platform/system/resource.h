// What the program brings along: texts, menus, accelerators, dialogs, icons, cursors and pictures. They are written in
// resources/, and tools/rescomp compiles them into one module, which is linked into the program. A language module is a
// file that holds the same ids in another language. Menus, dialogs and icons are read by platform/windows.
#pragma once

#include "platform/system/resource_ids.h"
#include "platform/system/types.h"

#include <cstddef>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// A resource is known by its number or by a name.
class ResourceName {
public:
    ResourceName(int id) : text_(std::to_wstring(id)) {}
    ResourceName(unsigned id) : text_(std::to_wstring(id)) {}
    ResourceName(const wchar_t* name) : text_(name) {}
    const std::wstring& Text() const { return text_; }

private:
    std::wstring text_;
};

// Modules
HINSTANCE GetProgramModule();
HINSTANCE GetLanguageModule();                   // none: the program speaks its own language
bool LoadResourceModule(std::wstring_view path); // the language module from now on; a failure keeps the current one
void FreeResourceModule();                       // back to the program's own language

// Texts. LoadText asks the language module first, then the program.
std::optional<std::wstring> LoadStringW(HINSTANCE, unsigned id);
std::optional<std::wstring> LoadText(TextId);
std::wstring ProgramText(TextId); // the same; empty when it is missing

// Pictures and other data as they are, by type ("GFXX") and name; empty when missing. The second asks the language
// module first, then the program. The bytes live as long as their module.
std::span<const std::byte> FindResourceData(HINSTANCE, std::wstring_view type, const ResourceName&);
std::span<const std::byte> FindResourceData(std::wstring_view type, const ResourceName&);

// ---- The compiled form: a list of data sorted by "TYPE/name" ----

std::string ResourceKey(std::wstring_view type, std::wstring_view name);
std::string EncodeModule(const std::map<std::string, std::string>& resources);
bool IsModule(std::span<const std::byte> module); // checks all of it: a language module may have been made by anybody
std::span<const std::byte> FindInModule(std::span<const std::byte> module, std::string_view key);
