#pragma once

#include <optional>
#include <string_view>

#include "engine/input/input_script.h"

namespace orvessa {

struct ClientFeatures;

// Script commands for walking, looking and fighting. Places are in the server's units.
//   face DEGREES [PITCH]   turns the camera: 0 is east, 90 south
//   until WHAT < N         waits until this is true; also with >. WHAT is x, y or z of the player's character; yaw,
//                          pitch or distance (`camera`) of the camera; `leaves`, the number of treetops that it
//                          hides; or `foe`, the target's health in per cent
//   chosen                 waits until the server has confirmed a target
//   fallen                 waits until the target is dead
//   affected SKILL         waits until the player's character has the skill's effect
//   aim SKILL              starts to aim the skill at the ground
void AddControlCommands(engine::InputScript& script, ClientFeatures& features);

// Returns where the ground at "X,Y", or the point "X,Y,Z", is on the screen. Nullopt while the ground is not loaded,
// the point is out of sight, or somebody stands in the way.
std::optional<engine::Vec2> PlaceOfGround(ClientFeatures& features, std::string_view place);

}  // namespace orvessa
