/*
 * Keeps the recipe book, craft details and workshop lists in step with the server, one operation
 * at a time. A Begin function checks the local state, starts the operation and notes in `expected`
 * what the answer must be about. Apply hands an answer to its handler, which parses and checks it
 * before changing members, and drops it if a different operation is pending. ObserveOperation,
 * Observe and Fail end operations that get no such answer. The two fresh flags guard crafting and
 * opening a shop, and `revision` rises with each published change.
 */
#include "state/recipes/recipes_store.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "runtime/text.h"
#include "state/recipes/recipes_requests.h"
#include "state/world/private_store_message.h"
#include "state/world/world_entity.h"

namespace orvessa {
namespace {

using Op = RecipeOperation;

struct MpPair {
  std::int32_t current, maximum;
};

MpPair ReadMp(WireReader& reader) {
  // Braces fix the order of the two reads; as arguments of a function call they could run in
  // either order.
  const MpPair mp{reader.D(), reader.D()};
  return mp;
}

// Kept apart from ReadMp so that a handler can finish reading first. 0 of 0 passes; a negative
// maximum cannot, since current must be at least 0.
void CheckMp(MpPair mp) { Demand(mp.current >= 0 && mp.current <= mp.maximum, "Invalid craft MP"); }

std::int32_t ReadBookType(WireReader& reader) {
  const std::int32_t type = reader.D();
  Demand(Between(type, RecipeBook::Dwarven, RecipeBook::Common), "Invalid recipe book type");
  return type;
}

RecipesStore::Recipes ReadBook(WireReader& reader) {
  RecipesStore::Recipes book(reader.Count(RecipesStore::MaximumRecipes));
  std::unordered_set<std::int32_t> seen;
  for (int place = 0; std::int32_t& id : book) {
    id = reader.D();
    // Rows carry their place counted from 1, so the third must say 3. A gap, an id below 1 or a
    // repeated id fails the whole packet.
    Demand(reader.D() == ++place && id >= 1 && seen.insert(id).second, "Invalid recipe book row");
  }
  return book;
}

RecipesStore::Prices ReadFees(WireReader& reader) {
  constexpr const char* Rule = "Invalid manufacture fee";
  RecipesStore::Prices fees;
  std::unordered_set<std::int32_t> seen;
  for (int left = reader.Count(RecipesStore::MaximumFees); left > 0; --left) {
    const std::int32_t id = ReadId(reader, Rule), reserved = reader.D();
    const std::int64_t fee = reader.Q();
    // The fee is checked before RecipePrice is constructed. Otherwise its constructor would report
    // bad server data as a RangeError, not as the DataError that callers of Apply expect.
    Demand(reserved == 0 && Between(fee, 0, RecipePrice::MaximumFee) && seen.insert(id).second, Rule);
    fees.emplace_back(id, fee);
  }
  return fees;
}

// Returns the chance of success. Offerings and critical results are not in use.
double ReadOffering(WireReader& reader, bool shop) {
  // Only the workshop's packet has this leading Q; reading it for the player's own craft would
  // shift all later fields.
  if (shop) Demand(reader.Q() == 0, "Unsupported craft offering");
  const int kind = reader.C();
  Demand(kind == 0 && reader.Q() == 0, "Unsupported craft offering");
  const double chance = reader.F();
  const int critical = reader.C();
  const double criticalChance = reader.F();
  const int last = reader.C();
  // The player's own craft allows 0 to 100, a workshop exactly 0, which is why ApplyShopDetails
  // ignores the result. NaN fails the comparisons and is refused too.
  Demand(chance >= 0 && chance <= (shop ? 0 : 100) && critical == 0 && criticalChance == 0 && last == 0,
         "Unsupported craft chance/critical policy");
  return chance;
}

// Chooses the likely causes by operation, because silence is all that Observe has to go on. The
// text is translated there.
const char* SilenceText(Op operation) {
  switch (operation) {
    case Op::Details:
    case Op::MakeSelf:
      return L::N("Сервер не ответил: создание недоступно во время каста, боя или открытой мастерской.");
    case Op::Manage:
      return L::N("Сервер не открыл настройку мастерской: персонаж не должен сидеть, торговать или быть в бою.");
    case Op::SetShop:
      return L::N("Сервер не открыл мастерскую. Проверьте, что рядом нет другой лавки и персонаж не в бою.");
    case Op::ShopList:
    case Op::ShopDetails:
    case Op::MakeShop: return L::N("Мастерская игрока не ответила: она закрыта или игрок слишком далеко.");
    default: return L::N("Ответ сервера не получен. Обновите список перед следующим действием.");
  }
}

}  // namespace

Bytes RecipesRequests::ShopMessage(std::string_view title) {
  if (Length16(title) > RecipesStore::MaximumSign) throw ArgumentError(L::T("Вывеска: не более 29 символов."), "title");
  return BeginRequest(RecipeRequest::ShopMessage).S(title).Bytes();
}

Bytes RecipesRequests::SetShop(const std::vector<RecipePrice>& offers) {
  if (!Between(std::ssize(offers), 1, MaximumOffers))
    throw ArgumentError(L::T("Выберите от 1 до 256 рецептов."), "offers");
  WireWriter w = BeginRequest(RecipeRequest::SetShop).D(int(offers.size()));
  std::unordered_set<std::int32_t> seen;
  for (const RecipePrice& offer : offers) {
    // A repeat found halfway throws, and the half-written packet is dropped with the local writer.
    if (!seen.insert(offer.recipeId).second) throw ArgumentError(L::T("Повторяющийся рецепт."), "offers");
    w.D(offer.recipeId).Q(offer.fee);
  }
  return w.Bytes();
}

// One shared empty list lets `recipes` be dereferenced before any book arrives. As a local static
// it is built on first use, so it exists even for a store created during static initialisation.
const Snapshot<RecipesStore::Recipes>& RecipesStore::NoRecipes() {
  static const Snapshot<Recipes> none = std::make_shared<const Recipes>();
  return none;
}

const Snapshot<RecipesStore::Prices>& RecipesStore::NoPrices() {
  static const Snapshot<Prices> none = std::make_shared<const Prices>();
  return none;
}

bool RecipesStore::Contains(std::int32_t recipeId) const { return std::ranges::count(*recipes, recipeId) > 0; }

// The pointer aims into the current `shopOffers` list. Do not keep it across Apply or Reset, which
// can replace that list, unless you also hold the snapshot.
const RecipePrice* RecipesStore::Offer(std::int32_t recipeId) const {
  const auto found = std::ranges::find(*shopOffers, recipeId, &RecipePrice::recipeId);
  return found == shopOffers->end() ? nullptr : &*found;
}

// ---- Packets

bool RecipesStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid recipe frame");
  WireReader reader(packet);
  switch (reader.C()) {
    case RecipeOpcode::Book: ApplyBook(reader); return true;
    case RecipeOpcode::Details: ApplyDetails(reader); return true;
    case RecipeOpcode::OwnShop: ApplyOwnShop(reader); return true;
    case RecipeOpcode::ShopList: ApplyShopList(reader); return true;
    case RecipeOpcode::ShopDetails: ApplyShopDetails(reader); return true;
    case RecipeOpcode::ShopSign: ApplySign(packet); return false;
    default: return false;
  }
}

