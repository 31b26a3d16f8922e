#include "foundation/crypto/sealed_buffer.h"

#include "foundation/encodings/base64_codec.h"
#include "foundation/file_path.h"
#include "platform/system/files.h"

#include <cryptopp/aes.h>
#include <cryptopp/misc.h>
#include <cryptopp/modes.h>
#include <cryptopp/osrng.h>
#include <cryptopp/pwdbased.h>
#include <cryptopp/sha.h>

namespace {

constexpr size_t start_size = CryptoPP::AES::BLOCKSIZE;
constexpr unsigned tag_rounds = 1000;

const CryptoPP::byte* Bytes(std::string_view data)
{
    return reinterpret_cast<const CryptoPP::byte*>(data.data());
}

CipherKey Derive(std::string_view password, std::string_view salt, unsigned rounds)
{
    CipherKey key = {};
    CryptoPP::PKCS5_PBKDF2_HMAC<CryptoPP::SHA256>().DeriveKey(key.data(), key.size(), 0, Bytes(password),
                                                              password.size(), Bytes(salt), salt.size(), rounds);
    return key;
}

CipherKey Tag(std::string_view start_and_content, const CipherKey& key)
{
    return Derive(start_and_content, {reinterpret_cast<const char*>(key.data()), key.size()}, tag_rounds);
}

// Counter mode: the same operation enciphers and deciphers.
std::string ApplyCipher(const CipherKey& key, std::string_view start, std::string_view data)
{
    std::string result(data.size(), '\0');
    CryptoPP::CTR_Mode<CryptoPP::AES>::Encryption cipher(key.data(), key.size(), Bytes(start));
    cipher.ProcessData(reinterpret_cast<CryptoPP::byte*>(result.data()), Bytes(data), data.size());
    return result;
}

} // namespace

std::optional<CipherKey> DeriveKey(std::string_view password, std::string_view salt, unsigned rounds)
{
    try {
        return Derive(password, salt, rounds);
    } catch (const CryptoPP::Exception&) {
        return std::nullopt;
    }
}

std::optional<std::string> EncryptBuffer(const CipherKey& key, std::string_view data)
{
    try {
        std::string sealed(start_size, '\0');
        CryptoPP::AutoSeededRandomPool().GenerateBlock(reinterpret_cast<CryptoPP::byte*>(sealed.data()), start_size);
        sealed += ApplyCipher(key, sealed, data);
        CipherKey tag = Tag(sealed, key);
        sealed.append(tag.begin(), tag.end());
        return sealed;
    } catch (const CryptoPP::Exception&) { // the system gives no random numbers
        return std::nullopt;
    }
}

std::optional<std::string> DecryptBuffer(std::string_view sealed, const CipherKey& key)
{
    CipherKey tag = {};
    if (sealed.size() < start_size + tag.size())
        return std::nullopt;
    std::string_view start_and_content = sealed.substr(0, sealed.size() - tag.size());
    tag = Tag(start_and_content, key);
    if (!CryptoPP::VerifyBufsEqual(tag.data(), Bytes(sealed) + start_and_content.size(), tag.size()))
        return std::nullopt;
    return ApplyCipher(key, sealed, start_and_content.substr(start_size));
}

std::optional<std::string> DecryptBase64(std::string_view text, const CipherKey& key)
{
    return DecryptBuffer(CVX_Base64Codec::Decode(text), key);
}

bool EncryptFile(const CipherKey& key, const CVX_FilePath& source, const CVX_FilePath& destination)
{
    std::optional<std::string> data = ReadWholeFile(source.GetPath());
    std::optional<std::string> sealed = data ? EncryptBuffer(key, *data) : std::nullopt;
    return sealed && ReplaceWholeFile(destination.GetPath(), *sealed);
}

std::optional<std::string> MakeRandomBytes(size_t count)
{
    try {
        std::string bytes(count, '\0');
        CryptoPP::AutoSeededRandomPool().GenerateBlock(reinterpret_cast<CryptoPP::byte*>(bytes.data()), count);
        return bytes;
    } catch (const CryptoPP::Exception&) {
        return std::nullopt;
    }
}
