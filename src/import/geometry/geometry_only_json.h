#pragma once

#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/cancel.h"

namespace orvessa {

// A value of a strictly read JSON document: no two keys of an object differ only in case, numbers stay as they are
// written until asked for, null is not empty. Asking for what a value is not is a DataError. Any thread.
class GeometryOnlyJson {
 public:
  struct Member;
  using Names = std::initializer_list<std::string_view>;

  // The root, which is an object.
  static GeometryOnlyJson Parse(ByteSpan bytes, const CancelToken& token = {});

  bool IsNull() const { return std::holds_alternative<std::monostate>(value); }
  bool IsString() const { return std::holds_alternative<std::string>(value); }
  bool IsObject() const { return std::holds_alternative<std::vector<Member>>(value); }

  const std::string& String() const;
  bool Boolean() const;
  // Digits only.
  std::int64_t Integer() const;
  double Finite() const;
  std::span<const GeometryOnlyJson> Array() const;
  // In the order of the document.
  std::span<const Member> Object() const;

  // Of an object.
  const GeometryOnlyJson* Find(std::string_view name) const;
  const GeometryOnlyJson& Required(std::string_view name) const;
  int Int(std::string_view name, std::optional<int> fallback = {}) const;
  std::span<const GeometryOnlyJson> Array(std::string_view name) const;
  std::span<const GeometryOnlyJson> OptionalArray(std::string_view name) const;
  // It has no other members than these.
  void Fields(Names allowed) const;
  // It has all of these, and no others.
  void Exact(Names fields) const;

 private:
  class Reader;
  struct Number {
    std::string text;
  };

  std::variant<std::monostate, bool, Number, std::string, std::vector<GeometryOnlyJson>, std::vector<Member>> value;
};

struct GeometryOnlyJson::Member {
  std::string name;
  GeometryOnlyJson value;
};

struct GeometrySchemaHeader {
  // The first "schema_version" of the root, without building a tree and without looking behind it. -1 when there is
  // none, or it is no plain number.
  static int Read(ByteSpan bytes);
};

}  // namespace orvessa
