/*
 * Checks which geometry-only inputs are refused and with which words. It begins with JSON text: a
 * strict parser, then a reader that looks for the schema version and can stop early. Above that, a
 * whole GLB is validated after small edits to its text or bytes, and last its metadata is tied to
 * the GLB and profile bytes by hash. Refusal turns a run into the refusal's message, or an empty
 * string when the input was accepted. The GLB tests edit copies of one shared triangle, which must
 * itself stay valid.
 */
#include <gmock/gmock.h>

#include "import/geometry/geometry_only_content.h"
#include "import/geometry/geometry_only_glb.h"
#include "import/geometry/geometry_only_json.h"
#include "runtime/text.h"
#include "support/content/content_site.h"
#include "support/content/refusals.h"
#include "support/engine/glb_file.h"
#include "support/import/geometry_only_triangle.h"
#include "support/import/mutations.h"

namespace orvessa {
namespace {

using engine::gltf::GlbFile;
using support::HashOf;
using support::Refusal;

const GlbFile Triangle = support::GeometryOnlyTriangle::Glb();

TEST(GeometryJson, TakesOnlyStrictDocuments) {
  // 64 nested arrays. As a field's value they make 65 levels with the outer object, which is
  // accepted; one more array around them makes 66 and passes the bound.
  const std::string deep = std::string(64, '[') + std::string(64, ']');
  const std::pair<std::string, const char*> cases[] = {
      {"{} \r\n", ""},
      {R"({"a":"\uD83D\uDE00\n","b":[-0.5e+3,null,true]})", ""},
      {R"({"a":)" + deep + "}", ""},
      {R"({"a":[)" + deep + "]}", "Geometry JSON complexity bound"},
      {"", "Bounded geometry JSON required"},
      {"[]", "Geometry JSON object required"},
      {"{} x", "Trailing geometry JSON"},
      {R"({"a":1,"A":2})", "Duplicate/aliased geometry JSON field"},
      {R"({"k":1,"\u212A":2})", "Duplicate/aliased geometry JSON field"},
      {R"({"a":01})", "Malformed geometry JSON"},
      {R"({"a":1,})", "Malformed geometry JSON"},
      {R"({"a":[1,]})", "Invalid JSON number"},
      {R"({"a":1.})", "JSON fraction missing"},
      {R"({"a":1e})", "JSON exponent missing"},
      {R"({"a":)", "Truncated geometry JSON"},
      {"{\"a\t\":1}", "Control character in geometry JSON"},
      {R"({"\uD800":1})", "Unpaired JSON surrogate"},
      {R"({"\u-123":1})", "Invalid Unicode escape"},
      {R"({"\x":1})", "Invalid JSON escape"}};
  for (const auto& [text, refusal] : cases)
    EXPECT_EQ(Refusal([&] { GeometryOnlyJson::Parse(AsBytes(text)); }), refusal) << text;

  // These values are all valid JSON, so Parse takes them and the typed getters do the refusing.
  // 1.0 has a fraction and -0 a sign, 2147483648 is one more than a signed 32-bit int can hold,
  // and 1e999 is beyond the range of a double.
  const auto json = GeometryOnlyJson::Parse(AsBytes(R"({"a":1.0,"b":-0,"c":2147483648,"d":null,"e":1e999})"));
  EXPECT_EQ(Refusal([&] { json.Int("a"); }), "Nonnegative exact geometry integer required");
  EXPECT_EQ(Refusal([&] { json.Int("b"); }), "Nonnegative exact geometry integer required");
  EXPECT_EQ(Refusal([&] { json.Int("c"); }), "Geometry integer exceeds bound");
  EXPECT_EQ(Refusal([&] { json.OptionalArray("d"); }), "Geometry JSON array required; null is not empty");
  EXPECT_EQ(Refusal([&] { json.Required("e").Finite(); }), "Finite geometry number required");
}

TEST(GeometryJson, PeeksAtTheSchemaVersion) {
  const std::pair<const char*, const char*> cases[] = {
      {R"({"a":[{"schema_version":1}],"schema\u005Fversion":2, nonsense)", "2"},
      {R"({"schema_version":2.0})", "-1"},
      {R"({"schema_version":"2"})", "-1"},
      {R"({"schema_version":4294967298})", "-1"},
      {R"({"other":true})", "-1"},
      {R"({"schema_version":2x})", "Metadata number delimiter differs"},
      {R"({"a":nul})", "Malformed metadata header literal"},
      {"{\"\xC0\x80\":1}", "Invalid metadata UTF8"},
      {"{\"\xED\xA0\x80\":1}", "Invalid metadata Unicode scalar"}};
  for (const auto& [text, expected] : cases) {
    std::string version;
    const std::string refusal = Refusal([&] { version = Concat(GeometrySchemaHeader::Read(AsBytes(text))); });
    // One of the two strings is empty: version when Read throws, refusal when it returns. Joined,
    // they compare with a single expected text.
    EXPECT_EQ(version + refusal, expected) << text;
  }
}

TEST(GeometryOnlyFile, MustSayTheTruthAboutPlainTriangles) {
  const auto refusal = [](const GlbFile& file) { return Refusal([&] { GeometryOnlyGLB::Validate(*file.Pack()); }); };
  // The unedited file must pass, or the refusals below would prove nothing about the edits.
  EXPECT_EQ(refusal(Triangle), "");
  // Text to find, text to put there, and the refusal. The 42 bytes are 3 positions of 12 bytes and
  // 3 indices of 2. Both accessors count 3, so the type beside the count tells which one is
  // edited. The two 3e38 numbers fit a float, whose limit is about 3.4e38, and fail once scale and
  // translation are composed.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {R"("images":[])", R"("images":[{}])", "Explicit geometry-only core has no images/textures/animation/skins"},
      {R"("images")", R"("extensionsUsed")", "Unsupported geometry field: extensionsUsed"},
      {R"("byteLength":42)", R"("byteLength":42,"uri":"x")", "Unsupported geometry field: uri"},
      {R"("byteLength":42)", R"("byteLength":40)", "Embedded BIN byteLength/padding differs"},
      {R"("byteLength":6)", R"("byteLength":7)", "Invalid embedded bufferView"},
      {R"("count":3,"type":"VEC3")", R"("count":4,"type":"VEC3")", "Accessor exceeds/alters its actual BIN view"},
      {R"("count":3,"type":"VEC3")", R"("count":2000000000,"type":"VEC3")", "Geometry validation work limit"},
      {R"("count":3,"type":"VEC3")", R"("count":2,"type":"VEC3")", "Triangle index exceeds actual vertex count"},
      {R"("count":3,"type":"SCALAR")", R"("count":2,"type":"SCALAR")", "Invalid triangle index accessor"},
      {"5123", "5124", "Unsupported static accessor type"},
      {"0.1,", "0.09999999,", "Accessor extrema do not contain actual BIN data"},
      {"34962", "34963", "Vertex attribute count/target differs"},
      {R"("POSITION":0)", R"("POSITION":0,"TANGENT":0)", "Unsupported typed static vertex attribute"},
      {R"("POSITION":0)", R"("POSITION":1)", "Float32 VEC3 positions required"},
      {R"("material":0)", R"("material":1)", "Geometry reference out of range: material"},
      {R"("material":0)", R"("mode":1)", "Static indexed triangles required"},
      {"0.5", "1.5", "PBR factor invalid"},
      {"MASK", "mask", "Unknown alpha mode"},
      {"1.00004", "1.0001", "Node quaternion is not normalized"},
      {R"("name":"spare")", R"("children":[1])", "Node child/tree reference invalid"},
      {R"("mesh":0,)", R"("children":[0],)", "Node cycle"},
      {R"("scale":[2,2,2])", R"("scale":[3e38,1,1],"translation":[3e38,0,0])",
       "Composed geometry exceeds finite world positions"},
      {R"({"nodes":[2]})", R"({"nodes":[1]})", "Invalid scene root"},
      {R"("scenes")", R"("scene":1,"scenes")", "Selected scene has no real static geometry"}};
  for (const auto& [from, to, said] : cases) EXPECT_EQ(refusal(Triangle.With(from, to)), said) << to;

