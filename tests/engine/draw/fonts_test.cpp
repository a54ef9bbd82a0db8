/*
 * Checks text from single glyphs up to painted blocks, on the fonts of one running engine. RunOf
 * lays out a single line, Block wraps and cuts a text to a room, and Painted turns a block into
 * vertices whose places and colors can be read. Expected sizes are mostly measured from other
 * texts, so the tests do not depend on the metrics of the font. The atlas tests also rely on Step
 * to end a frame, because glyphs can be dropped only once their frame is over.
 */
#include "engine/draw/fonts.h"

#include <gmock/gmock.h>

#include <set>

#include "engine/draw/markup.h"
#include "engine/draw/text_block.h"
#include "runtime/errors.h"
#include "runtime/resources.h"
#include "runtime/text.h"
#include "support/engine/engine_fixture.h"
#include "support/log_lines.h"

namespace engine {
namespace {

class Text : public EngineFixture {
 protected:
  TextRun RunOf(std::string_view text, float maxWidth = INFINITY) {
    TextRun run;
    fonts.LayOut(run, font, text, 14, maxWidth);
    return run;
  }
  // Without an ellipsis the height of the room cuts nothing, so tests that care only for wrapping
  // pass a height of 0.
  TextBlock Block(std::string_view text, const TextFormat& format = {}, Vec2 room = Vec2(INFINITY)) {
    TextBlock block;
    block.LayOut(fonts, text, format, room);
    return block;
  }
  DrawList Painted(const TextBlock& block, const TextInk& ink = {}, float scale = 1) {
    DrawList list;
    Painter painter(list, scale);
    block.Paint(painter, ink);
    return list;
  }
  // Requests glyphs so large that a few dozen fill the largest atlas.
  void AskForHugeGlyphs(int count) {
    // The size falls with every request, also across calls, so each one needs a new glyph in the
    // atlas instead of finding an earlier one.
    for (; count > 0; --count) fonts.Find(font, U'Ж', nextHugeSize--);
  }

