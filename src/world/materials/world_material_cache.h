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
    // Numbers count as equal when their bits are.
    bool operator<(const Key& other) const;

    Ref<Shader> shader;
    std::string name;
    shading::BaseLook look;
    std::optional<float> cutoff;  // set: it is cut out
    bool doubleSided = false;
    Vec4 push{0};
  };

  // The leases of one import, which end with it: give one to the import's constructor, among its add-ons.
  class Owner final : public gltf::AddOn {
   public:
    Owner();
    ~Owner() override;
    // Null for an import that was given none.
    static Owner* For(const gltf::Import& import);

    // However often it is asked, it holds one lease. A new material is a copy of `pattern`, if there is one.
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
  // Moves the renderers from shared materials with one texture to such with the other. False: the import shares none.
  static bool Retexture(const gltf::Import& import, std::span<const Ref<Renderer>> renderers, Ref<Texture> previous,
                        Ref<Texture> next);
  // What a key describes, for a material that is not shared.
  static void Configure(Material& material, const Key& key);
  // Ends the idle ones whose texture has gone, for nobody can ask for them again. A texture usually outlives the last
  // lease on its materials by a moment, so this is for every frame.
  static void DropOrphans();
  static std::size_t Count();
};

}  // namespace orvessa
