/*
 * Plays the clan window as a leader and as a plain member, and checks the grouping of its roster
 * without a window. The fixture enters the clan and discards what that has sent, so the tests
 * compare only the packets they cause. They follow a change from the tap over the review or
 * question to the request, and then to the store or the screen. Some leave the world and return,
 * to see what the server has kept, and others stay silent or hand in packets themselves to test
 * timeouts and invitations.
 */
#include "community/clan/clan_management.h"
#include "community/clan/clan_member_rows.h"
#include "community/clan/clan_relations.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/social_packets.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Kind = GameWindowKind;

// The row ends in the player's number, 500005, which the request for the invitation carries too.
constexpr const char* Eira = "#clan-invite-player-500005";

struct ClanWindows : testing::Test {
  // The rank is the command that is played first. ClanMembership passes "clan 1" and has the same
  // window with fewer rights.
  explicit ClanWindows(const char* rank = "clan 2") {
    rig.Command(rank);
    rig.Sent();
  }
  void Open(const char* tab) {
    rig.Open(Kind::Clan);
    rig.Tap(tab);
  }
  // Leaves the world, and enters it with this character.
  void Return(std::string_view name) {
    // One step stands on each line: the first opens the way out, the second confirms it.
    rig.Play("exit\ntap #exit-to-lobby");
    rig.Play(Concat("tap ", name, "\ntap .lobby-enter"));
    // Each poll moves the clock by 0.05 s. Being in the world is not enough; the client must also
    // have finished its work.
    rig.Until([&] {
      rig.clock.Advance(0.05);
      return rig.client.InWorld() && !rig.client.busy;
    });
    rig.Settle();  // waits until the server has let him in, too
  }
  // Presses a button that asks for a second press.
  void TapTwice(std::string_view button) {
    rig.Tap(button);
    EXPECT_TRUE(rig.Sees("Нажмите ещё раз"));
    rig.Advance(1);
    rig.Tap(button);
  }
  WindowRig rig{{}, /*inhabitants=*/12};
};

struct ClanMembership : ClanWindows {
  ClanMembership() : ClanWindows("clan 1") {}
};

// Builds units whose members are numbered through, so a name occurs only once: with 1500 members
// unit 31 ends with 31 * 1500 + 1499 = 47999. Every third member is online, beginning with the
// first.
Snapshot<ClanUnitMap> Units(int units, int members) {
  ClanUnitMap all;
  for (int type = 0; type < units; ++type) {
    std::vector<ClanMember> people;
    for (int i = 0; i < members; ++i)
      people.push_back({.name = Concat("м", type * members + i), .level = 40, .online = i % 3 == 0});
    all.Set(type, std::make_shared<const Clan>(
                      Clan{.id = 5, .type = type, .name = Concat("Отряд ", type)}.WithMembers(std::move(people))));
  }
  return std::make_shared<const ClanUnitMap>(std::move(all));
}

TEST(ClanMemberRows, GroupsAndFiltersWithoutGroupingAnew) {
  ClanMemberRows rows;
  const auto units = Units(32, 1500);
  EXPECT_TRUE(rows.Update(units, "", false));
  // 32 units of 1500 make 48000 members, and each unit adds a row for its heading.
  EXPECT_EQ(rows.Rows().size(), 48032u);
  // A new map with the same units, and a filter of blanks only, count as no change. Update returns
  // false and the rows stay.
  EXPECT_FALSE(rows.Update(std::make_shared<const ClanUnitMap>(*units), "  ", false));
  // Row 0 is the heading of the first unit, so its members are the rows 1 to 1500.
  EXPECT_TRUE(rows.Rows()[1].member->online && !rows.Rows()[1500].member->online);
  // The filter ignores the blanks around it and the case of the letter. The one member found is
  // under the heading of his unit, which is now the first row.
  EXPECT_TRUE(rows.Update(units, " М47999 ", false));
  EXPECT_EQ(std::pair(rows.MemberCount(), rows.Rows()[0].unit->name), std::pair(1, std::string("Отряд 31")));
  EXPECT_TRUE(rows.Update(units, "", true));
  // 500 of each 1500 are online, and there are 32 units.
  EXPECT_EQ(rows.MemberCount(), 16000);
  // 32 units were accepted above, one more is refused as bad data, and a filter of 65 characters
  // is out of range.
  EXPECT_THROW(rows.Update(Units(33, 1), "", false), DataError);
  EXPECT_THROW(rows.Update(units, std::string(65, 'a'), false), RangeError);
}

