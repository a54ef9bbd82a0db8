#pragma once

#include <memory>
#include <vector>

#include "engine/gltf/import.h"
#include "engine/gltf/make/model.h"
#include "engine/gltf/make/pacer.h"
#include "engine/gltf/read/curves.h"

namespace engine::gltf {

/// Fills the model of an import from a file, in the order that add-ons see.
class Loader final : public MainTasks {
 public:
  Loader(Import& import, Settings settings, CancelToken token);
  ~Loader() { StopTasks(); }

  /// UnusableFileError when the file is to blame.
  Task<> Run(SharedBytes file);

 private:
  /// The numbers of a file, checked and ready for the engine.
  struct Unpacked {
    Tree tree;
    std::vector<PreparedMesh> meshes;  // for each geometry of the tree
    std::vector<Animation> animations;
  };

  static Unpacked Unpack(const Document& document, const Layout& layout, bool withAnimations, const CancelToken& token);
  Task<> MakeMaterials();
  Task<> MakeMeshes(std::vector<PreparedMesh> meshes);
  Task<> MakeClips(std::vector<Animation> animations);
  Task<> FeedSink(std::unique_ptr<AnimationSink> sink, std::vector<Animation> animations);

  Import& import;
  Model& model;
  Settings settings;
  Pacer pacer;
};

}  // namespace engine::gltf
