/*
 * Parses addresses into one canonical form, and resolves and prints them. Parse cuts the text
 * apart: scheme, fragment, query, authority, and the rest is the path. User info, path, query and
 * fragment are decoded and escaped anew on the way, so that different spellings of an address
 * compare equal. Resolve puts the fitting beginning of the base before the relative text and gives
 * the whole to Parse, so its results obey the same rules. A "jar" address keeps everything behind
 * its scheme unchanged as the path.
 */
#include "runtime/uri.h"

#include <arpa/inet.h>

#include <algorithm>
#include <charconv>
#include <vector>

#include "runtime/errors.h"
#include "runtime/text.h"
#include "runtime/text_numbers.h"

namespace runtime {

namespace {

constexpr int highestPort = 65535;
// Characters that need no escape, besides letters, digits and "-._~".
constexpr std::string_view marksOfUserInfo = "!$&'()*+,;=:";
// Has no "?", so OfFile writes one in a file name as "%3F" instead of starting a query.
constexpr std::string_view marksOfPath = "!$&'()*+,;=:@/";
constexpr std::string_view marksOfQuery = "!$&'()*+,;=:@/?[]";

bool IsAsciiLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

bool IsPlain(char c, std::string_view marks) {
  return IsAsciiLetter(c) || (c >= '0' && c <= '9') || marks.find(c) != marks.npos;
}

bool IsUnreserved(char c) { return IsPlain(c, "-._~"); }

void AppendEscaped(std::string& out, char c, std::string_view marks) {
  constexpr std::string_view digits = "0123456789ABCDEF";
  const auto byte = static_cast<Byte>(c);
  if (IsUnreserved(c) || marks.find(c) != marks.npos) {
    out += c;
  } else {
    // The high four bits give the first digit, the low four the second: a space, 32, becomes
    // "%20".
    out += {'%', digits[byte >> 4], digits[byte & 15]};
  }
}

std::string Escape(std::string_view text, std::string_view marks) {
  std::string out;
  for (const char c : text) AppendEscaped(out, c, marks);
  return out;
}

// Calls `take(character, wasEscaped)` for each; false for a broken escape.
bool Unescape(std::string_view text, auto take) {
  for (const char *at = text.data(), *end = at + text.size(); at != end; ++at) {
    if (*at != '%') {
      take(*at, false);
      continue;
    }
    Byte byte = 0;
    // The three characters include the "%" itself. The parser stops at the first character that is
    // no hex digit, so "%4G" ends too early and is refused.
    if (end - at < 3 || std::from_chars(at + 1, at + 3, byte, 16).ptr != at + 3) return false;
    take(static_cast<char>(byte), true);
    at += 2;
  }
  return true;
}

// An escaped mark stays escaped, since it means something else than the mark.
bool AppendCanonical(std::string& out, std::string_view text, std::string_view marks) {
  // With the marks of a path, "%2f" becomes "%2F" and stays distinct from "/", while "%61" becomes
  // a plain "a".
  return Unescape(text, [&](char c, bool wasEscaped) { AppendEscaped(out, c, wasEscaped ? "" : marks); });
}

std::string WithoutDotSegments(std::string_view path) {
  std::string out;
  while (!path.empty()) {
    // The search starts at 1 because each segment carries its leading slash: "/a/b/../c" is read
    // as "/a", "/b", "/..", "/c" and gives "/a/c".
    const std::string_view segment = path.substr(0, path.find('/', 1));
    path.remove_prefix(segment.size());
    // At the root nothing is left to remove: rfind gives npos, which erase would reject, so it is
    // capped to the size.
    if (segment == "/..") out.erase(std::min(out.rfind('/'), out.size()));
    if (segment != "/." && segment != "/..") {
      out += segment;
    } else if (path.empty()) {
      // A dot segment at the end leaves a directory: "/a/b/.." gives "/a/".
      out += '/';
    }
  }
  return out.empty() ? "/" : out;
}

// Empty when the text begins with none.
std::string_view SchemeOf(std::string_view text) {
  const std::size_t end = std::ranges::find_if_not(text, [](char c) { return IsPlain(c, "+-."); }) - text.begin();
  // The first test also proves that the text is not empty, which front() needs.
  return end < text.size() && text[end] == ':' && IsAsciiLetter(text.front()) ? text.substr(0, end) : "";
}

int DefaultPort(std::string_view scheme) { return scheme == "http" ? 80 : scheme == "https" ? 443 : -1; }

// Cuts off and gives all from the mark on.
std::string_view CutFrom(std::string_view& text, std::size_t mark) {
  if (mark == text.npos) return {};
  // The exchange returns the old text while the variable keeps the part before the mark: "a?b" cut
  // at 1 gives "?b" and leaves "a".
  return std::exchange(text, text.substr(0, mark)).substr(mark);
}

std::optional<std::string> CanonicalHost(std::string_view host) {
  if (!host.starts_with('[')) {
    // An escaped host is refused, since "%" is not among these characters. An empty one passes;
    // Parse refuses it where the scheme needs a host.
    if (!std::ranges::all_of(host, IsUnreserved)) return std::nullopt;
    return ToLower(host);
  }
  in6_addr address;
  char text[INET6_ADDRSTRLEN];
  // For a lone "[" the length wraps round to a huge number, substr limits it, and the empty result
  // is refused below.
  const std::string inner(host.substr(1, host.size() - 2));
  if (!host.ends_with(']') || inet_pton(AF_INET6, inner.c_str(), &address) != 1) return std::nullopt;
  // Printing the parsed address gives one spelling: "[0:0:0:0:0:0:0:1]" becomes "[::1]".
  return std::string("[") + inet_ntop(AF_INET6, &address, text, sizeof text) + "]";
}

}  // namespace

std::optional<Uri> Uri::Parse(std::string_view text) {
  // Readers of addresses disagree about these, which is how checks get fooled.
  const auto isDoubtful = [](char c) { return static_cast<Byte>(c) < ' ' || c == '\x7f' || c == '\\'; };
  const std::string_view scheme = SchemeOf(text);
  if (scheme.empty() || std::ranges::any_of(text, isDoubtful)) return std::nullopt;
  Uri uri;
  uri.scheme = ToLower(scheme);
  text.remove_prefix(scheme.size() + 1);
  if (uri.scheme == "jar") {
    uri.path = text;
    return text.empty() ? std::nullopt : std::optional(uri);
  }

  // The fragment goes first because it may contain "?", and the query before the authority because
  // it may contain "/".
  if (const std::string_view fragment = CutFrom(text, text.find('#')); !fragment.empty()) {
    uri.fragment = "#";
    if (!AppendCanonical(uri.fragment, fragment.substr(1), marksOfQuery)) return std::nullopt;
  }
  if (!AppendCanonical(uri.query, CutFrom(text, text.find('?')), marksOfQuery)) return std::nullopt;
  if (text.starts_with("//")) {
    std::string_view authority = text.substr(2);
    text = CutFrom(authority, authority.find('/'));
    if (!uri.SetAuthority(authority)) return std::nullopt;
  } else if (uri.scheme == "file" && text.starts_with('/')) {
    uri.hasAuthority = true;
  }
  if (uri.host.empty() && DefaultPort(uri.scheme) > 0) return std::nullopt;
  if (!AppendCanonical(uri.path, text, marksOfPath)) return std::nullopt;
  // Must follow the unescaping, which turns "%2e%2e" into ".." and so lets it be removed here.
  if (uri.hasAuthority) uri.path = WithoutDotSegments(uri.path);
  if (uri.path.empty()) return std::nullopt;
  return uri;
}

// Needs the scheme to be set already, to recognise its default port. The first "@" ends the user
// info; a second one would remain in the host and be refused there.
bool Uri::SetAuthority(std::string_view authority) {
  hasAuthority = true;
  if (const std::size_t at = authority.find('@'); at != authority.npos) {
    if (at == 0 || !AppendCanonical(userInfo, authority.substr(0, at), marksOfUserInfo)) return false;
    authority.remove_prefix(at + 1);
  }
  // Skips the colons inside an IPv6 address. Without a "]" no port is found, and CanonicalHost
  // refuses the rest.
  const std::size_t hostEnd = authority.starts_with('[') ? authority.find(']') : 0;
  // A colon without digits counts as no port.
  if (const std::string_view digits = CutFrom(authority, authority.find(':', hostEnd)); digits.size() > 1) {
    const std::optional<int> named = ParseDigits<int>(digits.substr(1));
    if (!named || *named > highestPort) return false;
    if (*named != DefaultPort(scheme)) port = *named;
  }
  const std::optional<std::string> canonical = CanonicalHost(authority);
  host = canonical.value_or("");
  return canonical.has_value();
}

Uri Uri::OfFile(const FilePath& path) {
  Uri uri;
  uri.scheme = "file";
  uri.hasAuthority = true;
  // A "%" in a file name is escaped as well, to "%25", so that File gives the same name back.
  uri.path = WithoutDotSegments(Escape(std::filesystem::absolute(path).native(), marksOfPath));
  return uri;
}

int Uri::Port() const { return port >= 0 ? port : DefaultPort(scheme); }

std::string Uri::Authority() const { return port >= 0 ? host + ":" + std::to_string(port) : host; }

std::string Uri::Origin() const { return hasAuthority ? scheme + "://" + Authority() : ""; }

// All before the path.
std::string Uri::Root() const {
  if (!hasAuthority) return scheme.empty() ? "" : scheme + ":";
  return scheme + "://" + (userInfo.empty() ? "" : userInfo + "@") + Authority();
}

std::string Uri::Text() const { return Root() + path + query + fragment; }

std::optional<FilePath> Uri::File() const {
  if (scheme != "file" || !hasAuthority || (!host.empty() && host != "localhost")) return std::nullopt;
  std::string local;
  bool safe = true;  // an escaped slash would bring dot segments back, and a NUL would cut the path short
  Unescape(path, [&](char c, bool wasEscaped) {
    safe &= !wasEscaped || (c != '/' && c != '\0');
    local += c;
  });
  return safe ? std::optional<FilePath>(local) : std::nullopt;
}

std::optional<Uri> Uri::Resolve(std::string_view relative) const {
  if (!SchemeOf(relative).empty()) return Parse(relative);
  if (scheme == "jar") {
    // The part behind "!" is a separate path, which a relative address cannot leave.
    const std::size_t mark = path.find("!/");
    if (mark == path.npos || relative.starts_with("//")) return std::nullopt;
    const std::optional<Uri> inside = Parse("file://" + path.substr(mark + 1));
    const std::optional<Uri> found = inside ? inside->Resolve(relative) : std::nullopt;
    if (!found) return std::nullopt;
    return Parse(Root() + path.substr(0, mark + 1) + found->path + found->query + found->fragment);
  }
  if (!hasAuthority) return std::nullopt;

  std::string base = Root();
  if (relative.starts_with("//")) {
    base = scheme + ":";
  } else if (relative.empty() || relative.starts_with('#')) {
    // Only here is the base's query kept; its fragment is dropped in all cases.
    base += path + query;
  } else if (relative.starts_with('?')) {
    base += path;
  } else if (!relative.starts_with('/')) {
    // Keeps the path up to its last slash: "c" against "/a/b" gives "/a/c".
    base += path.substr(0, path.rfind('/') + 1);
  }
  return Parse(base.append(relative));
}

std::string PercentEncode(std::string_view text) { return Escape(text, ""); }

std::optional<std::string> PercentDecode(std::string_view text) {
  Bytes bytes;
  // The bytes are collected before decoding, because one character may span several escapes, as in
  // "%C3%A4".
  if (!Unescape(text, [&](char c, bool) { bytes.push_back(static_cast<Byte>(c)); })) return std::nullopt;
  try {
    return DecodeUtf8(bytes);
  } catch (const FormatError&) {
    return std::nullopt;
  }
}

}  // namespace runtime
