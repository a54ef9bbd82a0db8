/*
 * Drives the windows whose content comes from the server as text or forms: the dialogue with an
 * NPC, the facts about a monster and the server's own forms. A test hands a page to the client by
 * packet or lets the sandbox send one, works the controls by selector or caption, and compares the
 * requests that left the client. Sent hands over what was recorded since it was last asked, so a
 * call whose result is dropped marks the start of a new step. Muting a request leaves the client
 * waiting, which shows the locked controls and the message after the wait.
 */
#include "sample_game/messages.h"
#include "sandbox/packets/form_packets.h"
#include "sandbox/packets/message_packets.h"
#include "state/messages/message_ids.h"
#include "support/client/window_rig.h"
#include "windows/npc/html_values.h"
#include "windows/npc/npc_dialogue_window.h"
#include "windows/npc/npc_info_window.h"

namespace orvessa {
namespace {

using support::Wire;
using testing::ElementsAre;
using testing::IsEmpty;
using Kind = GameWindowKind;

constexpr int Inhabitants = 12;

// Matches a list with exactly one request, so it also fails when a command was sent twice or
// something else went along with it.
auto Sends(std::string_view command) { return ElementsAre(Wire(Concat("23 '", command, "'"))); }

TEST(Dialogue, SendsWhatWasFilledInOnceAndKeepsItThroughSilence) {
  WindowRig rig;
  rig.Visit("notices");
  // The tag is typed on purpose: it must reach the server and come back in the answer as plain
  // text, not as markup.
  rig.Type("#npc-input-thing", "<b>сеть");
  // The field keeps only the digits, so "1x2" is sent as 12.
  rig.Type("#npc-input-amount", "1x2");
  rig.player.Get<DropDown>("#npc-input-kind")->SetValue(1);
  rig.Mute("23");
  rig.Tap("Повесить");
  // The server is silent, so the first tap is still waiting for its answer and this one must add
  // no second request.
  rig.Tap("Повесить");
  EXPECT_THAT(rig.Sent("23"), Sends("notices_post Продам <b>сеть × 12 "));
  rig.Advance(5.1);
  EXPECT_TRUE(rig.Sees("Сервер пока не ответил"));
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  rig.Mute("");
  // Nothing is typed again here. The answer names the same goods and amount, which shows that the
  // fields outlived the failed attempt.
  rig.Tap("Повесить");
  EXPECT_EQ(rig.player.Get<Label>(".npc-html-text")->ShownText(), "Объявление висит: «Продам <b>сеть × 12».");
  rig.Tap("#npc-html-close");
  EXPECT_FALSE(rig.windows.IsOpen());
}

TEST(Dialogue, ASystemMessageIsTheAnswerButDoesNotEndTheWait) {
  WindowRig rig;
  // The second link refers to a field that the page does not have, so tapping it names the field
  // instead of sending a command.
  rig.Receive(packets::NpcPage(0, "<a action='bypass go'>да</a><a action='bypass go $who'>нет</a>"));
  rig.Tap("#npc-action-1");
  EXPECT_TRUE(rig.Sees("Заполни поле who"));
  rig.Mute("23");
  rig.Tap("#npc-action-0");
  rig.Advance(4);
  // Four seconds after the tap the message appears as the answer, but the button stays locked.
  // After six seconds it is free again, and the second message no longer replaces the first in the
  // status line.
  rig.Receive(packets::SystemMessage({MessageId::NotEnoughMoney}));
  EXPECT_FALSE(rig.Enabled("#npc-action-0"));
  rig.Advance(2);
  rig.Receive(packets::SystemMessage({sample::message::TooFar}));
  EXPECT_TRUE(rig.Enabled("#npc-action-0"));
  EXPECT_EQ(rig.player.Text(".footer-status"), "Не хватает остр.");
  rig.Command("teleport 82000 148000 -3470");
  EXPECT_FALSE(rig.windows.IsOpen());
}

TEST(Dialogue, SomePagesOpenNothing) {
  WindowRig rig;
  rig.windows.Get<NpcDialogueWindow>().ExpectSilentAutoFarmReply();
  rig.Receive(packets::NpcPage(0, "<html><body> </body></html>"));
  rig.Receive(packets::NpcPage(0, "AutoFarm on"));
  EXPECT_FALSE(rig.windows.IsOpen());
  rig.Advance(4);
  // The announced silent reply was used up or has lapsed by now, so the same text that was
  // swallowed four seconds ago opens the dialogue. The empty page before it did not use it up.
  rig.Receive(packets::NpcPage(0, "AutoFarm on"));
  EXPECT_EQ(rig.windows.Window(), Kind::Dialogue);
}

TEST(Dialogue, LaysOutTextsTablesAndButtonsAsThePageSays) {
  WindowRig rig;
  rig.Receive(packets::NpcPage(
      0,
      "<b>раз<br>два\r\n &lt;u&gt;</b><table width=400 cellpadding=0><tr><td width=30%>a</td><td width=70%>b</td></tr>"
      "<tr><td colspan=3>c</td><td>d</td></tr></table>"
      "<button value='Очень длинная надпись' action='bypass a' width=40 height=10>"
      "<button value='b' action='bypass b' width=200 height=700>"));
  EXPECT_EQ(rig.player.Get<Label>(".npc-html-text")->ShownText(), "раз\nдва <u>");
  const auto cells = rig.player.Root()->FindAll(".npc-html-cell");
  // 30% of 400 is 120. The third cell spans three of the four columns in its row, and 400 * 3 / 4
  // = 300, whatever the first row says.
  EXPECT_NEAR(cells.at(0)->LayoutRect().width, 120, 1);
  EXPECT_NEAR(cells.at(2)->LayoutRect().width, 300, 1);
  const Rect small = rig.player.Get("#npc-action-0")->LayoutRect(),
             tall = rig.player.Get("#npc-action-1")->LayoutRect();
  // The sizes of the page are a lower bound for this button: 40 by 10 would neither hold the
  // caption nor suit a finger. The other one is large enough and keeps its 200 by 700.
  EXPECT_TRUE(small.width > 150 && small.width < 250 && small.height == 44) << small.width << ' ' << small.height;
  EXPECT_EQ(std::tuple(tall.width, tall.height), std::tuple(200, 700));

  // The samples fit two scales: sizes 1 to 7 are steps of two from 12 to 24, and larger numbers
  // are sizes in themselves, held between 12 and 28. So 10 gives 12, 20 stays and 40 gives 28.
  for (const auto [size, font] : {std::pair{1, 12}, {3, 16}, {7, 24}, {10, 12}, {20, 20}, {40, 28}})
    EXPECT_EQ(html::FontSize(size), font);
  EXPECT_EQ(html::ColorValue("#f00"), html::ColorValue("RED"));
  EXPECT_FALSE(html::ColorValue("yellow") || html::ColorValue("-12345"));
}

TEST(MonsterWindow, FetchesEachSectionOnceAndAtItsPace) {
  WindowRig rig({}, Inhabitants);
  const auto& entities = rig.client.stores.world.Entities();
  // The result is dereferenced without a test for the end, so the world must hold an inhabitant
  // with this template. That is why the rig is built with Inhabitants.
  const WorldEntity wolf =
      *std::ranges::find_if(entities, [](const auto& entry) { return entry.second->templateId == 60001; })->second;
  const std::string page = Concat("user_npc_info ", wolf.objectId);
  NpcInfoWindow& window = rig.windows.Get<NpcInfoWindow>();
  window.ShowNpcInfo(wolf, {1, 2, 3});
  EXPECT_THAT(rig.Sent("1f"), ElementsAre(testing::EndsWith(Wire("01000000 02000000 03000000 01"))));
  EXPECT_TRUE(rig.Sees("Физ. атака"));

  rig.Tap("#npc-info-tab-skills");
  rig.Tap("#npc-info-tab-drop");
  EXPECT_THAT(rig.Sent("23"), IsEmpty());
  // Both taps fell within the pause before a request. When it is over, only the section chosen
  // last is fetched.
  rig.Advance(0.7);
  EXPECT_THAT(rig.Sent("23"), Sends(page + " drop"));
  EXPECT_TRUE(rig.Sees("Шанс 45%"));
  for (const char* tab : {"#npc-info-tab-aggr", "#npc-info-tab-drop", "#npc-info-tab-aggr"}) {
    rig.Advance(1);
    rig.Tap(tab);
  }
  EXPECT_EQ(rig.Sent("23").size(), 2u);

  rig.Mute("23");
  rig.Advance(1);
  rig.Tap("#npc-info-tab-spoil");
  EXPECT_TRUE(rig.Sees(".loading-state"));
  rig.Advance(5.1);
  EXPECT_TRUE(rig.Sees("Данные не получены"));
  rig.Tap("#window-close");
  rig.Sent();
  // The same monster opened again needs no new request for its main data.
  window.ShowNpcInfo(wolf, {});
  EXPECT_THAT(rig.Sent("1f"), IsEmpty());
}

TEST(MonsterWindow, PagesThatFollowEachOtherAddUp) {
  WindowRig rig;
  // Sends a page with one aggressor and the mark "page / 3", and returns how many aggressors the
  // window then lists.
  const auto receive = [&](int page) {
    std::string html = Concat("<tr><td>Эйра</td><td>1</td><td>2</td></tr></font>", page, " / 3</td>");
    for (const char* word : {"", " drop", " spoil", " skills", " effects"})
      html += Concat("<a action=\"bypass -h user_npc_info 77", word, "\" width=92 height=24>x</a>");
    rig.Receive(packets::NpcPage(77, html));
    return rig.player.Root()->FindAll(".npc-info-aggro").size();
  };
  EXPECT_EQ(receive(1), 1u);
  rig.Tap("Показать ещё · 1 / 3");
  EXPECT_THAT(rig.Sent("23"), Sends("user_npc_info 77 aggr 2"));
  // A braced list is evaluated from left to right, so the pages arrive as written. Pages 2 and 3
  // each add their row, page 1 starts over, and page 3 straight after page 1 does not follow it,
  // so the list holds its row alone. As it is the last of three, no button for more remains.
  EXPECT_THAT((std::vector{receive(2), receive(3), receive(1), receive(3)}), ElementsAre(2, 3, 1, 1));
  EXPECT_FALSE(rig.Sees("#npc-info-more"));
}

TEST(Form, EveryControlSendsItsCommand) {
  WindowRig rig;
  rig.Visit("register");
  rig.Type("#tavrin-input-nickname", " Лис ");
  // The order matters, because some taps bring up the controls of later ones: the guests' tab has
  // to be open before its page is turned. The name was typed with spaces around it and is sent
  // without them.
  const std::pair<const char*, const char*> taps[] = {{"#tavrin-ferry-row", "register ferry 1"},
                                                      {"Охота", "register purpose hunt"},
                                                      {"#tavrin-lanterns-more", "register lanterns 2"},
                                                      {"Записать", "register sign Лис"},
                                                      {"#tavrin-tab-guests", "register tab guests"},
                                                      {"#tavrin-page-next", "register page 2"},
                                                      {"Хальд", "register guest Хальд"},
                                                      {"Взять", "register bread"}};
  for (const auto& [what, command] : taps) {
    rig.Tap(what);
    EXPECT_THAT(rig.Sent("23"), Sends(command));
  }
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("00:09:59") && !rig.Enabled("#tavrin-page-next"));
  rig.Tap("#tavrin-tab-entry");
  rig.Sent();
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);

