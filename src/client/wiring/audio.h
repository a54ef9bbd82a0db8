#pragma once

namespace orvessa {

struct ClientFeatures;

// Makes the sounds, and lets them hear of the bank, the actors and the chat. After the windows have been added.
void WireAudio(ClientFeatures& features);
// The button, and the sign above whoever speaks. After the HUD has been made.
void WireVoiceButton(ClientFeatures& features);

}  // namespace orvessa
