# Copies one mip level of a texture, as the GPU decodes it, to a target of the same size.
shader ETC2Probe
property _MainTex texture white
property _Level float 0
pass Main test off write off cull none
--- vertex
out vec2 uv;
void main() {
  uv = Uv0.xy;
  gl_Position = vec4(Position, 1.0);
}
--- fragment
in vec2 uv;
out vec4 color;
void main() {
  int level = int(_Level);
  color = texelFetch(_MainTex, ivec2(uv * vec2(textureSize(_MainTex, level))), level);
}
