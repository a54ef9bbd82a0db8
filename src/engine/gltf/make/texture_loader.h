#pragma once

#include <memory>
#include <vector>

#include "engine/gltf/import.h"
#include "engine/gltf/make/model.h"
#include "engine/gltf/make/pacer.h"
#include "engine/gltf/read/accessor.h"

namespace engine::gltf {

/// Makes the textures that a model's materials use, or has add-ons make them.
class TextureLoader final : public MainTasks {
 public:
  /// UnusableFileError for a document with an index that names nothing.
  TextureLoader(Model& model, std::shared_ptr<const Storage> storage, const std::vector<std::shared_ptr<AddOn>>& addOns,
                Pacer& pacer, const Settings& settings);
  ~TextureLoader() { StopTasks(); }

  Task<> LoadAll();
  /// Gives the material the textures that its source names.
  static void Bind(Model& model, const Document::Material& source, Material& material);

 private:
  /// A colour space and sampling in which an image is used: the GPU stores both per texture.
  struct Form {
    bool linear;
    Sampling sampling;
    std::vector<int> textures;
  };

  void Want(int texture, bool linear);
  Task<> RunLane();
  Task<bool> AskAddOns(int image);
  Task<> Make(int image, const Form* form);
  Task<SharedBytes> BytesOf(int image) const;
  Task<std::vector<Bitmap>> Decode(int image, bool linear) const;
  void Publish(const Form& form, LoadedImage loaded);

  Model& model;
  std::shared_ptr<const Storage> storage;
  std::shared_ptr<Allowance> allowance;  // of all pictures of the file
  const std::vector<std::shared_ptr<AddOn>>& addOns;
  Pacer& pacer;
  Settings settings;
  std::vector<std::vector<Form>> formsOfImage;
  std::size_t nextImage = 0;
};

}  // namespace engine::gltf
