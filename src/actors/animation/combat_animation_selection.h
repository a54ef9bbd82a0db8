#pragma once

#include "actors/animation/clip_names.h"

namespace orvessa {

struct WorldEntity;

// Maps an actor's state to the name of an action, and the action to a clip. Clip names consist of a stem, a weapon
// family and sometimes a body: "Atk01_2HS_MElf".
struct CombatAnimationSelection {
  enum class Match { Loose, RequestedFamilyOnly };
  struct NpcFamily {
    std::string_view family;  // lives as long as the table of weapon poses
    bool shield = false;
  };

  // Death, a cast or a swing; empty for none of them.
  static std::string_view Action(const WorldEntity& actor, double now);
  static std::string_view MediumAction(const WorldEntity& actor, std::string_view action, bool onBed);
  static std::string_view IdleAction(const WorldEntity& actor, std::string_view action);
  static bool SwimPose(std::string_view action);
  static std::string_view DryPose(std::string_view action);
  // Duration of a swing or a cast; 0 for any other action.
  static double Duration(const WorldEntity& actor, std::string_view action);
  static double Elapsed(const WorldEntity& actor, std::string_view action, double now);

  // Returns the requested clip, or one whose name begins with it; with Match::Loose also any clip of the action.
  static std::string_view Select(ClipNames names, std::string_view requested, std::string_view action, Match match);
  // Returns the clip with this exact name or else one that begins with it.
  static std::string_view SelectAnimation(ClipNames names, std::string_view prefix);

  static NpcFamily NpcWeaponFamily(int rightItem, int leftItem);
  static std::string_view NpcFamilyClip(ClipNames names, std::string_view action, NpcFamily weapon);
  // Returns any clip that looks like a blow, for a swing or a cast without a clip of its own. `family` may be empty.
  static std::string_view NpcStrike(ClipNames names, std::string_view action, std::string_view family);
  // Returns any clip that can be looped without looking like an injury.
  static std::string_view NpcIdle(ClipNames names);
};

}  // namespace orvessa
