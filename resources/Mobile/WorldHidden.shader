# For surfaces that are in the scene but invisible.
shader Mobile/WorldHidden
pass Main test never write off
pass ShadowCaster
--- vertex
void main() { gl_Position = vec4(2.0, 2.0, 2.0, 1.0); }
--- fragment
void main() {}
