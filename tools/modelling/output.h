#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace modelling {

/// `rgba` holds four bytes a pixel, the top row first. Pictures that are opaque throughout lose their alpha.
std::string EncodePng(int width, int height, const std::vector<uint8_t>& rgba);

/// The hash in 64 lower-case hexadecimal digits.
std::string Sha256(std::string_view bytes);

/// Makes the folders, too. Throws when the file could not be written whole.
void SaveFile(const std::filesystem::path& path, std::string_view bytes);

/// Implements main() of a maker: passes the single folder of the command line to `make`, and reports exceptions.
int RunMaker(int argc, char** argv, const std::function<void(const std::filesystem::path&)>& make);

}  // namespace modelling
