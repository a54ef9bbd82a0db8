/*
 * Keeps two presets of ability levels for each player and answers the client's ability requests.
 * The points left are not stored: each list computes them from the player's level and the levels
 * learned. Acquiring, resetting and switching presets change the player's entry and then send a
 * fresh list, which is also the reply when a change was turned down.
 */
#include <algorithm>

#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/world.h"
#include "state/abilities/ability_requests.h"
#include "state/abilities/ability_store.h"

namespace orvessa::sandbox {
namespace {

constexpr int LevelsToAPoint = 2, MostPoints = 30;
constexpr std::int64_t ResetPrice = 500;

// Commands: "abilities show" and "abilities close" ask the client to show and close the window.
class Abilities final : public Feature {
 public:
  explicit Abilities(World& world) : Feature(world) {
    world.On(AbilityRequest::List, [this](Request r) { TellList(r.player, AbilitySnapshot::Listed); });
    world.On(AbilityRequest::Open, [](Request) {});
    world.On(AbilityRequest::Close, [](Request) {});
    world.On(AbilityRequest::Acquire, [this](Request r) { Acquire(r); });
    world.On(AbilityRequest::Reset, [this](Request r) { Forget(r.player); });
    world.On(AbilityRequest::Preset, [this](Request r) {
      // Any nonzero byte becomes 1, so preset stays a valid index into the two arrays of levels.
      learned[r.player.Id()].preset = r.fields.C() != 0;
      TellList(r.player, AbilitySnapshot::PresetChanged);
    });
    world.OnCommand("abilities", [](const Command& c) {
      c.player.Tell(packets::Words(c.Word(0) == "show" ? AbilityOpcode::Show : AbilityOpcode::Close, {}));
    });
  }

 private:
  struct Learned {
    int preset = 0;
    AbilityTree::Levels levels[2]{};
  };

  // Level 45 gives 22 points; from level 60 on it stays at 30.
  static int PointsOf(const Actor& player) { return std::min(MostPoints, player.body.level / LevelsToAPoint); }

  void TellList(const Actor& player, int result) {
    const Learned& own = learned[player.Id()];
    const AbilityTree::Levels& levels = own.levels[own.preset];
    const int total = PointsOf(player);
    WireWriter w = packets::Begin(AbilityOpcode::List);
    // Both presets report their free points: with 20 points in total and 7 spent in the first, its
    // number is 13.
    w.C(result).D(total - int(AbilityTree::Sum(own.levels[0]))).D(total - int(AbilityTree::Sum(own.levels[1])));
    w.C(own.preset).Q(ResetPrice).D(total).D(int(AbilityTree::Sum(levels)));
    // Must count the same nodes that the loop below writes, so both test for a level above 0.
    w.D(int(std::ranges::count_if(levels, [](int level) { return level > 0; })));
    for (int i = 0; i < AbilityTree::Count; ++i) {
      if (levels[i] > 0) w.D(AbilityTree::Nodes()[i].id).D(levels[i]);
    }
    player.Tell(w.Bytes());
  }

  // The request carries a whole tree, not a difference: a node that it leaves out falls to level
  // 0. An unknown node or an invalid tree leaves the old levels in place.
  void Acquire(Request r) {
    Learned& own = learned[r.player.Id()];
    AbilityTree::Levels wanted{};
    r.fields.D();
    for (int tree = 0; tree < AbilityTree::TreeCount; ++tree) {
      for (int left = r.fields.Count(AbilityTree::MaximumSkillsPerTree); left > 0; --left) {
        const int index = AbilityTree::IndexOf(r.fields.D()), level = r.fields.D();
        if (index < 0) return TellList(r.player, AbilitySnapshot::Listed);
        wanted[index] = level;
      }
    }
    if (AbilityTree::IsValid(wanted, PointsOf(r.player))) own.levels[own.preset] = wanted;
    TellList(r.player, AbilitySnapshot::Listed);
  }

  // Clears only the active preset, and only if the price can be paid; a missing balance counts as
  // 0.
  void Forget(Actor& player) {
    std::int64_t left = player.body.characterStats.skillPoints.value_or(0);
    if (left >= ResetPrice) {
      player.body.characterStats.skillPoints = left - ResetPrice;
      Learned& own = learned[player.Id()];
      own.levels[own.preset] = {};
      world.Show(player);
    }
    TellList(player, AbilitySnapshot::Listed);
  }

  std::map<std::int32_t, Learned> learned;  // by player
};

}  // namespace

void AddAbilities(World& world) { world.Add<Abilities>(); }

}  // namespace orvessa::sandbox
