#include "foundation/settings/stored_passwords.h"

#include "foundation/crypto/sealed_buffer.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/text.h"

namespace {

using Key = std::optional<CipherKey>;

Key ServerKey()
{
    return DeriveKey(SERVER_PASSWORD_KEY, SERVER_PASSWORD_SALT, 100); // cmake/Settings.cmake
}

// Kept apart from the settings, so that a copy of those opens no password. Empty when it can't be kept.
std::string UserSecret()
{
    constexpr size_t size = 32;
    const std::wstring path = GetStateFolderPath() + L"/orvelle-account.key";
    if (ReadWholeFile(path, size).value_or("").size() != size) {
        FileReplacement file(path);
        file.KeepPrivate();
        file.Write(MakeRandomBytes(size).value_or(""));
        file.Commit();
    }
    return ReadWholeFile(path, size).value_or("");
}

Key AccountKey(std::wstring_view user_name)
{
    const std::string name = ToUtf8(user_name), length = std::to_string(name.size()), secret = UserSecret();
    return secret.empty() ? std::nullopt : DeriveKey(name + secret + length, length, 550);
}

std::string Seal(std::wstring_view password, const Key& key)
{
    return key ? EncryptBuffer(*key, ToUtf16(password)).value_or(std::string()) : std::string();
}

std::optional<std::wstring> Open(std::string_view sealed, const Key& key)
{
    const std::optional<std::string> bytes = key ? DecryptBuffer(sealed, *key) : std::nullopt;
    return bytes ? std::optional(FromUtf16(*bytes)) : std::nullopt;
}

} // namespace

std::string SealServerPassword(std::wstring_view password)
{
    return Seal(password, ServerKey());
}

std::optional<std::wstring> OpenServerPassword(std::string_view sealed)
{
    return Open(sealed, ServerKey());
}

std::string SealAccountPassword(std::wstring_view password, std::wstring_view user_name)
{
    return Seal(password, AccountKey(user_name));
}

std::optional<std::wstring> OpenAccountPassword(std::string_view sealed, std::wstring_view user_name)
{
    return Open(sealed, AccountKey(user_name));
}
