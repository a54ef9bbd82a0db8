/*
 * Adds script commands that wait until a figure looks as described. The portrait is judged by
 * IsPosed, the player's own character through waitForOwn, and the crowd by counting the visible
 * actors that IsDressed accepts. A wait goes on while something is loading, but a reported loading
 * error is thrown and not waited out.
 */
#include "app/figure_commands.h"

#include <set>

#include "actors/animation/avatar_animation.h"
#include "actors/dressing/avatar_armor.h"
#include "actors/dressing/avatar_equipment.h"
#include "actors/mounts/actor_attachment_visual.h"
#include "client/client_features.h"

namespace orvessa {
namespace {

int Number(std::string_view word) {
  const std::optional<int> number = ParseDigits<int>(word);
  if (!number) throw FormatError("A number is expected");
  return *number;
}

bool IsPosed(const CharacterPreview& preview, std::string_view modelId) {
  // An empty id accepts any model, since every name starts with it. The message is read only after
  // this, so an error is not reported while another body is still shown.
  if (preview.Loading() || preview.Model().empty() || !preview.Model().starts_with(modelId)) return false;
  if (!preview.Message().empty()) throw DataError(preview.Message());
  return true;
}

bool IsDressed(const ActorView& view) {
  // Errors are read only once both parts exist and have stopped loading.
  if (!view.armor || !view.equipment || !view.observedEquipment || view.armor->Loading() || view.equipment->Loading())
    return false;
  if (const std::string error = view.equipment->Error() + view.armor->Error(); !error.empty()) throw DataError(error);
  return true;
}

bool Wears(const ActorView& view, const std::set<int>& items) {
  if (!IsDressed(view)) return false;
  std::set<int> worn;
  for (int slot = 0; slot < EquipmentAppearance::SlotCount; ++slot)
    if (const int item = view.observedEquipment->Effective(slot); item > 0) worn.insert(item);
  // Sets ignore order and repetition: slots with 5, 5 and 7 match "wears 7 5". An empty list
  // matches only a character that wears nothing.
  return worn == items;
}

}  // namespace

void AddFigureCommands(InputScript& script, ClientFeatures& f) {
  // The commands below copy this lambda, because it is a local that ends with the function, while
  // they run later.
  const auto waitForOwn = [&](std::string_view what, std::function<bool(const ActorView&)> holds) {
    script.WaitUntil(std::string(what), [&f, holds = std::move(holds)] {
      const ShownActor* own = f.client.InWorld() ? f.actors.Find(f.client.stores.world.PlayerId()) : nullptr;
      return own && holds(own->view);
    });
  };
  script.AddCommand("posed", [&](std::string_view modelId) {
    script.WaitUntil("the portrait", [&f, modelId = std::string(modelId)] { return IsPosed(f.preview, modelId); });
  });
  script.AddCommand("wears", [waitForOwn](std::string_view list) {
    std::set<int> items;
    for (const std::string_view word : Split(list, ' '))
      if (!word.empty()) items.insert(Number(word));
    waitForOwn("the outfit", [items](const ActorView& view) { return Wears(view, items); });
  });
  script.AddCommand("plays", [waitForOwn](std::string_view clip) {
    waitForOwn(clip, [clip = std::string(clip)](const ActorView& view) {
      return NameStarts(view.animation->LastClip(), clip);
    });
  });
  script.AddCommand("rides", [waitForOwn](std::string_view) {
    waitForOwn("the mount", [](const ActorView& view) { return view.attachments->NativeMount(); });
  });
  script.AddCommand("dressed", [&](std::string_view count) {
    // The number is parsed when the command runs, so a malformed one fails at once and not in the
    // wait.
    script.WaitUntil("the crowd", [&f, least = Number(count)] {
      return std::ranges::count_if(f.actors.visible, [](const auto& shown) { return IsDressed(shown.second.view); }) >=
             least;
    });
  });
}

}  // namespace orvessa
