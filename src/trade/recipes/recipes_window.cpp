/*
 * Runs the logic of the recipe window: it starts requests, takes in the answers and carries out
 * runs of several creations. A request begins as an operation of the store, which may refuse it,
 * and is then sent by Follow. Apply lets the store read an answer first and then brings selection,
 * prices and run into line with it. A run is a small state machine in `run`: RecipeCraftStep
 * requests, Apply records the answer, and Observe moves on to Judge and the next step. Closing the
 * window only marks the set-up as left; Observe ends it later.
 */
#include "trade/recipes/recipes_window.h"

#include <algorithm>

#include "data/tables/recipe_definitions.h"
#include "runtime/numbers.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/world/own_character_packets.h"
#include "trade/recipes/recipes_senders.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

using Operation = RecipeOperation;

// These two skills open a recipe book when used, and their levels decide which book Open prefers.
constexpr std::int32_t DwarvenCraftSkill = 172, CommonCraftSkill = 1320;
// Means that a resource sets no limit: std::min with a real count then yields the count.
constexpr std::int64_t Unlimited = std::numeric_limits<std::int64_t>::max();

constexpr bool BelongsToSetUp(Operation operation) {
  return operation == Operation::Manage || operation == Operation::SetShop || operation == Operation::QuitShop;
}

}  // namespace

// ---- Requests

// Sends the request of an operation that has just begun. A late failure does not end a later operation.
Task<> RecipesWindow::Follow(AsyncAction send) {
  // Taken before the first wait. If another operation begins meanwhile, the serial differs below
  // and the failure is dropped.
  const int number = store.OperationSerial();
  notice.clear();
  deleteId = 0;
  std::optional<std::string> failure;
  // Other requests first leave the set-up the server still holds. The exchange clears the flag
  // before sending, so the quit is not repeated, and if the quit fails the request itself is not
  // sent.
  if (!BelongsToSetUp(store.Operation()) && std::exchange(serverManaging, false))
    failure = co_await FailureOf(senders::QuitRecipeShop);
  if (!failure) failure = co_await FailureOf(std::move(send));
  if (failure && number == store.OperationSerial()) store.Fail(*failure);
}

// Sends both; the second only if the first could be sent.
Task<> RecipesWindow::InTurn(AsyncAction first, AsyncAction second) {
  co_await first();
  co_await second();
}

Task<> RecipesWindow::OpenRecipeBook(std::int32_t type) {
  slot.Show(GameWindowKind::Recipes);
  shown = true;
  // The window is already on view here, so it opens offline too. The online check comes first so
  // that no operation begins which could not be sent.
  if (!Online() || !store.BeginBook(type, Now())) return Task<>::Done();
  return Follow([this, type] { return senders::RequestRecipeBook(Session(), type); });
}

bool RecipesWindow::OpenRecipeBookForSkill(std::int32_t skillId) {
  if (skillId != DwarvenCraftSkill && skillId != CommonCraftSkill) return false;
  // Offline the skill still counts as handled, and the result stays true.
  if (Online()) OpenRecipeBook(skillId == DwarvenCraftSkill ? RecipeBook::Dwarven : RecipeBook::Common).Detach();
  return true;
}

Task<> RecipesWindow::RequestDetails(std::int32_t id, bool shop) {
  if (!Online() || !(shop ? store.BeginShopDetails(id, Now()) : store.BeginDetails(id, Now()))) return Task<>::Done();
  return Follow([this, id, shop] {
    return shop ? senders::RequestRecipeShopDetails(Session(), store.ShopMakerId(), id)
                : senders::RequestRecipeDetails(Session(), id);
  });
}

Task<> RecipesWindow::DeleteSelectedRecipe() {
  // Copied because Follow clears deleteId before the request is sent.
  const std::int32_t id = deleteId;
  if (id < 1 || !Online() || !store.BeginDelete(id, Now())) return Task<>::Done();
  return Follow([this, id] { return senders::DeleteRecipe(Session(), id); });
}

