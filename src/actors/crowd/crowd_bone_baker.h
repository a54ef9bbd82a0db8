#pragma once

#include <functional>
#include <list>

#include "actors/crowd/crowd_template.h"
#include "engine/engine.h"

namespace orvessa {

// Makes crowd templates, and bakes each clip when a member of the crowd first plays it. All of it shares one small
// budget a frame.
class CrowdBoneBaker {
 public:
  static constexpr double BudgetMilliseconds = 1.5;
  static constexpr int FramesPerSecond = 10, MaximumClipFrames = 90;
  static constexpr int MinimumRows = 32, MaximumRows = 2048, MaximumTemplates = 48;
  static constexpr std::int64_t MaximumGpuBytes = 48 << 20;
  static constexpr std::string_view ShaderResource = "Mobile/CrowdSkin";

  CrowdBoneBaker(Engine& engine, const FilePath& dataFolder);

  // Returns the SHA-256 of the file that a template came from, since clips of the same name may differ between files.
  // Without it nothing is cached on disk.
  std::function<std::string(const SceneObject& original)> modelHash;

  // Returns null for a template that has failed, or when there are too many.
  CrowdTemplate* For(SceneObject& original);
  // Returns nothing while the clip is not baked; it will be, if there is room.
  std::optional<CrowdClip> TryClip(CrowdTemplate& crowd, Ref<Clip> clip);

  // Once a frame.
  void Step();
  // Both remove templates without instances: Collect those whose original is gone, ReleaseUnused all.
  void Collect();
  void ReleaseUnused();

  const std::list<CrowdTemplate>& Templates() const { return templates; }
  std::int64_t GpuBytes() const;
  double LastSliceMilliseconds() const { return lastSlice; }
  const std::string& LastError() const { return lastError; }

 private:
  bool Work(CrowdTemplate& crowd);
  void Build(CrowdTemplate& crowd);
  void ApplyCache(CrowdTemplate& crowd);
  void Bake(CrowdTemplate& crowd);
  bool Reserve(CrowdTemplate& crowd, int rows);
  void SampleRow(CrowdTemplate& crowd, Clip& clip, float time);
  void Upload(CrowdTemplate& crowd);
  void Fail(CrowdTemplate& crowd, std::string reason);
  void Schedule(CrowdTemplate& crowd);
  void Forget(const std::function<bool(const CrowdTemplate&)>& unwanted);
  double SliceMilliseconds() const { return double(Nanoseconds() - sliceStarted) / 1e6; }
  int LargestTexture() const;

  Engine& engine;
  CrowdBakeCache cache;
  std::list<CrowdTemplate> templates;
  std::deque<CrowdTemplate*> work;
  std::int64_t sliceStarted = 0;
  double lastSlice = 0;
  std::string lastError;
  int failuresLogged = 0;
};

}  // namespace orvessa
