// The shadow pass writes nothing but depth.

void main() {}
