#include "refusal.h"
#include "sandbox/packets/mail_packets.h"
#include "state/mail/mail_requests.h"
#include "state/mail/mail_store.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

constexpr std::int32_t Never = std::numeric_limits<std::int32_t>::max();
// Letter 7 of the inbox is unread, letter 5 has items. Postage is 100 and 50 an item.
const std::string Inbox =
    "fe ab00 e8030000 02000000"
    "00000000 05000000 'Тема' 'Эйра' 00000000 ffffff7f 00000000 01000000 01000000 00000000 00000000"
    "00000000 07000000 '' 'Лада' 00000000 ffffff7f 01000000 01000000 00000000 00000000 00000000"
    "64000000 32000000";
const std::string NoSentLetters = "fe ad00 e8030000 00000000";

InventoryItem Item(std::int32_t objectId, std::int32_t itemId, std::int64_t count) {
  return {.objectId = objectId, .itemId = itemId, .count = count};
}
Bytes Letter(std::int64_t price) {
  return packets::MailDetails({.id = 5,
                               .correspondent = "Эйра",
                               .subject = "Тема",
                               .body = "Текст",
                               .locked = price > 0,
                               .hasAttachments = true,
                               .requiredOstra = price,
                               .items = {Item(500, 9001, 3)}});
}

struct Mail : testing::Test {
  Mail() {
    mail.Activate();
    mail.ObserveInventory(0);
    mail.BeginList(MailBoard::Inbox, 0);
    Take(Inbox);
  }
  void Take(const Bytes& packet, double now = 0) { EXPECT_TRUE(mail.Apply(packet, now)); }
  void Take(const std::string& hex, double now = 0) { Take(FromHex(hex), now); }
  void Write() {
    mail.ShowCompose();
    mail.BeginItems(0);
    Take(packets::SendableItemsStart(2));
    Take(packets::SendableItems({Item(70, 57, 1000), Item(71, 9001, 4)}));
    mail.Edit({.recipient = " Эйра ", .subject = "Тема", .body = "Длинное письмо"});
  }

  MailStore mail;
};

