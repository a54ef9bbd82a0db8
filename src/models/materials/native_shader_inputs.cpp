/*
 * Prepares the numeric inputs and the render state of a native program and refuses sets that are
 * incomplete or hold extras. A caller starts from Initial, adjusts the returned matrices and
 * state, and Validate then compares them with the program's text and the mesh. Validation stops at
 * the first broken rule and changes nothing. Apply writes the state to a material without checking
 * it, so validation belongs before it.
 */
#include "models/materials/native_shader_inputs.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/render/shader_source.h"
#include "models/material_graphs/native_program_text.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

// These names are the map keys on both sides: InitialRegisters fills the map from this list and
// Validate demands the same keys.
constexpr const char* RegisterNames[] = {"initialResult", "initialC1", "initialC2", "initialA1", "initialA2"};

void DemandFinite(std::span<const float> values) {
  Demand(std::ranges::all_of(values, [](float value) { return std::isfinite(value); }),
         "Nonfinite native shader input");
}

bool IsCode(int code, int count) { return code >= 0 && code < count; }

}  // namespace

void NativeShaderState::Validate() const {
  constexpr int LowestQueue = 1000, HighestQueue = 5000;
  // The alpha comparison is negated as a whole so that NaN, for which both comparisons are false,
  // is refused too. Both queue limits are themselves allowed.
  if (!IsCode(sourceBlend, RenderState::BlendCodes) || !IsCode(destinationBlend, RenderState::BlendCodes) ||
      !IsCode(depthTest, RenderState::TestCodes) || depthTest == RenderState::TestOff ||
      !IsCode(cull, RenderState::CullCodes) || renderQueue < LowestQueue || renderQueue > HighestQueue ||
      !(alphaReference >= 0 && alphaReference <= 1))
    throw ArgumentError("Explicit valid shader state required");
}

void NativeShaderState::Apply(Material& material) const {
  static const PropertyId Source("_NativeSrcBlend"), Destination("_NativeDstBlend"), Write("_NativeZWrite"),
      Test("_NativeZTest"), Cull("_NativeCull");
  material.SetQueue(renderQueue);
  material.values.Set(Source, sourceBlend);
  material.values.Set(Destination, destinationBlend);
  material.values.Set(Write, depthWrite ? 1 : 0);
  material.values.Set(Test, depthTest);
  material.values.Set(Cull, cull);
}

NativeShaderInitialization::Registers NativeShaderInitialization::InitialRegisters() {
  Registers registers;
  for (const char* name : RegisterNames) registers[name] = Vec4(0);
  return registers;
}

// The factor is 2 only if modulate2X comes with at least one of the other flags; modulate2X alone
// gives 1.
float NativeShaderInitialization::MaterialFactor(bool modulate2X, bool vertexColor, bool dynamicLight) {
  return modulate2X && (vertexColor || dynamicLight) ? 2 : 1;
}

NativeShaderInputs NativeShaderInputs::Initial(NativeShaderOutput output, float materialFactor, int pass,
                                               std::map<int, Mat4> matrices, const NativeShaderState& state) {
  // The values are matched to the members by position. SpecularMask and materialFactor are
  // neighbouring floats, so swapping those two members in the struct would still compile and
  // exchange their values.
  return {output,
          NativeShaderInitialization::InitialRegisters(),
          NativeShaderInitialization::SpecularMask,
          materialFactor,
          pass,
          std::move(matrices),
          state};
}

void NativeShaderInputs::Validate(const NativeMaterialBinding& source, const Mesh* streams) const {
  // Passes 0 to 2 are accepted: the two named ones and the one after ReflectionPass, which
  // SetInspectionPass can select.
  constexpr int LastPass = 2;
  if (!source.program || currentPass < 0 || currentPass > LastPass)
    throw ArgumentError("Exact source program and explicit inputs required");
  DemandFinite(std::array{specularMask, materialFactor});
  for (const char* name : RegisterNames) {
    const auto found = registers.find(name);
    Demand(found != registers.end(), std::string("Missing explicit ") + name);
    // Reads the four components through a pointer to the first, so Vec4 has to keep them
    // contiguous. The matrix check below needs the same of all 16 values.
    DemandFinite({&found->second[0], 4});
  }
  // The loop has found all five names, so an equal size proves that there are no others; a sixth
  // entry would fail here.
  Demand(registers.size() == std::size(RegisterNames), "Unknown initial register supplied");
  const std::set<int> used = NativeProgramText::UsedMatrices(source.program->source);
  for (const int index : used) {
    const auto found = matrices.find(index);
    Demand(found != matrices.end(), "Missing explicit native matrix");
    DemandFinite({&found->second[0][0], 16});
  }
  Demand(matrices.size() == used.size(), "Unknown native matrix supplied");
  ValidateNativeStreams(streams);
  state.Validate();
}

void ValidateNativeStreams(const Mesh* mesh) {
  Demand(mesh && mesh->VertexCount() > 0, "Explicit native vertex input streams required");
  constexpr struct {
    Attribute what;
    int components;
    const char* name;
  } Streams[] = {{Attribute::Position, 3, "Position"}, {Attribute::Uv0, 2, "TexCoord0"},
                 {Attribute::Uv1, 3, "TexCoord1"},     {Attribute::Color, 4, "Color"},
                 {Attribute::Uv2, 4, "TexCoord2"},     {Attribute::Uv3, 4, "TexCoord3"}};
  // Component counts must be equal, not just large enough: a Uv0 with 3 components is refused
  // although the program needs 2.
  for (const auto& [what, components, name] : Streams)
    Demand(
        std::ranges::any_of(mesh->Fields(),
                            [&](const VertexField& field) { return field.what == what && field.count == components; }),
        std::string("Native input vertex stream shape missing: ") + name);
}

}  // namespace orvessa
