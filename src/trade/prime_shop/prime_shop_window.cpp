/*
 * Runs the requests of the item shop and turns the server's answers into notices and basket
 * changes. Purchase starts a run and sends its first line; Observe notices the answer, and Finish
 * settles that line and sends the next until the basket ends the run. A gift is a single request
 * that goes the same way through Observe and Finish. One request is pending at a time, and EndRun
 * is the common way out for success, refusal, a lost connection and a missing answer.
 */
#include "trade/prime_shop/prime_shop_window.h"

#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "session/senders/prebuilt_senders.h"
#include "ui/menu/global_menu_bar.h"
#include "windows/shared/amounts.h"
#include "windows/shared/item_views.h"

namespace orvessa {
namespace {

using Requests = PrimeShopRequests;

constexpr int Busy = -11;
constexpr const char* CannotGive = L::N("Подарок сейчас отправить нельзя: персонаж занят или почта недоступна.");
constexpr CodedText Failures[] = {
    {-2, L::N("Этот товар больше не продаётся.")},
    {-4, L::N("Не хватает места в инвентаре или превышен вес.")},
    {-6, L::N("Покупка не удалась, остра не списана. Попробуйте ещё раз.")},
    {-9, L::N("Укажите имя получателя.")},
    {Busy, L::N("Покупка сейчас недоступна: персонаж занят (торговля, лавка, создание) или мёртв.")},
    {-17, L::N("Персонаж с таким именем не найден.")},
    {-18, L::N("Нельзя подарить предмет самому себе.")},
    {-19, L::N("Ваш ящик отправленных писем переполнен.")},
    {-20, L::N("Почтовый ящик получателя переполнен.")},
    {-21, L::N("Получатель не принимает от вас письма.")},
    {-25, L::N("Не хватает остр.")},
};

// A busy character gets a different text for a gift, as the table's own text speaks of a purchase.
// A code outside the table is shown as a number.
std::string ResultText(int code, bool gift) {
  if (gift && code == Busy) return L::T(CannotGive);
  const auto text = AnswerText(Failures, code);
  return text ? *text : L::F("Покупка не удалась (код {0}).", code);
}

std::string Disconnected() { return L::T("Нет связи с игровым сервером."); }

}  // namespace

// ---- What the server says

bool PrimeShopWindow::Apply(const WorldPacket& packet) {
  // Taken before the packet is applied, so that the comparison below tells whether this very
  // packet asked to open the shop.
  const std::int64_t opened = store.OpenRevision();
  if (!store.Apply(packet.bytes)) return false;
  // A changed count means a catalog has arrived since RequestLists took its snapshot. The other
  // two lists do not end the wait.
  if (store.Received(PrimeShopList::Catalog) != catalogSeen) listsPending = false;
  if (store.OpenRevision() != opened && slot.Window() != GameWindowKind::PrimeShop) {
    giving = {};
    slot.Show(GameWindowKind::PrimeShop);
    RequestLists().Detach();
  }
  return true;
}

void PrimeShopWindow::Observe() {
  // Without this limit a lost answer would block RequestLists for good, since it refuses to start
  // while one is pending.
  if (listsPending && Now() - listsAt > ListSeconds) listsPending = false;
  if (!request.Pending()) return;
  if (std::exchange(resultSeen, store.ResultRevision()) != store.ResultRevision()) {
    // The answer to another kind of request is ignored.
    if (store.LastResultGift() == (request.current == Request::Gift)) Finish(request.End());
  } else if (request.Overdue(Now())) {
    EndRun(L::T("Ответ не получен. Покупка могла пройти — проверьте инвентарь и остру."));
  }
}

// A refused gift leaves the basket and the form as they were for another try. After success the
// receiver's name is kept and the message is cleared.
void PrimeShopWindow::Finish(Request finished) {
  const std::int32_t code = store.LastResult();
  if (finished == Request::Gift) {
    if (code != PrimeShopStore::ResultSuccess) return EndRun(ResultText(code, /*gift=*/true));
    EndRun(L::F("Подарок отправлен на почту персонажу {0}.", Trim(receiver)));
    basket.lines.Clear();
    giftMode = false;
    message.clear();
    return;
  }
  // When the second of three lines is refused, the notice gives the reason and then names the
  // first line as bought.
  if (code != PrimeShopStore::ResultSuccess) return EndRun(ResultText(code, /*gift=*/false) + BoughtSuffix());
  // The text is made before Settle, which moves the basket on from this line.
  if (const auto head = basket.Head()) {
    if (const PrimeShopProduct* product = store.Find(head->first)) bought.push_back(BoughtText(*product, head->second));
  }
  basket.Settle(/*bought=*/true);
  if (basket.running) return SendPurchase().Detach();
  EndRun(L::T("Куплено: ") + Join(bought, ", "));
}

// Ends the run. Items that were not bought stay in the basket.
void PrimeShopWindow::EndRun(std::string why) {
  request.End();
  basket.running = false;
  giving = {};
  notice = std::move(why);
}

// Begins with a space because it follows a finished sentence; empty when nothing was bought.
std::string PrimeShopWindow::BoughtSuffix() const {
  return bought.empty() ? "" : Concat(' ', L::T("Куплено: "), Join(bought, ", "));
}

std::string PrimeShopWindow::BoughtText(const PrimeShopProduct& product, std::int64_t amount) const {
  return Concat(slot.items.labels.Item(product.itemId), " × ", ServiceAmount(amount * std::max(1, product.count)));
}

// The two revision snapshots, resultSeen and catalogSeen, are left alone: each is taken anew when
// a request starts.
void PrimeShopWindow::Reset() {
  store.Reset();
  basket.lines.Clear();
  basket.running = false;
  request.End();
  bought.clear();
  lines = sent = 0;
  listsPending = giftMode = false;
  giving = {};
  receiver.clear();
  message.clear();
  notice.clear();
  tab = RecommendedTab;
}

// ---- What the player asks for

void PrimeShopWindow::Open() {
  giving = {};
  // During a run the notice is left in place.
  if (!Buying()) notice.clear();
  RequestLists().Detach();
}

Task<> PrimeShopWindow::RequestLists() {
  if (!Online() || listsPending) co_return;
  listsPending = true;
  listsAt = Now();
  // Must come before the first send, or an answer could arrive unnoticed and leave the lists
  // pending until the timeout.
  catalogSeen = store.Received(PrimeShopList::Catalog);
  for (const Bytes& list :
       {Requests::List(PrimeShopList::Catalog), Requests::List(PrimeShopList::Favorites), Requests::Recent()}) {
    // A list that was sent leads on to the next. The first failure gives up the rest and frees the
    // flag, so a retry is possible at once.
    if (!co_await FailureOf(senders::SendPrimeShop, list)) continue;
    listsPending = false;
    notice = Disconnected();
    co_return;
  }
}

// Lines of 2 at 50 and an unreadable amount give a cost of 100 with valid false: the player sees a
// sum but cannot buy. An empty basket is not valid either.
PrimeShopWindow::Sum PrimeShopWindow::BasketSum() const {
  Sum sum{.valid = !basket.lines.empty()};
  for (const auto& [id, typed] : basket.lines) {
    const PrimeShopProduct* product = store.Find(id);
    const auto amount = basket.amounts.Parse(typed);
    sum.valid &= product && amount;
    if (product && amount) sum.cost = AddSaturating(sum.cost, *amount * product->price);
  }
  return sum;
}

bool PrimeShopWindow::CanBuy() const {
  const Sum sum = BasketSum();
  const bool giftReady = !giftMode || (basket.lines.size() == 1 && !IsBlank(receiver));
  return sum.valid && !Buying() && Online() && Bag().Ostra() >= sum.cost && giftReady;
}

Task<> PrimeShopWindow::Purchase() {
  // Start comes second so that a refused purchase leaves the basket untouched.
  if (!CanBuy() || !basket.Start()) co_return;
  lines = int(basket.lines.size());
  sent = 0;
  bought.clear();
  notice.clear();
  giving = {};
  co_await SendPurchase();
}

Task<> PrimeShopWindow::SendPurchase() {
  // Needs a run with a line left, as value() throws on an empty head.
  const auto [id, amount] = basket.Head().value();
  request.Begin(Request::Purchase, Now());
  // Taken before the send, so the next result is seen as new and an older one is not mistaken for
  // it.
  resultSeen = store.ResultRevision();
  ++sent;
  const auto order = [id, amount](GameSession& session) {
    return senders::SendPrimeShop(session, Requests::Buy(id, std::int32_t(amount)));
  };
  if (co_await FailureOf(order)) EndRun(Disconnected() + BoughtSuffix());
}

Task<> PrimeShopWindow::SendGift() {
  // The first press only arms the gift and sends nothing. CanBuy has made sure of exactly one line
  // with a readable amount, which the two dereferences below rely on.
  if (!CanBuy() || !giving.Press("gift", Now())) co_return;
  const auto& [id, typed] = *basket.lines.begin();
  notice.clear();
  bought.clear();
  request.Begin(Request::Gift, Now());
  resultSeen = store.ResultRevision();
  const auto order = [this, id = int(id), amount = std::int32_t(*basket.amounts.Parse(typed))](GameSession& session) {
    return senders::SendPrimeShop(session, Requests::Gift(id, amount, receiver, L::T("Подарок из магазина"),
                                                          Cut16(message, Requests::ContentLimit)));
  };
  if (co_await FailureOf(order)) EndRun(Disconnected());
}

// Only sends the change: the star follows the server's list.
Task<> PrimeShopWindow::ToggleFavorite(std::int32_t productId) {
  if (!Online()) co_return;
  // Asks for the opposite of what the store holds now.
  const Bytes change = Requests::Favorite(productId, !store.IsFavorite(productId));
  if (co_await FailureOf(senders::SendPrimeShop, change)) notice = Disconnected();
}

void PrimeShopWindow::ToggleBasket(std::int32_t productId) {
  if (Buying()) return;
  basket.Toggle(productId);
  giving = {};
}

void PrimeShopWindow::BuildHud(Parent, Parent toolbar) {
  if (!toolbar) return;
  GlobalMenuBar::AddButton(toolbar, "hud-prime-shop", "trade", L::T("Магазин"), [this] {
    slot.Open(GameWindowKind::PrimeShop);
  })->tooltip = L::T("Магазин предметов за остру");
}

WindowFrame PrimeShopWindow::Frame() const {
  return {.title = L::T("Магазин предметов"),
          .sheet = "MobileInterface/PrimeShop",
          .name = "prime-shop",
          .maxWidth = 1080,
          .heightPercent = 94};
}

// State that rebuilds the view when it changes. Typed amounts, the receiver and the message are
// left out, so typing does not replace the field being edited.
void PrimeShopWindow::Key(ViewKey& key) const {
  key.Add(store.Revision(), notice, tab, giftMode, giving.armed, listsPending, request.current, basket.running, sent,
          basket.lines.size());
}

}  // namespace orvessa
