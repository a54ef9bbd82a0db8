/*
 * Turns the words of a script into places on the screen and into waits on the state of the game.
 * MakePlayerScript installs a target finder, in which PlaceToTap resolves a word to an element,
 * the ground or an actor, and AddLingering then wraps that finder to remember the last tap.
 * Conditions return false until they hold and are asked again, so nothing here blocks a frame. The
 * commands keep the ClientFeatures and the script by reference, so both must stay alive while the
 * script runs.
 */
#include "app/player_script.h"

#include "app/control_commands.h"
#include "app/effect_commands.h"
#include "app/figure_commands.h"
#include "app/form_commands.h"
#include "app/sky_commands.h"
#include "app/sound_commands.h"
#include "app/thing_commands.h"
#include "app/viewer_commands.h"
#include "client/client_features.h"
#include "controls/control_features.h"
#include "engine/render/camera.h"
#include "engine/render/drawing.h"
#include "engine/scene/scene.h"
#include "host/host_world.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "runtime/resources.h"
#include "sample_game/speech.h"
#include "sandbox/packets/spoken.h"
#include "session/senders/action_senders.h"
#include "state/combat/combat_store.h"
#include "ui/presses/presses.h"
#include "windows/game_windows.h"
#include "world/camera/avatar_camera_focus.h"

namespace orvessa {
namespace {

// Drawing a world in software can take long on a busy machine.
constexpr double Patience = 150;
// Number of frames until a picture is complete, if the screen was not drawn for a while.
constexpr int FramesOfAPicture = 2;
constexpr double NearEnough = 20;   // in the server's units
constexpr float ChestShare = 0.6f;  // of the way from the feet to the head
constexpr double GlanceSeconds = 1;

// Finds elements, also in long lists, where only the rows in view exist. An element that is not found at a glance is
// searched for by scrolling the lists, a page in each frame.
class Search {
 public:
  explicit Search(ClientFeatures& f) : f(f) {}

  // Returns null until the element is in view.
  Ref<Element> Find(std::string_view what) {
    const double now = f.engine.frame.now;
    // A hit clears `wanted`, so a later search for the same words gets a full glance again. An
    // element that had to be scrolled is returned only in a later call, when its place has come to
    // rest.
    if (const Ref<Element> element = FindOnScreen(f.document.panel, what)) {
      wanted.clear();
      return ScrollIntoView(element) ? element : Ref<Element>();
    }
    // The time restarts whenever the words change. If they are first missed at 10, the lists begin
    // to turn after 11.
    if (std::exchange(wanted, what) != what) since = now;
    if (now - since > GlanceSeconds) TurnPages();
    return {};
  }

 private:
  void TurnPages() const {
    for (const Ref<ListView>& list : f.document.panel->Root()->FindAll<ListView>()) {
      const Ref<ScrollView> view = list->Scroller();
      const float at = view->Scroll().y, page = view->Viewport()->LayoutRect().height;
      // With a page of 300 and a limit of 500, it asks for 300, then for 600. Once the list stands
      // at its limit, it starts again from the top, because the element may have appeared above.
      if (list->IsVisible() && view->Limit().y > 0) view->ScrollTo({0, at < view->Limit().y ? at + page : 0});
    }
  }

