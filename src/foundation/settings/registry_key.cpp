#include "foundation/settings/registry_key.h"

#include "foundation/color.h"
#include "foundation/wide_buffer.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <utility>

void CVX_RegistryKey::Close()
{
    if (key)
        lastError = RegCloseKey(std::exchange(key, nullptr));
}

namespace {

template<class Type>
std::optional<Type> ReadAs(HKEY key, std::wstring_view name)
{
    auto value = RegQueryValueExW(key, name);
    Type* typed = value ? std::get_if<Type>(&*value) : nullptr;
    return typed ? std::optional<Type>(std::move(*typed)) : std::nullopt;
}

std::optional<std::wstring> ReadLines(HKEY key, std::wstring_view name)
{
    auto lines = ReadAs<std::vector<std::wstring>>(key, name);
    if (!lines)
        return std::nullopt;
    std::wstring text;
    for (const std::wstring& line : *lines)
        text += line + L"\r\n";
    return text;
}

} // namespace

// Texts

bool CVX_RegistryKey::ReadString(std::wstring_view name, CVX_WideBuffer& text)
{
    if (auto lines = ReadLines(key, name))
        return text.Append(lines->c_str());
    auto value = ReadAs<std::wstring>(key, name);
    return value && text.Assign(value->c_str());
}

bool CVX_RegistryKey::WriteString(std::wstring_view name, std::wstring_view text)
{
    return Write(name, std::wstring(text));
}

bool CVX_RegistryKey::Write(std::wstring_view name, RegistryValue value)
{
    lastError = RegSetValueExW(key, name, std::move(value));
    return lastError == 0;
}

// Colours: a letter for the mode, its components, and the opacity, as in "r;1.000000;0.000000;0.000000;1.000000;"

bool CVX_RegistryKey::ReadColor(std::wstring_view name, CVX_VornColor& color)
{
    auto text = ReadAs<std::wstring>(key, name);
    size_t mode = text ? std::wstring_view(L"crhg").find(text->c_str()[0]) : std::wstring::npos;
    if (!text || text->empty() || mode == std::wstring::npos)
        return false;

    std::array<double, 5> numbers = {};
    size_t count = 0;
    std::wstring_view rest = *text;
    rest.remove_prefix(std::min(rest.find(L';'), rest.size()));
    while (!rest.empty() && count < numbers.size()) {
        std::wstring_view number = rest.substr(0, rest.find(L';'));
        rest.remove_prefix(std::min(number.size() + 1, rest.size()));
        if (!number.empty())
            numbers[count++] = ParseNumber(number).value_or(0);
    }

    color.mode = static_cast<ColorMode>(mode);
    constexpr size_t components[] = {4, 3, 3, 1};
    if (count < components[mode])
        return true;
    auto [a, b, c, d, unused] = numbers;
    switch (color.mode) {
    case ColorMode::Cmyk: color.SetCmyk(a, b, c, d); break;
    case ColorMode::Rgb: color.SetRgb(a, b, c); break;
    case ColorMode::Hsv: color.SetHsv(a, b, c); break;
    case ColorMode::Gray: color.SetRgb(a, a, a); break;
    }
    if (count > components[mode])
        color.opacity = numbers[components[mode]];
    return true;
}

bool CVX_RegistryKey::WriteColor(std::wstring_view name, const CVX_VornColor& color)
{
    std::wstring text;
    switch (color.mode) {
    case ColorMode::Cmyk: text = Format(L"c;%f;%f;%f;%f;", color.cyan, color.magenta, color.yellow, color.black); break;
    case ColorMode::Rgb: text = Format(L"r;%f;%f;%f;", color.red, color.green, color.blue); break;
    case ColorMode::Hsv: {
        HsvColor hsv = RgbToHsv({color.red, color.green, color.blue});
        text = Format(L"h;%f;%f;%f;", hsv.hue, hsv.saturation, hsv.value);
        break;
    }
    case ColorMode::Gray: text = Format(L"g;%f;", color.red); break;
    }
    return WriteString(name, text + Format(L"%f;", color.opacity));
}

// Numbers and bytes

bool CVX_RegistryKey::ReadFlag(std::wstring_view name, bool& flag)
{
    int32_t number = 0;
    if (!ReadNumber(name, number))
        return false;
    flag = number != 0;
    return true;
}

bool CVX_RegistryKey::ReadNumber(std::wstring_view name, int32_t& number)
{
    auto value = ReadAs<uint32_t>(key, name);
    if (value)
        number = static_cast<int32_t>(*value);
    return value.has_value();
}

bool CVX_RegistryKey::ReadReal(std::wstring_view name, double& number)
{
    auto bytes = ReadAs<std::string>(key, name);
    double value = 0;
    if (!bytes || bytes->size() != sizeof value)
        return false;
    std::memcpy(&value, bytes->data(), sizeof value);
    if (!std::isfinite(value))
        return false;
    number = value;
    return true;
}

bool CVX_RegistryKey::ReadBytes(std::wstring_view name, std::string& bytes)
{
    auto value = ReadAs<std::string>(key, name);
    if (value)
        bytes = std::move(*value);
    return value.has_value();
}

bool CVX_RegistryKey::WriteNumber(std::wstring_view name, int32_t number)
{
    return Write(name, static_cast<uint32_t>(number));
}

bool CVX_RegistryKey::WriteReal(std::wstring_view name, double number)
{
    return Write(name, std::string(reinterpret_cast<const char*>(&number), sizeof number));
}

bool CVX_RegistryKey::WriteBytes(std::wstring_view name, std::string bytes)
{
    return Write(name, std::move(bytes));
}
