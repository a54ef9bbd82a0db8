/*
 * Collects the samples of one import and has a worker reduce them, while the clips are returned at
 * once without curves. CreateSink makes a Processor that gathers names and channels; its Finish
 * creates the clips and starts the task kept in plan. The importer's document must outlive the
 * Processor's last AddCurve, which looks up the node's rest pose in it. Clips are created in the
 * order of the names, and curves refer to them by that index.
 */
#include "import/animation/compact_animation_addon.h"

#include "engine/gltf/import.h"
#include "import/animation/curve_reduction.h"

namespace orvessa {
namespace {

using Target = gltf::AnimationSink::Target;

std::optional<Vec4> RestOf(const gltf::Document::Node& node, Target target) {
  if (node.isMatrix) return {};
  // Position and scale use three components. The fourth is padding that IsAtRest does not compare.
  if (target != Target::Rotation) return Vec4(target == Target::Scale ? node.rest.scale : node.rest.position, 0);
  const Quat& turn = node.rest.rotation;
  return Vec4(turn.x, turn.y, turn.z, turn.w);
}

CompactAnimationAddon::Curves Reduce(std::vector<std::string> names, std::vector<SampledChannel> channels,
                                     const std::optional<FilePath>& cachePath) {
  try {
    auto data = std::make_shared<const AnimationCurveCache::Data>(ReduceCurves(std::move(names), std::move(channels)));
    // Written by a task of its own, so that the curves need not wait for the disk. The task shares
    // ownership of the data until the write is done.
    if (cachePath) PostToWorker([path = *cachePath, data] { AnimationCurveCache::Write(path, *data); });
    return data;
  } catch (const std::exception& error) {
    LogWarning("OVAnimationImport reduction failed: ", RootCause(error).what());
    throw;
  }
}

}  // namespace

class CompactAnimationAddon::Processor final : public gltf::AnimationSink {
 public:
  Processor(CompactAnimationAddon& addOn, const gltf::Document& document, int clips)
      : addOn(addOn), document(document), names(clips) {}

  void AddClip(int index, std::string name) override {
    names.at(index) = name.empty() ? Concat("Clip_", index) : std::move(name);
  }

  void AddCurve(int clip, int node, const std::string& path, Target target, std::span<const float> times,
                std::span<const float> values, Between between) override {
    const std::int64_t started = Nanoseconds();
    channels.push_back({clip, node, path, target, between, RestOf(document.nodes.at(node), target),
                        std::vector(times.begin(), times.end()), std::vector(values.begin(), values.end())});
    addTicks += Nanoseconds() - started;
  }

  std::vector<Owned<Clip>> Finish() override {
    LogInfo("OVAnimationImport samples clips=", names.size(), " channels=", channels.size(),
            " addMs=", addTicks / 1'000'000);
    // Must come before the names are moved into the worker's lambda below.
    std::vector<Owned<Clip>> clips = CreateClips({.clips = names, .curves = {}});
    // The lambda owns the samples and a copy of the path, so the worker touches neither this
    // object nor the add-on.
    addOn.plan =
        RunOnWorker([names = std::move(names), channels = std::move(channels), path = addOn.cachePath]() mutable {
          return Reduce(std::move(names), std::move(channels), path);
        });
    addOn.plan.Ignore();
    return clips;
  }

 private:
  CompactAnimationAddon& addOn;
  const gltf::Document& document;
  std::vector<std::string> names;
  std::vector<SampledChannel> channels;
  std::int64_t addTicks = 0;
};

std::unique_ptr<gltf::AnimationSink> CompactAnimationAddon::CreateSink(gltf::Import& import, int clips) {
  if (std::exchange(used, true)) throw InvalidOperationError("Animation addon processes one import");
  return std::make_unique<Processor>(*this, import.Source(), clips);
}

std::vector<Owned<Clip>> CompactAnimationAddon::CreateClips(const AnimationCurveCache::Data& data) {
  std::vector<Owned<Clip>> clips;
  for (const std::string& name : data.clips) clips.push_back(Clip::Create(name));
  return clips;
}

}  // namespace orvessa
