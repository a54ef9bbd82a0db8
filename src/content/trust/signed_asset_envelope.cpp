/*
 * Reads two envelope forms into one structure and writes the older of them. Decode accepts the
 * fields in any order and looks at the schema only when all are read. Schema 1 carries hash,
 * manifest and signature as text, while schema 2 carries the manifest as a plain JSON object and
 * the signature in hexadecimal. NormalisePlain rewrites the second into the first, so callers of
 * Decode see only schema 1. No signature is verified here, and a hash given in a schema 1 envelope
 * is not compared with its manifest.
 */
#include "content/trust/signed_asset_envelope.h"

#include <limits>

#include "content/profile_span.h"
#include "content/trust/game_release_json.h"
#include "content/trust/sha256_digest.h"
#include "runtime/base64.h"
#include "runtime/demand.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

constexpr JsonWording EnvelopeWording{
    .size = "Release envelope exceeds limit",
    .encoding = "Release envelope is not valid UTF-8",
    .malformed = "Malformed release envelope JSON",
    .duplicate = "Duplicate release envelope field",
    .cutString = "Truncated JSON string",
    .control = "Unescaped JSON control character",
    .cutEscape = "Truncated JSON escape",
    .badEscape = "Invalid JSON escape",
    .cutUnicode = "Truncated JSON Unicode escape",
    .badUnicode = "Invalid JSON Unicode escape",
    .surrogate = "Unpaired JSON surrogate",
    .badInteger = "Invalid release unsigned integer",
    .overflow = "Release number overflow",
};
constexpr int LegacySchema = 1, PlainSchema = 2;
// Ten field names are known. Schema 1 excludes "payload" and "signature", which leaves 8, and
// schema 2 excludes the three manifest and signature texts, which leaves 7. With the excluded
// names ruled out, the count alone proves that the rest are present.
constexpr int LegacyFields = 8, PlainFields = 7;
// Two digits make a byte, so signatures of 384 to 512 bytes are accepted.
constexpr std::size_t MinSignatureDigits = 768, MaxSignatureDigits = 1024;
constexpr std::string_view WhiteSpace = " \t\r\n";

// The length of the object at the start of `text`, by its brackets alone.
std::size_t ObjectLength(std::string_view text) {
  int depth = 0;
  bool inString = false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c == '"') {
      inString = !inString;
    } else if (inString) {
      // Steps over the escaped character, so that an escaped quote does not end the string.
      if (c == '\\') ++i;
    } else if (c == '{' || c == '[') {
      Demand(++depth <= StrictJsonReader::MaxDepth, "Plain payload nesting exceeds bound");
    } else if ((c == '}' || c == ']') && --depth == 0) {
      return i + 1;
    }
  }
  throw DataError("Truncated plain payload");
}

// Everything between the member's colon and the delimiter behind its value is signed, the white space too.
ByteSpan ReadPayload(StrictJsonReader& reader) {
  const std::string_view rest = reader.Rest();
  const std::size_t start = rest.find_first_not_of(WhiteSpace);
  Demand(start != rest.npos && rest[start] == '{', "Plain payload must be an object");
  const std::size_t end = start + ObjectLength(rest.substr(start));
  // For a member written as "payload": {"a":1} , the span holds 9 bytes: the object's 7 and a
  // space on each side. Trimming them would change the hash and break the signature. The span
  // points into the input and is valid only as long as that is.
  const ByteSpan payload = AsBytes(rest.substr(0, rest.find_first_not_of(WhiteSpace, end)));
  GameReleaseJson::ValidateDocument(payload);
  // The reader has not seen these bytes yet. It must be moved past exactly this span to find the
  // comma or closing brace next.
  reader.Advance(payload.size());
  return payload;
}

// Returns where the value belongs, or null for a name that Decode has to handle itself.
std::string* TextField(SignedAssetEnvelope& envelope, std::string_view name) {
  if (name == "algorithm") return &envelope.algorithm;
  if (name == "key_id") return &envelope.keyId;
  if (name == "kind") return &envelope.kind;
  if (name == "manifest_sha256") return &envelope.manifestSha256;
  if (name == "manifest_base64") return &envelope.manifestBase64;
  if (name == "signature_base64") return &envelope.signatureBase64;
  return nullptr;
}

