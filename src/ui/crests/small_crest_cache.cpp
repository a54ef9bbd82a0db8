/*
 * Keeps small clan and ally crests as textures under a key made of kind and id, and fetches those
 * it lacks. Get creates or touches the entry and, while it has neither a picture nor a missing
 * mark, passes it to Request, which limits how often the server is asked. Accept matches the
 * answer to the entry and fills it or marks it missing. Callers simply ask again each time they
 * draw, since nothing announces an arrival.
 */
#include "ui/crests/small_crest_cache.h"

#include <algorithm>

#include "runtime/log.h"
#include "runtime/task.h"
#include "session/senders/crest_senders.h"
#include "state/emblems/pledge_emblem_decoder.h"

namespace orvessa {
namespace {

std::string_view NameOf(PledgeCrestKind kind) { return kind == PledgeCrestKind::Clan ? "Clan" : "Ally"; }

Owned<Texture> TextureFrom(const PledgeCrest::Download& crest) {
  PledgeEmblemDecoder::Picture picture = PledgeEmblemDecoder::Decode(*crest.dds);
  // A picture of the full texture size carries rows beyond the crest, which are cut away. One of
  // any other size is used whole.
  if (picture.width == PledgeCrest::Width(crest.kind) && picture.height == PledgeCrest::TextureHeight) {
    picture.pixels = PledgeCrest::VisibleRows(crest.kind, picture.pixels);
    picture.height = PledgeCrest::Height;
  }
  return Texture::Create({.name = Concat(NameOf(crest.kind), " crest ", crest.crestId),
                          .width = picture.width,
                          .height = picture.height,
                          .sampling = {.filter = engine::Filter::Point}},
                         picture.pixels);
}

}  // namespace

void SmallCrestCache::Begin(const std::shared_ptr<GameSession>& session, int gameWorld) {
  if (std::exchange(world, gameWorld) != gameWorld) entries.clear();
  if (owner.lock() == session) return;
  owner = session;
  // Entries without a picture are dropped, so that the new session may ask again for crests that
  // were missing or out of attempts.
  std::erase_if(entries, [](const auto& entry) { return !entry.second.texture; });
}

Texture* SmallCrestCache::Get(PledgeCrestKind kind, std::int32_t crestId, std::int32_t clanId, std::int32_t allyId,
                              double now) {
  if (crestId <= 0) return nullptr;
  const std::uint64_t key = Key(kind, crestId);
  auto found = entries.find(key);
  if (found == entries.end()) {
    // Room is made before the new entry exists, so the count never passes the maximum and the
    // newcomer cannot be the one evicted.
    if (entries.size() >= MaximumEntries) Evict();
    found = entries.emplace(key, Entry()).first;
  }
  Entry& entry = found->second;
  entry.touched = ++clock;
  if (!entry.texture && !entry.missing) Request(entry, kind, crestId, clanId, allyId, now);
  return entry.texture.Get();
}

void SmallCrestCache::Request(Entry& entry, PledgeCrestKind kind, std::int32_t crestId, std::int32_t clanId,
                              std::int32_t allyId, double now) {
  const std::shared_ptr<GameSession> session = owner.lock();
  // The request time starts at minus infinity, so the first request never waits. After three
  // attempts the entry just stays empty.
  if (!session || session->Stage() != SessionStage::InWorld || entry.attempts >= MaximumAttempts ||
      now - entry.requestedAt < RetrySeconds)
    return;
  // The count starts again in each new frame. A fifth crest in one frame returns below without
  // using up an attempt and gets its turn at a later Get.
  if (std::exchange(frame, MainThread::Frame()) != MainThread::Frame()) requestsThisFrame = 0;
  if (requestsThisFrame >= RequestsPerFrame) return;
  ++requestsThisFrame;
  // Noted before sending, so a send that throws also counts as an attempt and waits out the delay.
  entry.requestedAt = now;
  ++entry.attempts;
  try {
    (kind == PledgeCrestKind::Ally ? senders::RequestAllyCrest(*session, crestId, allyId, clanId)
                                   : senders::RequestClanCrest(*session, clanId, crestId))
        .Ignore();
  } catch (const std::exception& error) {
    LogWarning("[Crest] request failed: ", ErrorName(error));
  }
}

void SmallCrestCache::Evict() {
  // Scans all entries for the lowest touch number. The victim may hold a texture, so a pointer
  // from Get must not be kept across later calls.
  entries.erase(std::ranges::min_element(entries, {}, [](const auto& entry) { return entry.second.touched; }));
}

bool SmallCrestCache::Accept(ByteSpan packet) {
  const std::optional<PledgeCrest::Download> crest = PledgeCrest::TryReadDownload(packet);
  if (!crest) return false;
  const auto found = entries.find(Key(crest->kind, crest->crestId));
  if (found == entries.end() || found->second.texture || found->second.attempts == 0) return false;
  Entry& entry = found->second;
  // Assumed missing until a texture exists. This covers both an answer without a picture and one
  // that fails to decode, and Get then stops asking.
  entry.missing = true;
  if (!crest->dds) return true;
  try {
    entry.texture = TextureFrom(*crest);
    entry.missing = false;
  } catch (const std::exception& error) {
    LogWarning("[Crest] invalid ", NameOf(crest->kind), " crest ", crest->crestId, ": ", error.what());
  }
  return true;
}

void SmallCrestCache::Dispose() {
  // Without an owner, a later Get can request nothing until Begin names a session again.
  entries.clear();
  owner.reset();
}

}  // namespace orvessa
