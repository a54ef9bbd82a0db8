/*
 * Feeds input to the engine in three ways and checks what a frame makes of it: events injected
 * directly, SDL events pushed into SDL's queue, and the lines of a script. What is sent before a
 * Step() is read after it from `input`, as touches, keys and the list of events. In `input` y
 * counts from the bottom, but in SDL events and scripts from the top, so with a height of 720 a y
 * of 20 becomes 700.
 */
#include "engine/input/input.h"

#include <SDL2/SDL.h>
#include <gmock/gmock.h>

#include "engine/device/device.h"
#include "engine/input/input_script.h"
#include "engine/render/display.h"
#include "support/engine/engine_fixture.h"

namespace engine {
namespace {

using Kind = InputEvent::Kind;

class Inputs : public EngineFixture {
 protected:
  // Finger n travels as pointer n + 1; pointer 0 is left to the mouse.
  void Finger(Kind kind, int finger, Vec2 at) { input.Inject({.kind = kind, .pointer = finger + 1, .position = at}); }

  /// Runs a frame, and returns its touches and the edges of the left mouse button.
  std::string NextTouches() {
    // Indexed by the phase of a touch, so the order must match that enum.
    constexpr const char* Phases[] = {"began", "moved", "still", "ended", "cancelled"};
    Step();
    std::string text;
    for (const Touch& touch : input.Touches()) text += Concat(touch.finger, ":", Phases[int(touch.phase)], " ");
    return text + (input.Pressed(Key::MouseLeft) ? "down" : "") + (input.Released(Key::MouseLeft) ? "up" : "");
  }

  Input& input = engine.input;
};

TEST_F(Inputs, TapsWithinOneFrameFollowEachOther) {
  for (const Vec2& place : {Vec2(10, 20), Vec2(30, 40)}) {
    Finger(Kind::Press, 0, place);
    Finger(Kind::Release, 0, place);
  }
  input.Inject({.kind = Kind::Text, .text = "a"});
  // The interface and the world get a touch in the same frame: otherwise one would take what was meant for the other.
  for (const Vec2& place : {Vec2(10, 20), Vec2(30, 40)}) {
    EXPECT_EQ(NextTouches(), "0:began down");
    ASSERT_GE(input.Events().size(), 2u);
    EXPECT_EQ(input.Events().front().position, place);
    EXPECT_EQ(input.Pointer(), place);
    // The text was sent last and keeps its place behind the second tap, so it does not overtake it
    // into the first frame.
    EXPECT_EQ(input.Events().back().text, place.x == 30 ? "a" : "");
    // The interface had press and release together a frame ago, so no event is left. The touch
    // shows its end one frame later, so two taps sent at once take four frames.
    EXPECT_EQ(NextTouches(), "0:ended up");
    EXPECT_EQ(input.Events().size(), 0u);
  }
  EXPECT_EQ(NextTouches(), "");
}

TEST_F(Inputs, AKeyThatGoesDownAndUpInOneFrameShowsBothEdges) {
  input.Inject({.kind = Kind::KeyDown, .key = Key::Space});
  input.Inject({.kind = Kind::KeyUp, .key = Key::Space});
  input.Inject({.kind = Kind::KeyDown, .key = Key::A});
  input.Inject({.kind = Kind::Press, .button = 1});
  Step();
  EXPECT_TRUE(input.Pressed(Key::Space) && input.Released(Key::Space) && !input.Held(Key::Space));
  EXPECT_TRUE(input.Held(Key::MouseRight));
  // A repeat keeps the key held but is no new press.
  input.Inject({.kind = Kind::KeyDown, .key = Key::A, .repeat = true});
  Step();
  EXPECT_FALSE(input.Pressed(Key::Any));
  EXPECT_EQ(input.Stick(), Vec2(-1, 0));
}

TEST_F(Inputs, LosingTheFocusCancelsADragAndReleasesTheKeys) {
  Finger(Kind::Press, 0, {10, 10});
  input.Inject({.kind = Kind::KeyDown, .key = Key::W});
  Step();
  Finger(Kind::Move, 0, {12, 10});
  Finger(Kind::Move, 0, {15, 11});
  // Both moves become one: from (10, 10) to (15, 11) is (5, 1).
  EXPECT_EQ(NextTouches(), "0:moved ");
  EXPECT_EQ(input.Touches()[0].moved, Vec2(5, 1));

  engine.SetFocused(false);
  Finger(Kind::Move, 0, {20, 20});
  Finger(Kind::Release, 0, {20, 20});
  EXPECT_EQ(NextTouches(), "0:cancelled up");
  ASSERT_EQ(input.Events().size(), 2u);
  // The cancel carries the last place from before the loss; the (20, 20) sent afterwards is not
  // taken over.
  EXPECT_EQ(input.Events()[0].position, Vec2(15, 11));
  EXPECT_TRUE(input.Released(Key::W) && !input.Held(Key::Any));
  EXPECT_EQ(NextTouches(), "");
}

class SystemEvents : public Inputs {
 protected:
  SystemEvents() { SDL_InitSubSystem(SDL_INIT_EVENTS); }
  ~SystemEvents() override { SDL_Quit(); }

