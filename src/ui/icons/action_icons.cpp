/*
 * Turns an action id into a sprite by finding its catalog entry, then the page it lies on, and
 * cutting its rectangle out of that page. Configure and Draw both rest on Find.
 */
#include "ui/icons/action_icons.h"

#include "data/tables/action_catalog.h"
#include "engine/engine.h"
#include "engine/gui/gui.h"
#include "engine/render/texture.h"
#include "engine/resources.h"
#include "ui/icons/built_in_icons.h"

namespace orvessa {

// Starts the loading and returns at once; nobody waits for the result.
void ActionIcons::Preload() {
  for (const ActionPage& page : MobileActionCatalog::Pages())
    Engine::Current().resources.PreparePicture(page.resource, {}).Detach();
}

Sprite ActionIcons::Find(int actionId) {
  const ActionEntry* entry = MobileActionCatalog::Find(actionId);
  const ActionPage* page = entry ? MobileActionCatalog::PageOf(*entry) : nullptr;
  if (!page) return {};
  return SpriteOfResource(page->resource, page->width, page->height,
                          {float(entry->x), float(entry->y), float(entry->width), float(entry->height)});
}

bool ActionIcons::Configure(const Ref<ui::Image>& image, int actionId) {
  // Set even when empty, so that a reused image does not keep its former icon.
  image->SetSprite(Find(actionId));
  return image->HasPicture();
}

bool ActionIcons::Draw(const Rect& rect, int actionId) {
  const Sprite sprite = Find(actionId);
  if (sprite.texture) Engine::Current().gui.Picture(rect, sprite);
  return bool(sprite.texture);
}

}  // namespace orvessa