void NormalisePlain(SignedAssetEnvelope& envelope, const FieldNames& seen, ByteSpan payload, std::string_view hex) {
  const bool mixed =
      seen.Contains("manifest_sha256") || seen.Contains("manifest_base64") || seen.Contains("signature_base64");
  Demand(seen.Count() == PlainFields && !mixed && hex.size() % 2 == 0 && hex.size() >= MinSignatureDigits &&
             hex.size() <= MaxSignatureDigits,
         "Invalid plain release envelope");
  Bytes signature(hex.size() / 2);
  Demand(ParseLowerHex(hex, signature), "Noncanonical signature hex");
  envelope.schemaVersion = LegacySchema;
  // The hash is computed from the payload bytes as they arrived, never from JSON written anew,
  // because another spacing or field order would give another hash.
  envelope.manifestSha256 = FastSha256::Hash(payload).Hex();
  envelope.manifestBase64 = ToBase64(payload);
  envelope.signatureBase64 = ToBase64(signature);
}

// The encoded text is hashed, so its escapes are fixed here and not left to a general JSON writer.
std::string Quote(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : text) {
    // The cast matters where char is signed: bytes of a UTF-8 sequence would be negative there,
    // compare below the space and be escaped as control characters.
    const Byte code = static_cast<Byte>(c);
    if (code < ' ') {
      quoted += "\\u00" + Hex({&code, 1});
    } else {
      if (c == '"' || c == '\\') quoted += '\\';
      quoted += c;
    }
  }
  return quoted + '"';
}

}  // namespace

SignedAssetEnvelope AssetEnvelopeJson::Decode(ByteSpan bytes) {
  const ProfileSpan span("crypto", "decode envelope", std::ssize(bytes));
  StrictJsonReader reader(bytes, false, MaxEnvelopeBytes, EnvelopeWording);
  SignedAssetEnvelope envelope;
  FieldNames seen;
  ByteSpan payload;
  std::string signature;
  reader.Expect('{');
  // The body runs before any test for the end, so an empty object is refused for its missing field
  // name, and so is a comma before the closing brace.
  do {
    const std::string name = reader.Field(seen);
    if (std::string* text = TextField(envelope, name)) {
      *text = reader.String();
    } else if (name == "schema_version") {
      const std::uint64_t schema = reader.Unsigned();
      // Checked before the cast, since 4294967298 would otherwise be cut to 2 and pass as the
      // plain schema.
      Demand(schema <= std::numeric_limits<int>::max(), "Invalid schema version");
      envelope.schemaVersion = static_cast<int>(schema);
    } else if (name == "sequence") {
      envelope.sequence = reader.Unsigned();
    } else if (name == "payload") {
      payload = ReadPayload(reader);
    } else {
      Demand(name == "signature", "Unknown release envelope field");
      signature = reader.String();
    }
  } while (reader.Take(','));
  reader.Expect('}');
  Demand(reader.End(), "Trailing release envelope");

  // Decided only after the loop, as "schema_version" may be the last field.
  if (envelope.schemaVersion == PlainSchema) {
    NormalisePlain(envelope, seen, payload, signature);
  } else {
    Demand(envelope.schemaVersion == LegacySchema && seen.Count() == LegacyFields && !seen.Contains("payload") &&
               !seen.Contains("signature"),
           "Incomplete release envelope");
  }
  return envelope;
}

// Field order and spacing are fixed, so equal values always give equal bytes. The schema is
// written as 1 whatever the structure holds, so this expects an envelope in the form that Decode
// returns.
Bytes AssetEnvelopeJson::EncodeLegacy(const SignedAssetEnvelope& envelope) {
  const std::string text =
      Concat(R"({"schema_version":1,"algorithm":)", Quote(envelope.algorithm), R"(,"key_id":)", Quote(envelope.keyId),
             R"(,"kind":)", Quote(envelope.kind), R"(,"sequence":)", std::to_string(envelope.sequence),
             R"(,"manifest_sha256":)", Quote(envelope.manifestSha256), R"(,"manifest_base64":)",
             Quote(envelope.manifestBase64), R"(,"signature_base64":)", Quote(envelope.signatureBase64), "}");
  return Bytes(text.begin(), text.end());
}

}  // namespace orvessa
