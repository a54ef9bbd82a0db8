/*
 * Turns equipment and a chosen look into parts attached to a body. Observe and ObserveLook cancel
 * the attempt in progress and start Replace, which finds the bindings, then loads and fits armor,
 * hair and face into `staged`. Publish swaps these for `activeParts` in one step without waiting.
 * Along the way `hide` collects the body skins and hair halves that must not show. Initialize has
 * to come first, because requests are ignored without a rig. A failed attempt is recorded, and a
 * later Observe with the same armor repeats it once the retry is due.
 */
#include "actors/dressing/avatar_armor.h"

#include <algorithm>

#include "actors/dressing/armor_fitting.h"
#include "actors/dressing/armor_skin_binding.h"
#include "actors/dressing/built_in_bindings.h"
#include "actors/dressing/equipment_part_pool.h"
#include "actors/dressing/hair_rules.h"
#include "import/pacing/visual_publication_scheduler.h"
#include "measure/game_performance.h"
#include "models/catalogs/starter_armor.h"
#include "protocol/localization.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

using enum AvatarAppearancePhase;
using Rules = ArmorAppearanceRules;

constexpr std::size_t MostLookFailures = 1024;

// The letter of the nearest node, from `node` up to below `root`, whose name ends in that of a part. Empty: none.
std::string_view PartName(const SceneObject* node, const SceneObject& root) {
  constexpr std::pair<std::string_view, std::string_view> Endings[] = {
      {"_ah", "ha"}, {"_bh", "hb"}, {"_f", "f"}, {"_u", "u"}, {"_l", "l"}, {"_g", "g"}, {"_b", "b"}};
  for (; node && node != &root; node = node->Parent()) {
    const std::string name = ArmorSkinBinding::BoneName(*node);
    for (const auto& [ending, letter] : Endings)
      if (name.ends_with(ending)) return letter;
  }
  return {};
}

bool SameArmor(const EquipmentAppearance& a, const EquipmentAppearance& b) {
  return std::ranges::all_of(
      Rules::Slots, [&](int slot) { return a.Display(slot) == b.Display(slot) && a.Visual(slot) == b.Visual(slot); });
}

// A binding covers a part if it brings a model for it or merely hides it.
bool Covers(const ArmorBinding& binding, std::string_view letter) {
  return std::ranges::find(binding.hide, letter) != binding.hide.end() ||
         std::ranges::find(binding.parts, letter, &ArmorBindingPart::part) != binding.parts.end();
}

// Returns the first part for each letter, unless an earlier binding hides it.
std::vector<ArmorBindingPart> ShownParts(const std::vector<ArmorBinding>& bindings) {
  std::vector<ArmorBindingPart> shown;
  std::set<std::string_view> claimed;
  for (const ArmorBinding& binding : bindings) {
    for (const ArmorBindingPart& part : binding.parts)
      if (claimed.insert(part.part).second) shown.push_back(part);
    // Hidden letters are claimed after the binding's own parts, so a binding may show a part that
    // it also hides. For example, a first binding with part "u" that hides "l" shows "u", and an
    // "l" from a later binding is dropped.
    claimed.insert(binding.hide.begin(), binding.hide.end());
  }
  return shown;
}

}  // namespace

AvatarArmor::AvatarArmor(Clock& clock) : clock(clock) {}

// Defined here because the header only declares ArmorFitting, and destroying the unique_ptr needs
// the complete type.
AvatarArmor::~AvatarArmor() = default;

void AvatarArmor::Initialize(SceneObject& model, std::string sourceProfile, LoadPartTemplate loader,
                             ArmorLookup appearanceLookup) {
  const auto scope = GamePerformance::Measure("Actors.ArmorInitialize");
  rig = model;
  profile = std::move(sourceProfile);
  load = std::move(loader);
  lookup = std::move(appearanceLookup);
  std::vector<SkinnedRenderer*> skins;
  model.Collect(skins, Include::Everything);
  for (SkinnedRenderer* skin : skins) {
    const std::string_view letter = PartName(&skin->Owner(), model);
    // The enabled state is recorded before any outfit touches it; Undress returns to it. Skins
    // without a letter are left out, so outfits do not switch them.
    if (!letter.empty()) baseline.push_back({std::string(letter), skin, skin->IsEnabled()});
  }
  if (mergeSkins) {
    merge = Owner().Find<AvatarSkinMerge>();
    if (!merge) merge = Owner().Add<AvatarSkinMerge>();
  }
  if (!lookup) BuiltInArmor();
}

