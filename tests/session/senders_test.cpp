/*
 * Checks the packets that the session's senders put on the wire. Each test brings the session to
 * the stage it needs, calls senders, and compares what reached the scripted server or how the
 * senders' tasks ended. A packet that cannot go out shows as false when the session is not in the
 * world, breaks or is disposed, as ArgumentError for bad input, and as CancelledError for a
 * cancelled macro.
 */
#include "scripted_server.h"
#include "session/senders/action_senders.h"
#include "session/senders/automation_senders.h"
#include "session/senders/inventory_senders.h"
#include "session/senders/message_senders.h"
#include "session/senders/movement_senders.h"
#include "session/senders/party_senders.h"
#include "session/senders/pet_senders.h"
#include "session/senders/prebuilt_senders.h"
#include "session/senders/social_senders.h"
#include "session/senders/world_senders.h"
#include "state/world/world_lifecycle.h"
#include "support/hex.h"

namespace orvessa {
namespace {

using namespace senders;
using testing::ElementsAre;
using testing::StartsWith;
using Senders = SessionTest;

TEST_F(Senders, SayWhetherBytesLeft) {
  ReachEntering();
  // Not in the world yet, so nothing goes out; a stray packet would reach ReachWorld in place of
  // its expected 11.
  EXPECT_FALSE(Await(Appearing(*session)));
  ReachWorld();
  EXPECT_TRUE(Await(MoveToward(*session, 0x0102)));
  EXPECT_THAT(Requests(), ElementsAre("4a02010000"));

  const Task<bool> pending = Clog();
  // The write is stuck when the server goes away. It ends with false instead of throwing, and the
  // session keeps a recoverable error that is not a DisposedError.
  server->Hang();
  EXPECT_FALSE(Await(pending));
  Failure();
  EXPECT_TRUE(session->Recoverable());
  EXPECT_FALSE(ErrorAs<DisposedError>(session->LastError()));
}

// Every argument differs from its neighbours, so that a sender which swaps two or takes the wrong builder shows.
TEST_F(Senders, SendTheirBytes) {
  ReachWorld();
  GameSession& s = *session;
  const WorldPosition a{1, 2, -1}, b{4, 5, 6};
  const std::string atA = "01000000 02000000 ffffffff", atB = "04000000 05000000 06000000";
  // Of 9, 57 and 5 just the 9 reaches the packets, followed by the amount 2 as eight bytes.
  const InventoryItem item{9, 57, 5};
  const KnownSkill skill{9, 3, 2};
  // The calls run while the table is built, top to bottom, so the packets are in table order
  // before the loop awaits the first. Quoted text stands for a string on the wire. Auto-hunt slot
  // 1 goes out as 09010000, which is 0x109 or 264 + 1, while auto-use slot 7 stays 7. The resource
  // potions swap their two groups: 5591, 70, true, 728, 40, false becomes 1 728 40 0 5591 70 1.
  const std::pair<Task<bool>, std::string> cases[] = {
      {Move(s, a, b), "0f" + atA + atB + "01000000"},
      {StopMoving(s), "33"},
      {ReportPosition(s, a, 7), "59" + atA + "07000000 00000000"},
      {BoardVehicle(s, 9, a), "53 09000000" + atA},
      {LeaveVehicle(s, 9, a), "54 09000000" + atA},
      {MoveInVehicle(s, 9, a, b), "75 09000000" + atA + atB},

      {UseAction(s, 9, true, false), "56 09000000 01000000 00"},
      {AnswerCoupleAction(s, 16, 9, true), "d0 7800 10000000 01000000 09000000"},
      {SelectTarget(s, 9, a), "1f 09000000" + atA + "00"},
      {ShowTargetInfo(s, 9, a), "1f 09000000" + atA + "01"},
      {AttackTarget(s, 9, a), "01 09000000" + atA + "00"},
      {SelectTargetOnly(s, 9), "d0 fe00 09000000 0000"},
      {ClearTarget(s), "48 0100"},
      {CancelAction(s), "48 0000"},
      {Dispel(s, 5, {9, 3, 2}), "d0 4800 05000000 09000000 0300 0200"},

      {Appearing(s), "3a"},
      {PickUp(s, {9}, a), "1f 09000000" + atA + "00"},
      {RestartAt(s, {1, 0x20}, 4), "7d 04000000 00000000 00000000"},
      {AnswerConfirmation(s, {{7}, 0, 9}, true), "c6 07000000 01000000 09000000"},
      {AnswerDoor(s, {1140, 9}, false), "c6 74040000 00000000 09000000"},
      {SyncCinema(s), "23 'voiced_dunmartv sync 2'"},
      {Say(s, "a", 2, "b"), "49 'a' 02000000 00 'b'"},
      {RequestNpcInfo(s, 77, NpcInfoSection::Stats, 2), "23 'user_npc_info 77 stats 2'"},

      {RequestInventory(s), "14"},
      {RequestSkills(s), "50"},
      {UseInventoryItem(s, 9), "19 09000000 00000000"},
      {CastSkill(s, 9, true), "39 09000000 01000000 00"},
      {RegisterShortcut(s, ShortcutKind::Skill, 7, 9, 3, 2), "3d 02000000 07000000 00 09000000 0300 0200 01000000"},
      {DeleteShortcut(s, 7), "3f 07000000"},
      {DropInventoryItem(s, item, 2, a), "17 09000000 0200000000000000" + atA},
      {DestroyInventoryItem(s, item, 2), "60 09000000 0200000000000000"},
      {CrystallizeInventoryItem(s, item, 2), "2f 09000000 0200000000000000"},
      {MakeMacro(s, {0, 7, "a", "", "b"}), "cd 00000000 'a' '' 'b' 07000000 00"},
      {DeleteMacro(s, 9), "ce 09000000"},

      {SetAutoPlay(s, {16, true, false, 4, true, 70, 30, false, 2}),
       "d0 7701 1000 01 00 0400 01 46000000 1e000000 00 02"},
      {SetShortcutAutoUse(s, 7, true), "d0 7101 0700 01"},
      {RegisterAutoHuntSkill(s, 1, skill, true), "3d 02000000 09010000 01 09000000 0300 0200 01000000"},
      {RegisterAutoHuntAction(s, 1, 9, false), "3d 03000000 09010000 00 09000000 0000 0000 01000000"},
      {DeleteAutoHuntShortcut(s, 1), "3f 09010000"},
      {RegisterAutoUseSkill(s, 7, skill, true), "3d 02000000 07000000 01 09000000 0300 0200 01000000"},
      {RegisterAutoUseAction(s, 7, 9, false), "3d 03000000 07000000 00 09000000 0000 0000 01000000"},
      {SetAutomaticShot(s, 9, 3, true), "d0 0d00 09000000 01000000 03000000"},
      {RegisterHpPotion(s, 9), "3d 01000000 15010000 00 09000000 0000 0000 01000000"},
      {SetResourcePotions(s, 5591, 70, true, 728, 40, false), "23 'resource_potions 1 728 40 0 5591 70 1'"},

      {InviteParty(s, "a", 3), "42 'a' 03000000"},
      {AnswerParty(s, true), "43 01000000"},
      {LeaveParty(s), "44"},
      {KickParty(s, "a"), "45 'a'"},
      {ChangePartyLeader(s, "a"), "d0 0c00 'a'"},
      {RequestPartyLootRule(s, 4), "d0 7600 04000000"},
      {AnswerPartyLootVote(s, true), "d0 7700 01000000"},

      {InviteFriend(s, "a"), "77 'a'"},
      {AnswerFriend(s, true), "78 00 01000000"},
      {RequestFriends(s), "79"},
      {RemoveFriend(s, "a"), "7a 'a'"},
      {RequestQuests(s), "62"},
      {RequestClan(s), "4d"},
      {RequestPledgeInfo(s, 9), "65 09000000"},
      {AnswerClan(s, true), "27 01000000"},
  };
  std::vector<std::string> expected;
  for (const auto& [sending, hex] : cases) {
    EXPECT_TRUE(Await(sending)) << hex;
    expected.push_back(support::Wire(hex));
  }
  // Compares the entire sequence, so an extra packet fails as well as a wrong one.
  EXPECT_THAT(Requests(), testing::ElementsAreArray(expected));
}

TEST_F(Senders, ACommandFollowsAHello) {
  ReachWorld();
  const auto hello = StartsWith("d0000f"), chat = StartsWith("49");
  for (const char* text : {" /LOC ", ".menu", ".5"}) Await(Say(*session, text, 0));
  for (const char* command : {"", "open"}) Await(TavrinCommand(*session, command));
  EXPECT_THAT(Requests(), ElementsAre(StartsWith("b3"), hello, chat, chat, hello, StartsWith("236f00")));
}

// Say puts its refusal in the returned task, while the other senders must throw without being
// awaited.
TEST_F(Senders, WhatIsRefusedSendsNothing) {
  ReachWorld();
  EXPECT_TRUE(ErrorAs<ArgumentError>(Say(*session, "." + std::string(100, 'a'), 0).Error()));
  EXPECT_EQ(Thrown([&] { RegisterAutoHuntSkill(*session, 0, {.id = 1, .passive = true}, true).Ignore(); }),
            "ArgumentError: An available active skill is required");
  EXPECT_THROW(RegisterAutoUseSkill(*session, 0, {.id = 1, .disabled = true}, true).Ignore(), ArgumentError);
  EXPECT_THROW(SendSidebar(*session, {0xD0, 1}).Ignore(), ArgumentError);
  EXPECT_THROW(SendPrimeShop(*session, {0xD1, 1, 0}).Ignore(), ArgumentError);
  // Covers the overlong dot command too: not even a hello may go out for it.
  EXPECT_THAT(Requests(), testing::IsEmpty());
}

TEST_F(Senders, ACancelledMacroWithdrawsOnlyItsOwnRequests) {
  ReachWorld();
  // With the stream clogged, the sends that follow stay queued, where a cancel can still withdraw
  // them.
  Clog().Detach();
  const CancelSource macro;
  const auto step = [&] { return Say(*session, ".buff", 0); };
  const Task<bool> withdrawn = GameSession::WithMacroRequest(step, macro.Token());
  Ping(*session).Detach();
  macro.Cancel();
  EXPECT_THROW(Await(withdrawn), CancelledError);
  // The token is already cancelled, so the step must not run at all; if it did, its IoError would
  // come out instead.
  EXPECT_THROW(Await(GameSession::WithMacroRequest([]() -> Task<bool> { throw IoError("ran"); }, macro.Token())),
               CancelledError);
  // The ping was queued outside the macro and survives; nothing of .buff does.
  EXPECT_THAT(Requests(), ElementsAre("b1"));
}

TEST_F(Senders, DisposalCompletesThoseThatWait) {
  ReachWorld();
  // One write is stuck in the stream and one queued behind it. Disposal completes both with false,
  // unlike the CancelledError of a cancelled macro.
  const Task<bool> writing = Clog(), waiting = Ping(*session);
  session->Dispose();
  EXPECT_FALSE(Await(writing));
  EXPECT_FALSE(Await(waiting));
}

}  // namespace
}  // namespace orvessa
