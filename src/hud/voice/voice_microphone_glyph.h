#pragma once

#include "engine/ui/element.h"
#include "ui/base.h"

namespace orvessa {

// A microphone in outline: green above a player who speaks, grey and struck through otherwise. It fills its parent.
class VoiceMicrophoneGlyph final : public Element {
 public:
  VoiceMicrophoneGlyph();

  bool Active() const { return active; }
  void SetActive(bool value);

 private:
  void Draw(Painter& painter) const;

  bool active = false;
};

}  // namespace orvessa
