#include "content/trust/strict_json_reader.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr std::size_t FewNames = 16;

bool IsHighSurrogate(char16_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
bool IsLowSurrogate(char16_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }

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
    : text(AsText(bytes)), rejectFieldAliases(rejectFieldAliases), wording(wording) {
  Demand(!bytes.empty() && std::ssize(bytes) <= (limit > 0 ? limit : DefaultLimit), wording.size);
  try {
    DecodeUtf8(bytes);
  } catch (const FormatError&) {
    throw DataError(wording.encoding, std::current_exception());
  }
}

void StrictJsonReader::Space() {
  while (Next(' ') || Next('\n') || Next('\t') || Next('\r')) {
  }
}

bool StrictJsonReader::Next(char character) {
  if (position == text.size() || text[position] != character) return false;
  ++position;
  return true;
}

bool StrictJsonReader::End() {
  Space();
  return position == text.size();
}

bool StrictJsonReader::Take(char token) {
  Space();
  return Next(token);
}

void StrictJsonReader::Expect(char token) { Demand(Take(token), wording.malformed); }

bool StrictJsonReader::Literal(std::string_view word) {
  Space();
  if (!Rest().starts_with(word)) return false;
  position += word.size();
  return true;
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
    position += stop - rest.begin() + 1;
    if (*stop == '"') return result;
    Demand(*stop == '\\', wording.control);
    Escape(result);
  }
}

void StrictJsonReader::Escape(std::string& result) {
  constexpr std::string_view letters = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
  Demand(position < text.size(), wording.cutEscape);
  const char letter = text[position++];
  if (const auto index = letters.find(letter); index != letters.npos) {
    result += meanings[index];
    return;
  }
  Demand(letter == 'u', wording.badEscape);
  std::u16string units(1, Unicode());
  Demand(!IsLowSurrogate(units[0]), wording.surrogate);
  if (IsHighSurrogate(units[0])) {
    Demand(Next('\\') && Next('u'), wording.surrogate);
    units += Unicode();
    Demand(IsLowSurrogate(units[1]), wording.surrogate);
  }
  result += FromUtf16(units);
}

char16_t StrictJsonReader::Unicode() {
  constexpr std::size_t digits = 4;
  Demand(text.size() - position >= digits, wording.cutUnicode);
  const char* first = text.data() + position;
  std::uint16_t unit = 0;
  Demand(std::from_chars(first, first + digits, unit, 16).ptr == first + digits, wording.badUnicode);
  position += digits;
  return unit;
}

bool StrictJsonReader::Digits() {
  const std::size_t start = position;
  while (position < text.size() && text[position] >= '0' && text[position] <= '9') ++position;
  return position > start;
}

std::uint64_t StrictJsonReader::Unsigned() {
  Space();
  const std::size_t start = position;
  Demand(Digits(), wording.badInteger);
  std::uint64_t value = 0;
  Demand(std::from_chars(text.data() + start, text.data() + position, value).ec == std::errc(), wording.overflow);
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
  Demand(depth <= MaxDepth, "Game JSON nesting exceeds limit");
  Demand(!End(), "Truncated game JSON");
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

void StrictJsonReader::Number() {
  constexpr const char* invalid = "Invalid JSON number";
  Next('-');
  Demand(Next('0') || Digits(), invalid);
  if (Next('.')) Demand(Digits(), invalid);
  if (Next('e') || Next('E')) {
    if (!Next('+')) Next('-');
    Demand(Digits(), invalid);
  }
}

ByteSpan StrictJsonReader::RawValue() {
  Space();
  const std::size_t start = position;
  Skip(0);
  return AsBytes(text.substr(start, position - start));
}

}  // namespace orvessa
