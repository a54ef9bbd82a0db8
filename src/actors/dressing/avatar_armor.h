#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "actors/dressing/avatar_appearance.h"
#include "actors/dressing/avatar_skin_merge.h"
#include "actors/prefetch/appearance_retry.h"
#include "engine/render/renderer.h"
#include "host/models/model_lookup.h"
#include "state/world/character_look.h"
#include "state/world/equipment_appearance.h"

namespace orvessa {

class ArmorFitting;

// A player's armor, hair and face. An outfit is put together unseen and then shown in one step. Parts are named by
// letters: "u", "l", "g" and "b" replace trunk, legs, hands and feet; "c" and "k" are cloaks; "t", "a" and "e" sit on
// the head; "ha" and "hb" are the halves of the hair, and "fa" replaces the face, "f".
class AvatarArmor final : public Component {
 public:
  static constexpr int HeadSlot = 6, ChestSlot = 10, LegSlot = 11;

  explicit AvatarArmor(Clock& clock = Clock::System());
  ~AvatarArmor() override;

  // Without a lookup the built-in catalog is used; DataError when that is broken. Also adds the avatar's
  // AvatarSkinMerge, unless `mergeSkins` was switched off.
  void Initialize(SceneObject& model, std::string sourceProfile, LoadPartTemplate loader,
                  ArmorLookup appearanceLookup = {});
  // Sets the function that tells which looks the content has. Without it every body keeps its own hair and face.
  void ConfigureLooks(std::function<bool(std::string_view modelId)> published) { lookPublished = std::move(published); }
  // Puts on the armor. Does nothing if it is unchanged, unless a retry is due. The body is bare until the new outfit is
  // ready.
  void Observe(const EquipmentAppearance& equipment);
  // Changes hair and face. The old outfit stays until the new one is ready.
  void ObserveLook(CharacterLook value);
  // Cancels running work and restores the body's original state.
  void Retire();

  // True when the shape of the feet may have changed since the avatar was last placed on them.
  bool FeetChanged() const { return feetChanged; }
  void FeetRecalibrated() { feetChanged = false; }
  // The skins of the feet. They may be disabled because they are merged.
  std::vector<SkinnedRenderer*> VisibleFeet() const;

  int ActivePartCount() const { return int(activeParts.size()); }
  // Returns null when no such part is worn.
  SceneObject* ActivePart(std::string_view letter) const;
  bool AppearanceKnown() const { return current.has_value(); }
  bool Loading() const { return loading; }
  bool RetryDue() const { return phase == AvatarAppearancePhase::Failed && retry.Due(clock.Now()); }
  AvatarAppearancePhase Phase() const { return phase; }
  AvatarAppearancePhase FailurePhase() const { return failurePhase; }
  const std::string& Error() const { return error; }
  int ExpectedItems() const { return expectedItems; }
  int VisualOverrides() const { return visualOverrides; }
  int MissingBindings() const { return missingBindings; }

  bool mergeSkins = true;

  void OnDestroy() override { Retire(); }

 private:
  using Letters = std::set<std::string, std::less<>>;
  using Parts = std::map<std::string, Ref<SceneObject>, std::less<>>;
  struct BodySkin {
    std::string letter;
    Ref<SkinnedRenderer> renderer;
    bool enabled;
  };
  // Looks that replace the same parts of the body are shown together or not at all.
  struct LookGroup {
    std::vector<std::string> replaces;
    CharacterLook::PartModels parts;
  };
  using Loads = std::map<std::string, Task<Ref<SceneObject>>, std::less<>>;

  void Abandon();
  void Undress();
  void BeginOutfit();
  Task<> Replace(CancelToken token);
  Task<std::vector<ArmorBinding>> FindBindings(CancelToken token);
  void NoteMissing(int slot, int item);
  Task<> StageArmor(std::vector<ArmorBinding> bindings, CancelToken token);
  void Fit(SceneObject& instance, const ArmorBindingPart& part, const SceneObject& original);
  std::vector<LookGroup> WantedLooks() const;
  Task<> StageLook(CancelToken token);
  void LoadOnce(Loads& loads, const std::string& modelId, CancelToken token);
  SceneObject& Stage(const std::string& letter, Ref<SceneObject> original);
  void Publish();
  void Fail(const std::exception& failure);
  void Release(Parts& parts);
  SkinnedRenderer* BodySkinOf(std::string_view letter) const;
  SkinnedRenderer& SourceSkin(std::string_view letter, std::string_view wantedBy) const;
  ArmorFitting& Fitting();

  Clock& clock;
  Ref<SceneObject> rig;
  std::string profile;
  LoadPartTemplate load;
  ArmorLookup lookup;
  std::function<bool(std::string_view modelId)> lookPublished;
  std::vector<BodySkin> baseline;
  std::unique_ptr<ArmorFitting> fitting;
  Ref<AvatarSkinMerge> merge;

  std::optional<EquipmentAppearance> current;
  CharacterLook look;
  Parts activeParts, staged;
  Letters hide;  // the parts of the body that the staged outfit covers

  CancelSource pending;
  AppearanceRetry retry;
  bool loading = false, feetChanged = false;
  int expectedItems = 0, visualOverrides = 0, missingBindings = 0;
  AvatarAppearancePhase phase{}, failurePhase{};
  std::string error;
};

}  // namespace orvessa
