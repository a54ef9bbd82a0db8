#pragma once

#include "actors/animation/clip_names.h"

namespace orvessa {

struct WorldEntity;

// From what an actor does to the name of an action, and from there to a clip. Clips are named by a stem, a family of
// weapons and perhaps a body: "Atk01_2HS_MElf".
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
  // Of a swing or a cast; 0 for any other action.
  static double Duration(const WorldEntity& actor, std::string_view action);
  static double Elapsed(const WorldEntity& actor, std::string_view action, double now);

  // The requested name, or one that begins with it; loosely also any clip of the action.
  static std::string_view Select(ClipNames names, std::string_view requested, std::string_view action, Match match);
  // This very name, or else one that begins with it.
  static std::string_view SelectAnimation(ClipNames names, std::string_view prefix);

  static NpcFamily NpcWeaponFamily(int rightItem, int leftItem);
  static std::string_view NpcFamilyClip(ClipNames names, std::string_view action, NpcFamily weapon);
  // Anything that looks like a blow, for a swing or a cast that has no clip. The family may be empty.
  static std::string_view NpcStrike(ClipNames names, std::string_view action, std::string_view family);
  // Anything that can be looped without looking hurt.
  static std::string_view NpcIdle(ClipNames names);
};

}  // namespace orvessa