  // Taken by value, so that a temporary can be passed; SDL copies the event into its queue.
  static void Push(SDL_Event event) { SDL_PushEvent(&event); }
  static void PushFinger(Uint32 type, SDL_FingerID id) {
    Push({.tfinger = {.type = type, .touchId = 1, .fingerId = id, .x = 0.5f, .y = 0.25f}});
  }
};

TEST_F(SystemEvents, AFingerGetsTheLowestFreeNumberAndKeepsIt) {
  PushFinger(SDL_FINGERDOWN, 70);
  PushFinger(SDL_FINGERDOWN, 50);
  EXPECT_EQ(NextTouches(), "0:began 1:began down");
  // SDL gives the places of fingers as fractions: 0.5 of 1280 is 640, and 0.25 from the top of 720
  // is 540 from the bottom.
  EXPECT_EQ(input.Pointer(), Vec2(640, 540));
  PushFinger(SDL_FINGERUP, 70);
  EXPECT_EQ(NextTouches(), "0:ended 1:still up");
  // Number 0 is free again, so finger 90 gets it, while 50 has kept number 1. The left mouse
  // button follows finger 0: it went up with 70 although 50 was still down.
  PushFinger(SDL_FINGERDOWN, 90);
  PushFinger(SDL_FINGERUP, 50);
  EXPECT_EQ(NextTouches(), "1:ended 0:began down");
}

TEST_F(SystemEvents, KeysTheMouseAndTheWindowArrive) {
  Push({.key = {.type = SDL_KEYDOWN, .keysym = {.scancode = SDL_SCANCODE_AC_BACK, .mod = KMOD_LCTRL}}});
  Push({.cbutton = {.type = SDL_CONTROLLERBUTTONDOWN, .button = SDL_CONTROLLER_BUTTON_A}});
  Push({.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_RIGHT, .x = 100, .y = 20}});
  // SDL makes mouse events with this id out of touches; they are ignored, or a finger would count
  // twice.
  Push({.button = {.type = SDL_MOUSEBUTTONDOWN, .which = SDL_TOUCH_MOUSEID, .button = SDL_BUTTON_LEFT}});
  Push({.wheel = {.type = SDL_MOUSEWHEEL, .preciseY = 2}});
  Step();
  EXPECT_TRUE(input.Held(Key::Escape) && input.Held(Key::Enter) && input.Held(Key::MouseRight));
  EXPECT_FALSE(input.Held(Key::MouseLeft));
  EXPECT_TRUE(input.Events()[0].control);
  EXPECT_EQ(input.Pointer(), Vec2(100, 700));
  EXPECT_EQ(input.Wheel(), 2);