// Closes the previous set-up first, which the server would keep otherwise.
Task<> RecipesWindow::ManageRecipeShop() {
  if (!Online() || !store.BeginManage(Now())) return Task<>::Done();
  // Manage belongs to the set-up, so Follow sends no quit for it; the quit therefore has to be
  // part of this sequence.
  return Follow([this] {
    return InTurn([this] { return senders::QuitRecipeShop(Session()); },
                  [this] { return senders::RequestRecipeShopManage(Session()); });
  });
}

Task<> RecipesWindow::OpenRecipeWorkshop() {
  constexpr AmountRange Fee{0, RecipePrice::MaximumFee};
  std::vector<RecipePrice> offers;
  // All prices are parsed before the store begins anything, so one unusable price stops the whole
  // request. The offers come out in order of recipe id, as the map keeps them, not in the order of
  // choosing.
  for (const auto& [id, typed] : prices) {
    const auto fee = Fee.Parse(typed);
    if (!fee) {
      notice = L::T("Укажите цену от 0 до 2 147 483 647 для каждого выбранного рецепта.");
      return Task<>::Done();
    }
    offers.emplace_back(id, *fee);
  }
  if (offers.empty() || offers.size() > RecipesRequests::MaximumOffers) {
    notice = offers.empty() ? L::T("Выберите рецепты для мастерской.")
                            : L::T("В одном запросе можно отправить не более 256 выбранных рецептов.");
    return Task<>::Done();
  }
  if (!Online() || !store.BeginSetShop(offers, shopTitle, Now())) return Task<>::Done();
  // Title and offers are held by value, since the player's fields can change while the sends are
  // waiting.
  return Follow([this, offers = std::move(offers), title = shopTitle] {
    return InTurn([this, title] { return senders::SetRecipeShopMessage(Session(), title); },
                  [this, offers] { return senders::SetRecipeShop(Session(), offers); });
  });
}

Task<> RecipesWindow::QuitRecipeShop() {
  if (!Online() || !store.BeginQuitShop(Now())) return Task<>::Done();
  return Follow([this] { return senders::QuitRecipeShop(Session()); });
}

Task<> RecipesWindow::OpenTargetRecipeShop() {
  // The list request names no player, so the current target is checked here beforehand: it must
  // exist, be someone else, be no NPC and have a workshop open.
  const WorldState& world = Stores().world;
  const WorldEntity* keeper = world.Find(Stores().TargetId());
  if (!keeper || keeper == world.Player() || keeper->isNpc) {
    notice = L::T("Выберите игрока с открытой мастерской, затем нажмите «Лавка игрока».");
  } else if (keeper->operationType != StoreOperation::Manufacture) {
    notice = L::T("У выбранного игрока мастерская не открыта.");
  } else if (Online() && store.BeginShopList(Now())) {
    return Follow([this] { return senders::RequestRecipeShopList(Session()); });
  }
  return Task<>::Done();
}

// ---- What the store says

bool RecipesWindow::Apply(const WorldPacket& packet) {
  const int key = PacketKey(packet.bytes);
  if (key == WorldOpcode::UserInfo) {
    ObserveOwnShop(packet);
    return false;
  }
  // Kept from before the store reads the packet, which may end the operation and replace the book.
  // They tell afterwards what was being waited for and what is new.
  const std::int64_t revision = store.Revision();
  const Operation answered = store.Operation();
  const Snapshot<RecipesStore::Recipes> book = store.Book();
  if (!store.Apply(packet.bytes)) return false;
  // Stands before the revision check, because the server holds the set-up even if the packet
  // changed nothing on view.
  if (key == RecipeOpcode::OwnShop) serverManaging = true;
  if (store.Revision() == revision) return true;

  notice.clear();
  deleteId = 0;
  if (store.Book() != book) TakeNewBook(key);
  if (key == RecipeOpcode::Book && answered != Operation::Delete) run = {};
  if (key == RecipeOpcode::ShopList) TakeShop();
  const bool asked = answered == Operation::Details || answered == Operation::ShopDetails;
  const bool details = key == RecipeOpcode::Details || key == RecipeOpcode::ShopDetails;
  // Both steps of a run are answered by details. Details that arrive with no operation outstanding
  // are not taken as its answer. An answer at 10.00 s lets the run go on from 10.35 s.
  if (run.Going() && details && answered != Operation::None) {
    run.answer = store.Details()->status;
    run.goesOnAt = Now() + CraftSpacing;
  }
  // Details that answer a creation do not bring the window up, so a window closed in the middle of
  // a run stays closed.
  if (store.View() != RecipeView::None && (!details || asked)) {
    shown = true;
    slot.Show(GameWindowKind::Recipes);
  }
  return true;
}

