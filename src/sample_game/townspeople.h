/*
 * Holds the people of the town in one constant table and finds one of them by English name while
 * the program is being compiled. An entry joins a townsman's identity, body, place, trades and
 * lines in both languages. TownsmanNamed walks the table and returns a reference into it, so its
 * callers read the same entry as code that loops over the table. Nothing here changes at run time,
 * so there is no order of calls to keep.
 */
#pragma once

#include <stdexcept>

#include "sample_game/cast.h"
#include "sample_game/places.h"

namespace orvessa::sample {

// Somebody who lives in town and always stands at the same place.
struct Townsman {
  // The table names its fields with designated initializers, which must follow the order of
  // declaration, so moving a field here means reordering the entries as well. In the table the ids
  // run from 61001 to 61012 without a gap or a repeat.
  int id;  // of his NPC template
  // TownsmanNamed compares name.en letter for letter, so after a new spelling the calls with the
  // old one no longer compile. Text only points at its characters; here they are string literals,
  // which live as long as the program.
  Text name, title;
  Race race;
  Sex sex;
  // Left out where it is false. Olm and Ulyana, both human, are the two who set it.
  bool mystic = false;  // selects the second body of his race, if it has one
  // A point and then the facing in degrees, as a number such as 215 or a named direction such as
  // South. The quay lies 210 below the square, so a move between the two needs the other z as
  // well: Gordey, Kort and Mila stand at -3680, the others at -3470.
  Spot place;           // on the square with z -3470, on the quay with -3680
  // Trades are joined with |, as in Shop | TryOn for Ivona, and one person may hold several: Olm
  // has four. The default 0 means no trade, though everybody in the table has at least one. Tilda,
  // Olm and Kort all hold Quests, so a trade does not lead back to a single person.
  unsigned trades = 0;  // a combination of Trade
  // Has no default of its own, so an entry that left it out would still compile and hold two empty
  // views.
  Text greeting;
  Text news;  // the answer to "What is new in Dunmar?"
};

// Everybody in town. Their looks are in tools/cast/townspeople.cpp, by their English names; the rest of the sample game
// follows from this table.
inline constexpr Townsman Townspeople[] = {
    {.id = 61001,
     .name = {"Ивона", "Ivona"},
     .title = {"Торговка", "Trader"},
     .race = Race::Human,
     .sex = Sex::Female,
     .place = {{82672, 148400, -3470}, 215},  // beside the stall at the mouth of the harbour street
     .trades = Shop | TryOn,
     .greeting = {"Заходи, пока светло. Всё с последней шхуны, ещё пахнет морем.",
                  "Come in while there is light. It is all from the last schooner, and still smells of the sea."},
     .news = {"Шхуна опоздала на два дня, и хлеб подорожал. Говорят, виноват туман.",
              "The schooner was two days late, and bread costs more. They blame the fog."}},
    {.id = 61002,
     .name = {"Гордей", "Gordey"},
     .title = {"Хранитель склада", "Warehouse Keeper"},
     .race = Race::Dwarf,
     .sex = Sex::Male,
     .place = {{83120, 149810, -3680}, South},  // before the warehouse
     .trades = Warehouse | Freight,
     .greeting = {"У меня ничего не пропадает. Ну, кроме ключа, да и тот нашёлся.",
                  "Nothing gets lost here. Well, one key did, and even that turned up."},
     .news = {"Кто-то третью ночь скребётся в дальнем углу склада. Надеюсь, крабы.",
              "Something has been scratching in the far corner for three nights. Crabs, I hope."}},
    {.id = 61003,
     .name = {"Тильда", "Tilda"},
     .title = {"Меняла", "Barterer"},
     .race = Race::Dwarf,
     .sex = Sex::Female,
     .place = {{82880, 148120, -3470}, West},
     .trades = Multisell | Quests,
     .greeting = {"Шкуры, панцири, перья: всё на что-нибудь да годится.",
                  "Pelts, shells, feathers: everything is good for something."},
     .news = {"За жемчуг теперь дают вдвое. Только не спрашивай, кто.",
              "Pearls fetch twice as much now. Just don't ask who pays."}},
    {.id = 61004,
     .name = {"Брам", "Bram"},
     .title = {"Кузнец", "Smith"},
     .race = Race::Orc,
     .sex = Sex::Male,
     .place = {{82220, 147640, -3470}, East},
     .trades = Augmentation | Recipes,
     .greeting = {"Говори громче, горн шумит.", "Speak up, the forge is loud."},
     .news = {"Руду с перевала возят всё реже. Дорогу замело раньше срока.",
              "Less and less ore comes from the pass. The road was snowed in early."}},
    {.id = 61005,
     .name = {"Сойка", "Soyka"},
     .title = {"Мастер узоров", "Tattooist"},
     .race = Race::DarkElf,
     .sex = Sex::Female,
     .place = {{82890, 147760, -3470}, West},
     .trades = Henna,
     .greeting = {"Узор на коже меняет того, кто его носит. Одно прибавит, другое отнимет.",
                  "A pattern on the skin changes whoever wears it. It adds one thing and takes another."},
     .news = {"Три узора на человека, не больше. Четвёртый однажды пробовали: не спрашивай.",
              "Three patterns for each of us, no more. A fourth was tried once: don't ask."}},
    {.id = 61006,
     .name = {"Ольм", "Olm"},
     .title = {"Наставник", "Mentor"},
     .race = Race::Human,
     .sex = Sex::Male,
     .mystic = true,
     .place = {{82400, 147560, -3470}, South},
     .trades = SkillLearning | SkillEnchant | ClassTree | Quests,
     .greeting = {"Учиться никогда не поздно. Но лучше до встречи с волком, а не после.",
                  "It is never too late to learn. But better before you meet the wolf than after."},
     .news = {"На острове видели белого волка. Без зелий к нему не ходи.",
              "A white wolf was seen on the isle. Don't go to him without potions."}},
    {.id = 61007,
     .name = {"Веста", "Vesta"},
     .title = {"Хранительница путей", "Keeper of the Ways"},
     .race = Race::Elf,
     .sex = Sex::Female,
     .place = {{82430, 148370, -3470}, 320},
     .trades = Teleports,
     .greeting = {"Все дороги начинаются на этой площади.", "All roads begin in this square."},
     .news = {"В Сером лесу по ночам горит огонь, хотя там никто не живёт.",
              "A fire burns in the Grey Wood at night, though nobody lives there."}},
    {.id = 61008,
     .name = {"Радан", "Radan"},
     .title = {"Мастер гильдии", "Guild Master"},
     .race = Race::Human,
     .sex = Sex::Male,
     .place = {{82720, 147680, -3470}, South},  // far enough from the screen that nobody talks to him from behind it
     .trades = ClanAffairs | Alliance | Residences,
     .greeting = {"Я веду книгу гавани: кто прибыл, кто с кем в союзе и кто кому должен.",
                  "I keep the harbour's book: who came, who is allied with whom, and who owes what."},
     .news = {"Фонарщики набирают людей. Шепни Торвину слово «клан».",
              "The Lamplighters are looking for people. Whisper “clan” to Torvin."}},
    {.id = 61009,
     .name = {"Ульяна", "Ulyana"},
     .title = {"Управляющая", "Steward"},
     .race = Race::Human,
     .sex = Sex::Female,
     .mystic = true,
     .place = {{82220, 148170, -3470}, East},
     .trades = Manor,
     .greeting = {"Поля не ждут. Что посеешь весной, тем заплатишь осенью.",
                  "The fields don't wait. What you sow in spring pays your debts in autumn."},
     .news = {"Кабаны опять разрыли льняное поле.", "Boars have dug up the flax field again."}},
    {.id = 61010,
     .name = {"Корт", "Kort"},
     .title = {"Паромщик", "Ferryman"},
     .race = Race::Human,
     .sex = Sex::Male,
     .place = {{82660, 149950, -3680}, North},  // where the pier begins
     .trades = Quests | Ferry,
     .greeting = {"Туман пришёл раньше срока. Без маяка в такую ночь не причалить.",
                  "The fog came early. On such a night nobody finds the pier without the lighthouse."},
     .news = {"Вчера шхуна едва разминулась с камнями. Масло есть, а везти некому: дорогу заняли волки.",
              "A schooner only just missed the rocks yesterday. There is oil, but nobody to bring it: wolves hold the "
              "road."}},
    {.id = 61011,
     .name = {"Ярек", "Yarek"},
     .title = {"Распорядитель Олимпиады", "Olympiad Manager"},
     .race = Race::DarkElf,
     .sex = Sex::Male,
     .place = {{80680, 147930, -3470}, South},  // inside the gate
     .trades = Olympiad | Observation,
     .greeting = {"На арене все равны, пока не ударят в гонг.", "In the arena all are equal, until the gong sounds."},
     .news = {"Эйра выиграла три боя подряд и не получила ни царапины.",
              "Eira has won three fights in a row without a scratch."}},
    {.id = 61012,
     .name = {"Мила", "Mila"},
     .title = {"Звероводка", "Animal Keeper"},
     .race = Race::Human,
     .sex = Sex::Female,
     .place = {{82140, 149930, -3680}, North},
     .trades = Pets | Mounts,
     .greeting = {"Тише, волчонок только уснул.", "Hush, the wolf cub has just fallen asleep."},
     .news = {"Чайка приручается за неделю, если делиться с ней селёдкой.",
              "A gull is tame within a week, if you share your herring."}},
};

// Returns the townsman of that English name. A name that nobody has does not compile.
consteval const Townsman& TownsmanNamed(std::string_view name) {
  // Goes through the entries in order and stops at the first match: for "Kort" it passes nine of
  // them and returns the tenth, id 61010. The loop variable has to be a reference, because the
  // function returns one: a copy would be gone when the function ends, while the table outlasts
  // the call.
  for (const Townsman& townsman : Townspeople) {
    // The comparison is exact, so "kort" or a trailing space finds nobody, and the Russian name is
    // not looked at.
    if (townsman.name.en == name) return townsman;
  }
  // Constant evaluation may not reach a throw, so a name that gets here becomes a compile error at
  // the place of the call. A consteval function has no run-time calls, so there is no exception
  // for a caller to handle.
  throw std::invalid_argument("Nobody in town has that name");
}

}  // namespace orvessa::sample
