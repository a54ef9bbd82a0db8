#pragma once

#include <openssl/bio.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509.h>

#include <memory>
#include <string>

#include "runtime/bytes.h"
#include "runtime/errors.h"

// Only for the .cpp files that wrap OpenSSL.
namespace runtime::openssl {

// Workers may still use the library while the program ends, so it must not clean up behind them.
inline const int started = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);

template <auto Free>
struct Deleter {
  void operator()(auto* object) const { Free(object); }
};
template <class T, auto Free>
using Handle = std::unique_ptr<T, Deleter<Free>>;

using Bio = Handle<BIO, BIO_free>;
using Key = Handle<EVP_PKEY, EVP_PKEY_free>;
using Certificate = Handle<X509, X509_free>;

[[noreturn]] inline void Fail(const char* action) {
  const char* const reason = ERR_reason_error_string(ERR_peek_last_error());
  ERR_clear_error();  // errors left in the thread's queue would be blamed on a later call
  throw CryptoError(std::string("Cannot ") + action + (reason ? std::string(": ") + reason : ""));
}

// Passes on a pointer that is not null or a result above zero; else throws a CryptoError.
template <class R>
R Check(R result, const char* action) {
  if constexpr (std::is_pointer_v<R>) {
    if (result) return result;
  } else {
    if (result > 0) return result;
  }
  Fail(action);
}

inline Bio Reading(ByteSpan bytes) {
  return Bio(Check(BIO_new_mem_buf(bytes.data(), static_cast<int>(bytes.size())), "read an empty text"));
}

// The text that `write(BIO*)` writes.
std::string Written(auto write) {
  const Bio bio(Check(BIO_new(BIO_s_mem()), "write"));
  Check(write(bio.get()), "write");
  char* text = nullptr;
  const long size = BIO_get_mem_data(bio.get(), &text);
  return std::string(text, size);
}

inline Key KeyFromPem(std::string_view pem) {
  char noPassword[] = "";  // without one the library would ask at the terminal
  return Key(Check(PEM_read_bio_PrivateKey(Reading(AsBytes(pem)).get(), nullptr, nullptr, noPassword), "read the key"));
}

inline std::string KeyToPem(EVP_PKEY* key) {
  return Written([&](BIO* bio) { return PEM_write_bio_PrivateKey(bio, key, nullptr, nullptr, 0, nullptr, nullptr); });
}

inline Key KeyFromDer(ByteSpan der) {
  return Key(Check(d2i_PrivateKey_bio(Reading(der).get(), nullptr), "read the key"));
}

inline Certificate CertificateFromDer(ByteSpan der) {
  return Certificate(Check(d2i_X509_bio(Reading(der).get(), nullptr), "read the certificate"));
}

using TrustStore = Handle<X509_STORE, X509_STORE_free>;
enum class SystemRoots { Without, With };
// Each of the roots is DER or PEM.
TrustStore MakeTrustStore(std::span<const Bytes> roots, SystemRoots system);

}  // namespace runtime::openssl
