#pragma once

#include "sandbox/world/world.h"

namespace orvessa::sandbox {

// The ClientOpcode of a request; the reader then stands at its fields.
int ReadRequestOpcode(WireReader& request);

// Does what a player in the world asks for. A request that the sandbox does not know is logged, and has no answer.
void AnswerPlayer(World& world, Actor& player, int opcode, WireReader& request);

}  // namespace orvessa::sandbox
