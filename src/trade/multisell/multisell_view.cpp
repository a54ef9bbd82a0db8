/*
 * Builds the exchange window out of elements and keeps its numbers current. BuildView creates the
 * page of offers and the details of the selected one, and stores references to the parts that
 * change later. Typing, the step buttons, the maximum button and a timer that watches the bag then
 * lead to RefreshDetails, which updates those parts in place. Complaint decides both there and at
 * the press of the confirm button whether the amount can be exchanged. While the list is
 * incomplete or empty, no details are built.
 */
#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "trade/multisell/multisell_panel.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.2;
// The largest std::int64_t has 19 digits, so the field has room for every amount that can be read.
constexpr int QuantityDigits = 19;

}  // namespace

void MultiSellPanel::BuildView(const ToolkitWindow& window) {
  // The labels of the previous build are dropped first; BuildSection adds the new ones.
  counts.clear();
  const MultiSellStore::List& entries = *store.Entries();
  if (!store.Complete()) return void(ToolkitUI::Loading(window.body));
  if (entries.empty()) return void(ToolkitUI::EmptyState(window.body, L::T("Список обмена пуст"), "trade"));
  const std::vector<OfferPage> pages = OfferPages(entries);
  // The paging has a size of 1, so each of its rows is a whole OfferPage and `first` is the index
  // of the page shown.
  const OfferPage page = pages[paging.Rows(int(pages.size())).first];
  const auto offers = std::span(entries).subspan(page.start, page.count);
  // The details always belong to an offer on the visible page. After turning the page, its first
  // offer is selected, which also sets the quantity back to 1.
  if (std::ranges::count(offers, selected) == 0) Select(offers.front());

  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns multisell-layout");
  const Ref<Element> side = ToolkitUI::Box(columns, "commerce-available multisell-list-pane");
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll multisell-offers-scroll");
  list->SetName("multisell-offers");
  for (const auto& entry : offers) BuildOffer(list, entry);
  Pager(slot.toolkit, side, paging, int(pages.size()), {L::N("‹"), L::N("›")}, !Pending());
  if (const Ref<Label> label = side->Find<Label>(".list-pager-page"))
    label->SetText(Concat(label->Text(), "   ·   ", ServiceAmount(std::ssize(entries)), L::T(" предложений")));
  BuildDetails(ToolkitUI::Box(columns, "commerce-offers multisell-details"));
}

// Points have a glyph instead of a picture.
void MultiSellPanel::AddIcon(Parent parent, const ExchangeIngredient& line, std::string_view classes) {
  const Ref<Element> frame = ToolkitUI::Box(parent, classes);
  if (Ordinary(line)) {
    slot.items.Picture(frame, line.itemId, "commerce-icon-image");
  } else {
    frame->Add<ToolkitGlyph>(line.itemId == MultiSellAmounts::ClanReputation ? "crest" : "action")
        ->AddClass("multisell-glyph");
  }
  if (line.enchant > 0) ToolkitUI::Ignored(ToolkitUI::Text(frame, Concat('+', line.enchant), "badge"));
  slot.toolkit.Tip(frame, [this, line] {
    return TooltipText{CaptionTitle(line), L::T("На один обмен: × ") + ServiceAmount(line.count),
                       /*titleIsMarkup=*/true};
  });
}

