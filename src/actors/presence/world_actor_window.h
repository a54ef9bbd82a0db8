#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "state/world/actor_table.h"

namespace orvessa {

// Where the camera looks, in the server's plane. Made without arguments it says nothing.
struct WorldViewHint {
  WorldViewHint() = default;
  WorldViewHint(double forwardX, double forwardY, double halfAngleDegrees);

  bool valid = false;
  double forwardX = 0, forwardY = 0, cosHalfAngle = 0;
};

// The actors that are worth showing, the most important first: the own character, its target and summons, its
// attackers, then all others by distance.
class WorldActorWindow {
 public:
  static constexpr int Capacity = 256;
  static constexpr double ImportLoadKey = 60;  // for those beyond it files are fetched, but nothing is imported
  static constexpr double VisibleBonus = 5;    // metres by which one who is shown counts as nearer
  static constexpr double ThreatRadius = 96;
  static constexpr double NearRadius = 15, NearPenalty = 1.3, OffViewPenalty = 2.5;

  struct Choice {
    const WorldEntity* player = nullptr;  // without one nobody is chosen
    int targetId = 0;
    std::function<bool(const WorldEntity&)> published;
    std::function<bool(int id)> visible;
    int maximum = 0;  // 0: as many as there is room for
    double now = 0;
    WorldViewHint view{};
  };

  void Select(const EntityMap& entities, const Choice& choice);
  void Clear();

  int Count() const { return int(chosen.size()); }
  int SelectedAt(int rank) const;
  bool Contains(int id) const { return TryLoadKey(id).has_value(); }
  // Its distance, made longer when it is out of view; 0 for the important ones.
  std::optional<double> TryLoadKey(int id) const;
  // The first in the order of loading that is accepted, or 0.
  int First(const std::function<bool(int id)>& include) const;

 private:
  enum Priority { OwnCharacter = -3, TargetOrSummon, Threat, Other };
  struct Candidate {
    int priority;
    double distance;
    double trueDistance;  // without the bonus, which makes all who are within it equally near
    int id;
    double loadKey;

    auto operator<=>(const Candidate&) const = default;
  };

  static Candidate Weigh(const WorldEntity& actor, const Choice& choice);

  std::vector<Candidate> chosen, byId, byLoadOrder;
};

// Whether it swings or casts at the other just now.
bool Threatens(const WorldEntity& actor, int victimId, double now);

}  // namespace orvessa
