#pragma once

#include "pictures/picture.h"

namespace modelling {

/// "ORVESSA" in one thin line, with the lamp in its O.
Picture PaintName();

}  // namespace modelling
