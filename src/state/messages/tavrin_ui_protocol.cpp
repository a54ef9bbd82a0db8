#include "state/messages/tavrin_ui_protocol.h"

#include "runtime/text.h"
#include "state/requests.h"

namespace orvessa {

Bytes TavrinUiProtocol::Hello(std::string_view clientBuild) {
  return BeginRequest(ClientOpcode::Hello).C(Version).D(Capabilities).S(Cut16(clientBuild, ClientBuildLength)).Bytes();
}

Bytes TavrinUiProtocol::Bypass(std::string_view command) {
  return BeginRequest(ClientOpcode::Bypass).S(command).Bytes();
}

}  // namespace orvessa
