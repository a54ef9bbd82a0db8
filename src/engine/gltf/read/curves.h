#pragma once

#include <string>
#include <vector>

#include "engine/animation/clip_track.h"
#include "engine/gltf/read/tree.h"

namespace engine::gltf {

/// The samples of one channel, checked and in engine space.
struct Curve {
  int node;
  std::string path;
  AnimationSink::Target target;
  AnimationSink::Between between;
  std::vector<float> times, values;
};

struct Animation {
  std::string name;  // no other has the same
  std::vector<Curve> curves;
};

/// The animations of a file, without the curves of nodes that the tree leaves out. Blocks; DataError.
std::vector<Animation> UnpackAnimations(const Layout& layout, const Tree& tree, Allowance& allowance);
/// A track for each node that moves. Blocks.
std::vector<ClipTrack> TracksOf(const Animation& animation);

}  // namespace engine::gltf
