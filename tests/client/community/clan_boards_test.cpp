/*
 * Plays the windows for clan development, clan search and residences, and checks the names and
 * countdowns of residences directly. The fixture gives each test its own rig, and Become brings
 * the character into a clan. Most requests are tested in one of three ways: the sandbox answers
 * them, or they are muted and the test hands in the server's packet itself, or time runs on until
 * the window reports the silence. Open discards what opening a tab has sent, so later expectations
 * see only the test's own actions.
 */
#include "community/clan_development/clan_development_window.h"
#include "community/clan_search/clan_search_window.h"
#include "community/residences/residence_names.h"
#include "community/residences/residences_window.h"
#include "sample_game/items.h"
#include "sample_game/messages.h"
#include "sandbox/packets/clan_packets.h"
#include "sandbox/packets/message_packets.h"
#include "state/messages/message_ids.h"
#include "support/client/careful_player.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Kind = GameWindowKind;

struct ClanBoards : testing::Test {
  // The rank is a whole command: "clan 2" gives the rights of the leader and "clan 1" those of a
  // plain member. The packets that follow from it are discarded.
  void Become(const char* rank) {
    rig.Command(rank);
    rig.Command("give 57 100000");
    rig.Sent();
  }
  // For buttons that ask before they act. The question is gone after 4.1 s at the latest, as the
  // test of the masteries shows, so the second press after one second is in time.
  void TapTwice(std::string_view button) {
    rig.Tap(button);
    EXPECT_TRUE(rig.Sees("Нажмите ещё раз"));
    rig.Advance(1);
    rig.Tap(button);
  }
  WindowRig rig{{}, /*inhabitants=*/12};
};

// ---- Development

struct ClanDevelopment : ClanBoards {
  ClanDevelopment() { Become("clan 2"); }
  // May be called again after the window was closed. A request that opening itself sends cannot be
  // checked afterwards, because Sent is emptied here.
  void Open(const char* tab) {
    rig.Open(Kind::ClanDevelopment);
    rig.Tap(tab);
    rig.Sent();
  }
  const ClanDevelopmentRecords& Records() const { return rig.windows.Get<ClanDevelopmentWindow>().store.Records(); }
};

TEST_F(ClanDevelopment, AMissionPaysOnceAndTheOpenOnesStandFirst) {
  Open("#clan-development-tab-1");
  // 1104 stands before 1103, so the order follows what is open and not the numbers.
  EXPECT_LT(rig.player.Get("#clan-mission-1104")->Index(), rig.player.Get("#clan-mission-1103")->Index());
  EXPECT_TRUE(rig.Sees("мастерство №14") && !rig.Sees("#clan-mission-claim-1105"));
  rig.Tap("#clan-mission-claim-1101");
  EXPECT_THAT(rig.Sent("d043"), ElementsAre("d043014d040000"));
  EXPECT_TRUE(rig.Sees("Награда за задание получена.") && rig.Sees("Наград получено сегодня: 2 / 3"));
  // The claim of 1101 was the second of three for the day, so this one reaches the limit.
  rig.Tap("#clan-mission-claim-1104");
  EXPECT_TRUE(rig.Sees("Дневной лимит"));
  // A window in which nothing happens must not allocate.
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
}

TEST_F(ClanDevelopment, AMasteryTakesTwoPressesAndOpensTheNext) {
  Open("#clan-development-tab-3");
  TapTwice("#clan-mastery-learn-1");
  EXPECT_THAT(rig.Sent("d045"), ElementsAre("d0450101000000"));
  EXPECT_TRUE(rig.Sees("Мастерство изучено.") && rig.Sees("Очки мастерства: 2 из 3"));
  rig.Tap("#clan-mastery-reset");
  // No second press comes, so the question has to withdraw by itself.
  rig.Advance(4.1);
  EXPECT_FALSE(rig.Sees("Нажмите ещё раз"));
}

