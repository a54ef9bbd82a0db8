/*
 * Sends the three manor actions, buying seeds, selling crops and saving the settings table, as
 * packets built by ManorRequests. Rows and values are passed through unchecked, so the caller must
 * validate them first and await the returned result.
 */
#pragma once

#include "session/game_session.h"
#include "state/manor/manor_requests.h"

namespace orvessa::senders {

inline Task<bool> BuyManorSeed(GameSession& session, const ManorRow& row, std::int64_t count) {
  return session.SendWorld(ManorRequests::BuySeed(row, count));
}

inline Task<bool> SellManorCrop(GameSession& session, const ManorRow& row, std::int64_t count) {
  return session.SendWorld(ManorRequests::SellCrop(row, count));
}

inline Task<bool> SaveManorSettings(GameSession& session, std::int32_t manorId, const std::vector<ManorSetting>& source,
                                    const std::vector<ManorSettingValue>& values, bool crops) {
  return session.SendWorld(ManorRequests::Settings(manorId, source, values, crops));
}

}  // namespace orvessa::senders
