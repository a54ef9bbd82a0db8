/*
 * Checks textures, render targets and the loading of pictures and materials by drawing small known
 * images and reading their pixels back. The expected values follow from the colours put in.
 * Results come either from a Canvas that draws into a RenderTexture, or from quads that are shown
 * and then shot by the fixture. Bitmaps start with their bottom row, whereas Canvas rectangles and
 * PixelAt count from the top left.
 */
#include "engine/device/device.h"
#include "engine/render/texture_section.h"
#include "runtime/numbers.h"
#include "runtime/resources.h"
#include "support/engine/drawing_fixture.h"
#include "support/temp_folder.h"

namespace engine {
namespace {

// 2 x 2: red at the top left, blue elsewhere.
Bitmap Marked() { return {2, 2, {0, 0, 255, 255, 0, 0, 255, 255, 255, 0, 0, 255, 0, 0, 255, 255}}; }

// Fills memory with 16-byte ASTC blocks of a single colour: eight fixed bytes, then four channels
// of 16 bits. Writing a channel's byte twice widens it exactly, so 0xFF becomes 0xFFFF. A length
// that is no multiple of 16 is rounded up to a whole block.
Bytes AstcBlocks(Pixel color, std::size_t bytes) {
  Bytes blocks;
  while (blocks.size() < bytes) {
    blocks.insert(blocks.end(), {0xFC, 0xFD, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF});
    for (const int channel : {color.r, color.g, color.b, color.a}) blocks.insert(blocks.end(), 2, channel);
  }
  return blocks;
}

class TextureTest : public DrawingFixture {
 protected:
  // Squeezes the whole texture into one pixel and reads that, so the result is right only if
  // drawing averages all the texels.
  static Pixel MeanOf(const Texture& texture) {
    const Owned<RenderTexture> one = RenderTexture::Create({.width = 1, .height = 1});
    Canvas(*one, Vec4(0)).Picture(texture, {0, 0, 1, 1});
    return PixelAt(BitmapOf(*one), 0, 0);
  }
};

TEST(BitmapTest, APngComesBackAndEveryCutOfItIsRefused) {
  const Bytes file = EncodePng(Marked());
  EXPECT_EQ(DecodePng(file).pixels, Marked().pixels);
  for (std::size_t length = 0; length < file.size(); ++length)
    EXPECT_THROW(DecodePng(ByteSpan(file).first(length)), DataError) << length;
  EXPECT_THROW(DecodePng(file, 1), NotSupportedError);
}

TEST_F(TextureTest, AMarkedCornerIsAtTheTopLeftFromEverySource) {
  const Sampling sharp{.filter = Filter::Point};
  Texture& raw = Hold(Texture::Create({.width = 2, .height = 2, .sampling = sharp}, Marked().pixels));
  RenderTexture& drawn = Hold(RenderTexture::Create({.width = 16, .height = 16}));
  Canvas(drawn, BlueLight).Picture(Texture::White(), {0, 0, 8, 8}, {0, 0, 1, 1}, RedLight);
  RenderTexture& copied = Hold(RenderTexture::Create({.width = 16, .height = 16, .samples = 4}));
  Canvas(copied, {}).Picture(raw, {0, 0, 16, 16});
  const Bytes png = EncodePng(Marked());
  Texture& topFirst = Hold(Texture::FromPng(png, "top first", {.topRowFirst = true, .sampling = sharp}));
  Texture* sources[]{&Hold(Texture::FromPng(png, "png", {.sampling = sharp})), &raw, &drawn, &copied, &topFirst};

  for (int i = 0; i < 5; ++i) {
    Material& material = Unlit(WhiteLight);
    material.values.Set(BaseMap, sources[i]);
    // This texture was made with its top row first, so the material has to turn it over: v becomes
    // 1 - v.
    if (sources[i] == &topFirst) material.values.Set(PropertyId("_BaseMap_ST"), Vec4(1, -1, 0, 1));
    // Quads 2 wide stand at x = -6, -3, 0, 3 and 6, so a point half a unit off a centre falls in
    // the middle of a quarter.
    Show(quad, material, {{i * 3 - 6, 0, 0}, {}, Vec3(2)});
  }
  KeepPicture("textures-with-a-red-top-left-corner", Shoot());
  for (int i = 0; i < 5; ++i) {
    const float x = i * 3 - 6;
    EXPECT_THAT((std::array{At(x - 0.5f, 0.5f), At(x + 0.5f, 0.5f), At(x - 0.5f, -0.5f)}),
                testing::ElementsAre(Red, Blue, Blue))
        << i;
  }
}

TEST_F(TextureTest, BlendingHappensInLinearLight) {
  // Half white over black is 0.5 in linear light, which sRGB encodes as 188, while a linear target
  // stores it as 128. Blending the encoded values would give 128 in the first two cases too.
  for (const auto& [linear, samples, grey] : {std::tuple{false, 1, 188}, {false, 4, 188}, {true, 1, 128}}) {
    RenderTexture& target =
        Hold(RenderTexture::Create({.width = 4, .height = 4, .linear = linear, .samples = samples}));
    Canvas(target, Vec4(0, 0, 0, 1)).Picture(Texture::White(), {0, 0, 4, 4}, {0, 0, 1, 1}, {1, 1, 1, 0.5f});
    EXPECT_THAT(PixelAt(BitmapOf(target), 1, 1), IsAbout({grey, grey, grey}, 1));
  }
}

TEST_F(TextureTest, ShrinkingAveragesEveryPixel) {
  // One white column in four, and those only in the upper half: no few samples can find an eighth.
  constexpr int Width = 300, Height = 40;
  Bytes pixels;
  for (int i = 0; i < Width * Height; ++i) {
    // The width is a multiple of 4, so i % 4 picks whole columns. Rows start at the bottom, so the
    // later half of i is the upper half.
    const Byte value = i % 4 == 0 && i >= Width * Height / 2 ? 255 : 0;
    pixels.insert(pixels.end(), {value, value, value, 255});
  }
  // One eighth of white is 0.125 in linear light, encoded as 99. Averaging the encoded values
  // would give about 32.
  EXPECT_THAT(MeanOf(Hold(Texture::Create({.width = Width, .height = Height}, pixels))), IsAbout({99, 99, 99}));

  Texture& packed =
      Hold(Texture::Create({.format = TextureFormat::Astc6x6, .width = 60, .height = 24}, AstcBlocks(Red, 40 * 16)));
  // The texture has 10 by 4 blocks, and this replaces 20 of the 40 after its creation. Half red
  // and half blue give 188 in both channels, provided that the average takes in the late upload.
  packed.Upload(AstcBlocks(Blue, 20 * 16), 0, 0, 2);
  EXPECT_THAT(MeanOf(packed), IsAbout({188, 0, 188}));
}

TEST_F(TextureTest, ALayerIsCopiedWithAllItsLevels) {
  Texture& array =
      Hold(Texture::Create({.format = TextureFormat::Astc5x5, .width = 12, .height = 7, .layers = 3, .levels = 2}));
  // Level 0 of 12 x 7 needs 3 by 2 blocks of 5 x 5, and level 1 of 6 x 3 needs 2 by 1. Only layer
  // 1 has colour and its levels differ, so a wrong layer shows black and a wrong level the other
  // colour.
  for (int layer = 0; layer < 3; ++layer) {
    array.Upload(AstcBlocks(layer == 1 ? Red : Black, 6 * 16), 0, layer);
    array.Upload(AstcBlocks(layer == 1 ? Green : Black, 2 * 16), 1, layer);
  }
  // The upper half shows level 1 of the array's own layer 1. The lower half shows the copy, with
  // level 0 on the left and level 1 on the right.
  Material& material =
      FromCode("property _Map texture\nproperty _Array textures", "v = Uv0",
               "color = v.y > 0.5 ? textureLod(_Array, vec3(v.xy, 1.0), 1.0) : textureLod(_Map, v.xy, step(0.5, v.x))");
  material.values.Set(PropertyId("_Map"), Hold(Texture::CopyLayer(array, 1)));
  material.values.Set(PropertyId("_Array"), array);
  Show(quad, material, {.scale = Vec3(4)});
  Shoot();
  EXPECT_THAT((std::array{At(-1, -1), At(1, -1), At(0, 1)}), testing::ElementsAre(Red, Green, Green));
}

TEST_F(TextureTest, ASectionIsCopiedInWholeBlocks) {
  Bytes blocks = AstcBlocks(Red, 12 * 16);  // 4 by 3 blocks, the last ones cut by the edges
  // Block 6 is column 2 of row 1 and covers x 12 to 17, y 6 to 11. Block 11 is the last corner,
  // where only 2 x 3 pixels remain.
  std::ranges::copy(AstcBlocks(Blue, 16), &blocks[6 * 16]);
  std::ranges::copy(AstcBlocks(Green, 16), &blocks[11 * 16]);
  const PictureInMemory picture{{.format = TextureFormat::Astc6x6, .width = 20, .height = 15}, blocks};
  Texture& page = Hold(Texture::Create(picture.options, blocks));
  for (const auto& [wanted, inCopy, width, height, color] :
       {std::tuple{Rect{13, 7, 4, 4}, Rect{1, 1, 4, 4}, 6, 6, Blue}, {{19, 13, 1, 2}, {1, 1, 1, 2}, 2, 3, Green}}) {
    // CopySection rewrites the rectangle it is given to count from the copy's corner, so the two
    // calls need one each. For {13, 7, 4, 4} the copy begins at the block corner (12, 6), which
    // leaves {1, 1, 4, 4}.
    Rect pixels = wanted, inMemory = wanted;
    for (const Texture* copy : {&Hold(CopySection(page, pixels)), &Hold(CopySection(picture, inMemory))}) {
      EXPECT_EQ(std::pair(copy->Width(), copy->Height()), std::pair(width, height));
      EXPECT_THAT(MeanOf(*copy), IsAbout(color));
    }
    EXPECT_THAT((std::array{pixels, inMemory}), testing::Each(inCopy));
  }
}

TEST_F(TextureTest, WhatTheSoftwareDriverUnpacksCountsInFull) {
  if (!engine.device.facts.gpu.starts_with("llvmpipe")) GTEST_SKIP() << "Only of this driver the answer is known";
  const double before = Counted("Textures");
  Hold(Texture::Create({.format = TextureFormat::Astc6x6, .width = 60, .height = 60}));
  // 10 by 10 blocks of 16 bytes, plus 4 bytes for each of the 3600 unpacked pixels: 1600 + 14400 =
  // 16000.
  EXPECT_EQ(Counted("Textures") - before, 100 * 16 + 60 * 60 * 4);
}

TEST_F(TextureTest, PixelsComeBackInTheirOwnFormat) {
  using enum TextureFormat;
  for (const TextureFormat format : {Rgba8, R8, RgbaHalf, RgHalf, RgbaFloat}) {
    Bytes given(PictureBytes(format, 3, 2));
    // The bytes run from 0x30 to 0x46, so no half or float gets the exponent of an infinity or a
    // NaN, whose bits might not survive the trip.
    for (std::size_t i = 0; i < given.size(); ++i) given[i] = 0x30 + i % 23;  // ordinary numbers in every format
    Texture& texture = Hold(Texture::Create({.format = format, .width = 3, .height = 2}, given));
    EXPECT_EQ(ReadPixels(texture), given) << static_cast<int>(format);
    Task<Bytes> later = ReadPixelsLater(texture);
    // The texture goes before the result is fetched, so a read that has begun must not depend on
    // it.
    Destroy(texture);
    EXPECT_EQ(Await(later), given) << static_cast<int>(format);
  }
}

TEST_F(TextureTest, WhatIsRefusedLeavesNothingBehind) {
  engine.device.facts.maxTextureSize = 1;
  engine.device.facts.textures.erase(TextureFormat::Astc4x4);
  engine.device.facts.targets.erase(TextureFormat::RgbaHalf);
  const int before = LiveObjectCount();
  EXPECT_THROW(Texture::Create({.width = 2, .height = 1}), NotSupportedError);
  // 24 bytes of a PNG reach just to the end of its width and height. The size must be refused
  // before the missing rest is noticed, which would be a DataError.
  EXPECT_THROW(Texture::FromPng(ByteSpan(EncodePng(Marked())).first(24), "", {}), NotSupportedError);
  EXPECT_THROW(Texture::Create({.format = TextureFormat::Astc4x4, .width = 1, .height = 1}), NotSupportedError);
  EXPECT_THROW(RenderTexture::Create({.width = 1, .height = 1, .format = TextureFormat::RgbaHalf}), NotSupportedError);
  EXPECT_THROW(Texture::Create({.width = 1, .height = 1}, Bytes(5)), ArgumentError);
  EXPECT_THROW(Texture::Create({.width = 1, .height = 1, .levels = 2}), ArgumentError);
  EXPECT_EQ(LiveObjectCount(), before);
  EXPECT_THROW(Texture::White().Upload(Bytes(4), 0, 0, 1), ArgumentError);
}

TEST_F(TextureTest, AnInnerCanvasGivesTheTargetBackAlsoAfterAnException) {
  RenderTexture& outer = Hold(RenderTexture::Create({.width = 8, .height = 8}));
  RenderTexture& inner = Hold(RenderTexture::Create({.width = 2, .height = 2}));
  const double bytes = Counted("Targets");
  inner.ReleaseContents();
  EXPECT_LT(Counted("Targets"), bytes);
  {
    Canvas canvas(outer, RedLight);
    // Draw throws while a temporary Canvas is drawing into inner, already cleared to green.
    // Unwinding destroys that Canvas, after which the outer one must reach its own target again
    // for the next call.
    EXPECT_THROW(Canvas(inner, GreenLight).Draw(quad, Unlit(BlueLight), Mat4(1), 7), ArgumentError);
    canvas.Picture(inner, {4, 0, 4, 8});
  }
  EXPECT_TRUE(inner.HasContents());
  EXPECT_EQ(Counted("Targets"), bytes);
  EXPECT_EQ(PixelAt(BitmapOf(outer), 1, 1), Red);
  EXPECT_EQ(PixelAt(BitmapOf(outer), 7, 1), Green);
}

TEST_F(TextureTest, PicturesAndMaterialsAreLoadedByPath) {
  const support::TempFolder folder;
  folder.Write("Art/mark.png", EncodePng(Marked()));
  // The @2 stays out of the path that callers give. The picture comes apart into pieces: piece 0
  // starts with the red corner, piece 1 with blue.
  folder.Write("Art/smoke@2.png", EncodePng(Marked()));
  folder.Write("Art/wall.png", EncodePng({1100, 1000, Bytes(1100 * 1000 * 4)}));  // more than one frame can upload
  folder.Write("Art/half.glsl", "vec4 Half(vec4 c) { return c * 0.5; }");
  folder.Write(
      "Art/plain.shader",
      "shader My/Name\n--- common\ninclude Art/half\n--- vertex\nvoid main() { gl_Position = Half(vec4(1.0)); }\n"
      "--- fragment\nvoid main() {}");
  folder.Write("Art/good.material",
               "shader Art/plain\n_Map Art/mark # note\n_Tint color ff0080\n_Size 2.5\nkeyword A\nqueue 7");
  folder.Write("Bad/bad.material", "shader Art/plain\n\n_Map Art/none");
  SetResourceFolder(folder.Path());
  Resources& resources = engine.resources;

  Texture* smoke = resources.Picture("Art/smoke");
  ASSERT_TRUE(smoke);
  EXPECT_EQ(PixelAt(BitmapOf(*smoke, 0), 0, 0), Red);
  EXPECT_EQ(PixelAt(BitmapOf(*smoke, 1), 0, 0), Blue);
  // The options are part of a picture's identity: the same path read as linear is another texture.
  EXPECT_NE(resources.Picture("Art/mark"), resources.Picture("Art/mark", {.linear = true}));
  EXPECT_FALSE(resources.Picture("Art/smo"));

  // A picture that was prepared in the background is the same. A caller who needs it meanwhile does not wait, and one
  // who has given up leaves nothing.
  constexpr PictureOptions Flat{.levels = false};
  const Ref<Texture> aside = Await(resources.PreparePicture("Art/smoke", Flat));
  ASSERT_TRUE(aside);
  EXPECT_EQ(resources.Picture("Art/smoke", Flat), aside.Get());
  EXPECT_EQ(PixelAt(BitmapOf(*aside, 0), 0, 0), Red);
  EXPECT_EQ(PixelAt(BitmapOf(*aside, 1), 0, 0), Blue);
  // Asks for the picture directly after its preparation began. Both ways must end in one texture,
  // not two.
  const Task<Ref<Texture>> late = resources.PreparePicture("Art/mark", Flat);
  const Texture* mark = resources.Picture("Art/mark", Flat);
  EXPECT_EQ(Await(late).Get(), mark);
  EXPECT_FALSE(Await(resources.PreparePicture("Art/smo", {})));
  Step();  // the first frame makes the screen's own texture
  const int objects = LiveObjectCount();
  const CancelSource gone;
  const Task<Ref<Texture>> unwanted = resources.PreparePicture("Art/wall", {}, gone.Token());
  // Cancels before anything waits for the task. The object count must then return to what it was,
  // however far the 4.4 million bytes had got.
  gone.Cancel();
  EXPECT_THROW(Await(unwanted), CancelledError);
  EXPECT_EQ(LiveObjectCount(), objects);

  const std::vector<Material*> found = resources.MaterialsIn("Art");
  ASSERT_THAT(found, testing::ElementsAre(resources.MaterialAt("Art/good")));
  Material& good = *found[0];
  EXPECT_EQ(good.Uses().name, "My/Name");
  EXPECT_TRUE(good.Uses().IsSupported());
  EXPECT_EQ(good.TextureOf(PropertyId("_Map")), resources.Picture("Art/mark"));
  // Blue 0x80 is 128 / 255 = 0.502 in sRGB, which is 0.216 in linear light.
  EXPECT_NEAR(good.Vector(PropertyId("_Tint")).z, 0.216f, 0.001f);
  EXPECT_EQ(std::tuple(good.Float(PropertyId("_Size")), good.Has("A"), good.Queue()), std::tuple(2.5f, true, 7));
  EXPECT_THAT([&] { resources.MaterialAt("Bad/bad"); },
              testing::ThrowsMessage<FormatError>(testing::HasSubstr("Bad/bad.material:3")));
}

}  // namespace
}  // namespace engine
