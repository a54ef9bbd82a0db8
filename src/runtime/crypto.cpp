/*
 * Wraps OpenSSL for hashing, RSA, Blowfish and the wiping of secrets. Library objects sit in
 * handles that free them on each way out, and the State structs keep OpenSSL's types out of the
 * header. Public RSA keys travel as big-endian bytes and become library objects for each call,
 * while a private key stays inside one shared object. Signing and verifying go through the same
 * PssContext, so their settings cannot drift apart.
 */
#include "runtime/crypto.h"

#include <openssl/blowfish.h>
#include <openssl/core_names.h>
#include <openssl/hmac.h>
#include <openssl/param_build.h>
#include <openssl/rsa.h>

#include "runtime/openssl_handles.h"

namespace runtime {

using openssl::Check;
using openssl::Handle;

namespace {

constexpr int saltSize = 32;
// BF_set_key ignores what lies beyond 72 bytes, so a longer key would act like its own beginning.
constexpr std::size_t longestBlowfishKey = 72;

using Number = Handle<BIGNUM, BN_clear_free>;
using Digest = Handle<EVP_MD_CTX, EVP_MD_CTX_free>;
using KeyContext = Handle<EVP_PKEY_CTX, EVP_PKEY_CTX_free>;

// Fetched once: looking it up costs more than hashing a short message.
const EVP_MD* Sha256Method() {
  static const EVP_MD* const method = Check(EVP_MD_fetch(nullptr, "SHA256", nullptr), "find SHA-256");
  return method;
}

Number ToNumber(ByteSpan bytes) {
  return Number(Check(BN_bin2bn(bytes.data(), static_cast<int>(bytes.size()), nullptr), "read a number"));
}

// Pads with zeros in front: the number 5 in size 4 becomes 00 00 00 05. The number must fit;
// callers pass its own length or that of a modulus it is below.
Bytes ToBigEndian(const Number& number, int size) {
  Bytes bytes(size);
  BN_bn2binpad(number.get(), bytes.data(), size);
  return bytes;
}

Bytes PartOf(const openssl::Key& key, const char* name) {
  // Null asks OpenSSL to allocate the number, which the handle below then owns.
  BIGNUM* part = nullptr;
  Check(EVP_PKEY_get_bn_param(key.get(), name, &part), "read the RSA key");
  const Number number(part);
  return ToBigEndian(number, BN_num_bytes(part));
}

KeyContext NewRsaContext() { return KeyContext(Check(EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr), "use RSA")); }

openssl::Key ToKey(const RsaKey& key) {
  const char* const action = "use the RSA key";
  const Number modulus = ToNumber(key.modulus), exponent = ToNumber(key.exponent);
  // With an exponent of 1 anybody could sign.
  Check(BN_is_odd(exponent.get()) && !BN_is_one(exponent.get()), action);
  const Handle<OSSL_PARAM_BLD, OSSL_PARAM_BLD_free> builder(Check(OSSL_PARAM_BLD_new(), action));
  // The builder keeps only pointers to the numbers until OSSL_PARAM_BLD_to_param copies them, so
  // both must live until then.
  Check(OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_N, modulus.get()), action);
  Check(OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_E, exponent.get()), action);
  const Handle<OSSL_PARAM, OSSL_PARAM_free> parts(Check(OSSL_PARAM_BLD_to_param(builder.get()), action));
  const KeyContext context = NewRsaContext();
  EVP_PKEY* made = nullptr;
  Check(EVP_PKEY_fromdata_init(context.get()), action);
  Check(EVP_PKEY_fromdata(context.get(), &made, EVP_PKEY_PUBLIC_KEY, parts.get()), action);
  return openssl::Key(made);
}

// `begin` is the library's function to begin signing or verifying.
KeyContext PssContext(const openssl::Key& key, int (*begin)(EVP_PKEY_CTX*)) {
  const char* const action = "set up the signature";
  KeyContext context(Check(EVP_PKEY_CTX_new(key.get(), nullptr), action));
  // This comes first, because the settings below are accepted only for an operation that has
  // begun. The padding comes before the salt length, which OpenSSL takes only for PSS.
  Check(begin(context.get()), action);
  Check(EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PSS_PADDING), action);
  Check(EVP_PKEY_CTX_set_signature_md(context.get(), Sha256Method()), action);
  Check(EVP_PKEY_CTX_set_rsa_mgf1_md(context.get(), Sha256Method()), action);
  // Fixed for verifying too, so a signature with a salt of another length is refused.
  Check(EVP_PKEY_CTX_set_rsa_pss_saltlen(context.get(), saltSize), action);
  return context;
}

}  // namespace

