#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math.h"
#include "engine/render/texture.h"

namespace engine {

// The name of a shader value. Make each one once, as a constant; on any thread.
class PropertyId {
 public:
  explicit PropertyId(std::string_view name);
  const std::string& Name() const { return *name; }
  bool operator==(const PropertyId&) const = default;

 private:
  const std::string* name;
};

// Named shader values: the same type for materials, blocks and globals. Setting a value again allocates nothing.
class Values {
 public:
  void Set(PropertyId id, float value);
  void Set(PropertyId id, int value);
  void Set(PropertyId id, const Color& value);  // converted to linear light
  void Set(PropertyId id, const Vec4& value);
  void Set(PropertyId id, const Mat4& value);
  void Set(PropertyId id, std::span<const Vec4> values);  // an array of floats takes the x of each
  void Set(PropertyId id, Ref<Texture> texture);

  // 0 or nothing when it was not set.
  float Float(PropertyId id) const;
  Vec4 Vector(PropertyId id) const;
  Mat4 Matrix(PropertyId id) const;
  std::span<const Vec4> Vectors(PropertyId id) const;  // any numeric value, as groups of four numbers
  Texture* TextureOf(PropertyId id) const;

  bool Holds(PropertyId id) const;  // a dead texture is not held
  bool IsEmpty() const { return entries.empty(); }
  void Remove(PropertyId id);
  void Clear();  // keeps its memory

 private:
  struct Entry {
    PropertyId id;
    std::uint32_t first = 0, count = 0, room = 0;  // in `numbers`
    Ref<Texture> texture{};
  };
  const Entry* Find(PropertyId id) const;
  Entry& FindOrAdd(PropertyId id);

  std::vector<Entry> entries;
  std::vector<Vec4> numbers;
};

}  // namespace engine
