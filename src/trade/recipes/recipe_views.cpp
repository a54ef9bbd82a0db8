/*
 * Turns the recipe store, the bag and the window's own selection into one of three views: the
 * player's recipe book, the shop front of another crafter, or the own workshop. The book and the
 * shop front share rows, pager and bench, and an offer pointer or a shop flag tells the two apart.
 * A bench bundles the chosen recipe with its definition and offer, and from it come the product,
 * the materials, the obstacle text and the craft button. Buttons start requests or change fields,
 * and Key lists the state that these views read. Definitions and offers can be absent, so the
 * views test the pointers before they use them.
 */
#include <algorithm>

#include "data/tables/recipe_definitions.h"
#include "engine/ui/subject.h"
#include "runtime/format.h"
#include "runtime/numbers.h"
#include "state/inventory/inventory_skills_store.h"
#include "trade/recipes/recipes_window.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// One range serves the stepper, the parsing and the button, so what the field takes and what a
// craft accepts cannot drift apart.
constexpr AmountRange CraftAmounts{1, RecipesWindow::RecipeCraftMaximum};
// Caps the length of the shop's amount field only, at three characters and so at 999 at the most.
constexpr int OrderDigits = 3;
constexpr PagerWords Pages{"‹", "›"};

// The value is already a percentage and is not multiplied. At most two decimals are kept, with a
// point in every language: 66.5 gives "66.5" and 70 gives "70".
std::string Percent(double chance) { return Format(Culture::Invariant(), "{0:0.##}", chance); }

}  // namespace

WindowFrame RecipesWindow::Frame() const {
  return {.title = RecipeShopView()                         ? L::T("Лавка крафтера")
                   : store.View() == RecipeView::ManageShop ? L::T("Моя мастерская")
                                                            : L::T("Книга рецептов"),
          .sheet = "MobileInterface/Recipes",
          .name = "native-recipes-service",
          .maxWidth = 1040};
}

// Holds what the views read, such as the bag revision for the material counts and run.left for the
// caption of the stop button. The typed amounts are left out on purpose of typing: BuildCheckout
// updates its footer in place when they change.
void RecipesWindow::Key(ViewKey& key) const {
  key.Add(store.Revision(), rows.page, tiles.page, deleteId, edits, notice, selected, shopSelected, run.left,
          run.Going(), Bag().ContentRevision());
}

// The own workshop is tested first, and whatever is neither that nor a shop view falls through to
// the book.
void RecipesWindow::Build(const ToolkitWindow& window) {
  if (store.View() == RecipeView::ManageShop) return BuildRecipeWorkshop(window.body);
  RecipeShopView() ? BuildRecipeShopFront(window.body) : BuildRecipeWorkbench(window.body);
}

// Names the recipe item, not what it makes. A recipe without a definition still gets a title, made
// from its number.
std::string RecipesWindow::RecipeName(std::int32_t id) const {
  const RecipeDefinition* recipe = DefinitionOf(id);
  return recipe ? slot.items.labels.Item(recipe->recipeItemId) : Concat(L::T("Рецепт № "), id);
}

// The count is added only above one: a recipe that makes 5 reads as the name with "× 5", a single
// product as the bare name.
std::string RecipesWindow::ProductName(std::int32_t id) const {
  const RecipeDefinition* recipe = DefinitionOf(id);
  if (!recipe) return RecipeName(id);
  const std::string name = slot.items.labels.Item(recipe->productItemId);
  return recipe->productCount > 1 ? Concat(name, "  × ", ServiceAmount(recipe->productCount)) : name;
}

// A dash stands for a count that has not been recorded, and the limit is added only when it is
// above zero. A count of 12 with a limit of 50 gives "12 / 50", without a limit "12", and without
// a count "— / 50".
std::string RecipesWindow::RecipeCounter(std::int32_t type) const {
  const auto known = bookCounts.find(type);
  const std::string count = known == bookCounts.end() ? "—" : Concat(known->second);
  return RecipeLimit(type) > 0 ? Concat(count, " / ", RecipeLimit(type)) : count;
}

// ---- The own book

