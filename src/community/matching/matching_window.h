#pragma once

#include "state/matching/matching_requests.h"
#include "state/matching/matching_store.h"
#include "state/outstanding.h"
#include "windows/frame/game_window.h"
#include "windows/shared/pager.h"

namespace orvessa {

class PartyPanel;

enum class MatchingOperation {
  None,
  List,
  Waiting,
  Join,
  Create,
  Edit,
  Leave,
  Dismiss,
  Kick,
  Invite,
  EnrollAnswer,
  Answer
};
enum class MatchingActionKind { Kick, Leave, Dismiss };

// The rooms in which players look for a party. Only one operation is outstanding at a time, and it is never sent again:
// later packets or a refusing message settle it. After a time-out its outcome is unknown, until the player ends the
// wait.
class PartyMatchingWindow final : public GameWindow {
 public:
  PartyMatchingWindow(WindowSlot& slot, PartyPanel& party);

 private:
  enum class View { Rooms, Room, Waiting, Settings };
  // The state of the room when a question was asked or a request was sent.
  struct Baseline {
    std::int64_t ownerEpoch = 0, roomEpoch = 0, roomRevision = 0, membersRevision = 0;

    bool operator==(const Baseline&) const = default;
  };
  struct Intent {
    MatchingActionKind kind = MatchingActionKind::Leave;
    std::int32_t targetId = 0;
    std::string targetName;
    Baseline from;
  };
  // The settings as typed by the player.
  struct SettingsForm {
    std::string title, capacity = "9", minLevel = "1", maxLevel = "80", refusal;
    std::int32_t lootRule = 0, roomId = 0;  // 0: a new room
    std::int64_t roomRevision = 0;          // revision of the details that the form shows
    std::optional<MatchingRoomSettings> reviewed;
    bool submitted = false;
  };

  bool Apply(const WorldPacket& packet) override;
  void ServerMessage(const SystemMessage& message) override;
  void Observe() override;
  void Open() override;
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  bool Busy() const override { return operation.Pending() && !uncertain; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  std::int32_t OwnId() const { return Stores().world.PlayerId(); }
  bool Owns() const { return Online() && OwnId() > 0 && store.ActorId() == OwnId(); }
  bool Ready() const { return Owns() && !operation.Pending(); }
  bool MayBrowse() const;
  bool MayLeave() const;
  bool CanCreate() const { return Ready() && !store.Room() && store.WaitingEnrollmentKnown() && MayBrowse(); }
  bool CanDismiss() const { return Ready() && store.CanOwnRoom(); }
  bool CanLeave() const;
  bool CanKick(std::int32_t id) const;
  bool CanInviteWaiter(std::string_view name) const;
  bool CanInviteToParty(const MatchingRoomMember& member) const;
  Baseline Current() const;

  // ---- Operations. One that is not allowed shows a notice or does nothing.
  Task<> Refresh(std::int32_t location, std::int32_t levelMode);
  Task<> ListWaiters(std::int32_t minLevel, std::int32_t maxLevel);
  Task<> JoinRoom(std::int32_t roomId);
  Task<> Save(MatchingRoomSettings settings);
  Task<> InviteWaiter(std::string name);
  Task<> InviteToParty(std::string name);
  Task<> Answer(std::int64_t generation, bool accepted);
  Task<> ExitWaiting();
  void Ask(MatchingActionKind kind, std::int32_t targetId = 0);
  Task<> Confirm();
  void AbandonWaiting();
  // Sends a request. Returns true when it was sent and is still the outstanding one.
  template <class Sender, class... A>
  Task<bool> Perform(MatchingOperation next, Sender sender, A... arguments);
  Task<> ConfirmInitialJoin();
  void Settle();
  std::optional<std::string> RoomOutcome() const;
  void SettleRoster();
  void Complete(std::string text);
  void Say(std::string text);

  // ---- The view
  void Select(View next);
  void BeginSettings(bool create);
  bool SettingsCurrent() const;
  void ReviewSettings();
  Task<> SubmitSettings();
  void ShowSavedRoom();
  void BuildTabs(ToolkitUI::Parent body);
  void BuildUnknownOutcome(ToolkitUI::Parent list);
  void BuildInvitation(ToolkitUI::Parent list);
  void BuildQuestion(ToolkitUI::Parent list, ToolkitUI::Parent footer);
  void BuildRooms(ToolkitUI::Parent list);
  void BuildRoomCard(ToolkitUI::Parent list, const MatchingRoomSummary& room);
  void BuildRoom(ToolkitUI::Parent list);
  void BuildMember(ToolkitUI::Parent list, const MatchingRoomMember& member);
  void BuildWaiting(ToolkitUI::Parent list);
  void BuildSettings(ToolkitUI::Parent list);
  void BuildSettingsReview(ToolkitUI::Parent list);

  PartyPanel& party;
  PartyMatchingStore store;

  Outstanding<MatchingOperation> operation;
  bool uncertain = false;
  Baseline asked;
  std::int32_t requestRoom = 0, requestTarget = 0;
  std::int64_t requestInvitation = 0;
  std::string requestName;
  std::optional<MatchingRoomSettings> requestSettings;
  bool refreshedAfterJoin = false;
  std::optional<Intent> question;
  bool visible = false;
  double packetAge = 0;  // age of the packet that is being applied

  View view = View::Rooms;
  Paging roomPages, memberPages, waiterPages;
  std::int32_t location = PartyMatchingRequests::AllRegions, levelMode = PartyMatchingRequests::OwnLevel;
  std::string waitingMin = "1", waitingMax = "80";
  SettingsForm form;

  std::string notice;
  std::int64_t changes = 0;  // number of changes of the view
};

}  // namespace orvessa
