/*
 * Decides each frame which actors get a name over their heads, where it stands and how it is
 * drawn. UpdateNameplates gathers and ranks candidates, retires plates that are no longer wanted,
 * collects the bodies that can cover a name, then places every plate and makes at most one
 * line-of-sight check. Place hides covered names; Draw sends a plain face to the shared mesh and
 * anything richer to a pooled view. A sight verdict counts from the next frame's Place on, and is
 * remembered for a while after its plate is retired.
 */
#include "hud/nameplates/nameplates.h"

#include <chrono>

#include "actors/dressing/avatar_equipment.h"
#include "actors/presence/npc_logical_anchor.h"
#include "engine/render/camera.h"
#include "measure/game_performance.h"
#include "protocol/localization.h"
#include "settings/graphics/game_graphics_settings.h"
#include "state/combat/combat_store.h"
#include "state/messages/overhead_chat.h"
#include "state/party/party_store.h"
#include "state/world/nameplate_colors.h"
#include "windows/game_windows.h"
#include "world/camera/avatar_camera_focus.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

constexpr float ScreenMargin = 40, FeetMargin = 80;  // pixels
constexpr float NameplateInstantRange = 2.5f, ClearanceShare = 0.08f, SmallestBody = 0.05f, BodyOverFocus = 1.1f;
constexpr float PostureRate = 8, PostureSettled = 0.002f;
constexpr double TextSeconds = 0.2, NameplateSightInterval = 0.4, NameplateSightMemorySeconds = 3;
constexpr double ShortestSightPause = 0.05, SightPausePerCost = 60;
constexpr std::size_t MaximumSightMemory = 256;

// Rounding to 200 steps keeps the face equal between frames until the bar moves visibly, so the
// mesh is not rebuilt for nothing: 0.5012 becomes 0.5.
float InSteps(float fraction) {
  return RoundEven(Clamp(fraction, 0, 1) * NameplateFace::FillSteps) / NameplateFace::FillSteps;
}

}  // namespace

void Nameplates::UpdateNameplates(bool inWorld) {
  const auto scope = GamePerformance::Measure("UI.Nameplates");
  const auto& combat = c.client.stores.combat;
  if (!combat || stay != combat->Identity() || language != L::Revision()) ResetNameplates();
  const OpenInterface& open = c.ui.open;
  if (!inWorld || !combat || !c.Player() || open.inventoryPanel || open.gameWindow || open.worldActions) {
    // The layer is hidden with its plates kept, so closing a window brings them back without
    // building them again.
    if (layer) (*layer)->Show(false);
    return;
  }
  if (!layer) BuildLayer();
  (*layer)->Show(true);
  // `now` stands still while the layer is hidden, so the first frame afterwards gets the whole
  // pause as `elapsed`, and a changed posture settles at once.
  elapsed = c.Now() - now;
  now += elapsed;

  CollectCandidates();
  // Must follow the collecting and precede the occluders. Every plate that stays belongs to a
  // candidate found in the world in this frame, which is why later steps use the result of Find
  // without a test.
  RetireUnwanted();
  CollectNameplateOccluders();
  meshEnabled = NameplateMeshRenderer::Enabled();
  mesh->Begin();
  int created = 0;
  for (const NameplateCandidate& candidate : candidates) {
    Plate* plate = Find(candidate.id);
    // Counts only candidates without a plate. As they are sorted, the most important ones are
    // served first and the rest wait for later frames.
    if (!plate && created++ < NewPlatesPerFrame) plate = &CreateNameplate(candidate);
    if (plate) Place(*plate, *c.World().Find(candidate.id));
  }
  mesh->End();
  // Runs after placing because it needs the anchors and `inFrustum` of this frame.
  UpdateNameplateVisibility();
  GamePerformance::Counter("UI.NameplateViews", std::ssize(plates));
  GamePerformance::Counter("UI.NameplateMeshQuads", mesh->Quads());
}

void Nameplates::BuildLayer() {
  stay = c.Stores().combat->Identity();
  language = L::Revision();
  const HudElement& made = layer.emplace(ToolkitUI::Ignored(ToolkitUI::Box(c.document.root, "world-nameplates")));
  made->SetName("world-nameplates");
  made->AddSheet(c.engine.panels.LoadSheet("MobileInterface/Nameplates"));
  // First among the children of the root, so that the rest of the interface lies over the names.
  made->MoveTo(0);
  mesh = made->Add<NameplateMeshRenderer>();
}