void RecipesWindow::BuildBookHeader(Parent body) {
  const Ref<Element> header = ToolkitUI::Box(body, "row recipe-header");
  header->SetName("recipe-header");
  const bool dwarven = RecipeSkillLevel(RecipeBook::Dwarven) > 0, common = RecipeSkillLevel(RecipeBook::Common) > 0;
  std::vector<std::int32_t> types;
  // A book gets a tab when its skill is above zero. With neither skill both conditions hold
  // through their second half, so both tabs appear; with only the dwarven skill the common tab is
  // left out.
  if (dwarven || !common) types.push_back(RecipeBook::Dwarven);
  if (common || !dwarven) types.push_back(RecipeBook::Common);
  // The open book must have a tab even without its skill, because the search for the active index
  // below relies on finding it. Otherwise the index would lie one past the last tab.
  if (std::ranges::count(types, store.BookType()) == 0) types.push_back(store.BookType());
  std::vector<std::string> titles;
  for (const std::int32_t type : types)
    titles.push_back(Concat(type == RecipeBook::Dwarven ? L::T("Гномьи") : L::T("Общие"), "  ", RecipeCounter(type)));

  const int active = int(std::ranges::find(types, store.BookType()) - types.begin());
  // The types are captured by value, since the callback runs long after this local vector is gone.
  // A tap on the book that is already open sends no request.
  const auto change = [this, types](int index) {
    if (types[index] != store.BookType()) OpenRecipeBook(types[index]).Detach();
  };
  slot.toolkit.Tabs(header, titles, active, change, "recipe-book-tabs")->SetEnabled(!Working());
  ToolkitUI::Box(header, "grow");
  slot.toolkit.Request(header, L::T("Моя мастерская"), [this] { return ManageRecipeShop(); },
                       {.name = "recipe-workshop",
                        .enabled = !Working(),
                        .hint = L::T("Открыть частную мастерскую с вашими рецептами")});
  slot.toolkit.Request(header, L::T("Лавка игрока"), [this] { return OpenTargetRecipeShop(); },
                       {.name = "recipe-visit", .enabled = !Working(), .hint = L::T("Мастерская выбранного игрока")});
}

void RecipesWindow::BuildRecipeWorkbench(Parent body) {
  BuildBookHeader(body);
  const RecipesStore::Recipes& book = *store.Book();
  // An empty book means two things: while a request is pending it may still arrive, otherwise
  // there is nothing to show. Both cases return before the bench, which needs a selected recipe.
  if (book.empty()) {
    if (store.Pending()) return void(ToolkitUI::Loading(body));
    ToolkitUI::EmptyState(body, L::T("Книга пуста"), "recipe", L::T("Изучите рецепт: используйте его из инвентаря."));
    return;
  }
  const Ref<Element> columns = ToolkitUI::Box(body, "commerce-trade-columns");
  const Ref<Element> side = ToolkitUI::Box(columns, "commerce-available"),
                     list = ToolkitUI::Scroll(side, "commerce-scroll recipe-list");
  // The range is half open and covers the current page, so end is not itself drawn.
  const auto [first, end] = rows.Rows(int(book.size()));
  for (int row = first; row < end; ++row) BuildRecipeRow(list, book[row], nullptr);
  Pager(slot.toolkit, side, rows, int(book.size()), Pages, !Working());

  // A level or a maximum MP below 1 is left out of the summary instead of being shown as zero.
  const int level = RecipeSkillLevel(store.BookType());
  std::string summary = L::F("Изучено рецептов: {0}", RecipeCounter(store.BookType()));
  if (level >= 1) summary += L::F("  ·  уровень ремесла {0}", level);
  if (store.MaximumMp() >= 1) summary += L::F("  ·  MP: {0}", ServiceAmount(store.MaximumMp()));
  ToolkitUI::Text(side, summary, "dim recipe-summary")->tooltip = RecipeLimit(store.BookType()) > 0
                                                                      ? L::T("Изучено / вместимость книги")
                                                                      : L::T("Вместимость книги сервер ещё не прислал");
  BuildRecipeBench(ToolkitUI::Box(columns, "commerce-offers"), /*shop=*/false);
}