void RecipesStore::ApplyBook(WireReader& reader) {
  const std::int32_t type = ReadBookType(reader), mp = reader.D();
  Recipes book = ReadBook(reader);
  reader.End();
  Demand(mp >= 0, "Invalid book MP");

  // Copied, like the deleted id below, because ClearOperation wipes both before the notice is
  // chosen.
  const Op answered = Operation();
  const bool awaited = answered == Op::Book || answered == Op::Delete;
  // With nothing pending, any book is accepted. While a Common book is awaited, a Dwarven one is
  // dropped and the wait goes on.
  if (Pending() && !(awaited && type == expected.book)) return;
  const std::int32_t deleted = expected.recipe;
  // A book that nobody asked for may open the window again. If the player closed it while waiting,
  // the flag stays and Show leaves the view shut.
  if (!Pending()) closedByUser = false;
  ClearOperation();
  bookType = type;
  maximumMp = mp;
  recipes = std::make_shared<const Recipes>(std::move(book));
  details.reset();
  bookKnown = true;
  detailsFresh = false;
  Show(RecipeView::Book);
  if (answered != Op::Delete) return Publish();
  // The packet carries no result for a deletion, so success is judged by whether the id is missing
  // from the new book. `recipes` must already be replaced here.
  Publish(Contains(deleted) ? L::T("Книга обновлена; удаление не подтверждено.")
                            : L::T("Сервер подтвердил удаление рецепта."));
}

