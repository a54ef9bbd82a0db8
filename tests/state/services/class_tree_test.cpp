/*
 * Checks how an offer to change class is read from a marked HTML comment in a server page, and the
 * text commands that answer it. TryRead gets a whole packet and Parse a bare page, so the rule
 * cases need no packet around them.
 */
#include <gtest/gtest.h>

#include "state/class_tree/class_tree.h"
#include "support/hex.h"

namespace orvessa {
namespace {

// The empty entries and the blank after a comma in the third field are tolerated, and text after
// the seventh field is ignored.
constexpr std::string_view Good = "10|40|11, 15,,|10:-1,11:10,15:10|2 000 остр|-|20|more";

std::string Page(std::string_view fields) { return Concat("<html><!--TAVRIN_JOB_TREE|", fields, "--></html>"); }

TEST(ClassTree, ReadsTheOfferFromItsComment) {
  std::optional<ClassTreeOffer> offer;
  EXPECT_TRUE(ClassTree::TryRead(support::FromHex("a6 00000000 '" + Page(Good) + "'"), offer));
  EXPECT_EQ(offer, (ClassTreeOffer{10, 40, 20, "2 000 остр", {11, 15}, {{10}, {11, 10}, {15, 10}}}));
  EXPECT_TRUE(offer->CanTransfer(15) && !offer->CanTransfer(10));
  EXPECT_EQ(offer->ParentOf(15), 10);
  // The offer still holds the first page here, so a packet of another kind must both return false
  // and empty it.
  EXPECT_FALSE(ClassTree::TryRead(support::FromHex("19 00000000 0000"), offer) || offer);
}

TEST(ClassTree, AnOfferThatBreaksARuleIsNone) {
  // One node for class 10 and MaximumNodes - 1 copies of 11:10 make exactly the limit. One node
  // more is refused below, while repeated ids are not an error.
  std::string many = "10:-1";
  for (int i = 1; i < ClassTree::MaximumNodes; ++i) many += ",11:10";
  EXPECT_TRUE(ClassTree::Parse(Page("200|1000||200:-1|||0")));
  EXPECT_TRUE(ClassTree::Parse(Page(Concat("10|40||", many, "|||20"))));
  // The first page has six fields where seven are needed; class 201 and level 1001 are one past
  // the accepted 200 and 1000.
  const std::string bad[] = {Page("10|40||10:-1||20"),
                             Page("201|40||201:-1|||20"),
                             Page("10|1001||10:-1|||20"),
                             Page("10|40| |10:-1|||20"),
                             Page("10|40||10: -1|||20"),
                             Page("10|40||:10|||20"),
                             Page("10|40||11:10|||20"),
                             Page("10|40|||||20"),
                             Page("10|+40||10:-1|||20"),
                             Page(Concat("10|40||", many, ",12:10|||20")),
                             "<!--TAVRIN_JOB_TREE|10|40||10:-1|||20",
                             "--><!--TAVRIN_JOB_TREE|"};
  for (const std::string& page : bad) EXPECT_FALSE(ClassTree::Parse(page)) << page;
}

TEST(ClassTreeRequests, AreTheseBytes) {
  EXPECT_EQ(Hex(ClassTree::Open()), support::Wire("23 'tavrin_job_tree open'"));
  // A number outside 0 to 200 is clamped to the nearer end, not refused.
  EXPECT_EQ(Hex(ClassTree::Take(250)), support::Wire("23 'tavrin_job_tree take 200'"));
  EXPECT_EQ(Hex(ClassTree::Take(-3)), support::Wire("23 'tavrin_job_tree take 0'"));
}

}  // namespace
}  // namespace orvessa