  GlbFile changed = Triangle;
  // Bytes 2 and 3 are the high half of the first little-endian float. At 0xFF they set all its
  // exponent bits and part of the fraction, which makes it NaN.
  changed.binary[3] = changed.binary[2] = 0xFF;
  EXPECT_EQ(refusal(changed), "Non-finite BIN attribute");
  // Starts again from the valid file, as the NaN would be refused too. The byte added next lies
  // behind the 42 that the JSON declares, where zero padding belongs.
  changed = Triangle;
  changed.binary.push_back(1);
  EXPECT_EQ(refusal(changed), "BIN padding is not zero");
}

TEST(GeometryOnlyFile, SurvivesDamage) {
  support::ExpectToSurviveDamage(*Triangle.Pack(), [](ByteSpan file) { GeometryOnlyGLB::Validate(file); }, {}, 6000);
}

TEST(GeometryOnlyContent, BindsCompanionProfileAndBytes) {
  const auto [glb, hash, profile, version, metadata] = support::GeometryOnlyTriangle();
  // Varies the metadata and the renderer while the profile and the declared hashes and lengths
  // stay true. An ABI other than 3 selects the source-world renderer.
  const auto bind = [&](const std::string& text, int rendererAbi = 3) {
    return GeometryOnlyContent(AsBytes(text), AsBytes(profile), {"a.glb", hash, std::ssize(glb)},
                               {"a.json", HashOf(AsBytes(profile)), std::ssize(profile)},
                               rendererAbi == 3 ? GameReleaseCapabilities::WithGeometryOnlyRenderer(34)
                                                : GameReleaseCapabilities::WithSourceWorldRenderer(34));
  };
  bind(metadata).ValidateGeometry(glb, {});
  // 0.6 takes as many characters as 0.5 and is still a legal factor, so neither length nor
  // validation gives the change away, but the hash does.
  EXPECT_EQ(Refusal([&] { bind(metadata).ValidateGeometry(*Triangle.With("0.5", "0.6").Pack(), {}); }),
            "Byte-exact geometry-only GLB identity differs");
  EXPECT_EQ(Refusal([&] { bind(metadata, 2); }), "Geometry-only requires the linked ABI3 client/code34");
  // These are refused on construction, before a GLB is seen. Digests must be lower-case hex, and
  // the plain hash of the profile is not accepted as the version.
  const std::tuple<std::string, std::string, const char*> cases[] = {
      {R"("textures":[],)", "", "Incomplete explicit geometry schema"},
      {R"(_bytes":0})", R"(_bytes":1})", "Explicit zero-image geometry schema required"},
      {hash, version, "Geometry-only source bytes/hash binding differs"},
      {hash, ToUpper(hash), "Geometry metadata digest differs"},
      {version, HashOf(AsBytes(profile)), "Geometry-only version must bind exact source profile bytes/domain"}};
  for (const auto& [from, to, said] : cases) EXPECT_EQ(Refusal([&] { bind(Replace(metadata, from, to)); }), said);
}

}  // namespace
}  // namespace orvessa
