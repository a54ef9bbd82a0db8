/*
 * Works the friends window against the sandbox server: invitations, talks, removal, the block list
 * and contacts. The fixture opens the window and discards its first requests, and Befriend adds
 * somebody and waits for the reply. Tests compare the packets sent with the text shown, and mute
 * an opcode where silence is the point. Buttons of friends are named by the identifier in the
 * social store, so tests look that up first.
 */
#include "data/languages/localization_service.h"
#include "state/friends/social_store.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using support::Wire;
using testing::ElementsAre;
using testing::IsEmpty;

struct Friends : testing::Test {
  Friends() {
    rig.Open(GameWindowKind::Friends);
    rig.Sent();
  }
  void Befriend(std::string_view name) {
    rig.Type("#friends-add", name);
    rig.Tap("#friends-add-submit");
    // Time for the sandbox to answer the invitation and for the list to show it.
    rig.Advance(2);
  }

  WindowRig rig;
};

TEST_F(Friends, AreInvitedWrittenToAndRemoved) {
  Befriend("Эйра");
  EXPECT_THAT(rig.Sent("77"), ElementsAre(Wire("77 'Эйра'")));
  EXPECT_TRUE(rig.Sees("Эйра добавлен в друзья") && rig.Sees("Друзья · 1"));
  // Names are compared without regard to case, and a duplicate is caught in the client: no packet
  // leaves.
  Befriend("эйра");
  EXPECT_TRUE(rig.Sees("Этот персонаж уже есть в друзьях"));
  EXPECT_THAT(rig.Sent("77"), IsEmpty());

  const std::string id = Concat(rig.client.stores.social.Friends()->begin()->first);
  rig.Tap("#friends-write-" + id);
  rig.Type("#friends-chat-text", "  Привет!  ");
  rig.Tap("#friends-chat-send");
  // The spaces typed around the message are trimmed before it is sent. The text comes first, the
  // recipient second.
  EXPECT_THAT(rig.Sent("6b"), ElementsAre(Wire("6b 'Привет!' 'Эйра'")));
  rig.Advance(2);
  EXPECT_TRUE(rig.Sees("Вы: Привет!") && rig.Sees("Эйра: Спасибо за весточку"));
  rig.Tap("#friends-chat-back");
  rig.Tap("#friends-remove-" + id);
  // Remove only asks for confirmation; the packet belongs to the confirm button.
  EXPECT_THAT(rig.Sent("7a"), IsEmpty());
  rig.Tap("#friends-confirm-" + id);
  EXPECT_THAT(rig.Sent("7a"), ElementsAre(Wire("7a 'Эйра'")));
  EXPECT_TRUE(rig.Sees("Эйра удалён из друзей") && rig.Sees("Список друзей пуст"));
}

TEST_F(Friends, AreTheSameInBothLanguages) {
  const auto friends = [&] { return rig.client.stores.social.Friends(); };
  Befriend("Эйра");
  LocalizationService::SetLanguage("en");
  // The same character under her English name. It must not become a second entry beside the one
  // made in Russian.
  Befriend("Eira");
  ASSERT_EQ(friends()->size(), 1u);
  const std::string id = Concat(friends()->begin()->first);
  rig.Tap("#friends-remove-" + id);
  rig.Tap("#friends-confirm-" + id);
  // Leaving and coming back replaces the local list with the server's, which shows that the
  // removal reached the server too.
  rig.Open(GameWindowKind::Map);
  rig.Open(GameWindowKind::Friends);  // requests the list again
  rig.Advance(2);
  EXPECT_EQ(friends()->size(), 0u);
}

