#pragma once

#include "services/skill_enchant/effect_lines.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/outstanding.h"
#include "state/skill_enchant/skill_enchant_store.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Raises a skill along one of its routes, step by step. Opened by the page of skills, or by the server with a list.
class SkillEnchantWindow final : public GameWindow {
 public:
  using GameWindow::GameWindow;

  static constexpr double AnswerSeconds = 8;

  // Does nothing for a skill that cannot be enchanted, and while a request is outstanding.
  Task<> OpenSkillEnchantment(const KnownSkill& skill);

  SkillEnchantStore store;

 private:
  using Parent = ToolkitUI::Parent;
  using Target = SkillEnchantTarget;
  enum class Request { None, Question, Attempt };

  bool Apply(const WorldPacket& packet) override;
  void Rejected() override;
  void Observe() override;
  void Close() override;
  void Reset() override;
  WindowFrame Frame() const override;
  std::string Notice() const override { return notice; }
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  bool Waiting() const { return request.Pending(); }
  const Target* Selected() const;
  void ChooseOnlyTarget();
  // All of these do nothing while a request is outstanding.
  Task<> RequestRoutes(KnownSkill skill);
  Task<> RequestDetails(Target target, bool keepNotice = false);
  Task<> Enchant();
  // Ends the wait. The details are used up, and have to be requested again.
  void EndWait(std::string text);
  int CurrentSubLevel(std::int32_t skillId) const;
  std::string RouteName(const Target& step) const;
  std::vector<EffectLine> EffectsOf(const Target& step) const;

  Ref<Element> Row(Parent list, const std::string& name, bool chosen, ToolkitUI::Press tap);
  void BuildSkills(Parent list);
  void BuildRoutes(Parent list);
  void BuildDetail(Parent pane);
  void BuildModes(Parent pane);
  void BuildEffects(Parent pane, const Target& step);
  // Returns whether the player has everything that is needed.
  bool BuildCost(Parent pane, const SkillEnchantDetails* details);
  void BuildActions(Parent pane, const SkillEnchantDetails* details, bool affordable);

  Outstanding<Request> request{AnswerSeconds};
  bool asked = false;        // the player has requested the routes of a skill
  bool confirms = false;     // the question is shown instead of the button
  bool keepsNotice = false;  // the notice is a result, which the next answers must not replace
  std::int32_t type = SkillEnchantType::Normal, route = 0, routeSkill = 0;
  Snapshot<SkillEnchantDetails> stale;
  Snapshot<SkillEnchantResult> previousResult;
  std::string notice;
};

}  // namespace orvessa
