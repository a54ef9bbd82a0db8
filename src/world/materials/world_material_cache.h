#pragma once

#include <memory>
#include <set>
#include <span>
#include <string>

#include "engine/gltf/add_on.h"
#include "world/materials/world_shaders.h"

namespace engine {
class Renderer;
}

namespace orvessa {

// One material for each description, shared by all imports of the world under counted leases. Main thread.
class WorldMaterialCache {
  struct Entry;
  struct Table;

 public:
  static constexpr std::size_t IdleLimit = 64;

  struct Key {
    // Compares numbers by their bits.
    bool operator<(const Key& other) const;

    Ref<Shader> shader;
    std::string name;
    shading::BaseLook look;
    std::optional<float> cutoff;  // set for a cut-out material
    bool doubleSided = false;
    Vec4 push{0};
  };

  // The leases of one import, released with it. Pass it to the import's constructor among its add-ons.
  class Owner final : public gltf::AddOn {
   public:
    Owner();
    ~Owner() override;
    // Returns null for an import that was given no owner.
    static Owner* For(const gltf::Import& import);

    // Returns the material for the key. Repeated calls hold one lease. A new material is a copy of `pattern`, if given.
    Material& Acquire(const Key& key, const Material* pattern = nullptr);
    void Release(const Material& material);
    void ReleaseUnused(const std::set<const Material*>& used);

    void OnDocument(gltf::Import& import, gltf::Document&) override;

   private:
    Ref<Table> table;
    std::set<Entry*> held;
    const gltf::Import* import = nullptr;
  };

  static bool IsShared(const Material* material);
  // The variant of a shared material with that depth push; null for any other material, and without an owner.
  static Material* Pushed(Owner* owner, const Material* material, Vec4 push);
  // Switches the renderers from shared materials with texture `previous` to ones with `next`. Returns false when the
  // import shares no materials.
  static bool Retexture(const gltf::Import& import, std::span<const Ref<Renderer>> renderers, Ref<Texture> previous,
                        Ref<Texture> next);
  // Applies the key's description to a material that is not shared.
  static void Configure(Material& material, const Key& key);
  // Destroys unused materials whose texture is gone, since nobody can request them again. A texture usually outlives
  // the last lease on its materials by a moment, so this is called every frame.
  static void DropOrphans();
  static std::size_t Count();
};

}  // namespace orvessa
