/*
 * Finds out which sampler stages and matrices a shader source uses by matching short token
 * sequences, without parsing the language. ForEachDigit looks for each occurrence of the first
 * token, and DigitOf tries the whole sequence there and yields the digit in it. The two public
 * functions collect these digits into an ordered map or set, so repeated uses count once.
 */
#include "models/material_graphs/native_program_text.h"

#include <initializer_list>
#include <optional>

#include "measure/base.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

constexpr char AnyStage = '#';  // a digit from 0 to 6

bool IsWordSign(char sign) {
  return (sign >= '0' && sign <= '9') || (sign >= 'A' && sign <= 'Z') || (sign >= 'a' && sign <= 'z') || sign == '_';
}
bool IsBlank(char sign) { return sign == ' ' || (sign >= '\t' && sign <= '\r'); }

// Returns the digit at the position of AnyStage when the tokens appear one after another at `at`, with any blanks
// between them.
std::optional<int> DigitOf(std::string_view source, std::size_t at, std::initializer_list<std::string_view> tokens) {
  // The match must begin at a word boundary, or the end of a longer name such as `mytex2D` would
  // count as `tex2D`.
  if (at > 0 && IsWordSign(source[at - 1])) return {};
  std::optional<int> digit;
  for (const std::string_view token : tokens) {
    for (const char expected : token) {
      if (at == source.size()) return {};
      const char sign = source[at++];
      // A 7 in this place fails, because it is neither in the range nor equal to the sign itself.
      // `s[7]` is therefore skipped and not reported.
      if (expected == AnyStage && sign >= '0' && sign <= '6')
        digit = sign - '0';
      else if (sign != expected)
        return {};
    }
    while (at < source.size() && IsBlank(source[at])) ++at;
  }
  return digit;
}

void ForEachDigit(std::string_view source, std::initializer_list<std::string_view> tokens, const auto& found) {
  const std::string_view word = *tokens.begin();
  // The search resumes one character after the last hit, whether or not the full sequence matched
  // there.
  for (std::size_t at = source.find(word); at != source.npos; at = source.find(word, at + 1))
    if (const std::optional<int> digit = DigitOf(source, at, tokens)) found(*digit);
}

}  // namespace

std::map<int, std::string> NativeProgramText::SampledStages(std::string_view source) {
  std::map<int, std::string> stages;
  const auto take = [&stages](std::string_view dimension) {
    return [&stages, dimension](int stage) {
      // emplace keeps an existing entry, so the comparison sees the dimension found first.
      // Sampling stage 0 twice as "2d" passes, while "2d" and then "cube" is refused.
      Demand(stages.emplace(stage, dimension).first->second == dimension, "Mixed native sampler dimensionality");
    };
  };
  ForEachDigit(source, {"tex2D", "(", "s", "[", "#", "]"}, take(Flat));
  ForEachDigit(source, {"texCUBE", "(", "s", "[", "#", "]"}, take(Cube));
  return stages;
}

std::set<int> NativeProgramText::UsedMatrices(std::string_view source) {
  std::set<int> matrices;
  const auto take = [&matrices](int matrix) { matrices.insert(matrix); };
  // `m#` is one token, so no blank may stand between the letter and the digit, while `mul ( m2 ,
  // float3 (` matches. `m12` fails, since a comma must follow the first digit.
  ForEachDigit(source, {"mul", "(", "m#", ",", "float3", "("}, take);
  ForEachDigit(source, {"mul", "(", "m#", ",", "float4", "("}, take);
  return matrices;
}

}  // namespace orvessa