// A null offer marks a row of the own book. The pointer is used only while the row is built; the
// callbacks keep the id and the flag, because the list of offers can be replaced before a click.
void RecipesWindow::BuildRecipeRow(Parent list, std::int32_t id, const RecipePrice* offer) {
  const bool shop = offer != nullptr;
  const RecipeDefinition* recipe = DefinitionOf(id);
  // Must start as false, because RowState leaves it untouched on its early returns.
  bool ready = false;
  const std::string state = RowState(id, offer, ready);
  const auto tap = [this, id, shop] { SelectRecipe(id, shop); };
  std::string figure;
  if (offer) figure = offer->fee > 0 ? L::F("{0} остры", ServiceAmount(offer->fee)) : L::T("Бесплатно");
  const Ref<Element> row = slot.items.Row(list, {.name = Concat(shop ? "recipe-shop-" : "recipe-", id),
                                                 .itemId = recipe ? recipe->productItemId : 0,
                                                 .title = ProductName(id),
                                                 .detail = state,
                                                 .figure = figure,
                                                 .chosen = id == Selected(shop),
                                                 .tap = tap});
  // Stops the click on its way down, before the tap of the row gets it, so that neither a pending
  // request nor a second tap on the chosen row starts another selection.
  const auto ignore = [this, id, shop](Click& click) {
    if (store.Pending() || id == Selected(shop)) click.StopNow();
  };
  row->On<Click>(ignore, Phase::TrickleDown);
  row->ToggleClass("recipe-ready", ready);
  // A recipe without a definition gets neither class, since nothing is known about its materials.
  row->ToggleClass("recipe-lacking", recipe && !ready);
  if (!recipe) row->Find(".commerce-icon")->Add<ToolkitGlyph>("recipe")->AddClass("recipe-unknown");
}

// Gives the line under the title and reports through ready whether at least one run is possible.
// The order of the tests matters: each later text assumes that the earlier causes have been ruled
// out.
std::string RecipesWindow::RowState(std::int32_t id, const RecipePrice* offer, bool& ready) const {
  const RecipeDefinition* recipe = DefinitionOf(id);
  if (!recipe) return offer ? L::T("Состав неизвестен — проверит сервер") : L::T("Состав неизвестен");
  const int level = RecipeSkillLevel(store.BookType()), atHand = MaterialsAtHand(*recipe);
  // Applies to the own book only, as a shop works with the skill of the crafter. A level below 1
  // does not block the recipe.
  if (!offer && level >= 1 && level < recipe->level) return L::F("Нужен уровень ремесла {0}", recipe->level);
  // For the own book only materials count here, not MP. With materials for 5 and MP for 2 the row
  // says 5, while Most limits the bench to 2.
  const std::int64_t runs = offer ? RecipeShopRuns(recipe, offer) : RecipeMaterialRuns(*recipe);
  ready = runs > 0;
  if (ready)
    return L::F(offer ? L::N("Можно заказать · хватит на {0}") : L::N("Можно создать · хватит на {0}"),
                ServiceAmount(runs));
  // In the own book missing materials are the only cause left. A shop comes here only when a
  // material is short, and otherwise goes on to the fee and then to the MP of the crafter.
  if (!offer || atHand < std::ssize(recipe->materials))
    return L::F("Материалы: {0} из {1}", atHand, int(recipe->materials.size()));
  return ServiceItemCount(Bag(), OstraItemId) < offer->fee ? L::T("Не хватает остры") : L::T("У крафтера мало MP");
}

// ---- Somebody's workshop

