#pragma once

#include "engine/gltf/add_on.h"
#include "import/animation/animation_curve_cache.h"

namespace orvessa {

// Samples from the importer for one node's position, rotation or scale in one clip.
struct SampledChannel {
  int clip = 0, node = 0;
  std::string path;
  gltf::AnimationSink::Target target{};
  gltf::AnimationSink::Between between = gltf::AnimationSink::Between::Linear;
  std::optional<Vec4> rest;  // none for a node that is given by a matrix
  std::vector<float> times, values;

  int Components() const { return target == gltf::AnimationSink::Target::Rotation ? 4 : 3; }
  int ValuesPerKey() const { return between == gltf::AnimationSink::Between::Cubic ? 3 : 1; }
};

// Removes keys that lie on a straight line, and channels that never leave their rest pose in any clip. Any thread.
AnimationCurveCache::Data ReduceCurves(std::vector<std::string> clips, std::vector<SampledChannel> channels);

}  // namespace orvessa
