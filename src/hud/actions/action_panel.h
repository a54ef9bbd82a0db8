#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// The buttons that a skin's layout may add to the HUD: each runs one command.
class ActionPanel final : public MainTasks {
 public:
  explicit ActionPanel(const HudContext& context) : c(context) {}
  ~ActionPanel() { StopTasks(); }

  void BuildHudActionPanel(ToolkitUI::Parent layer);

 private:
  Ref<Element> BuildHudSlot(ToolkitUI::Parent panel, const HudSlot& slot);
  void BuildFace(const Ref<Element>& button, const HudSlot& slot) const;
  void BindCooldown(const Ref<Element>& button, const HudSlot& slot) const;
  Task<> RunHudCommand(HudSlot slot);

  const HudContext& c;
};

}  // namespace orvessa
