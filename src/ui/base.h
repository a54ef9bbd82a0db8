#pragma once

#include "engine/ui/element.h"
#include "settings/base.h"

// Screens say Element, Label and style::Width without their namespace.
namespace orvessa {
using namespace engine::ui;
}
