/*
 * Feeds packets to the inventory, automation and macro code and checks the published maps, the
 * revision counters and the texts of refusals. The store hands out snapshots, so a map taken
 * earlier stays as it was. MacroPlans extends the Inventory fixture: packets fill the store first,
 * then macro lines are compiled against it. The last test follows macro runs that replace each
 * other.
 */
#include "samples.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/inventory/macro_execution_lifetime.h"
#include "state/inventory/macro_plan.h"

namespace orvessa {
namespace {

using namespace samples;
using namespace packets;
using testing::ElementsAre;
using Kind = ShortcutKind;

InventoryItem QuestItem(std::int32_t objectId) {
  InventoryItem item = Item(objectId);
  item.type = 3;
  return item;
}

GameMacro Macro(std::int32_t id, std::vector<std::string> lines = {}) {
  GameMacro macro{.id = id, .name = "Макрос " + std::to_string(id)};
  for (std::string& line : lines) macro.commands.push_back({.text = std::move(line)});
  return macro;
}

class Inventory : public testing::Test {
 protected:
  // ASSERT_TRUE ends only this function: a test goes on after a packet that was not taken.
  void Take(const Bytes& packet) { ASSERT_TRUE(store.Apply(packet)) << Hex(packet); }
  void Refuses(const std::vector<Refusal>& cases) {
    ExpectRefusals([&](ByteSpan packet) { store.Apply(packet); }, cases);
  }
  template <class Map>
  static std::vector<int> Keys(const Snapshot<Map>& map) {
    std::vector<int> keys;
    for (const auto& entry : *map) keys.push_back(entry.first);
    return keys;
  }

