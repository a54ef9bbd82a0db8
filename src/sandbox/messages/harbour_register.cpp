/*
 * Runs a guest book as a server-driven form. Each command from the form changes the player's
 * Entry, and then the complete form is built again from that entry and sent with a higher
 * revision. Only "done" closes the form instead. The entry is thus the single source of what the
 * player sees, and the node builders merely read it.
 */
#include <algorithm>

#include "runtime/text_numbers.h"
#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/form_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {
namespace {

using enum TavrinNodeKind;

constexpr const char* FormId = "register";
constexpr int MostLanterns = 5, MostDays = 30, BreadSeconds = 600, GuestsOnAPage = 3;

// The days are text because they go into a table cell unchanged.
struct Guest {
  const char *name, *trade, *days;
};
constexpr Guest Guests[] = {{"Торвин", "стражник", "212"},
                            {"Эйра", "охотница", "47"},
                            {"Бруно", "рудокоп", "9"},
                            {"Лада", "книжница", "31"},
                            {"Хальд", "рыбак", "365"}};
// Rounds up, so that a partly filled last page counts: (5 + 3 - 1) / 3 = 2 pages.
constexpr int GuestPages = (int(std::size(Guests)) + GuestsOnAPage - 1) / GuestsOnAPage;

// The values that a player has entered.
struct Entry {
  // These are the values of a player who has not answered yet, and "erase" returns to them. The
  // page counts from 1.
  std::string tab = "entry", purpose = "trade", lodging = "inn", nickname, status;
  bool letters = true, ferry = false, failed = false;
  int lanterns = 1, days = 7, page = 1, revision = 0;
  // World time from which the next loaf may be taken.
  double breadAt = 0;
};

// A form with every kind of node. Its commands are "register WHAT VALUE".
class HarbourRegister final : public Feature {
 public:
  explicit HarbourRegister(World& world) : Feature(world) {
    world.OnBypass("register", [this](const Command& c) { Answer(c); });
  }

 private:
  // A command with an unknown first word changes no answer but still sends the form again.
  void Answer(const Command& c) {
    // The first command of a player creates the entry with its defaults.
    Entry& entry = entries[c.player.Id()];
    const std::string_view what = c.Word(0, "");
    // The status belongs to the latest command only, so the previous one is cleared before the new
    // one is applied.
    entry.status.clear();
    entry.failed = false;
    // Returns before the revision goes up. The entry is kept for the next visit.
    if (what == "done") return c.player.Tell(packets::ServerFormClosed(FormId));
    // Stored as it comes: whatever is not "guests" shows the player's own entry.
    if (what == "tab") entry.tab = c.Word(1);
    if (what == "letters") entry.letters = c.Number(1) != 0;
    if (what == "ferry") entry.ferry = c.Number(1) != 0;
    if (what == "purpose") entry.purpose = c.Word(1);
    if (what == "lodging") entry.lodging = c.Word(1);
    // The numbers are limited here, whatever the form sends. With five lanterns the plus button
    // asks for 6 and the entry stays at 5.
    if (what == "lanterns") entry.lanterns = std::clamp(c.Number(1), 0, MostLanterns);
    if (what == "days") entry.days = std::clamp(c.Number(1), 1, MostDays);
    if (what == "page") entry.page = std::clamp(c.Number(1), 1, GuestPages);
    if (what == "guest") entry.status = packets::Spoken("{0}: записку передадут вечером.", packets::Spoken(c.Rest(1)));
    // The new value is complete before it is assigned, so it can still read the old entry. The
    // revision must go on rising, and keeping breadAt means that erasing the entry does not bring
    // a loaf sooner.
    if (what == "erase") entry = {.status = "Запись вычеркнута.", .revision = entry.revision, .breadAt = entry.breadAt};
    if (what == "sign") Sign(entry, c.Rest(1));
    if (what == "bread") GiveBread(c.player, entry);

    // Only the bare command "register" opens the form, while the others update it. The scroll
    // position is reset just for a change of tab.
    TavrinForm form{.opens = what.empty(),
                    .resetScroll = what == "tab",
                    .id = FormId,
                    .revision = ++entry.revision,
                    .title = "Книга гавани"};
    // The failed flag counts only together with a text.
    form.statusKind = entry.status.empty() ? TavrinStatus::None
                      : entry.failed       ? TavrinStatus::Error
                                           : TavrinStatus::Info;
    form.statusText = entry.status;
    form.tabs = {{"entry", "Моя запись", "register tab entry"}, {"guests", "Гости", "register tab guests"}};
    form.activeTab = entry.tab;
    form.nodes = entry.tab == "guests" ? GuestNodes(entry) : EntryNodes(c.player, entry);
    c.player.Tell(packets::ServerForm(form));
  }

  // An empty nickname sets the error and leaves the earlier nickname in place. The status is
  // composed before the move, which empties the argument.
  static void Sign(Entry& entry, std::string nickname) {
    entry.failed = nickname.empty();
    entry.status = entry.failed ? "Без прозвища в книгу не записывают." : packets::Spoken("Записано: {0}.", nickname);
    if (!entry.failed) entry.nickname = std::move(nickname);
  }

