/*
 * Follows chat both ways: from typed or dictated text to the packet that is sent, and from a
 * received packet to the lines, counts and texts on the screen. Some tests use the full window and
 * others ChatRig, which leaves only the chat's block on the HUD. Outgoing lines are compared as
 * raw packets of kind 49, and Sent gives just those that have gone out since it was last asked.
 * The dictation tests put scripted speech and permissions into the device before the rig starts.
 */
#include "data/languages/localization_service.h"
#include "sample_game/items.h"
#include "sample_game/messages.h"
#include "sandbox/packets/message_packets.h"
#include "state/messages/overhead_chat.h"
#include "support/client/window_rig.h"
#include "support/engine/scripted_services.h"
#include "windows/chat/chat_hud.h"

namespace orvessa {
namespace {

using support::Wire;
using testing::ElementsAre;
using testing::IsEmpty;

// Builds a received line from a player. A whisper whose name begins with an arrow, as in ->Эйра,
// is the player's own to that name, and the tests expect a tap on it to address Эйра without the
// arrow.
Bytes Line(int channel, std::string text, std::string name = "Эйра") {
  return packets::Chat(
      {.objectId = 8, .channel = channel, .name = std::move(name), .text = std::move(text), .playerSpeaker = true});
}

// A player with nothing but the chat's block on the screen.
struct ChatRig : WindowRig {
  explicit ChatRig(RigOptions options = {}) : WindowRig(std::move(options)) { BuildBlock(); }

