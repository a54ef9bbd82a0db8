/*
 * Reads JSON text in one pass and throws at the first breach of its rules. The constructor tests
 * size and UTF-8 before a value is read. After that the reading methods start at `position` and
 * move it on, so callers must ask for values in the order of the text. Object and Array run the
 * loop and leave the content to a callback, while Field and FieldNames catch repeated names. Skip
 * walks a value with these same methods, so ignored parts must obey the rules too.
 */
#include "content/trust/strict_json_reader.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// Up to this number, names are searched one by one; the 17th and later go to the set, and HasKey
// looks in both.
constexpr std::size_t FewNames = 16;

}  // namespace

bool FieldNames::Add(std::string_view name) {
  std::string key = Key(name);
  if (HasKey(key)) return false;
  if (few.size() < FewNames) {
    few.push_back(std::move(key));
  } else {
    many.insert(std::move(key));
  }
  return true;
}

bool FieldNames::Contains(std::string_view name) const { return HasKey(Key(name)); }

std::string FieldNames::Key(std::string_view name) const {
  return comparison == IgnoringCase ? ToUpper(name) : std::string(name);
}

bool FieldNames::HasKey(const std::string& key) const {
  return std::ranges::find(few, key) != few.end() || many.contains(key);
}

StrictJsonReader::StrictJsonReader(ByteSpan bytes, bool rejectFieldAliases, std::int64_t limit,
                                   const JsonWording& wording)
    : JsonTokens(AsText(bytes), wording), rejectFieldAliases(rejectFieldAliases) {
  Demand(!bytes.empty() && std::ssize(bytes) <= (limit > 0 ? limit : DefaultLimit), wording.size);
  try {
    // Only the check matters here, the decoded text is dropped. The FormatError stays attached to
    // the DataError as its cause.
    DecodeUtf8(bytes);
  } catch (const FormatError&) {
    throw DataError(wording.encoding, std::current_exception());
  }
}

bool StrictJsonReader::Literal(std::string_view word) {
  Space();
  return Word(word);
}

bool StrictJsonReader::Boolean() {
  if (Literal("true")) return true;
  Demand(Literal("false"), "Invalid game Boolean");
  return false;
}

bool StrictJsonReader::IsObject() { return !End() && text[position] == '{'; }

std::string StrictJsonReader::String() {
  Expect('"');
  std::string result;
  for (;;) {
    const std::string_view rest = Rest();
    const auto stop = std::ranges::find_if(rest, [](unsigned char c) { return c == '"' || c == '\\' || c < ' '; });
    Demand(stop != rest.end(), wording.cutString);
    result.append(rest.begin(), stop);
    // With two plain characters before a backslash, `position` grows by 3, so Escape starts right
    // behind the backslash.
    position += stop - rest.begin() + 1;
    if (*stop == '"') return result;
    Demand(*stop == '\\', wording.control);
    Escape(result);
  }
}

std::uint64_t StrictJsonReader::Unsigned() {
  Space();
  const std::size_t start = position;
  Demand(Digits(), wording.badInteger);
  std::uint64_t value = 0;
  Demand(std::from_chars(text.data() + start, text.data() + position, value).ec == std::errc(), wording.overflow);
  // 0 passes, but 07 fails: its first digit is 0 and `position` is start + 2.
  Demand(text[start] != '0' || position == start + 1, wording.badInteger);
  return value;
}

int StrictJsonReader::PositiveInt() {
  const std::uint64_t value = Unsigned();
  Demand(value <= std::numeric_limits<int>::max(), "Game integer exceeds Android bounds");
  return static_cast<int>(value);
}

void StrictJsonReader::Object(const std::function<void()>& member) {
  Expect('{');
  if (Take('}')) return;
  // A comma must be followed by another member, so a comma before the closing brace fails in
  // Field, which expects a quotation mark there.
  do member();
  while (Take(','));
  Expect('}');
}

std::string StrictJsonReader::Field(FieldNames& seen) {
  std::string name = String();
  Demand(seen.Add(name), wording.duplicate);
  Expect(':');
  return name;
}

int StrictJsonReader::Members(const std::function<void(const std::string&)>& value, FieldNames::Comparison comparison) {
  FieldNames seen(comparison);
  Object([&] { value(Field(seen)); });
  return seen.Count();
}

void StrictJsonReader::Array(const std::function<void()>& element) {
  Expect('[');
  if (Take(']')) return;
  do element();
  while (Take(','));
  Expect(']');
}

void StrictJsonReader::Skip(int depth) {
  // RawValue starts at 0, so a value inside 64 nested arrays is still read and one inside 65 is
  // not. This bounds the recursion.
  Demand(depth <= MaxDepth, wording.complexity);
  Demand(!End(), wording.truncated);
  switch (text[position]) {
    case '"': String(); break;
    case '{':
      Members([&](const std::string&) { Skip(depth + 1); },
              rejectFieldAliases ? FieldNames::IgnoringCase : FieldNames::Exact);
      break;
    case '[': Array([&] { Skip(depth + 1); }); break;
    default:
      if (!Literal("true") && !Literal("false") && !Null()) Number();
  }
}

ByteSpan StrictJsonReader::RawValue() {
  Space();
  const std::size_t start = position;
  Skip(0);
  return AsBytes(text.substr(start, position - start));
}

}  // namespace orvessa
