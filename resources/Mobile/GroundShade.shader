# Soft shadow on the ground under a figure: a flat quad that darkens what is already drawn.
shader Mobile/GroundShade
queue 2600
instance _Strength float 1
pass Main blend zero restOfSourceAlpha write off cull none
--- vertex
out vec2 place;
out float strength;
void main() {
  place = Uv0.xy * 2.0 - 1.0;
  strength = _Strength * (1.0 - FogAmount(WorldPosition()));
  // Drawn closer to the camera, so that slopes and stairs do not cut through it.
  vec3 fromCamera = FromCamera();
  float nearer = 0.2 * length(ObjectToWorld[0].xyz) / max(length(fromCamera), 0.01);
  gl_Position = ToClip(fromCamera * (1.0 - min(nearer, 0.5)));
}
--- fragment
in vec2 place;
in float strength;
out vec4 color;
void main() {
  float inside = max(1.0 - dot(place, place), 0.0);
  color = vec4(0.0, 0.0, 0.0, strength * inside * inside);
}
