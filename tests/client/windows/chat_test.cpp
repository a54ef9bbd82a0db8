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

Bytes Line(int channel, std::string text, std::string name = "Эйра") {
  return packets::Chat(
      {.objectId = 8, .channel = channel, .name = std::move(name), .text = std::move(text), .playerSpeaker = true});
}

// A player with nothing but the chat's block on the screen.
struct ChatRig : WindowRig {
  explicit ChatRig(RigOptions options = {}) : WindowRig(std::move(options)) { BuildBlock(); }

  void BuildBlock() {
    features.document.hud->Clear();
    windows.BuildHud(features.document.hud, {});
    player.Get("#hud-chat")->Set(style::Width, 320).Set(style::Height, 168);
    Settle();
  }
  std::vector<std::string> Say(std::string_view text) {
    Type("#hud-chat-input", text);
    player.PressKey(Key::Enter);
    return Sent("49");
  }
  std::string Count(int type) const {
    return player.Get(Concat("#hud-chat-tab-", type))->Find<Label>(".chat-tab-count")->Text();
  }
  std::string Field() const { return player.Get<TextField>("#hud-chat-input")->Value(); }
};

TEST(Chat, PrefixesChooseTheChannelOnTheHud) {
  ChatRig rig;
  EXPECT_THAT(rig.Say("$да"), IsEmpty());  // he has no clan
  rig.Command("clan");
  const std::pair<std::string, const char*> cases[] = {
      {" да ", "49 'да' 00000000 00"},
      {"!да", "49 'да' 01000000 00"},
      {"!!да", "49 '!!да' 00000000 00"},
      {"$ да", "49 'да' 09000000 00"},
      {"\"Эйра да нет", "49 'да нет' 02000000 00 'Эйра'"},
      {"\"Эйра он сказал \"да\"", "49 'он сказал \"да\"' 02000000 00 'Эйра'"},
      {"\"Эйра\" да", "49 'да' 02000000 00 'Эйра\"'"},
      {"\"Эйра", nullptr},
      {'"' + std::string(33, 'a') + " да", nullptr}};
  for (const auto& [typed, hex] : cases) {
    EXPECT_EQ(rig.Say(typed), hex ? std::vector{Wire(hex)} : std::vector<std::string>()) << typed;
    EXPECT_EQ(rig.Field(), hex ? "" : typed);
  }
  EXPECT_EQ(*rig.client.stores.overheadChat.TryGet(rig.client.stores.world.PlayerId(), rig.clock.Now()), "да");
  rig.Say("\"Неждан да");
  EXPECT_TRUE(rig.Sees("Неждан сейчас не в игре"));
  rig.Tap("#hud-chat-tab-8");
  EXPECT_THAT(rig.Say("да"), ElementsAre(Wire("49 'да' 08000000 00")));
  rig.Tap("#hud-chat-tab-4");
  EXPECT_THAT(rig.Say("!да"), ElementsAre(Wire("49 '!да' 04000000 00"))) << "what is meant for the clan is not shouted";
  EXPECT_THAT(rig.Say("\"Да\" нет"), ElementsAre(Wire("49 '\"Да\" нет' 04000000 00")));
  rig.Say("/loc");
  EXPECT_TRUE(rig.Sees("#hud-chat-tab--2.selected") && rig.Sees("Твоё место"));
  EXPECT_THAT(rig.Say("да"), IsEmpty());
  EXPECT_TRUE(rig.Sees("нельзя писать"));
}

