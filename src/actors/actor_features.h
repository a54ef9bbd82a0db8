#pragma once

#include "actors/animation/clip_choice.h"
#include "actors/crowd/crowd_tier.h"
#include "actors/dressing/actor_dresser.h"
#include "actors/dressing/world_emblems.h"
#include "actors/motion/actor_motion.h"
#include "actors/mounts/actor_attachments.h"
#include "actors/prefetch/appearance_prefetch.h"
#include "actors/presence/actor_fades.h"
#include "actors/presence/actor_selection.h"
#include "actors/presence/actor_spawner.h"
#include "actors/presence/ground_shade.h"
#include "actors/templates/actor_templates.h"

namespace orvessa {

class StreamedWorld;

// All that shows actors, in the order in which it is built. The templates stand beside it, because the lobby uses them
// too. The walk over the chosen actors calls much that stands above, and is the client's: ActorPass.
class ActorFeatures {
  Engine& engine;
  const ClientState& client;
  AssetGallery& host;

 public:
  ActorFeatures(Engine& engine, const ClientState& client, ActorState& state, ActorTemplates& templates,
                AssetGallery& host, StreamedWorld& world);
  ~ActorFeatures();

  void Join(PacketChain& chain);
  // Also when the app comes back.
  void Pause();
  // Nobody is shown afterwards.
  void Reset();
  // The own character, while its world is being prepared. Its template is loaded.
  void SpawnPlayer(const std::string& job);

  // ---- The frame, in this order. The first also runs without a session.
  void BeginFrame();
  void UpdateAttachments();
  void ChooseActors();
  // Here comes the pass.
  void FaceTargets();
  void ShadeGround();
  void ReportDiagnostics();

  ActorState& state;
  ActorTemplates& templates;
  const std::unique_ptr<ActorGround> ground;
  GroundHeightCache heights{*ground};
  ActorDresser dresser;
  SkillClipBank skillClips;
  CrowdTier crowd;
  ClipChoice clips{client, state, skillClips};
  ActorMotion motion{engine, client, state, *ground};
  ActorFades fades{engine, client, state};
  WorldEmblems emblems{client, state, fades};
  ActorSpawner spawner{client, state, {templates, dresser, heights, motion, clips, fades, crowd}};
  ActorSelection selection{engine, client, state, host, templates, spawner};
  AppearancePrefetch prefetch{engine, client, state, host, templates};
  ActorAttachments attachments{client, state, host, templates, dresser};
  GroundShade shade;

 private:
  void Connect();
  void ObservePacket(const WorldPacket& packet);
  void RemoveEverybody();
  void AnswerMemoryPressure();

  Owned<Component> crowdDriver;
  double nextTrim = 0;
  std::vector<Subscription> subscriptions;
};

}  // namespace orvessa
