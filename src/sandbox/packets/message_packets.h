#pragma once

#include <string_view>

#include "state/messages/chat.h"
#include "state/messages/cinema.h"
#include "state/messages/play_sound.h"
#include "state/messages/system_message.h"

namespace orvessa::packets {

// For a line spoken by a player, set `playerSpeaker`.
Bytes Chat(const ChatMessage& line);
Bytes SystemMessage(const orvessa::SystemMessage& message);
// A question to be answered with yes or no.
Bytes Confirmation(const orvessa::SystemMessage& message, std::int32_t milliseconds, std::int32_t requesterId);
Bytes ScreenText(const ScreenMessage& message);
Bytes PlaySound(const orvessa::PlaySound& cue);
Bytes NpcPage(std::int32_t objectId, std::string_view html, std::int32_t itemId = 0, bool large = false);
// An NPC's answer, with a link back to his greeting. A non-empty `link` also leads on to that command.
Bytes NpcAnswer(std::int32_t objectId, std::string_view words, std::string_view link = {},
                std::string_view caption = {});
Bytes CinemaFrame(const orvessa::CinemaFrame& frame);

}  // namespace orvessa::packets
