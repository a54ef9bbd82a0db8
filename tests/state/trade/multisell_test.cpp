/*
 * Checks how MultiSellStore joins an exchange list from numbered pages, which must come in order,
 * and turns a choice into a request. MultiSellAmounts checks the arithmetic of amounts and merges
 * equal lines. A malformed page is refused, while a well-formed one with content the store cannot
 * show throws UnsupportedPacketError and leaves no entries.
 */
#include "state/multisell/multisell_store.h"
#include "state/packet_checks.h"
#include "state/social/refusal.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

const std::string Attributes(60, '0');

std::string Header(std::string page, std::string last, std::string count) {
  return "d0 00 2c010000 00" + page + last + "02000000" + count + "0000 20000000";
}
// An entry that sells two potions for 5 shells.
std::string Entry(std::string id, std::string chance = "40420f00", std::string attributes = Attributes) {
  return id + "01 0000" + attributes + "00 0100 0100" + "03060000 0000000000000000 0500 0200000000000000 0000" +
         chance + Attributes + "00" + "2f230000 0500 0500000000000000 0000" + Attributes + "00";
}
const std::string First = Header("01000000", "00000000", "02000000") + Entry("01000000") + Entry("02000000");
const std::string Last = Header("02000000", "01000000", "01000000") + Entry("03000000");

ExchangeEntry Costing(std::int32_t itemId, std::int64_t count, bool stackable = true) {
  return {.id = 1, .stackable = stackable, .products = {{.itemId = 5, .count = 1}}, .ingredients = {{itemId, count}}};
}

struct MultiSell : testing::Test {
  MultiSellStore store;
};

TEST_F(MultiSell, JoinsItsPagesAndOrdersByTheseBytes) {
  ASSERT_TRUE(store.Apply(FromHex(First)));
  // Half a list cannot be ordered from, since its last page is still to come.
  EXPECT_THROW(store.Choose(1, 1), InvalidOperationError);
  ASSERT_TRUE(store.Apply(FromHex(Last)));
  EXPECT_TRUE(store.Complete() && store.Entries()->size() == 3);
  EXPECT_EQ(store.Entries()->back()->products, (ExchangeLines{{.itemId = 1539, .count = 2, .type = 5}}));
  EXPECT_EQ(Hex(store.Choose(3, 4)), Wire("b0 2c010000 03000000 0400000000000000 0000") + Attributes);
  EXPECT_THROW(store.Choose(4, 1), ArgumentError);
  EXPECT_EQ(RefusalOf(store, Last), "Multisell page sequence mismatch");
}

// As a malformed packet, such a list would drop the connection, and the player could never look at it.
TEST_F(MultiSell, AListThatItCannotShowIsNoFaultOfTheServerNorAreItsFurtherPages) {
  const std::string one = Header("01000000", "00000000", "01000000");
  std::string attributes = Attributes;
  // One non-zero digit among the attributes is enough to make the entry unsupported.
  attributes[3] = '1';
  // Last has to go at the end: as page 2 of a list given up at page 1, it too is unsupported, not
  // out of sequence.
  for (const std::string& page :
       {one + Entry("01000000", "3f420f00"), one + Entry("01000000", "40420f00", attributes), Last})
    EXPECT_THROW(store.Apply(FromHex(page)), UnsupportedPacketError);
  EXPECT_TRUE(store.Entries()->empty() && store.Revision() == 0);
}

TEST(MultiSellAmounts, NeverWrap) {
  using A = MultiSellAmounts;
  // Reputation has to stay within 2147483647: 2147483 times 1000 gives 2147483000 and passes,
  // 2147484 gives 2147484000 and does not. Four times 2^62 is 2^64, which would wrap to 0 in 64
  // bits.
  const struct {
    ExchangeEntry entry;
    std::int64_t amount;
    const char* refusal;
  } cases[] = {
      {Costing(9, 1), 0, "Количество обменов: от 1 до 2 147 483 647"},
      {Costing(9, 1, false), 1, ""},
      {Costing(9, 1, false), 2, "Это предложение доступно по одному обмену"},
      {Costing(A::ClanReputation, 1000), 2'147'483, ""},
      {Costing(A::ClanReputation, 1000), 2'147'484, "Суммарное количество ресурса превышает допустимый предел"},
      {Costing(9, std::int64_t{1} << 62), 4, "Суммарное количество предметов слишком велико. Уменьши число обменов."}};
  for (const auto& one : cases) {
    std::string refusal;
    try {
      A::Validate(&one.entry, one.amount);
    } catch (const ArgumentError& error) {
      refusal = error.Message();
    }
    EXPECT_EQ(refusal, one.refusal);
  }
  const ExchangeLines lines{
      {.itemId = 7, .count = 10}, {.itemId = 7, .count = 1, .enchant = 3}, {.itemId = 7, .count = 15}};
  // 10 and 15 become 25 in the place of the first row; the enchanted piece stays apart.
  EXPECT_EQ(A::Combine(lines), (ExchangeLines{{.itemId = 7, .count = 25}, {.itemId = 7, .count = 1, .enchant = 3}}));
}

TEST_F(MultiSell, RefusesWhatCannotBeAndSurvivesDamage) {
  EXPECT_EQ(RefusalOf(store, Header("00000000", "00000000", "00000000")), "Invalid multisell page");
  // Entries count from 1 on the first page, so a first entry numbered 2 is refused.
  EXPECT_EQ(RefusalOf(store, Header("01000000", "00000000", "01000000") + Entry("02000000")),
            "Invalid multisell entry");
  ExpectSurvivesDamage(store, {FromHex(First), FromHex(Last)});
}

}  // namespace
}  // namespace orvessa
