#pragma once

#include <functional>
#include <optional>
#include <string>

#include "engine/ui/controls.h"
#include "state/world/world_entity.h"
#include "ui/base.h"

namespace orvessa {

// What floats over one head. Each function writes only what has changed.
class NameplateView : public Element {
 public:
  enum class Marker { None, Selected, Attacking };

  // `tapped` hears of taps on the store's sign, and on the name while it is tappable.
  explicit NameplateView(std::function<void(int id, bool onSign)> tapped);

  void Bind(int actorId, bool tappable);
  // In the units of its parent.
  void Place(Vec2 anchor);
  void SetTexts(const WorldEntity& actor, const std::string& actorName, double now);
  void SetMarker(Marker kind);
  void SetSpeech(const std::string* line);
  void SetStoreSign(const WorldEntity& actor);
  void SetBars(std::optional<ActorProgress> action, std::optional<float> breathLeft);

 private:
  int id = 0, storeKind = -1;
  std::optional<Vec2> placed;
  Ref<Label> title, name, speechText, storeHeader, storeText;
  Ref<Element> row, speech, store, breath, progress;
};

}  // namespace orvessa
