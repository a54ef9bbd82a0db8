#pragma once

#include "client/entry/load_reporter.h"
#include "client/entry/loading_tips.h"
#include "host/world_host.h"

namespace orvessa {

// The screen shown while the player's world is prepared: a bar that keeps moving, and the tips.
class LoadingScreen {
 public:
  LoadingScreen(Engine& engine, const ClientState& client, const WorldHost& world, const LoadReporter& load)
      : engine(engine), client(client), world(world), load(load), tips(engine) {}

  // The progress goes into `parent`, the tips into the screen layer.
  void BuildEnteringProgress(const Ref<Element>& parent, const Ref<Element>& screen);

 private:
  struct View;

  void Advance(View& view);
  void ShowActivity(View& view) const;

  Engine& engine;
  const ClientState& client;
  const WorldHost& world;
  const LoadReporter& load;
  LoadingGlide glide;
  LoadingTips tips;
  int tipsGeneration = -1;
};

}  // namespace orvessa
