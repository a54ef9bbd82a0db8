/*
 * Carries a ground skill from the first press to the cast. BeginGroundAim fills aim, builds the
 * bar and places the ring; taps and changes of target then move the point through PlaceGroundAim,
 * which rebuilds the ring and refreshes the range hint. ConfirmGroundAim starts Send, and
 * EndGroundAim empties aim and hides the ring and bar. The private helpers dereference aim without
 * a check, so they may be called only while it is set.
 */
#include "controls/targeting/ground_aim.h"

#include "controls/targeting/combat_interaction.h"
#include "data/tables/skill_tables.h"
#include "engine/render/renderer.h"
#include "engine/render/shader.h"
#include "engine/resources.h"
#include "protocol/localization.h"
#include "session/senders/inventory_senders.h"
#include "state/combat/combat_skill_cooldowns.h"
#include "ui/shell/combat_world_bar.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"
#include "world/obstruction/joystick_walk.h"

namespace orvessa {
namespace {

constexpr std::uint32_t AimSegments = 48;
// AimBandShare is a part of the radius; the other two are heights in metres. The lift keeps the
// ring from lying in the same plane as the ground.
constexpr float AimWallHeight = 0.3f, AimBandShare = 0.28f, AimGroundLift = 0.04f;
constexpr int AimMinimumRadius = 60, AimMaximumRadius = 400, AimFallbackRadius = 150;  // in the server's units
constexpr float AimAheadMinimum = 1.5f, AimAheadMaximum = 4;
constexpr Color AimInRangeColor{1, 0.82f, 0.36f, 0.62f}, AimFarColor{1, 0.42f, 0.32f, 0.62f};

}  // namespace

bool GroundAim::BeginGroundAim(const KnownSkill& skill) {
  const auto* entry = GroundSkillCatalog::Find(skill.id);
  if (!entry || !c.LivingPlayer() || !c.Entered()) return false;
  // Pressing the skill again confirms it. While its cast is being sent, ConfirmGroundAim does
  // nothing, but the press still counts as handled.
  if (aim && aim->skill.id == skill.id) {
    ConfirmGroundAim();
    return true;
  }
  // A radius below 1 becomes 150; others are held between 60 and 400, so 30 gives 60 and 500 gives
  // 400.
  const int radius = entry->radius < 1 ? AimFallbackRadius : Clamp(entry->radius, AimMinimumRadius, AimMaximumRadius);
  aim = {skill, float(entry->castRange) * MetresInServerUnit, float(radius) * MetresInServerUnit, combat.TargetId()};
  ++generation;
  if (closeSkillsPanel) closeSkillsPanel();
  // Must come before the aim is placed, because placing it writes to hint, which is created here.
  ShowGroundAimBar();
  // Starts at the current target if it can be aimed at. As targetSeen already holds that id, the
  // next frame does not move the ring again.
  if (!AimAtTarget(aim->targetSeen)) PlaceGroundAim(AheadOfPlayer());
  return true;
}

// Returns false and leaves the point alone for a missing actor, the character itself or a door.
// The avatar's position is preferred, as that is where the player sees the actor.
bool GroundAim::AimAtTarget(int id) {
  const WorldEntity* actor = c.client.stores.world.Find(id);
  if (!actor || actor == c.Player() || actor->IsDoor()) return false;
  const SceneObject* avatar = c.actors.Avatar(id);
  PlaceGroundAim(avatar ? avatar->Position() : EnginePosition(actor->position));
  return true;
}

Vec3 GroundAim::AheadOfPlayer() const {
  // Half the range, held between 1.5 and 4 metres: a range of 6 gives 3, 20 gives 4, and 0 gives
  // 1.5. The direction is the camera's, not the character's.
  const float distance = Clamp(aim->range / 2, AimAheadMinimum, AimAheadMaximum);
  return c.LogicalPlayerPosition() + TurnAbout({0, 1, 0}, c.camera.Yaw()) * Vec3(0, 0, distance);
}

void GroundAim::PlaceGroundAim(Vec3 point) {
  point.y = c.world.TryGround(point).value_or(point.y);
  aim->point = point;
  // Makes RefreshGroundAimRange set the colour and text even if the answer is the same, since the
  // bar or the material may be new.
  aim->inRange.reset();
  BuildGroundAimRing();
  RefreshGroundAimRange();
}

bool GroundAim::GroundAimTap(Vec2 screen) {
  if (!aim) return false;
  // If the ray meets nothing, the point stays, but the tap is still used up.
  if (const std::optional<Vec3> point = c.world.TryWorldPoint(c.RayThrough(screen), ControlContext::TapReach))
    PlaceGroundAim(*point);
  return true;
}

// The ring is a thin wall that fades upwards, and a band on the ground that fades inwards.
void GroundAim::BuildGroundAimRing() {
  if (!ring) {
    Shader* shader = c.engine.resources.ShaderAt("Mobile/ZoneWall");
    // Aiming goes on without a ring: ring stays null, and the next placing tries again.
    if (!shader) return LogWarning("Ground aim ring shader is missing");
    material = Material::Create(*shader, "Ground skill aim");
    ring = Owned<SceneObject>(SceneObject::Create("GroundSkillAim"));
    MeshRenderer& renderer = ring->Add<MeshRenderer>();
    renderer.materials = {material};
    renderer.castsShadows = renderer.receivesShadows = false;
  }
  constexpr Vec4 Solid(1), Faded(1, 1, 1, 0);
  std::vector<Vec3> points;
  std::vector<Vec4> colors;
  std::vector<std::uint32_t> triangles;
  // The last step repeats the position of the first to close the circle, which gives 49 steps of 4
  // points, 7.5 degrees apart.
  for (std::uint32_t step = 0; step <= AimSegments; ++step) {
    const Vec3 spoke = TurnAbout({0, 1, 0}, 360.f * float(step) / AimSegments) * Vec3(aim->radius, 0, 0);
    // Each point looks up its own ground height, so the ring follows slopes; where there is none,
    // it keeps the height of the centre.
    const auto onGround = [&](float share) {
      const Vec3 point = aim->point + spoke * share;
      return Vec3(point.x, c.world.TryGround(point).value_or(point.y) + AimGroundLift, point.z);
    };
    const Vec3 outer = onGround(1);
    // The order is wall bottom, wall top, band inside, band outside. The triangles below depend on
    // it, and the outer point appears twice so that wall and band are separate pairs.
    points.insert(points.end(), {outer, outer + Vec3(0, AimWallHeight, 0), onGround(1 - AimBandShare), outer});
    colors.insert(colors.end(), {Solid, Faded, Faded, Solid});
    if (step == 0) continue;
    // Joins each pair to the same pair one step on. Step 1 gives 0, 1, 4 and 4, 1, 5 for the wall,
    // then 2, 3, 6 and 6, 3, 7 for the band.
    for (const std::uint32_t before : {4 * step - 4, 4 * step - 2})
      triangles.insert(triangles.end(), {before, before + 1, before + 4, before + 4, before + 1, before + 5});
  }
  MeshData data{.name = "Ground skill aim"};
  data.Write(Attribute::Position, points);
  data.Write(Attribute::Color, colors);
  data.AddPart(triangles);
  data.FitBounds();
  mesh = Mesh::Create(std::move(data), /*keepData=*/false);
  ring->Find<MeshRenderer>()->mesh = mesh;
  ring->SetActive(true);
}

// A cast beyond the range is sent all the same: the server lets the character come nearer.
void GroundAim::RefreshGroundAimRange() {
  static const PropertyId AimColorProperty("_BaseColor");
  // A range of zero or less counts as unlimited.
  const bool inRange = aim->range <= 0 || Flat(aim->point - c.LogicalPlayerPosition()) <= aim->range;
  // An empty inRange differs from both true and false, so the first call after a placing always
  // goes on; later frames return here unless the answer changes.
  if (std::exchange(aim->inRange, inRange) == inRange) return;
  if (material) material->values.Set(AimColorProperty, inRange ? AimInRangeColor : AimFarColor);
  hint->SetText(inRange ? L::T("Нажмите на землю, чтобы выбрать место")
                        : L::T("Далеко: персонаж сначала подойдёт ближе"));
}

void GroundAim::ShowGroundAimBar() {
  // Built anew for each aim, because the title depends on the skill and Send disables the old cast
  // button.
  if (bar) bar->Remove();
  bar = CombatWorldBar(c.engine, c.document, "ground-aim-bar");
  ToolkitUI::Ignored(bar->Add<ToolkitGlyph>("target"))->AddClass("cw-bar-icon");
  const Ref<Element> copy = ToolkitUI::Ignored(ToolkitUI::Box(bar, "cw-bar-copy"));
  ToolkitUI::Ignored(
      ToolkitUI::Text(copy, skillTitle ? skillTitle(aim->skill) : L::T("Навык по площади"), "cw-bar-title"));
  hint = ToolkitUI::Ignored(ToolkitUI::Text(copy, {}, "cw-bar-hint"));
  ToolkitUI::HudButton(bar, L::T("Отмена"), [this] { EndGroundAim(); },
                       {.name = "ground-aim-cancel", .classes = "cw-bar-button"});
  castButton =
      ToolkitUI::HudButton(bar, L::T("Применить"), [this] { ConfirmGroundAim(); },
                           {.name = "ground-aim-cast", .kind = ButtonKind::Bright, .classes = "cw-bar-button"});
  CloseOnBack(c.document.toolkit, bar, [this] { EndGroundAim(); });
  bar->Show(true);
}

void GroundAim::ConfirmGroundAim() {
  // The sending flag keeps a second press from casting twice.
  if (!aim || aim->sending) return;
  c.Entered() ? Send().Detach() : EndGroundAim();
}

Task<> GroundAim::Send() {
  // Copied before the await, as aim may be emptied or replaced while the command is under way.
  const int sent = generation, skillId = aim->skill.id;
  const WorldPosition place = ToServer(aim->point);
  aim->sending = true;
  castButton->SetEnabled(false);
  c.client.stores.cooldowns.CastRequested(skillId, c.Now());
  const AsyncAction cast = [&] {
    return senders::CastSkillAtGround(*c.client.session, skillId, place, combat.forceAttack, /*shift=*/false);
  };
  try {
    co_await cast();
  } catch (const std::exception& error) {
    LogWarning("Ground skill cast failed: ", error.what());
    combat.Notice(L::T("Не удалось отправить действие"));
  }
  // If cast 3 is still under way when aim 4 begins, the numbers differ and aim 4 stays open. A
  // failed cast closes its own aim too.
  if (generation == sent) EndGroundAim();
}

void GroundAim::EndGroundAim() {
  aim.reset();
  if (ring) ring->SetActive(false);
  if (bar) bar->Show(false);
}

void GroundAim::UpdateGroundAim(bool active) {
  if (!aim) return;
  if (!active || !c.LivingPlayer() || !c.Entered()) {
    // While a cast is being sent, closing is left to Send.
    if (!aim->sending) EndGroundAim();
    return;
  }
  // Only a change of target moves the ring; it does not follow a target that walks. If the new one
  // cannot be aimed at, the point stays.
  if (std::exchange(aim->targetSeen, combat.TargetId()) != combat.TargetId()) AimAtTarget(aim->targetSeen);
  // The character may have moved since the last frame, even if the point has not.
  RefreshGroundAimRange();
  bar->Show(!c.ui.open.inventoryPanel && !c.ui.open.gameWindow);
}

}  // namespace orvessa