  // Too early a request is passed over without a status, but Answer still sends the form. A loaf
  // taken at second 100 makes the next one possible from second 700.
  void GiveBread(Actor& player, Entry& entry) {
    if (world.Now() < entry.breadAt) return;
    entry.breadAt = world.Now() + BreadSeconds;
    world.Get<Bag>().Give(player, sample::item::Bread);
  }

  // The variable of the input node must match $nickname in the sign command. The lantern buttons
  // carry the finished number instead of a step: with no lanterns the minus button sends -1, which
  // Answer raises to 0.
  static std::vector<TavrinNode> EntryNodes(const Actor& player, const Entry& entry) {
    return {
        {.kind = Text, .text = "Каждый, кто остаётся в Дунмаре на ночь, оставляет здесь запись."},
        {.kind = KeyValue, .label = "Имя", .text = player.body.name},
        {.kind = KeyValue,
         .label = "Запись",
         .text = entry.nickname.empty() ? "не сделана"
                                        : packets::Spoken("«{0}»", entry.nickname),  // quoted: not translated
         .tone = entry.nickname.empty() ? TavrinTone::Warn : TavrinTone::Good},
        {.kind = Input,
         .label = "Прозвище",
         .text = entry.nickname,
         .variable = "nickname",
         .placeholder = "Как тебя называть",
         .maxLength = 24},
        {.kind = ButtonRow,
         .actions = {{"Записать", "register sign $nickname", TavrinButtonStyle::Primary},
                     {"Вычеркнуть", "register erase", TavrinButtonStyle::Danger, "Вычеркнуть запись из книги?"}}},
        {.kind = Header, .text = "Пребывание"},
        {.kind = Choice,
         .key = "purpose",
         .label = "Цель приезда",
         .command = "register purpose {v}",
         .options = {{"trade", "Торговля"}, {"hunt", "Охота"}, {"rest", "Отдых"}},
         .selected = entry.purpose},
        {.kind = Choice,
         .key = "lodging",
         .label = "Ночлег",
         .command = "register lodging {v}",
         .options = {{"inn", "Постоялый двор"}, {"boat", "Своя лодка"}, {"sky", "Под открытым небом"}},
         .selected = entry.lodging,
         .style = TavrinChoiceStyle::List},
        {.kind = Number,
         .key = "days",
         .label = "Срок",
         .command = "register days {v}",
         .minimum = 1,
         .maximum = MostDays,
         .number = entry.days,
         .suffix = " дн."},
        {.kind = Number,
         .key = "lanterns",
         .label = "Фонари",
         .hint = "Сколько зажигать у твоей двери",
         .maximum = MostLanterns,
         .number = entry.lanterns,
         .commandDec = Concat("register lanterns ", entry.lanterns - 1),
         .commandInc = Concat("register lanterns ", entry.lanterns + 1)},
        {.kind = Separator},
        {.kind = Toggle,
         .key = "letters",
         .label = "Принимать письма",
         .hint = "Их оставят у Гордея",
         .value = entry.letters,
         .commandOn = "register letters 1",
         .commandOff = "register letters 0"},
        {.kind = Toggle,
         .key = "ferry",
         .label = "Будить к парому",
         .value = entry.ferry,
         .commandOn = "register ferry 1",
         .commandOff = "register ferry 0"},
        {.kind = Button, .actions = {{.caption = "Закрыть книгу", .command = "register done", .close = true}}},
    };
  }

  std::vector<TavrinNode> GuestNodes(const Entry& entry) const {
    TavrinNode table{.kind = Table, .columns = {{"Гость", 2}, {"Занятие", 2}, {"Дней", 1, TavrinAlign::Right}}};
    // Page 1 shows guests 0 to 2. Page 2 would reach index 5, but the minimum stops it at the end
    // of the array, after guests 3 and 4.
    for (int i = (entry.page - 1) * GuestsOnAPage; i < std::min<int>(entry.page * GuestsOnAPage, std::size(Guests));
         ++i)
      table.rows.push_back(
          {{Guests[i].name, Guests[i].trade, Guests[i].days}, Concat("register guest ", Guests[i].name)});
    // Rounded up, so that the timer does not reach zero while GiveBread still declines: 0.4
    // seconds left count as 1. Once a loaf is due, the value is zero or negative.
    const int wait = int(std::ceil(entry.breadAt - world.Now()));
    return {
        {.kind = ListRow,
         .label = "Хлеб для гостя",
         .hint = "Один каравай раз в десять минут",
         .actions = {{"Взять", "register bread"}},
         .iconItemId = sample::item::Bread},
        {.kind = Timer, .label = "Следующий каравай", .seconds = wait, .doneText = "готов"},
        {.kind = Header, .text = "Кто в городе"},
        std::move(table),
        {.kind = Pager, .command = "register page {page}", .page = entry.page, .pages = GuestPages},
        {.kind = Text, .text = "Нажми на гостя, чтобы оставить ему записку.", .tone = TavrinTone::Muted},
    };
  }

  // Nothing removes an entry, so answers and the time of the next loaf outlast a player's
  // departure as long as this feature exists.
  std::map<std::int32_t, Entry> entries;  // by player
};

}  // namespace

void AddHarbourRegister(World& world) { world.Add<HarbourRegister>(); }

}  // namespace orvessa::sandbox
