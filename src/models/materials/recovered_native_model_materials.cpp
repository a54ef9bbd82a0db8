/*
 * Gives a captured model's renderer materials rebuilt from a bank of files, working on a copy of
 * its mesh. The constructor checks the layout and the manifest's hash, lets Rebuild decode the
 * catalogs, puts the copy on the renderer and binds the slots one by one. Rebuild writes its
 * results straight into the object under construction, so after a failure Dispose has to undo
 * whatever was done up to then.
 */
#include "models/materials/recovered_native_model_materials.h"

#include <algorithm>
#include <optional>

#include "content/cache/cache_files.h"
#include "content/trust/sha256_digest.h"
#include "engine/render/shader_source.h"
#include "engine/scene/scene_object.h"
#include "models/material_graphs/native_program_text.h"
#include "models/materials/captured_image.h"
#include "models/materials/exact_property.h"
#include "models/materials/native_engine_material.h"
#include "models/materials/native_standalone_texture.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

const PropertyId CurrentPass("currentpass");

// Reads one JSON file of the bank: the reference is checked before the read, and the bytes before
// they are parsed. An absent reference goes through the same check as an empty DeliveredFile.
template <class T>
T Decode(const RecoveredNativeModelMaterials::Read& read, const std::optional<DeliveredFile>& blob) {
  const DeliveredFile reference = blob.value_or(DeliveredFile());
  ValidateBlob(reference);
  const Bytes bytes = read(reference.path);
  VerifyBytes(bytes, reference);
  return FromJson<T>(AsText(bytes));
}

// Opaque drawing: with the factors One and Zero the new colour replaces the old one. The alpha
// members keep their defaults, off and 0.
NativeShaderState BaseState() {
  return {RenderState::BlendOne,        RenderState::BlendZero, true,
          RenderState::TestLessOrEqual, RenderState::CullNone,  OpaqueQueue};
}

bool IsEmpty(const MaterialGraph& graph) {
  return graph.rootExportIndex == 0 && graph.package.empty() && graph.object.empty() && graph.sourceSha256.empty() &&
         graph.error.empty() && graph.nodes.empty() && graph.externalReferences.empty();
}

// Adds the vertex attributes that native programs read and models do not have.
MeshData WithNativeStreams(MeshData data) {
  // Each stream gets one constant per vertex, in the component counts that ValidateNativeStreams
  // demands: 3 for Uv1 and 4 for the others. Position and Uv0 are not added, so the model itself
  // has to have them.
  const std::size_t count = data.vertexCount;
  data.name += " [explicit inspection streams]";
  data.Write(Attribute::Uv1, std::vector<Vec3>(count, {0.5f, 0.5f, 0}));
  data.Write(Attribute::Color, std::vector<Vec4>(count, Vec4(1)));
  data.Write(Attribute::Uv2, std::vector<Vec4>(count, Vec4(0)));
  data.Write(Attribute::Uv3, std::vector<Vec4>(count, Vec4(1)));
  return data;
}

// Returns the source's alpha threshold; none when it does not cut out.
std::optional<float> AlphaReferenceOf(const MaterialNodeLocation& source) {
  constexpr const char* InvalidReference = "Invalid explicit source AlphaRef";
  const MaterialProperty* test =
      ExactProperty(source.node, "AlphaTest", MaterialProperty::BooleanType, "Invalid source AlphaTest property");
  // Without the property, or with false, there is no cutout, and AlphaRef is not looked at.
  if (!test || !test->boolean) return {};
  const MaterialProperty* reference =
      ExactProperty(source.node, "AlphaRef", MaterialProperty::ByteType, InvalidReference);
  // A cutout without a threshold is reported instead of being drawn with an assumed one.
  if (!reference) throw NativeRasterStateUnavailable(source);
  // Scales the byte to the range 0 to 1 that the state's validation accepts: 128 becomes about
  // 0.502.
  return ByteOf(*reference, "Source AlphaRef must be one byte") / 255.0f;
}

}  // namespace

// Rebuilds the slots of one model.
class RecoveredNativeModelMaterials::Rebuild {
 public:
  Rebuild(RecoveredNativeModelMaterials& made, const MaterialDeliveryManifest& manifest,
          const std::vector<RecoveredMaterialImage>& pixels, const Read& read, Options options)
      : made(made),
        pixels(pixels),
        read(read),
        options(options),
        textures(manifest),
        graphs(Decode<MaterialGraphSet>(read, textures.Graphs()),
               Decode<MaterialImportSet>(read, textures.NativeImports())),
        render(Decode<NativeRenderManifest>(read, textures.NativeRenderInputs()), graphs, textures) {}

