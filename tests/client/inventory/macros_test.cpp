/*
 * Runs macros in a test client against a sandbox server and judges them by the packets sent and by
 * `panel.macros.status`. Write goes through the form and lets the server answer, while Run hands
 * the client a ready macro and starts it at once. After its first request a macro goes on only as
 * the tests push the clock, and packets that were looked at are not returned again, so the order
 * of these calls matters.
 */
#include "panel_rig.h"

namespace orvessa {
namespace {

struct Macros : PanelTest {
  // Runs a macro of which the server knows nothing.
  void Run(std::initializer_list<const char*> lines) {
    GameMacro macro{.id = 5, .name = "Ход"};
    for (const char* line : lines)
      macro.commands.push_back({.entry = std::uint8_t(macro.commands.size() + 1), .text = line});
    rig.Receive(packets::MacroSaved(macro));
    rig.Sent();
    panel.macros.RunMacro(5).Detach();
  }
  void Write(std::string_view line) {
    Show(PanelTab::Macros);
    rig.Tap("#macro-create");
    rig.Type("#macro-name", " Да ");
    // Fields 1 and 2 stay empty. The saved macro comes back with this text in field 1, so empty
    // lines are closed up.
    rig.Type("#macro-line-3", line);
    rig.Tap("#macro-save");
  }
};

TEST_F(Macros, AreSavedPutOnTheBarRunAndDeleted) {
  Write("/action 0");
  EXPECT_THAT(rig.Sent("cd"), ElementsAre(Wire("cd 00000000 'Да' '' '' 00000000 01 01 03 00000000 00 ''")));
  rig.Advance(0.2);
  Shown("Макрос подтверждён сервером");
  rig.Tap("#macro-assign");
  rig.Tap("#shortcut-assign-cell-8");
  EXPECT_THAT(rig.Sent("3d"), ElementsAre(StartsWith(Wire("3d 04000000 08000000 00 e8030000"))));
  panel.shortcuts.UseHudShortcut(8);
  rig.Settle();
  EXPECT_TRUE(Player().sitting);

  Show(PanelTab::Macros);
  rig.Tap("#macro-delete");
  EXPECT_THAT(rig.Sent("ce"), ElementsAre("cee8030000"));
  rig.Advance(0.2);
  Shown("Удаление подтверждено сервером");
  EXPECT_FALSE(Bag().FindShortcut(8));
}

TEST_F(Macros, WhatIsTypedStaysUntilTheMacroIsTappedAgain) {
  const auto firstLine = [&] { return rig.player.Get<TextField>("#macro-line-1")->Value(); };
  Write("/action 0");
  rig.Advance(0.2);
  rig.Type("#macro-line-1", "новый");
  rig.Tap("#panel-close");
  Show(PanelTab::Macros);
  EXPECT_EQ(firstLine(), "новый");
  rig.Tap("#macro-create");
  rig.Type("#macro-line-1", "ещё один");
  rig.Tap("#macro-1000");
  EXPECT_EQ(firstLine(), "новый");
  // The first tap came from the new macro and brought back the draft. Tapping the macro that is
  // already open drops the draft and shows the saved text.
  rig.Tap("#macro-1000");
  EXPECT_EQ(firstLine(), "/action 0");
  for (int tap = 0; tap < 2; ++tap) rig.Tap("#macro-create");
  EXPECT_EQ(firstLine(), "ещё один");

  // It comes back with a lost connection, but not for another character.
  for (const bool comesBack : {true, false}) {
    // The flag has to stand while Reset runs. The round that keeps the draft comes first, since
    // the other throws it away.
    rig.client.reconnecting = comesBack;
    panel.Reset();
    rig.client.reconnecting = false;
    Show(PanelTab::Macros);
    EXPECT_EQ(rig.Sees("#macro-line-1"), comesBack);
  }
}

TEST_F(Macros, AnotherBodyIsNoConfirmation) {
  rig.Mute("cd");
  Write("привет");
  rig.Receive(packets::MacroSaved({.id = 9, .name = "Да", .commands = {{.entry = 1, .text = "пока"}}}));
  // The name is the same but the text is not, so the save goes on waiting. It gives up between 9
  // and 10.5 s.
  rig.Advance(9);
  EXPECT_FALSE(rig.Enabled("#macro-save"));
  rig.Advance(1.5);
  Shown("Сервер не подтвердил сохранение");
  EXPECT_TRUE(rig.Enabled("#macro-save"));
}

TEST_F(Macros, KeepTheirPace) {
  Run({"раз", "два", "/delay 1.5", "!три"});
  EXPECT_THAT(rig.Sent("49"), ElementsAre(StartsWith(Wire("49 'раз' 00000000"))));
  EXPECT_THAT(SentWithin(0.09, "49", 0.09), IsEmpty());
  EXPECT_THAT(SentWithin(0.02, "49", 0.02), SizeIs(1));
  // 14 steps of 0.11 s make 1.54 s, enough for the delay of 1.5 s but not for the pause of about
  // 0.1 s after the second message as well. If the delay replaced that pause, the third message
  // would already be found here.
  EXPECT_THAT(SentWithin(1.54, "49", 0.11), IsEmpty());
  EXPECT_THAT(SentWithin(0.11, "49", 0.11), ElementsAre(StartsWith(Wire("49 'три' 01000000"))));
  rig.Advance(0.11);
  EXPECT_THAT(panel.macros.status, StartsWith("Последовательность запросов завершена"));
}

TEST_F(Macros, SendNothingWhenALineIsWrong) {
  // The first line is valid and is still held back: the lines are checked before the first request
  // goes out.
  Run({"раз", "/attack"});
  EXPECT_THAT(rig.Sent("49"), IsEmpty());
  EXPECT_EQ(panel.macros.status, "Строка 2: Для /attack нужна подтверждённая цель");
}

TEST_F(Macros, StopWhenTheTargetIsNotConfirmed) {
  rig.Mute("1f");
  Run({Concat("/target ", Player().name).c_str(), "раз"});
  EXPECT_THAT(SentWithin(3.5, "49"), IsEmpty());
  EXPECT_EQ(panel.macros.status, "Макрос остановлен: Сервер не подтвердил выбор цели");
}

TEST_F(Macros, StopInTheMiddleOfADelay) {
  const std::pair<const char*, std::function<void()>> causes[] = {
      {"a pause", [&] { Pause(true), Pause(false); }},
      {"an edit", [&] { rig.Receive(packets::MacroSaved({.id = 5, .name = "Другой"}, MacroList::Modified)); }},
      {"death", [&] { rig.Command("hurt 100000"); }},
  };
  for (const auto& [name, cause] : causes) {
    Run({"/delay 1", "раз"});
    ASSERT_TRUE(panel.macros.Running()) << name;
    cause();
    // 1.5 s outlast the delay of 1 s, so a macro still running would have gone on to its message.
    EXPECT_THAT(SentWithin(1.5, "49", 0.5), IsEmpty()) << name;
    EXPECT_EQ(panel.macros.status, "Макрос остановлен") << name;
  }
}

TEST_F(Macros, EndWithTheSession) {
  Run({"/delay 1", "раз"});
  rig.Disconnect();
  EXPECT_FALSE(panel.macros.Running());
  EXPECT_EQ(panel.macros.status, "");
}

}  // namespace
}  // namespace orvessa
