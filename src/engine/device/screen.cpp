/*
 * Accepts an address only if it parses as https with a host and has no blanks or control
 * characters below them. Bytes are compared unsigned, so that those above 127 do not count as
 * negative.
 */
#include "engine/device/screen.h"

#include <algorithm>

#include "runtime/uri.h"

namespace engine {

bool IsSafeLink(const std::string& address) {
  const auto uri = runtime::Uri::Parse(address);
  return uri && uri->Scheme() == "https" && !uri->Host().empty() &&
         std::ranges::none_of(address, [](unsigned char c) { return c <= ' '; });
}

}  // namespace engine
