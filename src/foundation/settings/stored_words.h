// Choices that the registry keeps as words, and lists that it keeps as numbered values.
#pragma once

#include "foundation/settings/registry_key.h"
#include "foundation/wide_buffer.h"

#include <algorithm>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

using StoredWords = std::span<const wchar_t* const>; // the words of the values from 0 up

inline bool ReadText(CVX_RegistryKey& key, std::wstring_view name, std::wstring& text)
{
    CVX_WideBuffer stored;
    if (!key.ReadString(name, stored))
        return false;
    text = stored.ToStdString();
    return true;
}

// Any other word leaves the value as it was.
template<class Value>
void ReadWord(CVX_RegistryKey& key, std::wstring_view name, Value& value, StoredWords words)
{
    std::wstring word;
    if (!ReadText(key, name, word))
        return;
    const auto found = std::ranges::find(words, std::wstring_view(word));
    if (found != words.end())
        value = static_cast<Value>(found - words.begin());
}

// A value without a word is not written.
template<class Value>
void WriteWord(CVX_RegistryKey& key, std::wstring_view name, Value value, StoredWords words)
{
    if (static_cast<size_t>(value) < words.size())
        key.WriteString(name, words[static_cast<size_t>(value)]);
}

// How many numbered values may follow: what somebody wrote there doesn't keep the program busy for ever.
inline int32_t ReadCount(CVX_RegistryKey& key, std::wstring_view name)
{
    int32_t count = 0;
    key.ReadNumber(name, count);
    return std::min(count, 10000);
}
