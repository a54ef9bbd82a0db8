/*
 * Follows a signed release from digest and envelope text to the manifest bytes a verifier hands
 * back. AssetEnvelopeJson reads two text forms, legacy with base64 fields and plain with an inline
 * payload, into the same SignedAssetEnvelope. AssetManifestVerifier then checks the form, the hash
 * and the signature, and Open adds the rule of which key may sign which sequence. The signers use
 * the development keys, so envelopes are signed afresh in each test.
 */
#include <gmock/gmock.h>

#include "protocol/deployment.h"
#include "protocol/development_keys.h"
#include "release/release_signer.h"
#include "runtime/base64.h"
#include "runtime/text.h"
#include "support/await.h"
#include "support/content/refusals.h"

namespace orvessa {
namespace {

using support::Refusal;
using Cases = std::initializer_list<std::pair<std::string, std::string>>;

// Several checks share this text, so it does not tell which field was wrong.
constexpr const char* Rejected = "Release key, role or sequence rejected";

TEST(Sha256Digest, HasOneTextFormAndEndsOnce) {
  const std::string abc = "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad";
  // Feeding the input in two parts must give the same digest as abc in one piece.
  FastSha256 hash;
  hash.Append(AsBytes("a"));
  hash.Append(AsBytes("bc"));
  const Sha256Digest digest = hash.Finish();
  EXPECT_EQ(digest.Hex(), abc);
  EXPECT_TRUE(digest.Matches(abc));
  // The last text has the right length of 64 but ends in a byte outside ASCII, which is negative
  // where char is signed.
  for (const std::string& text :
       {ToUpper(abc), abc.substr(1), abc + "0", "g" + abc.substr(1), abc.substr(1) + "\xE1"}) {
    EXPECT_FALSE(IsHash(text) || digest.Matches(text)) << text;
  }
  // A finished hash cannot be finished again until Reset, which must also drop the earlier input:
  // the next digest equals that of no data.
  EXPECT_THROW(hash.Finish(), InvalidOperationError);
  hash.Reset();
  EXPECT_EQ(hash.Finish(), FastSha256::Hash({}));
}

TEST(AssetEnvelope, TheCanonicalTextIsFixed) {
  const SignedAssetEnvelope envelope{1, "A", "K", "a\t\"\\/я", "H", "M", "S", UINT64_MAX};
  const std::string text = R"({"schema_version":1,"algorithm":"A","key_id":"K","kind":"a\u0009\"\\/я",)"
                           R"("sequence":18446744073709551615,"manifest_sha256":"H","manifest_base64":"M",)"
                           R"("signature_base64":"S"})";
  EXPECT_EQ(AsText(AssetEnvelopeJson::EncodeLegacy(envelope)), text);
  EXPECT_EQ(AssetEnvelopeJson::Decode(AsBytes(text)), envelope);
}

TEST(AssetEnvelope, RefusesEveryOtherForm) {
  // The closing brace and the escaped quote lie inside a string, so a scan that ignored strings
  // would end the object too early. The space in front and the newline behind belong to the
  // payload and come back unchanged.
  const std::string payload = " {\"a\":\"}\\\"\"}\n", signature(768, 'a');
  const std::string legacy(AsText(AssetEnvelopeJson::EncodeLegacy({.sequence = 7})));
  const std::string plain =
      Concat(R"({"schema_version":2,"algorithm":"","key_id":"","kind":"","sequence":7,"payload":)", payload,
             R"(,"signature":")", signature, "\"}");
  const SignedAssetEnvelope decoded = AssetEnvelopeJson::Decode(AsBytes(plain));
  EXPECT_EQ(AsText(FromBase64(decoded.manifestBase64)), payload);
  // The plain form carries no hash; the decoder computes it from the payload bytes.
  EXPECT_EQ(decoded.manifestSha256, FastSha256::Hash(AsBytes(payload)).Hex());
  EXPECT_EQ(FromBase64(decoded.signatureBase64), Bytes(384, 0xAA));

