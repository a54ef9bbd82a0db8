// Lighting of actors. Include Mobile/WorldAir and Mobile/WorldLamps first.

vec3 LitFigure(vec3 surface, vec3 position, vec3 normal) {
  vec3 light = Sunlight(position, normal) + Ambient(normal) + LampLight(position, normal);
  return mix(Tamed(surface * light), _AirHorizon.rgb, FogAmount(position));
}
