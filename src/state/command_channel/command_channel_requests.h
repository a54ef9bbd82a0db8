/*
 * Builds the requests for a command channel, some under opcodes of their own and others as
 * numbered user commands.
 */
#pragma once

#include "runtime/text.h"
#include "state/messages/message_opcodes.h"
#include "state/player_name.h"

namespace orvessa {

struct CommandChannelRequest {
  enum : int {
    Invite = Extended(0x0006),
    Answer = Extended(0x0007),
    Oust = Extended(0x0008),
    PartyMembers = Extended(0x002D),
  };
};

struct CommandChannelRequests {
  // These are arguments for UserCommand, not opcodes: leaving, for example, sends 96 under the
  // shared UserCommand opcode.
  enum Command : std::int32_t { DismissCommand = 93, LeaveCommand = 96, InfoCommand = 97 };

  static Bytes Invite(std::string_view name) { return Named(CommandChannelRequest::Invite, name); }
  static Bytes Answer(bool accepted) { return BeginRequest(CommandChannelRequest::Answer).D(accepted).Bytes(); }
  // Expels the party whose leader has this name.
  static Bytes Oust(std::string_view name) { return Named(CommandChannelRequest::Oust, name); }
  static Bytes PartyMembers(std::int32_t leaderId) {
    RequireArgument(leaderId >= 1, "leaderId");
    return BeginRequest(CommandChannelRequest::PartyMembers).D(leaderId).Bytes();
  }
  static Bytes UserCommand(std::int32_t id) { return BeginRequest(MessageRequestOpcode::UserCommand).D(id).Bytes(); }

 private:
  static Bytes Named(int opcode, std::string_view name) {
    // The name passes CheckedPlayerName before it is trimmed, so Invite and Oust treat it in the
    // same way.
    return BeginRequest(opcode).S(Trim(CheckedPlayerName(name))).Bytes();
  }
};

}  // namespace orvessa
