/*
 * Checks that C++ values survive the way to JSON and back, and that bad text is refused instead of
 * half read. Two sample types list their members once in a Fields function, which serves both
 * reading and writing. One document that uses all the members of Job is parsed, written again and
 * cut at every length. Other tests cover duplicate names, number limits and indentation.
 */
#include "runtime/json.h"

#include <gmock/gmock.h>

#include <bit>
#include <limits>
#include <random>

#include "runtime/text.h"

namespace runtime {
namespace {

using namespace testing;

struct Mount {
  // Differs from zero so that a mount built from null can be told from one whose seat was read as
  // 0.
  int seat = 7;
  bool operator==(const Mount&) const = default;
};
// The template parameter lets the same list serve the reader and the writer; the order of the
// calls is the order of the written members.
void Fields(auto& json, Mount& mount) { json("seat", mount.seat); }

struct Job {
  std::string id = "none";
  std::optional<int> level = 3;
  // Tells apart a member that is missing, one that is null and one with a value; a missing one is
  // not written back.
  JsonMember<Mount> mount;
  std::vector<Mount> plain;
  std::vector<std::optional<Mount>> maybe;
  OrderedMap<std::string, std::vector<bool>> flags;
  std::int64_t big = 0;
  float scale = 1;
  double exact = 0;
};
void Fields(auto& json, Job& job) {
  json("id", job.id);
  json("level", job.level);
  json("mount", job.mount);
  json("plain", job.plain);
  json("maybe", job.maybe);
  json("flags", job.flags);
  json("big", job.big);
  json("scale", job.scale);
  json("exact", job.exact);
}

// Exactly the text that ToJson produces, since a test compares them byte for byte. "z" stands
// before "a" to show that the map keeps the order of insertion, and 2.0 keeps its fraction.
constexpr std::string_view whole =
    R"({"id":"Я\n\u001e\"","level":5,"mount":{"seat":1},"plain":[{"seat":2}],"maybe":[null,{"seat":3}],)"
    R"("flags":{"z":[true,false],"a":[]},"big":-9223372036854775808,"scale":0.1,"exact":2.0})";

TEST(Json, AbsentNullAndPresentMembers) {
  const Job absent = FromJson<Job>("{}");
  EXPECT_EQ(absent.id, "none");
  // An absent optional becomes empty and does not keep its default of 3, unlike the string above,
  // which keeps "none".
  EXPECT_EQ(absent.level, std::nullopt);
  EXPECT_TRUE(absent.mount.IsAbsent());
  EXPECT_TRUE(FromJson<Job>(ToJson(absent)).mount.IsAbsent());

  const Job null = FromJson<Job>(R"({"id":null,"level":null,"mount":null,"plain":[null],"maybe":[null]})");
  EXPECT_EQ(null.id, "none");
  EXPECT_EQ(null.level, std::nullopt);
  EXPECT_TRUE(null.mount.IsNull());
  // A null in a list of plain structs gives a default one; in a list of optionals it gives an
  // empty one.
  EXPECT_THAT(null.plain, ElementsAre(Mount{7}));
  EXPECT_THAT(null.maybe, ElementsAre(std::nullopt));

  const Job present = FromJson<Job>(whole);
  EXPECT_EQ(present.id, "Я\n\x1e\"");
  EXPECT_TRUE(present.mount.IsPresent());
  EXPECT_EQ(ToJson(present), whole);
}

TEST(Json, NamesMatchExactlyAndTheLastCounts) {
  // The first "id" has the wrong type, yet only the last of equal names is converted. "Level" does
  // not match "level", nor does the one nested in "mount". In the map, the later null empties "a"
  // but leaves it in first place.
  const Job job = FromJson<Job>(R"({"id":1,"plain":[{},{}],"mount":{"level":9},"Level":1,"id":"b","plain":[{}],)"
                                R"("flags":{"a":[true],"b":[],"a":null}})");
  EXPECT_EQ(job.id, "b");
  EXPECT_EQ(job.level, std::nullopt);
  EXPECT_EQ(job.plain.size(), 1u);
  EXPECT_EQ(ToJson(job.flags), R"({"a":[],"b":[]})");
  EXPECT_EQ(JsonDocument(R"({"a":1,"a":2})").Root().Find("a")->Int32(), 2);
}

TEST(Json, EveryPrefixOfADocumentIsRefused) {
  // The outer brace closes with the last byte, so no shorter piece is complete. The range includes
  // empty text and a cut through the two bytes of "Я".
  for (std::size_t size = 0; size < whole.size(); ++size) {
    EXPECT_THROW(FromJson<Job>(whole.substr(0, size)), FormatError) << size;
  }
}

TEST(Json, MalformedTextAndWrongTypesAreRefused) {
  // Members that no field asks for must still be well formed. Several numbers lie just outside
  // their type: 2147483648 is one more than an int can hold, and 1e39 exceeds the largest float.
  for (const char* text : {R"({"skipped":[1,]})", R"({"skipped":tru})", R"({"skipped":01})", R"({"skipped":"\x"})",
                           "{\"skipped\":\"\xff\"}", "{} x", "{}{}", "[]", R"({"id":1})", R"({"level":"1"})",
                           R"({"level":1.5})", R"({"level":2147483648})", R"({"big":9223372036854775808})",
                           R"({"scale":1e39})", R"({"plain":{}})", R"({"flags":{"a":[1]}})"}) {
    EXPECT_THROW(FromJson<Job>(text), FormatError) << text;
  }
  // The brackets are balanced, so only the depth of 500 can be the reason for the refusal.
  EXPECT_THROW(JsonDocument(std::string(500, '[') + std::string(500, ']')), FormatError);
}

TEST(Json, NumbersComeBackToTheLastBit) {
  std::vector<double> doubles = {-0.0, 5e-324, 1.7976931348623157e308, 123456789012345680000.0, 9007199254740993.0};
  for (std::mt19937_64 random(1); doubles.size() < 2000;) {
    // Infinities and NaN are left out because they are written as null. The fixed seed gives the
    // same numbers in every run.
    if (const auto value = std::bit_cast<double>(random()); std::isfinite(value)) doubles.push_back(value);
  }
  const auto back = FromJson<std::vector<double>>(ToJson(doubles));
  // Compares bytes because -0.0 == 0.0 would hide a lost sign.
  EXPECT_TRUE(std::ranges::equal(std::as_bytes(std::span(back)), std::as_bytes(std::span(doubles))));
  EXPECT_EQ(FromJson<float>(ToJson(std::numeric_limits<float>::max())), std::numeric_limits<float>::max());
  // This is 2^53 + 1, which no double can hold; reading it by way of one would give ...992.
  EXPECT_EQ(FromJson<std::int64_t>("9007199254740993"), 9007199254740993);
  EXPECT_EQ(ToJson(std::vector<double>{NAN, -INFINITY}), "[null,null]");
}

TEST(Json, IndentsAndWritesOnlyWellFormedText) {
  const OrderedMap<std::string, std::vector<Mount>> map = {{"a", {{1}}}, {"b", {}}};
  EXPECT_EQ(ToJson(map, JsonStyle::Indented), "{\n  \"a\": [\n    {\n      \"seat\": 1\n    }\n  ],\n  \"b\": []\n}");
  // Half a surrogate pair has no UTF-8 form and comes out as the replacement character U+FFFD.
  EXPECT_EQ(JsonQuote(FromUtf16(u"a\xD800\\")), "\"a\uFFFD\\\\\"");
}

}  // namespace
}  // namespace runtime