struct Sha256::State {
  Digest digest{Check(EVP_MD_CTX_new(), "hash")};
  void Begin() { Check(EVP_DigestInit_ex(digest.get(), Sha256Method(), nullptr), "hash"); }
};

Sha256::Sha256() : state(std::make_unique<State>()) { state->Begin(); }
// A moved-from object has no state: it may only be destroyed or assigned to. These members are
// defined here because unique_ptr must see the whole State to delete it.
Sha256::Sha256(Sha256&&) noexcept = default;
Sha256& Sha256::operator=(Sha256&&) noexcept = default;
Sha256::~Sha256() = default;

void Sha256::Add(ByteSpan bytes) { Check(EVP_DigestUpdate(state->digest.get(), bytes.data(), bytes.size()), "hash"); }

Hash256 Sha256::Finish() {
  Hash256 hash;
  Check(EVP_DigestFinal_ex(state->digest.get(), hash.data(), nullptr), "hash");
  // A finished context takes no more data until it is begun again.
  state->Begin();
  return hash;
}

Hash256 Sha256::Of(ByteSpan bytes) {
  Hash256 hash;
  Check(EVP_Digest(bytes.data(), bytes.size(), hash.data(), nullptr, Sha256Method(), nullptr), "hash");
  return hash;
}

Hash256 HmacSha256(ByteSpan key, ByteSpan data) {
  Hash256 hash;
  const void* const keyBytes = key.empty() ? static_cast<const void*>("") : key.data();  // null would mean "no key"
  Check(HMAC(Sha256Method(), keyBytes, static_cast<int>(key.size()), data.data(), data.size(), hash.data(), nullptr),
        "authenticate");
  return hash;
}

// An ordinary comparison stops at the first difference, and its time would tell how many leading
// bytes were right.
bool EqualSecretly(ByteSpan a, ByteSpan b) {
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

bool VerifyPss(const RsaKey& key, ByteSpan message, ByteSpan signature) {
  try {
    const openssl::Key publicKey = ToKey(key);
    // An RSA signature is as long as the modulus: 256 bytes for a key of 2048 bits.
    if (std::ssize(signature) != EVP_PKEY_get_size(publicKey.get())) return false;
    const Hash256 hash = Sha256::Of(message);
    const KeyContext context = PssContext(publicKey, EVP_PKEY_verify_init);
    Check(EVP_PKEY_verify(context.get(), signature.data(), signature.size(), hash.data(), hash.size()), "verify");
    return true;
  } catch (const CryptoError&) {
    // An unusable key counts as a failed check. Other exceptions, such as std::bad_alloc, pass
    // through.
    return false;
  }
}

// With modulus 33 and exponent 3, block 4 gives 64 mod 33 = 31. Block 37 gives 31 too, so only a
// block below the modulus can be recovered by RsaPrivateKey::Raw.
Bytes RsaRaw(const RsaKey& key, ByteSpan block) {
  const char* const action = "apply the RSA key";
  const Number modulus = ToNumber(key.modulus), result(Check(BN_new(), action));
  const Handle<BN_CTX, BN_CTX_free> context(Check(BN_CTX_new(), action));
  Check(!BN_is_zero(modulus.get()), action);
  Check(BN_mod_exp(result.get(), ToNumber(block).get(), ToNumber(key.exponent).get(), modulus.get(), context.get()),
        action);
  return ToBigEndian(result, BN_num_bytes(modulus.get()));
}

// Copies of an RsaPrivateKey share one of these as const.
struct RsaPrivateKey::State {
  openssl::Key key;
};

RsaPrivateKey RsaPrivateKey::Generate(int bits, unsigned exponent) {
  const char* const action = "make an RSA key";
  const KeyContext context = NewRsaContext();
  const Number publicExponent(Check(BN_new(), action));
  Check(BN_set_word(publicExponent.get(), exponent), action);
  Check(EVP_PKEY_keygen_init(context.get()), action);
  Check(EVP_PKEY_CTX_set_rsa_keygen_bits(context.get(), bits), action);
  // The set1 call copies the number, so publicExponent is still freed here.
  Check(EVP_PKEY_CTX_set1_rsa_keygen_pubexp(context.get(), publicExponent.get()), action);
  EVP_PKEY* made = nullptr;
  Check(EVP_PKEY_generate(context.get(), &made), action);
  return RsaPrivateKey(std::make_shared<State>(openssl::Key(made)));
}

RsaPrivateKey RsaPrivateKey::FromPem(std::string_view pem) {
  openssl::Key key = openssl::KeyFromPem(pem);
  // Checked once here, so that the other methods can count on an RSA key.
  if (!EVP_PKEY_is_a(key.get(), "RSA")) throw CryptoError("The key is no RSA key");
  return RsaPrivateKey(std::make_shared<State>(std::move(key)));
}

std::string RsaPrivateKey::ToPem() const { return openssl::KeyToPem(state->key.get()); }

RsaKey RsaPrivateKey::Public() const {
  return {PartOf(state->key, OSSL_PKEY_PARAM_RSA_N), PartOf(state->key, OSSL_PKEY_PARAM_RSA_E)};
}

// The salt is random, so signing the same message twice gives different bytes. Compare through
// VerifyPss, not by content.
Bytes RsaPrivateKey::SignPss(ByteSpan message) const {
  const Hash256 hash = Sha256::Of(message);
  std::size_t size = EVP_PKEY_get_size(state->key.get());
  Bytes signature(size);
  const KeyContext context = PssContext(state->key, EVP_PKEY_sign_init);
  Check(EVP_PKEY_sign(context.get(), signature.data(), &size, hash.data(), hash.size()), "sign");
  return signature;
}

// Decrypting without padding is the bare private-key operation. The block, read as a number, must
// be below the modulus. The result has the full length of the modulus, so a block of 3 bytes
// passed through RsaRaw with a 2048-bit key comes back with 253 zeros in front.
Bytes RsaPrivateKey::Raw(ByteSpan block) const {
  const char* const action = "apply the private RSA key";
  const KeyContext context(Check(EVP_PKEY_CTX_new(state->key.get(), nullptr), action));
  Check(EVP_PKEY_decrypt_init(context.get()), action);
  Check(EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_NO_PADDING), action);
  std::size_t size = EVP_PKEY_get_size(state->key.get());
  Bytes plain(size);
  Check(EVP_PKEY_decrypt(context.get(), plain.data(), &size, block.data(), block.size()), action);
  return plain;
}

