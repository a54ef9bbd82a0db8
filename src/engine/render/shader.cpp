/*
 * Compiles the programs of a shader on demand and keeps them until it is disposed of. A variant is
 * identified by its pass, its keyword bits and its kind of geometry, and ProgramFor searches the
 * kept variants before it compiles a new one.
 */
#include "engine/render/shader.h"

#include <algorithm>

#include "engine/render/gpu/gpu.h"
#include "engine/render/gpu/program.h"
#include "engine/render/shader_source.h"
#include "runtime/log.h"
#include "runtime/text_numbers.h"

namespace engine {

struct Shader::Variant {
  std::uint64_t keywordBits;
  int pass;
  Geometry geometry;
  std::unique_ptr<Program> program;
};

// The base class is initialised first, so the name is read before `parsed` is moved from.
Shader::Shader(ShaderSource parsed) : Object(parsed.name), source(std::make_unique<ShaderSource>(std::move(parsed))) {}

// Defined here because Variant is complete only in this file.
Shader::~Shader() = default;

Owned<Shader> Shader::FromText(std::string_view text, std::string file) {
  RequireMainThread("Creating a shader");
  return Owned<Shader>(new Shader(ShaderSource::Parse(text, std::move(file))));
}

bool Shader::IsSupported() { return !Gpu::Current() || ProgramFor(0, 0, Geometry::Plain); }

bool Shader::Declares(PropertyId property) const { return source->Find(property) != nullptr; }

bool Shader::HasKeyword(std::string_view keyword) const { return std::ranges::count(source->keywords, keyword) > 0; }

bool Shader::HasPass(std::string_view pass) const {
  // These two passes count as present even if the source does not list them.
  return pass == ShadowCasterPass || pass == DepthOnlyPass || source->PassIndex(pass);
}

// Bit i stands for the i-th declared keyword, whatever the order asked for: of A, B and C, asking
// for C and A gives 5. Undeclared keywords are ignored.
std::uint64_t Shader::KeywordBits(std::span<const std::string> keywords) const {
  std::uint64_t bits = 0;
  for (const std::string& keyword : keywords)
    for (std::size_t i = 0; i < source->keywords.size(); ++i)
      if (source->keywords[i] == keyword) bits |= std::uint64_t{1} << i;
  return bits;
}

Program* Shader::ProgramFor(int pass, std::uint64_t keywordBits, Geometry geometry) {
  for (const Variant& variant : variants)
    if (variant.keywordBits == keywordBits && variant.pass == pass && variant.geometry == geometry)
      return variant.program.get();
  // This null is not kept, so a later call with a GPU can still compile.
  if (!Gpu::Current() || IsDying()) return nullptr;

  RequireMainThread("Compiling a shader");
  std::string problem;
  // A failed compilation is kept too, as a null program, so it is logged once and not tried again
  // at each draw.
  variants.push_back({keywordBits, pass, geometry, Program::Compile(*source, pass, keywordBits, geometry, problem)});
  Program* program = variants.back().program.get();
  if (!program) LogError("[Shader] Pass ", source->passes[pass].name, " of ", name, " does not compile:", problem);
  return program;
}

void Shader::Dispose() { variants.clear(); }

}  // namespace engine
