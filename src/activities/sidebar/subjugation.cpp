/*
 * Lists the purge zones and, for a chosen one, shows its rewards, its ranking and the controls for
 * random draws. view.selected switches between the two: below 1 the zones are listed, otherwise
 * the zone with that id is shown. What the server sends about a zone is joined with its
 * definition, which supplies name, levels, cost and rewards and may be missing. A typed quantity
 * passes through AllowedDraws to Draw, which only stores a question; the packet is sent after the
 * player confirms.
 */
#include "activities/sidebar/subjugation.h"

#include <algorithm>

#include "runtime/format.h"
#include "windows/shared/amounts.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

// Chances are received in hundredths of a percent: 1250 / 100 gives "12.5", and 5 / 100 gives
// "0.05".
constexpr double ChancesInPercent = 100;

// The result may be null, so callers check it before use.
const SidebarPurgeDefinition* DefinitionOf(std::int32_t zone) { return SidebarDefinitions::Current().Purge(zone); }

std::string ZoneName(const SidebarPurge& zone, const SidebarPurgeDefinition* definition) {
  return definition && !definition->name.empty() ? definition->name : L::F("Зона №{0}", zone.id);
}

}  // namespace

SidebarExchange SubjugationWindow::Question() const {
  using Requests = SidebarRequests;
  if (view.selected < 1) return {.packets = {Requests::Subjugation()}, .answers = {SidebarOpcode::Purges}};
  // Rewards and ranking are requested together whichever tab is open, so switching between these
  // tabs needs no further request.
  return {.packets = {Requests::Subjugation(), Requests::SubjugationRewards(view.selected),
                      Requests::SubjugationRank(view.selected)},
          .answers = {SidebarOpcode::Purges, SidebarOpcode::PurgeRewards, SidebarOpcode::PurgeRanks}};
}

void SubjugationWindow::BuildContent(Parent list) {
  const std::vector<SidebarPurge>& zones = sidebar.store.purges;
  // The zone is looked up by id in each build, because the list may have been replaced since. If
  // the id is gone, the zones are listed instead, although view.selected keeps its value.
  const auto chosen = std::ranges::find(zones, view.selected, &SidebarPurge::id);
  if (view.selected > 0 && chosen != zones.end()) return BuildSidebarPurge(list, *chosen, DefinitionOf(chosen->id));
  BuildZones(list);
}

void SubjugationWindow::BuildZones(Parent list) {
  // No callback is passed, so the search only filters zones already received.
  if (view.filters) SidebarSearch(list);
  std::vector<const SidebarPurge*> kept;
  for (const SidebarPurge& zone : sidebar.store.purges) {
    const SidebarPurgeDefinition* definition = DefinitionOf(zone.id);
    // A zone without a definition has no name to compare, but can still be found by its number.
    if (SidebarMatches(definition ? definition->name : "", zone.id)) kept.push_back(&zone);
  }
  for (const SidebarPurge* zone : SidebarPage(kept)) {
    const SidebarPurgeDefinition* definition = DefinitionOf(zone->id);
    const Ref<Element> row = ToolkitUI::Box(list, "row sidebar-zone"),
                       text = ToolkitUI::Box(row, "grow sidebar-zone-text");
    ToolkitUI::Text(text, ZoneName(*zone, definition), "sidebar-heading");
    if (definition)
      ToolkitUI::Text(
          text,
          L::F("Уровни {0}–{1} · горячие часы: {2}", definition->minLevel, definition->maxLevel, definition->hotTimes),
          "dim");
    // Without a definition the points per key are unknown, so the points serve as their own
    // maximum: 300 of 300 gives a full bar. The lower bound of 1 prevents a maximum of 0 for a
    // zone without points.
    ToolkitUI::Meter(text, L::T("Очки"), zone->points,
                     definition ? definition->pointsPerKey : std::max(1, zone->points), "sidebar-progress");
    ToolkitUI::Text(text, L::F("Ключи: {0} · можно заработать за период: {1}", zone->keys, zone->remainingKeys), "dim");
    // view.selected must be set before RefreshSidebar, whose Question then also asks for this
    // zone's rewards and ranking. A quantity typed for another zone is not carried over.
    const auto choose = [this, id = zone->id] {
      Restart();
      view.selected = id;
      view.quantity = "1";
      return RefreshSidebar();
    };
    slot.toolkit.Request(row, L::T("Награды и рейтинг"), choose,
                         {.name = Concat("sidebar-zone-", zone->id), .enabled = !sidebar.Pending()});
  }
  if (kept.empty()) SidebarEmpty(list, sidebar.store.purgesReceived, L::T("Нет доступных зон зачистки"));
  SidebarPager(list, int(kept.size()));
}

