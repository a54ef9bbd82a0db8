#pragma once

#include <memory>
#include <string_view>

#include "engine/input/input_script.h"
#include "runtime/files.h"
#include "ui/base.h"

namespace engine::ui {
class Panel;
}

namespace orvessa {

struct ClientFeatures;

// Plays the game as a player would, from the next frame on. Beside the engine's commands it knows these:
//   tap WHAT              its middle, once it is shown, enabled and not covered; what lies further down is scrolled to
//   see WHAT, gone WHAT   wait until that holds; `see` scrolls to it as well
//   linger SECONDS        fails when a button of the class `danger` or `final` comes to lie where another was tapped
//   sandbox COMMAND       once the player is in the world
//   at X Y                waits until his figure stands there, in the server's units and without a loading screen
//   loaded                waits until all that is in reach of his view has come
//   text …                names of the sample game as they are in the player's language
//   exit                  opens the window with the ways out of the world
//   panel TAB             shows a page of the inventory panel: "inventory", "skills", "stats"
//   open KIND             opens the game window of that GameWindowKind
//   picture NAME          without ".png": into build/pictures, with the screen's size and language behind the name
// WHAT is #name, .class, a piece of a text on the screen, or @NAME: the nearest actor in sight who has that piece in
// his name, or that template id; @ alone is the target. `tap ~X,Y` taps the ground there. More commands stand in
// the other files of this folder whose names end in _commands.h.
std::unique_ptr<InputScript> MakePlayerScript(ClientFeatures& features, std::string_view text);

// What `picture` does. It may take a few frames; `afterwards` may be empty.
void KeepPicture(Engine& engine, InputScript& script, FilePath file, std::function<void()> afterwards = {});

// Whether a text has that piece, or what the sample game says in Russian instead.
bool IsCalled(std::string_view text, std::string_view what);

// The element that the player sees for "#name", ".class" or a piece of a text, which a whole Russian text's translation
// also is; none when there is none.
Ref<Element> FindOnScreen(const Ref<Panel>& panel, std::string_view what);

// Moves all that scrolls around the element until it is in view. False when something had to move: where the element is
// then shows after the next frame.
bool ScrollIntoView(const Ref<Element>& element);

}  // namespace orvessa
