#pragma once

namespace orvessa {

struct ClientFeatures;
struct ClientOptions;

// The recorder, the report in the settings, and the developers' tools. After the HUD and the settings.
void WirePerformance(ClientFeatures& f, const ClientOptions& options);

}  // namespace orvessa