void RecipesWindow::BuildRecipeShopFront(Parent body) {
  const Ref<Element> header = ToolkitUI::Box(body, "row recipe-header");
  header->SetName("recipe-shop-header");
  // The crafter may be absent from the world, so both the name and the sign below have a fallback.
  const WorldEntity* maker = Maker();
  const Ref<Element> title = ToolkitUI::Box(header, "grow");
  ToolkitUI::Text(title, L::F("Мастерская: {0}", maker && !maker->name.empty() ? maker->name : L::T("Крафтер")),
                  "commerce-heading");
  // The title in the store wins over the sign on the crafter's entity; with neither, the line is
  // left out.
  const std::string sign = !store.ShopTitle().empty() ? store.ShopTitle()
                           : maker                    ? maker->privateStoreManufactureTitle
                                                      : "";
  if (!sign.empty()) ToolkitUI::Text(title, L::F("«{0}»", sign), "dim recipe-shop-sign");
  slot.toolkit.Request(header, L::T("Обновить"), [this] { return OpenTargetRecipeShop(); },
                       {.name = "recipe-shop-refresh",
                        .enabled = !Working(),
                        .hint = L::T("Запросить список у выбранного крафтера заново")});
  slot.toolkit.Request(header, L::T("Моя книга"), [this] { return OpenRecipeBook(store.BookType()); },
                       {.name = "recipe-own-book", .enabled = !Working(), .hint = L::T("Открыть свою книгу рецептов")});

  const RecipesStore::Prices& offers = *store.ShopOffers();
  // As in the book, an empty list shows as loading while a request is pending and as no offers
  // otherwise.
  if (offers.empty()) {
    if (store.Pending()) return void(ToolkitUI::Loading(body));
    ToolkitUI::EmptyState(body, L::T("Нет предложений"), "recipe",
                          L::T("Крафтер ещё не выставил рецепты или мастерская закрыта."));
    return;
  }
  const Ref<Element> columns = ToolkitUI::Box(body, "commerce-trade-columns");
  const Ref<Element> side = ToolkitUI::Box(columns, "commerce-available"),
                     list = ToolkitUI::Scroll(side, "commerce-scroll recipe-list");
  const auto [first, end] = rows.Rows(int(offers.size()));
  for (int row = first; row < end; ++row) BuildRecipeRow(list, offers[row].recipeId, &offers[row]);
  Pager(slot.toolkit, side, rows, int(offers.size()), Pages, !Working());
  ToolkitUI::Text(side,
                  L::F("Предложений: {0}  ·  MP крафтера: {1} / {2}  ·  ваша остра: {3}", int(offers.size()),
                       ServiceAmount(store.ShopMp()), ServiceAmount(store.ShopMaximumMp()),
                       ServiceAmount(ServiceItemCount(Bag(), OstraItemId))),
                  "dim recipe-summary")
      ->SetName("recipe-shop-summary");
  BuildRecipeBench(ToolkitUI::Box(columns, "commerce-offers"), /*shop=*/true);
}

// ---- The bench

RecipesWindow::Bench RecipesWindow::BenchOf(std::int32_t id, bool shop) const {
  // Both pointers can be null: the definition for a recipe that the client does not know, the
  // offer in the own book or once the crafter has withdrawn it. A bench is therefore made for
  // immediate use, and callbacks look it up again by id and flag.
  return {.recipeId = id, .definition = DefinitionOf(id), .shop = shop, .offer = shop ? store.Offer(id) : nullptr};
}

void RecipesWindow::BuildRecipeBench(Parent pane, bool shop) {
  pane->SetName(shop ? "recipe-shop-bench" : "recipe-bench");
  const std::int32_t id = Selected(shop);
  const Bench bench = BenchOf(id, shop);
  // Scroll positions are stored by the first class, so that each recipe has its own.
  const Ref<ScrollView> list = ToolkitUI::Scroll(pane, Concat("recipe-", id, " commerce-scroll recipe-details"));
  // A missing definition costs only the details. The checkout is built all the same, so the recipe
  // can still be made or ordered.
  if (bench.definition) {
    BuildProduct(list, bench);
    BuildMaterials(list, bench);
  } else {
    ToolkitUI::Text(list, RecipeName(bench.recipeId), "commerce-heading");
    ToolkitUI::Text(
        list,
        shop ? L::T("Состав рецепта в клиенте не найден. Заказ всё равно возможен: недостающее проверит сервер.")
             : L::T("Состав рецепта в клиенте не найден. Создание всё равно доступно: недостающее проверит сервер."),
        "dim recipe-note");
  }
  if (!shop) BuildDeletion(list);
  // Goes into the pane and not into the list, so the amount and the button stay in place while the
  // details scroll.
  BuildCheckout(pane, bench);
}

