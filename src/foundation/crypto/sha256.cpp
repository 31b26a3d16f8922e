#include "foundation/crypto/sha256.h"

#include "platform/system/text.h"

#include <cryptopp/sha.h>

std::string Sha256Digest(std::string_view bytes)
{
    std::string digest(CryptoPP::SHA256::DIGESTSIZE, '\0');
    CryptoPP::SHA256().CalculateDigest(reinterpret_cast<CryptoPP::byte*>(digest.data()),
                                       reinterpret_cast<const CryptoPP::byte*>(bytes.data()), bytes.size());
    return digest;
}

std::string Sha256HexString(std::string_view text)
{
    std::string digits;
    for (unsigned char byte : Sha256Digest(text)) {
        digits += "0123456789ABCDEF"[byte >> 4];
        digits += "0123456789ABCDEF"[byte & 15];
    }
    return digits;
}

std::string Sha256HexWide(std::wstring_view text)
{
    return Sha256HexString(ToUtf8(text));
}
