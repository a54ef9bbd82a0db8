# Water mirrors the sky in moving ripples. The first texture coordinate of a vertex is the depth there, in metres.
shader Mobile/Water
queue 2990
tag RenderType Transparent
keywords _WATER_SIMPLE
property _BaseMap texture grey
property _BaseMap_ST vec4
property _NormalMap texture flat
property _FoamMap texture black
property _ShallowColor vec4 0.1 0.34 0.33 1
property _DeepColor vec4 0.015 0.075 0.11 1
property _Look vec4 1 1 160 1        # height and speed of the ripples, sharpness of the sun's glitter, clearness
property _Exposure float             # 1: open to the wind
global _AirMiddle vec4
global _AirZenith vec4
global _AirGlow vec4
pass Main blend 5 10 write 0 cull 0
--- vertex
out vec3 fromCamera;
out float depth;
void main() {
  fromCamera = FromCamera();
  depth = Uv0.x;
  gl_Position = ClipPosition();
}
--- fragment
include Mobile/WorldAir
in vec3 fromCamera;
in float depth;
out vec4 color;

vec2 Slope(vec2 at) { return texture(_NormalMap, at).xy * 2.0 - 1.0; }

void main() {
  vec3 position = CameraPosition + fromCamera, view = normalize(fromCamera);
  float time = Time * _Look.y;
  vec2 slope = Slope(position.xz * vec2(0.16, 0.31) + time * vec2(0.008, -0.021));
#ifndef _WATER_SIMPLE
  slope += 0.7 * Slope(position.zx * vec2(0.83, 0.41) + time * vec2(-0.034, -0.013));
#endif
  slope *= _Look.x * (0.11 + 0.07 * _Exposure);
  vec3 normal = normalize(vec3(slope.x, 1.0, slope.y)), mirrored = reflect(view, normal);
  mirrored.y = abs(mirrored.y);

  float clear = exp(-max(depth, 0.0) * 2.2 / _Look.w);
  vec3 light = Ambient(vec3(0.0, 1.0, 0.0)) + SunColor * SunDirection.y * 0.5;
  vec3 water = mix(_DeepColor.rgb, _ShallowColor.rgb, clear * 0.6) * light;
#ifndef _WATER_SIMPLE
  water *= 0.8 + texture(_BaseMap, position.xz * 0.1 * _BaseMap_ST.xy + _BaseMap_ST.zw).rgb;
#endif
  float grazing = 1.0 - abs(dot(view, normal));
  grazing *= grazing * grazing;
  float mirror = 0.1 + 0.6 * grazing * (0.3 + 0.7 * grazing);
  water = mix(water, AirColor(mirrored), mirror);
  // The sun's path lies where its glow does: lower than the sun itself.
  float glitter = pow(max(dot(mirrored, normalize(SunDirection * vec3(1.0, 0.6, 1.0))), 1e-4), _Look.z);
  water += SunColor * (0.4 * smoothstep(0.15, 0.7, glitter));
  float cover = max(1.0 - 0.8 * clear * clear, mirror);
#ifndef _WATER_SIMPLE
  float shore = 1.0 - depth / (0.05 + 0.02 * sin(time * 1.1 + position.x * 1.7 + position.z));
  float foam = 0.55 * smoothstep(0.95, 1.05, shore + texture(_FoamMap, position.xz * 0.9 + slope).r);
  water = mix(water, light * 0.7, foam);
  cover = max(cover, foam);
#endif
  vec4 haze = Haze(position);
  color = vec4(mix(Tamed(water), haze.rgb, haze.a), max(cover, haze.a) * _ShallowColor.a);
}