void RecipesWindow::ObserveOwnShop(const WorldPacket& packet) {
  if (store.Operation() != Operation::SetShop && store.Operation() != Operation::QuitShop) return;
  Watch([&] {
    WireReader reader = BodyOf(packet.bytes);
    const UserInfoPacket info = UserInfoPacket::Read(reader);
    store.ObserveOperation(info.ObjectId(), info.OperationType());
  });
  // With the operation settled, the set-up counts as over. Otherwise the next request, or closing
  // the window, would send a quit after a workshop had just opened.
  if (!store.Pending()) serverManaging = false;
}

void RecipesWindow::TakeNewBook(int opcode) {
  const RecipesStore::Recipes& book = *store.Book();
  // The old page may lie beyond the end of the new book.
  rows.page = tiles.page = 0;
  prices.clear();
  if (opcode == RecipeOpcode::OwnShop) {
    for (const RecipePrice& offer : store.Registered()) prices[offer.recipeId] = Concat(offer.fee);
  } else {
    bookCounts[store.BookType()] = int(book.size());
  }
  // A selection that is still in the book survives along with its amount; otherwise the first
  // recipe takes its place, or 0 if the book is empty.
  if (store.Contains(selected)) return;
  selected = book.empty() ? 0 : book.front();
  amounts[false] = "1";
}

void RecipesWindow::TakeShop() {
  const RecipesStore::Prices& offers = *store.ShopOffers();
  // Stores the new maker while comparing with the old one. A fresh list from the same maker keeps
  // selection, amount and run; another maker's list ends the run, which was meant for the former.
  if (std::exchange(shopMaker, store.ShopMakerId()) != store.ShopMakerId()) {
    shopSelected = rows.page = 0;
    amounts[true] = "1";
    run = {};
  }
  if (!store.Offer(shopSelected)) shopSelected = offers.empty() ? 0 : offers.front().recipeId;
}

void RecipesWindow::SelectRecipe(std::int32_t id, bool shop) {
  Selected(shop) = id;
  amounts[shop] = "1";
  deleteId = 0;
  notice.clear();
  // Cleared before the request, or Apply would take the arriving details for an answer to the old
  // run.
  run = {};
  RequestDetails(id, shop).Detach();
}

void RecipesWindow::Rejected() {
  // With nothing left to request, the run cannot continue; Observe ends it once the store is no
  // longer waiting.
  StopRecipeCraft();
  store.Fail(L::T("Сервер отклонил действие с рецептом."));
}

void RecipesWindow::Observe() {
  store.Observe(Now());
  if (run.Going()) ContinueRecipeCraft();
  // A workshop that is about to open stays open.
  if (!leftSetUp || store.Pending()) return;
  leftSetUp = false;
  // The flag is cleared even when offline, so the quit is not made up for later.
  if (std::exchange(serverManaging, false) && Online()) Send(senders::QuitRecipeShop).Detach();
}

// Called for all windows whenever one of them closes.
void RecipesWindow::Close() {
  if (!std::exchange(shown, false)) return;
  // The quit is left to Observe because an operation may be outstanding. If the player opens his
  // workshop and closes the window at once, ObserveOwnShop clears serverManaging on confirmation,
  // and no quit follows.
  leftSetUp = true;
  store.Close();
  deleteId = 0;
  run = {};
}

void RecipesWindow::Reset() {
  store.Reset();
  selected = shopSelected = shopMaker = deleteId = 0;
  amounts[0] = amounts[1] = "1";
  notice.clear();
  shopTitle.clear();
  rows.page = tiles.page = 0;
  bookCounts.clear();
  prices.clear();
  serverManaging = shown = leftSetUp = false;
  run = {};
}

