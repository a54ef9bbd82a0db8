#pragma once

#include <memory>
#include <vector>

#include "runtime/subscription.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

class ActorFeatures;
class AssetGallery;
class EffectAssets;
struct ClientState;

// All that flashes, flies and smokes, in the order in which it is built.
class EffectFeatures {
  Engine& engine;
  const ClientState& client;
  ActorFeatures& actors;
  AssetGallery& host;

 public:
  EffectFeatures(Engine& engine, const ClientState& client, ActorFeatures& actors, AssetGallery& host);
  ~EffectFeatures();

  // When the session ends.
  void Reset();

  // ---- The frame, in this order.
  // After the actors have moved.
  void Update();

  const std::shared_ptr<EffectAssets> assets;

 private:
  std::vector<Subscription> subscriptions;
};

}  // namespace orvessa
