/*
 * Assembles an immutable skin from a style sheet, two templates, a layout and a source name. Both
 * ways in end in ReadSkin and differ in the reader they hand it: one looks the parts up in the
 * program's own resources, the other in an opened bundle. A reader throws when its part is absent,
 * so a caller gets a complete skin or an exception, never a partial one.
 */
#include "ui/skin/hud_skin.h"

#include "engine/bundle.h"
#include "engine/ui/style_sheet.h"
#include "engine/ui/template.h"
#include "protocol/localization.h"
#include "runtime/resources.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using PartReader = std::function<std::string(std::string_view name, std::string_view kind)>;

// The style sheet of a skin may use the colours of the program's palette.
std::shared_ptr<const HudSkin> ReadSkin(const PartReader& read, std::shared_ptr<const HudLayout> layout,
                                        std::string source) {
  // The palette comes from the program's resources even for a skin from a bundle. If it is
  // missing, an empty text is parsed instead.
  const auto palette = Palette::Parse(ReadTextResource("MobileInterface/Palette", "colors").value_or(""), "Palette");
  return std::make_shared<const HudSkin>(HudSkin{StyleSheet::Parse(read("HudSkin", "css"), "HudSkin", *palette),
                                                 Template::Parse(read("HudJoystick", "xml"), "HudJoystick"),
                                                 Template::Parse(read("HudActionSlot", "xml"), "HudActionSlot"),
                                                 std::move(layout), std::move(source)});
}

std::string ReadBuiltInPart(std::string_view name, std::string_view kind) {
  const std::optional<std::string> text = ReadTextResource(Concat("MobileInterface/Hud/", name), kind);
  if (!text) throw InvalidOperationError(L::T("Встроенный скин HUD отсутствует"));
  return *text;
}

std::string ReadBundlePart(const Bundle* bundle, std::string_view name, std::string_view kind) {
  // Parts are stored under name and kind, so the style sheet is read as "HudSkin.css".
  const std::optional<Bytes> bytes = bundle->Read(Concat(name, '.', kind));
  if (!bytes) throw DataError("HUD bundle lacks required skin assets");
  return DecodeUtf8(*bytes);
}

}  // namespace

std::shared_ptr<const HudSkin> HudSkin::BuiltIn() {
  return ReadSkin(ReadBuiltInPart, HudLayout::Parse(ReadBuiltInPart("hud-layout", "json")), "builtin");
}

Task<std::shared_ptr<const HudSkin>> HudSkin::OpenBundle(FilePath bundlePath, std::shared_ptr<const HudLayout> layout,
                                                         std::string source, CancelToken token) {
  const std::shared_ptr<Bundle> bundle = co_await Bundle::Open(bundlePath);
  if (!bundle) throw DataError("HUD bundle is not loadable by this APK");
  token.ThrowIfCancelled();
  // The reader holds a bare pointer. That is enough because ReadSkin calls it only before
  // returning, while the local `bundle` still owns the object.
  co_return ReadSkin(std::bind_front(ReadBundlePart, bundle.get()), std::move(layout), std::move(source));
}

}  // namespace orvessa