const NameplateFace* Nameplates::ShownFace(int id) const {
  const auto plate = std::ranges::find(plates, id, &Plate::id);
  // A plate exists only while the layer does, so the layer can be used here. Its visibility is
  // tested as well because hiding it leaves `shown` as it was.
  return plate != plates.end() && plate->shown && (*layer)->IsVisible() ? &plate->face : nullptr;
}

std::string Nameplates::NameplateMeshStats() const {
  const auto ofElements = [](const Plate& plate) { return plate.view && plate.view->IsVisible(); };
  return Concat("mode=", meshEnabled ? "mesh" : "toolkit", " views=", plates.size(),
                " toolkitShown=", std::ranges::count_if(plates, ofElements), " meshPlates=", mesh ? mesh->Plates() : 0,
                " quads=", mesh ? mesh->Quads() : 0);
}

void Nameplates::ResetNameplates() {
  if (!layer) return;
  layer.reset();
  stay.reset();
  plates.clear();
  pool.clear();
  sightMemory.clear();
}

void Nameplates::CollectCandidates() {
  const auto scope = GamePerformance::Measure("UI.NameplateCandidates");
  candidates.clear();
  const Vec3 position = c.LogicalPlayerPosition();
  const int hidden = hooks.spectating && hooks.spectating() ? c.World().PlayerId() : 0;
  for (const auto& [id, shown] : c.actors.visible) {
    if (candidates.size() == MaximumCandidates) break;
    if (id != hidden) Consider(id, shown, position);
  }
  GamePerformance::Counter("UI.NameplateCandidates", std::ssize(candidates));
  std::ranges::sort(candidates, std::less());
  // Sorted by priority, then distance, then id, so the cut drops the least important and farthest.
  if (candidates.size() > MaximumNameplates) candidates.resize(MaximumNameplates);
}

void Nameplates::Consider(int id, const ShownActor& shown, Vec3 playerPosition) {
  const WorldEntity* actor = c.World().Find(id);
  if (!actor || actor->door || !c.IsShown(id)) return;
  const float distance = glm::distance(shown.position, playerPosition);
  // The target keeps its name beyond the distance from the settings.
  if (distance > GameGraphicsSettings::NameplateDistance() && id != c.combat.TargetId()) return;
  // Tests the avatar's position, not the name's, so the vertical margin is wider: the feet may be
  // below the screen while the head is in view.
  if (!OnScreen(c.camera.View().ToScreen(shown.avatar->Position()), FeetMargin)) return;
  candidates.push_back({PriorityOf(*actor), distance * distance, id});
}

NameplatePriority Nameplates::PriorityOf(const WorldEntity& actor) const {
  const int id = actor.objectId;
  // The first match wins, so the tests go from the highest rank down: a party member who is the
  // target ranks as Target.
  if (id == c.World().PlayerId()) return NameplatePriority::Own;
  if (id == c.combat.TargetId()) return NameplatePriority::Target;
  if (c.client.stores.party.Members()->Find(id)) return NameplatePriority::Party;
  if (actor.HasStoreSign() || VoiceAudible(id) || c.client.stores.overheadChat.TryGet(id, now))
    return NameplatePriority::Speaking;
  return NameplatePriority::Other;
}

bool Nameplates::OnScreen(Vec3 projected, float verticalMargin) const {
  const Camera& camera = c.camera.View();
  const Vec2 size = camera.PixelSize();
  // The depth test is needed because a point behind the camera can still be projected to a place
  // on the screen.
  return projected.z > camera.nearPlane && projected.x >= -ScreenMargin && projected.x <= size.x + ScreenMargin &&
         projected.y >= -verticalMargin && projected.y <= size.y + verticalMargin;
}

Nameplates::Plate* Nameplates::Find(int id) {
  const auto found = std::ranges::find(plates, id, &Plate::id);
  return found == plates.end() ? nullptr : &*found;
}

