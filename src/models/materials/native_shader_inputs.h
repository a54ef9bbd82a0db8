#pragma once

#include <map>
#include <string>

#include "engine/render/material.h"
#include "engine/render/mesh.h"
#include "models/material_graphs/native_render_catalog.h"
#include "settings/base.h"

namespace orvessa {

enum class NativeShaderOutput { Color, SpecularMask };

// How a native material is laid over the picture, in the engine's codes for blending, depth test and culling.
struct NativeShaderState {
  int sourceBlend, destinationBlend;
  bool depthWrite;
  int depthTest, cull;
  int renderQueue;
  bool alphaTest = false;
  float alphaReference = 0;

  void Validate() const;  // ArgumentError
  // Blending, depth, culling and queue. What is cut out is the shader's affair.
  void Apply(Material& material) const;
};

// What the source's renderer sets before it starts a program.
struct NativeShaderInitialization {
  using Registers = std::map<std::string, Vec4>;
  static constexpr int BasePass = 0, ReflectionPass = 1;
  static constexpr float SpecularMask = 0;

  static Registers InitialRegisters();  // all five of them, zero
  static float MaterialFactor(bool modulate2X, bool vertexColor, bool dynamicLight);
};

// All that a native program is given besides its textures. Nothing is assumed: registers and matrices must be exactly
// those that the program has.
struct NativeShaderInputs {
  NativeShaderOutput output;
  NativeShaderInitialization::Registers registers;
  float specularMask, materialFactor;
  int currentPass;
  std::map<int, Mat4> matrices;
  NativeShaderState state;

  // With the registers as the source's renderer sets them.
  static NativeShaderInputs Initial(NativeShaderOutput output, float materialFactor, int pass,
                                    std::map<int, Mat4> matrices, const NativeShaderState& state);
  // For this program on this mesh. ArgumentError or DataError.
  void Validate(const NativeMaterialBinding& source, const Mesh* streams) const;
};

// DataError for a mesh without all the vertex attributes that native programs read.
void ValidateNativeStreams(const Mesh* mesh);

}  // namespace orvessa