void RecipesStore::ApplyDetails(WireReader& reader) {
  // Designated initialisers are evaluated in order, so the id is read before the book type.
  RecipeDetails next{.recipeId = reader.D(), .bookType = ReadBookType(reader)};
  const MpPair mp = ReadMp(reader);
  next.mp = mp.current;
  next.maximumMp = mp.maximum;
  next.status = reader.D();
  Demand(next.recipeId >= 1 && Between(next.status, RecipeDetails::OnlyDetails, RecipeDetails::Made),
         "Invalid self craft details");
  next.chance = ReadOffering(reader, /*shop=*/false);
  reader.End();
  CheckMp(mp);

  const Op answered = Operation();
  const bool asked = answered == Op::Details, made = answered == Op::MakeSelf;
  // Status -1 can only answer Details, and 0 or 1 only MakeSelf. A late details packet with -1
  // therefore does not end a pending craft.
  const bool fits = next.recipeId == expected.recipe && next.bookType == expected.book &&
                    (next.status == RecipeDetails::OnlyDetails) == asked;
  if (Pending() && !((asked || made) && fits)) return;
  ClearOperation();
  details = next;
  // A craft result also counts as fresh, so the same recipe can be made again without asking for
  // details. Unrequested details are stored, but do not permit a craft.
  detailsFresh = (asked || made) && !closedByUser;
  // Unrequested details may replace an open view, but do not open one.
  if (view != RecipeView::None || asked) Show(RecipeView::SelfDetails);
  if (!made) return Publish();
  Publish(next.status == RecipeDetails::Made ? L::T("Сервер подтвердил создание предмета.")
                                             : L::T("Сервер сообщил: предмет не создан."));
}

void RecipesStore::ApplyOwnShop(WireReader& reader) {
  const std::int32_t manager = reader.D();
  reader.D();  // the low half of the character's money
  const std::int32_t type = ReadBookType(reader);
  Recipes book = ReadBook(reader);
  Prices fees = ReadFees(reader);
  reader.End();
  Demand(manager >= 1, "Invalid workshop owner");
  // A set, because as many as 4094 fees may have to be looked up among 8190 recipes.
  const std::unordered_set<std::int32_t> known(book.begin(), book.end());
  Demand(std::ranges::all_of(fees, [&](const RecipePrice& offer) { return known.contains(offer.recipeId); }),
         "Workshop recipe outside own book");

  const Op answered = Operation();
  // This packet can answer SetShop as well as Manage. It then means that the set-up is back, not
  // that the shop has opened; ObserveOperation confirms an opening.
  if (Pending() && answered != Op::Manage && answered != Op::SetShop) return;
  if (!Pending()) closedByUser = false;  // the server keeps the character in the set-up, so the player has to see it
  ClearOperation();
  managerId = manager;
  bookType = type;
  recipes = std::make_shared<const Recipes>(std::move(book));
  registered = std::make_shared<const Prices>(std::move(fees));
  bookKnown = true;
  details.reset();
  // Stays false if the player closed the window while waiting, so BeginSetShop refuses until the
  // set-up is requested or sent again.
  manageFresh = !closedByUser;
  detailsFresh = false;
  Show(RecipeView::ManageShop);
  Publish(answered == Op::SetShop ? L::T("Сервер вернул настройки лавки. Проверьте список и сообщения.") : "");
}

void RecipesStore::ApplyShopList(WireReader& reader) {
  const std::int32_t maker = reader.D();
  const MpPair mp = ReadMp(reader);
  const std::int64_t money = reader.Q();
  Prices offers = ReadFees(reader);
  reader.End();
  CheckMp(mp);
  Demand(maker >= 1 && money >= 0, "Invalid workshop list");

  // The maker is not compared with anything, as the request names none: it goes to the player's
  // target.
  if (Pending() && Operation() != Op::ShopList) return;
  if (!Pending()) closedByUser = false;
  ClearOperation();
  shopMakerId = maker;
  shopMp = mp.current;
  shopMaximumMp = mp.maximum;
  ostra = money;
  shopOffers = std::make_shared<const Prices>(std::move(offers));
  details.reset();
  // The old title may belong to another keeper. ApplySign fills in the new one once a sign from
  // shopMakerId arrives.
  shopTitle.clear();
  detailsFresh = false;
  Show(RecipeView::ShopList);
  Publish();
}

