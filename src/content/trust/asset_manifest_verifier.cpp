/*
 * Checks that a release envelope was signed with a pinned RSA key and returns the manifest inside
 * it. Open decodes the envelope and passes it to Verify, which first settles which key may sign
 * that kind and sequence, then checks the fields, the manifest's hash and the signature. An
 * envelope of the previous key goes to a nested verifier, which repeats the checks with its own
 * key.
 */
#include "content/trust/asset_manifest_verifier.h"

#include <algorithm>

#include "content/profile_span.h"
#include "content/trust/release_names.h"
#include "protocol/deployment.h"
#include "runtime/base64.h"
#include "runtime/demand.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

// In bits, 3072 to 4096.
constexpr std::size_t MinModulusBytes = 384, MaxModulusBytes = 512;
constexpr Byte Exponent[] = {1, 0, 1};

struct KeyChange {
  std::string_view kind;
  std::uint64_t sequence;  // the first one that the previous key must not sign
  bool exclusive;          // the current key must not sign any before it
};
// For "game", the previous key is good for 1 to 7 and the current key from 8. For "world", the
// previous key is good for 1 to 4, but the current key may sign those as well.
constexpr KeyChange KeyChanges[] = {{"game", 8, true},     {"models", 5, true}, {"world", 5, false},
                                    {"texture", 2, false}, {"ui", 2, false},    {"catalog", 2, false},
                                    {"audio", 2, false}};

const KeyChange* KeyChangeOf(std::string_view kind) {
  const auto found = std::ranges::find(KeyChanges, kind, &KeyChange::kind);
  return found == std::end(KeyChanges) ? nullptr : found;
}

}  // namespace

EquipmentReleaseKeyRotation EquipmentReleaseKeyRotation::Deployed() {
  const auto pinned = [](const DeployedReleaseKey& key) {
    return AssetReleaseKey{key.id, key.modulusBase64, key.exponentBase64};
  };
  return {pinned(Deployment::Current().currentReleaseKey), pinned(Deployment::Current().previousReleaseKey)};
}

// A kind without a row in the table gives false, so the previous key can sign nothing of that
// kind.
bool EquipmentReleaseKeyRotation::Historical(std::string_view kind, std::uint64_t sequence) {
  const KeyChange* change = KeyChangeOf(kind);
  return change && sequence != 0 && sequence < change->sequence;
}

// Zero means that the current key has no lower bound, either because the two keys may overlap or
// because the kind has no row.
std::uint64_t EquipmentReleaseKeyRotation::FirstOfCurrentKey(std::string_view kind) {
  const KeyChange* change = KeyChangeOf(kind);
  return change && change->exclusive ? change->sequence : 0;
}

AssetManifestVerifier::AssetManifestVerifier(const AssetReleaseKey& pinnedKey,
                                             const EquipmentReleaseKeyRotation& rotation)
    : keyId(pinnedKey.keyId) {
  Demand(IsHash(keyId), "Invalid pinned release key");
  key.modulus = CanonicalBase64(pinnedKey.modulusBase64, MaxModulusBytes);
  key.exponent = CanonicalBase64(pinnedKey.exponentBase64, std::size(Exponent));
  // The high bit of the first byte must be set, so a modulus padded with leading zeros cannot pass
  // as a longer one.
  Demand(key.modulus.size() >= MinModulusBytes && (key.modulus[0] & 0x80) && std::ranges::equal(key.exponent, Exponent),
         "Unsupported pinned RSA release key");
  // Only the rotation's current key, matched by id and modulus, brings a previous key with it;
  // another pinned key accepts just itself. The ids must differ because Verify tests the previous
  // one first and would otherwise never reach the current key.
  if (keyId == rotation.current.keyId && pinnedKey.modulusBase64 == rotation.current.modulusBase64 &&
      rotation.previous.keyId != keyId) {
    previous = std::make_shared<const AssetManifestVerifier>(rotation.previous, EquipmentReleaseKeyRotation{});
  }
}

