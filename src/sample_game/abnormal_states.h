#pragma once

// The states that are seen on an actor. The client fixes the number of the second.
namespace orvessa::sample::abnormal {

enum : int { Burning = 2, Spoiled = 4, Stunned = 7 };

}  // namespace orvessa::sample::abnormal
