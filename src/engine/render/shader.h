#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/values.h"

namespace engine {

struct ShaderSource;
class Program;

constexpr std::string_view MainPass = "Main", ShadowCasterPass = "ShadowCaster", DepthOnlyPass = "DepthOnly";

// The way in which vertices get into the world. Each needs a GPU program of its own.
enum class Geometry : std::uint8_t { Plain, Skinned, Instanced };

// A `.shader` file; README.md in this folder describes the format. Its `name` is the one that the file declares.
class Shader : public Object {
 public:
  // `file` is for messages. FormatError, with file and line, when the declarations do not parse.
  static Owned<Shader> FromText(std::string_view text, std::string file);
  ~Shader() override;

  bool IsSupported();  // compiles on this device with no keyword on; always true without graphics
  bool Declares(PropertyId property) const;
  bool HasKeyword(std::string_view keyword) const;
  bool HasPass(std::string_view pass) const;  // the shader's own pass, or a standard one
  const ShaderSource& Source() const { return *source; }

  std::uint64_t KeywordBits(std::span<const std::string> keywords) const;  // ignores keywords that it does not have
  // The program of a variant, compiled when first needed. Null without graphics, and when compiling fails, which is
  // logged once.
  Program* ProgramFor(int pass, std::uint64_t keywordBits, Geometry geometry);

 protected:
  void Dispose() override;

 private:
  struct Variant;
  explicit Shader(ShaderSource source);

  std::unique_ptr<ShaderSource> source;
  std::vector<Variant> variants;
};

}  // namespace engine
