#pragma once

#include <optional>
#include <string_view>

#include "engine/input/input_script.h"

namespace orvessa {

struct ClientFeatures;

// Commands of a script about walking, looking and fighting. Places are in the server's units.
//   face DEGREES [PITCH]   turns the camera: 0 is east, 90 south
//   until WHAT < N         also with >. WHAT is x, y or z of the own figure; yaw or pitch; camera, its distance;
//                          leaves, the crowns that it hides; or foe, the target's health in per cent
//   chosen                 waits until the server has confirmed a target
//   fallen                 waits until the target is dead
//   affected SKILL         waits until the own character has its effect
//   aim SKILL              begins to aim it at the ground
void AddControlCommands(engine::InputScript& script, ClientFeatures& features);

// Where the ground at "X,Y", or the point "X,Y,Z", is on the screen. Nothing while it is not loaded, is out of
// sight, or somebody stands in the way.
std::optional<engine::Vec2> PlaceOfGround(ClientFeatures& features, std::string_view place);

}  // namespace orvessa
