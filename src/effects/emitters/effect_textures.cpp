/*
 * Supplies emitters with textures and the materials built on them, counted by reference and keyed
 * by path. A path is first looked up in the bank map by its file name; if the bank has no such
 * texture or fails to load it, the next Acquire reads the PNG from the effect files. Both loads
 * end in Arrive, which parks a new texture on the idle list until Acquire takes it off, and the
 * last Release puts it back. The idle list holds just the loaded entries without references, so
 * trimming it cannot touch one that is loading or in use.
 */
#include "effects/emitters/effect_textures.h"

#include "data/tables/built_in_table.h"
#include "effects/skills/effect_component.h"
#include "import/texture_bank/texture_bank.h"
#include "measure/game_performance.h"
#include "measure/memory_pressure.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

// Parallel lists: ids[i] is the bank's id for the file name keys[i].
struct BankMap {
  std::vector<std::string> keys, ids;
};
void Fields(auto& json, BankMap& map) {
  json("keys", map.keys);
  json("ids", map.ids);
}

// The numbers are stored in the material as they are, so the gaps matter: OneMinusSrcColor is 6
// because it follows SrcAlpha = 5.
enum Factor { Zero, One, DstColor, SrcColor, SrcAlpha = 5, OneMinusSrcColor, OneMinusSrcAlpha = 10 };

// Returns the blend factors of source and destination.
std::pair<int, int> Blend(int drawStyle) {
  switch (drawStyle) {
    case EffectData::StyleSolid: return {One, Zero};
    // When the two products are added, this gives twice source times destination, so a source of
    // 0.5 leaves the background unchanged.
    case EffectData::StyleModulate: return {DstColor, SrcColor};
    // Gives source + destination * (1 - source): 0.5 over 0.5 becomes 0.75 and cannot pass 1.
    case EffectData::StyleScreen: return {One, OneMinusSrcColor};
    case EffectData::StyleTint: return {DstColor, OneMinusSrcAlpha};
    case EffectData::StyleDarken: return {Zero, OneMinusSrcColor};
    case EffectData::StyleBrighten: return {SrcAlpha, One};
    default: return {SrcAlpha, OneMinusSrcAlpha};
  }
}

// Without a slash, rfind gives npos, and npos + 1 wraps to 0, so the whole path is returned.
std::string_view FileName(std::string_view path) { return path.substr(path.rfind('/') + 1); }

// Returns nothing for a missing, damaged or oversized file.
Task<std::optional<Bitmap>> Decode(EffectFiles::Reading reading) {
  co_await ToWorker();
  const std::optional<Bytes> file = co_await reading;
  try {
    // These two errors count as "no picture", which LoadFromFiles turns into Missing. Other
    // exceptions reach LoadFromFiles and become Unreadable, which can be tried again.
    if (file) co_return DecodePng(*file, EffectTextures::LargestSide);
  } catch (const DataError&) {
  } catch (const NotSupportedError&) {
  }
  co_return std::nullopt;
}

// Runs detached, so it owns copies of all it needs. A failed id is logged and skipped;
// cancellation ends the whole run without the summary.
Task<> PrepareAll(std::shared_ptr<TextureBank> bank, std::vector<std::string> ids, CancelToken token) {
  co_await ToWorker();
  int ready = 0;
  for (const std::string& id : ids) {
    try {
      token.ThrowIfCancelled();
      co_await bank->Prepare(id, {}, token);
      ++ready;
    } catch (const CancelledError&) {
      co_return;
    } catch (const Error& error) {
      LogWarning("OVEffectTexture prefetch failed · ", id, " · ", error.what());
    }
  }
  LogInfo("OVEffectTexture prefetched ", ready, "/", ids.size(), " from bank ", bank->Version());
}

}  // namespace

// Under memory pressure every idle texture goes at once; those in use stay.
EffectTextures::EffectTextures(const EffectFiles& files, Clock& clock)
    : files(files), clock(clock), memoryPressure(MemoryPressure::Trim().Subscribe([this] { TrimIdle(0); })) {}

