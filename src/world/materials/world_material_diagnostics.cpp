/*
 * Logs, within fixed limits, how the materials of imported map geometry compare with their glTF
 * source. Paths are grouped by region, the folder directly below "maps/". BeforeImport writes one
 * line per region about the graphics state; AfterImport takes a geometry path once, passes its
 * materials by index to an Inspection and ends with a line of totals. Line counts, seen paths and
 * seen signatures are kept per region in process-wide state, so the limits span many imports until
 * Reset clears them.
 */
#include "world/materials/world_material_diagnostics.h"

#include <map>
#include <set>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/gltf/import.h"
#include "engine/gltf/names.h"
#include "engine/render/drawing.h"
#include "engine/render/shader_source.h"
#include "engine/resources.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/process_wide.h"
#include "runtime/text.h"
#include "settings/graphics/game_graphics_settings.h"
#include "world/materials/world_shaders.h"

namespace orvessa {
namespace {

using Limits = WorldMaterialDiagnostics;
// Also limits the region key: a path with a longer one is ignored, not cut.
constexpr int LongestName = 160;

struct TrackedRegion {
  std::string key;
  bool began = false;
  // Lines written so far for the whole region, each checked against its own limit.
  std::size_t samples = 0, anomalies = 0;
  // Geometries holds the full paths already examined; signatures holds the descriptions already
  // logged, which keeps repeats out of the log.
  std::set<std::string> geometries, signatures;
};

struct Tracked {
  std::map<std::string, TrackedRegion> regions;
};

// Returns null when nothing should be recorded: off the main thread, outside development builds,
// for other paths, or when the regions are full. For "assets/maps/harbor/rocks.glb" the inner
// match is at 6, so 7 characters go, the next slash is found at 11 and the key is "maps/harbor".
TrackedRegion* RegionOf(std::string_view path) {
  constexpr std::string_view Maps = "maps/";
  if (!MainThread::IsCurrent() || !Engine::Current().device.facts.isDevelopmentBuild) return nullptr;
  if (!path.starts_with(Maps)) {
    const std::size_t inner = path.find("/maps/");
    if (inner == path.npos) return nullptr;
    path.remove_prefix(inner + 1);
  }
  const std::size_t end = path.find('/', Maps.size());
  // Rejects an empty region name. A path with no further slash gives npos, which exceeds the limit
  // and is rejected too.
  if (end == Maps.size() || end > LongestName) return nullptr;
  const std::string key(path.substr(0, end));
  auto& regions = ProcessWide<Tracked>().regions;
  // When the table is full, regions already in it are still served.
  if (regions.size() >= Limits::MaxRegions && !regions.contains(key)) return nullptr;
  // The pointer stays valid while other regions are added, since map nodes do not move, but not
  // past Reset.
  return &regions.try_emplace(key, key).first->second;
}

template <class... V>
void Write(const V&... values) {
  LogInfo("OVWorldMaterial ", values...);
}

std::string_view Told(bool value) { return value ? "True" : "False"; }
std::string_view NameOf(const Object* object) { return object ? Cut16(object->name, LongestName) : "null"; }
std::string ColorText(Vec4 c) {
  return Format(Culture::Invariant(), "RGBA({0:F3}, {1:F3}, {2:F3}, {3:F3})", c.r, c.g, c.b, c.a);
}

std::string TextureFacts(const Texture* texture) {
  if (!texture) return " texture=null textureSize=none mips=0 wrap=none filter=none aniso=-1";
  // Both arrays are indexed by the enum values of the sampling options, so their order must follow
  // those enums.
  constexpr std::array Wraps{"Repeat", "Clamp", "Mirror", "MirrorOnce"};
  constexpr std::array Filters{"Point", "Bilinear", "Trilinear"};
  const TextureOptions& options = texture->Options();
  const TextureBlock block = BlockOf(options.format);
  // The first field tells the block layout of the format: blocks of side 4 with 16 bytes print as
  // "4x4/16B". Of the wrap modes, only the one for u is shown.
  return Concat(" texture=", block.side, "x", block.side, "/", block.bytes, "B textureSize=", options.width, "x",
                options.height, " mips=", options.levels, " wrap=", Wraps[int(options.sampling.u)],
                " filter=", Filters[int(options.sampling.filter)], " aniso=", options.sampling.anisotropy);
}

// Examines the materials of one file.
class Inspection {
 public:
  Inspection(TrackedRegion& region, std::string_view path)
      : region(region), where(Concat("region=", region.key, " geometry=", path)) {}

