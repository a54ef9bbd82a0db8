/*
 * Checks the emblem editor from the choice of a picture to the server's answer, and below that the
 * cropping and encoding it relies on. The fixture gives the device a scripted image picker, so
 * opening the editor leads to a preview without a tap. Upload tests then let the sandbox answer,
 * or mute an opcode and play the server themselves. The plain tests at the end work on pixels and
 * need no rig.
 */
#include "community/emblems/emblem_editor.h"
#include "community/emblems/residence_emblem_encoder.h"
#include "engine/device/device.h"
#include "sandbox/packets/message_packets.h"
#include "state/emblems/pledge_emblem_decoder.h"
#include "support/client/window_rig.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

// Hands out one picture, or fails.
class OnePicture final : public engine::ImagePicker {
 public:
  explicit OnePicture(Bytes rgba, int side) : side(side) { WriteFileSafely(folder / "picture", rgba); }

  void Reset() override { state = Phase::Idle; }
  // Jumps straight to the phase set in next, so a pick is over by the time State is asked. A test
  // that wants a failure must set next before the editor opens.
  bool Pick(int) override {
    state = next;
    return true;
  }
  Phase State() override { return state; }
  int Width() override { return side; }
  int Height() override { return side; }
  std::string Path() override { return (folder / "picture").string(); }
  std::string Error() override { return "Нет доступа"; }

  Phase next = Phase::Done;

 private:
  const support::TempFolder folder;
  const int side;
  Phase state = Phase::Idle;
};

// Red above green, each of its pixels opaque.
Bytes TwoHalves(int side) {
  Bytes pixels;
  for (int i = 0; i < side * side; ++i) {
    // Rows are stored from the bottom up, so the later half of the buffer is the upper one. With a
    // side of 16, pixels 0 to 127 are green and 128 to 255 are red.
    const bool upper = i >= side * side / 2;
    pixels.insert(pixels.end(), {Byte(upper ? 255 : 0), Byte(upper ? 0 : 255), 0, 255});
  }
  return pixels;
}

// Sets the clan rank before a test begins and drops the packets this caused. The editor allows
// uploads at "clan 2" but not at "clan 1".
struct Emblems : testing::Test {
  explicit Emblems(const char* rank = "clan 2") {
    rig.Command(rank);
    rig.Sent();
  }
  EmblemEditor& Editor() { return rig.windows.Get<EmblemEditor>(); }
  void SeePreview() {
    rig.Until([&] { return rig.Sees("#emblem-preview"); });
    rig.Settle();
  }

  // Must stay declared before rig: members are built in order, and the prepare hook reads this
  // pointer to equip the device.
  std::shared_ptr<OnePicture> pictures = std::make_shared<OnePicture>(TwoHalves(16), 16);
  WindowRig rig{{.prepare = [this](Device& device) { device.imagePicker = pictures; }}};
};

TEST_F(Emblems, TheLeaderUploadsACrestAndRemovesItWithTwoPresses) {
  Editor().OpenPledgeCrest(PledgeCrestKind::Clan);
  SeePreview();
  rig.Tap("#emblem-upload");
  rig.Until([&] { return rig.Sees("Эмблема клана сохранена."); });
  ASSERT_THAT(rig.Sent("09"), SizeIs(1));
  rig.Tap("#emblem-done");
  Editor().OpenPledgeCrest(PledgeCrestKind::Clan);
  SeePreview();
  rig.Tap("#crest-delete");
  // The first press only asks. The second, a second later, sends the same opcode as an upload but
  // with a zero and no picture after it.
  EXPECT_THAT(rig.Sent("09"), IsEmpty());
  rig.Advance(1);  // time to read the question
  rig.Tap("#crest-delete");
  EXPECT_THAT(rig.Sent("09"), ElementsAre("0900000000"));
  EXPECT_TRUE(rig.Sees("Эмблема удалена."));
}

