#pragma once

#include <map>
#include <string>
#include <vector>

#include "state/inventory/inventory_item.h"
#include "state/outstanding.h"

namespace orvessa {

struct FreightOpcode {
  enum : int { Recipients = 0xC8, Items = 0xD2 };
};

enum class FreightView { None, Recipients, Items };
enum class FreightOperation { None, LoadItems, Send };

struct FreightRecipient {
  std::int32_t objectId = 0;
  std::string name;

  bool operator==(const FreightRecipient&) const = default;
};

struct FreightSelection {
  std::int32_t objectId = 0;
  std::int64_t count = 0;

  bool operator==(const FreightSelection&) const = default;
};

// Items that are sent to another character of the same account. The server does not confirm their arrival.
class FreightStore {
 public:
  static constexpr int MaximumRecipients = 128, MaximumItems = 1337;
  static constexpr double AnswerSeconds = 8;

  // Returns whether the packet was meant for this store. A DataError leaves the store unchanged.
  bool Apply(ByteSpan packet);
  bool BeginItems(std::int32_t recipientId, double now);
  // A `count` of 0 takes the item out of the freight.
  bool Select(std::int32_t objectId, std::int64_t count);
  // When this returns true, the caller sends Selection().
  bool BeginSend(double now);
  void ShowRecipients();
  // Observe and Fail end the outstanding operation: Observe when it has timed out, Fail at once.
  void Observe(double now);
  void Fail(std::string reason);
  // Closes the window. The answer to freight that was sent is still awaited.
  void Close();
  void Reset();

  FreightView View() const { return view; }
  FreightOperation Operation() const { return operation.current; }
  bool Pending() const { return operation.Pending(); }
  bool ListReady() const { return listReady; }
  std::int64_t Ostra() const { return ostra; }
  std::int32_t RecipientId() const { return recipientId; }
  const std::vector<FreightRecipient>& Recipients() const { return recipients; }
  const FreightRecipient* FindRecipient(std::int32_t id) const;
  const std::vector<InventoryItem>& Available() const { return available; }
  // Returns 0 for an item that is not in the freight.
  std::int64_t Selected(std::int32_t objectId) const;
  // Returns the freight in the order of Available().
  std::vector<FreightSelection> Selection() const;
  const std::string& Notice() const { return notice; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const FreightStore&) const = default;

 private:
  static constexpr int NoTotal = -1;

  void ApplyRecipients(WireReader& reader);
  void ApplyHeader(WireReader& reader);
  void ApplyItems(WireReader& reader);
  // Forgets the list and the freight.
  void Clear();

  FreightView view = FreightView::None;
  Outstanding<FreightOperation> operation{AnswerSeconds};
  bool listReady = false;
  std::int64_t ostra = 0;
  std::int32_t recipientId = 0;
  std::vector<FreightRecipient> recipients;
  std::vector<InventoryItem> available;
  std::map<std::int32_t, std::int64_t> selected;  // counts by object id
  int pendingTotal = NoTotal;                     // number of items that a header has announced
  std::string notice;
  std::int64_t revision = 0;
};

}  // namespace orvessa
