#pragma once

namespace orvessa {

struct ClientFeatures;

// Fills the windows' host, and joins it to the packet chain and the interface pass.
void AddWindows(ClientFeatures& features);

}  // namespace orvessa
