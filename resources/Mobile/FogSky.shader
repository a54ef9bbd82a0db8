# The world's sky: the colour of the air, stars, the sun with its companion, the ice moon, the giant planet, flat clouds
# and lightning. Rare parts have keywords, so that they cost nothing on a fair day.
shader Mobile/FogSky
queue 1000
keywords _OV_CLOUDS _GLOOM _GLOBES
property _SkyTex texture black
property _SkyCirrus texture black
property _SkyHorizon texture black
property _SkyBodies texture white
property _SkyGiant texture white
global _OVSunDir vec4
global _OVMoonDir vec4
global _OVSunColor vec4
global _OVSunRays vec4
global _OVSkyParams vec4
global _OVBodies vec4
global _OVStar vec4
global _OVCompanion vec4
global _OVCompanionDir vec4
global _OVGiant vec4
global _OVGiantAxis vec4
global _OVGiantEquator vec4
global _OVIceMoon vec4
global _OVIceMoonLight vec4
global _OVCloudLit vec4
global _OVCloudShade vec4
global _OVCloudStyle vec4
global _OVCloudDrift vec4
global _OVCloudDrift2 vec4
global _OVHorizonDrift vec4
global _OVStorm vec4
global _OVBolt vec4
pass Main write off cull none
--- vertex
out vec3 direction;
void main() {
  direction = Position;
  gl_Position = ClipPosition();
}
--- fragment
include Mobile/WorldAir
in vec3 direction;
out vec4 color;

const float Turn = 6.2831853;
vec3 d;       // direction of this pixel
float pixel;  // its size, in radians

float Luck(vec3 seed) {
  seed = fract(seed * 0.1031);
  seed += dot(seed, seed.zyx + 31.32);
  return fract((seed.x + seed.y) * seed.z);
}
float Disc(vec3 centre, float radius) { return clamp((radius - distance(d, centre)) / pixel + 0.5, 0.0, 1.0); }
float Halo(vec3 centre, float radius) {
  float left = max(1.0 - distance(d, centre) / radius, 0.0);
  return left * left * left;
}

vec3 Stars() {
  const float Cells = 55.0;
  vec3 cell = floor(d * Cells);
  float luck = Luck(cell), size = max(luck - 0.9, 0.0) * 10.0;
  vec3 star = normalize(cell + 0.3 + 0.4 * fract(luck * vec3(91.0, 313.0, 977.0)));
  float twinkle = 0.8 + 0.2 * sin(Time * 2.0 + luck * 900.0);
  return mix(vec3(0.6, 0.75, 1.0), vec3(1.0, 0.85, 0.65), fract(luck * 57.0)) * (size * size * twinkle * Disc(star, 0.0005 + 0.0009 * size));
}

vec3 Sun(vec3 sky) {
  float radius = _OVBodies.y > 0.0 ? _OVStar.x : 0.15;
  vec3 light = mix(_OVSunColor.rgb, vec3(1.0, 0.95, 0.8), 0.55), off = d - _OVSunDir.xyz;
  float fan = off.y * inversesqrt(dot(off, off) + 1e-6);
  float rays = _OVSunRays.x * 0.2 * abs(fract(fan * 2.7 + Time * 0.004) - 0.5) * Halo(_OVSunDir.xyz, 1.1);
  float companion = _OVBodies.y * (Disc(_OVCompanionDir.xyz, 0.17 * radius * _OVCompanion.w) + 0.4 * Halo(_OVCompanionDir.xyz, 0.5 * radius));
  float seen = _OVSunDir.w * _OVSunDir.w * smoothstep(-0.005, 0.02, d.y);
  sky = mix(sky, light, seen * min(Disc(_OVSunDir.xyz, 0.22 * radius) + 0.8 * Halo(_OVSunDir.xyz, 2.0 * radius) + rays, 1.0));
  return mix(sky, vec3(1.0, 0.93, 0.88), seen * min(companion, 1.0) * 0.85);
}

// Draws a planet or moon. `body` is its direction and the tangent of its radius. Its dark side has the air's colour.
vec3 Globe(vec3 sky, vec3 air, vec4 body, sampler2D face, vec3 axis, vec3 equator, float spin, vec3 light, float brightness) {
  vec3 off = (d / max(dot(d, body.xyz), 0.01) - body.xyz) / body.w;
  float radius = length(off), inside = clamp((1.0 - radius) * body.w / pixel + 0.5, 0.0, 1.0);
  vec3 normal = off - body.xyz * sqrt(max(1.0 - radius * radius, 0.0));
  vec2 at = vec2(atan(dot(normal, equator), dot(normal, cross(axis, equator))) / Turn + spin, 0.5 + 0.5 * dot(normal, axis));
  float lit = 0.02 + 0.98 * smoothstep(-0.08, 0.55, dot(normal, light));
  float seen = smoothstep(0.0, 0.13, d.y) * _OVBodies.z * _OVBodies.z;
  vec3 surface = textureLod(face, at, 0.0).rgb * (lit * brightness);
  sky += textureLod(face, vec2(0.5), 0.0).rgb * (0.1 * brightness * seen * Halo(body.xyz, 3.0 * body.w));
  return mix(sky, air + surface * (1.0 - air), inside * seen);
}