TEST(Chat, TabsCountWhatThePlayerHasNotSeen) {
  ChatRig rig;
  rig.Command("party");
  rig.BuildBlock();
  for (const int channel : {ChatChannel::Party, ChatChannel::Trade, ChatChannel::World})
    rig.Receive(Line(channel, "раз"));
  EXPECT_EQ(rig.Count(ChatChannel::Party) + rig.Count(ChatChannel::Trade), "+1");
  rig.Tap("#hud-chat-tab-8");
  EXPECT_TRUE(rig.Sees(".chat-unread-start"));
  rig.Receive(Line(ChatChannel::Whisper, "два"));
  for (int i = 0; i < 150; ++i) rig.ClientRig::Receive(Line(ChatChannel::Party, "три"));
  EXPECT_EQ(rig.Count(ChatChannel::Say) + rig.Count(ChatChannel::Party) + rig.Count(ChatChannel::Trade), "+1+99");
  rig.Tap("#hud-chat-tab-3");
  EXPECT_EQ(rig.player.Root()->FindAll(".chat-line").size(), 40u);
  rig.Command("party 0");
  EXPECT_TRUE(rig.Sees("#hud-chat-tab-0.selected"));
  rig.Receive(Line(ChatChannel::Whisper, "четыре", "->Лада"));
  rig.Tap("четыре");
  EXPECT_EQ(rig.Field(), "\"Лада ");
  rig.player.Type("иду к вам");
  rig.Tap("четыре");
  EXPECT_EQ(rig.Field(), "\"Лада иду к вам");
  rig.Receive(Line(ChatChannel::Say, "пять"));
  rig.Tap("пять");
  EXPECT_EQ(rig.Field(), "\"Эйра ") << "what was written to one player must not go to another";
}

TEST(Chat, ALineForAPartyThatHasEndedGoesToNobodyElse) {
  WindowRig rig;
  const auto say = [&](std::string_view field) {
    rig.player.Get(field)->Focus();
    rig.player.PressKey(Key::Enter);
    return rig.Sent("49");
  };
  const auto write = [&](std::string_view field) {
    rig.Type(field, "Ключ");
    rig.Command("party 0");
    rig.player.Type(" у меня");
    EXPECT_THAT(say(field), IsEmpty());
    EXPECT_TRUE(rig.Sees("Ты больше не в группе."));
    rig.Type(field, "");  // he deletes it and begins again
    rig.player.Type("Ключ у меня");
    EXPECT_THAT(say(field), IsEmpty());
    EXPECT_EQ(rig.player.Get<TextField>(field)->Value(), "Ключ у меня");
    rig.Command("party");
    EXPECT_THAT(say(field), ElementsAre(Wire("49 'Ключ у меня' 03000000 00")));
  };
  rig.Command("party");
  rig.Tap("#hud-chat-tab-3");
  write("#hud-chat-input");
  rig.Open(GameWindowKind::Chat);
  rig.Tap("#chat-channel-3");
  write("#chat-message");
}

TEST(Chat, ALineThatAWhisperReplacesComesBack) {
  ChatRig rig;
  rig.Command("party");
  rig.BuildBlock();
  rig.Receive(Line(ChatChannel::Party, "раз", "Эйра"));
  rig.Receive(Line(ChatChannel::Party, "два", "Лада"));
  rig.Tap("#hud-chat-tab-3");
  rig.Type("#hud-chat-input", "жду у ворот");
  rig.Tap("раз");
  rig.player.Type("бегу");
  rig.Tap("два");
  EXPECT_EQ(rig.Field(), "\"Лада ");

  // He deletes the name and writes to his party: no other line may appear under his fingers.
  for (int i = 0; i < 6; ++i) rig.player.PressKey(Key::Backspace);
  rig.Settle();
  rig.player.Type("стою");
  EXPECT_EQ(rig.Field(), "стою");
  rig.player.PressKey(Key::Enter);
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'стою' 03000000 00")));
  rig.Settle();
  EXPECT_EQ(rig.Field(), "\"Эйра бегу");
  EXPECT_EQ(rig.player.Get<Button>("#hud-chat-address")->Text(), "Эйра");
  EXPECT_TRUE(rig.Sees("#hud-chat-address")) << "he must see that it is not for everybody";
  rig.Tap("два");
  rig.Tap("раз");
  EXPECT_EQ(rig.Field(), "\"Эйра бегу");
  rig.player.Tap("#hud-chat-send");
  rig.SettleInNoTime();
  EXPECT_EQ(rig.Field(), "жду у ворот");
  rig.clock.Advance(0.5);
  rig.player.Wait(0.5);
  rig.player.Tap("#hud-chat-send");  // meant for the whisper
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'бегу' 02000000 00 'Эйра'")));
  rig.player.Wait(0.5);
  rig.Tap("#hud-chat-send");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'жду у ворот' 03000000 00")));
  EXPECT_EQ(rig.Field(), "");
}

