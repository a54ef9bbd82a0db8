#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "state/opcodes.h"
#include "state/world/world_position.h"

namespace orvessa {

struct ObservationOpcode {
  enum : int {
    ObserverStart = 0xDF,  // shared: told by its length
    ObserverEnd = 0xE0,    // shared: told by its length
    MatchEnd = Extended(0x2D),
    UserInfo = Extended(0x7B),
    Mode = Extended(0x7D),
  };
};

enum class ObservationKind { None, Tower, Olympiad };

struct OlympiadFighter {
  std::int32_t objectId = 0;  // 0: not known
  std::int32_t classId = 0, hp = 0, maxHp = 0, cp = 0, maxCp = 0;
  std::string name;

  bool operator==(const OlympiadFighter&) const = default;
};

// A line of the list of matches.
struct OlympiadArena {
  static constexpr int LastId = 1000;

  bool HasPlayers() const { return !first.empty() || !second.empty(); }
  bool operator==(const OlympiadArena&) const = default;

  std::int32_t id = 0;
  std::int32_t state = 0;  // a text of the server; 0: the page has none
  std::string first, second;
};

// State of the player's observation: whether he watches from a tower or an arena, or fights in one. Main thread.
class ObservationStore {
 public:
  static constexpr int ObserverStartLength = 21, ObserverEndLength = 13, MaximumNameLength = 64;
  static constexpr int Sides = 2;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  void Reset();
  // Called when the player was moved while watching: others fight at the new place.
  void ForgetFighters();

  ObservationKind Kind() const { return kind; }
  bool Watching() const { return kind != ObservationKind::None; }
  int OwnSide() const { return ownSide; }  // 1 or 2 while he fights himself, else 0
  bool InMatch() const { return ownSide != 0; }
  WorldPosition ViewPoint() const { return viewPoint; }  // from a tower, as are the angles
  int ViewYaw() const { return viewYaw; }
  int ViewPitch() const { return viewPitch; }
  const std::array<OlympiadFighter, Sides>& Fighters() const { return fighters; }
  bool HasFighters() const { return fighters[0].objectId != 0 || fighters[1].objectId != 0; }
  std::int64_t Revision() const { return revision; }  // changes with the kind and the side
  std::int64_t FighterRevision() const { return fighterRevision; }

  // Returns whether this is the page on which the master of the arena lists the matches.
  static bool IsMatchList(std::string_view html);
  static std::vector<OlympiadArena> ParseMatchList(std::string_view html);

  bool operator==(const ObservationStore&) const = default;

 private:
  static bool Handles(ByteSpan packet);
  void ApplyFighter(WireReader& reader);
  void ApplyMode(WireReader& reader);
  void Set(ObservationKind newKind, int newSide);
  void ClearFighters();

  ObservationKind kind = ObservationKind::None;
  int ownSide = 0;
  WorldPosition viewPoint;
  int viewYaw = 0, viewPitch = 0;
  std::array<OlympiadFighter, Sides> fighters;
  std::int64_t revision = 0, fighterRevision = 0;
};

}  // namespace orvessa
