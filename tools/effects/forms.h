// The few pictures and meshes that all effects are cut from. They are white; an emitter gives them their colour.
#pragma once

#include <map>
#include <string>

#include "modelling/base.h"
#include "modelling/json.h"

namespace modelling::effects {

/// Files by their names below "SkillEffects/".
using Files = std::map<std::string, std::string>;

/// The cells of the picture "shapes", down each column.
enum class Sign { Shard, Star, Leaf, Puff, Flame, Circle, Shield, Tones };
constexpr int SignColumns = 4, SignRows = 2;

inline Json Vector(Vec3 v) { return Json::Object({{"x", v.x}, {"y", v.y}, {"z", v.z}}); }
inline std::string ComponentPath(std::string_view name) { return "SkillEffects/components/" + std::string(name); }

/// "shapes", "band" and "spark".
void AddTextures(Files& files);
/// "gem", "arc" and "crown", each reaching a metre from its middle.
void AddMeshes(Files& files);
void AddComponents(Files& files);

}  // namespace modelling::effects
