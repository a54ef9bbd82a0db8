#pragma once

#include "engine/render/gpu/shader_code.h"
#include "engine/render/material.h"
#include "engine/render/mesh.h"

namespace engine {

class Drawing;
class Gpu;

struct Surroundings;

// One call of the GPU. It is good only until code of the client runs.
struct DrawCall {
  const Mesh* mesh = nullptr;
  const MeshPart* part = nullptr;
  const Material* material = nullptr;
  const Values* block = nullptr;
  const Mat4* place = nullptr;
  Geometry geometry = Geometry::Plain;
  bool mirrored = false, receivesShadows = true;
  int firstTexel = 0;  // position of its bones or instances in the frame's data
  int instances = 1, texelsPerInstance = 0;
  int weights = PreparedMesh::WeightsPerVertex;
};

enum class DrawPurpose { Seen, Sky, Shadow };

// Sets what a material says, and draws meshes with it into the GPU's target.
class MeshDrawer {
 public:
  MeshDrawer(Gpu& gpu, const Drawing& drawing);
  ~MeshDrawer();
  static MeshDrawer* Current();  // nothing without graphics

  // Light and time, for a view without camera, fog and shadows, in which places lead to clip space.
  ViewValues PlainView(int width, int height, const Surroundings* own = nullptr) const;
  const ViewValues& View() const { return view; }
  void SetView(const ViewValues& next);

  // Begins a series of draws, during which no material may change, so one that is used again is not read again.
  void BeginSeries() { last = {}; }
  void Draw(const DrawCall& call, DrawPurpose purpose);
  // Draws a mesh passed in by client code. ArgumentError for a part that does not exist.
  void DrawAlone(const Mesh& mesh, const Material& material, const Mat4& place, int part, bool mirrored = false);
  // Does everything but the draw call itself. False when the material draws nothing.
  bool Prepare(const DrawCall& call, DrawPurpose purpose);

  double time = 0;
  // The keywords of the Drawing, or others during a rehearsal.
  const std::vector<std::string>* globalKeywords;

 private:
  const Values& HolderOf(const ShaderProperty& property, const DrawCall& call) const;
  const Texture& TextureFor(const ShaderProperty& property, const DrawCall& call) const;
  RenderState StateFor(const ShaderPass& pass, const DrawCall& call, DrawPurpose purpose) const;
  void SendProperties(Program& program, const DrawCall& call);

  Gpu& gpu;
  const Drawing& drawing;
  unsigned viewBuffer = 0;
  ViewValues view;
  struct Prepared {
    const Material* material = nullptr;
    const Values* block = nullptr;
    Geometry geometry = Geometry::Plain;
    Program* program = nullptr;
    RenderState state;
  } last;
};

inline bool IsMirroring(const Mat4& place) { return glm::determinant(Mat3(place)) < 0; }

}  // namespace engine
