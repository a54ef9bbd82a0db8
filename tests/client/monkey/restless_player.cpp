/*
 * Turns random choices into lines of a script and plays them against a client and sandbox servers.
 * Move draws a weighted deed, the deed builds its lines, and Play records them before it runs
 * frames until the script is finished. Each frame moves the manual clock, the client, the record
 * of places reached and the press watch, in that order. Once the engine reports quitting, `quit`
 * makes Play and the loops return at once, so deeds need no checks of their own unless they read
 * the interface directly. FindWayOn and LookUp bring him back to a state in which he can play.
 */
#include "restless_player.h"

#include <thread>

#include "app/control_commands.h"
#include "controls/control_features.h"
#include "engine/render/display.h"
#include "engine/ui/controls/drop_down.h"
#include "hud/others_hud.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "objects/object_features.h"
#include "runtime/text_numbers.h"
#include "sample_game/townspeople.h"
#include "support/engine/scripted_services.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

constexpr double FrameSeconds = 0.03, PausedSeconds = 0.1;
constexpr double PatienceSeconds = 120;  // of the game's time
// Time to read what has come up, before he presses it.
constexpr std::string_view Glance = "frames 15";
// The length of a series, and the pause in it; a tap and its end take two frames more.
constexpr int TapsOfSeries = 5, FramesBetweenTaps = 8;

// Links in the dialogues of the townspeople.
constexpr std::string_view Links =
    "residences,siege,emblem,class_tree,freight,learn_skills,learn_clan_skills,augment,augment_remove,manor,"
    "manor_buy,manor_sell,manor_seeds,manor_crops,henna,henna_list,enchant_skills,try_on,pets,quests,"
    "teleports,olympiad,raid,deposit,withdraw,multisell,shop,recipes,register,notices,observation,arenachange 0,"
    "Olympiad 3";
constexpr std::string_view Pages =
    "inventory,skills,character,settings,menu,shortcuts,stats,actions,macros,supplies,ring";
constexpr std::string_view Places = "square,gate,pasture,quay,steps,pier,isle,border,bridge,towpath,glade,snow";
// Sandbox commands for things that happen to him.
constexpr std::string_view Fates =
    "invite-friend,invite-channel,invite-party,party,party-vote,invite-room,invite-ally,invite-clan,"
    "invite-duel,invite-trade,clan,letter,dummy,cubics 3,hero,level 40,luck,abilities show,ferry go,pet,"
    "crowd 30,crowd 0,hurt 200,die,rise,offer-revival,drop 57 100,sit,stand,ride,dismount,weather storm,"
    "everything,market,item-shop,workshop,give 57 100000,experience 50000,sp 100000,clan-level 5,enchant 12,social,"
    "sunset,sunrise,zone 260,zone 0,gate 3,announce Туман,screen 2 Туман,speed 400";

// Random taps keep away from these buttons, because after quitting Play does nothing and the rest
// of the run would be empty.
bool EndsTheGame(const Element& button) {
  return button.Name() == "close-game-confirm" || button.Name() == "exit-quit";
}

// A word that is no number makes value() throw, so a mistyped script line stops the run instead of
// passing for 0.
std::vector<double> Numbers(std::string_view words) {
  std::vector<double> numbers;
  for (const std::string_view word : Split(words, ' ')) numbers.push_back(ParseDouble(word).value());
  return numbers;
}

}  // namespace

// Members are built in the order of the header, not of this list: servers and world come before
// the rig, which gets their clock and address. `quitting` is last there, so it is the first to go
// and its callback cannot outlive the rig. Even seeds get the bad line.
RestlessPlayer::RestlessPlayer(unsigned seed, ManualClock& clock, Options options)
    : Dice(seed),
      badLine(seed % 2 == 0),
      tapsInSeries(options.tapsInSeries),
      clock(clock),
      servers({.clock = &clock}),
      rig({.clock = &clock,
           .prepare = [](Device& device) { PutScripted<ScriptedScreen>(device.screen); },  // opens no browser
           .sampleGame = options.sampleGame,
           .world = options.sampleGame ? nullptr : &world}),
      quitting(rig.engine.quitting.Subscribe([this] { quit = true; })) {
  if (options.sampleGame) rig.Until([&] { return rig.features.host.GameContentReady(); });
  // May be 0, since OpenWindow adds one before it uses the number; the first window opened is thus
  // any from 1 to Last.
  nextWindow = Below(int(GameWindowKind::Last));
  SignInTo(rig, servers);
  FindWayOn();
  // Every new player signs in by himself, so a replay of the recorded steps must not contain the
  // way into the world.
  steps.clear();
  // The watch needs a player in the world, so it cannot be made with the other members. Until now
  // Frame has gone without it.
  watch.emplace(rig, servers);
}

