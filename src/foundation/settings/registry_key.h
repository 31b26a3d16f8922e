// One open key of the registry.
#pragma once

#include "platform/system/registry.h"

#include <cstdint>
#include <string>
#include <string_view>

class CVX_WideBuffer;
struct CVX_VornColor;

// Holds a key that its owner has opened, and closes it. A value that is missing or of another type is not read: the
// answer is false, and what it was to be read into stays as it was.
class CVX_RegistryKey {
public:
    explicit CVX_RegistryKey(HKEY open_key = nullptr) : key(open_key) {}
    ~CVX_RegistryKey() { Close(); }
    CVX_RegistryKey(const CVX_RegistryKey&) = delete;
    CVX_RegistryKey& operator=(const CVX_RegistryKey&) = delete;

    void Close(); // what was written is saved now: see lastError

    // Texts. Those of several lines end each with CR LF, and ReadString appends them to what `text` holds.
    bool ReadString(std::wstring_view name, CVX_WideBuffer& text);
    bool WriteString(std::wstring_view name, std::wstring_view text);

    // Colours, in the words of their mode
    bool ReadColor(std::wstring_view name, CVX_VornColor& color);
    bool WriteColor(std::wstring_view name, const CVX_VornColor& color);

    // Numbers and bytes
    bool ReadFlag(std::wstring_view name, bool& flag);
    bool ReadNumber(std::wstring_view name, int32_t& number);
    bool ReadReal(std::wstring_view name, double& number);
    bool ReadBytes(std::wstring_view name, std::string& bytes);
    bool WriteFlag(std::wstring_view name, bool flag) { return WriteNumber(name, flag); }
    bool WriteNumber(std::wstring_view name, int32_t number);
    bool WriteReal(std::wstring_view name, double number);
    bool WriteBytes(std::wstring_view name, std::string bytes);

    HKEY key = nullptr;
    int32_t lastError = 0; // of the last write or close; 0: it went well

private:
    bool Write(std::wstring_view name, RegistryValue value);
};
