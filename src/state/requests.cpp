/*
 * Decides whether text may go into a request as one line of bounded length.
 */
#include "state/requests.h"

#include "runtime/text.h"

namespace orvessa {

bool IsSingleLine(std::string_view text, int maximumLength) {
  using namespace std::string_view_literals;
  // The sv suffix keeps the NUL in the searched set. Read as a plain C string, the set would end
  // at once and match nothing.
  return text.find_first_of("\0\r\n"sv) == std::string_view::npos && Length16(text) <= maximumLength;
}

}  // namespace orvessa