// PrepareAll has no link to this object and may still be running, so it is ended through its
// token.
EffectTextures::~EffectTextures() {
  StopTasks();
  bankLoads.Cancel();
}

// Read once. The empty map is stored before the table is read, so an error or lists of unequal
// length leave it empty from then on.
const std::map<std::string, std::string, std::less<>>& EffectTextures::BankIds() {
  if (bankIds) return *bankIds;
  bankIds.emplace();
  const auto map = ReadTableOrEmpty<BankMap>("SkillEffects/texture-bank");
  if (map.keys.size() == map.ids.size()) {
    for (std::size_t i = 0; i < map.keys.size(); ++i) (*bankIds)[map.keys[i]] = map.ids[i];
  }
  return *bankIds;
}

void EffectTextures::UseBank(std::shared_ptr<TextureBank> next) {
  if (next == bank) return;
  bank = std::move(next);
  // The new source is in place before the old one is cancelled, so later loads get a live token.
  std::exchange(bankLoads, {}).Cancel();
  // Forgetting failed entries lets the new bank be asked for them. Loading entries must stay,
  // because Arrive looks them up with at().
  std::erase_if(entries, [](const auto& row) { return row.second.state != State::Loading && !row.second.texture; });
  if (!bank || !bank->SupportsPreparation()) return;
  std::vector<std::string> ids;
  for (const auto& [name, id] : BankIds()) ids.push_back(id);
  PrepareAll(bank, std::move(ids), bankLoads.Token()).Detach();
}

// A path that already has an entry is left alone, even if its load failed.
void EffectTextures::Warm(const std::string& path) {
  if (EffectFiles::IsIn(EffectFiles::Textures, path) && !entries.contains(path) && StartBankLoad(path))
    GamePerformance::Increment("Combat.SourceTextureWarms");
}

Texture* EffectTextures::Acquire(const std::string& path) {
  if (!EffectFiles::IsIn(EffectFiles::Textures, path)) return nullptr;
  const Entry* known = FindRow(entries, path);
  // A new path goes to the files only if the bank cannot start a load. Missing is final until
  // UseBank, and Unreadable waits for retryAt.
  const bool fromFiles =
      known ? known->state == State::NotInBank || (known->state == State::Unreadable && clock.Now() >= known->retryAt)
            : !StartBankLoad(path);
  if (fromFiles) LoadFromFiles(path).Detach();
  // This at() relies on both loaders adding their entry before they first suspend.
  Entry& entry = entries.at(path);
  if (entry.state != State::Loaded) return nullptr;
  GamePerformance::Increment("Combat.SourceTextureHits");
  if (entry.references++ == 0) idle.remove(path);
  return entry.texture.Get();
}

// NotInBank and Unreadable count as pending because a later Acquire can start another load.
bool EffectTextures::Pending(const std::string& path) const {
  const Entry* entry = FindRow(entries, path);
  return entry && entry->state != State::Loaded && entry->state != State::Missing;
}

bool EffectTextures::StartBankLoad(const std::string& path) {
  const std::string* id = bank ? FindRow(BankIds(), FileName(path)) : nullptr;
  if (id) LoadFromBank(path, *id).Detach();
  return id != nullptr;
}

Task<> EffectTextures::LoadFromBank(std::string path, std::string id) {
  // The Loading entry keeps a second Acquire from starting the same load again.
  entries[path] = {.fromBank = true};
  // UseBank may replace the bank and the token source while this load is suspended, so it keeps
  // its own.
  const std::shared_ptr<TextureBank> from = bank;
  const CancelToken token = bankLoads.Token();
  Owned<Texture> texture;
  try {
    const TextureBankTexture record = co_await from->Resolve(id, {}, token);
    const TextureBank::Request request{
        .id = id, .linear = record.kind == "linear" || record.kind == "normal", .maxMips = 1};
    texture = co_await from->Load(request, Wrap::Repeat, token);
    GamePerformance::Increment("Combat.SourceBankTextureLoads");
  } catch (const CancelledError&) {
  } catch (const std::exception& error) {
    LogWarning("OVEffectTexture bank load failed · ", id, " · ", error.what());
  }
  // After a failure or cancellation the texture is still empty, and the path falls back to the
  // files.
  Arrive(path, std::move(texture), State::NotInBank);
}

