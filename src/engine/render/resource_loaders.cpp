/*
 * Finds pictures, shaders and materials by path and loads them under a key made of kind, options
 * and path. Pictures load either at once on the main thread or through PreparePicture, which
 * unpacks on a worker and spreads the upload over frames. Material files are read line by line and
 * fetch their shader and pictures through the same Resources object, so loads nest.
 */
#include <algorithm>

#include "engine/render/declaration_lines.h"
#include "engine/render/material.h"
#include "engine/render/png_texture.h"
#include "engine/render/shader_source.h"
#include "engine/render/texture_allocation.h"
#include "engine/resources.h"
#include "runtime/resources.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

// A resource key in reused memory, so that requests for loaded or missing resources allocate nothing.
class Key {
 public:
  // Kind "png" with options 1 and 0 and path "a/b" gives "png 1 0:a/b".
  Key(std::string_view kind, std::string_view path, std::initializer_list<int> options = {}) {
    text.assign(kind);
    for (const int option : options) text.append(" ").append(std::to_string(option));
    text.append(":").append(path);
  }
  // Hands the buffer back for the next key. While a material loads, its key holds the buffer, and
  // keys made meanwhile start with a string of their own.
  ~Key() { spare.swap(text); }
  operator std::string_view() const { return text; }

 private:
  // Shared without a lock, so keys may be made on the main thread only.
  static inline std::string spare;
  std::string text = std::move(spare);
};

std::string_view FolderOf(std::string_view path) {
  const std::size_t slash = path.rfind('/');
  return slash == path.npos ? "" : path.substr(0, slash);
}

// Without a slash rfind gives npos, and npos + 1 wraps to 0, which keeps the whole path.
std::string NameOf(std::string_view path) { return std::string(path.substr(path.rfind('/') + 1)); }

// Requests for one path that differ in any of these options get separate keys and so separate
// textures.
Key PictureKey(std::string_view path, const PictureOptions& options) {
  const Sampling& sampling = options.sampling;
  return Key("png", path,
             {options.linear, options.levels, options.topRowFirst, static_cast<int>(sampling.filter),
              static_cast<int>(sampling.u), static_cast<int>(sampling.v), sampling.anisotropy});
}

// Any thread.
struct PictureFile {
  // The exact path wins. Otherwise a name with a layer count is looked for: "tiles/grass" also
  // finds "tiles/grass@6" and gives 6 layers. Names with no positive number after the @ are
  // skipped, and `layers` 0 marks a plain picture.
  static std::optional<PictureFile> Read(std::string_view path) {
    if (std::optional<Bytes> file = ReadResource(path, "png")) return PictureFile{std::move(*file)};
    const std::string prefix = Concat(path, "@");
    for (const ResourceName& resource : ListResources(FolderOf(path))) {
      if (resource.kind != "png" || !resource.path.starts_with(prefix)) continue;
      const int layers = ParseDigits<int>(resource.path.substr(prefix.size())).value_or(0);
      if (layers > 0) return PictureFile{ReadResource(resource.path, "png").value(), layers};
    }
    return {};
  }

  Bytes bytes;
  int layers = 0;
};

// The part of loading that needs no graphics, so that a worker can do it.
struct UnpackedPicture {
  static std::optional<UnpackedPicture> Read(const std::string& path, const PictureOptions& options) {
    const std::optional<PictureFile> file = PictureFile::Read(path);
    if (!file) return {};
    UnpackedPicture picture{PngTextureOptions(file->bytes, NameOf(path), options, file->layers)};
    picture.pixels = UnpackPngTexture(file->bytes, picture.texture, options.topRowFirst);
    return picture;
  }

  TextureOptions texture;
  Bytes pixels{};
};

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
  // The second word decides the type: "gloss 0.5" sets numbers, "main bricks/wall repeat" a
  // texture. A picture whose path reads as a number or as "color" cannot be named here.
  if (line.Word(1) == "color" || ParseDouble(line.Word(1)))
    material.values.Set(id, std::span<const Vec4>(line.NumbersFrom(1)));
  else
    material.values.Set(id, ReadTexture(resources, line));
}

// A missing file gives nothing, while a faulty one fails with its line. The first line with words
// must name the shader, since the later ones need a material to write to.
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
    // The shader is dereferenced right after this, so Fail must not return.
    if (!shader) lines.Fail(Concat("there is no shader ", lines.WordsFrom(1)));
    material = Material::Create(*shader, NameOf(path));
  }
  // Reached without a material both for a file without words and for one that begins with
  // something else.
  if (!material) lines.Fail("a material begins with its shader");
  return material;
}

}  // namespace

Texture* Resources::Picture(std::string_view path) { return Picture(path, {}); }

Texture* Resources::Picture(std::string_view path, const PictureOptions& options) {
  RequireMainThread("Loading a picture");
  return Load<Texture>(PictureKey(path, options), [&] {
    const std::optional<PictureFile> file = PictureFile::Read(path);
    return file ? Texture::FromPng(file->bytes, NameOf(path), options, file->layers) : Owned<Texture>();
  });
}

Task<Ref<Texture>> Resources::PreparePicture(std::string path, PictureOptions options, CancelToken token) {
  constexpr std::size_t FrameBytes = 4 << 20, PixelBytes = 4;
  RequireMainThread("Preparing a picture");
  if (const Owned<Object>* kept = Kept(PictureKey(path, options))) co_return static_cast<Texture*>(kept->Get());
  // The worker gets its own copies of the path and the options.
  const std::optional<UnpackedPicture> picture =
      co_await RunOnWorker([path, options] { return UnpackedPicture::Read(path, options); }, token);
  token.ThrowIfCancelled();
  if (!picture) co_return {};

  Owned<Texture> texture = co_await AllocateTexture(picture->texture);
  // Held until the coroutine ends, so the permit covers the whole upload and the making of the
  // levels.
  const Permit turn = co_await uploads.Acquire(token);
  const int width = texture->Width(), height = texture->Height();
  const std::size_t rowBytes = width * PixelBytes;
  // A slice is as many whole rows as fit into 4 MiB, but at least one. At width 2048 a row has
  // 8192 bytes and a slice 512 rows, so a height of 2048 takes four slices.
  const int step = std::max<int>(1, FrameBytes / rowBytes);
  ByteSpan rest = picture->pixels;
  for (int layer = 0; !rest.empty(); ++layer) {
    for (int row = 0; row < height; row += step) {
      const std::size_t bytes = std::min(step, height - row) * rowBytes;
      // The count belongs to the Resources object, so pictures that follow each other share the
      // budget. After 3 MiB, a slice of 2 MiB waits for the next frame.
      if (uploadedInFrame + bytes > FrameBytes) {
        co_await NextFrame(token);
        uploadedInFrame = 0;
      }
      texture->Upload(rest.first(bytes), 0, layer, row);
      rest = rest.subspan(bytes);
      uploadedInFrame += bytes;
    }
  }
  // The smaller levels derive from the largest, so all its layers must be uploaded first.
  texture->MakeLevels();
  // The last chance to cancel: until Load takes it, the texture belongs to this coroutine and goes
  // away with it.
  token.ThrowIfCancelled();
  co_return Load<Texture>(PictureKey(path, options), [&] { return std::move(texture); });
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
  // Other kinds of resources and materials that come back as null are left out, so the result
  // holds no null.
  for (const ResourceName& resource : ListResources(folder, true))
    if (Material* material = resource.kind == "material" ? MaterialAt(resource.path) : nullptr)
      materials.push_back(material);
  return materials;
}

}  // namespace engine
