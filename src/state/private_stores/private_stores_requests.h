#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "state/private_stores/private_stores_store.h"

namespace orvessa {

struct PrivateStoreRequest {
  enum : int {
    ManageSell = 0x30,
    OpenSell = 0x31,
    Purchase = 0x83,
    QuitSell = 0x96,
    SellMessage = 0x97,
    ManageBuy = 0x99,
    OpenBuy = 0x9A,
    QuitBuy = 0x9C,
    BuyMessage = 0x9D,
    Sale = 0x9F,
  };
};

// A deal with its price. Any change of the lists, of the bag or of the character makes it stale, and a stale quote is
// never sent.
struct PrivateStoreQuote {
  std::int64_t listRevision = 0, inventoryRevision = 0;
  std::int32_t self = 0, owner = 0;
  Bytes packet;
  bool admitted = false, sent = false;
  bool own = false;  // true when the deal opens the own store
  bool packaged = false;
  std::vector<PrivateStoreSelection> selection;
  PrivateStoreKind kind = PrivateStoreKind::Sell;
  std::int64_t total = 0;
  std::string title, summary;

  int Lines() const { return int(selection.size()); }
};

struct PrivateStoresRequests {
  static constexpr int MaximumTitle = 29;

  static Bytes Manage(PrivateStoreKind kind);
  static Bytes Quit(PrivateStoreKind kind);
  static Bytes Message(PrivateStoreKind kind, std::string_view title);
  // Throws InvalidOperationError, ArgumentError or OverflowError, with a message for the player.
  static std::shared_ptr<PrivateStoreQuote> Quote(const PrivateStoresStore& store, const InventorySkillsStore& bag,
                                                  std::vector<PrivateStoreSelection> selection, bool packaged,
                                                  std::string title);
  // Returns the request of an admitted quote. A second call is refused.
  static Bytes Confirmed(PrivateStoreQuote& quote, const PrivateStoresStore& store, const InventorySkillsStore& bag);
};

}  // namespace orvessa
