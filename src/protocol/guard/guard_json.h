#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// The tunnel's control messages: one flat JSON object of a few texts and integers. Everything else is refused.
class GuardJson {
 public:
  using Scalar = std::variant<std::string, std::int64_t>;
  using Message = std::vector<std::pair<std::string, Scalar>>;

  static constexpr int MaxMembers = 32;
  static constexpr int MaxTextLength = 4096;

  static Message Decode(ByteSpan bytes);
  static Bytes Encode(const Message& message);

  // DataError unless the member is a text of 1 to `max` characters, or an integer within the bounds.
  static std::string Text(const Message& message, std::string_view name, int max);
  static std::int64_t Number(const Message& message, std::string_view name, std::int64_t min, std::int64_t max);
};

}  // namespace orvessa
