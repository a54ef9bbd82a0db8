/*
 * Assembles the GLSL for one stage of a shader variant, and translates compiler logs back to the
 * shader's files. StageCode puts the defines first, since the shared code after them depends on
 * these, then the declarations of the properties, then the shader's own code. In the vertex stage,
 * the shader's main is renamed to engineMain, and a generated main calls it once the object's
 * matrix and the values of the instance are ready. Data for bones and instances comes from one
 * texture, addressed by a running texel number.
 */
#include "engine/render/gpu/shader_code.h"

#include "engine/render/declaration_lines.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

// EngineView has to match ViewValues in its std140 layout: Time fills the fourth float after
// CameraPosition, the two vec2 share one Vec4, and each vec3 of sun and fog starts a new one.
// engineTexel wraps the number at the texture's width, so with 1024 texels a row, texel 2050 is
// column 2 of row 2. engineRows puts the rows of a matrix into columns, which is why its users
// transpose the result. Shadows fade over the last tenth of their distance: at 95 of 100 metres,
// half the strength is left.
constexpr std::string_view BothStages = R"(
precision highp float;
precision highp int;
precision highp sampler2D;
precision highp sampler2DArray;
precision highp sampler2DShadow;

layout(std140, binding = 0) uniform EngineView {
  mat4 ViewProjection, engineWorldToShadow;
  vec3 CameraPosition; float Time;
  vec2 ScreenSize, engineFog;
  vec3 SunDirection, SunColor, FogColor;
  vec4 engineShadow;
  vec4 engineProbe[9];
};
layout(binding = ENGINE_DATA_UNIT) uniform sampler2D engineData;
layout(binding = ENGINE_SHADOW_UNIT) uniform sampler2DShadow engineShadowMap;
uniform mat4 engineObjectToWorld, engineWorldToObject;
uniform vec4 engineDraw;  // first texel of its data, texels per instance, weights per vertex, receives shadows

vec4 engineTexel(int at) { return texelFetch(engineData, ivec2(at % ENGINE_DATA_WIDTH, at / ENGINE_DATA_WIDTH), 0); }
mat3x4 engineRows(int at) { return mat3x4(engineTexel(at), engineTexel(at + 1), engineTexel(at + 2)); }

float SunShadow(vec3 position, vec3 normal) {
  float strength = engineShadow.x * engineDraw.w;
  if (strength <= 0.0) return 1.0;
  // Stepping off the surface keeps it from shading itself.
  vec3 at = (engineWorldToShadow * vec4(position + normal * engineShadow.y, 1.0)).xyz;
  strength *= clamp((1.0 - distance(position, CameraPosition) / engineShadow.z) * 10.0, 0.0, 1.0);
  return mix(1.0, textureLod(engineShadowMap, at, 0.0), strength);
}
vec3 Sunlight(vec3 position, vec3 normal) {
  return SunColor * (max(dot(normal, SunDirection), 0.0) * SunShadow(position, normal));
}
vec3 Ambient(vec3 n) {
  return max(vec3(0.0), (engineProbe[0] + engineProbe[1] * n.y + engineProbe[2] * n.z + engineProbe[3] * n.x +
                         engineProbe[4] * (n.x * n.y) + engineProbe[5] * (n.y * n.z) +
                         engineProbe[6] * (3.0 * n.z * n.z - 1.0) + engineProbe[7] * (n.x * n.z) +
                         engineProbe[8] * (n.x * n.x - n.y * n.y)).rgb);
}
float FogAmount(vec3 position) { return clamp((distance(position, CameraPosition) - engineFog.x) * engineFog.y, 0.0, 1.0); }
vec3 Fogged(vec3 color, vec3 position) { return mix(color, FogColor, FogAmount(position)); }
vec4 Fogged(vec4 color, vec3 position) { return vec4(Fogged(color.rgb, position), color.a); }
vec3 ToScreen(vec3 c) {
  c = max(c, 0.0);
  return mix(c * 12.92, 1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, greaterThan(c, vec3(0.0031308)));
}
vec4 ToScreen(vec4 c) { return vec4(ToScreen(c.rgb), c.a); }
vec3 ToLinear(vec3 c) { return mix(c / 12.92, pow((max(c, 0.0) + 0.055) / 1.055, vec3(2.4)), greaterThan(c, vec3(0.04045))); }
vec4 ToLinear(vec4 c) { return vec4(ToLinear(c.rgb), c.a); }
)";

