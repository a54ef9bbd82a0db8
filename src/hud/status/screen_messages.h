#pragma once

#include <vector>

#include "hud/hud_context.h"
#include "windows/chat/screen_texts.h"

namespace orvessa {

// Texts that stand over the world for some seconds and fade: announcements above the shortcuts, and two groups of
// messages where the style sheet places them. They lie above the windows, and are not built with the HUD.
class ScreenMessages {
 public:
  explicit ScreenMessages(const HudContext& context);

  // Once a frame.
  void Update();
  // Shows a message of the client itself, in the middle.
  void ShowHint(std::string text);

 private:
  // Each label shows the line of the same index.
  struct Shown {
    std::vector<Ref<Label>> labels;
    std::int64_t revision = -1;
  };

  void Follow(const ScreenTextList& list, Shown& shown, bool areAnnouncements) const;
  float ScreenAnnouncementBottom();

  const HudContext& c;
  const ScreenTextList &announcements, &messages;
  ScreenTextList hint{1};
  Ref<Element> layer, bottom, top, middle;
  Shown shownAnnouncements, shownMessages, shownHint;
  float lastBottom = 0;
};

}  // namespace orvessa