void SubjugationWindow::BuildSidebarPurge(Parent list, const SidebarPurge& zone,
                                          const SidebarPurgeDefinition* definition) {
  // The zones are still in the store, so going back needs no request. Restart also drops a
  // question about a draw in this zone.
  const auto goBack = [this] {
    Restart();
    view.selected = 0;
  };
  const Ref<Element> head = ToolkitUI::Box(list, "row sidebar-zone-head");
  slot.toolkit.Button(head, L::T("‹ К зонам"), goBack, {.name = "sidebar-zones", .enabled = !sidebar.Pending()});
  const Ref<Element> title = ToolkitUI::Box(head, "grow");
  ToolkitUI::Text(title, ZoneName(zone, definition), "sidebar-heading");
  ToolkitUI::Text(title, L::F("Ключи: {0} · очки: {1}", KeysOf(zone), ServiceAmount(zone.points)))
      ->SetName("sidebar-zone-keys");
  // The cost, the draw limit and the rewards come only from the definition, so neither tab can be
  // built without it.
  if (!definition) {
    ToolkitUI::Text(list, L::T("Нет описания наград этой зоны. Обновите данные клиента."), "dim");
    return;
  }
  ToolkitUI::Text(list,
                  L::F("Уровни для получения очков: {0}–{1} · горячие часы: {2}", definition->minLevel,
                       definition->maxLevel, definition->hotTimes),
                  "dim");
  SidebarTabs(list, "sidebar-zone-tab", {L::T("Награды"), L::T("Рейтинг зоны")}, view.tab,
              [this](int tab) { view.tab = tab; });
  view.tab == Ranks ? BuildRanks(list, zone, *definition) : BuildRewards(list, zone, *definition);
}

void SubjugationWindow::BuildRanks(Parent list, const SidebarPurge& zone,
                                   const SidebarPurgeDefinition& definition) const {
  const SidebarStore& store = sidebar.store;
  // The store keeps the ranking of one zone at a time, and it may still belong to a zone chosen
  // earlier. Until the category matches, dashes replace the player's place and points, and no
  // ranks are listed.
  const bool known = store.purgeRankCategory == zone.id;
  ToolkitUI::Text(list,
                  L::F("Моё место: {0} · очки: {1}", known ? RankValue(store.purgePersonalRank) : "—",
                       known ? ServiceAmount(store.purgePersonalPoints) : "—"),
                  "sidebar-heading");
  if (known) {
    for (const SidebarPurgeRank& rank : store.purgeRanks) {
      const Ref<Element> row = ToolkitUI::Box(list, "row sidebar-rank-row");
      ToolkitUI::Text(row, RankValue(rank.rank), "sidebar-rank-number");
      ToolkitUI::Text(row, rank.name, "grow sidebar-rank-name");
      ToolkitUI::Text(row, L::F("{0} очков", ServiceAmount(rank.points)), "dim");
    }
  }
  // These rewards come from the definition, so they are shown even while the ranking is unknown.
  if (definition.ranks.empty()) return;
  ToolkitUI::Text(list, L::T("Награды за места · приходят почтой"), "section");
  for (const SidebarItemDefinition& reward : definition.ranks)
    SidebarItemLine(list, {.itemId = reward.id, .count = reward.count, .detail = L::F("место {0}", reward.index)});
}

