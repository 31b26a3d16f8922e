/*
 * Checks sealing, hashing and RSA encryption, both against fixed results and by round trips. The
 * sealing tests share one predictable key and go from buffers to Base64 text to whole files. They
 * expect an empty optional or false for damage, a wrong key or a failed write, not partial data.
 * The RSA test makes its own key pair, hands the public half to the code under test in two
 * encodings, and decrypts the result with Crypto++ directly, so that the code is not merely
 * checked against itself.
 */
#include "foundation/crypto/rsa.h"
#include "foundation/crypto/sealed_buffer.h"
#include "foundation/crypto/sha256.h"
#include "foundation/encodings/base64_codec.h"
#include "foundation/file_path.h"
#include "testing/disk.h"

#include <algorithm>
#include <cryptopp/osrng.h>
#include <cryptopp/rsa.h>
#include <gtest/gtest.h>
#include <numeric>

namespace {

// Fills the key with 0, 1, 2 and so on, so a test that mixes up the order of key bytes cannot pass
// by luck.
CipherKey CountingKey()
{
    CipherKey key;
    std::iota(key.begin(), key.end(), 0);
    return key;
}

// Writes two lower-case digits for each byte, the high half first: 0xD5 becomes "d5". The loop
// variable is unsigned because a negative char would index before the digit table.
std::string Hex(const CipherKey& key)
{
    std::string digits;
    for (unsigned char byte : key) {
        digits += "0123456789abcdef"[byte >> 4];
        digits += "0123456789abcdef"[byte & 15];
    }
    return digits;
}

} // namespace

TEST(SealedBuffer, OpensWhatOtherProgramsSealed)
{
    // Made with OpenSSL and Python; the counter passes the end of its lowest byte.
    const char* sealed =
        "/////////////////////ieAx2vScDv9m5+c/vq5U2Se8JB1bMQRqDarMRoz63eZm+Rolktp7LXKnPQO/Uwb75M2Vs8k3b+EhoL"
        "zWDqmGMEpmXgRjovM2KElEgG2e/PRlaG4L6ze7gALizqrKpcd";
    EXPECT_EQ(DecryptBase64(sealed, CountingKey()), "Designs are cut with care, and with a second block and a third.");
}

TEST(SealedBuffer, OpensOnlyUndamagedWithItsKey)
{
    CipherKey key = CountingKey();
    for (const std::string& data : {std::string(), std::string("secret")}) {
        std::string sealed = EncryptBuffer(key, data).value();
        // Sealing adds a fixed 48 bytes whatever the data, so even an empty text gives 48.
        EXPECT_EQ(sealed.size(), data.size() + 48);
        // Sealing the same data twice must give different bytes, so callers cannot compare sealed
        // buffers to find equal contents.
        EXPECT_NE(sealed, EncryptBuffer(key, data));
        EXPECT_EQ(DecryptBuffer(sealed, key), data);
        EXPECT_EQ(DecryptBase64(CVX_Base64Codec::Encode(sealed), key), data);
        // One flipped bit in any byte must be noticed, in the 48 added bytes as well as in the
        // data.
        for (size_t i = 0; i < sealed.size(); i++) {
            std::string damaged = sealed;
            damaged[i] ^= 1;
            EXPECT_FALSE(DecryptBuffer(damaged, key)) << i;
        }
        EXPECT_FALSE(DecryptBuffer(sealed.substr(1), key));
        EXPECT_FALSE(DecryptBuffer(sealed, CipherKey()));
    }
    // 47 bytes is one less than the smallest sealed buffer, so this must fail on its length before
    // any part of it is read.
    EXPECT_FALSE(DecryptBuffer(std::string(47, 'x'), key));
    EXPECT_FALSE(DecryptBase64("", key));
}

TEST(SealedBuffer, DerivesKeys)
{
    // A fixed result for fixed arguments: if the derivation changes, data sealed under a derived
    // key can no longer be opened.
    EXPECT_EQ(Hex(DeriveKey("Orvelle", "5501", 10).value()),
              "d52dc34f95e0fa2dda023968d02956952cbc70d667928fd72a21fc8cdc0eaecc");
}

