#pragma once

#include <set>
#include <string>

#include "actors/animation/skill_animation_catalog.h"
#include "actors/animation/skill_clip_bank.h"
#include "runtime/event.h"

namespace orvessa {

struct ActorState;
struct ClientState;
struct ShownActor;
struct WorldEntity;

// Chooses the clip of an actor, its speed and its start time. Called for every actor in every frame; it searches for a
// clip only when something that the choice depends on has changed.
class ClipChoice {
 public:
  static constexpr float CrossFadeSeconds = 0.15f;

  ClipChoice(const ClientState& client, ActorState& actors, SkillClipBank& bank)
      : client(client), actors(actors), bank(bank) {}

  // `action` is an ActorAction. Water, a mount, a stance or a server action may replace it.
  void Animate(WorldEntity& actor, ShownActor& shown, std::string_view action, double now);

  // Called once a frame. Stops posing NPCs that are out of view, except the target.
  void UpdateAnimationCulling();
  bool AlwaysAnimates(const WorldEntity& actor) const;

  // Raised when an NPC begins a blow, a cast, a gesture or its death, to play the clip's sounds.
  Event<const WorldEntity&, const ClipState&> NpcClipStarted;

 private:
  struct Wish;

  void FetchActionClips(const WorldEntity& actor, ClipPlayer& player, double now);
  Wish Consider(WorldEntity& actor, ShownActor& shown, std::string_view action, double now);
  void ConsiderCast(Wish& wish);
  void ResolveCastPose(const Wish& wish, const SkillAnimationCatalog& catalog);
  std::string_view FirstChoice(const Wish& wish) const;
  std::string_view Fallback(const Wish& wish);
  std::string_view NpcFallback(const Wish& wish);
  void Apply(const Wish& wish, ClipState& state);
  bool Attach(const WorldEntity& actor, std::string_view prefix, ClipPlayer* player, SkillClipBank::Urgency urgency);
  bool FirstTime(std::string warning) { return warned.insert(std::move(warning)).second; }
  void SetAlwaysAnimate(int id);

  const ClientState& client;
  ActorState& actors;
  SkillClipBank& bank;
  SharedSkillAnimationCatalog skills;
  std::set<std::string> warned;
  std::string bankName;  // kept only to avoid allocations when querying the bank
  int alwaysTarget = 0;
};

}  // namespace orvessa
