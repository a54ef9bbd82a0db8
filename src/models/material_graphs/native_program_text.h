#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

namespace orvessa {

// Extracts the requirements of a native shader program from its source.
struct NativeProgramText {
  static constexpr int Stages = 7, Matrices = 7;
  static constexpr std::string_view Flat = "2d", Cube = "cube";

  // The dimension of each stage that it samples, as in `tex2D(s[0], …)`. A DataError when one has both.
  static std::map<int, std::string> SampledStages(std::string_view source);
  // The matrices that it multiplies by, as in `mul(m2, float4(…`.
  static std::set<int> UsedMatrices(std::string_view source);
};

}  // namespace orvessa