TEST(MailRequests, AreTheseBytes) {
  using R = MailRequests;
  const MailSelection items[] = {{71, 2}};
  const std::int32_t ids[] = {5, 9};
  const std::pair<Bytes, const char*> cases[] = {
      {R::List(MailBoard::Inbox), "d0 6400"},
      {R::List(MailBoard::Outbox), "d0 6900"},
      {R::Details(MailBoard::Inbox, 7), "d0 6600 07000000"},
      {R::Details(MailBoard::Outbox, 7), "d0 6b00 07000000"},
      {R::Items(), "d0 6200"},
      {R::Fee(items), "d0 6d00 01000000 47000000 0200000000000000"},
      {R::Send(" Эйра ", "Тема", "", true, 300, items),
       "d0 6300 'Эйра' 01000000 'Тема' '' 01000000 47000000 0200000000000000 2c01000000000000"},
      {R::Send("Эйра", "", "", false, 300, {}), "d0 6300 'Эйра' 00000000 '' '' 00000000 0000000000000000"},
      {R::Receive(7), "d0 6700 07000000"},
      {R::Reject(7), "d0 6800 07000000"},
      {R::CancelSent(7), "d0 6c00 07000000"},
      {R::Delete(MailBoard::Inbox, ids), "d0 6500 02000000 05000000 09000000"},
      {R::Delete(MailBoard::Outbox, ids), "d0 6a00 02000000 05000000 09000000"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
  EXPECT_THROW(R::Send("Эйра", "", "", true, 300, {}), ArgumentError);
  EXPECT_THROW(R::Send("Эйра", "\xED\xA0\x80", "", false, 0, {}), ArgumentError);
}

TEST_F(Mail, ListsTheNewestFirstAndCountsTheUnread) {
  EXPECT_EQ(
      mail.Messages(MailBoard::Inbox).front(),
      (MailEntry{.id = 7, .correspondent = "Лада", .expirationSeconds = Never, .unread = true, .canReply = true}));
  EXPECT_EQ(mail.UnreadCount(), 1);
  Take("fe b400 01000000 01000000 07000000 01000000");
  EXPECT_FALSE(mail.HasUnreadMail());
  Take("fe aa00 01000000");
  EXPECT_TRUE(mail.HasUnreadMail() && !mail.UnreadCount());
  Take("fe 3d01 00000000");
  EXPECT_FALSE(mail.HasUnreadMail());
}

TEST_F(Mail, PaysForWhatIsInALetter) {
  mail.BeginDetails(MailBoard::Inbox, 5, 0);
  Take(Letter(300));
  EXPECT_EQ(std::tuple(mail.Details()->body, mail.Details()->requiredOstra, mail.Details()->items.size()),
            std::tuple("Текст", 300, 1u));
  EXPECT_FALSE(mail.BeginAction(MailOperation::Receive, {5}, 0, 299));
  EXPECT_TRUE(mail.BeginAction(MailOperation::Receive, {5}, 0, 300));
  constexpr int NoRoom = 2981;
  mail.Observe(8.1);
  ASSERT_TRUE(mail.MutationUncertain());
  mail.ServerMessage({NoRoom});
  ASSERT_TRUE(!mail.Busy() && mail.BeginDetails(MailBoard::Inbox, 5, 9));
  Take(Letter(300));
  EXPECT_TRUE(mail.BeginAction(MailOperation::Receive, {5}, 9, 300));
  const std::string emptied =
      "fe ab00 e8030000 01000000 00000000 05000000 '' 'Эйра' 00000000 ffffff7f 00000000 01000000"
      "00000000 00000000 00000000 64000000 32000000";
  Take(emptied);
  EXPECT_FALSE(mail.Busy() || mail.Details());
}

TEST_F(Mail, ALetterIsSentOnceAndKeptUntilTheServerHasIt) {
  Write();
  EXPECT_EQ(mail.ObstacleToSend(99), "Недостаточно остры для почтового сбора с учётом вложений.");
  EXPECT_TRUE(mail.Select(70, 900) && !mail.Select(71, 5));
  EXPECT_EQ(mail.ObstacleToSend(1000), "Недостаточно остры для почтового сбора с учётом вложений.");
  EXPECT_TRUE(mail.Select(70, 0) && mail.Select(71, 4) && mail.BeginSend(0, 1000));
  const MailDraft letter = mail.Draft();
  mail.Observe(8.1);
  EXPECT_TRUE(mail.MutationUncertain() && !mail.BeginSend(9, 1000) && mail.BeginList(MailBoard::Outbox, 9));
  mail.Close();
  mail.Observe(100);
  EXPECT_TRUE(mail.Draft() == letter && mail.MutationUncertain());
  Take("fe b500 00000000");
  EXPECT_TRUE(mail.Draft() == letter && !mail.Busy());
}

TEST_F(Mail, AListDoesNotEndTheDoubtAboutASentLetter) {
  Write();
  ASSERT_TRUE(mail.BeginSend(0, 1000));
  mail.Observe(8.1);
  ASSERT_TRUE(mail.BeginList(MailBoard::Outbox, 9));
  Take(NoSentLetters);
  EXPECT_TRUE(mail.MutationUncertain() && !mail.ShowCompose());
  Take("fe b500 01000000");
  EXPECT_TRUE(!mail.Busy() && mail.Draft() == MailDraft());
}

TEST_F(Mail, EveryReplyIsANewLetter) {
  mail.ShowCompose("Эйра", "Re: Хлеб");
  mail.Edit({.recipient = "Эйра", .subject = "Re: Хлеб", .body = "Спасибо"});
  mail.ShowCompose();
  EXPECT_EQ(mail.Draft().body, "Спасибо");
  mail.ShowCompose("Эйра", "Re: Хлеб");
  EXPECT_EQ(mail.Draft().body, "");
}

TEST_F(Mail, AConfirmedLetterLeavesTheForm) {
  Write();
  ASSERT_TRUE(mail.BeginSend(0, 1000));
  Take("fe b500 01000000");
  EXPECT_EQ(mail.Draft(), MailDraft());
  EXPECT_TRUE(mail.WantsOutboxRefresh());
}

TEST_F(Mail, AfterAChangeOfTheBagTheItemsHaveToBeLoadedAgain) {
  Write();
  ASSERT_TRUE(mail.Select(71, 3));
  mail.ObserveInventory(1);
  EXPECT_EQ(mail.ObstacleToSend(1000), "Обновите список предметов для вложений.") << "else an empty letter is paid for";
  Write();
  EXPECT_EQ(mail.Selected().size(), 1u);
  EXPECT_EQ(mail.ObstacleToSend(1000), "");
  ASSERT_TRUE(mail.BeginItems(0));
  mail.ObserveInventory(2);
  Take(packets::SendableItemsStart(0));
  Take(packets::SendableItems({}));
  EXPECT_FALSE(mail.ItemsReady());
  EXPECT_EQ(mail.Notice(), "Инвентарь изменился. Обновите список предметов.");
}

TEST_F(Mail, ALetterKeepsWhatIsLeftOfAnItem) {
  Write();
  ASSERT_TRUE(mail.Select(70, 900) && mail.Select(71, 4));
  ASSERT_TRUE(mail.BeginItems(0));
  Take(packets::SendableItemsStart(1));
  Take(packets::SendableItems({Item(71, 9001, 3)}));
  EXPECT_EQ(mail.Selected(), (std::map<std::int32_t, std::int64_t>{{71, 3}}));
}

TEST_F(Mail, TheItemsAreLoadedAgainAfterARefusalAndInANewWindow) {
  constexpr int TooSoon = 2969;
  for (const bool refused : {true, false}) {
    Write();
    ASSERT_TRUE(mail.Select(71, 4));
    if (refused) {
      ASSERT_TRUE(mail.BeginSend(0, 1000));
      mail.ServerMessage({TooSoon});
    } else {
      mail.Close();
      mail.Activate();
    }
    EXPECT_EQ(mail.Selected().size(), 1u);
    EXPECT_EQ(mail.ObstacleToSend(1000), "Обновите список предметов для вложений.");
  }
}

TEST_F(Mail, AnArrivalReloadsTheInboxUnlessALetterIsBeingWritten) {
  Take(packets::MailArrived());
  EXPECT_TRUE(!mail.BoardReady(MailBoard::Inbox) && mail.WantsInboxRefresh());
  mail.ShowCompose();
  EXPECT_FALSE(mail.WantsInboxRefresh());
  mail.Close();
  ASSERT_TRUE(mail.BeginInboxRefresh(1));
  Take(Inbox);
  EXPECT_TRUE(mail.BoardReady(MailBoard::Inbox) && !mail.WantsInboxRefresh());
}

TEST_F(Mail, WhatTimedOutIsBlockedForThirtySecondsAtMost) {
  mail.BeginDetails(MailBoard::Inbox, 5, 0);
  mail.Observe(8.1);
  EXPECT_FALSE(mail.BeginDetails(MailBoard::Inbox, 5, 9));
  Take(Letter(0));
  EXPECT_TRUE(!mail.Details() && mail.BeginDetails(MailBoard::Inbox, 5, 9));
  Take(Letter(0));
  EXPECT_TRUE(mail.Details());

  mail.BeginList(MailBoard::Inbox, 10);
  mail.Observe(18.1);
  EXPECT_FALSE(mail.BeginList(MailBoard::Inbox, 19));
  Take(Inbox, 20);
  EXPECT_EQ(mail.Notice(), "Поздний ответ получен. Обновите нужный список ещё раз.");
  EXPECT_TRUE(mail.BeginList(MailBoard::Inbox, 21));
  mail.Observe(29.1);
  mail.Observe(50);
  EXPECT_FALSE(mail.BeginList(MailBoard::Inbox, 50));
  mail.Observe(60);
  EXPECT_TRUE(mail.BeginList(MailBoard::Inbox, 60));
  // A refusal by the server ends the request, and does not hold back the next one.
  mail.ServerMessage({2970});
  EXPECT_TRUE(mail.BeginList(MailBoard::Inbox, 61));
}

TEST_F(Mail, DeletionsAreConfirmedByChangesOrByTheNextList) {
  ASSERT_TRUE(!mail.BeginAction(MailOperation::DeleteInbox, {5}, 0, 0) &&
              mail.BeginAction(MailOperation::DeleteInbox, {7}, 0, 0));
  mail.Observe(9);
  Take("fe b400 01000000 01000000 07000000 00000000", 9);
  EXPECT_EQ(mail.Notice(), "Сервер подтвердил изменение письма.");
  // An older list does not bring the letter back.
  mail.BeginList(MailBoard::Inbox, 10);
  Take(Inbox, 10);
  EXPECT_EQ(mail.Messages(MailBoard::Inbox).size(), 1u);
}

TEST_F(Mail, RefusesWhatCannotBe) {
  const std::pair<std::string, const char*> cases[] = {
      {"fe ab00 e8030000 00000000", "Truncated mail list"},
      {"fe aa00 02000000", "Invalid mail flag"},
      {"fe b600 a186010000000000", "Invalid server attachment fee"},
      {"fe 3d01 ffffffff", "Invalid unread-mail count"},
      {"fe b400 01000000 01000000 07000000 03000000", "Invalid post state change"},
      {"fe b300 03 00000000", "Unsupported post item parts"},
      {"fe ac00 00000000 05000000 01000000 00000000 '' '' '' 00000000 0000000000000000 00000000 00000000",
       "Invalid post payment/attachment state"},
      {"fe af00", "not its own"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(mail, hex), rule) << hex;
}

TEST_F(Mail, SurvivesDamageWithTheLetterThatIsBeingWritten) {
  Write();
  mail.BeginSend(0, 1000);
  ExpectSurvivesDamage(mail, {FromHex(Inbox), FromHex(NoSentLetters), Letter(300), packets::SendableItemsStart(1),
                              packets::SendableItems({Item(71, 9001, 4)}), FromHex("fe b500 00000000"),
                              FromHex("fe b400 00000000 01000000 07000000 00000000"), FromHex("fe 3d01 02000000")});
}

}  // namespace
}  // namespace orvessa
