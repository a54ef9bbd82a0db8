#pragma once

#include <set>

#include "state/class_tree/class_tree.h"
#include "state/outstanding.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// The classes into which the character's own develops, and the change to one of them. The server also opens the window
// when a change is due.
class ClassTreeWindow final : public GameWindow {
 public:
  static constexpr double ReplySeconds = 10;
  static constexpr int TransferLevels[] = {20, 40, 76};

  using GameWindow::GameWindow;

  const std::optional<ClassTreeOffer>& Offer() const { return offer; }
  // True when the character can change his class now.
  bool ClassTransferReady() const;
  // A setting for each character: the window does not open by itself, except at the levels of a change.
  bool ClassTreeQuiet() const;
  void SetClassTreeQuiet(bool value);

 private:
  bool Apply(const WorldPacket& packet) override;
  void Observe() override;
  void Open() override;
  void Leaving() override { confirming = false; }
  void Close() override { confirming = false; }
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  bool Busy() const override { return opening.Pending() || change.Pending(); }
  void Key(ViewKey& key) const override { key.Add(revision, notice, Online()); }
  void Build(const ToolkitWindow& window) override;
  void HudKey(ViewKey& key) const override { key.Add(ClassTransferReady()); }
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;

  static std::string ClassTreeName(std::int32_t id);
  void TakeOffer(ClassTreeOffer next);
  // Returns the text about the outcome of the requested change to the class `taken`.
  std::string ResultOf(std::int32_t taken, const ClassTreeOffer& next) const;
  bool MayPrompt(int level) const;
  std::string StatusText() const;
  int Tier() const;
  Task<> RequestClassTree();
  Task<> TakeClass();
  void Say(std::string text);

  void BuildSummary(ToolkitUI::Parent body);
  void ClassTreeBranch(ToolkitUI::Parent parent, std::int32_t id, std::set<std::int32_t>& drawn);
  void ClassTreeCard(ToolkitUI::Parent parent, std::int32_t id);
  void BuildBar(ToolkitUI::Parent body);

  std::optional<ClassTreeOffer> offer;
  std::int64_t revision = 0;
  std::int32_t selected = -1;                                     // -1: none
  Outstanding<bool> opening{ReplySeconds};                        // the request for the tree
  Outstanding<std::optional<std::int32_t>> change{ReplySeconds};  // to this class
  bool confirming = false;
  bool deferred = false;  // waits until no other window is open
  std::string notice;
};

}  // namespace orvessa
