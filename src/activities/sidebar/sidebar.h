#pragma once

#include <set>

#include "state/sidebar/sidebar_requests.h"
#include "state/sidebar/sidebar_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Requests that belong together, and their answers.
struct SidebarExchange {
  std::vector<Bytes> packets;
  std::set<int> answers;      // keys of packets; a list of several pages counts with its last one
  bool write = false;         // true when it changes something on the server
  std::function<bool()> own;  // returns whether the latest verdict is about this exchange; empty: always
  std::function<void(bool confirmed)> settled;  // called once, after the answers, a time-out or a failure
};

// A question to the player before a write. It becomes invalid as soon as its underlying data change.
struct SidebarConfirmation {
  std::string text;
  SidebarExchange exchange;
  std::function<bool()> valid;  // may be empty
  std::int64_t bagRevision = 0, dataRevision = 0;
};

// The parts shared by the sidebar's eight windows: the store, the only outstanding request, and the menu's entries.
class Sidebar final : public WindowFeature {
 public:
  using WindowFeature::WindowFeature;

  static constexpr double AnswerSeconds = 10;
  static constexpr int BuffAnswer = -2;  // any packet that shows a list of blessings; other features handle those

  SidebarStore store;
  std::optional<SidebarConfirmation> confirmation;
  // True after a registration or a reward of a collection without an answer. The outcome stays unknown until the next
  // sign-in, so nothing more is written to the collections.
  bool collectionUncertain = false;
  double missionsReceivedAt = 0;

  // Sends the packets in turn. Refusals and failures become the notice.
  Task<> Request(SidebarExchange next);
  bool Pending() const { return !waiting.answers.empty(); }
  // True when the shown data answer a request of this view.
  bool Fresh() const { return fresh; }
  // True when a write may start.
  bool CanAct() const;
  // Called when another window is shown, or the same one again: answers to older requests are not used for it.
  void ChangeView();
  void SetNotice(std::string text);
  const std::string& Notice() const { return notice; }
  std::int64_t Revision() const { return revision; }

  void Observe() override;

 private:
  bool Apply(const WorldPacket& packet) override;
  void Reset() override;
  void HudKey(ViewKey& key) const override { key.Add(store.claimableMissions); }
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;

  // Ends the wait.
  void Settle(bool confirmed);
  void Lose(std::string text);
  std::string VerdictText() const;
  Task<> SayCommand(std::string command);

  SidebarExchange waiting;
  double deadline = 0;
  bool fresh = false;
  std::string notice;
  std::int64_t generation = 0, revision = 0, view = 0, requestView = 0;
};

}  // namespace orvessa
