// The program's one format for private data: documents, downloaded packages, account credentials.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

class CVX_FilePath;

using CipherKey = std::array<unsigned char, 32>;

std::optional<std::string> MakeRandomBytes(size_t count); // fit for keys; nothing when the system gives none

// PBKDF2 with HMAC-SHA256.
std::optional<CipherKey> DeriveKey(std::string_view password, std::string_view salt, unsigned rounds);

// A sealed buffer is 48 bytes longer than its content: a random start value of 16 bytes, the content enciphered with
// AES-256 in counter mode, and a tag of 32 bytes over both. Opening gives nothing when the tag doesn't fit.
std::optional<std::string> EncryptBuffer(const CipherKey& key, std::string_view data);
std::optional<std::string> DecryptBuffer(std::string_view sealed, const CipherKey& key);
std::optional<std::string> DecryptBase64(std::string_view text, const CipherKey& key);

bool EncryptFile(const CipherKey& key, const CVX_FilePath& source, const CVX_FilePath& destination);
