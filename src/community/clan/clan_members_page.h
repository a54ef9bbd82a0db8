#pragma once

#include "community/clan/clan_member_rows.h"
#include "runtime/text.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Every member of the clan in one list. Typing filters it in place.
class ClanMembersPage {
 public:
  explicit ClanMembersPage(WindowSlot& slot) : slot(slot) {}

  void Key(ViewKey& key) const { key.Add(onlineOnly); }
  void Build(ToolkitUI::Parent body);
  // Called when another page is shown, or none.
  void Release() { rows = {}; }
  void Reset();

 private:
  struct Parts {
    Ref<Label> summary;
    Ref<Element> empty;
    Ref<ListView> list;
  };

  const SocialStore& Social() const { return slot.client.stores.social; }
  bool Filtered() const { return onlineOnly || !IsBlank(search); }
  void BuildEmpty(ToolkitUI::Parent empty) const;
  void BuildList(ToolkitUI::Parent body);
  void Bind(Element& row, int index) const;
  void Show();

  WindowSlot& slot;
  ClanMemberRows rows;
  Parts parts;
  bool onlineOnly = false;
  std::string search;
  float offset = 0;
};

// Returns the reason why nothing can be shown about the clan.
std::string ClanEmptyText(const WindowSlot& slot);

}  // namespace orvessa
