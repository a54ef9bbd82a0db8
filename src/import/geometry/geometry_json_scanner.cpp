/*
 * Reads single JSON tokens under limits on depth and number of values, and polls for cancellation.
 * BeginValue does the counting, so a reader calls it ahead of each value.
 */
#include "import/geometry/geometry_json_scanner.h"

#include "runtime/demand.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr int ValuesPerPoll = 1024, BytesPerPoll = 4096;

}  // namespace

char GeometryJsonScanner::BeginValue(int level) {
  if (values % ValuesPerPoll == 0) token.ThrowIfCancelled();
  Demand(level <= DeepestLevel && ++values <= MostValues, wording.complexity);
  Demand(!End(), wording.truncated);
  return text[position];
}

std::string GeometryJsonScanner::String() {
  Expect('"');
  std::string result;
  for (;;) {
    if (position % BytesPerPoll == 0) token.ThrowIfCancelled();
    if (position == text.size()) throw DataError(wording.cutString);
    const auto byte = static_cast<unsigned char>(text[position++]);
    if (byte == '"') return result;
    if (byte < 0x20) throw DataError(wording.control);
    if (byte == '\\')
      Escape(result);
    else if (byte < 0x80)
      result += char(byte);
    else
      CopySequence(result);
  }
}

// Only the reader of the header can fail here: the other has checked its whole text before.
void GeometryJsonScanner::CopySequence(std::string& to) {
  // String has already passed the lead byte. C0, C1 and anything above F4 cannot begin a valid
  // sequence.
  const auto lead = static_cast<unsigned char>(text[position - 1]);
  Demand(lead >= 0xC2 && lead <= 0xF4, "Invalid metadata UTF8");
  const std::size_t length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
  const std::string_view sequence = text.substr(position - 1, length);
  for (std::size_t i = 1; i < length; ++i) {
    // substr() shortens a sequence that the end of the text cuts off.
    Demand(i < sequence.size(), "Truncated metadata UTF8");
    Demand((sequence[i] & 0xC0) == 0x80, "Invalid metadata UTF8 continuation");
  }
  // The tests above still admit ED A0 80, which encodes a surrogate.
  Demand(IsWellFormed(sequence), "Invalid metadata Unicode scalar");
  to += sequence;
  // One byte was consumed already, so a sequence of 3 advances by 2.
  position += length - 1;
}

}  // namespace orvessa
