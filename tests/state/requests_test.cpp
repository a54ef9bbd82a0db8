/*
 * Pins the exact bytes of client requests and the argument each builder names when it refuses its
 * input. The builders are called directly with literal values, and no state passes from one case
 * to the next. Accepted limits in the first table often pair with the first refused value in the
 * second, such as 65535 and 65536 for an action id. A last test fixes the threshold rule for
 * potions.
 */
#include <cmath>

#include "runtime/text.h"
#include "samples.h"
#include "state/combat/target_requests.h"
#include "state/inventory/inventory_requests.h"
#include "state/messages/npc_dialogue.h"
#include "state/messages/tavrin_ui_protocol.h"
#include "state/world/world_requests.h"

namespace orvessa {
namespace {

using namespace samples;
using Auto = AutomationRequests;
using Kind = ShortcutKind;
using Skills = InventorySkillRequests;

TEST(Requests, HaveTheirBytes) {
  const WorldPosition a{1, 2, -1}, b{4, 5, 6};
  // Coordinates are 32-bit little-endian integers, so -1 becomes ffffffff. The spaces only group
  // fields and are removed before comparing.
  const std::string atA = "01000000 02000000 ffffffff", atB = "04000000 05000000 06000000";
  // Argument order is not always wire order: Shot(9, 3, true) writes 9, then the flag, then 3.
  // Hunt shortcuts share the ordinary shortcut packets but are shifted by 264: slot 0 is sent as
  // 0x108 and slot 11 as 0x113. The 9 that begins the macro step is not sent at all. Say writes
  // its recipient for channel 2 and drops it for channel 25.
  const std::pair<Bytes, std::string> cases[] = {
      {MovementRequests::Move(a, b), "0f" + atA + atB + "01000000"},
      {MovementRequests::Stop(), "33"},
      {MovementRequests::Position(a, 7), "59" + atA + "07000000 00000000"},
      {ActionRequests::Use(65535, false, true), "56 ffff0000 00000000 01"},
      {ActionRequests::CoupleReply(16, 9, true), "d0 7800 10000000 01000000 09000000"},
      {VehicleRequests::Board(9, a), "53 09000000" + atA},
      {VehicleRequests::Leave(9, a), "54 09000000" + atA},
      {VehicleRequests::Move(9, a, b), "75 09000000" + atA + atB},
      {WorldActionRequests::Pickup({9}, a), "1f 09000000" + atA + "00"},
      {WorldActionRequests::Restart({1, 0x20}, 4), "7d 04000000 00000000 00000000"},
      {WorldActionRequests::Answer({{7}, 0, 9}, true), "c6 07000000 01000000 09000000"},
      {WorldActionRequests::Appearing(), "3a"},
      {DoorConfirmation{1140, 9}.Answer(false), "c6 74040000 00000000 09000000"},
      {TargetRequests::Attack(9, a, true), "01 09000000" + atA + "01"},
      {TargetRequests::SelectOnly(0), "d0 fe00 00000000 0000"},
      {TargetRequests::ClearTarget(), "48 0100"},
      {TargetRequests::CancelAction(), "48 0000"},
      {PlayerEffectRequests::Dispel(5, 1204, 2, 0), "d0 4800 05000000 b4040000 0200 0000"},
      {Skills::Inventory(), "14"},
      {Skills::Skills(), "50"},
      {Skills::UseItem(9, true), "19 09000000 01000000"},
      {Skills::Unequip(9), "16 09000000"},
      {Skills::Cast(9, true, false), "39 09000000 01000000 00"},
      {Skills::RegisterShortcut(Kind::Action, 119, 0, 0, 0), "3d 03000000 77000000 00 00000000 0000 0000 01000000"},
      {Skills::DeleteShortcut(9), "3f 09000000"},
      {InventoryItemActions::Drop(Item(9, 2), 2, a), "17 09000000 0200000000000000" + atA},
      {InventoryItemActions::Destroy(Item(9, 2), 1), "60 09000000 0100000000000000"},
      {InventoryItemActions::Crystallize(Item(9), 1), "2f 09000000 0100000000000000"},
      {SupplyRequests::Shot(9, 3, true), "d0 0d00 09000000 01000000 03000000"},
      {SupplyRequests::HpPotion(9), "3d 01000000 15010000 00 09000000 0000 0000 01000000"},
      {Auto::AutoPlay({16, true, false, 4, true, 70, 30, false, 2}),
       "d0 7701 1000 01 00 0400 01 46000000 1e000000 00 02"},
      {Auto::ShortcutAutoUse(-1, true), "d0 7101 ffff 01"},
      {Auto::RegisterHuntShortcut(11, Kind::Skill, 9, 3, 2, true),
       "3d 02000000 13010000 01 09000000 0300 0200 01000000"},
      {Auto::RegisterAutoUseShortcut(5, Kind::Action, 2, 0, 0, false),
       "3d 03000000 05000000 00 02000000 0000 0000 01000000"},
      {Auto::DeleteHuntShortcut(0), "3f 08010000"},
      {MacroRequests::Make({0, 7, "a", "", "b", {{9, 4, 2, 3, "c"}}}),
       "cd 00000000 61000000 0000 62000000 07000000 01 01 04 02000000 03 63000000"},
      {MacroRequests::Delete(9), "ce 09000000"},
      {ChatRequests::Location(), "b3 00000000"},
      {ChatRequests::Say("я", 25, "ignored"), "49 4f040000 19000000 00"},
      {ChatRequests::Say("a", 2, "b"), "49 61000000 02000000 00 62000000"},
      {TavrinUiProtocol::Hello("1"), "d0 000f 01 03000000 31000000"},
  };
  for (const auto& [bytes, expected] : cases) EXPECT_EQ(Hex(bytes), Replace(expected, " ", ""));

  // An overlong version is cut to 32 characters instead of being refused, so 40 and 32 letters
  // give equal packets.
  EXPECT_EQ(TavrinUiProtocol::Hello(std::string(40, 'v')), TavrinUiProtocol::Hello(std::string(32, 'v')));
  // These settings travel as a text command, and the two groups change places: 728 40 0 is written
  // before 5591 70 1, although it is passed second.
  EXPECT_EQ(SupplyRequests::ResourceSettings(5591, 70, true, 728, 40, false),
            WireWriter().C(0x23).S("resource_potions 1 728 40 0 5591 70 1").Bytes());
}

TEST(Requests, NameTheArgumentThatTheyRefuse) {
  // The reported name can stand for a whole group of arguments checked together. Shot(9, 4, true)
  // fails on the 4 but names itemId, and a potion percent of 101 is reported as targetMode. Order
  // matters too: 101 letters on the refused channel 5 report text, so the text is checked before
  // the channel. Zero is an error for Select but valid for SelectOnly, and an id of 0 is valid for
  // an Action shortcut but not for an Item.
  const std::pair<std::function<void()>, const char*> cases[] = {
      {[] { ActionRequests::Use(65536, false, false); }, "id"},
      {[] { ActionRequests::CoupleReply(19, 1, true); }, "actionId"},
      {[] { VehicleRequests::Move(0, {}, {}); }, "id"},
      {[] { WorldActionRequests::Pickup({}, {}); }, "item"},
      {[] { WorldActionRequests::Restart({1, 0x0B}, 2); }, "type"},
      {[] { TargetRequests::Select(0, {}, false); }, "objectId"},
      {[] { PlayerEffectRequests::Dispel(5, 1204, 0, 0); }, "level"},
      {[] { Skills::Cast(0, false, false); }, "value"},
      {[] { Skills::RegisterShortcut(Kind::Action, 120, 0, 0, 0); }, "index"},
      {[] { Skills::RegisterShortcut(Kind::Skill, 0, 5, 0, 0); }, "index"},
      {[] { Skills::RegisterShortcut(Kind::Item, 0, 0, 0, 0); }, "id"},
      {[] { Skills::DeleteShortcut(120); }, "index"},
      {[] { InventoryItemActions::Drop(Item(9, 2), 3, {}); }, "count"},
      {[] { InventoryItemActions::Destroy(Item(0), 1); }, "item"},
      {[] { SupplyRequests::Shot(9, 4, true); }, "itemId"},
      {[] { SupplyRequests::ResourceSettings(0, 50, true, 0, 50, false); }, "cpId"},
      {[] { SupplyRequests::ResourceSettings(0, 50, false, 728, 101, true); }, "cpId"},
      {[] { Auto::AutoPlay({.potionPercent = 101}); }, "targetMode"},
      {[] { Auto::ShortcutAutoUse(312, true); }, "position"},
      {[] { Auto::RegisterHuntShortcut(12, Kind::Skill, 1, 1, 0, true); }, "slot"},
      {[] { Auto::RegisterHuntShortcut(0, Kind::Item, 1, 1, 0, true); }, "slot"},
      {[] { Auto::RegisterAutoUseShortcut(0, Kind::Skill, 1, 0, 0, true); }, "id"},
      {[] { ChatRequests::Say("a", 5); }, "channel"},
      {[] { ChatRequests::Say(std::string(101, 'a'), 5); }, "text"},
      {[] { ChatRequests::Say("a\nb", 0); }, "text"},
      {[] { ChatRequests::Say("a", 2, " "); }, "recipient"},
      {[] { NpcDialogue::AutoFarmCommand("Autofarm on"); }, "command"},
      {[] { NpcDialogue::AutoFarmCommand("autofarm on\nadmin"); }, "command"},
  };
  // The loop variable must be a reference into the array, since its address minus the start gives
  // the case number shown on failure.
  for (const auto& each : cases) EXPECT_EQ(ParameterOf(each.first), each.second) << "case " << &each - cases;
}

TEST(Requests, APotionIsNeededAtItsThresholdAndBelow) {
  // With a threshold of 30, a value of 30 out of 100 needs a potion and 31 does not. The loop
  // stops at 99 because at 100 the full value meets the threshold and is an exception, checked
  // below.
  for (int percent = 1; percent < 100; ++percent) {
    EXPECT_TRUE(SupplyRequests::NeedsPotion(percent, 100, percent)) << percent;
    EXPECT_FALSE(SupplyRequests::NeedsPotion(percent + 1, 100, percent)) << percent;
  }
  // Even at a threshold of 100 nothing is needed when the value is full, the maximum is zero, the
  // current value is negative or not a number, or the maximum is infinite. A plain comparison
  // would accept several of these.
  for (const auto& [current, maximum] :
       {std::pair{100.0, 100.0}, {0, 0}, {-1, 100}, {std::nan(""), 100}, {1, HUGE_VAL}}) {
    EXPECT_FALSE(SupplyRequests::NeedsPotion(current, maximum, 100));
  }
}

}  // namespace
}  // namespace orvessa
