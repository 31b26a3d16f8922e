// Short secrets for whoever holds the private key.
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct RsaPublicKey {
    std::string modulus, exponent; // highest byte first
};

// Bare: the two numbers alone (PKCS #1). Wrapped: with the name of the method around them (X.509).
enum class RsaKeyForm { Bare, Wrapped };

// From DER bytes; nothing when they are damaged, of the other form, or no sound key.
std::optional<RsaPublicKey> LoadRsaKey(std::string_view der, RsaKeyForm form);

// PKCS #1 v1.5, as long as the modulus. Nothing when the data is longer than the key takes: the modulus less 11 bytes.
std::optional<std::string> RsaEncrypt(std::string_view data, const RsaPublicKey& key);