TEST_F(Emblems, SilenceAndRefusalsGiveTheEditorBack) {
  // A muted request is still recorded as sent but gets no answer from the sandbox, so each ending
  // below is the only one that can occur.
  rig.Mute("09");
  Editor().OpenPledgeCrest(PledgeCrestKind::Clan);
  SeePreview();
  const std::pair<std::function<void()>, const char*> endings[] = {
      {[&] { rig.Advance(10.1); }, "Сервер не подтвердил эмблему"},
      {[&] { rig.Receive(packets::SystemMessage({552})); }, "Клан распускается"},
      {[&] { rig.Receive(packets::SystemMessage({794})); }, "Нет права менять эмблему."}};
  for (const auto& [end, text] : endings) {
    rig.Tap("#emblem-upload");
    // The ending must come after the request has left. Reading Sent here also clears the record
    // for the next round.
    rig.Until([&] { return !rig.Sent("09").empty(); });
    end();
    // The button has to be enabled again, since the next round taps it once more.
    EXPECT_TRUE(rig.Sees(text) && rig.Enabled("#emblem-upload")) << text;
  }
}

TEST_F(Emblems, APreviewCutOffByAResetDoesNotStopTheNext) {
  // The element can be there before its picture is, so this looks for the texture itself.
  const auto previewed = [&] {
    const auto picture = rig.player.Get("#emblem-preview")->Inline(style::BackgroundImage);
    return picture && picture->texture;
  };
  Editor().OpenPledgeCrest(PledgeCrestKind::Clan);
  SeePreview();
  rig.Until(previewed);
  Editor().OpenPledgeCrest(PledgeCrestKind::Ally);
  // Comes before any frame has run, so the preview just begun for the alliance is cut off midway.
  // The next one must still get its texture.
  rig.windows.Reset();
  Editor().OpenPledgeCrest(PledgeCrestKind::Clan);
  SeePreview();
  rig.Until(previewed);
}

TEST_F(Emblems, TheLogoGoesInFiveAcknowledgedParts) {
  rig.Receive("a6 00000000 '<html>QuorrelPersonalHallEmblemV1</html>'");
  SeePreview();
  // Keeps the sandbox from acknowledging parts, which leaves the pace to the packets received
  // below.
  rig.Mute("d01100");
  rig.Tap("#emblem-upload");
  std::vector<std::string> sent;
  for (const char* part : {"00", "01", "02", "03", "04"}) {
    // Sent gives a packet away once, so the result is stored inside the condition; a second call
    // would find nothing.
    rig.Until([&] { return !(sent = rig.Sent("d01100")).empty(); });
    EXPECT_THAT(sent, ElementsAre(StartsWith(Concat("d01100", part, "000000"))));
    // An acknowledgement with the wrong number, 9, must not release the next part. The one that
    // carries the current number does.
    rig.Receive("fe 3401 09000000");
    EXPECT_THAT(rig.Sent("d01100"), IsEmpty());
    rig.Receive(Concat("fe 3401 ", part, "000000"));
  }
  EXPECT_TRUE(rig.Sees("Логотип сохранён."));
}

TEST_F(Emblems, APictureThatCannotBeReadIsSaid) {
  pictures->next = engine::ImagePicker::Phase::Failed;
  Editor().OpenPledgeCrest(PledgeCrestKind::Ally);
  rig.Settle();
  EXPECT_TRUE(rig.Sees("Не удалось открыть изображение: Нет доступа"));
  EXPECT_TRUE(rig.Enabled("#emblem-pick"));
}

struct EmblemsOfAMember : Emblems {
  EmblemsOfAMember() : Emblems("clan 1") {}
};
TEST_F(EmblemsOfAMember, WithoutTheRightNothingIsSent) {
  Editor().OpenPledgeCrest(PledgeCrestKind::Clan);
  SeePreview();
  EXPECT_TRUE(rig.Sees("Нет права менять эмблему клана.") && !rig.Enabled("#emblem-upload"));
  // The rank rises while the editor is open, and the editor has to follow without being opened
  // again.
  rig.Command("clan 2");
  EXPECT_TRUE(!rig.Sees("Нет права менять эмблему клана.") && rig.Enabled("#emblem-upload"));
}

// ---- The picture under the frame

std::string PixelAt(const Bytes& topFirst, int width, int x, int y) {
  // Four bytes per pixel, rows from the top. In a picture 256 wide, x = 0 and y = 255 start at
  // byte (255 * 256 + 0) * 4 = 261120.
  return Hex(ByteSpan(topFirst).subspan(std::size_t(y * width + x) * 4, 4));
}

