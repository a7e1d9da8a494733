#include "engine/render/OverlayBatch.h"

#include <algorithm>

namespace engine {

OverlayBatch OverlayBatch::TakeFrom(std::span<const OverlayPiece>& rest) {
    OverlayBatch batch;
    for (const OverlayPiece& piece : rest) {
        const OverlayPiece& first = rest.front();
        const bool follows =
            batch.pieces.empty() || (piece.clip == first.clip && piece.firstIndex == first.firstIndex + batch.IndexCount());
        const int image = batch.ImageOf(piece);
        if (!follows || image == std::ssize(batch.images)) break;
        if (image == batch.imageCount) batch.images[batch.imageCount++] = {piece.texture, piece.distances};
        batch.pieces = rest.first(batch.pieces.size() + 1);
    }
    rest = rest.subspan(batch.pieces.size());
    return batch;
}

int OverlayBatch::ImageOf(const OverlayPiece& piece) const {
    return static_cast<int>(std::find(images.begin(), images.begin() + imageCount, Image{piece.texture, piece.distances}) - images.begin());
}

}
