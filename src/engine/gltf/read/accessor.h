#pragma once

#include <atomic>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>
#include <span>
#include <string_view>
#include <vector>

#include "engine/gltf/read/storage.h"

namespace engine::gltf {

/// Limits the memory for what a file unpacks to. Otherwise a small file could reach any size by naming the same bytes
/// again and again, numbers without bytes, or large empty pictures. For any thread.
class Allowance {
 public:
  explicit Allowance(std::size_t fileSize);
  /// DataError when it is used up.
  void Spend(std::uint64_t bytes);

 private:
  std::atomic<std::uint64_t> left;
};

/// A list of scalars, vectors or matrices, checked to lie inside its buffer view.
class Accessor {
 public:
  Accessor(const JsonObject& json, const Storage& storage, int index);

  std::size_t Count() const { return count; }
  int Components() const { return components; }
  bool HoldsUnitBytes() const { return type == Type::Byte && normalized; }

  /// Returns all numbers in a row. DataError, which calls them `what`, unless they are finite and come in groups of
  /// `wantedComponents`.
  std::vector<float> Floats(int wantedComponents, std::string_view what, Allowance& allowance) const;
  /// True when ForEach can be used: the elements are stored as they are. It calls take(const float*) for each chosen
  /// element, without making a list.
  bool IsPlain() const { return elements.first && replacedCount == 0; }
  template <class F>
  void ForEach(std::span<const std::uint32_t> chosen, int wantedComponents, std::string_view what, F take) const;
  /// The same as Floats for whole numbers without a sign.
  std::vector<std::uint32_t> Integers(int wantedComponents, std::string_view what, Allowance& allowance) const;

 private:
  enum class Type { SignedByte = 5120, Byte, SignedShort, Short, Integer = 5125, Float };
  struct Elements {
    const runtime::Byte* first = nullptr;  // nothing: all are zero
    std::size_t stride = 0;
  };

  static constexpr int MostComponents = 16;

  static Type TypeOf(const JsonObject& json);
  static std::size_t SizeOf(Type type);
  static Elements Locate(const JsonObject& json, const Storage& storage, std::uint64_t count, std::size_t size);
  // use(Stored()) for the type in which the numbers are stored.
  template <class F>
  static void WithStored(Type type, F use);
  template <class T>
  static void Convert(Elements from, Type type, bool normalized, int components, std::span<T> to);
  template <class T>
  std::vector<T> Read(int wantedComponents, std::string_view what, Allowance& allowance) const;
  [[noreturn]] void Fail(std::string_view what, std::string_view problem) const;

  int index;
  Type type;
  int components;
  bool normalized;
  std::size_t count;
  Elements elements;
  // A sparse accessor replaces some of its elements.
  std::size_t replacedCount = 0;
  Type placeType = Type::Integer;
  Elements places, replacements;
};

template <class F>
void Accessor::WithStored(Type type, F use) {
  switch (type) {
    case Type::SignedByte: return use(std::int8_t{});
    case Type::Byte: return use(std::uint8_t{});
    case Type::SignedShort: return use(std::int16_t{});
    case Type::Short: return use(std::uint16_t{});
    case Type::Integer: return use(std::uint32_t{});
    case Type::Float: return use(float{});
  }
}

template <class F>
void Accessor::ForEach(std::span<const std::uint32_t> chosen, int wantedComponents, std::string_view what,
                       F take) const {
  if (components != wantedComponents) Fail(what, "has the wrong type");
  bool finite = true;
  WithStored(type, [&]<class Stored>(Stored) {
    constexpr bool IsWhole = std::is_integral_v<Stored>;
    const float largest = IsWhole && normalized ? float(std::numeric_limits<Stored>::max()) : 1;
    float numbers[MostComponents];
    for (const std::size_t index : chosen) {
      const runtime::Byte* element = elements.first + index * elements.stride;
      for (int i = 0; i < wantedComponents; ++i) {
        Stored stored;
        std::memcpy(&stored, element + i * sizeof stored, sizeof stored);
        numbers[i] = static_cast<float>(stored);
        if (IsWhole && normalized) numbers[i] = std::max(numbers[i] / largest, -1.0f);
        if (!IsWhole) finite &= std::isfinite(numbers[i]);
      }
      take(static_cast<const float*>(numbers));
    }
  });
  if (!finite) Fail(what, "holds a number that is not finite");
}

}  // namespace engine::gltf