  // The steps of 0.3 s are too short for a value to count as settled. After the last one 0.6 s
  // pass, which is long enough.
  const auto slide = [&](std::initializer_list<float> values) {
    for (const float value : values) {
      rig.player.Get<Slider>("#tavrin-days")->SetValue(value);
      rig.Advance(0.3);
    }
    rig.Advance(0.3);
    return rig.Sent("23");
  };
  EXPECT_THAT(slide({20, 7.2f}), IsEmpty());
  // Of the three values only the last is sent, rounded from 12.4 to 12.
  EXPECT_THAT(slide({10, 20, 12.4f}), Sends("register days 12"));

  rig.Tap("Вычеркнуть");
  rig.Tap("#tavrin-cancel");
  rig.Tap("Вычеркнуть");
  EXPECT_THAT(rig.Sent("23"), IsEmpty());
  rig.Tap("#tavrin-confirm");
  EXPECT_THAT(rig.Sent("23"), Sends("register erase"));

  rig.Mute("23");
  rig.Tap("Записать");
  EXPECT_FALSE(rig.Enabled("#tavrin-ferry"));
  rig.Advance(6.1);
  EXPECT_TRUE(rig.Sees("Сервер не ответил") && rig.Enabled("#tavrin-ferry"));
  rig.Tap("Закрыть книгу");
  EXPECT_FALSE(rig.windows.IsOpen());
}

