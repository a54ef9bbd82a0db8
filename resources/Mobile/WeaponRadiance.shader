# Shell of light just above an enchanted weapon. Bands of its two colours run along it, and its edges are brightest.
shader Mobile/WeaponRadiance
queue 3000
property _ColorA vec4 1 1 1 1
property _ColorB vec4 1 1 1 1
pass Main blend sourceAlpha one write off cull back
--- vertex
out vec3 normal;
out vec3 toEye;
out float along;
const float Thickness = 0.0015;
void main() {
  normal = normalize(WorldNormal());
  toEye = -FromCamera();
  along = distance(WorldPosition(), ObjectToWorld[3].xyz);
  gl_Position = ToClip(FromCamera() + normal * Thickness);
}
--- fragment
in vec3 normal;
in vec3 toEye;
in float along;
out vec4 color;
void main() {
  float edge = 1.0 - abs(dot(normalize(normal), normalize(toEye)));
  color = mix(_ColorA, _ColorB, 0.5 + 0.5 * sin(along * 45.0 - Time * 3.0));
  color.a *= 0.55 + 0.45 * edge;
}
