#pragma once

namespace orvessa {

struct ClientFeatures;

// Gives the inventory panel its pages. After AddWindows.
void AddPanelPages(ClientFeatures& features);

}  // namespace orvessa
