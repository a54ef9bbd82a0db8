/*
 * Builds one variant of a shader and feeds its uniforms. Compile turns the text from StageCode
 * into a linked program, then FindSlots looks up the properties that survived linking. Send and
 * SendObject write to whichever program is current, so Use has to come first. Values last sent are
 * kept here, and equal ones cost no GL call.
 */
#include "engine/render/gpu/program.h"

#include <algorithm>
#include <cstring>

#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "engine/render/gpu/shader_code.h"

namespace engine {
namespace {

constexpr int LongestLog = 8192;

// Serves shaders and programs alike, as both GL getters take the same arguments. A log beyond
// LongestLog is cut off.
template <class GetLog>
std::string LogOf(GLuint object, GetLog get) {
  std::string log(LongestLog, 0);
  GLsizei length = 0;
  get(object, LongestLog, &length, log.data());
  return log.substr(0, length);
}

}  // namespace

std::unique_ptr<Program> Program::Compile(const ShaderSource& source, int pass, std::uint64_t keywordBits,
                                          Geometry geometry, std::string& problem) {
  // Owns the handle from here on, so each early return also deletes the GL program.
  auto program = std::make_unique<Program>(glCreateProgram());
  GLint succeeded = GL_FALSE;
  std::vector<GLuint> shaders;
  for (const ShaderStage stage : {ShaderStage::Vertex, ShaderStage::Fragment}) {
    const std::string code = StageCode(source, pass, keywordBits, geometry, stage);
    const char* text = code.c_str();
    const GLuint shader = glCreateShader(stage == ShaderStage::Vertex ? GL_VERTEX_SHADER : GL_FRAGMENT_SHADER);
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    glGetShaderiv(shader, GL_COMPILE_STATUS, &succeeded);
    if (!succeeded) problem = WithFileNames(LogOf(shader, glGetShaderInfoLog), source);
    glAttachShader(program->handle, shader);
    glDeleteShader(shader);  // it is really deleted once it is detached
    shaders.push_back(shader);
    if (!succeeded) return nullptr;
  }
  glLinkProgram(program->handle);
  glGetProgramiv(program->handle, GL_LINK_STATUS, &succeeded);
  if (!succeeded) {
    problem = WithFileNames(LogOf(program->handle, glGetProgramInfoLog), source);
    return nullptr;
  }
  // The driver need not keep their sources and trees any longer.
  for (const GLuint shader : shaders) glDetachShader(program->handle, shader);
  program->FindSlots(source);
  return program;
}

Program::~Program() { Gpu::Current()->DeleteProgram(handle); }

// Needs a linked program. The slots point into source.properties, which therefore must outlive
// this program and stay in place.
void Program::FindSlots(const ShaderSource& source) {
  objectToWorld = glGetUniformLocation(handle, "engineObjectToWorld");
  worldToObject = glGetUniformLocation(handle, "engineWorldToObject");
  draw = glGetUniformLocation(handle, "engineDraw");
  int nextUnit = FirstPropertyUnit;
  for (const ShaderProperty& property : source.properties) {
    const int location = glGetUniformLocation(handle, property.id.Name().c_str());
    // The linker drops uniforms that have no effect. They get no slot, and a texture among them
    // takes up no unit.
    if (location < 0) continue;
    Slot& slot = slots.emplace_back(Slot{&property, location, 0, {}});
    if (property.IsTexture()) {
      slot.unit = nextUnit++;
      // Set once, as the unit never changes: the first texture found gets unit 2, the next one 3.
      glProgramUniform1i(handle, location, slot.unit);
    } else {
      // One Vec4 for each float or vector and four for each matrix, so an array of 3 matrices
      // takes 12. The zeros equal what GL gives uniforms at linking, so sending zeros first can be
      // skipped.
      slot.sent.assign(std::max(1, property.length) * (property.kind == ShaderProperty::Kind::Matrix ? 4 : 1), Vec4(0));
    }
  }
}

void Program::Use() const { Gpu::Current()->UseProgram(handle); }

void Program::Send(Slot& slot, std::span<const Vec4> numbers) {
  bool changed = false;
  for (std::size_t i = 0; i < slot.sent.size(); ++i) {
    const Vec4 value = i < numbers.size() ? numbers[i] : Vec4(0);
    // The exchange has to run for every entry, even after a change is found, or `sent` would keep
    // old values.
    changed |= std::exchange(slot.sent[i], value) != value;
  }
  // Slots of textures end here too, because their `sent` is empty.
  if (!changed) return;
  if (slot.property->kind == ShaderProperty::Kind::Vector) {
    glUniform4fv(slot.location, slot.sent.size(), &slot.sent[0].x);
  } else if (slot.property->kind == ShaderProperty::Kind::Matrix) {
    glUniformMatrix4fv(slot.location, slot.sent.size() / 4, GL_FALSE, &slot.sent[0].x);
  } else {
    // Each float sits in the x of its own Vec4, but glUniform1fv wants them side by side.
    scalars.clear();
    for (const Vec4& value : slot.sent) scalars.push_back(value.x);
    glUniform1fv(slot.location, scalars.size(), scalars.data());
  }
}

// A location of -1 means that the variant does not use the value, which also spares the inverse.
// The matrices are sent on each call, the facts only when they differ.
void Program::SendObject(const Mat4& place, const Vec4& drawFacts) {
  if (objectToWorld >= 0) glUniformMatrix4fv(objectToWorld, 1, GL_FALSE, &place[0].x);
  if (worldToObject >= 0) {
    const Mat4 inverse = glm::inverse(place);
    glUniformMatrix4fv(worldToObject, 1, GL_FALSE, &inverse[0].x);
  }
  if (draw >= 0 && std::exchange(sentFacts, drawFacts) != drawFacts) glUniform4fv(draw, 1, &drawFacts.x);
}

}  // namespace engine
