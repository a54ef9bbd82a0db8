/*
 * Turns a line of words into an action on the running client and a text answer. Run finds the
 * first word in the Commands table and passes the handler a Call, which bundles the features, the
 * two probes and the remaining words. Handlers read their arguments through Call, so bad numbers
 * end in an ArgumentError in one uniform way. Several handlers treat an unknown first word as a
 * plain request for the current status.
 */
#include "client/developer_commands.h"

#include <algorithm>

#include "actors/actor_features.h"
#include "audio/audio_features.h"
#include "client/client_features.h"
#include "diagnostics/probes/actor_render_probe.h"
#include "diagnostics/probes/world_render_probe.h"
#include "diagnostics/sandbox/performance_tools.h"
#include "host/host_world.h"
#include "hud/others_hud.h"
#include "measure/perf_flags.h"
#include "settings/graphics/game_graphics_settings.h"
#include "world/drawing/world_chunk_draw_merge.h"
#include "world/materials/world_fx_materials.h"
#include "world/materials/world_lit_materials.h"
#include "world/materials/world_material_fixes.h"
#include "world/materials/world_water_materials.h"

namespace orvessa {
namespace {

constexpr int ShadersShown = 14;

// One call of a command. `words` are those after the command's name.
struct Call {
  // Gives an empty word beyond the end, so handlers can compare optional words without checking
  // the count first.
  std::string_view Word(std::size_t index) const { return index < words.size() ? words[index] : ""; }
  double Number(std::size_t index) const {
    const std::optional<double> number = ParseDouble(Word(index));
    if (!number) throw ArgumentError(Concat("'", Word(index), "' is no number"));
    return *number;
  }
  int Whole(std::size_t index) const {
    const std::optional<int> number = ParseInteger<int>(Word(index));
    if (!number) throw ArgumentError(Concat("'", Word(index), "' is no whole number"));
    return *number;
  }
  // Returns all words from `index` on.
  std::string Text(std::size_t index) const { return Join(words.subspan(std::min(index, words.size())), " "); }

