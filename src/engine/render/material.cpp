/*
 * Holds what a material sets itself, and falls back to its shader for the rest. Values, queue and
 * tags are looked up in the material first, then in the shader's source. Keywords are kept as
 * names, with bits derived from them for the current shader, so a change of either has to refresh
 * the bits. The stage counts the materials from construction to Dispose.
 */
#include "engine/render/material.h"

#include <algorithm>

#include "engine/render/frame/stage.h"
#include "engine/render/shader_source.h"

namespace engine {

// Returns whether the list changed. Switching on a name that is there does nothing, so no name
// gets in twice.
bool SwitchName(std::vector<std::string>& names, std::string_view name, bool on) {
  const auto found = std::ranges::find(names, name);
  if (on == (found != names.end())) return false;
  if (on)
    names.emplace_back(name);
  else
    names.erase(found);
  return true;
}

Material::Material(Ref<Shader> shader, std::string name) : Object(std::move(name)), shader(shader) {
  ++Stage::Current().holdings.materials;
}

Owned<Material> Material::Create(Shader& shader, std::string name) {
  RequireMainThread("Creating a material");
  return Owned<Material>(new Material(shader, std::move(name)));
}

Owned<Material> Material::Copy(std::string copyName) const {
  RequireMainThread("Copying a material");
  Owned<Material> copy(new Material(shader, std::move(copyName)));
  copy->values = values;
  copy->keywords = keywords;
  // Still valid without a refresh, because the copy has the same shader and keywords.
  copy->keywordBits = keywordBits;
  copy->passesOff = passesOff;
  copy->queue = queue;
  copy->tags = tags;
  return copy;
}

// Without a shader, the material's own values answer even for an id that they do not hold.
const Values& Material::Holder(PropertyId id) const {
  return values.Holds(id) || !shader ? values : shader->Source().defaults;
}

float Material::Float(PropertyId id) const { return Holder(id).Float(id); }
Vec4 Material::Vector(PropertyId id) const { return Holder(id).Vector(id); }
Mat4 Material::Matrix(PropertyId id) const { return Holder(id).Matrix(id); }

// A texture that is not set becomes the stage's default for the property. Null is left for an id
// that the shader does not know as a texture.
Texture* Material::TextureOf(PropertyId id) const {
  if (Texture* own = values.TextureOf(id)) return own;
  const ShaderProperty* property = shader ? shader->Source().Find(id) : nullptr;
  return property && property->IsTexture() ? &Stage::Current().DefaultOf(*property) : nullptr;
}

std::vector<PropertyId> Material::Textures() const {
  std::vector<PropertyId> ids;
  if (!shader) return ids;
  for (const ShaderProperty& property : shader->Source().properties)
    if (property.IsTexture() && property.scope != ShaderProperty::Scope::Global) ids.push_back(property.id);
  return ids;
}

Shader& Material::Uses() const { return *shader; }

// The names stay as they are, but their bits depend on the shader, so they are worked out again.
void Material::Use(Shader& next) {
  shader = next;
  RefreshKeywordBits();
}

void Material::RefreshKeywordBits() { keywordBits = shader ? shader->KeywordBits(keywords) : 0; }

bool Material::Has(std::string_view keyword) const { return std::ranges::count(keywords, keyword) > 0; }

void Material::Switch(std::string_view keyword, bool on) {
  if (SwitchName(keywords, keyword, on)) RefreshKeywordBits();
}

int Material::Queue() const { return queue ? *queue : shader ? shader->Source().queue : OpaqueQueue; }
void Material::SetQueue(std::optional<int> next) { queue = next; }

// A tag set to an empty text still hides the shader's, as only its presence counts.
std::string Material::Tag(std::string_view tag) const {
  const auto& holder = tags.contains(tag) || !shader ? tags : shader->Source().tags;
  const auto found = holder.find(tag);
  return found == holder.end() ? "" : found->second;
}

void Material::SetTag(std::string_view tag, std::string value) { tags[std::string(tag)] = std::move(value); }

bool Material::IsPassOn(std::string_view pass) const { return std::ranges::count(passesOff, pass) == 0; }
// The list names the passes that are off, hence the reversed flag. A name that is not in it counts
// as on.
void Material::SetPass(std::string_view pass, bool on) { SwitchName(passesOff, pass, !on); }

void Material::Dispose() {
  values = {};
  --Stage::Current().holdings.materials;
}

}  // namespace engine