void RecipesStore::ApplyShopDetails(WireReader& reader) {
  RecipeDetails next{.makerId = reader.D()};
  next.recipeId = reader.D();
  const MpPair mp = ReadMp(reader);
  next.mp = mp.current;
  next.maximumMp = mp.maximum;
  next.status = reader.D();
  CheckMp(mp);
  Demand(next.makerId >= 1 && next.recipeId >= 1 && next.status == RecipeDetails::OnlyDetails,
         "Invalid workshop details");
  ReadOffering(reader, /*shop=*/true);
  reader.End();

  const bool asked = Operation() == Op::ShopDetails, made = Operation() == Op::MakeShop;
  const bool awaited = (asked || made) && expected.owner == next.makerId && expected.recipe == next.recipeId;
  // Even with nothing pending, the details must concern the visited workshop and a recipe on its
  // list, since BeginMakeShop relies on both.
  if (next.makerId != shopMakerId || !Offer(next.recipeId) || (Pending() && !awaited)) return;
  ClearOperation();
  details = next;
  shopMp = next.mp;
  shopMaximumMp = next.maximumMp;
  // Not fresh after a craft, unlike in ApplyDetails: this packet's status is always OnlyDetails
  // and tells no result. The player has to request details again before the next piece.
  detailsFresh = asked && !closedByUser;
  if (view != RecipeView::None || asked) Show(RecipeView::ShopDetails);
  Publish(made ? L::T("Сведения крафтера обновлены. Результат создания смотрите в сообщениях сервера и инвентаре.")
               : "");
}

void RecipesStore::ApplySign(ByteSpan packet) {
  const PrivateStoreMessage sign = *PrivateStoreMessage::TryRead(packet);
  const std::string_view shown = Cut16(sign.title, MaximumSign);
  // The title is cut before it is compared, so an overlong sign sent twice counts as unchanged and
  // does not raise the revision.
  if (sign.ownerId != shopMakerId || shown == shopTitle) return;
  shopTitle = shown;
  // Raised directly, because Publish would wipe the notice of a pending operation.
  ++revision;
}

// Replaces the notice even when no text is given, so an ordinary update clears the previous
// message.
void RecipesStore::Publish(std::string text) {
  notice = std::move(text);
  ++revision;
}

// ---- Operations

bool RecipesStore::Begin(Op next, double now, Expected about) {
  // A time that is not finite could not be measured against the answer limit later. A refusal
  // leaves `expected` and the notice as they were.
  if (!std::isfinite(now) || !operation.Begin(next, now)) return false;
  expected = about;
  Publish(L::T("Ожидаем ответ сервера…"));
  return true;
}

// `expected` must not outlive its operation: its zeros keep ObserveOperation from matching a real
// owner.
void RecipesStore::ClearOperation() {
  operation.End();
  expected = {};
}

void RecipesStore::Turn(RecipeView next) {
  closedByUser = false;
  view = next;
}

bool RecipesStore::BeginBook(std::int32_t type, double now) {
  // Begin comes last in the condition, here and in the functions below, because it takes the only
  // slot. The view turns after that, so a refused request changes nothing on screen.
  if (!Between(type, RecipeBook::Dwarven, RecipeBook::Common) || !Begin(Op::Book, now, {.book = type})) return false;
  Turn(RecipeView::Book);
  return true;
}

bool RecipesStore::BeginDetails(std::int32_t recipeId, double now) {
  if (!bookKnown || !Contains(recipeId) || !Begin(Op::Details, now, {.recipe = recipeId, .book = bookType}))
    return false;
  // The previous recipe's details must not appear in the view while the new ones are awaited.
  details.reset();
  detailsFresh = false;
  Turn(RecipeView::SelfDetails);
  return true;
}

bool RecipesStore::BeginMakeSelf(double now) {
  // Fresh details are not enough: they may come from a workshop, or the book may have changed
  // since. The recipe must still be in the book that is loaded.
  if (!detailsFresh || !details || details->IsShop() || !bookKnown || !Contains(details->recipeId) ||
      details->bookType != bookType || !Begin(Op::MakeSelf, now, {.recipe = details->recipeId, .book = bookType}))
    return false;
  // Used up by this request, so a second one cannot follow until ApplyDetails sets it again. After
  // a failure the details must be requested anew.
  detailsFresh = false;
  return true;
}

bool RecipesStore::BeginDelete(std::int32_t recipeId, double now) {
  // Leaves the view alone. ApplyBook ends the operation when a book of this type arrives.
  return bookKnown && Contains(recipeId) && Begin(Op::Delete, now, {.recipe = recipeId, .book = bookType});
}

