#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "models/materials/armor_combiner_binding.h"
#include "models/materials/armor_combiner_material.h"
#include "models/materials/captured_image.h"
#include "models/materials/native_material_lease.h"
#include "models/materials/native_shader_inputs.h"

namespace orvessa {

// Whether shaders read the stored values or convert them to linear light.
enum class ArmorLayerPixelSpace { Encoded, Linear };

// The pictures of armour textures in one local folder, of which inspection materials are made. It owns none of them.
// Its tasks belong to the main thread.
class ArmorCombinerImageBank {
 public:
  using Bank = std::shared_ptr<const ArmorCombinerImageBank>;

  // `root` is a root of local assets, `hash` that of its "manifest.json".
  static Task<Bank> Open(std::string root, std::string hash, CancelToken token);
  ArmorCombinerImageBank(std::string root, const CapturedImageSet& manifest);

  int Count() const { return static_cast<int>(images.size()); }
  // Throws DataError when there is no picture of exactly this texture.
  const CapturedImage& Find(const MaterialNodeLocation& source) const;

  static Task<std::unique_ptr<ArmorCombinerMaterial>> Create(Bank bank, Snapshot<ArmorCombinerBinding> binding,
                                                             ArmorLayerPixelSpace space, CancelToken token);
  // Creates the material of a native program with pictures of this bank.
  static Task<std::unique_ptr<NativeMaterialLease>> CreateNative(Bank bank, Snapshot<NativeMaterialBinding> source,
                                                                 Ref<Mesh> streams, NativeShaderInputs inputs,
                                                                 ArmorLayerPixelSpace space, CancelToken token);

 private:
  static Task<Ref<Texture>> LoadImage(Bank bank, Snapshot<MaterialNodeLocation> source, ArmorLayerPixelSpace space,
                                      OwnedTextures* owned, CancelToken token);

  const std::string root;
  std::unordered_map<std::string, CapturedImage> images;  // by node key
};

}  // namespace orvessa
