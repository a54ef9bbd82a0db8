#pragma once

#include <string_view>

#include "state/messages/chat.h"
#include "state/messages/cinema.h"
#include "state/messages/play_sound.h"
#include "state/messages/system_message.h"

namespace orvessa::packets {

// Set playerSpeaker for what a player says.
Bytes Chat(const MainChatMessage& line);
Bytes SystemMessage(const MainSystemMessage& message);
// A question to be answered with yes or no.
Bytes Confirmation(const MainSystemMessage& message, std::int32_t milliseconds, std::int32_t requesterId);
Bytes ScreenText(const ScreenMessage& message);
Bytes PlaySound(const MainPlaySound& cue);
Bytes NpcPage(std::int32_t objectId, std::string_view html, std::int32_t itemId = 0, bool large = false);
// What an NPC answers, with a way back to his greeting. `link` may be "": else it leads on to that command.
Bytes NpcAnswer(std::int32_t objectId, std::string_view words, std::string_view link = {},
                std::string_view caption = {});
Bytes CinemaFrame(const MainCinemaFrame& frame);

}  // namespace orvessa::packets
