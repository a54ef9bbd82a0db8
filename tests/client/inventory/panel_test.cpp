/*
 * Checks the inventory panel in a running client, then three calculations that need no client:
 * short counts, item cooldowns and the character sheet. The fixture opens the bag first; things
 * get into it by a sandbox command or by a packet handed straight to the client. Each test then
 * acts through the elements or the shortcuts and compares the packets sent with what the stores
 * and the page hold. Where an object id is expected in a packet, it stands with its lowest byte
 * first.
 */
#include "inventory/character/character_sheet.h"
#include "inventory/items/bag_rules.h"
#include "inventory/shortcuts/auto_use_switch.h"
#include "panel_rig.h"
#include "session/senders/inventory_senders.h"

namespace orvessa {
namespace {

struct InventoryPanel : PanelTest {
  InventoryPanel() { Show(PanelTab::Inventory); }

  void OpenCard(int itemId) {
    rig.Tap(Concat(".item-of-", itemId));
    rig.Until([&] { return rig.Sees(".tooltip-item"); });
  }
  // Changes the flax in the bag without the server, so that its object id is known.
  void Put(int kind, std::int64_t count) {
    // The count is the new total, not a difference. The id 0x0777 reappears as 77070000 in the
    // packets that the tests expect.
    rig.Receive(
        packets::InventoryUpdate({{kind, {.objectId = 0x0777, .itemId = item::Flax, .count = count, .type = 5}}}));
  }
};

TEST_F(InventoryPanel, DestroysAtTheSecondPressUnlessTheNumberIsEditedMeanwhile) {
  Put(ItemChange::Added, 5);
  OpenCard(item::Flax);
  for (const char* number : {"2", "3"}) {
    rig.Type("#inventory-item-detail-quantity", number);
    // Typing a new number has to withdraw the question. Otherwise the press in the second round
    // would confirm it and destroy something, while it should only ask again, now for 3.
    rig.Until([&] { return !rig.Sees("безвозвратно?"); });
    rig.Tap("#inventory-item-destroy");
    rig.Until([&] { return rig.Sees(Concat("Удалить ×", number, " безвозвратно?")); });
    EXPECT_THAT(rig.Sent("60"), IsEmpty());
  }
  rig.Advance(1);  // time to read the question
  rig.Tap("#inventory-item-destroy");
  EXPECT_THAT(rig.Sent("60"), ElementsAre("60770700000300000000000000"));
}

TEST_F(InventoryPanel, TheSecondPressChecksTheItemAgain) {
  Put(ItemChange::Added, 5);
  OpenCard(item::Flax);
  rig.Type("#inventory-item-detail-quantity", "4");
  rig.Tap("#inventory-item-destroy");
  Put(ItemChange::Modified, 3);
  rig.player.Get("#inventory-item-destroy")->SetEnabled(true);  // as it is until the card's next refresh
  // Four were asked about and only three are left. The disabled button alone cannot be relied on
  // here, so the press itself has to compare the amount with the bag again.
  rig.player.Get("#inventory-item-destroy")->Send<Click>();
  Put(ItemChange::Removed, 0);
  rig.Until([&] { return rig.Sees("Предмет уже отсутствует"); });
  EXPECT_THAT(rig.Sent("60"), IsEmpty());
}

TEST_F(InventoryPanel, TheAmountKeepsTheKeysWhenTheBagIsBuiltAgain) {
  Put(ItemChange::Added, 900);
  OpenCard(item::Flax);
  rig.Type("#inventory-item-detail-quantity", "172");
  rig.Command("give 1539");
  ASSERT_TRUE(rig.Sees(Concat(".item-of-", int(item::HealingPotion))));
  // Goes to whatever has the focus. If the field kept it, 172 becomes 17, which is the 11 in the
  // packet below; if building the bag again took it away, the amount would stay 172.
  rig.player.PressKey(Key::Backspace);
  rig.Tap("#inventory-item-drop");
  EXPECT_THAT(rig.Sent("17"), ElementsAre(testing::StartsWith("17770700001100000000000000")));
}

TEST_F(InventoryPanel, ABladeThatIsPutOnCountsInTheFigures) {
  // The hand has to be empty first, so that the attack measured below is the one without a weapon
  // and the blade's own figure can simply be added.
  rig.Command("takeoff");
  rig.Command("give 9102");
  const auto attack = [&] { return *rig.client.stores.world.Player()->characterStats.physicalAttack; };
  const std::int64_t armed = attack() + sample::FindItem(item::TideBlade)->attack;
  OpenCard(item::TideBlade);
  rig.Tap("#inventory-item-use");
  EXPECT_TRUE(rig.player.Get("#equipment-1")->Find(".item-of-9102"));
  EXPECT_FALSE(rig.player.Get("#inventory-item-grid")->Find(".item-of-9102"));
  EXPECT_EQ(attack(), armed);
  Show(PanelTab::CharacterStats);
  EXPECT_TRUE(rig.Sees(Concat(armed)));
  rig.Disconnect();
  EXPECT_FALSE(rig.features.ui.open.inventoryPanel);
}

TEST_F(InventoryPanel, APotionIsNotOfferedAgainUntilItsReuseIsOver) {
  rig.Command("give 1539 3");
  OpenCard(item::HealingPotion);
  rig.Tap("#inventory-item-use");
  OpenCard(item::HealingPotion);
  EXPECT_TRUE(rig.Sees("из 2"));
  EXPECT_FALSE(rig.Enabled("#inventory-item-use"));
  // One potion of three is gone and two remain, so only the reuse time can have kept the button
  // disabled.
  rig.Advance(sample::FindItem(item::HealingPotion)->reuseSeconds);
  rig.Until([&] { return rig.Enabled("#inventory-item-use"); });
}

TEST_F(InventoryPanel, TwoTapsUseAThingWithoutItsCard) {
  rig.Command("give 1539 3");
  const Ref<Element> cell = rig.player.Get(Concat(".item-of-", int(item::HealingPotion)));
  // The events go straight to the cell with no time between them, so they form a double tap. It
  // must count as one use and not open the card as a single tap does.
  for (int tap = 0; tap < 2; ++tap) {
    cell->Send<PointerDown>();
    cell->Send<PointerUp>();
  }
  EXPECT_THAT(rig.Sent("19"), SizeIs(1));
  EXPECT_FALSE(rig.Sees(".tooltip-item"));
}

TEST_F(InventoryPanel, AFullBagHasCellsOnlyForTheRowsInSight) {
  std::vector<InventoryItem> many;
  for (int id = 1; id <= 500; ++id) many.push_back({.objectId = id, .itemId = item::Flax, .count = 2, .type = 5});
  rig.Receive(packets::ItemListStart(500));
  rig.Receive(packets::ItemList(many));
  const std::size_t cells = rig.player.Get("#inventory-item-grid")->FindAll(".item-cell").size();
  // The bounds leave room for the size of the window; 500 cells would mean that rows out of sight
  // were built too.
  EXPECT_TRUE(cells > 50 && cells < 130) << cells;
}

TEST_F(InventoryPanel, ASkillGoesOnTheBarAndIsCastOnlyOnceWhileItIsNotReady) {
  Show(PanelTab::Skills);
  rig.Receive(packets::SkillList({{.id = 1177, .level = 2, .reuseGroup = -1}}));
  rig.Tap("#skill-1177");
  rig.Tap("#skill-assign");
  rig.Tap("#shortcut-assign-cell-9");
  EXPECT_THAT(rig.Sent("3d"), ElementsAre(testing::StartsWith("3d0200000009000000009904000002000000")));
  ASSERT_TRUE(Bag().FindShortcut(9));

  Shortcuts& shortcuts = rig.features.panel->shortcuts;
  rig.Mute("39");
  // The skill has no group of its own (-1), so its cooldown is found under the skill id, 1177.
  // What counts is the 3 s remaining and not the full 8, hence the 3.5 s below.
  rig.Receive(packets::SkillCooldowns({{.reuseGroup = 1177, .level = 2, .reuseSeconds = 8, .remainingSeconds = 3}}));
  shortcuts.UseShortcut(*Bag().FindShortcut(9));
  EXPECT_THAT(rig.Sent("39"), IsEmpty());
  rig.Advance(3.5);
  // With the server mute the first cast stays unanswered, and the second press must not send
  // another.
  for (int press = 0; press < 2; ++press) {
    shortcuts.UseShortcut(*Bag().FindShortcut(9));
    rig.Settle();
  }
  EXPECT_THAT(rig.Sent("39"), ElementsAre(testing::StartsWith("3999040000")));

  rig.Tap("#shortcut-assign-remove");
  EXPECT_THAT(rig.Sent("3f"), ElementsAre("3f09000000"));
  EXPECT_FALSE(Bag().FindShortcut(9));
}

TEST_F(InventoryPanel, TheBarIsFilledAtThePageThatItShows) {
  // A page has 12 cells: 3 * 12 + 1 is cell 37 on page 3, counted from 0, and the next page is 4.
  panel.shortcuts.chooseFor(3 * Shortcuts::PageSize + 1);
  rig.Settle();
  EXPECT_TRUE(rig.player.Get("#shortcut-assign-cell-37")->HasClass("selected"));
  rig.Tap("#shortcut-assign-next");
  EXPECT_EQ(panel.shortcuts.page, 4);
}

// Switching back and forth is sent, too.
TEST_F(InventoryPanel, TheSwitchForAutomaticUseIsSentUntilItIsConfirmedOrThreeSecondsHavePassed) {
  const std::string on = "d0710109 0001", off = "d0710109 0000";
  senders::RegisterShortcut(*rig.client.session, ShortcutKind::Skill, 9, skill::Strike, 1, 0).Detach();
  rig.Settle();
  ASSERT_TRUE(Bag().FindShortcut(9));
  const Ref<Element> footer = ToolkitUI::Box(rig.features.document.safe);
  BuildShortcutDetailFooter(panel.slot, footer, *Bag().FindShortcut(9), {});
  const auto flip = [&] { footer->Find<Toggle>("#shortcut-auto-use")->SetValue(!footer->Find<Toggle>()->Value()); };
  rig.Mute("d07101");
  rig.Sent();
  flip();
  // 30 rounds of 0.15 s make at least 4.5 s, well past the three seconds. The request must have
  // been repeated by then and have stopped, which the silent round after the loop confirms.
  for (int look = 0; look < 30; ++look) {
    rig.Advance(0.15);
    rig.player.Wait(0.16);
  }
  const std::vector<std::string> sent = rig.Sent("d07101");
  EXPECT_THAT(sent, testing::Each(Wire(on)));
  EXPECT_GT(sent.size(), 2u);
  rig.Advance(0.15);
  EXPECT_THAT(rig.Sent("d07101"), IsEmpty());
  flip();
  flip();
  // The first flip sends "on" again, so the switch had fallen back to off. Both flips are sent
  // without waiting for the clock.
  EXPECT_THAT(rig.Sent("d07101"), ElementsAre(Wire(on), Wire(off)));
}

TEST_F(InventoryPanel, APotionThatIsUsedUpKeepsItsPlaceOnTheBar) {
  const std::string give = Concat("give ", item::ManaPotion);
  rig.Command(give);
  const auto potion =
      std::ranges::find_if(*Bag().Items(), [](auto& entry) { return entry.second->itemId == item::ManaPotion; });
  ASSERT_NE(potion, Bag().Items()->end());
  const std::int32_t id = potion->first;
  senders::RegisterShortcut(*rig.client.session, ShortcutKind::Item, 9, id, 0, 0).Detach();
  rig.Settle();
  panel.shortcuts.UseHudShortcut(9);
  rig.Settle();
  EXPECT_FALSE(Bag().FindItem(id));
  panel.Close();
  Shown("#shortcut-cell-9");
  // A cell without a picture shows a text element instead, so its absence stands for the picture.
  const auto hasPicture = [this] { return !rig.player.Get("#shortcut-cell-9")->Find(".shortcut-action"); };
  EXPECT_FALSE(hasPicture());
  // The shortcut points to an object id, not to a kind of item. The picture can return because the
  // sandbox gives the new potion the same id.
  rig.Command(give);
  EXPECT_TRUE(Bag().FindItem(id));
  rig.Until(hasPicture);
}

TEST(BagRules, ShortCounts) {
  // 999'500 would round to 1000 thousands, so it moves on to the next unit, while 999'499 still
  // rounds down to 999. Below, 1500 keeps one decimal, with a point or a comma.
  const std::pair<std::int64_t, const char*> cases[] = {
      {999, "999"}, {1000, "1к"}, {12'345, "12к"}, {999'499, "999к"}, {999'500, "1м"}};
  for (const auto& [count, text] : cases) EXPECT_EQ(ShortCount(count), text);
  EXPECT_THAT(ShortCount(1500), testing::MatchesRegex("1[.,]5к"));
}

TEST(ItemCooldowns, AreSharedByAGroupAndCountFromTheArrivalOfTheirPacket) {
  InventoryItemCooldowns cooldowns;
  // The packet is already 0.5 s old at 100, so the cooldown ends at 100 - 0.5 + 10 = 109.5. What
  // remains is rounded up to whole seconds: 9.5 gives 10 at 100, and 0.5 gives 1 at 109.
  cooldowns.Observe({.itemId = 500, .reuseGroup = 12, .remainingSeconds = 10, .totalSeconds = 30}, 100, 0.5);
  EXPECT_EQ(cooldowns.Remaining(501, 12, 100), 10);
  EXPECT_EQ(cooldowns.Remaining(500, {}, 109), 1);
  EXPECT_EQ(cooldowns.Remaining(500, {}, 109.5), 0);
  EXPECT_EQ(cooldowns.Remaining(500, -1, 100), 0);
  // 12 is the group of the cooldown and must not be taken for an item id.
  EXPECT_EQ(cooldowns.Remaining(12, {}, 100), 0);
  // Ids 1000 to 5095 are 4096 cooldowns, as many as are kept. They end at 160, so the one that
  // ends at 109.5 has to make room.
  for (int id = 1000; id < 5096; ++id) cooldowns.Observe({id, -1, 60, 60}, 100, 0);
  EXPECT_EQ(cooldowns.TrackedDeadlines(), 4096u);
  EXPECT_EQ(cooldowns.Remaining(500, 12, 100), 0);  // dropped, since it would have ended first
  EXPECT_EQ(cooldowns.Remaining(1000, {}, 100), 60);
}

TEST(CharacterFigures, ShowBonusesKarmaAndWhatIsUnknown) {
  std::map<std::string, std::string> rows;
  for (const SheetCard& card : CharacterSheet({.strength = 40,
                                               .dexterity = 30,
                                               .strengthBonus = 3,
                                               .dexterityBonus = -2,
                                               .runSpeed = 120,
                                               .reputation = -150,
                                               .attackElement = 9}))
    rows.insert(card.rows.begin(), card.rows.end());
  // A bonus stands in brackets with its sign and leaves the figure before it alone. A negative
  // reputation is shown as positive karma, an unknown element by its number. The run speed stays a
  // dash although 120 is given, so that value alone is not enough for a figure.
  const std::pair<const char*, const char*> expected[] = {{"СИЛ / STR", "40 (+3)"}, {"ЛВК / DEX", "30 (-2)"},
                                                          {"ВЫН / CON", "—"},       {"Бег", "—"},
                                                          {"Карма", "150"},         {"Элемент атаки", "Элемент #9"}};
  // A missing row is read as an empty text here and so fails the comparison under its own name.
  for (const auto& [name, value] : expected) EXPECT_EQ(rows[name], value) << name;
}

}  // namespace
}  // namespace orvessa