void Nameplates::RetireUnwanted() {
  const std::size_t retired = std::erase_if(plates, [this](const Plate& plate) {
    const bool wanted = std::ranges::find(candidates, plate.id, &NameplateCandidate::id) != candidates.end();
    // A plate whose actor has got another avatar is retired too, as its focus was taken from the
    // old one. The actor is still a candidate and can get a new plate in the same frame, with the
    // remembered sight.
    if (wanted && plate.avatar.Get() == c.actors.Avatar(plate.id)) return false;
    if (plate.sightChecked) RememberNameplateSight(plate);
    if (!plate.view) return true;
    plate.view->Show(false);
    plate.view->SetName("");
    pool.push_back(plate.view);
    return true;
  });
  GamePerformance::Increment("UI.NameplatesRetired", std::int64_t(retired));
}

Nameplates::Plate& Nameplates::CreateNameplate(const NameplateCandidate& candidate) {
  const auto scope = GamePerformance::Measure("UI.NameplateBind");
  const ShownActor& shown = *c.actors.Find(candidate.id);
  Plate& plate = plates.emplace_back(Plate{candidate.id, shown.avatar.Get()});
  if (!shown.IsLogicalAnchor()) {
    using Measure = AvatarCameraFocus::Measure;
    plate.focus = &AvatarCameraFocus::Of(*shown.avatar.Get());
    plate.focus->Calibrate(shown.body.Get(),
                           c.World().Find(plate.id)->isNpc ? Measure::IdlePoseToo : Measure::RestPose);
    // The gap above the head grows with the body: a focus 1.5 m above the feet gives 0.12 m.
    plate.clearance = ClearanceShare * std::max(0.f, plate.focus->Position().y - shown.avatar->Position().y);
  }

  const auto known = sightMemory.find(plate.id);
  plate.sightChecked = known != sightMemory.end() && now - known->second.time < NameplateSightMemorySeconds;
  // With no recent verdict, only an actor within 2.5 m is shown at once; the distance is squared,
  // so it is compared with 6.25. Others stay hidden until their first check.
  plate.sightVisible =
      plate.sightChecked ? known->second.visible : candidate.distance <= NameplateInstantRange * NameplateInstantRange;
  if (plate.sightChecked) plate.nextSight = known->second.time + NameplateSightInterval;
  return plate;
}

void Nameplates::CollectNameplateOccluders() {
  occluders.clear();
  for (const Plate& plate : plates) {
    if (!plate.focus || c.World().Find(plate.id)->dead) continue;
    const Vec3 foot = plate.avatar->Position();
    // Uses the posture drop of the last frame, since Place runs later. A focus 1.5 m above the
    // feet makes a rod of 1.65 m, while the dead and plates without a focus cover nobody.
    const float height = plate.focus->Position().y - plate.postureDrop - foot.y;
    if (height >= SmallestBody) occluders.push_back({plate.id, foot, BodyOverFocus * height});
  }
}

void Nameplates::Place(Plate& plate, const WorldEntity& actor) {
  if (plate.focus) {
    const bool seated = (actor.sitting || actor.Mounted()) && !actor.dead;
    const float drop = seated ? plate.focus->TryLiveHeadDrop().value_or(0) : 0;
    // Closes the gap exponentially, so the pace does not depend on the frame rate. For a new drop
    // of 0.5 m, 0.225 m is left after 0.1 s; under 2 mm it jumps to the end.
    const float left = (drop - plate.postureDrop) * std::exp(-PostureRate * float(elapsed));
    plate.postureDrop = std::abs(left) < PostureSettled ? drop : drop - left;
    plate.anchor = plate.focus->Position() + Vec3(0, plate.clearance - plate.postureDrop, 0);
  } else {
    plate.anchor = c.actors.Find(plate.id)->view.anchor->NamePosition();
  }

  const Camera& camera = c.camera.View();
  const Vec3 projected = camera.ToScreen(plate.anchor);
  // Kept apart from `shown`: a plate hidden by its last sight verdict must still be eligible for
  // the next check, or it could not reappear.
  plate.inFrustum = OnScreen(projected, ScreenMargin);
  plate.shown = plate.inFrustum && plate.sightVisible &&
                !NameplateBehindActor(occluders, camera.Owner().Position(), plate.anchor, plate.id);
  // Skipping the mesh is enough to hide a plain name, because End drops what was not drawn in this
  // frame.
  if (!plate.shown) return plate.view ? plate.view->Show(false) : void();
  RefreshFace(plate, actor);
  Draw(plate, actor, c.document.panel->FromScreen(Vec2(projected)));
}

