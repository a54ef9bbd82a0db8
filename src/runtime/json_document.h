#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace runtime {

enum class JsonKind { Null, Bool, Integer, Number, Text, List, Object };

struct JsonEntry;

// A place in a JsonDocument, valid as long as that lives. Asking for another type than it has is a FormatError.
class JsonValue {
 public:
  // Integer: written without a point or an exponent. Number: any other.
  JsonKind Kind() const { return kind; }
  bool IsNull() const { return kind == JsonKind::Null; }

  bool Bool() const { return Expect(JsonKind::Bool).integer != 0; }
  std::int64_t Int64() const { return Expect(JsonKind::Integer).integer; }
  std::int32_t Int32() const;
  double Double() const {
    return kind == JsonKind::Integer ? static_cast<double>(integer) : Expect(JsonKind::Number).number;
  }
  float Float() const;
  std::string_view Text() const { return Expect(JsonKind::Text).text; }

  // The items of a list or the members of an object, in their order, repeated names too.
  std::vector<JsonValue> Items() const;
  std::vector<JsonEntry> Members() const;
  // Reads the members into reused memory, from its beginning and growing it when needed. Returns the filled part.
  std::span<const JsonEntry> Members(std::vector<JsonEntry>& room) const;
  // Access to the items without copying them: a long list is iterated only once.
  std::size_t ItemCount() const;
  template <class F>
  void ForEachItem(F visit) const {
    VisitItems([](void* function, const JsonValue& item) { (*static_cast<F*>(function))(item); }, &visit);
  }
  // The last member of that name.
  std::optional<JsonValue> Find(std::string_view name) const;

 private:
  friend struct JsonValueAccess;

  const JsonValue& Expect(JsonKind wanted) const {
    if (kind != wanted) Refuse(wanted);
    return *this;
  }
  [[noreturn]] void Refuse(JsonKind wanted) const;
  void VisitItems(void (*visit)(void* function, const JsonValue& item), void* function) const;

  JsonKind kind = JsonKind::Null;
  union {
    std::int64_t integer = 0;
    double number;
    std::string_view text;
    std::array<std::uint64_t, 2> place;  // the parser's handle of a list or an object
  };
};

struct JsonEntry {
  std::string_view name;
  JsonValue value;
};

// A text parsed as a whole, for documents whose shape no record describes. It does not need the text afterwards.
class JsonDocument {
 public:
  // FormatError for malformed text anywhere and for bad UTF-8.
  explicit JsonDocument(std::string_view text);
  JsonDocument(JsonDocument&&) noexcept;
  JsonDocument& operator=(JsonDocument&&) noexcept;
  ~JsonDocument();

  JsonValue Root() const;

 private:
  struct Parsed;
  std::unique_ptr<Parsed> parsed;
};

}  // namespace runtime
