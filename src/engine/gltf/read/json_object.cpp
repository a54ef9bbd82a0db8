/*
 * Gives checked access to the members of a JSON object and words the errors for whoever wrote the
 * file. Most readers pass a small function to Read, which supplies the fallback for an absent
 * member and puts the member's path before an error from that function. The path is built only
 * when something fails, by following the parent pointers, so parents must stay alive and in place
 * while their children are used.
 */
#include "engine/gltf/read/json_object.h"

#include <cmath>

#include "runtime/json_writer.h"
#include "runtime/text_numbers.h"

namespace engine::gltf {
namespace {

// Some exporters write whole numbers as 3.0.
std::uint64_t SizeOf(const JsonValue& value) {
  const double number = value.Double();
  // The range is checked before the cast, because casting a double that does not fit is undefined.
  // 3.0 passes, while 3.5, -1 and 4294967296 fail.
  if (number < 0 || number > UINT32_MAX || number != std::floor(number))
    throw DataError(Concat(number, " is no count, length or index"));
  return static_cast<std::uint64_t>(number);
}

int IndexOf(const JsonValue& value, std::size_t count) {
  const std::uint64_t index = SizeOf(value);
  if (index >= count) throw DataError(Concat("index ", index, " points outside a list of ", count));
  return static_cast<int>(index);
}

void Write(JsonWriter& out, const JsonValue& value) {
  switch (value.Kind()) {
    case JsonKind::Null: return out.Null();
    case JsonKind::Bool: return out.Bool(value.Bool());
    // Integers take their own way, since a double would lose digits above 2^53.
    case JsonKind::Integer: return out.Integer(value.Int64());
    case JsonKind::Number: return out.Number(value.Double());
    case JsonKind::Text: return out.Text(value.Text());
    case JsonKind::List:
      out.BeginList();
      for (const JsonValue& item : value.Items()) Write(out, item);
      return out.EndList();
    case JsonKind::Object:
      out.BeginObject();
      for (const JsonEntry& member : value.Members()) {
        out.Name(member.name);
        Write(out, member.value);
      }
      return out.EndObject();
  }
}

template <class F>
auto Each(const JsonValue& list, F read) {
  // The call inside decltype is never run; `list` merely stands in for an item to find the result
  // type.
  std::vector<decltype(read(list))> results;
  for (const JsonValue& item : list.Items()) results.push_back(read(item));
  return results;
}

}  // namespace

JsonObject::JsonObject(std::optional<JsonValue> value, const JsonObject* parent, std::string_view name, int index)
    : value(value), parent(parent), name(name), index(index) {
  // An absent value passes, so an optional object can be read like any other and yields the
  // fallbacks. The members are already set here, which Fail needs for the path.
  if (value && value->Kind() != JsonKind::Object) Fail("is no object");
}

template <class T, class F>
T JsonObject::Read(std::string_view member, T absent, F read) const {
  const std::optional<JsonValue> found = Find(member);
  try {
    return found ? read(*found) : std::move(absent);
  } catch (const DataError& error) {
    // A bad child of the third node reads "nodes[2].children: index 9 points outside a list of 5".
    // For a member of the root no path is put in front.
    throw DataError(Concat(parent ? Path() + "." : "", member, ": ", error.Message()));
  }
}

// The root's name is left out of its descendants' paths, so these begin with a member of the root.
// Only the path of the root itself shows it.
std::string JsonObject::Path() const {
  return Concat(parent && parent->parent ? parent->Path() + "." : "", name,
                index == None ? "" : Concat("[", index, "]"));
}

void JsonObject::Fail(std::string_view problem) const { throw DataError(Concat(Path(), " ", problem)); }

// The result keeps a pointer to this object, not a copy of it.
JsonObject JsonObject::Object(std::string_view member) const& { return {Find(member), this, member}; }

std::vector<JsonObject> JsonObject::Objects(std::string_view member) const& {
  std::vector<JsonObject> objects;
  for (const JsonValue& item : Read(member, std::vector<JsonValue>(), [](const auto& list) { return list.Items(); }))
    objects.emplace_back(item, this, member, static_cast<int>(objects.size()));
  return objects;
}

std::size_t JsonObject::Count(std::string_view list) const {
  return Read(list, std::size_t{0}, [](const JsonValue& found) { return found.Items().size(); });
}

bool JsonObject::Flag(std::string_view member) const {
  return Read(member, false, [](const JsonValue& found) { return found.Bool(); });
}

float JsonObject::Float(std::string_view member, float absent) const {
  return Read(member, absent, [](const JsonValue& found) { return found.Float(); });
}

std::string JsonObject::Text(std::string_view member, std::string_view absent) const {
  return std::string(Read(member, absent, [](const JsonValue& found) { return found.Text(); }));
}

std::vector<std::string> JsonObject::Texts(std::string_view member) const {
  return Read(member, std::vector<std::string>(), [](const JsonValue& list) {
    return Each(list, [](const JsonValue& item) { return std::string(item.Text()); });
  });
}

std::uint64_t JsonObject::Size(std::string_view member, std::optional<std::uint64_t> absent) const {
  // Checked here because Read would otherwise return the 0 from value_or, as if the file had said
  // so.
  if (!absent && !Has(member)) Fail(Concat("has no ", member));
  return Read(member, absent.value_or(0), SizeOf);
}

int JsonObject::Index(std::string_view member, std::size_t count) const {
  return Read(member, None, [&](const JsonValue& found) { return IndexOf(found, count); });
}

int JsonObject::RequiredIndex(std::string_view member, std::size_t count) const {
  const int found = Index(member, count);
  // Index reports a wrong index itself, so None can only mean that the member is absent.
  if (found == None) Fail(Concat("has no ", member));
  return found;
}

std::vector<int> JsonObject::Indices(std::string_view member, std::size_t count) const {
  return Read(member, std::vector<int>(), [&](const JsonValue& list) {
    return Each(list, [&](const JsonValue& item) { return IndexOf(item, count); });
  });
}

void JsonObject::Floats(std::string_view member, std::span<float> numbers) const {
  // Read needs a result type, so the function returns a bool that nobody uses. The length is
  // compared before the first number is written, but an item of the wrong kind throws after the
  // ones before it were stored.
  Read(member, false, [&](const JsonValue& list) {
    const std::vector<JsonValue> items = list.Items();
    if (items.size() != numbers.size()) throw DataError(Concat(numbers.size(), " numbers are expected"));
    for (std::size_t i = 0; i < items.size(); ++i) numbers[i] = items[i].Float();
    return true;
  });
}

// The text is written anew from the parsed values, so its spacing can differ from the file's.
std::string JsonObject::Json(std::string_view member) const {
  return Read(member, std::string(), [](const JsonValue& found) {
    JsonWriter out;
    Write(out, found);
    return out.Take();
  });
}

}  // namespace engine::gltf
