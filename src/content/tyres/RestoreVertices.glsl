// Makes the tyre round again.

void main() {
    if (Thread() < _VertexCount) Restore(Thread());
}
