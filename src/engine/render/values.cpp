/*
 * Stores named shader values in one array of four-number groups, in which an entry owns `room`
 * groups from `first` on and uses `count` of them. The numeric setters all end in the span
 * overload, and the numeric getters all read through Vectors. Names are kept once each, so that
 * ids compare as pointers. A span from Vectors points into the shared array and must not be kept
 * across a later Set, Remove or Clear.
 */
#include "engine/render/values.h"

#include <algorithm>
#include <mutex>
#include <set>

namespace engine {

PropertyId::PropertyId(std::string_view text) {
  struct Names {
    std::mutex lock;
    std::set<std::string, std::less<>> all;
  };
  static Names& names = *new Names;  // never freed: constants of any file point into it until the very end
  const std::lock_guard guard(names.lock);
  const auto found = names.all.find(text);
  // Elements of a std::set stay where they are when others are added, so the pointer remains good
  // after the lock is released.
  name = found != names.all.end() ? &*found : &*names.all.emplace(text).first;
}

void Values::Set(PropertyId id, float value) { Set(id, Vec4(value, 0, 0, 0)); }
void Values::Set(PropertyId id, int value) { Set(id, static_cast<float>(value)); }
void Values::Set(PropertyId id, const Color& value) { Set(id, ToLinear(value)); }
void Values::Set(PropertyId id, const Vec4& value) { Set(id, std::span(&value, 1)); }

void Values::Set(PropertyId id, const Mat4& value) {
  const std::array<Vec4, 4> columns{value[0], value[1], value[2], value[3]};
  Set(id, std::span<const Vec4>(columns));
}

void Values::Set(PropertyId id, std::span<const Vec4> values) {
  Entry& entry = FindOrAdd(id);
  // An entry holds either numbers or a texture, so setting one drops the other.
  entry.texture = {};
  entry.count = values.size();
  if (entry.count <= entry.room) {
    std::ranges::copy(values, numbers.begin() + entry.first);
    return;
  }
  // `values` may lie in `numbers`, so the old memory stays until they are copied.
  entry.first = numbers.size();
  // Doubling keeps repeated growth rare: a value with room for 4 groups that receives 5 moves to a
  // new range of 8 at the end.
  entry.room = std::max(entry.count, entry.room * 2);
  std::vector<Vec4> old;
  if (entry.first + entry.room > numbers.capacity()) {
    old.swap(numbers);
    numbers.reserve(old.size() * 2 + entry.room);
    numbers.assign(old.begin(), old.end());
  }
  // The capacity suffices on both paths, so this does not move the array, and `values` can still
  // be read from it or from `old`.
  numbers.resize(entry.first + entry.room);
  std::ranges::copy(values, numbers.begin() + entry.first);
}

void Values::Set(PropertyId id, Ref<Texture> texture) {
  Entry& entry = FindOrAdd(id);
  // `room` is kept, so that numbers set later under this name can use the same range again.
  entry.count = 0;
  entry.texture = texture;
}

float Values::Float(PropertyId id) const { return Vector(id).x; }

Vec4 Values::Vector(PropertyId id) const {
  const std::span<const Vec4> held = Vectors(id);
  return held.empty() ? Vec4(0) : held[0];
}

Mat4 Values::Matrix(PropertyId id) const {
  const std::span<const Vec4> held = Vectors(id);
  // A value of fewer than four groups gives a zero matrix, not a partly filled one.
  return held.size() < 4 ? Mat4(0) : Mat4(held[0], held[1], held[2], held[3]);
}

std::span<const Vec4> Values::Vectors(PropertyId id) const {
  const Entry* entry = Find(id);
  return entry ? std::span(numbers).subspan(entry->first, entry->count) : std::span<const Vec4>();
}

Texture* Values::TextureOf(PropertyId id) const {
  const Entry* entry = Find(id);
  return entry ? entry->texture.Get() : nullptr;
}

bool Values::Holds(PropertyId id) const {
  const Entry* entry = Find(id);
  return entry && (entry->count > 0 || entry->texture);
}

void Values::Remove(PropertyId id) {
  const Entry* entry = Find(id);
  if (!entry) return;
  // A copy, because erasing from `entries` moves the next entry into the place that `entry` points
  // to.
  const Entry gone = *entry;
  entries.erase(entries.begin() + (entry - entries.data()));
  numbers.erase(numbers.begin() + gone.first, numbers.begin() + gone.first + gone.room);
  // Closes the gap for the ranges behind it: after removing 3 groups at 2, a range that began at 5
  // begins at 2.
  for (Entry& other : entries)
    if (other.first > gone.first) other.first -= gone.room;
}

void Values::Clear() {
  entries.clear();
  numbers.clear();
}

const Values::Entry* Values::Find(PropertyId id) const {
  for (const Entry& entry : entries)
    if (entry.id == id) return &entry;
  return nullptr;
}

Values::Entry& Values::FindOrAdd(PropertyId id) {
  const Entry* entry = Find(id);
  // The reference lasts only until the next entry is added or removed, as `entries` may then move.
  return entry ? entries[entry - entries.data()] : entries.emplace_back(Entry{id});
}

}  // namespace engine
