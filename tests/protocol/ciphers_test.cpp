#include <gmock/gmock.h>

#include <numeric>

#include "protocol/credential_cipher.h"
#include "protocol/deployment.h"
#include "protocol/development_keys.h"
#include "protocol/game_packet_crypt.h"
#include "protocol/login_packet_crypt.h"
#include "runtime/base64.h"
#include "runtime/numbers.h"
#include "support/await.h"

namespace orvessa {
namespace {

using support::Thrown;

Bytes Counting(int size, Byte first = 0) {
  Bytes bytes(size);
  std::iota(bytes.begin(), bytes.end(), first);
  return bytes;
}

TEST(LoginCipher, IsThePublishedBlowfishWithLittleEndianWords) {
  // The published vector 0123456789ABCDEF, 1111111111111111 -> 61F9C3802281B096.
  const Bytes key{0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF};
  EXPECT_EQ(Hex(LoginPacketCrypt::Blowfish(Bytes(8, 0x11), key, true)), "80c3f96196b08122");
}

TEST(LoginCipher, PadsAndChecksWhatItCarries) {
  const Bytes key = Counting(16);
  LoginPacketCrypt crypt(key);
  EXPECT_EQ(Hex(crypt.Decrypt(crypt.Encrypt(AsBytes("abc")))), "6162630061626300");
  EXPECT_EQ(Hex(crypt.Decrypt(crypt.Encrypt(AsBytes("abcd")))), "61626364000000000000000061626364");

  const Bytes wrongSum = LoginPacketCrypt::Blowfish(Counting(8), key, true);
  EXPECT_EQ(Thrown([&] { crypt.Decrypt(wrongSum); }), "DataError: Login checksum mismatch");
  EXPECT_EQ(Thrown([&] { crypt.Decrypt(Counting(9)); }), "DataError: Blowfish block length");
  EXPECT_EQ(Thrown([&] { LoginPacketCrypt{Counting(15)}; }), "ArgumentError: Expected login key");
}

TEST(LoginCipher, UnrollsTheFirstPacketFromItsEnd) {
  Bytes rolled(LoginPacketCrypt::InitSize);
  WriteLittle<std::uint32_t>(rolled, 0, 77);
  WriteLittle<std::uint32_t>(rolled, 172, 0x0F);
  WriteLittle<std::uint32_t>(rolled, 176, 0x03);
  const Bytes plain =
      LoginPacketCrypt::DecodeInit(LoginPacketCrypt::Blowfish(rolled, Deployment::Current().loginStaticKey, true));
  EXPECT_EQ(ReadLittle<std::int32_t>(plain, 172), 0x0C);
  EXPECT_EQ(ReadLittle<std::int32_t>(plain, 168), 0x03 - 0x0C);
  EXPECT_EQ(ReadLittle<std::int32_t>(plain, 0), 77);

  Bytes decoded = LoginPacketCrypt::DecodeInit(LoginPacketCrypt::EncodeInit(Counting(176), 0xDEADBEEF));
  decoded.resize(176);
  EXPECT_EQ(decoded, Counting(176));
  EXPECT_EQ(Thrown([] { LoginPacketCrypt::DecodeInit(Bytes(192)); }), "DataError: Unexpected Init length");
}

TEST(GameCipher, AgreesWithTheByteByByteRuleAtEveryLength) {
  Bytes key = Counting(8, 200);
  GamePacketCrypt client(key, true), server(key, true);
  key.insert(key.end(), Deployment::Current().gameKeySuffix.begin(), Deployment::Current().gameKeySuffix.end());
  for (int size = 0; size < 70; ++size) {
    const Bytes plain = Counting(size, static_cast<Byte>(size * 37));
    Bytes expected = plain;
    for (int i = 0; i < size; ++i) expected[i] ^= key[i % 16] ^ (i > 0 ? expected[i - 1] : 0);
    WriteLittle<std::uint32_t>(key, 8, ReadLittle<std::uint32_t>(key, 8) + size);

    ASSERT_EQ(client.Encrypt(plain), expected) << size;
    ASSERT_EQ(server.Decrypt(expected), plain) << size;
    // The other direction has a key of its own.
    ASSERT_EQ(client.Decrypt(server.Encrypt(Counting(3))), Counting(3));
  }
  EXPECT_EQ(GamePacketCrypt(Counting(8), false).Encrypt(Counting(20)), Counting(20));
}

TEST(CredentialCipher, PutsLoginAndPasswordWhereTheServerLooks) {
  const RsaPrivateKey key = RsaPrivateKey::Generate(1024);
  const std::string login = std::string(50, 'A') + "Tail_of_14_ch!";
  const Bytes block = CredentialCipher::Encode(login, "PassWord", CredentialCipher::Scramble(key.Public().modulus));

  std::string expected(256, '\0');
  expected.replace(78, 50, 50, 'a').replace(206, 14, "tail_of_14_ch!").replace(220, 8, "PassWord");
  EXPECT_EQ(Hex(key.Raw(ByteSpan(block).first(128))) + Hex(key.Raw(ByteSpan(block).last(128))), Hex(AsBytes(expected)));

  const auto credentials = CredentialCipher::Decode(block, key);
  EXPECT_EQ(credentials.login, std::string(50, 'a') + "tail_of_14_ch!");
  EXPECT_EQ(credentials.password.View(), "PassWord");
}

TEST(CredentialCipher, UnscramblesInTheServersOrder) {
  Bytes scrambled(128), expected(128);
  scrambled[52] = 1;
  expected[116] = expected[13] = 1;
  scrambled[77] = 2;
  expected[13] ^= 2;
  expected[0] = 2;
  EXPECT_EQ(Hex(CredentialCipher::Unscramble(scrambled)), Hex(expected));
}

TEST(CredentialCipher, RefusesWhatTheBlockCannotHold) {
  const std::string length = "ArgumentError: Invalid credential length";
  const std::string ascii = "ArgumentError: Only ASCII credentials supported by this protocol slice";
  const std::string cases[][3] = {
      {"", "p", length},
      {std::string(65, 'a'), "p", length},
      {"a", std::string(17, 'p'), length},
      {"a ", "p", length},
      {"a", "p p", ascii},
      {"a", "пароль", ascii},
      {"a", "p", "DataError: RSA modulus length"},
  };
  for (const auto& c : cases) EXPECT_EQ(Thrown([&] { CredentialCipher::Encode(c[0], c[1], Bytes(127)); }), c[2]);
}

TEST(Deployment, PinsTheDevelopmentReleaseKeysThatTheBuildMade) {
  if (DevelopmentKeys::CurrentReleaseKey().empty()) GTEST_SKIP() << "This deployment has keys of its own";
  const Deployment& deployment = Deployment::Current();
  for (const auto& [pinned, pem] : {std::pair(deployment.currentReleaseKey, DevelopmentKeys::CurrentReleaseKey()),
                                    std::pair(deployment.previousReleaseKey, DevelopmentKeys::PreviousReleaseKey())}) {
    EXPECT_EQ(RsaPrivateKey::FromPem(pem).Public(),
              (RsaKey{FromBase64(pinned.modulusBase64), FromBase64(pinned.exponentBase64)}));
  }
}

}  // namespace
}  // namespace orvessa
