/*
 * Checks hashes, ciphers, signatures and secret strings against fixed vectors and by round trips.
 * Most tests pair a right answer with nearby wrong input, so that a check that accepts too much
 * fails as well as one that computes wrongly. The RSA tests go from a fixed public key, through
 * numbers small enough to work out by hand, to a freshly generated private key that must agree
 * with its public half.
 */
#include "runtime/crypto.h"

#include <gmock/gmock.h>

#include "runtime/base64.h"

namespace runtime {
namespace {

TEST(Crypto, HashesMatchThePublishedVectors) {
  const std::string abc = "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad";
  EXPECT_EQ(Hex(Sha256::Of(AsBytes("abc"))), abc);
  Sha256 pieces;
  // Cutting the text into pieces, one of them empty, must not change the hash.
  for (const char* piece : {"a", "", "bc"}) pieces.Add(AsBytes(piece));
  EXPECT_EQ(Hex(pieces.Finish()), abc);
  // Finish also starts the object over: with nothing added since, the second call gives the hash
  // of empty input.
  EXPECT_EQ(Hex(pieces.Finish()), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");

  EXPECT_EQ(Hex(HmacSha256(AsBytes("Jefe"), AsBytes("what do ya want for nothing?"))),
            "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");
  EXPECT_EQ(Hex(HmacSha256({}, {})), "b613679a0814d9ec772f95d778c35fc5ff1697c493715653c6c712144292c5ad");

  EXPECT_TRUE(EqualSecretly(AsBytes("abc"), AsBytes("abc")));
  EXPECT_FALSE(EqualSecretly(AsBytes("abc"), AsBytes("abd")));
  EXPECT_FALSE(EqualSecretly(AsBytes("ab"), AsBytes("abc")));
}

TEST(Crypto, BlowfishMatchesThePublishedVector) {
  const Blowfish cipher(Bytes{0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF});
  std::array<Byte, 8> block;
  block.fill(0x11);
  cipher.Encrypt(block);
  EXPECT_EQ(Hex(block), "61f9c3802281b096");
  cipher.Decrypt(block);
  EXPECT_EQ(Hex(block), "1111111111111111");
  EXPECT_THROW(Blowfish(Bytes{}), ArgumentError);
}

TEST(Crypto, OneChangedBitBreaksASignature) {
  // Signed with the command-line tool of OpenSSL.
  RsaKey key{
      FromBase64("viaEArKDiOvlZ0BH0kLaGK2ReWJuTLqCNaNG8Mkil40ng7SDSd6FsSMoayJtzFohfpztbPFbylGb+Pd9fhj4psfqEZlR6to09AvX/"
                 "/1uwUw6W/41P9SrirpERGBDFda63DvvOoX8fRk8A5/GRkpqeTzQSCaIo5LkLM4ZjUDs+6k="),
      {1, 0, 1}};
  Bytes message = ToBytes("release 7");
  Bytes signature = FromBase64(
      "A3CQvUO0vll3+7p744Ke6Ok0MCGv/"
      "pR21ZKUUj63l+c0zpNkrlUTEvrDwB+"
      "O7Fyeqt4wcqV7s37TJyTheyy72FXpdms1gMlTD9DWWqK2X9gq95cWngf6KF8rfpiv9b0mR7CDKP2RiNjlmVRvNKk+"
      "zPSL9uSPJXkD0TrNxLI3UMc=");
  const Bytes withShorterSalt = FromBase64(
      "WuX/3PYmOMOg6EQAy4V3toL27MFMmTEyhQ11mzOYCzT1U+/xDAEfXXBcpWgmZd5hSUH/9t7qzKAnixF/3akr1JHyHfhn6QlNWD7LHELHTF/"
      "7QcILCZ9BJTt5qJARYEvdoUgH/ZpwKP6vOHylDCgzGOc+S0mYgo5r4LKljStzoqo=");
  EXPECT_TRUE(VerifyPss(key, message, signature));
  EXPECT_FALSE(VerifyPss(key, message, withShorterSalt));

  // Flips the lowest bit of each byte and then restores it, so every round differs from the valid
  // set by one bit. The key is covered too: the exponent 01 00 01 becomes 1, 65793 and 65536 in
  // turn, and VerifyPss has to answer false for such keys, not throw.
  for (Bytes* part : {&message, &signature, &key.modulus, &key.exponent}) {
    for (Byte& byte : *part) {
      byte ^= 1;
      EXPECT_FALSE(VerifyPss(key, message, signature));
      byte ^= 1;
    }
  }
  EXPECT_FALSE(VerifyPss(key, message, {}));
  EXPECT_FALSE(VerifyPss({}, message, signature));
  // An empty modulus and an empty signature have the same length, so comparing lengths is not
  // enough to refuse this.
  EXPECT_FALSE(VerifyPss({{}, {3}}, message, {}));
}

TEST(Crypto, RawRsaTakesAnyBlock) {
  // The leading zero byte does not count towards the width: results have two bytes, as 0x0CA1
  // does. 65^17 mod 3233 is 2790, or 0x0AE6. The block 0x0CA2 is 3234, above the modulus, and is
  // reduced to 1.
  const RsaKey textbook{{0, 0x0C, 0xA1}, {17}};  // modulus 3233
  EXPECT_EQ(Hex(RsaRaw(textbook, Bytes{65})), "0ae6");
  EXPECT_EQ(Hex(RsaRaw(textbook, Bytes{0x0C, 0xA2})), "0001");
  EXPECT_THROW(RsaRaw({{0}, {17}}, Bytes{1}), CryptoError);
}

TEST(Crypto, APrivateKeyAnswersItsPublicOne) {
  const RsaPrivateKey made = RsaPrivateKey::Generate(1024), key = RsaPrivateKey::FromPem(made.ToPem());
  EXPECT_TRUE(VerifyPss(made.Public(), AsBytes("text"), key.SignPss(AsBytes("text"))));
  Bytes block(128, 7);
  // The zero has to come back as well, so Raw must return all 128 bytes and not the shortest form
  // of the number.
  block[0] = 0;
  EXPECT_EQ(key.Raw(RsaRaw(made.Public(), block)), block);
  EXPECT_THROW(RsaPrivateKey::FromPem("no key"), CryptoError);
}

TEST(Crypto, ASecretLeavesNoCopyBehind) {
  std::string typed = "hunter";
  // The view keeps the address and the length of six, so the old characters can still be examined
  // after Take has emptied the string.
  const std::string_view typedMemory = typed;
  Secret first = Secret::Take(typed);
  EXPECT_THAT(typedMemory, testing::Each('\0'));

  Secret second = std::move(first);
  // This view is read again after Clear, which therefore has to overwrite the characters where
  // they lie.
  const std::string_view memory = second.View();
  EXPECT_TRUE(first.IsEmpty());
  EXPECT_EQ(memory, "hunter");
  second.Clear();
  EXPECT_THAT(memory, testing::Each('\0'));
}

}  // namespace
}  // namespace runtime
