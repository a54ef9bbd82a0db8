/*
 * Keeps one material per key in a table that belongs to the engine, and counts the owners that
 * hold it. Acquire finds or makes the entry and takes a lease; Release, ReleaseUnused and the
 * owner's destructor give leases back. An entry without leases waits in the idle list, where a new
 * Acquire can revive it, until its texture is gone or the list grows past its limit. Pushed and
 * Retexture copy the key of a shared material, change one field and acquire the result, so other
 * users of the first material see no change.
 */
#include "world/materials/world_material_cache.h"

#include <bit>
#include <list>
#include <map>

#include "engine/engine.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "measure/game_performance.h"

namespace orvessa {

// Lives inside the nodes of the entries map, which do not move. That is why the idle list, the
// index by material and the owners may keep plain pointers to it.
struct WorldMaterialCache::Entry {
  Key key;
  Owned<Material> material;
  // Counts owners, not slots or calls of Acquire.
  int leases = 0;
};

// All cached materials. Kept among the resources of the engine that they belong to, and therefore destroyed with it.
struct WorldMaterialCache::Table : Object {
  static Table& Get() {
    return *Engine::Current().resources.Load<Table>("world material cache", [] { return MakeOwned<Table>(); });
  }

  Entry* Find(const Material* material) const {
    const auto found = byMaterial.find(Ref(const_cast<Material*>(material)).Id());
    return found == byMaterial.end() ? nullptr : found->second;
  }

  // Also replaces a material that has been destroyed elsewhere.
  void Make(Entry& entry, const Material* pattern) {
    const Key& key = entry.key;
    // If the entry had a material that is now destroyed, its id must leave the index before the
    // new material takes its place.
    byMaterial.erase(entry.material.Id());
    if (pattern) {
      // Only the texture and the push are set from the key; the rest comes from the pattern. The
      // pattern must therefore match the key in everything else, as it does in Pushed and
      // Retexture.
      entry.material = pattern->Copy(key.name);
      entry.material->values.Set(shading::BaseMap, key.look.texture);
      entry.material->values.Set(shading::DepthPush, key.push);
    } else {
      entry.material = Material::Create(*key.shader, key.name);
      Configure(*entry.material, key);
    }
    byMaterial[entry.material.Id()] = &entry;
    GamePerformance::Increment("World.LitMaterials");
    Publish();
  }

  // May destroy the entry, so callers must not read it afterwards. With 64 entries idle, one more
  // pushes out the oldest.
  void Unlease(Entry& entry) {
    if (--entry.leases > 0) return;
    idle.push_back(&entry);
    DropOrphans();
    if (idle.size() > IdleLimit) Forget(*idle.front());
  }

  void DropOrphans() {
    for (auto next = idle.begin(); next != idle.end();) {
      // The iterator moves on before Forget removes the element that it stood on.
      Entry& unused = **next++;
      // A key that never had a texture is no orphan; only a texture that was set and has since
      // gone counts.
      if (const Ref<Texture>& texture = unused.key.look.texture; texture.WasSet() && !texture) Forget(unused);
    }
  }

  // For entries without leases only, since an owner would be left with a dangling pointer. The
  // entry itself goes last because the other steps read it.
  void Forget(Entry& entry) {
    idle.remove(&entry);
    byMaterial.erase(entry.material.Id());
    entries.erase(entries.find(entry.key));
  }

  void Publish() const { GamePerformance::Counter("World.SharedMaterials", std::ssize(entries)); }
  void Dispose() override { entries.clear(); }