  ClientFeatures& f;
  WorldRenderProbe& world;
  ActorRenderProbe& actors;
  // Only a view of the caller's words, so a handler must copy whatever is to be kept after it
  // returns.
  std::span<const std::string_view> words;
};

std::string Changed(int count) { return Concat("changed=", count); }

// Hiding comes first, so the description already reflects it. Any other first word gives the
// description alone.
std::string World(const Call& call) {
  if (call.Word(0) == "hide")
    LogInfo("OVSandbox world hide ", call.Word(1), " changed=", call.world.Hide(call.Word(1)));
  return call.world.Describe(ShadersShown);
}

// For the switches, 0 passes false and any other number true, so "skins lit 2" does the same as
// "skins lit 1". Only "bones" insists on a whole number.
std::string Skins(const Call& call) {
  const std::string_view what = call.Word(0);
  if (what == "shadows") return Changed(call.actors.Shadows(call.Number(1) != 0));
  if (what == "bones") return Changed(call.actors.Quality(call.Whole(1)));
  if (what == "hide") return Changed(call.actors.Hide(call.Number(1) != 0));
  if (what == "lit") return Changed(call.actors.Lit(call.Number(1) != 0));
  return call.actors.Describe();
}

// Affects only what is loaded from now on.
std::string Materials(const Call& call) {
  // Only the exact word "1" switches on; any other word, or none, switches off.
  const bool on = call.Word(1) == "1";
  const std::string_view what = call.Word(0);
  if (what == "share")
    PerfFlags::Set("sharematerials", on);
  else if (what == "hide")
    WorldMaterialFixes::hideEmpty = on;
  else if (what == "fx")
    WorldFxMaterials::enabled = on;
  else if (what == "water")
    WorldWaterMaterials::enabled = on;
  else if (what == "lit")
    WorldLitMaterials::enabled = on;
  else
    throw ArgumentError("materials share|hide|fx|water|lit 0|1");
  return Concat(what, '=', int(on));
}

std::string Preview(const Call& call) {
  WorldEnvironment& around = call.f.scenery.environment;
  // The lower limit is -1, one below the first index of Previews. With four previews the range is
  // -1 to 3: 9 becomes 3, -5 becomes -1, and 2.7 is cut to 2.
  if (call.Word(0) == "weather")
    around.weather.preview = int(std::clamp(call.Number(1), -1.0, double(WorldWeather::Previews.size() - 1)));
  else if (call.Word(0) == "sea")
    around.sea.preview = float(std::clamp(call.Number(1), -1.0, 1.0));
  else
    throw ArgumentError("preview weather|sea NUMBER");
  return Concat("weather=", around.weather.preview, " sea=", around.sea.preview);
}

std::string Report(const Call& call) {
  PerformanceReport& report = call.f.performance->report;
  const std::string_view what = call.Word(0);
  // A bare "start" must take the overload without arguments, or the report would be given an empty
  // text. "report start night run" passes "night run".
  if (what == "start")
    call.words.size() > 1 ? report.Start(call.Text(1)) : report.Start();
  else if (what == "stop")
    report.Stop().Detach();
  else if (what == "mark")
    report.Mark("mark", call.Text(1));
  return report.Status();
}

// Starts the scenario whose name begins with the word; without a word, stops the running one.
std::string Scenario(const Call& call) {
  SandboxScenarios& scenarios = call.f.performance->scenarios;
  call.words.empty() ? scenarios.Cancel() : scenarios.Start(call.Word(0));
  return Concat("running=", scenarios.Running());
}

// Whose effects are shown: 0 everybody's, 1 the player's, 2 nobody's.
std::string Graphics(const Call& call) {
  // The number is parsed before the first word is checked, so a missing number is reported as such
  // and not with the usage text. The range check keeps the cast to EffectsQuality within the
  // enumeration: 3 is refused.
  const int shown = call.Whole(1);
  if (call.Word(0) != "effects" || shown < 0 || shown > int(EffectsQuality::Off))
    throw ArgumentError("gfx effects 0|1|2");
  GameGraphicsSettings::SetEffects(EffectsQuality(shown));
  return Concat("effects=", shown);
}

std::string Record(const Call& call) {
  GamePerformanceRecorder& recorder = call.f.performance->Recorder();
  const std::string_view what = call.Word(0);
  if (what == "start")
    recorder.StartRecording(call.Text(1));
  else if (what == "stop")
    recorder.StopRecording("manual");
  return Concat(recorder.RecordingStatus(), ' ', recorder.SessionFile());
}

// Any other word becomes a mark, so "route bridge" marks "bridge", while a bare "route" only reads
// the status.
std::string Route(const Call& call) {
  GamePerformanceRecorder& recorder = call.f.performance->Recorder();
  const std::string_view what = call.Word(0);
  if (what == "start")
    recorder.StartBenchmarkCapture();
  else if (what == "stop")
    recorder.StopBenchmarkRecording("manual");
  else if (!what.empty())
    recorder.MarkBenchmark(what);
  return recorder.BenchmarkStatus();
}

// The handler is a plain function pointer, so a lambda in the table must not capture anything; all
// it needs has to come through Call.
struct Command {
  std::string_view name;
  std::string (*run)(const Call&);
};
constexpr Command Commands[] = {
    {"world", World},
    {"skins", Skins},
    {"materials", Materials},
    {"preview", Preview},
    {"report", Report},
    {"scenario", Scenario},
    {"gfx", Graphics},
    {"record", Record},
    {"route", Route},
    {"mergeinfo", [](const Call&) { return WorldChunkDrawMerge::Describe(); }},
    {"stream", [](const Call& call) { return call.f.host.Streaming().status.DescribeStreaming(); }},
    {"plates", [](const Call& call) { return call.f.othersHud->nameplates.NameplateMeshStats(); }},
    {"crowdinfo", [](const Call& call) { return call.f.actorFeatures->crowd.Describe(); }},
    {"flags", [](const Call&) { return PerfFlags::Describe(); }},
    {"edges",
     [](const Call& call) {
       // The first word must be a whole number; the second counts as on only when it is "1".
       call.f.scenery.renderBudget.SetEdgeOptions(call.Whole(0), call.Word(1) == "1");
       return Concat("antialiasing=", call.f.scenery.renderBudget.PostAntialiasing());
     }},
    {"audio",
     [](const Call& call) {
       call.f.audio->game.RestartAudioOutput("sandbox");
       return std::string("restarted");
     }},
};

}  // namespace

// Defined here to keep the probe headers out of developer_commands.h.
struct DeveloperCommands::Probes {
  explicit Probes(Engine& engine) : world(engine.scene), actors(engine) {}

  WorldRenderProbe world;
  ActorRenderProbe actors;
};

// Runs while ClientFeatures is still being built, so it may read only engine, which is bound
// first. The other features are reached through f when a command runs.
DeveloperCommands::DeveloperCommands(ClientFeatures& features)
    : f(features), probes(std::make_unique<Probes>(features.engine)) {}

// Defaulted here because std::unique_ptr can delete Probes only where that type is complete.
DeveloperCommands::~DeveloperCommands() = default;

// Expects at least one word, because the first is read without a check. Names must match exactly,
// and nullopt leaves the caller free to try the words elsewhere.
std::optional<std::string> DeveloperCommands::Run(std::span<const std::string_view> words) {
  const auto command = std::ranges::find(Commands, words.front(), &Command::name);
  if (command == std::end(Commands)) return {};
  return command->run({f, probes->world, probes->actors, words.subspan(1)});
}

}  // namespace orvessa