// Needs a bench with a definition, which BuildRecipeBench checks before the call.
void RecipesWindow::BuildProduct(Parent list, const Bench& bench) {
  const RecipeDefinition& recipe = *bench.definition;
  ToolkitUI::Text(list, L::T("Получишь"), "section recipe-first-section");
  const Ref<Element> product = ToolkitUI::Box(list, "row recipe-part");
  slot.items.Icon(product, recipe.productItemId);
  const Ref<Element> text = ToolkitUI::Box(product, "commerce-item-text");
  ToolkitUI::RichText(text, slot.items.labels.ItemTitle(recipe.productItemId), "commerce-item-name");
  ToolkitUI::Text(text, L::F("Рецепт: {0} · ур. {1}", RecipeName(recipe.id), recipe.level), "commerce-item-count");
  ToolkitUI::Text(product, "× " + ServiceAmount(recipe.productCount), "commerce-price");

  const std::optional<RecipeDetails>& details = store.Details();
  // The stored details can belong to a shop or to the recipe chosen before. Only a match is used;
  // until then the base rate from the table is shown, without the player's MP.
  const bool known = details && !details->IsShop() && details->recipeId == recipe.id;
  std::string chance, mp;
  if (bench.shop) {
    // An offer that has gone leaves the text empty, and Obstacle explains it in the footer.
    chance = !bench.offer           ? ""
             : bench.offer->fee > 0 ? L::F("Услуга: {0} остры", ServiceAmount(bench.offer->fee))
                                    : L::T("Услуга: бесплатно");
    mp = L::F("MP: {0} · у крафтера {1} / {2}", recipe.baseMpCost, ServiceAmount(store.ShopMp()),
              ServiceAmount(store.ShopMaximumMp()));
  } else {
    chance = L::F("Шанс: {0}%", Percent(known ? details->chance : recipe.baseSuccessRate));
    mp = known ? L::F("MP: {0} · у вас {1} / {2}", recipe.baseMpCost, ServiceAmount(details->mp),
                      ServiceAmount(details->maximumMp))
               : L::F("MP: {0}", recipe.baseMpCost);
  }
  const Ref<Element> facts = ToolkitUI::Box(list, "row wrap recipe-facts");
  ToolkitUI::Text(facts, chance, "recipe-chance");
  ToolkitUI::Text(facts, mp, "dim");
  if (!bench.shop && !known && store.Pending())
    ToolkitUI::Text(list, L::T("Уточняем шанс и MP у сервера…"), "dim recipe-note");
}

void RecipesWindow::BuildMaterials(Parent list, const Bench& bench) {
  ToolkitUI::Text(list, bench.shop ? L::T("Ваши материалы на одно создание") : L::T("Материалы на одно создание"),
                  "section");
  for (const RecipeMaterial& material : bench.definition->materials) {
    const std::int64_t owned = ServiceItemCount(Bag(), material.itemId);
    const Ref<Element> row = ToolkitUI::Box(list, "row recipe-part");
    row->SetName(Concat(bench.shop ? "recipe-shop-material-" : "recipe-material-", material.itemId));
    slot.items.Icon(row, material.itemId);
    const Ref<Element> text = ToolkitUI::Box(row, "commerce-item-text");
    ToolkitUI::RichText(text, slot.items.labels.ItemTitle(material.itemId), "commerce-item-name");
    ToolkitUI::Text(text, L::T("В сумке: ") + ServiceAmount(owned), "commerce-item-count");
    // The left number is capped at what one run needs, as the full stock is shown beside it. With
    // 12 owned and 5 needed it reads "5 / 5"; with 3 owned it reads "3 / 5" and is marked as
    // short.
    ToolkitUI::Text(row, Concat(ServiceAmount(std::min(owned, material.count)), " / ", ServiceAmount(material.count)),
                    owned < material.count ? "commerce-price commerce-short" : "commerce-price");
  }
  ToolkitUI::Text(
      list,
      bench.shop ? L::T("Материалы и плата берутся из вашей сумки. Шанс зависит от навыка крафтера; итог проверяет "
                        "сервер.")
                 : L::T("Навыки крафтера могут уменьшить расход; итог проверяет сервер."),
      "dim recipe-note");
}

