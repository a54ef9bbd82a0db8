/*
 * Registers the one current stage and makes the engine's own textures, materials and shapes on
 * first request, keeping them until the stage is destroyed. Current throws before construction and
 * after destruction, so callers need a living stage.
 */
#include "engine/render/frame/stage.h"

namespace engine {
namespace {

Stage* current = nullptr;

}  // namespace

Stage::Stage(const DeviceFacts& facts) : facts(facts) { current = this; }

Stage::~Stage() {
  // Released while current is still set, so that a destructor that asks for the stage does not
  // throw.
  made = {};
  current = nullptr;
}

Stage& Stage::Current() {
  if (!current) throw InvalidOperationError("There is no engine");
  return *current;
}

Texture& Stage::Standard(StandardTexture which, bool array) {
  struct Recipe {
    const char* name;
    std::array<Byte, 4> pixel;
  };
  // Indexed by the value of StandardTexture, so the rows must keep its order.
  static constexpr std::array<Recipe, StandardCount> Recipes{{{"White", {255, 255, 255, 255}},
                                                              {"Grey", {128, 128, 128, 255}},
                                                              {"Black", {0, 0, 0, 255}},
                                                              {"Flat", {128, 128, 255, 255}},
                                                              {"Transparent", {0, 0, 0, 0}}}};
  const int index = static_cast<int>(which);
  // Plain and array textures are cached apart, as they bind to different GL targets. Below, true
  // becomes one layer and false none, which is what GlKindOf tests.
  Owned<Texture>& texture = (array ? made.arrays : made.textures)[index];
  if (!texture)
    texture = Texture::Create({.name = Recipes[index].name,
                               .width = 1,
                               .height = 1,
                               .layers = array,
                               .linear = which == StandardTexture::Flat},
                              Recipes[index].pixel);
  return *texture;
}

Texture& Stage::DefaultOf(const ShaderProperty& property) {
  return Standard(property.standard, property.kind == ShaderProperty::Kind::TextureArray);
}

Material& Stage::Own(OwnShader which) {
  Owned<Material>& material = made.materials[static_cast<int>(which)];
  // The material is stored last: if compiling throws, it stays empty and the next call tries
  // again.
  if (!material) {
    Owned<Shader>& shader = made.shaders[static_cast<int>(which)];
    shader = Shader::FromText(TextOf(which), "(engine)");
    material = Material::Create(*shader, shader->name);
  }
  return *material;
}

Mesh& Stage::Quad() {
  if (!made.quad) made.quad = Mesh::Create(MeshData::Quad(), false);
  return *made.quad;
}

Mesh& Stage::Cube() {
  if (!made.cube) made.cube = Mesh::Create(MeshData::Cube(), false);
  return *made.cube;
}

}  // namespace engine
