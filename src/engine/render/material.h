#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/shader.h"
#include "engine/render/values.h"

namespace engine {

constexpr int OpaqueQueue = 2000, CutOutQueue = 2450, LastSolidQueue = 2500, BlendedQueue = 3000;

// Adds a keyword to the list of active ones, or removes it. False when nothing changed.
bool SwitchName(std::vector<std::string>& names, std::string_view name, bool on);

// A shader with its values. Any value may be set: one that the shader does not declare does nothing.
class Material : public Object {
 public:
  static Owned<Material> Create(Shader& shader, std::string name);
  Owned<Material> Copy(std::string name) const;

  // The value set here, or else the shader's default.
  float Float(PropertyId id) const;
  Vec4 Vector(PropertyId id) const;
  Mat4 Matrix(PropertyId id) const;
  Texture* TextureOf(PropertyId id) const;
  std::vector<PropertyId> Textures() const;  // the textures that the shader declares

  Shader& Uses() const;  // DisposedError when the shader is gone; such a material draws nothing
  Shader* LiveShader() const { return shader.Get(); }
  void Use(Shader& shader);  // values, keywords and queue stay

  bool Has(std::string_view keyword) const;
  void Switch(std::string_view keyword, bool on);
  std::vector<std::string> Keywords() const { return keywords; }
  std::uint64_t KeywordBits() const { return keywordBits; }

  int Queue() const;
  void SetQueue(std::optional<int> queue);       // nothing: the shader's
  std::string Tag(std::string_view name) const;  // the material's own tag, the shader's, or empty
  void SetTag(std::string_view name, std::string value);
  bool IsPassOn(std::string_view pass) const;
  void SetPass(std::string_view pass, bool on);

  Values values;

 protected:
  void Dispose() override;

 private:
  Material(Ref<Shader> shader, std::string name);
  const Values& Holder(PropertyId id) const;
  void RefreshKeywordBits();

  Ref<Shader> shader;
  std::vector<std::string> keywords, passesOff;
  std::uint64_t keywordBits = 0;
  std::optional<int> queue;
  std::map<std::string, std::string, std::less<>> tags;
};

}  // namespace engine