struct ChatTabs : ChatRig, testing::Test {
  ChatTabs() {
    Command("party");
    BuildBlock();
    Receive(Line(ChatChannel::Say, "раз", "Эйра"));
  }

  // Returns what the field shows then.
  std::string TurnTo(int type) {
    Tap(Concat("#hud-chat-tab-", type));
    return Field();
  }
  // Turns to the tab, and writes there.
  void Write(int type, std::string_view text) {
    TurnTo(type);
    Type("#hud-chat-input", text);
  }
  std::vector<std::string> Send() {
    player.Wait(0.5);
    Tap("#hud-chat-send");
    return Sent("49");
  }
};

TEST_F(ChatTabs, KeepALineForThoseToWhomItIsWritten) {
  Write(ChatChannel::Party, "жду у ворот");
  EXPECT_EQ(TurnTo(ChatChannel::Say), "");
  EXPECT_THAT(Say("иду"), ElementsAre(Wire("49 'иду' 00000000 00")));
  EXPECT_EQ(Field(), "");
  Type("#hud-chat-input", "продам");
  EXPECT_EQ(TurnTo(ChatChannel::Party), "жду у ворот");
  EXPECT_EQ(TurnTo(ChatChannel::Say), "продам");
  TurnTo(ChatChannel::Party);
  client.stores.chat.Apply(Line(ChatChannel::Party, "два", "Эйра"));
  Settle();
  Tap("два");
  EXPECT_EQ(TurnTo(ChatChannel::Trade), "") << "what he writes here must not go to Эйра";
  EXPECT_EQ(TurnTo(ChatChannel::Party), "\"Эйра ");
  player.Type("бегу");
  EXPECT_THAT(Send(), ElementsAre(Wire("49 'бегу' 02000000 00 'Эйра'")));
  EXPECT_EQ(Field(), "жду у ворот");
  EXPECT_THAT(Send(), ElementsAre(Wire("49 'жду у ворот' 03000000 00")));
}

TEST_F(ChatTabs, KeepALineWhenTheGameTurnsToTheSystem) {
  Write(ChatChannel::Party, "ключ у меня");
  Open(GameWindowKind::Chat);
  Type("#chat-message", "/loc");
  Tap("#chat-submit");
  Tap("#window-close");
  BuildBlock();
  ASSERT_TRUE(Sees("#hud-chat-tab--2.selected"));
  EXPECT_EQ(TurnTo(ChatChannel::Say), "");
  EXPECT_EQ(TurnTo(ChatChannel::Party), "ключ у меня");
}

TEST_F(ChatTabs, KeepALineForAPartyThatEndsMeanwhile) {
  Write(ChatChannel::Party, "ключ у меня");
  TurnTo(ChatChannel::Say);
  Command("party 0");
  BuildBlock();
  EXPECT_EQ(TurnTo(ChatChannel::Party), "ключ у меня");
  EXPECT_THAT(Send(), IsEmpty());
  EXPECT_EQ(TurnTo(ChatChannel::Say), "") << "it is not for everybody";
}

