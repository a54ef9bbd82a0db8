#pragma once

#include <array>
#include <map>
#include <set>

#include "state/mail/mail_codec.h"
#include "state/messages/system_message.h"
#include "state/outstanding.h"

namespace orvessa {

enum class MailView { Board, Details, Compose };
// The operations from Send on change something on the server.
enum class MailOperation {
  None,
  Inbox,
  Outbox,
  ReceivedDetails,
  SentDetails,
  Items,
  Fee,
  Send,
  Receive,
  Reject,
  DeleteInbox,
  DeleteOutbox,
  CancelSent
};

// The letter that is being written.
struct MailDraft {
  std::string recipient, subject, body;
  bool cod = false;  // paid for on delivery
  std::string payment = "0";
  std::map<std::int32_t, std::int64_t> items{};  // counts of the chosen items, by object id

  bool operator==(const MailDraft&) const = default;
};

// The boards, the opened letter and the draft. Only one request is out at a time. The caller sends it when its Begin
// function has returned true, and reports with Fail that it could not be sent. A change without an answer stays
// uncertain, and no other may begin, until the server shows its outcome. `ostra` is the money that the character has.
class MailStore {
 public:
  static constexpr double AnswerSeconds = 8, BlockSeconds = 30;

  // ---- Events from the server
  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet, double now = 0);
  void Observe(double now);
  // After any change of the bag, no items can be sent until their list has been loaded again.
  void ObserveInventory(std::int64_t bagRevision);
  void ServerMessage(const SystemMessage& message);
  // Ends the request of this generation, if it is still out. Its outcome is then unknown.
  void Fail(int generation, std::string text);
  // Clears everything. The `kept` letter becomes the draft.
  void Reset(MailDraft kept = {});

  // ---- The window. Functions that return bool return false, and change nothing, when the action is not possible.
  void Activate();
  void Close();
  bool ShowBoard();
  // With a recipient, begins a new letter.
  bool ShowCompose(std::string_view recipient = {}, std::string_view subject = {});
  // Replaces the draft's texts and price.
  bool Edit(MailDraft next);
  bool Select(std::int32_t objectId, std::int64_t count);

  bool BeginList(MailBoard board, double now);
  // Requests the inbox in the background.
  bool BeginInboxRefresh(double now);
  bool BeginDetails(MailBoard board, std::int32_t id, double now);
  bool BeginItems(double now);
  bool BeginFee(double now);
  // When it returns false, the notice says why.
  bool BeginSend(double now, std::int64_t ostra);
  bool BeginAction(MailOperation action, const std::vector<std::int32_t>& ids, double now, std::int64_t ostra);

  // ---- The state
  bool Active() const { return active; }
  MailBoard Board() const { return board; }
  MailView View() const { return view; }
  MailOperation Operation() const { return operation.current; }
  bool Pending() const { return operation.Pending(); }
  bool MutationUncertain() const { return uncertain != MailOperation::None; }
  // The change that is outstanding, or whose outcome is unknown.
  MailOperation Mutation() const { return IsMutation(Operation()) ? Operation() : uncertain; }
  bool Busy() const { return Pending() || MutationUncertain(); }
  int Generation() const { return operation.serial; }
  // Counts every change but edits of the draft's texts and price.
  std::int64_t Revision() const { return revision; }
  const std::string& Notice() const { return notice; }

  const std::vector<MailEntry>& Messages(MailBoard which) const { return Of(which).entries; }
  bool BoardReady(MailBoard which) const { return Of(which).ready; }
  const MailEntry* Find(MailBoard which, std::int32_t id) const;
  // True for a listed letter that has not expired.
  bool IsCurrent(const MailEntry* entry) const;
  bool HasUnreadMail() const { return unreadCount ? *unreadCount > 0 : arrivalNotice; }
  // Empty when it is only known that mail has arrived.
  std::optional<std::int32_t> UnreadCount() const { return unreadCount; }

  const std::optional<MailDetails>& Details() const { return details; }
  bool CanReceive(std::int64_t ostra) const;
  bool CanReject() const;
  bool CanCancelSent() const { return CurrentAttachment(MailBoard::Outbox); }
  bool CanReply() const;
  bool CanDelete(MailBoard which, const std::vector<std::int32_t>& ids) const;

