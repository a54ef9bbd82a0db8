/*
 * Empties SDL's event queue and passes on what it finds: input goes to the engine's input as
 * InputEvents, while quitting, pausing, focus and low memory go to the engine itself. Poll gives
 * the events one by one to Handle, which picks a handler by type. Positions become pixels from the
 * bottom left on the way. The mouse position, fingers, stick and shortcut keys are remembered
 * between events, because later events are read against them.
 */
#include "engine/platform_events.h"

#include <SDL2/SDL.h>

#include <algorithm>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/render/display.h"
#include "engine/ui/controls/keyboard_link.h"
#include "engine/ui/panels.h"

namespace engine {
namespace {

using Kind = InputEvent::Kind;

// A share of full deflection, below which the stick counts as centred, so that one that rests
// slightly off centre moves nothing.
constexpr float StickDeadZone = 0.19f;

// The keys that KeyAt cannot work out by counting. Digit 0 is among them because SDL puts it after
// 9, while Key puts it before 1. AC_BACK, the back button of Android, acts as Escape.
constexpr std::pair<SDL_Scancode, Key> NamedKeys[] = {
    {SDL_SCANCODE_0, Key::Digit0},
    {SDL_SCANCODE_RETURN, Key::Enter},
    {SDL_SCANCODE_ESCAPE, Key::Escape},
    {SDL_SCANCODE_AC_BACK, Key::Escape},
    {SDL_SCANCODE_BACKSPACE, Key::Backspace},
    {SDL_SCANCODE_TAB, Key::Tab},
    {SDL_SCANCODE_SPACE, Key::Space},
    {SDL_SCANCODE_DELETE, Key::Delete},
    {SDL_SCANCODE_INSERT, Key::Insert},
    {SDL_SCANCODE_HOME, Key::Home},
    {SDL_SCANCODE_END, Key::End},
    {SDL_SCANCODE_PAGEUP, Key::PageUp},
    {SDL_SCANCODE_PAGEDOWN, Key::PageDown},
    {SDL_SCANCODE_LEFT, Key::Left},
    {SDL_SCANCODE_RIGHT, Key::Right},
    {SDL_SCANCODE_UP, Key::Up},
    {SDL_SCANCODE_DOWN, Key::Down},
    {SDL_SCANCODE_LSHIFT, Key::LeftShift},
    {SDL_SCANCODE_RSHIFT, Key::RightShift},
    {SDL_SCANCODE_LCTRL, Key::LeftControl},
    {SDL_SCANCODE_RCTRL, Key::RightControl},
    {SDL_SCANCODE_LALT, Key::LeftAlt},
    {SDL_SCANCODE_RALT, Key::RightAlt},
    {SDL_SCANCODE_MINUS, Key::Minus},
    {SDL_SCANCODE_EQUALS, Key::Equals},
    {SDL_SCANCODE_LEFTBRACKET, Key::LeftBracket},
    {SDL_SCANCODE_RIGHTBRACKET, Key::RightBracket},
    {SDL_SCANCODE_BACKSLASH, Key::Backslash},
    {SDL_SCANCODE_SEMICOLON, Key::Semicolon},
    {SDL_SCANCODE_APOSTROPHE, Key::Quote},
    {SDL_SCANCODE_GRAVE, Key::Backquote},
    {SDL_SCANCODE_COMMA, Key::Comma},
    {SDL_SCANCODE_PERIOD, Key::Period},
    {SDL_SCANCODE_SLASH, Key::Slash},
    {SDL_SCANCODE_KP_ENTER, Key::KeypadEnter},
    {SDL_SCANCODE_KP_PLUS, Key::KeypadPlus},
    {SDL_SCANCODE_KP_MINUS, Key::KeypadMinus},
};

Key KeyAt(SDL_Scancode code) {
  // Letters, digits 1 to 9 and F1 to F12 run in the same order in SDL and in Key, so the distance
  // from the first one carries over: C is A + 2 in both. Reordering these enumerators would break
  // this.
  if (code >= SDL_SCANCODE_A && code <= SDL_SCANCODE_Z) return Key(int(Key::A) + (code - SDL_SCANCODE_A));
  if (code >= SDL_SCANCODE_1 && code <= SDL_SCANCODE_9) return Key(int(Key::Digit1) + (code - SDL_SCANCODE_1));
  if (code >= SDL_SCANCODE_F1 && code <= SDL_SCANCODE_F12) return Key(int(Key::F1) + (code - SDL_SCANCODE_F1));
  for (const auto& [known, key] : NamedKeys) {
    if (known == code) return key;
  }
  return Key::None;
}

// Gives gamepad buttons the keys of a keyboard, so they arrive as ordinary key strokes. Other
// buttons give None and are dropped.
Key KeyOfGamepad(int button) {
  switch (button) {
    case SDL_CONTROLLER_BUTTON_A: return Key::Enter;
    case SDL_CONTROLLER_BUTTON_B: return Key::Escape;
    case SDL_CONTROLLER_BUTTON_DPAD_LEFT: return Key::Left;
    case SDL_CONTROLLER_BUTTON_DPAD_RIGHT: return Key::Right;
    case SDL_CONTROLLER_BUTTON_DPAD_UP: return Key::Up;
    case SDL_CONTROLLER_BUTTON_DPAD_DOWN: return Key::Down;
    default: return Key::None;
  }
}

// SDL numbers the middle button before the right one; here right is 1 and middle is 2. Further
// buttons give an empty result, and HandleMouse ignores them.
std::optional<int> ButtonOf(int button) {
  switch (button) {
    case SDL_BUTTON_LEFT: return 0;
    case SDL_BUTTON_RIGHT: return 1;
    case SDL_BUTTON_MIDDLE: return 2;
    default: return {};
  }
}

InputEvent WithModifiers(InputEvent event, unsigned modifiers) {
  event.shift = modifiers & KMOD_SHIFT;
  event.control = modifiers & KMOD_CTRL;
  event.alt = modifiers & KMOD_ALT;
  return event;
}

}  // namespace

PlatformEvents::PlatformEvents(Engine& engine) : engine(engine) {
  // SDL counts how often a subsystem is started, so the destructor may stop this one only if the
  // start succeeded here.
  watchesGamepads = engine.options.graphics == Graphics::Window && SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) == 0;
}