  // Tests also call this later to rebuild the block in the middle of something. Clearing first
  // keeps a second block from being added beside the old one, and the fixed size keeps the layout
  // the same each time.
  void BuildBlock() {
    features.document.hud->Clear();
    windows.BuildHud(features.document.hud, {});
    player.Get("#hud-chat")->Set(style::Width, 320).Set(style::Height, 168);
    Settle();
  }
  // Returns what this line sent, so a refused line gives an empty list.
  std::vector<std::string> Say(std::string_view text) {
    Type("#hud-chat-input", text);
    player.PressKey(Key::Enter);
    return Sent("49");
  }
  // The text is empty when the tab has no count, which lets the tests join several counts into one
  // string.
  std::string Count(int type) const {
    return player.Get(Concat("#hud-chat-tab-", type))->Find<Label>(".chat-tab-count")->Text();
  }
  std::string Field() const { return player.Get<TextField>("#hud-chat-input")->Value(); }
};

TEST(Chat, PrefixesChooseTheChannelOnTheHud) {
  ChatRig rig;
  EXPECT_THAT(rig.Say("$да"), IsEmpty());  // he has no clan
  rig.Command("clan");
  // Pairs what is typed with its packet, or with null where the line must be refused. The channel
  // is a little-endian number of four bytes, so 09000000 is channel 9, and a whisper ends with the
  // name. A doubled or lone exclamation mark is plain text, while a whisper with no text or with a
  // name of 33 letters is refused.
  const std::pair<std::string, const char*> cases[] = {{" да ", "49 'да' 00000000 00"},
                                                       {"!да", "49 'да' 01000000 00"},
                                                       {"!!да", "49 '!!да' 00000000 00"},
                                                       {"!", "49 '!' 00000000 00"},
                                                       {"$ да", "49 'да' 09000000 00"},
                                                       {"\"Эйра да нет", "49 'да нет' 02000000 00 'Эйра'"},
                                                       {"\"Эйра", nullptr},
                                                       {'"' + std::string(33, 'a') + " да", nullptr}};
  for (const auto& [typed, hex] : cases) {
    EXPECT_EQ(rig.Say(typed), hex ? std::vector{Wire(hex)} : std::vector<std::string>()) << typed;
    // A sent line empties the field, but a refused one stays there for the player to correct.
    EXPECT_EQ(rig.Field(), hex ? "" : typed);
  }
  // The clan's line was the last to appear over the player's head. The whisper sent after it, "да
  // нет", must not show there.
  EXPECT_EQ(*rig.client.stores.overheadChat.TryGet(rig.client.stores.world.PlayerId(), rig.clock.Now()), "да");
  rig.Tap("#hud-chat-tab-8");
  EXPECT_THAT(rig.Say("да"), ElementsAre(Wire("49 'да' 08000000 00")));
  // The answer to the command brings its own tab to the front. A plain line has no channel there
  // and is not sent, but a prefix still chooses one.
  rig.Say("/loc");
  EXPECT_TRUE(rig.Sees("#hud-chat-tab--2.selected") && rig.Sees("Твоё место"));
  EXPECT_THAT(rig.Say("да"), IsEmpty());
  EXPECT_THAT(rig.Say("$да"), ElementsAre(Wire("49 'да' 09000000 00")));
}

TEST(Chat, InTheWindowAPrefixCountsOnlyIfItLeadsToAnotherChannel) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  rig.Receive(Line(ChatChannel::Whisper, "привет", "->Эйра"));
  // On the HUD this line is refused. In the window the prefix leads nowhere, so the whole text
  // goes out as ordinary speech, quotation mark included.
  const std::string tooLong = '"' + std::string(33, 'a') + " да";
  const auto say = [&](std::string_view text) {
    rig.Type("#chat-message", text);
    rig.Tap("#chat-submit");
    return rig.Sent("49");
  };
  EXPECT_THAT(say(tooLong), ElementsAre(Wire(Concat("49 '", tooLong, "' 00000000 00"))));
  EXPECT_THAT(say("\"Лада да"), ElementsAre(Wire("49 'да' 02000000 00 'Лада'")));
  // The tap turns the window to whispering to Эйра. The prefix for Лада would lead to a whisper
  // again, which is no other channel, so it stays in the text.
  rig.Tap("привет");
  EXPECT_THAT(say("\"Лада да"), ElementsAre(Wire("49 '\"Лада да' 02000000 00 'Эйра'")));
  EXPECT_TRUE(rig.Sees("Сообщение отправлено"));
}

TEST(Chat, TabsCountWhatThePlayerHasNotSeen) {
  ChatRig rig;
  rig.Command("party");
  rig.BuildBlock();
  for (const int channel : {ChatChannel::Party, ChatChannel::Trade, ChatChannel::World})
    rig.Receive(Line(channel, "раз"));
  // The counts are joined, so a single +1 means that one of the two tabs shows no count at all.
  EXPECT_EQ(rig.Count(ChatChannel::Party) + rig.Count(ChatChannel::Trade), "+1");
  rig.Tap("#hud-chat-tab-8");
  EXPECT_TRUE(rig.Sees(".chat-unread-start"));
  rig.Receive(Line(ChatChannel::Whisper, "два"));
  // Far more lines than the count can show: it stops at 99. The joined text below reads as +1 for
  // the whisper, +99 for the party and nothing for the tab that is open.
  for (int i = 0; i < 150; ++i) rig.ClientRig::Receive(Line(ChatChannel::Party, "три"));
  EXPECT_EQ(rig.Count(ChatChannel::Say) + rig.Count(ChatChannel::Party) + rig.Count(ChatChannel::Trade), "+1+99");
  rig.Tap("#hud-chat-tab-3");
  // The block shows at most 40 lines, though over 150 have come in for this tab.
  EXPECT_EQ(rig.player.Root()->FindAll(".chat-line").size(), 40u);
  // The selected tab goes away with the party, so the selection must fall back to the first one.
  rig.Command("party 0");
  EXPECT_TRUE(rig.Sees("#hud-chat-tab-0.selected"));
  rig.Receive(Line(ChatChannel::Whisper, "четыре", "->Лада"));
  // Tapping one's own whisper puts the prefix for its recipient into the field, ready for the next
  // line.
  rig.Tap("четыре");
  EXPECT_EQ(rig.Field(), "\"Лада ");
}

TEST(Chat, ALineForAPartyThatHasEndedGoesToNobodyElse) {
  WindowRig rig;
  const auto say = [&](std::string_view field) {
    rig.player.Get(field)->Focus();
    rig.player.PressKey(Key::Enter);
    return rig.Sent("49");
  };
  // Expects the party's channel to be chosen in a party that still exists. A line begun for the
  // party belongs to it even after the party ends: it is refused, and goes out once there is a
  // party again. Text begun after the end goes to everyone. The closing command restores the party
  // for the next caller.
  const auto write = [&](std::string_view field) {
    rig.Type(field, "Ключ");
    rig.Command("party 0");
    // This types on in the focused field, whereas Type of the rig starts the field afresh. The
    // line must therefore still count as the one begun in the party.
    rig.player.Type(" у меня");
    EXPECT_THAT(say(field), IsEmpty());
    rig.Command("party");
    EXPECT_THAT(say(field), ElementsAre(Wire("49 'Ключ у меня' 03000000 00")));
    rig.Command("party 0");
    rig.Type(field, "Всем привет");
    EXPECT_THAT(say(field), ElementsAre(Wire("49 'Всем привет' 00000000 00")));
    rig.Command("party");
  };
  rig.Command("party");
  rig.Tap("#hud-chat-tab-3");
  write("#hud-chat-input");
  rig.Open(GameWindowKind::Chat);
  rig.Tap("#chat-channel-3");
  write("#chat-message");
}

TEST(Chat, NewLinesLeaveTheWindowTheReaderAndHisTypingAlone) {
  WindowRig rig;
  int number = 0;
  const auto add = [&](int lines) {
    for (int i = 0; i < lines; ++i) rig.client.stores.chat.Apply(Line(0, Concat("строка ", ++number, '.')));
    rig.Settle();
  };
  add(200);
  rig.Open(GameWindowKind::Chat);
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  rig.Type("#chat-message", "пишу");
  const Ref<ScrollView> log = rig.player.Get<ScrollView>(".chat-history");
  const int rebuilds = rig.features.uiPass.RebuildCount();
  add(3);
  // The log was at its end, so it must follow the new lines down.
  EXPECT_EQ(log->Scroll().y, log->Limit().y);

  // Scrolls away from the end. From here on new lines must leave the view where the reader put it.
  rig.player.Wheel(log, 10);
  const Ref<Element> read = FindOnScreen(rig.player.GetPanel(), "строка 170.");
  const float place = read->PanelRect().y;
  add(20);
  // The log is full, so 20 new lines push out the 20 oldest above the reader. Unless the scroll
  // makes up for their height, the line being read would jump.
  EXPECT_NEAR(read->PanelRect().y, place, 1);
  EXPECT_EQ(log->Count(), 200);
  // New lines are added to the log in place. A rebuild for each would cost far more.
  EXPECT_EQ(rig.features.uiPass.RebuildCount(), rebuilds);

  rig.Command("party");  // adds a tab, so the window is rebuilt
  EXPECT_NEAR(FindOnScreen(rig.player.GetPanel(), "строка 170.")->PanelRect().y, place, 1);
  // Typed without touching the field again, so the rebuild must have kept both the focus and the
  // text.
  rig.player.Type("!");
  EXPECT_EQ(rig.player.Get<TextField>("#chat-message")->Value(), "пишу!");
}

TEST(Chat, OnlyTheClientsOwnMarkersBecomeIconsAndSystemLinesFollowTheLanguage) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  // The escape takes exactly four hex digits, so 57 is ordinary text between two private-use
  // characters. Coming from a speaker or in a text argument, those characters are dropped and the
  // number stays, and the tags are shown as written.
  rig.Receive(Line(0, "<b>\uE00057\uE001дар</b>"));
  rig.Receive(packets::SystemMessage({sample::message::NotOnline, {{.text = "\uE00057\uE001"}}}));
  EXPECT_EQ(rig.player.Get<Label>(".chat-line")->ShownText(), "Эйра: <b>57дар</b>");
  EXPECT_FALSE(rig.Sees(".chat-item-icon"));
  rig.Receive(packets::SystemMessage(
      {sample::message::Obtained, {{.type = SystemMessageArgument::Item, .id = sample::item::Bread}}}));
  EXPECT_TRUE(rig.Sees(".chat-item-icon"));
  rig.Receive(packets::ScreenText({.systemMessageId = sample::message::TooFar}));
  // The name is not known yet when the line arrives. The line must pick it up as soon as the world
  // learns it.
  rig.Receive(packets::SystemMessage({sample::message::NotOnline, {{.type = SystemMessageArgument::Npc, .id = 777}}}));
  rig.client.stores.world.RememberNpcName(777, "Сыч");
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Сыч сейчас не в игре"));
  // Lines received earlier must change too, which works only if they keep their message and
  // arguments and not a finished text.
  LocalizationService::SetLanguage("en");
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Obtained:"));
  EXPECT_EQ(rig.windows.Get<ChatLines>().ScreenMessages().Lines().at(0).text, "The target is too far away.");
}

