// Requests that cost money or items.
#include "controls/control_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "sample_game/items.h"
#include "sandbox/packets/combat_packets.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::IsEmpty;
using testing::SizeIs;
using enum GameWindowKind;
namespace item = sample::item;

// One row of the table below: a way to pay, from setting the scene to the words on the screen. The
// commands run first, then prepare, and the button is tapped last. Both tests run for every row.
struct Payment {
  const char* name;
  // These go to the sandbox before any window opens, to hand out materials or to choose a target.
  std::vector<std::string> commands;
  std::function<void(WindowRig& rig)> prepare;  // does all that comes before the button
  const char* button;
  const char* request;   // the first bytes
  double answerSeconds;  // how long the window waits for the answer
  const char* silence;   // what the window says when none has come
  // What it says when the server refuses an action. Null when that does not end the wait.
  const char* refusal = nullptr;
};

std::string Give(int itemId, int count = 1) { return Concat("give ", itemId, ' ', count); }

// Opens the window behind a townsman's link, and makes the choices in it.
auto Visit(const char* service, std::vector<std::string> taps) {
  // Captures by value, because the function runs long after the table has been built. The service
  // is kept as a bare pointer, so it has to be a string that lives on, such as a literal.
  return [=](WindowRig& rig) {
    rig.Visit(service);
    for (const std::string& tap : taps) rig.Tap(tap);
  };
}

// The same for windows that open without a townsman.
auto Open(GameWindowKind window, std::vector<std::string> taps) {
  return [=](WindowRig& rig) {
    rig.Open(window);
    for (const std::string& tap : taps) rig.Tap(tap);
  };
}

void VisitStore(WindowRig& rig) {
  // Acts on the current target, so the row's commands have to choose the keeper beforehand.
  rig.features.controls->combat.privateStoreInteraction(rig.client.stores.TargetId()).Detach();
  rig.Advance(2);
  rig.Tap("#private-store-pick-1");
}

void VisitCrafter(WindowRig& rig) {
  // The way to a crafter leads through the player's own recipe book, and it too needs the crafter
  // as the target.
  rig.features.panel->shortcuts.recipeBookSkill(172);
  rig.Settle();
  rig.Tap("#recipe-visit");
  rig.Tap("#recipe-shop-2");
}

// Stands above the instantiation at the end because that copies the rows when the program starts,
// and objects in one source file are initialised in the order they are written. Rows that end
// without a refusal text leave it null.
const Payment Payments[] = {
    {"Shop", {}, Visit("shop", {"#commerce-add-9001"}), "#commerce-go", "40", 15, "Ответ пока не получен.", "Купить"},
    {"Warehouse",
     {},
     Visit("deposit", {".commerce-add"}),
     "#commerce-go",
     "3b",
     15,
     "Ответ пока не получен.",
     "Положить"},
    {"Exchange",
     {Give(9007, 9)},
     Visit("multisell", {}),
     "#multisell-confirm",
     "b0",
     15,
     "Ответ пока не получен.",
     "Обмен не выполнен"},
    {"Store", {"market", "target Зорян"}, VisitStore, "#private-store-trade", "83", 8, "Сделка не состоялась"},
    {"ItemShop", {}, Open(PrimeShop, {"#prime-add-4"}), "#prime-shop-buy", "d08a00", 10, "Покупка могла пройти"},
    {"CoinShop",
     {Give(91663, 100)},
     Open(TessarShop, {"#sidebar-shop-tab-1", "#sidebar-product-11"}),
     "#sidebar-shop-buy",
     "d06301",
     10,
     "Операция могла выполниться"},
    {"ClanShop",
     {"clan 2"},
     Open(ClanDevelopment, {"#clan-development-tab-4", "#clan-shop-1539"}),
     "#clan-shop-buy",
     "d04f",
     5,
     "Сервер не ответил. Повторите позже."},
    {"Henna",
     {},
     Visit("henna_gift", {"#henna-offer-2"}),
     "#henna-go",
     "6f",
     8,
     "Сервер пока не подтвердил действие",
     "Сервер отклонил действие с татуировкой."},
    {"Skill",
     {Give(item::Spellbook, 3)},
     Visit("learn_skills", {}),
     "#npc-skill-learn-7001-5",
     "7c",
     8,
     "Сервер пока не подтвердил действие",
     "Сервер отклонил действие с навыком."},
    {"SkillEnchanting",
     {Give(item::Spellbook, 20)},
     Visit("enchant_skills", {"#skill-enchant-skill-7001", "#skill-enchant-route-7001-1001", "#skill-enchant-start"}),
     "#skill-enchant-confirm",
     "d00f",
     8,
     "Сервер пока не подтвердил действие",
     "Сервер отклонил действие с улучшением навыка."},
    {"Enchanting",
     {Give(item::WeaponScroll, 30), Give(item::Greatsword)},
     Open(ItemEnchant, {Concat(".item-enchant-tile.item-of-", int(item::Greatsword)), "#item-enchant-confirm"}),
     "#item-enchant-prompt-accept",
     "5f",
     10,
     "Ответ не получен.",
     "Сервер не подтвердил действие заточки."},
    {"Seeds",
     {},
     Visit("manor_buy", {Concat("#manor-row-", int(item::FlaxSeed)), "#manor-trade"}),
     "#manor-confirm",
     "c5",
     8,
     "Сервер пока не подтвердил изменение",
     "Сервер отклонил сделку. Обновите список"},
    {"Freight",
     {Give(item::Herring, 20)},
     Visit("freight", {"Выбрать", "Добавить", "#freight-send"}),
     "#freight-confirm",
     "a8",
     8,
     "Доставка отдельно не подтверждена.",
     "Сервер отклонил действие с грузом."},
    {"TryingOn",
     {},
     Visit("try_on", {Concat("#merchant-preview-select-", int(item::TravellerCoat)), "#merchant-preview-confirm"}),
     "#merchant-preview-confirm",
     "c7",
     8,
     "Сервер не подтвердил примерку. Откройте услугу",
     "Сервер не подтвердил примерку. Откройте список"},
    {"Crafter",
     {"workshop", "target Горан", Give(item::IronOre, 30), Give(item::WolfPelt, 6), Give(item::BoarTusk, 6)},
     VisitCrafter,
     "#recipe-shop-order",
     "bf",
     8,
     "Мастерская игрока не ответила",
     "Сервер отклонил действие с рецептом."},
};

