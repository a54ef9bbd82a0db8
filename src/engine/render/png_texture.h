#pragma once

#include <string>

#include "engine/render/texture.h"

// Steps from a PNG file to a texture, for loaders that unpack it on a worker.
namespace engine {

// The options of a texture for the file, from its header alone; DataError. `layers` as in Texture::FromPng.
TextureOptions PngTextureOptions(ByteSpan file, std::string name, const PictureOptions& picture, int layers);
// The largest level as the texture takes it, layer after layer. Any thread; errors as of DecodePng.
Bytes UnpackPngTexture(ByteSpan file, const TextureOptions& options, bool topRowFirst);

}  // namespace engine
