#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "engine/device/soft_keyboard.h"
#include "engine/ui/panels.h"

namespace engine::ui {

// The only access to the soft keyboard, for text fields and for the immediate-mode GUI. The active field offers its
// text in every frame; the keyboard closes when a frame ends without an offer, so it does not flicker when the focus
// moves between two fields.
class KeyboardLink : public PanelService {
 public:
  using Owner = std::uint64_t;
  struct Contents {
    std::string text;
    std::size_t caret = 0;
    bool operator==(const Contents&) const = default;
  };

  explicit KeyboardLink(Engine& engine);

  // Opens the keyboard, or updates an open one if something has changed. A keyboard that the player has closed stays
  // closed until `reopen`.
  void Offer(Owner who, KeyboardKind newKind, bool multiline, const std::string& text, std::size_t caret, bool reopen);
  // Offers nothing new: an open keyboard stays open, a closed one stays closed.
  void KeepOpen() { offered = true; }
  void Withdraw(Owner who);
  // The keyboard's text, if the player has changed it since the last call.
  std::optional<Contents> TakeChange(Owner who);
  bool IsComposing(Owner who) const;
  // True when a field accepted typing in the last frame, even if only from real keys.
  bool TakesText() const { return takesText; }
  // Null unless the keyboard was opened for this owner and is not closed.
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
