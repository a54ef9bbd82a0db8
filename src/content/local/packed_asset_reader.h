#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "measure/base.h"
#include "runtime/bytes.h"
#include "runtime/cancel.h"

namespace orvessa {

// Reads whole assets of a known size: plain files ("file://…") and entries of an installation package
// ("jar:file://PACKAGE!/ENTRY"). For any thread; it blocks. Open packages are kept, process-wide, until Close.
struct PackedAssetReader {
  static constexpr std::string_view PackagePrefix = "jar:file://";

  // Reads 1 to `limit` bytes, or exactly `limit` if `exact`.
  static Bytes Read(std::string_view uri, std::int64_t limit, bool exact, const CancelToken& token = {});
  // The asset must be as long as `target`.
  static void ReadInto(std::string_view uri, std::span<Byte> target, const CancelToken& token = {});
  static void Close();
};

}  // namespace orvessa
