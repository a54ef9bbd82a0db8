#pragma once

#include <string>
#include <string_view>

#include "content/trust/json_tokens.h"
#include "measure/base.h"
#include "runtime/cancel.h"

namespace orvessa {

// The tokens of a strict JSON text, for the two readers of geometry documents. Each fault is a DataError.
class GeometryJsonScanner : public JsonTokens {
 public:
  static constexpr std::size_t MostBytes = 8 << 20;
  static constexpr int DeepestLevel = 64, MostValues = 1'000'000;

  GeometryJsonScanner(std::string_view text, const JsonWording& wording, CancelToken token = {})
      : JsonTokens(text, wording), token(std::move(token)) {}

  // Counts a value and returns its first byte.
  char BeginValue(int level);
  std::string String();
  using JsonTokens::Number;
  using JsonTokens::Word;

 private:
  void CopySequence(std::string& to);

  const CancelToken token;
  int values = 0;
};

}  // namespace orvessa
