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

// Aiming a skill that is cast at a place: a ring on the ground, which taps move, and a bar with two buttons.
class GroundAim final : public MainTasks {
 public:
  GroundAim(const ControlContext& context, CombatInteraction& combat) : c(context), combat(combat) {}
  ~GroundAim() { StopTasks(); }

  // False for a skill that is not aimed: the caller casts it. For the one that is being aimed, it confirms.
  bool BeginGroundAim(const KnownSkill& skill);
  void ConfirmGroundAim();
  void EndGroundAim();
  // While it aims, it takes every tap on the ground.
  bool GroundAimTap(Vec2 screen);
  // Once a frame. It ends when the HUD is not `active`.
  void UpdateGroundAim(bool active);
  std::optional<Vec3> Point() const { return aim ? std::optional(aim->point) : std::nullopt; }

  // Unset: the bar has a general title.
  std::function<std::string(const KnownSkill&)> SkillTitle;
  // Unset: the panel stays open, and the bar hidden behind it.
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
  int generation = 0;  // of the aim: the end of an earlier one's send leaves it alone

  Owned<Mesh> mesh;
  Owned<Material> material;
  Owned<SceneObject> ring;
  Ref<Element> bar, castButton;
  Ref<Label> hint;
};

}  // namespace orvessa
