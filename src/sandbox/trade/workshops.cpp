/*
 * Keeps the recipes that players know, lets them craft for themselves, and runs workshops that
 * craft for others at a fee. Crafting for oneself finds its recipe through KnownRecipe and an
 * order finds it through OrderOf; both then go through TakeMaterials and Finish. A keeper's sign
 * text comes in a request of its own and waits in `signs` until Open uses it, while `offers` holds
 * his fees for the list, the orders and Tick. Tick plays the customers of keepers who have a
 * client.
 */
#include <algorithm>

#include "runtime/numbers.h"
#include "sample_game/items.h"
#include "sample_game/messages.h"
#include "sample_game/recipes.h"
#include "sample_game/skills.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/sandbox_options.h"
#include "sandbox/trade/keepers.h"
#include "sandbox/world/skills.h"
#include "state/messages/message_ids.h"
#include "state/recipes/recipes_requests.h"

namespace orvessa::sandbox {
namespace {

using Op = StoreOperation;

constexpr int WorkshopAction = 37, KeeperNumber = 3, Percent = 100;
constexpr std::int32_t KnownFromTheStart[] = {1, 2, 3, 6};
// Recipe id, then fee: recipe 2 costs 150.
const RecipesStore::Prices CraftersFees{{2, 150}, {3, 40}, {5, 300}, {6, 90}};

std::int32_t BookOf(const sample::Recipe& recipe) { return recipe.dwarven ? RecipeBook::Dwarven : RecipeBook::Common; }

WireWriter& WriteFees(WireWriter& w, const RecipesStore::Prices& fees) {
  w.D(int(fees.size()));
  for (const RecipePrice& offer : fees) w.D(offer.recipeId).D(0).Q(offer.fee);
  return w;
}

WireWriter& WriteMp(WireWriter& w, const Actor& crafter) {
  return w.D(packets::Whole(crafter.body.mp)).D(packets::Whole(crafter.body.maxMp));
}

// Books of recipes and crafting; workshops of players, and one on the quay. A player's workshop gets customers.
// Command: "workshop" opens that one beside the player.
class Workshops final : public Feature {
 public:
  explicit Workshops(World& world) : Feature(world), bag(world.Get<Bag>()) {
    // The previous handler moves into the new one and is called whenever Learn returns false, so
    // items that teach nothing new still reach it.
    bag.consume = [this, others = std::move(bag.consume)](Actor& player, std::int32_t itemId) {
      return Learn(player, itemId) || others(player, itemId);
    };
    world.On(RecipeRequest::Book, [this](Request r) { TellBook(r.player, r.fields.D()); });
    world.On(RecipeRequest::Delete, [this](Request r) { Forget(r); });
    world.On(RecipeRequest::Details, [this](Request r) {
      const sample::Recipe* recipe = KnownRecipe(r.player, r.fields.D());
      recipe ? TellDetails(r.player, *recipe, RecipeDetails::OnlyDetails) : r.Refuse();
    });
    world.On(RecipeRequest::MakeSelf, [this](Request r) { Make(r); });
    world.On(RecipeRequest::ManageShop, [this](Request r) { SetUp(r); });
    world.OnAction(WorkshopAction, [this](Request r) { SetUp(r); });
    // Only stores the text. Open puts it on the stall, so a sign sent after that shows at the next
    // opening.
    world.On(RecipeRequest::ShopMessage,
             [this](Request r) { signs[r.player.Id()] = r.fields.S(RecipesStore::MaximumSign); });
    world.On(RecipeRequest::SetShop, [this](Request r) { Open(r); });
    world.On(RecipeRequest::QuitShop, [&world](Request r) {
      // Without this test, the request could also close a stall of another kind.
      const std::int32_t now = r.player.body.operationType;
      if (now == Op::Manufacture || now == Op::ManufactureSetup) CloseStall(world, r.player);
    });
    world.On(RecipeRequest::ShopList, [this, &world](Request r) {
      const Actor* keeper = world.Find(r.player.targetId);
      if (!keeper || !IsNear(r.player, *keeper)) return r.Refuse();
      TellOffers(r.player, *keeper);
    });
    world.On(RecipeRequest::ShopDetails, [this](Request r) {
      if (const auto order = OrderOf(r)) TellShopDetails(r.player, *order->keeper, order->recipe.id);
    });
    world.On(RecipeRequest::MakeShop, [this](Request r) { MakeToOrder(r); });
    world.OnBypass("recipes", [this](const Command& c) { TellBook(c.player, RecipeBook::Dwarven); });
    world.OnCommand("workshop", [this](const Command& c) { OpenOwn(&c.player); });
  }

