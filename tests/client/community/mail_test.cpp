/*
 * Sends, receives and pays for letters through the mail window and watches the money in the
 * client's inventory store. The fixture fills the bag first, so items can be attached and fees
 * paid. Whatever costs something passes through a question, and the tests check that nothing has
 * happened before it is confirmed. The phone test stands apart: it uses a scripted keyboard on a
 * small screen to check layout and touch.
 */
#include "community/mail/mail_window.h"
#include "support/client/window_rig.h"
#include "support/engine/scripted_services.h"

namespace orvessa {
namespace {

using support::Wire;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct MailBox : testing::Test {
  MailBox() {
    rig.Command("give 57 5000");
    rig.Command("give 9001 4");
  }
  std::int64_t Money() const { return rig.client.stores.inventorySkills.Ostra(); }
  // Finds the object identifier for an item type, since the window names its item buttons by
  // object. Returns 0 if the bag has no such item.
  std::int32_t ObjectOf(std::int32_t itemId) const {
    for (const auto& [id, item] : *rig.client.stores.inventorySkills.Items()) {
      if (item->itemId == itemId) return id;
    }
    return 0;
  }

  WindowRig rig;
};

TEST_F(MailBox, ALetterWithAnItemAndAPriceIsSentAfterAQuestion) {
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  rig.Type("#mail-recipient", "Эйра");
  rig.Tap(Concat("#mail-item-", ObjectOf(9001)));
  rig.Type("#mail-quantity", "3");
  rig.Tap("#mail-add-item");
  rig.Tap("#mail-text-options");
  rig.Type("#mail-body", "Хлеб");
  rig.Type("#mail-price", "300");
  const std::int64_t before = Money();
  rig.Tap("#mail-review-send");
  EXPECT_TRUE(rig.Sees("Получатель заплатит: 300 остр"));
  EXPECT_THAT(rig.Sent("d063"), IsEmpty());
  rig.Tap("#mail-confirm-send");
  EXPECT_EQ(rig.Sent("d063").size(), 1u);
  // Sending costs 150 at once. The price of 300 comes in when the returned receipt is taken, so
  // the end is before - 150 + 300 = before + 150.
  EXPECT_EQ(Money(), before - 150);
  rig.Advance(3);
  rig.Tap("#mail-tab-inbox");
  rig.Tap("Получено");
  rig.Tap("#mail-take");
  EXPECT_EQ(Money(), before + 150);
}

TEST_F(MailBox, AChangeOfTheBagTakesTheQuestionBack) {
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  rig.Type("#mail-recipient", "Эйра");
  rig.Tap("#mail-review-send");
  EXPECT_TRUE(rig.Sees("#mail-confirm-send"));
  rig.Command("give 9001 1");
  // The form is back in place of the question, because the bag the player was asked about has
  // changed.
  EXPECT_TRUE(rig.Sees("#mail-recipient"));
}

TEST_F(MailBox, PaysForAParcelAfterAQuestionOnly) {
  rig.Command("letter 900");
  EXPECT_TRUE(rig.player.Get("#hud-mail")->HasClass("mail-unread"));
  rig.Open(GameWindowKind::Mail);
  rig.Tap("Фонарь, как договорились");
  const std::int64_t before = Money();
  rig.Tap("#mail-pay");
  EXPECT_TRUE(rig.Sees("К оплате: 900 остр"));
  // Showing the amount due must not take it yet.
  EXPECT_EQ(Money(), before);
  rig.Tap("#mail-confirm");
  EXPECT_EQ(Money(), before - 900);
  EXPECT_FALSE(rig.player.Get("#hud-mail")->HasClass("mail-unread"));
}

TEST_F(MailBox, ALetterThatArrivesLeavesTheOthersAlive) {
  rig.Command("letter");
  rig.Open(GameWindowKind::Mail);
  rig.Command("letter 900");
  EXPECT_TRUE(rig.Sees("Фонарь, как договорились"));
  rig.Tap("С приездом");
  rig.Command("letter 700");
  // Another letter has just arrived while this one is open. Its button must still work and send
  // one request, not be lost in the update of the list.
  rig.Tap("#mail-take");
  EXPECT_THAT(rig.Sent("d067"), SizeIs(1));
}

TEST(MailOnAPhone, ALetterStaysInViewAboveTheKeyboard) {
  const Rect area(0, 0, 800, 170);
  // The keyboard covers 170 of the 360 units of height, which leaves 360 - 170 = 190 for the
  // window.
  WindowRig rig({.width = 800, .height = 360, .prepare = [&](Device& device) {
                   PutScripted<ScriptedKeyboard>(device.keyboard).area = area;
                 }});
  auto& keyboard = dynamic_cast<ScriptedKeyboard&>(*rig.engine.device.keyboard);
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  rig.Tap("#mail-text-options");
  const Ref<Element> subject = rig.player.Get("#mail-subject");
  // Being laid out is not enough: the topmost element at its centre must belong to the field, so
  // nothing covers it.
  EXPECT_TRUE(subject->Contains(rig.player.GetPanel()->Pick(subject->PanelRect().Center())));
  rig.Tap("#mail-body");
  // Eight lines make the field grow, and the view has to keep it in sight. The limits below allow
  // one unit for rounding.
  for (int line = 0; line < 8; ++line) {
    keyboard.Type("строка\n");
    rig.Settle();
  }
  const Ref<Element> letter = rig.player.Get("#mail-body"), view = letter->Closest<ScrollView>();
  EXPECT_GE(letter->PanelRect().y, view->PanelRect().y - 1);
  EXPECT_LE(letter->PanelRect().MaxY(), view->PanelRect().MaxY() + 1);
  EXPECT_LE(view->PanelRect().MaxY(), 360 - area.height);
  EXPECT_FALSE(rig.Sees("#mail-review-send"));
  keyboard.Close();
  rig.Settle();
  EXPECT_TRUE(rig.Sees("#mail-review-send"));

  // A tap that puts the keyboard away counts, however long it takes.
  for (const int frames : {0, 5}) {
    // Each round flips the options, so the expected state is derived from the one found here. The
    // first round closes the body field and the second opens it.
    const bool open = rig.Sees("#mail-body");
    rig.Tap("#mail-recipient");
    ASSERT_FALSE(rig.Sees("#mail-review-send"));
    // The button must be scrolled into view before it is pressed, because the keyboard leaves
    // little room.
    rig.player.Get("#mail-text-options")->Closest<ScrollView>()->Reveal(rig.player.Get("#mail-text-options"));
    rig.player.Frame();
    rig.player.Press("#mail-text-options");
    // With 0 frames the release follows the press at once. With 5 the layout has time to shift
    // while the finger is down, and the tap must still count.
    for (int frame = 0; frame < frames; ++frame) rig.player.Frame();
    rig.player.Release();
    rig.Settle();
    EXPECT_EQ(rig.Sees("#mail-body"), !open) << frames;
    EXPECT_TRUE(rig.Sees("#mail-review-send"));
  }
}

TEST_F(MailBox, TheTextSurvivesOtherWindowsAndDamagedPackets) {
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  rig.Type("#mail-recipient", "Эйра");
  rig.Tap("#mail-text-options");
  rig.Type("#mail-body", "Длинное письмо");
  // A packet with just one byte after its opcodes, received while the draft is open, must not cost
  // the player the text.
  rig.Receive("fe ab00 01");
  rig.Tap("#window-close");
  // Another window takes the screen in between, so the draft has to outlive the mail window's own
  // closing and reopening.
  rig.Command("invite-party");
  rig.Tap("#party-invitation-reject");
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  EXPECT_EQ(rig.player.Get<TextField>("#mail-body")->Value(), "Длинное письмо");
  EXPECT_EQ(rig.player.Get<TextField>("#mail-recipient")->Value(), "Эйра");
}

}  // namespace
}  // namespace orvessa
