/*
 * Gives an image an icon that may arrive late: each attempt sets a sprite from the atlas, and a
 * timer repeats the attempt until there is a picture. Bind keeps the wish in a binding stored in
 * the image's `data` and tries at once; attaching the image or clearing the texture cache leads to
 * further attempts. Unless the wish collapses the image, a placeholder text covers the wait.
 */
#include "ui/icons/image_binding.h"

#include "engine/ui/controls/label.h"
#include "ui/icons/delivered_icons.h"
#include "ui/icons/icon_atlas.h"

namespace orvessa {
namespace {

using Handle = std::shared_ptr<ToolkitImageBinding>;

constexpr double PollSeconds = 0.075;

}  // namespace

void ToolkitImageBinding::Bind(const Ref<ui::Image>& image, Wish wish) {
  const Handle* known = std::any_cast<Handle>(&image->data);
  // A second Bind replaces only the wish, so the placeholder, the timer and the listeners exist
  // once per image.
  const Handle binding = known ? *known : Create(image);
  binding->wish = std::move(wish);
  binding->Refresh();
}

void ToolkitImageBinding::Cancel(const Ref<ui::Image>& image) {
  const Handle* binding = std::any_cast<Handle>(&image->data);
  if (!binding) return;
  (*binding)->wish = {};
  (*binding)->claim.reset();
  (*binding)->poll.Pause();
  (*binding)->placeholder->Show(false);
}

Handle ToolkitImageBinding::Create(const Ref<ui::Image>& image) {
  const auto binding = std::make_shared<ToolkitImageBinding>();
  image->data = binding;
  binding->image = image;
  binding->placeholder = image->Add<Label>("…");
  binding->placeholder->SetPickable(false);
  binding->placeholder->AddClass("icon-loading");
  binding->placeholder->Set(style::Position, Position::Absolute)
      .Set(style::Inset, 0)
      .Set(style::TextAlign, TextAlign::MiddleCenter);

  // The callbacks hold the binding weakly, because a strong handle would let them keep alive the
  // binding that owns their timer and subscriptions.
  const auto refresh = [watched = std::weak_ptr(binding)] {
    if (const Handle alive = watched.lock()) alive->Refresh();
  };
  binding->poll = image->Every(PollSeconds, refresh, PollSeconds);
  binding->attached = image->Listen<Attached>(refresh);
  // New content or another language unloads the pages: an image that is not rebuilt has to ask for its icon again.
  binding->cacheCleared =
      MobileIconTextureCache::Cleared().Subscribe([poll = binding->poll]() mutable { poll.Restart(); });
  return binding;
}

void ToolkitImageBinding::Refresh() {
  const auto atlas = wish.atlas.lock();
  // After Cancel the wish has no atlas, so a late callback only pauses the timer.
  if (!atlas) return poll.Pause();
  image->SetSprite(wish.reference.empty() ? (*atlas)->ToolkitSprite(wish.key)
                                          : (*atlas)->ToolkitHtmlSprite(wish.reference));
  // The new claim is taken before the old one is released, so an icon that stays the same is
  // claimed throughout.
  claim = ClaimIcon(image->GetSprite());
  const bool shown = image->HasPicture();
  placeholder->Show(!shown && !wish.collapse);
  if (wish.collapse) image->Show(shown);
  if (shown)
    poll.Pause();
  else
    poll.Resume();
}

}  // namespace orvessa