  void Populate() override {
    if (world.inhabitants >= SandboxOptions::AllInhabitants) OpenOwn();
  }

  // Handles only the selection of a keeper who is the player's target already, so the first
  // selection returns false and the second one leads to the offers.
  bool Chosen(Actor& player, std::int32_t objectId) override {
    Actor* keeper = world.Find(objectId);
    if (!keeper || keeper == &player || player.targetId != objectId || !keeper->body.HasWorkshop()) return false;
    player.Tell(packets::ActionFailed());  // the keeper stays the target: the client expects no other answer
    // Stops at half the reach, which leaves some margin for the IsNear check on the requests that
    // follow.
    world.Approach(player, *keeper, TradeReach / 2, [this](Actor& self, Actor& other) { TellOffers(self, other); });
    return true;
  }

  void Tick() override {
    for (auto& [id, workshop] : offers) {
      Actor* keeper = world.Find(id);
      if (!keeper || !keeper->tell || !keeper->body.HasWorkshop() || world.Now() < workshop.nextCustomer) continue;
      // Set before the checks below, so a keeper without a customer or with too little MP waits
      // the full time for his next chance.
      workshop.nextCustomer = world.Now() + CustomerSeconds;
      // These customers order only the first offer on the list. They bring no materials, and no
      // roll decides whether the work succeeds.
      const RecipePrice& offer = workshop.fees.front();
      const sample::Recipe& recipe = *sample::FindRecipe(offer.recipeId);
      const Actor* customer = Customer(world, *keeper);
      if (!customer || keeper->body.mp < recipe.mp) continue;
      // A negative amount takes MP away; the 0 leaves HP alone.
      world.Heal(*keeper, 0, -recipe.mp);
      if (offer.fee > 0) bag.Give(*keeper, Bag::Money, offer.fee);
      keeper->Tell(MessageId::Sold, {{.text = customer->body.name},
                                     {.type = SystemMessageArgument::Item, .id = recipe.product},
                                     NumberArgument(recipe.count)});
    }
  }

 private:
  struct Workshop {
    RecipesStore::Prices fees;
    double nextCustomer = 0;
  };
  // Points to the keeper and the recipe without owning them, so it is meant for use within the
  // request that it was read from.
  struct Order {
    Actor* keeper;
    const sample::Recipe& recipe;
    std::int64_t fee;
  };

  // ---- The book

  std::vector<std::int32_t>& Known(const Actor& player) {
    // Only a player without an entry gets the starting recipes. One who has forgotten them all
    // keeps an empty entry, and they do not come back.
    const auto [place, fresh] = known.try_emplace(player.Id());
    if (fresh) place->second.assign(std::begin(KnownFromTheStart), std::end(KnownFromTheStart));
    return place->second;
  }

  const sample::Recipe* KnownRecipe(const Actor& player, std::int32_t id) {
    // An id that the player does not know gives null even if the recipe exists, and the callers
    // refuse on null.
    return std::ranges::count(Known(player), id) > 0 ? sample::FindRecipe(id) : nullptr;
  }

  bool Learn(Actor& player, std::int32_t itemId) {
    const auto recipe = std::ranges::find(sample::Recipes(), itemId, &sample::Recipe::recipeItem);
    // Take comes last, so the item is used up only when it belongs to a recipe that the player
    // does not know yet.
    if (recipe == sample::Recipes().end() || KnownRecipe(player, recipe->id) || !bag.Take(player, itemId)) return false;
    Known(player).push_back(recipe->id);
    player.Tell(sample::message::RecipeLearned, {{.type = SystemMessageArgument::Item, .id = itemId}});
    TellBook(player, BookOf(*recipe));
    return true;
  }

  void Forget(Request r) {
    const sample::Recipe* recipe = KnownRecipe(r.player, r.fields.D());
    if (!recipe) return r.Refuse();
    // Stored offers are not touched here; SetUp leaves out those whose recipe is forgotten.
    std::erase(Known(r.player), recipe->id);
    TellBook(r.player, BookOf(*recipe));
  }

