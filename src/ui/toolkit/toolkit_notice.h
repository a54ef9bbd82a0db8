#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/ui/controls/label.h"
#include "ui/base.h"

namespace orvessa {

// A card with a short message, for the screens outside the world. It drops in from above, stays for ten seconds or
// until it is pressed, and flies away.
class ToolkitNotice : public Element {
 public:
  ToolkitNotice();

  // Ignores a blank message. If a message is shown already, the card only nods and its time begins again.
  void Show(std::string_view message);
  void Dismiss();
  void HideNow();

  // Returns false while the card is leaving.
  bool Visible() const { return stage == Stage::Entering || stage == Stage::Shown; }
  const std::string& Text() const { return label->Text(); }

 private:
  enum class Stage { Hidden, Entering, Shown, Leaving };
  struct Look {
    float y = 0, scale = 1, rotation = 0, opacity = 1, iconScale = 1;
  };

  void Tick();
  Look Enter(double now);
  Look Stay(double now);
  Look Leave(double now);
  void MoveSheen(double now);

  Ref<Element> card, sheen, icon, timerFill;
  Ref<Label> label;
  Timer ticker;
  Stage stage = Stage::Hidden;
  double stageStart = 0, shownAt = 0, sheenStart = 0;
  std::optional<double> bumpAt;
};

}  // namespace orvessa