// Returns how many runs are possible, with zero for none. In a shop the definition and the offer
// may both be null when they are passed on.
std::int64_t RecipesWindow::Most(const Bench& bench) const {
  if (bench.shop) return RecipeShopRuns(bench.definition, bench.offer);
  // Without a definition nothing can be counted, so a single run is allowed and the server
  // decides.
  if (!bench.definition) return 1;
  // The scarcest supply decides: materials for 7 runs and MP for 4 give 4, unless the craft
  // maximum is lower still.
  return std::min<std::int64_t>(
      {RecipeCraftMaximum, RecipeMaterialRuns(*bench.definition), RecipeMpRuns(*bench.definition)});
}

// Returns the reason why the recipe cannot be made, or not that often; empty when it can.
std::string RecipesWindow::Obstacle(const Bench& bench) const {
  const RecipeDefinition* recipe = bench.definition;
  // The flag serves as the index: element 0 holds the text typed for the own book, element 1 that
  // for a shop.
  const auto amount = CraftAmounts.Parse(amounts[bench.shop]);
  const std::int64_t most = Most(bench);
  const int level = RecipeSkillLevel(store.BookType());
  // Has to come before the fee test, which reads the offer without checking it again.
  if (bench.shop && !bench.offer) return L::T("Крафтер убрал это предложение");
  if (!bench.shop && recipe && level >= 1 && level < recipe->level)
    return L::F("Нужен уровень ремесла {0}", recipe->level);
  if (!amount) return L::F("Введи число от 1 до {0}", RecipeCraftMaximum);
  if (recipe && RecipeMaterialRuns(*recipe) == 0) return L::T("Не хватает материалов");
  // Compares with the fee for one run. Too little for a larger order is caught by the last line
  // instead.
  if (bench.shop && ServiceItemCount(Bag(), OstraItemId) < bench.offer->fee) return L::T("Не хватает остры на оплату");
  // Materials and the fee have been ruled out above, so zero runs are put down to MP.
  if (most == 0) return bench.shop ? L::T("У крафтера не хватает MP") : L::T("Не хватает MP");
  // With 4 possible, an amount of 6 gives the text with 4, and an amount of 4 gives an empty
  // string, which means no obstacle.
  return most < *amount ? L::F("Хватит только на {0}", ServiceAmount(most)) : "";
}

// Asks for a readable amount and at least one possible run, but does not compare the two. With 6
// typed and 4 possible, the button stays enabled beside the text from Obstacle.
bool RecipesWindow::CanCraft(const Bench& bench) const {
  const int level = RecipeSkillLevel(store.BookType());
  const bool skilled = bench.shop || !bench.definition || level < 1 || level >= bench.definition->level;
  return CraftAmounts.Parse(amounts[bench.shop]) && skilled && !Working() && Online() && (!bench.shop || bench.offer) &&
         Most(bench) > 0;
}

// An unreadable amount is captioned as one. The fee is shown for the whole order: 3 runs at 500
// add 1500, and a free offer adds no sum.
std::string RecipesWindow::CraftCaption(const Bench& bench) const {
  const std::int64_t amount = CraftAmounts.Parse(amounts[bench.shop]).value_or(1);
  if (!bench.shop) return amount > 1 ? L::F("Создать × {0}", amount) : L::T("Создать");
  const std::string caption = amount > 1 ? L::F("Заказать × {0}", amount) : L::T("Заказать");
  return bench.offer && bench.offer->fee >= 1 ? Concat(caption, " · ", ServiceAmount(bench.offer->fee * amount))
                                              : caption;
}

