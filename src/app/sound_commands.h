#pragma once

#include "engine/input/input_script.h"

namespace orvessa {

struct ClientFeatures;

// Commands of a script about what is heard.
//   listen       forgets what has been heard; without a sound card the script then mixes, and fails if that clips
//   hear NAME    waits until a sound with that piece in its name has begun since then, and the mixer was not silent
//   hear *       waits for the mixer alone; `hear voice` for another player's voice in it; `hear nothing` for silence
//   volume N     from 0 to 1, for all channels of the game's sounds
//   microphone   puts a hummed note in the place of the device's microphone
//   connected    waits for the voice server
//   said         waits until a few words have been taken from that microphone
void AddSoundCommands(engine::InputScript& script, ClientFeatures& features);

}  // namespace orvessa