// With 2 weights per vertex, step yields 1, 1, 0, 0, and the remaining weights are scaled to a sum
// of 1. A vertex without weight uses the object's matrix. A bone takes three texels, so bone 5 of
// data starting at 100 begins at 115. For instances of 5 texels starting at 100, instance 2 begins
// at 110. WorldNormal builds its matrix from cross products, which keeps normals upright under
// uneven scaling without an inverse. The sign of the determinant corrects mirrored objects.
// ObjectToWorld is a plain variable here, valid only after the generated main has set it.
constexpr std::string_view VertexStage = R"(
layout(location = 0) in vec3 Position;
layout(location = 1) in vec3 Normal;
layout(location = 2) in vec4 Tangent;
layout(location = 3) in vec4 VertexColor;
layout(location = 4) in vec4 Uv0;
layout(location = 5) in vec4 Uv1;
layout(location = 6) in vec4 Uv2;
layout(location = 7) in vec4 Uv3;

#if defined(SKINNED)
layout(location = ENGINE_BONES) in vec4 engineBones;
layout(location = ENGINE_WEIGHTS) in vec4 engineWeights;
mat4 enginePlace() {
  vec4 weights = engineWeights * step(vec4(1.0, 2.0, 3.0, 4.0), vec4(engineDraw.z));
  float sum = dot(weights, vec4(1.0));
  if (sum <= 0.0) return engineObjectToWorld;
  weights /= sum;
  ivec4 at = int(engineDraw.x) + 3 * ivec4(engineBones);
  return mat4(transpose(engineRows(at.x) * weights.x + engineRows(at.y) * weights.y + engineRows(at.z) * weights.z +
                        engineRows(at.w) * weights.w));
}
#elif defined(INSTANCED)
flat out int engineInstance;
mat4 enginePlace() {
  engineInstance = int(engineDraw.x) + gl_InstanceID * int(engineDraw.y);
  return mat4(transpose(engineRows(engineInstance)));
}
#else
mat4 enginePlace() { return engineObjectToWorld; }
#endif

mat4 ObjectToWorld;
#if defined(SKINNED) || defined(INSTANCED)
#define WorldToObject inverse(ObjectToWorld)
#else
#define WorldToObject engineWorldToObject
#endif
vec3 WorldPosition() { return (ObjectToWorld * vec4(Position, 1.0)).xyz; }
vec3 WorldNormal() {
  vec3 x = ObjectToWorld[0].xyz, y = ObjectToWorld[1].xyz, z = ObjectToWorld[2].xyz;
  vec3 normal = mat3(cross(y, z), cross(z, x), cross(x, y)) * Normal;
  return normal * inversesqrt(max(dot(normal, normal), 1e-30)) * (dot(x, cross(y, z)) < 0.0 ? -1.0 : 1.0);
}
// A kilometre from the origin, places are too coarse for the depth test. Their distances from the camera are not.
vec3 FromCamera() { return mat3(ObjectToWorld) * Position + (ObjectToWorld[3].xyz - CameraPosition); }
vec4 ToClip(vec3 fromCamera) { return ViewProjection * vec4(fromCamera, 0.0) + ViewProjection * vec4(CameraPosition, 1.0); }
vec4 ClipPosition() { return ToClip(FromCamera()); }
#define main engineMain
)";

// The matrix of an instance is fetched again from its texel number instead of being passed between
// the stages. These are macros, so each mention of ObjectToWorld repeats the three fetches.
// Skinned variants see the object's matrix here, not that of the bones.
constexpr std::string_view FragmentStage = R"(
#if defined(INSTANCED)
flat in int engineInstance;
#define ObjectToWorld mat4(transpose(engineRows(engineInstance)))
#define WorldToObject inverse(ObjectToWorld)
#else
#define ObjectToWorld engineObjectToWorld
#define WorldToObject engineWorldToObject
#endif
)";

// The value 1 lets shaders test a name with #if as well as with #ifdef.
std::string Define(std::string_view name, int value = 1) { return Concat("#define ", name, " ", value, "\n"); }

// In plain and skinned variants, the same property is an ordinary uniform.
bool IsPerInstance(const ShaderProperty& property, Geometry geometry) {
  return geometry == Geometry::Instanced && property.scope == ShaderProperty::Scope::Instance;
}

