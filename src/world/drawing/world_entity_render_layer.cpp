/*
 * Moves a model to the layer and stops its clip players, which then no longer play on start.
 */
#include "world/drawing/world_entity_render_layer.h"

#include "engine/animation/clip_player.h"
#include "engine/scene/scene_object.h"

namespace orvessa {
namespace {

std::vector<ClipPlayer*> PlayersOf(const SceneObject& model) {
  std::vector<ClipPlayer*> players;
  model.Collect(players, Include::Everything);
  return players;
}

}  // namespace

void WorldEntityRenderLayer::Configure(SceneObject& model, bool cullOffScreen) {
  model.SetLayer(Layer, true);
  for (ClipPlayer* player : PlayersOf(model)) {
    player->playsOnStart = false;
    player->Stop();
    player->onlyWhenSeen = cullOffScreen;
  }
}

// Replaces the choice made by Configure: with always set, clips pose the model even while it is
// not visible.
void WorldEntityRenderLayer::SetAlwaysAnimate(SceneObject& model, bool always) {
  for (ClipPlayer* player : PlayersOf(model)) player->onlyWhenSeen = !always;
}

}  // namespace orvessa
