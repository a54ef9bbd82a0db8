#include "ui/icons/delivered_icons.h"

#include <algorithm>
#include <unordered_set>

#include "data/catalog/display_data_provider.h"
#include "data/catalog/icon_index.h"
#include "data/catalog/ui_content_session.h"
#include "protocol/localization.h"

namespace orvessa {

DeliveredIcons::DeliveredIcons()
    : cacheCleared(MobileIconTextureCache::Cleared().Subscribe([this] { stale = Sprites() > 0; })) {}

bool DeliveredIcons::Follow() {
  if (auto current = MobileDisplayOverlay::Current(); current != owner || stale) {
    Release();
    owner = std::move(current);
  }
  return owner != nullptr;
}

DeliveredIcons::Reference DeliveredIcons::ReferenceOf(const IconKey& key) {
  if (!owner->Icons()) {
    error = L::T("Каталог иконок не подключён к версии ресурсов.");
    return {.settled = true};
  }
  const auto [status, record] = owner->Find(key.Kind(), key.id, key.level, key.sublevel);
  return {record ? record->iconReference : "", record || status == MobileDisplayStatus::Missing};
}

Sprite DeliveredIcons::Get(const std::string& reference, int mostPending) {
  if (reference.empty() || !owner->Icons()) return {};
  std::shared_ptr<Icon>& slot = icons[reference];
  if (!slot) slot = std::make_shared<Icon>();
  const std::shared_ptr<Icon> icon = slot;
  if (!icon->sprite.texture && !icon->loading && pending < mostPending && icon->retry.IsDue(owner->Now()))
    Load(reference, icon).Detach();
  return icon->sprite;
}

// When the index and the page are there it ends without a wait: a window that is built anew shows no gap.
Task<> DeliveredIcons::Load(std::string reference, std::shared_ptr<Icon> icon) {
  const CancelToken token = icon->request.Token();
  icon->loading = true;
  ++pending;
  try {
    const Snapshot<MobileIconIndex> index = co_await owner->LoadIconIndex().Until(token);
    const MobileIconIndex::Binding* binding = index->TryBinding(reference);
    if (!binding) throw DataError(L::T("Иконка отсутствует в выбранной версии: ") + reference);
    auto lease = co_await MobileIconTextureCache::Acquire(owner, binding->atlas, binding->pageIndex, token);
    token.ThrowIfCancelled();
    if (std::ssize(icons) > MaximumSprites && Sprites() >= MaximumSprites)
      throw InvalidOperationError("Icon sprite cache limit reached");
    const UIAtlasSprite& place = *binding->sprite;
    icon->sprite =
        SpriteFromTop(lease.texture, {float(place.x), float(place.y), float(place.width), float(place.height)});
    icon->lease = std::move(lease);
    icon->failed = false;
  } catch (const MobileIconTextureCache::BusyException&) {
    starved = true;
  } catch (const runtime::Error& failure) {
    const auto* cancelled = dynamic_cast<const CancelledError*>(&failure);
    if (!cancelled || cancelled->timedOut) {
      error = failure.Message();
      icon->failed = true;
      icon->retry.Fail(std::current_exception(), owner->Now());
    }
  }
  icon->loading = false;
  --pending;
  if (icon->sprite.texture && arrived) arrived(reference, icon->sprite);
}

void DeliveredIcons::Drop(const std::string& reference) {
  if (const auto dropped = icons.extract(reference)) dropped.mapped()->request.Cancel();
}

void DeliveredIcons::Release() {
  StopTasks();
  for (const auto& [reference, icon] : std::exchange(icons, {})) icon->request.Cancel();
  owner.reset();
  error.clear();
  pending = 0;
  starved = stale = false;
  ++generation;
}

int DeliveredIcons::Sprites() const {
  return static_cast<int>(
      std::ranges::count_if(icons, [](const auto& icon) { return bool(icon.second->lease.claim); }));
}

int DeliveredIcons::Failed() const {
  return static_cast<int>(std::ranges::count_if(icons, [](const auto& icon) { return icon.second->failed; }));
}

int DeliveredIcons::Pages() const {
  std::unordered_set<const Texture*> pages;
  for (const auto& [reference, icon] : icons)
    if (icon->sprite.texture) pages.insert(icon->sprite.texture.Get());
  return static_cast<int>(pages.size());
}

Sprite SpriteFromTop(const Ref<Texture>& texture, const Rect& pixels) {
  const float width = float(texture->Width()), height = float(texture->Height());
  return {texture, {pixels.x / width, pixels.MaxY() / height, pixels.width / width, -pixels.height / height}};
}

}  // namespace orvessa
