/*
 * Builds the faults that need a ready-made packet. Each wraps it in Answer, so it replaces the
 * normal reply to the step.
 */
#include "sandbox/sandbox_fault.h"

#include "sandbox/packets/handshake_packets.h"
#include "sandbox/packets/message_packets.h"

namespace orvessa {

SandboxFault SandboxFault::UnknownOpcode() { return Answer({0xEE, 0, 0, 0, 0}); }

SandboxFault SandboxFault::Blocked(int reason) { return Answer(packets::AccountBlocked(reason)); }

SandboxFault SandboxFault::EntryNotice(std::string text) {
  return Answer(packets::NpcPage(0, "<html><body>" + text + "</body></html>"));
}

}  // namespace orvessa
