/*
 * Polls `source` until it has a picture, then shows a grey copy of 32 by 32 pixels and stops the
 * timer. The copy is made by drawing the sprite into a render target, reading the pixels back and
 * replacing each colour with its brightness. It is loaded under a key with the item's number, so
 * that placeholders of one item share it.
 */
#include "ui/toolkit/toolkit_supply_placeholder.h"

#include "engine/engine.h"
#include "engine/render/canvas.h"
#include "engine/resources.h"

namespace orvessa {
namespace {

constexpr int Side = 32;
constexpr double RefreshSeconds = 0.075;

Bytes Resample(const Sprite& sprite) {
  const Owned<RenderTexture> target = RenderTexture::Create({.width = Side, .height = Side, .depth = false});
  {
    Canvas canvas(*target, Vec4(0));
    // Copies colour and alpha as they are; blending with the clear target would change translucent
    // pixels.
    canvas.blends = false;
    canvas.Picture(*sprite.texture, {0, 0, Side, Side}, sprite.uv);
  }
  return ReadPixels(*target);
}

}  // namespace

ToolkitSupplyPlaceholder::ToolkitSupplyPlaceholder(Ref<ui::Image> source, int itemId) {
  SetName(Concat("supply-placeholder-", itemId));
  SetPickable(false);
  refresh = Every(RefreshSeconds, [this, source, key = Concat("Supply placeholder ", itemId)] {
    if (!source || !source->HasPicture()) return;
    if (const bool draws = bool(Engine::Current().savePicture); !draws) return refresh.Pause();
    SetSprite({Engine::Current().resources.Load<Texture>(key, [&] { return Monochrome(source->GetSprite()); })});
    if (const std::optional<Vec2> scale = source->Inline(style::Scale)) Set(style::Scale, *scale);
    refresh.Pause();
  });
}

void ToolkitSupplyPlaceholder::Preload() {
  if (!Engine::Current().savePicture) return;
  constexpr int IconSide = Side + 2;  // no power of two, like most icons: drivers treat these differently
  const Owned<Texture> icon = Texture::Create({.name = "Supply icon", .width = IconSide, .height = IconSide});
  Monochrome({icon});
}

Owned<Texture> ToolkitSupplyPlaceholder::Monochrome(const Sprite& sprite) {
  Bytes pixels = Resample(sprite);
  for (std::size_t at = 0; at < pixels.size(); at += 4) {
    // The weights add up to 1000, so white stays 255 and pure red becomes 76. The fourth byte,
    // alpha, is kept.
    const auto luma = static_cast<Byte>((299 * pixels[at] + 587 * pixels[at + 1] + 114 * pixels[at + 2]) / 1000);
    pixels[at] = pixels[at + 1] = pixels[at + 2] = luma;
  }
  return Texture::Create({.name = "Supply placeholder", .width = Side, .height = Side}, pixels);
}

}  // namespace orvessa
