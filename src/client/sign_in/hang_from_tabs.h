#pragma once

#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// Puts the tabs at the head of the sign-in window, and keeps them in their place whatever height the window has.
inline void HangFromTabs(const Ref<Element>& window, const Ref<TabBar>& tabs) {
  tabs->SetName("auth-tabs");
  tabs->MoveTo(0);
  window->AddClass("auth-tabbed");
  ToolkitUI::Ignored(ToolkitUI::Box(window->Parent(), "auth-above-tabs"))->MoveTo(0);
}

}  // namespace orvessa