// ---- Requests

void AvatarArmor::Observe(const EquipmentAppearance& equipment) {
  const auto scope = GamePerformance::Measure("Actors.ArmorObserve");
  if (!rig) return;
  // Changing only the weapon must not undress the body.
  const bool same = current && SameArmor(*current, equipment);
  if (same && !retry.Due(clock.Now())) return;
  if (!same) retry.Reset();
  current = equipment;
  Abandon();
  Undress();
  GamePerformance::Increment("Actors.ArmorChanges");
  BeginOutfit();
}

void AvatarArmor::ObserveLook(CharacterLook value) {
  // The look is stored even when no armor is known yet; the first outfit then picks it up. There
  // is no Undress here, so the worn parts stay until Publish.
  if (std::exchange(look, value) == value || !current || !rig) return;
  retry.Reset();
  Abandon();
  BeginOutfit();
}

void AvatarArmor::Retire() {
  Abandon();
  Undress();
  rig = nullptr;
}

void AvatarArmor::Abandon() {
  // A fresh source takes the old one's place before the cancel, so the next outfit gets a token
  // that is not already cancelled.
  std::exchange(pending, CancelSource()).Cancel();
  loading = false;
  Release(staged);
  hide.clear();
}

void AvatarArmor::Undress() {
  // Must be read before Release empties `activeParts`. The flag accumulates until FeetRecalibrated
  // clears it.
  feetChanged = feetChanged || activeParts.contains("b");
  // The merge is undone first, so that the enabled states written below have the last word.
  if (merge) merge->Restore();
  Release(activeParts);
  for (const BodySkin& skin : baseline)
    if (skin.renderer) skin.renderer->SetEnabled(skin.enabled);
}

void AvatarArmor::Release(Parts& parts) {
  for (const auto& [letter, instance] : std::exchange(parts, {})) {
    // Fitting may have moved joints of the part onto the body. They have to return before the
    // instance goes back to the pool, or its next user would get it without them.
    if (fitting) fitting->RestoreJoints(instance);
    EquipmentPartPool::Release(instance);
  }
}

void AvatarArmor::BeginOutfit() {
  retry.Started();
  error.clear();
  phase = Lookup;
  failurePhase = Unknown;
  missingBindings = 0;
  expectedItems = int(std::ranges::count_if(Rules::Slots, [&](int slot) { return current->Effective(slot) > 0; }));
  visualOverrides = int(std::ranges::count_if(Rules::Slots, [&](int slot) { return current->Visual(slot) > 0; }));
  GamePerformance::Increment("Actors.ArmorExpectedItems", expectedItems);
  GamePerformance::Increment("Actors.ArmorVisualOverrides", visualOverrides);
  if (expectedItems == 0) GamePerformance::Increment("Actors.ArmorEmptyAppearances");
  // The task is detached, so cancelling `pending` is the way to stop it.
  if (lookup || BuiltInArmor()) return Replace(pending.Token()).Detach();
  phase = MissingCatalog;
  GamePerformance::Increment("Actors.ArmorCatalogMissing");
}

// ---- Assembling an outfit. Anything that makes it outdated cancels the token, which is checked after every wait.

Task<> AvatarArmor::Replace(CancelToken token) {
  const std::int64_t started = Nanoseconds();
  loading = true;
  try {
    co_await StageArmor(co_await FindBindings(token), token);
    co_await StageLook(token);
    // The slot stays in scope until Publish is done.
    const auto slot = co_await VisualPublicationScheduler::WaitAsync(token);
    token.ThrowIfCancelled();
    Publish();
    if (expectedItems > 0) AppearancePublicationLatency::Record(AppearancePublicationLatency::Of::Armor, started);
  } catch (const std::exception& failure) {
    // After a cancellation nothing is cleaned up here: Abandon has already released the staged
    // parts, and `staged` and `phase` may by now belong to a newer attempt.
    if (!token.IsCancelled()) Fail(failure);
  }
}