  Push({.type = SDL_QUIT});
  EXPECT_FALSE(engine.Step());
}

TEST_F(SystemEvents, WithControlTheLettersOfALatinLayoutCount) {
  constexpr SDL_Keycode CyrillicEf = 0x444;
  const auto press = [](Uint32 type, SDL_Scancode place, SDL_Keycode letter, int modifiers) {
    Push({.key = {.type = type, .keysym = {.scancode = place, .sym = letter, .mod = Uint16(modifiers)}}});
  };
  // With Control the letter decides, so the place of Q gives A on a French layout. A letter that
  // is not Latin falls back to the place, and so does Control together with Alt.
  const std::tuple<SDL_Scancode, SDL_Keycode, int, Key> table[] = {
      {SDL_SCANCODE_Q, SDLK_a, KMOD_LCTRL, Key::A},       // on a French keyboard
      {SDL_SCANCODE_PERIOD, SDLK_v, KMOD_LCTRL, Key::V},  // on a Dvorak one
      {SDL_SCANCODE_A, CyrillicEf, KMOD_LCTRL, Key::A},
      {SDL_SCANCODE_W, SDLK_z, KMOD_NONE, Key::W},  // walking depends on the place of the key
      {SDL_SCANCODE_Q, SDLK_a, KMOD_RCTRL | KMOD_RALT, Key::Q}};
  for (const auto& [place, letter, modifiers, key] : table) {
    press(SDL_KEYDOWN, place, letter, modifiers);
    Step();
    EXPECT_TRUE(input.Held(key)) << letter;
    // The place of Q without Control would mean Q, so the release must find the key that the press
    // had set, or A would stay held.
    press(SDL_KEYUP, place, letter, KMOD_NONE);  // Control was let go first
    Step();
    EXPECT_FALSE(input.Held(Key::Any)) << letter;
  }
}

TEST_F(SystemEvents, OnlyAPhoneStandsStillBehindOtherApps) {
  for (const bool phone : {false, true}) {
    engine.device.facts.isPhone = phone;
    Push({.window = {.type = SDL_WINDOWEVENT, .event = SDL_WINDOWEVENT_MINIMIZED}});
    const int before = engine.frame.number;
    Step();
    EXPECT_EQ(engine.IsPaused(), phone);
    // A phone pauses, so the frame number stands; elsewhere frames go on and the display is just
    // marked as minimised.
    EXPECT_EQ(engine.frame.number, phone ? before : before + 1);
    EXPECT_EQ(engine.display.isMinimised, !phone);
    Push({.window = {.type = SDL_WINDOWEVENT, .event = SDL_WINDOWEVENT_RESTORED}});
    Step();
    EXPECT_FALSE(engine.IsPaused() || engine.display.isMinimised);
  }
}

class Scripts : public Inputs {
 protected:
  /// Plays the script, and returns the events of each frame; frames are separated by bars.
  std::string Play(InputScript& script) {
    constexpr const char* Kinds[] = {"press", "move", "release", "cancel", "wheel", "down", "up", "text"};
    std::string seen;
    for (; !script.IsFinished(); seen += "|") {
      // At a quarter of a second per frame, "wait 0.5" takes two frames.
      Step(1, 0.25);
      for (const InputEvent& event : input.Events()) {
        seen += Concat(Kinds[int(event.kind)], event.control ? " ^" : " ");
        // Relies on the order of the kinds: those up to Wheel have a pointer and a place, the
        // later ones a key or a text.
        if (event.kind <= Kind::Wheel) seen += Concat(event.pointer, "@", event.position.x, ",", event.position.y);
        seen += Concat(event.key == Key::None ? event.text : KeyName(event.key), ";");
      }
    }
    return seen;
  }
};

TEST_F(Scripts, EachLineHasAFrameOfItsOwn) {
  // Comments and blank lines take no frame, and # starts a comment except in a text. `release`
  // reuses the finger's last place, `move` without a finger moves pointer 0, and 50% of 1280 is
  // 640.
  InputScript script(engine,
                     "# a comment\r\n\npress 10 20 1 # the second finger\nmove 15 20 1\nrelease 1\nframes 2\n"
                     "move 5 700\nwheel -1\nwait 0.5\nkey control+a\ntext мир # 1\npicture end.png\ntap 50% 2");
  std::string saved;
  engine.savePicture = [&](const std::filesystem::path& file) { saved = file; };
  EXPECT_EQ(Play(script),
            "|press 2@10,700;|move 2@15,700;|release 2@15,700;|||move 0@5,20;|wheel 0@5,20;|||"
            "down ^A;up ^A;|text мир # 1;||press 1@640,718;release 1@640,718;|");
  EXPECT_EQ(saved, "end.png");
  EXPECT_EQ(script.Failure(), std::nullopt);
}

TEST_F(Scripts, UpperLayersAddCommandsAndTargets) {
  InputScript script(engine, "until 3\ntap #start\nkey Enter\ntap Set sail 2");
  script.AddCommand("until", [&](std::string_view number) {
    // The condition is asked in later frames, after this call has returned, so it holds the parsed
    // number and not the view.
    script.WaitUntil("a frame", [&, last = ParseDigits<int>(number)] { return engine.frame.number >= last; });
  });
  script.findTarget = [&](std::string_view target) {
    if (target == "Set sail") return std::optional(Vec2(1, 2));
    return target == "#start" && engine.frame.number >= 5 ? std::optional(Vec2(7, 8)) : std::nullopt;
  };
  // #start is found from frame 5 on, and the tap is seen in frame 6. The last line shows that a
  // target may contain blanks, with the finger's number behind it: 2 becomes pointer 3.
  EXPECT_EQ(Play(script), "|||||press 1@7,8;release 1@7,8;||down Enter;up Enter;|press 3@1,2;release 3@1,2;|");
}

TEST_F(Scripts, ALineThatFailsEndsTheScriptAndIsNamed) {
  for (const char* line :
       {"jump", "tap 10", "tap 1 2 x", "key Nothing", "release", "frames -1", "wait", "tap #absent"}) {
    InputScript script(engine, Concat("# first\n", line, "\nkey Enter"));
    script.findTarget = [](std::string_view) { return std::nullopt; };
    // Limits the search for #absent, which is never found, so that Play() comes to an end.
    script.patience = 1;
    // Bars alone: neither the broken line nor the Enter behind it sends an event.
    EXPECT_THAT(Play(script), testing::MatchesRegex("\\|+"));
    EXPECT_THAT(script.Failure().value_or(""), testing::StartsWith(Concat("line 2 (", line, "): ")));
  }
}

}  // namespace
}  // namespace engine
