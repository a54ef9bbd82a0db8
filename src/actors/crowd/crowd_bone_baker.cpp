/*
 * Samples the clips of character templates into textures of bone matrices, spread over many frames
 * so that the game does not stall. For and TryClip put work in queues and answer with what is
 * there, while Step does the work within a time budget. A template is built first, then takes over
 * its cached bake if there is one, then bakes the clips that wait, and is written to the cache
 * when none is left. The pixels in memory are the full copy, from which Upload fills the texture,
 * so a texture can be replaced by a taller one.
 */
#include "actors/crowd/crowd_bone_baker.h"

#include <bit>
#include <glm/gtc/packing.hpp>

#include "engine/device/device.h"
#include "engine/resources.h"
#include "measure/game_performance.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

using Phase = CrowdTemplate::Phase;

constexpr int TexelsInSlot = 3, MostFailuresLogged = 16, HashDigits = 16;
constexpr float SmallestRadius = 0.01f;

// Restores the template's pose, because avatars are cloned from it.
class KeptPose {
 public:
  explicit KeptPose(const SceneObject& root) {
    root.Collect(nodes, Include::Everything);
    for (const SceneObject* node : nodes) poses.push_back(node->Local());
  }
  KeptPose(const KeptPose&) = delete;
  // Runs however Bake ends, including the early return when the time is up and an exception.
  ~KeptPose() {
    for (std::size_t i = 0; i < nodes.size(); ++i) nodes[i]->SetLocal(poses[i]);
  }

 private:
  std::vector<SceneObject*> nodes;
  std::vector<Pose> poses;
};

// The extra frame lets both the start and the end of the clip be sampled: at 10 frames per second,
// 1.05 seconds give 11 + 1 = 12 rows. A clip that reaches the maximum gets rows further apart,
// since Bake spreads them over the whole length.
int FramesOf(float length) {
  if (!(length > 0)) return 1;
  return int(
      std::min<float>(std::ceil(length * CrowdBoneBaker::FramesPerSecond) + 1, CrowdBoneBaker::MaximumClipFrames));
}

}  // namespace

CrowdBoneBaker::CrowdBoneBaker(Engine& engine, const FilePath& dataFolder)
    : engine(engine), cache(dataFolder, engine.device.facts.memoryMb) {}

// The template returned may still be waiting for its mesh or its clips. A failed one stays in the
// list and yields null, so it is not built again on each call.
CrowdTemplate* CrowdBoneBaker::For(SceneObject& original) {
  const auto known = std::ranges::find(templates, Ref<SceneObject>(original), &CrowdTemplate::original);
  if (known != templates.end()) return known->phase == Phase::Failed ? nullptr : &*known;
  // A refusal is not recorded, so a later call can succeed once other templates have been
  // released.
  if (std::ssize(templates) >= MaximumTemplates || GpuBytes() >= MaximumGpuBytes) {
    GamePerformance::Increment("Crowd.TemplatesRefused");
    return nullptr;
  }
  // The work queue and the callers hold pointers to the elements, so the container must not move
  // them.
  Schedule(templates.emplace_back(original));
  return &templates.back();
}

std::optional<CrowdClip> CrowdBoneBaker::TryClip(CrowdTemplate& crowd, Ref<Clip> clip) {
  if (const auto baked = crowd.clips.find(clip); baked != crowd.clips.end()) return baked->second;
  // Repeated calls do not queue a clip twice. The template is scheduled again, because Work takes
  // it off the queue when nothing is waiting.
  if (crowd.phase != Phase::Failed && !crowd.unavailable.contains(clip) && !std::ranges::count(crowd.pending, clip)) {
    crowd.pending.push_back(clip);
    Schedule(crowd);
  }
  return {};
}

void CrowdBoneBaker::Schedule(CrowdTemplate& crowd) {
  if (!std::ranges::count(work, &crowd)) work.push_back(&crowd);
}