TEST(Chat, TheWindowKeepsALineForThoseToWhomItIsWritten) {
  WindowRig rig;
  rig.Command("party");
  rig.Open(GameWindowKind::Chat);
  rig.Receive(Line(ChatChannel::Say, "раз", "Эйра"));
  rig.Receive(Line(ChatChannel::Say, "два", "Лада"));
  const auto field = [&] { return rig.player.Get<TextField>("#chat-message")->Value(); };
  rig.Type("#chat-message", "Всем привет");
  rig.Tap("#chat-channel-3");
  EXPECT_EQ(field(), "");
  rig.Type("#chat-message", "Ключ у меня");
  rig.Tap("раз");
  EXPECT_EQ(field(), "");
  rig.Type("#chat-message", "Тайна");
  rig.Tap("два");
  EXPECT_EQ(field(), "");
  rig.Tap("раз");
  EXPECT_EQ(field(), "Тайна");
  rig.Tap("#chat-channel-0");
  EXPECT_EQ(field(), "Всем привет");
  rig.Command("party 0");
  rig.Tap("#chat-channel-3");
  EXPECT_EQ(field(), "Ключ у меня");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), IsEmpty());
  rig.Tap("#chat-channel-0");
  EXPECT_EQ(field(), "Всем привет");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'Всем привет' 00000000 00")));
  rig.Tap("два");
  rig.Type("#chat-recipient", "эйра");
  rig.Tap("#chat-message");
  EXPECT_EQ(field(), "Тайна");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'Тайна' 02000000 00 'эйра'")));
  rig.Tap("раз");
  EXPECT_EQ(field(), "");
}

TEST(Chat, AWhisperMayBeWrittenBeforeItsRecipientIsChosen) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  rig.Receive(Line(ChatChannel::Say, "раз", "Эйра"));
  rig.Tap("#chat-channel-2");
  rig.Type("#chat-message", "Ключ у меня");
  rig.Tap("раз");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'Ключ у меня' 02000000 00 'Эйра'")));
  rig.Type("#chat-message", "!да");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 '!да' 02000000 00 'Эйра'"))) << "a secret is not shouted";
}

TEST(Chat, WhoReadsAChannelAlsoAnswersThere) {
  WindowRig rig;
  rig.Command("clan");
  rig.Open(GameWindowKind::Chat);
  rig.Type("#chat-message", "Всем");
  rig.Tap("#chat-filter-4");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'Всем' 00000000 00"))) << "the line was begun for everybody";
  rig.Tap("#chat-filter-0");
  rig.Tap("#chat-filter-4");
  rig.Type("#chat-message", "Своим");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'Своим' 04000000 00")));
  rig.Tap("#chat-filter-0");
  rig.Type("#chat-message", "Тоже своим");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'Тоже своим' 04000000 00"))) << "he has only read what others say";
  rig.Tap("#chat-filter-2");
  EXPECT_TRUE(rig.Sees("#chat-recipient"));

  rig.Tap("#window-close");
  rig.Command("party");
  rig.Tap("#hud-chat-tab-3");
  rig.Tap("#hud-chat-open");
  EXPECT_TRUE(rig.Sees("#chat-recipient")) << "a whisper is for fewer people";
  rig.Tap("#chat-channel-0");
  rig.Tap("#window-close");
  rig.Tap("#hud-chat-open");
  rig.Type("#chat-message", "Группе");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'Группе' 03000000 00")));
}

TEST(Chat, TheNextLineIsTypedRightAfterTheLast) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  rig.player.Tap("#chat-message");
  for (const char* line : {"раз", "два"}) {
    rig.player.Type(line);
    rig.player.PressKey(Key::Enter);
  }
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Сообщение отправлено"));
  rig.player.Type("три");
  rig.Settle();
  EXPECT_FALSE(rig.Sees("Сообщение отправлено")) << "it would seem to speak of the new line";
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'раз' 00000000 00"), Wire("49 'два' 00000000 00")));
  EXPECT_EQ(rig.player.Get<TextField>("#chat-message")->Value(), "три");
}