TEST(Chat, TextsOnTheScreenHaveTheirPlaceAndTheirTime) {
  WindowRig rig;
  const ChatLines& chat = rig.windows.Get<ChatLines>();
  const auto show = [&](ScreenMessage message) { rig.Receive(packets::ScreenText(message)); };
  // Writes each line as its text, its group and the seconds it has left, so one comparison covers
  // all three.
  const auto listed = [&](const ScreenTextList& list) {
    std::vector<std::string> lines;
    for (const ScreenText& line : list.Lines())
      lines.push_back(Concat(line.text, ' ', line.group, ' ', line.until - rig.clock.Now()));
    return lines;
  };
  // The time shown has limits: 200 ms is raised to 1.5 s, and the 60 s of the next one are cut to
  // 30 s.
  show({.position = 3, .timeMilliseconds = 200, .text = "a"});
  show({.position = 4, .timeMilliseconds = 60000, .text = "b"});
  show({.position = 7, .text = "c"});
  EXPECT_THAT(listed(chat.ScreenMessages()), ElementsAre("a 0 1.5", "b 1 30"));
  for (const char* text : {"d", "e", "f", "d"}) rig.Command(Concat("announce ", text));
  // The last number is the packet's age in seconds. An announcement lasts 7 s, so this one has 0.4
  // s left and is gone after the 2 s below.
  rig.windows.Apply({Line(ChatChannel::Alert, "late"), 0, 6.6});
  // Without this, the text that had 30 s to run would still be listed after 2 s.
  show({.hide = true});
  rig.Advance(2);
  EXPECT_THAT(listed(chat.ScreenMessages()), IsEmpty());
  // Of the two equal announcements the later one is left, at the end of the list, and each has 5
  // of its 7 s to go.
  EXPECT_THAT(listed(chat.ScreenAnnouncements()), ElementsAre("e 0 5", "f 0 5", "d 0 5"));
  rig.Advance(5);
  EXPECT_THAT(listed(chat.ScreenAnnouncements()), IsEmpty());
}