TEST_F(ClanDevelopment, ALevelIsRaisedWhenTheClansRecordSaysSo) {
  rig.Command("clan-level 3");
  Open("#clan-development-tab-0");
  rig.Mute("d04101");
  TapTwice("#clan-level-up");
  // This packet decides nothing alone. The first time the clan's record follows with level 4 and
  // counts as success; the second time nothing follows, and after 5.1 s the attempt has failed.
  rig.Receive(packets::ClanLevel(501, {1, 2, 3}));
  EXPECT_FALSE(rig.Sees("Повысить уровень не удалось"));
  rig.Command("clan-level 4");
  EXPECT_TRUE(rig.Sees("Уровень клана повышен до 4."));
  TapTwice("#clan-level-up");
  rig.Receive(packets::ClanLevel(501, {1, 2, 3}));
  rig.Advance(5.1);
  EXPECT_TRUE(rig.Sees("Повысить уровень не удалось"));
}

TEST_F(ClanDevelopment, ABasketIsBoughtLineByLineWhereverThePlayerLooks) {
  Open("#clan-development-tab-4");
  EXPECT_FALSE(rig.Enabled("#clan-shop-buy"));
  rig.Tap("#clan-shop-1539");
  // The second tap takes the item out again, which the hint about an empty basket shows. The third
  // puts it back.
  rig.Tap("#clan-shop-1539");
  EXPECT_TRUE(rig.Sees("Выберите товар слева"));
  rig.Tap("#clan-shop-1539");
  rig.Type("#clan-shop-amount-1539", "2");
  // An amount of 2 gives 20 pieces for 600, so one lot is 10 pieces for 300.
  EXPECT_TRUE(rig.Sees("× 20 · 600 остр"));
  rig.Mute("d04f");
  rig.Tap("#clan-shop-buy");
  // The request names item 1539 and 2 lots, not 20 pieces.
  EXPECT_THAT(rig.Sent("d04f"), ElementsAre("d04f010306000002000000"));
  // The answer arrives while another tab is shown. It must still be reported and empty the basket.
  rig.Tap("#clan-development-tab-5");
  rig.Receive(packets::ClanPurchase(0));
  EXPECT_TRUE(rig.Sees("Покупка завершена."));
  rig.Tap("#clan-development-tab-4");
  EXPECT_TRUE(rig.Sees("Выберите товар слева"));
}

TEST_F(ClanDevelopment, TheShopsPicturesExplainAndPutNothingIntoTheBasket) {
  Open("#clan-development-tab-4");
  for (const int item : {sample::item::HealingPotion, sample::item::TideBlade}) {  // the blade is locked
    LookAtScreen(rig.player);
    // Aims at the picture inside the row. A tap on the row itself would put the item into the
    // basket.
    rig.player.Tap(rig.player.Get(Concat("#clan-shop-", item))->Find(".commerce-icon"));
    rig.Settle();
    EXPECT_TRUE(rig.Sees("#tooltip-close")) << item;
    rig.Tap("#tooltip-close");
  }
  EXPECT_TRUE(rig.Sees("Выберите товар слева"));
}

TEST_F(ClanDevelopment, AClosedWindowEndsTheRun) {
  Open("#clan-development-tab-1");
  rig.Tap("#clan-mission-claim-1101");  // which earns the fame for the purchases
  rig.Tap("#clan-development-tab-4");
  rig.Tap("#clan-shop-1539");
  rig.Tap("#clan-shop-5592");
  rig.Mute("d04f");
  // The basket is bought one line after the other, and only the first request is out when the
  // window closes. Its answer reaches the window opened next and removes 1539, but 5592 must stay
  // unbought.
  rig.Tap("#clan-shop-buy");
  rig.Tap("#window-close");
  Open("#clan-development-tab-4");
  rig.Receive(packets::ClanPurchase(0));
  EXPECT_TRUE(!rig.Sees("#clan-shop-deal-1539") && rig.Sees("#clan-shop-deal-5592"));
  // Open has discarded the first request, so any packet here would be a second purchase.
  EXPECT_THAT(rig.Sent("d04f"), IsEmpty()) << "nothing more was agreed to";
}