bool RecipesStore::BeginManage(double now) {
  if (!Begin(Op::Manage, now, {})) return false;
  // The offers held now may be outdated; ApplyOwnShop sets the flag again.
  manageFresh = false;
  Turn(RecipeView::ManageShop);
  return true;
}

bool RecipesStore::BeginSetShop(const Prices& offers, std::string_view title, double now) {
  if (!manageFresh || view != RecipeView::ManageShop || managerId < 1) return false;
  // Both packets are built only for their checks and then discarded. They throw before Begin, so
  // 257 offers, for example, leave no operation pending.
  RecipesRequests::SetShop(offers);
  RecipesRequests::ShopMessage(title);
  // The owner is noted so that ObserveOperation can recognise the player's own character.
  if (!std::ranges::all_of(offers, [this](const RecipePrice& offer) { return Contains(offer.recipeId); }) ||
      !Begin(Op::SetShop, now, {.owner = managerId}))
    return false;
  manageFresh = false;
  return true;
}

bool RecipesStore::BeginQuitShop(double now) {
  // No packet handled by Apply ends this operation; ObserveOperation does, or Observe after the
  // time limit.
  return managerId >= 1 && Begin(Op::QuitShop, now, {.owner = managerId});
}

bool RecipesStore::BeginShopList(double now) {
  if (!Begin(Op::ShopList, now, {})) return false;
  detailsFresh = false;
  Turn(RecipeView::ShopList);
  return true;
}

bool RecipesStore::BeginShopDetails(std::int32_t recipeId, double now) {
  if (shopMakerId < 1 || !Offer(recipeId) || !Begin(Op::ShopDetails, now, {.recipe = recipeId, .owner = shopMakerId}))
    return false;
  details.reset();
  detailsFresh = false;
  Turn(RecipeView::ShopDetails);
  return true;
}

bool RecipesStore::BeginMakeShop(double now) {
  // The list may have been replaced since the details came, so both the maker and the offer are
  // checked against the current one.
  if (!detailsFresh || !details || !details->IsShop() || details->makerId != shopMakerId || !Offer(details->recipeId) ||
      !Begin(Op::MakeShop, now, {.recipe = details->recipeId, .owner = shopMakerId}))
    return false;
  detailsFresh = false;
  return true;
}

void RecipesStore::ObserveOperation(std::int32_t owner, std::optional<std::int32_t> operationType) {
  // ShopDetails and MakeShop set an owner as well, but the tests of the operation below exclude
  // them.
  if (owner != expected.owner || !operationType) return;
  // Only the matching state counts: None seen while SetShop is pending does not end the wait, and
  // neither does Manufacture while QuitShop is.
  const bool opened = Operation() == Op::SetShop && *operationType == StoreOperation::Manufacture;
  const bool quit = Operation() == Op::QuitShop && *operationType == StoreOperation::None;
  if (!opened && !quit) return;
  ClearOperation();
  // The offers have been used. Another opening has to start from a new set-up packet.
  manageFresh = false;
  Publish(opened ? L::T("Сервер подтвердил открытие мастерской.") : L::T("Сервер подтвердил закрытие мастерской."));
}

void RecipesStore::Observe(double now) {
  // The text is chosen before Fail runs, while the operation is still known.
  if (operation.Overdue(now)) Fail(L::T(SilenceText(Operation())));
}

void RecipesStore::Fail(std::optional<std::string> reason) {
  // A failure reported after the answer has arrived must not overwrite its notice.
  if (!Pending()) return;
  // The player can correct whatever keeps a workshop closed. Its prices stay, so that they can be sent again.
  manageFresh = Operation() == Op::SetShop && view == RecipeView::ManageShop;
  detailsFresh = false;
  // Has to follow the choice of manageFresh, which still reads the operation.
  ClearOperation();
  Publish(reason ? std::move(*reason) : L::T("Сервер не подтвердил действие."));
}

void RecipesStore::Close() {
  // Closing twice does not raise the revision. If no view is open but the flag is not set, the
  // rest still runs, so that a pending answer cannot open one.
  if (closedByUser && view == RecipeView::None) return;
  view = RecipeView::None;
  closedByUser = true;
  // The pending operation is not cancelled: its answer or the time limit still ends it, and until
  // then no other can begin.
  manageFresh = detailsFresh = false;
  ++revision;
}

void RecipesStore::Reset() {
  // Saved before the assignment sets it to 0, so that the number never repeats for a reader that
  // compares it.
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

}  // namespace orvessa