// The templates take turns, one clip at a time.
void CrowdBoneBaker::Step() {
  lastSlice = 0;
  if (work.empty()) return;
  const auto scope = GamePerformance::Measure("Crowd.Bake");
  sliceStarted = Nanoseconds();
  // Each template gets at most one turn per step. One that waits for its cache file goes back into
  // the queue, and without this count it would circle until the budget was used up.
  for (std::size_t turns = work.size(); turns > 0 && SliceMilliseconds() < BudgetMilliseconds; --turns) {
    CrowdTemplate& crowd = *work.front();
    // Taken off before the work, so that a template that throws does not remain in the queue.
    work.pop_front();
    try {
      if (Work(crowd)) work.push_back(&crowd);
    } catch (const std::exception& error) {
      Fail(crowd, error.what());
    }
  }
  lastSlice = SliceMilliseconds();
  GamePerformance::Counter("Crowd.BakeQueue", std::ssize(work));
}

// False when nothing is left to do.
bool CrowdBoneBaker::Work(CrowdTemplate& crowd) {
  if (!crowd.original) throw DataError("template retired");
  if (crowd.phase == Phase::Pending) {
    Build(crowd);
  } else if (crowd.cacheRead) {
    // An unfinished read is not waited for; the template simply looks again on its next turn.
    if (crowd.cacheRead.IsCompleted()) ApplyCache(crowd);
  } else if (!crowd.pending.empty()) {
    Bake(crowd);
  } else {
    // Written only when no clip is waiting, so that one file covers all clips baked in a row. The
    // task gets its own copy of the bake, and more rows can be added meanwhile.
    if (std::exchange(crowd.cacheDirty, false) && !crowd.cacheName.empty()) {
      cache.Write(crowd.cacheName, crowd.signature, crowd.bake).Ignore();
      GamePerformance::Increment("Crowd.CacheWrites");
    }
    return false;
  }
  return true;
}

// A size of zero or less counts as unknown and sets no limit.
int CrowdBoneBaker::LargestTexture() const {
  const int size = engine.device.facts.maxTextureSize;
  return size > 0 ? size : std::numeric_limits<int>::max();
}

void CrowdBoneBaker::Build(CrowdTemplate& crowd) {
  const auto scope = GamePerformance::Measure("Crowd.Build");
  crowd.player = crowd.original->FindBelow<ClipPlayer>(Include::Everything);
  if (!crowd.player) throw DataError("no legacy Animation");
  Shader* shader = engine.resources.ShaderAt(ShaderResource);
  if (!shader || !shader->IsSupported()) throw DataError("CrowdSkin shader unavailable");
  crowd.mesh = CrowdMesh::Build(*crowd.original, *shader);
  crowd.bake.slots = int(crowd.mesh.slots.size());
  if (crowd.bake.slots * TexelsInSlot > LargestTexture()) throw DataError("bone texture too wide");

  // Without a hash of the model the cache name stays empty, and the bake is neither read from disk
  // nor written to it.
  if (const std::string hash = modelHash ? modelHash(*crowd.original) : ""; !hash.empty()) {
    crowd.cacheName = Concat(hash.substr(0, HashDigits), '-', crowd.original->name);
    crowd.signature = CrowdBakeCache::Signature(crowd.mesh.slots, crowd.player.Get());
    crowd.cacheRead = cache.Read(crowd.cacheName, crowd.signature, crowd.bake.slots);
  }
  // Ready means that the mesh exists. The cache may still be loading, and the clips arrive one by
  // one.
  crowd.phase = Phase::Ready;
  GamePerformance::Increment("Crowd.TemplatesBuilt");
}