// The direct functions, since the general interface has this cipher only in a provider that may be missing.
struct Blowfish::State {
  BF_KEY key;
  // The key schedule is as secret as the key it was made from.
  ~State() { OPENSSL_cleanse(&key, sizeof key); }
};

Blowfish::Blowfish(ByteSpan key) : state(std::make_unique<State>()) {
  // An empty key is refused because BF_set_key goes round the key's bytes and needs at least one.
  if (key.empty() || key.size() > longestBlowfishKey) throw ArgumentError("A Blowfish key has 1 to 72 bytes", "key");
  BF_set_key(&state->key, static_cast<int>(key.size()), key.data());
}

Blowfish::Blowfish(Blowfish&&) noexcept = default;
Blowfish& Blowfish::operator=(Blowfish&&) noexcept = default;
Blowfish::~Blowfish() = default;

// Works in place on a single block, without chaining: equal blocks give equal results under one
// key.
void Blowfish::Encrypt(std::span<Byte, 8> block) const {
  BF_ecb_encrypt(block.data(), block.data(), &state->key, BF_ENCRYPT);
}

void Blowfish::Decrypt(std::span<Byte, 8> block) const {
  BF_ecb_encrypt(block.data(), block.data(), &state->key, BF_DECRYPT);
}

void Wipe(std::span<Byte> bytes) {
  if (!bytes.empty()) OPENSSL_cleanse(bytes.data(), bytes.size());
}

void Wipe(std::string& text) {
  // Reaches what a longer, earlier content left behind: a text cut from 20 to 5 characters still
  // has the rest in its buffer. Growing to the capacity does not reallocate.
  text.resize(text.capacity());
  OPENSSL_cleanse(text.data(), text.size());
  text.clear();
}

Secret Secret::Take(std::string& text) {
  Secret secret(text);
  Wipe(text);
  return secret;
}

Secret& Secret::operator=(Secret&& other) noexcept {
  // After the swap `taken` holds the old secret and wipes it when it is destroyed. Moving the
  // bytes directly would free the old ones unwiped. Assigning an object to itself keeps its
  // content.
  Secret taken(std::move(other));
  bytes.swap(taken.bytes);
  return *this;
}

void Secret::Clear() {
  // Must come before clear, after which the span would be empty.
  Wipe(bytes);
  bytes.clear();
}

}  // namespace runtime