TEST(Form, OnlyAFreshUpdateOfTheShownFormOrOneThatOpensIsTaken) {
  WindowRig rig;
  // Receives a form and returns its title and the text of its field, or nothing when no window is
  // open. In "a5own", form a stands at revision 5 and the field holds what the player typed, where
  // "new" would be the server's text.
  const auto shown = [&](bool opens, std::string id, int revision, int owner = 0) {
    TavrinForm form{.opens = opens, .id = id, .revision = revision, .owner = owner, .title = Concat(id, revision)};
    form.nodes = {{.kind = TavrinNodeKind::Input, .text = "new", .variable = "x", .maxLength = 9}};
    rig.Receive(packets::ServerForm(form));
    return rig.windows.IsOpen()
               ? rig.player.Text(".modal-title") + rig.player.Get<TextField>("#tavrin-input-x")->Value()
               : "";
  };
  EXPECT_EQ(shown(false, "a", 5), "");
  EXPECT_EQ(shown(true, "a", 5), "a5new");
  rig.Type("#tavrin-input-x", "own");
  // An older revision is dropped even if it asks to open, and so is another form's update that
  // does not. Revision 6 is taken, but it leaves the typed text alone.
  EXPECT_EQ(shown(true, "a", 4), "a5own");
  EXPECT_EQ(shown(false, "b", 9), "a5own");
  EXPECT_EQ(shown(false, "a", 6), "a6own");
  rig.Command("invite-party");
  // This update comes while an invitation covers the form. It must not be lost, so the title is
  // read after the invitation has been refused.
  rig.Receive(packets::ServerForm({.id = "a", .revision = 7, .title = "a7"}));
  rig.Tap("#party-invitation-reject");
  EXPECT_EQ(rig.player.Text(".modal-title"), "a7");
  rig.Receive(packets::ServerFormClosed("b"));
  EXPECT_TRUE(rig.windows.IsOpen());
  rig.Receive(packets::ServerFormClosed("a"));
  EXPECT_EQ(shown(false, "a", 8), "");
  EXPECT_EQ(shown(true, "b", 1), "b1new");
  EXPECT_EQ(shown(false, "b", 2, 12345), "");  // its owner is not in the world
  rig.Disconnect();
  // A form does not outlive the connection, so there is nothing left to open.
  rig.windows.Open(Kind::ServerForm);
  EXPECT_FALSE(rig.windows.IsOpen());
}

