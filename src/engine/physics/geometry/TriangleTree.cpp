#include "engine/physics/geometry/TriangleTree.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cassert>
#include <cmath>

#include "engine/core/Prefetch.h"

namespace engine {

namespace {

constexpr int kBins = 16;
constexpr int kLeafSize = 2;
constexpr std::size_t kUsualSearches = 1024, kUsualTriangles = 256;  // room from the start, so that a drive does not allocate

// Half the surface area of a box: the heuristic's measure of how often a ray enters it.
float AreaOf(const Box& box) {
    const Vector3 size = box.High() - box.Low();
    return size.x < 0 ? 0 : size.x * size.y + size.y * size.z + size.z * size.x;
}

struct Item {
    Box box;
    Vector3 middle;
    std::uint32_t face;
};

// Sorts the items into two groups of small surface area and returns where the second one starts.
std::size_t Split(std::span<Item> items) {
    Box middles;
    for (const Item& item : items) middles.Include({item.middle, item.middle});
    const Vector3 size = middles.High() - middles.Low();
    const int axis = size.x > size.y ? (size.x > size.z ? 0 : 2) : (size.y > size.z ? 1 : 2);
    const std::size_t half = items.size() / 2;
    if (!(size[axis] > 0) || !std::isfinite(size[axis])) return half;

    const float scale = kBins * 0.9999f / size[axis];
    const auto binOf = [&](const Item& item) { return static_cast<int>((item.middle[axis] - middles.low[axis]) * scale); };
    std::array<Box, kBins> boxes;
    std::array<int, kBins> counts{};
    for (const Item& item : items) {
        boxes[binOf(item)].Include(item.box);
        ++counts[binOf(item)];
    }

    std::array<float, kBins> rightCost{};
    Box box;
    int count = 0;
    for (int i = kBins - 1; i > 0; --i) {
        box.Include(boxes[i]);
        count += counts[i];
        rightCost[i] = AreaOf(box) * static_cast<float>(count);
    }
    box = {};
    count = 0;
    int best = 1;
    float bestCost = std::numeric_limits<float>::infinity();
    for (int i = 1; i < kBins; ++i) {
        box.Include(boxes[i - 1]);
        count += counts[i - 1];
        const float cost = AreaOf(box) * static_cast<float>(count) + rightCost[i];
        if (cost >= bestCost || count == 0) continue;
        best = i;
        bestCost = cost;
    }
    const auto middle = std::partition(items.begin(), items.end(), [&](const Item& item) { return binOf(item) < best; });
    const std::size_t split = middle - items.begin();
    return split == 0 || split == items.size() ? half : split;
}

}

struct TriangleTree::Range {
    std::int32_t node;
    int depth;
    std::span<Item> items;
};

TriangleTree::TriangleTree(std::span<const Vector3> vertices, std::span<const std::uint32_t> indices) {
    std::vector<Item> items;
    items.reserve(indices.size() / 3);
    Box all;
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        Box box;
        for (int corner = 0; corner < 3; ++corner) box.Include({vertices[indices[i + corner]], vertices[indices[i + corner]]});
        items.push_back({box, (box.Low() + box.High()) * 0.5f, static_cast<std::uint32_t>(i / 3)});
        all.Include(box);
    }
    if (items.empty()) return;
    low = all.Low();
    high = all.High();

    triangles.reserve(items.size());
    nodes.reserve(items.size() / 3 + 1);
    nodes.emplace_back();
    std::vector<Range> waiting{{0, 0, items}};
    while (!waiting.empty()) {
        const Range range = waiting.back();
        waiting.pop_back();

        // Up to four groups: the largest is split until they are enough.
        std::array<std::span<Item>, 4> groups{range.items};
        int count = 1;
        while (count < 4) {
            const auto largest =
                std::max_element(groups.begin(), groups.begin() + count, [](auto a, auto b) { return a.size() < b.size(); });
            if (largest->size() <= kLeafSize) break;
            const std::size_t split = range.depth < kFairDepth ? Split(*largest) : largest->size() / 2;
            groups[count++] = largest->subspan(split);
            *largest = largest->first(split);
        }

        for (int child = 0; child < 4; ++child) {
            Box box;
            std::int32_t link = ~0;  // a leaf without triangles
            if (child < count) {
                const std::span<Item> group = groups[child];
                for (const Item& item : group) box.Include(item.box);
                if (group.size() > kLeafSize) {
                    link = static_cast<std::int32_t>(nodes.size());
                    nodes.emplace_back();
                    waiting.push_back({link, range.depth + 1, group});
                } else {
                    link = ~static_cast<std::int32_t>(triangles.size() * 4 + group.size());
                    for (const Item& item : group) {
                        const std::uint32_t* corner = &indices[item.face * 3];
                        triangles.push_back(
                            MakeTriangle(vertices[corner[0]], vertices[corner[1]], vertices[corner[2]], static_cast<int>(item.face)));
                    }
                }
            }
            Node& node = nodes[range.node];
            for (int axis = 0; axis < 3; ++axis) {
                node.low[axis][child] = box.low[axis];
                node.high[axis][child] = box.high[axis];
            }
            node.child[child] = link;
        }
    }
}

const TriangleTree::Node& TriangleTree::LowestNodeAround(const Box& box) const {
    assert(!nodes.empty());
    for (const Node* node = nodes.data();;) {
        const unsigned mask = Mask(node->Touching(box));
        if (!std::has_single_bit(mask) || node->child[std::countr_zero(mask)] < 0) return *node;
        node = &nodes[node->child[std::countr_zero(mask)]];
    }
}

// Breadth first and for all boxes together, so that what one search waits for comes from memory while the others go on.
void TriangleTree::FindNear(std::span<const Box> boxes, std::span<Found> found) const {
    assert(found.size() >= boxes.size());
    struct Search {
        const Node* node;
        std::size_t box;
    };
    Box all;
    for (std::size_t box = 0; box < boxes.size(); ++box) {
        found[box].clear();
        found[box].reserve(kUsualTriangles);
        all.Include(boxes[box]);
    }
    if (nodes.empty()) return;

    static thread_local std::vector<Search> queue;
    queue.clear();
    queue.reserve(kUsualSearches);
    const Node& start = LowestNodeAround(all);
    for (std::size_t box = 0; box < boxes.size(); ++box) queue.push_back({&start, box});
    for (std::size_t next = 0; next < queue.size(); ++next) {
        const auto [node, box] = queue[next];
        for (unsigned mask = Mask(node->Touching(boxes[box])); mask; mask &= mask - 1) {
            const std::int32_t child = node->child[std::countr_zero(mask)];
            if (child >= 0) queue.push_back({Prefetch(&nodes[child]), box});
            else
                for (const Triangle& triangle : Leaf(child)) found[box].push_back(Prefetch(&triangle));
        }
    }
}

}
