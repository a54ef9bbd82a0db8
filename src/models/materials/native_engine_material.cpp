/*
 * Builds materials for captured native programs and plans the textures that such a program needs.
 * Sources lists the textures of the sampled stages, Prepare turns that list into cached records,
 * and Create takes the images made from them. Create checks inputs and textures before it looks up
 * a shader by program hash and variant, and then fills in registers, matrices, textures and raster
 * state. The order of stages is kept from Sources through Prepare, so callers can match the
 * results by position.
 */
#include "models/materials/native_engine_material.h"

#include <set>

#include "engine/engine.h"
#include "engine/resources.h"
#include "models/material_graphs/native_program_text.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

// Compares contents and not addresses, so two snapshots of the same node count as equal.
bool IsSame(const MaterialNodeLocation& a, const MaterialNodeLocation& b) {
  return a.package == b.package && a.sourceSha256 == b.sourceSha256 && a.node.exportIndex == b.node.exportIndex &&
         a.node.object == b.node.object && a.node.className == b.node.className &&
         a.node.serializedSha256 == b.node.serializedSha256;
}

void CheckTextures(const NativeMaterialBinding& source, const std::map<int, NativeShaderTexture>& textures) {
  std::size_t sampled = 0;
  for (const NativeStageBinding& stage : source.stages) {
    if (!stage.sampled) continue;
    // Tested before the lookup, so an unsupported kind of image is reported as such and not as a
    // missing texture.
    if (!stage.inTextureBank) throw NotSupportedError("Native cube/procedural image provider is not implemented");
    const auto found = textures.find(stage.stage);
    Demand(found != textures.end(), "Missing native texture stage");
    const auto& [node, image] = found->second;
    // The image comes with the node it was made from. Comparing that node with the stage's own
    // catches textures that were given to the wrong stage.
    Demand(node && IsSame(*node, *stage.texture) && image, "Native image source identity differs");
    if (stage.dimension != NativeProgramText::Flat || image->Options().layers != 0)
      throw NotSupportedError("Native sampler/image dimension is unsupported");
    ++sampled;
  }
  // Each sampled stage was found above, so a differing count means surplus entries. With stages 0
  // and 2 sampled and textures for 0, 2 and 3, 2 differs from 3 and the call is refused.
  Demand(sampled == textures.size(), "Unrelated texture stage supplied");
}

// For program "abc" with colour output and alpha test, the variant is "ColorAlpha", the resource
// "abc-ColorAlpha" and the expected name "Hidden/OrvessaNative/abc/ColorAlpha". The name is
// compared too, so a different shader stored under that resource path is refused.
Shader& ShaderFor(const std::string& program, const NativeShaderInputs& inputs) {
  const std::string variant = Concat(inputs.output == NativeShaderOutput::Color ? "Color" : "SpecularMask",
                                     inputs.state.alphaTest ? "Alpha" : "");
  Shader* shader = Engine::Current().resources.ShaderAt(Concat(program, "-", variant));
  if (!shader || shader->name != Concat("Hidden/OrvessaNative/", program, "/", variant) || !shader->IsSupported())
    throw NotSupportedError("Exact generated shader was not imported/supported");
  return *shader;
}

}  // namespace

