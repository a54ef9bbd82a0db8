# Thin lines and rings of one colour.
shader Mobile/TargetRing
queue 3010
property _BaseColor vec4 1 1 1 1
pass Main blend sourceAlpha restOfSourceAlpha write off cull none
--- vertex
void main() { gl_Position = ClipPosition(); }
--- fragment
out vec4 color;
void main() { color = _BaseColor; }