void RecipesWindow::Open() {
  // Someone with both skills, or with neither, gets the dwarven book.
  const bool onlyCommon = RecipeSkillLevel(RecipeBook::Dwarven) == 0 && RecipeSkillLevel(RecipeBook::Common) > 0;
  OpenRecipeBook(onlyCommon ? RecipeBook::Common : RecipeBook::Dwarven).Detach();
}

// ---- Materials and limits

const RecipeDefinition* RecipesWindow::DefinitionOf(std::int32_t id) {
  return MobileRecipeDefinitions::Shared().Get(id);
}

int RecipesWindow::RecipeSkillLevel(std::int32_t type) const {
  const KnownSkill* skill = Bag().FindSkill(type == RecipeBook::Dwarven ? DwarvenCraftSkill : CommonCraftSkill);
  return skill ? skill->level : 0;
}

int RecipesWindow::RecipeLimit(std::int32_t type) const {
  return type == RecipeBook::Dwarven ? Bag().DwarvenRecipeLimit() : Bag().CommonRecipeLimit();
}

// The scarcest material decides: 10 pieces at 3 each allow 3 runs, 8 at 4 each allow 2, so the
// result is 2. A recipe without materials gives 0, not Unlimited, and a count of 0 is divided as
// 1.
std::int64_t RecipesWindow::RecipeMaterialRuns(const RecipeDefinition& recipe) const {
  std::int64_t most = recipe.materials.empty() ? 0 : Unlimited;
  for (const RecipeMaterial& material : recipe.materials)
    most = std::min(most, ServiceItemCount(Bag(), material.itemId) / std::max<std::int64_t>(1, material.count));
  return most;
}

std::int64_t RecipesWindow::RecipeMpRuns(const RecipeDefinition& recipe) const {
  // The player's MP is known only from his own details of this very recipe. Without them MP sets
  // no limit; with 50 MP and a cost of 20 the result is 2.
  const std::optional<RecipeDetails>& details = store.Details();
  const bool known = details && !details->IsShop() && details->recipeId == recipe.id;
  return known && recipe.baseMpCost > 0 ? details->mp / recipe.baseMpCost : Unlimited;
}

// The least of materials, ostra and the maker's MP, held between 0 and 999. Materials for 12, 5000
// ostra at a fee of 600 (8) and 300 MP at a cost of 100 (3) give 3. A free offer skips the
// division by the fee, and an unknown recipe is limited by the fee and 999 alone.
std::int64_t RecipesWindow::RecipeShopRuns(const RecipeDefinition* recipe, const RecipePrice* offer) const {
  std::int64_t most = recipe ? RecipeMaterialRuns(*recipe) : RecipeCraftMaximum;
  if (offer && offer->fee >= 1) most = std::min(most, ServiceItemCount(Bag(), OstraItemId) / offer->fee);
  if (recipe && recipe->baseMpCost >= 1 && store.ShopMaximumMp() >= 1)
    most = std::min<std::int64_t>(most, store.ShopMp() / recipe->baseMpCost);
  return Clamp(most, 0, RecipeCraftMaximum);
}

int RecipesWindow::MaterialsAtHand(const RecipeDefinition& recipe) const {
  return int(std::ranges::count_if(recipe.materials, [this](const RecipeMaterial& material) {
    return ServiceItemCount(Bag(), material.itemId) >= material.count;
  }));
}

// ---- Runs

void RecipesWindow::StartRecipeCraft(std::int64_t amount, bool shop) {
  // Working also covers the pause between two requests of a run, so a second run cannot start over
  // the first.
  if (!Online() || Working() || amount < 1 || Selected(shop) == 0) return;
  // It is unknown how many items the materials of an unknown recipe allow.
  const bool single = !shop && !DefinitionOf(selected);
  const int left = single ? 1 : int(std::min<std::int64_t>(amount, RecipeCraftMaximum));
  run = {.shop = shop, .recipe = Selected(shop), .left = left};
  RecipeCraftStep();
}

