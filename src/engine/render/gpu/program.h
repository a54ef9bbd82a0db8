#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/render/shader.h"
#include "engine/render/shader_source.h"

namespace engine {

// One compiled variant of a shader. It remembers its uniforms, and sends only those that change.
class Program {
 public:
  struct Slot {  // a property that the code really uses
    const ShaderProperty* property;
    int location;
    int unit;                // texture unit, if it is a texture
    std::vector<Vec4> sent;  // last values sent, if it holds numbers
  };

  // Null when compiling fails, with the compiler's text in `problem`.
  static std::unique_ptr<Program> Compile(const ShaderSource& source, int pass, std::uint64_t keywordBits,
                                          Geometry geometry, std::string& problem);
  explicit Program(unsigned handle) : handle(handle) {}
  Program(const Program&) = delete;
  ~Program();

  void Use() const;
  std::span<Slot> Slots() { return slots; }
  // Only for the program in use. Missing numbers at the end are 0.
  void Send(Slot& slot, std::span<const Vec4> numbers);
  void SendObject(const Mat4& place, const Vec4& drawFacts);

 private:
  void FindSlots(const ShaderSource& source);

  unsigned handle;
  std::vector<Slot> slots;
  std::vector<float> scalars;
  int objectToWorld = -1, worldToObject = -1, draw = -1;
  Vec4 sentFacts{0};
};

}  // namespace engine