// ---- Input

void RestlessPlayer::Frame() {
  clock.Advance(rig.engine.IsPaused() ? PausedSeconds : FrameSeconds);
  // Real time for the workers: more while he waits for the servers.
  const bool waits = rig.client.busy || rig.client.reconnecting;
  std::this_thread::sleep_for(std::chrono::milliseconds(waits ? 10 : 1));
  // Ends the pause before the client's frame, so that this frame already runs unpaused.
  if (rig.engine.IsPaused() && clock.Now() >= resumeAt) rig.engine.SetPaused(false);
  rig.player.Frame(FrameSeconds);
  // The client's frame may just have set `quit`; the interface is not examined after that.
  if (quit) return;
  LookAround();
  if (watch) watch->Look();
}

// Counts arrivals, not frames: a name raises its count only if it was missing from the previous
// frame's set. A window open for 100 frames counts once, and twice if he leaves and returns. The
// maps keep views, so the names must live as long as the player.
void RestlessPlayer::LookAround() {
  const ClientFeatures& f = rig.features;
  const std::set<std::string_view> before = std::exchange(around, {});
  const auto note = [&](std::string_view what, bool is = true) {
    if (is && around.insert(what).second && !before.contains(what)) ++visits[what];
  };
  note(StageName(f.client.Stage()));
  note("loading", f.client.preparingWorld);
  note("reconnecting", f.client.reconnecting);
  if (f.windows->IsOpen()) note(NameOf(f.windows->Window()));
  if (f.panel->IsOpen()) note(NameOf(f.panel->Tab()));
  note("HUD editor", f.ui.open.hudEditor);
  note("exit", f.ui.open.exitWindow || f.ui.closeGamePrompt);
  note("watching", f.othersHud->observation.status().Watching());
  note("fishing", f.objects->fishing.Observed());
  note("a fight", f.controls->combat.Engaged(f.client.stores.TargetId()));
  // Outside the world there is no entity, so these states lapse and count anew when he comes back
  // in them.
  if (const WorldEntity* self = f.client.stores.world.Player()) {
    note("death", self->dead);
    note("riding", self->Mounted());
    note("swimming", self->movementMedium == WorldEntity::WaterMedium);
    note("aboard", self->passenger.has_value());
  }
}

// Counts script lines, not deeds: a series of five taps is nine lines, five taps and four waits.
// Windows he never reached are listed with "no", to show the gaps.
std::string RestlessPlayer::Journey() const {
  std::string list = Concat(std::ranges::count(steps, '\n'), " steps, ");
  for (const auto& [what, times] : visits) Append(list, Concat(what, ' ', times, ", "));
  for (int kind = 1; kind <= int(GameWindowKind::Last); ++kind) {
    if (const auto name = NameOf(GameWindowKind(kind)); !visits.contains(name)) Append(list, Concat("no ", name, ", "));
  }
  return list;
}

void RestlessPlayer::Play(const std::string& lines) {
  if (quit) return;
  // Recorded before it runs, so that the lines which end the game or throw are among the steps as
  // well.
  steps += lines + "\n";
  const std::unique_ptr<InputScript> script = rig.app.Play(lines);
  // The commands belong to one script, so each new script needs them before its first frame.
  AddCommands(*script);
  while (!quit && !script->IsFinished()) Frame();
}