  const MailDraft& Draft() const { return draft; }
  bool CanEdit() const { return active && !Busy(); }
  const std::vector<InventoryItem>& Available() const { return available; }
  bool ItemsReady() const { return itemsReady; }
  bool CanLoadItems() const { return CanEdit() && !IsBlocked(MailOperation::Items); }
  const std::map<std::int32_t, std::int64_t>& Selected() const { return draft.items; }
  // The chosen items, in the order of the loaded list.
  std::vector<MailSelection> Selection() const;
  // Returns 0 without payment on delivery, and nothing when the price is not a valid sum.
  std::optional<std::int64_t> Payment() const;
  bool FeesKnown() const { return feesKnown; }
  std::int64_t Postage() const;
  // Returns the reason why the draft cannot be sent; empty when it can.
  std::string ObstacleToSend(std::int64_t ostra) const;

  // True when the window should request the outbox or, in the background, the inbox.
  bool WantsOutboxRefresh() const;
  bool WantsInboxRefresh() const;

  bool operator==(const MailStore&) const = default;

 private:
  struct Letters {
    std::vector<MailEntry> entries;  // newest first
    bool ready = false;

    bool operator==(const Letters&) const = default;
  };

  const Letters& Of(MailBoard which) const { return boards[int(which)]; }
  Letters& Of(MailBoard which) { return boards[int(which)]; }
  void Begin(MailOperation next, double now, std::string text);
  static bool IsMutation(MailOperation which) { return which >= MailOperation::Send; }
  bool CurrentAttachment(MailBoard which) const;
  bool Allows(MailOperation action, const std::vector<std::int32_t>& ids, std::int64_t ostra) const;
  // Ends the request. The items and the opened letter have to be loaded again.
  void GiveUp(std::string text);
  // The letter's id tells requests for details apart.
  bool IsBlocked(MailOperation read, std::int32_t id = 0) const { return blockedUntil.contains({read, id}); }
  // Returns whether the answer arrived after its request had timed out.
  bool WasLate(MailOperation read, std::int32_t id = 0);

  void ApplyBoard(MailPacket mail, double now);
  void ApplyDetails(MailPacket mail);
  void ApplyItems(MailPacket mail);
  void ApplyFee();
  void ApplySent(bool success);
  void ApplyArrival(bool arrived);
  void ApplyUnread(std::int32_t count);
  void ApplyChanges(const MailPacket& mail);
  void Reconcile(MailBoard which);
  void EndMutation();
  void CompleteAction(std::string text);
  void InboxIsStale();
  void CountUnread();
  void AdvanceClock(double now);

  bool active = false;
  MailBoard board = MailBoard::Inbox;
  MailView view = MailView::Board;
  std::array<Letters, 2> boards;
  std::optional<MailDetails> details;
  bool detailReady = false;
  std::int32_t requestedDetail = 0;

  Outstanding<MailOperation> operation{AnswerSeconds};
  MailOperation uncertain = MailOperation::None;
  MailBoard actionBoard = MailBoard::Inbox;  // board of the current change
  std::set<std::int32_t> expectedIds;        // letters whose change is not confirmed yet
  // Reads that timed out: the late answer to one of them could be mistaken for that to a new one.
  std::map<std::pair<MailOperation, std::int32_t>, double> blockedUntil;

  MailDraft draft;
  std::vector<InventoryItem> available;
  bool itemsReady = false, inventoryChangedWhileLoading = false;
  std::optional<std::int32_t> announcedItems;
  std::optional<std::int64_t> inventoryRevision;
  bool feesKnown = false;
  std::int64_t messageFee = 0, slotFee = 0;

  std::optional<std::int32_t> unreadCount;
  bool arrivalNotice = false;
  bool inboxUnreadCurrent = false;  // the loaded inbox includes everything that was announced
  std::int64_t inboxNotices = 0, requestedInboxNotices = 0;
  std::set<std::int32_t> removedInboxIds;  // an older list may still have them
  bool refreshInbox = false, passiveInbox = false, refreshOutbox = false;

  std::optional<double> clockSetAt;  // local time
  std::int64_t clockSeconds = 0;     // the server's at that time
  std::int64_t serverTime = 0;       // the server's now

  std::string notice;
  std::int64_t revision = 0;
};

}  // namespace orvessa
