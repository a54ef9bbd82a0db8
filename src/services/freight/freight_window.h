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
  void ServerMessage(const SystemMessage& message) override;
  void Rejected() override;
  void Observe() override;
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return store.Notice(); }
  bool Busy() const override { return store.Pending(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  void ClearList();
  void Refuse(std::string reason);
  void Toggle(const InventoryItem& item);
  void SetAmount(const InventoryItem& item, std::string typed);
  // True when every typed amount can be sent.
  bool Sendable() const;
  Task<> RequestFreightItems(std::int32_t recipientId);
  Task<> ConfirmFreight();

  void BuildRecipients(ToolkitUI::Parent body);
  void BuildAvailable(ToolkitUI::Parent side);
  void BuildFreight(ToolkitUI::Parent stage);
  void AddFreightItem(ToolkitUI::Parent list, const InventoryItem& item);

  std::map<std::int32_t, std::string> amounts;  // typed amounts of the chosen items
  bool confirming = false;
  Paging paging;
  Ref<ui::Button> send;
};

}  // namespace orvessa
