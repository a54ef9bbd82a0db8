#pragma once

#include "engine/input/input_script.h"

namespace orvessa {

struct ClientFeatures;

// Script commands for sounds.
//   listen       forgets the sounds so far; without a sound card the script then mixes, and fails if that clips
//   hear NAME    waits until a sound whose name contains NAME has begun since then, and the mixer was not silent
//   hear *       waits for any output of the mixer; `hear voice` for another player's voice; `hear nothing` for silence
//   volume N     sets all channels of the game's sounds, from 0 to 1
//   microphone   replaces the device's microphone by a hummed note
//   connected    waits until the voice server is connected
//   said         waits until two seconds have been recorded from that microphone
void AddSoundCommands(engine::InputScript& script, ClientFeatures& features);

}  // namespace orvessa
