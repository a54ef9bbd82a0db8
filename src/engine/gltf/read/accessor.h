#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "engine/gltf/read/storage.h"

namespace engine::gltf {

/// Keeps a small file from unpacking to any size, by naming the same bytes again and again or numbers without bytes.
class Allowance {
 public:
  explicit Allowance(std::size_t fileSize);
  /// DataError when it is used up.
  void Spend(std::uint64_t bytes);

 private:
  std::uint64_t left;
};

/// A list of scalars, vectors or matrices, checked to lie inside its buffer view.
class Accessor {
 public:
  Accessor(const JsonObject& json, const Storage& storage, int index);

  std::size_t Count() const { return count; }
  int Components() const { return components; }
  bool HoldsUnitBytes() const { return type == Type::Byte && normalized; }

  /// All numbers in a row. DataError, which names `what` they are, unless they are finite and come in groups of
  /// `wantedComponents`.
  std::vector<float> Floats(int wantedComponents, std::string_view what, Allowance& allowance) const;
  /// The same for whole numbers without a sign.
  std::vector<std::uint32_t> Integers(int wantedComponents, std::string_view what, Allowance& allowance) const;

 private:
  enum class Type { SignedByte = 5120, Byte, SignedShort, Short, Integer = 5125, Float };
  struct Elements {
    const runtime::Byte* first = nullptr;  // nothing: all are zero
    std::size_t stride = 0;
  };

  static Type TypeOf(const JsonObject& json);
  static std::size_t SizeOf(Type type);
  static Elements Locate(const JsonObject& json, const Storage& storage, std::uint64_t count, std::size_t size);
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

}  // namespace engine::gltf