void SubjugationWindow::BuildRewards(Parent list, const SidebarPurge& zone, const SidebarPurgeDefinition& definition) {
  const Ref<Element> draw = ToolkitUI::Box(list, "row wrap sidebar-actions");
  ToolkitUI::Text(draw, L::F("Стоимость одной попытки: 1 ключ + {0} остры.", ServiceAmount(definition.cost)),
                  "dim sidebar-draw-cost");
  ToolkitUI::Text(draw, L::T("Попыток"), "sidebar-draw-label");
  // The stepper is built before the button, yet its callback has to switch the button. The shared
  // holder lets allow be created first and receives the button further down; allow must not run
  // before that.
  const auto button = std::make_shared<Ref<ui::Button>>();
  // The zone is copied, since an answer may replace the store's list while these controls exist.
  // The definition is held by reference and must outlive them.
  const auto allow = [this, button, zone, &definition] {
    (*button)->SetEnabled(AllowedDraws(zone, definition).has_value());
  };
  const auto changed = [this, allow](const std::string& typed) {
    view.quantity = typed;
    // The text and packet of an open question carry the old quantity, so it is dropped. Only then
    // is a rebuild needed; otherwise allow just switches the button and the field stays in place.
    if (std::exchange(sidebar.confirmation, std::nullopt)) slot.toolkit.invalidate();
    allow();
  };
  // The player's keys are not part of this limit and count only in AllowedDraws. With 3 keys and
  // both limits at 10, the stepper's range includes 5, but the button stays off.
  const std::int64_t most = std::min<std::int64_t>(definition.maxDraw, SidebarRequests::MaximumDraws);
  Stepper(draw, "sidebar-draws", view.quantity, {1, most}, changed);
  *button = slot.toolkit.Button(
      draw, L::T("Получить случайную награду"), [this, zone, &definition] { Draw(zone, definition); },
      {.name = "sidebar-draw", .kind = sidebar.confirmation ? ButtonKind::Plain : ButtonKind::Primary});
  // The holder is filled now, so the button can get its first state from the quantity kept in the
  // view.
  allow();

  const std::vector<std::int32_t>& chances = sidebar.store.purgeChances;
  for (std::size_t i = 0; i < definition.rewards.size(); ++i) {
    const SidebarItemDefinition& reward = definition.rewards[i];
    // Chances belong to rewards by position. A reward beyond the end of the received list gets a
    // row without a chance.
    const bool known = RewardsKnown(zone) && i < chances.size();
    SidebarItemLine(
        list,
        {.itemId = reward.id,
         .count = reward.count,
         .figure =
             known ? L::F("шанс {0}%", Format(Culture::Invariant(), "{0:0.##}", chances[i] / ChancesInPercent)) : ""});
  }
}

std::optional<std::int64_t> SubjugationWindow::AllowedDraws(const SidebarPurge& zone,
                                                            const SidebarPurgeDefinition& definition) const {
  const std::int64_t most = std::min({definition.maxDraw, SidebarRequests::MaximumDraws, KeysOf(zone)});
  const auto draws = AmountRange{1, most}.Parse(view.quantity);
  // The price grows with the number of draws: 3 draws at a cost of 20000 need 60000 ostra in the
  // bag. The button and Draw both rely on this result, so they follow the same rule.
  const bool allowed = draws && sidebar.CanAct() && RewardsKnown(zone) && Bag().Ostra() >= *draws * definition.cost;
  return allowed ? draws : std::nullopt;
}

void SubjugationWindow::Draw(const SidebarPurge& zone, const SidebarPurgeDefinition& definition) {
  // This is checked again at the press, because the bag or the state of the requests may have
  // changed since the button was enabled.
  const auto draws = AllowedDraws(zone, definition);
  if (!draws) return;
  // One number serves for keys and attempts, as each attempt takes one key. No valid callback is
  // given, so the stored revisions and the state of the requests decide whether the question still
  // holds.
  ConfirmSidebar(L::F("Потратить {0} ключей и {1} остры?\nКоличество попыток: {0}. Награды выбирает сервер.", *draws,
                      ServiceAmount(*draws * definition.cost)),
                 SidebarRequests::SubjugationDraw(zone.id, std::int32_t(*draws)),
                 {SidebarOpcode::PurgeRewards, SidebarOpcode::PurgeDrawn});
}

}  // namespace orvessa