TEST_F(ClanWindows, ALongRosterScrollsWithoutARebuild) {
  // Two special units and the numbers 0 to 29 make the 32 units, again 48000 members.
  std::vector<int> types{ClanUnitNumber::Academy, ClanUnitNumber::Elite};
  for (int type = 0; type < 30; ++type) types.push_back(type);
  for (const int type : types) {
    std::vector<ClanMember> people;
    for (int i = 0; i < 1500; ++i)
      people.push_back({.name = Concat(i, char('A' + type % 64)), .level = 40, .online = true});
    rig.Receive(packets::ClanRoster(Clan{.type = type, .name = Concat("Отряд ", type), .leader = "0A"}
                                        .WithOverview(ClanOverview{.id = 501, .serverId = 1, .level = 5})
                                        .WithMembers(std::move(people))));
  }
  Open("#clan-tab-1");
  EXPECT_TRUE(rig.Sees("Показано участников: 48000"));
  // Taken after the window has settled, so that only the scrolling can raise it.
  const int before = rig.features.uiPass.RebuildCount();
  const Ref<ListView> list = rig.player.Get<ListView>("#clan-member-list");
  for (const float share : {0.25f, 0.5f, 1.f}) {
    list->Scroller()->ScrollTo({0, list->Scroller()->Limit().y * share});
    rig.player.Frame();
  }
  // The end of the list: as text 999 comes after 1499. The letter lies 36 after A, which none of
  // the units 0 to 29 can give, so it belongs to one of the two special units.
  EXPECT_TRUE(rig.Sees("999e"));
  EXPECT_EQ(rig.features.uiPass.RebuildCount(), before);
  // Only a few rows have elements, however long the roster is.
  EXPECT_LT(list->FindAll(".clan-member").size(), 40u);
}

TEST_F(ClanWindows, TheRosterIsAskedForOnceAndSilenceIsSaid) {
  // Muted before the window opens, so a request at opening would show up below.
  rig.Mute("4d");
  rig.Open(Kind::Clan);
  EXPECT_THAT(rig.Sent("4d"), IsEmpty());  // the roster came with the membership
  rig.Tap("#clan-refresh");
  // Locked while the request is out, and free again once the silence has been reported.
  EXPECT_FALSE(rig.Enabled("#clan-refresh"));
  rig.Advance(5.1);
  EXPECT_TRUE(rig.Sees("Сервер не ответил на обновление.") && rig.Enabled("#clan-refresh"));
  EXPECT_EQ(rig.log.Count("[OVClan] phase=request opcode=0x4D bytes=1 known=1 clanId=501 units=3"), 1);
  EXPECT_EQ(rig.log.Count("[OVClan] phase=timeout"), 1);
  // The clan is lost while the window is open, and the window must change to the search for a new
  // one.
  rig.Command("clan 0");
  EXPECT_TRUE(rig.Sees("Персонаж не состоит в клане") && rig.Sees("#clan-open-search"));
}

TEST_F(ClanWindows, AReviewedInvitationBringsANewMember) {
  Open("#clan-tab-2");
  rig.Tap(Eira);
  rig.Tap("#clan-invite");
  // The review only asks. The request goes out with the confirmation, and there is exactly one.
  EXPECT_TRUE(rig.Sees("Пригласить «Эйра» в «Фонарщики»?"));
  rig.Tap("#clan-review-confirm");
  EXPECT_THAT(rig.Sent("26"), ElementsAre("2625a1070000000000"));
  rig.Advance(1);
  EXPECT_TRUE(rig.windows.Get<ClanManagement>().store.FindMember("Эйра"));
}

