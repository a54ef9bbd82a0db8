#pragma once

namespace orvessa {

struct ClientFeatures;

// Creates the audio features, and connects them to the bank, the actors and the chat. Call after the windows have been
// added.
void WireAudio(ClientFeatures& features);
// Adds the voice button, and the sign above players who speak. Call after the HUD has been created.
void WireVoiceButton(ClientFeatures& features);

}  // namespace orvessa
