#include "runtime/openssl_handles.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "runtime/tls_identity.h"

namespace runtime::openssl {

namespace {

// In such a folder a root is read when it is needed. The alternative is one file, and parsing that takes 50 ms.
bool SystemHasHashedRoots() {
  if (std::getenv(X509_get_default_cert_file_env())) return false;
  std::error_code ignored;
  return std::ranges::any_of(std::filesystem::directory_iterator(X509_get_default_cert_dir(), ignored),
                             [](const auto& entry) { return entry.path().extension() == ".0"; });
}

}  // namespace

TrustStore MakeTrustStore(std::span<const Bytes> roots, SystemRoots system) {
  const char* const action = "load the trusted roots";
  TrustStore store(Check(X509_STORE_new(), action));
  if (system == SystemRoots::With && SystemHasHashedRoots()) {
    X509_LOOKUP* const lookup = Check(X509_STORE_add_lookup(store.get(), X509_LOOKUP_hash_dir()), action);
    Check(X509_LOOKUP_add_dir(lookup, nullptr, X509_FILETYPE_DEFAULT), action);
  } else if (system == SystemRoots::With) {
    Check(X509_STORE_set_default_paths(store.get()), action);
  }
  for (const Bytes& root : roots) {
    for (const Bytes& der : ReadCertificates(root)) {
      Check(X509_STORE_add_cert(store.get(), CertificateFromDer(der).get()), action);
    }
  }
  return store;
}

}  // namespace runtime::openssl
