/*
 * Draws the fitting window: the merchant's offers in one column, and in the other an explanation
 * or the last result above a foot with the price and the button. Build reads the store, the
 * selection and the armed press anew each time. Taps go back through Toggle and Try, which change
 * the state that the next build shows. The portrait refreshes itself on a timer between builds,
 * because its picture and messages can change without one.
 */
#include "engine/ui/subject.h"
#include "protocol/localization.h"
#include "services/try_on/try_on_window.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;

// Seconds between two looks at the portrait's picture and message.
constexpr double PortraitSeconds = 0.15;
// Degrees per press; turning left passes the negative value.
constexpr float Turn = 25;

// Names by slot number. The second right hand is never shown.
constexpr const char* SlotNames[] = {
    L::N("Бельё"),         L::N("Правая серьга"), L::N("Левая серьга"), L::N("Ожерелье"),   L::N("Правое кольцо"),
    L::N("Левое кольцо"),  L::N("Голова"),        L::N("Правая рука"),  L::N("Левая рука"), L::N("Перчатки"),
    L::N("Верхняя броня"), L::N("Нижняя броня"),  L::N("Обувь"),        L::N("Плащ"),       L::N("Правая рука"),
    L::N("Волосы"),        L::N("Лицо")};

}  // namespace

WindowFrame MerchantPreviewWindow::Frame() const {
  return {
      .title = L::T("Примерка у торговца"), .sheet = "MobileInterface/TryOn", .name = "npc-merchant-preview-service"};
}

// The exchange returns the page of the previous build. Going from page 0 to page 1 compares 0 with
// 1 and withdraws the question; this has to happen before `trying.armed` is read below.
void MerchantPreviewWindow::Build(const ToolkitWindow& window) {
  // The question was about the items on the previous page.
  if (std::exchange(shownPage, paging.page) != paging.page) trying = {};
  const Ref<Element> columns = ToolkitUI::Box(window.body, "commerce-trade-columns merchant-preview-layout");
  BuildOffers(ToolkitUI::Box(columns, "commerce-available"));

  const Ref<Element> stage = ToolkitUI::Box(columns, "commerce-offers merchant-preview-stage");
  // BuildResult reads the last result without a check of its own, so it may be called only inside
  // this branch.
  if (store.LastResult()) {
    const Ref<Element> result = ToolkitUI::Scroll(stage, "commerce-scroll merchant-preview-list");
    BuildPortrait(result);
    BuildResult(result);
  } else {
    ToolkitUI::Text(stage, L::T("Примерка экипировки"), "commerce-heading merchant-preview-heading");
    ToolkitUI::Text(stage, L::T("Примерка платная. Предметы не покупаются и не заменяют вашу настоящую экипировку."),
                    "dim merchant-preview-text");
    ToolkitUI::Box(stage, "grow");
  }

  // The first press on the button arms `trying`. Until the second press or a change of the
  // selection, the foot asks for confirmation instead of showing the sum.
  const bool confirming = !trying.armed.empty();
  const std::vector<std::int32_t> chosen = Selection();
  const std::optional<std::int64_t> price = store.Quote(chosen);
  const Ref<Element> foot = ToolkitUI::Box(stage, "merchant-preview-foot");
  // Returns the row, so that the caller can still find the value in it and mark it.
  const auto sum = [&](std::string_view name, std::string value, std::string_view classes) {
    const Ref<Element> row = ToolkitUI::Box(foot, "row commerce-summary-row");
    ToolkitUI::Text(row, name, "grow commerce-summary-label");
    ToolkitUI::Text(row, value, classes);
    return row;
  };
  // A needed refresh outranks the question. If the press is armed but the store has no price for
  // the selection, the foot falls back to the sum, because the question could not name the fee.
  if (store.RequiresRefresh()) {
    ToolkitUI::Text(foot, L::T("Чтобы повторить примерку, откройте свежий список у торговца."),
                    "dim merchant-preview-text");
  } else if (confirming && price) {
    ToolkitUI::Text(foot,
                    L::F("Отправить платный запрос примерки на {0} остры? Сервер проверит сочетание предметов и "
                         "актуальный баланс.",
                         ServiceAmount(*price)),
                    "merchant-preview-text");
  } else {
    // Without a price the row shows only the number of chosen items, and nothing is marked as
    // short.
    sum(Concat(L::T("Выбрано: "), chosen.size(), price ? L::T(" · стоимость из списка: ") : ""),
        price ? ServiceAmount(*price) + L::T(" остры") : "", "commerce-total")
        ->Find(".commerce-total")
        ->ToggleClass("commerce-short", price && !store.Affordable(chosen));
    sum(L::T("Остра в списке торговца: "), ServiceAmount(store.Ostra()), "");
  }
  // The same button asks and confirms; only its caption changes. Try repeats both conditions,
  // since the list or the balance may have changed after this build.
  SetSubject(
      slot.toolkit.Request(ToolkitUI::Box(foot, "row commerce-actions"),
                           confirming ? L::T("Подтвердить примерку") : L::T("Примерить"), [this] { return Try(); },
                           {.name = "merchant-preview-confirm",
                            .kind = ButtonKind::Primary,
                            .enabled = store.Editable() && store.Affordable(chosen)}),
      trying.armed);
}

