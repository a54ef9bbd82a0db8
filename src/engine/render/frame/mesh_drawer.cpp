/*
 * Turns a DrawCall into GL state: it picks the program by shader, keywords and geometry, sends the
 * properties, and applies the render state. `Prepare` remembers its work in `last`, so the next
 * call of a series with the same material, block and geometry sends only its place and numbers.
 * Callers begin a series and then draw. The view values go separately, through a uniform buffer at
 * binding 0.
 */
#include "engine/render/frame/mesh_drawer.h"

#include "engine/render/drawing.h"
#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "engine/render/gpu/program.h"
#include "runtime/numbers.h"

namespace engine {
namespace {

MeshDrawer* current = nullptr;

}  // namespace

MeshDrawer::MeshDrawer(Gpu& gpu, const Drawing& drawing)
    : globalKeywords(&drawing.GlobalKeywords()), gpu(gpu), drawing(drawing) {
  glGenBuffers(1, &viewBuffer);
  // This also binds the buffer to the general GL_UNIFORM_BUFFER target, on which glBufferData
  // relies here and in SetView. Code that binds another buffer there must put this one back.
  glBindBufferBase(GL_UNIFORM_BUFFER, 0, viewBuffer);
  glBufferData(GL_UNIFORM_BUFFER, sizeof view, &view, GL_STREAM_DRAW);
  current = this;
}

MeshDrawer::~MeshDrawer() {
  glDeleteBuffers(1, &viewBuffer);
  current = nullptr;
}

MeshDrawer* MeshDrawer::Current() { return current; }

ViewValues MeshDrawer::PlainView(int width, int height, const Surroundings* own) const {
  const Surroundings& around = own ? *own : drawing.surroundings;
  ViewValues plain;
  plain.cameraAndTime.w = static_cast<float>(time);
  plain.screenAndFog = Vec4(width, height, 0, 0);
  plain.sunDirection = Vec4(around.sun.rotation * Vec3(0, 0, -1), 0);
  if (around.sun.on) plain.sunColor = ToLinear(around.sun.color) * around.sun.intensity;
  plain.fogColor = ToLinear(around.fog.color);
  if (around.flatAmbient)
    plain.probe[0] = ToLinear(around.ambient);
  else
    for (std::size_t i = 0; i < around.probe.size(); ++i) plain.probe[i] = Vec4(around.probe[i], 0);
  return plain;
}

void MeshDrawer::SetView(const ViewValues& next) {
  if (next == view) return;
  view = next;
  glBufferData(GL_UNIFORM_BUFFER, sizeof view, &view, GL_STREAM_DRAW);
}

// The first holder wins: the block of the call, then the material, then the globals if the
// property has global scope, and at last the shader's defaults. A value in the block thus hides
// the same one in the material.
const Values& MeshDrawer::HolderOf(const ShaderProperty& property, const DrawCall& call) const {
  if (call.block && call.block->Holds(property.id)) return *call.block;
  if (call.material->values.Holds(property.id)) return call.material->values;
  if (property.scope == ShaderProperty::Scope::Global && drawing.globals.Holds(property.id)) return drawing.globals;
  return call.material->Uses().Source().defaults;
}

const Texture& MeshDrawer::TextureFor(const ShaderProperty& property, const DrawCall& call) const {
  const Texture* texture = HolderOf(property, call).TextureOf(property.id);
  const bool array = property.kind == ShaderProperty::Kind::TextureArray;
  // A sampler for arrays cannot read a plain texture, nor the other way round, so a mismatch gets
  // the default just as a missing texture does.
  if (!texture || (texture->Options().layers > 0) != array) return Stage::Current().DefaultOf(property);
  // Nothing can be read from a target while it is drawn into, nor from one without contents.
  if (texture == gpu.Target() || !Gpu::HandleOf(*texture))
    return Stage::Current().Standard(StandardTexture::Transparent);
  return *texture;
}

RenderState MeshDrawer::StateFor(const ShaderPass& pass, const DrawCall& call, DrawPurpose purpose) const {
  RenderState state = pass.state;
  for (const ShaderPass::HeldCode& held : pass.held) {
    const ShaderProperty& property = *call.material->Uses().Source().Find(held.property);
    // The number comes from a property, so it is cut to a valid code: with a codeCount of 11, 12.7
    // becomes 12 and then 10.
    state.*held.code = std::clamp(TruncateTo<int>(HolderOf(property, call).Float(property.id)), 0, held.codeCount - 1);
  }
  if (purpose == DrawPurpose::Shadow) return {.cull = state.cull};
  if (purpose == DrawPurpose::Sky)
    return {state.source, state.destination, RenderState::TestLessOrEqual, 0, RenderState::CullNone};
  return state;
}

void MeshDrawer::SendProperties(Program& program, const DrawCall& call) {
  for (Program::Slot& slot : program.Slots()) {
    const ShaderProperty& property = *slot.property;
    if (property.IsTexture())
      gpu.Bind(slot.unit, TextureFor(property, call));
    else
      program.Send(slot, HolderOf(property, call).Vectors(property.id));
  }
}

bool MeshDrawer::Prepare(const DrawCall& call, DrawPurpose purpose) {
  // The purpose is not compared, so a series must keep to one. Otherwise a shadow call after a
  // seen one with the same material would run the main pass.
  if (call.material != last.material || call.block != last.block || call.geometry != last.geometry) {
    Shader* shader = call.material->LiveShader();
    const std::string_view passName = purpose == DrawPurpose::Shadow ? ShadowCasterPass : MainPass;
    if (!shader || !call.material->IsPassOn(passName)) return false;
    const std::optional<int> pass = shader->Source().PassIndex(passName);
    const std::uint64_t keywords = call.material->KeywordBits() | shader->KeywordBits(*globalKeywords);
    // A shader without the wanted pass is drawn with the engine's plain shape, which has no
    // keywords and writes no colour.
    Program* program = pass ? shader->ProgramFor(*pass, keywords, call.geometry)
                            : Stage::Current().Own(OwnShader::PlainShape).Uses().ProgramFor(0, 0, call.geometry);
    if (!program) return false;
    if (program != last.program || call.material != last.material) ++gpu.counts.batches;
    last = {call.material, call.block, call.geometry, program,
            StateFor(shader->Source().passes[pass.value_or(0)], call, purpose)};
    program->Use();
    SendProperties(*program, call);
  }
  // This is applied on every call, because things that share a material may still differ in being
  // mirrored.
  gpu.Apply(last.state, call.mirrored);
  last.program->SendObject(*call.place,
                           Vec4(call.firstTexel, call.texelsPerInstance, call.weights, call.receivesShadows));
  return true;
}

void MeshDrawer::Draw(const DrawCall& call, DrawPurpose purpose) {
  if (call.part->indexCount > 0 && Prepare(call, purpose)) gpu.DrawPart(*call.mesh, *call.part, call.instances);
}

void MeshDrawer::DrawAlone(const Mesh& mesh, const Material& material, const Mat4& place, int part, bool mirrored) {
  if (mesh.IsDying() || material.IsDying()) return;
  if (part < 0 || static_cast<std::size_t>(part) >= mesh.Parts().size()) throw ArgumentError("No such part", "part");
  // The client may have changed the material since the last draw, so nothing remembered may be
  // used.
  BeginSeries();
  Draw({.mesh = &mesh, .part = &mesh.Parts()[part], .material = &material, .place = &place, .mirrored = mirrored},
       DrawPurpose::Seen);
}

}  // namespace engine
