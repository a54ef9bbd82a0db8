#include "effects/effect_features.h"

#include "actors/actor_features.h"
#include "effects/skills/effect_assets.h"
#include "host/asset_gallery.h"
#include "measure/run_step.h"
#include "session/client_state.h"

namespace orvessa {

EffectFeatures::EffectFeatures(Engine& engine, const ClientState& client, ActorFeatures& actors, AssetGallery& host)
    : engine(engine), client(client), actors(actors), host(host), assets(std::make_shared<EffectAssets>(client.clock)) {
  (void)this->engine, (void)this->client, (void)this->actors, (void)this->host;
}

EffectFeatures::~EffectFeatures() = default;

void EffectFeatures::Reset() {}

void EffectFeatures::Update() {
  RunStep("effect files", [&] { assets->Pump(); });
}

}  // namespace orvessa