std::string Declaration(const ShaderProperty& property, Geometry geometry, ShaderStage stage) {
  // Indexed by ShaderProperty::Kind, so the order has to follow that enum.
  constexpr std::array<std::string_view, 5> Types{"float", "vec4", "mat4", "sampler2D", "sampler2DArray"};
  const std::string_view perInstance = stage == ShaderStage::Vertex ? "flat out " : "flat in ";
  return Concat(IsPerInstance(property, geometry) ? perInstance : "uniform ", Types[static_cast<int>(property.kind)],
                " ", property.id.Name(), property.length > 0 ? Concat("[", property.length, "]") : "", ";\n");
}

// The values of an instance follow the three rows of its matrix.
std::string VertexEntry(const ShaderSource& source, Geometry geometry) {
  // Lifts the renaming of main that VertexStage put in place. enginePlace has to run first,
  // because it also sets engineInstance, from which the values below are fetched.
  std::string code = "#undef main\nvoid main() {\n  ObjectToWorld = enginePlace();\n";
  // Each property of an instance takes a whole texel, even a float. A float followed by a vector
  // gives texel 3, of which x is used, and texel 4. Whatever fills the data must keep to this
  // order.
  int texel = 3;
  for (const ShaderProperty& property : source.properties)
    if (IsPerInstance(property, geometry))
      code += Concat("  ", property.id.Name(), " = engineTexel(engineInstance + ", texel++, ")",
                     property.kind == ShaderProperty::Kind::Float ? ".x;\n" : ";\n");
  return code + "  engineMain();\n}\n";
}

}  // namespace

std::string StageCode(const ShaderSource& source, int pass, std::uint64_t keywordBits, Geometry geometry,
                      ShaderStage stage) {
  const bool isVertex = stage == ShaderStage::Vertex;
  // GLSL accepts the version only at the very start, so nothing may be put before it.
  std::string code = "#version 320 es\n";
  code += Define("ENGINE_DATA_UNIT", FrameDataUnit) + Define("ENGINE_SHADOW_UNIT", ShadowUnit) +
          Define("ENGINE_DATA_WIDTH", FrameDataWidth) + Define("ENGINE_BONES", BonesLocation) +
          Define("ENGINE_WEIGHTS", WeightsLocation);
  code += Define(isVertex ? "VERTEX" : "FRAGMENT") + Define("PASS_" + source.passes[pass].name);
  if (geometry != Geometry::Plain) code += Define(geometry == Geometry::Skinned ? "SKINNED" : "INSTANCED");
  // Bit i stands for source.keywords[i]: bits 101 define the first and the third keyword.
  for (std::size_t i = 0; i < source.keywords.size(); ++i)
    if (keywordBits >> i & 1) code += Define(source.keywords[i]);

  code += BothStages;
  code += isVertex ? VertexStage : FragmentStage;
  for (const ShaderProperty& property : source.properties) code += Declaration(property, geometry, stage);
  code += source.common;
  code += isVertex ? source.passes[pass].vertex : source.passes[pass].fragment;
  // Starts the count anew, or the generated lines would be numbered on from the end of the
  // shader's code.
  if (isVertex) code += "#line 1\n" + VertexEntry(source, geometry);
  return code;
}

std::string WithFileNames(std::string_view log, const ShaderSource& source) {
  std::string named;
  for (DeclarationLines lines(log, {}); lines.Next();) {
    std::string_view line = lines.Text();
    // Some drivers write "ERROR: 0:12: text", others "0:12(5): text". Without the prefix, both
    // begin alike.
    if (line.starts_with("ERROR: ")) line.remove_prefix(line.find(' ') + 1);
    // The number ends at a colon or a bracket, so "0:12(5)" gives "12".
    const std::string_view digits = line.starts_with("0:") ? line.substr(2, line.find_first_of(":(", 2) - 2) : "";
    const std::optional<std::uint32_t> number = ParseDigits<std::uint32_t>(digits);
    if (number && *number / ShaderSource::LinesPerFile < source.files.size())
      named += Concat("\n", source.files[*number / ShaderSource::LinesPerFile], ":",
                      *number % ShaderSource::LinesPerFile, line.substr(2 + digits.size()));
    else
      named += Concat("\n", line);
  }
  return named;
}

}  // namespace engine
