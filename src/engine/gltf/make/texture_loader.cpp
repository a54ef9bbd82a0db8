/*
 * Makes one texture for each combination of image, colour space and sampling that the materials
 * use. The constructor collects these forms, and LoadAll then runs lanes that take images from a
 * shared counter. A lane offers its image to the add-ons first; if none takes it, the image is
 * decoded on a worker and uploaded in steps on the main thread. Publish stores the result for each
 * document texture of the form, and Bind reads it from there, so loading has to be complete before
 * materials are bound.
 */
#include "engine/gltf/make/texture_loader.h"

#include <algorithm>

#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/gltf/make/refusal.h"
#include "engine/gltf/names.h"
#include "engine/gltf/read/pictures.h"
#include "engine/gltf/read/surfaces.h"
#include "engine/render/texture_allocation.h"
#include "runtime/text_numbers.h"
#include "runtime/wait.h"

namespace engine::gltf {
namespace {

// Also limits how many images have decoded pixels in memory, since a lane finishes one form before
// it decodes the next.
constexpr int ImagesAtOnce = 4;
constexpr std::size_t ShortUri = 4096;  // quicker to decode than to hand to a worker
constexpr double AddOnSeconds = 0.00005;

// Connects a texture use of the document with the shader's property names, its colour space and
// the keyword that turns it on. The keyword is empty where the shader needs none.
struct Slot {
  Document::Use Document::Material::* use;
  const names::TextureSlot* names;
  bool linear;
  std::string_view keyword{};
};

// The constructor and Bind both walk this table, so Bind looks for a texture in the same colour
// space in which it was requested.
constexpr Slot Slots[] = {
    {&Document::Material::base, &names::BaseColorTexture, false},
    {&Document::Material::metallicRoughness, &names::MetallicRoughnessTexture, true, names::SurfaceMap},
    {&Document::Material::specularGlossiness, &names::SpecularGlossinessTexture, false, names::SurfaceMap},
    {&Document::Material::normal, &names::NormalTexture, true, names::NormalMap},
    {&Document::Material::occlusion, &names::OcclusionTexture, true, names::OcclusionMap},
    {&Document::Material::emissive, &names::EmissiveTexture, false, names::EmissiveMap}};

std::string Where(int image) { return Concat("images[", image, "]: "); }

// Empty for an address that leads out of the file.
Bytes CopyOf(const Document::Image& image, const Storage& storage) {
  // A buffer view takes precedence over an address. Its index was checked in Want.
  if (image.bufferView != None) return ToBytes(storage.Views()[image.bufferView].bytes);
  return IsDataUri(image.uri) ? DecodeDataUri(image.uri) : Bytes();
}

// Converts a use to a picture whose rows are in the opposite order.
Document::Use Flipped(Document::Use use) {
  // Maps v to 1 - v after the transform. With scale 0.5 and offset 0.25, v = 1 gave 0.75; now -0.5
  // and 0.75 give 0.25. The rotation changes sign as well, so that together with the negated scale
  // only the second row of the matrix is negated.
  use.scale.y = -use.scale.y;
  use.offset.y = 1 - use.offset.y;
  use.rotation = -use.rotation;
  return use;
}

}  // namespace

// The allowance reads `this->storage` because the parameter of that name has already been moved
// from. This relies on `storage` being declared before `allowance`.
TextureLoader::TextureLoader(Model& model, std::shared_ptr<const Storage> storage,
                             const std::vector<std::shared_ptr<AddOn>>& addOns, Pacer& pacer, const Settings& settings)
    : model(model),
      storage(std::move(storage)),
      allowance(std::make_shared<Allowance>(this->storage->FileSize())),
      addOns(addOns),
      pacer(pacer),
      settings(settings) {
  const Document& document = *model.document;
  // Sized up front, one entry for each document texture. Those that no material uses stay empty.
  model.textures.resize(document.textureImages.size());
  formsOfImage.resize(document.images.size());
  for (const Document::Material& material : document.materials)
    for (const Slot& slot : Slots)
      if ((material.*slot.use).texture != None) Want((material.*slot.use).texture, slot.linear);
}

// Adds a texture to the form it needs, after checking each index on the way to the bytes. Later
// code indexes without further checks.
void TextureLoader::Want(int texture, bool linear) {
  const Document& document = *model.document;
  const auto require = [](int index, const auto& list) {
    // None passes, because a texture may lack an image and an image may lack a buffer view.
    if (index < None || index >= std::ssize(list))
      throw UnusableFileError("The document names a texture, image or buffer view that is not there");
  };
  require(texture, document.textureImages);
  const int image = document.textureImages[texture];
  require(image, document.images);
  if (image == None) return;
  require(document.images[image].bufferView, storage->Views());

  Sampling sampling =
      texture < std::ssize(document.textureSamplings) ? document.textureSamplings[texture] : UsualSampling;
  sampling.anisotropy = settings.anisotropy;
  std::vector<Form>& forms = formsOfImage[image];
  // Textures 0 and 3 with the same image, sampling and colour space share one form and thus one
  // GPU texture. If texture 0 also serves in the other colour space, it joins a second form.
  auto form = std::ranges::find_if(forms, [&](const Form& f) { return f.linear == linear && f.sampling == sampling; });
  if (form == forms.end()) form = forms.insert(form, {linear, sampling});
  form->textures.push_back(texture);
}

Task<> TextureLoader::LoadAll() {
  std::vector<Task<>> lanes;
  for (int i = 0; i < ImagesAtOnce; ++i) lanes.push_back(RunLane());
  return WhenAll(std::move(lanes));
}

Task<> TextureLoader::RunLane() {
  // When one lane fails, the others begin no further images.
  AtExit stopOthers([this] { nextImage = formsOfImage.size(); });
  while (nextImage < formsOfImage.size()) {
    // There is no co_await between the check and the increment, so two lanes cannot take the same
    // image.
    const int image = nextImage++;
    if (formsOfImage[image].empty() || co_await AskAddOns(image)) continue;
    // The pointer stays valid while Make is suspended, because the forms do not change after the
    // constructor.
    for (const Form& form : formsOfImage[image]) co_await Make(image, &form);
  }
}

// True when an add-on took the image. The first one to return a task decides: its result is
// published even if it is empty, and neither later add-ons nor the built-in decoder try again.
Task<bool> TextureLoader::AskAddOns(int image) {
  if (addOns.empty()) co_return false;
  const std::vector<Form>& forms = formsOfImage[image];
  const SharedBytes bytes = co_await BytesOf(image).Until(pacer.Token());
  co_await pacer.Before(AddOnSeconds);
  // An add-on makes one texture for all forms, so it counts as linear only if each form is. An
  // image used as base colour and as normal map is requested as colour; the sampling below comes
  // from the first form.
  const bool linear = std::ranges::all_of(forms, &Form::linear);
  for (const std::shared_ptr<AddOn>& addOn : addOns) {
    const auto task = addOn->LoadImage({image, bytes, linear, settings.textureLevels, pacer.Token()});
    if (!task) continue;
    const LoadedImage loaded = co_await task->Until(pacer.Token());
    if (loaded.texture && !loaded.keepsSampling) loaded.texture->SetSampling(forms.front().sampling);
    for (const Form& form : forms) Publish(form, loaded);
    co_return true;
  }
  co_return false;
}

Task<SharedBytes> TextureLoader::BytesOf(int image) const {
  auto copy = [document = model.document, storage = storage, image] {
    return OrRefuse([&] { return Share(CopyOf(document->images[image], *storage)); }, Where(image));
  };
  const Document::Image& source = model.document->images[image];
  // A buffer view goes to a worker whatever its size; only short addresses are handled at once.
  const bool isShort = source.bufferView == None && source.uri.size() <= ShortUri;
  return isShort ? Task<SharedBytes>::Done(copy()) : RunOnWorker(std::move(copy), pacer.Token());
}

Task<std::vector<Bitmap>> TextureLoader::Decode(int image, bool linear) const {
  const int largestSide = std::min(Engine::Current().device.facts.maxTextureSize, LargestBitmapSide);
  auto decode = [document = model.document, storage = storage, allowance = allowance, image, linear, largestSide,
                 levels = settings.textureLevels] {
    const Document::Image& source = document->images[image];
    // Reached when no add-on took an image with an outside address. OrRefuse below turns this into
    // UnusableFileError.
    if (source.bufferView == None && !IsDataUri(source.uri)) throw DataError("The picture lies outside the file");
    std::vector<Bitmap> all;
    all.push_back(DecodePicture(CopyOf(source, *storage), largestSide, *allowance));
    if (levels) AddLevels(all, linear);
    return all;
  };
  return RunOnWorker([decode = std::move(decode), image] { return OrRefuse(decode, Where(image)); }, pacer.Token());
}

Task<> TextureLoader::Make(int image, const Form* form) {
  std::vector<Bitmap> levels = co_await Decode(image, form->linear).Until(pacer.Token());
  const TextureOptions options{.name = model.document->images[image].name,
                               .width = levels[0].width,
                               .height = levels[0].height,
                               .levels = static_cast<int>(levels.size()),
                               .linear = form->linear,
                               .sampling = form->sampling};
  // With 0 bytes the pacer still awaits the agent and checks the token; it just expects no time.
  co_await pacer.BeforeAllocation(IsQuickToAllocate(options) ? levels[0].pixels.size() : 0);
  Task<Owned<Texture>> allocation = OrRefuse([&] { return AllocateTexture(options); }, Where(image));
  const Ref<Texture> texture = model.ownTextures.emplace_back(co_await std::move(allocation).Until(pacer.Token()));
  for (int level = 0; level < options.levels; ++level) {
    const ByteSpan pixels = levels[level].pixels;
    const std::size_t rowBytes = pixels.size() / levels[level].height;
    // Whole rows only, since the upload position is given as a row. A row of 4000 bytes gives
    // 262144 / 4000 = 65 rows, or 260000 bytes; a row longer than a step is still uploaded in one
    // piece.
    const std::size_t stepBytes = std::max<std::size_t>(1, Pacer::StepBytes / rowBytes) * rowBytes;
    for (std::size_t done = 0; done < pixels.size(); done += stepBytes) {
      const ByteSpan rows = pixels.subspan(done, std::min(stepBytes, pixels.size() - done));
      co_await pacer.BeforeUpload(rows.size());
      texture->Upload(rows, level, 0, done / rowBytes);
    }
  }
  // The uploads read straight from these bitmaps, so they can go only after the last one.
  // Publishing comes last, when all levels are filled.
  FreeOnWorker(std::move(levels));
  Publish(*form, {texture});
}

void TextureLoader::Publish(const Form& form, LoadedImage loaded) {
  for (const int texture : form.textures) model.textures[texture].As(form.linear) = loaded;
}

void TextureLoader::Bind(Model& model, const Document::Material& source, Material& material) {
  for (const Slot& slot : Slots) {
    Document::Use use = source.*slot.use;
    if (use.texture == None) continue;
    const LoadedImage& loaded = model.textures[use.texture].As(slot.linear);
    // Without a texture, the slot's properties and keyword stay as the maker left them.
    if (!loaded.texture) continue;
    if (loaded.topRowFirst) use = Flipped(use);
    material.values.Set(slot.names->texture, loaded.texture);
    material.values.Set(slot.names->scaleAndOffset, Vec4(use.scale, use.offset));
    material.values.Set(slot.names->rotation, use.rotation);
    material.values.Set(slot.names->uvSet, use.uvSet);
    if (!slot.keyword.empty()) material.Switch(slot.keyword, true);
    // Tested after the flip: an untouched use of a picture with its top row first now has scale.y
    // -1 and offset.y 1, and needs the transform as well.
    if (use.scale != Vec2(1) || use.offset != Vec2(0) || use.rotation != 0)
      material.Switch(names::TextureTransform, true);
  }
}

}  // namespace engine::gltf
