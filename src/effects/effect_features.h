#pragma once

#include <memory>
#include <vector>

#include "effects/bank/effect_bank_opener.h"
#include "effects/combat/combat_visuals.h"
#include "effects/markers/actor_markers.h"

namespace engine {
class Engine;
}

namespace orvessa {

class ActorFeatures;
class ContentHost;
class WorldGlows;

// All visual effects, in the order in which they are built.
class EffectFeatures {
  const ClientState& client;
  ActorFeatures& actors;
  ContentHost& host;

 public:
  EffectFeatures(Engine& engine, const ClientState& client, ActorFeatures& actors, ContentHost& host,
                 WorldGlows& glows);
  ~EffectFeatures();

  // Starts reading the catalog, so that it is ready for the first fight.
  void Preload();
  // Called when the session ends.
  void Reset();

  // ---- Steps of a frame. RequestBank is called with the interface, Update after the actors.
  void RequestBank();
  void Update();

  const std::shared_ptr<EffectAssets> assets;
  EffectBankOpener bank;
  ActorMarkers markers;
  CombatVisuals combat;
};

}  // namespace orvessa
