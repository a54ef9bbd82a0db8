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
class AssetGallery;
class WorldGlows;

// All that flashes, flies and smokes, in the order in which it is built.
class EffectFeatures {
  const ClientState& client;
  ActorFeatures& actors;
  AssetGallery& host;

 public:
  EffectFeatures(Engine& engine, const ClientState& client, ActorFeatures& actors, AssetGallery& host,
                 WorldGlows& glows);
  ~EffectFeatures();

  // Starts to read the catalog, so that it is there for the first fight.
  void Preload();
  // When the session ends.
  void Reset();

  // ---- The frame. The first belongs to the interface's pass, the second follows the actors.
  void RequestBank();
  void Update();

  const std::shared_ptr<EffectAssets> assets;
  EffectBankOpener bank;
  ActorMarkers markers;
  CombatVisuals combat;
};

}  // namespace orvessa
