#pragma once

// What a player has done in the arena this season: its master and the ranking tell the same.
namespace orvessa::sandbox::season {

constexpr int Wins = 7, Losses = 4, Draws = 1, Fights = Wins + Losses + Draws, Points = 38;

}  // namespace orvessa::sandbox::season