TEST(SealedBuffer, SealsFiles)
{
    TemporaryFolder folder;
    CVX_FilePath source(folder.Path(L"source")), target(folder.Path(L"target"));
    // The source has not been written yet, and a missing source must be reported as a failure.
    EXPECT_FALSE(EncryptFile(CountingKey(), source, target));
    std::string data(100000, 'x');
    ASSERT_TRUE(ReplaceWholeFile(source.GetPath(), data));
    ASSERT_TRUE(EncryptFile(CountingKey(), source, target));
    std::string sealed = ReadWholeFile(target.GetPath()).value();
    EXPECT_EQ(DecryptBuffer(sealed, CountingKey()), data);

    // The sealed file needs 100048 bytes, so a limit of 50000 stops the writing midway. The target
    // from the earlier call must survive unchanged.
    FullDisk full(50000);
    EXPECT_FALSE(EncryptFile(CountingKey(), source, target));
    EXPECT_EQ(ReadWholeFile(target.GetPath()), sealed);
}

TEST(Sha256, DigitsInUpperCase)
{
    const char* empty = "E3B0C44298FC1C149AFBF4C8996FB92427AE41E4649B934CA495991B7852B855";
    EXPECT_EQ(Sha256HexString(""), empty);
    EXPECT_EQ(Sha256HexWide({}), empty);
    // A character beyond ASCII pins down how wide text is turned into bytes before hashing, which
    // the empty text cannot show.
    EXPECT_EQ(Sha256HexWide(L"\u00E9"), "4A99557E4033C3539DE2EB65472017CAD5F9557F7A0625A09F1C3F6E2BA69C4C");
    EXPECT_EQ(Sha256Digest("").substr(0, 4), "\xE3\xB0\xC4\x42");
}

TEST(Rsa, TheHolderOfThePrivateKeyReadsIt)
{
    CryptoPP::AutoSeededRandomPool random;
    CryptoPP::RSA::PrivateKey secret;
    secret.GenerateRandomWithKeySize(random, 1024);
    std::string bare, wrapped;
    CryptoPP::StringSink bare_sink(bare), wrapped_sink(wrapped);
    // DEREncodePublicKey writes just the modulus and exponent, while DEREncode puts them in a
    // structure that also names the algorithm. The loader is told which form to expect and must
    // refuse the other.
    CryptoPP::RSA::PublicKey(secret).DEREncodePublicKey(bare_sink);
    CryptoPP::RSA::PublicKey(secret).DEREncode(wrapped_sink);

    EXPECT_FALSE(LoadRsaKey(wrapped, RsaKeyForm::Bare));
    EXPECT_FALSE(LoadRsaKey(bare, RsaKeyForm::Wrapped));
    EXPECT_FALSE(LoadRsaKey({}, RsaKeyForm::Bare));
    EXPECT_FALSE(LoadRsaKey(bare.substr(0, 100), RsaKeyForm::Bare));
    for (auto key : {LoadRsaKey(bare, RsaKeyForm::Bare), LoadRsaKey(wrapped, RsaKeyForm::Wrapped)}) {
        ASSERT_TRUE(key);
        // PKCS #1 v1.5 padding takes at least 11 bytes of a block. A 1024-bit key has blocks of
        // 128 bytes, so 117 is the longest text that fits and 118 must fail.
        std::string text(117, 'x');
        std::string block = RsaEncrypt(text, *key).value();
        EXPECT_EQ(block.size(), 128u);
        // The padding is random, so equal texts give different blocks.
        EXPECT_NE(block, RsaEncrypt(text, *key));
        EXPECT_FALSE(RsaEncrypt(text + "x", *key));

        CryptoPP::RSAES_PKCS1v15_Decryptor decryptor(secret);
        // The buffer has room for the longest possible text; messageLength then tells how much of
        // it was filled.
        std::string back(decryptor.MaxPlaintextLength(block.size()), '\0');
        CryptoPP::DecodingResult result =
            decryptor.Decrypt(random, reinterpret_cast<const CryptoPP::byte*>(block.data()), block.size(),
                              reinterpret_cast<CryptoPP::byte*>(back.data()));
        EXPECT_TRUE(result.isValidCoding);
        EXPECT_EQ(back.substr(0, result.messageLength), text);
    }
}
