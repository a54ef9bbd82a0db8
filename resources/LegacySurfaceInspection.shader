# Blended surface of an old model with its reflection, in five views (_View): everything, the main texture, the masks
# (opacity in red, shine in green), the reflection, and its texture coordinates.
shader Hidden/OrvessaLegacy/SurfaceInspection
queue 3000
tag RenderType Transparent
property _Diffuse texture white
property _Opacity texture white
property _Mask texture black
property _Reflection texture black
property _SrcBlend blend sourceAlpha
property _DstBlend blend restOfSourceAlpha
property _ZWrite write on
property _ZTest test lessOrEqual
property _Cull cull back
property _AlphaRef float 0
property _View float 0
property _Configured float 0
pass Main blend _SrcBlend _DstBlend test _ZTest write _ZWrite cull _Cull
--- vertex
out vec2 uv;
out vec3 position, normal;
void main() {
  uv = Uv0.xy;
  position = WorldPosition();
  normal = WorldNormal();
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
in vec3 position, normal;
out vec4 color;
void main() {
  if (_Configured < 0.5) discard;
  float alpha = texture(_Opacity, uv).a;
  if (alpha < _AlphaRef) discard;
  // _Reflection is a sphere map: the reflected view direction gives the texture coordinates.
  vec3 facing = normalize(gl_FrontFacing ? normal : -normal);
  vec3 mirrored = reflect(normalize(position - CameraPosition), facing);
  vec2 place = mirrored.xy / (2.0 * length(mirrored + vec3(0.0, 0.0, 1.0)) + 0.0001) + 0.5;
  vec3 surface = texture(_Diffuse, uv).rgb;
  vec3 reflection = texture(_Reflection, place).rgb;
  float shine = texture(_Mask, uv).a;
  int view = int(_View + 0.5);
  color = vec4(surface + reflection * shine, alpha);
  if (view == 1) color = vec4(surface, 1.0);
  if (view == 2) color = vec4(alpha, shine, 0.0, 1.0);
  if (view == 3) color = vec4(reflection, 1.0);
  if (view == 4) color = vec4(place, 0.0, 1.0);
}
