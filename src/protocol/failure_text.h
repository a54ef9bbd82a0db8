#pragma once

#include <exception>
#include <string>

namespace orvessa {

// What a player reads of a failure, often after the beginning of a sentence. Messages are partly written for players
// and partly in English for the log. In a Russian game, one without a Russian letter is therefore replaced by what the
// kinds of the error and of its causes say, and the log keeps the original. In other languages every message passes.
std::string FailureText(const std::exception& error);

}  // namespace orvessa
