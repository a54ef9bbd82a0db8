#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/gltf/document.h"
#include "runtime/json_document.h"

namespace engine::gltf {

/// An object in a file's JSON. One that is absent has no members. A member of the wrong kind is a DataError that says
/// where it stands, as in "meshes[2].primitives[0].mode".
class JsonObject {
 public:
  /// `parent` and `name` outlive it.
  JsonObject(std::optional<JsonValue> value, const JsonObject* parent, std::string_view name, int index = None);

  bool Exists() const { return value.has_value(); }
  bool Has(std::string_view member) const { return Find(member).has_value(); }
  JsonObject Object(std::string_view member) const&;
  JsonObject Object(std::string_view member) && = delete;
  std::vector<JsonObject> Objects(std::string_view member) const&;
  std::size_t Count(std::string_view list) const;

  bool Flag(std::string_view member) const;
  float Float(std::string_view member, float absent) const;
  std::string Text(std::string_view member, std::string_view absent = {}) const;
  std::vector<std::string> Texts(std::string_view member) const;
  /// A whole number that fits 32 bits without a sign, so that sums and products of two fit 64. Without `absent` it must
  /// be there.
  std::uint64_t Size(std::string_view member, std::optional<std::uint64_t> absent = {}) const;
  /// An index into a list of `count` items; None when the member is absent.
  int Index(std::string_view member, std::size_t count) const;
  int RequiredIndex(std::string_view member, std::size_t count) const;
  std::vector<int> Indices(std::string_view member, std::size_t count) const;
  /// Reads exactly numbers.size() numbers; leaves them unchanged when the member is absent.
  void Floats(std::string_view member, std::span<float> numbers) const;
  /// The member as JSON text; empty when it is absent.
  std::string Json(std::string_view member) const;

  [[noreturn]] void Fail(std::string_view problem) const;

 private:
  std::optional<JsonValue> Find(std::string_view member) const { return value ? value->Find(member) : std::nullopt; }
  template <class T, class F>
  T Read(std::string_view member, T absent, F read) const;
  std::string Path() const;

  std::optional<JsonValue> value;
  const JsonObject* parent;
  std::string_view name;
  int index;
};

template <class V>
V ReadVector(const JsonObject& json, std::string_view member, V absent) {
  json.Floats(member, {&absent.x, static_cast<std::size_t>(V::length())});
  return absent;
}

}  // namespace engine::gltf
