#pragma once

#include "inventory/auto_hunt/auto_hunt_rules.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// Adds a title with a drop-down beside it.
Ref<DropDown> AutomationSelect(ToolkitUI::Parent parent, std::string_view title, std::vector<std::string> choices,
                               int value, std::function<void(int)> change, std::string_view name);

// Controls for the conditions of the rule that is being edited. They change the draft directly and follow it, without a
// rebuild.
class AutoRuleForm final : public Element {
 public:
  // The editor of `rules` must have a draft.
  AutoRuleForm(const ClientState& client, AutoHuntRules& rules);

 private:
  using Draft = AutoFarmRuleDraft;
  struct Gauge {
    AutoFarmCondition Draft::* condition;
    std::string name;
    double WorldEntity::* maximum = nullptr;  // if null, only percent can be chosen
  };

  void Changed();
  double Maximum(const Gauge& gauge) const;
  int Largest(const Gauge& gauge) const;
  int Step(const Gauge& gauge) const;
  Ref<Element> Row(std::string_view title);
  Ref<ui::Button> AutoChip(ToolkitUI::Parent parent, std::string_view text, std::function<void()> edit,
                           ButtonOptions options);
  void Segment(ToolkitUI::Parent parent, std::string_view name, const std::vector<std::string>& titles,
               std::function<int()> get, std::function<void(int)> set);
  Ref<Element> AutoConditionRow(std::string_view title, Gauge gauge, bool belowOnly = false);
  Ref<Element> AutoStepper(ToolkitUI::Parent parent, const Gauge& gauge, std::int32_t& bound, std::string name);
  void AutoIntervalRow();

  const ClientState& client;
  AutoHuntRules& rules;
  const std::int32_t skill;
  Draft draft;
  std::vector<std::function<void()>> refreshers;
};

}  // namespace orvessa
