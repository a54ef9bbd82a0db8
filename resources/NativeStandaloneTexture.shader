# Shows a captured texture unchanged, for inspecting models.
shader Hidden/OrvessaNative/StandaloneTextureInspection
property nativeTexture0 texture white
property nativeTexture0_ST vec4
property _NativeSrcBlend blend one
property _NativeDstBlend blend zero
property _NativeZWrite write on
property _NativeZTest test lessOrEqual
property _NativeCull cull back
property _NativeAlphaTest float 0
property _NativeAlphaRef float 0
property _NativeConfigured float 0
pass Main blend _NativeSrcBlend _NativeDstBlend test _NativeZTest write _NativeZWrite cull _NativeCull
--- vertex
out vec2 uv;
void main() {
  uv = Uv0.xy * nativeTexture0_ST.xy + nativeTexture0_ST.zw;
  gl_Position = ClipPosition();
}
--- fragment
in vec2 uv;
out vec4 color;
void main() {
  color = texture(nativeTexture0, uv);
  if (_NativeConfigured < 0.5 || (_NativeAlphaTest > 0.5 && color.a < _NativeAlphaRef)) discard;
}
