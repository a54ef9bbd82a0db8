/*
 * Checks the strict JSON reader and the release formats that rest on it. Bare documents and single
 * tokens come first, then the game release index with its compatibility rules, then the channel
 * payload that wraps this index together with role envelopes and archives, and last the spelling
 * of scopes and archive names. The tables change one part of a good text and compare the message;
 * an empty one means the text is accepted. GameText and RoleText are shared by the index and the
 * channel tests.
 */
#include <gmock/gmock.h>

#include "content/release/game_release_snapshot.h"
#include "content/release/plain_game_release.h"
#include "content/trust/release_names.h"
#include "runtime/text.h"
#include "support/content/refusals.h"

namespace orvessa {
namespace {

using support::Refusal;
using Cases = std::initializer_list<std::pair<std::string, std::string>>;

const std::string AHash(64, 'a');

std::string Nested(int depth) { return std::string(depth, '[') + "1" + std::string(depth, ']'); }

TEST(StrictJson, AcceptsOnlyItsNarrowSubset) {
  // The loop leaves a comma at the end so that the table can add one more field. Repeating 39
  // there shows that duplicates are also found in an object with many fields.
  std::string wide = "{";
  for (int i = 0; i < 40; ++i) wide += Concat("\"", i, "\":0,");
  // The limit of 8 MiB includes leading spaces: 8 MiB - 1 of them and one digit just fit. Whatever
  // starts no other value is read as a number, so a byte order mark and a trailing comma in an
  // array end as invalid numbers. In 01 the zero is a complete number and the 1 is left over.
  // Names differing only in case are accepted here.
  for (const auto& [text, refusal] : Cases{
           {R"( {"a":[1,-0.5e+3,true,null,{"A":"я\u044F","a":[]}]} )", ""},
           {Nested(64), ""},
           {std::string(8 * Mebibyte - 1, ' ') + "1", ""},
           {std::string(8 * Mebibyte, ' ') + "1", "Game JSON exceeds bound"},
           {"", "Game JSON exceeds bound"},
           {Nested(65), "Game JSON nesting exceeds limit"},
           {"\"\xC0\x80\"", "Game JSON is not valid UTF-8"},
           {"\xEF\xBB\xBF{}", "Invalid JSON number"},
           {R"({"a":1,})", "Malformed game JSON"},
           {R"({"a":1,"\u0061":2})", "Duplicate game JSON field"},
           {wide + R"("39":1})", "Duplicate game JSON field"},
           {"[1,]", "Invalid JSON number"},
           {"1e", "Invalid JSON number"},
           {"1.", "Invalid JSON number"},
           {"01", "Trailing JSON data"},
           {"[", "Truncated game JSON"},
           {"\"a", "Truncated game JSON string"},
           {"\"\t\"", "Unescaped game JSON control character"},
           {"\"\\", "Truncated game JSON escape"},
           {R"("\x")", "Invalid game JSON escape"},
           {R"("\u12)", "Truncated game JSON Unicode escape"},
           {R"("\u-123")", "Invalid game JSON Unicode escape"},
           {R"("\uD83D")", "Unpaired game JSON surrogate"},
           {R"("\uD83D\u0041")", "Unpaired game JSON surrogate"},
           {R"("\uDE00")", "Unpaired game JSON surrogate"},
       }) {
    // The cut keeps a failure from printing a document of 8 MiB.
    EXPECT_EQ(Refusal([&] { GameReleaseJson::ValidateDocument(AsBytes(text)); }), refusal) << text.substr(0, 80);
  }
}

TEST(StrictJson, ReadsTokens) {
  // One reader takes the values in turn, each call going on where the last one stopped. RawValue
  // returns the source text with its inner spaces, not a rewritten form.
  GameReleaseJson::Reader reader(AsBytes(R"("\uD83D\uDE00\n\/" 18446744073709551615 { "a" : [1] } false)"));
  EXPECT_EQ(reader.String(), "😀\n/");
  EXPECT_EQ(reader.Unsigned(), UINT64_MAX);
  EXPECT_EQ(AsText(reader.RawValue()), R"({ "a" : [1] })");
  EXPECT_FALSE(reader.Boolean());
  EXPECT_TRUE(reader.End());

  // The bound is that of a signed 32-bit integer. 2^64 fails earlier, while the digits are being
  // read, and so has its own message.
  for (const auto& [text, refusal] : Cases{{"2147483647", ""},
                                           {"2147483648", "Game integer exceeds Android bounds"},
                                           {"18446744073709551616", "Game integer overflow"},
                                           {"-1", "Invalid game integer"},
                                           {"01", "Invalid game integer"}}) {
    EXPECT_EQ(Refusal([&] { GameReleaseJson::Reader(AsBytes(text)).PositiveInt(); }), refusal) << text;
  }
}

TEST(StrictJson, NamesThatDifferOnlyInCaseAreAmbiguous) {
  const auto roots = [](std::string_view text) {
    return GameReleaseJson::ReadOptionalRootObjects(AsBytes(text), {"a", "b", "c"});
  };
  // An absent name is left out of the result, null gives false and an object gives true. The
  // unknown d is skipped here.
  EXPECT_EQ(roots(R"({"a":{},"b":null,"d":1})"), (std::map<std::string, bool>{{"a", true}, {"b", false}}));
  EXPECT_EQ(Refusal([&] { roots(R"({"B":null})"); }), "Ambiguous source JSON field");
  // Skipped values are still checked, and here x and X count as the same field, unlike in
  // ValidateDocument.
  EXPECT_EQ(Refusal([&] { roots(R"({"d":{"x":1,"X":2}})"); }), "Duplicate game JSON field");
  EXPECT_EQ(Refusal([&] { roots(R"({"a":[]})"); }), "Optional source JSON field must be an object or null");

  const auto version = [](const std::string& text) { return GameReleaseJson::RoleVersion(AsBytes(text)); };
  // Only the version at the root counts; the number inside x comes first and must not be taken for
  // it.
  EXPECT_EQ(version(R"({"x":{"version":1},"version":")" + AHash + "\"}"), AHash);
  EXPECT_EQ(Refusal([&] { version(R"({"Version":1})"); }), "Ambiguous role version field");
  EXPECT_EQ(Refusal([&] { version(R"({"version":")" + ToUpper(AHash) + "\"}"); }), "Incomplete role version");
}