TEST_F(ClanDevelopment, TheServersMessageSaysWhyAnAnswerIsMissing) {
  const Bytes earned =
      packets::SystemMessage({sample::message::Earned, {{.type = SystemMessageArgument::Number, .number = 50}}});
  Open("#clan-development-tab-6");
  rig.Mute("d0ca");
  rig.Type("#clan-enemy-name", "Нет таких");
  TapTwice("#clan-enemy-add");
  rig.Receive(packets::SystemMessage({MessageId::NoSuchClan}));
  // A message that has nothing to do with the request comes after the refusal and must not take
  // its place. The reason is shown once the wait for an answer is over.
  rig.Receive(earned);
  rig.Advance(5.1);
  EXPECT_TRUE(rig.Sees("Такого клана нет."));

  rig.Tap("#clan-development-tab-4");
  rig.Tap("#clan-shop-1539");
  rig.Mute("d04f");
  rig.Tap("#clan-shop-buy");
  // The invitation covers the window at the moment when the refusal arrives. The reason must be
  // kept until the window is back.
  rig.Command("invite-party");
  rig.Receive(packets::SystemMessage({MessageId::TooHeavy}));  // while a question covers the window
  rig.Tap("#party-invitation-reject");
  rig.Advance(5.1);
  EXPECT_TRUE(rig.Sees("Превышен допустимый вес."));
}

TEST_F(ClanBoards, AnInvitationEndsWithTheServersRefusal) {
  Become("clan 2");
  rig.Open(Kind::ClanSearch);
  rig.Tap("#clan-search-tab-4");
  rig.Mute("d0ba");
  rig.Tap("Пригласить");
  // An unrelated message neither appears in the window nor ends the wait. Only the refusal that
  // follows does.
  rig.Receive(
      packets::SystemMessage({sample::message::Earned, {{.type = SystemMessageArgument::Number, .number = 50}}}));
  EXPECT_FALSE(rig.Sees("Получено опыта"));
  rig.Receive(packets::SystemMessage({sample::message::NotOnline, {{.text = "Лада"}}}));
  EXPECT_TRUE(rig.Sees("Лада сейчас не в игре."));
}

TEST_F(ClanBoards, AClanThatIsJoinedWhileTheWindowIsOpenShowsItsNotice) {
  // The order matters: the window is already open without a clan when the clan is joined.
  rig.Open(Kind::ClanDevelopment);
  Become("clan 2");
  rig.Tap("#clan-development-tab-0");
  EXPECT_TRUE(rig.Sees("#clan-notice-text"));
}

TEST_F(ClanDevelopment, TheNoticeIsWrittenOnASmallScreen) {
  rig.Resize(1600, 720, 2);
  Open("#clan-development-tab-0");
  // Saves the text as it is. The packet proves that the button can be reached on this screen and
  // works without a change.
  rig.Tap("#clan-notice-save");
  EXPECT_THAT(rig.Sent("d0cd"), testing::SizeIs(1));
}

TEST_F(ClanDevelopment, TheNoticeIsLoadedAtEachOpening) {
  const auto notice = [this] { return rig.player.Get<TextField>("#clan-notice-text")->Value(); };
  Open("#clan-development-tab-0");
  const std::string saved = notice();
  rig.Type("#clan-notice-text", "Сбор в девять");
  rig.Tap("#clan-development-tab-1");
  rig.Tap("#clan-development-tab-0");
  EXPECT_EQ(notice(), "Сбор в девять");
  // Changing tabs keeps the draft, but closing the window drops it, and the next opening shows the
  // saved text.
  rig.Tap("#window-close");
  Open("#clan-development-tab-0");
  EXPECT_EQ(notice(), saved);
}

