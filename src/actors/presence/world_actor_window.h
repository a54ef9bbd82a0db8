#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "state/world/actor_table.h"

namespace orvessa {

// Direction of the camera in the server's plane. Default-constructed, it is ignored.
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
  static constexpr double ImportLoadKey = 60;  // for actors farther away, files are fetched but not imported
  static constexpr double VisibleBonus = 5;    // metres by which an actor that is already shown counts as nearer
  static constexpr double ThreatRadius = 96;
  static constexpr double NearRadius = 15, NearPenalty = 1.3, OffViewPenalty = 2.5;

  struct Choice {
    const WorldEntity* player = nullptr;  // nobody is chosen without a player
    int targetId = 0;
    std::function<bool(const WorldEntity&)> published;
    std::function<bool(int id)> visible;
    int maximum = 0;  // 0 for the maximum capacity
    double now = 0;
    WorldViewHint view{};
  };

  void Select(const EntityMap& entities, const Choice& choice);
  void Clear();

  int Count() const { return int(chosen.size()); }
  int SelectedAt(int rank) const;
  bool Contains(int id) const { return TryLoadKey(id).has_value(); }
  // Returns the actor's distance, increased when it is out of view; 0 for important ones.
  std::optional<double> TryLoadKey(int id) const;
  // Returns the first actor in loading order that `include` accepts, or 0.
  int First(const std::function<bool(int id)>& include) const;

 private:
  enum Priority { OwnCharacter = -3, TargetOrSummon, Threat, Other };
  struct Candidate {
    int priority;
    double distance;
    double trueDistance;  // without the bonus, with which all nearer than it would be equal
    int id;
    double loadKey;

    auto operator<=>(const Candidate&) const = default;
  };

  static Candidate Weigh(const WorldEntity& actor, const Choice& choice);

  std::vector<Candidate> chosen, byId, byLoadOrder;
};

// True when the actor is swinging or casting at the victim.
bool Threatens(const WorldEntity& actor, int victimId, double now);

}  // namespace orvessa
