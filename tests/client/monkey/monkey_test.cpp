/*
 * Plays the client at random from a seed, upsets its servers, device and world on the way, and
 * checks that the character list can still be reached. Play draws moves by weight; they act mainly
 * through Touch, TapIfThere and Frames, which do nothing more once the game has quit. Note records
 * moves with the client's state, to be printed on failure. FindWayBack lifts the faults with
 * EndTrouble, then repeats StepTowardsLobby until the lobby is idle or real time runs out. The
 * test finally destroys the monkey wherever he is and searches the log for errors and the
 * password.
 */
#include "monkey.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <deque>
#include <thread>

#include "data/languages/localization_service.h"
#include "engine/ui/controls/drop_down.h"
#include "runtime/text_numbers.h"

namespace orvessa {

constexpr double PatienceSeconds = 60;

// The order of bases and members matters: Dice is seeded before ChooseServers draws from it, and
// the world and the device pointers are set up before the rig, whose preparation fills them. The
// subscription comes last, so it ends before the rig is destroyed.
Monkey::Monkey(unsigned seed, ManualClock& clock)
    : Dice(seed),
      clock(clock),
      servers(ChooseServers()),
      rig(ChooseDevice()),
      quitting(rig.engine.quitting.Subscribe([this] { quit = true; })) {
  PointAt(rig, servers, OneIn(3) ? SandboxRoad::Tunnelled : SandboxRoad::Direct);
}

SandboxOptions Monkey::ChooseServers() {
  SandboxAccount mirta = SandboxAccount::Own(Password);
  mirta.login = "mirta";
  SandboxOptions options{.accounts = {mirta, {"eira", Password}}, .inhabitants = 2, .clock = &clock};
  if (OneIn(3)) options.worlds = SandboxWorld::Several();
  return options;
}

RigOptions Monkey::ChooseDevice() {
  const auto prepare = [this](Device& device) {
    PutScripted<ScriptedScreen>(device.screen);
    // The network is scripted on every device, while vault and keyboard stay null on some, so
    // their users must test them first.
    network = &PutScripted<ScriptedNetwork>(device.network);
    if (OneIn(2)) vault = &PutScripted<ScriptedVault>(device.vault);
    if (OneIn(2)) return;
    device.facts.isPhone = true;
    keyboard = &PutScripted<ScriptedKeyboard>(device.keyboard);
    keyboard->area = {0, 0, 800, 150};
    PutScripted<ScriptedViewport>(device.loginViewport);
    PutScripted<ScriptedNotice>(device.connectionNotice);
    PutScripted<ScriptedPermissions>(device.permissions);
  };
  world.delivers = OneIn(3);
  return {.clock = &clock, .prepare = prepare, .world = OneIn(4) ? nullptr : &world};
}

// ---- Input

void Monkey::Note(std::string_view move) {
  if (quit) return;
  const ClientState& client = rig.client;
  trail += Concat(move, "  [stage ", int(client.Stage()), client.busy ? " busy" : "",
                  client.reconnecting ? " reconnecting" : "", ": ", client.message, "]\n");
}

void Monkey::Frames(int count, double secondsEach) {
  // The real sleep gives worker threads a chance to run between frames, which the manual clock
  // alone would not. Quit is tested each time, since a frame can close the game.
  for (; count > 0 && !quit; --count) {
    clock.Advance(secondsEach);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    rig.player.Frame(secondsEach);
  }
}

void Monkey::Touch(Vec2 place, int finger) {
  for (const auto kind : {InputEvent::Kind::Press, InputEvent::Kind::Release}) {
    if (quit) return;
    rig.player.Inject(kind, FirstTouchPointer + finger, place);
    rig.player.Frame();
  }
}

bool Monkey::TapIfThere(std::string_view selector) {
  const Ref<Element> element = quit ? Ref<Element>() : FindOnScreen(rig.player.GetPanel(), selector);
  if (!element || !element->IsEnabledInTree()) return false;
  // Scrolling must come before the centre is computed, or the touch would land where the control
  // was.
  if (const Ref<ScrollView> view = element->Closest<ScrollView>()) view->Reveal(element);
  Note(Concat("tap ", selector));
  Touch(element->PanelRect().Center());
  return true;
}

void Monkey::Fill(std::string_view field, std::string text) {
  if (rig.Sees(field)) rig.player.Get<TextField>(field)->SetValue(std::move(text));
}

// Returns a place: mostly the middle of a control, whether or not it is covered or enabled.
Vec2 Monkey::AnyPlace() {
  std::vector<Ref<Element>> controls = rig.player.Root()->FindAll();
  std::erase_if(controls, [](const Ref<Element>& one) {
    const bool control = RefAs<ui::Button>(one) || RefAs<TextField>(one) || RefAs<DropDown>(one);
    // Written as not greater than zero, so that a width that is not a number is rejected too.
    return !control || !one->IsVisible() || !(one->LayoutRect().width > 0) || one->HasClass("auth-link");
  });
  // Five times in six a control is chosen. The test for an empty list comes first, because Below
  // cannot take a limit of zero.
  if (!controls.empty() && !OneIn(6)) return controls[Below(int(controls.size()))]->PanelRect().Center();
  const Rect all = rig.player.Root()->PanelRect();
  return {all.width * float(Below(100)) / 100, all.height * float(Below(100)) / 100};
}

// May need several calls: one that finds the category folded only taps its header, and the exit
// itself is left to a later one.
void Monkey::OpenExitWindow() {
  // An open panel covers the menu.
  if (!TapIfThere("#hud-global-menu")) rig.player.PressKey(Key::Escape);
  rig.player.Frame();
  // An earlier tap may have folded the category of the exit.
  if (!TapIfThere("#hud-exit")) TapIfThere("#hud-global-menu-system-header");
}

// ---- His moves

void Monkey::Play(int moves) {
  using Move = void (Monkey::*)();
  // The shares must add up to 100, or a high roll would run past the last entry.
  static constexpr std::pair<Move, int> Shares[] = {
      {&Monkey::GoOn, 26},        {&Monkey::TapAnything, 24}, {&Monkey::UseSeveralFingers, 4},
      {&Monkey::PressAnyKey, 7},  {&Monkey::TypeAnything, 3}, {&Monkey::Wait, 17},
      {&Monkey::Pause, 2},        {&Monkey::TurnScreen, 3},   {&Monkey::ChangeLanguage, 2},
      {&Monkey::UpsetServers, 7}, {&Monkey::UpsetDevice, 2},  {&Monkey::UpsetWorld, 3}};
  for (; moves > 0 && !quit; --moves) {
    // The search lowers the roll share by share and stops below zero: 55 becomes 29, 5, 1 and then
    // -6, which picks PressAnyKey.
    int roll = Below(100);
    (this->*std::ranges::find_if(Shares, [&](const auto& share) { return (roll -= share.second) < 0; })->first)();
  }
}

void Monkey::PlayUntilInterrupted() {
  Play(Below(30));
  if (quit || OneIn(3)) return;
  Note("silence");
  // Silences the connections and one chosen step, so that the few moves that follow can leave
  // requests waiting when the monkey is destroyed.
  servers.SilenceConnections();
  servers.Fail(Any({SandboxStep::Greeting, SandboxStep::Credentials, SandboxStep::Play, SandboxStep::Admission}),
               SandboxFault::Silence());
  for (int moves = 1 + Below(3); moves > 0 && !quit; --moves) OneIn(2) ? GoOn() : TapAnything();
}

// Does something sensible: with random taps alone he would never get past the form.
void Monkey::GoOn() {
  if (rig.Sees("#close-game-cancel") && TapIfThere("#close-game-cancel")) return;
  // One time in twelve he enters the access word; of the rest one in six is eira, 11 of 72 in all,
  // and the others are mirta.
  Fill("#auth-login", OneIn(12) ? Deployment::Current().sandboxAccessWord : OneIn(6) ? "eira" : "mirta");
  Fill("#auth-password", OneIn(8) ? "wrong" : Password);
  Fill("#lobby-name", Concat("Name", char('a' + Below(26))));
  // The order is the priority: open questions come before the buttons of the lobby and the form,
  // and the first one that can be tapped ends the move.
  for (const char* next : {"#lobby-prompt-confirm", "#lobby-prompt-dismiss", "#lobby-create-confirm",
                           "#lobby-delete-confirm", ".lobby-enter", "#lobby-restore", "#auth-enter", ".auth-world",
                           ".auth-account-character", ".auth-account-enter", "#exit-to-lobby"}) {
    if (TapIfThere(next)) return Frames(Below(30));
  }
  if (rig.client.InWorld())
    OneIn(2) ? OpenExitWindow() : servers.CutConnections();
  else if (rig.Sees("#auth-tabs"))
    Touch(rig.player.Get("#auth-tabs")->Find<ui::Button>()->PanelRect().Center());
  Frames(Below(10));
}

void Monkey::TapAnything() {
  const Vec2 place = AnyPlace();
  const Ref<Element> hit = rig.player.GetPanel()->Pick(place);
  const Ref<Element> button = hit ? hit->Closest<ui::Button>() : Ref<ui::Button>();
  const std::string name(button ? button->Name() : "");
  // Nine times in ten he shrinks back from a button that closes the game, since otherwise runs
  // would often end early.
  if ((name == "close-game-confirm" || name == "exit-quit") && !OneIn(10)) return;
  const int taps = OneIn(4) ? 2 : 1;
  Note(Concat("tap ", taps, "x at ", place.x, ' ', place.y, ' ', name));
  for (int i = 0; i < taps; ++i) Touch(place);
}

// Two fingers that go down and up in the same frames, or far apart in time; one of them may wander.
void Monkey::UseSeveralFingers() {
  Note("two fingers");
  const Vec2 places[] = {AnyPlace(), AnyPlace()}, end = OneIn(2) ? places[1] : AnyPlace();
  for (const int finger : {0, 1})
    rig.player.Inject(InputEvent::Kind::Press, FirstTouchPointer + finger, places[finger]);
  // With 0 the presses and releases meet in one frame; with 20 they lie far apart.
  Frames(Any({0, 1, 1, 20}));
  if (quit) return;
  rig.player.Inject(InputEvent::Kind::Move, FirstTouchPointer + 1, end);
  rig.player.Inject(InputEvent::Kind::Release, FirstTouchPointer, places[0]);
  rig.player.Inject(OneIn(5) ? InputEvent::Kind::Cancel : InputEvent::Kind::Release, FirstTouchPointer + 1, end);
  Frames(2);
}

void Monkey::PressAnyKey() {
  const Key key = Any({Key::Enter, Key::Enter, Key::Escape, Key::Tab, Key::Tab, Key::Space, Key::Backspace, Key::Delete,
                       Key::Left, Key::Right, Key::Up, Key::Down, Key::Home, Key::End, Key::A, Key::X, Key::V, Key::Z});
  Note(Concat("key ", KeyName(key)));
  rig.player.PressKey(key, {.shift = OneIn(4), .control = OneIn(4)});
}

void Monkey::TypeAnything() {
  const char* text = Any({"a", "Ёж", " ", "<b>{0}", "👩‍👩‍👧", "0123456789abcdefghij"});
  Note(Concat("type ", text));
  // An open scripted keyboard takes the text itself and is then put in a random state; otherwise
  // the text goes straight to the engine's input.
  if (keyboard && keyboard->state == KeyboardState::Open) {
    keyboard->Type(text);
    keyboard->state =
        Any({KeyboardState::Open, KeyboardState::Done, KeyboardState::Cancelled, KeyboardState::LostFocus});
  } else {
    rig.engine.input.Inject({.kind = InputEvent::Kind::Text, .text = text});
  }
  Frames(1);
}

void Monkey::Wait() {
  const double secondsEach = Any({0.016, 0.016, 0.016, 0.016, 0.1, 0.1, 0.5, 4.0});
  Note(Concat("wait in steps of ", secondsEach));
  Frames(1 + Below(12), secondsEach);
}

void Monkey::Pause() {
  const double seconds = Any({0.1, 5.0, 120.0, 3600.0});
  Note(Concat("pause for ", seconds));
  rig.engine.SetPaused(true);
  Frames(1);
  if (OneIn(3)) UpsetServers();
  // Four frames share the pause, so an hour passes in steps of 900 seconds.
  Frames(4, seconds / 4);
  rig.engine.SetPaused(false);
  Frames(1);
}

void Monkey::TurnScreen() {
  const auto [width, height, scale] = Any<std::tuple<int, int, float>>(
      {{800, 360, 1}, {720, 1280, 2}, {1280, 720, 1}, {2400, 1080, 3}, {1024, 768, 1}});
  Note(Concat("turn to ", width, 'x', height));
  rig.Resize(width, height, scale);
}

void Monkey::ChangeLanguage() {
  Note("language");
  LocalizationService::SetLanguage(Any({"ru", "en"}));
}

// ---- Faults around him

void Monkey::UpsetServers() {
  SandboxServers* own = quit ? nullptr : rig.features.sandbox.Servers();
  SandboxServers& target = own && OneIn(2) ? *own : servers;
  // Numbers 8 to 11 resume the servers, so one draw in three ends trouble instead of making it.
  const int trouble = Below(12);
  const SandboxStep step = SandboxStep(Below(int(SandboxStep::Other) + 1));
  const bool tunnel = step == SandboxStep::LoginTunnel || step == SandboxStep::GameTunnel;
  Note(Concat("server trouble ", trouble, " at step ", int(step)));
  switch (trouble) {
    case 0: return target.CutConnections();
    case 1: return target.SilenceConnections();
    case 2: return OneIn(2) ? target.Kick() : target.CloseConnections();
    case 3: return target.Fail(step, SandboxFault::Cut());
    case 4: return target.Fail(step, SandboxFault::Silence());
    case 5: return target.Fail(step, tunnel ? SandboxFault::RejectTunnel("busy") : SandboxFault::UnknownOpcode());
    case 6: return target.Fail(step, SandboxFault::Refuse(Any({0, 3, 7, 15})));
    case 7:
      return target.Fail(SandboxStep::Select,
                         OneIn(2) ? SandboxFault::StillInGame() : SandboxFault::EntryNotice("Позже"));
    default: return target.Resume();
  }
}

void Monkey::UpsetDevice() {
  const int trouble = Below(4);
  Note(Concat("device trouble ", trouble));
  // Flips the state, so a later draw can also repair the vault.
  if (trouble == 0 && vault) vault->failing = !vault->failing;
  if (trouble == 1) network->ChangeTo(Below(3));
  if (trouble == 2) rig.engine.SetFocused(!rig.engine.HasFocus());
  if (trouble == 3) rig.engine.ReportLowMemory();
}

void Monkey::UpsetWorld() {
  world.held = OneIn(3);
  world.filesHeld = OneIn(5);
  world.failure = OneIn(5) ? std::make_exception_ptr(IoError("Карта не читается")) : nullptr;
  Note(Concat("world held ", world.held, ", files held ", world.filesHeld, ", fails ", bool(world.failure)));
}

// ---- The way back

void Monkey::EndTrouble() {
  servers.Resume();
  if (SandboxServers* own = rig.features.sandbox.Servers()) own->Resume();
  if (vault) vault->failing = false;
  network->ChangeTo(NetworkWatch::Local);
  world.held = world.filesHeld = false;
  world.failure = nullptr;
  rig.engine.SetFocused(true);
  rig.Resize(1280, 720, 1);
}

void Monkey::StepTowardsLobby() {
  if (keyboard) keyboard->state = KeyboardState::Closed;
  Fill("#auth-login", "mirta");
  Fill("#auth-password", Password);
  // Unlike GoOn he cancels or dismisses what is asked, so he confirms neither a deletion nor the
  // end of the game.
  for (const char* next : {"#close-game-cancel", "#lobby-prompt-cancel", "#lobby-prompt-dismiss",
                           "#lobby-delete-cancel", "#exit-to-lobby", "#auth-enter", "#auth-world-1"}) {
    if (TapIfThere(next)) return;
  }
  if (rig.client.InWorld())
    OpenExitWindow();
  else if (rig.Sees("#lobby-name"))
    TapIfThere("#lobby-close");
  else if (rig.Sees("#auth-tabs") && !rig.Sees("#auth-login"))
    Touch(rig.player.Get("#auth-tabs")->Find<ui::Button>()->PanelRect().Center());
}

void Monkey::FindWayBack() {
  Note("-- the way back");
  EndTrouble();
  const ClientState& client = rig.client;
  const auto arrived = [&] {
    // The stage is tested first, so the session is looked into only once the client has reached
    // the characters.
    return client.Stage() == SessionStage::Characters && !client.busy && !client.session->LobbyBusy() &&
           rig.Sees("#lobby-create") && !rig.Sees("#close-game-cancel");
  };
  // Measured in real time, because each round moves the manual clock by half a second however long
  // it takes.
  const double end = Clock::System().Now() + PatienceSeconds;
  while (!quit && !arrived()) {
    if (Clock::System().Now() > end) {
      Note("stuck");
      throw TimeoutError("He finds no way back");
    }
    StepTowardsLobby();
    Frames(10, 0.05);  // he looks at what has come up: a hasty press would not count
  }
}

namespace {

class MonkeyTest : public testing::TestWithParam<unsigned> {};

// The number of monkeys. ORVESSA_MONKEYS=2000 sets it for a longer hunt.
unsigned Monkeys() {
  const char* asked = std::getenv("ORVESSA_MONKEYS");
  // Four monkeys play when the variable is unset or not a number.
  return ParseInteger<unsigned>(asked ? asked : "").value_or(4);
}

TEST_P(MonkeyTest, NothingBreaksAndThereIsAlwaysAWayBack) {
  // A deque keeps references to its elements valid while it grows at the end, and being static it
  // stays until the program ends.
  static std::deque<ManualClock> clocks;
  support::LogLines log;  // also records how the application ends
  std::string trail;
  {
    Monkey monkey(GetParam(), clocks.emplace_back());
    monkey.Play(150);
    if (!monkey.HasQuit()) EXPECT_NO_THROW(monkey.FindWayBack());
    monkey.PlayUntilInterrupted();
    trail = monkey.Trail();
  }
  EXPECT_THAT(log.All(LogLevel::Error), testing::IsEmpty());
  EXPECT_EQ(log.Count(Monkey::Password), 0);
  if (HasFailure()) std::cout << trail;
}

// The range excludes its end, so 4 gives the seeds 0 to 3.
INSTANTIATE_TEST_SUITE_P(Seeds, MonkeyTest, testing::Range(0u, Monkeys()));

}  // namespace
}  // namespace orvessa
