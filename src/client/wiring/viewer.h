/*
 * Declares the function that joins the resource viewer to the client.
 */
#pragma once

namespace orvessa {

struct ClientFeatures;

void WireViewer(ClientFeatures& features);

}  // namespace orvessa
