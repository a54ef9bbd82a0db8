/*
 * Shows a moving scene in layers behind the sign-in screens. Its stage has a fixed size, and Fit
 * scales it to cover the host. It is built at once, or by the first Tick after all prepared
 * pictures have finished loading. From then on Tick advances a clock and eases `look` towards the
 * pointer, and Paint computes the moving layers from these two values, so no rounding errors add
 * up in their positions.
 */
#include "ui/auth/auth_parallax_background.h"

#include <algorithm>
#include <cmath>

#include "engine/engine.h"
#include "engine/resources.h"
#include "engine/ui/controls/image.h"
#include "runtime/errors.h"

namespace orvessa {
namespace {

using parallax::StageHeight;
using parallax::StageWidth;

constexpr Color Night{0.047f, 0.102f, 0.188f, 1};
// No smaller levels: the pictures are shown near their own size, and creating levels would delay the start. As plain
// data they are drawn without a conversion to linear light, which is much cheaper.
constexpr PictureOptions Loaded{.linear = true, .levels = false};
// The longest step limits what one frame may advance: after a pause of 2 seconds the scene moves
// on by 0.05 and does not jump.
constexpr double LongestStep = 0.05, IdleSeconds = 7;
// Shares of the remaining way, per second.
constexpr float ReturnRate = 0.6f, FollowRate = 2.2f;

// Places and sizes are in stage units. `speed.x` is in units per second, while PaintBirds uses
// only 0.13 of `speed.y`. `sway` is in radians per second and `phase` in radians, and `bob` is the
// height of the swing.
struct Bird {
  Vec2 start, size, speed;
  float bob, sway, phase;
  bool soars;  // beats its wings slowly, and leans less
};

// Row i describes parallax::Birds[i], so both must keep the same order.
const std::array<Bird, parallax::Birds.size()> Flock{{{{880, 235}, {568, 296}, {-29, -1.1f}, 7, 0.38f, 0.4f, true},
                                                      {{25, 100}, {555, 211}, {36, 1.3f}, 8, 0.32f, 2.1f, true},
                                                      {{102, 364}, {209, 104}, {42, -0.7f}, 9, 0.64f, 3.2f},
                                                      {{849, 456}, {178, 78}, {-48, -0.9f}, 6, 0.85f, 4.8f},
                                                      {{383, 550}, {172, 61}, {31, -0.6f}, 4, 0.7f, 1.6f},
                                                      {{1139, 566}, {71, 39}, {-53, -0.5f}, 3, 0.85f, 5.4f}}};

std::string PathOf(const parallax::Cutout& cutout) { return std::string(parallax::Folder) + cutout.name; }

float Sine(double radians) { return float(std::sin(radians)); }
// Brings a value into 0 to `span`, also from below: -50 with a span of 1000 gives 950. The clamp
// catches rounding at the ends. The value is a double because the running time keeps growing.
float Wrapped(double value, double span) {
  return float(std::clamp(value - span * std::floor(value / span), 0.0, span));
}

void Arrange(const Ref<Element>& element, Rect area) {
  element->SetPickable(false);
  element->Set(style::Position, Position::Absolute).Set(style::Left, area.x).Set(style::Top, area.y);
  element->Set(style::Width, area.width).Set(style::Height, area.height);
}

// By default a layer is as large as the stage, so pictures and pivots inside it can be given in
// stage coordinates.
template <class T = Element, class... Args>
Ref<T> Layer(const Ref<Element>& parent, const std::string& name, Vec2 size = {StageWidth, StageHeight},
             Args&&... args) {
  const Ref<T> layer = parent->Add<T>(std::forward<Args>(args)...);
  layer->SetName("parallax-" + name);
  Arrange(layer, {0, 0, size.x, size.y});
  return layer;
}

void Origin(const Ref<Element>& layer, float x, float y) { layer->Set(style::TransformOrigin, {x, y}); }

void Move(const Ref<Element>& layer, Vec2 offset, Vec2 scale, float degrees = 0) {
  layer->Set(style::Translate, {offset.x, offset.y}).Set(style::Scale, scale).Set(style::Rotate, degrees);
}

/// Creates a tone that is clear in the middle and dark at the edges, with a little noise against visible bands.
Owned<Texture> CreateTone() {
  constexpr int Size = 256;
  ParallaxRandom random{12};
  Bytes pixels;
  pixels.reserve(Size * Size * 4);
  for (int row = 0; row < Size; ++row) {
    for (int column = 0; column < Size; ++column) {
      const float noise = float(random.NextBits() >> 24) / 255;
      // The clear centre lies a little to the right of and below the middle.
      const float distance = 2 * std::hypot(column / (Size - 1.0f) - 0.55f, row / (Size - 1.0f) - 0.64f);
      // The tone begins at distance 0.55 and is full at 1.35. The top left corner, at about 1.69,
      // gets an alpha of 56 to 60, while the centre has at most 4 from the noise.
      const float edge = std::clamp((distance - 0.55f) / 0.8f, 0.0f, 1.0f);
      pixels.insert(pixels.end(), {6, 19, 46, uint8_t(255 * (0.018f * noise + 0.22f * edge * edge))});
    }
  }
  return Texture::Create(
      {.name = "Auth parallax vignette", .format = TextureFormat::Rgba8, .width = Size, .height = Size, .linear = true},
      pixels);
}

}  // namespace

AuthParallaxPictures::AuthParallaxPictures() {
  using namespace parallax;
  // Has to name each cutout that Build shows. The mist is listed once, although two layers use it.
  std::vector<Cutout> wanted{Sky, Mist, Ship, RigLeft, RigRight, FrameTop, FrameBottom};
  wanted.insert(wanted.end(), parallax::Birds.begin(), parallax::Birds.end());
  for (const Cutout& cutout : wanted)
    pictures.push_back(Engine::Current().resources.PreparePicture(PathOf(cutout), Loaded, end.Token()));
}

// Cancels first, so that loads still running can stop. Only those that finished without an error
// have a texture to unload, and waiting for a finished one does not block.
AuthParallaxPictures::~AuthParallaxPictures() {
  end.Cancel();
  for (const Task<Ref<Texture>>& picture : pictures) {
    picture.Ignore();
    if (picture.IsCompleted() && !picture.Error()) Engine::Current().resources.Unload(picture.Wait());
  }
}

bool AuthParallaxPictures::AreReady() const {
  // A failed load also counts as completed. Picture then asks for the texture itself and throws if
  // there is none.
  return std::ranges::all_of(pictures, [](const auto& picture) { return picture.IsCompleted(); });
}

AuthParallaxBackground::AuthParallaxBackground(Ref<Element> host, Ref<Element> input, Start start)
    : host(host), input(input) {
  // This colour is all that shows until the stage is built.
  host->Set(style::BackgroundColor, Night);
  if (start == Start::WhenReady)
    pictures = std::make_unique<AuthParallaxPictures>();
  else
    Begin();
}

// Fit and Paint need the stage from Build, so the order matters. If a step throws, the half-built
// scene is removed before the error goes on. Dispose also drops the prepared pictures, so Tick
// does not try again.
void AuthParallaxBackground::Begin() {
  try {
    Build();
    Listen();
    Fit();
    Paint();
  } catch (...) {
    Dispose();
    throw;
  }
}

// Later children cover earlier ones, so the order of creation is the order of depth, from the sky
// to the frame.
void AuthParallaxBackground::Build() {
  host->Set(style::Overflow, Overflow::Hidden);
  stage = Layer(host, "stage");
  stage->Set(style::Overflow, Overflow::Hidden);
  // Fit computes its offset for a stage that scales from the top left corner.
  Origin(stage, 0, 0);
  sky = Picture(stage, parallax::Sky);
  // Both mists use the same cutout, so the name given by Picture is replaced to keep them apart.
  const auto mist = [&](std::string_view name, float opacity) {
    const Ref<Element> layer = Picture(stage, parallax::Mist);
    layer->SetName(name);
    layer->Set(style::Opacity, opacity);
    Origin(layer, 0.5f * Width, 0.66f * Height);
    return layer;
  };
  mistBack = mist("parallax-mist-back", 0.62f);
  mistFront = mist("parallax-mist-front", 0.35f);
  air = Layer<ParallaxAir>(stage, "air");
  for (size_t i = 0; i < birds.size(); ++i) birds[i] = Picture(stage, parallax::Birds[i], Flock[i].size);

  // The ropes are children of this group and so follow the ship's movement, adding only their own
  // turn around their pivots.
  ship = Layer(stage, "ship-group");
  Origin(ship, 0.53f * Width, 0.88f * Height);
  Picture(ship, parallax::Ship);
  ropeLeft = Picture(ship, parallax::RigLeft);
  Origin(ropeLeft, 380, 352);
  ropeRight = Picture(ship, parallax::RigRight);
  Origin(ropeRight, 1190, 282);

  toneTexture = CreateTone();
  Layer<Image>(stage, "tone", {Width, Height}, Sprite{toneTexture}, Image::Fit::Stretch);
  Picture(stage, parallax::FrameTop);
  Picture(stage, parallax::FrameBottom);
}

Ref<Element> AuthParallaxBackground::Picture(const Ref<Element>& parent, const parallax::Cutout& cutout, Vec2 size) {
  const Ref<Texture> texture = Engine::Current().resources.Picture(PathOf(cutout), Loaded);
  if (!texture) throw InvalidOperationError(std::string("Missing authentication parallax layer: ") + cutout.name);
  // Noted before any element is made, so that Dispose unloads it even if a later step fails. A
  // cutout used twice is noted twice, once for each request.
  textures.push_back(texture);
  const Ref<Element> layer = Layer(parent, cutout.name, size);
  const Ref<Image> image = layer->Add<Image>(Sprite{texture}, Image::Fit::Stretch);
  Arrange(image, {cutout.x, cutout.y, cutout.width, cutout.height});
  return layer;
}

void AuthParallaxBackground::Listen() {
  const auto aim = [this](const PointerEvent& event) { Aim(event); };
  // A mouse keeps steering after its button is released.
  const auto release = [this](const PointerUp& event) { pointerActive &= event.pointer == MousePointer; };
  handlers.push_back(host->Listen<GeometryChanged>([this] { Fit(); }));
  // Caught on the way down, so the scene follows the pointer even where a control above it handles
  // the event.
  handlers.push_back(input->Listen<PointerMove>(aim, Phase::TrickleDown));
  handlers.push_back(input->Listen<PointerDown>(aim, Phase::TrickleDown));
  handlers.push_back(input->Listen<PointerUp>(release, Phase::TrickleDown));
  handlers.push_back(input->Listen<PointerCancel>([this] { ForgetPointer(); }, Phase::TrickleDown));
  // Leaving keeps the last target, which drifts back after the idle time. A cancelled pointer
  // resets it at once.
  handlers.push_back(input->Listen<PointerLeave>([this] { pointerActive = false; }));
}

void AuthParallaxBackground::Dispose() {
  // Handlers go first, as they use the stage, and the stage goes before the textures that its
  // images show.
  handlers.clear();
  Destroy(stage);
  for (const Ref<Texture>& texture : textures) {
    if (texture) Engine::Current().resources.Unload(texture);
  }
  textures.clear();
  pictures.reset();
  toneTexture = {};
}

void AuthParallaxBackground::Fit() {
  const Rect room = host->ContentRect();
  if (room.IsEmpty() || !stage) return;
  // The larger ratio covers the whole room. If the width needs 0.5 and the height 0.75, the stage
  // is scaled by 0.75 and overhangs equally at the left and right.
  const float scale = std::max(room.width / Width, room.height / Height);
  Move(stage, (room.Size() - Vec2(Width, Height) * scale) / 2.0f, Vec2(scale));
}

void AuthParallaxBackground::Aim(const PointerEvent& event) {
  if (!stage || host->ContentRect().IsEmpty()) return;
  pointerActive = true;
  // Measured on the scene's own clock, so time without animation does not count as idle.
  pointerTime = seconds;
  // Maps the place in the host to -1 to 1 on both axes: (600, 100) in a room of 800 by 400 gives
  // (0.5, -0.5). The clamp covers input beyond the host's edges.
  target = glm::clamp(2.0f * host->FromPanel(event.position) / host->ContentRect().Size() - 1.0f, -1.0f, 1.0f);
}

void AuthParallaxBackground::ForgetPointer() {
  pointerActive = false;
  target = Vec2(0);
}

void AuthParallaxBackground::Tick(double frameSeconds, bool animate) {
  if (!stage && pictures && pictures->AreReady()) Begin();
  if (!stage) return;
  // The picture stays as last painted, and the old aim is dropped so that it does not pull the
  // view when animation resumes.
  if (!animate) return ForgetPointer();
  const float step = float(std::clamp(frameSeconds, 0.0, LongestStep));
  seconds += step;
  if (!pointerActive && seconds - pointerTime > IdleSeconds) target -= target * (step * ReturnRate);
  // Covers a share of the remaining way. With the longest step this is 0.05 * 2.2 = 0.11, so it
  // cannot overshoot.
  look += (target - look) * (step * FollowRate);
  Paint();
  air->Tick(step);
}

void AuthParallaxBackground::Paint() {
  const double t = seconds;
  // Slow waves are added to the look, so the scene drifts even without a pointer.
  const Vec2 lean = look + Vec2(0.35f * Sine(0.14 * t), 0.28f * Sine(0.11 * t + 0.8));
  // Each layer answers the lean with its own strength, which gives depth: for a lean of 1 to the
  // right, the sky shifts by -15, the back mist by -39 and the front mist by 51. The enlargement
  // gives some room at the edges for these shifts.
  Move(sky, Vec2(14 * Sine(0.075 * t), 6 * Sine(0.055 * t)) + Vec2(-15, -10) * lean, Vec2(1.062f));
  Move(mistBack, Vec2(44 * Sine(0.2 * t) + 24 * Sine(0.051 * t), 7 * Sine(0.24 * t)) + Vec2(-39, -18) * lean,
       Vec2(1.135f));
  // The negative scale mirrors the picture, so the two mists do not look alike.
  Move(mistFront, Vec2(-71 * Sine(0.16 * t + 1.3), 16 * Sine(0.21 * t + 1.5)) + Vec2(51, -23) * lean, {-1.17f, 1.17f});
  Move(ship, Vec2(3 * Sine(0.36 * t), 5 * Sine(0.92 * t) + 2.1f * Sine(1.47 * t)) + Vec2(15, 7) * lean, Vec2(1.017f),
       0.24f * Sine(0.63 * t) + 0.07f * Sine(1.07 * t));
  Move(ropeLeft, Vec2(0), Vec2(1), 0.43f * Sine(0.98 * t + 0.5));
  Move(ropeRight, Vec2(0), Vec2(1), 0.36f * Sine(0.74 * t + 2));
  PaintBirds(lean);
}

void AuthParallaxBackground::PaintBirds(Vec2 lean) {
  // A bird that leaves on one side comes back on the other, after a way beyond both edges.
  constexpr float Margin = 120, Beyond = 320, Heights = 660;
  for (size_t i = 0; i < birds.size(); ++i) {
    const Bird& bird = Flock[i];
    const float swing = Sine(bird.sway * seconds + bird.phase), hidden = bird.size.x + Margin;
    const double flown = bird.start.x + hidden + bird.speed.x * seconds + (bird.soars ? 13 : 30) * lean.x;
    // Runs from the bird's width plus 120 left of the stage to 200 beyond its right edge. Both
    // ends are out of sight, so the jump between them is not seen.
    const float x = Wrapped(flown, bird.size.x + Width + Beyond) - hidden;
    // The height wraps within 120 to 780, before the swing and the lean are added.
    const float y = Margin + Wrapped(bird.start.y - Margin + 0.13 * bird.speed.y * seconds, Heights);
    // Wing beats are only a slight stretch in height, by at most 1.7 percent.
    const float beat = 0.017f * Sine((bird.soars ? 1.6 : 3.4) * seconds + bird.phase);
    Move(birds[i], {x, y + swing * bird.bob - 17 * lean.y}, {1, 1 + beat}, 1.8f * swing);
  }
}

}  // namespace orvessa
