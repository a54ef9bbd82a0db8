#pragma once

#include "actors/presence/actor_fade_pool.h"

namespace orvessa {

struct ActorState;
struct ClientState;

// Decides when avatars fade: when they appear, when they disappear in view of the camera, and while they sneak.
class ActorFades {
 public:
  static constexpr float StealthAlpha = 0.45f;
  static constexpr int StealthScanFrames = 6;

  ActorFades(Engine& engine, const ClientState& client, ActorState& actors);

  void FadeIn(SceneObject& avatar) { pool.FadeIn(avatar); }
  // `retire` runs when the avatar is no longer visible, which may be at once.
  void FadeOut(SceneObject& avatar, Action retire);
  // Restores the avatar's own materials at once.
  void Cancel(const SceneObject& avatar) { pool.Cancel(avatar); }
  // Once a frame.
  void StepActorFades();
  void FlushActorFades() { pool.FinishAll(); }
  int Active() const { return pool.Active(); }

 private:
  void StepActorStealth();

  const Engine& engine;
  const ClientState& client;
  ActorState& actors;
  ActorFadePool pool;
  int nextStealthScan = 0;
};

}  // namespace orvessa
