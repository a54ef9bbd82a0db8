/*
 * Chooses where a picture comes from and connects images to it. Images are bound through
 * ToolkitImageBinding with a shared handle to the atlas, whereas ToolkitSprite, ToolkitHtmlSprite
 * and Draw are polled and return at once. Each sprite lookup calls Follow first, because the other
 * calls to `delivered` need a provider. Viewports belong to their callers; the atlas only watches
 * them, to limit their number and to dispose of them.
 */
#include "ui/icons/icon_atlas.h"

#include "engine/engine.h"
#include "engine/gui/gui.h"
#include "ui/icons/built_in_icons.h"
#include "ui/icons/delivered_icons.h"
#include "ui/icons/icon_viewport.h"
#include "ui/icons/image_binding.h"

namespace orvessa {
namespace {

constexpr int MaxReferenceUnits = 160;

}  // namespace

MobileIconAtlas::MobileIconAtlas()
    : delivered(std::make_unique<DeliveredIcons>()), handle(std::make_shared<MobileIconAtlas*>(this)) {}

MobileIconAtlas::~MobileIconAtlas() { Dispose(); }

void MobileIconAtlas::ConfigureToolkitImage(const Ref<ui::Image>& image, const IconKey& key) {
  ToolkitImageBinding::Bind(image, {.atlas = handle, .key = key});
}

void MobileIconAtlas::ConfigureToolkitImageOrNothing(const Ref<ui::Image>& image, int itemId) {
  ToolkitImageBinding::Bind(image, {.atlas = handle, .key = IconKey::Item(itemId), .collapse = true});
}

bool MobileIconAtlas::ConfigureHtmlImage(const Ref<ui::Image>& image, std::string_view reference) {
  using namespace std::string_view_literals;
  // The sv suffix keeps the zero character in the set; a plain C string would end before it.
  if (reference.empty() || Length16(reference) > MaxReferenceUnits ||
      reference.find_first_of("/\\:\0"sv) != reference.npos)
    return false;
  ToolkitImageBinding::Bind(image, {.atlas = handle, .reference = std::string(reference)});
  return image->HasPicture();
}

std::shared_ptr<ToolkitViewport> MobileIconAtlas::CreateToolkitViewport(int maximumImages) {
  // Expired and disposed viewports give up their places here, before the limit of four is checked.
  std::erase_if(viewports, [](const auto& viewport) { return viewport.expired() || viewport.lock()->IsDisposed(); });
  if (std::ssize(viewports) >= MaximumViewports) throw InvalidOperationError("Too many simultaneous icon viewports");
  const auto viewport = std::make_shared<ToolkitViewport>(*this, maximumImages);
  viewports.push_back(viewport);
  return viewport;
}

Sprite MobileIconAtlas::ToolkitSprite(const IconKey& key) {
  if (!delivered->Follow()) return BuiltInIcons::Find(key);
  const std::string reference = delivered->ReferenceOf(key).name;
  // A bundled picture wins over the delivered one, which is then not even requested.
  if (const Sprite bundled = BundledItemIcons::Find(reference); bundled.texture) return bundled;
  const Sprite sprite = delivered->Get(reference);
  if (!sprite.texture) delivered->DropUnclaimed();  // the new icon may need their room
  return sprite;
}

Sprite MobileIconAtlas::ToolkitHtmlSprite(const std::string& reference) {
  // A name from a page has no built-in substitute, unlike a key in ToolkitSprite.
  if (!delivered->Follow()) return {};
  const Sprite sprite = delivered->GetForPage(reference);
  if (!sprite.texture) delivered->DropUnclaimed();
  return sprite;
}

bool MobileIconAtlas::Draw(const Rect& rect, const IconKey& key) {
  const Sprite sprite = ToolkitSprite(key);
  if (sprite.texture) Engine::Current().gui.Picture(rect, sprite);
  return bool(sprite.texture);
}

const std::string& MobileIconAtlas::DeliveryError() const { return delivered->Error(); }

void MobileIconAtlas::Dispose() {
  // Gives up the atlas's share in the old handle, which earlier images were bound with; images
  // bound from now on get the new one.
  handle = std::make_shared<MobileIconAtlas*>(this);
  for (const auto& watched : std::exchange(viewports, {}))
    if (const auto viewport = watched.lock()) viewport->Dispose();
  delivered->Release();
}

}  // namespace orvessa
