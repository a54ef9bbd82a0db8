#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "runtime/files.h"

namespace runtime {

// An absolute address in canonical form: scheme and host in lower case, no default port, "/" for an empty path, no dot
// segments, escapes in capitals and only where they are needed. Its parts keep their escapes.
class Uri {
 public:
  // The empty address: all its texts are empty.
  Uri() = default;
  // Empty for a relative or malformed address, and for a host that is not ASCII.
  static std::optional<Uri> Parse(std::string_view text);
  static Uri OfFile(const FilePath& path);

  const std::string& Scheme() const { return scheme; }
  const std::string& UserInfo() const { return userInfo; }
  // An IPv6 address stands in brackets.
  const std::string& Host() const { return host; }
  // The port, or the default of the scheme if none is given; -1 when there is no default.
  int Port() const;
  // The host, and the port unless it is the scheme's own.
  std::string Authority() const;
  // "scheme://authority"
  std::string Origin() const;
  // The path. For "jar:file://…!/…" this is everything behind "jar:".
  const std::string& Path() const { return path; }
  // These include their "?" or "#", so that an empty query or fragment can be recognised; empty when there is none.
  const std::string& Query() const { return query; }
  const std::string& Fragment() const { return fragment; }
  std::string Text() const;

  // The local path of a "file" address.
  std::optional<FilePath> File() const;
  std::optional<Uri> Resolve(std::string_view relative) const;

  friend bool operator==(const Uri&, const Uri&) = default;

 private:
  bool SetAuthority(std::string_view authority);
  std::string Root() const;

  std::string scheme, userInfo, host, path, query, fragment;
  int port = -1;
  bool hasAuthority = false;
};

// Escapes every byte but letters, digits and "-._~".
std::string PercentEncode(std::string_view text);
// Empty for a broken escape, and when the result is not UTF-8. A plus stays a plus.
std::optional<std::string> PercentDecode(std::string_view text);

}  // namespace runtime
