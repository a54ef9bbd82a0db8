#pragma once

#include "state/outstanding.h"
#include "state/party/party_records.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class PartyInvitation;
class PartyRecords;

enum class PartyOperation { None, Invite, AcceptInvitation, Leave, Kick, Transfer, LootProposal, LootAnswer };

// The party's window. Only one operation is outstanding at a time, and it is never sent again: the party store's
// packets settle it. After a time-out its outcome is unknown, until an answer arrives or the player ends the wait.
class PartyPanel final : public GameWindow {
 public:
  PartyPanel(WindowSlot& slot, PartyRecords& records, PartyInvitation& invitation);

  // `lootRule` is used only without a party; a party keeps its own rule.
  Task<> Invite(std::string player, int lootRule);
  // Opens the window, which asks for confirmation before anything is sent.
  void OpenMemberAction(PartyMemberActionKind kind, std::int32_t targetId);

 private:
  // The state of the party when a request was sent or a question was asked.
  struct Baseline {
    std::int64_t ownerEpoch = 0, membership = 0;
    std::int32_t leaderId = 0;

    bool operator==(const Baseline&) const = default;
  };

  void Open() override { DropQuestions(); }
  void Leaving() override { DropQuestions(); }
  void Close() override { DropQuestions(); }
  void Observe() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override;
  bool Busy() const override { return operation.Pending() && !uncertain; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  PartyStore& Party() const { return Stores().party; }
  std::int32_t OwnId() const { return Stores().world.PlayerId(); }
  bool OwnsContext() const;
  bool Ready() const { return !operation.Pending() && OwnsContext(); }
  Baseline Current() const;
  bool CanInvite(std::string_view player) const;
  bool HasMemberNamed(std::string_view name) const;

  // Sends a request. Returns true when it was sent and is still the outstanding one.
  Task<bool> Perform(PartyOperation kind, AsyncAction request, std::string name = {});
  Task<> Answer(bool accepted);
  Task<bool> AcceptFromDialog();
  void BeginMember(PartyMemberActionKind kind, std::int32_t targetId);
  Task<> ConfirmMemberAction();
  void BeginLootProposal(int rule);
  bool ProposalIsCurrent() const;
  Task<> ConfirmLootRule();
  Task<> AnswerLootVote(std::int64_t generation, bool accepted);
  Task<> Target(std::int32_t memberId);
  void AbandonWaiting();
  void DropQuestions();
  void Received();
  std::optional<std::string> Outcome() const;
  void Complete(std::string text);
  void Say(std::string text);

  void BuildUnknownOutcome(ToolkitUI::Parent list);
  void BuildInvitation(ToolkitUI::Parent list);
  void BuildParty(ToolkitUI::Parent list, ToolkitUI::Parent footer);
  void BuildLootVote(ToolkitUI::Parent list);
  void BuildMemberQuestion(ToolkitUI::Parent list, ToolkitUI::Parent footer);
  void BuildLootQuestion(ToolkitUI::Parent list, ToolkitUI::Parent footer);
  void BuildCards(ToolkitUI::Parent list);
  void BuildMember(ToolkitUI::Parent cards, const PartyMember& member);
  void BuildActions(ToolkitUI::Parent list);
  void BuildLootProposal(ToolkitUI::Parent row);
  void BuildInvitationForm(ToolkitUI::Parent list);
  void BuildNearby(ToolkitUI::Parent list);

  Outstanding<PartyOperation> operation;
  bool uncertain = false;  // the outcome of the operation is unknown
  Baseline asked;
  std::int64_t lootResultBefore = 0;
  std::string requestedName;
  PartyMemberAction requestedMember;

  std::optional<PartyMemberAction> memberQuestion;
  std::optional<Baseline> lootQuestion;
  int proposedRule = -1;
  bool inviting = false;  // the form is shown instead of the roster

  std::string name, notice;
  int rule = PartyLootRule::Finder;  // chosen rule for a new party
  std::int64_t changes = 0;          // number of changes of the view
  Subscription received;
};

}  // namespace orvessa
