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

// Decides which clip an actor plays, how fast and from where. It is asked for every actor in every frame, and looks
// for a clip only when something that the choice depends on has changed.
class ClipChoice {
 public:
  static constexpr float CrossFadeSeconds = 0.15f;

  ClipChoice(const ClientState& client, ActorState& actors, SkillClipBank& bank)
      : client(client), actors(actors), bank(bank) {}

  // `action` is an ActorAction. Water, a mount, a stance or an action of the server may put another in its place.
  void Animate(WorldEntity& actor, ShownActor& shown, std::string_view action, double now);

  // NPCs that nobody sees are not posed, unless they are the target. Once a frame.
  void UpdateAnimationCulling();
  bool AlwaysAnimates(const WorldEntity& actor) const;

  // An NPC has begun a blow, a cast, a gesture or its death: for the sounds that belong to the clip.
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
  std::string bankName;  // only so that asking the bank allocates nothing
  int alwaysTarget = 0;
};

}  // namespace orvessa