Task<std::vector<ArmorBinding>> AvatarArmor::FindBindings(CancelToken token) {
  std::vector<ArmorBinding> bindings;
  bool legsOwned = false;
  for (const int slot : Rules::Slots) {
    const int item = current->Effective(slot);
    // Leg armor is skipped, and not counted as missing, when the chest piece covers the legs. This
    // relies on the chest slot coming before the leg slot in Rules::Slots.
    if (item < 1 || (slot == LegSlot && legsOwned)) continue;
    std::optional<ArmorBinding> binding;
    if (lookup) {
      binding = co_await lookup(profile, slot, item, token);
      token.ThrowIfCancelled();
    } else if (const auto found = BuiltInArmor()->find({profile, slot, item}); found != BuiltInArmor()->end()) {
      binding = found->second;
    }
    // Starter armor is only a fallback for items that the lookup or the catalog does not know.
    if (const ArmorBinding* starter = binding ? nullptr : StarterArmor::Find(profile, slot, item)) binding = *starter;
    if (!binding) {
      NoteMissing(slot, item);
      continue;
    }
    if (slot == ChestSlot) legsOwned = Covers(*binding, "l");
    bindings.push_back(std::move(*binding));
  }
  // Without a leg item the profile's starter trousers are worn, if it has any. They do not count
  // in `expectedItems`, so the phase can end as Empty with trousers on. A leg item that merely
  // lacks a binding does not lead here.
  if (!legsOwned && current->Effective(LegSlot) < 1)
    if (const ArmorBinding* trousers = StarterArmor::Find(profile, LegSlot, 0)) bindings.push_back(*trousers);
  co_return bindings;
}

void AvatarArmor::NoteMissing(int slot, int item) {
  // Most helmets have no visible model.
  if (slot == HeadSlot) return GamePerformance::Increment("Actors.ArmorHeadWithoutVisual");
  // A missing binding does not stop the outfit: the other parts are still shown, and Publish
  // reports MissingBinding. `error` keeps only the last one noted.
  ++missingBindings;
  GamePerformance::Increment("Actors.ArmorBindingMissing");
  error = Concat(L::T("Внешний вид брони отсутствует: "), item, " / ", profile, L::T(" / слот "), slot);
}

void AvatarArmor::LoadOnce(Loads& loads, const std::string& modelId, CancelToken token) {
  // Parts may share a model; they then await the same task.
  if (loads.contains(modelId)) return;
  // Nobody awaits the load when an earlier one has failed.
  loads.emplace(modelId, load(modelId, token)).first->second.Ignore();
}

Task<> AvatarArmor::StageArmor(std::vector<ArmorBinding> bindings, CancelToken token) {
  token.ThrowIfCancelled();
  for (const ArmorBinding& binding : bindings) {
    for (const std::string& letter : binding.hide)
      if (letter != "h") hide.insert(letter);
    for (const std::string& half : HideHair(binding)) hide.insert(half);
  }
  const std::vector<ArmorBindingPart> parts = ShownParts(bindings);
  Loads loads;
  // The loads are started before the first one is awaited, so models can load side by side
  // although parts are attached in order.
  for (const ArmorBindingPart& part : parts) LoadOnce(loads, part.job, token);

  for (const ArmorBindingPart& part : parts) {
    phase = Bind;
    // Called only for its check: a body without the needed skin fails before the wait for the
    // model. Accessories need the trunk, "u". `phase` is set ahead of each step because Fail uses
    // it to tell what went wrong.
    SourceSkin(Rules::BodyPart(part.part) ? part.part : "u", part.part);
    GamePerformance::Increment("Actors.ArmorLoadRequests");
    phase = ModelLoad;
    const Ref<SceneObject> original = co_await loads.at(part.job);
    token.ThrowIfCancelled();
    phase = Bind;
    const auto slot = co_await VisualPublicationScheduler::WaitAsync(token);
    token.ThrowIfCancelled();
    const auto scope = GamePerformance::Measure("Actors.ArmorAttach");
    SceneObject& instance = Stage(part.part, original);
    Fit(instance, part, *original);
    GamePerformance::Increment("Actors.ArmorPartsAttached");
  }
}

