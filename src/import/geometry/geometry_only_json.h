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

// A value of a strictly validated JSON document: no two keys of an object differ only in case, numbers keep their
// original text until requested, null is not empty. Requesting a value as the wrong type is a DataError. Any thread.
class GeometryOnlyJson {
 public:
  struct Member;
  using Names = std::initializer_list<std::string_view>;

  // Returns the root, which must be an object.
  static GeometryOnlyJson Parse(ByteSpan bytes, const CancelToken& token = {});

  bool IsNull() const { return std::holds_alternative<std::monostate>(value); }
  bool IsString() const { return std::holds_alternative<std::string>(value); }
  bool IsObject() const { return std::holds_alternative<std::vector<Member>>(value); }

  const std::string& String() const;
  bool Boolean() const;
  // Accepts only digits.
  std::int64_t Integer() const;
  double Finite() const;
  std::span<const GeometryOnlyJson> Array() const;
  // Members in the order of the document.
  std::span<const Member> Object() const;

  // The functions below are for objects.
  const GeometryOnlyJson* Find(std::string_view name) const;
  const GeometryOnlyJson& Required(std::string_view name) const;
  int Int(std::string_view name, std::optional<int> fallback = {}) const;
  std::span<const GeometryOnlyJson> Array(std::string_view name) const;
  std::span<const GeometryOnlyJson> OptionalArray(std::string_view name) const;
  // Throws DataError when there are other members than these.
  void Fields(Names allowed) const;
  // Throws DataError unless there are exactly these members.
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
  // Returns the first "schema_version" of the root, without building a tree or reading beyond it. -1 when there is
  // none, or when it is not a plain number.
  static int Read(ByteSpan bytes);
};

}  // namespace orvessa
