/*
 * Runs duels from challenge to result. A request of the player or his consent to a companion's
 * challenge leads to Prepare, which records the duel and starts the countdown; Begin then opens
 * the fight, Tick watches health and time, and End clears up and tells the outcome. The record in
 * `duels`, one per player, is what joins these steps: without it Begin and End do nothing. Rivals
 * are kept by id and looked up anew at each step, since they may leave the world in between.
 */
#include <map>

#include "sample_game/messages.h"
#include "sandbox/community/companions.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/relation_packets.h"
#include "sandbox/packets/spoken.h"
#include "state/friends/relation_requests.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

namespace message = sample::message;

constexpr double ThinkingSeconds = 1, CountdownSeconds = 5, ReportSeconds = 0.5, FightSeconds = 114,
                 PartyFightSeconds = 84;
// A fighter with no more than this share of his health has lost.
constexpr double DefeatedShare = 0.5;

DuelOpponent RecordOf(const WorldEntity& b) {
  using packets::Whole;
  return {b.name,         b.objectId,  b.classId,      b.level,     Whole(b.hp),
          Whole(b.maxHp), Whole(b.mp), Whole(b.maxMp), Whole(b.cp), Whole(b.maxCp)};
}

// Duels of a player with a companion who is in the world. Command: "invite-duel [NAME]".
class Duels final : public Feature {
 public:
  explicit Duels(World& world) : Feature(world) {
    world.On(RelationRequest::DuelStart, [this](Request r) {
      // The name comes before the party flag in the request, so both are read before anything is
      // refused. A player who already has a duel gets the same message as for an unknown name.
      const Actor* rival = Rival(r.fields.S(MaximumPlayerNameLength));
      const bool party = r.fields.D() == 1;
      if (!rival || duels.contains(r.player.Id())) return r.player.Tell(MessageId::NobodyOfThatName);
      if (!IsInCall(r.player, *rival)) return;
      this->world.After(ThinkingSeconds, r.player,
                        [this, id = rival->Id(), party](Actor& player) { Prepare(player, id, party); });
    });
    world.On(RelationRequest::DuelAnswer, [this](Request r) {
      r.fields.Skip(2 * sizeof(std::int32_t));
      // Taking the challenge out uses it up, whether the answer is yes or no. Without an open
      // challenge the answer is ignored.
      const auto challenger = challengers.extract(r.player.Id());
      const Actor* rival = challenger && r.fields.D() == 1 ? this->world.Find(challenger.mapped()) : nullptr;
      if (rival && IsInCall(r.player, *rival)) Prepare(r.player, rival->Id(), /*party=*/false);
    });
    world.On(RelationRequest::DuelSurrender, [this](Request r) { End(r.player, message::DuelLost); });
    world.OnCommand("invite-duel", [this, &world](const Command& c) {
      const Actor* rival = Rival(c.Word(0, Companions(world).front().name));
      if (!rival) throw ArgumentError("No such companion is here");
      // A newer challenge replaces one that is still unanswered.
      challengers[c.player.Id()] = rival->Id();
      c.player.Tell(packets::DuelChallenge(rival->body.name, /*party=*/false));
    });
  }

 private:
  // `fighting` stays false during the countdown. With `reportAt` at 0, the first Tick of the fight
  // reports the rival's state at once, unless the duel is decided.
  struct Duel {
    std::int32_t rivalId;
    bool party, fighting = false;
    double reportAt = 0, endsAt = 0;
  };

  // A rival must be in the world, be no real player, which `tell` shows, and be among the
  // companions that FindCompanion searches.
  Actor* Rival(std::string_view name) const {
    Actor* actor = world.FindPlayer(name);
    return actor && !actor->tell && FindCompanion(world, name) ? actor : nullptr;
  }

  // Tells the player if the rival is too far away.
  static bool IsInCall(const Actor& player, const Actor& rival) {
    if (HorizontalDistance(rival.body.position, player.body.position) <= CallingDistance) return true;
    player.Tell(packets::ScreenText({.text = packets::Spoken("{0} слишком далеко: дуэли не будет", rival.body.name)}));
    return false;
  }

