#pragma once

#include <string>

#include "state/world/equipment_appearance.h"
#include "ui/base.h"

namespace orvessa {

// The own character in the clothes that are tried on, drawn into a texture. The client makes it, since windows know no
// bodies.
class MerchantPortrait {
 public:
  virtual ~MerchantPortrait() = default;

  // In every frame: the same again costs nothing.
  virtual void Show(const EquipmentAppearance& clothes) = 0;
  virtual void Hide() = 0;
  virtual void Rotate(float degrees) = 0;
  virtual Ref<engine::Texture> Picture() const = 0;  // none while there is nobody in it
  virtual bool Loading() const = 0;
  virtual std::string Message() const = 0;  // a warning or the failure
};

}  // namespace orvessa