void Nameplates::RefreshFace(Plate& plate, const WorldEntity& actor) {
  NameplateFace& face = plate.face;
  const bool own = plate.id == c.World().PlayerId();
  const bool member = own || c.Stores().party.Members()->Contains(plate.id);
  // The player and members of his party get no marker, even as the target.
  face.marker = member || plate.id != c.combat.TargetId() ? TargetMarker::None
                : c.combat.Engaged(plate.id)              ? TargetMarker::Attacking
                                                          : TargetMarker::Selected;
  if (now >= plate.nextText) RefreshTexts(plate, actor);

  // Cleared on every refresh, so a bar vanishes when its action ends. Progress is shown for the
  // player and his party, breath for the player alone.
  face.progress = face.breath = std::nullopt;
  if (!member || !actor.combatVisuals || actor.dead) return;
  const Ref<AvatarEquipment>& hands = c.actors.Find(plate.id)->view.equipment;
  if (const auto action = actor.combatVisuals->TryProgress(now, hands && hands->Family() == "Bow")) {
    face.progress = InSteps(action->fraction);
    face.progressKind = action->kind;
  }
  if (const auto breath = own ? actor.combatVisuals->TryBreath(now) : std::nullopt) face.breath = InSteps(*breath);
}

void Nameplates::RefreshTexts(Plate& plate, const WorldEntity& actor) {
  using Colors = NameplateColors;
  NameplateFace& face = plate.face;
  plate.nextText = now + TextSeconds;
  if (const bool hidden = actor.isNpc && actor.npcNameHidden; hidden || !actor.name.empty()) {
    face.name = hidden ? std::string_view() : actor.name;
    // Forgets the key, so that an actor whose own name becomes empty later is looked up again. A
    // lookup is repeated when the key changes or while it has yielded no name.
    plate.lookedUpAt.reset();
  } else if (const std::int64_t key = lookups.Key(); plate.lookedUpAt != key || face.name.empty()) {
    plate.lookedUpAt = key;
    lookups.Begin();
    face.name = c.NameOf(actor);
    lookups.End();
  }
  face.title = actor.isNpc ? std::string_view() : actor.title;
  face.nameColor = NameplateFace::ColorOf(Colors::ActorName(actor, now));
  face.titleColor = NameplateFace::ColorOf(Colors::Resolve(actor.titleColorBgr, actor.titleColorKnown));
  const bool wearsCrests = !actor.isNpc && (actor.clanCrestId > 0 || actor.allyCrestId > 0) && hooks.crests;
  plate.crests = wearsCrests ? hooks.crests(actor) : NameplateCrests{};
}

// Draws the plate in the mesh if it has nothing but a face.
void Nameplates::Draw(Plate& plate, const WorldEntity& actor, Vec2 point) {
  const std::string* line = c.Stores().overheadChat.TryGet(plate.id, now);
  const bool audible = VoiceAudible(plate.id);
  if (meshEnabled && plate.focus && !line && !audible && !actor.HasStoreSign() && !plate.crests.Any()) {
    // The view stays with the plate, hidden, and serves again when the actor speaks or opens a
    // store.
    if (plate.view) plate.view->Show(false);
    return mesh->Draw(plate.id, plate.face, point);
  }
  if (!plate.view) {
    GamePerformance::Increment(pool.empty() ? "UI.NameplatesCreated" : "UI.NameplatesReused");
    if (pool.empty()) pool.push_back((*layer)->Add<NameplateView>(std::bind_front(&Nameplates::Tapped, this)));
    plate.view = pool.back();
    pool.pop_back();
    plate.view->Bind(plate.id, /*tappable=*/!plate.focus);
  }
  NameplateView& view = *plate.view.Get();
  view.Show(true);
  view.Place(point);
  view.SetFace(plate.face);
  view.SetCrests(plate.crests);
  view.SetVoice(audible);
  view.SetSpeech(line);
  view.SetStoreSign(actor);
}

