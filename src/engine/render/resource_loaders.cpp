#include <algorithm>

#include "engine/render/declaration_lines.h"
#include "engine/render/material.h"
#include "engine/render/shader_source.h"
#include "engine/resources.h"
#include "runtime/resources.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

// In memory that is used again: asking for what is loaded, or known to be missing, allocates nothing.
class Key {
 public:
  Key(std::string_view kind, std::string_view path, std::initializer_list<int> options = {}) {
    text.assign(kind);
    for (const int option : options) text.append(" ").append(std::to_string(option));
    text.append(":").append(path);
  }
  ~Key() { spare.swap(text); }
  operator std::string_view() const { return text; }

 private:
  static inline std::string spare;
  std::string text = std::move(spare);
};

std::string_view FolderOf(std::string_view path) {
  const std::size_t slash = path.rfind('/');
  return slash == path.npos ? "" : path.substr(0, slash);
}

std::string NameOf(std::string_view path) { return std::string(path.substr(path.rfind('/') + 1)); }

Owned<Texture> LoadPicture(std::string_view path, const PictureOptions& options) {
  if (const std::optional<Bytes> file = ReadResource(path, "png"))
    return Texture::FromPng(*file, NameOf(path), options);
  const std::string prefix = Concat(path, "@");
  for (const ResourceName& resource : ListResources(FolderOf(path))) {
    if (resource.kind != "png" || !resource.path.starts_with(prefix)) continue;
    const int layers = ParseDigits<int>(resource.path.substr(prefix.size())).value_or(0);
    if (layers > 0) return Texture::FromPng(ReadResource(resource.path, "png").value(), NameOf(path), options, layers);
  }
  return {};
}

// NAME PATH [linear] [repeat]
Texture& ReadTexture(Resources& resources, const DeclarationLines& line) {
  const auto says = [&](std::string_view word) { return std::ranges::count(line.Words().subspan(2), word) > 0; };
  const std::string_view path = line.Word(1);
  const Wrap wrap = says("repeat") ? Wrap::Repeat : Wrap::Clamp;
  Texture* texture = resources.Picture(path, {.linear = says("linear"), .sampling = {.u = wrap, .v = wrap}});
  if (!texture) line.Fail(Concat("there is no picture ", path));
  return *texture;
}

void ReadMaterialLine(Resources& resources, const DeclarationLines& line, Material& material) {
  const std::string_view first = line.Word(0);
  if (first == "keyword") return material.Switch(line.Word(1), true);
  if (first == "queue") return material.SetQueue(line.Integer(1));
  const PropertyId id(first);
  if (line.Word(1) == "color" || ParseDouble(line.Word(1)))
    material.values.Set(id, std::span<const Vec4>(line.NumbersFrom(1)));
  else
    material.values.Set(id, ReadTexture(resources, line));
}

Owned<Material> LoadMaterial(Resources& resources, std::string_view path) {
  const std::optional<std::string> text = ReadTextResource(path, "material");
  if (!text) return {};
  Owned<Material> material;
  DeclarationLines lines(*text, Concat(path, ".material"));
  while (lines.Next()) {
    if (lines.Words().empty()) continue;
    if (material) {
      ReadMaterialLine(resources, lines, *material);
      continue;
    }
    if (lines.Word(0) != "shader") break;
    Shader* shader = resources.ShaderAt(lines.WordsFrom(1));
    if (!shader) lines.Fail(Concat("there is no shader ", lines.WordsFrom(1)));
    material = Material::Create(*shader, NameOf(path));
  }
  if (!material) lines.Fail("a material begins with its shader");
  return material;
}

}  // namespace

Texture* Resources::Picture(std::string_view path) { return Picture(path, {}); }

Texture* Resources::Picture(std::string_view path, const PictureOptions& options) {
  RequireMainThread("Loading a picture");
  const Sampling& sampling = options.sampling;
  const Key key("png", path,
                {options.linear, options.levels, options.topRowFirst, static_cast<int>(sampling.filter),
                 static_cast<int>(sampling.u), static_cast<int>(sampling.v), sampling.anisotropy});
  return Load<Texture>(key, [&] { return LoadPicture(path, options); });
}

Shader* Resources::ShaderAt(std::string_view path) {
  RequireMainThread("Loading a shader");
  return Load<Shader>(Key("shader", path), [&] {
    const std::optional<std::string> text = ReadTextResource(path, "shader");
    return text ? Shader::FromText(*text, Concat(path, ".shader")) : nullptr;
  });
}

Material* Resources::MaterialAt(std::string_view path) {
  RequireMainThread("Loading a material");
  return Load<Material>(Key("material", path), [&] { return LoadMaterial(*this, path); });
}

std::vector<Material*> Resources::MaterialsIn(std::string_view folder) {
  std::vector<Material*> materials;
  for (const ResourceName& resource : ListResources(folder, true))
    if (Material* material = resource.kind == "material" ? MaterialAt(resource.path) : nullptr)
      materials.push_back(material);
  return materials;
}

}  // namespace engine
