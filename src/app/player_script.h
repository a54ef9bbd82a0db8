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

// Plays the game as a player would, starting with the next frame. Adds these commands to those of the engine:
//   tap WHAT              taps its middle once it is shown, enabled and not covered; scrolls to it if necessary
//   see WHAT, gone WHAT   wait until it is shown, or gone; `see` scrolls to it as well
//   linger SECONDS        fails if a button that cannot be undone (Weight::Final) appears where another one was tapped
//   sandbox COMMAND       runs the command of the sandbox once the player is in the world
//   at X Y                waits until his character stands there, in the server's units and without a loading screen
//   loaded                waits until everything in reach of his view is loaded
//   text …                types the text; names of the sample game are translated into the player's language
//   exit                  opens the window with the ways out of the world
//   panel TAB             shows a page of the inventory panel: "inventory", "skills", "stats"
//   open KIND             opens the game window of that GameWindowKind
//   picture NAME          saves a picture; without ".png" in build/pictures, with the screen's size and language added
// WHAT is #name, .class, a part of a text on the screen, or @NAME: the nearest actor in sight whose name contains NAME,
// or whose template id it is; @ alone is the target. `tap ~X,Y` taps the ground there. More commands are described in
// the other files of this folder whose names end in _commands.h.
std::unique_ptr<InputScript> MakePlayerScript(ClientFeatures& features, std::string_view text);

// Takes a picture like the command `picture`, which may take a few frames. `afterwards` may be empty.
void KeepPicture(Engine& engine, InputScript& script, FilePath file, std::function<void()> afterwards = {});

// Returns whether the text contains `what`, or the English translation of a sample game's text that contains `what` in
// Russian.
bool IsCalled(std::string_view text, std::string_view what);

// Returns the visible element for "#name", ".class" or a part of its text. A whole Russian text also finds its
// translation. Null if there is none.
Ref<Element> FindOnScreen(const Ref<Panel>& panel, std::string_view what);

// Scrolls everything around the element until it is in view. Returns false if something had to move: the element's new
// place is known after the next frame.
bool ScrollIntoView(const Ref<Element>& element);

}  // namespace orvessa
