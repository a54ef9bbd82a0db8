#pragma once

// A player's results in the arena this season, shared by the arena's master and the ranking.
namespace orvessa::sandbox::season {

constexpr int Wins = 7, Losses = 4, Draws = 1, Fights = Wins + Losses + Draws, Points = 38;

}  // namespace orvessa::sandbox::season