void CrowdBoneBaker::ApplyCache(CrowdTemplate& crowd) {
  // Clearing cacheRead sends the next turn on to the waiting clips, whether the file was usable or
  // not. Work has checked that the task is completed, so this does not block.
  std::optional<CrowdBake> kept = std::exchange(crowd.cacheRead, {}).Wait();
  if (!kept || !kept->bounds || !Reserve(crowd, kept->Rows())) return GamePerformance::Increment("Crowd.CacheMisses");
  crowd.bake = std::move(*kept);
  // Reserve ran while the bake still had no rows, so the cached ones are uploaded here.
  Upload(crowd);
  for (const ClipState* state : crowd.player->States()) {
    for (const auto& [name, rows] : crowd.bake.clips) {
      if (state->clip && state->clip->name == name) crowd.clips.emplace(state->clip, rows);
    }
  }
  GamePerformance::Increment("Crowd.CacheHits");
}

// Continues with the first waiting clip.
void CrowdBoneBaker::Bake(CrowdTemplate& crowd) {
  const auto scope = GamePerformance::Measure("Crowd.BakeSample");
  const Ref<Clip> clip = crowd.pending.front();
  // A clip that the cache has supplied since it was requested needs no baking and is just taken
  // off the list.
  if (clip && !crowd.baking && !crowd.clips.contains(clip)) {
    // The rows of a new clip begin below all rows baked so far.
    const CrowdClip rows{crowd.bake.Rows(), FramesOf(clip->Length()), clip->Length()};
    if (Reserve(crowd, rows.start + rows.frames)) {
      crowd.baking = rows;
    } else {
      // Remembered, so that TryClip does not put the clip in the queue again.
      crowd.unavailable.insert(clip);
      GamePerformance::Increment("Crowd.ClipsRefused");
    }
  }
  if (clip && crowd.baking) {
    const CrowdClip rows = *crowd.baking;
    const KeptPose kept(*crowd.original);
    // Continues after an interruption: with a start of 20 and 26 rows present, frame 6 is next.
    for (int frame = crowd.bake.Rows() - rows.start; frame < rows.frames; ++frame) {
      SampleRow(crowd, *clip, rows.length * float(frame) / float(std::max(1, rows.frames - 1)));
      // At least one row is made per turn. On this return, baking and the front of pending stay as
      // they are, and the next turn goes on from there.
      if (frame + 1 < rows.frames && SliceMilliseconds() >= BudgetMilliseconds) return;
    }
    Upload(crowd);
    // TryClip finds the clip only from here on, when all its rows are in the texture.
    crowd.clips.emplace(clip, rows);
    // Only the template's own clips are cached: in the next run a clip from the bank may be different under the same
    // name.
    if (crowd.player->State(clip->name)) {
      crowd.bake.clips.emplace_back(clip->name, rows);
      crowd.cacheDirty = true;
    }
    GamePerformance::Increment("Crowd.ClipsBaked");
  }
  crowd.baking.reset();
  crowd.pending.pop_front();
}

// Makes the texture high enough for this many rows in total.
bool CrowdBoneBaker::Reserve(CrowdTemplate& crowd, int rows) {
  const int limit = std::min(LargestTexture(), MaximumRows);
  if (rows > limit) return false;
  if (crowd.bones && crowd.bones->Height() >= rows) return true;
  // Heights are powers of two up to the limit, so that not every clip needs a new texture: 150
  // rows get 256 if the limits allow it.
  const int height = std::min(limit, int(std::bit_ceil(unsigned(std::max(rows, MinimumRows)))));
  const std::int64_t bytes = std::int64_t(crowd.bake.slots) * height * CrowdBake::BytesInSlot;
  // The template's present texture is subtracted, because the new one takes its place.
  if (GpuBytes() - crowd.GpuBytes() + bytes > MaximumGpuBytes) return false;
  crowd.bones = Texture::Create({.name = "Crowd bones " + crowd.original->name,
                                 .format = TextureFormat::RgbaHalf,
                                 .width = crowd.bake.slots * TexelsInSlot,
                                 .height = height,
                                 .linear = true,
                                 .sampling = {.filter = Filter::Point}});
  // The new texture has no contents yet, so all rows are uploaded again.
  crowd.uploadedRows = 0;
  Upload(crowd);
  GamePerformance::Increment("Crowd.BoneTextureGrown");
  return true;
}

