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

/// Receives the samples of a file's animations, so that an add-on can make its own clips from them.
class AnimationSink {
 public:
  enum class Target { Translation, Rotation, Scale };
  enum class Between { Linear = 1, Step, Cubic };

  virtual ~AnimationSink() = default;
  virtual void AddClip(int index, std::string name) = 0;
  /// Each value is x, y, z, and for a rotation also w. Cubic curves have an in-slope, a value and an out-slope for each
  /// key. `path` leads from the root of an instance to the node. The spans are valid during this call only.
  virtual void AddCurve(int clip, int node, const std::string& path, Target target, std::span<const float> times,
                        std::span<const float> values, Between between) = 0;
  /// Returns the clips, which the import owns. They may be filled later, but the sink is destroyed after this call.
  virtual std::vector<Owned<Clip>> Finish() = 0;
};

struct ImageRequest {
  int image = None;   // in Document::images
  SharedBytes bytes;  // as they stand in the file or in the data URI; empty for any other address
  bool linear = false, levels = true;
  CancelToken token;
};

/// An image as the add-on has loaded it. The import sets the sampling that the file asks for.
struct LoadedImage {
  Ref<Texture> texture;  // owned by the add-on, so several imports can share it. Empty: materials do without it
  bool topRowFirst = false;
  bool keepsSampling = false;  // for a shared texture, whose sampling no single file may set
};

/// Serves one import, which stops its coroutines and then destroys it. Everything is called on the main thread,
/// and no hook may destroy the import.
class AddOn : public MainTasks {
 public:
  virtual ~AddOn() { StopTasks(); }

  /// Called when the file has been read, but before any image is loaded.
  virtual void OnDocument(Import&, Document&) {}
  /// Called once for each image that a material uses. Empty: this add-on does not load it.
  virtual std::optional<Task<LoadedImage>> LoadImage(ImageRequest) { return {}; }
  /// Null: this add-on takes no animations. Not called for a file without any.
  virtual std::unique_ptr<AnimationSink> CreateSink(Import&, int /*clips*/) { return {}; }
  /// Called when materials, meshes and clips exist, but no scene objects.
  virtual void OnLoaded(Import&) {}
  /// Called when an instance is complete and stands under its parent.
  virtual void OnInstance(Import&, SceneObject& /*root*/) {}
};

}  // namespace engine::gltf
