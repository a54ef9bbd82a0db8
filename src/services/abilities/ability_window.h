#pragma once

#include "engine/ui/controls.h"
#include "state/abilities/ability_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// The three ability trees. Points are first set in the window, and sent only after a confirmation.
class AbilityWindow final : public GameWindow {
 public:
  static constexpr double ReplySeconds = 10, PresetDelaySeconds = 5.5;

  using GameWindow::GameWindow;

  AbilityStore store;

  // Returns the side of a cell with which the trees fill this area.
  static float CellSize(Vec2 area);

 private:
  enum class Dialog { None, Reset, Apply };
  struct SlotView {
    Ref<Element> root;
    Ref<ui::Image> flash;
    Ref<Label> count;
    int shownLevel = -1;
  };
  // The elements of the last build. Changes of points update them without a rebuild.
  struct View {
    Ref<Element> shell;
    std::vector<SlotView> slots;
    std::vector<Ref<Element>> cells, rows;
    Ref<Label> treePoints[AbilityTree::TreeCount], spendable, presetDelay;
    std::vector<Ref<Label>> rowMarks;
    Ref<ui::Button> apply, cancel, reset, presets[2];
    float cellSize = 0;
  };

  bool Apply(const WorldPacket& packet) override;
  void Observe() override;
  void Open() override;
  void Leaving() override { CloseAbilityView(); }
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  bool Busy() const override { return waiting || listRequested; }
  void Key(ViewKey& key) const override { key.Add(revision, notice); }
  void Build(const ToolkitWindow& window) override;
  void HudKey(ViewKey& key) const override { key.Add(Online()); }
  void BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) override;

  // Null while the server has sent none for this character.
  const AbilitySnapshot* Snapshot() const;
  int Applied(int index) const { return Snapshot() ? Snapshot()->levels[index] : 0; }
  int Level(int index) const { return Applied(index) + pending[index]; }
  AbilityTree::Levels CurrentLevels() const;
  std::int64_t AppliedTotal() const { return Snapshot() ? AbilityTree::Sum(Snapshot()->levels) : 0; }
  std::int64_t PendingTotal() const { return AbilityTree::Sum(pending); }
  std::int64_t Spendable() const;
  std::int64_t SkillPoints() const;
  bool ResetOffered() const { return Snapshot() && !Busy() && AppliedTotal() > 0; }
  bool CanReset() const { return ResetOffered() && SkillPoints() >= Snapshot()->resetSp; }
  bool CanAdd(int index) const;
  bool CanRemove(int index) const;

  void ReceiveAbilitySnapshot(const AbilitySnapshot& snapshot);
  void CloseAbilityView();
  void Ask(Dialog question);
  Task<> Confirm();
  Task<> ChangePreset(int preset);
  template <class Sender, class... A>
  Task<> Request(Sender sender, A... arguments);

  void BuildTree(ToolkitUI::Parent trees, int tree);
  void BuildSlot(ToolkitUI::Parent row, int index);
  void BuildBar(ToolkitUI::Parent main);
  void BuildDialog();
  void FitAbilityCells(Vec2 area);
  void RefreshAbilityView();
  void RefreshAbilityPresets();
  void ShowAbilityTip(int index);
  void BuildTip(ToolkitUI::Parent card, int index) const;
  void AddPoint(int index, int by);
  void Flash(int index);
  void Shake(float amplitude);
  void UpdateAbilityHudBadge();

  AbilityTree::Levels pending{};  // points that were added here but not applied yet
  std::int64_t revision = 0;
  int selected = -1;
  Dialog dialog = Dialog::None;
  int observedLevel = -1;  // level at which the list was last requested
  bool waiting = false, listRequested = false, showDeferred = false;
  double deadline = 0, presetReadyAt = 0;
  std::string notice;
  View view;
  float shakeAtBuild = 0;

  Ref<Element> hudButton;
  Ref<Label> hudBadge;
  int hudShown = -1;
};

}  // namespace orvessa
