/*
 * Holds sound names as views of string literals, which stay valid for the whole run and can stand
 * in constant tables such as the playback's preload list.
 */
#pragma once

#include <array>
#include <string_view>

// Names of the sounds that the client requests from every bank.
namespace orvessa::SoundNames {

using Variants = std::array<std::string_view, 3>;

inline constexpr std::string_view Click = "InterfaceSound.Interface.click_01";

// The playback preloads all three entries by index, here and in WalkSteps. A forgotten initializer
// would still compile and leave an empty name.
inline constexpr Variants RunSteps{"ChrSound.Step_Default.default_run_01", "ChrSound.Step_Default.default_run_02",
                                   "ChrSound.Step_Default.default_run_03"};
inline constexpr Variants WalkSteps{"ChrSound.Step_Default.default_walk_01", "ChrSound.Step_Default.default_walk_02",
                                    "ChrSound.Step_Default.default_walk_03"};
inline constexpr std::string_view SwimStroke = "ChrSound.Swim.Swim_Public";
// Unlike WaterOut, this does not begin with "ChrSound".
inline constexpr std::string_view WaterIn = "StepSound.water.Water_In";
inline constexpr std::string_view WaterOut = "ChrSound.Step_Water.Water_Out";

inline constexpr std::string_view SoulshotCast = "SkillSound.soul_shot.soul_shot_cast";
inline constexpr std::string_view SpiritshotCast = "SkillSound.soul_shot.spirits_shot_cast";
inline constexpr std::string_view SoulshotHit = "SkillSound.soul_shot.soul_shot_shot";
inline constexpr std::string_view CriticalHit = "SkillSound.critical_hit.critical_hit";

}  // namespace orvessa::SoundNames