void RecipesWindow::BuildCheckout(Parent pane, const Bench& shownBench) {
  const bool shop = shownBench.shop, busy = Working(), stops = run.left > 0;
  const std::int32_t id = shownBench.recipeId;
  const std::string field = shop ? "recipe-shop-amount" : "recipe-amount";
  const Ref<Element> footer = ToolkitUI::Box(pane, "recipe-checkout");
  const Ref<Label> obstacle = ToolkitUI::Text(footer, "", "commerce-short recipe-validation");
  const Ref<Element> row = ToolkitUI::Box(footer, "row commerce-actions recipe-quantity");
  // The refresh closure is made before the button exists, so both share this holder, which is
  // filled further down.
  const auto craft = std::make_shared<Ref<ui::Button>>();
  // Captures the id and not the bench, whose pointers may no longer be valid when the player
  // types.
  const auto refresh = [this, id, shop, stops, obstacle, craft] {
    const Bench bench = BenchOf(id, shop);  // the offer may no longer exist
    // During a run the obstacle stays hidden, whatever the bag and the MP allow at that moment.
    const std::string reason = run.Going() ? "" : Obstacle(bench);
    obstacle->SetText(reason);
    obstacle->Show(!reason.empty());
    // The stop button keeps its own caption and stays enabled, so the craft caption must not
    // overwrite it.
    if (stops) return;
    (*craft)->SetText(CraftCaption(bench));
    (*craft)->SetEnabled(CanCraft(bench));
  };
  // Keeps the text as typed, even when it is not a number, so an unfinished entry is not replaced.
  const auto typed = [this, shop, refresh](const std::string& text) {
    amounts[shop] = text;
    refresh();
  };
  const Ref<Element> stepper = Stepper(row, field, amounts[shop], CraftAmounts, typed, /*anew=*/0);
  stepper->SetEnabled(!busy);
  if (shop) stepper->Find<TextField>()->Configure({.maxLength = OrderDigits, .numberPad = true});
  // Counts again at the press, as the supplies may have changed since the footer was built. The
  // lower bound of 1 keeps the field within its range even when nothing can be made any more.
  const auto fill = [this, row, id, shop, field] {
    const std::int64_t most = std::max<std::int64_t>(1, Most(BenchOf(id, shop)));
    row->Find<TextField>('#' + field)->SetValue(Concat(most));
  };
  ToolkitUI::HudButton(row, L::T("Макс"), fill,
                       {.name = field + "-most",
                        .classes = "recipe-most",
                        .enabled = !busy && Most(shownBench) > 0,
                        .hint = shop ? L::T("Столько, на сколько хватает материалов, остры и MP крафтера")
                                     : L::T("Столько, на сколько хватает материалов и MP")});
  const std::string name = shop ? "recipe-shop-order" : "recipe-craft";
  // While runs are left, the stop button takes the place of the craft button under the same name.
  // It ignores busy, since a run has to be stoppable while work is under way.
  if (stops) {
    SetSubject(row, "stop");
    *craft = slot.toolkit.Button(row, L::F("Стоп · осталось {0}", run.left), [this] { StopRecipeCraft(); },
                                 {.name = name, .kind = ButtonKind::Primary});
  } else {
    // The text is parsed at the press, and an unreadable one is passed on as 0, which lies outside
    // the valid range.
    const auto start = [this, shop] { StartRecipeCraft(CraftAmounts.Parse(amounts[shop]).value_or(0), shop); };
    *craft = slot.toolkit.Button(row, "", start, {.name = name, .kind = ButtonKind::Primary});
    if (shop) SetSubject(*craft, Concat(id));  // the first offer takes the place of one that is gone
  }
  // Has to follow the creation of the button: this first call gives the craft button its caption
  // and its enabled state.
  refresh();
}

void RecipesWindow::BuildDeletion(const Ref<ScrollView>& list) {
  const Ref<Element> row = ToolkitUI::Box(list, "row recipe-deletion");
  // Deletion takes two steps. The first button only stores the id, and the question shows while
  // that id equals the selection, so choosing another recipe hides it and cannot redirect the
  // deletion unasked.
  if (deleteId != selected) {
    ToolkitUI::Box(row, "grow");
    slot.toolkit.Button(row, L::T("Удалить рецепт"), [this] { deleteId = selected; },
                        {.name = "recipe-delete", .classes = "recipe-quiet", .enabled = !Working()});
    return;
  }
  ToolkitUI::Text(row, L::T("Удалить рецепт из книги? Для изучения снова потребуется рецепт."),
                  "grow dim recipe-question");
  slot.toolkit.Request(row, L::T("Удалить"), [this] { return DeleteSelectedRecipe(); },
                       {.name = "recipe-delete-yes", .kind = ButtonKind::Danger, .enabled = !Working()});
  // Zero withdraws the question, and the back key presses this button, so going back cancels
  // instead of deleting.
  PressOnBack(slot.toolkit.Button(row, L::T("Отмена"), [this] { deleteId = 0; },
                                  {.name = "recipe-delete-no", .enabled = !Working()}));
  // The question stands at the end of the scrolled details and could otherwise open out of sight.
  list->Reveal(row);
}

}  // namespace orvessa
