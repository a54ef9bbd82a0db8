#pragma once

#include "activities/sidebar/sidebar_window.h"

namespace orvessa {

// Requests the list of blessings, which opens in a window of its own. This window only waits for it.
class BuffsWindow final : public SidebarWindow {
 public:
  using SidebarWindow::SidebarWindow;

  // Called before the request, as the next list of skills contains blessings. May be empty.
  std::function<void()> expectSkillList;

 private:
  SidebarExchange Question() const override;
  std::int64_t DataRevision() const override { return 0; }
  WindowFrame Frame() const override { return FrameOf(L::T("Баффы")); }
  void BuildContent(Parent list) override;
};

}  // namespace orvessa
