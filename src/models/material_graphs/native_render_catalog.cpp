/*
 * Checks a render manifest against the captured material graphs and keeps the result as shared,
 * constant bindings. The constructor checks the outer limits and hands the work to a Reader, which
 * first loads the programs and then reads the materials one by one. For a material it compares the
 * described form with the strings stored in the source package, and each stage with the captured
 * nodes. Finish must come last, because it compares totals gathered over all materials. Afterwards
 * Material and TryMaterial find a binding by package and export index.
 */
#include "models/material_graphs/native_render_catalog.h"

#include <algorithm>
#include <unordered_set>

#include "content/trust/sha256_digest.h"
#include "models/material_graphs/native_program_text.h"
#include "runtime/base64.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Location = Snapshot<MaterialNodeLocation>;
using Samplers = std::map<int, std::string>;

constexpr std::size_t MaxPrograms = 4096, MaxMaterials = 65'536, MaxText = 16'384;
constexpr int PackageVersion = 133, LicenseeVersion = 40;

bool IsAscii(char sign) { return static_cast<Byte>(sign) <= 0x7F; }

// The source hash is left out of the key on purpose: a node from a different version of the
// package still finds the place, and Material can then report the difference.
std::string PlaceKey(const MaterialNodeLocation& source) {
  return MaterialNodeKey(source.package, "", source.node.exportIndex);
}

// Returns the text only if it agrees with the stored bytes. "abc" needs a count of 4 and four
// bytes, the last of them zero. The returned reference points into `stored`, which must outlive
// it.
const std::string& TextOf(const NativeRenderString& stored) {
  Demand(stored.text.size() <= MaxText, "Incomplete native string");
  const Bytes bytes = FromBase64(stored.data);
  if (stored.count == 0) {
    Demand(stored.encoding == "empty" && bytes.empty() && stored.text.empty(), "Native empty string differs");
    return stored.text;
  }
  Demand(stored.encoding == "ansi-bytes" && stored.count == std::ssize(bytes) &&
             bytes.size() == stored.text.size() + 1 && bytes.back() == 0,
         "Native string serialization differs");
  // The sizes are already known to differ by just the closing zero, so starts_with amounts to full
  // equality here.
  Demand(std::ranges::all_of(stored.text, IsAscii) && AsText(bytes).starts_with(stored.text),
         "Native string bytes/text differ");
  return stored.text;
}

Samplers SamplersOf(const std::vector<NativeRenderSampler>& list) {
  Demand(list.size() <= NativeProgramText::Stages, "Incomplete native sampler inventory");
  Samplers samplers;
  // Stages run from 0 to 6. emplace reports a stage that is listed twice, even with the same
  // dimension.
  for (const auto& [stage, dimension] : list)
    Demand(stage >= 0 && stage < NativeProgramText::Stages &&
               (dimension == NativeProgramText::Flat || dimension == NativeProgramText::Cube) &&
               samplers.emplace(stage, dimension).second,
           "Invalid/duplicate native sampler");
  return samplers;
}

void DemandSame(const Samplers& a, const Samplers& b) {
  // The sizes are compared first only to give a more precise message. Equal counts with different
  // stages still fail in the next line.
  Demand(a.size() == b.size(), "Native sampler inventory differs");
  Demand(a == b, "Native sampler dimension differs");
}

// Accepts a program only if its hash matches its source and the samplers it declares are just
// those found in that source. A declared sampler that the code does not use is refused as well.
Snapshot<NativeProgram> ProgramOf(const NativeRenderProgram& program) {
  // Zero characters are excluded because a material stores the same code as a zero-terminated
  // string.
  Demand(std::ranges::all_of(program.source, IsAscii) && program.source.find('\0') == std::string::npos,
         "Unsupported native source encoding");
  Demand(!program.source.empty() && program.source.size() <= MaxText &&
             FastSha256::Hash(AsBytes(program.source)).Matches(program.sha256),
         "Native program source/hash differs");
  const Samplers declared = SamplersOf(program.samplers);
  DemandSame(declared, NativeProgramText::SampledStages(program.source));
  return std::make_shared<const NativeProgram>(program.sha256, program.source, declared);
}

// The letter case of a path is ignored here, though the same reference must match the stored
// string exactly.
void CheckQualifiedPath(const NativeRenderNode& described, const MaterialNodeLocation& node) {
  Demand(EqualsNoCase(described.reference, QualifiedName(node)), "Native qualified stage path differs");
}

}  // namespace

// Reads the materials of one manifest.
class NativeRenderCatalog::Reader {
 public:
  // Programs are loaded before any material, as UseProgram looks them up by hash. Two entries with
  // the same hash are refused.
  Reader(const NativeRenderManifest& manifest, const MaterialGraphCatalog& graphs, const VerifyImage& verifyImage)
      : manifest(manifest), graphs(graphs), verifyImage(verifyImage) {
    for (const NativeRenderProgram& program : manifest.programs)
      Demand(programs.emplace(program.sha256, ProgramOf(program)).second, "Duplicate native source program");
  }