TEST(Chat, ThePlayerTypesOnAfterATapOnAnotherChannel) {
  WindowRig rig;
  rig.Command("party");
  rig.Open(GameWindowKind::Chat);
  const auto field = [&] { return rig.player.Get<TextField>("#chat-message"); };
  rig.Tap("#chat-channel-3");
  EXPECT_FALSE(field()->HasFocus()) << "he has not typed before";
  rig.player.Tap("#chat-message");
  rig.player.Type("о");
  rig.Tap("#chat-filter-0");
  rig.player.Type("о");
  for (const char* channel : {"#chat-channel-0", "#chat-channel-2"}) {
    rig.Tap(channel);
    EXPECT_EQ(field()->Value(), "");
    rig.player.Type("да");
    rig.Tap("#chat-channel-3");
    rig.player.Type("!");
  }
  EXPECT_EQ(field()->Value(), "оо!!");
  rig.Tap("#chat-channel-2");
  rig.player.Type("!");
  EXPECT_EQ(field()->Value(), "да!");
  rig.Receive(Line(ChatChannel::Say, "раз", "Эйра"));
  rig.Tap("раз");
  rig.player.Type("иду");
  EXPECT_EQ(field()->Value(), "да!иду");
}

TEST(Chat, ATapRightAfterANewLineChoosesNobody) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  const auto add = [&](int i) {
    rig.client.stores.chat.Apply(Line(ChatChannel::Say, Concat("строка ", i, '.'), i % 2 ? "Эйра" : "Лада"));
  };
  for (int i = 0; i < 300; ++i) add(i);  // more than the log keeps
  rig.Settle();
  const Vec2 place = FindOnScreen(rig.player.GetPanel(), "строка 297.")->PanelRect().Center();
  add(300);
  rig.player.Wait(0.1);
  rig.player.Tap(place);
  rig.Settle();
  EXPECT_FALSE(rig.Sees("#chat-recipient"));
  rig.player.Tap(place);
  rig.Settle();
  EXPECT_EQ(rig.player.Get<TextField>("#chat-recipient")->Value(), "Лада");
}

TEST(Chat, WhoseChatHasNoTabsSeesAndChoosesToWhomHeWrites) {
  WindowRig rig;
  rig.Resize(800, 360, 1);
  rig.Tap("#hud-chat-tab-8");
  rig.Command("party 1");
  rig.Until([&] { return !rig.Sees("#hud-chat-tab-0"); });
  rig.Type("#hud-chat-input", "продам");
  for (const char* next : {"Торг", "Группа", "Система", "Общий"}) {
    EXPECT_TRUE(rig.Sees(next));
    rig.Tap("#hud-chat-address");
  }
  EXPECT_EQ(rig.player.Get<TextField>("#hud-chat-input")->Value(), "продам");
  rig.player.Wait(0.2);
  rig.player.Tap("#hud-chat-address");
  rig.player.Type("иду");
  rig.player.PressKey(Key::Enter);
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'иду' 03000000 00")));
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
  EXPECT_EQ(log->Scroll().y, log->Limit().y);

  rig.player.Wheel(log, 10);
  const Ref<Element> read = FindOnScreen(rig.player.GetPanel(), "строка 170.");
  const float place = read->PanelRect().y;
  add(20);
  EXPECT_NEAR(read->PanelRect().y, place, 1);
  EXPECT_EQ(log->Count(), 200);
  EXPECT_EQ(rig.features.uiPass.RebuildCount(), rebuilds);

  rig.Command("party");  // adds a tab, so the window is rebuilt
  EXPECT_NEAR(FindOnScreen(rig.player.GetPanel(), "строка 170.")->PanelRect().y, place, 1);
  rig.player.Type("!");
  EXPECT_EQ(rig.player.Get<TextField>("#chat-message")->Value(), "пишу!");

  rig.Tap("#chat-submit");
  const Ref<ScrollView> after = rig.player.Get<ScrollView>(".chat-history");
  EXPECT_EQ(after->Scroll().y, after->Limit().y) << "he wants to see his line, and the answers";
}

TEST(Chat, TheMessagesOfAFightDoNotDisplaceWhatWasSaid) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  rig.client.stores.chat.Apply(Line(ChatChannel::Whisper, "Есть минутка?"));
  for (int i = 0; i < 300; ++i) {
    rig.client.stores.chat.Append({.channel = ChatChannel::System, .text = Concat("удар ", i)});
    if (i % 50 == 0) rig.Settle();
  }
  rig.Settle();
  const std::vector<Ref<Label>> lines = rig.player.Get(".chat-history")->FindAll<Label>(".chat-line");
  ASSERT_EQ(lines.size(), 200u);
  EXPECT_THAT(lines[0]->Text(), testing::HasSubstr("Есть минутка?"));
  for (int i = 1; i < 200; ++i) EXPECT_EQ(lines[i]->Text(), Concat("удар ", 100 + i));
}

