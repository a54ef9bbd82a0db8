/*
 * Takes in the server's packets for the sidebar by passing each one to the feature readers until
 * one accepts it. It also keeps the last answer to an action and clears all data on a reset
 * without letting the counters fall back.
 */
#include "state/sidebar/sidebar_store.h"

#include "state/sidebar/sidebar_fields.h"

namespace orvessa {

bool SidebarStore::Apply(ByteSpan packet) {
  Demand(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid sidebar packet");
  const int opcode = PacketKey(packet);
  if (opcode < Extended(0)) return false;
  const auto read = [&](auto reader) {
    WireReader fields = BodyOf(packet);
    return (this->*reader)(opcode, fields);
  };
  using Store = SidebarStore;
  // The chain stops at the first reader that returns true, so an opcode must belong to one reader
  // only.
  if (!read(&Store::ReadShop) && !read(&Store::ReadRanking) && !read(&Store::ReadCollections) &&
      !read(&Store::ReadActivities) && !read(&Store::ReadCraft) && !read(&Store::ReadSubjugation) &&
      !read(&Store::ReadStoreSearch))
    return false;
  lastOpcode = opcode;
  ++revision;
  return true;
}

void SidebarStore::Answered(bool success, std::vector<SidebarReward> rewards) {
  lastSuccess = success;
  lastRewards = std::move(rewards);
}

// An assembly has `next` 0 once its last page is in: after page 1 of 3 it is 2, after page 3 it is
// 0 again.
bool SidebarStore::HasMorePages() const {
  switch (lastOpcode) {
    case SidebarOpcode::ShopPage: return shopPages.next != 0;
    case SidebarOpcode::StoreOffers: return storePages.next != 0;
    case SidebarOpcode::StoreHistory: return historyPages.next != 0;
    default: return false;
  }
}

void SidebarStore::Reset() {
  SidebarStore fresh;
  // A counter missing from this list would restart at 0. With it, a revision of 8 becomes 9.
  for (const auto counter : {&SidebarStore::revision, &SidebarStore::shopRevision, &SidebarStore::rankingRevision,
                             &SidebarStore::collectionRevision, &SidebarStore::missionRevision,
                             &SidebarStore::craftRevision, &SidebarStore::purgeRevision, &SidebarStore::storeRevision})
    fresh.*counter = this->*counter + 1;
  *this = std::move(fresh);
}

}  // namespace orvessa
