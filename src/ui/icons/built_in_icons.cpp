/*
 * Finds the pictures of items and skills that ship with the program. An icon key is resolved to a
 * sprite number through shards read on demand; the number leads to a place, the place to a page,
 * and SpriteOfResource cuts the rectangle out of it. Extra icons take a shorter way, from a
 * reference straight to a file. A gap at any step gives an empty sprite instead of an error.
 */
#include "ui/icons/built_in_icons.h"

#include <map>
#include <set>

#include "data/tables/built_in_table.h"
#include "engine/engine.h"
#include "engine/render/texture.h"
#include "engine/resources.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// Two parallel lists: the reference at one position belongs to the file at the same position.
struct ExtraIndex {
  std::vector<std::string> refs, files;
};
void Fields(auto& json, ExtraIndex& index) {
  json("refs", index.refs);
  json("files", index.files);
}

std::map<std::string, std::string, OrderNoCase> ReadExtraIcons() {
  const auto index = ReadTableOrEmpty<ExtraIndex>("Mobile/ExtraIcons/index");
  std::map<std::string, std::string, OrderNoCase> files;
  // With unequal lengths the pairing cannot be relied on, so no extra icon is offered at all.
  if (index.refs.size() != index.files.size()) return files;
  for (std::size_t at = 0; at < index.refs.size(); ++at) files[index.refs[at]] = index.files[at];
  return files;
}

struct Page {
  std::string resource;
  int width = 0, height = 0;
};
void Fields(auto& json, Page& page) {
  json("resource", page.resource);
  json("Width", page.width);
  json("Height", page.height);
}

// A rectangle in pixels of its page, measured from the top left.
struct Place {
  int page = 0;
  float x = 0, y = 0, width = 0, height = 0;
};
void Fields(auto& json, Place& place) {
  json("page", place.page);
  json("X", place.x);
  json("Y", place.y);
  json("W", place.width);
  json("H", place.height);
}

struct Index {
  std::vector<Page> pages;
  std::vector<Place> sprites;
};
void Fields(auto& json, Index& index) {
  json("pages", index.pages);
  json("sprites", index.sprites);
}
Index ReadIndex() { return ReadTableOrEmpty<Index>("Mobile/Icons/index"); }

struct Entry {
  int id = 0, level = 0, sublevel = 0, sprite = 0;
};
void Fields(auto& json, Entry& entry) {
  json("id", entry.id);
  json("level", entry.level);
  json("sublevel", entry.sublevel);
  json("sprite", entry.sprite);
}

struct Shard {
  std::vector<Entry> entries;
};
void Fields(auto& json, Shard& shard) { json("entries", shard.entries); }

// Contents of the shards that were read so far.
struct Numbers {
  void Load(const IconKey& key) {
    constexpr int IdsPerShard = 1024;
    // A shard is marked before it is read, so one that is absent or empty is not looked for again.
    // Id 2050 belongs to shard 2, which holds 2048 to 3071; skills and items are marked
    // separately.
    if (!loaded.emplace(key.skill, key.id / IdsPerShard).second) return;
    const auto shard = ReadTableOrEmpty<Shard>(ShardName("Mobile/Icons/", key.Kind(), key.id / IdsPerShard));
    for (const Entry& entry : shard.entries) {
      sprites[{entry.id, key.skill, entry.level, entry.sublevel}] = entry.sprite;
      // The first level sets the number, and a differing one turns it into -1. Sprites 7, 7, 7
      // leave 7; sprites 7, 9, 7 leave -1, as the last 7 differs from -1 again.
      if (key.skill && ofAllLevels.try_emplace(entry.id, entry.sprite).first->second != entry.sprite)
        ofAllLevels[entry.id] = -1;
    }
  }

  std::set<std::pair<bool, int>> loaded;
  std::map<IconKey, int> sprites;
  std::map<int, int> ofAllLevels;  // by skill; -1 if its levels differ
};
// Held by pointer, so that Resolve can add shards after the shared table was made.
std::unique_ptr<Numbers> NoNumbersYet() { return std::make_unique<Numbers>(); }

}  // namespace

Sprite BundledItemIcons::Find(std::string_view reference) {
  const std::string* file = FindRow(SharedTable<ReadExtraIcons>(), reference);
  return {file ? Engine::Current().resources.Picture("Mobile/ExtraIcons/" + *file) : nullptr};
}

int BuiltInIcons::Resolve(const IconKey& key) {
  // Without sprites no number could be used, so the shards are not read.
  if (SharedTable<ReadIndex>().sprites.empty()) return -1;
  Numbers& numbers = *SharedTable<NoNumbersYet>();
  numbers.Load(key);
  // From the most exact key to the loosest: first as given, then without the sublevel, then
  // without the level. A skill still unmatched gets the picture its levels have in common, if they
  // agree.
  for (const IconKey& tried : {key, IconKey{key.id, key.skill, key.level}, IconKey{key.id, key.skill}})
    if (const int* number = FindRow(numbers.sprites, tried)) return *number;
  const int* number = key.skill ? FindRow(numbers.ofAllLevels, key.id) : nullptr;
  return number ? *number : -1;
}

Sprite BuiltInIcons::Find(const IconKey& key) {
  const Index& index = SharedTable<ReadIndex>();
  const int number = Resolve(key);
  // Numbers and places come from separate tables, so both indexes are checked before use.
  if (number < 0 || number >= std::ssize(index.sprites)) return {};
  const Place& place = index.sprites[number];
  if (place.page < 0 || place.page >= std::ssize(index.pages)) return {};
  const Page& page = index.pages[place.page];
  return SpriteOfResource(page.resource, page.width, page.height, {place.x, place.y, place.width, place.height});
}

Sprite SpriteOfResource(std::string_view path, int width, int height, const Rect& pixels) {
  Texture* texture = Engine::Current().resources.Picture(path);
  // The rectangle is given in pixels of the listed page size; on a picture of another size it
  // would cut out the wrong part.
  if (!texture || texture->Width() != width || texture->Height() != height) return {};
  const Vec2 size(width, height);
  // Texture coordinates count from the bottom, pixels from the top. On a page 1024 high, an icon
  // at y 0 with height 64 starts at 1 - 64/1024 = 0.9375 and is 0.0625 high.
  return {texture, {pixels.x / size.x, 1 - pixels.MaxY() / size.y, pixels.width / size.x, pixels.height / size.y}};
}

}  // namespace orvessa
