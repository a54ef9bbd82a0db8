/*
 * Serves many images from its own set of delivered icons, with one Cell per bound image. Bind, and
 * later each Refresh, follows the provider and then resolves cells that have no picture yet; icons
 * that load in between come in through `arrived`. `wanted` counts the cells per reference, so that
 * an icon is dropped with its last user.
 */
#include "ui/icons/icon_viewport.h"

#include "ui/icons/built_in_icons.h"
#include "ui/icons/icon_atlas.h"
#include "ui/icons/image_binding.h"

namespace orvessa {
namespace {

constexpr const char* Context = "The icon viewport";

}  // namespace

ToolkitViewport::ToolkitViewport(MobileIconAtlas& atlas, int maximumImages)
    : atlas(&atlas), maximumImages(maximumImages) {
  if (maximumImages < 1 || maximumImages > DeliveredIcons::MaximumSprites)
    throw RangeError("A viewport serves 1 to 512 images", "maximumImages");
  icons.arrived = [this](const std::string& reference, const Sprite& sprite) {
    // Several cells may wait for the same icon, so the search does not stop at the first.
    for (auto& [image, cell] : cells)
      if (image && EqualsNoCase(cell.reference.name, reference)) image->SetSprite(sprite);
  };
}

void ToolkitViewport::Bind(const Ref<ui::Image>& image, const IconKey& key) {
  MainThread::Require(Context);
  if (IsDisposed()) throw DisposedError("ToolkitViewport");
  if (!image) throw NullArgumentError("image");
  FollowProvider();
  // Rebinding a known image is possible even when the viewport is full; a new one first tries to
  // take the place of images that are gone.
  if (BoundImages() == maximumImages && !cells.contains(image)) {
    FlushDetached();
    if (BoundImages() == maximumImages) throw InvalidOperationError("Icon viewport image bound exceeded");
  }
  const auto [place, fresh] = cells.try_emplace(image);
  Cell& cell = place->second;
  if (fresh) {
    cell.image = image;
    // The listener refers to the cell itself, so a cell must keep its address while it is bound.
    cell.detached = image->Listen<Detached>([&cell] { cell.wasDetached = true; });
  }
  // With an unchanged key the picture stays, which avoids a flicker and a new load.
  if (fresh || cell.key != key) Empty(cell);
  cell.key = key;
  Resolve(cell);
}

void ToolkitViewport::Unbind(const Ref<ui::Image>& image) {
  MainThread::Require(Context);
  if (const auto place = cells.extract(image)) Empty(place.mapped());
}

void ToolkitViewport::FlushDetached() {
  MainThread::Require(Context);
  for (auto place = cells.begin(); place != cells.end();) {
    if (!IsGone(place->second)) {
      ++place;
      continue;
    }
    Empty(place->second);
    place = cells.erase(place);
  }
}

void ToolkitViewport::Refresh() {
  if (IsDisposed()) return;
  // Comes first because it removes cells whose image no longer exists, and Resolve uses the image
  // unchecked.
  FlushDetached();
  FollowProvider();
  for (auto& [image, cell] : cells) Resolve(cell);
}

void ToolkitViewport::Dispose() {
  MainThread::Require(Context);
  for (auto& [image, cell] : cells) Empty(cell);
  cells.clear();
  icons.Release();
  atlas = nullptr;
}

void ToolkitViewport::FollowProvider() {
  delivered = icons.Follow();
  // A new generation means that all icons were dropped, so references from the former provider
  // must go too. This also ends the bindings Resolve made while there was no provider.
  if (std::exchange(generation, icons.Generation()) == icons.Generation()) return;
  for (auto& [image, cell] : cells) Empty(cell);
}

void ToolkitViewport::Resolve(Cell& cell) {
  if (cell.image->HasPicture()) return;
  if (!delivered) return atlas->ConfigureToolkitImage(cell.image, cell.key);
  if (!cell.reference.settled) {
    cell.reference = icons.ReferenceOf(cell.key);
    // Counted once per cell, as ReferenceOf returns a name only together with `settled`.
    if (!cell.reference.name.empty()) ++wanted[cell.reference.name];
  }
  const Sprite bundled = BundledItemIcons::Find(cell.reference.name);
  cell.image->SetSprite(bundled.texture ? bundled : icons.Get(cell.reference.name));
}

void ToolkitViewport::Empty(Cell& cell) {
  if (cell.image) {
    ToolkitImageBinding::Cancel(cell.image);
    cell.image->SetSprite({});
  }
  const std::string reference = std::exchange(cell.reference, {}).name;
  // Of two cells with one icon, the first lowers the count to 1 and returns; the second reaches 0
  // and drops the icon.
  if (reference.empty() || --wanted[reference] > 0) return;
  wanted.erase(reference);
  icons.Drop(reference);
}

bool ToolkitViewport::IsGone(const Cell& cell) const {
  // An image that was only moved has a panel again and keeps its cell.
  return !cell.image || (unbindOnDetach && cell.wasDetached && !cell.image->GetPanel());
}

}  // namespace orvessa