  // The outer object counts as one level, so only depth - 1 arrays are added.
  const auto nested = [&](int depth) {
    return Replace(plain, payload,
                   Concat("{\"a\":", std::string(depth - 1, '['), "1", std::string(depth - 1, ']'), "}"));
  };
  // The escaped field name spells kind, so duplicates are found after unescaping. The schema
  // number 4294967297 is 2^32 + 1 and would turn into 1 if cut to 32 bits; 18446744073709551616 is
  // 2^64, one past the largest sequence. A signature of 1026 digits stands for 513 bytes.
  for (const auto& [text, refusal] : Cases{
           {"", "Release envelope exceeds limit"},
           {"{}", "Malformed release envelope JSON"},
           {legacy + "x", "Trailing release envelope"},
           {Replace(legacy, "{", R"({"\u006bind":"",)"), "Duplicate release envelope field"},
           {Replace(legacy, "{", R"({"comment":"",)"), "Unknown release envelope field"},
           {Replace(legacy, "{", R"({"payload":{},)"), "Incomplete release envelope"},
           {Replace(legacy, "signature_base64", "signature"), "Incomplete release envelope"},
           {Replace(legacy, ":1,", ":3,"), "Incomplete release envelope"},
           {Replace(legacy, ":1,", ":4294967297,"), "Invalid schema version"},
           {Replace(legacy, ":7", ":007"), "Invalid release unsigned integer"},
           {Replace(legacy, ":7", ":\"7\""), "Invalid release unsigned integer"},
           {Replace(legacy, ":7", ":1.5"), "Malformed release envelope JSON"},
           {Replace(legacy, ":7", ":18446744073709551616"), "Release number overflow"},
           {Replace(plain, "\"kind\"", "\"manifest_base64\""), "Invalid plain release envelope"},
           {Replace(plain, signature, signature + "a"), "Invalid plain release envelope"},
           {Replace(plain, signature, std::string(1026, 'a')), "Invalid plain release envelope"},
           {Replace(plain, signature, ToUpper(signature)), "Noncanonical signature hex"},
           {Replace(plain, payload, "[]"), "Plain payload must be an object"},
           {Replace(plain, payload, R"({"a":1,"a":2})"), "Duplicate game JSON field"},
           {R"({"payload":{"a":[)", "Truncated plain payload"},
           {nested(64), ""},
           {nested(65), "Plain payload nesting exceeds bound"},
       }) {
    EXPECT_EQ(Refusal([&] { AssetEnvelopeJson::Decode(AsBytes(text)); }), refusal) << text;
  }
  // No shorter piece of a valid envelope may pass or fail with another error type. Each piece has
  // its own buffer, without the rest of the text behind it.
  for (std::size_t length = 0; length < plain.size(); ++length) {
    const Bytes cut = ToBytes(plain.substr(0, length));
    EXPECT_THROW(AssetEnvelopeJson::Decode(cut), DataError) << length;
  }
}

// The verifier is built from current's public key, so current must stay declared before it.
struct VerifierTest : testing::Test {
  const ReleaseSigner current = ReleaseSigner::Development();
  const ReleaseSigner previous{RsaPrivateKey::FromPem(DevelopmentKeys::PreviousReleaseKey())};
  const AssetManifestVerifier verifier{current.PublicKey()};
};

TEST_F(VerifierTest, OnlyTheDeploymentsOwnKeySignsForPlayers) {
  const auto signedBy = [](std::string_view pem) { ReleaseSigner::Deployed(RsaPrivateKey::FromPem(pem)); };
  signedBy(DevelopmentKeys::CurrentReleaseKey());
  // Only the setting's name is fixed, not the wording around it.
  EXPECT_THAT(Refusal([&] { signedBy(DevelopmentKeys::PreviousReleaseKey()); }),
              testing::HasSubstr("CURRENT_RELEASE_KEY"));
}

// The maker and the verifier share this function, so only a literal message shows when it changes for both.
TEST_F(VerifierTest, TheSignedMessageHasItsLayout) {
  // The ID enters as 32 raw bytes, not as 64 characters. The sequence 0x0102 takes eight bytes,
  // lowest first, and the role is preceded by its length in four bytes, so role and payload cannot
  // run into each other.
  const std::string id(64, 'c');
  EXPECT_EQ(Hex(AssetManifestVerifier::SignedMessage(id, 0x0102, "ui", AsBytes("{}"))),
            Hex(AsBytes(Deployment::Current().signingDomain)) + "00" + id + "0201000000000000" + "02000000" + "7569" +
                "7b7d");
}

