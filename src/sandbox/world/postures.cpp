/*
 * Lets actors sit, make gestures and ride, and handles the answer to an offered revival. The
 * constructor ties action numbers, a page link, developer commands and one request to the private
 * methods Sit, Show and Ride. These check the actor's state first, then change the body and tell
 * everybody. StandUp is a free function because other features also call it before an action of
 * their own.
 */
#include "sandbox/world/postures.h"
#include "sample_game/cast.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/world.h"
#include "state/messages/message_ids.h"
#include "state/world/world_opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr int SitAction = 0, DismountAction = 38;
constexpr int GroundMountType = 1;
constexpr std::string_view Farewell =
    "<html><body><p>Держись за щетину. Слезешь, и он сам найдёт дорогу домой.</p></body></html>";
constexpr int RevivalMilliseconds = 60000;

// `action` is the number a client asks with and `social` the one sent to everybody: action 12
// shows gesture 2.
struct Gesture {
  int action, social;
};
constexpr int Greeting = 2;
constexpr Gesture Gestures[] = {{12, Greeting}, {13, 3},  {14, 4},  {25, 5},  {24, 6},  {26, 7},
                                {29, 8},        {30, 9},  {31, 10}, {33, 11}, {34, 12}, {35, 13},
                                {62, 14},       {66, 15}, {87, 28}, {88, 29}, {89, 30}};

// Sitting, gestures and riding; and, for developers, dying and reviving on the spot.
class Postures final : public Feature {
 public:
  // The callbacks keep `this`, so the feature has to live as long as the world may call them.
  explicit Postures(World& world) : Feature(world) {
    world.OnAction(SitAction, [this](Request r) {
      if (!Sit(r.player, !r.player.body.sitting)) r.Refuse();
    });
    for (const Gesture& gesture : Gestures) {
      world.OnAction(gesture.action, [this, gesture](Request r) {
        if (!Show(r.player, gesture.social)) r.Refuse();
      });
    }
    world.OnAction(DismountAction, [this](Request r) { r.player.body.Mounted() ? Ride(r.player, 0) : r.Refuse(); });

    world.OnBypass("mounts", [this](const Command& c) {
      if (!c.player.body.Mounted()) Ride(c.player, sample::npcs::SaddledBoar);
      // Whether he is mounted is checked again, because Ride returns without a mount when StandUp
      // refuses. A player who was mounted already gets the page as well.
      c.player.Tell(c.player.body.Mounted() ? packets::NpcPage(c.player.targetId, Farewell) : packets::ActionFailed());
    });

    world.OnCommand("sit", [this](const Command& c) { Sit(c.player, true); });
    world.OnCommand("stand", [this](const Command& c) { Sit(c.player, false); });
    world.OnCommand("social", [this](const Command& c) { Show(c.player, c.Number(0, Greeting)); });
    world.OnCommand("ride", [this](const Command& c) { Ride(c.player, c.Number(0, sample::npcs::SaddledBoar)); });
    world.OnCommand("dismount", [this](const Command& c) { Ride(c.player, 0); });
    world.OnCommand("die", [&world](const Command& c) { world.Hurt(c.player, c.player.body.hp, nullptr); });
    world.OnCommand("rise", [&world](const Command& c) { world.Raise(c.player); });
    world.OnCommand("offer-revival", [](const Command& c) {
      const SystemMessage question{MessageId::RevivalQuestion, {{.text = packets::Spoken(c.Word(0, "Эйра"))}}};
      c.player.Tell(packets::Confirmation(question, RevivalMilliseconds, 0));
    });
    world.On(WorldRequestOpcode::AnswerConfirmation, [this](Request r) {
      // Declarators are evaluated from left to right, so the three fields are read in wire order.
      const int question = r.fields.D(), accepted = r.fields.D(), requester = r.fields.D();
      if (!accepted) return;
      if (question == MessageId::RevivalQuestion) this->world.Raise(r.player);
      // Each feature hears of an accepted question and gets its id to tell whether it is
      // concerned. A declined one ends above and reaches none.
      for (const auto& feature : this->world.Features()) feature->Confirmed(r.player, question, requester);
    });
  }

  void Died(Actor& victim, Actor*) override {
    // Cleared before Ride, which would otherwise ask StandUp, and a refusal there would leave the
    // dead actor mounted.
    victim.body.sitting = false;
    // The exchange closes the store and tells whether there was one, so the actor is shown again
    // only when its sign has to go.
    if (std::exchange(victim.body.operationType, StoreOperation::None) != StoreOperation::None) world.Show(victim);
    if (victim.body.Mounted()) Ride(victim, 0);
  }

 private:
  // Returns false when nothing changes, also when the actor already has the wanted posture.
  // Getting up is left to StandUp, which may refuse; sitting down stops the actor first.
  bool Sit(Actor& actor, bool sitting) {
    WorldEntity& body = actor.body;
    if (body.dead || body.Mounted() || body.sitting == sitting) return false;
    if (!sitting) return StandUp(world, actor);
    world.Stop(actor);
    body.sitting = true;
    world.TellAll(packets::WaitType(actor.Id(), Posture::Sit, body.position));
    return true;
  }

  bool Show(Actor& actor, int social) {
    // StandUp is asked last, since it changes the actor: a gesture refused for another reason must
    // not make him get up.
    if (actor.body.dead || actor.body.Mounted() || !StandUp(world, actor)) return false;
    world.TellAll(packets::SocialAction(actor.Id(), social));
    return true;
  }

  // A `templateId` of 0 dismounts.
  void Ride(Actor& actor, int templateId) {
    const sample::NpcTemplate* mount = sample::FindNpc(templateId);
    const bool flies = mount && mount->kind == sample::NpcKind::FlyingMount;
    if (templateId != 0 && !flies && !(mount && mount->kind == sample::NpcKind::Mount))
      throw ArgumentError("Nobody rides that");
    if (actor.body.sitting && !StandUp(world, actor)) return;
    // The dead are not stopped, as Died also comes here to dismount them.
    if (!actor.body.dead) world.Stop(actor);
    actor.body.runSpeed = mount ? mount->runSpeed : WorldEntity::DefaultRunSpeed;
    actor.body.mountNpcId = templateId;
    // 0 means no mount. The type, speed and id are set before the packets go out, because Show may
    // send the actor as he now is.
    actor.body.mountType = !mount ? 0 : flies ? WorldEntity::FlyingMountType : GroundMountType;
    world.TellAll(packets::Ride(actor.Id(), actor.body.mountType, templateId, actor.body.position));
    if (!world.FollowElement(actor)) world.Show(actor);  // a flight may have ended over water
  }
};

}  // namespace

bool StandUp(World& world, Actor& actor) {
  WorldEntity& body = actor.body;
  // Checked before the posture, so someone who watches is refused even when he is on his feet.
  if (actor.watches) return false;
  if (body.sitting && body.HasStoreSign()) {
    actor.Tell(packets::ScreenText({.text = "Сначала закройте лавку: коснитесь её вывески"}));
    return false;
  }
  // Only an actor who was sitting causes a packet. One who already stands simply gets true, so
  // callers need not check first.
  if (std::exchange(body.sitting, false)) world.TellAll(packets::WaitType(actor.Id(), Posture::Stand, body.position));
  return true;
}

bool IsAtPeace(const Actor& player) {
  if (player.foeId != 0) player.Tell(packets::ScreenText({.text = "Сначала закончи бой"}));
  return player.foeId == 0;
}

void AddPostures(World& world) { world.Add<Postures>(); }

}  // namespace orvessa::sandbox
