#pragma once

#include "state/mail/mail_store.h"
#include "windows/frame/game_window.h"
#include "windows/shared/cell_grid.h"
#include "windows/shared/pager.h"

namespace orvessa {

// The mail window: the boards, an opened letter, and the letter that is being written. The store contains the logic and
// the draft; this class contains the requests, the questions before irreversible actions, and the marks in the list.
class MailWindow final : public GameWindow {
 public:
  using GameWindow::GameWindow;

 private:
  // The action that the player is asked to confirm. Any change of the store takes the question back.
  struct Review {
    MailOperation action = MailOperation::None;
    MailBoard board = MailBoard::Inbox;
    std::vector<std::int32_t> ids;
    std::int64_t storeRevision = 0;
  };
  enum class CellRole { Inventory, Attachment, Shown };

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override { store.ServerMessage(message); }
  void Observe() override;
  void Open() override;
  void Close() override;
  void Reset() override;
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;
  WindowFrame Frame() const override;
  std::string Notice() const override;
  bool Busy() const override { return store.Pending(); }
  void Key(ViewKey& key) const override { key.Add(store.Revision(), changes); }
  void Build(const ToolkitWindow& window) override;

  // ---- Requests
  Task<> RequestBoard(MailBoard board);
  Task<> RequestDetails(std::int32_t id);
  Task<> RequestItems();
  // With a recipient, begins a new letter.
  Task<> OpenComposer(std::string_view recipient = {}, std::string_view subject = {});
  Task<> Reply();
  Task<> RefreshIndicator();
  Task<> ConfirmSend();
  Task<> ConfirmAction();
  // Sends a request, and reports to the store when the request of the current generation could not be sent.
  template <class Sender, class... A>
  Task<> Deliver(std::string failure, Sender sender, A... arguments);

  void Ask(MailOperation action, MailBoard board = MailBoard::Inbox, std::vector<std::int32_t> ids = {});
  void DropReview();

  // ---- The views
  void BuildTabs(const ToolkitWindow& window);
  void BuildBoard(ToolkitUI::Parent body);
  void BuildEntry(ToolkitUI::Parent list, const MailEntry& entry);
  void BuildDetails(ToolkitUI::Parent body);
  void BuildActionReview(ToolkitUI::Parent body);

  void BuildCompose(ToolkitUI::Parent body);
  void BuildInventory(ToolkitUI::Parent pane);
  void BuildDraft(ToolkitUI::Parent pane);
  void BuildSendReview(ToolkitUI::Parent body);
  void BuildAttachments(ToolkitUI::Parent parent, const std::vector<InventoryItem>& items, CellRole role, bool padded);
  void AddCell(ToolkitUI::Parent parent, const InventoryItem& item, CellRole role);
  void PickItem(const InventoryItem& item, const Ref<Element>& cell);
  void BuildAmount(ToolkitUI::Parent footer, const InventoryItem& item);
  std::vector<InventoryItem> SelectedItems() const;
  ToolkitUI::TextChange Edits(std::string MailDraft::* text, const Ref<Element>& form);
  void ShowObstacle(const Ref<Element>& form) const;

  MailStore store;
  std::optional<Review> review;
  std::set<std::int32_t> marked;  // ids of the letters marked for deletion
  Paging paging;
  CellGrid inventory;
  std::optional<bool> textsOpen;  // whether the letter's texts are shown, once the player has decided it
  bool revealsTexts = false;      // the player has just opened the texts
  std::int64_t changes = 0;       // number of changes of the view
};

}  // namespace orvessa
