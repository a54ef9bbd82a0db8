# Particles of effects. _Mode is the emitter's draw style. If its blending ignores alpha, the colour fades instead,
# towards the value that leaves the background unchanged.
shader Mobile/SourceSkillParticles
queue 3000
property _MainTex texture white
property _MainTex_ST vec4
property _Mode float 1
property _SrcBlend blend sourceAlpha
property _DstBlend blend restOfSourceAlpha
property _ZWrite write off
pass Main blend _SrcBlend _DstBlend write _ZWrite cull none
--- vertex
out vec2 uv;
out vec4 tint;
void main() {
  uv = Uv0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
  tint = ToLinear(VertexColor);
  if (_Mode > 0.5) tint.a *= 1.0 - FogAmount(WorldPosition());
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
in vec4 tint;
out vec4 color;
void main() {
  color = texture(_MainTex, uv) * tint;
  color.a = clamp(color.a, 0.0, 1.0);
  int mode = int(_Mode + 0.5);
  if (mode == 0) {
    if (color.a < 0.5) discard;
    color.a = 1.0;
  } else if (mode == 2) {
    color.rgb = mix(vec3(0.5), color.rgb, color.a);
  } else if (mode >= 3 && mode <= 5) {
    color.rgb *= color.a;
  }
}
