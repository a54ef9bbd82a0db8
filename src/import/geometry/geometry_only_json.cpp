/*
 * Turns the bytes of a JSON object into a tree of values, and can also pick a schema version out
 * of a document without building one. Parse checks the size, decodes the text and gives a scanner
 * to Reader, whose functions call each other one level deeper for each nested array or object. The
 * accessors then work on the finished tree and throw DataError when a value has the wrong type or
 * a required field is absent. The version path uses the same scanner and list reading, but
 * discards what it passes and stops at the first match.
 */
#include "import/geometry/geometry_only_json.h"

#include <algorithm>
#include <cmath>

#include "content/trust/strict_json_reader.h"
#include "import/geometry/geometry_json_scanner.h"
#include "runtime/case_fold.h"
#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// The scanner takes its error messages from such a table, so a failure tells whether the tree or
// only the header was being read.
constexpr JsonWording TreeWording{
    .complexity = "Geometry JSON complexity bound",
    .truncated = "Truncated geometry JSON",
    .malformed = "Malformed geometry JSON",
    .cutString = "Unterminated geometry JSON string",
    .control = "Control character in geometry JSON",
    .cutEscape = "Truncated JSON escape",
    .badEscape = "Invalid JSON escape",
    .cutUnicode = "Truncated Unicode escape",
    .badUnicode = "Invalid Unicode escape",
    .surrogate = "Unpaired JSON surrogate",
    .cutNumber = "Truncated JSON number",
    .badNumber = "Invalid JSON number",
    .fraction = "JSON fraction missing",
    .exponent = "JSON exponent missing",
};

constexpr JsonWording HeaderWording{
    .complexity = "Metadata header complexity bound",
    .truncated = "Truncated metadata header",
    .malformed = "Malformed metadata header",
    .cutString = "Truncated metadata string",
    .control = "Unescaped metadata control character",
    .cutEscape = "Truncated metadata escape",
    .badEscape = "Unknown metadata escape",
    .cutUnicode = "Truncated metadata Unicode escape",
    .badUnicode = "Malformed metadata Unicode escape",
    .surrogate = "Unpaired metadata surrogate",
    .cutNumber = "Truncated metadata number",
    .badNumber = "Malformed metadata number",
    .fraction = "Metadata fraction missing",
    .exponent = "Metadata exponent missing",
};

// Folds each code point, so "Mesh" and "mesh" give the same key. The result serves only to detect
// clashes; the tree keeps the original spelling.
std::string FoldKey(std::string_view key) {
  std::string folded;
  for (const char32_t sign : CodePoints(key)) AppendCodePoint(folded, FoldCase(sign));
  return folded;
}

// Each call of readItem must consume exactly one item. After a comma it runs again, so in "[1,]"
// it meets the bracket where an item is due.
template <class F>
void ReadList(GeometryJsonScanner& scanner, char open, char close, F readItem) {
  scanner.Expect(open);
  // The loop below reads at least one item, so an empty list has to leave here.
  if (scanner.Take(close)) return;
  do readItem();
  while (scanner.Take(','));
  scanner.Expect(close);
}

// Skips a value. Returns the text of a number, and an empty text for any other value.
std::string_view SkipHeaderValue(GeometryJsonScanner& scanner, int level) {
  // BeginValue leaves the first character in place: ReadList expects the same bracket again.
  const char first = scanner.BeginValue(level);
  if (first == '{') {
    ReadList(scanner, '{', '}', [&] {
      scanner.String();
      scanner.Expect(':');
      SkipHeaderValue(scanner, level + 1);
    });
  } else if (first == '[') {
    ReadList(scanner, '[', ']', [&] { SkipHeaderValue(scanner, level + 1); });
  } else if (first == '"') {
    scanner.String();
  } else if (first == 't' || first == 'f' || first == 'n') {
    Demand(scanner.Word("true") || scanner.Word("false") || scanner.Word("null"), "Malformed metadata header literal");
  } else {
    const std::string_view number = scanner.Number();
    // A number must be followed by white space, a comma, a closing bracket or the end of the text,
    // so "12x" fails. At the end the substring is empty and the search finds nothing, which
    // passes.
    Demand(scanner.Rest().substr(0, 1).find_first_not_of(" \t\r\n,]}") == number.npos,
           "Metadata number delimiter differs");
    return number;
  }
  return {};
}

// Never converts: the variant must already hold a T, otherwise the caller's message is thrown.
template <class T, class Variant>
const T& As(const Variant& value, const char* otherwise) {
  const T* found = std::get_if<T>(&value);
  if (!found) throw DataError(otherwise);
  return *found;
}

}  // namespace

class GeometryOnlyJson::Reader {
 public:
  // The level counts the enclosing arrays and objects: in {"a":[1]} the root is 0, the array 1 and
  // the number 2.
  static GeometryOnlyJson Value(GeometryJsonScanner& scanner, int level) {
    GeometryOnlyJson read;
    // The first character selects the branch, and a word is consumed only if it matches. A null
    // leaves the variant in its default empty state, and whatever matches no other case must be a
    // number.
    const char first = scanner.BeginValue(level);
    if (first == '{')
      read.value = Members(scanner, level);
    else if (first == '[')
      read.value = Items(scanner, level);
    else if (first == '"')
      read.value = scanner.String();
    else if (scanner.Word("true") || scanner.Word("false"))
      read.value = first == 't';
    else if (!scanner.Word("null"))
      read.value = Number{std::string(scanner.Number())};
    return read;
  }

