/*
 * Finds the armor binding of an item by reading only the shard for its profile and slot. Open
 * checks the index against its pinned hash, and the constructor then checks the counts and files
 * each shard header under a key of profile and slot. Load looks up that header, fetches and checks
 * the shard if the cache lacks it, and searches it by item id. The headers stay unchanged after
 * construction, so Load reads them before it waits at the gate.
 */
#include "models/catalogs/local_armor_catalog.h"

#include <algorithm>

#include "content/trust/sha256_digest.h"
#include "content/trust/signed_json.h"
#include "runtime/demand.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

using Rules = ArmorAppearanceRules;

constexpr int MaxBindings = 262'144, MaxBindingsInShard = 16'384, MaxShards = 112;

// Profile "a" with slot 3 gives "a:3". The slot is a number after the last colon, so two different
// pairs cannot share a key.
std::string KeyOf(std::string_view profile, int slot) { return Concat(profile, ":", slot); }

void ValidateShard(const ArmorBindingHeader& header, const ArmorBindingShard& shard) {
  Demand(shard.schemaVersion == 1 && shard.profile == header.profile && shard.slot == header.slot &&
             std::ssize(shard.armor) == header.bindings,
         "Armor shard differs from index");
  // Starting from 0 with a strict comparison makes the ids positive, rising and unique: 5, 9, 9
  // fails at the third, since 9 is not above 9. The binary search in Load relies on this order.
  for (int previous = 0; const ArmorBinding& binding : shard.armor) {
    Demand(binding.itemId > std::exchange(previous, binding.itemId) && binding.profile == shard.profile &&
               binding.slot == shard.slot && !binding.parts.empty() && binding.parts.size() <= Rules::MaxParts &&
               binding.hide.size() <= Rules::MaxHide,
           "Armor binding identity/order");
    for (const ArmorBindingPart& part : binding.parts) {
      Demand(Rules::Job(part.job) && part.mesh.size() <= Rules::MaxMeshLength && Rules::MeshSegments(part.mesh) &&
                 Rules::MeshLetters(part.mesh) && Rules::Part(part.part),
             "Armor source part");
      Demand(!Rules::Conflicts(binding, part), "Conflicting armor source parts");
    }
    Demand(Rules::HideMask(binding.hide), "Armor source hide mask");
  }
}

}  // namespace

Task<std::shared_ptr<LocalArmorCatalog>> LocalArmorCatalog::Open(std::string hash, CatalogReader read,
                                                                 CancelToken token) {
  if (!IsHash(hash) || !read) throw ArgumentError("Pinned armor binding dependencies");
  const Bytes index = co_await ReadPinned(read, IndexPath, hash, MaxIndexBytes, token);
  co_return std::make_shared<LocalArmorCatalog>(FromSignedJson<ArmorBindingManifest>(index), read);
}

LocalArmorCatalog::LocalArmorCatalog(const ArmorBindingManifest& index, CatalogReader reader)
    : bindings(index.bindings), items(index.items), models(index.models), read(std::move(reader)) {
  // Together these bounds also force at least one binding, since items is at least 1 and may not
  // exceed bindings.
  Demand(index.schemaVersion == 1 && bindings <= MaxBindings && items >= 1 && items <= bindings && models >= 1 &&
             models <= int(ModelCatalogIndex::MaxModels) && !index.shards.empty() && index.shards.size() <= MaxShards,
         "Armor binding coverage");
  ModelCatalogIndex::Validate(index.sourceCatalog, ModelCatalogIndex::MaxPayloadBytes);
  Demand(index.sourceCatalog.path == "source-catalog.json", "Armor source identity");
  int total = 0;
  for (const ArmorBindingHeader& header : index.shards) {
    Demand(Rules::Profile(header.profile) && Rules::Slot(header.slot) && header.bindings >= 1 &&
               header.bindings <= MaxBindingsInShard,
           "Armor shard identity");
    ModelCatalogIndex::Validate(header.descriptor, MaxShardBytes);
    Demand(ModelCatalogIndex::IsBlob(header.descriptor) &&
               headers.emplace(KeyOf(header.profile, header.slot), header).second,
           "Armor shard repetition/path");
    // The sum cannot overflow: 112 shards of 16,384 bindings make 1,835,008.
    total += header.bindings;
  }
  Demand(total == bindings, "Armor shard count differs");
}

Task<std::optional<ArmorBinding>> LocalArmorCatalog::Load(std::string profile, int slot, int item, CancelToken token) {
  token.ThrowIfCancelled();
  // Comes before the profile and slot check, so item 0 gives nothing even with a profile that
  // would otherwise raise ArgumentError.
  if (item <= 0) co_return std::nullopt;
  if (!Rules::Profile(profile) || !Rules::Slot(slot)) throw ArgumentError("Armor lookup profile/slot");
  const std::string key = KeyOf(profile, slot);
  if (!headers.contains(key)) co_return std::nullopt;

  // The permit is held until the coroutine ends, so callers that want the same new shard cause one
  // read, and the later ones find it in the cache.
  const Permit alone = co_await gate.Acquire(token);
  token.ThrowIfCancelled();
  Snapshot<ArmorBindingShard> shard = cache.TryGet(key);
  if (!shard) {
    const ArmorBindingHeader& header = headers.at(key);
    const Bytes bytes = co_await read(header.descriptor.path, header.descriptor.bytes, true, token);
    ModelCatalogIndex::Verify(bytes, header.descriptor, MaxShardBytes);
    shard = std::make_shared<const ArmorBindingShard>(FromSignedJson<ArmorBindingShard>(bytes));
    // The hash proves only that the bytes are the declared ones. This check makes sure that their
    // content also fits the header.
    ValidateShard(header, *shard);
    token.ThrowIfCancelled();
    // Stored last, so a failed or cancelled load leaves nothing in the cache.
    cache.Put(key, shard, header.descriptor.bytes);
  }
  // Finds the first id not below the item. With ids 5 and 9, item 7 lands on 9, and the comparison
  // below turns that into no result.
  const auto found = std::ranges::lower_bound(shard->armor, item, {}, &ArmorBinding::itemId);
  if (found == shard->armor.end() || found->itemId != item) co_return std::nullopt;
  co_return *found;
}

}  // namespace orvessa