// Requests the next creation, or the details first, unless they are current.
void RecipesWindow::RecipeCraftStep() {
  const bool shop = run.shop;
  const std::int32_t id = run.recipe, maker = store.ShopMakerId();
  const WorldEntity* player = Stores().world.Player();
  if (!shop && player && player->operationType == StoreOperation::Manufacture) {
    run = {};
    notice = L::T("Сначала закройте свою мастерскую: пока она открыта, сервер не даёт создавать предметы.");
    return;
  }
  const std::optional<RecipeDetails>& details = store.Details();
  // Details of the own book carry maker 0. If they are stale or belong to another recipe or maker,
  // this step only asks for them; `left` stays as it is, and the run comes back here after the
  // answer.
  const bool making =
      store.DetailsFresh() && details && details->recipeId == id && details->makerId == (shop ? maker : 0);
  if (!making) {
    run.step = Run::Step::Asking;
    run.answer.reset();
    RequestDetails(id, shop).Detach();
    return;
  }
  if (!(shop ? store.BeginMakeShop(Now()) : store.BeginMakeSelf(Now()))) return EndRun();
  // Counted when requested, not when answered, so `left` is already 0 while the last creation is
  // under way.
  --run.left;
  run.step = Run::Step::Making;
  run.answer.reset();
  // Judge compares the bag with these two values, so they must be taken before the request goes
  // out.
  run.bagBefore = Bag().ContentRevision();
  const RecipeDefinition* recipe = DefinitionOf(id);
  run.productBefore = recipe ? ServiceItemCount(Bag(), recipe->productItemId) : 0;
  Follow([this, id, maker, shop] {
    return shop ? senders::MakeRecipeAtShop(Session(), maker, id) : senders::MakeRecipe(Session(), id);
  }).Detach();
}

void RecipesWindow::ContinueRecipeCraft() {
  if (store.Pending()) return;
  // No answer and nothing outstanding means that the operation failed or was refused.
  if (!run.answer) return void(run = {});  // the store says why
  // By then the bag has changed, too. It tells nothing more about the last item of the own book.
  if (Now() < run.goesOnAt && (run.shop || run.left > 0)) return;
  if (run.step == Run::Step::Making) Judge();
  // Judge may have set `left` to 0, and CanGoOn must see the bag as it is after the last creation.
  run.left > 0 && CanGoOn() ? RecipeCraftStep() : EndRun();
}

void RecipesWindow::Judge() {
  const RecipeDefinition* recipe = DefinitionOf(run.recipe);
  const bool bagChanged = Bag().ContentRevision() != run.bagBefore;
  if (!run.shop) {
    *run.answer == RecipeDetails::Made ? void(++run.made) : void(++run.failed);
    // A failure that used up nothing would only repeat itself, so the run stops.
    if (run.failed > 0 && *run.answer != RecipeDetails::Made && !bagChanged) StopRecipeCraft();
    return;
  }
  // A workshop does not report success or failure, and a failure uses up the materials, too.
  run.made += recipe ? ServiceItemCount(Bag(), recipe->productItemId) > run.productBefore : bagChanged;
  // One creation adds at most 1 above, even if the product count rises from 4 to 6. An unchanged
  // bag means that nothing was made or used up.
  if (!bagChanged) StopRecipeCraft();
}

// Checks that one more creation is possible and that the view the run belongs to is still there;
// leaving it ends the run with a summary.
bool RecipesWindow::CanGoOn() const {
  const RecipeDefinition* recipe = DefinitionOf(run.recipe);
  if (!Online()) return false;
  if (run.shop) {
    const RecipePrice* offer = store.Offer(run.recipe);
    return RecipeShopView() && offer && RecipeShopRuns(recipe, offer) > 0;
  }
  const bool ownBook = store.View() == RecipeView::Book || store.View() == RecipeView::SelfDetails;
  return ownBook && (!recipe || (RecipeMaterialRuns(*recipe) > 0 && RecipeMpRuns(*recipe) > 0));
}

void RecipesWindow::EndRun() {
  // Emptied first, with the counts kept for the notice. If nothing was made or failed, the earlier
  // notice stays.
  const Run done = std::exchange(run, {});
  if (done.shop) {
    if (done.made > 0) notice = L::F("Мастер создал предметов: {0}", done.made);
  } else if (done.failed > 0) {
    notice = L::F("Создано: {0} · неудач: {1}", done.made, done.failed);
  } else if (done.made > 0) {
    notice = L::F("Создано предметов: {0}", done.made);
  }
}

}  // namespace orvessa
