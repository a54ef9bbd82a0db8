/*
 * Opens the release of map images, then downloads single images and uploads them as textures on
 * demand. RequestWorldMapImages starts Open, which completes `ready` on success and after a caught
 * failure alike, so that a waiting Load goes on and returns null if there is no release. Finished
 * textures are shared through weak pointers, so the bank itself keeps none of them alive.
 */
#include "windows/map/world_map_image_bank.h"

#include <algorithm>

#include "content/trust/signed_json.h"
#include "engine/render/texture_allocation.h"
#include "runtime/clock.h"
#include "runtime/log.h"
#include "runtime/main_thread.h"

namespace orvessa {

// Opening and reading both use the token of `lifetime`, so the cancellation reaches them too.
WorldMapImageBank::~WorldMapImageBank() {
  StopTasks();
  lifetime.Cancel();
}

void WorldMapImageBank::RequestWorldMapImages(const Uri& origin, const AssetReleaseKey& key, const FilePath& dataFolder,
                                              const std::shared_ptr<HttpTransport>& network) {
  if (std::exchange(requested, true)) return;
  Open({"worldmap", origin, key, dataFolder / "WorldMapCache", dataFolder / "WorldMapReleaseState", network}).Detach();
}

void WorldMapImageBank::TryAgain() {
  // Leaves an opening that is still under way alone, as well as a release that is not offline.
  if (!ready.IsCompleted() || (release && !release->IsOffline())) return;
  requested = false;
  // From here on Load waits again, until another RequestWorldMapImages has run Open to its end.
  ready = TaskSource<>();
}

Task<> WorldMapImageBank::Open(SideReleaseOptions options) {
  release.reset();
  try {
    if (const std::shared_ptr<SideRelease> opened = co_await SideRelease::Open(std::move(options), lifetime.Token())) {
      const auto manifest = FromSignedJson<WorldMapImageManifest>(opened->Manifest());
      // Must come before the next line, because it rejects a manifest without images. `release` is
      // set after both, so a failure leaves it null.
      manifest.Validate();
      entries = *manifest.images;
      release = opened;
      LogInfo("OVWorldMap bank ", release->Source(), " · ", entries.size(), " images");
    }
  } catch (const std::exception& error) {
    LogWarning("OVWorldMap bank unavailable: ", error.what());
  }
  ready.SetResult();
}

Task<SharedMapTexture> WorldMapImageBank::Load(std::string resource) {
  co_await ready.Task();
  if (!release) co_return nullptr;
  // "MobileWorldMap/world" gives "world". Without a slash, rfind returns npos, and adding 1 wraps
  // to 0, which keeps the whole text.
  const std::string id = resource.substr(resource.rfind('/') + 1);
  const auto listed = std::ranges::find(entries, id, &WorldMapImageEntry::id);
  if (listed == entries.end()) {
    LogWarning("OVWorldMap image missing from ", release->Source(), ": ", id);
    co_return nullptr;
  }
  // A copy, because another Open may replace `entries` while this task waits.
  const WorldMapImageEntry entry = *listed;
  if (SharedMapTexture shown = shared[entry.blob.sha256].lock()) co_return shown;
  try {
    Bytes blocks = co_await release->Read(entry.blob, lifetime.Token());
    co_return co_await Upload(entry, std::move(blocks));
  } catch (const std::exception& error) {
    LogWarning("OVWorldMap image ", id, " failed: ", error.what());
  }
  co_return nullptr;
}

// Uploads in bands, for a part of each frame: if a driver has to decode the blocks, the whole image would delay a
// single frame too much.
Task<SharedMapTexture> WorldMapImageBank::Upload(WorldMapImageEntry entry, Bytes blocks) {
  constexpr std::size_t BandBytes = 64 << 10;
  constexpr std::int64_t ShortestTurn = 2'000'000, LongestTurn = 20'000'000;  // nanoseconds
  constexpr int TurnsInFrame = 10;
  // Relies on consecutive enum values for the square formats: block 4 gives Astc4x4, and block 6
  // the value two places later.
  const auto format = TextureFormat(int(TextureFormat::Astc4x4) + entry.block - WorldMapImageManifest::SmallestBlock);
  const TextureOptions options{.name = "WorldMap " + entry.id,
                               .format = format,
                               .width = entry.width,
                               .height = entry.height,
                               .levels = entry.mips};
  Owned<Texture> made = co_await AllocateTexture(options);
  ByteSpan rest = blocks;
  std::int64_t began = Nanoseconds(), turn = ShortestTurn;
  for (int level = 0; level < entry.mips; ++level) {
    const int width = std::max(1, entry.width >> level), height = std::max(1, entry.height >> level);
    const std::size_t row = PictureBytes(format, width, 1), size = PictureBytes(format, width, height);
    // A band consists of whole rows of blocks. With 4x4 blocks, a width of 1024 gives 4096 bytes
    // per row and 16 rows per band. The largest permitted width, 4096, needs 16384 bytes per row,
    // so a band cannot become zero and stall the loop.
    for (std::size_t done = 0, band = BandBytes / row * row; done < size; done += band) {
      made->Upload(rest.subspan(done, std::min(band, size - done)), level, 0, int(done / row));
      if (Nanoseconds() - began < turn) continue;
      co_await NextFrame();
      const std::int64_t before = std::exchange(began, Nanoseconds());
      // Takes a tenth of the time since the previous turn began, within the limits: 50 ms allow 5
      // ms of uploading, while 16 ms are raised to the minimum of 2 ms.
      turn = std::clamp((began - before) / TurnsInFrame, ShortestTurn, LongestTurn);
    }
    // The levels follow one another without gaps, so the next one starts right here.
    rest = rest.subspan(size);
  }
  SharedMapTexture texture = shared[entry.blob.sha256].lock();  // another view may have been faster
  if (!texture) shared[entry.blob.sha256] = texture = std::make_shared<const Owned<Texture>>(std::move(made));
  co_return texture;
}

}  // namespace orvessa
