/*
 * Checks the text encodings: Base64, URIs with percent escapes, and HTML character references.
 * Tables of input and expected output drive most tests, and each group also lists input that must
 * be refused or left alone. For URIs the central rule is the canonical text: different spellings
 * of one address parse to equal objects, and resolving a reference gives canonical text again.
 */
#include <gmock/gmock.h>

#include "runtime/base64.h"
#include "runtime/html_text.h"
#include "runtime/uri.h"

namespace runtime {
namespace {

using Cases = std::initializer_list<std::pair<std::string_view, std::string_view>>;

// Gives a failed parse a printable form, so that one comparison covers both outcomes.
std::string TextOf(const std::optional<Uri>& uri) { return uri ? uri->Text() : "none"; }

TEST(Base64, HasOneFormOnly) {
  // The last case uses both characters outside letters and digits: FB FF FE splits into the
  // six-bit values 62, 63, 63, 62, which is "+//+".
  for (const auto& [plain, text] :
       Cases{{"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foobar", "Zm9vYmFy"}, {"\xfb\xff\xfe", "+//+"}}) {
    EXPECT_EQ(ToBase64(AsBytes(plain)), text);
    EXPECT_EQ(FromBase64(text), ToBytes(plain));
  }
  // "Zh==" would decode to the same byte as "Zg==", but h is 33, or 100001, and its four unused
  // bits are not zero. Accepting it would give one value two texts; "Zm9=" fails for the same
  // reason.
  for (const char* text : {"Zg", "Zg=", "Zh==", "Zm9=", "Zm 8", "Zm8=\n", "Z===", "====", "Zg==Zg==", "-__-", "яя"}) {
    EXPECT_THROW(FromBase64(text), FormatError) << text;
  }
}

TEST(Uri, HasACanonicalText) {
  // A port goes only if it is the scheme's own, so 0443 under http stays as 443. Escapes of
  // unreserved characters are decoded (%7e becomes ~), others stay with capital digits. Escaped
  // dots count as dot segments, empty segments stay, and dots in a query or behind "jar:" are
  // untouched.
  for (const auto& [text, canonical] : Cases{
           {"HTTPS://Cdn.Example.ORG:443", "https://cdn.example.org/"},
           {"http://a:80?q", "http://a/?q"},
           {"http://a:0443/B", "http://a:443/B"},
           {"https://a:/", "https://a/"},
           {"https://a/b/./c/../d/..", "https://a/b/"},
           {"https://a/../%2e%2E/b//c", "https://a/b//c"},
           {"https://a/%7e%2f%d1%8f я", "https://a/~%2F%D1%8F%20%D1%8F"},
           {"https://u:p@a/?x=%2b+/..#f#", "https://u:p@a/?x=%2B+/..#f%23"},
           {"http://[0:0::1]:8080", "http://[::1]:8080/"},
           {"file:/tmp/a b", "file:///tmp/a%20b"},
           {"JAR:file:///App/base.apk!/assets/../x#y", "jar:file:///App/base.apk!/assets/../x#y"},
       }) {
    EXPECT_EQ(TextOf(Uri::Parse(text)), canonical);
    // Canonical text must parse to the same URI as the original spelling.
    EXPECT_EQ(Uri::Parse(canonical), Uri::Parse(text));
  }
  // Most entries are one step away from something valid: 65536 is the first number too large for a
  // port, and "%+1" would pass a number parser that accepts signs.
  for (const char* text : {"",
                           "/a",
                           "a/b:c",
                           "//a/",
                           "1a://b",
                           "https://",
                           "https:/a",
                           "https:a",
                           "https://пример.рф/",
                           "https://a b/",
                           "https://a:65536/",
                           "https://a:-1/",
                           "https://a/%",
                           "https://a/%+1",
                           "https://a\\@b/",
                           "https://a@b@c/",
                           "https://a/\r\nX: y",
                           "https://[::g]/",
                           "https://[/",
                           "https://[::1]x/",
                           "jar:"}) {
    EXPECT_EQ(TextOf(Uri::Parse(text)), "none") << text;
  }
}

TEST(Uri, NamesItsParts) {
  const Uri uri = *Uri::Parse("https://me@host:8443/a?#b");
  // Authority leaves out the user info. Query and Fragment keep their leading mark, so a lone "?"
  // differs from no query.
  EXPECT_THAT(
      (std::vector{uri.UserInfo(), uri.Host(), uri.Authority(), uri.Origin(), uri.Path(), uri.Query(), uri.Fragment()}),
      testing::ElementsAre("me", "host", "host:8443", "https://host:8443", "/a", "?", "#b"));
  EXPECT_EQ(Uri::Parse("https://host")->Port(), 443);
  EXPECT_EQ(Uri::Parse("jar:file:///a!/b")->Path(), "file:///a!/b");
}

TEST(Uri, ResolvesReferences) {
  // The base's own fragment is never inherited: the empty reference drops "#f" but keeps "?q".
  const Uri base = *Uri::Parse("http://a/b/c/d;p?q#f");
  for (const auto& [relative, result] : Cases{{"g", "http://a/b/c/g"},
                                              {"", "http://a/b/c/d;p?q"},
                                              {"/g", "http://a/g"},
                                              {"//g", "http://g/"},
                                              {"?y", "http://a/b/c/d;p?y"},
                                              {"#s", "http://a/b/c/d;p?q#s"},
                                              {"../../../g", "http://a/g"},
                                              {"https://h", "https://h/"},
                                              {"%", "none"}}) {
    EXPECT_EQ(TextOf(base.Resolve(relative)), result);
  }
  // Inside an archive, ".." stops at the "!/" and cannot climb into the path of the archive
  // itself.
  const Uri inside = *Uri::Parse("jar:file:///app.apk!/assets/index");
  EXPECT_EQ(TextOf(inside.Resolve("a/b")), "jar:file:///app.apk!/assets/a/b");
  EXPECT_EQ(TextOf(inside.Resolve("../../x")), "jar:file:///app.apk!/x");
}

TEST(Uri, CarriesAnyFileNameButNoHiddenSlash) {
  // The name holds a literal "%41". Unless OfFile escapes the percent sign, it would come back as
  // "A".
  const FilePath path = "/tmp/a b/%41?#\\я";
  EXPECT_EQ(Uri::Parse(Uri::OfFile(path).Text())->File(), path);
  // In turn: another scheme, a foreign host, an escaped slash and an escaped zero byte. "..%2Fb"
  // is a single segment while dots are resolved, and would become a step upwards only when
  // decoded.
  for (const char* text : {"https://a/b", "file://other/b", "file:///a/..%2Fb", "file:///a%00b"}) {
    EXPECT_FALSE(Uri::Parse(text)->File()) << text;
  }
  EXPECT_EQ(PercentEncode("a-~ /+я"), "a-~%20%2F%2B%D1%8F");
  // A plus sign stays a plus sign; it does not stand for a space as in form data.
  EXPECT_EQ(PercentDecode("a+%2f%D1%8F"), "a+/я");
  // "%D1" is a well-formed escape, but yields only the first half of a two-byte UTF-8 character.
  for (const char* text : {"%", "%4", "%zz", "%D1"}) EXPECT_FALSE(PercentDecode(text)) << text;
}

TEST(HtmlText, DecodesKnownReferencesOnce) {
  EXPECT_EQ(DecodeHtmlReferences("&lt;&nbsp;&laquo;&Yuml;&apos;&#1071;&#x1F600;&#X41;"), "<\u00A0«Ÿ'Я\U0001F600A");
  // The result of decoding is not decoded again: "&amp;lt;" gives "&lt;", not "<".
  EXPECT_EQ(DecodeHtmlReferences("&amp;lt; && &gt;"), "&lt; && >");
  // Whatever is not a known reference stays as written. Names are case-sensitive, the semicolon is
  // required, and numbers must name a real character: not zero, a surrogate, or above 10FFFF. The
  // long number would overflow 32 bits.
  const std::string unknown = "&nope; &LT; &amp &; &#; &#x; &#0; &#-1; &#xD800; &#x110000; &#99999999999; &#1a; &";
  EXPECT_EQ(DecodeHtmlReferences(unknown), unknown);
}

}  // namespace
}  // namespace runtime
