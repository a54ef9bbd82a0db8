/*
 * Offers each sidebar packet to the readers of the features in turn until one handles it, then
 * records its opcode and counts the change. The recorded opcode later decides which page assembly
 * HasMorePages looks at.
 */
#include "state/sidebar/sidebar_state.h"

#include <algorithm>

#include "state/sidebar/sidebar_fields.h"

namespace orvessa {

bool MainSidebarState::Apply(ByteSpan packet) {
  Require(!packet.empty() && packet.size() <= MaximumPacketSize, "Invalid sidebar packet");
  const int opcode = PacketKey(packet);
  if (opcode < Extended(0)) return false;
  // Every attempt gets a new WireReader at the start of the body, so a reader that declines cannot
  // shift the position for the next one.
  const auto read = [&](auto reader) {
    WireReader fields = BodyOf(packet);
    return (this->*reader)(opcode, fields);
  };
  using State = MainSidebarState;
  if (!read(&State::ReadShop) && !read(&State::ReadRanking) && !read(&State::ReadCollections) &&
      !read(&State::ReadActivities) && !read(&State::ReadCraft) && !read(&State::ReadSubjugation) &&
      !read(&State::ReadStoreSearch))
    return false;
  // Reached only after a reader has succeeded; if one throws, the opcode and the revision keep
  // their values.
  lastOpcode = opcode;
  ++revision;
  return true;
}

void MainSidebarState::Answered(bool success, std::vector<SidebarReward> rewards) {
  lastSuccess = success;
  lastRewards = std::move(rewards);
}

bool MainSidebarState::HasMorePages() const {
  switch (lastOpcode) {
    case SidebarOpcode::ShopPage: return shopPages.next != 0;
    case SidebarOpcode::StoreOffers: return storePages.next != 0;
    case SidebarOpcode::StoreHistory: return historyPages.next != 0;
    default: return false;
  }
}

void MainSidebarState::Reset() {
  MainSidebarState fresh;
  // The counters go on from their old values, so that anyone comparing a remembered count notices
  // the reset.
  for (const auto counter :
       {&MainSidebarState::revision, &MainSidebarState::shopRevision, &MainSidebarState::rankingRevision,
        &MainSidebarState::collectionRevision, &MainSidebarState::missionRevision, &MainSidebarState::craftRevision,
        &MainSidebarState::purgeRevision, &MainSidebarState::storeRevision})
    fresh.*counter = this->*counter + 1;
  *this = std::move(fresh);
}

}  // namespace orvessa