SceneObject& AvatarArmor::Stage(const std::string& letter, Ref<SceneObject> original) {
  SceneObject& instance = EquipmentPartPool::Rent(original, *rig);
  // Registered before fitting, so that Abandon returns the instance to the pool if the fitting
  // throws.
  staged[letter] = instance;
  instance.SetLayer(rig->Layer(), true);
  return instance;
}

void AvatarArmor::Fit(SceneObject& instance, const ArmorBindingPart& part, const SceneObject& original) {
  std::vector<SkinnedRenderer*> skins;
  instance.Collect(skins, Include::Everything);
  if (Rules::BodyPart(part.part)) {
    if (skins.empty()) throw DataError("Armor has no weighted source geometry");
    // A part may consist of several skins; each is bound to the one body skin with the part's
    // letter.
    for (SkinnedRenderer* skin : skins) ArmorSkinBinding::Bind(*skin, SourceSkin(part.part, part.part), profile);
    return SilenceClips(instance);
  }
  // Accessories may be rigid, so a plain mesh is enough. Whatever is not a cloak is then fitted as
  // head gear.
  if (skins.empty() && !instance.FindBelow<MeshRenderer>(Include::Everything))
    throw DataError("Accessory has no source geometry");
  if (part.part == "c" || part.part == "k") return Fitting().FitCloak(instance);
  Fitting().FitHeadGear(instance, part.part, part.mesh, original.Local());
}

std::vector<AvatarArmor::LookGroup> AvatarArmor::WantedLooks() const {
  std::vector<LookGroup> groups;
  if (!lookPublished) return groups;
  CharacterLook::PartModels hair;
  look.HairModels(profile, hair);
  std::erase_if(hair, [&](const auto& half) { return !lookPublished(half.second); });
  if (!hair.empty()) {
    // Runs after the check for emptiness on purpose of the group's meaning: if only one half is
    // published and the armor hides it, the group has no parts left but still replaces both halves
    // of the body's own hair.
    std::erase_if(hair, [&](const auto& half) { return hide.contains(half.first); });
    groups.push_back({{FrontHair, BackHair}, hair});
  }
  if (const auto face = look.FaceModel(profile); face && lookPublished(*face))
    groups.push_back({{"f"}, {{"fa", *face}}});
  return groups;
}

Task<> AvatarArmor::StageLook(CancelToken token) {
  token.ThrowIfCancelled();
  const std::vector<LookGroup> groups = WantedLooks();
  if (groups.empty()) co_return;
  const std::int64_t started = Nanoseconds();
  // Creates the fitting early, outside the try below, so a body without a trunk skin fails the
  // whole outfit before any look is loaded.
  Fitting();
  Loads loads;
  for (const LookGroup& group : groups)
    for (const auto& [letter, modelId] : group.parts) LoadOnce(loads, modelId, token);

  for (const LookGroup& group : groups) {
    std::vector<Ref<SceneObject>> originals;
    try {
      // The whole group is awaited before any of it is staged, so a failed load cannot leave half
      // of the hair on the body.
      for (const auto& [letter, modelId] : group.parts) originals.push_back(co_await loads.at(modelId));
    } catch (const CancelledError&) {
      throw;
    } catch (const std::exception& failure) {
      // On failure the body keeps its own hair or face.
      token.ThrowIfCancelled();
      // Logged once per profile and look, since the same failure would return with each new
      // outfit.
      if (FirstTimeSaid("look", Concat(profile, ':', look.ToString()), MostLookFailures))
        LogWarning("OVLook · ", profile, ' ', look.ToString(), " · ", failure.what());
      continue;
    }
    const auto slot = co_await VisualPublicationScheduler::WaitAsync(token);
    token.ThrowIfCancelled();
    const auto scope = GamePerformance::Measure("Actors.LookAttach");
    for (std::size_t at = 0; at < originals.size(); ++at)
      Fitting().FitLook(Stage(group.parts[at].first, originals[at]));
    // Reached only when the group was staged. A group that failed hides nothing. The face needs
    // this entry because its part is "fa" while the body's skin is "f".
    hide.insert(group.replaces.begin(), group.replaces.end());
    GamePerformance::Increment("Actors.LookPartsAttached", std::ssize(originals));
  }
  LogInfo("OVLookTiming profile=", profile, " look=", look.ToString(),
          " staged_ms=", PerformanceWallUs(started) / 1000);
}

