/*
 * Asks GamePerformance for one handle for each measured place while static objects are
 * initialized, so that code which runs very often can use a finished handle instead of passing the
 * name again. The constants are inline, so the whole program shares one object for each, however
 * many sources include the header. They are const and serve only as keys; the measuring itself
 * happens where they are used.
 */
#pragma once

#include "measure/game_performance.h"

// The handles of the hottest places.
namespace orvessa::PerformanceScopes {

inline const auto GroundingPlace = GamePerformance::Handle("Actors.Grounding.Place");
inline const auto Animate = GamePerformance::Handle("Actors.Animate");
inline const auto GroundNarrowPhase = GamePerformance::Handle("World.GroundNarrowPhase");
inline const auto ApplyEvent = GamePerformance::Handle("Network.ApplyEvent");
inline const auto AnimationSetMovement = GamePerformance::Handle("Actors.AnimationSetMovement");
inline const auto LodAnimationSample = GamePerformance::Handle("Actors.LodAnimationSample");
inline const auto OwnedGroundQuery = GamePerformance::Handle("World.OwnedGroundQuery");
inline const auto AnimationSelectAndApply = GamePerformance::Handle("Actors.AnimationSelectAndApply");
inline const auto AnimationCrossFade = GamePerformance::Handle("Actors.AnimationCrossFade");
inline const auto NameplateProgress = GamePerformance::Handle("UI.NameplateProgress");
inline const auto NameplateVisibility = GamePerformance::Handle("UI.NameplateVisibility");
inline const auto NameplateBind = GamePerformance::Handle("UI.NameplateBind");
inline const auto SurfaceQuery = GamePerformance::Handle("World.SurfaceQuery");

}  // namespace orvessa::PerformanceScopes
