/*
 * Helpers that turn results into bytes, hashes, files and an exit code. Failures are thrown as
 * exceptions, which RunMaker prints to the error stream and turns into exit code 1; a wrong number
 * of arguments gives 2.
 */
#include "modelling/output.h"

#include <openssl/sha.h>
#include <png.h>

#include <fstream>
#include <iostream>
#include <stdexcept>

namespace modelling {

std::string EncodePng(int width, int height, const std::vector<uint8_t>& rgba) {
  std::vector<uint8_t> rgb;
  bool opaque = true;
  // Copies colours only until the first pixel that is not opaque. From there `rgb` is incomplete,
  // but then `rgba` is what gets written.
  for (size_t i = 0; i < rgba.size() && opaque; i += 4) {
    rgb.insert(rgb.end(), &rgba[i], &rgba[i + 3]);
    opaque = rgba[i + 3] == 255;
  }
  png_image image{.version = PNG_IMAGE_VERSION,
                  .width = png_uint_32(width),
                  .height = png_uint_32(height),
                  .format = opaque ? PNG_FORMAT_RGB : PNG_FORMAT_RGBA,
                  .flags = PNG_IMAGE_FLAG_FAST};  // no row filters: larger, but quick to write and to read
  // An upper bound for the buffer; the write replaces it with the real size, to which the string
  // is then cut.
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  std::string file(size, '\0');
  if (!png_image_write_to_memory(&image, file.data(), &size, 0, (opaque ? rgb : rgba).data(), 0, nullptr)) {
    throw std::runtime_error(std::string("Cannot encode a picture: ") + image.message);
  }
  file.resize(size);
  return file;
}

std::string Sha256(std::string_view bytes) {
  unsigned char digest[SHA256_DIGEST_LENGTH];
  SHA256(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(), digest);
  constexpr char Digits[] = "0123456789abcdef";
  std::string text;
  for (const unsigned char byte : digest) text += {Digits[byte >> 4], Digits[byte & 15]};
  return text;
}

void SaveFile(const std::filesystem::path& path, std::string_view bytes) {
  std::filesystem::create_directories(path.parent_path());
  std::ofstream file(path, std::ios::binary);
  file.write(bytes.data(), std::streamsize(bytes.size()));
  // Closing flushes what is still buffered, so the check has to come after it to notice a full
  // disk.
  file.close();
  if (!file) throw std::runtime_error("Cannot write " + path.string());
}

int RunMaker(int argc, char** argv, const std::function<void(const std::filesystem::path&)>& make) {
  if (argc != 2) {
    std::cerr << "usage: " << argv[0] << " FOLDER\n";
    return 2;
  }
  try {
    make(argv[1]);
    return 0;
  } catch (const std::exception& error) {
    std::cerr << argv[0] << ": " << error.what() << '\n';
    return 1;
  }
}

}  // namespace modelling
