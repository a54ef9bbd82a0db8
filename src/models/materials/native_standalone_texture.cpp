/*
 * Builds a material that shows one texture through an inspection shader. Create checks the
 * binding, the image and the state before it looks up the shader, so no material is made for
 * refused input. It then sets the texture, the render state and the alpha test, and the caller
 * owns the result.
 */
#include "models/materials/native_standalone_texture.h"

#include "engine/engine.h"
#include "engine/resources.h"
#include "models/materials/native_engine_material.h"
#include "runtime/demand.h"

namespace orvessa {

Owned<Material> NativeStandaloneTexture::Create(const NativeModelMaterialBinding& binding, Ref<Texture> image,
                                                const NativeShaderState& state) {
  static const PropertyId AlphaTest("_NativeAlphaTest"), AlphaRef("_NativeAlphaRef"), Configured("_NativeConfigured");
  Demand(binding.IsStandaloneTexture() && binding.Source()->node.className == MaterialClass::Texture,
         "Exact standalone Texture binding required");
  const MaterialTextureRecord& record = binding.Texture();
  Demand(image && image->Options().layers == 0 && image->Width() == record.width && image->Height() == record.height,
         "Standalone texture dimensions differ");
  state.Validate();
  Shader* shader = Engine::Current().resources.ShaderAt(ShaderResource);
  // The name is compared as well, so a different shader stored under the same resource is not
  // used.
  if (!shader || !shader->IsSupported() || shader->name != "Hidden/OrvessaNative/StandaloneTextureInspection")
    throw NotSupportedError("Standalone inspection shader unavailable");
  Owned<Material> material = Material::Create(*shader, record.object + " [explicit texture inspection]");
  material->values.Set(NativeEngineMaterial::TextureProperty(0), image);
  // Apply leaves the alpha test out, so its two values are written separately below.
  state.Apply(*material);
  material->values.Set(AlphaTest, state.alphaTest ? 1 : 0);
  material->values.Set(AlphaRef, state.alphaReference);
  material->values.Set(Configured, 1);
  return material;
}

}  // namespace orvessa
