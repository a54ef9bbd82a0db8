#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/animation/clip.h"
#include "engine/gltf/document.h"
#include "engine/scene/scene_object.h"
#include "runtime/bytes.h"
#include "runtime/task.h"

namespace engine::gltf {

class Import;

/// Takes the samples of a file's animations instead of the importer's own clips.
class AnimationSink {
 public:
  enum class Target { Translation, Rotation, Scale };
  enum class Between { Linear = 1, Step, Cubic };

  virtual ~AnimationSink() = default;
  virtual void AddClip(int index, std::string name) = 0;
  /// A value is x, y, z, for a rotation also w. Cubic: in-slope, value and out-slope for each key. `path` leads from
  /// the root of an instance to the node. The spans are good for this call.
  virtual void AddCurve(int clip, int node, const std::string& path, Target target, std::span<const float> times,
                        std::span<const float> values, Between between) = 0;
  /// The import owns the clips. They may be filled later, but the sink is destroyed after this call.
  virtual std::vector<Owned<Clip>> Finish() = 0;
};

struct ImageRequest {
  int image = None;   // in Document::images
  SharedBytes bytes;  // as they stand in the file or in the data URI; empty for any other address
  bool linear = false, levels = true;
  CancelToken token;
};

/// The import gives the texture the sampling that the file asks for.
struct LoadedImage {
  Ref<Texture> texture;  // stays the add-on's, and so may serve several imports. None: materials go without it
  bool topRowFirst = false;
  bool keepsSampling = false;  // for one that is shared: no single file may say how it is sampled
};

/// Serves one import, which stops its coroutines and then destroys it. Everything is called on the main thread,
/// and no hook may destroy the import.
class AddOn : public MainTasks {
 public:
  virtual ~AddOn() { StopTasks(); }

  /// The file is read, and no image touched yet.
  virtual void OnDocument(Import&, Document&) {}
  /// Once for each image that a material uses. Nothing: "not mine".
  virtual std::optional<Task<LoadedImage>> LoadImage(ImageRequest) { return {}; }
  /// Nothing: "not mine". Not asked for a file without animations.
  virtual std::unique_ptr<AnimationSink> CreateSink(Import&, int /*clips*/) { return {}; }
  /// Materials, meshes and clips exist, scene objects do not.
  virtual void OnLoaded(Import&) {}
  /// The instance is whole and stands under its parent.
  virtual void OnInstance(Import&, SceneObject& /*root*/) {}
};

}  // namespace engine::gltf
