/*
 * Builds the packet for one page of an exchange list: the page data, then each entry with its
 * product and ingredient counts, followed by its products and finally its ingredients.
 */
#include "sandbox/packets/multisell_packets.h"

#include "sandbox/packets/packet_fields.h"

namespace orvessa::packets {
namespace {

constexpr int HeaderMark = 32, AttributeBytes = 30, Certain = 1'000'000;

// A product line has two fields more than an ingredient line, bodyPart and Certain, so the flag
// must match the group being written.
void WriteLine(WireWriter& w, const ExchangeIngredient& line, bool product) {
  w.D(line.itemId);
  if (product) w.Q(line.bodyPart);
  w.H(line.type).Q(line.count).H(line.enchant);
  if (product) w.D(Certain);
  w.Zeros(AttributeBytes + 1);
}

}  // namespace

Bytes MultiSell(const MultiSellPage& page) {
  WireWriter w = Begin(MultiSellOpcode::List);
  w.C(0).D(page.listId).C(0).D(page.page).D(page.last).D(page.pageSize).D(int(page.entries.size()));
  w.C(0).C(0).D(HeaderMark);
  for (const ExchangeEntry& entry : page.entries) {
    w.D(entry.id).C(entry.stackable).H(0).Zeros(AttributeBytes + 1);
    w.H(int(entry.products.size())).H(int(entry.ingredients.size()));
    for (const ExchangeIngredient& line : entry.products) WriteLine(w, line, /*product=*/true);
    for (const ExchangeIngredient& line : entry.ingredients) WriteLine(w, line, /*product=*/false);
  }
  return w.Bytes();
}

}  // namespace orvessa::packets