  WireWriter& WriteBook(WireWriter& w, const Actor& player, std::int32_t type) {
    // A copy, since the filter below would otherwise make the player forget the recipes of the
    // other book.
    std::vector<std::int32_t> ids = Known(player);
    std::erase_if(ids, [type](std::int32_t id) { return BookOf(*sample::FindRecipe(id)) != type; });
    w.D(int(ids.size()));
    // Places count from 1 without gaps after the filter: if ids 2 and 6 remain, they go out as 2,
    // 1 and 6, 2.
    for (int place = 0; const std::int32_t id : ids) w.D(id).D(++place);
    return w;
  }

  void TellBook(const Actor& player, std::int32_t type) {
    WireWriter w = packets::Begin(RecipeOpcode::Book).D(type).D(packets::Whole(player.body.maxMp));
    player.Tell(WriteBook(w, player, type).Bytes());
  }

  static void TellDetails(const Actor& player, const sample::Recipe& recipe, int status) {
    WireWriter w = packets::Begin(RecipeOpcode::Details).D(recipe.id).D(BookOf(recipe));
    WriteMp(w, player).D(status).C(0).Q(0).F(recipe.chance).C(0).F(0).C(0);
    player.Tell(w.Bytes());
  }

  // ---- Crafting

  // Takes the materials and the fee. Returns false, and tells the reason, when something is missing.
  bool TakeMaterials(Actor& customer, Actor& crafter, const sample::Recipe& recipe, std::int64_t fee) {
    // The crafter spends the MP, while the customer brings the materials and the fee. In Make both
    // are the same actor.
    if (crafter.body.mp < recipe.mp) {
      customer.Tell(sample::message::NotEnoughMp);
      return false;
    }
    for (const sample::Material& material : recipe.materials) {
      if (Bag::Count(customer, material.itemId) < material.count) return false;
    }
    // Take both checks and removes the money, so it follows the checks that take nothing. A
    // customer who lacks a material has paid nothing by then.
    if (fee > 0 && !bag.Take(customer, Bag::Money, fee)) {
      customer.Tell(MessageId::NotEnoughMoney);
      return false;
    }
    for (const sample::Material& material : recipe.materials) bag.Take(customer, material.itemId, material.count);
    world.Heal(crafter, 0, -recipe.mp);
    return true;
  }

  bool Finish(Actor& customer, const sample::Recipe& recipe) {
    // A roll equal to the chance already fails: with a chance of 70, a 70 fails and a 69 succeeds.
    // TakeMaterials has run by now, so a failure still costs the materials, the MP and any fee.
    if (world.Roll(Percent) >= recipe.chance) {
      customer.Tell(sample::message::CraftFailed);
      return false;
    }
    bag.Give(customer, recipe.product, recipe.count);
    customer.Tell(sample::message::ObtainedSeveral,
                  {{.type = SystemMessageArgument::Item, .id = recipe.product}, NumberArgument(recipe.count)});
    return true;
  }

  void Make(Request r) {
    const sample::Recipe* recipe = KnownRecipe(r.player, r.fields.D());
    if (!recipe || r.player.body.dead || r.player.body.HasStoreSign()) return r.Refuse();
    // Finish runs only after the materials are taken. Missing materials and an unlucky roll both
    // end as Failed.
    const bool made = TakeMaterials(r.player, r.player, *recipe, 0) && Finish(r.player, *recipe);
    TellDetails(r.player, *recipe, made ? RecipeDetails::Made : RecipeDetails::Failed);
  }

  // ---- Workshops

  void SetUp(Request r) {
    Actor& player = r.player;
    if (!MaySetUpStall(player)) return r.Refuse();
    world.Stop(player);
    // Set before Show, so that the others are shown the new state.
    player.body.operationType = Op::ManufactureSetup;
    world.Show(player);
    WireWriter w = packets::Begin(RecipeOpcode::OwnShop).D(player.Id());
    // The field is an int, so the amount is capped: 3,000,000,000 goes out as 2,147,483,647.
    w.D(int(std::min<std::int64_t>(Bag::Count(player, Bag::Money), std::numeric_limits<int>::max())));
    WriteBook(w.D(RecipeBook::Dwarven), player, RecipeBook::Dwarven);
    // Starts from the fees of the last opening, as a copy: forgotten recipes vanish from this
    // window, but the stored offers change only in Open.
    RecipesStore::Prices fees = offers[player.Id()].fees;
    std::erase_if(fees, [&](const RecipePrice& offer) { return !KnownRecipe(player, offer.recipeId); });
    player.Tell(WriteFees(w, fees).Bytes());
  }