void RestlessPlayer::AddCommands(InputScript& script) {
  script.AddCommand("cut", [this](std::string_view) { servers.CutConnections(); });
  // Only fills in the fields; StepOn presses the button to enter afterwards.
  script.AddCommand("credentials", [this](std::string_view) {
    if (!rig.Sees("#auth-login") || !rig.Sees("#auth-password")) return;  // the connection has come back meanwhile
    rig.player.Get<TextField>("#auth-login")->SetValue(servers.Login());
    rig.player.Get<TextField>("#auth-password")->SetValue(servers.Password());
  });
  script.AddCommand("turn", [this](std::string_view size) {
    const std::vector<double> numbers = Numbers(size);
    rig.engine.display.Resize(int(numbers.at(0)), int(numbers.at(1)));
    rig.features.ui.uiScale = float(numbers.at(2));
  });
  // Sets the time and returns; Frame lifts the pause when the game's clock has reached it.
  script.AddCommand("pause", [this](std::string_view seconds) {
    resumeAt = clock.Now() + Numbers(seconds).front();
    rig.engine.SetPaused(true);
  });
  script.AddCommand("sandbox", [this](std::string_view line) {
    try {
      servers.RunCommand(line);
    } catch (const Error&) {
      // He has just left the world, or nobody is there whom the command needs.
    }
  });
}

// Scripts count y from the opposite edge to ToScreen, hence the subtraction: with a height of 720,
// y = 100 becomes 620.
std::string RestlessPlayer::PlaceOf(const Ref<Element>& element) const {
  const Vec2 place = rig.player.GetPanel()->ToScreen(element->PanelRect().Center());
  return Concat(int(place.x), ' ', rig.engine.device.facts.height - int(place.y));
}

// What is picked at the centre must be the element or something inside it, such as its label. An
// element covered by a window is therefore out of reach though visible and enabled. Null gives
// false.
bool RestlessPlayer::Reaches(const Ref<Element>& element) const {
  return element && element->IsVisible() && element->IsEnabledInTree() && element->LayoutRect().width > 0 &&
         element->Contains(rig.player.GetPanel()->Pick(element->PanelRect().Center()));
}

bool RestlessPlayer::TapIfReached(std::string_view selector) {
  if (quit) return false;
  for (const Ref<Element>& element : rig.player.Root()->FindAll(selector)) {
    // Must come before Reaches: an element scrolled out of view would not be picked at its centre.
    if (const Ref<ScrollView> view = element->Closest<ScrollView>()) view->Reveal(element);
    if (!Reaches(element)) continue;
    Tap(Concat(PlaceOf(element), "  # ", selector));
    return true;
  }
  return false;
}

// The place is fixed before the first tap, so later taps of a series hit whatever has come up
// there. It may end in a `#` remark, so nothing may follow it on its line.
void RestlessPlayer::Tap(const std::string& place) {
  std::string lines = Concat("tap ", place);
  for (int tap = 1; tapsInSeries && tap < TapsOfSeries; ++tap)
    lines += Concat("\nframes ", FramesBetweenTaps, "\ntap ", place);
  Play(lines);
}

// The result points into `list`, which must outlive it; the constant lists above do.
std::string_view RestlessPlayer::AnyOf(std::string_view list) {
  const std::vector<std::string_view> items = Split(list, ',');
  return items[Below(int(items.size()))];
}

// Returns a place: mostly the middle of a control, and mostly of one in the open window.
std::string RestlessPlayer::AnyPlace() {
  const Ref<Element> window = OneIn(4) ? Ref<Element>() : rig.player.Root()->Find(".modal-shell");
  std::vector<Ref<Element>> controls = (window ? window : rig.player.Root())->FindAll();
  // Close buttons stay in the choice one time in eight, or windows would often be shut before
  // anything in them is tried.
  std::erase_if(controls, [&](const Ref<Element>& one) {
    const bool control = RefAs<ui::Button>(one) || RefAs<TextField>(one) || RefAs<DropDown>(one);
    return !control || !Reaches(one) || EndsTheGame(*one) || (one->Name().ends_with("-close") && !OneIn(8));
  });
  if (!controls.empty() && !OneIn(6)) {
    const Ref<Element> chosen = controls[Below(int(controls.size()))];
    return Concat(PlaceOf(chosen), "  # ", chosen->Name());
  }
  const Rect all = rig.player.Root()->PanelRect();
  const Vec2 place{all.width * float(Below(100)) / 100, all.height * float(Below(100)) / 100};
  const Ref<Element> hit = rig.player.GetPanel()->Pick(place);
  const Ref<ui::Button> button = hit ? hit->Closest<ui::Button>() : Ref<ui::Button>();
  // A free point may still lie on a button that ends the game, or on its label, hence Closest
  // above. The corner is tapped instead.
  if (button && EndsTheGame(*button)) return "1 1";
  const Vec2 pixels = rig.player.GetPanel()->ToScreen(place);
  return Concat(int(pixels.x), ' ', rig.engine.device.facts.height - int(pixels.y));
}

