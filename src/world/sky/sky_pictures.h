#pragma once

namespace orvessa {

// Loads the sky's pictures, which the first look at the world would otherwise have to wait for.
void PreloadSkyPictures();

}  // namespace orvessa