  ClientFeatures& f;
  std::string wanted;
  double since = 0;
};

// Works in the panel's coordinates and converts only the result to those of the screen. Nullopt
// means "not yet", so the tap waits while the element is disabled, covered or not ready for a
// press.
std::optional<Vec2> PlaceOfElement(const Ref<Panel>& panel, const Ref<Element>& element) {
  if (!element || !element->IsEnabledInTree() || !CountsPresses(element)) return std::nullopt;
  const Vec2 middle = element->PanelRect().Center();
  if (IsStalePress(panel, middle)) return std::nullopt;
  const Ref<Element> hit = panel->Pick(middle);
  // An element that takes no taps passes them on to what is behind it, or to the world.
  const bool reached = element->Contains(hit) || (!element->IsPickable() && (!hit || hit->Contains(element)));
  return reached ? std::optional(panel->ToScreen(middle)) : std::nullopt;
}

Ref<ui::Button> ButtonAt(const Ref<Panel>& panel, Vec2 place) {
  const Ref<Element> hit = panel->Pick(panel->FromScreen(place));
  return hit ? hit->Closest<ui::Button>() : Ref<ui::Button>();
}

// Checks that a player who presses the same place again, because nothing seems to have happened, cannot lose anything
// by it.
void AddLingering(InputScript& script, const Ref<Panel>& panel) {
  struct Tap {
    Vec2 place{};
    std::string button;
  };
  const auto last = std::make_shared<Tap>();
  // Wraps the finder that is installed at this moment, so the script must have its own finder
  // before this call. Only a place that was really found replaces the last one.
  script.findTarget = [panel, last, find = script.findTarget](std::string_view what) {
    const std::optional<Vec2> place = find(what);
    const Ref<ui::Button> button = place ? ButtonAt(panel, *place) : Ref<ui::Button>();
    // A tap on something that is no button is kept with an empty name, so that any named final
    // button that appears there later counts as another one.
    if (place) *last = {*place, button ? button->Name() : ""};
    return place;
  };
  script.AddCommand("linger", [&script, panel, last](std::string_view seconds) {
    const Frame& frame = Engine::Current().frame;
    script.WaitUntil("", [&frame, panel, last, end = frame.now + ParseDouble(seconds).value()] {
      const Ref<ui::Button> button = ButtonAt(panel, last->place);
      // Buttons are compared by name, so the tapped button itself may stay where it is, even if it
      // is final.
      if (button && WeightOf(*button) == Weight::Final && button->IsEnabledInTree() && button->Name() != last->button)
        throw InvalidOperationError(Concat(button->Name(), " lies where ", last->button, " was tapped"));
      return frame.now >= end;
    });
  });
}

// Returns the place of the chest, which is lower while the figure sits.
Vec3 ChestOf(const SceneObject& avatar) {
  const Vec3 feet = avatar.Position();
  AvatarCameraFocus* focus = avatar.Find<AvatarCameraFocus>();
  if (!focus) return feet;
  const Vec3 head = focus->Position() - Vec3(0, focus->TryLiveHeadDrop().value_or(0), 0);
  // With the feet at height 0 and the head at 2, the chest is at 1.2. If sitting lowers the head
  // by 0.5, it is at 0.9.
  return glm::mix(feet, head, ChestShare);
}

struct SeenActor {
  int id;
  Vec3 place;  // on the screen; z is the distance
};

// Considers only actors whose chest lies on the screen and in front of the camera. Actors that
// stand in the way are not considered here; PlaceOfActor does that.
std::optional<SeenActor> NearestInSight(ClientFeatures& f, std::string_view name) {
  const Camera* camera = f.engine.scene.mainCamera.Get();
  if (!camera || !f.client.InWorld()) return std::nullopt;
  const Rect screen{0, 0, camera->PixelSize().x, camera->PixelSize().y};
  std::optional<SeenActor> nearest;
  for (const auto& [id, shown] : f.actors.visible) {
    const WorldEntity* actor = f.client.stores.world.Find(id);
    if (!actor || !shown.avatar || !shown.avatar->IsActiveInScene()) continue;
    // A name that is no number parses to nullopt, which equals no template id.
    const bool named = IsCalled(actor->name, name) || ParseDigits<int>(name) == actor->templateId;
    // An empty name, from a bare "@", accepts only the current target.
    if (name.empty() ? id != f.client.stores.TargetId() : !named) continue;
    const Vec3 place = camera->ToScreen(ChestOf(*shown.avatar));
    if (place.z > 0 && screen.Contains(Vec2(place)) && (!nearest || place.z < nearest->place.z)) nearest = {id, place};
  }
  return nearest;
}

// Returns nullopt while somebody else stands in front of the actor.
std::optional<Vec2> PlaceOfActor(ClientFeatures& f, std::string_view name) {
  const std::optional<SeenActor> actor = NearestInSight(f, name);
  // Only the nearest match is tried. If it is covered, the result is nullopt, even if another
  // actor of that name stands free farther away.
  if (!actor || f.controls->combat.ActorAt(Vec2(actor->place)) != actor->id) return std::nullopt;
  return Vec2(actor->place);
}

std::optional<Vec2> PlaceToTap(ClientFeatures& f, Search& search, std::string_view what) {
  const bool isGround = what.starts_with('~');
  if (!isGround && !what.starts_with('@')) return PlaceOfElement(f.document.panel, search.Find(what));
  const std::optional<Vec2> place = isGround ? PlaceOfGround(f, what.substr(1)) : PlaceOfActor(f, what.substr(1));
  // A place in the world can lie under the interface, which would take the tap, so it is checked
  // against the panel as well. IsStalePress expects the panel's coordinates, hence the conversion.
  const bool reached = place && !f.document.ToolkitBlocks(f.client, *place) &&
                       !IsStalePress(f.document.panel, f.document.panel->FromScreen(*place));
  return reached ? place : std::nullopt;
}

bool StandsAt(ClientFeatures& f, glm::dvec2 place) {
  const SceneObject* avatar = f.actors.Avatar(f.client.stores.world.PlayerId());
  // The distance is measured in the server's X and Y only; height does not count.
  return f.client.InWorld() && avatar && f.controls->movement.state.commands.StopSettled() &&
         glm::distance(ServerXY(avatar->Position()), place) <= NearEnough;
}

// Returns a check whether the server has received everything that was sent before the first call. For that, it selects
// an actor that does not exist, and waits until the server refuses. Otherwise the stop after a teleport would end a
// walk that the sandbox starts at once.
std::function<bool()> ServerHasHeard(ClientFeatures& f) {
  return [&f, before = std::optional<std::int64_t>()]() mutable {
    const std::int64_t refusals = f.client.stores.combat->target.FailureRevision();
    // The first call stores the count of refusals and sends the request. Later calls put the same
    // value back and send nothing. If the count was 4 at first, the check holds as soon as it is
    // no longer 4.
    if (!std::exchange(before, before.value_or(refusals))) senders::SelectTargetOnly(*f.client.session, 0).Detach();
    return refusals != *before;
  };
}

glm::dvec2 ParsePlace(std::string_view text) {
  const std::vector<std::string_view> words = Split(text, ' ');
  const auto x = ParseDouble(words.front()), y = ParseDouble(words.back());
  // A single word would be read as both X and Y, so the number of words is checked as well.
  if (words.size() != 2 || !x || !y) throw FormatError("X and Y are expected");
  return {*x, *y};
}

GameWindowKind ParseWindow(std::string_view name) {
  // `Last` is itself a window and is included.
  for (int kind = 0; kind <= int(GameWindowKind::Last); ++kind) {
    if (NameOf(GameWindowKind(kind)) == name) return GameWindowKind(kind);
  }
  throw FormatError(Concat("There is no window ", name));
}

}  // namespace

bool IsCalled(std::string_view text, std::string_view what) {
  return text.find(what) != text.npos || sample::SaysInEnglish(text, what);
}

// Returns at once; the picture is saved in a wait of the script. A missing name or missing
// graphics throws here, before anything is changed.
void KeepPicture(Engine& engine, InputScript& script, FilePath file, std::function<void()> afterwards) {
  if (file.empty()) throw FormatError("The name of the file is missing");
  if (!engine.savePicture) throw NotSupportedError("There are no pictures without graphics");
  if (file.extension() != ".png") {
    // The resources lie in build/KIND.
    const FilePath folder = ResourceFolder().parent_path().parent_path() / "pictures";
    MakeFolders(folder);
    const DeviceFacts& screen = engine.device.facts;
    // On a screen of 1280 by 720 in the language "en", "sky" becomes "sky-1280x720-en.png". A name
    // with ".png" is used as it is.
    file = (folder / file).concat(Concat('-', screen.width, 'x', screen.height, '-', L::Language(), ".png"));
  }
  // Drawing must be on before the frames are counted. If it was off in frame 100, the picture is
  // saved in frame 102 at the earliest, and then the old setting returns.
  const bool skipped = std::exchange(engine.drawing.skipsScreen, false);
  script.WaitUntil("a picture",
                   [&engine, file, skipped, afterwards, due = engine.frame.number + (skipped ? FramesOfAPicture : 0)] {
                     if (engine.frame.number < due) return false;
                     engine.savePicture(RealPath(file));
                     engine.drawing.skipsScreen = skipped;
                     // Runs after the picture is saved, so a caller can keep the scene unchanged
                     // until then.
                     if (afterwards) afterwards();
                     return true;
                   });
}

Ref<Element> FindOnScreen(const Ref<Panel>& panel, std::string_view what) {
  const bool isSelector = what.starts_with('#') || what.starts_with('.');
  const std::string translated = isSelector ? "" : std::string(L::T(what));
  const auto says = [&](const std::string& text) { return IsCalled(text, what) || text.find(translated) != text.npos; };
  for (const Ref<Element>& element : panel->Root()->FindAll(isSelector ? what : "")) {
    const Ref<TextElement> text = RefAs<TextElement>(element);
    const bool fits = isSelector || (text && says(text->Text()));
    // Visible elements without a width are passed over, so that one which takes up no room does
    // not hide a later match.
    if (fits && element->IsVisible() && element->LayoutRect().width > 0) return element;
  }
  return {};
}

// Walks from the element up to the root, so that nested scroll views are all moved in the same
// call. A single view that changed its position makes the result false.
bool ScrollIntoView(const Ref<Element>& element) {
  bool rests = true;
  for (Ref<Element> at = element; at; at = at->Parent()) {
    const Ref<ScrollView> view = RefAs<ScrollView>(at);
    if (!view) continue;
    const Vec2 before = view->Scroll();
    view->Reveal(element);
    rests &= view->Scroll() == before;
  }
  return rests;
}

std::unique_ptr<InputScript> MakePlayerScript(ClientFeatures& f, std::string_view text) {
  // The script lives on the heap, so the references to it in the commands stay valid when the
  // pointer is returned.
  auto made = std::make_unique<InputScript>(f.engine, text);
  InputScript& script = *made;
  script.patience = Patience;
  // Shared by `tap` and `see`, which thus use the same glance and the same turning of pages.
  const auto search = std::make_shared<Search>(f);
  script.findTarget = [&f, search](std::string_view what) { return PlaceToTap(f, *search, what); };
  AddLingering(script, f.document.panel);
  script.AddCommand("see", [&, search](std::string_view what) {
    script.WaitUntil(std::string(what), [&f, search, what = std::string(what)] {
      return what.starts_with('@') ? NearestInSight(f, what.substr(1)).has_value() : bool(search->Find(what));
    });
  });
  script.AddCommand("gone", [&](std::string_view what) {
    script.WaitUntil(std::string(what), [&f, what = std::string(what)] {
      // Looks without Search, since turning pages could bring back the very element that should be
      // gone.
      return what.starts_with('@') ? !NearestInSight(f, what.substr(1)) : !FindOnScreen(f.document.panel, what);
    });
  });
  script.AddCommand("sandbox", [&](std::string_view line) {
    script.WaitUntil("the world", [&f, line = std::string(line)] {
      if (!f.client.InWorld()) return false;
      f.sandbox.RunSandboxCommand(line);
      return true;
    });
  });
  script.AddCommand("at", [&](std::string_view place) {
    script.WaitUntil(std::string(place), [&f, place = ParsePlace(place), heard = ServerHasHeard(f)] {
      // The order matters: the server is asked only once the character stands there, so its answer
      // covers what was sent up to the arrival.
      return StandsAt(f, place) && heard();
    });
  });
  script.AddCommand("loaded", [&](std::string_view) {
    script.WaitUntil("the land", [&f] { return f.client.InWorld() && f.host.Streaming().pump.IsAtRest(); });
  });
  script.AddCommand("text", [&](std::string_view text) {
    f.engine.input.Inject({.kind = InputEvent::Kind::Text, .text = packets::Spoken(text)});
  });
  script.AddCommand("exit", [&](std::string_view) { f.exit.OpenExitWindow(); });
  script.AddCommand("panel", [&](std::string_view tab) { f.panel->Show(PanelTabNamed(tab)); });
  script.AddCommand("open", [&](std::string_view name) { f.windows->Open(ParseWindow(name)); });
  script.AddCommand("picture", [&](std::string_view file) { KeepPicture(f.engine, script, file); });
  AddFigureCommands(script, f);
  AddSkyCommands(script, f);
  AddThingCommands(script, f);
  AddFormCommands(script, f);
  AddControlCommands(script, f);
  AddSoundCommands(script, f);
  AddEffectCommands(script, f);
  AddViewerCommands(script, f);
  return made;
}

}  // namespace orvessa