  void Bind(const RecoveredMaterialSlot& slot) {
    // The original's parts are used because Exclude changes those of the candidate.
    const std::span<const MeshPart> parts = made.original->Parts();
    // Each triangle has three indices, so 200 triangles need an index count of 600. The product is
    // formed in 64 bits and cannot overflow an int.
    Demand(slot.slot >= 0 && slot.slot < std::ssize(parts) &&
               parts[slot.slot].indexCount == std::int64_t{slot.triangles} * 3,
           "Exact source submesh triangle count differs");
    if (slot.sourceNone) return Exclude(slot);
    const NativeModelMaterialBinding binding(slot.graph, graphs, render, textures);
    if (binding.IsStandaloneTexture()) {
      const Ref<Texture> image = LoadImage(binding.Texture());
      Attach(NativeStandaloneTexture::Create(binding, image, BaseState()), slot);
      ++made.counts.standaloneSlots;
    } else {
      BindProgram(*binding.Program(), slot);
    }
  }

 private:
  void Exclude(const RecoveredMaterialSlot& slot) {
    Demand(IsEmpty(slot.graph), "Native None carries an invented graph");
    // The part stays in the list with no indices instead of being removed, so the numbers of later
    // slots still match their parts.
    std::vector<MeshPart> parts(made.candidate->Parts().begin(), made.candidate->Parts().end());
    parts[slot.slot].indexCount = 0;
    made.candidate->SetParts(parts);
    ++made.counts.noneSlots;
    made.counts.excludedTriangles += slot.triangles;
  }

  void BindProgram(const NativeMaterialBinding& program, const RecoveredMaterialSlot& slot) {
    std::map<int, NativeShaderTexture> images;
    for (const NativeStageBinding& stage : program.stages) {
      if (!stage.sampled) continue;
      // Stages that are not sampled need no image. A sampled one has to be flat and in the texture
      // bank, or the whole rebuild fails.
      if (!stage.inTextureBank || stage.dimension != NativeProgramText::Flat)
        throw NativeImageProviderUnavailable(stage);
      images[stage.stage] = {stage.texture, LoadImage(textures.Resolve(*stage.texture))};
    }
    NativeShaderInputs inputs = NativeShaderInputs::Initial(
        NativeShaderOutput::Color, 1, NativeShaderInitialization::ReflectionPass, {}, BaseState());
    // Validation demands exactly the matrices that the program uses, so the entries are made from
    // the same list.
    for (const int matrix : NativeProgramText::UsedMatrices(program.program->source)) inputs.matrices[matrix] = Mat4(1);
    const MaterialNodeLocation& source = *program.source;
    const std::optional<float> reference = options.sourceAlpha ? AlphaReferenceOf(source) : std::nullopt;
    // The optional keeps a threshold of 0 apart from no cutout: an AlphaRef of 0 still turns the
    // test on.
    inputs.state.alphaTest = reference.has_value();
    inputs.state.alphaReference = reference.value_or(0);
    // Without a mode the factors of BaseState stay in place, and the slot gets no entry in
    // blendStates.
    const std::optional<int> mode = options.sourceBlend ? NativeFinalBlend::TryRead(source.node) : std::nullopt;
    if (mode) {
      const NativeFinalBlend::BlendFactors factors = NativeFinalBlend::Factors(*mode);
      inputs.state.sourceBlend = factors.source;
      inputs.state.destinationBlend = factors.destination;
    }
    Attach(NativeEngineMaterial::Create(program, made.candidate.Get(), inputs, images), slot);
    if (mode) made.blendStates.push_back({slot.slot, *mode, {inputs.state.sourceBlend, inputs.state.destinationBlend}});
    made.counts.alphaSlots += reference.has_value();
  }

  void Attach(Owned<Material> material, const RecoveredMaterialSlot& slot) {
    // The attachment is made from the material first, because the next line moves it away.
    made.attachments.emplace_back(material, made.candidate);
    made.materials.push_back(std::move(material));
    // The entry is already in the list at this point, so Dispose also detaches it if this call
    // throws.
    made.attachments.back().Attach(*made.renderer, slot.slot);
    ++made.counts.boundSlots;
    made.counts.overrodeNone += slot.overrodeSourceNone;
  }

