#pragma once

#include <string>

#include "measure/base.h"
#include "runtime/collections.h"
#include "state/world/equipment_appearance.h"
#include "state/world/world_position.h"

namespace orvessa {

// Human, elf, dark elf, orc and dwarf: the races that the lobby can show and create.
constexpr bool IsLobbyRace(int race) { return race >= 0 && race <= 4; }

// One character of the account, as the character list describes it.
struct CharacterSlot {
  int slot = 0;  // its index in the list
  int objectId = 0;
  int sex = 0;
  int race = 0;
  int classId = 0;
  int baseClassId = 0;
  int level = 0;
  int deleteSeconds = 0;  // seconds until it is deleted, counted from the list's arrival; 0 when no deletion is pending
  int hairStyle = 0;
  int hairColor = 0;
  int face = 0;
  std::string name;
  WorldPosition position;
  double hp = 0;
  double mp = 0;
  double maxHp = 0;
  double maxMp = 0;
  bool active = false;       // it may be chosen
  bool highlighted = false;  // it was played last
  Snapshot<EquipmentAppearance> equipment;

  bool CanEnter() const { return active && deleteSeconds == 0; }
};

}  // namespace orvessa
