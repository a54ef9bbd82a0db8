/*
 * Builds the set-up of the player's own workshop: a paged grid of recipe tiles on one side, the
 * chosen offers with their prices and the sign on the other. Both sides work on `prices`, where an
 * entry means that the recipe is chosen. ToggleOffer adds and removes entries, and the price
 * fields write their raw text into them. Nothing is parsed here; OpenRecipeWorkshop does that when
 * the player opens the workshop. Controls that change the offers work only with a fresh set-up and
 * no outstanding operation.
 */
#include <algorithm>

#include "data/tables/recipe_definitions.h"
#include "state/recipes/recipes_requests.h"
#include "trade/recipes/recipes_window.h"
#include "ui/presses/presses.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// The highest fee, 2 147 483 647, has ten digits. A larger ten-digit number can still be typed and
// is turned down when the workshop opens.
constexpr int FeeDigits = 10;

}  // namespace

void RecipesWindow::ToggleOffer(std::int32_t id) {
  // erase doubles as the test: it returns 1 if the recipe was chosen and is now removed, and 0 if
  // it has to be added.
  if (prices.erase(id) == 0) {
    // Leaves before `edits` is raised, since nothing has changed.
    if (std::ssize(prices) >= RecipesRequests::MaximumOffers) return;
    // A recipe that the server already has on offer starts with its registered fee, others with an
    // empty price. Removing and adding a recipe therefore discards what was typed for it.
    const auto known = std::ranges::find(store.Registered(), id, &RecipePrice::recipeId);
    prices[id] = known == store.Registered().end() ? "" : Concat(known->fee);
  }
  ++edits;
}

void RecipesWindow::BuildRecipeWorkshop(Parent body) {
  const Ref<Element> header = ToolkitUI::Box(body, "row recipe-header");
  header->SetName("recipe-workshop-header");
  slot.toolkit.Request(header, L::T("‹ Книга"), [this] { return OpenRecipeBook(store.BookType()); },
                       {.name = "recipe-back", .enabled = !store.Pending()});
  ToolkitUI::Text(header, store.BookType() == RecipeBook::Dwarven ? L::T("Гномья мастерская") : L::T("Мастерская"),
                  "grow commerce-heading");
  slot.toolkit.Request(header, L::T("Настроить заново"), [this] { return ManageRecipeShop(); },
                       {.name = "recipe-manage",
                        .enabled = !store.Pending(),
                        .hint = L::T("Получить список рецептов и цены от сервера заново")});

  const RecipesStore::Recipes& book = *store.Book();
  if (book.empty()) {
    // An empty book has three meanings: the set-up is fresh and the player knows no recipes, the
    // answer is still on its way, or there is no current data to show.
    if (store.ManageFresh()) {
      ToolkitUI::EmptyState(body, L::T("Нет рецептов"), "recipe",
                            L::T("Изучите рецепт, чтобы предлагать создание предметов."));
    } else if (store.Pending()) {
      ToolkitUI::Loading(body);
    } else {
      ToolkitUI::EmptyState(body, L::T("Нет данных мастерской"), "recipe", L::T("Нажмите «Настроить заново»."));
    }
    return;
  }
  const Ref<Element> columns = ToolkitUI::Box(body, "commerce-trade-columns recipe-workshop");
  const Ref<Element> side = ToolkitUI::Box(columns, "commerce-available");
  ToolkitUI::Text(side, L::T("Нажмите на рецепт, чтобы добавить его в мастерскую"), "dim recipe-summary");
  const Ref<Element> grid = ToolkitUI::Box(ToolkitUI::Scroll(side, "commerce-scroll"), "row wrap recipe-grid");
  grid->SetName("recipe-workshop-grid");
  // `end` is exclusive. TakeNewBook sets the page back to the first whenever the book is replaced.
  const auto [first, end] = tiles.Rows(int(book.size()));
  for (int tile = first; tile < end; ++tile) BuildWorkshopTile(grid, book[tile]);
  Pager(slot.toolkit, side, tiles, int(book.size()), {"‹", "›"}, !store.Pending());
  BuildOffers(ToolkitUI::Box(columns, "commerce-offers"));
}

