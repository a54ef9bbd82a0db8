#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "runtime/collections.h"
#include "runtime/json_document.h"
#include "runtime/json_writer.h"

// Records to and from JSON. A record names its members in a function beside it:
//
//   void Fields(auto& json, Job& job) { json("id", job.id);  json("level", job.level); }
//
// Fields are int32, int64, float, double, bool, std::string, records, and std::vector, std::optional, JsonMember and
// OrderedMap<std::string, T> of these. Absent or null, a plain field keeps its initial value. Unknown members are
// skipped; of repeated ones the last counts.
namespace runtime {

enum class JsonState { Absent, Null, Present };

// A member for which "not there" and "null" mean different things. An absent one is not written.
template <class T>
struct JsonMember {
  JsonState state = JsonState::Absent;
  T value{};

  bool IsAbsent() const { return state == JsonState::Absent; }
  bool IsNull() const { return state == JsonState::Null; }
  bool IsPresent() const { return state == JsonState::Present; }
  friend bool operator==(const JsonMember&, const JsonMember&) = default;
};

namespace detail {

template <class T, template <class...> class Template>
constexpr bool isInstanceOf = false;
template <template <class...> class Template, class... A>
constexpr bool isInstanceOf<Template<A...>, Template> = true;

class JsonRecordReader {
 public:
  template <class T>
  void Read(const JsonValue& value, T& field) {
    if constexpr (isInstanceOf<T, std::optional>) {
      if (value.IsNull()) return field.reset();
      Read(value, field.emplace());
    } else if constexpr (isInstanceOf<T, JsonMember>) {
      field.state = value.IsNull() ? JsonState::Null : JsonState::Present;
      Read(value, field.value);
    } else if (!value.IsNull()) {
      ReadPlain(value, field);
    }
  }

  // Inlined, the name is a constant and compares in a few instructions.
  template <class T>
  [[gnu::always_inline]] void operator()(std::string_view name, T& field) {
    for (std::size_t at = members.size(); at-- > 0;) {
      if (members[at].name == name) return Inner().Read(members[at].value, field);
    }
    if constexpr (isInstanceOf<T, std::optional> || isInstanceOf<T, JsonMember>) field = T{};
  }

 private:
  void ReadPlain(const JsonValue& value, bool& field) { field = value.Bool(); }
  void ReadPlain(const JsonValue& value, std::int32_t& field) { field = value.Int32(); }
  void ReadPlain(const JsonValue& value, std::int64_t& field) { field = value.Int64(); }
  void ReadPlain(const JsonValue& value, float& field) { field = value.Float(); }
  void ReadPlain(const JsonValue& value, double& field) { field = value.Double(); }
  void ReadPlain(const JsonValue& value, std::string& field) { field = value.Text(); }

  template <class T>
  void ReadPlain(const JsonValue& value, std::vector<T>& field) {
    field.clear();
    field.reserve(value.ItemCount());
    value.ForEachItem([&](const JsonValue& item) {
      if constexpr (std::is_same_v<T, bool>) {
        field.push_back(!item.IsNull() && item.Bool());
      } else {
        Read(item, field.emplace_back());
      }
    });
  }

  template <class T>
  void ReadPlain(const JsonValue& value, OrderedMap<std::string, T>& field) {
    field = {};
    for (const JsonEntry& member : value.Members(memberRoom)) {
      Inner().Read(member.value, field.Set(std::string(member.name), T{}));
    }
  }

  template <class T>
  void ReadPlain(const JsonValue& value, T& record) {
    members = value.Members(memberRoom);
    Fields(*this, record);
  }

  JsonRecordReader& Inner() {
    if (!inner) inner = std::make_unique<JsonRecordReader>();
    return *inner;
  }

  // Each depth has a reader, whose memory serves one record after the other.
  std::unique_ptr<JsonRecordReader> inner;
  std::vector<JsonEntry> memberRoom;
  std::span<const JsonEntry> members;
};

class JsonRecordWriter {
 public:
  explicit JsonRecordWriter(JsonWriter& out) : out(out) {}

  template <class T>
  void operator()(std::string_view name, const T& field) {
    if constexpr (isInstanceOf<T, JsonMember>) {
      if (field.IsAbsent()) return;
    }
    out.Name(name);
    Write(field);
  }

  void Write(bool field) { out.Bool(field); }
  void Write(std::int32_t field) { out.Integer(field); }
  void Write(std::int64_t field) { out.Integer(field); }
  void Write(float field) { out.Number(field); }
  void Write(double field) { out.Number(field); }
  void Write(const std::string& field) { out.Text(field); }

  template <class T>
  void Write(const std::optional<T>& field) {
    field ? Write(*field) : out.Null();
  }

  template <class T>
  void Write(const JsonMember<T>& field) {
    field.IsPresent() ? Write(field.value) : out.Null();
  }

  template <class T>
  void Write(const std::vector<T>& field) {
    out.BeginList();
    for (const T& item : field) Write(item);
    out.EndList();
  }

  template <class T>
  void Write(const OrderedMap<std::string, T>& field) {
    out.BeginObject();
    for (const auto& [name, value] : field) (*this)(name, value);
    out.EndObject();
  }

  template <class T>
  void Write(const T& record) {
    out.BeginObject();
    Fields(*this, const_cast<T&>(record));  // one function serves both ways; this way only looks
    out.EndObject();
  }

 private:
  JsonWriter& out;
};

}  // namespace detail

// FormatError for a wrong type, and for a fraction or a too large number in an integer field.
template <class T>
T FromJsonValue(const JsonValue& value) {
  T result{};
  detail::JsonRecordReader().Read(value, result);
  return result;
}

// Also FormatError for malformed text anywhere and for bad UTF-8.
template <class T>
T FromJson(std::string_view text) {
  return FromJsonValue<T>(JsonDocument(text).Root());
}

// All members, in the order of Fields.
template <class T>
std::string ToJson(const T& value, JsonStyle style = JsonStyle::Compact) {
  JsonWriter out(style);
  detail::JsonRecordWriter(out).Write(value);
  return out.Take();
}

}  // namespace runtime