Task<> EffectTextures::LoadFromFiles(std::string path) {
  // Clears what the bank load left, above all fromBank, which would flip the picture in
  // MaterialOf.
  entries[path] = {};
  try {
    Owned<Texture> texture;
    if (const std::optional<Bitmap> picture = co_await Decode(files.Read(path, ".png"))) {
      texture = Texture::Create({.name = Concat("Effect ", FileName(path)),
                                 .width = picture->width,
                                 .height = picture->height,
                                 .linear = true,
                                 .sampling = {.u = Wrap::Repeat, .v = Wrap::Repeat}},
                                picture->pixels);
      GamePerformance::Increment("Combat.SourceTextureLoads");
    }
    Arrive(path, std::move(texture), State::Missing);
  } catch (const CancelledError&) {
    // retryAt stays 0 here, so a cancelled read need not wait as a failed one does.
    Arrive(path, nullptr, State::Unreadable);
  } catch (const std::exception& error) {
    LogWarning("OVEffectTexture file failed · ", path, " · ", error.what());
    // A failure at 50 seconds may be tried again from 60.
    entries.at(path).retryAt = clock.Now() + RetrySeconds;
    Arrive(path, nullptr, State::Unreadable);
  }
}

// A texture arrives without references and therefore starts out idle.
void EffectTextures::Arrive(const std::string& path, Owned<Texture> texture, State otherwise) {
  Entry& entry = entries.at(path);
  entry.state = texture ? State::Loaded : otherwise;
  entry.texture = std::move(texture);
  if (entry.texture) Park(path);
}

// Materials are made once for each shader and draw style and live in the entry, so they go when
// the texture is trimmed. Hence null for a texture without references, which could be trimmed at
// any time.
Material* EffectTextures::MaterialOf(const std::string& path, Shader& shader, int drawStyle) {
  static const PropertyId MainTex("_MainTex"), Tiling("_MainTex_ST"), Source("_SrcBlend"), Destination("_DstBlend"),
      Mode("_Mode"), WritesDepth("_ZWrite");
  const auto found = entries.find(path);
  if (found == entries.end() || found->second.references == 0) return nullptr;
  Entry& entry = found->second;
  Owned<Material>& material = entry.materials[{shader.Id(), drawStyle}];
  if (material) return material.Get();
  material = Material::Create(shader, Concat("Source layer ", FileName(path), " ", drawStyle));
  Values& values = material->values;
  values.Set(MainTex, Ref<Texture>(entry.texture));
  // Scale -1 and offset 1 turn v into 1 - v, so 0.25 reads 0.75.
  if (entry.fromBank) values.Set(Tiling, Vec4(1, -1, 0, 1));  // the bank keeps the top row first
  values.Set(Source, Blend(drawStyle).first);
  values.Set(Destination, Blend(drawStyle).second);
  values.Set(Mode, float(drawStyle));
  values.Set(WritesDepth, int(drawStyle == EffectData::StyleSolid));
  GamePerformance::Increment("Combat.SourceMaterialsCreated");
  return material.Get();
}

// Unknown paths and surplus calls are ignored, so the count cannot fall below zero.
void EffectTextures::Release(const std::string& path) {
  const auto found = entries.find(path);
  if (found != entries.end() && found->second.references > 0 && --found->second.references == 0) Park(path);
}

void EffectTextures::Park(const std::string& path) {
  idle.push_back(path);
  TrimIdle(IdleRetained);
}

void EffectTextures::TrimIdle(int keep) {
  // The front is the texture idle for longest. It is popped only after the erase, which needs it
  // as the key.
  for (; Idle() > std::max(0, keep); idle.pop_front()) entries.erase(idle.front());
}

}  // namespace orvessa