  std::map<Key, Entry> entries;
  std::map<ObjectId, Entry*> byMaterial;
  std::list<Entry*> idle;  // the oldest first
  std::map<const gltf::Import*, Owner*> owners;
};

bool WorldMaterialCache::Key::operator<(const Key& other) const {
  const auto fields = [](const Key& key) {
    // Comparing bits gives a strict order even for NaN, which the map needs, but makes 0 and -0
    // different keys. A missing cutoff and a cutoff of 0 both yield 0 here, so has_value is
    // compared as well.
    const std::array<Vec4, 4> numbers{key.look.place, key.look.tint, key.push, Vec4(key.cutoff.value_or(0))};
    std::array<std::uint32_t, 16> bits;
    for (int i = 0; i < std::ssize(bits); ++i) bits[i] = std::bit_cast<std::uint32_t>(numbers[i / 4][i % 4]);
    return std::tuple(key.shader, key.look.texture, std::string_view(key.name), key.cutoff.has_value(), key.doubleSided,
                      bits);
  };
  return fields(*this) < fields(other);
}

WorldMaterialCache::Owner::Owner() : table(Table::Get()) {}

WorldMaterialCache::Owner::~Owner() {
  // The engine may have destroyed the table first, and then there are no leases to give back.
  // Otherwise the empty set releases all that are held.
  if (!table) return;
  table->owners.erase(import);
  ReleaseUnused({});
}

void WorldMaterialCache::Owner::OnDocument(gltf::Import& bound, gltf::Document&) {
  if (import) throw InvalidOperationError("Material lease owner cannot be shared across imports");
  import = &bound;
  // From here on, For can find this owner by its import.
  table->owners[import] = this;
}

WorldMaterialCache::Owner* WorldMaterialCache::Owner::For(const gltf::Import& import) {
  const auto& owners = Table::Get().owners;
  const auto found = owners.find(&import);
  return found == owners.end() ? nullptr : found->second;
}

Material& WorldMaterialCache::Owner::Acquire(const Key& key, const Material* pattern) {
  Entry& entry = table->entries.try_emplace(key, key).first->second;
  // The insertion succeeds only on this owner's first request for the entry, so two owners that
  // each ask twice make 2 leases. The first lease of all takes the entry off the idle list.
  if (held.insert(&entry).second && entry.leases++ == 0) table->idle.remove(&entry);
  if (entry.material) {
    GamePerformance::Increment("World.SharedMaterialHits");
  } else {
    table->Make(entry, pattern);
  }
  return *entry.material;
}

void WorldMaterialCache::Owner::Release(const Material& material) {
  // For a material that is not shared, the entry is null, which is never held, so nothing happens.
  // The same goes for a second release.
  if (Entry* entry = table->Find(&material); held.erase(entry)) table->Unlease(*entry);
}

void WorldMaterialCache::Owner::ReleaseUnused(const std::set<const Material*>& used) {
  const auto released = std::erase_if(held, [&](Entry* entry) {
    if (used.contains(entry->material.Get())) return false;
    table->Unlease(*entry);
    return true;
  });
  if (released > 0) table->Publish();
}

bool WorldMaterialCache::IsShared(const Material* material) { return material && Table::Get().Find(material); }

Material* WorldMaterialCache::Pushed(Owner* owner, const Material* material, Vec4 push) {
  if (!owner || !IsShared(material)) return nullptr;
  Key key = Table::Get().Find(material)->key;
  key.push = push;
  return &owner->Acquire(key, material);
}

bool WorldMaterialCache::Retexture(const gltf::Import& import, std::span<const Ref<Renderer>> renderers,
                                   Ref<Texture> previous, Ref<Texture> next) {
  Owner* owner = Owner::For(import);
  if (!owner || !previous || !next) return false;
  // Going on would be harmful: Acquire would return the same material without a new lease, and the
  // loop at the end would then give up the lease still needed.
  if (previous == next) return true;
  const Table& table = Table::Get();
  // Old materials are released only after all slots have changed. An earlier release could destroy
  // an entry that a later slot still has to look up.
  std::set<Ref<Material>> left;
  for (const Ref<Renderer>& renderer : renderers) {
    if (!renderer) continue;
    for (Ref<Material>& slot : renderer->materials) {
      const Entry* entry = table.Find(slot.Get());
      if (!entry || entry->key.look.texture != previous) continue;
      Key key = entry->key;
      key.look.texture = next;
      left.insert(std::exchange(slot, owner->Acquire(key, slot.Get())));
    }
  }
  for (const Ref<Material>& material : left) {
    if (material) owner->Release(*material);
  }
  return true;
}

void WorldMaterialCache::Configure(Material& material, const Key& key) {
  shading::Convert(material, *key.shader);
  key.look.PutOn(material);
  material.values.Set(shading::Cull, key.doubleSided ? shading::CullNone : shading::CullBack);
  material.values.Set(shading::DepthPush, key.push);
  material.SetQueue(OpaqueQueue);
  // Comes after the opaque defaults, so that they cannot overwrite what it sets.
  if (key.cutoff) shading::MakeCutOut(material, *key.cutoff);
}

void WorldMaterialCache::DropOrphans() { Table::Get().DropOrphans(); }

std::size_t WorldMaterialCache::Count() { return Table::Get().entries.size(); }

}  // namespace orvessa