 private:
  static std::vector<Member> Members(GeometryJsonScanner& scanner, int level) {
    std::vector<Member> members;
    FieldNames folded;
    ReadList(scanner, '{', '}', [&] {
      std::string name = scanner.String();
      // The set belongs to one object, so "A" and "a" clash side by side, but a nested object may
      // repeat a name of its parent.
      Demand(folded.Add(FoldKey(name)), "Duplicate/aliased geometry JSON field");
      scanner.Expect(':');
      members.push_back({std::move(name), Value(scanner, level + 1)});
    });
    return members;
  }

  static std::vector<GeometryOnlyJson> Items(GeometryJsonScanner& scanner, int level) {
    std::vector<GeometryOnlyJson> items;
    ReadList(scanner, '[', ']', [&] { items.push_back(Value(scanner, level + 1)); });
    return items;
  }
};

// The size is checked before decoding, so oversized input is never copied. The tree owns its
// strings and number texts, and therefore outlives the decoded text.
GeometryOnlyJson GeometryOnlyJson::Parse(ByteSpan bytes, const CancelToken& token) {
  Demand(!bytes.empty() && bytes.size() <= GeometryJsonScanner::MostBytes, "Bounded geometry JSON required");
  token.ThrowIfCancelled();
  const std::string text = DecodeUtf8(bytes);
  GeometryJsonScanner scanner(text, TreeWording, token);
  GeometryOnlyJson root = Reader::Value(scanner, 0);
  // Called only for its exception when the root is not an object.
  root.Object();
  Demand(scanner.End(), "Trailing geometry JSON");
  return root;
}

const std::string& GeometryOnlyJson::String() const { return As<std::string>(value, "Geometry JSON string required"); }

bool GeometryOnlyJson::Boolean() const { return As<bool>(value, "Geometry JSON boolean required"); }

// Works on the original text, so "1.0" and "1e3" are refused although their values are whole.
std::int64_t GeometryOnlyJson::Integer() const {
  constexpr const char* Refusal = "Nonnegative exact geometry integer required";
  const auto integer = ParseDigits<std::int64_t>(As<Number>(value, Refusal).text);
  Demand(integer.has_value(), Refusal);
  return *integer;
}

double GeometryOnlyJson::Finite() const {
  constexpr const char* Refusal = "Finite geometry number required";
  const auto number = ParseDouble(As<Number>(value, Refusal).text);
  Demand(number.has_value(), Refusal);
  return *number;
}

// The span points into this value, so the tree must outlive it.
std::span<const GeometryOnlyJson> GeometryOnlyJson::Array() const {
  return As<std::vector<GeometryOnlyJson>>(value, "Geometry JSON array required; null is not empty");
}

std::span<const GeometryOnlyJson::Member> GeometryOnlyJson::Object() const {
  return As<std::vector<Member>>(value, "Geometry JSON object required");
}

// Compares the exact spelling. A null pointer means the member is absent; a member that is present
// with the value null is returned, and IsNull tells the difference.
const GeometryOnlyJson* GeometryOnlyJson::Find(std::string_view name) const {
  for (const Member& member : Object())
    if (member.name == name) return &member.value;
  return nullptr;
}

const GeometryOnlyJson& GeometryOnlyJson::Required(std::string_view name) const {
  if (const GeometryOnlyJson* member = Find(name)) return *member;
  throw DataError(Concat("Missing geometry field: ", name));
}

// The fallback applies only to an absent member; an explicit null still throws. As integers read
// from JSON are not negative, a fallback of -1 can mark absence.
int GeometryOnlyJson::Int(std::string_view name, std::optional<int> fallback) const {
  const GeometryOnlyJson* member = Find(name);
  if (!member && !fallback) throw DataError(Concat("Missing geometry integer: ", name));
  const std::int64_t integer = member ? member->Integer() : *fallback;
  Demand(integer <= INT32_MAX, "Geometry integer exceeds bound");
  return static_cast<int>(integer);
}

std::span<const GeometryOnlyJson> GeometryOnlyJson::Array(std::string_view name) const {
  if (const GeometryOnlyJson* member = Find(name)) return member->Array();
  throw DataError(Concat("Missing geometry array: ", name));
}

// Only absence gives an empty span; a null or any other type throws.
std::span<const GeometryOnlyJson> GeometryOnlyJson::OptionalArray(std::string_view name) const {
  const GeometryOnlyJson* member = Find(name);
  return member ? member->Array() : std::span<const GeometryOnlyJson>();
}

void GeometryOnlyJson::Fields(Names allowed) const {
  for (const Member& member : Object())
    if (std::ranges::find(allowed, member.name) == allowed.end())
      throw DataError("Unsupported geometry field: " + member.name);
}

// Parse admits no duplicates and Fields no strangers, so equal counts mean that every field is
// present. This needs a list without repeated names.
void GeometryOnlyJson::Exact(Names fields) const {
  Fields(fields);
  Demand(Object().size() == fields.size(), "Incomplete explicit geometry schema");
}

int GeometrySchemaHeader::Read(ByteSpan bytes) {
  Demand(!bytes.empty() && bytes.size() <= GeometryJsonScanner::MostBytes, "Bounded geometry metadata required");
  GeometryJsonScanner scanner(AsText(bytes), HeaderWording);
  scanner.Expect('{');
  if (scanner.Take('}')) return -1;
  do {
    const bool isVersion = scanner.String() == "schema_version";
    scanner.Expect(':');
    // The root's own brace was read above without BeginValue, so its members start at level 1, as
    // they do in the tree.
    const std::string_view number = SkipHeaderValue(scanner, 1);
    // Returns at once, so the text after the version is not checked here.
    if (isVersion) return ParseDigits<int>(number).value_or(-1);
  } while (scanner.Take(','));
  scanner.Expect('}');
  return -1;
}

}  // namespace orvessa