  InventorySkillsStore store;
};

TEST_F(Inventory, AnItemRecordHasTwoLengthsAndACatalogForm) {
  InventoryItem item = Item(1, 5'000'000'000);
  const Bytes plain = ItemRecords({item});
  item.augmentation1 = 7, item.augmentation2 = 8, item.augmentation3 = 9;
  const Bytes augmented = ItemRecords({item});
  // The three augmentations add 4 bytes each: 45 + 12 = 57.
  EXPECT_EQ(std::pair(plain.size(), augmented.size()), std::pair(45uL, 57uL));
  const auto read = [](ByteSpan record, bool product) {
    WireReader reader(record);
    return InventorySkillsStore::ReadItem(reader, product);
  };
  EXPECT_EQ(read(augmented, false), item);
  // The catalog form accepts object id 0 and count -1, the very values that are refused below for
  // an inventory record. A count of -2 is refused in it as well.
  EXPECT_EQ(read(ItemRecords({Item(0, -1)}), true), Item(0, -1));
  EXPECT_THROW(read(ItemRecords({Item(0, -2)}), true), DataError);
  ExpectRefusals([&](ByteSpan record) { read(record, false); },
                 {{With(plain, 2, 0), "Invalid inventory item"},
                  {With<std::int64_t>(plain, 11, -1), "Invalid inventory item"},
                  {With<Byte>(plain, 0, 2), "?Unsupported item bonus mask"},
                  {With<Byte>(plain, 37, 1), "?Unsupported packet component"},
                  {With<Byte>(plain, 42, 0), "?Unsupported item availability"}});
}

TEST_F(Inventory, TheTwoListsKeepEachOthersItems) {
  Take(QuestItemList({QuestItem(7), QuestItem(8)}));
  Take(ItemListStart(2));
  EXPECT_TRUE(store.SnapshotPending());
  EXPECT_EQ(store.Revision(), 1);
  Take(ItemList({Item(2), Item(1)}));
  EXPECT_FALSE(store.SnapshotPending());
  // The ordinary items stand first although the quest items arrived before them. Each list keeps
  // the order of its packet.
  EXPECT_THAT(Keys(store.Items()), ElementsAre(2, 1, 7, 8));
  Take(QuestItemList({QuestItem(8)}));
  Take(QuestItemList({QuestItem(8)}));
  EXPECT_THAT(Keys(store.Items()), ElementsAre(2, 1, 8));
  // The repeated quest list raises Revision to 4 but not ItemSetRevision, as the same items are
  // there. ItemListStart raises neither.
  EXPECT_EQ(store.ItemSetRevision(), 3);
  EXPECT_EQ(store.Revision(), 4);
}

TEST_F(Inventory, AnUpdatePublishesANewMapAndLeavesTheOldOne) {
  Take(ItemList({Item(1, 5), Item(2)}));
  const auto before = store.Items();
  // Item 3 comes and goes within one packet, so the set of items is the same as before and
  // ItemSetRevision stays at 1.
  Take(InventoryUpdate(
      {{ItemChange::Modified, Item(1, 4)}, {ItemChange::Added, Item(3)}, {ItemChange::Removed, Item(3)}}));
  EXPECT_EQ(store.FindItem(1)->count, 4);
  EXPECT_EQ((*before->Find(1))->count, 5);
  // An untouched item is shared between the old map and the new one: both point to the same
  // object.
  EXPECT_EQ(store.FindItem(2), before->Find(2)->get());
  EXPECT_EQ(store.ItemSetRevision(), 1);
  EXPECT_EQ(store.Revision(), 2);
}

TEST_F(Inventory, AFullInventoryTakesAnExchangeButNoMore) {
  std::vector<InventoryItem> items;
  for (int id = 1; id <= 1456; ++id) items.push_back(Item(id));
  Take(ItemList(items));
  // The count passes 1456 for a moment, when 2000 is added before 1 is removed. The limit
  // therefore applies to the result of the whole update.
  Take(InventoryUpdate({{ItemChange::Added, Item(2000)}, {ItemChange::Removed, Item(1)}}));
  Refuses({{InventoryUpdate({{ItemChange::Modified, Item(2, 9)}, {ItemChange::Added, Item(2001)}}),
            "Inventory exceeds limit"},
           {QuestItemList({QuestItem(2001)}), "Inventory exceeds limit"}});
  // The refused update lists the change of item 2 before the addition that breaks the limit; the
  // count of 1 shows that no part of it was published.
  EXPECT_EQ(store.FindItem(2)->count, 1);
}

TEST_F(Inventory, RepeatedListsAreNotPublishedAgain) {
  const KnownSkill heal{1011, 3, 1, 7, false, false, true}, mastery{141, 1, 0, -1, true};
  Take(SkillList({heal, mastery}));
  Take(SkillList({mastery, heal}, 141));
  EXPECT_EQ(*store.FindSkill(1011), heal);
  // The second list has the same skills in another order, so SkillsRevision stays at 1; Revision
  // counts the new last learned skill.
  EXPECT_EQ(std::tuple(store.Revision(), store.SkillsRevision(), store.LastLearnedSkillId()), std::tuple(2, 1, 141));

  KnownShortcut skill{Kind::Skill, 311, 1011, false, false, 3, 1, 7};
  const KnownShortcut item{Kind::Item, 0, 5, true, true, 0, 0, 1, 2, 3, 4, 5}, sit{Kind::Action, 1, 0, false, true};
  Take(ShortcutList({skill, item, sit}));
  // Another order, equal shortcuts, auto use that is already on and an empty slot 9 all leave the
  // shortcuts revision at 1.
  for (const Bytes& same : {ShortcutList({sit, skill, item}), ShortcutRegistered(skill), ShortcutRegistered(item),
                            ShortcutRegistered(sit), ShortcutAutoUse(0, true), ShortcutAutoUse(9, true)}) {
    Take(same);
  }
  store.ForgetShortcut(9);
  EXPECT_EQ(*store.Shortcuts(), (ShortcutMap{{311, skill}, {0, item}, {1, sit}}));
  EXPECT_EQ(store.ShortcutsRevision(), 1);

  Take(ShortcutAutoUse(311, true));
  // Deleting the empty slot 9 by packet counts as a revision, unlike ForgetShortcut(9) above: with
  // the steps before and after it the number goes from 1 to 4.
  Take(ShortcutDeleted(9));
  store.ForgetShortcut(0);
  skill.autoUse = true;
  EXPECT_EQ(*store.Shortcuts(), (ShortcutMap{{311, skill}, {1, sit}}));
  EXPECT_EQ(store.ShortcutsRevision(), 4);
  EXPECT_EQ(store.Revision(), 6);
}

TEST_F(Inventory, ShotsLimitsAndCooldowns) {
  // A group holds one shot: 12 replaces 10 in group 2, and item 0 then clears that group. Shot 13
  // is switched off again, so 11 alone is left.
  for (const auto& [item, on, group] :
       {std::tuple{10, true, 2}, {11, true, 1}, {12, true, 2}, {13, true, 0}, {13, false, 0}, {0, true, 2}}) {
    Take(AutoShot(item, on, group));
  }
  EXPECT_THAT(store.AutomaticShotIds(), ElementsAre(11));

  const auto limits = [&] {
    return std::tuple(store.InventoryLimit(), store.WarehouseLimit(), store.DwarvenRecipeLimit(),
                      store.CommonRecipeLimit());
  };
  Take(InventoryLimits(80, 100, 9000, -5));
  // 9000 and -5 are brought into the range from 0 to 8190, not refused.
  EXPECT_EQ(limits(), std::tuple(80, 100, 8190, 0));
  // A packet with the first limit alone sets the other three to 0 instead of keeping them.
  Take(Words(InventoryOpcode::InventoryLimits, {90}));
  EXPECT_EQ(limits(), std::tuple(90, 0, 0, 0));

  const auto content = store.ContentRevision();
  Take(SkillCooldowns({{7, 3, 10, 4}}));
  Take(ItemReuse({57, 1, 2, 3}));
  EXPECT_THAT(*store.Cooldowns(), ElementsAre(SkillCooldown{7, 3, 10, 4}));
  EXPECT_EQ(store.LastItemCooldown(), (ItemCooldown{57, 1, 2, 3}));
  EXPECT_EQ(store.ContentRevision(), content);
}

TEST_F(Inventory, AResetForgetsTheSessionButNotTheLimits) {
  const EquippedSlot sword{7, 1, 2, 3, 4, 5, 6};
  for (const Bytes& packet :
       {ItemList({Item(1)}), SkillList({{3, 1}}), BasicActions({5, 0}), Equipment(Me, {sword}), Currency(9, 1),
        InventoryLimits(80, 0, 0, 0), MacroSaved(Macro(1)), ShortcutRegistered({Kind::Action}), ItemListStart(0)}) {
    Take(packet);
  }
  EXPECT_TRUE(store.IsBasicActionAvailable(0) && !store.IsBasicActionAvailable(1));
  EXPECT_EQ(*store.Equipment()->Find(7), sword);
  const auto revision = store.Revision();
  // ItemListStart came last and left a list pending, so the reset has one to end.
  store.Reset();
  EXPECT_TRUE(store.Items()->empty() && store.Skills()->empty() && store.Equipment()->empty() &&
              store.Macros()->empty() && store.Shortcuts()->empty());
  EXPECT_FALSE(store.IsBasicActionAvailable(0) || store.SnapshotPending() || store.Ostra() || store.EquipmentOwner());
  EXPECT_EQ(std::tuple(store.Revision(), store.MacroEpoch(), store.InventoryLimit()), std::tuple(revision + 1, 1, 80));
}

TEST_F(Inventory, MacrosArePublishedWithTheLastOfTheirPackets) {
  const auto three = MacroSnapshot({Macro(1, {"a", "b"}), Macro(2), Macro(3)});
  Take(MacroSnapshot({Macro(8), Macro(9)})[0]);  // a list that is never finished
  Take(three[0]);
  Take(three[1]);
  // The refused repeat neither publishes the list nor breaks it off: the third packet still
  // completes it.
  Refuses({{three[1], "Duplicate macro snapshot entry"}});
  EXPECT_TRUE(store.MacroSnapshotPending() && store.Macros()->empty());
  Take(three[2]);
  EXPECT_THAT(Keys(store.Macros()), ElementsAre(1, 2, 3));
  EXPECT_TRUE(Macro(1, {"a", "b"}).SameBody(store.Macros()->Find(1)->get()));
  EXPECT_FALSE(Macro(1, {"a", "c"}).SameBody(store.Macros()->Find(1)->get()));
  Take(MacroDeleted(2));
  // Each of the five accepted macro packets counts, including the one from the list that was never
  // finished.
  EXPECT_EQ(std::tuple(store.MacroRevision(), store.LastMacroModifiedId(), store.Macros()->size()),
            std::tuple(5, 2, 2));
  // 46 more macros join the two that are left, which makes 48; 99 would be one too many.
  for (int id = 10; id < 56; ++id) Take(MacroSaved(Macro(id)));
  Refuses({{MacroSaved(Macro(99)), "Too many macros"}});
}

TEST_F(Inventory, WrongPacketsAreRefusedByName) {
  // Negative offsets count from the end of the packet. Slot 312 is the first invalid one, as 26
  // pages of 12 cells are numbered 0 to 311. A slot holds one shortcut whatever its kind, so an
  // action and a macro in slot 5 clash.
  Refuses({
      {{}, "Invalid OV packet size"},
      {Bytes(65534), "Invalid OV packet size"},
      {With(ItemList({Item(1)}), 6, 2), "?Unsupported inventory snapshot"},
      {Shorter(ItemList({Item(1)})), "Unsupported inventory snapshot"},
      {ItemList({Item(1), Item(1)}), "Duplicate record"},
      {InventoryUpdate({{4, Item(1)}}), "Invalid inventory change"},
      {Shorter(InventoryUpdate({{1, Item(1)}})), "Invalid inventory update length"},
      {With<Byte>(Equipment(Me, {}), 16, 0xFF), "?Unsupported equipment mask"},
      {SkillList({{3, 0}}), "Invalid skill"},
      {Longer(SkillList({})), "Invalid skill list length"},
      {SkillCooldowns({{1, 1, 1, 0}}), "Invalid skill cooldown"},
      {BasicActions({1, 2, 1}), "Invalid basic action identity"},
      {Currency(-1, 0), "Invalid currency"},
      {AutoShot(1, true, 4), "Invalid automatic shot"},
      {InventoryLimits(65536, 0, 0, 0), "Invalid inventory limit"},
      {ShortcutList({{Kind::Action, 312}}), "Invalid shortcut"},
      {ShortcutList({{Kind::Action, 5}, {Kind::Macro, 5}}), "Duplicate record"},
      {ShortcutRegistered({Kind::Skill}), "Invalid shortcut identity"},
      {With(ShortcutRegistered({Kind::Action}), -4, 3), "Invalid shortcut owner"},
      {With<Byte>(ShortcutAutoUse(0, true), -1, 2), "Invalid boolean"},
      {With(MacroSaved(Macro(1)), 2, 2), "Invalid macro confirmation"},
      {With<Byte>(MacroSaved(Macro(1, {""})), -9, 2), "Invalid Main520 macro commands"},
      {MacroDeleted(0), "Invalid macro deletion"},
  });
}

TEST(Automation, MirrorsWhatTheServerHasConfirmed) {
  AutomationStore store;
  const orvessa::AutoPlaySettings settings{16, true, false, 4, true, 70, 30, false, 2};
  const Bytes packet = packets::AutoPlaySettings(settings);
  EXPECT_EQ(packet.size(), 20);
  EXPECT_TRUE(store.Apply(packet) && store.HasSettings());
  EXPECT_EQ(store.Settings(), settings);
  ExpectRefusals([&](ByteSpan p) { store.Apply(p); }, {{With<Byte>(packet, 5, 2), "Invalid autoplay boolean"},
                                                       {With<Byte>(packet, 7, 5), "Invalid autoplay settings"},
                                                       {With(packet, 14, 101), "Invalid autoplay settings"}});
  store.Reset();
  EXPECT_EQ(std::tuple(store.Settings(), store.HasSettings(), store.Revision()),
            std::tuple(orvessa::AutoPlaySettings(), false, 2));
}

TEST(MacroEditing, RefusesWhatTheServerCannotStore) {
  MacroMap existing;
  // 48 macros fill the list. Macro 1 can still be edited, as it replaces itself, while id 0 asks
  // for a new one.
  for (int id = 1; id <= 48; ++id) existing.Set(id, std::make_shared<const GameMacro>(Macro(id)));
  const auto verdict = [&](const GameMacro& macro) {
    return MessageOf([&] { MacroRequests::Validate(macro, &existing); });
  };
  // Storage costs this macro 7 characters besides the text of its line: 248 + 7 = 255 fits, 249
  // does not. At 256 the text alone is too long, and that is reported instead.
  EXPECT_EQ(verdict(Macro(1, {std::string(248, 'x')})), "(nothing thrown)");
  EXPECT_EQ(verdict(Macro(1, {std::string(249, 'x')})),
            "Макрос не помещается в 255 символов серверного хранилища; сократите строки");
  EXPECT_EQ(verdict(Macro(1, {std::string(256, 'x')})), "Текст всех строк: до 255 символов");
  EXPECT_EQ(verdict(Macro(1, {"a;b"})), "Сервер не сохраняет в строках макроса запятую, точку с запятой и NUL");
  EXPECT_EQ(verdict(Macro(0)), "Можно создать до 48 макросов");
  EXPECT_EQ(verdict({1, 0, "МАКРОС 2"}), "Макрос с таким именем уже существует");
  EXPECT_EQ(verdict({1, 0, " "}), "Укажите имя макроса");
  // Letters are counted, not bytes: four of these take 8 bytes in UTF-8 and pass, a fifth does
  // not.
  EXPECT_EQ(verdict({1, 0, "я", "", "ЯЯЯЯ"}), "(nothing thrown)");
  EXPECT_THAT(verdict({1, 0, "я", "", "ЯЯЯЯЯ"}), testing::StartsWith("Макрос: имя до 40"));
}

class MacroPlans : public Inventory {
 protected:
  MacroPlans() {
    Take(SkillList({{3, 1}, {4, 1, 0, 0, true}, {5, 1}, {6, 1}, {7, 1}}));
    Take(BasicActions({2, 9}));
    Take(ItemList({Item(50)}));
    Take(ShortcutList({{Kind::Item, 311, 50, false, true}, {Kind::Macro, 0, 1, false, true}, {Kind::Skill, 1, 3}}));
  }
  std::vector<MacroStep> Compile(const GameMacro& macro) { return MacroPlan::Compile(macro, store, surroundings); }

  // Skill 7 has an empty name and all but 3 and 7 share one, which is what makes a name ambiguous.
  // Action 9 is known to the store but not supported here.
  MacroSurroundings surroundings{
      .skillName = [](int id) { return id == 3   ? "Удар силы"
                                       : id == 7 ? ""
                                                 : "Двойник"; },
      .targetByName = [](std::string_view name) { return name == "Серый волк" ? Wolf : 0; },
      .actionSupported = [](int id) { return id == 2; },
  };
};

TEST_F(MacroPlans, LinesBecomeSteps) {
  using enum MacroOperation;
  // Pages and cells are typed from 1: 26 and 12 give slot 25 * 12 + 11 = 311, where item 50 lies.
  // Delays become whole milliseconds, so 0.0005 seconds end up as 0.
  const std::pair<const char*, MacroStep> cases[] = {
      {"/delay 1.5", {Delay, 0, 1500}},
      {"/delay 0.0005", {Delay, 0, 0}},
      {"/delay .5", {Delay, 0, 500}},
      {" /USESKILL 3 ", {Skill, 3}},
      {"/useskill удар СИЛЫ", {Skill, 3}},
      {"/useshortcut 26  12", {MacroOperation::Item, 50}},
      {"/alliance  в бой", {MacroOperation::Chat, 0, 0, 9, "в бой"}},
      {"+продам", {MacroOperation::Chat, 0, 0, 8, "продам"}},
      {"\"Аэлин ты где", {MacroOperation::Chat, 0, 0, 2, "ты где", "Аэлин"}},
      {"всем привет", {MacroOperation::Chat, 0, 0, 0, "всем привет"}},
  };
  for (const auto& [line, step] : cases) EXPECT_THAT(Compile(Macro(1, {line})), ElementsAre(step)) << line;
  // /attack takes the target that the line before it has found; alone it is refused.
  EXPECT_THAT(Compile(Macro(1, {"/target Серый волк", "/attack"})),
              ElementsAre(MacroStep{Target, Wolf}, MacroStep{MacroOperation::Attack, Wolf}));
  // Commands given as numbers count pages and cells from 0, so 25 and 11 mean the same slot 311.
  EXPECT_THAT(Compile({.commands = {{1, 1, 3}, {2, 3, 2}, {3, 4, 25, 11}}}),
              ElementsAre(MacroStep{Skill, 3}, MacroStep{Action, 2}, MacroStep{MacroOperation::Item, 50}));
}

TEST_F(MacroPlans, AWrongLineIsNamedByItsNumber) {
  const std::pair<const char*, const char*> cases[] = {
      {" ", "Пустая команда"},
      {"/delay -1", "Задержка"},
      {"/delay 1e3", "Задержка"},
      {"/delay 3600.5", "Задержка"},
      {"/delay 1.2.3", "Задержка"},
      {"/attack", "Для /attack"},
      {"/target Медведь", "Цель отсутствует"},
      {"/useshortcut 27 1", "/useshortcut страница"},
      {"/useshortcut 1 1", "Вложенные макросы"},
      {"/useshortcut 1 2", "Ячейка панели пуста"},
      {"/useskill 4", "Активный изученный навык недоступен: 4"},
      {"/useskill Двойник", "Имя навыка неоднозначно"},
      {"/useskill", "Имя навыка ещё не получено"},
      {"/Dance now", "Неподдерживаемая команда: /dance"},
      {"\"Аэлин", "Личное сообщение"},
      {"!", "Сообщение:1–100"},
  };
  for (const auto& [line, text] : cases) {
    // The line is put after a good one, so the expected number is 2 and lines count from 1.
    EXPECT_THAT(MessageOf([&] { Compile(Macro(1, {"a", line})); }),
                testing::StartsWith(std::string("Строка 2: ") + text))
        << line;
  }
  EXPECT_THAT(MessageOf([&] { Compile({.commands = {{1, 3, 9}}}); }),
              testing::StartsWith("Действие пока не поддерживается"));
  EXPECT_EQ(MessageOf([&] { Compile({.commands = {{1, 4, 25, 12}}}); }), "Строка 1: Страница панели 0–25, ячейка 0–11");
  EXPECT_EQ(MessageOf([&] { Compile({}); }), "Макрос должен содержать от 1 до 20 строк");
}

TEST(MacroLifetime, OnlyTheNewestRunIsCurrent) {
  MacroExecutionLifetime lifetime;
  CancelSource connection;
  std::optional first = lifetime.Begin(connection.Token(), 1);
  std::optional second = lifetime.Begin(connection.Token(), 1);
  EXPECT_TRUE(!first->IsOwner() && first->Token().IsCancelled());
  // The older run ends after the newer one has begun, and must not stop it.
  first.reset();
  EXPECT_TRUE(lifetime.IsRunning() && second->IsCurrent(1));
  EXPECT_FALSE(second->IsCurrent(2));
  connection.Cancel();
  // Cancelling the connection reaches the run through the token that it was begun with.
  EXPECT_FALSE(second->IsCurrent(1));
  second.reset();
  EXPECT_FALSE(lifetime.IsRunning());
}

}  // namespace
}  // namespace orvessa