vec3 Bodies(vec3 sky, vec3 air) {
  float brightness = mix(0.72, 0.45, _OVBodies.w);
  if (_OVGiant.w > 0.0 && dot(d, _OVGiant.xyz) > 0.7) {
    // Shifts the light so that the visible side is never fully dark.
    vec3 light = normalize(_OVSunDir.xyz - 1.1 * _OVGiant.xyz);
    sky = Globe(sky, air, _OVGiant, _SkyGiant, _OVGiantAxis.xyz, _OVGiantEquator.xyz, _OVGiantAxis.w, light, brightness);
  }
  if (_OVIceMoon.w > 0.0 && dot(d, _OVIceMoon.xyz) > 0.7) {
    vec3 side = normalize(cross(vec3(0.0, 1.0, 0.0), _OVIceMoon.xyz));
    sky = Globe(sky, air, _OVIceMoon, _SkyBodies, cross(_OVIceMoon.xyz, side), side, 0.0, _OVIceMoonLight.xyz, brightness * 1.35);
  }
  return sky;
}

#ifdef _OV_CLOUDS
// Share of the pixel in which `value` is above 0.
float Above(float value) { return clamp(value / max(fwidth(value), 0.004) + 0.5, 0.0, 1.0); }

vec3 Clouds(vec3 sky, vec3 air) {
  // Clouds take on some of the air's colour, and flash with lightning.
  vec3 lit = mix(_OVCloudLit.rgb * 0.9, air, 0.3) + 0.5 * _OVStorm.x, shade = mix(_OVCloudShade.rgb, air, 0.5) + 0.25 * _OVStorm.x;
  vec2 deck = d.xz / (max(d.y, 0.0) + 0.12);
  float high = smoothstep(0.05, 0.24, d.y);

  float veil = texture(_SkyCirrus, deck * 0.09 + _OVCloudDrift2.xy).r;
  sky = mix(sky, lit, 0.3 * high * Above(veil - 0.92 + 0.32 * _OVCloudStyle.y));

  float belt = atan(d.x, d.z) / Turn;
  float far = textureLod(_SkyHorizon, vec2(belt + _OVHorizonDrift.x, 0.5), 0.0).r;
  float near = textureLod(_SkyHorizon, vec2(belt + _OVHorizonDrift.y, 0.5), 0.0).g;
  float banks = 0.4 * smoothstep(0.01, 0.11, d.y);
  sky = mix(sky, lit, banks * clamp((far * 0.2 - d.y) / pixel, 0.0, 1.0));
  sky = mix(sky, shade, banks * clamp((near * 0.13 - d.y) / pixel, 0.0, 1.0));

  vec2 at = deck * 0.13 + _OVCloudDrift.xy;
  float swell = 0.12 * (texture(_SkyTex, deck * 0.17 + _OVCloudDrift.zw).g - 0.5) +
                _OVCloudStyle.w * (texture(_SkyTex, deck * 0.04 + _OVCloudDrift2.zw).b - 0.5);
  float edge = _OVCloudShade.a < 0.2 ? 0.08 + 2.0 * _OVCloudShade.a : 0.37 + 0.55 * _OVCloudShade.a;
  float heap = texture(_SkyTex, at).r + swell - edge;
  // The dark underside of a cloud shows towards the horizon and away from the sun.
  float above = texture(_SkyTex, at - deck * 0.008 + _OVSunDir.xz * 0.006).r + swell - edge;
  float dark = 0.45 * Above(above - 0.06) + 0.25 * Above(above - 0.3) + 0.3 * Above(above - 0.6);
  return mix(sky, mix(lit, shade, min(dark * _OVCloudStyle.x, 1.0)), high * Above(heap) * 0.9 * _OVSkyParams.y);
}
#endif

float Bolt() {
  const float Joints = 9.0;
  float down = (1.0 - d.y / (_OVBolt.y + 0.1)) * Joints, joint = floor(down);
  float swerve = mix(Luck(vec3(joint, _OVBolt.x, 1.0) * 17.0), Luck(vec3(joint + 1.0, _OVBolt.x, 1.0) * 17.0), down - joint) - 0.5;
  float off = abs(d.x * _OVStorm.w - d.z * _OVStorm.z - 0.05 * swerve);
  float there = step(0.0, dot(d.xz, _OVStorm.zw)) * smoothstep(0.0, 1.5, down) * smoothstep(0.0, 0.02, d.y);
  return there * (clamp((0.0016 - off) / pixel + 0.5, 0.0, 1.0) + 0.25 * exp(-off * 45.0));
}

void main() {
  d = normalize(direction);
  pixel = max(length(fwidth(d)) * 0.7, 1e-6);
  vec3 air = AirColor(d), sky = air;
#ifdef _GLOOM
  if (_OVSkyParams.x > 0.12) {
    sky += Stars() * (_OVSkyParams.x - 0.12) * smoothstep(0.03, 0.3, d.y);
    sky += vec3(0.7, 0.78, 0.85) * (1.0 - _OVBodies.y) * _OVMoonDir.w * (Disc(_OVMoonDir.xyz, 0.035) + 0.1 * Halo(_OVMoonDir.xyz, 0.3));
  }
#endif
#ifdef _GLOBES
  sky = Bodies(sky, air);
#endif
  sky = Sun(sky);
#ifdef _OV_CLOUDS
  sky = Clouds(sky, air);
#endif
#ifdef _GLOOM
  if (_OVStorm.y > 0.0) sky += vec3(0.9, 0.92, 1.0) * (_OVStorm.y * Bolt());
#endif
  // Under water there is no sky.
  color = vec4(mix(air, sky, _AirZenith.a), 1.0);
}