// The origin path repeats role, version and sequence, and the decoder compares them: changing /3/
// alone is refused.
std::string RoleText(const std::string& role) {
  return Concat(R"({"role":")", role, R"(","version":")", AHash, R"(","origin_path":"releases/)", role, "/", AHash,
                R"(/3/","manifest_sha256":")", AHash, R"(","envelope_sha256":")", AHash,
                R"(","sequence":3,"envelope_bytes":9})");
}

// This is built during static initialization from RoleText, which reads AHash, so AHash must stay
// defined above it.
const std::string GameText =
    Concat(R"({"schema_version":1,"protocol":"quorrel-main520","min_apk_version_code":40,"renderer_abi":3,)",
           R"("catalog_abi":1,"texture_encoding":"ASTC","astc_y_flip":true,"roles":[)", RoleText("world"), ",",
           RoleText("models"), ",", RoleText("catalog"), ",", RoleText("ui"), "]}");

TEST(GameRelease, IsCompleteCompatibleAndImmutable) {
  const std::string incompatible = "Game release schema, renderer, catalog or application compatibility rejected";
  const std::string badRole = "Invalid, repeated or mutable game role reference";
  const auto with = [](std::string_view from, std::string_view to) { return Replace(GameText, from, to); };
  // The closing bracket and brace occur together only at the end of GameText, so the new roles
  // land behind the last one.
  const auto adding = [&](const std::string& role, int times = 1) {
    return with("]}", Concat(",", Join(std::vector(times, RoleText(role)), ","), "]}"));
  };
  // The reader here is application version 46, so a minimum of 47 is too new, while 34 passes and
  // 33 does not. Five more roles make nine, which is too many. Dropping ui altogether fails as
  // incompatible, but putting collision in its place names the missing role. The texture role is
  // refused at a minimum of 40 and accepted at 46. An envelope may have 12 MiB = 12582912 bytes,
  // not one more.
  for (const auto& [text, refusal] : Cases{
           {GameText + "\n", ""},
           {"{}", "Missing or trailing game release fields"},
           {with("protocol", "Protocol"), "Unknown game release field"},
           {with("version\":1", "version\":1.0"), "Malformed game JSON"},
           {with("true", "1"), "Invalid game Boolean"},
           {adding("material", 5), "Too many game roles"},
           {with("\"sequence\":3,", ""), "Incomplete game role"},
           {with("\"sequence\"", "\"order\""), "Unknown game role field"},
           {with(":9}", ":9223372036854775808}"), "Game envelope length overflow"},
           {with("version\":1", "version\":2"), incompatible},
           {with("main520", "main521"), incompatible},
           {with(":40", ":47"), incompatible},
           {with(":40", ":34"), ""},
           {with(":40", ":33"), incompatible},
           {with("abi\":3", "abi\":4"), incompatible},
           {with("catalog_abi\":1", "catalog_abi\":2"), incompatible},
           {with("ASTC", "astc"), incompatible},
           {with("true", "false"), incompatible},
           {with("," + RoleText("ui"), ""), incompatible},
           {with(RoleText("ui"), RoleText("collision")), "Required game role absent: ui"},
           {adding("world"), badRole},
           {adding("hud"), badRole},
           {adding("texture"), badRole},
           {Replace(adding("texture"), ":40", ":46"), ""},
           {with("/3/", "/4/"), badRole},
           {with(":9}", ":0}"), badRole},
           {with(":9}", ":12582913}"), badRole},
       }) {
    const auto decode = [&] {
      GameReleaseIndex::Decode(AsBytes(text), GameReleaseCapabilities::WithGeometryOnlyRenderer(46));
    };
    EXPECT_EQ(Refusal(decode), refusal) << text;
  }
  // The application version is again 46, so the renderer alone decides.
  EXPECT_EQ(Refusal([] {
              GameReleaseIndex::Decode(AsBytes(GameText), GameReleaseCapabilities::WithSourceWorldRenderer(46));
            }),
            incompatible);
}

