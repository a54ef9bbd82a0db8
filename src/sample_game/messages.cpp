/*
 * Pairs message ids with a Russian and an English text and a colour, in one constant table that a
 * single function hands out as a span. There is no lookup by id here: a reader walks the rows,
 * which stand in no numeric order, so a binary search over them would miss entries. Plain numbers
 * below 9001 come first, then the constants of namespace message, which begin there. Nothing
 * changes at run time, so threads can read the table together.
 */
#include "sample_game/messages.h"

namespace orvessa::sample {
namespace {

// RRGGBB in the form that SystemMessage::color expects: Gain is red 8e, green d1, blue a5, that is
// 142, 209, 165. Gain marks successes, Find things received, and Refusal what cannot be done, but
// also harm and defeat, as in Suffered and DuelLost.
constexpr std::string_view Gain = "8ed1a5", Find = "f2b867", Refusal = "f59a86";

// Ids must stay unique; the compiler does not report a repeated one. The digit of a placeholder is
// the position of the argument, counted over $c and $s together: Dealt has $c1 and $s2, so the
// name is argument one and the damage argument two. Both languages of a row must use the same
// placeholders. A row without a third value keeps the empty colour. The named ids count up from
// Earned = 9001, so Dealt is 9004; a constant inserted before it would make it 9005, and the
// tables made from this list would have to follow.
constexpr SystemMessage Messages[] = {
    {4, {"Готово.", "Done."}},
    {129, {"Не хватает места.", "There is not enough room."}, Refusal},
    {214, {"Титул выдан.", "Title given."}, Gain},
    {234, {"Такого клана нет.", "There is no such clan."}, Refusal},
    {272, {"Эмблему можно установить с третьего уровня клана.", "A clan can have a crest from level three."}, Refusal},
    {279, {"Не хватает остр.", "Not enough ostra."}, Refusal},
    {351, {"Не хватает вещей.", "You do not have the required items."}, Refusal},
    {145, {"Такого игрока сейчас нет.", "No such player is online."}, Refusal},
    {617, {"$c1 теперь в чёрном списке.", "$c1 is on your block list now."}},
    {618, {"$c1 больше не в чёрном списке.", "$c1 is no longer on your block list."}},
    {378, {"Продано игроку $c1: $s2 × $s3.", "Sold to $c1: $s2 × $s3."}, Gain},
    {559, {"Куплено у игрока $c1: $s2 × $s3.", "Bought from $c1: $s2 × $s3."}, Find},
    {422, {"Превышен допустимый вес.", "That is more than you can carry."}, Refusal},
    {465, {"Клан не состоит в альянсе.", "Your clan is not in an alliance."}},
    {511, {"Приглашение в альянс получает $c1.", "$c1 is invited to the alliance."}},
    {552,
     {"Клан распускается: эмблему менять нельзя.", "The clan is being dissolved: its crest cannot be changed."},
     Refusal},
    {637, {"Клан записан на осаду.", "Your clan is signed up for the siege."}, Gain},
    {794, {"У персонажа нет на это права.", "Your character is not allowed to do that."}, Refusal},
    {899, {"Этот узор нанести нельзя.", "This tattoo cannot be applied."}, Refusal},
    {900, {"Для нового узора нет места.", "There is no room for another tattoo."}, Refusal},
    {961, {"Сообщения не принимаются ни от кого.", "You no longer receive messages."}},
    {962, {"Сообщения снова принимаются.", "You receive messages again."}},
    {1140, {"Открыть дверь?", "Open the door?"}},
    {1141, {"Закрыть дверь?", "Close the door?"}},
    {1368, {"Эти вещи нельзя надеть вместе.", "These items cannot be worn together."}, Refusal},
    {1510, {"$c1 предлагает воскресить персонажа. Вы согласны?", "$c1 offers to revive you. Do you agree?"}},
    {1562, {"Клану «$s1» объявлена война.", "War is declared on the clan $s1."}},
    {1567, {"Война с кланом «$s1» окончена.", "The war with the clan $s1 is over."}},
    {1569, {"С кланом своего альянса воевать нельзя.", "You cannot fight a clan of your own alliance."}, Refusal},
    {1656, {"Обмен состоялся.", "Exchange complete."}, Gain},
    {1945,
     {"Дуэль начнётся через $s1 с. Проиграет тот, у кого останется половина HP.",
      "The duel begins in $s1 s. Whoever is down to half of their HP loses."}},
    {2975, {"Не хватает остр на почтовый сбор.", "Not enough ostra for the postage."}, Refusal},
    {2980, {"Не хватает остр, чтобы оплатить посылку.", "Not enough ostra to pay for the parcel."}, Refusal},
    {3002, {"Получатель не найден.", "Recipient not found."}, Refusal},
    {3214, {"$c1: теперь в контактах.", "$c1 is in your contacts now."}},
    {3217, {"$c1: записать не удалось.", "$c1 could not be added."}, Refusal},
    {1663, {"Эмблема сохранена.", "The crest is saved."}, Gain},
    {1861, {"Эмблема удалена.", "The crest is deleted."}},

    {message::Earned, {"Получено опыта: $s1.", "Experience earned: $s1."}, Gain},
    {message::Obtained, {"Получено: $s1.", "Obtained: $s1."}, Find},
    {message::ObtainedSeveral, {"Получено: $s1 × $s2.", "Obtained: $s1 × $s2."}, Find},
    {message::Dealt, {"$c1 получает $s2 урона.", "$c1 takes $s2 damage."}},
    {message::Suffered, {"$c1 наносит тебе $s2 урона.", "$c1 hits you for $s2 damage."}, Refusal},
    {message::Used, {"Использовано: $s1.", "Used: $s1."}},
    {message::NotEnoughMp, {"Не хватает MP.", "Not enough MP."}, Refusal},
    {message::NotReady, {"$s1: ещё не готово.", "$s1 is not ready yet."}, Refusal},
    {message::TooFar, {"Цель слишком далеко.", "The target is too far away."}, Refusal},
    {message::NoTarget, {"Сначала выбери цель.", "Choose a target first."}, Refusal},
    {message::NotAFoe,
     {"Нападать можно на зверей, а на игроков — в дуэли.", "You can attack beasts, and players in a duel."},
     Refusal},
    {message::OfNoUse, {"$s1: сейчас не пригодится.", "$s1 is of no use right now."}, Refusal},
    {message::LevelGained, {"Новый уровень: $s1.", "New level: $s1."}, Gain},
    {message::Location, {"Твоё место: $s1.", "You are at $s1."}},
    {message::CraftFailed, {"Не вышло: материалы пропали.", "It failed, and the materials are gone."}, Refusal},
    {message::RecipeLearned, {"Новый рецепт в книге: $s1.", "New in your recipe book: $s1."}, Find},
    {message::NotOnline, {"$c1 сейчас не в игре.", "$c1 is not online."}, Refusal},
    {message::DuelWon, {"Дуэль окончена: победа за тобой.", "The duel is over: you have won."}, Gain},
    {message::DuelLost, {"Дуэль окончена: ты уступаешь.", "The duel is over: you have lost."}, Refusal},
    {message::DuelDrawn, {"Дуэль окончена вничью: время вышло.", "The duel is a draw: the time is up."}},
};

}  // namespace

// The span refers to the constant array itself, so it stays valid for the whole run and nothing is
// copied.
std::span<const SystemMessage> SystemMessages() { return Messages; }

}  // namespace orvessa::sample
