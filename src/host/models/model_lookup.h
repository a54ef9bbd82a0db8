#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "host/host_state.h"
#include "models/catalogs/armor_binding.h"
#include "models/catalogs/weapon_visual_binding.h"

namespace orvessa {

struct WorldNPCBinding;

using WeaponLookup = std::function<std::optional<ExternalWeaponBinding>(int item)>;
using ArmorLookup =
    std::function<Task<std::optional<ArmorBinding>>(std::string profile, int slot, int item, CancelToken)>;

// Finds the model of an NPC, a weapon or a piece of armor, in delivered or packaged catalogs.
class ModelLookup final : public MainTasks {
 public:
  explicit ModelLookup(const HostState& host) : host(host) {}
  ~ModelLookup() { StopTasks(); }

  // Null for packaged content.
  const std::shared_ptr<ExternalModelContent>& ExternalModels() const { return host.content.externalModels; }
  bool HasNetworkModel(const std::string& job) const;

  // Returns a function that uses the current catalog. Empty for packaged content; InvalidOperationError while a
  // delivered catalog is not bound yet.
  WeaponLookup WeaponBindingLookup() const;
  // Empty without an armor catalog. It must not outlive the host.
  ArmorLookup ArmorBindingLookup() const;

  // Returns nothing for an NPC without an appearance.
  std::optional<std::string> NetworkNPCModel(int templateId) const;
  // Returns null without a binding. Valid until the content is replaced.
  const WorldNPCBinding* NetworkNPCAppearance(int templateId) const;

  // Returns "HASH/SEQUENCE" of the release in use, as a key for data derived from it. Empty for packaged content.
  const std::string& ActiveGameContentIdentity() const;

  // ---- Prebuilt templates in bundles
  bool HasMobileVisuals() const { return host.content.mobileVisuals != nullptr; }
  bool HasMobileCrowd() const { return HasMobileVisuals() && host.content.mobileCrowdReady; }
  bool HasMobileVisual(const std::string& id, int lod = 0) const;
  void TrimMobileResources() const;
  // Returns the bodies to load before the world opens, sorted. A body that comes with clothes replaces its plain form.
  std::vector<std::string> MobileStartupBodies() const;

 private:
  Task<std::optional<ArmorBinding>> ResolveExternalArmor(std::string profile, int slot, int item, CancelToken token);
  Task<std::optional<ArmorBinding>> ResolveArmorBinding(std::string profile, int slot, int item, CancelToken token);

  const HostState& host;
  mutable std::weak_ptr<const GameReleaseSnapshot> identitySnapshot;
  mutable std::string identityText;
};

}  // namespace orvessa