PlatformEvents::~PlatformEvents() {
  if (watchesGamepads) SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
}

void PlatformEvents::Poll() {
  if (!SDL_WasInit(SDL_INIT_EVENTS)) return;
  // Turns text input off unless a field needs it; otherwise an input method would swallow the movement keys.
  const bool takesText = engine.panels.Service<ui::KeyboardLink>().TakesText();
  // Compares first, so that SDL is called when the need changes and not at each poll.
  if (bool(SDL_IsTextInputActive()) != takesText) takesText ? SDL_StartTextInput() : SDL_StopTextInput();
  for (SDL_Event event; SDL_PollEvent(&event);) Handle(event);
}

void PlatformEvents::Send(InputEvent event) { engine.input.Inject(WithModifiers(std::move(event), SDL_GetModState())); }

void PlatformEvents::Handle(const SDL_Event& event) {
  switch (event.type) {
    case SDL_QUIT:
    case SDL_APP_TERMINATING: return engine.Quit();
    case SDL_APP_LOWMEMORY: return engine.ReportLowMemory();
    // Pauses before the app leaves the screen and resumes once it is back in front.
    case SDL_APP_WILLENTERBACKGROUND: return engine.SetPaused(true);
    case SDL_APP_DIDENTERFOREGROUND: return engine.SetPaused(false);
    case SDL_WINDOWEVENT: return HandleWindow(event);
    case SDL_MOUSEMOTION:
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
    case SDL_MOUSEWHEEL: return HandleMouse(event);
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: return HandleFinger(event);
    case SDL_CONTROLLERDEVICEADDED:
    case SDL_CONTROLLERDEVICEREMOVED:
    case SDL_CONTROLLERAXISMOTION:
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP: return HandleGamepad(event);
    case SDL_TEXTINPUT:
      // In layouts without Latin letters a shortcut also comes as its letter: Control and V as "м".
      if (!inShortcut) Send({.kind = Kind::Text, .text = event.text.text});
      return;
    case SDL_TEXTEDITING: return Send({.kind = Kind::Composing, .text = event.edit.text});
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      // Set before KeyOf, which reads it, and before the text event that follows the stroke. Alt
      // and Mode are left out because AltGr may report Control and Alt together while it types
      // characters such as @.
      inShortcut = (event.key.keysym.mod & KMOD_CTRL) && !(event.key.keysym.mod & (KMOD_ALT | KMOD_MODE));
      if (const Key key = KeyOf(event.key); key != Key::None) {
        const Kind kind = event.type == SDL_KEYDOWN ? Kind::KeyDown : Kind::KeyUp;
        const InputEvent stroke{.kind = kind, .key = key, .repeat = event.key.repeat != 0};
        // Uses the modifiers stored with the stroke instead of going through Send: with several
        // strokes in the queue, SDL_GetModState already tells the state after later ones.
        engine.input.Inject(WithModifiers(stroke, event.key.keysym.mod));
      }
      return;
  }
}