TEST_F(Friends, AnInvitationOpensTheWindowAndASilentAnswerLapses) {
  rig.Visit("shop");
  rig.Command("invite-friend Бруно");
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Friends);
  EXPECT_TRUE(rig.Sees("Новое приглашение в друзья") && rig.Sees("Список друзей пуст"));
  rig.Type("#friends-add", "Лада");
  rig.Tap("#friends-add-submit");
  // An unanswered incoming invitation blocks outgoing ones, so it has to be accepted before the
  // form can be used again.
  EXPECT_TRUE(rig.Sees("Сначала ответь на входящее приглашение"));
  rig.Tap("#friends-invite-accept");
  EXPECT_THAT(rig.Sent("78"), ElementsAre("780001000000"));
  EXPECT_TRUE(rig.Sees("Бруно добавлен в друзья"));

  rig.Mute("77");
  rig.Type("#friends-add", "Лада");
  rig.Tap("#friends-add-submit");
  // The request is still pending after 89 seconds, with the button locked, and is given up by 91.
  rig.Advance(89);
  EXPECT_TRUE(rig.Sees(".header-spinner") && !rig.Enabled("#friends-add-submit"));
  rig.Advance(2);
  EXPECT_TRUE(rig.Sees("Ответ пока не получен"));
}

TEST_F(Friends, AMessageBelongsToOneTalk) {
  Befriend("Эйра");
  Befriend("Лада");
  // Opens the talk with the named friend and returns what its text field already holds.
  const auto message = [&](std::string_view name) {
    const auto friends = rig.client.stores.social.Friends();
    const auto found = std::ranges::find_if(*friends, [&](const auto& entry) { return entry.second.name == name; });
    rig.Tap(Concat("#friends-write-", found->first));
    return rig.player.Get<TextField>("#friends-chat-text")->Value();
  };
  message("Эйра");
  rig.Type("#friends-chat-text", "Встретимся");
  rig.Tap("#friends-chat-back");
  // The draft meant for one friend must not turn up in the talk with another.
  EXPECT_EQ(message("Лада"), "");
}

TEST_F(Friends, AListThatDidNotComeIsAskedForAgain) {
  rig.Tap("#window-close");
  rig.Mute("79");
  rig.Open(GameWindowKind::Friends);
  EXPECT_FALSE(rig.Enabled("#friends-refresh"));
  // Long enough for the unanswered request to lapse; until then the refresh button stays disabled.
  rig.Advance(6);
  rig.Mute("");
  // Drops the request made on opening, so the single 79 below can only come from the button.
  rig.Sent();
  rig.Tap("#friends-refresh");
  EXPECT_THAT(rig.Sent("79"), ElementsAre("79"));
}

TEST_F(Friends, ARefusalIsExplainedByTheServersNextWords) {
  Befriend("Никто");
  EXPECT_TRUE(rig.Sees("Такого игрока сейчас нет") && rig.Enabled("#friends-add"));
}

TEST_F(Friends, KeepsABlockListAndContacts) {
  rig.Tap("#friends-open-1");
  rig.Type("#friends-block", " Бруно ");
  rig.Tap("#friends-block-submit");
  // Opening the tab asks for the list, submitting sends the trimmed name, and the list is then
  // asked for again.
  EXPECT_THAT(rig.Sent("a9"), ElementsAre("a902000000", Wire("a9 00000000 'Бруно'"), "a902000000"));
  EXPECT_TRUE(rig.Sees("Чёрный список · 1"));
  rig.Tap("#friends-block-all-row");
  EXPECT_THAT(rig.Sent("a9"), ElementsAre("a903000000"));
  // Rows of blocked players and contacts are named by the player's name, unlike those of friends.
  rig.Tap("#friends-unblock-Бруно");
  EXPECT_TRUE(rig.Sees("Чёрный список пуст"));

  rig.Tap("#friends-open-2");
  rig.Type("#friends-contact", "Лада");
  rig.Tap("#friends-contact-submit");
  EXPECT_THAT(rig.Sent("d082"), ElementsAre(Wire("d0 8200 'Лада'")));
  EXPECT_TRUE(rig.Sees("1 из 100"));
  rig.Tap("#friends-contact-delete-Лада");
  EXPECT_TRUE(rig.Sees("Контактов пока нет"));
}

TEST_F(Friends, AMissingAddressBookIsSaidAfterFiveSeconds) {
  rig.Mute("d084");
  rig.Tap("#friends-open-2");
  // Directly after opening, the answer may still come, so nothing is declared unavailable yet.
  EXPECT_FALSE(rig.Sees("Контакты недоступны"));
  rig.Advance(6);
  rig.player.Wait(5.2);
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Контакты недоступны"));
}

}  // namespace
}  // namespace orvessa
