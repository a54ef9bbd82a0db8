#pragma once

#include <functional>
#include <optional>
#include <string>

#include "controls/control_context.h"
#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

class CombatInteraction;

// Lets the player aim a skill at a place, by a ring on the ground, which taps move, and a bar with two buttons.
class GroundAim final : public MainTasks {
 public:
  GroundAim(const ControlContext& context, CombatInteraction& combat) : c(context), combat(combat) {}
  ~GroundAim() { StopTasks(); }

  // Returns false for a skill that is not aimed, so that the caller casts it. For the skill that is already being
  // aimed, confirms the aim.
  bool BeginGroundAim(const KnownSkill& skill);
  void ConfirmGroundAim();
  void EndGroundAim();
  // Returns true while a skill is being aimed: every tap on the ground is used for that.
  bool GroundAimTap(Vec2 screen);
  // Call once a frame. Aiming ends when the HUD is not `active`.
  void UpdateGroundAim(bool active);
  std::optional<Vec3> Point() const { return aim ? std::optional(aim->point) : std::nullopt; }

  // While unset, the bar has a general title.
  std::function<std::string(const KnownSkill&)> skillTitle;
  // While unset, the panel stays open, and hides the bar.
  std::function<void()> closeSkillsPanel;

 private:
  struct Aim {
    KnownSkill skill;
    float range, radius;  // metres
    int targetSeen = 0;
    Vec3 point{};
    std::optional<bool> inRange{};
    bool sending = false;
  };

  bool AimAtTarget(int id);
  Vec3 AheadOfPlayer() const;
  void PlaceGroundAim(Vec3 point);
  void BuildGroundAimRing();
  void RefreshGroundAimRange();
  void ShowGroundAimBar();
  Task<> Send();

  const ControlContext c;
  CombatInteraction& combat;
  std::optional<Aim> aim;
  int generation = 0;  // changes with each aim, so that the end of an earlier cast does not close it

  Owned<Mesh> mesh;
  Owned<Material> material;
  Owned<SceneObject> ring;
  Ref<Element> bar, castButton;
  Ref<Label> hint;
};

}  // namespace orvessa
