#pragma once

namespace orvessa {

struct ClientFeatures;
struct ClientOptions;

// Creates the recorder, the report in the settings, and the developers' tools. Call after the HUD and the settings.
void WirePerformance(ClientFeatures& f, const ClientOptions& options);

}  // namespace orvessa
