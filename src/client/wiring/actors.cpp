/*
 * Connects the actors to the packets, to the entry into the world and to the changes of region.
 * The subscriptions are kept in the feature set, and their callbacks refer to the actor features,
 * which must therefore exist beforehand and stay in place.
 */
#include "client/wiring/actors.h"

#include "actors/actor_features.h"
#include "client/client_features.h"
#include "measure/game_performance.h"

namespace orvessa {

void WireActors(ClientFeatures& f) {
  ActorFeatures& actors = *f.actorFeatures;
  actors.Join(f.packets);
  f.entry.spawnPlayer = std::bind_front(&ActorFeatures::SpawnPlayer, &actors);
  // The measurement goes in first, so that the counter reports the limit as it stands after this
  // observation.
  f.scenery.renderBudget.observeMainThread = [&lod = f.actors.lod](double smoothedMs, double budgetMs, double seconds) {
    lod.ObserveMainThread(smoothedMs, budgetMs, seconds);
    GamePerformance::Counter("Actors.DetailedLimit", lod.EffectiveDetailedActors());
  };
  f.wires.push_back(f.regionEntry.PlayerTeleported.Subscribe([&] { actors.spawner.ResetNpcLogicalAnchors(); }));
  f.wires.push_back(f.regionEntry.Leaving.Subscribe([&] { actors.templates.bodies.TrimUnused(); }));
  f.wires.push_back(f.regionEntry.MotionReset.Subscribe([&] { actors.motion.ResetMotionPresentation(); }));
}

}  // namespace orvessa
