/*
 * Checks the voice connection's data without a network: frames are encoded and decoded against
 * fixed bytes, the binding is read from a page, and the leveller gets blocks of known loudness.
 * One ticket, shared by these tests, signs the frames and appears in the page. Decoding also takes
 * the last sequence number by reference and moves it only when a frame is accepted, so the order
 * of calls within a test matters.
 */
#include <gmock/gmock.h>

#include <numeric>

#include "audio/voice/voice_leveller.h"
#include "audio/voice/voice_protocol.h"
#include "runtime/text.h"
#include "support/audio/voice_frames.h"
#include "support/await.h"

namespace orvessa {
namespace {

using namespace testing;
using support::FromHex;
using Type = VoiceProtocol::Type;

// The ticket is filled with 0, 1, 2 and so on, so its text form ends in 1F, which the binding test
// relies on for its damages.
const VoiceBinding Binding = [] {
  VoiceBinding binding{.playerId = 7};
  std::iota(binding.ticket.begin(), binding.ticket.end(), 0);
  return binding;
}();
const Bytes Control = FromHex(
    "4f565643 02 03 00 00 2d00 0900000000000000 01 00 0b 50 46"
    "eb0dcc1fa54855d8adf34137fbebd25df6a6ede4bbbd6f533436f94b02b0bc38");

Bytes Signed(int type, const Bytes& body) { return support::VoiceFrame(type, 1, body, Binding.ticket); }

TEST(VoiceFrames, AreWrittenAndReadByteForByte) {
  EXPECT_EQ(Hex(VoiceProtocol::Encode(Binding, Type::Hello, 5, Bytes{1, 1, 1, 100, 70})),
            support::Wire("4f565643 02 01 01 00 3100 07000000 0500000000000000 0101016446"
                          "db1556bb4dbce602003a9482a7c6eb484ef607bc2ac02535eef91d4f747da1c9"));
  // The frame carries the sequence 9, which is accepted after 8 and becomes the last one. The same
  // bytes are then refused, because a sequence has to be higher than the last.
  std::int64_t last = 8;
  EXPECT_EQ(std::get<VoiceControl>(VoiceProtocol::TryDecode(Control, Binding.ticket, last).value()),
            VoiceControl(true, false, 11, 80, 700));
  EXPECT_EQ(last, 9);
  EXPECT_FALSE(VoiceProtocol::TryDecode(Control, Binding.ticket, last));

  // Encode refuses wrong bodies before anything is sent: audio must have 1 to 512 bytes, a Hello
  // of four is one short, and a sequence of 0 is not allowed.
  const std::tuple<Type, std::int64_t, Bytes> refused[] = {{Type::TalkState, 1, {2}},    {Type::Audio, 1, {}},
                                                           {Type::Audio, 1, Bytes(513)}, {Type::Hello, 1, Bytes(4)},
                                                           {Type::Control, 1, Bytes(5)}, {Type::Audio, 0, {1}}};
  for (const auto& [type, sequence, payload] : refused)
    EXPECT_EQ(support::Thrown([&] { VoiceProtocol::Encode(Binding, type, sequence, payload); }),
              "ArgumentError: Invalid voice frame");
}

TEST(VoiceFrames, AnyChangeDropsAFrame) {
  // It starts at 0 so that the sequence 9 is no reason for a refusal; otherwise the loop would
  // prove nothing.
  std::int64_t last = 0;
  for (std::size_t bit = 0; bit < 8 * Control.size(); ++bit) {
    Bytes changed = Control;
    // The remainder is taken before the shift: bit 13 is in byte 1 with the mask 1 << 5, or 32.
    changed[bit / 8] ^= 1 << bit % 8;
    EXPECT_FALSE(VoiceProtocol::TryDecode(changed, Binding.ticket, last)) << bit;
    EXPECT_FALSE(VoiceProtocol::TryDecode(ByteSpan(Control).first(bit / 8), Binding.ticket, last));
  }
  EXPECT_FALSE(VoiceProtocol::TryDecode(Control, Hash256{}, last));
  // These have a valid signature, but are out of range.
  for (const char* body : {"0101016446 00", "0101006446", "0101106446", "0101016546", "0101016409", "0201016446"})
    EXPECT_FALSE(VoiceProtocol::TryDecode(Signed(3, FromHex(body)), Binding.ticket, last)) << body;
  // An audio body has four bytes of id and then sound. The first of these has no sound, the second
  // the id 0, and the third 513 bytes of sound, one too many.
  for (const Bytes& body : {FromHex("01000000"), FromHex("00000000 aa"), Bytes(517, 1)})
    EXPECT_FALSE(VoiceProtocol::TryDecode(Signed(2, body), Binding.ticket, last));
  // A refused frame must leave this as it was, or it would shut out good frames with a lower
  // sequence.
  EXPECT_EQ(last, 0);
  const auto largest = VoiceProtocol::TryDecode(Signed(2, Bytes(516, 1)), Binding.ticket, last);
  // Four bytes of 1 make the id 0x01010101, and 516 - 4 leaves the largest sound, 512.
  EXPECT_THAT(std::get<VoiceMedia>(largest.value()), FieldsAre(0x01010101, SizeIs(512)));
}

TEST(VoiceFrames, OnlyASoundCommentForThisPlayerIsABinding) {
  const std::string page = "19 00000000 '<p><!--QUORREL_VOICE_V3|7|" + ToUpper(Hex(Binding.ticket)) + "| +3|0|1|0-->'";
  const VoiceBinding read = VoiceBinding::TryRead(FromHex(page), 7).value();
  EXPECT_THAT(read, FieldsAre(7, Binding.ticket, true, false));
  // Each pair spoils one spot of a page that can be read. The player's number takes no plus sign,
  // though the field after the ticket takes spaces and a plus; that field may not be 256. The last
  // pair has one space more than the longest form, which is accepted below.
  const std::pair<std::string, std::string> damages[] = {{"19 00000000", "19 01000000"},
                                                         {"|7|", "|8|"},
                                                         {"|7|", "|+7|"},
                                                         {"1F|", "1|"},
                                                         {"1F|", "1G|"},
                                                         {" +3", "256"},
                                                         {"|0|", "|2|"},
                                                         {"|0|", "|"},
                                                         {"-->", "|-->"},
                                                         {"-->", ""},
                                                         {" +3", std::string(56, ' ') + "3"}};
  for (const auto& [what, with] : damages)
    EXPECT_FALSE(VoiceBinding::TryRead(FromHex(Replace(page, what, with)), 7)) << with;
  EXPECT_TRUE(VoiceBinding::TryRead(FromHex(Replace(page, " +3", std::string(55, ' ') + "3")), 7));
}

TEST(VoiceLevels, FallQuicklyRiseSlowlyAndLeavePausesQuiet) {
  VoiceLeveller leveller;
  // The leveller remembers its gain, so the order counts. The loud block pulls it from 6 to 3.25
  // at once. The pause gets only 1.5, but the next block goes on from about 3.25 and rises merely
  // to 3.47.
  const std::pair<float, float> steps[] = {{0.01f, 6}, {0.5f, 3.25f}, {0.001f, 1.5f}, {0.01f, 3.47f}};
  // All 160 samples are equal, so the block's loudness is that value: 0.01 gives 327 of 32768.
  for (const auto& [rms, gain] : steps)
    EXPECT_NEAR(leveller.Next(std::vector(160, std::int16_t(rms * 32768))), gain, 0.001);
  // The limiter keeps the sign and already bends a value of 0.9 slightly; even 2 comes out no
  // higher than 1.
  EXPECT_NEAR(VoiceLeveller::Limit(-0.9f), -0.892, 0.001);
  EXPECT_LE(VoiceLeveller::Limit(2), 1);
}

}  // namespace
}  // namespace orvessa
