#pragma once

#include <map>
#include <optional>
#include <string_view>
#include <variant>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "state/messages/tavrin_form.h"
#include "state/opcodes.h"

namespace orvessa {

struct ServerFormOpcode {
  enum : int { Form = Extended(0x0F00), Closed = Extended(0x0F01) };
};

// The protocol in which the server drives form windows.
struct TavrinUiProtocol {
  static constexpr int Version = 1;
  static constexpr int Capabilities = 3;  // a bit each for the weather timeline and the move route
  static constexpr int ClientBuildLength = 32;
  static constexpr int FlagOpen = 1, FlagResetScroll = 2, NodeDisabled = 1, ButtonClose = 2, LayoutLarge = 1;
  static constexpr int MaximumPacket = 16384;  // without the opcodes
  static constexpr int MaximumText = 512, MaximumCommand = 240;
  static constexpr int MaximumNodes = 256, MaximumTabs = 12, MaximumOptions = 32, MaximumActions = 6;
  static constexpr int MaximumColumns = 6, MaximumRows = 100;

  struct Closed {
    std::string formId;
  };
  using Inputs = std::map<std::string, std::string, std::less<>>;  // by variable

  // Tells the server which extensions this client understands. `clientBuild` is the version of the program.
  static Bytes Hello(std::string_view clientBuild);
  static Bytes Command(std::string_view command);

  // Returns nothing for a packet of another protocol. Nodes of unknown, newer kinds are left out.
  static std::optional<std::variant<TavrinForm, Closed>> TryRead(ByteSpan packet);
  // Replaces "{v}" and "{page}" by `value`, and each "$name" by that input. Returns nothing when the result is empty,
  // has several lines or is longer than MaximumCommand.
  static std::optional<std::string> Expand(std::string_view command, std::string_view value, const Inputs& inputs);
  static bool IsVariable(std::string_view name);
};

}  // namespace orvessa
