#pragma once

// The abnormal states that are visible on an actor. The client defines the number of Spoiled.
namespace orvessa::sample::abnormal {

enum : int { Burning = 2, Spoiled = 4, Stunned = 7 };

}  // namespace orvessa::sample::abnormal