// ---- His moves

void RestlessPlayer::Move() {
  if (quit) return;
  using Deed = void (RestlessPlayer::*)();
  // The shares must add up to 100: with less, a high roll would find no deed and the end of the
  // array would be dereferenced.
  static constexpr std::pair<Deed, int> Shares[] = {
      {&RestlessPlayer::TapSomething, 38}, {&RestlessPlayer::Drag, 8},     {&RestlessPlayer::OpenWindow, 15},
      {&RestlessPlayer::Walk, 7},          {&RestlessPlayer::Travel, 2},   {&RestlessPlayer::Fight, 6},
      {&RestlessPlayer::Type, 6},          {&RestlessPlayer::Wait, 5},     {&RestlessPlayer::MeetFate, 7},
      {&RestlessPlayer::UpsetDevice, 3},   {&RestlessPlayer::UpsetLine, 3}};
  // Each share is taken off until the roll falls below zero. A roll of 50 becomes 12, then 4, then
  // -11, which chooses OpenWindow.
  int roll = Below(100);
  (this->*std::ranges::find_if(Shares, [&](const auto& share) { return (roll -= share.second) < 0; })->first)();
}

void RestlessPlayer::TapSomething() {
  const std::string place = AnyPlace();
  Tap(place);
  // The same place again, even if the first tap has brought up something else there.
  if (OneIn(5)) Tap(place);
}

void RestlessPlayer::Drag() {
  const std::string end = AnyPlace();
  Play(Concat("press ", AnyPlace(), "\nframes ", 1 + Below(20), "\nmove ", AnyPlace(), "\nmove ", end, "\nrelease"));
}

void RestlessPlayer::OpenWindow() {
  if (OneIn(4) && TapIfReached("#hud-global-menu")) return;
  if (OneIn(12) && TapIfReached("#menu-hud-editor")) return;
  switch (Below(6)) {
    case 0: return Play(Concat("panel ", AnyOf(Pages)));
    case 1: return Play(Concat("sandbox talk ", sample::Townspeople[Below(std::size(sample::Townspeople))].name.ru));
    case 2: return Play(Concat("sandbox link ", AnyOf(Links)));
    default:  // in turn, so that he misses none
      // Goes round from 1 to Last and leaves out 0: if Last were 5, 4 would lead to 5 and 5 to 1.
      nextWindow = nextWindow % int(GameWindowKind::Last) + 1;
      Play(Concat("open ", NameOf(GameWindowKind(nextWindow))));
  }
}

void RestlessPlayer::Walk() {
  const char* key = Any({"W", "A", "S", "D"});
  OneIn(2) ? Play(Concat("tap ", 200 + Below(400), ' ', 100 + Below(300)))
           : Play(Concat("hold ", key, "\nframes ", 1 + Below(60), "\nlift ", key));
}

void RestlessPlayer::Travel() {
  if (!OneIn(4)) return Play(Concat("sandbox teleport ", AnyOf(Places)));
  const bool sails = OneIn(2);
  Play(sails ? "sandbox ferry wait\nsandbox teleport pier\nface 340 22\nzoom 3"
             : "sandbox wear 9109\nsandbox give 9011 20\nsandbox teleport pier\nface 130 14");
  // The toggle and the deck are tapped on the screen, so an open window has to go first.
  LookUp();
  if (quit) return;
  if (!sails) {
    TapIfReached("#fishing-toggle");
  } else if (const auto deck = PlaceOfGround(rig.features, "82900,151200,-3680")) {
    Play(Concat("tap ", int(deck->x), ' ', rig.engine.device.facts.height - int(deck->y), "  # the ferry"));
    Play("frames 120\nsandbox ferry go 1500");
  }
}