  // Raises the totals before a limit can end the call, so the summary stays complete even when
  // lines are dropped. The source is null if the import has more materials than the document
  // lists.
  void Look(std::size_t index, const Material* material, const gltf::Document::Material* source) {
    const std::string_view sourceName = source ? Cut16(source->name, LongestName) : "none";
    const std::string which = Concat(where, " material=", index, " sourceMaterial=", sourceName);
    const int expected = source ? source->base.texture : gltf::None;
    const Vec3 emission = source ? source->emission : Vec3(0);
    // True for a glow factor without a glow texture, which lights the whole surface evenly. An
    // emission of (0, 0.2, 0) with no texture qualifies, and the material is then logged as an
    // anomaly.
    const bool constantGlow = glm::any(glm::greaterThan(emission, Vec3(0))) && source->emissive.texture < 0;
    constantEmissions += constantGlow;
    if (!material || !material->LiveShader()) {
      ++missing;
      // These lines skip the signature check, so repeats also use up the anomaly limit.
      if (region.anomalies >= Limits::MaxAnomalies) return;
      ++region.anomalies;
      return Write("anomaly ", which, " reason=missing-material-or-shader");
    }

    Shader& shader = material->Uses();
    const std::optional<PropertyId> property = TexturePropertyOf(shader);
    const Texture* texture = property ? material->values.TextureOf(*property) : nullptr;
    // A texture is lost only if the source names one. A material that never had one is no anomaly,
    // though it may still raise missingTextures below.
    const bool lost = expected >= 0 && !texture, anomaly = !shader.IsSupported() || lost || constantGlow;
    unsupported += !shader.IsSupported();
    noTextureProperty += !property;
    missingTextures += property && !texture;
    expectedTexturesMissing += lost;

    // Separate budgets keep ordinary samples from using up the room for anomalies.
    std::size_t& written = anomaly ? region.anomalies : region.samples;
    if (written >= (anomaly ? Limits::MaxAnomalies : Limits::MaxSamples)) return;
    const std::string sourceEmission = ColorText(Vec4(emission, 1));
    const std::string shaderFacts = Concat(" shader=", NameOf(&shader), " supported=", Told(shader.IsSupported()));
    const std::string state = Concat(" queue=", material->Queue(), " keywords=", Join(material->Keywords(), ","),
                                     " textureProperty=", property ? property->Name() : "none");
    // The signature leaves out the geometry and the index, so the same source material in a second
    // geometry of the region is logged once. It is stored only after the limit check, so dropped
    // lines leave no trace here.
    if (!region.signatures.insert(Concat(sourceName, sourceEmission, shaderFacts, state, TextureFacts(texture))).second)
      return;
    ++written;
    // Counts the detailed lines of both kinds, but not the missing-material lines above.
    ++samples;
    const PropertyId& glow = gltf::names::EmissiveFactor;
    // In this line, findSame tells whether a lookup by name gives the very shader object that the
    // material uses. False means that the name leads to another object or to none.
    Write(which, " expectedBaseTexture=", expected, " sourceEmission=", sourceEmission,
          " sourceConstantEmission=", Told(constantGlow),
          " actualEmission=", shader.Declares(glow) ? ColorText(material->Vector(glow)) : "none",
          " materialName=", NameOf(material), shaderFacts,
          " findSame=", Told(Engine::Current().resources.ShaderAt(shader.name) == &shader), state,
          " textureName=", NameOf(texture), TextureFacts(texture), " passes=", PassNames(shader));
  }

