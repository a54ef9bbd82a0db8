/*
 * Offers and performs changes of class. The current class's depth in the tree of classes decides
 * which level the next change needs, and its direct children are the choices. The offer travels as
 * an HTML page whose text holds the fields for the client, separated by bars. The tree, the level
 * and the price are checked again when the player chooses, so an offer sent earlier gives no right
 * to a change.
 */
#include <algorithm>

#include "runtime/text.h"
#include "sample_game/classes.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/world.h"
#include "state/class_tree/class_tree.h"

namespace orvessa::sandbox {
namespace {

constexpr int ChangeLevels[] = {20, 40, 76};
constexpr std::int64_t PriceOfAChange = 2000;

// Returns -1 for an unknown class too, so a walk up the tree ends there as it does at a root.
int ParentOf(int classId) {
  const auto found = std::ranges::find(sample::Classes(), classId, &sample::CharacterClass::id);
  return found == sample::Classes().end() ? -1 : found->parent;
}

// Counts the ancestors: a root has tier 0 and its grandchild tier 2, which makes 76 the next level
// in ChangeLevels.
int TierOf(int classId) {
  int tier = 0;
  while ((classId = ParentOf(classId)) >= 0) ++tier;
  return tier;
}

// Changes of class. Command: "class_tree" announces a change that is due, as the server does after a new level.
class ClassTree final : public Feature {
 public:
  explicit ClassTree(World& world) : Feature(world) {
    world.OnBypass("class_tree", [](const Command& c) {
      TakeLeave(c.player);
      TellOffer(c.player);
    });
    world.OnCommand("class_tree", [](const Command& c) { TellOffer(c.player); });
    world.OnBypass(std::string(orvessa::ClassTree::Command), [this](const Command& c) {
      // The offer follows whether or not the change succeeded, so the client sees the resulting
      // class either way.
      if (c.Word(0) == "take") Change(c.player, c.Number(1));
      TellOffer(c.player);
    });
  }

 private:
  // Returns 0 when no further change is planned, which TakeLeave tells apart from a level still to
  // be reached.
  static int NextLevel(const Actor& player) {
    const int tier = TierOf(player.body.classId);
    return tier < std::ssize(ChangeLevels) ? ChangeLevels[tier] : 0;
  }

  static std::vector<int> Available(const Actor& player) {
    std::vector<int> classes;
    if (player.body.level < NextLevel(player)) return classes;
    for (const sample::CharacterClass& each : sample::Classes()) {
      if (each.parent == player.body.classId) classes.push_back(each.id);
    }
    return classes;
  }

  // Ends the conversation, because the client does not show an unrequested offer before.
  static void TakeLeave(const Actor& player) {
    const int next = NextLevel(player);
    const std::string words = !Available(player).empty() ? "Дороги перед тобой. Простимся, и выбирай."
                              : next > 0                 ? packets::Spoken("Рано. Приходи на {0}-м уровне.", next)
                                                         : "Твой путь уже выбран до конца.";
    player.Tell(packets::NpcPage(player.targetId, Concat("<html><body><p>", words, "</p></body></html>")));
  }

  // Sends the current class as a root with parent -1, followed by its descendants at any depth. If
  // class 5 has the child 6, and that has the child 7, nodes becomes "5:-1,6:5,7:6".
  static void TellOffer(const Actor& player) {
    std::string available, nodes = Concat(player.body.classId, ":-1");
    for (const int id : Available(player)) available += Concat(id, ',');
    for (const sample::CharacterClass& each : sample::Classes()) {
      // Walks up from each class; it belongs in the list if the walk meets the player's class.
      for (int above = each.parent; above >= 0; above = ParentOf(above)) {
        if (above == player.body.classId) nodes += Concat(',', each.id, ':', each.parent);
      }
    }
    const std::string page =
        Concat("<html><body>", orvessa::ClassTree::Marker, player.body.classId, '|', player.body.level, '|', available,
               '|', nodes, '|', packets::Ostra(PriceOfAChange), "||", NextLevel(player), "--></body></html>");
    player.Tell(packets::Begin(orvessa::ClassTree::TutorialShowHtml).D(0).S(page, 16384).Bytes());
  }

  void Change(Actor& player, int classId) {
    const std::vector<int> available = Available(player);
    // The choice is tested before the money is taken, so a class that is not available costs
    // nothing.
    if (std::ranges::count(available, classId) == 0 || !world.Get<Bag>().Take(player, Bag::Money, PriceOfAChange))
      return;
    player.body.classId = classId;
    world.Show(player);
  }
};

}  // namespace

void AddClassTree(World& world) { world.Add<ClassTree>(); }

}  // namespace orvessa::sandbox
