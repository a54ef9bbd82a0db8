/*
 * Describes the rows that place endless effects in the world and on NPCs, and pairs each member
 * with its JSON name. The Fields overloads nest: a document passes on its rows, and a placement
 * passes on its rotation.
 */
#pragma once

#include "effects/skills/effect_component.h"

namespace orvessa {

// The built-in tables of effects that never end.
struct WorldEmitterTables {
  // A yaw of 16384 is a quarter turn.
  struct Rotator {
    std::int32_t pitch = 0, yaw = 0, roll = 0;  // 65536 are a turn
  };
  struct Placement {
    std::string object, component;
    EffectData::Vector location;
    Rotator rotation{};
    float drawScale = 1;
  };
  struct NpcEmitter {
    std::int32_t npc = 0;  // template id
    std::string component;
    // Added to the feet along the z axis of effect space, after WorldEmitters has clamped it.
    float height = 0;
  };
  // Both tables use this type, and BuiltIn takes one list from each. The default schema of 0 marks
  // a document that was not filled, as Read accepts only 1.
  struct Document {
    std::int32_t schema = 0;
    std::vector<Placement> placements{};
    std::vector<NpcEmitter> npcs{};
  };

  // One that is missing or bad is empty.
  static WorldEmitterTables BuiltIn();

  std::vector<Placement> placements{};
  std::vector<NpcEmitter> npcs{};
};
void Fields(auto& json, WorldEmitterTables::Rotator& rotator) {
  json("pitch", rotator.pitch);
  json("yaw", rotator.yaw);
  json("roll", rotator.roll);
}
void Fields(auto& json, WorldEmitterTables::Placement& placement) {
  json("object", placement.object);
  json("component", placement.component);
  json("location", placement.location);
  json("rotation", placement.rotation);
  json("drawScale", placement.drawScale);
}
void Fields(auto& json, WorldEmitterTables::NpcEmitter& emitter) {
  json("npc", emitter.npc);
  json("component", emitter.component);
  json("height", emitter.height);
}
void Fields(auto& json, WorldEmitterTables::Document& document) {
  json("schema", document.schema);
  json("placements", document.placements);
  json("npcs", document.npcs);
}

}  // namespace orvessa
