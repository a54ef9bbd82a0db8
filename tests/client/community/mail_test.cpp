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
  EXPECT_EQ(Money(), before - 150);
  rig.Advance(3);
  rig.Tap("#mail-tab-inbox");
  rig.Tap("Получено");
  rig.Tap("#mail-take");
  EXPECT_EQ(Money(), before + 150);
}

TEST_F(MailBox, ARefusalIsNotSaidOfTheCorrectedLetter) {
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  rig.Type("#mail-recipient", "Никто");
  rig.Tap("#mail-review-send");
  rig.Tap("#mail-confirm-send");
  EXPECT_TRUE(rig.Sees("Получатель не найден"));
  rig.Type("#mail-recipient", "Эйра");
  rig.Tap("#mail-review-send");
  EXPECT_FALSE(rig.Sees("Получатель не найден"));
}

TEST_F(MailBox, AQuestionStaysWhenALetterArrives) {
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  rig.Type("#mail-recipient", "Эйра");
  rig.Tap("#mail-review-send");
  rig.Command("letter");
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("#mail-confirm-send"));
  rig.Tap("#mail-confirm-send");
  EXPECT_EQ(rig.Sent("d063").size(), 1u);
}

TEST_F(MailBox, PaysForAParcelAfterAQuestionOnly) {
  rig.Command("letter 900");
  EXPECT_TRUE(rig.player.Get("#hud-mail")->HasClass("mail-unread"));
  rig.Open(GameWindowKind::Mail);
  rig.Tap("Фонарь, как договорились");
  const std::int64_t before = Money();
  rig.Tap("#mail-pay");
  EXPECT_TRUE(rig.Sees("К оплате: 900 остр"));
  EXPECT_EQ(Money(), before);
  rig.Tap("#mail-confirm");
  EXPECT_EQ(Money(), before - 900);
  EXPECT_FALSE(rig.player.Get("#hud-mail")->HasClass("mail-unread"));
}

TEST_F(MailBox, ALetterThatArrivesLeavesTheOthersAlive) {
  rig.Command("letter");
  rig.Open(GameWindowKind::Mail);
  rig.Sent();
  rig.Command("letter 900");
  EXPECT_THAT(rig.Sent("d064"), SizeIs(1));
  EXPECT_TRUE(rig.Sees("Фонарь, как договорились"));
  rig.Tap("С приездом");
  rig.Command("letter 700");
  rig.Tap("#mail-take");
  EXPECT_THAT(rig.Sent("d067"), SizeIs(1));
}

// A request waits for the late answer to the previous one, which would otherwise be taken for its own.
TEST_F(MailBox, APressAfterSilenceIsKeptUntilItMayBeSent) {
  rig.Mute("d064");
  rig.Open(GameWindowKind::Mail);
  rig.Advance(8.5);
  EXPECT_TRUE(rig.Sees("Ответ задерживается."));
  rig.Sent();
  rig.Mute("");
  rig.Tap("#mail-refresh");
  EXPECT_THAT(rig.Sent("d064"), IsEmpty());
  rig.Advance(31);
  EXPECT_THAT(rig.Sent("d064"), SizeIs(1));
  EXPECT_TRUE(rig.Sees("Писем пока нет"));
}

TEST(MailOnAPhone, ALetterStaysInViewAboveTheKeyboard) {
  const Rect area(0, 0, 800, 170);
  WindowRig rig({.width = 800, .height = 360, .prepare = [&](Device& device) {
                   PutScripted<ScriptedKeyboard>(device.keyboard).area = area;
                 }});
  auto& keyboard = dynamic_cast<ScriptedKeyboard&>(*rig.engine.device.keyboard);
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  rig.Tap("#mail-text-options");
  const Ref<Element> subject = rig.player.Get("#mail-subject");
  EXPECT_TRUE(subject->Contains(rig.player.GetPanel()->Pick(subject->PanelRect().Center())));
  rig.Tap("#mail-body");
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
    const bool open = rig.Sees("#mail-body");
    rig.Tap("#mail-recipient");
    ASSERT_FALSE(rig.Sees("#mail-review-send"));
    rig.player.Get("#mail-text-options")->Closest<ScrollView>()->Reveal(rig.player.Get("#mail-text-options"));
    rig.player.Frame();
    rig.player.Press("#mail-text-options");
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
  rig.Receive("fe ab00 01");
  rig.Tap("#window-close");
  rig.Ask("invite-party");
  rig.Tap("#party-invitation-reject");
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  EXPECT_EQ(rig.player.Get<TextField>("#mail-body")->Value(), "Длинное письмо");
  EXPECT_EQ(rig.player.Get<TextField>("#mail-recipient")->Value(), "Эйра");

  rig.Mute("d064");
  rig.Tap("#mail-tab-inbox");
  rig.windows.Reset();  // as after a lost connection
  rig.Mute("");
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  EXPECT_EQ(rig.player.Get<TextField>("#mail-body")->Value(), "Длинное письмо");

  rig.windows.Reset();
  ++rig.client.selectedAccountWorld;  // another world, where a character has the same name
  rig.Open(GameWindowKind::Mail);
  rig.Tap("#mail-tab-compose");
  EXPECT_EQ(rig.player.Get<TextField>("#mail-recipient")->Value(), "");
  rig.Type("#mail-recipient", "Лада");

  // Both find their own letters again.
  for (const auto& [away, recipient] : {std::pair(-1, "Эйра"), std::pair(1, "Лада")}) {
    rig.windows.Reset();
    rig.client.selectedAccountWorld += away;
    rig.Open(GameWindowKind::Mail);
    rig.Tap("#mail-tab-compose");
    EXPECT_EQ(rig.player.Get<TextField>("#mail-recipient")->Value(), recipient);
  }
}

}  // namespace
}  // namespace orvessa