TEST(EmblemSource, ARenderIsThePictureTurnedAndGrounded) {
  const EmblemSource source(TwoHalves(256), 256, 256);
  const EmblemFrame frame = EmblemFrame::Residence();
  const auto render = [&](const EmblemCrop& crop, EmblemBackground ground) {
    const Bytes pixels = source.Render(crop, ground, frame);
    // Samples the top left, top right and bottom left corners. Together they tell a quarter turn
    // from an upright picture.
    return std::array{PixelAt(pixels, 256, 0, 0), PixelAt(pixels, 256, 255, 0), PixelAt(pixels, 256, 0, 255)};
  };
  EXPECT_THAT(render(source.Fit(0, frame), EmblemBackground::Transparent),
              ElementsAre("ff0000ff", "ff0000ff", "00ff00ff"));
  // A quarter clockwise: what was above is now at the right.
  EXPECT_THAT(render(source.Fit(1, frame), EmblemBackground::Transparent),
              ElementsAre("00ff00ff", "ff0000ff", "00ff00ff"));
  // Scale is the number of source pixels per frame pixel. At 1.5 the frame spans 384 pixels of a
  // 256 pixel picture, so its corners fall outside and show the ground.
  const EmblemCrop wide{.center = {128, 128}, .scale = 1.5f};
  EXPECT_THAT(render(wide, EmblemBackground::Transparent), ElementsAre("00000000", "00000000", "00000000"));
  EXPECT_THAT(render(wide, EmblemBackground::Dark), ElementsAre("12141aff", "12141aff", "12141aff"));
}

TEST(EmblemSource, ItsLimits) {
  const EmblemSource wide(Bytes(1024 * 256 * 4, 255), 1024, 256);
  // For 1024 by 256 in a frame of 256, filling needs 256 / 256 = 1 and fitting the whole width
  // needs 1024 / 256 = 4.
  EXPECT_EQ(std::tuple(wide.FillScale(), wide.FitScale(), wide.MinimumScale(), wide.MaximumScale()),
            std::tuple(1, 4, 0.125f, 6));
  // Each value is brought into range on its own: the centre to the picture's edge, the scale to
  // the maximum of 6, and five quarter turns to 5 - 4 = 1.
  const EmblemCrop far = wide.Clamp({.center = {-5, 300}, .scale = 100, .turns = 5});
  EXPECT_EQ(far, (EmblemCrop{.center = {0, 256}, .scale = 6, .turns = 1}));
  Bytes clear(16 * 4, 255);
  EXPECT_FALSE(EmblemSource(clear, 4, 4).hasTransparency);
  // Byte 3 is the alpha of the first pixel. One pixel at 249 is enough to count as transparency.
  clear[3] = 249;
  EXPECT_TRUE(EmblemSource(clear, 4, 4).hasTransparency);
  // 4 by 5 pixels would need 80 bytes, but the buffer has 64.
  EXPECT_THROW(EmblemSource(clear, 4, 5), ArgumentError);
}

TEST(ResidenceEmblemEncoder, TheFileDecodesToThePicture) {
  const EmblemSource source(TwoHalves(256), 256, 256);
  const EmblemFrame frame = EmblemFrame::Residence();
  const Bytes file = ResidenceEmblemEncoder::Encode(source.Render(source.Fit(0, frame), EmblemBackground::Edge, frame));
  // 128 bytes of header and one byte for each of the 256 * 256 pixels: 128 + 65536 = 65664.
  EXPECT_EQ(file.size(), 65664u);
  EXPECT_EQ(PledgeEmblemDecoder::Decode(file).pixels, source.pixels);
  // 262144 is 256 * 256 * 4, a full picture with an alpha of 8 throughout. That is faint enough to
  // be encoded as zeros after the header. One byte fewer is rejected.
  const Bytes nothing = ResidenceEmblemEncoder::Encode(Bytes(262144, 8));
  EXPECT_TRUE(std::all_of(nothing.begin() + 128, nothing.end(), [](Byte byte) { return byte == 0; }));
  EXPECT_THROW(ResidenceEmblemEncoder::Encode(Bytes(262143)), ArgumentError);
}

}  // namespace
}  // namespace orvessa