void RestlessPlayer::Fight() {
  LookUp();
  if (OneIn(2)) Play(OneIn(4) ? "sandbox teleport pasture" : "sandbox foe\nframes 10");
  // A target that is missing or covered just costs him the blow, as TapIfReached then does
  // nothing.
  for (int blows = 1 + Below(4); blows > 0; --blows)
    TapIfReached(Any({"#hud-primary-action", "#hud-nearby-target-0", "#hud-ring-slot-1", ".shortcut-cell"}));
}

void RestlessPlayer::Type() {
  if (OneIn(2))
    Play(Concat("text ", Any({"a", "Ёж", "<b>{0}", "👩‍👩‍👧", "7", "99999999999999999999", "-1"})));
  else
    Play(Concat("key ", Any({"Enter", "Escape", "Tab", "Space", "Backspace", "Delete", "Left", "Right", "Up", "Down",
                             "Control+A", "Control+X", "Control+V", "Control+Z", "Shift+Tab", "I", "M", "K"})));
}

void RestlessPlayer::Wait() { Play(Concat("frames ", Any({2, 10, 60, 400}))); }

void RestlessPlayer::MeetFate() { Play(Concat("sandbox ", AnyOf(Fates))); }

void RestlessPlayer::UpsetDevice() {
  OneIn(2) ? Play(Concat("pause ", Any({"0.1", "5", "120"})))
           : Play(Concat("turn ", Any({"800 360 1", "720 1280 2", "1280 720 1", "2400 1080 3", "1024 768 1"})));
}

void RestlessPlayer::UpsetLine() {
  if (OneIn(3)) return Play("cut");
  // Only a bad line does damage. The test counts a dropped packet as a failure for the other
  // seeds, so they may get nothing here but cuts and lag.
  Play(badLine && OneIn(2) ? Concat("sandbox damage ", OneIn(6) ? 7 : 1 + Below(3))
                           : Concat("sandbox lag ", 100 * Below(12)));
}

// ---- The way on

bool RestlessPlayer::Plays() const {
  // The menu button can be reached only when nothing covers it, which shows that no window or
  // prompt is in the way.
  return rig.client.InWorld() && !rig.client.busy && !rig.client.reconnecting &&
         !rig.features.controls->movement.GroundBlocked() && Reaches(rig.player.Root()->Find("#hud-global-menu"));
}

// Makes one step at most and lets no time pass while the client is busy, so callers must play some
// frames between calls.
void RestlessPlayer::StepOn() {
  if (rig.client.busy || rig.client.reconnecting) return;
  if (rig.Sees("#auth-login")) Play("credentials");
  // The order matters, as the first one within reach wins: prompts and windows are closed before
  // he tries to enter. He stops after one tap, because it may change all the rest.
  for (const char* next : {"#close-game-cancel", "#window-close", "#panel-close", "#hud-edit-back", "#hud-edit-leave",
                           "#lobby-prompt-cancel", "#lobby-prompt-dismiss", "#lobby-delete-cancel", "#lobby-restore",
                           ".lobby-enter", "#auth-enter", "#auth-world-1", "#world-load-retry"}) {
    if (TapIfReached(next)) return;
  }
  OneIn(3) ? Play("key Escape") : TapSomething();
}

// Unlike FindWayOn it gives up silently, after 20 steps with 0.45 s of waiting in each, at least 9
// s of the game.
void RestlessPlayer::LookUp() {
  for (int steps = 20; steps > 0 && !quit && !Plays(); --steps) {
    StepOn();
    Play(std::string(Glance));
  }
}

// Also returns normally when the game has quit, so callers must ask HasQuit. Glance moves the
// clock even when StepOn does nothing, and without it the time limit would never be reached.
void RestlessPlayer::FindWayOn() {
  const double end = clock.Now() + PatienceSeconds;
  while (!quit && !Plays()) {
    if (clock.Now() > end) throw TimeoutError(Concat("He finds no way on; the client says: ", rig.client.message));
    StepOn();
    Play(std::string(Glance));
  }
  Play(Concat("sandbox lag ", 100 * Below(10)));
}

}  // namespace orvessa
