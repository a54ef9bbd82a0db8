/*
 * Asks the server for the blessings, warning the listener first, and shows a loading sign while
 * waiting, or a hint to retry once nothing is pending.
 */
#include "activities/sidebar/buffs.h"

namespace orvessa {

SidebarExchange BuffsWindow::Question() const {
  if (expectSkillList) expectSkillList();
  return {.packets = {SidebarRequests::Buffs()}, .answers = {Sidebar::BuffAnswer}};
}

void BuffsWindow::BuildContent(Parent list) {
  if (sidebar.Pending()) {
    ToolkitUI::Loading(list);
  } else {
    ToolkitUI::EmptyState(list, L::T("Список навыков недоступен"), "potion",
                          L::T("Нажмите «Обновить», чтобы повторить запрос."));
  }
}

}  // namespace orvessa
