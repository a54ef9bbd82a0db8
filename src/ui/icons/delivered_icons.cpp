/*
 * Keeps one shared Icon per reference, cut out of the current provider's atlas pages. A caller
 * runs Follow first, turns its key into a name with ReferenceOf, then polls Get, which starts Load
 * when needed. Load leases a page and copies the icon out of it. The map, a running Load and a
 * claim from ClaimIcon each hold the same shared_ptr, so a use count above one tells DropUnclaimed
 * that an icon is still needed.
 */
#include "ui/icons/delivered_icons.h"

#include <algorithm>

#include "data/catalog/display_data_provider.h"
#include "data/catalog/icon_index.h"
#include "data/catalog/ui_content_session.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

constexpr int MaxPageSprites = 64, MaxPagePending = 16;
// After this time an unclaimed icon is dropped. Longer than the polling interval of a waiting image, and than a rebuild
// of a view.
constexpr int IdleFrames = 30;

// All loaded icons, by their textures. Never destroyed: a claim may end after everything else has.
auto& KnownIcons() {
  // Weak, so that the registry keeps no icon loaded; Load sweeps out expired entries before it
  // adds one.
  static auto* const icons = new std::unordered_map<ObjectId, std::weak_ptr<const void>>;
  return *icons;
}

}  // namespace

DeliveredIcons::DeliveredIcons()
    : cacheCleared(MobileIconTextureCache::Cleared().Subscribe([this] {
        // Count first: Sprites counts textures, and the next line resets them.
        stale = Sprites() > 0;
        for (const auto& [reference, icon] : icons) icon->texture.Reset();
      })) {}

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
  // Without a label only Missing is final; after another status the caller has to ask again.
  const auto [status, label] = owner->FindLabel(key.Kind(), key.id, key.level, key.sublevel);
  return {label ? label->iconReference : "", label || status == MobileDisplayStatus::Missing};
}

Sprite DeliveredIcons::Get(const std::string& reference, int mostPending) {
  if (reference.empty() || !owner->Icons()) return {};
  std::shared_ptr<Icon>& slot = icons[reference];
  if (!slot) slot = std::make_shared<Icon>();
  // Copies the pointer because Load runs at once up to its first wait and may call `arrived`,
  // which could change the map.
  const std::shared_ptr<Icon> icon = slot;
  icon->idleSince.reset();
  if (!icon->sprite.texture && !icon->loading && pending < mostPending && icon->retry.IsDue(owner->Now()))
    Load(reference, icon).Detach();
  return icon->sprite;
}

Sprite DeliveredIcons::GetForPage(const std::string& reference) {
  // Claimed or still loading. At 64 of these a new name gets no entry, while names already held
  // are still served.
  const auto isShown = [](const auto& icon) { return icon.second->ofPage && icon.second.use_count() > 1; };
  if (!icons.contains(reference) && std::ranges::count_if(icons, isShown) >= MaxPageSprites) return {};
  const Sprite sprite = Get(reference, MaxPagePending);
  if (const auto icon = icons.find(reference); icon != icons.end()) icon->second->ofPage = true;
  return sprite;
}

// Completes without a wait if the index and the page are loaded already, so that a rebuilt window shows no gap.
Task<> DeliveredIcons::Load(std::string reference, std::shared_ptr<Icon> icon) {
  const CancelToken token = icon->request.Token();
  icon->loading = true;
  ++pending;
  try {
    const Snapshot<MobileIconIndex> index = co_await owner->LoadIconIndex().Until(token);
    const MobileIconIndex::Binding* binding = index->TryBinding(reference);
    if (!binding) throw DataError(L::T("Иконка отсутствует в выбранной версии: ") + reference);
    const auto page = co_await MobileIconTextureCache::Acquire(owner, binding->atlas, binding->pageIndex, token);
    token.ThrowIfCancelled();
    // The entry being loaded has no texture yet, so 512 loaded icons mean at least 513 entries;
    // with fewer entries the count is skipped.
    if (std::ssize(icons) > MaximumSprites && Sprites() >= MaximumSprites)
      throw MobileIconTextureCache::BusyException();
    const UIAtlasSprite& place = *binding->sprite;
    Rect pixels{float(place.x), float(place.y), float(place.width), float(place.height)};
    icon->texture = page.Cut(pixels);
    icon->sprite = SpriteFromTop(icon->texture, pixels);
    std::erase_if(KnownIcons(), [](const auto& known) { return known.second.expired(); });
    KnownIcons()[icon->texture.Id()] = icon;
  } catch (const MobileIconTextureCache::BusyException&) {
    // The caller asks again later.
  } catch (const runtime::Error& failure) {
    const auto* cancelled = dynamic_cast<const CancelledError*>(&failure);
    // A plain cancellation is not a failure; a timeout or another error is reported and delays the
    // next attempt.
    if (!cancelled || cancelled->timedOut) {
      error = failure.Message();
      icon->retry.Fail(std::current_exception(), owner->Now());
    }
  }
  icon->loading = false;
  --pending;
  if (icon->sprite.texture && arrived) arrived(reference, icon->sprite);
}

// A claimed icon leaves the map but keeps its texture until the claim ends.
void DeliveredIcons::Drop(const std::string& reference) {
  if (const auto dropped = icons.extract(reference)) dropped.mapped()->request.Cancel();
}

void DeliveredIcons::DropUnclaimed() {
  const int frame = MainThread::Frame();
  std::erase_if(icons, [frame](const auto& entry) {
    Icon& icon = *entry.second;
    if (entry.second.use_count() > 1) {
      icon.idleSince.reset();
    } else if (!icon.idleSince) {
      icon.idleSince = frame;
    }
    // An icon first seen idle in frame 100 survives a call in frame 130 and goes in frame 131,
    // unless Get or a claim resets it.
    return icon.idleSince && frame - *icon.idleSince > IdleFrames;
  });
}

void DeliveredIcons::Release() {
  StopTasks();
  // The map is emptied before the requests are cancelled, so whatever reacts to a cancellation
  // finds no old icons.
  for (const auto& [reference, icon] : std::exchange(icons, {})) icon->request.Cancel();
  owner.reset();
  error.clear();
  pending = 0;
  stale = false;
  ++generation;
}

int DeliveredIcons::Sprites() const {
  return static_cast<int>(std::ranges::count_if(icons, [](const auto& icon) { return bool(icon.second->texture); }));
}

std::shared_ptr<const void> ClaimIcon(const Sprite& icon) {
  const auto known = KnownIcons().find(icon.texture.Id());
  return known == KnownIcons().end() ? nullptr : known->second.lock();
}

// The negative height flips the picture: pixels {64, 32, 64, 32} of a 256 by 128 texture give
// {0.25, 0.5, 0.25, -0.25}.
Sprite SpriteFromTop(const Ref<Texture>& texture, const Rect& pixels) {
  const float width = float(texture->Width()), height = float(texture->Height());
  return {texture, {pixels.x / width, pixels.MaxY() / height, pixels.width / width, -pixels.height / height}};
}

}  // namespace orvessa
