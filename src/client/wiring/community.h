/*
 * Declares the step that connects the community windows to the HUD.
 */
#pragma once

namespace orvessa {

struct ClientFeatures;

void WireCommunity(ClientFeatures& f);

}  // namespace orvessa
