#pragma once

#include <map>
#include <memory>

#include "state/private_stores/private_stores_requests.h"
#include "ui/shell/display_lookup_watch.h"
#include "windows/frame/game_window.h"
#include "windows/shared/cell_grid.h"

namespace orvessa {

// Sets up, opens and closes the own store, and trades at the stores of others.
class PrivateStoresWindow final : public GameWindow {
 public:
  // The basic actions that open a store.
  enum StoreAction : int { SellAction = 10, BuyAction = 28, PackageAction = 61 };
  static constexpr std::int64_t PrivateStoreBuyMaximum = 2'000'000'000;

  using GameWindow::GameWindow;

  // Opens a store with one of these actions, and first closes one that is open. Throws RangeError for another action.
  Task<> OpenPrivateStoreAction(int actionId);
  // Requests the list of that player's store. The window opens when the list arrives.
  Task<> ViewPrivateStore(std::int32_t ownerId);

  PrivateStoresStore store;

 private:
  // Amount and price as typed, so that an unfinished amount survives every rebuild.
  struct PrivateStoreDraft {
    std::string quantity = "1", price;
  };
  // Elements that are updated from the draft without a rebuild. All of them exist while a list is shown.
  struct Parts {
    Ref<Element> goods;
    Ref<Label> nothing, hint, total, balance, headingBalance, shortage;
    Ref<ui::Button> go;
  };

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Rejected() override;
  void Observe() override;
  void Close() override;
  void Reset() override;
  void Open() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice.empty() ? store.Notice() : notice; }
  bool Busy() const override { return store.Pending(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  // ---- Requests
  Task<> Follow(AsyncAction send);
  Task<> QuitPrivateStore();
  Task<> ViewSelectedPrivateStore();
  Task<> SelectPrivateStoreTab(int index);
  std::shared_ptr<PrivateStoreQuote> PreparePrivateStoreConfirmation();
  Task<> ConfirmPrivateStore();

  // ---- What the server reports
  void TakeNewList();
  void PrivateStoreListChanged();
  const WorldEntity* Owner() const { return Stores().world.Find(store.OwnerId()); }
  bool PrivateStoreOwnerOpen() const;
  std::string PrivateStoreOwnerName() const;
  const std::string& PrivateStoreSign() const;
  // True when the own store is shown, or the page for opening one.
  bool ShowsOwn() const;
  static bool PrivateStoreActive(std::int32_t type);

  // ---- The draft
  void TogglePrivateStoreRow(const PrivateStoreRow& row);
  void SelectPrivateStorePackage();
  std::int64_t PrivateStoreOwned(const PrivateStoreRow& row) const;
  std::int64_t PrivateStoreTaken(std::int32_t slot) const;
  // Returns the greatest amount of the item in the deal.
  std::int64_t Most(const PrivateStoreRow& row) const;
  // Returns nothing when an amount or a price is not a number, or when the sum is too large.
  std::optional<std::int64_t> PrivateStoreDraftTotal() const;
  std::vector<const PrivateStoreRow*> Picked() const;
  const PrivateStoreRows& Goods() const { return store.Own() ? *store.Available() : *store.Rows(); }
  bool Editable() const { return store.Fresh() && !store.Pending(); }

  // ---- The views
  void BuildPrivateStoreStart(ToolkitUI::Parent body);
  void BuildStatus(ToolkitUI::Parent list);
  void BuildTabs(const ToolkitWindow& window);
  void BuildGoods(ToolkitUI::Parent pane);
  void BuildGoodsHeading(ToolkitUI::Parent pane);
  void BuildGoodsRow(ToolkitUI::Parent row, const PrivateStoreRow& goods);
  void BuildDeal(ToolkitUI::Parent pane);
  void BuildDealHeading(ToolkitUI::Parent pane, int picked);
  void BuildDealFooter(ToolkitUI::Parent pane, int picked);
  void BuildLine(ToolkitUI::Parent line, const PrivateStoreRow& row);
  void BuildOwnTerms(ToolkitUI::Parent line, const PrivateStoreRow& row);
  ToolkitUI::TextChange Typed(ToolkitUI::Parent line, const PrivateStoreRow& row,
                              std::string PrivateStoreDraft::* text);
  void RefreshLine(ToolkitUI::Parent line, const PrivateStoreRow& row) const;
  void RefreshGoodsRow(ToolkitUI::Parent place, const PrivateStoreRow& row) const;
  void RefreshDeal() const;
  void FilterGoods();
  std::string PrivateStoreGoodsDetail(const PrivateStoreRow& row) const;
  std::int64_t PrivateStoreIconStock(const PrivateStoreRow& row) const;
  std::string GoodsHint(const PrivateStoreRow& row) const;
  std::string DealHint() const;
  std::string LineText(const PrivateStoreRow& row) const;
  bool Full() const { return store.Own() && store.LimitsKnown() && std::ssize(drafts) >= store.Limit(); }

  std::map<std::int32_t, PrivateStoreDraft> drafts;  // by slot
  bool draftIncomplete = false;                      // the store lists something that the player no longer has
  bool packageSale = false;
  std::int32_t nextAction = -1;  // the action to begin once the open store has closed
  bool shown = false, leftSetUp = false;
  bool atHome = false;  // the player has opened the window himself, so it does not show the last store that he visited
  std::int64_t edits = 0;
  std::string sign, notice, filter;

  Parts parts;
  Snapshot<PrivateStoreRows> built;  // the rows to which the elements refer
  std::vector<int> matches;          // the goods that fit the filter
  DisplayLookupWatch names;          // names used by the filter, which may arrive after the goods
  std::int64_t namesFiltered = 0;
  CellGrid goodsGrid{{.pitch = {0, 60}, .maximumColumns = 1}}, packageLines{{.pitch = {0, 60}, .maximumColumns = 1}};
  CellGrid ownLines{{.pitch = {0, 108}, .maximumColumns = 1}};
};

}  // namespace orvessa
