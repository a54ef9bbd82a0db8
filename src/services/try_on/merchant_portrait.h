#pragma once

#include <string>

#include "state/world/equipment_appearance.h"
#include "ui/base.h"

namespace orvessa {

// The own character in the clothes that are tried on, drawn into a texture. The client provides the implementation,
// because windows have no access to character models.
class MerchantPortrait {
 public:
  virtual ~MerchantPortrait() = default;

  // To be called in every frame; unchanged clothes cost nothing.
  virtual void Show(const EquipmentAppearance& clothes) = 0;
  virtual void Hide() = 0;
  virtual void Rotate(float degrees) = 0;
  virtual Ref<engine::Texture> Picture() const = 0;  // null while there is no picture
  virtual bool Loading() const = 0;
  virtual std::string Message() const = 0;  // a warning or the failure
};

}  // namespace orvessa