struct Dictation : testing::Test {
  std::string Hint() const { return rig.player.Get<TextField>("#hud-chat-input")->Options().placeholder; }

  std::shared_ptr<ScriptedDictation> speech = std::make_shared<ScriptedDictation>();
  std::shared_ptr<ScriptedPermissions> permissions = std::make_shared<ScriptedPermissions>();
  // The hook copies both scripts into the device while the rig is being built, so they must be
  // declared above it.
  ChatRig rig{{.prepare = [this](Device& device) {
    device.dictation = speech;
    device.permissions = permissions;
  }}};
};

TEST_F(Dictation, SurvivesARebuildAndSendsOnlyItsFinalWords) {
  // The spaces at the end test the joining: typed and spoken text must meet with a single space.
  rig.Type("#hud-chat-input", "иду  ");
  rig.Tap("#hud-chat-mic");
  speech->state = SpeechDictation::Phase::Listening;
  speech->partial = "к ма";
  // The new field has to take over both the typed text and the speech that is still going on.
  rig.BuildBlock();
  rig.Advance(0.2);
  EXPECT_EQ(rig.Field(), "иду к ма");
  // Words that are still being recognised may change, so nothing may be sent yet.
  rig.Tap("#hud-chat-send");
  EXPECT_THAT(rig.Sent("49"), IsEmpty());
  speech->state = SpeechDictation::Phase::Done;
  speech->result = " к маяку ";
  rig.Advance(0.2);
  rig.Tap("#hud-chat-send");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'иду к маяку' 00000000 00")));
}

TEST_F(Dictation, PutsTheTypedTextBackWhenItFails) {
  rig.Type("#hud-chat-input", "иду");
  rig.Tap("#hud-chat-mic");
  speech->state = SpeechDictation::Phase::Listening;
  speech->partial = "к маяку";
  rig.Advance(0.2);
  // The words heard so far are already in the field, so a failure has something to take back.
  EXPECT_EQ(rig.Field(), "иду к маяку");
  speech->state = SpeechDictation::Phase::Failed;
  rig.Advance(0.2);
  EXPECT_EQ(rig.Field(), "иду");
}

TEST_F(Dictation, EndsWithAHintOrWithTheHud) {
  permissions->answer = Permissions::Answer::Denied;
  rig.Tap("#hud-chat-mic");
  EXPECT_TRUE(Hint().starts_with("Разрешите микрофон"));
  permissions->answer = Permissions::Answer::Granted;
  rig.Tap("#hud-chat-mic");
  // The script never gets past starting. After some 8 s the wait is given up and the field
  // explains it with a hint.
  rig.Advance(8.2);
  EXPECT_EQ(Hint(), "Не удалось распознать речь");

  // Pausing the game and hiding the HUD must each stop the microphone, or it would go on listening
  // with no field to write to.
  for (const auto& end : std::vector<std::function<void()>>{[&] { rig.windows.Pause(); },
                                                            [&] { rig.features.document.hud->Show(false); }}) {
    rig.Tap("#hud-chat-mic");
    EXPECT_EQ(speech->state, SpeechDictation::Phase::Starting);
    end();
    rig.Settle();
    EXPECT_EQ(speech->state, SpeechDictation::Phase::Idle);
  }
}

}  // namespace
}  // namespace orvessa
