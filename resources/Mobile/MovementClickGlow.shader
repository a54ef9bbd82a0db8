# Light at the place to which the character runs: a halo with an outward wave, or a beam that faces the camera.
shader Mobile/MovementClickGlow
queue 3000
property _BaseColor vec4 1 1 1 1
property _Phase float 0
property _Beam float 0
pass Main blend sourceAlpha one write off cull none
--- vertex
out vec2 uv;
void main() {
  uv = Uv0.xy;
  vec3 foot = ObjectToWorld[3].xyz;
  vec3 across = normalize(cross(vec3(0.0, 1.0, 0.0), CameraPosition - foot) + vec3(1e-5, 0.0, 0.0));
  vec3 beam = foot + across * Position.x * length(ObjectToWorld[0].xyz) + vec3(0.0, Position.y * length(ObjectToWorld[1].xyz), 0.0);
  gl_Position = ViewProjection * vec4(mix(WorldPosition(), beam, _Beam), 1.0);
}
--- fragment
in vec2 uv;
out vec4 color;
void main() {
  vec2 place = uv * 2.0 - 1.0;
  float radius = length(place);
  float glow = 0.3 * pow(max(1.0 - radius * 1.4, 0.0), 2.0);
  float wave = 0.5 * (1.0 - smoothstep(0.0, 0.05, abs(radius - mix(0.35, 0.95, _Phase)))) * pow(1.0 - _Phase, 2.0);
  float beam = 0.5 * pow(max(1.0 - abs(place.x), 0.0), 5.0) * pow(max(1.0 - uv.y, 0.0), 3.0);
  color = vec4(_BaseColor.rgb, _BaseColor.a * mix(glow + wave, beam, _Beam));
}
