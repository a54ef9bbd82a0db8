#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "actors/animation/clip_names.h"

namespace orvessa {

struct WorldEntity;

// The clip for what the server says that one actor does: sitting down and getting up, feigning death, rising, being
// thrown, picking up, a gesture. Clips may arrive while the action runs.
class ServerActionAnimation {
 public:
  static constexpr double GroundPostureSeconds = 2.5;
  static constexpr double AttachWindowSeconds = 4;  // an older action is not worth fetching its clip
  static constexpr std::string_view SitPrefix = "Sit_", SitLoopPrefix = "SitWait_", ChairLoopPrefix = "ChairWait_";
  static constexpr std::string_view StandPrefix = "Stand_", ChairStandPrefix = "ChairStand_", DeathPrefix = "Death_";
  static constexpr std::string_view RebirthPrefix = "Rebirth_", KnockbackPrefix = "DamageFly_";
  static constexpr std::string_view PickUpPrefix = "PicItem_";

  struct Clips {
    ClipNames names;
    std::uint32_t revision;  // changes with the names
    std::function<double(std::string_view)> length;
  };

  // How the clip of the actor's latest action begins; empty when it has none.
  static std::string_view Prefix(const WorldEntity& actor);
  static std::string_view SocialPrefix(int id);
  // NPCs have their gestures numbered: the id counts those that there are.
  static std::string_view NpcSocialClip(ClipNames names, int id);
  static bool Loops(std::string_view clip);

  // Once a frame, with the speed at which he is seen to go. Empty: no action shows now.
  std::string_view Select(const WorldEntity& actor, double metresPerSecond, double now, const Clips& clips);
  float PlaybackSpeed() const;
  float SampleTime(std::string_view clip, double now) const;

  std::string_view MissingPrefix() const { return missingPrefix; }
  // The action was seen from its beginning, and there never was a clip for it.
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
