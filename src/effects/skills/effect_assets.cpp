/*
 * Loads the effect library and its components in the background and hands out whatever has
 * arrived. Preload is a small state machine that Shared advances on each call: start a parse,
 * wait, then take over the result or try again. Components go through a cache that Pump moves
 * forward, and each arrival starts loading its meshes. The blocking variants drive the same steps
 * in a waiting loop.
 */
#include "effects/skills/effect_assets.h"

#include "effects/emitters/source_skill_emitter.h"
#include "runtime/resources.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Loading = LoadCache<EffectData::Component>::Load;

// Parses on a worker to keep the frame free. A missing file and one that cannot be parsed both end
// as null.
Loading Load(EffectFiles::Reading reading) {
  co_await ToWorker();
  const std::optional<Bytes> file = co_await reading;
  std::optional<EffectData::Component> component = file ? EffectData::ParseComponent(AsText(*file)) : std::nullopt;
  co_return component ? std::make_shared<EffectData::Component>(std::move(*component)) : nullptr;
}

}  // namespace

EffectAssets::EffectAssets(Clock& clock)
    : EmitterStock(clock),
      components(
          ComponentsRetained, [this](const std::string& path) { return Load(files.Read(path, ".json")); },
          [this](Snapshot<EffectData::Component>& arrived) {
            for (const EffectData::Emitter& record : arrived->emitters) meshes.Prefetch(record.mesh);
            return Loading();
          }) {}

void EffectAssets::Preload() {
  if (library || (parsing && !parsing.IsCompleted())) return;
  // Taking the task out leaves `parsing` empty, so after a failure the same call can go on to
  // start the next attempt.
  if (const auto parsed = std::exchange(parsing, {})) {
    if (!parsed.Error()) {
      library = parsed.Wait();
      return;
    }
    ++parseFailures;
  }
  if (parseFailures >= ParseAttempts) return;
  std::optional<Bytes> catalog = ReadResource("SkillEffects/catalog", "json");
  if (!catalog) {
    // A missing catalog will not appear by trying again, so this uses up all attempts at once.
    parseFailures = ParseAttempts;
    return;
  }
  // The worker owns its copies of the bytes. Missing items become empty input instead of stopping
  // the parse, and a later Preload collects the result or the error.
  parsing = RunOnWorker(
      [catalog = std::move(*catalog), items = ReadResource("SkillEffects/items", "json").value_or(Bytes())] {
        return std::make_shared<const EffectData::Library>(
            EffectData::Library::Parse(SkipMark(AsText(catalog)), SkipMark(AsText(items))));
      });
  parsing.Ignore();
}

// A library that was parsed but is not ready gives null and is not parsed again, because Preload
// stops as soon as one is set.
const EffectData::Library* EffectAssets::Shared() {
  Preload();
  return library && library->Ready() ? library.get() : nullptr;
}

const EffectData::Library* EffectAssets::LoadBlocking() {
  Preload();
  // Also ends at once if no parse was started, for instance without a catalog.
  BlockUntil([this] { return !parsing || parsing.IsCompleted(); });
  return Shared();
}

void EffectAssets::Prefetch(const std::string& path) {
  if (ComponentPath(path)) components.Prefetch(path);
}

Snapshot<EffectData::Component> EffectAssets::GetComponent(const std::string& path) {
  return ComponentPath(path) ? components.TryGet(path).value_or(nullptr) : nullptr;
}

void EffectAssets::Pump() {
  components.Pump();
  meshes.Pump();
}

bool EffectAssets::Warm(const std::string& path) {
  const Snapshot<EffectData::Component> component = GetComponent(path);
  // A null component counts as done unless it is still loading, so a bad file does not keep
  // callers waiting forever.
  if (!component) return !IsLoading(path);
  bool done = true;
  // `&=` evaluates the call even when done is already false, so all emitters start loading in the
  // first pass.
  for (const EffectData::Emitter& record : component->emitters) done &= SourceSkillEmitter::Warm(record, *this);
  return done;
}

bool EffectAssets::WarmSkill(int skill, int level) {
  if (!Shared()) return false;
  bool done = true;
  library->ForEachStage(skill, level,
                        [&](auto&, int, const EffectData::Binding& stage) { done &= Warm(stage.component); });
  return done;
}

Snapshot<EffectData::Component> EffectAssets::GetComponentBlocking(const std::string& path) {
  Prefetch(path);
  // The condition pumps the cache itself, since the frame's own Pump does not run while this
  // blocks.
  if (files.HasReader()) BlockUntil([&] { return components.Pump(), !components.Loads(path); });
  const Snapshot<EffectData::Component> component = GetComponent(path);
  if (component) {
    // The arrival of the component merely started its meshes, so they are waited for here.
    for (const EffectData::Emitter& record : component->emitters) meshes.LoadMeshBlocking(record.mesh);
  }
  return component;
}

void EffectAssets::WarmSkillBlocking(int skill, int level) {
  if (!Shared()) return;
  library->ForEachStage(skill, level,
                        [&](auto&, int, const EffectData::Binding& stage) { GetComponentBlocking(stage.component); });
}

void EffectAssets::WarmAbnormalBlocking(int abnormal) {
  if (!Shared()) return;
  for (const EffectData::Abnormal& record : library->GetAbnormals(abnormal)) GetComponentBlocking(record.component);
}

}  // namespace orvessa