TEST_F(ClanWindows, WhatIsSentAsTheViewIsResetSaysNothingInTheNext) {
  ClanManagement& management = rig.windows.Get<ClanManagement>();
  Open("#clan-tab-2");
  rig.Tap(Eira);
  rig.Tap("#clan-invite");
  // Detach lets the request run on without waiting for it, so the view is reset while it is under
  // way. Its result must not appear as a notice in the new view.
  management.Confirm().Detach();
  management.ResetView();
  rig.Settle();
  EXPECT_EQ(management.Notice(), "");
}

TEST_F(ClanWindows, TheLeaderChangesAMembersTitleAndTheRightsOfARank) {
  Open("#clan-tab-2");
  rig.Tap("Лада");
  rig.Tap("#clan-member-details");
  // The blanks around the title are cut off before it is sent, and the store has the short form as
  // well.
  rig.Type("#clan-title", " Смотрящая ");
  rig.Tap("#clan-title-give");
  EXPECT_THAT(rig.Sent("0b"), ElementsAre(support::Wire("0b 'Лада' 'Смотрящая'")));
  EXPECT_TRUE(rig.Sees("Титул выдан."));
  EXPECT_EQ(rig.windows.Get<ClanManagement>().store.Member()->title, "Смотрящая");

  rig.Tap("#clan-rank-power");
  rig.Tap("#clan-privilege-32-row");
  rig.Tap("#clan-change-privileges");
  EXPECT_TRUE(rig.Sees("нет → да"));
  rig.Tap("#clan-review-confirm");
  // The rights of rank 6 are asked for, changed, and then asked for anew, so the window shows what
  // the server has and not what it sent.
  EXPECT_THAT(rig.Sent("cc"), ElementsAre("cc0600000000000000", "cc060000000200000028000000", "cc0600000000000000"));
  rig.Advance(1);
  rig.Tap("#clan-privilege-32-row");
  rig.Tap("#clan-change-privileges");
  EXPECT_TRUE(rig.Sees("да → нет")) << "what was given by mistake is taken back";
}

TEST_F(ClanWindows, WhatTheLeaderHasChangedIsSoWhenHeReturns) {
  // Opens the member's details from the start each time, so it can be used before and after the
  // return.
  const auto title = [&] {
    Open("#clan-tab-2");
    rig.Tap("Лада");
    rig.Tap("#clan-member-details");
    return rig.windows.Get<ClanManagement>().store.Member()->title;
  };
  EXPECT_EQ(title(), "");
  rig.Type("#clan-title", "Смотрящая");
  rig.Tap("#clan-title-give");
  rig.Advance(1);
  // The new entry into the world loads the clan again. The title can then only come from what the
  // server has kept.
  Return("Мирта");
  EXPECT_EQ(title(), "Смотрящая");
}

TEST_F(ClanMembership, WhatTheRightsDoNotAllowIsNotThere) {
  Open("#clan-tab-2");
  rig.Tap("Лада");
  rig.Tap("#clan-member-details");
  rig.Tap("#clan-rank-power");
  // What is forbidden is not shown at all, not even as a locked button. Leaving the clan stays
  // open to a plain member.
  for (const char* forbidden : {"#clan-member-expel", "#clan-invite", "#clan-title", "#clan-change-rank",
                                "#clan-unit-100", "#clan-privilege-32", "#clan-change-privileges"})
    EXPECT_FALSE(rig.Sees(forbidden)) << forbidden;
  EXPECT_TRUE(rig.Enabled("#clan-leave"));
  rig.Tap("#clan-tab-3");
  EXPECT_TRUE(rig.Sees("Гребцы") && !rig.Sees("#clan-war-declare") && !rig.Sees("Прекратить"));
  rig.Tap("#clan-tab-4");
  EXPECT_TRUE(rig.Sees("Береговой союз") && !rig.Sees("#clan-ally-invite") && !rig.Sees("Распустить"));
  // The other two clan windows must follow the same rights.
  rig.Open(Kind::ClanDevelopment);
  EXPECT_FALSE(rig.Sees("#clan-level-up") || rig.Sees("#clan-notice-save"));
  rig.Open(Kind::ClanSearch);
  EXPECT_FALSE(rig.Sees("#clan-search-tab-3"));
}

