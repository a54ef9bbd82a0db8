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

// All features that show actors, in the order in which they are built. The templates are separate, because the lobby
// uses them too. The chosen actors are updated by the client's ActorPass, because that also calls higher layers.
class ActorFeatures {
  Engine& engine;
  const ClientState& client;
  ContentHost& host;

 public:
  ActorFeatures(Engine& engine, const ClientState& client, ActorState& state, ActorTemplates& templates,
                ContentHost& host, StreamedWorld& world);
  ~ActorFeatures();

  void Join(PacketChain& chain);
  // Called when the app is paused and when it resumes.
  void Pause();
  // Removes all shown actors.
  void Reset();
  // Shows the own character while its world is being prepared. Its template must be loaded.
  void SpawnPlayer(const std::string& modelId);

  // ---- Steps of a frame, in this order. BeginFrame also runs without a session.
  void BeginFrame();
  void UpdateAttachments();
  void ChooseActors();
  // ActorPass runs here.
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
