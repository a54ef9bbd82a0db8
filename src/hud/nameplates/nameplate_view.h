#pragma once

#include <functional>
#include <optional>
#include <string>

#include "engine/ui/controls.h"
#include "hud/nameplates/nameplate_face.h"
#include "state/world/world_entity.h"

namespace orvessa {

// Small pictures before a name; either may be null.
struct NameplateCrests {
  bool Any() const { return ally || clan; }

  Ref<Texture> ally, clan;
};

// A nameplate made of elements, for an actor that has more than a face or can be tapped. Each function writes only what
// has changed.
class NameplateView : public Element {
 public:
  // `tapped` is called for taps on the store's sign, and on the name while it is tappable.
  explicit NameplateView(std::function<void(int id, bool onSign)> tapped);

  void Bind(int actorId, bool tappable);
  // `anchor` is in the units of the parent.
  void Place(Vec2 anchor);
  void SetFace(const NameplateFace& face);
  void SetCrests(const NameplateCrests& crests);
  void SetVoice(bool audible) { microphone->Show(audible); }
  void SetSpeech(const std::string* line);
  void SetStoreSign(const WorldEntity& actor);

 private:
  int id = 0, storeKind = -1;
  std::optional<Vec2> placed;
  Ref<Label> title, name, speechText, storeHeader, storeText;
  Ref<Element> row, speech, store, microphone, breath, progress;
  Ref<ui::Image> markerLeft, markerRight, allyCrest, clanCrest;
};

}  // namespace orvessa
