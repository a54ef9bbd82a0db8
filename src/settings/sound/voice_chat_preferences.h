/*
 * Holds the voice chat preferences, including the routes for speech, which are stored as one bit
 * mask. Reading and writing both drop unknown bits and keep the mask from being empty.
 */
#pragma once

#include "settings/stored.h"

namespace orvessa {

struct VoiceChatPreferences {
  enum : int { RouteParty = 1, RouteClan = 2, RouteNearby = 4, RouteAlliance = 8, AllRoutes = 15 };

  static constexpr StoredFlag enabled{"mobile.voice.enabled", true};
  static constexpr StoredFlag hold{"mobile.voice.hold", false};  // else a tap switches talking on and off
  static constexpr StoredNumber volume{"mobile.voice.volume", 1, 0, 1};
  static constexpr StoredFlag microphoneBlocked{"mobile.voice.mic-blocked", false};

  // At least one route is always set.
  static int Routes() {
    // A stored 16 masks to 0 and so reads as RouteParty; with nothing stored the result is 11.
    const int routes = Prefs().GetInt(RoutesKey, RouteParty | RouteClan | RouteAlliance) & AllRoutes;
    return routes != 0 ? routes : RouteParty;
  }
  static void SetRoutes(int routes) {
    // A mask without a known route is ignored and the earlier choice stays: 16 changes nothing,
    // while 18 stores 2.
    if ((routes & AllRoutes) == 0) return;
    Prefs().Set(RoutesKey, routes & AllRoutes);
    Prefs().Save();
  }

 private:
  static constexpr std::string_view RoutesKey = "mobile.voice.routes";
};

}  // namespace orvessa