// Identifies a key by its position, because W A S D lie together on every keyboard. With Control held it is identified
// by its letter in the current layout, if that is a Latin one. It remains the same key until it is released.
Key PlatformEvents::KeyOf(const SDL_KeyboardEvent& event) {
  // On a French keyboard, Control with the key at the place of Q gives A. The place stays in
  // `shortcutKeys` until release, so KeyUp also names A even if Control was lifted first.
  const SDL_Scancode place = event.keysym.scancode;
  if (const auto held = shortcutKeys.find(place); held != shortcutKeys.end())
    return event.type == SDL_KEYUP ? shortcutKeys.extract(held).mapped() : held->second;
  const SDL_Keycode letter = event.keysym.sym;
  // A key that was already down before Control keeps its place as its identity, since repeats and
  // releases make no new entry.
  if (event.type == SDL_KEYUP || event.repeat || !inShortcut || letter < SDLK_a || letter > SDLK_z) return KeyAt(place);
  return shortcutKeys[place] = Key(int(Key::A) + (letter - SDLK_a));
}

void PlatformEvents::HandleWindow(const SDL_Event& event) {
  // An invisible window has no focus to lose and cannot be minimised by the player.
  if (engine.options.graphics == Graphics::Offscreen) return;
  switch (event.window.event) {
    case SDL_WINDOWEVENT_FOCUS_GAINED: return engine.SetFocused(true);
    case SDL_WINDOWEVENT_FOCUS_LOST: return engine.SetFocused(false);
    case SDL_WINDOWEVENT_MINIMIZED: return SetMinimised(true);
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_MAXIMIZED: return SetMinimised(false);
    case SDL_WINDOWEVENT_DISPLAY_CHANGED: return engine.display.ReadMonitor();
    case SDL_WINDOWEVENT_LEAVE:
      // The mouse is over nothing now. A press goes on outside the window.
      if (SDL_GetMouseState(nullptr, nullptr) == 0) Send({.kind = Kind::Cancel, .position = mouse});
      return;
  }
}

// Pauses the engine on a phone only: on a PC the game goes on unseen.
void PlatformEvents::SetMinimised(bool minimised) {
  if (engine.device.facts.isPhone) return engine.SetPaused(minimised);
  engine.display.isMinimised = minimised;
}

Vec2 PlatformEvents::Pixels(std::uint32_t windowId, int x, int y) const {
  const DeviceFacts& facts = engine.device.facts;
  // On a dense screen the window counts in larger units than pixels.
  int width = facts.width, height = facts.height;
  // Without a known window the sizes stay those of the screen, and the scale is 1.
  if (SDL_Window* window = SDL_WasInit(SDL_INIT_VIDEO) ? SDL_GetWindowFromID(windowId) : nullptr) {
    SDL_GetWindowSize(window, &width, &height);
  }
  // Flips y, then scales. With a window of 800 x 600 on 1600 x 1200 pixels, (100, 150) becomes
  // (100, 450) and then (200, 900). The lower bound of 1 avoids a division by zero.
  return Vec2(x, height - y) * (Vec2(facts.width, facts.height) / Vec2(std::max(width, 1), std::max(height, 1)));
}