  Ref<Texture> LoadImage(const MaterialTextureRecord& record) {
    const auto isOfRecord = [&record](const RecoveredMaterialImage& image) {
      return image.package == record.package && image.exportIndex == record.exportIndex;
    };
    const auto image = std::ranges::find_if(pixels, isOfRecord);
    // Two images with the same package and export index are refused, since the choice between them
    // would depend on their order.
    Demand(image != pixels.end() && std::ranges::count_if(pixels, isOfRecord) == 1 &&
               image->sourceSha256 == record.sourceSha256 && image->width == record.width &&
               image->height == record.height,
           "Recovered PNG/native texture identity differs");
    // Slots that use the same texture share one upload, under a key such as "Pkg#12". The entry
    // stays empty until the load below succeeds.
    Owned<Texture>& texture = made.images[Concat(record.package, "#", record.exportIndex)];
    if (texture) return texture;

    const Bytes file = read(image->path);
    Demand(std::ssize(file) == image->bytes && FastSha256::Hash(file).Matches(image->sha256),
           "Recovered source PNG changed");
    texture = CapturedImage::Load(file, record.object, {image->width, image->height}, {},
                                  "Recovered source PNG upload failed");
    return texture;
  }

  // These are references to arguments of the outer constructor, so a Rebuild must not outlive that
  // call.
  RecoveredNativeModelMaterials& made;
  const std::vector<RecoveredMaterialImage>& pixels;
  const Read& read;
  const Options options;
  // Members are initialized in the order of declaration, which matters here: graphs takes its
  // references from textures, and render needs both.
  const MaterialTextureCatalog textures;
  const MaterialGraphCatalog graphs;
  const NativeRenderCatalog render;
};

RecoveredNativeModelMaterials::RecoveredNativeModelMaterials(const SceneObject& root, const std::string& bankHash,
                                                             const std::vector<RecoveredMaterialSlot>& slots,
                                                             const std::vector<RecoveredMaterialImage>& pixels,
                                                             int vertices, const Read& read, Options options) {
  std::vector<SkinnedRenderer*> renderers;
  root.Collect(renderers, Include::Everything);
  Demand(renderers.size() == 1, "Expected one exact recovered skin renderer");
  original = renderers[0]->mesh;
  Demand(original && original->Data() && original->VertexCount() == static_cast<std::uint32_t>(vertices) &&
             original->Parts().size() == slots.size() && renderers[0]->materials.size() == slots.size(),
         "Recovered mesh/slot layout differs");
  // Set only after the layout checks, so a failure above leaves nothing to undo.
  renderer = renderers[0];
  // The destructor does not run for an object whose constructor throws, so the handler has to call
  // Dispose itself.
  try {
    const Bytes manifest = read("material-manifest.json");
    Demand(FastSha256::Hash(manifest).Matches(bankHash), "Recovered material bank differs");
    Rebuild rebuild(*this, FromJson<MaterialDeliveryManifest>(AsText(manifest)), pixels, read, options);
    // Made after Rebuild has decoded the catalogs, so a bad bank fails before the renderer is
    // touched.
    candidate = Mesh::Create(WithNativeStreams(*original->Data()), true, Mesh::Use::Dynamic);
    renderer->mesh = candidate;
    for (const RecoveredMaterialSlot& slot : slots) rebuild.Bind(slot);
  } catch (...) {
    Dispose();
    throw;
  }
}

Bounds RecoveredNativeModelMaterials::PosedBounds() const {
  Demand(renderer && renderer->mesh && renderer->mesh->VertexCount() > 0, "Recovered posed geometry is empty");
  return renderer->PosedBounds();
}

void RecoveredNativeModelMaterials::SetInspectionPass(int pass) {
  // BasePass is a valid pass for the inputs but is refused here.
  if (pass != NativeShaderInitialization::ReflectionPass && pass != NativeShaderInitialization::ReflectionPass + 1)
    throw RangeError("The passes are 1 and 2", "pass");
  for (const Owned<Material>& material : materials) material->values.Set(CurrentPass, pass);
}

void RecoveredNativeModelMaterials::Dispose() {
  // Detaches in the reverse order of attaching, while the materials and the candidate still exist.
  // Entries are removed as they are done, so a second call finds nothing left.
  for (; !attachments.empty(); attachments.pop_back()) attachments.back().Detach();
  // A mesh that something else has put on the renderer since then is left alone.
  if (renderer && candidate && renderer->mesh == candidate) renderer->mesh = original;
  materials.clear();
  images.clear();
  candidate = {};
}

Bytes RecoveredNativeModelMaterials::ReadLocal(const FilePath& bank, const std::string& relative) {
  const FilePath root = FullPath(bank), file = FullPath(root / relative);
  // Compares the two full paths rather than the text of the relative one, and does so before
  // anything is read.
  Demand(IsBelow(file, root), "Material blob escapes local bank");
  return ReadFile(file, MaxBlobBytes);
}

}  // namespace orvessa
