/*
 * Builds the augmentation window from the state that AugmentationWindow keeps: a stage with the
 * stone, the queue, its cost, the status and the buttons, beside the item grid or the results.
 * Build draws both columns first and then the prompt that is open, if there is one. The handlers
 * do not edit elements; they change members such as queue, tab or prompt, and the view key picks
 * that up through Changed or Ask. Handlers on tiles capture the object id and not the item, since
 * the item may be gone by the time of a tap.
 */
#include <algorithm>

#include "data/tables/augment_options.h"
#include "data/tables/item_tables.h"
#include "runtime/culture.h"
#include "services/augmentation/augmentation_window.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// The style is the last part of a class name, so "skill" becomes augment-effect-skill in
// BuildEffects. It is only a view and has to point at text that outlives the line, such as a
// literal.
struct OptionLine {
  std::string text;
  std::string_view style;
};

// The text is still untranslated, so the caller passes it through L::T. Every type other than blue
// and purple counts as a skill with a chance.
std::string_view KindOf(const AugmentSkillReference& skill) {
  return skill.type == "blue"     ? L::N("активное умение")
         : skill.type == "purple" ? L::N("пассивное умение")
                                  : L::N("умение с шансом");
}

// Adds the effects of an option: stats or a skill, or just its number when it is unknown.
void AddLines(std::int32_t optionId, MobileGameLabels& labels, std::vector<OptionLine>& lines) {
  // An id of 0 adds nothing, while any other id adds at least one line. BuildEffects relies on
  // this to tell that there is no augmentation.
  if (optionId == 0) return;
  const AugmentOptionDescription* options = AugmentOptionDescription::BuiltIn();
  // Without the built-in table both lookups come back empty, and the option ends up as the line
  // with its number.
  const auto stats = options ? options->Stats(optionId) : std::vector<AugmentStatDescription>{};
  // A negative number brings its own minus sign, so only a space goes before it: 12.5 reads
  // "+12.5" and -3 reads "-3".
  for (const auto& [name, value] : stats) {
    lines.push_back({Concat(AugmentOptionDescription::StatLabel(name), value >= 0 ? " +" : " ",
                            Culture::Invariant().Number(value, "0.###")),
                     "stat"});
  }
  if (!stats.empty()) return;
  const AugmentSkillReference* skill = options ? options->FindSkill(optionId) : nullptr;
  if (!skill) return lines.push_back({Concat(L::T("Свойство № "), optionId), "dim"});
  lines.push_back({Concat(labels.Skill(skill->skillId, skill->skillLevel), L::T(" · ур. "), skill->skillLevel, " · ",
                          L::T(KindOf(*skill))),
                   "skill"});
  // The skill came out of options, so options is not null here.
  if (const std::string_view text = options->SkillDescription(skill); !text.empty())
    lines.push_back({std::string(text), "skill-text"});
}

}  // namespace

WindowFrame AugmentationWindow::Frame() const {
  return {.title = L::T("Аугментация"), .sheet = "MobileInterface/Augment", .name = "npc-augmentation-service"};
}

void AugmentationWindow::Build(const ToolkitWindow& window) {
  const Ref<Element> layout = ToolkitUI::Box(window.body, "commerce-trade-columns bench augment-layout");
  BuildStage(window, ToolkitUI::Box(layout, "bench-stage augment-stage"));
  BuildSide(ToolkitUI::Box(layout, "commerce-offers bench-side augment-side"));
  // Only the Remove and Detail prompts need the item. If it has left the bag since the prompt was
  // opened, the prompt is closed instead of being built with a null item.
  const InventoryItem* item = Bag().FindItem(promptObject);
  switch (prompt) {
    case Prompt::Stones: return BuildStones(window);
    case Prompt::Replace: return BuildReplace(window);
    case Prompt::Remove: return item ? BuildRemove(window, *item) : Ask(Prompt::None);
    case Prompt::Detail: return item ? BuildDetail(window, *item) : Ask(Prompt::None);
    case Prompt::None: return;
  }
}

// ---- The queue and the stone

