#include "runtime/json_document.h"

#include <simdjson.h>

#include <bit>
#include <cmath>
#include <limits>
#include <utility>

#include "runtime/errors.h"

namespace runtime {

namespace dom = simdjson::dom;

namespace {

// A thread keeps its parser's working memory, some 14 times the text, between documents up to this size.
constexpr std::size_t largestKeptDocument = 64 * 1024;
// Records are read by recursion, on workers with small stacks too.
constexpr std::size_t deepestNesting = 128;

const char* NameOf(JsonKind kind) {
  constexpr const char* names[] = {"null", "true or false", "an integer", "a number", "a text", "a list", "an object"};
  return names[static_cast<int>(kind)];
}

std::size_t SizeOf(const auto& container) {
  constexpr std::size_t countedUpTo = 0xFFFFFF;  // the parser says this of all larger ones too
  return container.size() < countedUpTo ? container.size() : std::distance(container.begin(), container.end());
}

}  // namespace

struct JsonValueAccess {
  [[gnu::always_inline]] static void Fill(JsonValue& value, dom::element element) {
    switch (element.type()) {
      case dom::element_type::STRING:
        value.kind = JsonKind::Text;
        value.text = element.get_string().value_unsafe();
        break;
      case dom::element_type::INT64:
        value.kind = JsonKind::Integer;
        value.integer = element.get_int64().value_unsafe();
        break;
      case dom::element_type::UINT64:  // too large for any integer field
      case dom::element_type::DOUBLE:
        value.kind = JsonKind::Number;
        value.number = element.get_double().value_unsafe();
        break;
      case dom::element_type::BOOL:
        value.kind = JsonKind::Bool;
        value.integer = element.get_bool().value_unsafe();
        break;
      case dom::element_type::ARRAY:
        value.kind = JsonKind::List;
        value.place = std::bit_cast<decltype(value.place)>(element.get_array().value_unsafe());
        break;
      case dom::element_type::OBJECT:
        value.kind = JsonKind::Object;
        value.place = std::bit_cast<decltype(value.place)>(element.get_object().value_unsafe());
        break;
      case dom::element_type::NULL_VALUE: value.kind = JsonKind::Null; break;
    }
  }
};

void JsonValue::Refuse(JsonKind wanted) const {
  throw FormatError(std::string("JSON has ") + NameOf(kind) + " where " + NameOf(wanted) + " belongs");
}

std::int32_t JsonValue::Int32() const {
  const std::int64_t value = Int64();
  if (!std::in_range<std::int32_t>(value)) throw FormatError("A JSON integer is too large for its field");
  return static_cast<std::int32_t>(value);
}

float JsonValue::Float() const {
  // From here on a number rounds to infinity. The shortest text of the largest float lies a little above that float.
  constexpr double tooLarge = 0x1.ffffffp127;
  const double value = Double();
  if (std::abs(value) >= tooLarge) throw FormatError("A JSON number is too large for its field");
  return static_cast<float>(value);
}

std::size_t JsonValue::ItemCount() const { return SizeOf(std::bit_cast<dom::array>(Expect(JsonKind::List).place)); }

void JsonValue::VisitItems(void (*visit)(void*, const JsonValue&), void* function) const {
  JsonValue item;
  for (const dom::element element : std::bit_cast<dom::array>(Expect(JsonKind::List).place)) {
    JsonValueAccess::Fill(item, element);
    visit(function, item);
  }
}

std::span<const JsonEntry> JsonValue::Members(std::vector<JsonEntry>& room) const {
  const auto object = std::bit_cast<dom::object>(Expect(JsonKind::Object).place);
  if (const std::size_t size = SizeOf(object); room.size() < size) room.resize(size);
  JsonEntry* next = room.data();
  for (const dom::key_value_pair member : object) {
    next->name = member.key;
    JsonValueAccess::Fill(next++->value, member.value);
  }
  return {room.data(), next};
}

std::vector<JsonValue> JsonValue::Items() const {
  std::vector<JsonValue> items;
  items.reserve(ItemCount());
  ForEachItem([&](const JsonValue& item) { items.push_back(item); });
  return items;
}

std::vector<JsonEntry> JsonValue::Members() const {
  std::vector<JsonEntry> members;
  Members(members);
  return members;
}

std::optional<JsonValue> JsonValue::Find(std::string_view name) const {
  const auto object = std::bit_cast<dom::object>(Expect(JsonKind::Object).place);
  std::optional<JsonValue> found;
  for (const dom::key_value_pair member : object) {
    if (member.key == name) JsonValueAccess::Fill(found.emplace(), member.value);
  }
  return found;
}

struct JsonDocument::Parsed {
  dom::document document;
};

JsonDocument::JsonDocument(std::string_view text) : parsed(std::make_unique<Parsed>()) {
  if (text.empty()) throw FormatError("Malformed JSON: the text is empty");
  thread_local dom::parser kept;
  dom::parser once;
  dom::parser& parser = text.size() <= largestKeptDocument ? kept : once;

  simdjson::error_code error = simdjson::SUCCESS;
  if (parser.capacity() < text.size()) error = parser.allocate(text.size(), deepestNesting);
  if (!error) error = parser.parse_into_document(parsed->document, text.data(), text.size()).error();
  if (error) throw FormatError(std::string("Malformed JSON: ") + simdjson::error_message(error));
}

JsonDocument::JsonDocument(JsonDocument&&) noexcept = default;
JsonDocument& JsonDocument::operator=(JsonDocument&&) noexcept = default;
JsonDocument::~JsonDocument() = default;

JsonValue JsonDocument::Root() const {
  JsonValue root;
  JsonValueAccess::Fill(root, parsed->document.root());
  return root;
}

}  // namespace runtime
