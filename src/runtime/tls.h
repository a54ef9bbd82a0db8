#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "runtime/stream.h"

namespace runtime {

struct TlsOptions {
  std::string serverName;        // name that the certificate must have; empty: the host
  std::vector<Bytes> onlyRoots;  // certificates, DER or PEM; empty: the system's roots
};

// TLS 1.2 or newer. Name and chain are always checked; a refusal is a CryptoError.
Task<std::shared_ptr<Stream>> ConnectTls(std::string host, int port, TlsOptions options, CancelToken token);

// Replaces ConnectTls by the TLS of a phone, at its start. An empty function, or a reset, restores the built-in one.
using TlsConnector = std::function<Task<std::shared_ptr<Stream>>(std::string, int, TlsOptions, CancelToken)>;
void SetTlsConnector(TlsConnector connector);

}  // namespace runtime
