# Shows the layers of a captured armour material, singly or combined: two textures blended by a mask, cut out by the
# opacity, with a reflection where _SpecMask allows it.
shader Hidden/OrvessaNative/ArmorCombinerInspection
queue 2450
tag RenderType TransparentCutout
property _First texture black
property _Second texture black
property _BlendMask texture black
property _Opacity texture white
property _SpecMask texture black
property _Reflection texture black
property _HasOpacity float 0
property _SpecPanner float 0
property _AlphaRef float 0
property _Cull cull none
property _Configured float 0
property _Channel float 0
property _PanUV vec4
property _ReflectionUV vec4
pass Main cull _Cull
--- vertex
out vec2 uv;
void main() {
  uv = Uv0.xy;
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
out vec4 color;
void main() {
  if (_Configured < 0.5) discard;
  vec4 first = texture(_First, uv);
  vec4 moving = texture(_Second, uv + _PanUV.xy);
  vec4 mask = texture(_BlendMask, uv);
  vec4 opacity = texture(_Opacity, uv);
  vec4 shine = texture(_SpecMask, uv);
  vec4 reflection = _SpecPanner > 0.5 ? moving : texture(_Reflection, uv + _ReflectionUV.xy);
  vec4 diffuse = mix(first, moving, mask.a);
  int channel = int(_Channel + 0.5);
  if (channel == 0 || channel == 7) {
    float alpha = _HasOpacity > 0.5 ? opacity.a : mask.a;
    if (alpha < _AlphaRef) discard;
  }
  vec3 shown = diffuse.rgb;
  if (channel == 1) shown = first.rgb;
  if (channel == 2) shown = moving.rgb;
  if (channel == 3) shown = mask.aaa;
  if (channel == 4) shown = opacity.aaa;
  if (channel == 5) shown = shine.aaa;
  if (channel == 6) shown = reflection.rgb;
  if (channel == 7) shown = diffuse.rgb + reflection.rgb * shine.a;
  color = vec4(shown, 1.0);
}
