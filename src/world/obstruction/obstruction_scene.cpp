/*
 * Keeps the registered surfaces by chunk and decides which of them may own a collision proxy. A
 * test asks for a proxy through Use, which notes the use in the list of its user and makes room by
 * releasing the oldest entries. Both lists share the totals of triangles and bytes, and a proxy
 * stays while either list names it. BeginFrame renews the build counts and chunk boxes once per
 * frame.
 */
#include "world/obstruction/obstruction_scene.h"

#include <algorithm>

#include "engine/render/mesh_data.h"
#include "engine/scene/scene_object.h"
#include "measure/game_performance.h"

namespace orvessa {

ObstructionScene& ObstructionScene::Get() {
  // The scene is not destroyed at exit, so a chunk that is disabled late can still unregister.
  static auto& scene = *new ObstructionScene;
  return scene;
}

void ObstructionScene::Register(Component& owner, std::span<ObstructionSurface> surfaces) {
  if (surfaces.empty()) return;
  if (!world) world = std::make_unique<CollisionWorld>();
  Measure(chunks.emplace_back(Chunk{&owner, surfaces}));
  ++revision;
}

void ObstructionScene::Unregister(const Component& owner) {
  const auto chunk = std::ranges::find(chunks, &owner, &Chunk::owner);
  if (chunk == chunks.end()) return;
  // Proxies go before the chunk and the world: the lists point to the owner's surfaces, and the
  // proxies are made in that world.
  for (ObstructionSurface& surface : chunk->surfaces) Evict(surface);
  chunks.erase(chunk);
  ++revision;
  if (!chunks.empty()) return;
  world.reset();
  frame = -1;
}

void ObstructionScene::Measure(Chunk& chunk) {
  BoundsOfPoints all;
  for (ObstructionSurface& surface : chunk.surfaces) {
    if (const Bounds* box = surface.Box()) all.Add(*box);
  }
  chunk.box = all.Box();
  chunk.poseRevision = chunk.owner->Owner().PoseRevision();
}

// A chunk that has moved is measured at once; one with moving parts is measured when its turn comes.
void ObstructionScene::BeginFrame() {
  if (std::exchange(frame, MainThread::Frame()) == MainThread::Frame()) return;
  for (List& list : lists) list.builds = 0;
  for (Chunk& chunk : chunks) {
    if (chunk.poseRevision != chunk.owner->Owner().PoseRevision()) Measure(chunk);
  }
  // Measures one chunk for each started group of 60: 130 chunks give 3 per frame, so a full round
  // takes 44 frames.
  for (std::size_t due = 0; due < chunks.size(); due += OwnerBoundsRefreshFrames)
    Measure(chunks[refreshCursor++ % chunks.size()]);
}

std::span<ObstructionScene::Chunk> ObstructionScene::Chunks() {
  BeginFrame();
  return chunks;
}

std::size_t ObstructionScene::RegisteredSurfaces() const {
  std::size_t count = 0;
  for (const Chunk& chunk : chunks) count += chunk.surfaces.size();
  return count;
}

void ObstructionScene::Evict(ObstructionSurface& surface) {
  if (!surface.HasProxy()) return;
  for (List& list : lists) std::erase_if(list.uses, [&](const LastUse& use) { return use.surface == &surface; });
  triangles -= surface.Triangles();
  // The size has to be read while the proxy still exists.
  bytes -= surface.ProxyBytes();
  surface.DropProxy();
}

// Proxies used in this frame or the last one stay: otherwise, with more surfaces in the way than there are proxies,
// they would be rebuilt again and again.
bool ObstructionScene::ReleaseOldest(List& list) {
  // Use appends the latest entry, so the front is the oldest. In frame 100 an entry from frame 98
  // can go, one from 99 stays.
  if (list.uses.empty() || list.uses.front().frame >= frame - 1) return false;
  ObstructionSurface* surface = list.uses.front().surface;
  list.uses.erase(list.uses.begin());
  const auto holds = [&](const List& other) { return std::ranges::count(other.uses, surface, &LastUse::surface) > 0; };
  if (std::ranges::none_of(lists, holds)) Evict(*surface);
  // True means that an entry was removed. The totals stay the same if the other list still holds
  // the surface, which is why Use asks in a loop.
  return true;
}

bool ObstructionScene::Use(ObstructionSurface& surface, User user) {
  BeginFrame();
  List &list = lists[int(user)], &other = lists[1 - int(user)];
  std::erase_if(list.uses, [&](const LastUse& use) { return use.surface == &surface; });
  if (!surface.HasProxy() && (list.builds >= MaximumBuildsPerFrame || !surface.CanHaveProxy())) return false;
  // A surface that was in this list has just freed its own place. So a proxy found here belongs to
  // the other list, and it can be used without an entry in this one.
  if (list.uses.size() >= list.most && !ReleaseOldest(list)) return surface.HasProxy();

  if (!surface.HasProxy()) {
    // Three points and three indices for each triangle, at the most.
    const std::size_t mostBytes = surface.Triangles() * 3 * (sizeof(Vec3) + sizeof(std::uint32_t));
    // The exact size is known after the build, so the upper bound is checked here and the real
    // size is added below. The user's own list gives way before the other one.
    while (triangles + surface.Triangles() > MaximumTriangles || bytes + mostBytes > MaximumGeometryBytes) {
      if (!ReleaseOldest(list) && !ReleaseOldest(other)) return false;
    }
    const auto scope = GamePerformance::Measure("Camera.ObstructionProxy");
    ++list.builds;
    surface.CreateProxy(*world);
    triangles += surface.Triangles();
    bytes += surface.ProxyBytes();
  }
  list.uses.push_back({&surface, frame});
  return true;
}

}  // namespace orvessa