TEST_F(ClanDevelopment, ANoticeThatIsGoneOnWithStaysWhenTheFirstPartIsSaved) {
  Open("#clan-development-tab-0");
  rig.Mute("d0cd");
  rig.Type("#clan-notice-text", "Сбор");
  rig.Tap("#clan-notice-save");
  rig.Type("#clan-notice-text", "Сбор в девять");
  // The answer carries the text that was saved, not what was typed since. It confirms the saving
  // but must leave the longer text in the field.
  rig.Receive(packets::ClanAnnouncement({"Сбор", Records().notice->enabled}));
  EXPECT_TRUE(rig.Sees("Объявление клана сохранено."));
  EXPECT_EQ(rig.player.Get<TextField>("#clan-notice-text")->Value(), "Сбор в девять");
}

TEST_F(ClanBoards, WithoutAClanOnlyTheRankingIsOpen) {
  rig.Open(Kind::ClanDevelopment);
  // No Become here, so the character has no clan.
  EXPECT_TRUE(rig.Sees("Рейтинг кланов") && rig.Sees("Белый след") && !rig.Sees("#clan-development-tab-0"));
  rig.Tap("#clan-ranking-search");
  EXPECT_EQ(rig.windows.Window(), Kind::ClanSearch);
}

// ---- The search

TEST_F(ClanBoards, AnApplicationIsSentAndNamed) {
  rig.Open(Kind::ClanSearch);
  // Part of a name is enough for the search. It removes 502 and keeps 504.
  rig.Type("#clan-search-query", "рудо");
  rig.Tap("#clan-search-find");
  EXPECT_FALSE(rig.Sees("#clan-board-502"));
  rig.Tap("#clan-board-504");
  EXPECT_TRUE(rig.Sees("Спускаемся в старые копи"));
  rig.Sent();
  rig.Type("#clan-apply-message", "Возьмите");
  rig.Tap("#clan-apply");
  // The number after the zeros is 504, the clan that was chosen above.
  EXPECT_THAT(rig.Sent("d0d8"), ElementsAre(support::Wire("d0 d800 00000000 f8010000 'Возьмите'")));
  EXPECT_TRUE(rig.Sees("Заявка отправлена.") && rig.Sees("Обновить заявку"));
  rig.Tap("#clan-search-tab-1");
  EXPECT_TRUE(rig.Sees("Заявка ждёт ответа лидера"));
}

TEST_F(ClanBoards, AnApplicantIsAccepted) {
  Become("clan 2");
  rig.Open(Kind::ClanSearch);
  rig.Tap("#clan-search-tab-3");
  // The number is taken from the store, so the test does not depend on whom the sandbox lets
  // apply.
  const std::int32_t applicant = rig.windows.Get<ClanSearchWindow>().store.Applicants()->at(0).playerId;
  rig.Tap(Concat("#clan-applicant-", applicant));
  EXPECT_TRUE(rig.Sees("Вожу лодку"));
  rig.Tap("#clan-applicant-accept");
  EXPECT_TRUE(rig.Sees("Заявок: 1") && !rig.Sees(Concat("#clan-applicant-", applicant)));
  rig.Mute("d0dc");
  // One application is left, so the first row is the only one.
  rig.Tap(".board-row");
  rig.Tap("#clan-applicant-reject");
  rig.Advance(1);
  rig.Tap("#clan-applicant-reject");
  // The rejection is muted, so the list does not change, and after 5.1 s the window must say so.
  rig.Advance(5.1);
  EXPECT_TRUE(rig.Sees("Сервер не изменил список."));
}

TEST_F(ClanBoards, ASavedAdvertStaysInTheEditor) {
  Become("clan 2");
  const auto detail = [this] { return rig.player.Get<TextField>("#clan-advert-detail")->Value(); };
  rig.Open(Kind::ClanSearch);
  rig.Tap("#clan-search-tab-2");
  const std::string saved = detail();
  rig.Type("#clan-advert-detail", "Сбор у маяка");
  rig.Tap("#clan-search-tab-3");
  rig.Tap("#clan-search-tab-2");
  // Unlike the clan's notice, an unsaved advert does not outlast a change of tabs.
  EXPECT_EQ(detail(), saved) << "it is loaded whenever the page is entered";

  rig.Mute("d0d7");  // the client does not learn the new advert
  rig.Type("#clan-advert-detail", "Сбор у маяка");
  rig.Tap("#clan-advert-save");
  EXPECT_TRUE(rig.Sees("Объявление сохранено."));
  // The store still has the old advert, and the editor must not fall back to it after saving.
  EXPECT_EQ(detail(), "Сбор у маяка");
}