TEST(Form, ASliderIsSentThoughAnotherIsMovedBeforeItHasRested) {
  WindowRig rig;
  TavrinForm form{.opens = true, .id = "mix"};
  for (const std::string key : {"salt", "oil"})
    form.nodes.push_back({.kind = TavrinNodeKind::Number, .key = key, .command = key + " {v}", .maximum = 9});
  rig.Receive(packets::ServerForm(form));
  rig.Mute("23");
  rig.player.Get<Slider>("#tavrin-salt")->SetValue(3);
  rig.Advance(0.3);
  rig.player.Get<Slider>("#tavrin-oil")->SetValue(5);
  rig.Advance(0.3);
  // Salt has rested for 0.6 s and oil for only 0.3 s. Each slider has its own rest, so moving the
  // second neither drops nor delays the first.
  EXPECT_THAT(rig.Sent("23"), Sends("salt 3"));
  rig.Advance(0.3);
  EXPECT_THAT(rig.Sent("23"), Sends("oil 5"));
}

TEST(Form, ASliderIsSentBeforeWhatThePlayerDoesNext) {
  WindowRig rig;
  rig.Visit("register");
  rig.Type("#tavrin-input-nickname", "Лис");
  const auto slide = [&](float value) { rig.player.Get<Slider>("#tavrin-days")->SetValue(value); };
  slide(20);
  rig.Tap("Записать");
  // The slider had no time to rest, yet its value goes out, and before the signature. Otherwise
  // the server would handle the button with the old number of days.
  EXPECT_THAT(rig.Sent("23"), ElementsAre(Wire("23 'register days 20'"), Wire("23 'register sign Лис'")));
  slide(25);
  rig.Tap("Вычеркнуть");
  rig.Advance(1);
  // Sending the slider's value, and the server's answer to it, must not take the question away.
  EXPECT_TRUE(rig.Sees("#tavrin-confirm"));
  slide(12);
  rig.Tap("#window-close");
  EXPECT_THAT(rig.Sent("23"), ElementsAre(Wire("23 'register days 25'"), Wire("23 'register days 12'")));
  EXPECT_FALSE(rig.windows.IsOpen());
}

TEST(Form, ControlsWithNothingToChooseAreShownAndSendNothing) {
  using enum TavrinNodeKind;
  WindowRig rig;
  TavrinForm form{.opens = true, .id = "bare"};
  form.nodes = {{.kind = Choice, .key = "segments", .command = "a {v}"},
                {.kind = Choice, .key = "list", .command = "b {v}", .style = TavrinChoiceStyle::List},
                {.kind = Number, .key = "fixed", .command = "c {v}", .minimum = 4, .maximum = 4, .number = 4},
                {.kind = ButtonRow},
                {.kind = Pager, .command = "d {page}", .page = 0, .pages = 0}};
  rig.Receive(packets::ServerForm(form));
  for (const char* control : {"#tavrin-fixed", "#tavrin-page-next", ".tavrin-form-select"}) rig.Tap(control);
  // Long enough for a moved slider to be sent, so the empty list below covers delayed requests
  // too.
  rig.Advance(1);
  EXPECT_TRUE(rig.Sees("#tavrin-form-bare"));
  EXPECT_THAT(rig.Sent("23"), IsEmpty());
}

}  // namespace
}  // namespace orvessa