TEST_F(VerifierTest, ChecksFormBeforeSignature) {
  using Envelope = SignedAssetEnvelope;
  const Envelope good = current.Sign("hud", 5, AsBytes("m"));
  EXPECT_EQ(verifier.Verify(good, "hud", 5), ToBytes("m"));
  // A sequence of 4 would spoil the signature as well, but the message shows that the form is
  // checked first. In base64 the manifest m is bQ==, so the text without padding is noncanonical,
  // and bg== is n, which no longer fits the hash.
  support::ExpectRefusals<Envelope>(
      good, [&](auto& envelope) { verifier.Verify(envelope, "hud", 5); },
      {{[](auto& e) { e.sequence = 4; }, Rejected},
       {[](auto& e) { e.schemaVersion = 2; }, Rejected},
       {[](auto& e) { e.algorithm = "none"; }, Rejected},
       {[](auto& e) { e.manifestSha256 = ToUpper(e.manifestSha256); }, Rejected},
       {[](auto& e) { e.manifestBase64 = "bQ"; }, "Noncanonical release encoding"},
       {[](auto& e) { e.manifestBase64 = ""; }, "Invalid signed release payload/signature size"},
       {[](auto& e) { e.signatureBase64 = ToBase64(Bytes(511)); }, "Invalid signed release payload/signature size"},
       {[](auto& e) { e.signatureBase64 += "AAAA"; }, "Release data exceeds limit"},
       {[](auto& e) { e.manifestBase64 = "bg=="; }, "Signed release manifest hash differs"}});

  // The 5 passed to Verify is a minimum: 6 gets past it and fails only because 5 was signed. The
  // exchanged envelope has a matching hash for n but carries the signature made for m.
  Envelope raised = good, exchanged = current.Sign("hud", 5, AsBytes("n"));
  raised.sequence = 6;
  exchanged.signatureBase64 = good.signatureBase64;
  EXPECT_THROW(verifier.Verify(raised, "hud", 5), CryptoError);
  EXPECT_THROW(verifier.Verify(exchanged, "hud", 5), CryptoError);
  // A genuine signature does not help an unknown role, nor a sequence of 0 even when 0 is the
  // minimum asked for.
  EXPECT_EQ(Refusal([&] { verifier.Verify(current.Sign("banner", 1, AsBytes("m")), "banner", 1); }), Rejected);
  EXPECT_EQ(Refusal([&] { verifier.Verify(current.Sign("hud", 0, AsBytes("m")), "hud", 0); }), Rejected);
}

TEST_F(VerifierTest, EachKeySignsOnlyItsOwnEra) {
  const std::string retired = "Previous release key is retired for new publications";
  const std::string early = "Successor release precedes its key activation";
  // For game the previous key ends at 7 and the current one starts at 8. For world both are
  // accepted at low sequences, and the previous key stops after 4; for hud it is refused already
  // at 1.
  const struct {
    const ReleaseSigner& signer;
    const char* kind;
    std::uint64_t sequence;
    std::string refusal;
  } cases[] = {{current, "game", 7, early},     {current, "game", 8, ""},    {current, "models", 4, early},
               {current, "world", 1, ""},       {previous, "game", 7, ""},   {previous, "world", 4, ""},
               {previous, "world", 5, retired}, {previous, "audio", 1, ""},  {previous, "audio", 2, retired},
               {previous, "hud", 1, retired},   {previous, "ui", 0, retired}};
  for (const auto& [signer, kind, sequence, refusal] : cases) {
    EXPECT_EQ(Refusal([&] { verifier.Open(signer.LegacyEnvelope(kind, sequence, "m"), kind); }), refusal)
        << kind << sequence;
  }
  // An empty second argument takes the previous key out, so the world release at sequence 1 that
  // passed above is refused.
  const AssetManifestVerifier outsideTheRotation(current.PublicKey(), {});
  EXPECT_EQ(Refusal([&] { outsideTheRotation.Open(previous.LegacyEnvelope("world", 1, "m"), "world"); }), Rejected);
}

TEST_F(VerifierTest, PinsOnlyStrongKeys) {
  const std::string unsupported = "Unsupported pinned RSA release key";
  // A modulus needs 384 bytes with the top bit set: 383 bytes are too short, and a first byte of
  // 0x7F leaves only 3071 bits.
  support::ExpectRefusals<AssetReleaseKey>(
      current.PublicKey(), [](auto& key) { AssetManifestVerifier{key}; },
      {{[](auto& k) { k.keyId.pop_back(); }, "Invalid pinned release key"},
       {[](auto& k) { k.modulusBase64 = ToBase64(Bytes(384, 0xFF)); }, ""},
       {[](auto& k) { k.modulusBase64 = ToBase64(Bytes(383, 0xFF)); }, unsupported},
       {[](auto& k) { k.modulusBase64 = ToBase64(Bytes(384, 0x7F)); }, unsupported},
       {[](auto& k) { k.exponentBase64 = "Aw=="; }, unsupported}});
}

}  // namespace
}  // namespace orvessa
