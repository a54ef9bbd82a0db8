#pragma once

#include <array>
#include <map>
#include <set>

#include "state/mail/mail_codec.h"
#include "state/messages/system_message.h"
#include "state/outstanding.h"

namespace orvessa {

enum class MailView { Board, Details, Compose, Attachments };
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

// The letter that is being written. Only the player, a confirmed sending and the end of the session empty it.
struct MailDraft {
  std::string recipient, subject, body;
  bool cod = false;  // paid for on delivery
  std::string payment = "0";
  std::map<std::int32_t, std::int64_t> items{};  // counts of the chosen items, by object id
  std::string answers{};                         // for an answer: the recipient and subject with which it was begun

  bool operator==(const MailDraft&) const = default;
};

// The boards, the opened letter and the draft. Only one request is out at a time. The caller sends it when its Begin
// function has returned true, and reports with Fail or Refuse that it could not be sent. A change without an answer
// stays uncertain, and no other may begin, until the server shows its outcome: by a packet, a message, or a new list of
// the board that it concerns. `ostra` is the money that the character has.
class MailStore {
 public:
  static constexpr double AnswerSeconds = 8, BlockSeconds = 30;

  // ---- Events from the server
  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet, double now = 0);
  void Observe(double now);
  // Removes from the letter what the bag no longer holds in that number, and says so in the notice.
  void ObserveInventory(const Snapshot<ItemMap>& bag);
  void ServerMessage(const SystemMessage& message);
  // Both end the request of this generation, if it is still out. After Fail its outcome is unknown; Refuse means that
  // it was never sent.
  void Fail(std::int64_t generation, std::string text);
  void Refuse(std::int64_t generation, std::string text);
  // Clears everything except the `unsent` letters, the last of which becomes the draft.
  void Reset(std::vector<MailDraft> unsent = {});

  // ---- The window. Functions that return bool return false, and change nothing, when the action is not possible.
  void Activate();
  void Close();
  bool ShowBoard();
  // With a recipient, begins or continues an answer. It may interrupt another letter, which is restored afterwards.
  bool ShowCompose(std::string_view recipient = {}, std::string_view subject = {});
  bool ShowPicker();
  void ForgetNotice();
  // Replaces the draft's texts and price, if it can be edited.
  bool Edit(MailDraft next);
  bool Select(std::int32_t objectId, std::int64_t count);

  // Shows that board and requests its list; postponed while the previous request may still be answered.
  bool BeginList(MailBoard board, double now);
  // Requests the inbox in the background, for the indicator of new mail.
  bool BeginInboxRefresh(double now);
  bool BeginDetails(MailBoard board, std::int32_t id, double now);
  bool BeginItems(double now);
  bool BeginFee(double now);
  // When it returns false, the notice says why.
  bool BeginSend(double now, std::int64_t ostra);
  bool BeginAction(MailOperation action, std::vector<std::int32_t> ids, double now, std::int64_t ostra);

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
  std::int64_t Generation() const { return generation; }
  std::int64_t Revision() const { return revision; }
  std::int64_t DraftRevision() const { return draftRevision; }
  std::int64_t InventoryRevision() const { return inventoryRevision; }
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
  bool Allows(MailOperation action, const std::vector<std::int32_t>& ids, std::int64_t ostra) const;

  const MailDraft& Draft() const { return draft; }
  // The draft and the letters that were interrupted, but not a letter that is being sent.
  std::vector<MailDraft> Unsent() const;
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

  // True when the window should request the list of the visible board or, in the background, the inbox.
  bool BoardIsDue() const { return refreshBoard && view == MailView::Board; }
  bool WantsBoardRefresh() const;
  bool WantsInboxRefresh() const;

  bool operator==(const MailStore&) const = default;

 private:
  struct Letters {
    std::vector<MailEntry> entries;  // newest first
    bool ready = false;

    bool operator==(const Letters&) const = default;
  };

  static MailOperation ReadOf(MailBoard which) {
    return which == MailBoard::Inbox ? MailOperation::Inbox : MailOperation::Outbox;
  }
  const Letters& Of(MailBoard which) const { return boards[int(which)]; }
  Letters& Of(MailBoard which) { return boards[int(which)]; }
  void Begin(MailOperation next, double now, std::string text);
  static bool IsMutation(MailOperation which) { return which >= MailOperation::Send; }
  bool CurrentAttachment(MailBoard which) const;
  void SelectionChanged();
  void TakeUp(MailDraft next);
  // Makes the letter that was interrupted last the draft, or empties the draft when there is none.
  void TakeUpLast();
  void DropWhatIsGone();
  // Ends the request. The opened letter can be tried again.
  void GiveUp(std::string text);
  void Block(MailOperation read);
  bool IsBlocked(MailOperation read) const { return blockedUntil.contains(read); }
  // Returns whether the answer arrived after its request had timed out.
  bool WasLate(MailOperation read);

  void ApplyBoard(MailPacket mail, double now);
  void ApplyDetails(MailPacket mail);
  void ApplyItems(MailPacket mail);
  void ApplyFee(const MailPacket& mail);
  void ApplySent(bool success);
  void ApplyArrival(bool arrived);
  void ApplyUnread(std::int32_t count);
  void ApplyChanges(const MailPacket& mail);
  void Reconcile(MailBoard which);
  void EndMutation();
  void CompleteAction(std::string text);
  void InboxIsStale();
  std::int32_t UnreadInInbox() const;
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
  bool unconfirmedLetter = false;            // a letter is no longer uncertain, but its answer may still arrive
  MailBoard actionBoard = MailBoard::Inbox;  // board of the current change
  std::set<std::int32_t> expectedIds;        // letters whose change is not confirmed yet
  std::map<MailOperation, double>
      blockedUntil;  // reads that timed out: the late answer to one of them could be mistaken for that to a new one
  std::map<std::pair<MailBoard, std::int32_t>, double> abandonedDetails;

  MailDraft draft;
  std::vector<MailDraft> interrupted;  // letters that an answer has interrupted
  std::int64_t sentDraft = 0;          // the revision of the draft when it was sent
  std::vector<InventoryItem> available;
  bool itemsReady = false;
  std::optional<std::int32_t> announcedItems;
  Snapshot<ItemMap> inventory;
  std::int64_t inventoryRevision = 0;
  std::int64_t selectionRevision = 0, quotedSelection = 0;
  bool feesKnown = false;
  std::int64_t messageFee = 0, slotFee = 0;

  std::optional<std::int32_t> unreadCount;
  std::optional<std::int32_t> toldUnread;  // unread count that the server reported since the inbox became stale
  bool arrivalNotice = false;
  bool inboxUnreadCurrent = false;  // the loaded inbox includes everything that was announced
  std::int64_t inboxNotices = 0, requestedInboxNotices = 0;
  std::set<std::int32_t> removedInboxIds;  // an older list may still have them
  bool refreshInbox = false, passiveInbox = false, refreshBoard = false;

  std::optional<double> clockSetAt;  // local time
  std::int64_t clockSeconds = 0;     // the server's at that time
  std::int64_t serverTime = 0;       // the server's now

  std::string notice;
  std::int64_t generation = 0, revision = 0, draftRevision = 0;
};

}  // namespace orvessa