  Binding Read(const NativeRenderMaterial& material) {
    NativeMaterialBinding binding{NodeOf(material)};
    const NativeRenderLayout& layout = material.nativeLayout;
    // Both stage lists must have equal length, since ReadStage indexes them with the same number.
    Demand(layout.packageVersion == PackageVersion && layout.licenseeVersion == LicenseeVersion &&
               layout.stages.size() <= NativeProgramText::Stages && layout.stages.size() == material.stages.size(),
           "Native material stage layout differs");
    const Samplers samplers = SamplersOf(material.samplers);
    binding.program = UseProgram(TextOf(layout.shaderCode), material.programSha256, samplers);
    for (std::size_t k = 0; k < layout.stages.size(); ++k)
      binding.stages.push_back(ReadStage(material, samplers, static_cast<int>(k)));
    // The map is ordered, so its last key is the highest stage. Samplers for stages 0 and 2 need
    // at least three stages; if the highest exists, the lower ones do too.
    Demand(samplers.empty() || samplers.rbegin()->first < std::ssize(layout.stages), "Sampled native stage absent");
    return std::make_shared<const NativeMaterialBinding>(std::move(binding));
  }

  void Finish() const {
    // `used` receives only hashes found in `programs`, so equal sizes mean that each program
    // serves at least one material.
    Demand(used.size() == programs.size() && unavailable == manifest.unresolvedStageOccurrences,
           "Native program/unavailable coverage differs");
  }

  // Counts stages, not distinct textures: one undelivered texture in two stages adds 2.
  int unavailable = 0;

 private:
  // Serves materials, textures and modifiers alike, as they share these field names. The package
  // hash comes from the captured graphs, because the manifest's descriptions carry none.
  Location NodeOf(const auto& described) const {
    const Location& location =
        graphs.Node(described.package, graphs.PackageHash(described.package), described.exportIndex);
    const MaterialNode& node = location->node;
    Demand(node.object == described.object && node.className == described.className &&
               node.serializedSha256 == described.serializedSha256,
           "Native render source identity differs");
    return location;
  }

  // A material without code must have neither a hash nor samplers, and gets a null program.
  // Otherwise its code must equal the program's source, not merely name its hash. Materials with
  // the same code share one program object.
  Snapshot<NativeProgram> UseProgram(const std::string& code, const std::string& sha256, const Samplers& samplers) {
    if (code.empty()) {
      Demand(sha256.empty() && samplers.empty(), "Empty material source has executable binding");
      return nullptr;
    }
    const auto found = programs.find(sha256);
    Demand(found != programs.end() && found->second->source == code, "Material native code/program differs");
    DemandSame(samplers, found->second->samplers);
    used.insert(sha256);
    return found->second;
  }

  NativeStageBinding ReadStage(const NativeRenderMaterial& material, const Samplers& samplers, int k) {
    const NativeRenderStage& stage = material.stages[k];
    const NativeRenderSourceStage& stored = material.nativeLayout.stages[k];
    Demand(stage.stage == k && stage.ownerPackage == material.package &&
               stage.ownerExportIndex == material.exportIndex && stage.programSha256 == material.programSha256 &&
               stored.modifiers.size() == stage.modifiers.size(),
           "Native stage owner/modifier count differs");
    const auto sampler = samplers.find(k);
    const bool sampled = sampler != samplers.end();
    // The stage's own statement must agree with the samplers in both directions, and an unsampled
    // stage must have an empty dimension.
    Demand(sampled == stage.sampledByProgram && stage.programSampleDimension == (sampled ? sampler->second : ""),
           "Native stage sample binding differs");

    NativeStageBinding binding{k,
                               stage.programSampleDimension,
                               sampled,
                               stage.texture.inTextureBank,
                               stage.texture.issue,
                               TextureOf(stage.texture)};
    // The described reference must equal the string in the source package, and the next line ties
    // it to the captured node. Together they link the stored bytes to that node.
    Demand(stage.texture.reference == TextOf(stored.texture), "Native stage texture literal differs");
    CheckQualifiedPath(stage.texture, *binding.texture);
    CheckDelivery(binding);
    for (std::size_t i = 0; i < stage.modifiers.size(); ++i) {
      const Location node = NodeOf(stage.modifiers[i]);
      Demand(stage.modifiers[i].reference == TextOf(stored.modifiers[i]), "Native modifier literal differs");
      CheckQualifiedPath(stage.modifiers[i], *node);
      binding.modifiers.push_back(node);
    }
    return binding;
  }

