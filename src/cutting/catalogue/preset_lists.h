// What the lists of blade presets and of material presets have in common.
#pragma once

#include "foundation/file_path.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "platform/system/text.h"

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// The position of the first preset that the test accepts; -1 when there is none.
template<class Presets, class Test>
int FindPosition(const Presets& presets, const Test& test)
{
    const auto found = std::ranges::find_if(presets, [&](const auto& preset) { return test(*preset); });
    return found == presets.end() ? -1 : static_cast<int>(found - presets.begin());
}

// The user's presets run from Z to A; a new one goes behind those of its name.
template<class Preset>
Preset& InsertByName(std::vector<std::unique_ptr<Preset>>& presets, const Preset& preset)
{
    const auto place =
        std::ranges::find_if(presets, [&](const auto& other) { return IsLessIgnoringCase(other->name, preset.name); });
    return **presets.insert(place, std::make_unique<Preset>(preset));
}

// Calls `add` with each "preset" element in the lists of that name. False when the file holds no such list.
template<class Add>
bool ReadPresetFile(const CVX_FilePath& path, std::string_view list_name, std::wstring& set_name, const Add& add)
{
    CVX_XmlReader reader;
    if (!reader.Open(path))
        return false;
    bool found = false;
    for (const CVX_XmlElement& list : CVX_XmlNodeList(reader.GetRoot())) {
        if (!list.IsNamed(list_name))
            continue;
        found = true;
        ReadAttribute(list, "name", set_name);
        for (const CVX_XmlElement& preset : CVX_XmlNodeList(list)) {
            if (preset.IsNamed("preset"))
                add(preset);
        }
    }
    return found;
}

template<class Preset>
bool WritePresetFile(const CVX_FilePath& path, std::string_view list_name, std::wstring_view set_name,
                     const std::vector<std::unique_ptr<Preset>>& presets)
{
    CVX_XmlWriter writer;
    if (!writer.Open(path, {.header = true}, true))
        return false;
    writer.AppendRaw("<").AppendRaw(list_name);
    WriteAttribute(writer, "name", set_name);
    writer.AppendRaw(" >\n");
    for (const auto& preset : presets)
        preset->WriteXml(writer);
    writer.AppendRaw("</").AppendRaw(list_name).AppendRaw(">");
    return writer.Close();
}
