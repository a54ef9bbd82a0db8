#include "runtime/openssl_handles.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "runtime/tls_identity.h"

namespace runtime::openssl {

namespace {

constexpr const char* action = "load the trusted roots";

// True when the system has a folder of hashed certificates, where each root is read only when needed. The alternative
// is a single file, and parsing that takes 50 ms.
bool SystemHasHashedRoots() {
  if (std::getenv(X509_get_default_cert_file_env())) return false;
  std::error_code ignored;
  return std::ranges::any_of(std::filesystem::directory_iterator(X509_get_default_cert_dir(), ignored),
                             [](const auto& entry) { return entry.path().extension() == ".0"; });
}

// Parsed once for all stores.
const STACK_OF(X509) * BundledSystemRoots() {
  static const STACK_OF(X509)* const roots = [] {
    const TrustStore store(Check(X509_STORE_new(), action));
    Check(X509_STORE_set_default_paths(store.get()), action);
    return Check(X509_STORE_get1_all_certs(store.get()), action);
  }();
  return roots;
}

void AddSystemRoots(X509_STORE* store) {
  X509_LOOKUP* const folder = Check(X509_STORE_add_lookup(store, X509_LOOKUP_hash_dir()), action);
  Check(X509_LOOKUP_add_dir(folder, nullptr, X509_FILETYPE_DEFAULT), action);
  if (SystemHasHashedRoots()) return;
  const STACK_OF(X509)* const bundled = BundledSystemRoots();
  for (int i = 0; i < sk_X509_num(bundled); ++i) Check(X509_STORE_add_cert(store, sk_X509_value(bundled, i)), action);
}

}  // namespace

TrustStore MakeTrustStore(std::span<const Bytes> roots, SystemRoots system) {
  TrustStore store(Check(X509_STORE_new(), action));
  if (system == SystemRoots::With) AddSystemRoots(store.get());
  for (const Bytes& root : roots) {
    for (const Bytes& der : ReadCertificates(root)) {
      Check(X509_STORE_add_cert(store.get(), CertificateFromDer(der).get()), action);
    }
  }
  return store;
}

}  // namespace runtime::openssl
