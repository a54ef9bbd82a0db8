#pragma once

#include "protocol/deployment.h"
#include "state/messages/tavrin_ui_protocol.h"

namespace orvessa {

// The requests that a session sends of its own accord.
class SessionRequests {
 public:
  static Bytes EnterWorld() { return {0x11}; }
  static Bytes ReturnToCharacters() { return {0x57}; }
  static Bytes Ping() { return {0xB1}; }
  // Tells the server that this client can show its forms.
  static Bytes Hello() { return TavrinUiProtocol::Hello(Deployment::Current().versionName); }
};

}  // namespace orvessa
