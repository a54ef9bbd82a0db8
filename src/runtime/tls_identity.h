#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "runtime/bytes.h"

namespace runtime {

// A certificate with its private key, for the servers of the sandbox and of tests. Making one takes a millisecond.
//
//   TlsIdentity root = TlsIdentity::MakeRoot();
//   Listener listener(root.Issue({"localhost", "127.0.0.1"}));
//   ConnectTls("127.0.0.1", listener.Port(), {.onlyRoots = {root.certificate}}, token);
struct TlsIdentity {
  enum class Validity { Current, Expired };

  Bytes certificate;  // DER
  Bytes privateKey;   // DER

  static TlsIdentity MakeRoot(std::string_view name = "Local root");
  // A server's identity for host names and IP addresses, signed by this root.
  TlsIdentity Issue(const std::vector<std::string>& names, Validity validity = Validity::Current) const;

  // The certificate, then the key. CryptoError when one of them is missing or they do not belong together.
  static TlsIdentity FromPem(std::string_view pem);
  std::string ToPem() const;
  std::string CertificatePem() const;
};

// All certificates of a PEM text, or the one of DER bytes, each as DER. CryptoError when there is none.
std::vector<Bytes> ReadCertificates(ByteSpan pemOrDer);

}  // namespace runtime
