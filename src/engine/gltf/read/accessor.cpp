/*
 * Turns the number lists that a glTF file describes into vectors of floats or 32-bit integers. The
 * constructor checks the place of the elements against their buffer view once, so that later reads
 * copy bytes without checking the view again. Read pays the allowance first, converts the stored
 * elements, and then overwrites those that a sparse part replaces. Floats and Integers add the
 * checks that their kind of number needs.
 */
#include "engine/gltf/read/accessor.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

int ComponentsOf(const JsonObject& json) {
  // MAT2 gets a number of its own, so that it never passes for a VEC4. Nothing reads it or MAT3.
  constexpr std::pair<std::string_view, int> Shapes[] = {{"SCALAR", 1}, {"VEC2", 2}, {"VEC3", 3}, {"VEC4", 4},
                                                         {"MAT2", -4},  {"MAT3", 9}, {"MAT4", 16}};
  const std::string shape = json.Text("type");
  for (const auto& [name, components] : Shapes)
    if (name == shape) return components;
  json.Fail("has an unknown type");
}

// `at` counts numbers in the output, so at / components is the element. With 3 components and a
// stride of 16, at = 6 is element 2, which starts at byte 32. Copying with memcpy allows elements
// that are not aligned for their type.
template <class Stored, class T>
void ConvertFrom(const Byte* from, std::size_t stride, bool normalized, int components, std::span<T> to) {
  for (std::size_t at = 0; at < to.size(); at += components) {
    const Byte* element = from + at / components * stride;
    for (int i = 0; i < components; ++i) {
      Stored stored;
      std::memcpy(&stored, element + i * sizeof stored, sizeof stored);
      to[at + i] = static_cast<T>(stored);
    }
  }
  // Whole numbers are scaled by the largest value of their stored type, so an unsigned byte 255
  // becomes 1. Signed types reach one step further down: -128 / 127 is about -1.008, which is
  // raised to -1.
  if constexpr (std::is_integral_v<Stored> && std::is_same_v<T, float>) {
    constexpr auto Largest = static_cast<float>(std::numeric_limits<Stored>::max());
    if (normalized)
      for (float& number : to) number = std::max(number / Largest, -1.0f);
  }
}

}  // namespace

// Valid files grow at most about thirty times, for bytes without normals; shared vertices add to that.
Allowance::Allowance(std::size_t fileSize) : left((std::uint64_t{64} << 20) + 64 * std::uint64_t{fileSize}) {}

void Allowance::Spend(std::uint64_t bytes) {
  std::uint64_t had = left;
  // When another thread changes `left` in between, the exchange fails and loads the new value into
  // `had`, so the check must run again before the next try. A request that is too large throws
  // without taking anything.
  do {
    if (bytes > had) throw DataError("The file unpacks to far more than it holds");
  } while (!left.compare_exchange_weak(had, had - bytes));
}

Accessor::Accessor(const JsonObject& json, const Storage& storage, int index)
    : index(index),
      type(TypeOf(json)),
      components(ComponentsOf(json)),
      normalized(json.Flag("normalized")),
      count(json.Size("count")) {
  // Callers rely on at least one element: they take the front or the maximum of a list, and Locate
  // subtracts one from the count.
  if (count == 0) json.Fail("is empty");
  const std::size_t size = SizeOf(type) * std::abs(components);
  // Without a buffer view `elements` keeps its null pointer, and Read leaves the zeros with which
  // its vector starts.
  if (json.Has("bufferView")) elements = Locate(json, storage, count, size);

  const JsonObject sparse = json.Object("sparse");
  if (!sparse.Exists()) return;
  replacedCount = sparse.Size("count");
  if (replacedCount == 0 || replacedCount > count) sparse.Fail("has an impossible count");
  const JsonObject indices = sparse.Object("indices");
  placeType = TypeOf(indices);
  if (placeType == Type::Float) indices.Fail("are no whole numbers");
  places = Locate(indices, storage, replacedCount, SizeOf(placeType));
  replacements = Locate(sparse.Object("values"), storage, replacedCount, size);
}

Accessor::Type Accessor::TypeOf(const JsonObject& json) {
  const std::uint64_t code = json.Size("componentType");
  for (const Type known : {Type::SignedByte, Type::Byte, Type::SignedShort, Type::Short, Type::Integer, Type::Float})
    if (code == static_cast<std::uint64_t>(known)) return known;
  json.Fail("has an unknown component type");
}

// Depends on the order of the enum: both byte types come first, then both short types, then the
// types of four bytes.
std::size_t Accessor::SizeOf(Type type) { return type <= Type::Byte ? 1 : type <= Type::Short ? 2 : 4; }

Accessor::Elements Accessor::Locate(const JsonObject& json, const Storage& storage, std::uint64_t count,
                                    std::size_t size) {
  const Storage::View& view = storage.Views()[json.RequiredIndex("bufferView", storage.Views().size())];
  // A view without a stride holds its elements directly one after the other.
  const std::uint64_t offset = json.Size("byteOffset", 0), stride = view.stride ? view.stride : size;
  if (stride < size) json.Fail("has elements that are longer than its stride");
  // The last element needs its own size, not a whole stride: 3 elements of 12 bytes with a stride
  // of 16 end at 2 * 16 + 12 = 44.
  if (offset + (count - 1) * stride + size > view.bytes.size()) json.Fail("ends after its buffer view");
  return {view.bytes.data() + offset, stride};
}

template <class T>
void Accessor::Convert(Elements from, Type type, bool normalized, int components, std::span<T> to) {
  WithStored(type,
             [&](auto stored) { ConvertFrom<decltype(stored)>(from.first, from.stride, normalized, components, to); });
}

template <class T>
std::vector<T> Accessor::Read(int wantedComponents, std::string_view what, Allowance& allowance) const {
  if (components != wantedComponents) Fail(what, "has the wrong type");
  // Paid before the vector is allocated, and also for elements without bytes, which cost memory
  // all the same.
  allowance.Spend(std::uint64_t{count} * components * sizeof(T));
  std::vector<T> numbers(count * components);
  if (elements.first) Convert<T>(elements, type, normalized, components, numbers);
  if (replacedCount == 0) return numbers;

  std::vector<std::uint32_t> where(replacedCount);
  std::vector<T> values(replacedCount * components);
  Convert<std::uint32_t>(places, placeType, false, 1, where);
  Convert<T>(replacements, type, normalized, components, values);
  for (std::size_t i = 0; i < replacedCount; ++i) {
    // The constructor checked how many places there are, but not their values. When a place occurs
    // twice, the later replacement stays.
    if (where[i] >= count) Fail(what, "replaces an element that it does not have");
    std::copy_n(&values[i * components], components, &numbers[std::size_t{where[i]} * components]);
  }
  return numbers;
}

std::vector<float> Accessor::Floats(int wantedComponents, std::string_view what, Allowance& allowance) const {
  std::vector<float> numbers = Read<float>(wantedComponents, what, allowance);
  if (!std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); }))
    Fail(what, "holds a number that is not finite");
  return numbers;
}

std::vector<std::uint32_t> Accessor::Integers(int wantedComponents, std::string_view what, Allowance& allowance) const {
  // Signed and floating numbers are refused because the conversion to unsigned ones would not keep
  // their values.
  if (type != Type::Byte && type != Type::Short && type != Type::Integer) Fail(what, "has the wrong component type");
  return Read<std::uint32_t>(wantedComponents, what, allowance);
}

void Accessor::Fail(std::string_view what, std::string_view problem) const {
  throw DataError(Concat("accessors[", index, "], for ", what, ", ", problem));
}

}  // namespace engine::gltf
