#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "actors/animation/clip_names.h"

namespace orvessa {

struct WorldEntity;

// Chooses the clip for an actor's server action: sitting down and getting up, feigning death, rising, being knocked
// back, picking up, a gesture. Clips may arrive while the action runs.
class ServerActionAnimation {
 public:
  static constexpr double GroundPostureSeconds = 2.5;
  static constexpr double AttachWindowSeconds = 4;  // after this time the clip is not worth fetching
  static constexpr std::string_view SitPrefix = "Sit_", SitLoopPrefix = "SitWait_", ChairLoopPrefix = "ChairWait_";
  static constexpr std::string_view StandPrefix = "Stand_", ChairStandPrefix = "ChairStand_", DeathPrefix = "Death_";
  static constexpr std::string_view RebirthPrefix = "Rebirth_", KnockbackPrefix = "DamageFly_";
  static constexpr std::string_view PickUpPrefix = "PicItem_";

  struct Clips {
    ClipNames names;
    std::uint32_t revision;  // changes with the names
    std::function<double(std::string_view)> length;
  };

  // Returns the prefix of the clip for the actor's latest action; empty when there is none.
  static std::string_view Prefix(const WorldEntity& actor);
  static std::string_view SocialPrefix(int id);
  // Returns the clip of an NPC's gesture. `id` is an index into the gestures that the NPC has.
  static std::string_view NpcSocialClip(ClipNames names, int id);
  static bool Loops(std::string_view clip);

  // Called once a frame, with the actor's visible speed. Returns an empty name when no action is to be shown.
  std::string_view Select(const WorldEntity& actor, double metresPerSecond, double now, const Clips& clips);
  float PlaybackSpeed() const;
  float SampleTime(std::string_view clip, double now) const;

  std::string_view MissingPrefix() const { return missingPrefix; }
  // True when the action was observed from its start and its clip was never found.
  bool MissingReportable() const { return !missingPrefix.empty() && watched && !found; }

 private:
  void LookUp(const WorldEntity& actor, const Clips& clips);

  std::int64_t revision = -1;
  std::uint32_t clipsRevision = 0;
  std::string actionClip, sittingClip;
  std::string_view missingPrefix;
  double sourceLength = 0, duration = 0, started = 0;
  bool interrupted = false, reverse = false, watched = false, found = false;
};

}  // namespace orvessa
