#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/values.h"

namespace engine {

enum class StandardTexture { White, Grey, Black, Flat, Transparent };

struct ShaderProperty {
  enum class Kind { Float, Vector, Matrix, Texture, TextureArray };
  enum class Scope { Material, Global, Instance };

  PropertyId id;
  Kind kind;
  Scope scope;
  int length = 0;  // of an array; 0: a single value
  StandardTexture standard = StandardTexture::White;

  bool IsTexture() const { return kind >= Kind::Texture; }
};

// The codes of a pass, as materials hold them. Shader files have words for them.
struct RenderState {
  static constexpr int BlendCodes = 11, TestCodes = 9, CullCodes = 3;
  static constexpr int BlendZero = 0, BlendOne = 1, BlendSourceAlpha = 5, BlendRestOfSourceAlpha = 10;
  static constexpr int TestOff = 0, TestLessOrEqual = 4, CullNone = 0, CullFront = 1, CullBack = 2;

  int source = BlendOne, destination = BlendZero, test = TestLessOrEqual, write = 1, cull = CullBack;
  bool operator==(const RenderState&) const = default;
};

struct ShaderPass {
  struct HeldCode {  // a code that a property holds
    int RenderState::* code;
    int codeCount;
    PropertyId property;
  };

  std::string name;
  RenderState state{};
  std::vector<HeldCode> held{};
  std::string vertex{}, fragment{};
};

// The parsed contents of a `.shader` file. The first pass is always `Main`.
struct ShaderSource {
  static constexpr std::size_t MostKeywords = 64;
  // Line n of file k has the number k * LinesPerFile + n: not every compiler keeps a number for the file.
  static constexpr std::size_t LinesPerFile = 100000;
  static ShaderSource Parse(std::string_view text, std::string file);

  const ShaderProperty* Find(PropertyId id) const;
  std::optional<int> PassIndex(std::string_view pass) const;

  std::string name;
  int queue = 2000;
  std::map<std::string, std::string, std::less<>> tags;
  std::vector<std::string> keywords;
  std::vector<ShaderProperty> properties;
  Values defaults;  // of all but textures
  std::vector<ShaderPass> passes;
  std::string common;              // code for both stages of every pass
  std::vector<std::string> files;  // the first is the engine's own code
};

}  // namespace engine
