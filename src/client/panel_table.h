#pragma once

namespace orvessa {

struct ClientFeatures;

// Adds the pages of the inventory panel. Call after AddWindows.
void AddPanelPages(ClientFeatures& features);

}  // namespace orvessa
