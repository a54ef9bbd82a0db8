/*
 * Answers which model belongs to an NPC, an item or a piece of armor, and whether it can be
 * loaded, from the content that is bound at the time. Delivered catalogs take precedence over
 * packaged ones, and starter armor fills in where a catalog has no binding. Weapon and armor
 * lookups are handed out as functions, while the other queries answer directly. The only state of
 * its own is the cached identity of the release.
 */
#include "host/models/model_lookup.h"

#include "content/release/game_release_snapshot.h"
#include "models/bundles/mobile_bundle_resources.h"
#include "models/catalogs/external_model_content.h"
#include "models/catalogs/local_armor_catalog.h"
#include "models/catalogs/local_model_catalog.h"
#include "models/catalogs/starter_armor.h"
#include "models/catalogs/world_npc_catalog.h"
#include "protocol/localization.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

template <class T>
std::optional<T> CopyOf(const T* found) {
  return found ? std::optional(*found) : std::nullopt;
}

}  // namespace

bool ModelLookup::HasNetworkModel(const std::string& job) const {
  const BoundContent& content = host.content;
  if (StarterArmor::Contains(job)) return true;
  // A delivered catalog decides alone: packaged jobs are not consulted, even if they contain the
  // id.
  if (content.externalModels) return content.externalModels->ContainsModel(job);
  return content.models.jobs.Contains(job) || (content.modelCatalog && content.modelCatalog->Contains(job));
}

WeaponLookup ModelLookup::WeaponBindingLookup() const {
  if (!host.usesGameDelivery) return {};
  if (!ExternalModels()) throw InvalidOperationError(L::T("Каталог экипировки ещё загружается"));
  // The function shares ownership of the catalog, so it keeps answering from this one after the
  // content is replaced.
  return [catalog = ExternalModels()](int item) { return CopyOf(catalog->Weapon(item)); };
}

ArmorLookup ModelLookup::ArmorBindingLookup() const {
  // The coroutines need a non-const object, but change nothing that is visible to callers.
  auto* self = const_cast<ModelLookup*>(this);
  // Only `self` is bound. The catalog is looked up at each call, unlike the one of the weapon
  // lookup.
  if (ExternalModels()) return std::bind_front(&ModelLookup::ResolveExternalArmor, self);
  if (host.content.armorBindings) return std::bind_front(&ModelLookup::ResolveArmorBinding, self);
  return {};
}

Task<std::optional<ArmorBinding>> ModelLookup::ResolveExternalArmor(std::string profile, int slot, int item,
                                                                    CancelToken token) {
  // Held in a local, so that the catalog survives a change of content while the coroutine is
  // suspended.
  const std::shared_ptr<ExternalModelContent> catalog = ExternalModels();
  std::optional<ArmorBinding> binding = co_await catalog->ResolveArmor(profile, slot, item, token);
  // The catalog returns no binding for which models are missing.
  co_return binding ? std::move(binding) : CopyOf(StarterArmor::Find(profile, slot, item));
}

Task<std::optional<ArmorBinding>> ModelLookup::ResolveArmorBinding(std::string profile, int slot, int item,
                                                                   CancelToken token) {
  std::optional<ArmorBinding> binding = co_await host.content.armorBindings->Load(profile, slot, item, token);
  if (!binding) co_return CopyOf(StarterArmor::Find(profile, slot, item));
  for (const ArmorBindingPart& part : binding->parts) {
    // One missing part rejects the whole binding, so that armor is not shown incomplete.
    if (!HasNetworkModel(part.job))
      throw DataError(Concat(L::T("Модель брони ещё не подготовлена: "), item, " / ", profile, " / ", part.job));
  }
  co_return binding;
}

std::optional<std::string> ModelLookup::NetworkNPCModel(int templateId) const {
  const WorldNPCBinding* binding = NetworkNPCAppearance(templateId);
  // No binding leads to the default job, whereas a binding marked unavailable yields no model at
  // all.
  if (!binding) return WorldNPCCatalog::DefaultJob(templateId);
  return binding->unavailable.empty() ? std::optional(binding->jobId) : std::nullopt;
}

const WorldNPCBinding* ModelLookup::NetworkNPCAppearance(int templateId) const {
  return host.content.worldNPCs ? host.content.worldNPCs->Find(templateId) : nullptr;
}

const std::string& ModelLookup::ActiveGameContentIdentity() const {
  const Snapshot<GameReleaseSnapshot>& snapshot = host.content.gameSnapshot;
  if (!snapshot)
    identityText.clear();
  else if (identitySnapshot.lock() != snapshot)
    identityText = snapshot->Identity().ToString();
  identitySnapshot = snapshot;
  return identityText;
}

bool ModelLookup::HasMobileVisual(const std::string& id, int lod) const {
  return HasMobileVisuals() && host.content.mobileVisuals->Index().Find(id, lod);
}

void ModelLookup::TrimMobileResources() const {
  if (HasMobileVisuals()) host.content.mobileVisuals->TrimUnused();
}

std::vector<std::string> ModelLookup::MobileStartupBodies() const {
  constexpr std::size_t MostBodies = 32;
  constexpr std::string_view Plain = "character-", Equipped = "character-equipped-";
  if (!HasMobileVisuals()) return {};
  std::vector<std::string> bodies;
  for (const MobileVisualAsset& visual : host.content.mobileVisuals->Index().Assets()) {
    if (visual.lod != 0 || !visual.startup || !visual.id.starts_with(Plain)) continue;
    // "character-orc" is left out if "character-equipped-orc" exists at level 0. The equipped form
    // is listed by its own entry, if that is a startup asset.
    if (visual.id.starts_with(Equipped) || !HasMobileVisual(Replace(visual.id, Plain, Equipped)))
      bodies.push_back(visual.id);
  }
  Demand(bodies.size() <= MostBodies, "Too many startup body templates");
  std::ranges::sort(bodies);
  return bodies;
}

}  // namespace orvessa
