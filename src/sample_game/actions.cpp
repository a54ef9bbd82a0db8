/*
 * Holds the fixed table of a player's basic actions and hands it out as a read-only span. A row
 * ties an id to a category, the symbol of its icon and its texts in Russian and English. What an
 * action does is not decided here, apart from the skill that a row may name. The table is a
 * compile-time constant, so it needs no set-up and does not change while the program runs. Code
 * that wants one action has to search the span for its id, because the position of a row does not
 * give the id.
 */
#include "sample_game/actions.h"

#include "sample_game/skills.h"

namespace orvessa::sample {
namespace {

// Rows are filled by position in the order of BasicAction's fields, so a field added in the middle
// of the struct would shift the values. The last two may be left out and are then 0 and false; a
// row that sets automatic must write the skill first, as Attack does with 0, true. Only Bite names
// a skill. Ids are neither sorted nor free of gaps: 61 stands before 37, and index 7 holds id 10.
// Each id occurs once, which a new row has to keep. Categories stand together, except that Bite, a
// pet action, follows the summon rows.
constexpr BasicAction Actions[] = {
    {0, "basic", "seat", {"Сесть или встать", "Sit or stand"}, {"Сидя силы возвращаются быстрее.", "You recover faster while you sit."}},
    {1, "basic", "boot", {"Шаг или бег", "Walk or run"}, {"Меняет шаг на бег и обратно.", "Switches between walking and running."}},
    {2, "basic", "sword", {"Атака", "Attack"}, {"Атаковать выбранную цель.", "Attack your target."}, 0, true},
    {3, "basic", "exchange", {"Обмен", "Trade"}, {"Предложить обмен выбранному игроку.", "Offer a trade to the chosen player."}},
    {4, "basic", "target", {"Следующая цель", "Next target"}, {"Выбрать ближайшего врага.", "Choose the nearest enemy."}},
    {5, "basic", "hand", {"Подобрать", "Pick up"}, {"Поднять то, что лежит рядом.", "Pick up what lies nearby."}, 0, true},
    {6, "basic", "assist", {"Помочь", "Assist"}, {"Выбрать цель своей цели.", "Choose the target of your target."}},
    {10, "basic", "stall", {"Лавка: продажа", "Store: sell"}, {"Разложить свои товары.", "Lay out your goods."}},
    {28, "basic", "purse", {"Лавка: скупка", "Store: buy"}, {"Объявить, что покупаешь.", "Announce what you are buying."}},
    {61, "basic", "box", {"Лавка: всё разом", "Store: package"}, {"Продать всё одной покупкой.", "Sell everything in one purchase."}},
    {37, "basic", "hammer", {"Мастерская", "Workshop"}, {"Делать вещи на заказ.", "Craft items to order."}},
    {38, "basic", "horseshoe", {"Верхом или пешком", "Mount or dismount"}, {"Сесть на питомца или спешиться.", "Mount your pet, or get off."}},
    {7, "party", "invite", {"Пригласить", "Invite"}, {"Позвать выбранного игрока в группу.", "Invite the chosen player to your party."}},
    {8, "party", "exit", {"Покинуть группу", "Leave the party"}, {"Дальше идти одному.", "Go on alone."}},
    {9, "party", "dismiss", {"Исключить", "Dismiss"}, {"Исключить выбранного игрока из группы.", "Dismiss the chosen player from the party."}},
    {11, "party", "search", {"Поиск группы", "Find a party"}, {"Посмотреть, кто ищет попутчиков.", "See who is looking for company."}},
    {58, "party", "swords", {"Дуэль", "Duel"}, {"Вызвать выбранного игрока.", "Challenge the chosen player."}},
    {59, "party", "flag", {"Сдаться", "Surrender"}, {"Закончить дуэль поражением.", "End the duel and lose it."}},
    {60, "party", "people", {"Дуэль групп", "Party duel"}, {"Вызвать группу выбранного игрока.", "Challenge the party of the chosen player."}},
    {12, "social", "hand", {"Приветствие", "Greeting"}, {"Помахать рукой.", "Wave your hand."}},
    {13, "social", "cup", {"Победа", "Victory"}, {"Отпраздновать успех.", "Celebrate."}},
    {14, "social", "flag", {"Вперёд", "Advance"}, {"Позвать за собой.", "Call the others on."}},
    {24, "social", "check", {"Да", "Yes"}, {"Согласиться.", "Agree."}},
    {25, "social", "close", {"Нет", "No"}, {"Не согласиться.", "Disagree."}},
    {26, "social", "bow", {"Поклон", "Bow"}, {"Выказать уважение.", "Show respect."}},
    {29, "social", "question", {"Не знаю", "No idea"}, {"Развести руками.", "Shrug."}},
    {30, "social", "hourglass", {"Ожидание", "Waiting"}, {"Показать, что пора бы.", "Show that it is about time."}},
    {31, "social", "laugh", {"Смех", "Laugh"}, {"Рассмеяться.", "Laugh out loud."}},
    {33, "social", "stars", {"Аплодисменты", "Applause"}, {"Похлопать.", "Clap your hands."}},
    {34, "social", "note", {"Танец", "Dance"}, {"Пуститься в пляс.", "Break into a dance."}},
    {35, "social", "sad", {"Печаль", "Sorrow"}, {"Повесить голову.", "Hang your head."}},
    {62, "social", "heart", {"Очарование", "Charm"}, {"Постараться понравиться.", "Try to please."}},
    {66, "social", "smile", {"Смущение", "Shyness"}, {"Отвести глаза.", "Look away."}},
    {87, "social", "ring", {"Предложение", "Proposal"}, {"Встать на одно колено.", "Go down on one knee."}},
    {88, "social", "fangs", {"Вызов", "Taunt"}, {"Подразнить соперника.", "Tease a rival."}},
    {89, "social", "star", {"Красота", "Beauty"}, {"Покрасоваться.", "Strike a pose."}},
    {21, "pet", "paw", {"За мной", "Follow"}, {"Питомец идёт следом или ждёт.", "Your pet follows you, or waits."}},
    {16, "pet", "slash", {"Питомец: атака", "Pet: attack"}, {"Натравить питомца на цель.", "Set your pet on the target."}},
    {17, "pet", "stop", {"Питомец: стоять", "Pet: stop"}, {"Отменить приказ.", "Take the order back."}},
    {54, "pet", "target", {"Питомец: к цели", "Pet: go to target"}, {"Питомец бежит к твоей цели.", "Your pet runs to your target."}},
    {19, "pet", "turn", {"Отозвать питомца", "Call your pet back"}, {"Питомец уходит отдыхать.", "Your pet goes to rest."}},
    {22, "summon", "slash", {"Слуга: атака", "Servitor: attack"}, {"Натравить слугу на цель.", "Set your servitor on the target."}},
    {23, "summon", "stop", {"Слуга: стоять", "Servitor: stop"}, {"Отменить приказ.", "Take the order back."}},
    {52, "summon", "turn", {"Отпустить слугу", "Release your servitor"}, {"Слуга исчезает.", "Your servitor vanishes."}},
    {1003, "pet", "fangs", {"Укус", "Bite"}, {"Питомец впивается в цель.", "Your pet sinks its teeth into the target."}, skill::Bite, true},
};

}  // namespace

// The span points at the table itself, so nothing is copied and it stays valid for the whole run,
// as do the views of string literals in its rows. The order is that of the table. A caller that
// shows the actions in groups has to collect them by category, since the pet rows are not all
// adjacent.
std::span<const BasicAction> BasicActions() { return Actions; }

}  // namespace orvessa::sample
