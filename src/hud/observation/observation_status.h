#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace orvessa {

// State of watching from a tower or in an arena, and of fighting in one, as the HUD shows it.
struct ObservationStatus {
  enum class Kind { None, Tower, Olympiad };
  enum class Exit { NotAsked, Pending, Failed };
  struct Fighter {
    int objectId = 0;  // 0: not known
    int classId = 0, hp = 0, maxHp = 0, cp = 0, maxCp = 0;
    std::string name;
  };

  bool Watching() const { return kind != Kind::None; }

  Kind kind = Kind::None;
  bool inMatch = false;
  int arena = -1;  // from 0; -1: not known
  Exit exit = Exit::NotAsked;
  int viewYaw = 0, viewPitch = 0;  // from a tower: a heading, and degrees
  std::array<Fighter, 2> fighters;
  std::int64_t revision = 0, fighterRevision = 0;  // the first counts the changes of `kind` and `inMatch`
};

}  // namespace orvessa