TEST(GameRelease, CapabilitiesNeedTheirVersionAndRenderer) {
  // A 2 in second place needs the first flag and at least 33 in front. A 3 needs the second flag
  // too, and 33 is not enough for it.
  EXPECT_NO_THROW(GameReleaseCapabilities(31, 1, 1));
  EXPECT_NO_THROW(GameReleaseCapabilities(33, 2, 1, true));
  EXPECT_THROW(GameReleaseCapabilities(30, 1, 1), RangeError);
  EXPECT_THROW(GameReleaseCapabilities(45, 1, 2), RangeError);
  EXPECT_THROW(GameReleaseCapabilities(45, 2, 1), RangeError);
  EXPECT_THROW(GameReleaseCapabilities(32, 2, 1, true), RangeError);
  EXPECT_THROW(GameReleaseCapabilities(33, 3, 1, true, true), RangeError);
  EXPECT_THROW(GameReleaseCapabilities(45, 3, 1, true, false), RangeError);
}

TEST(PlainGameRelease, SplitsIntoGameRolesAndArchives) {
  const auto envelope = [](const char* kind) {
    return std::string(AsText(AssetEnvelopeJson::EncodeLegacy({.kind = kind})));
  };
  // A member is a hash and a size, and the sizes must add up to unpacked_bytes: here 5, so
  // changing the size to 4 breaks the sum.
  const std::string member = Concat("[\"", AHash, "\",5]");
  const std::string archive = Concat(R"({"path":"client-0001.zip","sha256":")", AHash,
                                     R"(","bytes":7,"unpacked_bytes":5,"files":[)", member, "]}");
  // Spaces are put around the game index and inside the catalog envelope. The index must come back
  // byte for byte without the outer spaces, while the envelope comes back in its canonical text.
  const std::string plain =
      Concat(R"({"game": )", GameText, R"( ,"roles":[)", envelope("world"), ",", envelope("models"), ",",
             Replace(envelope("catalog"), ",", " , "), ",", envelope("ui"), R"(],"archives":[)", archive, "]}");
  EXPECT_EQ(AsText(PlainGameRelease::GameBytes(AsBytes(plain))), GameText);
  EXPECT_EQ(AsText(PlainGameRelease::Roles(AsBytes(plain))->at("catalog")), envelope("catalog"));
  EXPECT_EQ(PlainGameRelease::Archives(AsBytes(plain))->IndexOf("blobs/aa/" + AHash), 0);
  // A bare game index is accepted as well; it has no archives, which is reported as a null
  // pointer.
  EXPECT_EQ(AsText(PlainGameRelease::GameBytes(AsBytes(GameText))), GameText);
  EXPECT_EQ(PlainGameRelease::Archives(AsBytes(GameText)), nullptr);

  const auto with = [&](std::string_view from, std::string_view to) { return Replace(plain, from, to); };
  // The same archive twice fails for its repeated path. Renamed to 0002 it gets past that, and its
  // member is found to be listed already. The size 268435457 is 256 MiB + 1.
  for (const auto& [text, refusal] : Cases{
           {plain + "x", "Trailing channel payload"},
           {with("{\"game\"", R"({"notes":1,"game")"), "Invalid channel fields"},
           {with("{\"game\"", R"({"Game":1,"game")"), "Duplicate game JSON field"},
           {with("," + envelope("ui"), ""), "Incomplete inline roles"},
           {with(envelope("ui"), envelope("game")), "Invalid inline role"},
           {with(envelope("ui"), envelope("world")), "Invalid inline role"},
           {with(archive, ""), "Archive index belongs to another game release"},
           {with(member, ""), "Invalid download archive"},
           {with(member, ToUpper(member)), "Invalid channel file hash"},
           {with(",5]", ",5,6]"), "Malformed game JSON"},
           {with(",5]", ",4]"), "Archive unpacked size differs"},
           {with("bytes\":7", "bytes\":268435457"), "Invalid download archive"},
           {with("\"unpacked_bytes\":5,", ""), "Invalid channel archive fields/path"},
           {with("unpacked_bytes", "more"), "Unknown channel archive field"},
           {with("client-0001.zip", "../client-0001.zip"), "Invalid channel archive fields/path"},
           {with(archive, archive + "," + archive), "Invalid download archive"},
           {with(archive, archive + "," + Replace(archive, "0001", "0002")), "Repeated archive member"},
       }) {
    // Either call may refuse; Roles runs first, so its message wins where both would.
    const auto read = [&] {
      PlainGameRelease::Roles(AsBytes(text));
      PlainGameRelease::Archives(AsBytes(text));
    };
    EXPECT_EQ(Refusal(read), refusal) << text;
  }
}