Bytes AssetManifestVerifier::Verify(const SignedAssetEnvelope& envelope, std::string_view expectedKind,
                                    std::uint64_t minimumSequence) const {
  if (previous && envelope.keyId == previous->keyId) {
    Demand(EquipmentReleaseKeyRotation::Historical(expectedKind, envelope.sequence),
           "Previous release key is retired for new publications");
    return previous->Verify(envelope, expectedKind, minimumSequence);
  }
  if (previous && envelope.keyId == keyId) {
    Demand(envelope.sequence >= EquipmentReleaseKeyRotation::FirstOfCurrentKey(expectedKind),
           "Successor release precedes its key activation");
  }
  const std::int64_t started = LoadProfiler::Timestamp();
  // The field checks come before the decoding and the RSA work. A sequence equal to the minimum
  // passes, and zero is refused even when the minimum is zero.
  Demand(envelope.schemaVersion == 1 && envelope.algorithm == Algorithm && envelope.keyId == keyId &&
             envelope.kind == expectedKind && (IsStoredReleaseKind(expectedKind) || expectedKind == ArchiveIndexKind) &&
             envelope.sequence != 0 && envelope.sequence >= minimumSequence && IsHash(envelope.manifestSha256),
         "Release key, role or sequence rejected");

  Bytes manifest = CanonicalBase64(envelope.manifestBase64, MaxManifestBytes);
  const Bytes signature = CanonicalBase64(envelope.signatureBase64, key.modulus.size());
  Demand(!manifest.empty() && signature.size() == key.modulus.size(), "Invalid signed release payload/signature size");
  // The signature covers the manifest itself and not this hash field, so the field has to be
  // compared separately.
  Demand(FastSha256::Hash(manifest).Matches(envelope.manifestSha256), "Signed release manifest hash differs");
  // The message is rebuilt with the expected kind and sequence, so a signature made for one kind
  // or sequence does not fit another.
  if (!VerifyPss(key, SignedMessage(keyId, envelope.sequence, expectedKind, manifest), signature)) {
    throw CryptoError("Asset release signature rejected");
  }
  LoadProfiler::SpanSince("crypto", Concat("verify ", expectedKind), started, std::ssize(manifest), -1);
  return manifest;
}

AcceptedAssetRelease AssetManifestVerifier::Open(ByteSpan bytes, std::string_view expectedKind,
                                                 std::uint64_t minimumSequence) const {
  const SignedAssetEnvelope envelope = AssetEnvelopeJson::Decode(bytes);
  return {envelope, Verify(envelope, expectedKind, minimumSequence)};
}

// Joins the domain, a zero byte, the 32 bytes of the key id, the sequence, the length of the kind,
// the kind and the manifest. The signer must produce the same bytes, so any change of order or
// width invalidates existing signatures.
Bytes AssetManifestVerifier::SignedMessage(std::string_view keyId, std::uint64_t sequence, std::string_view kind,
                                           ByteSpan manifest) {
  const ByteSpan domain = AsBytes(Deployment::Current().signingDomain);
  const Byte domainEnd[] = {0};
  const Hash256 id = Sha256Digest::TryParse(keyId).value().bytes;
  Byte numbers[sizeof(std::uint64_t) + sizeof(std::int32_t)];
  WriteLittle<std::uint64_t>(numbers, 0, sequence);
  // The length fixes where the kind ends and the manifest begins: "ui" followed by "x" would
  // otherwise read the same as "uix". For "ui" these four bytes are 2, 0, 0, 0.
  WriteLittle<std::int32_t>(numbers, sizeof(std::uint64_t), static_cast<std::int32_t>(kind.size()));

  Bytes message;
  for (const ByteSpan piece : {domain, ByteSpan(domainEnd), ByteSpan(id), ByteSpan(numbers), AsBytes(kind), manifest}) {
    message.insert(message.end(), piece.begin(), piece.end());
  }
  return message;
}

Bytes AssetManifestVerifier::CanonicalBase64(std::string_view text, std::size_t limit) {
  constexpr const char* noncanonical = "Noncanonical release encoding";
  // Bounds the text before anything is decoded. A limit of 512 bytes allows 4 * (514 / 3) = 684
  // characters.
  Demand(text.size() <= 4 * ((limit + 2) / 3), "Release data exceeds limit");
  Bytes bytes;
  try {
    bytes = FromBase64(text);
  } catch (const FormatError&) {
    throw FormatError(noncanonical, std::current_exception());
  }
  // Still needed after the first bound: 684 characters can hold 513 bytes, one more than a limit
  // of 512.
  Demand(bytes.size() <= limit, noncanonical);
  return bytes;
}

}  // namespace orvessa
