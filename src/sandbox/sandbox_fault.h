#pragma once

#include <string>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// What a client waits for, in the order of a visit.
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

// What the servers do at a step instead of their work.
struct SandboxFault {
  enum class Kind { Cut, Silence, Answer, Refuse, Ask };

  // The connection is closed without a word.
  static SandboxFault Cut() { return {Kind::Cut}; }
  // Nothing more is read or sent on this connection until SandboxServers::Resume; then the step is done after all.
  static SandboxFault Silence() { return {Kind::Silence}; }
  // This packet is the answer. Not at the two tunnel steps.
  static SandboxFault Answer(Bytes packet) { return {.kind = Kind::Answer, .packet = std::move(packet)}; }
  static SandboxFault UnknownOpcode();
  // The refusal that belongs to the step, with this reason: of the login (3 wrong password, 7 in use, 15 overloaded),
  // of Play (15 full), of the game server, of Create or Delete. GameKey refuses the version, Return says no.
  static SandboxFault Refuse(int reason = 0) { return {.kind = Kind::Refuse, .reason = reason}; }
  // At Credentials: the account is blocked (1, 8, 16 or 32).
  static SandboxFault Blocked(int reason);
  // At the two tunnel steps.
  static SandboxFault RejectTunnel(std::string code) { return {.kind = Kind::Refuse, .text = std::move(code)}; }
  // At Select: the question whether to take over a character that is still in the game, or a mere notice.
  static SandboxFault StillInGame() { return {Kind::Ask}; }
  static SandboxFault EntryNotice(std::string text);

  Kind kind = Kind::Cut;
  int reason = 0;
  std::string text;
  Bytes packet;
};

}  // namespace orvessa
