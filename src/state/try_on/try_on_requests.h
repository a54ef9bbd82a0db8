/*
 * Builds the packet that asks to try on the selected items.
 */
#pragma once

#include "state/requests.h"
#include "state/try_on/try_on_store.h"

namespace orvessa {

struct TryOnRequest {
  enum : int { Preview = 0xC7 };
};

struct MerchantPreviewRequests {
  static Bytes Preview(const MerchantPreviewStore& store, MerchantPreviewStore::Selection selected) {
    // Throws for a refused selection, but accepts the one already pending, so this works before or
    // after BeginPreview.
    store.RequireSelection(selected);
    WireWriter writer = BeginRequest(TryOnRequest::Preview).D(0).D(store.ListId()).D(int(selected.size()));
    for (const std::int32_t itemId : selected) writer.D(itemId);
    return writer.Bytes();
  }
};

}  // namespace orvessa