  void Open(Request r) {
    RecipesStore::Prices fees;
    for (int left = r.fields.Count(RecipesRequests::MaximumOffers); left > 0; --left) {
      const std::int32_t id = r.fields.D();
      const std::int64_t fee = r.fields.Q();
      // One bad offer refuses the whole list, and the earlier offers stay as they were because
      // `fees` is still local. A fee of 0 is allowed.
      if (!KnownRecipe(r.player, id) || fee < 0 || fee > RecipePrice::MaximumFee) return r.Refuse();
      fees.emplace_back(id, fee);
    }
    // An opened stall thus has at least one offer, which Tick relies on when it reads the first.
    if (fees.empty()) return r.Refuse();
    // Replaces the earlier offers as a whole and lets the first customer come after a full wait.
    offers[r.player.Id()] = {std::move(fees), world.Now() + CustomerSeconds};
    OpenStall(world, r.player, Op::Manufacture, signs[r.player.Id()]);
  }

  void OpenOwn(const Actor* near = nullptr) {
    // Each call spawns another keeper; `near` is null when the world is populated and the player
    // when the command is used.
    Actor& keeper = world.Spawn(Keeper(KeeperNumber, "Горан", Op::Manufacture, near));
    offers[keeper.Id()] = {CraftersFees};
    OpenStall(world, keeper, Op::Manufacture, "Скую быстро и честно");
  }

  static bool IsNear(const Actor& player, const Actor& keeper) {
    // Height does not count. A keeper who has closed his workshop is never near, so a list that is
    // still open on the client cannot be used to order from him.
    return keeper.body.HasWorkshop() && HorizontalDistance(keeper.body.position, player.body.position) <= TradeReach;
  }

  void TellOffers(const Actor& player, const Actor& keeper) {
    WireWriter w = packets::Begin(RecipeOpcode::ShopList).D(keeper.Id());
    // The MP is the keeper's, since he spends it on the work; the money is the player's own.
    WriteMp(w, keeper).Q(Bag::Count(player, Bag::Money));
    player.Tell(WriteFees(w, offers[keeper.Id()].fees).Bytes());
  }

  static void TellShopDetails(const Actor& player, const Actor& keeper, std::int32_t recipeId) {
    WireWriter w = packets::Begin(RecipeOpcode::ShopDetails).D(keeper.Id()).D(recipeId);
    WriteMp(w, keeper).D(RecipeDetails::OnlyDetails).Q(0).C(0).Q(0).F(0).C(0).F(0).C(0);
    player.Tell(w.Bytes());
  }

  // Reads an order, and refuses one for something that is not offered here.
  std::optional<Order> OrderOf(Request r) {
    Actor* keeper = world.Find(r.fields.D());
    const std::int32_t id = r.fields.D();
    if (keeper && IsNear(r.player, *keeper)) {
      for (const RecipePrice& offer : offers[keeper->Id()].fees) {
        // The fee comes from the stored offer and not from the request, so the client cannot name
        // its own price.
        if (offer.recipeId == id) return Order{keeper, *sample::FindRecipe(id), offer.fee};
      }
    }
    // The refusal is sent here, so callers just stop when they get nothing.
    r.Refuse();
    return std::nullopt;
  }

  void MakeToOrder(Request r) {
    const auto order = OrderOf(r);
    if (!order) return;
    if (TakeMaterials(r.player, *order->keeper, order->recipe, order->fee)) {
      // The keeper is paid before the roll in Finish and keeps the fee if the work fails. A keeper
      // without a client receives nothing, though the customer still pays.
      if (order->keeper->tell && order->fee > 0) bag.Give(*order->keeper, Bag::Money, order->fee);
      Finish(r.player, order->recipe);
    }
    // Sent after success and failure alike, and shows the MP that the keeper has left.
    TellShopDetails(r.player, *order->keeper, order->recipe.id);
  }

  Bag& bag;
  std::map<std::int32_t, std::vector<std::int32_t>> known;  // recipes, by player
  // Entries stay after a stall closes, so that SetUp can show the old fees again; HasWorkshop
  // tells whether it is open.
  std::map<std::int32_t, Workshop> offers;                  // by keeper
  std::map<std::int32_t, std::string> signs;                // texts of signs whose workshop is not open yet
};

}  // namespace

void AddWorkshops(World& world) { world.Add<Workshops>(); }

}  // namespace orvessa::sandbox
