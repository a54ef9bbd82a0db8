#include <cstdio>

int main() { std::puts("Orvessa"); }