void MultiSellPanel::BuildOffer(Parent list, const Snapshot<ExchangeEntry>& entry) {
  const Merged merged = Combined(*entry);
  const auto choose = [this, entry] {
    // Pressing the offer that is already selected must do nothing, because Select would discard
    // the typed quantity. During a pending exchange the selection stays put.
    if (Pending() || entry == selected) return;
    slot.toolkit.HideTooltip();
    Select(entry);
  };
  const Ref<Element> row = slot.toolkit.Button(list, "", choose, {.name = Concat("multisell-offer-", entry->id)});
  row->RemoveClass("dialog-action");
  row->AddClass("row commerce-item-row multisell-offer");
  row->ToggleClass("commerce-chosen selected", entry == selected);
  // Needs at least one reward: the first one gives the row its icon and title, and the others are
  // only counted.
  const ExchangeIngredient& subject = merged.rewards.front();
  AddIcon(row, subject, "commerce-icon");

  const Ref<Element> text = ToolkitUI::Box(row, "commerce-item-text");
  std::string title = CaptionTitle(subject);
  if (subject.count > 1) title += "  × " + ServiceAmount(subject.count);
  if (merged.rewards.size() > 1) title += Concat(L::T("  + ещё "), merged.rewards.size() - 1);
  ToolkitUI::RichText(text, title, "commerce-item-name multisell-product");
  const Ref<Element> chips = ToolkitUI::Box(text, "row multisell-chips");
  if (merged.costs.empty()) ToolkitUI::Text(chips, L::T("Бесплатно"), "dim multisell-no-cost");
  for (const ExchangeIngredient& cost : merged.costs) {
    const Ref<Element> chip = ToolkitUI::Box(chips, "row multisell-chip");
    AddIcon(chip, cost, "multisell-chip-icon");
    const Ref<Label> count = ToolkitUI::Text(chip, ServiceAmount(cost.count), "multisell-cost-count");
    count->tooltip = Caption(cost);
    // Measured against a single exchange: 4 owned at a cost of 5 are marked as short. Costs that
    // are not Ordinary are left unmarked, since the bag cannot tell how many there are.
    count->ToggleClass("commerce-short", Ordinary(cost) && Owned(cost) < cost.count);
  }
}

void MultiSellPanel::BuildDetails(Parent stage) {
  const Merged merged = Combined(*selected);
  stage->SetName("multisell-checkout");
  const Ref<Element> list = ToolkitUI::Scroll(stage, "commerce-scroll multisell-details-scroll");
  BuildSection(list, L::N("Получишь"), merged.rewards, /*costs=*/false);
  BuildSection(list, L::N("Отдашь"), merged.costs, /*costs=*/true);

  validation = ToolkitUI::Text(stage, "", "commerce-short multisell-validation");
  const Ref<Element> row = ToolkitUI::Box(stage, "row commerce-actions multisell-quantity");
  // Both are set only by BuildAmount, which is skipped for offers that are not stackable or whose
  // sums overflow. Null tells RefreshDetails and SetAmount that there is no amount to edit.
  field = nullptr;
  maximum = nullptr;
  if (selected->stackable && merged.fits) BuildAmount(row);
  // Checks again at the moment of the press, since the selection or the amount may have changed
  // after the button was built. If either no longer fits, the press sends nothing.
  const auto exchange = [this, id = selected->id] {
    const bool ready = selected && selected->id == id && Complaint().empty();
    return ready ? Submit(id, Amount()) : Task<>::Done();
  };
  confirm = slot.toolkit.Request(row, L::T("Обменять"), exchange,
                                 {.name = "multisell-confirm", .kind = ButtonKind::Confirm, .enabled = !Pending()});
  SetSubject(confirm, Concat(store.ListId(), ' ', selected->id));
  // Fills the labels that were created empty, and must come after `validation` and `confirm` are
  // set, because it uses both without a null check.
  RefreshDetails();
  // Remembers the bag's items from the last tick and refreshes only when they differ, so that an
  // unchanged bag costs one comparison.
  stage->Every(RefreshSeconds, [this, shown = Bag().Items()]() mutable {
    if (std::exchange(shown, Bag().Items()) != Bag().Items()) RefreshDetails();
  });
}