void RecipesWindow::BuildWorkshopTile(Parent grid, std::int32_t id) {
  const RecipeDefinition* recipe = DefinitionOf(id);
  const bool chosen = prices.contains(id);
  const Ref<ui::Button> tile =
      slot.toolkit.Button(grid, "", [this, id] { ToggleOffer(id); },
                          {.name = Concat("recipe-tile-", id), .enabled = store.ManageFresh() && !store.Pending()});
  // A tile toggles, so the second tap of a double tap would undo the first.
  IgnoreDoubleTaps(tile);
  tile->RemoveClass("dialog-action");
  tile->AddClass("item-cell recipe-tile");
  tile->ToggleClass("selected", chosen);
  // The tile shows the product rather than the recipe; without a definition the product is
  // unknown, and a plain glyph stands in.
  if (recipe) {
    slot.items.Picture(tile, recipe->productItemId, "item-image");
  } else {
    ToolkitUI::Ignored(tile->Add<ToolkitGlyph>("recipe"))->AddClass("recipe-unknown");
  }
  if (chosen) ToolkitUI::Ignored(ToolkitUI::Text(tile, "✓", "badge count recipe-tile-check"));
  slot.toolkit.Tip(tile, [this, id, chosen] {
    return TooltipText{ProductName(id), chosen ? L::T("В мастерской · нажмите, чтобы убрать")
                                               : L::T("Нажмите, чтобы добавить в мастерскую")};
  });
}

void RecipesWindow::BuildOffers(Parent pane) {
  const bool editable = store.ManageFresh() && !store.Pending();
  pane->SetName("recipe-workshop-offers");
  ToolkitUI::Text(pane, L::F("Выбрано: {0}", int(prices.size())), "commerce-heading");
  const Ref<Element> list = ToolkitUI::Scroll(pane, "commerce-scroll");
  if (prices.empty())
    ToolkitUI::Text(list, L::T("Выберите рецепты слева. Цена — сколько остры заплатит игрок за одно создание."),
                    "dim recipe-note");
  // Going through the book rather than `prices` lists the offers in the same order as the tiles,
  // whereas the map would sort them by id.
  for (const std::int32_t id : *store.Book()) {
    const auto price = prices.find(id);
    if (price == prices.end()) continue;
    const RecipeDefinition* recipe = DefinitionOf(id);
    const Ref<Element> row = ToolkitUI::Box(list, "row recipe-part");
    row->SetName(Concat("recipe-offer-", id));
    // Covers the price field and the remove button together, as neither is given a state of its
    // own.
    row->SetEnabled(editable);
    if (recipe) {
      slot.items.Icon(row, recipe->productItemId);
    } else {
      ToolkitUI::Box(row, "commerce-icon")->Add<ToolkitGlyph>("recipe")->AddClass("recipe-unknown");
    }
    ToolkitUI::Text(ToolkitUI::Box(row, "commerce-item-text"), ProductName(id), "commerce-item-name");
    // Looks the entry up again by id instead of holding the iterator, which would be left dangling
    // once the offer is removed or the prices are cleared. Text for a removed offer is dropped.
    const auto typed = [this, id](const std::string& text) {
      if (const auto found = prices.find(id); found != prices.end()) found->second = text;
    };
    ToolkitUI::NumericField(row, "", price->second, typed,
                            {.name = Concat("recipe-offer-price-", id),
                             .classes = "recipe-offer-price",
                             .maxLength = FeeDigits,
                             .placeholder = L::T("Цена")})
        ->tooltip = L::T("Цена в острах за одно создание");
    slot.toolkit.Button(row, "", [this, id] { ToggleOffer(id); },
                        {.name = Concat("recipe-offer-remove-", id),
                         .kind = ButtonKind::Weighty,
                         .classes = "commerce-remove",
                         .glyph = "close",
                         .hint = L::T("Убрать из мастерской")});
  }

  const Ref<Element> footer = ToolkitUI::Box(pane, "recipe-checkout");
  ToolkitUI::Field(footer, L::T("Вывеска"), shopTitle, [this](const std::string& text) { shopTitle = text; },
                   {.name = "recipe-workshop-title", .enabled = editable, .maxLength = RecipesStore::MaximumSign});
  const Ref<Element> actions = ToolkitUI::Box(footer, "row commerce-actions");
  // Needs a known manager but no fresh set-up, so the workshop can be closed even when its offers
  // can no longer be edited.
  slot.toolkit.Request(actions, L::T("Закрыть"), [this] { return QuitRecipeShop(); },
                       {.name = "recipe-workshop-quit",
                        .enabled = !store.Pending() && store.ManagerId() > 0,
                        .hint = L::T("Закрыть мастерскую")});
  // At least one offer is required here; whether the prices are usable is found out only on
  // pressing.
  slot.toolkit.Request(
      actions, L::T("Открыть мастерскую"), [this] { return OpenRecipeWorkshop(); },
      {.name = "recipe-workshop-open", .kind = ButtonKind::Primary, .enabled = editable && !prices.empty()});
}

}  // namespace orvessa