void CrowdBoneBaker::SampleRow(CrowdTemplate& crowd, Clip& clip, float time) {
  // Rounding may carry the time of the last row slightly past the end of the clip.
  ClipPlayer::Sample(clip, std::min(time, clip.Length()), crowd.player->Owner());
  const Mat4& toTemplate = crowd.original->WorldToLocal();
  BoundsOfPoints joints;
  for (const CrowdSlot& slot : crowd.mesh.slots) {
    // Matrices relative to the template make the result independent of where it stands in the
    // world.
    const Mat4 bone = toTemplate * slot.bone->LocalToWorld(), skin = bone * slot.bindPose;
    joints.Add(Vec3(bone[3]));
    // Goes row by row, while the matrix is indexed by column first: i = 5 takes column 1 of row 1.
    // The fourth row is left out.
    for (int i = 0; i < CrowdBake::HalvesInSlot; ++i)
      crowd.bake.pixels.push_back(glm::packHalf1x16(skin[i % 4][i / 4]));
  }
  // The bounds come from the first row sampled and are kept for all later ones.
  if (crowd.bake.bounds) return;
  const Vec3 size = joints.Box().extents * 2.f;
  // Using the longest side as the radius encloses the whole box, whose corners are at most 0.87 of
  // that side from the centre.
  crowd.bake.bounds = Vec4(joints.Box().center, std::max({size.x, size.y, size.z, SmallestRadius}));
}

void CrowdBoneBaker::Upload(CrowdTemplate& crowd) {
  const std::size_t rowBytes = std::size_t(crowd.bake.slots) * CrowdBake::BytesInSlot;
  const ByteSpan all(reinterpret_cast<const Byte*>(crowd.bake.pixels.data()), crowd.bake.Rows() * rowBytes);
  const int first = std::exchange(crowd.uploadedRows, crowd.bake.Rows());
  // Sends only the rows added since the last upload, and nothing if there are none.
  if (first < crowd.uploadedRows) crowd.bones->Upload(all.subspan(first * rowBytes), 0, 0, first);
}

void CrowdBoneBaker::Fail(CrowdTemplate& crowd, std::string reason) {
  crowd.phase = Phase::Failed;
  crowd.pending.clear();
  crowd.clips.clear();
  crowd.bake = {};
  // Instances that still exist go on using the mesh and the texture, so these are released only
  // when there are none.
  if (crowd.instances.All().empty()) {
    crowd.mesh = {};
    crowd.bones.Reset();
  }
  lastError = std::move(reason);
  GamePerformance::Increment("Crowd.TemplatesFailed");
  if (engine.device.facts.isDevelopmentBuild || failuresLogged++ < MostFailuresLogged)
    LogWarning("OVCrowd bake failed · ", crowd.original ? crowd.original->name : "retired", " · ", lastError);
}

void CrowdBoneBaker::Collect() {
  Forget([](const CrowdTemplate& crowd) { return !crowd.original; });
}

// Failed templates without instances go too, so For can try them afresh.
void CrowdBoneBaker::ReleaseUnused() {
  Forget([](const CrowdTemplate&) { return true; });
}

void CrowdBoneBaker::Forget(const std::function<bool(const CrowdTemplate&)>& unwanted) {
  const auto goes = [&](const CrowdTemplate& crowd) { return crowd.instances.All().empty() && unwanted(crowd); };
  // The queue holds pointers into templates, so they are removed before the elements they point
  // to.
  std::erase_if(work, [&](const CrowdTemplate* crowd) { return goes(*crowd); });
  templates.remove_if(goes);
}

std::int64_t CrowdBoneBaker::GpuBytes() const {
  std::int64_t bytes = 0;
  for (const CrowdTemplate& crowd : templates) bytes += crowd.GpuBytes();
  return bytes;
}

}  // namespace orvessa