// ---- Residences

TEST_F(ClanBoards, AClanSignsUpForASiegeAndWithdraws) {
  Become("clan 2");
  rig.Visit("residences");
  EXPECT_TRUE(rig.Sees("Дунмарский замок") && rig.Sees("Нападение · 1"));
  rig.Sent();
  rig.Tap("#res-join-attack");
  EXPECT_THAT(rig.Sent("ad"), ElementsAre("ad010000000100000001000000"));
  EXPECT_TRUE(rig.Sees("Фонарщики · ваш клан") && rig.Sees("Клан записан на осаду."));
  rig.Tap("#res-cancel");
  // Withdrawing must free the button again, so that the clan can sign up once more.
  EXPECT_TRUE(rig.Enabled("#res-join-attack"));
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  rig.Mute("ab");
  rig.Tap("#res-tab-2");
  // The residences wait longer than the clan windows: here the silence is reported after 8.1 s.
  rig.Advance(8.1);
  EXPECT_TRUE(rig.Sees("Сервер не прислал сведения."));
  // A missing answer must not keep the halls from being opened.
  rig.Tap("#res-hall-22");
  EXPECT_TRUE(rig.Sees("Кланхолл продаётся на аукционе"));
}

TEST_F(ClanBoards, AMemberWithoutTheRightCannotSignUp) {
  Become("clan 1");
  rig.Visit("residences");
  // The button is absent and not just locked, and a sentence says who may apply.
  EXPECT_TRUE(rig.Sees("Заявку на осаду подаёт лидер клана") && !rig.Sees("#res-join-attack"));
}

TEST(ClanBoardsOnAPhone, PressingTheSamePlaceAgainDoesNotDoTheOpposite) {
  WindowRig rig({.width = 800, .height = 360});
  rig.Command("clan 2");
  rig.Open(Kind::ClanSearch);
  rig.Tap("#clan-search-tab-3");
  rig.Tap(".board-row");
  rig.Tap("#clan-applicant-reject");
  rig.Advance(1);
  // The place of the button while it asks for the second press. A press that comes too late, after
  // the question has lapsed, must not land on accepting instead.
  const Vec2 sure = rig.player.Get("#clan-applicant-reject")->PanelRect().Center();
  rig.Advance(5);  // until the button no longer asks for a second press
  EXPECT_FALSE(rig.player.Get("#clan-applicant-accept")->PanelRect().Contains(sure));

  rig.Visit("residences");
  rig.Tap("#res-join-defence");
  const Rect cancel = rig.player.Get("#res-cancel")->PanelRect();
  rig.Tap("#res-cancel");
  // The button for signing up ends to the left of where withdrawing began, so a second press on
  // the same place does not sign the clan up again.
  EXPECT_LT(rig.player.Get("#res-join-defence")->PanelRect().MaxX(), cancel.x);
}

TEST(ResidenceNames, CountDownInTheLargestUnits) {
  // 90061 s are a day, an hour, a minute and a second, of which the two largest units are shown.
  // 59 s are rounded up to a minute, and nothing is said once no time is left.
  const std::pair<int, const char*> cases[] = {
      {90061, "через 1 д 1 ч"}, {59, "через 1 мин"}, {3660, "через 1 ч 1 мин"}, {0, ""}};
  for (const auto& [left, text] : cases) EXPECT_EQ(SiegeCountdown(1'000'000 + left, 1'000'000), text);
  // Castle 10 and hall 65 are named by their numbers. The joined text ends there, so town 20 gives
  // an empty name.
  EXPECT_EQ(CastleName(10) + ClanHallName(65) + ClanHallTownName(20), "Замок #10Кланхолл #65");
}

}  // namespace
}  // namespace orvessa
