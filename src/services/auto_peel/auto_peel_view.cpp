/*
 * Draws the window that opens boxes one after another: the stacks in the bag on one side, the
 * chosen box with its progress, rewards and controls on the other. Build lays out the elements,
 * and closures run by Every then refresh them in place, so the numbers move during a run without a
 * rebuild. The progress bar and the rewards watch the progress counter, which has to change
 * whenever opened, total or rewards do. Each closure is also called once directly, since its
 * element would otherwise wait a whole interval for its first content.
 */
#include <algorithm>

#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "runtime/text.h"
#include "services/auto_peel/auto_peel_window.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

constexpr double LiveSeconds = 0.15, CountSeconds = 0.3;

// Updates the label whenever the number changes.
void Follow(const Ref<Label>& label, std::function<std::int64_t()> number,
            std::function<std::string(std::int64_t)> text) {
  // Counts are not negative, so starting from -1 makes the first call write the text even for a
  // count of 0. The closure keeps shown between calls and therefore has to be mutable.
  auto refresh = [label, number = std::move(number), text = std::move(text), shown = std::int64_t(-1)]() mutable {
    if (const std::int64_t now = number(); std::exchange(shown, now) != now) label->SetText(text(now));
  };
  refresh();
  label->Every(CountSeconds, refresh);
}

}  // namespace

WindowFrame AutoPeelWindow::Frame() const {
  return {.title = L::T("Открытие коробок"), .sheet = "MobileInterface/ItemAutoPeel", .name = "auto-peel-window"};
}

void AutoPeelWindow::Build(const ToolkitWindow& window) {
  window.body->SetName("auto-peel-body");
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns bench auto-peel-columns");
  const Ref<Element> list = ToolkitUI::Box(columns, "commerce-available auto-peel-list");
  const Ref<Element> stage = ToolkitUI::Box(columns, "commerce-offers auto-peel-stage");
  BuildStacks(list);
  // itemId can outlast the stack. When the last box is gone, the stage with the progress and the
  // rewards therefore stays on view.
  if (!Stack() && itemId == 0) {
    ToolkitUI::EmptyState(stage, L::T("Выберите коробку"), "bag",
                          L::T("Коробки откроются одна за другой, награды соберутся здесь."));
    return;
  }
  BuildHead(stage);
  BuildProgress(stage);
  BuildRewards(stage);
  BuildControls(stage);
}

void AutoPeelWindow::BuildStacks(Parent list) {
  ToolkitUI::Text(ToolkitUI::Box(list, "row commerce-pane-heading"), L::T("Коробки в сумке"), "commerce-heading");
  const Ref<Element> stacks = ToolkitUI::Scroll(list, "commerce-scroll auto-peel-stacks");
  stacks->SetName("auto-peel-stacks");
  std::vector<std::pair<std::string, Snapshot<InventoryItem>>> boxes;
  for (const auto& [id, item] : *Bag().Items()) {
    if (item->count >= 1 && !item->equipped && slot.items.tooltips.HasContents(item->itemId))
      boxes.emplace_back(slot.items.labels.Item(item->itemId), item);
  }
  // The sort is stable, so stacks with equal names keep the order they have in the bag.
  std::ranges::stable_sort(boxes, [](const auto& a, const auto& b) { return CompareNoCase(a.first, b.first) < 0; });
  for (const auto& [name, item] : boxes) {
    const std::int32_t id = item->objectId;
    const Ref<Element> row = slot.items.Row(stacks, {.name = Concat("auto-peel-stack-", id),
                                                     .itemId = item->itemId,
                                                     .detail = "×",
                                                     .chosen = id == objectId,
                                                     .tap = [this, id] { Select(id); }});
    row->AddClass(Concat("auto-peel-stack item-of-", item->itemId));
    // During a run only the chosen row stays enabled, so that the selection cannot be switched
    // halfway.
    row->SetEnabled(!Running() || id == objectId);
    // The stack is looked up by id on each tick, because it may be used up in the meantime; the
    // count then falls to 0.
    Follow(
        row->Find<Label>(".commerce-item-count"), [this, id] { return Stack(id) ? Stack(id)->count : 0; },
        [](std::int64_t count) { return "× " + ServiceAmount(count); });
  }
  if (boxes.empty())
    ToolkitUI::EmptyState(stacks, L::T("В сумке нет коробок"), "bag",
                          L::T("Здесь появятся наборы и коробки, которые можно открыть."));
}

void AutoPeelWindow::BuildHead(Parent stage) {
  const Ref<Element> head = ToolkitUI::Box(stage, "row auto-peel-head");
  // The head is built from itemId and not from Stack(), which may be null once the boxes are used
  // up.
  slot.items.Icon(head, itemId)->AddClass("auto-peel-slot");
  const Ref<Element> title = ToolkitUI::Box(head, "grow bench-name auto-peel-title");
  ToolkitUI::RichText(title, slot.items.labels.ItemTitle(itemId), "auto-peel-name");
  const Ref<Label> have = ToolkitUI::Text(title, "", "dim auto-peel-have");
  have->SetName("auto-peel-have");
  Follow(
      have, [this] { return Held(); }, [](std::int64_t count) { return L::F("В сумке: {0}", ServiceAmount(count)); });
}

