/*
 * Wraps a manifest in an envelope signed with an RSA key and writes that envelope in either of two
 * file forms. The key's public half and id are settled once, in the constructor. Both forms pass
 * through Sign, so they share its size limit and its signed message.
 */
#include "release/release_signer.h"

#include "protocol/development_keys.h"
#include "runtime/base64.h"
#include "runtime/demand.h"
#include "runtime/json.h"
#include "runtime/text_numbers.h"

namespace orvessa {

ReleaseSigner::ReleaseSigner(RsaPrivateKey privateKey) : key(std::move(privateKey)) {
  // Read from the member, because the parameter has already been moved from.
  const RsaKey numbers = key.Public();
  publicKey = {FastSha256::Hash(numbers.modulus).Hex(), ToBase64(numbers.modulus), ToBase64(numbers.exponent)};
  const auto deployed = EquipmentReleaseKeyRotation::Deployed();
  // The match is by modulus alone. A key that matches neither entry keeps the hash of its modulus
  // as its id.
  for (const AssetReleaseKey& named : {deployed.current, deployed.previous}) {
    if (named.modulusBase64 == publicKey.modulusBase64) publicKey.keyId = named.keyId;
  }
}

ReleaseSigner ReleaseSigner::Deployed(RsaPrivateKey key) {
  ReleaseSigner signer(std::move(key));
  // The previous key gets its deployed id in the constructor, yet it is refused here: only the
  // current one passes.
  Demand(signer.publicKey.modulusBase64 == EquipmentReleaseKeyRotation::Deployed().current.modulusBase64,
         "Clients would refuse this release: the key is not the private half of the deployment's CURRENT_RELEASE_KEY. "
         "After a change of the deployment, build make_release again.");
  return signer;
}

ReleaseSigner ReleaseSigner::Development() {
  const std::string_view pem = DevelopmentKeys::CurrentReleaseKey();
  if (pem.empty())
    throw InvalidOperationError("The deployment has a release key of its own: name its private half with --key");
  return ReleaseSigner(RsaPrivateKey::FromPem(pem));
}

SignedAssetEnvelope ReleaseSigner::Sign(std::string_view kind, std::uint64_t sequence, ByteSpan manifest) const {
  Demand(std::ssize(manifest) <= AssetManifestVerifier::MaxManifestBytes, Concat("The manifest is too large: ", kind));
  // The signature covers key id, sequence and kind besides the manifest, so an envelope cannot be
  // relabelled without signing again.
  const Bytes signature = key.SignPss(AssetManifestVerifier::SignedMessage(publicKey.keyId, sequence, kind, manifest));
  return {.schemaVersion = 1,
          .algorithm = std::string(AssetManifestVerifier::Algorithm),
          .keyId = publicKey.keyId,
          .kind = std::string(kind),
          .manifestSha256 = FastSha256::Hash(manifest).Hex(),
          .manifestBase64 = ToBase64(manifest),
          .signatureBase64 = ToBase64(signature),
          .sequence = sequence};
}

Bytes ReleaseSigner::LegacyEnvelope(std::string_view kind, std::uint64_t sequence, std::string_view manifest) const {
  return AssetEnvelopeJson::EncodeLegacy(Sign(kind, sequence, AsBytes(manifest)));
}

Bytes ReleaseSigner::PlainEnvelope(std::string_view kind, std::uint64_t sequence, std::string_view manifest) const {
  // The manifest goes in as raw text, so it must be a JSON value itself, and its bytes must stay
  // exactly those that were signed. Only the signature is recoded, from Base64 to hex.
  const SignedAssetEnvelope envelope = Sign(kind, sequence, AsBytes(manifest));
  return ToBytes(Concat(R"({"schema_version":2,"algorithm":)", JsonQuote(envelope.algorithm), R"(,"key_id":)",
                        JsonQuote(envelope.keyId), R"(,"kind":)", JsonQuote(kind), R"(,"sequence":)", sequence,
                        R"(,"payload":)", manifest, R"(,"signature":")", Hex(FromBase64(envelope.signatureBase64)),
                        "\"}"));
}

}  // namespace orvessa