void MerchantPreviewWindow::BuildOffers(Parent side) {
  const Ref<Element> list = ToolkitUI::Scroll(side, "commerce-scroll");
  list->SetName("merchant-preview-offers");
  const auto& offers = store.Offers();
  if (offers.empty()) ToolkitUI::EmptyState(list, L::T("Нет предметов для примерки"), "bag");
  // `last` is exclusive, and both numbers index the whole list. Pager below therefore gets the
  // size of that list and not the number of rows on the page.
  const auto [first, last] = paging.Rows(int(offers.size()));
  for (int i = first; i < last; ++i) {
    const MerchantPreviewOffer& offer = offers[i];
    // The tap copies the item's id, because `offer` refers to the store's list, which the next
    // packet may replace. Rows stay visible but disabled while the store is not editable.
    slot.items
        .Row(list, {.name = Concat("merchant-preview-select-", offer.itemId),
                    .itemId = offer.itemId,
                    .detail = ServiceAmount(offer.price) + L::T(" остры за примерку"),
                    .chosen = selection.contains(offer.itemId),
                    .tap = [this, id = offer.itemId] { Toggle(id); }})
        ->SetEnabled(store.Editable());
  }
  Pager(slot.toolkit, side, paging, int(offers.size()), {}, store.Editable());
}

void MerchantPreviewWindow::BuildPortrait(Parent stage) {
  const Ref<Element> box = ToolkitUI::Box(stage, "merchant-preview-portrait");
  const Ref<ui::Image> image = ToolkitUI::Ignored(box->Add<ui::Image>());
  image->SetName("merchant-preview-image");
  image->AddClass("merchant-preview-image");
  const Ref<Label> message = ToolkitUI::Ignored(ToolkitUI::Text(box, "", "dim merchant-preview-message"));
  // The timer calls this long after the function has returned, so image and message are captured
  // by value. `portrait` is looked up again each time, because Observe may create it only after
  // this build.
  const auto refresh = [this, image, message] {
    image->SetSprite({portrait ? portrait->Picture() : nullptr});
    const std::string text =
        !portrait             ? L::T("Предпросмотр модели пока недоступен. Ниже показаны предметы из ответа сервера.")
        : portrait->Loading() ? L::T("Загрузка примерки…")
                              : portrait->Message();
    // The timer fires several times a second, so the text is set only when it differs.
    if (message->Text() != text) message->SetText(text);
  };
  // Fills the box right away instead of leaving that to the timer.
  refresh();
  box->Every(PortraitSeconds, refresh);

  const Ref<Element> turns = ToolkitUI::Box(box, "row merchant-preview-turns");
  const auto turn = [&](std::string_view name, std::string_view glyph, std::string hint, float degrees) {
    // `degrees` is copied into the action, since the parameter is gone when the button is pressed.
    // The portrait may be missing even then, so it is checked at the press.
    ToolkitUI::HudButton(turns, "",
                         [this, degrees] {
                           if (portrait) portrait->Rotate(degrees);
                         },
                         {.name = std::string(name), .glyph = std::string(glyph), .hint = std::move(hint)});
  };
  turn("merchant-preview-left", "back", L::T("Повернуть влево"), -Turn);
  turn("merchant-preview-right", "next", L::T("Вправо"), Turn);
  // A message after loading has ended is a warning or a failure, and only then is there something
  // to repeat. The press just hides the portrait; Observe calls Show again as long as the result
  // is on display. Key contains the loading state, so the end of loading leads to the build that
  // adds this button.
  if (portrait && !portrait->Loading() && !portrait->Message().empty())
    slot.toolkit.Button(turns, L::T("Повторить загрузку модели"), [this] { SuspendMerchantPreviewRenderer(); },
                        {.name = "merchant-preview-retry"});
}

void MerchantPreviewWindow::BuildResult(Parent list) const {
  ToolkitUI::Text(list, L::T("Результат примерки от сервера"), "section");
  // The place is the index into both the server's slots and SlotNames, so the two must keep the
  // same order. For example, place 6 is the head. An item id of 0 means an empty slot and gets no
  // row.
  for (int place = 0; place < std::ssize(SlotNames); ++place) {
    const std::int32_t itemId = store.LastResult()->slots[place];
    if (itemId == 0 || place == int(MerchantPreviewSlot::RightHandAlternate)) continue;
    slot.items.Row(
        list, {.name = Concat("merchant-preview-worn-", place), .itemId = itemId, .detail = L::T(SlotNames[place])});
  }
}

}  // namespace orvessa
