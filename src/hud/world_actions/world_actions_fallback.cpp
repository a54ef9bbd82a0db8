// The dialog of WorldActionsPanel in immediate mode.
#include "engine/gui/gui.h"
#include "hud/world_actions/world_actions_panel.h"
#include "protocol/localization.h"
#include "ui/toolkit/mobile_ui_theme.h"

namespace orvessa {
namespace {

using Theme = MobileUITheme;

constexpr Vec2 LargestPanel{560, 410};
constexpr float Inset = 14, ContentTop = 70, BarWidth = 20, RowPitch = 48, ButtonHeight = 40;

// The area between header and footer. A panel of 560 by 410 with a footer of 54 leaves 532 by 286;
// the height does not fall below 24.
Rect ContentOf(const Rect& panel, float footer) {
  return {panel.x + Inset, panel.y + ContentTop, panel.width - 2 * Inset,
          std::max(24.f, panel.height - ContentTop - footer)};
}

}  // namespace

void WorldActionsPanel::Draw(const Rect& safe) {
  const bool drawn = fallsBack && IsOpen();
  // Runs even when nothing is drawn: the empty rectangle then gives back the area that the dialog
  // had covered.
  c.ui.interfaceAreas.Cover(InterfaceAreas::WorldAction, drawn ? safe : Rect{}, c.engine.gui.scale);
  if (!drawn) return;
  // Leaves at least 10 units free on every side. A safe area of 800 by 400 gives a panel of 560 by
  // 380, its corner 120 and 10 from that of the area.
  const Vec2 size = glm::min(safe.Size() - 20.f, LargestPanel), corner = safe.Center() - size / 2.f;
  const Rect panel{corner.x, corner.y, size.x, size.y};
  const Snapshot<ServerConfirmation> question = Lifecycle().Confirmation();
  Theme::Fill(safe, {0, 0, 0, 0.2f});
  Theme::WindowBackdrop(panel);
  Theme::Header({panel.x + Inset, panel.y + 8, panel.width - 76, 48},
                question ? L::T("Подтверждение") : L::T("Персонаж погиб"),
                question ? L::T("Запрос сервера") : L::T("Выбор места воскрешения"));
  question ? DrawQuestion(panel, question) : DrawRestartPoints(panel);
  // Both dialogs may leave the controls disabled, which would carry over to whatever is drawn
  // next.
  c.engine.gui.enabled = true;
}

// Call inside the scroll view and before its controls, so that those keep their own presses.
void WorldActionsPanel::FollowDrag(const Rect& area) {
  // Dragging down by 30 takes 30 off the offset, so the content follows the finger until it
  // reaches the top.
  if (const std::optional<Vec2> drag = c.engine.gui.Drag(area)) scroll.y = std::max(0.f, scroll.y - drag->y);
}

void WorldActionsPanel::DrawQuestion(const Rect& panel, const Snapshot<ServerConfirmation>& question) {
  gui::Gui& gui = c.engine.gui;
  const Rect content = ContentOf(panel, 54);
  const std::string text = notice.empty() ? TextOf(*question) : Concat(TextOf(*question), "\n\n", notice);
  const float width = content.width - 28;
  // The 40 extra units below the text hold the countdown. The content is at least as high as the
  // view.
  const float height = std::max(content.height, gui.Height(text, Theme::Styles().label, width) + 40);
  {
    // The scroll view lasts as long as this variable. The block ends it before the buttons, which
    // therefore stay in place below.
    const auto scrolled = gui.Scroll(content, {content.width - BarWidth, height}, scroll);
    FollowDrag({0, 0, content.width - BarWidth, height});
    gui.Text({4, 0, width, height - 40}, text, Theme::Styles().label);
    // Counts from the moment Observe first saw the question: of 30000 milliseconds, 17.6 seconds
    // are left after 12.4, shown as 18. A limit of zero shows no countdown, and Observe does not
    // let such a question expire.
    const double left = std::max(0.0, question->milliseconds / 1000.0 - (c.Now() - confirmationAt));
    if (question->milliseconds > 0)
      Theme::Text({4, height - 32, width, 24}, L::F("Осталось {0:0} сек.", std::ceil(left)), true);
  }
  // Two halves and a gap of 8 fill the content width: for a panel of 560, 262 + 8 + 262 = 532.
  const float half = (panel.width - 36) / 2, top = panel.MaxY() - RowPitch;
  // Neither button can be pressed while an answer is on its way.
  gui.enabled = !answering;
  if (Theme::Button({content.x, top, half, ButtonHeight}, answering ? L::T("Отправляем…") : L::T("Принять"), true))
    Answer(question, true).Detach();
  if (Theme::Button({content.x + half + 8, top, half, ButtonHeight}, L::T("Отказаться")))
    Answer(question, false).Detach();
}

void WorldActionsPanel::DrawRestartPoints(const Rect& panel) {
  constexpr float FirstRow = 28;
  gui::Gui& gui = c.engine.gui;
  const Rect content = ContentOf(panel, 44);
  // Drawn before the check for an empty list, so the notice shows in both cases.
  Theme::Text({content.x, panel.MaxY() - 36, content.width, 30}, notice, true);
  const std::vector<RestartPoint> points = AllowedPoints();
  if (points.empty()) {
    return Theme::Header({content.x, content.Center().y - 24, content.width, 48},
                         L::T("Ожидаем доступные места воскрешения"),
                         L::T("Сервер сообщит, где персонаж может появиться."));
  }
  // Five points need 5 × 48 + 28 = 268, which already scrolls in a panel 380 high, where the
  // content has 266.
  const Vec2 inner(content.width - BarWidth, std::max(content.height, float(points.size()) * RowPitch + FirstRow));
  const auto scrolled = gui.Scroll(content, inner, scroll);
  FollowDrag({0, 0, inner.x, inner.y});
  Theme::Text({4, 0, inner.x - 8, 22}, L::T("Выбери доступное место."), true);
  // The rows stay visible but locked until EndWait clears the time.
  gui.enabled = !awaitingSince;
  for (float top = FirstRow; const RestartPoint& point : points) {
    if (Theme::Button({0, top, inner.x - 4, ButtonHeight}, point.title, point.type == 0)) Restart(point.type).Detach();
    top += RowPitch;
  }
}

}  // namespace orvessa
