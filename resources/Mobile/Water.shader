# Water that reflects the sky in moving ripples. The first texture coordinate of a vertex is the water depth in metres.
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
global _OVSea vec4
global _OVSeaWind vec4
global _OVSeaLayers vec4
global _OVSeaFine vec4
global _OVSeaSwell vec4
global _OVSeaMap texture black
global _OVSeaMapST vec4
global _OVIceMoon vec4
global _OVMoonDir vec4
pass Main blend sourceAlpha restOfSourceAlpha write off cull none
--- vertex
out vec3 fromCamera;
out float depth, open;
void main() {
  fromCamera = FromCamera();
  depth = Uv0.x;
  open = _Exposure * _OVSea.w * textureLod(_OVSeaMap, WorldPosition().xz * _OVSeaMapST.xy + _OVSeaMapST.zw, 0.0).r;
  gl_Position = ClipPosition();
}
--- fragment
include Mobile/WorldAir
include Mobile/WorldLamps
in vec3 fromCamera;
in float depth, open;
out vec4 color;

vec2 Slope(vec2 at) { return texture(_NormalMap, at).xy * 2.0 - 1.0; }

void main() {
  vec3 position = CameraPosition + fromCamera, view = normalize(fromCamera);
  vec2 at = position.xz - _OVSeaFine.zw;
  float time = Time * _Look.y, rough = _OVSea.x * open;
  vec2 slope = Slope(at * vec2(0.16, 0.31) + _OVSeaLayers.zw + time * vec2(0.004, -0.012));
#ifndef _WATER_SIMPLE
  slope += (0.6 + 0.5 * _OVSea.y * open) * Slope(at.yx * vec2(0.83, 0.41) + _OVSeaFine.yx + time * vec2(-0.02, -0.008));
#endif
  // Three long waves run with the wind, each at a slightly different angle.
  vec2 wind = _OVSeaWind.xy, aside = vec2(-wind.y, wind.x);
  vec3 swell = sin(vec3(0.3927, 0.6283, 0.9666) * (dot(at, wind) + vec3(0.0, 0.4, -0.5) * dot(at, aside) + 0.5 * slope.x) * 3.0 + _OVSeaSwell.xyz);
  float crest = dot(swell, vec3(0.45, 0.33, 0.22));
  slope = slope * _Look.x * (0.11 + 0.04 * _Exposure + 0.16 * rough) + wind * (0.3 * rough * crest);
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
  // Glitter of the sun, at night of the moon. Like the glow in the sky, it is centred below the light itself.
  vec3 shining = _OVIceMoon.w > 0.0 && _OVMoonDir.w > 0.5 ? _OVIceMoon.xyz : SunDirection;
  float glitter = pow(max(dot(mirrored, normalize(shining * vec3(1.0, 0.6, 1.0))), 1e-4), _Look.z * (1.0 - 0.6 * _OVMoonDir.w));
  water += SunColor * ((0.4 + 0.8 * _OVMoonDir.w) * smoothstep(0.15, 0.7, glitter)) + 0.3 * LampImages(position, mirrored);
  float cover = max(1.0 - 0.8 * clear * clear, mirror);
#ifndef _WATER_SIMPLE
  float shore = 1.0 - depth / (0.05 + 0.12 * rough * (1.0 + crest) + 0.02 * sin(time * 1.1 + position.x * 1.7 + position.z));
  float caps = crest * rough * 1.25 - 0.45;
  float foam = 0.55 * smoothstep(0.95, 1.05, max(shore, caps) + texture(_FoamMap, at * 0.9 + _OVSeaWind.zw + slope).r);
  water = mix(water, light * 0.9, foam);
  cover = max(cover, foam);
#endif
  vec4 haze = Haze(position);
  color = vec4(mix(Tamed(water), haze.rgb, haze.a), max(cover, haze.a) * _ShallowColor.a);
}