// Takes one row through the whole way to its payment. The request is kept from the sandbox, so
// each test decides for itself what the window hears and when.
struct Paying : testing::TestWithParam<Payment> {
  // Pays without getting an answer. Returns what has been sent.
  std::vector<std::string> Pay() {
    rig.Command("give 57 100000");
    for (const std::string& command : payment.commands) rig.Command(command);
    payment.prepare(rig);
    rig.Advance(1);  // some windows ask once more before they pay
    // Forgets the traffic of the preparation, so that only the payment is counted.
    rig.Sent();
    // Muted only now, since the steps before this need their answers.
    rig.Mute(payment.request);
    rig.Tap(payment.button);
    rig.Advance(0.5);
    return rig.Sent(payment.request);
  }

  const Payment& payment = GetParam();
  WindowRig rig{{}, /*inhabitants=*/12};
};

TEST_P(Paying, GoesOutOnceAndClaimsNothingUntilItsOwnAnswer) {
  const std::vector<std::string> sent = Pay();
  ASSERT_THAT(sent, SizeIs(1));
  // A player who goes on tapping.
  if (rig.Sees(payment.button) && rig.Enabled(payment.button)) rig.Tap(payment.button);
  // Sent() has been emptied by Pay(), so anything found here would be a second payment.
  EXPECT_THAT(rig.Sent(payment.request), IsEmpty());

  // Goes 0.3 seconds past the wait, 15.3 for the shop and 5.3 for the clan shop, to be clear of
  // the limit itself.
  rig.Advance(payment.answerSeconds + 0.3);
  EXPECT_TRUE(rig.Sees(payment.silence));
  // Giving up must not send the request again: the first one may still be carried out.
  EXPECT_THAT(rig.Sent(payment.request), IsEmpty());

  // The server handles the request at last.
  rig.Mute("");
  // Sends the very bytes that were held back, as if they had only been slow. The answer now
  // reaches a window that has stopped waiting.
  rig.client.session->SendWorld(support::FromHex(sent.front())).Detach();
  // The one packet listed here is the one the test has just sent. Reading it also empties the list
  // for the check below.
  EXPECT_THAT(rig.Sent(payment.request), SizeIs(1));
  rig.Advance(1);
  // The late answer must not set off another payment.
  EXPECT_THAT(rig.Sent(payment.request), IsEmpty());
}

TEST_P(Paying, WaitsNoLongerWhenTheServerRefuses) {
  Pay();
  rig.Receive(packets::ActionFailed());
  // Rows without a refusal text have nothing to look for at this point.
  EXPECT_TRUE(!payment.refusal || rig.Sees(payment.refusal));
  rig.Advance(payment.answerSeconds + 0.3);
  // Where the refusal has ended the wait, the text about silence must not follow it. Where it has
  // not, as in the item shop, that text is due after 10.3 seconds.
  EXPECT_EQ(rig.Sees(payment.silence), !payment.refusal);
}

// The names become part of the test names, so they have to be unique and free of spaces and
// punctuation.
INSTANTIATE_TEST_SUITE_P(, Paying, testing::ValuesIn(Payments),
                         [](const auto& payment) { return std::string(payment.param.name); });

}  // namespace
}  // namespace orvessa
