#pragma once

#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The requests of the protocol in which the server drives form windows.
struct TavrinUiProtocol {
  static constexpr int Version = 1;
  static constexpr int HelloOpcode = 0x0F00;
  static constexpr int Capabilities = 3;  // weather timeline and move route
  static constexpr int ClientBuildLength = 32;

  // Tells the server which extensions this client understands. `clientBuild` is the version of the program.
  static Bytes Hello(std::string_view clientBuild);
  static Bytes Bypass(std::string_view command);
};

}  // namespace orvessa