  Fonts& fonts = engine.fonts;
  const Font& font = *fonts.Default();
  int nextHugeSize = Fonts::MaxPixelSize;
};

TEST_F(Text, TheEllipsisComesExactlyBeyondTheWidth) {
  const TextRun whole = RunOf("Мирта");
  const float ellipsis = RunOf("…").width;
  EXPECT_EQ(RunOf("Мирта", whole.width).width, whole.width);
  // Room for exactly two letters and the ellipsis keeps both letters; one unit less keeps one.
  // With no room at all the ellipsis still remains, as a single glyph.
  const float two = whole.glyphs[1].end + ellipsis;
  EXPECT_EQ(RunOf("Мирта", two).width, two);
  EXPECT_EQ(RunOf("Мирта", two - 1).width, whole.glyphs[0].end + ellipsis);
  EXPECT_EQ(RunOf("Мирта", 0).glyphs.size(), 1u);
  EXPECT_EQ(RunOf("Мирта", 0).width, ellipsis);
}

// U+FE0F only selects how the sign before it looks. It has no glyph of its own and must not widen
// the run.
TEST_F(Text, WhatOnlySaysHowASignLooksTakesNoRoom) {
  const TextRun heart = RunOf("❤"), red = RunOf("❤\uFE0F");
  EXPECT_GT(heart.width, 0);
  EXPECT_EQ(red.width, heart.width);
  EXPECT_FALSE(fonts.Find(font, U'\uFE0F', 14));
}

// A hundred huge glyphs are spread over twenty frames, so no single frame overflows the atlas and
// nothing is logged. A run whose revision is not the current one must be laid out again. Its boxes
// come out the same, since a rebuild moves glyphs in the atlas and not in the text.
TEST_F(Text, ARebuiltAtlasVoidsRunsAndKeepsWhatIsInUse) {
  const support::LogLines log;
  const TextRun before = RunOf("Привет");
  std::set<std::uint32_t> revisions;
  for (int frame = 0; frame < 20; ++frame) {
    AskForHugeGlyphs(5);
    revisions.insert(fonts.Revision());
    Step();
  }
  EXPECT_GE(revisions.size(), 3u) << "it grows, and then drops";
  EXPECT_NE(before.revision, fonts.Revision());
  const TextRun after = RunOf("Привет");
  EXPECT_EQ(after.revision, fonts.Revision());
  for (std::size_t i = 0; i < before.glyphs.size(); ++i) EXPECT_EQ(before.glyphs[i].box, after.glyphs[i].box);
  EXPECT_EQ(log.Count("atlas"), 0);
}

// Here 80 huge glyphs fall into one frame, which may not drop what it uses. A glyph without a
// place gets an empty box but keeps its advance, so the layout does not shift once it appears.
// However many glyphs fail, one line is logged.
TEST_F(Text, WhatOneFrameCannotHoldDrawsNothingAndComesBackLater) {
  const support::LogLines log;
  AskForHugeGlyphs(80);
  const Glyph homeless = *fonts.Find(font, U'Щ', 500);
  EXPECT_EQ(homeless.maxX, homeless.minX);
  EXPECT_GT(homeless.advance, 0);
  EXPECT_EQ(log.Count("atlas"), 1);
  Step(2);
  EXPECT_GT(fonts.Find(font, U'Щ', 500)->maxX, 400);
}

TEST_F(Text, EverySignOfOurTextsHasAGlyph) {
  std::string texts = "● ○ ★ ✓ ▲ ◆ ◇ ▾ ▸ − → ← ≥ ≤ ↺ ↩ … ЁёЯя№«»—";
  for (const ResourceName& file : ListResources("Localization", true)) {
    texts += *ReadTextResource(file.path, file.kind);
  }
  std::set<char32_t> signs;
  for (const char32_t sign : CodePoints(texts)) signs.insert(sign);
  for (const char32_t sign : signs) {
    // Signs for which Find gives nothing, such as line breaks, need no glyph.
    if (!fonts.Find(font, sign, 8)) continue;
    EXPECT_TRUE(fonts.Has(font, sign) && fonts.Has(font, sign, true)) << std::hex << int(sign);
  }
  EXPECT_FALSE(fonts.Has(font, U'漢'));
  // A sign that the font lacks still shows something, unlike control and private-use signs, which
  // give nothing.
  EXPECT_GT(fonts.Find(font, U'漢', 14)->maxX, 0);
  EXPECT_FALSE(fonts.Find(font, U'\n', 14));
  EXPECT_FALSE(fonts.Find(font, U'\uE000', 14));
  EXPECT_THROW(fonts.Load(std::vector<std::string>{"Fonts/None"}, {}), NotFoundError);
}

TEST_F(Text, WrapsAtOneUnitBelowItsMeasuredWidth) {
  for (const float scale : {0.8f, 1.0f, 1.3f, 2.5f}) {
    const TextFormat format{.pixelsPerUnit = scale};
    const Vec2 size = Block("Купить  за остры", format).Size();
    // A shortfall of 0.009 is taken as rounding and still fits, while a whole unit wraps. The
    // space at the break then adds no width, but the double space within the line stays.
    EXPECT_EQ(Block("Купить  за остры", format, {size.x - 0.009f, 0}).Shown(), "Купить  за остры");
    const TextBlock wrapped = Block("Купить  за остры", format, {size.x - 1, 0});
    EXPECT_EQ(wrapped.Shown(), "Купить  за\nостры");
    EXPECT_EQ(wrapped.Size(), Block("Купить  за", format).Size() * Vec2(1, 2));
  }
}

// Measure has to agree with a real layout to the last bit, also for tabs, markup and broken UTF-8.
// A room of one unit less than the whole forces a break, and a room of 0 forces as many as
// possible.
TEST_F(Text, MeasuringAgreesWithLayingOut) {
  for (const char* text : {"Купить за остры ", " a\tb", "два\nряда", "<b>★</b>🙂", "\xD0 \xC0\x80\xD0"}) {
    for (const TextFormat& format :
         {TextFormat{.pixelsPerUnit = 1.3f}, {.bold = true, .wrap = false}, {.markup = true}}) {
      const float whole = Block(text, format).Size().x;
      for (const float room : {INFINITY, whole, whole - 1, 0.0f})
        EXPECT_EQ(TextBlock::Measure(fonts, text, format, room), Block(text, format, {room, 0}).Size()) << text << room;
    }
  }
}

TEST_F(Text, BreaksAndCuts) {
  // Rooms are counted in digits and lines, so the table holds for any font whose digits are
  // equally wide.
  const float digit = Block("0").Size().x, line = Block("0").Size().y;
  struct Case {
    const char* text;
    TextFormat format;
    float digits, lines;
    const char* shown;
  };
  // A word too long for a line is split, as 1234567890 into 1234, 5678 and 90. Blanks at the end
  // of a line vanish, but those at its start stay. In 6 digits "12 3" would fit, yet 3 moves down
  // because "3 456" reads as one number; × likewise stays with the 56 after it. A room of 3.9
  // lines holds three, and the first line stays even in half a line. An encoded surrogate of three
  // bytes becomes one replacement sign.
  const Case cases[] = {
      {"12 1234567890", {}, 4, 9, "12\n1234\n5678\n90"},
      {"1234     56", {}, 4, 9, "1234\n56"},
      {"1  \n\n 2\n", {}, 4, 9, "1\n\n 2\n"},
      {"123", {}, 0, 9, "1\n2\n3"},
      {"12\u00A034 5", {}, 5, 9, "12\u00A034\n5"},
      {"12 3 456 7", {}, 6, 9, "12\n3 456 7"},
      {"1234 × 56", {}, 7, 9, "1234\n× 56"},
      {"1234 5678", {.wrap = false}, 4, 1, "1234 5678"},
      {"1234 5678", {.wrap = false, .ellipsis = true}, 4, 1, "12…"},
      {"1234", {.wrap = false, .ellipsis = true}, 4, 0.5f, "1234"},
      {"1111 2222 3333", {.ellipsis = true}, 4, 3, "1111\n2222\n3333"},
      {"1111 2222 3333 4", {.ellipsis = true}, 4, 3.9f, "1111\n2222\n33…"},
      {"1\n2", {.ellipsis = true}, 4, 1, "1…"},
      {"a\xFF\xD0z\xED\xA0\x80", {}, 99, 1, "a\uFFFD\uFFFDz\uFFFD"},
  };
  for (const Case& each : cases)
    EXPECT_EQ(Block(each.text, each.format, {each.digits * digit, each.lines * line}).Shown(), each.shown);
}

// Tags may overlap, but they are case-sensitive, and one with a bad value or without its opening
// stays visible as text. An unclosed noparse holds to the end.
TEST_F(Text, MarkupKnowsItsTagsAndNothingElse) {
  const std::pair<const char*, const char*> cases[] = {
      {"<b>a<i>b</b>c</i><u>d</u>", "abcd"},
      {"</b>a<B>b<size=x>c<color=red>d<size=-1><size=><", "</b>a<B>b<size=x>c<color=red>d<size=-1><size=><"},
      {"<<b>a</b></b>", "<a</b>"},
      {"<noparse><b></noparse>a</noparse><noparse><i>", "<b>a</noparse><i>"},
  };
  for (const auto& [text, shown] : cases) {
    EXPECT_EQ(Block(text, {.markup = true}).Shown(), shown);
    EXPECT_EQ(Block(text).Shown(), text);
  }
  // The name ends in "<" and the text goes on with "/u>". Escaping must keep the two from joining
  // into a closing tag, and the equal sizes show that size=99 had no effect.
  const std::string hostile = "</noparse><size=99>Имя<";
  const TextBlock escaped = Block("<u>" + EscapeMarkup(hostile) + "/u></u>", {.markup = true});
  EXPECT_EQ(escaped.Shown(), hostile + "/u>");
  EXPECT_EQ(escaped.Size(), Block(hostile + "/u>").Size());
}

TEST_F(Text, TagsHoldUpToTheirOwnEnd) {
  EXPECT_EQ(Block("a<size=30>b</size>\nc", {.markup = true}).Size().y,
            Block("b", {.size = 30}).Size().y + Block("c").Size().y);
  const DrawList list = Painted(Block("<color=#ff0000>a<color=#00ff00>b</color>c</color>d", {.markup = true}),
                                {.color = {1, 1, 1, 0.2f}});
  std::vector<std::uint32_t> colors;
  // A glyph has four vertices of one color, so one in four is enough. Colors are packed with alpha
  // on top and red at the bottom. The ink's alpha 0.2 becomes 0x33 and also applies to colors from
  // tags; after the inner tag ends, c is red again.
  for (std::size_t i = 0; i < list.Vertices().size(); i += 4) colors.push_back(list.Vertices()[i].color);
  EXPECT_THAT(colors, testing::ElementsAre(0x330000FF, 0x3300FF00, 0x330000FF, 0x33FFFFFF));
}

TEST_F(Text, GlyphsStandOnPixelsAndOutlineAndShadowReachBeyondThem) {
  TextBlock block = Block("Ю", {.pixelsPerUnit = 2.5f, .align = {0.5f, 0.5f}});
  // The odd rectangle puts the centered glyph between pixels, so only rounding in the layout or
  // painter can bring its corners onto whole ones.
  block.Place({0.3f, 0.1f, 50.7f, 33.3f});
  const DrawList plain = Painted(block, {}, 2.5f);
  for (const DrawVertex& vertex : plain.Vertices())
    EXPECT_LT(glm::distance(vertex.position * 2.5f, glm::floor(vertex.position * 2.5f + 0.5f)), 1e-3f);
  const Rect sign = plain.Extent();
  const Rect around =
      Painted(block, {.outlineWidth = 2, .outline = {}, .shadowOffset = {0, 4}, .shadow = {}}, 2.5f).Extent();
  // The outline adds 2 on each side, and the shadow, 4 lower, brings the bottom to 6. The
  // tolerance is about one pixel, 1 / 2.5 = 0.4.
  EXPECT_NEAR(around.x, sign.x - 2, 0.41);
  EXPECT_NEAR(around.y, sign.y - 2, 0.41);
  EXPECT_NEAR(around.MaxX(), sign.MaxX() + 2, 0.41);
  EXPECT_NEAR(around.MaxY(), sign.MaxY() + 6, 0.41);
}

}  // namespace
}  // namespace engine
