#pragma once

#include <map>

#include "state/freight/freight_store.h"
#include "windows/frame/game_window.h"
#include "windows/shared/pager.h"

namespace orvessa {

// Sending items to another character of the account: first the recipient, then the items, then a confirmation.
class FreightWindow final : public GameWindow {
 public:
  using GameWindow::GameWindow;

  FreightStore store;

 private:
  bool Apply(const WorldPacket& packet) override;
  void Rejected() override;
  void Observe() override;
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return store.Notice(); }
  void Key(ViewKey& key) const override { key.Add(store.Revision(), confirming, paging.page); }
  void Build(const ToolkitWindow& window) override;

  void ClearList();
  std::string TypedAmount(const InventoryItem& item) const;
  Task<> RequestFreightItems(std::int32_t recipientId);
  Task<> ConfirmFreight();

  void BuildRecipients(ToolkitUI::Parent list);
  void BuildSummary(ToolkitUI::Parent list);
  void BuildItems(ToolkitUI::Parent list);
  void AddFreightItem(ToolkitUI::Parent rows, const InventoryItem& item);
  // Marks a wrong amount, and switches the button that adds it.
  void CheckAmount(ToolkitUI::Parent controls, const InventoryItem& item) const;
  void BuildSubmit(ToolkitUI::Parent list);

  std::map<std::int32_t, std::string> amounts;  // typed for items that are not in the freight yet
  bool confirming = false;
  Paging paging;
};

}  // namespace orvessa
