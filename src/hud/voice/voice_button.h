#pragma once

#include <cmath>
#include <functional>
#include <optional>

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

class ToolkitGlyph;
class VoiceChat;
struct HudContext;

// The push-to-talk button, held or tapped as the player has chosen; and below it a hint, or the request to enable the
// microphone.
class VoiceButton {
 public:
  static constexpr double VoiceMicPromptSeconds = 15;

  VoiceButton(const HudContext& context, VoiceChat& voice);

  void BuildVoiceToolbarButton(ToolkitUI::Parent toolbar);
  void UpdateVoiceHud();

  // Called for a press while the voice chat is off. While unset, such a press only shows a hint.
  std::function<void()> openVoiceSettings;

 private:
  void OnDown(ui::PointerDown& event);
  void VoicePressed();
  void LetGo(bool stopsTalking);
  void TakePermissionAnswer();
  void ShowState();
  void ShowHints(bool wanted);

  const HudContext& c;
  VoiceChat& voice;
  Ref<Element> button;
  Ref<ToolkitGlyph> glyph;
  std::vector<Subscription> handlers;  // handlers of the current button
  std::optional<int> pointer;          // pointer that holds the button
  Ref<Label> hint, promptText;
  Ref<Element> prompt;
  Ref<ui::Button> enable;
  std::tuple<const char*, int> shownWording;  // text of the tooltip, and revision of the language
  double promptUntil = 0;
  double closedAt = -INFINITY;  // when a press last closed the microphone
};

}  // namespace orvessa
