/*
 * Checks the relation requests byte by byte, then the stores for blocked names, contacts and
 * duels, and the decoding of a friend's message. Each store test builds its own store and applies
 * server packets in order, since a confirmation or a duel opponent adds to what came before. Names
 * are matched without regard to case, while the order of the list depends on the store: sorted for
 * blocked names, as received for contacts.
 */
#include "refusal.h"
#include "state/duel/duel_store.h"
#include "state/friends/name_lists.h"
#include "state/friends/relation_requests.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using testing::ElementsAre;

// After the name come id 9, then 10, 40, 50 and 100 (0a, 28, 32, 64), then 1, 2, 3 and 5.
const std::string Opponent =
    "fe 5100 'Эйра' 09000000 0a000000 28000000 32000000 64000000 01000000 02000000 03000000 05000000";

TEST(RelationRequests, AreTheseBytes) {
  using R = RelationRequests;
  // The name to block and the message are trimmed at both ends, but the line break inside the
  // message stays. The message goes before the name, the reverse of the argument order.
  const std::pair<Bytes, const char*> cases[] = {{R::RequestBlock(R::Block, " Эйра "), "a9 00000000 'Эйра'"},
                                                 {R::RequestBlock(R::BlockList), "a9 02000000"},
                                                 {R::FriendSay("Эйра", " Привет\nтебе "), "6b 'Привет\nтебе' 'Эйра'"},
                                                 {R::AddContact("Эйра"), "d0 8200 'Эйра'"},
                                                 {R::DeleteContact("Эйра"), "d0 8300 'Эйра'"},
                                                 {R::ShowContacts(), "d0 8400"},
                                                 {R::DuelStart("Эйра", true), "d0 1b00 'Эйра' 01000000"},
                                                 {R::DuelAnswer(true, false), "d0 1c00 01000000 00000000 00000000"},
                                                 {R::DuelSurrender(), "d0 4200"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
  EXPECT_THROW(R::RequestBlock(5), RangeError);
  EXPECT_THROW(R::AddContact(std::string(25, 'a')), ArgumentError);
  EXPECT_THROW(R::FriendSay("Эйра", std::string(301, 'a')), ArgumentError);
}

TEST(BlockList, IsSortedWithoutEmptyNames) {
  BlockListStore list;
  // Entries are pairs of strings, three here. The middle one has an empty name and is dropped.
  EXPECT_TRUE(list.Apply(FromHex("d5 03000000 'bob' '' '' '' 'Alice' 'note'")));
  EXPECT_THAT(list.Names(), ElementsAre("Alice", "bob"));
  EXPECT_TRUE(list.Contains("BOB") && !list.Contains(""));
  // The order within the condition matters: 961 must be observed before BlockingAll is read.
  EXPECT_TRUE(list.ObserveSystem(961) && list.BlockingAll() && !list.ObserveSystem(960));
}

TEST(Contacts, KeepTheServersOrderAndGrowByConfirmations) {
  ContactsStore list;
  list.Apply(FromHex("fe d500 02000000 'bob' 'Alice'"));
  // Confirmation 1 for a name already listed as 'bob' adds no second entry.
  list.Apply(FromHex("fe d400 'BOB' 01000000"));
  // 0 adds nothing, 1 adds the name at the end, and 2 is refused below.
  list.Apply(FromHex("fe d400 'Лада' 00000000"));
  list.Apply(FromHex("fe d400 'Эйра' 01000000"));
  EXPECT_THAT(list.Names(), ElementsAre("bob", "Alice", "Эйра"));
  EXPECT_EQ(RefusalOf(list, "fe d400 'Лада' 02000000"), "Invalid contact confirmation");
}

TEST(FriendMessage, NamesItsSender) {
  const FriendMessage message = FriendMessage::Decode(FromHex("78 00000000 'Я' 'Эйра' 'Привет'"));
  EXPECT_EQ(std::tuple(message.receiver, message.sender, message.text), std::tuple("Я", "Эйра", "Привет"));
  EXPECT_THROW(FriendMessage::Decode(FromHex("78 ffffffff 'Я' 'Эйра' ''")), DataError);
}

TEST(DuelStore, KeepsAtMostNineOpponentsAndForgetsThemAtItsEnd) {
  DuelStore duel;
  duel.Apply(FromHex("fe 4e00 01000000"));
  for (int id = 1; id <= 9; ++id) {
    // A fresh copy for each pass, as replace changes the string. The first "09" is the id, which
    // becomes 01 to 09, so the last opponent equals the unchanged Opponent.
    std::string hex = Opponent;
    duel.Apply(FromHex(hex.replace(hex.find("09"), 2, Concat('0', id))));
  }
  const auto revision = duel.Revision();
  // Repeating an opponent with the same values must not raise the revision.
  duel.Apply(FromHex(Opponent));
  EXPECT_EQ(duel.Revision(), revision);
  EXPECT_EQ(duel.Opponents().back(), (DuelOpponent{"Эйра", 9, 10, 40, 50, 100, 1, 2, 3, 5}));
  std::string tenth = Opponent;
  // An update of a known id passes at nine opponents; only the new id 10 exceeds the limit.
  EXPECT_EQ(RefusalOf(duel, tenth.replace(tenth.find("09"), 2, "0a")), "Duel opponent count exceeds limit");
  duel.Apply(FromHex("fe 5000 00000000"));
  EXPECT_TRUE(duel.Opponents().empty() && duel.Phase() == DuelPhase::None);
}

TEST(Relations, SurviveDamage) {
  ExpectSurvivesDamage(BlockListStore(), {FromHex("d5 02000000 'bob' '' 'Alice' 'note'")});
  ExpectSurvivesDamage(ContactsStore(),
                       {FromHex("fe d500 02000000 'bob' 'Alice'"), FromHex("fe d400 'Лада' 01000000")});
  ExpectSurvivesDamage(DuelStore(), {FromHex("fe 4d00 'Эйра' 00000000"), FromHex("fe 4e00 01000000"), FromHex(Opponent),
                                     FromHex("fe 4f00 01000000"), FromHex("fe 5000 00000000")});
}

}  // namespace
}  // namespace orvessa
