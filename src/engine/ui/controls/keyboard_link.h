#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "engine/device/soft_keyboard.h"
#include "engine/ui/panels.h"

namespace engine::ui {

// The one way to the soft keyboard, for text fields and for the immediate-mode GUI. Whoever takes typing offers its
// text in every frame; the keyboard closes when a frame ends without an offer, so it does not blink between two fields.
class KeyboardLink : public PanelService {
 public:
  using Owner = std::uint64_t;
  struct Contents {
    std::string text;
    std::size_t caret = 0;
    bool operator==(const Contents&) const = default;
  };

  explicit KeyboardLink(Engine& engine);

  // An open keyboard is told only what it does not have yet. One that the player has put away stays so until `reopen`.
  void Offer(Owner who, KeyboardKind newKind, bool multiline, const std::string& text, std::size_t caret, bool reopen);
  void Withdraw(Owner who);
  // What the keyboard holds, if the player has changed it since the last look.
  std::optional<Contents> TakeChange(Owner who);
  bool IsComposing(Owner who) const;
  // Whether typing was taken in the last frame, be it from real keys.
  bool TakesText() const { return takesText; }
  // None unless it was opened for this owner and is not closed.
  SoftKeyboard* KeyboardOf(Owner who) const;

 private:
  void EndFrame();

  Engine& engine;
  std::shared_ptr<SoftKeyboard> prepared, opened;
  Owner owner = 0;
  bool offered = false, takesText = false;
  KeyboardKind kind = KeyboardKind::Text;
  bool severalLines = false;
  Contents seen;
  Subscription frameEnd;
};

}  // namespace engine::ui
