#include <gmock/gmock.h>

#include "protocol/wire_packet.h"
#include "protocol/wire_reader.h"
#include "protocol/wire_writer.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "support/await.h"

namespace orvessa {
namespace {

using support::Thrown;

TEST(Wire, FieldsAreLittleEndianAndComeBackAsTheyWereWritten) {
  const std::string halfPair = FromUtf16(std::u16string(1, 0xD800));
  const Bytes packet =
      WireWriter().C(0x1FF).H(0x12345).D(-2).Q(0xFFFFFFFF).F(1.5).F32(-2).S("я😀").SS("ab").S(halfPair).Bytes();
  EXPECT_EQ(Hex(packet),
            "ff4523feffffffffffffff00000000000000000000f83f000000c0"
            "4f043dd800de000002006100620000d80000");

  WireReader reader(packet);
  EXPECT_EQ(reader.C(), 255);
  EXPECT_EQ(reader.H(), 0x2345);
  EXPECT_EQ(reader.D(), -2);
  EXPECT_EQ(reader.Q(), 0xFFFFFFFF);
  EXPECT_EQ(reader.F(), 1.5);
  EXPECT_EQ(reader.F32(), -2);
  EXPECT_EQ(reader.S(3), "я😀");
  EXPECT_EQ(reader.SS(2), "ab");
  EXPECT_EQ(reader.S(1), halfPair);
  EXPECT_THAT(reader.B(0), testing::IsEmpty());
  reader.End();
  EXPECT_EQ(reader.Reset(packet).C(), 255);
}

TEST(Wire, ReaderNamesTheBoundThatIsBroken) {
  const struct {
    Bytes packet;
    void (*read)(WireReader&);
    const char* error;
  } cases[] = {
      {{1, 2, 3}, [](WireReader& r) { r.D(); }, "Truncated packet"},
      {{1}, [](WireReader& r) { r.B(-1); }, "Truncated packet"},
      {{1}, [](WireReader& r) { r.Skip(INT32_MAX); }, "Truncated packet"},
      {{'a', 0, 'b', 0}, [](WireReader& r) { r.S(16); }, "Truncated packet"},
      {{'a', 0, 'b', 0, 0, 0}, [](WireReader& r) { r.S(1); }, "Wire string exceeds limit"},
      {{0, 0}, [](WireReader& r) { r.S(-1); }, "Wire string exceeds limit"},
      {{11, 0}, [](WireReader& r) { r.SS(10); }, "Sized string exceeds limit"},
      {{2, 0, 'a', 0, 'b'}, [](WireReader& r) { r.SS(10); }, "Truncated packet"},
      {{8, 0, 0, 0}, [](WireReader& r) { r.Count(7); }, "Wire count exceeds limit"},
      {{255, 255, 255, 255}, [](WireReader& r) { r.Count(7); }, "Wire count exceeds limit"},
      {{7, 0, 0, 0, 0}, [](WireReader& r) { r.Count(7), r.End(); }, "Unexpected trailing bytes"},
  };
  for (const auto& c : cases) {
    WireReader reader(c.packet);
    EXPECT_EQ(Thrown([&] { c.read(reader); }), std::string("DataError: ") + c.error) << Hex(c.packet);
  }
}

TEST(Wire, WriterRefusesTextsThatWouldNotComeBack) {
  WireWriter writer;
  EXPECT_EQ(Thrown([&] { writer.S(std::string(1025, 'a')); }), "ArgumentError: Invalid wire string");
  EXPECT_EQ(Thrown([&] { writer.S(std::string("a\0b", 3)); }), "ArgumentError: Invalid wire string");
  EXPECT_EQ(writer.S(std::string(1024, 'a')).Length(), 2050);
}

TEST(Wire, QuestionsAboutShortPacketsHaveAnswers) {
  constexpr Byte Plain[] = {0xFE, 0x2F};
  constexpr std::uint16_t Extended[] = {0x1234, 0xFFFF};
  EXPECT_TRUE(WirePacket::Handles(Bytes{0x2F}, Plain, Extended));
  EXPECT_TRUE(WirePacket::Handles(Bytes{0xFE, 0x34, 0x12}, Plain, Extended));
  EXPECT_FALSE(WirePacket::Handles(Bytes{0xFE, 0x34, 0x12}, Plain));
  EXPECT_FALSE(WirePacket::Handles(Bytes{0xFE, 0x34}, Plain, Extended));
  EXPECT_FALSE(WirePacket::Handles({}, Plain, Extended));

  const Bytes packet{9, 1, 2, 0, 0};
  EXPECT_EQ(WirePacket::Int32At(packet, 1), 0x0201);
  EXPECT_EQ(WirePacket::Int32At(packet, 2), 0);
  EXPECT_EQ(WirePacket::Int32At(packet, -1), 0);
}

}  // namespace
}  // namespace orvessa
