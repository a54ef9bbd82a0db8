#pragma once

#include <string_view>

#include "engine/scene/scene_object.h"
#include "settings/base.h"

namespace orvessa {

// The scene's only component of its type, on an inactive object of its own, so that its data is destroyed with the
// scene.
template <class T>
class SceneWide {
 public:
  // Returns null before the first Get.
  static T* Find() { return known.Get(); }
  static T& Get(std::string_view name) {
    if (!known) {
      SceneObject& holder = SceneObject::Create(std::string(name));
      holder.SetActive(false);
      known = holder.Add<T>();
    }
    return *known;
  }

 private:
  static inline Ref<T> known;
};

}  // namespace orvessa