TEST(ReleaseNames, HaveOneSpellingEach) {
  const std::string base = "releases/world/" + AHash;
  // The empty scope is valid. Otherwise the sequence runs from 1 to 2^64 - 1, without sign or
  // leading zero, and the closing slash is required.
  for (const std::string& scope : {std::string(), base + "/1/", base + "/18446744073709551615/"}) {
    EXPECT_NO_THROW(ValidateScopePrefix(scope)) << scope;
  }
  for (const std::string& scope :
       {base + "/1", base + "/01/", base + "/+1/", base + "/0/", base + "/1/x/", "/" + base + "/1/",
        base + "/18446744073709551616/", Replace(base, "aaa", "aAa") + "/1/", Replace(base, "world", "hud") + "/1/"}) {
    EXPECT_THROW(ValidateScopePrefix(scope), DataError) << scope;
  }
  // Archive numbers run from 0001 to 4096 and have exactly four digits; +001 has the right length
  // and would pass a lenient number parser as 1.
  EXPECT_TRUE(IsStableArchivePath("client-0001.zip") && IsStableArchivePath("client-4096.zip"));
  for (const char* path :
       {"client-0000.zip", "client-4097.zip", "client-01.zip", "client-+001.zip", "client-.zip", ""}) {
    EXPECT_FALSE(IsStableArchivePath(path)) << path;
  }
}

}  // namespace
}  // namespace orvessa
