#pragma once

#include <string>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The steps at which a client waits for the servers, in the order of a visit.
enum class SandboxStep {
  LoginTunnel,  // on the tunnelled road only
  Greeting,
  SessionCheck,
  Credentials,
  WorldList,
  Play,
  GameTunnel,  // on the tunnelled road only
  GameKey,
  Admission,
  Templates,
  Create,
  Delete,
  Restore,
  Refresh,
  Select,
  Enter,
  Ping,
  Return,
  Other,  // any other request
};

// What the servers do at a step instead of answering normally.
struct SandboxFault {
  enum class Kind { Cut, Silence, Answer, Refuse, Ask };

  // Closes the connection without an answer.
  static SandboxFault Cut() { return {Kind::Cut}; }
  // Reads and sends nothing more on this connection until SandboxServers::Resume, which then completes the step.
  static SandboxFault Silence() { return {Kind::Silence}; }
  // Answers with this packet. Not for the two tunnel steps.
  static SandboxFault Answer(Bytes packet) { return {.kind = Kind::Answer, .packet = std::move(packet)}; }
  static SandboxFault UnknownOpcode();
  // Answers with the refusal that belongs to the step, with this reason: of the login (3 wrong password, 7 in use, 15
  // overloaded), of Play (15 full), of the game server, of Create or Delete. GameKey refuses the version, Return says
  // no.
  static SandboxFault Refuse(int reason = 0) { return {.kind = Kind::Refuse, .reason = reason}; }
  // For Credentials: the account is blocked (1, 8, 16 or 32).
  static SandboxFault Blocked(int reason);
  // For the two tunnel steps.
  static SandboxFault RejectTunnel(std::string code) { return {.kind = Kind::Refuse, .text = std::move(code)}; }
  // For Select: the question whether to take over a character that is still in the game, or just a notice.
  static SandboxFault StillInGame() { return {Kind::Ask}; }
  static SandboxFault EntryNotice(std::string text);

  Kind kind = Kind::Cut;
  int reason = 0;
  std::string text;
  Bytes packet;
};

}  // namespace orvessa
