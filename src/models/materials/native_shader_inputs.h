#pragma once

#include <map>
#include <string>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "models/material_graphs/native_render_catalog.h"
#include "settings/base.h"

namespace orvessa {

enum class NativeShaderOutput { Color, SpecularMask };

// Render state of a native material, in the engine's codes for blending, depth test and culling.
struct NativeShaderState {
  int sourceBlend, destinationBlend;
  bool depthWrite;
  int depthTest, cull;
  int renderQueue;
  bool alphaTest = false;
  float alphaReference = 0;

  void Validate() const;  // ArgumentError
  // Sets blending, depth, culling and queue. The alpha test is done by the shader.
  void Apply(Material& material) const;
};

// Initial values of the inputs of a native program.
struct NativeShaderInitialization {
  using Registers = std::map<std::string, Vec4>;
  static constexpr int BasePass = 0, ReflectionPass = 1;
  static constexpr float SpecularMask = 0;

  static Registers InitialRegisters();  // all five, set to zero
  static float MaterialFactor(bool modulate2X, bool vertexColor, bool dynamicLight);
};

// All inputs of a native program except its textures. There are no defaults: registers and matrices must be exactly
// those that the program uses.
struct NativeShaderInputs {
  NativeShaderOutput output;
  NativeShaderInitialization::Registers registers;
  float specularMask, materialFactor;
  int currentPass;
  std::map<int, Mat4> matrices;
  NativeShaderState state;

  // Uses the initial values of NativeShaderInitialization.
  static NativeShaderInputs Initial(NativeShaderOutput output, float materialFactor, int pass,
                                    std::map<int, Mat4> matrices, const NativeShaderState& state);
  // Checks the inputs for this program on this mesh. Throws ArgumentError or DataError.
  void Validate(const NativeMaterialBinding& source, const Mesh* streams) const;
};

// DataError for a mesh without all the vertex attributes that native programs read.
void ValidateNativeStreams(const Mesh* mesh);

}  // namespace orvessa
