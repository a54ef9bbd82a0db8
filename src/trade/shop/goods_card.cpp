/*
 * Handles taps on the goods and builds the card that describes one item. A first tap starts a
 * timer that opens the card; a second tap on the same item in time cancels it and toggles the item
 * in the deal instead. The card is a toolkit tooltip whose heading is rearranged to hold the price
 * and whose footer edits the cart through the panel. Cells of the deal pane open the same card
 * directly, with fromDeal set.
 */
#include "engine/engine.h"
#include "engine/ui/panels.h"
#include "protocol/localization.h"
#include "settings/sound/game_audio_settings.h"
#include "trade/shop/commerce_panel.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"
#include "windows/shared/stepper.h"

namespace orvessa {
namespace {

using Kind = CommerceKind;

// Widens the card for a long name, at most up to its layer.
constexpr float LayerMargin = 8, LeastWidest = 330, Slack = 0.5f, Room = 2;

// Runs whenever the headline's geometry changes. With a headline 200 wide, a name of 260 and a
// card of 300 in a layer of 400, 60 is lacking and the card becomes min(300 + 60 + 2, 392) = 362.
// The name then fits, so the change this causes ends at the Slack test.
void FitToName(const Ref<Element>& headline, const Ref<Element>& name) {
  const Ref<Element> card = ToolkitUI::TooltipOf(headline);
  if (!card || !card->Parent()) return;
  const float lacking = name->LayoutRect().width - headline->ContentRect().width;
  // Written as a negation so that a NaN width also returns here.
  if (!(lacking > Slack)) return;
  const float own = card->LayoutRect().width;
  const float widest = std::max(LeastWidest, card->Parent()->LayoutRect().width - LayerMargin);
  const float wanted = std::min(own + lacking + Room, widest);
  if (wanted > own + Slack) card->Set(style::Width, wanted);
}

}  // namespace

// The pair of taps must hit the same key within GoodsDoubleTapSeconds while the cart can be
// edited. Clearing tapped before the test is acted on makes a third quick tap start a new pair.
void ShopView::GoodsTapped(const Ref<Element>& anchor, const PricedItem& row) {
  GameAudioSettings::Click();
  const std::int32_t key = Cart().KeyOf(row);
  const double now = slot.client.clock.Now();
  const bool second = tapped == key && now - tappedAt <= GoodsDoubleTapSeconds && panel.CanEdit();
  card.Pause();
  tapped.reset();
  if (second) {
    slot.toolkit.HideTooltip();
    panel.ToggleGoods(row);
    return slot.toolkit.invalidate();
  }
  tapped = key;
  tappedAt = now;
  card = anchor->After(GoodsCardSeconds, [this, anchor, row, key] {
    // A later tap on another item replaces tapped, and Reset clears it; in both cases this card
    // must not open.
    if (tapped != key) return;
    tapped.reset();
    ShowGoodsCard(anchor, row, /*fromDeal=*/false);
  });
}

void ShopView::ShowGoodsCard(const Ref<Element>& anchor, const PricedItem& row, bool fromDeal) {
  TooltipText shown = slot.items.tooltips.Item(row.item);
  // The text is taken out of the tooltip because the content callback draws it as a stat grid.
  const std::string text = std::exchange(shown.text, "");
  const auto icon = [&](Ref<Element> box) { slot.items.Icon(box, IconKey::Item(row.item.itemId)); };
  const auto content = [&](Ref<Element> box) {
    ToolkitUI::TooltipOf(box)->AddSheet(Engine::Current().panels.LoadSheet("MobileInterface/Commerce"));
    slot.toolkit.StatGridText(box, text);
    ArrangeCardHeading(box, row);
  };
  const auto footer = [&](Ref<Element> box) { BuildCardFooter(box, row, fromDeal); };
  slot.toolkit.ShowTooltip(shown, anchor, {.footer = footer, .icon = icon, .content = content},
                           "tooltip-item tooltip-high commerce-goods-card");
}

// Places the price under the name.
void ShopView::ArrangeCardHeading(Parent content, const PricedItem& row) const {
  const Ref<Element> heading = ToolkitUI::TooltipOf(content)->Find(".tooltip-heading");
  const Ref<Element> title = heading ? heading->Find(".title") : nullptr;
  if (!title) return;
  const Ref<Element> headline = ToolkitUI::Ignored(heading->Insert(title->Index(), Make<Element>()));
  headline->AddClass("commerce-card-headline");
  const Ref<Element> name = ToolkitUI::Ignored(ToolkitUI::Box(headline, "commerce-card-name-row"));
  const Ref<Element> badge = heading->Find(".item-grade-badge");
  // The title must keep its natural width, neither growing nor shrinking, because FitToName
  // measures the name row to find out how much is lacking.
  title->RemoveClass("grow");
  title->Set(style::FlexShrink, 0);
  name->Insert(0, title->Remove());
  if (badge) name->Insert(1, badge->Remove());
  headline->On<GeometryChanged>([headline, name] { FitToName(headline, name); });
  if (Store().Kind() == Kind::Withdraw) return;
  const Ref<Element> price = ToolkitUI::Ignored(ToolkitUI::Box(headline, "commerce-card-price-row"));
  if (Store().Kind() != Kind::Deposit) slot.items.Picture(price, OstraItemId, "commerce-card-ostra");
  ToolkitUI::Ignored(ToolkitUI::Text(price,
                                     Store().Kind() == Kind::Deposit
                                         ? PriceText(row)
                                         : ServiceAmount(row.price) + (Cart().ShopRefund() ? L::T(" / набор") : ""),
                                     "commerce-card-price"));
}

void ShopView::BuildCardFooter(Parent footer, const PricedItem& row, bool fromDeal) {
  const std::int32_t key = Cart().KeyOf(row);
  const std::int64_t inDeal = Cart().Chosen(key);
  const bool units = Cart().BuysUnits(row.item);
  // A card opened from the deal counts as such only while some of the item is still in it.
  fromDeal &= inDeal > 0;
  if (!fromDeal && Cart().ShopBuying() && CommerceCart::Stackable(row.item)) {
    return BuildCardAmount(
        slot.toolkit, footer,
        {.stock = CommerceCart::Maximum(row),
         .inCart = inDeal,
         .editable = panel.CanEdit(),
         .cost = [this, row](std::int64_t amount) { return ServiceAmount(Cart().LineTotal(row, amount)); },
         .add = [this, key](std::int64_t count) { panel.SelectQuantity(key, count); }});
  }
  const Ref<Element> line = ToolkitUI::Box(footer, "row commerce-card-actions");
  ToolkitUI::Text(line, inDeal > 0 ? Concat(L::T("В сделке: "), inDeal) : "", "grow commerce-card-in-deal");
  // With 3 of a good bought by units, the card from the goods list offers one more, while the card
  // from the deal offers to remove one. Other items in the deal get the removal from either side.
  const bool leaves = inDeal > 0 && (fromDeal || !units);
  const std::string caption = leaves       ? (units && inDeal > 1 ? L::T("Убрать одну") : L::T("Убрать из сделки"))
                              : inDeal > 0 ? L::T("Добавить ещё")
                              : Cart().ShopBuying() ? L::T("Добавить в покупку")
                                                    : L::T("Добавить в сделку");
  const auto act = [this, row, key, leaves] {
    slot.toolkit.HideTooltip();
    leaves ? panel.TakeOut(key) : panel.ToggleGoods(row);
  };
  slot.toolkit.Button(
      line, caption, act,
      {.name = "card-add", .kind = leaves ? ButtonKind::Plain : ButtonKind::Bright, .enabled = panel.CanEdit()});
}

}  // namespace orvessa