void AutoPeelWindow::BuildControls(Parent stage) {
  const Ref<Element> controls = ToolkitUI::Box(stage, "row commerce-actions auto-peel-controls");
  if (Running()) {
    // Running() decides whether Stop is shown and the phase whether it can be tapped, so the
    // button can be visible and disabled at once.
    slot.toolkit.Button(controls, L::T("Стоп"), [this] { Stop(); },
                        {.name = "auto-peel-stop", .enabled = phase == Phase::Running, .glyph = "stop"});
    return;
  }
  const bool ready = phase == Phase::Ready && Stack();
  // The upper bound is at least 1, which keeps the range valid when nothing is held. It is fixed
  // at build time.
  const Ref<Element> stepper = Stepper(controls, "auto-peel-amount", amount, {1, std::max<std::int64_t>(1, Held())},
                                       [this](const std::string& typed) { amount = typed; });
  stepper->AddClass("auto-peel-stepper");
  stepper->Find<TextField>()->tooltip = L::T("Сколько коробок открыть");
  stepper->SetEnabled(ready);
  const auto all = [this] {
    // Held() is read at the tap, so boxes that arrived after the build are included. Typing leaves
    // changes alone because the field already shows the text; here the text comes from a button,
    // so the change is counted.
    amount = Concat(Held());
    ++changes;
  };
  slot.toolkit.Button(controls, L::T("Все"), all, {.name = "auto-peel-all", .enabled = ready});
  const Ref<ui::Button> start =
      slot.toolkit.Button(controls, phase == Phase::Probing ? L::T("Проверка…") : L::T("Открыть"), [this] { Start(); },
                          {.name = "auto-peel-start", .kind = ButtonKind::Primary});
  SetSubject(start, Concat(progress));  // after a run, the button opens everything that is left
  // Typing only stores the amount, so the button polls it to learn whether it may be enabled.
  // ready keeps its value from build time.
  const auto refresh = [this, start, ready] { start->SetEnabled(ready && Amount()); };
  refresh();
  start->Every(LiveSeconds, refresh);
}

void AutoPeelWindow::BuildProgress(Parent stage) {
  if (total < 1) return;
  const Ref<Element> box = ToolkitUI::Box(stage, "bench-line auto-peel-progress");
  box->SetName("auto-peel-progress");
  const Ref<Element> fill = ToolkitUI::Box(ToolkitUI::Box(box, "auto-peel-track"), "auto-peel-fill");
  const Ref<Label> caption = ToolkitUI::Text(box, "", "dim auto-peel-caption");
  auto refresh = [this, fill, caption, shown = std::int64_t(-1)]() mutable {
    if (std::exchange(shown, progress) == progress) return;
    // With 3 of 12 opened the fill is 25 percent wide. The clamp holds it within the track if
    // opened passes total, and the lower bound of 1 avoids a division by 0 if total has been reset
    // since the build.
    fill->Set(style::Width,
              Percent(float(std::clamp(double(opened) / double(std::max<std::int64_t>(1, total)), 0.0, 1.0) * 100)));
    caption->SetText(L::F("Открыто {0} из {1}", ServiceAmount(opened), ServiceAmount(total)));
  };
  refresh();
  box->Every(LiveSeconds, refresh);
}

// Each new reward adds a row; the counts of existing rows are updated.
void AutoPeelWindow::BuildRewards(Parent stage) {
  ToolkitUI::Text(stage, L::T("Получено"), "section auto-peel-rewards-heading");
  const Ref<Element> list = ToolkitUI::Scroll(stage, "commerce-scroll auto-peel-rewards");
  list->SetName("auto-peel-rewards");
  const Ref<Label> none =
      ToolkitUI::Text(list, L::T("Награды появятся после открытия первой коробки."), "dim auto-peel-empty");
  // counts holds one label per row in the order of rewards, so a new reward must come after those
  // already shown. No row is taken away here, so clearing the rewards has to go with a rebuild.
  auto refresh = [this, list, none, counts = std::vector<Ref<Label>>(), shown = std::int64_t(-1)]() mutable {
    if (std::exchange(shown, progress) == progress) return;
    none->Show(rewards.empty());
    std::size_t at = 0;
    for (const auto& [reward, count] : rewards) {
      // With two rows and three rewards, the first two only get new counts and the third adds a
      // row.
      if (at == counts.size()) {
        const Ref<Element> row =
            slot.items.Row(list, {.name = Concat("auto-peel-reward-", reward), .itemId = reward, .figure = "×"});
        row->AddClass("auto-peel-reward");
        counts.push_back(row->Find<Label>(".commerce-price"));
      }
      counts[at++]->SetText("× " + ServiceAmount(count));
    }
  };
  refresh();
  list->Every(LiveSeconds, refresh);
}

}  // namespace orvessa