void AugmentationWindow::BuildStage(const ToolkitWindow& window, Parent stage) {
  const InventoryItem* stone = Stone();
  // Remembering the kind makes the choice stick: the next build gets this kind again even if a
  // better stone has come into the bag. Without a stone the old value stays, so the same kind can
  // be found again when it returns.
  if (stone) stoneItemId = stone->itemId;
  BuildStone(stage, stone);
  const Ref<Element> middle = ToolkitUI::Scroll(stage, "bench-middle");
  BuildQueue(middle);
  BuildCost(middle, stone);
  const Ref<Label> status = ToolkitUI::Text(middle, Status(), "bench-line augment-status");
  status->SetName("augment-status");
  // The oldest result comes first, so back() is the latest. The failure colour waits until nothing
  // is in progress, because until then the line may report a step and not the notice.
  const bool failed = !Busy() && !results.empty() && results.back().kind == ResultKind::Failed;
  status->AddClass(failed ? "commerce-short augment-status-fail" : "dim");
  if (!store.IsOpen() && !Busy())
    ToolkitUI::Text(middle, L::T("Откройте аугментацию у NPC повторно."), "bench-line commerce-short augment-warning");

  const Ref<Element> actions = ToolkitUI::Box(stage, "row commerce-actions augment-actions");
  if (running) {
    slot.toolkit.Button(actions, stopsAfterCurrent ? L::T("Останавливаем") : L::T("Стоп"),
                        [this] { StopAfterCurrent(); },
                        {.name = "augment-stop", .classes = "augment-stop", .enabled = !stopsAfterCurrent});
  } else {
    const auto clear = [this] {
      queue.clear();
      Changed();
    };
    slot.toolkit.Button(actions, L::T("Очистить"), clear,
                        {.name = "augment-clear", .classes = "augment-clear", .enabled = !Busy() && !queue.empty()});
  }
  // A lack of gems or ostra does not disable this button, it only colours the cost. The false
  // argument says that replacing existing augmentations has not been confirmed.
  slot.toolkit.Button(actions, L::T("Аугментировать"), [this] { StartRun(false); },
                      {.name = "augment-go",
                       .kind = ButtonKind::Primary,
                       .classes = "augment-go",
                       .enabled = !Busy() && store.IsOpen() && stone && !queue.empty() && Usable(*stone)});
}

std::string AugmentationWindow::Status() const {
  // The item being worked on is done + 1. The cap matters once the last one is finished: with
  // total 3 and done 3 the text says 3 of 3 and not 4 of 3.
  const int at = std::min(done + 1, total);
  if (running && step == Step::Unaugmenting) return L::F("Снимаем прежнюю аугментацию {0} из {1}…", at, total);
  if (running) return L::F("Аугментация {0} из {1}…", at, total);
  return step == Step::Removing ? L::T("Снимаем аугментацию…") : notice;
}

void AugmentationWindow::BuildStone(Parent stage, const InventoryItem* stone) {
  const Ref<Element> ring = ToolkitUI::Box(stage, "row bench-slot augment-stone-ring");
  const Ref<ui::Button> choose = slot.toolkit.Button(
      ring, "", [this] { Ask(Prompt::Stones); },
      {.name = "augment-stone-slot", .classes = "item-cell augment-stone-slot", .enabled = !Busy()});
  const Ref<Element> copy = ToolkitUI::Box(ring, "grow bench-name");
  ToolkitUI::Text(copy, stone ? slot.items.labels.Item(stone->itemId) : L::T("Нет камня жизни"), "augment-stone-name");
  if (!stone) return void(ToolkitUI::Ignored(ToolkitUI::Text(choose, "+", "bench-plus augment-slot-empty")));
  slot.items.Picture(choose, stone->itemId, "item-image augment-stone-icon");
  ToolkitUI::Ignored(ToolkitUI::Text(choose, ServiceAmount(stone->count), "badge count augment-stone-count"));
  // Usable returns true for a stone that the catalog does not know, so FindStone does not return
  // null in this branch.
  if (!Usable(*stone))
    ToolkitUI::Text(copy, L::F("Нужен уровень {0}", AugmentCatalog::FindStone(stone->itemId)->playerLevel),
                    "commerce-short augment-warning");
}