// Picks the next plate for a line-of-sight check: the target, then plates never checked, then all in turn. A plate with
// an unfinished check waits for its turn.
Nameplates::Plate* Nameplates::NextToLookAt() {
  const auto due = [this](const Plate& plate) { return plate.inFrustum && plate.nextSight <= now; };
  // Leaves out checks already begun, so one that needs many steps cannot hold up the target and
  // the plates not yet checked.
  const auto urgent = [&](const Plate& plate) { return due(plate) && !plate.sight.started; };
  if (Plate* target = Find(c.combat.TargetId()); target && urgent(*target)) return target;
  for (Plate& plate : plates) {
    if (!plate.sightChecked && urgent(plate)) return &plate;
  }
  // One round at most. The cursor goes on from frame to frame, so all plates get their turn: at 7
  // with five plates it picks index 2.
  for (std::size_t tried = 0; tried < plates.size(); ++tried) {
    Plate& plate = plates[sightCursor++ % plates.size()];
    if (due(plate)) return &plate;
  }
  return nullptr;
}

// At most one line-of-sight check per frame; the more time it took, the longer the pause.
void Nameplates::UpdateNameplateVisibility() {
  Plate* plate = now < nextSight ? nullptr : NextToLookAt();
  GamePerformance::Counter("UI.NameplateSightQueries", plate ? 1 : 0);
  if (!plate) return;
  const auto scope = GamePerformance::Measure("UI.NameplateVisibility");
  const auto batch = CameraObstruction::BeginSightBatch();
  const Camera& camera = c.camera.View();
  Vec3 from = camera.Owner().Position();
  const float distance = glm::distance(from, plate->anchor);
  // Starts the line at the near plane's distance, so that things too close to be drawn do not
  // block it: with a plane at 0.3 m and a name 6 m away, it skips 5 % of the way. A nearer name is
  // left alone, or the start would pass it.
  if (distance > camera.nearPlane) from += (plate->anchor - from) * (camera.nearPlane / distance);

  const auto began = std::chrono::steady_clock::now();
  // The doors are asked first, and one that blocks saves the line-of-sight check.
  const WorldLineOfSight verdict = hooks.closedDoorBlocks && hooks.closedDoorBlocks(from, plate->anchor, plate->id)
                                       ? WorldLineOfSight::Blocked
                                       : CameraObstruction::LineOfSight(from, plate->anchor, plate->sight);
  const std::chrono::duration<double> cost = std::chrono::steady_clock::now() - began;
  // A check of 2 ms is followed by a pause of 0.12 s, one of 0.5 ms by the minimum of 0.05 s. An
  // unfinished check pauses the next one too.
  nextSight = now + std::max(ShortestSightPause, SightPausePerCost * cost.count());
  // The plate keeps its last visibility and its begun check, and remains due.
  if (verdict == WorldLineOfSight::Pending) return;

  plate->sight.Reset();
  plate->sightChecked = true;
  plate->sightVisible = verdict != WorldLineOfSight::Blocked;
  plate->nextSight = now + NameplateSightInterval;
}

void Nameplates::RememberNameplateSight(const Plate& plate) {
  if (sightMemory.size() >= MaximumSightMemory) {
    // Outdated entries go first. If the memory is still full it is emptied, which costs no more
    // than new checks for actors that return.
    std::erase_if(sightMemory,
                  [this](const auto& entry) { return now - entry.second.time >= NameplateSightMemorySeconds; });
    if (sightMemory.size() >= MaximumSightMemory) sightMemory.clear();
  }
  sightMemory[plate.id] = {plate.sightVisible, now};
}

void Nameplates::Tapped(int id, bool onSign) {
  const WorldEntity* actor = c.World().Find(id);
  // The actor may have lost his plate or closed his store since the view was last written, so both
  // are tested again.
  if (!actor || !Find(id) || c.Halted() || c.ui.open.CoversWorld() || (onSign && !actor->HasStoreSign())) return;
  if (actor != c.Player()) return c.LivingPlayer() ? c.combat.Select(id) : void();
  // A tap on the player's own plate opens his workshop or store window, if there is one, instead
  // of selecting him.
  const GameWindowKind kind = actor->HasWorkshop() ? GameWindowKind::Recipes : GameWindowKind::PrivateStores;
  if (c.windows.Has(kind)) c.windows.Open(kind);
}

}  // namespace orvessa