TEST(Chat, ANewLineThatDoesNotFitIsShownFromItsBeginning) {
  WindowRig rig{{.width = 800, .height = 360}};
  rig.Open(GameWindowKind::Chat);
  std::string text = "Слушайте!";
  for (int word = 0; word < 400; ++word) text += " корабль";
  rig.client.stores.chat.Apply(Line(0, text));
  rig.Settle();
  const Ref<Element> log = rig.player.Get(".chat-history"), line = rig.player.Get(".chat-line");
  EXPECT_GT(line->PanelRect().height, log->PanelRect().height);
  EXPECT_GE(line->PanelRect().y, log->PanelRect().y);

  // A player who has scrolled down in a long line stays there when new lines arrive.
  rig.player.Wheel(log, -1);
  const float place = line->PanelRect().y;
  EXPECT_LT(place, log->PanelRect().y);
  rig.client.stores.chat.Apply(Line(0, "Что?"));
  rig.Settle();
  EXPECT_NEAR(line->PanelRect().y, place, 1);
  // At the end of the line he follows new lines again.
  rig.player.Wheel(log, -100);
  const float end = line->PanelRect().MaxY();
  rig.client.stores.chat.Apply(Line(0, "Да!"));
  rig.Settle();
  EXPECT_LT(line->PanelRect().MaxY(), end);
}

TEST(Chat, AWhisperThatCannotBeAddressedNeverGoesOutInPublic) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  rig.Type("#chat-message", '"' + std::string(33, 'a') + " тайна");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), IsEmpty());
  EXPECT_TRUE(rig.Sees("Введите имя получателя"));

  rig.Receive(Line(ChatChannel::Say, "привет"));
  rig.Tap("привет");
  rig.Type("#chat-message", "\"цитата\" да");
  rig.Tap("#chat-submit");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 '\"цитата\" да' 02000000 00 'Эйра'")));
  EXPECT_EQ(rig.player.Get<TextField>("#chat-message")->Value(), "");
  EXPECT_FALSE(rig.Sees("Сообщение отправлено")) << "nobody knows yet whether it has found him";
}

TEST(Chat, OnlyTheClientsOwnMarkersBecomeIconsAndSystemLinesFollowTheLanguage) {
  WindowRig rig;
  rig.Open(GameWindowKind::Chat);
  rig.Receive(Line(0, "<b>\uE00057\uE001дар</b>"));
  rig.Receive(packets::SystemMessage({sample::message::NotOnline, {{.text = "\uE00057\uE001"}}}));
  EXPECT_EQ(rig.player.Get<Label>(".chat-line")->ShownText(), "Эйра: <b>57дар</b>");
  EXPECT_FALSE(rig.Sees(".chat-item-icon"));
  rig.Receive(packets::SystemMessage(
      {sample::message::Obtained, {{.type = SystemMessageArgument::Item, .id = sample::item::Bread}}}));
  EXPECT_TRUE(rig.Sees(".chat-item-icon"));
  rig.Receive(packets::ScreenText({.systemMessageId = sample::message::TooFar}));
  rig.Receive(packets::SystemMessage({sample::message::NotOnline, {{.type = SystemMessageArgument::Npc, .id = 777}}}));
  rig.client.stores.world.RememberNpcName(777, "Сыч");
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Сыч сейчас не в игре"));
  LocalizationService::SetLanguage("en");
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Obtained:"));
  EXPECT_EQ(rig.windows.Get<ChatLines>().ScreenMessages().Lines().at(0).text, "The target is too far away.");
}