void AugmentationWindow::BuildQueue(Parent stage) {
  const Ref<Element> target = ToolkitUI::Box(stage, "row wrap augment-target");
  const bool single = queue.size() < 2;
  for (const std::int32_t id : queue) {
    const InventoryItem* item = Bag().FindItem(id);
    // An item that has left the bag is not drawn but keeps its id in the queue, so there may be
    // fewer cells than queue.size().
    if (!item) continue;
    const auto detail = [this, id] { Ask(Prompt::Detail, id); };
    const Ref<ui::Button> cell =
        slot.items.Tile(target, *item,
                        {.name = Concat("augment-queue-", id),
                         .classes = single ? "bench-tile augment-main-slot" : "bench-tile augment-queue-cell",
                         .tap = detail,
                         .hold = detail});
    cell->ToggleClass("augment-queue-augmented", AugmentStore::Augmented(item));
    cell->ToggleClass("selected augment-queue-current", id == current);
  }
  if (queue.empty())
    ToolkitUI::Text(ToolkitUI::Box(target, "item-cell bench-tile augment-main-slot"), "+",
                    "bench-plus augment-slot-empty");
  // The title needs the item itself. If the only queued id is no longer in the bag, the label
  // falls back to the count and reads 1 of 10.
  const InventoryItem* only = queue.size() == 1 ? Bag().FindItem(queue.front()) : nullptr;
  const Ref<Label> name =
      only ? ToolkitUI::RichText(target, slot.items.labels.ItemTitle(only->itemId, only->enchant))
           : ToolkitUI::Text(target, queue.empty() ? L::T("Выберите предметы справа")
                                                   : L::F("В очереди: {0} из {1}", queue.size(), QueueLimit));
  name->AddClass("grow dim augment-target-name");
}

void AugmentationWindow::BuildCost(Parent stage, const InventoryItem* stone) const {
  if (queue.empty()) return;
  const Fee fee = QueueFee();
  const Ref<Element> cost = ToolkitUI::Box(stage, "row wrap bench-line augment-cost");
  cost->SetName("augment-cost");
  const auto add = [&](std::int32_t itemId, std::string_view text, bool lacking) {
    const Ref<Element> item = ToolkitUI::Box(cost, "row augment-cost-item");
    slot.items.Picture(item, itemId, "augment-cost-icon");
    ToolkitUI::Text(item, text, lacking ? "commerce-short augment-cost-short" : "augment-cost-text");
    return item;
  };
  for (const auto& [gem, count] : fee.gems) {
    const std::int64_t held = ServiceItemCount(Bag(), gem);
    // The tip runs after this method has returned, so it copies the gem and the count out of the
    // local fee. The amount held is that of build time; a change in the bag changes the view key
    // and leads to a new tip.
    const auto tip = [this, gem = gem, count = count, held] {
      return TooltipText{slot.items.labels.ItemTitle(gem),
                         L::F("Нужно {0}, в сумке {1}", ServiceAmount(count), ServiceAmount(held)),
                         /*titleIsMarkup=*/true};
    };
    slot.toolkit.Tip(add(gem, "×" + ServiceAmount(count), held < count), tip, {.showOnTap = true});
  }
  add(OstraItemId, ServiceAmount(fee.ostra), Bag().Ostra() < fee.ostra);
  // Each item needs one stone, and only the chosen stack counts: with 3 stones for a queue of 5,
  // the warning says that they suffice for 3.
  if (stone && stone->count < std::ssize(queue))
    ToolkitUI::Text(stage, L::F("Камней хватит на {0}", stone->count), "bench-line commerce-short augment-warning");
}

// ---- The list of items

void AugmentationWindow::BuildSide(Parent side) {
  // showsResults alone is not enough: with no results the extra tab is missing, and its index
  // would point past the titles.
  const bool shown = showsResults && !results.empty();
  // The order has to match the numeric values of the target kind, because Listed compares the kind
  // with the tab index.
  std::vector<std::string> titles{L::T("Оружие"), L::T("Броня"), L::T("Бижутерия")};
  const int kinds = int(titles.size());
  if (!results.empty()) titles.push_back(L::F("Итоги ({0})", results.size()));
  // With three kinds the results tab has index 3. Choosing it leaves tab alone, so the grid seen
  // last comes back when showsResults is cleared.
  const auto open = [this, kinds](int chosen) {
    showsResults = chosen == kinds;
    if (!showsResults) tab = chosen;
    Changed();
  };
  const Ref<TabBar> tabs = slot.toolkit.Tabs(side, titles, shown ? kinds : tab, open, "augment-tabs");
  for (int i = 0; i < kinds; ++i) tabs->Header(i)->SetName(Concat("augment-tab-", i));
  if (!results.empty()) tabs->Header(kinds)->SetName("augment-tab-results");
  shown ? BuildResults(side) : BuildGrid(side);
}

