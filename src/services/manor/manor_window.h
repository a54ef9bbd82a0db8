#pragma once

#include <map>

#include "state/manor/manor_store.h"
#include "windows/frame/game_window.h"
#include "windows/shared/pager.h"

namespace orvessa {

// The lists of a manor's steward: seeds and crops to trade, tables to read, and for the owner the table of the next
// period, which is edited row by row and sent as a whole.
class ManorWindow final : public GameWindow {
 public:
  using GameWindow::GameWindow;

  ManorStore store;

 private:
  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Rejected() override;
  void Observe() override;
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice.empty() ? store.Notice() : notice; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  void BeginView();
  // Identifies a row: by its stack, if it has one, else by the item.
  static std::int32_t IdOf(const ManorRow& row) { return row.objectId > 0 ? row.objectId : row.itemId; }
  const ManorRow* ChosenRow() const;
  const ManorSetting* EditedRow() const;
  std::int64_t ManorInventoryCount(const ManorRow& row) const;
  bool ManorTradeValid(const ManorRow* row, std::int64_t count) const;
  std::string ManorReward(const ManorRow& row, int type) const;
  ManorSettingValue ManorDraft(const ManorSetting& setting) const;
  std::vector<ManorSettingValue> ManorAllDrafts() const;

  void PreviewManorTrade();
  Task<> ConfirmManorTrade();
  void SelectManorSetting(const ManorSetting& setting);
  void StageManorSetting();
  void PreviewManorSettings();
  Task<> ConfirmManorSettings();

  std::string Heading() const;
  void BuildRows(ToolkitUI::Parent side);
  std::string RowDetail(const ManorRow& row) const;
  std::string PriceText(const ManorRow& row) const;
  void BuildTrade(ToolkitUI::Parent stage, const ManorRow& row);
  void BuildAnswer(ToolkitUI::Parent stage, std::string text, AsyncAction answer, ButtonOptions options);
  void BuildSettings(ToolkitUI::Parent side);
  void BuildEditor(ToolkitUI::Parent stage, const ManorSetting& setting);
  void BuildSaving(ToolkitUI::Parent stage);

  Paging paging;
  std::int32_t selected = 0;  // the row to trade or to edit; 0: none
  std::string quantity = "1", amount, price, notice;
  int reward = 1;
  bool confirming = false;
  std::int64_t confirmedCount = 0;
  std::map<std::int32_t, ManorSettingValue> drafts;  // by item
};

}  // namespace orvessa
