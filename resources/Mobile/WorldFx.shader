# World surfaces that flow, turn, flicker or fade. The settings come from Mobile/WorldFx/table.
shader Mobile/WorldFx
keywords _FLIPBOOK _LIT _OPACITYMAP _ALPHATEST_ON
property _BaseMap texture white
property _BaseMap_ST vec4
property _BaseColor vec4 1 1 1 1
property _FlipMap textures white
property _Flipbook vec4 1 0 0 0        # number of frames, frames per second
property _OpacityMap texture white
property _OpacityPan vec4              # movement of u and v per second
property _UVPan vec4                   # movement of u and v per second
property _UVRotate vec4 0 0 0.5 0.5    # turns per second, initial turn, centre
property _UVOscAmp vec4                # amplitude of the swing of u and v
property _UVOscRate vec4               # swings per second
property _UVScale vec4 1 1 0 0         # scale and offset
property _FadeA vec4 1 1 1 1
property _FadeB vec4 1 1 1 1
property _Fade vec4 0 0 0 1            # from A to B and back: cycles per second, initial phase, unused, strength
property _FogToBlack float
property _Cutoff float 0.5
property _Cull cull back
property _SrcBlend blend one
property _DstBlend blend zero
property _ZWrite write on
property _DepthPush vec4
pass Main blend _SrcBlend _DstBlend write _ZWrite cull _Cull
--- vertex
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/WorldSurface
out vec4 uv;
flat out vec4 tint;
const float Turn = 6.2831853;
void main() {
  vec2 own = Uv0.xy * _BaseMap_ST.xy + _BaseMap_ST.zw, at = own - _UVRotate.zw;
  float angle = Turn * fract(_UVRotate.x * Time + _UVRotate.y);
  at = mat2(cos(angle), sin(angle), -sin(angle), cos(angle)) * at + _UVRotate.zw;
  uv.xy = at * _UVScale.xy + _UVScale.zw + fract(_UVPan.xy * Time) + _UVOscAmp.xy * sin(Turn * fract(_UVOscRate.xy * Time));
  uv.zw = own + fract(_OpacityPan.xy * Time);
  vec4 fade = mix(_FadeA, _FadeB, 0.5 - 0.5 * cos(Turn * fract(_Fade.x * Time + _Fade.y)));
  tint = _BaseColor * mix(vec4(1.0), fade, _Fade.w);
  PlaceVertex(WorldNormal(), vec3(0.0));
}
--- fragment
include Mobile/WorldAir
include Mobile/WorldLamps
include Mobile/WorldSurface
in vec4 uv;
flat in vec4 tint;
out vec4 color;
void main() {
#ifdef _FLIPBOOK
  vec4 surface = tint * texture(_FlipMap, vec3(uv.xy, floor(mod(Time * _Flipbook.y, _Flipbook.x))));
#else
  vec4 surface = tint * texture(_BaseMap, uv.xy);
#endif
#ifdef _OPACITYMAP
  surface.a *= texture(_OpacityMap, uv.zw).r;
#endif
#ifdef _ALPHATEST_ON
  if (surface.a < _Cutoff) discard;
#endif
#ifdef _LIT
  surface.rgb *= Light(1.0);
#endif
  color = vec4(mix(Tamed(surface.rgb), haze.rgb * (1.0 - _FogToBlack), haze.a), _DstBlend == 0.0 ? 1.0 : surface.a);
}