void PlatformEvents::HandleMouse(const SDL_Event& event) {
  if (event.type == SDL_MOUSEWHEEL) {
    // Takes the place from the last motion or button event.
    Send({.kind = Kind::Wheel, .position = mouse, .wheel = {event.wheel.preciseX, event.wheel.preciseY}});
  } else if (event.type == SDL_MOUSEMOTION) {
    // SDL also turns touches into mouse events. HandleFinger reports those touches, so without
    // this check they would count twice.
    if (event.motion.which == SDL_TOUCH_MOUSEID) return;
    mouse = Pixels(event.motion.windowID, event.motion.x, event.motion.y);
    Send({.kind = Kind::Move, .position = mouse});
  } else if (const auto button = ButtonOf(event.button.button); button && event.button.which != SDL_TOUCH_MOUSEID) {
    mouse = Pixels(event.button.windowID, event.button.x, event.button.y);
    Send({.kind = event.type == SDL_MOUSEBUTTONDOWN ? Kind::Press : Kind::Release,
          .button = *button,
          .position = mouse});
  }
}

void PlatformEvents::HandleFinger(const SDL_Event& event) {
  const SDL_TouchFingerEvent& finger = event.tfinger;
  // The reverse case: a touch that SDL made from the mouse, which HandleMouse reports.
  if (finger.touchId == SDL_MOUSE_TOUCHID) return;
  const std::optional id = FingerId{finger.touchId, finger.fingerId};
  auto place = std::find(fingers.begin(), fingers.end(), id);
  if (place == fingers.end()) {
    // Motion or release of a finger whose press was not seen has no slot and is dropped.
    if (event.type != SDL_FINGERDOWN) return;
    // Takes the first free slot before adding one. Slots are emptied but not removed, because the
    // index is the pointer number: when the first of two fingers lifts, the second stays pointer 2
    // and the next touch becomes pointer 1.
    place = std::find(fingers.begin(), fingers.end(), std::nullopt);
    if (place == fingers.end()) place = fingers.emplace(place);
  }
  *place = event.type == SDL_FINGERUP ? std::nullopt : id;

  // SDL gives fingers as shares of the window from the top left: (0.25, 0.1) on 1000 x 2000 pixels
  // becomes (250, 1800).
  const DeviceFacts& facts = engine.device.facts;
  Send({.kind = event.type == SDL_FINGERDOWN ? Kind::Press
                : event.type == SDL_FINGERUP ? Kind::Release
                                             : Kind::Move,
        .pointer = int(place - fingers.begin()) + 1,
        .position = Vec2(finger.x, 1 - finger.y) * Vec2(facts.width, facts.height)});
}

void PlatformEvents::HandleGamepad(const SDL_Event& event) {
  if (event.type == SDL_CONTROLLERDEVICEADDED) {
    // SDL sends buttons and axes only for controllers that have been opened. `which` is a device
    // index here, but an instance id on removal, hence the lookup there.
    SDL_GameControllerOpen(event.cdevice.which);
  } else if (event.type == SDL_CONTROLLERDEVICEREMOVED) {
    SDL_GameControllerClose(SDL_GameControllerFromInstanceID(event.cdevice.which));
    // Centres the stick, or a direction held while unplugging would go on.
    engine.input.SetGamepadStick(stick = {});
  } else if (event.type == SDL_CONTROLLERAXISMOTION) {
    const float value = float(event.caxis.value) / SDL_JOYSTICK_AXIS_MAX;
    if (event.caxis.axis == SDL_CONTROLLER_AXIS_LEFTX) stick.x = value;
    // SDL counts y downwards, so the sign is turned to make up positive.
    if (event.caxis.axis == SDL_CONTROLLER_AXIS_LEFTY) stick.y = -value;
    // Measures both axes together: (0.15, 0.15) has length 0.21 and passes, (0.15, 0) does not.
    // `stick` keeps the raw values, because an event brings one axis and the other must still be
    // known.
    engine.input.SetGamepadStick(glm::length(stick) > StickDeadZone ? stick : Vec2(0));
  } else if (const Key key = KeyOfGamepad(event.cbutton.button); key != Key::None) {
    Send({.kind = event.type == SDL_CONTROLLERBUTTONDOWN ? Kind::KeyDown : Kind::KeyUp, .key = key});
  }
}

}  // namespace engine