void MultiSellPanel::BuildSection(Parent list, const char* title, const ExchangeLines& lines, bool costs) {
  ToolkitUI::Text(list, L::T(title), "section multisell-section-title");
  if (lines.empty()) ToolkitUI::Text(list, L::T("Ничего не требуется"), "dim multisell-no-cost");
  for (const ExchangeIngredient& line : lines) {
    const Ref<Element> row = ToolkitUI::Box(list, "row commerce-item-row multisell-component");
    AddIcon(row, line, "commerce-icon");
    const Ref<Element> text = ToolkitUI::Box(row, "commerce-item-text");
    ToolkitUI::RichText(text, CaptionTitle(line), "commerce-item-name multisell-component-name");
    const Ref<Label> owned =
        costs && Ordinary(line) ? ToolkitUI::Text(text, "", "commerce-item-count multisell-owned") : nullptr;
    // `owned` stays null for rewards and for costs outside the bag; RefreshDetails then updates
    // the total alone.
    counts.push_back({line, costs, ToolkitUI::Text(row, "", "commerce-price"), owned});
  }
}

void MultiSellPanel::BuildAmount(Parent row) {
  // Reads the quantity anew at each step, so typed text is taken into account, and leaves the
  // limits to SetAmount.
  const auto step = [this](std::int64_t delta) {
    const std::int64_t amount = Amount();
    SetAmount(amount < 1 ? 1 : AddSteps(amount, delta));  // an unreadable amount starts at 1
  };
  const auto addStep = [&](std::string_view sign, std::string_view name, int direction) {
    StepButton(row, sign,
               {.name = std::string(name),
                .classes = "commerce-step multisell-step",
                .step = [step, direction](std::int64_t steps) { step(direction * steps); },
                .current = [this] { return Amount(); }})
        ->SetEnabled(!Pending());
  };
  addStep("−", "multisell-less", -1);
  const auto typed = [this](const std::string& now) {
    quantity = now;
    RefreshDetails();
  };
  field = ToolkitUI::NumericField(
      row, "", quantity, typed,
      {.name = "multisell-amount", .classes = "commerce-amount", .enabled = !Pending(), .maxLength = QuantityDigits});
  addStep("+", "multisell-more", 1);
  maximum = ToolkitUI::HudButton(row, L::T("Макс"), [this] { SetAmount(MaximumAmount().value_or(0)); },
                                 {.name = "multisell-maximum",
                                  .classes = "multisell-maximum",
                                  .hint = L::T("Столько, на сколько хватает предметов в сумке")});
}

void MultiSellPanel::SetAmount(std::int64_t amount) {
  if (!selected || !field) return;
  // Keeps the amount between 1 and the offer's limit, so the 0 passed for an unknown maximum
  // becomes 1. The quantity is stored before RefreshDetails, which reads it back.
  quantity = Concat(Clamp(amount, 1, MultiSellAmounts::Limit(*selected)));
  field->SetSilently(quantity);
  RefreshDetails();
}

void MultiSellPanel::RefreshDetails() {
  const std::string complaint = Complaint();
  const bool valid = complaint.empty();
  // An invalid amount is calculated as 1, while the totals show a dash and nothing is marked as
  // short. With a valid amount of 3, a cost of 5 gives 15, and 12 in the bag mark it as short.
  const std::int64_t amount = valid ? Amount() : 1;
  for (const LineCount& count : counts) {
    if (!count.total) continue;
    const std::int64_t total = MultiplySaturating(count.line.count, amount);
    count.total->SetText(valid ? "× " + ServiceAmount(total) : "× —");
    const bool lacking = valid && count.cost && Ordinary(count.line) && Owned(count.line) < total;
    count.total->ToggleClass("commerce-short", lacking);
    if (count.owned)
      count.owned->SetText(Concat(L::T("В сумке: "), ServiceAmount(Owned(count.line)), AtStake(count.line, total)));
  }
  validation->SetText(complaint);
  validation->Show(!valid);
  if (field) field->ToggleClass("commerce-invalid", !valid);
  // An unknown maximum counts as 0 here, so the button works only when the bag itself sets a
  // usable number.
  if (maximum) maximum->SetEnabled(!Pending() && MaximumAmount().value_or(0) > 0);
  confirm->SetEnabled(valid && !Pending() && Online());
  confirm->SetText(Pending()    ? L::T("Обмен…")
                   : amount > 1 ? L::T("Обменять × ") + ServiceAmount(amount)
                                : L::T("Обменять"));
}

}  // namespace orvessa