  // A texture is either delivered without an issue, or it is a cubemap or fire texture with an
  // issue that says why not. Other classes may not be missing.
  void CheckDelivery(const NativeStageBinding& stage) {
    const std::string& className = stage.texture->node.className;
    if (stage.inTextureBank) {
      verifyImage(*stage.texture);
      Demand(stage.issue.empty(), "Available stage carries unresolved issue");
    } else {
      Demand((className == MaterialClass::Cubemap || className == MaterialClass::Fire) && !stage.issue.empty(),
             "Unsupported unavailable native stage");
      ++unavailable;
    }
    // This holds for undelivered textures too. The reverse is not demanded: a cubemap may sit in a
    // stage that is not sampled as a cube.
    Demand(stage.dimension != NativeProgramText::Cube || className == MaterialClass::Cubemap,
           "Cube sampler source is not a captured cubemap");
  }

  // Returns the texture's node. Procedural textures are described without their export index.
  Location TextureOf(const NativeRenderNode& texture) const {
    // Only an undelivered fire texture with export index 0 takes the path below. Any other texture
    // must be found by its export index.
    if (texture.exportIndex != 0 || texture.className != MaterialClass::Fire || texture.inTextureBank)
      return NodeOf(texture);
    Demand(manifest.proceduralSource.has_value(), "Missing native procedural source identities");
    const NativeProceduralSource& source = *manifest.proceduralSource;
    Location match;
    for (const NativeSerializedObject& object : source.serializedObjects) {
      if (object.object != texture.object || object.className != texture.className) continue;
      // The object is looked up by the hash of its package, as the procedural source gives no
      // package path. The node found supplies the path, which must equal the one described.
      const Location& found = graphs.SourceNode(source.sourcePackageSha256, object.exportIndex, object.object,
                                                object.className, object.sha256);
      // `match` is still null at the first hit, so a second hit fails here, even for the same
      // node.
      Demand(!match && found->package == texture.package, "Ambiguous/different native procedural stage");
      match = found;
    }
    Demand(match != nullptr, "Native procedural stage is not captured");
    return match;
  }

  // These references are borrowed, which is enough because the Reader lives only inside the
  // catalog's constructor.
  const NativeRenderManifest& manifest;
  const MaterialGraphCatalog& graphs;
  const VerifyImage& verifyImage;
  std::unordered_map<std::string, Snapshot<NativeProgram>> programs;  // by hash
  std::unordered_set<std::string> used;
};

NativeRenderCatalog::NativeRenderCatalog(const NativeRenderManifest& manifest, const MaterialGraphCatalog& graphs,
                                         const MaterialTextureCatalog& textures)
    : NativeRenderCatalog(manifest, graphs,
                          VerifyImage([&textures](const MaterialNodeLocation& node) { textures.Resolve(node); })) {}

// Lets the caller supply the check for delivered textures, so no texture catalog is needed.
NativeRenderCatalog NativeRenderCatalog::FromImages(const NativeRenderManifest& manifest,
                                                    const MaterialGraphCatalog& graphs,
                                                    const VerifyImage& verifyImage) {
  return NativeRenderCatalog(manifest, graphs, verifyImage);
}

NativeRenderCatalog::NativeRenderCatalog(const NativeRenderManifest& manifest, const MaterialGraphCatalog& graphs,
                                         const VerifyImage& verifyImage) {
  // An empty function is refused here, before CheckDelivery could call it.
  Demand(verifyImage && manifest.schemaVersion == 1 && !manifest.programs.empty() &&
             manifest.programs.size() <= MaxPrograms && !manifest.materials.empty() &&
             manifest.materials.size() <= MaxMaterials,
         "Incomplete native renderer description");
  Reader reader(manifest, graphs, verifyImage);
  for (const NativeRenderMaterial& material : manifest.materials) {
    materials.push_back(reader.Read(material));
    // The binding is already in the list, so its position is the size minus one. One package and
    // export index may own only one binding.
    Demand(places.emplace(PlaceKey(*materials.back()->source), materials.size() - 1).second,
           "Duplicate native render owner");
  }
  reader.Finish();
  programCount = static_cast<int>(manifest.programs.size());
  unavailableStages = reader.unavailable;
}

// Finding the place is not enough: the package hash, object, class and serialized hash must match
// too. The reference stays valid as long as the catalog does.
const NativeRenderCatalog::Binding& NativeRenderCatalog::Material(const MaterialNodeLocation& source) const {
  const auto found = places.find(PlaceKey(source));
  Demand(found != places.end(), "Exact native render material absent");
  const Binding& binding = materials[found->second];
  const MaterialNode &known = binding->source->node, &node = source.node;
  Demand(binding->source->sourceSha256 == source.sourceSha256 && known.serializedSha256 == node.serializedSha256 &&
             known.object == node.object && known.className == node.className,
         "Exact native render material absent");
  return binding;
}

NativeRenderCatalog::Binding NativeRenderCatalog::TryMaterial(const MaterialNodeLocation& source) const {
  // Only an empty place gives null. If something is there, Material makes the full comparison and
  // may throw.
  return places.contains(PlaceKey(source)) ? Material(source) : nullptr;
}

}  // namespace orvessa