  void Prepare(Actor& player, std::int32_t rivalId, bool party) {
    const Actor* rival = world.Find(rivalId);
    // The emplace fails if a duel is already recorded, so two requests within the thinking time
    // lead to one duel.
    if (!rival || !duels.emplace(player.Id(), Duel{rivalId, party}).second) return;
    player.Tell(packets::Words(DuelOpcode::Ready, {party}));
    player.Tell(MessageId::DuelCountdown, {NumberArgument(std::int64_t(CountdownSeconds))});
    player.Tell(packets::DuelOpponent(RecordOf(rival->body)));
    world.After(CountdownSeconds, player, [this](Actor& self) { Begin(self); });
  }

  void Begin(Actor& player) {
    const auto duel = duels.find(player.Id());
    // The player may have surrendered during the countdown.
    if (duel == duels.end()) return;
    Actor* rival = world.Find(duel->second.rivalId);
    if (!rival) return End(player, message::DuelWon);
    duel->second.fighting = true;
    duel->second.endsAt = world.Now() + (duel->second.party ? PartyFightSeconds : FightSeconds);
    // Both are healed before the fight, because a fighter who came with half his health or less
    // would lose at the next Tick.
    for (Actor* fighter : {&player, rival}) world.Heal(*fighter, fighter->body.maxHp);
    rival->body.attackable = true;
    world.Show(*rival);
    player.Tell(packets::Words(DuelOpcode::Start, {duel->second.party}));
    world.Fight(*rival, player);
  }

  // Removes the record first, so a second call for the same duel has no effect. It works during
  // the countdown too, and when the rival is gone; then only the player's side is cleared.
  void End(Actor& player, int outcome) {
    const auto duel = duels.extract(player.Id());
    if (!duel) return;
    if (Actor* rival = world.Find(duel.mapped().rivalId)) {
      rival->body.attackable = false;
      world.EndFight(*rival);
      for (auto& [id, actor] : world.Actors()) {
        if (actor.foeId == rival->Id()) world.EndFight(actor);  // the player's pet
      }
      world.Show(*rival);
    }
    world.EndFight(player);
    player.Tell(packets::Words(DuelOpcode::End, {0}));
    player.Tell(outcome);
    player.Tell(packets::ScreenText({.systemMessageId = outcome}));
  }

  // Must end the duel while the player is still here: Tick dereferences the player of each
  // recorded duel without a check.
  void Leaving(Actor& player) override {
    End(player, message::DuelLost);
    challengers.erase(player.Id());
  }

  // Of 3000 health, 1500 is a defeat and 1501 is not.
  static bool IsDefeated(const WorldEntity& body) { return body.dead || body.hp <= DefeatedShare * body.maxHp; }

  // Collects the outcomes first and ends the duels afterwards, because End erases from the map
  // that the loop walks. Defeat is checked before time, so a blow at the last moment still
  // decides. If both are defeated, the player has lost; if the rival is gone, he has won unless
  // defeated himself.
  void Tick() override {
    std::vector<std::pair<std::int32_t, int>> over;
    for (auto& [id, duel] : duels) {
      const Actor& player = *world.Find(id);
      const Actor* rival = world.Find(duel.rivalId);
      if (!duel.fighting) continue;
      if (!rival || IsDefeated(rival->body) || IsDefeated(player.body)) {
        over.emplace_back(id, IsDefeated(player.body) ? message::DuelLost : message::DuelWon);
      } else if (world.Now() >= duel.endsAt) {
        over.emplace_back(id, message::DuelDrawn);
      } else if (world.Now() >= duel.reportAt) {
        duel.reportAt = world.Now() + ReportSeconds;
        player.Tell(packets::DuelOpponent(RecordOf(rival->body)));
      }
    }
    for (const auto& [id, outcome] : over) End(*world.Find(id), outcome);
  }

  std::map<std::int32_t, Duel> duels;                // by player
  std::map<std::int32_t, std::int32_t> challengers;  // by player
};

}  // namespace

void AddDuels(World& world) { world.Add<Duels>(); }

}  // namespace orvessa::sandbox