void AvatarArmor::Publish() {
  const auto scope = GamePerformance::Measure("Actors.ArmorPublish");
  // After a change of look the old parts are still worn. Undressing also brings back skins that
  // the old outfit hid and the new one does not.
  Undress();
  // Undress noted boots that were taken off; this notes boots that are put on.
  feetChanged = feetChanged || staged.contains("b");
  for (const BodySkin& skin : baseline)
    if (staged.contains(skin.letter) || hide.contains(skin.letter)) skin.renderer->SetEnabled(false);
  activeParts = std::exchange(staged, {});
  for (const auto& [letter, instance] : activeParts) instance->SetActive(true);
  // Comes last, when body skins and parts have their final visibility.
  if (merge && mergeSkins) merge->Apply(*rig);
  loading = false;
  // With three expected items of which one has no binding, the other two are shown and the phase
  // is MissingBinding.
  phase = expectedItems == 0 ? Empty : missingBindings > 0 ? MissingBinding : Ready;
  GamePerformance::Increment("Actors.ArmorPublished");
}

void AvatarArmor::Fail(const std::exception& failure) {
  // Drops the staged parts only. After Observe the body is left bare; after ObserveLook it keeps
  // the old outfit.
  Abandon();
  retry.Failed(failure, clock.Now());
  // Saves the phase that failed while replacing it, and the counter below is chosen by it.
  // Anything other than ModelLoad and Bind counts as a lookup failure.
  failurePhase = std::exchange(phase, Failed);
  GamePerformance::Increment(failurePhase == ModelLoad ? "Actors.ArmorModelLoadFailed"
                             : failurePhase == Bind    ? "Actors.ArmorBindFailed"
                                                       : "Actors.ArmorLookupFailed");
  error = failure.what();
  LogWarning("OVArmor · ", error);
}

// ---- The body

SkinnedRenderer* AvatarArmor::BodySkinOf(std::string_view letter) const {
  const auto found = std::ranges::find(baseline, letter, &BodySkin::letter);
  return found == baseline.end() ? nullptr : found->renderer.Get();
}

SkinnedRenderer& AvatarArmor::SourceSkin(std::string_view letter, std::string_view wantedBy) const {
  if (SkinnedRenderer* skin = BodySkinOf(letter)) return *skin;
  throw DataError(Concat("Animated body part absent: ", wantedBy));
}

ArmorFitting& AvatarArmor::Fitting() {
  // Created on first use and then kept, because it remembers the moved joints that Release has to
  // restore.
  if (!fitting) fitting = std::make_unique<ArmorFitting>(*rig, SourceSkin("u", "u"), profile);
  return *fitting;
}

SceneObject* AvatarArmor::ActivePart(std::string_view letter) const {
  const auto found = activeParts.find(letter);
  return found == activeParts.end() ? nullptr : found->second.Get();
}

std::vector<SkinnedRenderer*> AvatarArmor::VisibleFeet() const {
  std::vector<SkinnedRenderer*> feet;
  if (const SceneObject* boots = ActivePart("b")) {
    boots->Collect(feet, Include::ActiveOnly);
    return feet;
  }
  for (const BodySkin& skin : baseline) {
    if (skin.letter != "b" || !skin.renderer) continue;
    // A merged skin is disabled although its shape is still on view, so it counts as visible.
    if (skin.renderer->IsEnabled() || (merge && merge->Hides(*skin.renderer))) feet.push_back(skin.renderer.Get());
  }
  return feet;
}

}  // namespace orvessa
