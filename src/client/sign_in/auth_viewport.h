#pragma once

#include <optional>

#include "engine/engine.h"
#include "engine/ui/controls/text_field.h"
#include "ui/shell/interface_document.h"
#include "ui/ui_state.h"

namespace orvessa {

// Keeps the field of the sign-in form that is being typed into above the keyboard on the screen. A device that has a
// login viewport measures the keyboard; without one, or when that fails, the keyboard's own area counts.
class AuthViewport {
 public:
  static constexpr double HoldSeconds = 0.45;

  // The lift in pixels. The last three are what the login viewport has measured.
  static float Bottom(float screenHeight, float safeBottom, float fallbackKeyboard, float renderHeight,
                      float visibleHeight, bool nativeIme);
  static void ConfigureAuthInput(const Ref<TextField>& field);

  AuthViewport(Engine& engine, UiState& ui, InterfaceDocument& document) : engine(engine), ui(ui), document(document) {}
  ~AuthViewport() { SuspendAuthInput(); }

  // Every frame, before the safe area is laid out.
  void UpdateAuthViewport();
  // The form stays where it is while the focus goes from one field to the other.
  void HoldAuthLift() { holdUntil = engine.frame.now + HoldSeconds; }
  void SuspendAuthInput();

 private:
  std::optional<Vec3> SwitchViewport(bool wanted);
  float KeyboardHeight() const;
  void Lift(const Ref<TextField>& field, const std::optional<Vec3>& bounds);

  Engine& engine;
  UiState& ui;
  InterfaceDocument& document;

  bool active = false;  // what the device was told last
  float liftBottom = 0;
  double holdUntil = 0;
};

}  // namespace orvessa
