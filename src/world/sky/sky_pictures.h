#pragma once

namespace orvessa {

// Gets them ready, which otherwise the first look at the world has to wait for.
void PreloadSkyPictures();

}  // namespace orvessa