Owned<Material> NativeEngineMaterial::Create(const NativeMaterialBinding& source, const Mesh* streams,
                                             const NativeShaderInputs& inputs,
                                             const std::map<int, NativeShaderTexture>& textures) {
  static const PropertyId Mask("initialSpecularMask"), Factor("mFactor"), Pass("currentpass");
  static const PropertyId AlphaTest("_NativeAlphaTest"), AlphaRef("_NativeAlphaRef"), Configured("_NativeConfigured");
  // Both checks run before the material is made, so refused input creates nothing.
  inputs.Validate(source, streams);
  CheckTextures(source, textures);
  Shader& shader = ShaderFor(source.program->sha256, inputs);
  Owned<Material> material =
      Material::Create(shader, Concat(source.source->package, "/", source.source->node.exportIndex));
  Values& values = material->values;
  for (const auto& [name, value] : inputs.registers) values.Set(PropertyId(name), value);
  values.Set(Mask, inputs.specularMask);
  values.Set(Factor, inputs.materialFactor);
  values.Set(Pass, inputs.currentPass);
  // Matrix 3 goes to the property "m3".
  for (const auto& [index, matrix] : inputs.matrices) values.Set(PropertyId(Concat("m", index)), matrix);
  for (const auto& [stage, texture] : textures) values.Set(TextureProperty(stage), texture.image);
  inputs.state.Apply(*material);
  // A shader that lacks these properties could not receive the threshold, so it is refused. The
  // Owned handle then releases the half-filled material.
  if (inputs.state.alphaTest) {
    if (!shader.Declares(AlphaTest) || !shader.Declares(AlphaRef))
      throw NotSupportedError("Exact alpha-test shader properties missing");
    values.Set(AlphaTest, 1);
    values.Set(AlphaRef, inputs.state.alphaReference);
  }
  // Set last, after everything that can throw, so a material with this mark has been filled in
  // completely.
  values.Set(Configured, 1);
  return material;
}

// Stage 2 gives "nativeTexture2". NativeMaterialLease appends "_ST" to this name, so the two must
// change together.
PropertyId NativeEngineMaterial::TextureProperty(int stage) { return PropertyId(Concat("nativeTexture", stage)); }

// A texture that two stages sample is listed twice. Callers rely on having one entry per sampled
// stage.
std::vector<Snapshot<MaterialNodeLocation>> NativeShaderTexturePlan::Sources(const NativeMaterialBinding& program) {
  if (!program.program) throw ArgumentError("An executable captured native program is required", "program");
  std::vector<Snapshot<MaterialNodeLocation>> sources;
  for (const NativeStageBinding& stage : program.stages) {
    if (!stage.sampled) continue;
    if (!stage.inTextureBank || stage.dimension != NativeProgramText::Flat)
      throw NotSupportedError("Native cube/procedural image provider is not implemented");
    Demand(stage.texture && stage.texture->node.className == MaterialClass::Texture,
           "Sampled native stage has no captured Texture");
    sources.push_back(stage.texture);
  }
  return sources;
}

Task<std::vector<MaterialTextureRecord>> NativeShaderTexturePlan::Prepare(
    std::shared_ptr<MaterialContentSession> session, Snapshot<NativeMaterialBinding> program,
    MaterialContentSession::Progress progress, CancelToken token) {
  if (!session) throw NullArgumentError("session");
  token.ThrowIfCancelled();
  std::vector<int> indexes;
  // All indexes are looked up before the first fetch, so an unsupported stage fails without any
  // download.
  for (const Snapshot<MaterialNodeLocation>& source : Sources(*program))
    indexes.push_back(session->TextureIndex(*source));
  std::vector<MaterialTextureRecord> records;
  std::set<int> fetched;
  for (const int index : indexes) {
    token.ThrowIfCancelled();
    // Fetches each texture once but returns a record per stage: indexes 7, 4, 7 give two fetches
    // and three records.
    if (fetched.insert(index).second) co_await session->EnsureTexture(index, progress, token);
    records.push_back(session->Texture(index));
  }
  token.ThrowIfCancelled();
  co_return records;
}

// Returns the error and leaves throwing to the caller. The stage must have a texture, since it is
// dereferenced here.
NotSupportedError NativeImageProviderUnavailable(const NativeStageBinding& stage) {
  const MaterialNodeLocation& texture = *stage.texture;
  return NotSupportedError(Concat("Native image provider unavailable: ", texture.node.className, " ", texture.package,
                                  " / ", texture.node.object, " stage ", stage.stage));
}

NotSupportedError NativeRasterStateUnavailable(const MaterialNodeLocation& source) {
  return NotSupportedError(Concat("Native raster state unavailable: explicit AlphaRef missing for ",
                                  source.node.className, " ", source.package, " / ", source.node.object));
}

}  // namespace orvessa