TEST_F(ClanWindows, TwoCharactersOfOneAccountShareTheirClan) {
  for (const char* name : {"Дорн", "Сайлас"}) {
    Return(name);
    rig.Command("clan");
    // Both look for the same member, so each of them must have received the roster of the one
    // clan. The log below makes sure that no packet was dropped on the way.
    EXPECT_TRUE(rig.windows.Get<ClanManagement>().store.FindMember("Дорн"));
  }
  EXPECT_EQ(rig.log.Count("dropped packet"), 0);
}

TEST_F(ClanWindows, AWarIsAskedAboutDeclaredAndReadAnew) {
  Open("#clan-tab-3");
  // Locked as long as no name has been entered.
  EXPECT_TRUE(rig.Sees("Взаимная война") && !rig.Enabled("#clan-war-declare"));
  rig.Type("#clan-war-name", " Рудокопы ");
  rig.Tap("#clan-war-declare");
  // Discards what came before, because the expectation below compares every packet: the
  // declaration with the name trimmed, and then the two requests that read the wars anew.
  rig.Sent();
  rig.Tap("#clan-question-confirm");
  EXPECT_THAT(rig.Sent(),
              ElementsAre(support::Wire("03 'Рудокопы'"), "d017000000000000000000", "d017000000000001000000"));
  EXPECT_TRUE(rig.Sees("Клану «Рудокопы» объявлена война.") && rig.Sees("Мы объявили войну"));
}

TEST_F(ClanWindows, AnotherClanJoinsTheAllianceAndItsLinesStayOutOfTheChat) {
  // Keeps the sandbox from answering, so that only the message below tells the window about the
  // alliance.
  rig.Mute("2e");
  Open("#clan-tab-4");
  const std::int64_t lines = rig.client.stores.chat.Revision();
  rig.Receive(packets::SystemMessage({465}));
  EXPECT_TRUE(rig.Sees("Клан не состоит в альянсе"));
  // The message changes the window and must not add a line to the chat.
  EXPECT_EQ(rig.client.stores.chat.Revision(), lines);
  rig.Mute("");
  rig.Tap("#clan-refresh");
  // The alliance is back, but nobody has been chosen yet, and the invitation stays locked until
  // then.
  EXPECT_TRUE(rig.Sees("Береговой союз") && !rig.Enabled("#clan-ally-invite"));
  rig.Tap("Бруно");
  rig.Tap("#clan-ally-invite");
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("Рудокопы"));
}

TEST_F(ClanWindows, AnInvitationIntoAnAllianceRefusesItselfAlsoBehindAnother) {
  const std::string invitation = "bb 07000000 'Горный союз' '' 'Бруно'";
  // The 2 is taken off the 15 s that an invitation lasts, so 13 are left.
  rig.windows.Apply({support::FromHex(invitation), 0, 2});
  rig.Settle();
  EXPECT_TRUE(rig.Sees("13 с") && rig.features.ui.open.clanInvitation);
  rig.Tap("#ally-invitation-accept");
  EXPECT_THAT(rig.Sent("8d"), ElementsAre("8d01000000"));
  rig.Receive(invitation);
  // An invitation into a clan covers the one into the alliance. The hidden one must still run out
  // after its 15 s and send the refusal, 0 where accepting sent 1.
  rig.Receive(packets::ClanInvitation({8, "Эйра", "Рудокопы"}));
  EXPECT_FALSE(rig.Sees("#ally-invitation"));
  rig.Advance(15.1);
  EXPECT_THAT(rig.Sent("8d"), ElementsAre("8d00000000"));
}

}  // namespace
}  // namespace orvessa
