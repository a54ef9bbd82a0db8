#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "content/byte_sizes.h"
#include "content/trust/json_tokens.h"
#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The member names seen so far in one object.
class FieldNames {
 public:
  enum Comparison { Exact, IgnoringCase };
  explicit FieldNames(Comparison comparison = Exact) : comparison(comparison) {}

  bool Add(std::string_view name);  // returns false when the name already exists
  bool Contains(std::string_view name) const;
  int Count() const { return static_cast<int>(few.size() + many.size()); }

 private:
  std::string Key(std::string_view name) const;
  bool HasKey(const std::string& key) const;

  Comparison comparison;
  std::vector<std::string> few;  // most objects are small, and a set for each would cost more than reading them
  // Not a hash set: the document is read before its signature is verified, and names chosen to collide could block a
  // worker for minutes.
  std::set<std::string> many;
};

// Reads one signed or security-relevant document in one pass, without building a tree. Anything outside a narrow subset
// of JSON is a DataError; nothing is corrected.
class StrictJsonReader : public JsonTokens {
 public:
  static constexpr std::int64_t DefaultLimit = 8 * Mebibyte;
  static constexpr int MaxDepth = 64;

  // `rejectFieldAliases`: in skipped objects, names that differ only in case are duplicates. Limit 0: the default.
  explicit StrictJsonReader(ByteSpan bytes, bool rejectFieldAliases = false, std::int64_t limit = 0,
                            const JsonWording& wording = {});

  bool Literal(std::string_view word);
  bool Null() { return Literal("null"); }
  bool Boolean();
  bool IsObject();
  std::string String();
  std::uint64_t Unsigned();
  int PositiveInt();

  // `member` reads one Field and its value.
  void Object(const std::function<void()>& member);
  std::string Field(FieldNames& seen);
  // Reads an object and the names of its members; `value` must read the value of each. Returns the number of members.
  int Members(const std::function<void(const std::string& name)>& value, FieldNames::Comparison = FieldNames::Exact);
  void Array(const std::function<void()>& element);

  void Skip(int depth);
  // The next value's exact source text, without the white space around it.
  ByteSpan RawValue();
  // Skips part of Rest, for values whose end the caller determines itself.
  void Advance(std::size_t count) { position += count; }

 private:
  const bool rejectFieldAliases;
};

}  // namespace orvessa
