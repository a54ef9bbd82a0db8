#pragma once

#include <exception>
#include <string>

namespace orvessa {

// The text that a player sees for a failure, often after the beginning of a sentence. Error messages are partly written
// for players, and partly in English for the log. In a Russian game a message without any Russian letter is therefore
// replaced by a text for the type of the error or of its causes, and the log keeps the original. In other languages
// every message is shown unchanged.
std::string FailureText(const std::exception& error);

}  // namespace orvessa
