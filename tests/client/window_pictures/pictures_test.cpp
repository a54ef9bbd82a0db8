// Keeps each window in build/pictures, for people to look at.
#include "sample_game/items.h"
#include "sample_game/messages.h"
#include "sandbox/packets/message_packets.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

struct WindowPictures : testing::Test {
  WindowRig rig{{.graphics = Graphics::Offscreen}, /*inhabitants=*/24};
};

TEST_F(WindowPictures, Chat) {
  rig.Open(GameWindowKind::Chat);
  // Must come before the commands, which fill the log.
  rig.Picture("chat-empty");
  // The party and the clan come first, as a line said on channel 3 belongs to a party.
  for (const char* command : {"party", "clan", "say 0 Вечер добрый. Паром сегодня будет?", "say 1 Волки у маяка!",
                              "say 3 Иду за тобой.", "say 8 Куплю волчьи шкуры, десять штук.",
                              "announce Паром отходит через минуту.", "say 2 Нужна группа или клан? Только скажи."})
    rig.Command(command);
  rig.Receive(packets::SystemMessage(
      {sample::message::Obtained, {{.type = SystemMessageArgument::Item, .id = sample::item::WolfPelt}}}));
  // Tapping a whisper addresses the answer to its sender, so the picture shows the window ready to
  // reply.
  rig.Tap("Только скажи");
  rig.Picture("chat");
}

TEST_F(WindowPictures, ChatBlock) {
  for (const char* command :
       {"party", "clan", "say 0 Вечер добрый. Паром сегодня будет?", "say 8 Куплю шкуры.", "say 3 Иду за тобой."})
    rig.Command(command);
  // Leaves nothing but the newly built blocks on the HUD. Without this the old chat block would
  // still be there and could be the one that the selector finds.
  rig.features.document.hud->Clear();
  rig.windows.BuildHud(rig.features.document.hud, {});
  rig.player.Get("#hud-chat")->Set(style::Width, 240).Set(style::Height, 168).Set(style::Margin, 8);
  rig.Picture("chat-block");
}

TEST_F(WindowPictures, Invitations) {
  rig.Command("invite-party");
  // An invitation lasts 15 s, so the picture shows the countdown under way, with about 12 s left.
  rig.Advance(3);
  rig.Picture("party-invitation");
  // Answered first, so that the clan's question is pictured without the party's.
  rig.Tap("#party-invitation-reject");
  rig.Command("invite-clan");
  rig.Picture("clan-invitation");
}

TEST_F(WindowPictures, Pages) {
  rig.Command("talk Страж");
  rig.Picture("dialogue");
  rig.Visit("notices");
  rig.Picture("dialogue-tags");
  rig.Tap("#npc-input-remark");
  rig.Picture("dialogue-inputs");
}

TEST_F(WindowPictures, Monster) {
  rig.Command("inspect Серый волк");
  rig.Picture("monster");
  // The section serves both as the end of the tab's id and as the end of the picture's name.
  for (const char* section : {"drop", "aggr"}) {
    rig.Advance(1);
    rig.Tap(Concat("#npc-info-tab-", section));
    rig.Picture(Concat("monster-", section));
  }
}

TEST_F(WindowPictures, Form) {
  rig.Visit("register");
  rig.Picture("form");
  rig.Tap("#tavrin-ferry-row");
  rig.Picture("form-end");
  // Brings up a question, which is pictured while it is still unanswered.
  rig.Tap("Вычеркнуть");
  rig.Picture("form-question");
  rig.Tap("#tavrin-tab-guests");
  rig.Tap("Эйра");
  rig.Picture("form-guests");
}

TEST_F(WindowPictures, Henna) {
  rig.Visit("henna");
  rig.Picture("henna-empty");
  // The gift comes after the first picture, since that one is to show the window with nothing to
  // offer.
  rig.Visit("henna_gift");
  rig.Tap("#henna-go");
  rig.Settle();
  rig.Tap("#henna-offer-3");
  rig.Picture("henna");
  // Another offer is taken before the change of tab, so that the list of installed ones has
  // something to show.
  rig.Tap("#henna-offer-1");
  rig.Tap("#henna-tab-installed");
  rig.Picture("henna-installed");
}

}  // namespace
}  // namespace orvessa