  void Summarize(std::size_t count, std::size_t inspected) const {
    Write("end scope=geometry-only ", where, " materials=", count, " inspected=", inspected, " missing=", missing,
          " missingTextures=", missingTextures, " noTextureProperty=", noTextureProperty,
          " expectedTexturesMissing=", expectedTexturesMissing, " sourceConstantEmissions=", constantEmissions,
          " unsupported=", unsupported, " samples=", samples, " regionGeometries=", region.geometries.size(),
          " regionGeometryLimit=", Limits::MaxGeometries, " capped=", Told(inspected < count));
  }

 private:
  static std::optional<PropertyId> TexturePropertyOf(const Shader& shader) {
    // The order matters: the first property that the shader declares wins, even if it is empty and
    // a later one holds a texture.
    for (const PropertyId& property :
         {gltf::names::BaseColorTexture.texture, shading::BaseMap, PropertyId("_MainTex")}) {
      if (shader.Declares(property)) return property;
    }
    return {};
  }

  static std::string PassNames(const Shader& shader) {
    constexpr std::size_t MostPasses = 4;
    std::vector<std::string_view> names;
    for (const ShaderPass& pass : shader.Source().passes) {
      if (names.size() < MostPasses) names.push_back(pass.name);
    }
    return Join(names, ",");
  }

  TrackedRegion& region;
  const std::string where;
  int missing = 0, missingTextures = 0, noTextureProperty = 0, expectedTexturesMissing = 0, constantEmissions = 0,
      unsupported = 0, samples = 0;
};

}  // namespace

void WorldMaterialDiagnostics::BeforeImport(std::string_view path) {
  constexpr std::size_t MostKeywords = 32;
  TrackedRegion* region = RegionOf(path);
  // The exchange marks the region as begun, so later geometries of it write no second line.
  if (!region || std::exchange(region->began, true)) return;
  Engine& engine = Engine::Current();
  // Found by name before any material exists, so it may differ from what the materials get. The
  // log line says so itself.
  Shader* shader = engine.resources.ShaderAt(gltf::names::MetallicRoughnessShader);
  const std::span<const std::string> keywords = engine.drawing.GlobalKeywords();
  Write("begin region=", region->key, " api=", engine.device.facts.graphicsApi,
        " quality=", int(GameGraphicsSettings::Preset()), " shaderQuery=", NameOf(shader),
        " querySupported=", Told(shader && shader->IsSupported()),
        " queryIsNotActualMaterial=true globals=", Join(keywords.first(std::min(keywords.size(), MostKeywords)), ","),
        " geometry=", path);
}

void WorldMaterialDiagnostics::AfterImport(std::string_view path, const gltf::Import& import) {
  TrackedRegion* region = RegionOf(path);
  // The path is inserted last, after the limit check, and a path seen before ends the call. A
  // geometry that is imported again therefore adds nothing.
  if (!region || region->geometries.size() >= MaxGeometries || !region->geometries.emplace(path).second) return;
  const std::vector<Ref<Material>> materials = import.Materials();
  const std::vector<gltf::Document::Material>& sources = import.Source().materials;
  const std::size_t inspected = std::min(materials.size(), MaxMaterials);
  Inspection inspection(*region, path);
  // Material i is compared with source i, so this relies on the import keeping the document's
  // order.
  for (std::size_t i = 0; i < inspected; ++i)
    inspection.Look(i, materials[i].Get(), i < sources.size() ? &sources[i] : nullptr);
  inspection.Summarize(materials.size(), inspected);
}

void WorldMaterialDiagnostics::Reset() { ProcessWide<Tracked>().regions.clear(); }

}  // namespace orvessa