TEST(Chat, TextsOnTheScreenHaveTheirPlaceAndTheirTime) {
  WindowRig rig;
  const ChatLines& chat = rig.windows.Get<ChatLines>();
  const auto show = [&](ScreenMessage message) { rig.Receive(packets::ScreenText(message)); };
  const auto listed = [&](const ScreenTextList& list) {
    std::vector<std::string> lines;
    for (const ScreenText& line : list.Lines())
      lines.push_back(Concat(line.text, ' ', line.group, ' ', line.until - rig.clock.Now()));
    return lines;
  };
  show({.position = 3, .timeMilliseconds = 200, .text = "a"});
  show({.position = 4, .timeMilliseconds = 60000, .text = "b"});
  show({.position = 7, .text = "c"});
  EXPECT_THAT(listed(chat.ScreenMessages()), ElementsAre("a 0 1.5", "b 1 30"));
  for (const char* text : {"d", "e", "f", "d"}) rig.Command(Concat("announce ", text));
  rig.windows.Apply({Line(ChatChannel::Alert, "late"), 0, 6.6});
  show({.hide = true});
  rig.Advance(2);
  EXPECT_THAT(listed(chat.ScreenMessages()), IsEmpty());
  EXPECT_THAT(listed(chat.ScreenAnnouncements()), ElementsAre("e 0 5", "f 0 5", "d 0 5"));
  rig.Advance(5);
  EXPECT_THAT(listed(chat.ScreenAnnouncements()), IsEmpty());
}

struct Dictation : testing::Test {
  std::string Hint() const { return rig.player.Get<TextField>("#hud-chat-input")->Options().placeholder; }

  std::shared_ptr<ScriptedDictation> speech = std::make_shared<ScriptedDictation>();
  std::shared_ptr<ScriptedPermissions> permissions = std::make_shared<ScriptedPermissions>();
  ChatRig rig{{.prepare = [this](Device& device) {
    device.dictation = speech;
    device.permissions = permissions;
  }}};
};

TEST_F(Dictation, SurvivesARebuildAndSendsOnlyItsFinalWords) {
  rig.Type("#hud-chat-input", "иду  ");
  rig.Tap("#hud-chat-mic");
  speech->state = SpeechDictation::Phase::Listening;
  speech->partial = "к ма";
  rig.BuildBlock();
  rig.Advance(0.2);
  EXPECT_EQ(rig.Field(), "иду к ма");
  rig.Tap("#hud-chat-send");
  EXPECT_THAT(rig.Sent("49"), IsEmpty());
  speech->state = SpeechDictation::Phase::Done;
  speech->result = " к маяку ";
  rig.Advance(0.2);
  rig.Tap("#hud-chat-send");
  EXPECT_THAT(rig.Sent("49"), ElementsAre(Wire("49 'иду к маяку' 00000000 00")));
}

TEST_F(Dictation, KeepsWhatWasSaidWhenAFailureOrSomebodyElsesQuestionEndsIt) {
  const auto dictate = [this](std::string words) {
    rig.Tap("#hud-chat-mic");
    speech->state = SpeechDictation::Phase::Listening;
    speech->partial = std::move(words);
    rig.Advance(0.2);
  };
  dictate("жду");
  speech->state = SpeechDictation::Phase::Failed;
  rig.Advance(0.2);
  EXPECT_EQ(rig.Field(), "жду");

  dictate("у маяка");
  rig.Ask("invite-party");
  EXPECT_TRUE(rig.Sees("#party-invitation-accept"));
  EXPECT_EQ(speech->state, SpeechDictation::Phase::Idle);
  rig.Tap("#party-invitation-reject");
  EXPECT_EQ(rig.Field(), "жду у маяка");
}

TEST_F(Dictation, EndsWithAHintOrWithTheHud) {
  permissions->answer = Permissions::Answer::Denied;
  rig.Tap("#hud-chat-mic");
  EXPECT_TRUE(Hint().starts_with("Разрешите микрофон"));
  permissions->answer = Permissions::Answer::Granted;
  rig.Tap("#hud-chat-mic");
  rig.Advance(8.2);
  EXPECT_EQ(Hint(), "Не удалось распознать речь");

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
