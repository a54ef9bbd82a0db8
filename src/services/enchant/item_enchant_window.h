#pragma once

#include "services/enchant/enchant_batch.h"
#include "services/enchant/enchant_mass.h"

namespace orvessa {

// Enchants items with scrolls, a few one by one or many at once. Using a scroll opens the window, and so does the menu.
class ItemEnchantWindow final : public EnchantDesk {
 public:
  using EnchantDesk::EnchantDesk;

  EnchantBatch batch{*this};
  EnchantMass mass{*this};

  // Returns a chance as text, such as "33.3%".
  static std::string ChanceText(int basisPoints);

 private:
  using Parent = ToolkitUI::Parent;
  using Ids = std::vector<std::int32_t>;

  bool Apply(const WorldPacket& packet) override;
  void Rejected() override;
  void Observe() override;
  void Open() override;
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return store.Notice(); }
  bool Busy() const override { return store.Pending() != ItemEnchantPending::None || mass.Running(); }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  // True when nothing is running or outstanding.
  bool Free() const;
  bool Running() const { return batch.Running() || mass.Running(); }
  void ScrollChanged();
  void StartAnew();
  // Arms the only kind of scroll. Returns false when the player has to choose.
  bool PutOnlyScroll();
  Task<> PutScroll(std::int32_t objectId);
  Task<> Cancel();
  void SetMode(bool many);

  void BuildModes(Parent stage);
  void BuildScroll(Parent stage);
  void BuildPicker(const ToolkitWindow& window);
  // A `goal` of 0 means one attempt for each item.
  void BuildRisk(Parent stage, const Ids& ids, int goal);
  void BuildPromptRisk(Parent prompt, const Ids& ids, int goal) const;
  void BuildPromptItems(Parent prompt, const Ids& ids, std::size_t limit);

  void BuildSingle(const ToolkitWindow& window, Parent stage, Parent side);
  void BuildBatch(Parent stage);
  void BuildStatus(Parent stage) const;
  void BuildTiles(Parent side);
  void BuildPrompt(const ToolkitWindow& window);
  void BuildGoal(Parent prompt);

  void BuildMass(const ToolkitWindow& window, Parent stage, Parent side);
  void BuildMassPlan(Parent stage);
  void BuildMassHead(Parent side, bool results);
  void BuildMassTiles(Parent side);
  void BuildMassResults(Parent side);
  void BuildMassPrompt(const ToolkitWindow& window);
  std::string MassStatus() const;

  std::int64_t scrollSeen = 0;
  bool picking = false, many = false;
};

}  // namespace orvessa
