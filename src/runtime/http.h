#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/stream.h"
#include "runtime/uri.h"

namespace runtime {

struct HttpHeader {
  std::string name;
  std::string value;
  friend bool operator==(const HttpHeader&, const HttpHeader&) = default;
};

// Headers in their order, repeated ones too. Names match without case.
class HttpHeaders {
 public:
  HttpHeaders() = default;
  HttpHeaders(std::initializer_list<HttpHeader> headers) : list(headers) {}

  void Add(std::string name, std::string value) { list.push_back({std::move(name), std::move(value)}); }
  // Replaces all of that name.
  void Set(std::string name, std::string value);
  void Remove(std::string_view name);
  bool Has(std::string_view name) const { return Find(name).has_value(); }
  // The first of that name.
  std::optional<std::string> Find(std::string_view name) const;
  std::vector<std::string> FindAll(std::string_view name) const;

  auto begin() const { return list.begin(); }
  auto end() const { return list.end(); }
  std::size_t size() const { return list.size(); }
  bool empty() const { return list.empty(); }
  friend bool operator==(const HttpHeaders&, const HttpHeaders&) = default;

 private:
  std::vector<HttpHeader> list;
};

struct HttpRequest {
  std::string method = "GET";
  Uri uri;
  HttpHeaders headers;
  SharedBytes body;
  double timeout = 30;  // seconds for everything, the body included; nothing extends it. Infinity: none
};

struct HttpResponse {
  int status = 0;
  HttpHeaders headers;
  std::optional<std::int64_t> length;  // the value of Content-Length
  std::shared_ptr<Reader> body;        // never null. Closing or dropping it ends the transfer
};

class HttpTransport {
 public:
  virtual ~HttpTransport() = default;
  // Completes when status and headers have arrived; no status counts as a failure. The body is pulled, 1 MiB ahead at
  // most, and the token applies to it, too. There are no redirects, cookies or decoding, and no headers except those of
  // the request and those that HTTP needs. Failures are an HttpError whose cause tells more (SocketError, TimeoutError,
  // CryptoError); a body that ends too early is an EndOfStreamError. A method or header that HTTP cannot carry is a
  // FormatError, an address that is not allowed an ArgumentError; both are reported by the task.
  virtual Task<HttpResponse> Send(HttpRequest request, CancelToken token) = 0;
};

struct HttpOptions {
  std::vector<Bytes> extraRoots;          // certificates (DER or PEM) that are trusted beside the system's
  std::vector<std::string> plainOrigins;  // allowed without TLS: "http://127.0.0.1:8080"
  int connections = 10;                   // at once to one host; further requests wait
};

// Transfers that have begun outlive the transport.
std::shared_ptr<HttpTransport> MakeHttpTransport(HttpOptions options = {});

}  // namespace runtime
