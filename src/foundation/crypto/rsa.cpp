#include "foundation/crypto/rsa.h"

#include <cryptopp/osrng.h>
#include <cryptopp/rsa.h>

namespace {

std::string ToBytes(const CryptoPP::Integer& number)
{
    std::string bytes(number.MinEncodedSize(), '\0');
    number.Encode(reinterpret_cast<CryptoPP::byte*>(bytes.data()), bytes.size());
    return bytes;
}

CryptoPP::Integer ToInteger(const std::string& bytes)
{
    return {reinterpret_cast<const CryptoPP::byte*>(bytes.data()), bytes.size()};
}

const CryptoPP::byte* Bytes(std::string_view data)
{
    return reinterpret_cast<const CryptoPP::byte*>(data.data());
}

} // namespace

std::optional<RsaPublicKey> LoadRsaKey(std::string_view der, RsaKeyForm form)
{
    try {
        CryptoPP::ArraySource source(Bytes(der), der.size(), true);
        CryptoPP::RSA::PublicKey key;
        if (form == RsaKeyForm::Bare)
            key.BERDecodePublicKey(source, false, der.size());
        else
            key.BERDecode(source);
        CryptoPP::AutoSeededRandomPool random;
        if (!key.Validate(random, 3))
            return std::nullopt;
        return RsaPublicKey{ToBytes(key.GetModulus()), ToBytes(key.GetPublicExponent())};
    } catch (const CryptoPP::Exception&) {
        return std::nullopt;
    }
}

std::optional<std::string> RsaEncrypt(std::string_view data, const RsaPublicKey& key)
{
    try {
        CryptoPP::RSA::PublicKey numbers;
        numbers.Initialize(ToInteger(key.modulus), ToInteger(key.exponent));
        CryptoPP::RSAES_PKCS1v15_Encryptor encryptor(numbers);
        if (data.size() > encryptor.FixedMaxPlaintextLength())
            return std::nullopt;
        std::string block(encryptor.FixedCiphertextLength(), '\0');
        CryptoPP::AutoSeededRandomPool random;
        encryptor.Encrypt(random, Bytes(data), data.size(), reinterpret_cast<CryptoPP::byte*>(block.data()));
        return block;
    } catch (const CryptoPP::Exception&) {
        return std::nullopt;
    }
}
