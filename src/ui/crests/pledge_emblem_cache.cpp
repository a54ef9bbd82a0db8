/*
 * Collects large emblems from chunks, decodes them into textures and hands out material copies
 * that show them. Get creates an entry and asks the server; Accept feeds the assembler until an
 * image is whole, and Decode turns it into a texture, trims the cache and raises Ready.
 * MaterialFor only serves emblems that are already here and requests nothing. The entry ties these
 * steps together: its flags stop a second request or decoding, and its touch number, drawn from a
 * running counter, decides which texture goes first.
 */
#include "ui/crests/pledge_emblem_cache.h"

#include <algorithm>
#include <array>

#include "runtime/log.h"
#include "session/senders/crest_senders.h"

namespace orvessa {
namespace {

// The scale and offset of a texture go by its name plus "_ST": _BaseMap has _BaseMap_ST, with the
// scale in x and y and the offset in z and w.
struct PictureSlot {
  explicit PictureSlot(std::string_view name) : texture(name), scaleOffset(Concat(name, "_ST")) {}
  engine::PropertyId texture, scaleOffset;
};

// Names under which different shaders know the picture of a surface.
const std::array<PictureSlot, 4>& PictureSlots() {
  // Built at the first call, not during static initialisation.
  static const std::array slots{PictureSlot("baseColorTexture"), PictureSlot("_BaseMap"), PictureSlot("_MainTex"),
                                PictureSlot("nativeTexture0")};
  return slots;
}

// Returns false if the material has no picture to replace. The emblem's rows begin at the bottom, so a scale that flips
// picture files would turn it upside down.
bool ShowOn(Material& material, const Ref<Texture>& emblem) {
  bool shown = false;
  for (const PictureSlot& slot : PictureSlots()) {
    // A material may have several of these slots filled. Each one gets the emblem, since the
    // shader may read any of them.
    if (!material.TextureOf(slot.texture)) continue;
    material.values.Set(slot.texture, emblem);
    // Mirrors the scale but keeps the same stretch of the picture. With scale -1 and offset 1, v
    // ran from 1 down to 0; the new scale 1 and offset 0 run from 0 up to 1.
    if (const Vec4 st = material.Vector(slot.scaleOffset); st.y < 0)
      material.values.Set(slot.scaleOffset, Vec4(st.x, -st.y, st.z, st.w + st.y));
    shown = true;
  }
  return shown;
}

}  // namespace

void PledgeEmblemCache::Begin(const std::shared_ptr<GameSession>& session, int gameWorld) {
  const bool otherWorld = std::exchange(world, gameWorld) != gameWorld;
  // The usual case: nothing has changed, so calling this before each Get costs little.
  if (owner.lock() == session && !otherWorld) return;
  owner = session;
  assembler.Clear();
  // An emblem that is being decoded is dropped if its entry has gone meanwhile.
  std::erase_if(entries, [otherWorld](const auto& entry) {
    // Another world empties the cache, as its ids mean other emblems. A new session in the same
    // world keeps finished and decoding emblems; the rest go, failed ones included, so their
    // attempts start again from zero.
    return otherWorld || (!entry.second.texture && !entry.second.decoding);
  });
}

// Only a full cache is cleared, and then of all entries that neither have a texture nor are being
// decoded. The assembler must forget them too, or it would go on expecting their chunks. Returns
// false if all 64 entries have to stay.
bool PledgeEmblemCache::MakeRoom() {
  if (entries.size() < MaximumEntries) return true;
  std::erase_if(entries, [this](const auto& entry) {
    if (entry.second.texture || entry.second.decoding) return false;
    assembler.Forget(entry.first);
    return true;
  });
  return entries.size() < MaximumEntries;
}

Texture* PledgeEmblemCache::Get(std::int32_t crestId, std::int32_t pledgeId, double now) {
  if (crestId < 1) return nullptr;
  auto found = entries.find(crestId);
  if (found == entries.end()) {
    if (!MakeRoom()) return nullptr;
    found = entries.emplace(crestId, Entry()).first;
  }
  Entry& entry = found->second;
  entry.touched = ++clock;
  if (!entry.texture && !entry.decoding && !entry.failed) Request(crestId, entry, pledgeId, now);
  return entry.texture.Get();
}

void PledgeEmblemCache::Request(std::int32_t crestId, Entry& entry, std::int32_t pledgeId, double now) {
  const std::shared_ptr<GameSession> session = owner.lock();
  if (!session || session->Stage() != SessionStage::InWorld) return;
  // A negative time means never requested. While Get keeps being called and the assembler agrees,
  // requests go out at 0, 20 and 40 seconds, and the call at 60 marks the emblem as failed.
  if (entry.requestedAt >= 0 && now - entry.requestedAt < RetrySeconds) return;
  if (entry.attempts >= MaximumAttempts) {
    entry.failed = true;
    assembler.Forget(crestId);
    return;
  }
  // A refusal here counts neither as an attempt nor as a request time, so the next Get tries
  // again.
  if (!assembler.Expect(crestId)) return;
  entry.requestedAt = now;
  ++entry.attempts;
  senders::RequestLargePledgeCrest(*session, crestId, std::max(0, pledgeId)).Ignore();
}

void PledgeEmblemCache::Accept(ByteSpan packet) {
  std::optional<PledgeEmblemAssembler::Image> image = assembler.Accept(packet);
  if (!image) return;
  const auto found = entries.find(image->crestId);
  // The entry may have been dropped while the chunks were under way, and a repeated image must not
  // start a second decoding.
  if (found == entries.end() || found->second.texture || found->second.decoding) return;
  // Set before the task starts, because Begin and MakeRoom spare an entry without a texture only
  // while this flag is set.
  found->second.decoding = true;
  Decode(image->crestId, std::move(image->dds)).Detach();
}

Task<> PledgeEmblemCache::Decode(std::int32_t crestId, Bytes dds) {
  Entry* entry = nullptr;
  // Remembered because the world can change during the wait, and the same id would then name
  // another emblem.
  const int ofWorld = world;
  try {
    const PledgeEmblemDecoder::Picture picture =
        co_await RunOnWorker([dds = std::move(dds)] { return PledgeEmblemDecoder::Decode(dds); });
    // Looked up again after the wait: Begin may have erased the entry meanwhile, so no reference
    // to it may be held across the co_await.
    const auto found = entries.find(crestId);
    if (found == entries.end() || ofWorld != world) co_return;
    entry = &found->second;
    entry->decoding = false;
    entry->texture = Texture::Create({.name = Concat("Pledge emblem ", crestId),
                                      .width = picture.width,
                                      .height = picture.height,
                                      .levels = engine::FullLevelCount(picture.width, picture.height),
                                      .sampling = {.filter = engine::Filter::Trilinear, .anisotropy = 2}});
    entry->texture->Upload(picture.pixels);
    entry->texture->MakeLevels();
  } catch (const std::exception& error) {
    LogWarning("[PledgeEmblem] crest ", crestId, " rejected: ", error.what());
    // Also reached when creating or filling the texture throws, so a half-made texture is removed.
    // The failed flag keeps Get from requesting the same bad data again.
    if (const auto found = entries.find(crestId); found != entries.end() && ofWorld == world) {
      found->second.texture.Reset();
      found->second.decoding = false;
      found->second.failed = true;
    }
    co_return;
  }
  // The order matters: the entry is marked as fresh, older textures make way, and only then do
  // listeners hear of an emblem that Get can return.
  entry->touched = ++clock;
  Trim(crestId);
  Ready.Raise(crestId);
}

// Each pass counts the textures, finds the one untouched for longest that is neither kept nor in
// use, and erases it with its material copies. With 13 textures the first pass removes one and the
// second finds 12 and ends. If nothing may go, the count stays above the limit.
void PledgeEmblemCache::Trim(std::int32_t kept) {
  for (;;) {
    std::size_t textures = 0;
    auto oldest = entries.end();
    for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
      if (!entry->second.texture) continue;
      ++textures;
      if (entry->first == kept || (oldest != entries.end() && entry->second.touched >= oldest->second.touched) ||
          inUse(entry->first))
        continue;
      oldest = entry;
    }
    if (textures <= MaximumTextures || oldest == entries.end()) return;
    entries.erase(oldest);
  }
}

Material* PledgeEmblemCache::MaterialFor(std::int32_t crestId, const Ref<Material>& source) {
  const auto found = entries.find(crestId);
  if (!source || found == entries.end() || !found->second.texture) return nullptr;
  Entry& entry = found->second;
  entry.touched = ++clock;
  // Drops the copies whose source was destroyed together with its body.
  std::erase_if(entry.copies, [](const Copy& copy) { return !copy.source; });
  // One copy per source, so bodies that share a material also share its emblem version.
  if (const auto copy = std::ranges::find(entry.copies, source, &Copy::source); copy != entry.copies.end())
    return copy->instance.Get();
  Owned<Material> instance = source->Copy(Concat(source->name, " · emblem ", crestId));
  if (!ShowOn(*instance, entry.texture)) {
    LogWarning("[PledgeEmblem] no texture slot in ", source->name);
    entry.failed = true;
    return nullptr;
  }
  entry.copies.push_back({source, std::move(instance)});
  // The entry owns the copy. The pointer is good only until the entry is dropped or the source is
  // destroyed and its copy cleared away.
  return entry.copies.back().instance.Get();
}

}  // namespace orvessa
