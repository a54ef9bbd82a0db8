/*
 * Draws the exchange window anew on each call of Draw, without elements. Two fields choose the
 * screen: a null `open` gives the list, otherwise `editingAmount` decides between the offer and
 * its amount. Pressing a row also selects the offer in the panel, so that the panel's quantity,
 * maximum and Submit refer to the same offer. The panel owns the store, the quantity and the
 * notice; only the navigation and the search text live here.
 */
#include "trade/multisell/multisell_fallback.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/gui/gui.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "trade/multisell/multisell_panel.h"
#include "ui/toolkit/mobile_ui_theme.h"

namespace orvessa {
namespace {

using Theme = MobileUITheme;
using Row = GameWindowControls::Row;

constexpr float Control = GameWindowControls::ControlHeight, Top = 48, Least = 24;

auto Number = GameWindowControls::Number;

// Cuts `top` and `bottom` off the body: from a height of 400, 92 above and 48 below leave 260. A
// body that is too low still yields a height of 24 instead of a negative one.
Rect Between(const Rect& body, float top, float bottom) {
  return {body.x, body.y + top, body.width, std::max(Least, body.height - top - bottom)};
}

}  // namespace

void MultiSellFallback::Draw(const Rect& body) {
  controls.Begin();
  if (!panel.store.Complete()) {
    return controls.Empty(body, L::T("Получаем список обмена…"),
                          Concat(L::T("Загружена страница "), panel.store.Page(), L::T(". Дождись остальных страниц.")),
                          "shop");
  }
  // Compares the snapshot and not just the id, because a list that has arrived again may use the
  // same id for another entry.
  if (open && panel.store.Find(open->id) != open) open = nullptr;
  if (!open) return DrawList(body);

  if (controls.IconButton({body.x, body.y, Control, Control}, "back")) {
    // Goes back one screen at a time: from the amount to the offer, and from there to the list.
    if (!std::exchange(editingAmount, false)) open = nullptr;
    return controls.ToTheTop();
  }
  controls.Picture({body.x + 48, body.y, Control, Control}, open->products.front().itemId);
  Theme::Text({body.x + 98, body.y, body.width - 98, Control}, panel.Name(open->products.front().itemId));
  editingAmount ? DrawAmount(body) : DrawOffer(body);
}

void MultiSellFallback::DrawList(const Rect& body) {
  controls.Search({body.x, body.y, body.width, Control}, search, L::T("Поиск награды…"));
  MultiSellStore::List shown = *panel.store.Entries();
  // Keeps an offer when at least one of its products matches, not only the first. An offer without
  // products is dropped too, which makes the calls of front() on the remaining ones valid.
  std::erase_if(shown, [this](const auto& entry) {
    return std::ranges::none_of(entry->products, [this](const auto& line) {
      return FindNoCase(panel.Name(line.itemId), search) != std::string::npos;
    });
  });
  const Rect view = Between(body, Top, 0);
  if (shown.empty()) {
    return controls.Empty(
        view, panel.store.Entries()->empty() ? L::T("Список обмена пуст") : L::T("Ничего не найдено"),
        search.empty() ? L::T("У этого NPC пока нет предложений.") : L::T("Попробуй другое название награды."), "shop");
  }
  const auto pressed = controls.Rows(view, int(shown.size()), [&](int index) {
    const ExchangeEntry& entry = *shown[index];
    const ExchangeIngredient& first = entry.products.front();
    std::string detail = "× " + Number(first.count);
    if (entry.products.size() > 1) detail += Concat(L::T(" · ещё "), entry.products.size() - 1, L::T(" наград"));
    return Row{first.itemId, panel.Caption(first), Concat(detail, L::T(" · условий "), entry.ingredients.size())};
  });
  if (!pressed) return;
  open = shown[*pressed];
  panel.Select(open);
  // Draw can drop an offer while its amount is being edited, so the flags may still be set from
  // the previous one.
  costs = editingAmount = false;
  controls.ToTheTop();
}

void MultiSellFallback::DrawOffer(const Rect& body) {
  const std::vector<std::string> titles{Concat(L::T("Получишь · "), open->products.size()),
                                        Concat(L::T("Требуется · "), open->ingredients.size())};
  if (const auto tab = controls.Tabs({body.x, body.y + Top, body.width, 36}, titles, costs)) costs = *tab == 1;
  const ExchangeLines& lines = costs ? open->ingredients : open->products;
  const Rect view = Between(body, Top + 44, Top);
  if (lines.empty()) {
    controls.Empty(view, L::T("Дополнительных предметов не требуется"), L::T("Окончательные условия проверит сервер."),
                   "shop");
  } else {
    // Shows the counts of a single exchange; DrawAmount multiplies them by the typed number.
    DrawLines(view, lines, 1, costs);
  }
  if (!controls.Button({body.x, body.MaxY() - Control, body.width, Control}, L::T("Выбрать количество  ›"),
                       !panel.Pending(), true))
    return;
  editingAmount = true;
  controls.ToTheTop();
}

void MultiSellFallback::DrawAmount(const Rect& body) {
  const auto most = panel.MaximumAmount();
  Theme::SectionHeader({body.x, body.y + Top, body.width, 24}, L::T("Количество обменов"),
                       most ? L::T("По предметам: до ") + Number(*most) : L::T("Условия проверяет сервер"));
  controls.Quantity({body.x, body.y + Top + 30, body.width, Control}, panel.quantity, MultiSellAmounts::LargestAmount,
                    false, !panel.Pending());
  const auto amount = ParseDigits<std::int64_t>(panel.quantity);
  // Unreadable text and 0 are drawn as one exchange, so the costs stay visible while the player
  // types.
  DrawLines(Between(body, Top + 78, Top), open->ingredients, std::max<std::int64_t>(1, amount.value_or(1)), true);
  if (!controls.Button({body.x, body.MaxY() - Control, body.width, Control},
                       panel.Pending() ? L::T("Ожидаем сервер…") : L::T("Подтвердить обмен"), !panel.Pending(), true))
    return;
  if (amount) {
    // The detached task reports a failure through the panel's notice.
    panel.Submit(open->id, *amount).Detach();
  } else {
    panel.notice = L::T("Введите количество обменов");
  }
}

void MultiSellFallback::DrawLines(const Rect& view, const ExchangeLines& lines, std::int64_t amount, bool ingredients) {
  controls.Rows(view, int(lines.size()), [&](int index) {
    const ExchangeIngredient& line = lines[index];
    const std::int64_t total = MultiplySaturating(line.count, amount);
    // The product stops at the largest value instead of wrapping around, so that value is taken as
    // a sign of overflow and replaced by words.
    const bool fits = total != std::numeric_limits<std::int64_t>::max();
    std::string detail = "× " + (fits ? Number(total) : L::T("слишком много"));
    if (ingredients) {
      detail += MultiSellPanel::Ordinary(line)
                    ? Concat(L::T(" · в сумке "), Number(panel.Owned(line)), panel.AtStake(line, total))
                    : L::T(" · проверит сервер");
    }
    return Row{line.itemId, panel.Caption(line), std::move(detail)};
  });
}

}  // namespace orvessa
