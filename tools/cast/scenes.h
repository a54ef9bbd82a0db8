// The files of the cast, as the client wants them.
#pragma once

#include <string>

#include "cast/creature.h"
#include "cast/figure.h"
#include "cast/wardrobe.h"
#include "modelling/scene.h"

namespace modelling::cast {

/// A body in a shirt and breeches, with its first hair and face, and with its clips.
Scene BodyScene(const Figure& figure);
/// The file of a part that was carved for the plain figure. It contains only the bones that move the part, and those
/// above them.
Scene SkinScene(const Figure& figure, const std::string& name, const Shape& plain);
Scene GarmentScene(const Figure& figure, const Garment& garment);
Scene RigidScene(const std::string& name, const Shape& shape, float scale = GameScale);
Scene CreatureScene(const std::string& name, const Creature& creature);

/// The name from which the job of a garment is made.
std::string GarmentName(const Figure& figure, const Garment& garment);
inline std::string WeaponJob(int itemId) { return "weapon-" + std::to_string(itemId); }

}  // namespace modelling::cast