void AugmentationWindow::BuildGrid(Parent side) {
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll augment-list");
  list->SetName("augment-scroll");
  const std::vector<InventoryItem> listed = Listed();
  if (listed.empty())
    ToolkitUI::EmptyState(list, L::T("Нет подходящих предметов"), "bag",
                          L::T("Аугментировать можно оружие, броню и бижутерию грейда C и выше."));
  const Ref<Element> grid = ToolkitUI::Box(list, "row wrap augment-grid");
  for (const InventoryItem& item : listed) {
    const std::int32_t id = item.objectId;
    const bool queued = Queued(id), augmented = AugmentStore::Augmented(&item);
    const auto detail = [this, id] { Ask(Prompt::Detail, id); };
    // A tap on an augmented item outside the queue opens its details instead of queueing it; once
    // queued, a tap takes it out like any other. Details also open while busy, but the queue must
    // not change then.
    const auto tap = [this, id, detail, opens = augmented && !queued] {
      if (opens) {
        detail();
      } else if (!Busy()) {
        ToggleQueue(id);
      }
    };
    const Ref<ui::Button> tile = slot.items.Tile(
        grid, item,
        {.name = Concat("augment-select-", id), .classes = "bench-tile augment-tile", .tap = tap, .hold = detail});
    tile->ToggleClass("selected augment-tile-selected", queued);
    tile->ToggleClass("augment-tile-busy", Busy());
    // Listed keeps only items with a target, so TargetOf does not return null here.
    ToolkitUI::Ignored(
        ToolkitUI::Text(tile, MobileAutoSupplyCatalog::Grade(TargetOf(&item)->grade), "badge augment-tile-grade"));
    if (augmented) {
      tile->AddClass("augment-tile-augmented");
      ToolkitUI::Ignored(ToolkitUI::Box(tile, "augment-tile-mark"));
    }
    if (queued) {
      // The badge counts from 1: the item at the front of the queue has place 0 and shows 1.
      const auto place = std::ranges::find(queue, id) - queue.begin();
      ToolkitUI::Ignored(ToolkitUI::Text(tile, Concat(place + 1), "badge count augment-tile-order"));
    }
  }
  const Ref<Element> footer = ToolkitUI::Box(side, "row augment-footer");
  ToolkitUI::Text(footer, L::T("Касание — в очередь · удержание — подробности"), "grow dim augment-hint");
  if (!listed.empty())
    slot.toolkit.Button(footer, L::T("Выбрать все"), [this] { SelectAll(); },
                        {.name = "augment-select-all", .classes = "augment-small", .enabled = !Busy()});
}

void AugmentationWindow::BuildResults(Parent side) {
  // Indexed by the numeric value of ResultKind, so the order must follow that enum.
  constexpr std::string_view Styles[] = {"applied", "removed", "failed"};
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll augment-list");
  list->SetName("augment-results");
  // The newest result goes on top. The row name keeps the index in results, so with three entries
  // the top row is augment-result-2.
  for (int i = int(results.size()) - 1; i >= 0; --i) {
    const Entry& entry = results[i];
    const Ref<Element> row =
        ToolkitUI::Box(list, Concat("row augment-result augment-result-", Styles[int(entry.kind)]));
    row->SetName(Concat("augment-result-", i));
    if (entry.itemId >= 1) slot.items.Icon(row, entry.itemId);
    const Ref<Element> copy = ToolkitUI::Box(row, "grow augment-result-copy");
    ToolkitUI::RichText(copy,
                        entry.itemId >= 1 ? slot.items.labels.ItemTitle(entry.itemId, entry.enchant) : L::T("Предмет"),
                        "augment-result-title");
    switch (entry.kind) {
      case ResultKind::Removed: ToolkitUI::Text(copy, L::T("Аугментация снята"), "dim augment-result-state"); break;
      case ResultKind::Failed:
        ToolkitUI::Text(copy, entry.reason.empty() ? L::T("Не удалось") : entry.reason,
                        "commerce-short augment-result-reason");
        break;
      case ResultKind::Applied:
        ToolkitUI::Text(copy,
                        entry.stoneItemId >= 1 ? L::F("Аугментирован: {0}", slot.items.labels.Item(entry.stoneItemId))
                                               : L::T("Аугментирован"),
                        "dim augment-result-state");
        BuildEffects(copy, entry.option.value_or(AugmentOption{}));
    }
  }
}

void AugmentationWindow::BuildEffects(Parent parent, const AugmentOption& option) {
  std::vector<OptionLine> lines;
  // The three options share one list, which stays empty only if all three ids are 0.
  for (const std::int32_t id : {option.first, option.second, option.third}) AddLines(id, slot.items.labels, lines);
  if (lines.empty()) return void(ToolkitUI::Text(parent, L::T("Нет аугментации"), "dim augment-effect-none"));
  const Ref<Element> effects = ToolkitUI::Box(parent, "augment-effects");
  for (const auto& [text, style] : lines)
    ToolkitUI::Text(effects, text, Concat("augment-effect augment-effect-", style));
}

}  // namespace orvessa
