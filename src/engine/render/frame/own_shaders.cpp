/*
 * Holds the texts of the built-in shaders, each with a vertex and a fragment stage, and hands them
 * out by enum value. Names such as ClipPosition, ToScreen, Uv0 and ScreenSize are used but not
 * declared in the texts, so whatever compiles them has to supply them.
 */
#include "engine/render/frame/own_shaders.h"

#include <array>

namespace engine {
namespace {

// It writes no colour, only depth. MeshDrawer falls back on it, so that things whose shader has no
// shadow pass can still cast shadows.
constexpr std::string_view PlainShape = R"(shader Engine/PlainShape
--- vertex
void main() { gl_Position = ClipPosition(); }
--- fragment
void main() {}
)";

// Averages a grid of taps centred on each point, then tints the result. Two taps 0.01 apart in u
// lie 0.005 to the left and 0.005 to the right; a single one reads the point itself. Both counts
// must be at least 1, since the sum is divided by their product.
constexpr std::string_view CanvasPicture = R"(shader Engine/CanvasPicture
property _Picture texture
property _From vec4     # u, v, width, height
property _Taps vec4     # how many in u and v, and how far apart
property _Tint vec4
property _SrcBlend blend one
property _DstBlend blend zero
pass Main blend _SrcBlend _DstBlend test off write off cull none
--- vertex
out vec2 uv;
void main() {
  uv = _From.xy + Uv0.xy * _From.zw - (_Taps.xy - 1.0) * _Taps.zw * 0.5;
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
out vec4 color;
void main() {
  vec4 sum = vec4(0.0);
  for (float y = 0.0; y < _Taps.y; ++y)
    for (float x = 0.0; x < _Taps.x; ++x) sum += textureLod(_Picture, uv + vec2(x, y) * _Taps.zw, 0.0);
  color = sum / (_Taps.x * _Taps.y) * _Tint;
}
)";

// Positions are in pixels from the top left: on a screen of 800 by 600, (0, 0) becomes (-1, 1) and
// (800, 600) becomes (1, -1). `source` is flat, so it is not blended between vertices and can be
// compared exactly: 1 for glyphs, 2 for pictures, anything else for plain colour.
constexpr std::string_view DrawList = R"(shader Engine/DrawList
keywords GLYPHS PICTURE AS_STORED LINEAR
property _Atlas texture black
property _Picture texture
pass Main blend sourceAlpha restOfSourceAlpha test off write off cull none
--- vertex
out vec2 uv;
out vec4 tint;
flat out float source;
void main() {
  uv = Uv0.xy;
  tint = VertexColor;
  source = Uv1.x;
  gl_Position = vec4(Position.xy / ScreenSize * vec2(2.0, -2.0) + vec2(-1.0, 1.0), 0.0, 1.0);
}
--- fragment
in vec2 uv;
in vec4 tint;
flat in float source;
out vec4 color;
void main() {
  color = tint;
  #ifdef GLYPHS
  float coverage = textureLod(_Atlas, uv, 0.0).r;
  if (source == 1.0) color.a *= coverage;
#endif
#ifdef PICTURE
  vec4 picture = texture(_Picture, uv);
#ifndef AS_STORED
  picture = ToScreen(picture);
#endif
  if (source == 2.0) color *= picture;
#endif
#ifdef LINEAR
  color = ToLinear(color);
#endif
}
)";

// Smoothing leaves a pixel alone when the contrast around it is below 0.04 or an eighth of the
// highest brightness: where that is 0.8, it takes 0.1. The contrast setting turns about middle
// grey, so a factor of 1.5 takes 0.38 to 0.48 and leaves 0.18 as it is. The floor of 1e-20 keeps
// negative colours, which the mixer can produce, out of pow, where they are undefined.
constexpr std::string_view FinishPicture = R"(shader Engine/FinishPicture
keywords SETTINGS SMOOTH SHARPEN ENCODE
property _Picture texture
property _Tone vec4     # factors of exposure, contrast and saturation, and the power that lifts shadows
property _Filter vec4
property _Mixer mat4
pass Main test off write off cull none
--- vertex
out vec2 uv;
void main() {
  uv = Uv0.xy;
  gl_Position = vec4(Position.xy * 2.0, 0.0, 1.0);
}
--- fragment
in vec2 uv;
out vec4 color;
const vec3 Luma = vec3(0.2126, 0.7152, 0.0722);
const float MiddleGrey = 0.18;

vec3 At(vec2 texels) { return textureLod(_Picture, uv + texels / vec2(textureSize(_Picture, 0)), 0.0).rgb; }
float Brightness(vec3 c) { return sqrt(dot(c, Luma)); }

// Blurs along an edge, never across it.
vec3 Smoothed(vec3 middle) {
  vec4 around = vec4(Brightness(At(vec2(-0.5, -0.5))), Brightness(At(vec2(0.5, -0.5))), Brightness(At(vec2(-0.5, 0.5))),
                     Brightness(At(vec2(0.5, 0.5))));
  float own = Brightness(middle);
  float low = min(own, min(min(around.x, around.y), min(around.z, around.w)));
  float high = max(own, max(max(around.x, around.y), max(around.z, around.w)));
  if (high - low < max(0.04, high * 0.125)) return middle;
  vec2 along = vec2(around.x + around.y - around.z - around.w, around.y + around.w - around.x - around.z);
  along /= max(length(along), 1e-5);
  vec3 close = (At(along * 0.5) + At(along * -0.5)) * 0.5;
  vec2 reach = clamp(along / max(min(abs(along.x), abs(along.y)) * 8.0, 1e-5), -2.0, 2.0) * 2.0;
  vec3 wide = close * 0.5 + (At(reach) + At(-reach)) * 0.25;
  return Brightness(wide) < low || Brightness(wide) > high ? close : wide;
}

// Stays between its neighbours, so that edges get no halo.
vec3 Sharpened(vec3 middle) {
  vec3 a = At(vec2(-1.0, 0.0)), b = At(vec2(1.0, 0.0)), c = At(vec2(0.0, -1.0)), d = At(vec2(0.0, 1.0));
  return clamp(middle + (middle - (a + b + c + d) * 0.25) * 0.8, min(middle, min(min(a, b), min(c, d))),
               max(middle, max(max(a, b), max(c, d))));
}

void main() {
  vec3 c = At(vec2(0.0));
#ifdef SMOOTH
  c = Smoothed(c);
#endif
#ifdef SHARPEN
  c = Sharpened(c);
#endif
#ifdef SETTINGS
  c = ((c * _Tone.x - MiddleGrey) * _Tone.y + MiddleGrey) * _Filter.rgb;
  c = mat3(_Mixer) * mix(vec3(dot(c, Luma)), c, _Tone.z);
  c = pow(max(c, 1e-20), vec3(_Tone.w));
#endif
#ifdef ENCODE
  c = ToScreen(c);
#endif
  color = vec4(c, 1.0);
}
)";

}  // namespace

std::string_view TextOf(OwnShader shader) {
  // The value of OwnShader is the index, so a new shader needs its text at the same place here,
  // and a higher OwnShaderCount.
  constexpr std::array<std::string_view, OwnShaderCount> Texts{PlainShape, CanvasPicture, DrawList, FinishPicture};
  return Texts[static_cast<int>(shader)];
}

}  // namespace engine
