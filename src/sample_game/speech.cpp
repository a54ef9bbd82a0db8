/*
 * Translates the game's Russian texts into English through one dictionary, keyed by the complete
 * Russian text. The dictionary is filled on first use from the phrases below and from the tables
 * of characters, destinations and quests, and stays unchanged afterwards. InEnglish looks a text
 * up directly. SaysInEnglish goes the other way: it scans the entries to find out whether an
 * English text carries a phrase known by a piece of its Russian version. Both share the same
 * dictionary, so a text added to one of the tables is known to both.
 */
#include "sample_game/speech.h"

#include <algorithm>
#include <unordered_map>

#include "sample_game/cast.h"
#include "sample_game/journeys.h"

namespace orvessa::sample {
namespace {

// The Russian text is the key, and it has to match what callers pass byte for byte, including
// punctuation, the letter ё and markup such as &lt; in the line about the price. Some entries are
// pieces of one sentence, which is why one starts with a full stop and a space. Others hold a
// whole list, such as the three choices separated by semicolons; asking for one of those choices
// alone doesn't find that entry. Two Russian texts may share an English one, as Торговля and
// Занятие both become Trade.
constexpr Text Phrases[] = {
    {"Покажите товар", "Show me your goods"},
    {"Хочу примерить", "I would like to try something on"},
    {"Оставить вещи на складе", "Leave things in the warehouse"},
    {"Забрать вещи", "Take things back"},
    {"Отправить посылку", "Send a parcel"},
    {"Что у вас на обмен?", "What do you have for exchange?"},
    {"Вплавить камень в вещь", "Set a stone into an item"},
    {"Вынуть камень из вещи", "Take a stone out of an item"},
    {"Покажите рецепты", "Show me the recipes"},
    {"Нанести татуировку", "Have a tattoo drawn"},
    {"Какие узоры на мне?", "Which patterns do I wear?"},
    {"У меня нет красок", "I have no dyes"},
    {"Научите меня", "Teach me"},
    {"Улучшить умение", "Improve a skill"},
    {"Выбрать путь", "Choose a path"},
    {"Мне нужно в дорогу", "I need to travel"},
    {"О делах клана", "About clan affairs"},
    {"О знаке на вашей груди", "About the sign on your chest"},
    {"Чему учатся кланы?", "What do clans learn?"},
    {"Об альянсе", "About the alliance"},
    {"Кому принадлежат замки?", "Who owns the castles?"},
    {"Семена и урожай", "Seeds and harvest"},
    {"Есть работа?", "Is there any work?"},
    {"Мне нужен паром", "I need the ferry"},
    {"Что на доске объявлений?", "What is on the notice board?"},
    {"Записаться в книгу гавани", "Sign the harbour's book"},
    {"Какие бои идут на арене?", "Which fights are on in the arena?"},
    {"Посмотреть со стены", "Watch from the wall"},
    {"О питомцах", "About pets"},
    {"О ездовых зверях", "About mounts"},
    {"Нужны снасти", "I need fishing gear"},
    {"Что нового в Дунмаре?", "What is new in Dunmar?"},
    {"Назад", "Back"},
    {"К доске", "To the board"},
    {"Заходи, пока светло. Всё с последней шхуны, ещё пахнет морем.",
     "Come in while there is light. It is all from the last schooner, and still smells of the sea."},
    {"Шхуна опоздала на два дня, и хлеб подорожал. Говорят, виноват туман.",
     "The schooner was two days late, and bread costs more. They blame the fog."},
    {"У меня ничего не пропадает. Ну, кроме ключа, да и тот нашёлся.",
     "Nothing gets lost with me. Well, a key did, and even that turned up."},
    {"Кто-то третью ночь скребётся в дальнем углу склада. Надеюсь, крабы.",
     "Something has been scratching in the far corner for three nights. Crabs, I hope."},
    {"Шкуры, панцири, перья: всё на что-нибудь да годится.",
     "Pelts, shells, feathers: everything is good for something."},
    {"За жемчуг теперь дают вдвое. Только не спрашивай, кто.",
     "Pearls fetch twice as much now. Just don't ask who pays."},
    {"Говори громче, горн шумит.", "Speak up, the forge is loud."},
    {"Руду с перевала возят всё реже. Дорогу замело раньше срока.",
     "Less and less ore comes from the pass. The road was snowed in early."},
    {"Узор на коже меняет того, кто его носит. Одно прибавит, другое отнимет.",
     "A pattern on the skin changes whoever wears it. It adds one thing and takes another."},
    {"Три узора на человека, не больше. Четвёртый однажды пробовали: не спрашивай.",
     "Three patterns for each of us, no more. A fourth was tried once: don't ask."},
    {"Учиться никогда не поздно. Но лучше до встречи с волком, а не после.",
     "It is never too late to learn. But better before you meet the wolf than after."},
    {"В лесу видели белого волка. В одиночку к нему не ходи.",
     "A white wolf was seen in the wood. Don't go to him alone."},
    {"Все дороги начинаются на этой площади.", "All roads begin on this square."},
    {"На острове по ночам горит огонь, хотя там никто не живёт.",
     "A fire burns on the isle at night, though nobody lives there."},
    {"Я веду книгу гавани: кто прибыл, кто с кем в союзе и кто кому должен.",
     "I keep the harbour's book: who came, who is allied with whom, and who owes what."},
    {"Фонарщики набирают людей. Шепни Торвину слово «клан».",
     "The Lamplighters are looking for people. Whisper “clan” to Торвин."},
    {"Поля не ждут. Что посеешь весной, тем заплатишь осенью.",
     "The fields don't wait. What you sow in spring pays your debts in autumn."},
    {"Кабаны опять разрыли льняное поле.", "Boars have dug up the flax field again."},
    {"Туман пришёл раньше срока, и маяк на мысу не горит вторую ночь.",
     "The fog came early, and the lighthouse on the cape has been dark for two nights."},
    {"Вчера шхуна едва разминулась с камнями. Масло есть, а нести некому: тропу заняли волки.",
     "A schooner only just missed the rocks yesterday. There is oil, but nobody to carry it: wolves hold the path."},
    {"На арене все равны, пока не ударят в гонг.", "In the arena all are equal, until the gong sounds."},
    {"Эйра выиграла три боя подряд и не получила ни царапины.",
     "Эйра has won three fights in a row without a scratch."},
    {"Тише, волчонок только уснул.", "Hush, the wolf cub has just fallen asleep."},
    {"Чайка приручается за неделю, если делиться с ней селёдкой.",
     "A gull is tame within a week, if you share your herring."},
    {"В городе спокойно. За воротами смотри в оба.", "The town is quiet. Keep your eyes open beyond the gate."},
    {"Волки подходят всё ближе к стенам. Держись дороги.", "The wolves come closer to the walls. Keep to the road."},
    {"Доска объявлений", "Notice board"},
    {"Паром ходит", "The ferry sails"},
    {"каждый час", "every hour"},
    {"если нет тумана", "unless there is fog"},
    {". Груз тяжелее", ". A load above"},
    {"сорока мер", "forty measures"},
    {"оплачивается отдельно:", "is paid for separately:"},
    {"12 &lt; цена &lt; 40", "12 &lt; price &lt; 40"},
    {"по уговору", "as agreed"},
    {"Рейс", "Trip"},
    {"В пути", "Takes"},
    {"Цена", "Price"},
    {"Остров", "The isle"},
    {"2 мин", "2 min"},
    {"Маяк", "Lighthouse"},
    {"закрыт", "closed"},
    {"Найдена жемчужина.", "A pearl was found."},
    {"Хозяина просят зайти к Тильде.", "Its owner may call on Tilda."},
    {"Оставить своё объявление", "Leave a notice of your own"},
    {"Куплю;Продам;Ищу", "Buying;Selling;Looking for"},
    {"верёвку", "a rope"},
    {"Повесить", "Pin it up"},
    {"Срывать объявления запрещено.", "Do not tear down notices."},
    {"Я возьмусь", "I will do it"},
    {"Дело сделано", "It is done"},
    {"Пока справляюсь сам. Загляни позже.", "I can manage for now. Look in later."},
    {"Есть одно дело. Возьмёшься?", "There is something to do. Will you take it on?"},
    {"Вот и славно. Всё записано в журнале, цель отмечена на карте.",
     "Good. It is all in your journal, and the goal is marked on the map."},
    {"Спасибо. Держи, как договаривались.", "Thank you. Here you are, as agreed."},
    {"Закрой глаза и думай о дороге. Остальное сделаю я.",
     "Close your eyes and think of the road. I will do the rest."},
    {"Дороги перед тобой. Простимся, и выбирай.", "The roads lie before you. Say goodbye, and choose."},
    {"Твой путь уже выбран до конца.", "Your path is already chosen to its end."},
    {"Об этом я говорю только с главой клана.", "I discuss that with clan leaders only."},
    {"Семена всходят у тех, кто приходит вовремя.", "Seeds come up for those who are on time."},
    {"Купить семена", "Buy seeds"},
    {"Сдать урожай", "Hand in the harvest"},
    {"Семена этого периода", "Seeds of this period"},
    {"Закупка этого периода", "Crops bought in this period"},
    {"Справочник", "Reference"},
    {"Таблица семян", "Table of seeds"},
    {"Таблица закупки", "Table of crops"},
    {"Я ношу знак того дома, чей логотип у меня последним.",
     "I wear the sign of the house that gave me its emblem last."},
    {"Вот наш", "Here is ours"},
    {"Городской экран. Сегодня показывают гавань.", "The town's screen. Today it shows the harbour."},
    {"Включить", "Switch on"},
    {"Выключить", "Switch off"},
    {"Нужны удочка в руке и наживка в сумке", "You need a rod in your hand and bait in your bag"},
    {"Корту на причале нужен помощник", "Kort on the quay needs a hand"},
    {"остр", "ostra"},
    {"Осталось рассказать", "Now report to"},
    {"Вечер добрый! Паром сегодня будет?", "Good evening! Is there a ferry today?"},
    {"Говорят, у маяка опять видели волков.", "They say wolves were seen at the lighthouse again."},
    {"Куплю верёвку и фонарь, недорого.", "Buying a rope and a lantern, cheap."},
    {"К ночи будет туман, держитесь ближе к огням.", "There will be fog tonight, stay near the lights."},
    {"Кто со мной на крабов?", "Who comes hunting crabs with me?"},
    {"Новичкам: у Корта на причале есть работа, это вниз по улице к кораблям. Волки — за западными воротами.",
     "New here? Kort on the quay has work: down the street, towards the ships. The wolves are beyond the west gate."},
    {"Кому нужна группа или клан, шепните мне: «группа» или «клан».",
     "Looking for a party or a clan? Whisper “party” or “clan” to me."},
    {"Куплю волчьи шкуры, десять штук.", "Buying ten wolf pelts."},
    {"На перевале опять снег. Берите плащи.", "Snow on the pass again. Take your cloaks."},
    {"Продам жемчуг, недорого.", "Selling pearls, cheap."},
    {"Иду за тобой.", "Right behind you."},
    {"Слышим тебя. Вечером сбор у маяка.", "We hear you. We meet at the lighthouse tonight."},
    {"Лови приглашение.", "Here is your invitation."},
    {"Привет. Нужна группа или клан? Только скажи.", "Hello. Do you need a party or a clan? Just say so."},
    {"Рад весточке. Увидимся у маяка.", "Good to hear from you. See you at the lighthouse."},
    {"Книга гавани", "The harbour's book"},
    {"Моя запись", "My entry"},
    {"Гости", "Guests"},
    {"Каждый, кто остаётся в Дунмаре на ночь, оставляет здесь запись.",
     "Whoever stays in Dunmar for the night signs here."},
    {"Имя", "Name"},
    {"Запись", "Entry"},
    {"не сделана", "not made"},
    {"Прозвище", "Nickname"},
    {"Как тебя называть", "What to call you"},
    {"Записать", "Sign"},
    {"Вычеркнуть", "Strike out"},
    {"Вычеркнуть запись из книги?", "Strike your entry out of the book?"},
    {"Запись вычеркнута.", "The entry is struck out."},
    {"Без прозвища в книгу не записывают.", "Nobody is entered without a nickname."},
    {"Пребывание", "Your stay"},
    {"Цель приезда", "Why you came"},
    {"Торговля", "Trade"},
    {"Охота", "Hunting"},
    {"Отдых", "Rest"},
    {"Ночлег", "Lodging"},
    {"Постоялый двор", "The inn"},
    {"Своя лодка", "My own boat"},
    {"Под открытым небом", "Under the open sky"},
    {"Срок", "For"},
    {"дн.", "days"},
    {"Фонари", "Lanterns"},
    {"Сколько зажигать у твоей двери", "How many to light at your door"},
    {"Принимать письма", "Accept letters"},
    {"Их оставят у Гордея", "They are left with Gordey"},
    {"Будить к парому", "Wake me for the ferry"},
    {"Закрыть книгу", "Close the book"},
    {"Гость", "Guest"},
    {"Занятие", "Trade"},
    {"Дней", "Days"},
    {"стражник", "guard"},
    {"охотница", "huntress"},
    {"рудокоп", "miner"},
    {"книжница", "scholar"},
    {"рыбак", "fisherman"},
    {"Хлеб для гостя", "Bread for a guest"},
    {"Один каравай раз в десять минут", "One loaf every ten minutes"},
    {"Взять", "Take"},
    {"Следующий каравай", "The next loaf"},
    {"готов", "ready"},
    {"Кто в городе", "Who is in town"},
    {"Нажми на гостя, чтобы оставить ему записку.", "Tap a guest to leave him a note."},
};

using Dictionary = std::unordered_map<std::string_view, std::string_view>;

// Returns the one dictionary that both public functions read. Building it on the first call, and
// not in a global variable, means that it doesn't depend on the order in which globals of other
// source files are initialised.
const Dictionary& All() {
  // The language makes sure that a local static is initialised once, even if several threads
  // arrive together; later calls find a constant map and need no lock. The functions called while
  // it is being filled must not ask for a translation themselves, since entering this
  // initialisation again from within is undefined behaviour.
  static const Dictionary all = [] {
    // Stays a plain local until it is complete, because the static it becomes is const and can't
    // be added to.
    Dictionary read;
    // Stores views and no characters, so the texts behind them must live as long as the program. A
    // key that is already present keeps its first translation, because emplace doesn't overwrite.
    // The order of the loops below therefore sets the priority: phrases, characters, destinations,
    // quests.
    const auto add = [&](const Text& text) { read.emplace(text.ru, text.en); };
    // These go first and so win over the other tables. If a destination were also called Маяк, its
    // name would still be translated as Lighthouse, as it is here.
    for (const Text& phrase : Phrases) add(phrase);
    // The comma joins both calls into one statement, so that the loop covers the title as well
    // without braces. A semicolon in its place would leave the second call outside the loop.
    for (const NpcTemplate& npc : NpcTemplates()) add(npc.name), add(npc.title);
    // Takes the names of the places only; a text that belongs to the group itself would have to be
    // added here to be translated.
    for (const DestinationGroup& group : DestinationGroups())
      for (const Destination& place : group.places) add(place.name);
    // Quests come last and have texts on two levels, those of the quest and those of its stages. A
    // new text member in either struct stays untranslated until it is added in this loop.
    for (const Quest& quest : TownQuests()) {
      add(quest.title), add(quest.intro);
      // The target of a stage is a text of its own, looked up separately from the description.
      // When it repeats a name that was added above, the earlier translation stays.
      for (const QuestStage& stage : quest.stages) add(stage.description), add(stage.target);
    }
    // An empty title or target in the tables would leave an entry with an empty key. It goes out
    // here, after the last loop, so that no table can bring it back. If there is none, erase does
    // nothing.
    read.erase("");
    // Moving the map out of the lambda leaves the views valid, since they point to the texts of
    // the tables and not into the map.
    return read;
  }();
  return all;
}

}  // namespace

// A single hash lookup, with no trimming and no change of case. Назад gives Back, while the same
// word with a space after it gives an empty view.
std::string_view InEnglish(std::string_view russian) {
  const auto found = All().find(russian);
  // The second call of All returns the same map as the first, which is what makes the comparison
  // with its end valid. A missing text yields an empty view and not the Russian one, so a caller
  // that wants to fall back has to check for that.
  return found == All().end() ? std::string_view() : found->second;
}

// Useful when only a part of the Russian text is known. The piece недорого occurs in two of the
// phrases above, and a text that contains the full English version of either, such as “Selling
// pearls, cheap.”, gives true.
bool SaysInEnglish(std::string_view text, std::string_view russianPiece) {
  // Goes through the entries one by one until the first match, so it costs much more than
  // InEnglish. The map has no fixed order, which doesn't matter here, as only a yes or no comes
  // out.
  return std::ranges::any_of(All(), [&](const auto& phrase) {
    // The English phrase must occur in `text` as a whole, with the same capitals: “cheap” alone
    // isn't enough for the example above. Short phrases match inside longer ones: for the piece
    // Взять the entry is Take, so “Take things back” gives true. An empty piece occurs in every
    // entry and turns the question into whether any known English phrase is present.
    return phrase.first.find(russianPiece) != text.npos && text.find(phrase.second) != text.npos;
  });
}

}  // namespace orvessa::sample
