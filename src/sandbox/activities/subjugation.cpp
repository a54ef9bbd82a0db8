/*
 * Turns killed beasts into points, points into keys, and keys with money into random rewards. Died
 * adds to a player's score, Draw spends its keys and hands the rewards to the Bag, and the Tell
 * methods report the score to the client. All of them share one map of scores, whose entries
 * appear on first use and are not erased when a player leaves.
 */
#include <algorithm>

#include "sample_game/sidebar.h"
#include "sandbox/community/companions.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/packet_fields.h"
#include "state/sidebar/sidebar_requests.h"

namespace orvessa::sandbox {
namespace {

using sample::HuntingGround;

constexpr int PointsOfBeast = 40, FirstKeys = 3, KeysOfPeriod = 30, Whole = 10'000, RankedPlayers = 4,
              PointsBetweenRanks = 115;

// Subjugation. Every killed beast counts for the first ground.
class Subjugation final : public Feature {
 public:
  explicit Subjugation(World& world) : Feature(world) {
    world.On(SidebarRequest::Subjugation, [this](Request r) { TellGrounds(r.player); });
    world.On(SidebarRequest::SubjugationRewards, [this](Request r) { TellRewards(r.player, r.fields.D()); });
    world.On(SidebarRequest::SubjugationRank, [this](Request r) { TellRanks(r.player, r.fields.D()); });
    world.On(SidebarRequest::SubjugationDraw, [this](Request r) { Draw(r); });
  }

 private:
  // A new score starts with three keys. They are not counted in `earned`, so they take nothing
  // from the 30 that kills can bring.
  struct Score {
    int points = 0, keys = FirstKeys, earned = 0;
  };

  Score& Of(const Actor& player, int ground) { return scores[player.Id()][ground]; }

  static const HuntingGround* Find(int id) {
    const auto grounds = sample::HuntingGrounds();
    const auto found = std::ranges::find(grounds, id, &HuntingGround::id);
    return found == grounds.end() ? nullptr : &*found;
  }

  void Died(Actor& victim, Actor* killer) override {
    const Actor* player = world.PlayerBehind(killer);
    if (!player || victim.role != Actor::Role::Beast) return;
    const HuntingGround& ground = sample::HuntingGrounds().front();
    Score& score = Of(*player, ground.id);
    score.points += PointsOfBeast;
    // At most one key comes from a kill, and the remainder is kept: if a key cost 100 points, the
    // third beast would bring 120, leaving one key more and 20 points. Once 30 keys are earned,
    // points go on growing without turning into keys.
    if (score.points >= ground.pointsPerKey && score.earned < KeysOfPeriod) {
      score.points -= ground.pointsPerKey;
      ++score.keys;
      ++score.earned;
    }
    player->Tell(packets::Words(SidebarOpcode::ActivePurge, {ground.id, score.points, score.keys, 0}));
  }

  void TellGrounds(const Actor& player) {
    WireWriter w = packets::Begin(SidebarOpcode::Purges);
    w.D(int(sample::HuntingGrounds().size()));
    for (const HuntingGround& ground : sample::HuntingGrounds()) {
      const Score& score = Of(player, ground.id);
      w.D(ground.id).D(score.points).D(score.keys).D(KeysOfPeriod - score.earned);
    }
    player.Tell(w.Bytes());
  }

  void TellRewards(const Actor& player, int id) {
    const HuntingGround* ground = Find(id);
    if (!ground) return;
    WireWriter w = packets::Begin(SidebarOpcode::PurgeRewards);
    w.D(id).D(Of(player, id).keys).D(int(ground->rewards.size()));
    for (const sample::SidebarItem& reward : ground->rewards) w.D(reward.chance);
    player.Tell(w.Bytes());
  }

  void TellRanks(const Actor& player, int id) {
    const std::vector<WorldEntity> others = Companions(world, RankedPlayers);
    WireWriter w = packets::Begin(SidebarOpcode::PurgeRanks);
    w.D(int(others.size()));
    // Points fall evenly with rank: four companions get 460, 345, 230 and 115. The player is put
    // right behind them, here fifth, whatever his own points.
    for (int i = 0; i < std::ssize(others); ++i)
      w.S(others[i].name).D(PointsBetweenRanks * int(others.size() - i)).D(i + 1);
    player.Tell(w.D(id).D(Of(player, id).points).D(int(others.size()) + 1).Bytes());
  }

  void Draw(Request r) {
    const int id = r.fields.D(), attempts = r.fields.D();
    const HuntingGround* ground = Find(id);
    std::map<int, std::int64_t> drawn;
    // The order matters: the ground is checked before it is used, and money is taken last, so a
    // refused draw costs nothing. The count must be positive, and it is widened before multiplying
    // so that the cost cannot overflow an int.
    const bool paid = ground && attempts > 0 && attempts <= ground->maxDraw && attempts <= Of(r.player, id).keys &&
                      world.Get<Bag>().Take(r.player, Bag::Money, std::int64_t(attempts) * ground->cost);
    if (paid) {
      Of(r.player, id).keys -= attempts;
      for (int i = 0; i < attempts; ++i) {
        // Each chance is subtracted until the roll drops below zero. With chances 7000 and 3000, a
        // roll of 7500 becomes 500, then -2500, and the second reward wins. The chances of a
        // ground must cover every roll, as the result is used without a check.
        int roll = world.Roll(Whole);
        const auto reward = std::ranges::find_if(
            ground->rewards, [&roll](const sample::SidebarItem& item) { return (roll -= item.chance) < 0; });
        drawn[reward->id] += reward->count;
      }
    }
    // Equal rewards were summed by item, so each item is given once with its total. After a
    // refused draw the map is empty and the client still gets an answer, with no items.
    for (const auto& [itemId, count] : drawn) world.Get<Bag>().Give(r.player, itemId, count);
    TellRewards(r.player, id);
    WireWriter w = packets::Begin(SidebarOpcode::PurgeDrawn);
    w.D(int(drawn.size()));
    for (const auto& [itemId, count] : drawn) w.D(itemId).D(int(count));
    r.player.Tell(w.Bytes());
  }

  std::map<std::int32_t, std::map<int, Score>> scores;  // by player and ground
};

}  // namespace

void AddSubjugation(World& world) { world.Add<Subjugation>(); }

}  // namespace orvessa::sandbox
