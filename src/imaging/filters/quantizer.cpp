// The colors of a lightly smoothed copy make an octree, whose leaves of least weight are removed until few are left.
#include "imaging/filters/quantizer.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

// Pixels within two of the border keep their color.
void Smooth(const CVX_Image& source, CVX_Image& target)
{
    static constexpr uint16_t weights[3][3] = {{2, 4, 5}, {4, 9, 12}, {5, 12, 15}}; // from a corner to the middle
    const int bytes = source.BytesPerPixel();
    const int64_t stride = source.Stride();
    std::vector<uint16_t> outer(stride), inner(stride), middle(stride); // a column's part, by its place in the window
    std::vector<uint8_t> row(stride);
    for (int y = 0; y < source.height; ++y) {
        const uint8_t* from = source.Row(y);
        std::copy_n(from, stride, row.data());
        if (y >= 2 && y + 2 < source.height) {
            for (int column = 0; uint16_t * sums : {outer.data(), inner.data(), middle.data()}) {
                const auto [far, near, own] = weights[column++];
                for (int64_t i = 0; i < stride; ++i)
                    sums[i] = uint16_t(far * (from[i - 2 * stride] + from[i + 2 * stride]) +
                                       near * (from[i - stride] + from[i + stride]) + own * from[i]);
            }
            const uint16_t *a = outer.data(), *b = inner.data(), *c = middle.data();
            uint8_t* to = row.data();
            for (int64_t i = 2 * bytes; i < stride - 2 * bytes; ++i)
                to[i] =
                    uint8_t(uint16_t(a[i - 2 * bytes] + b[i - bytes] + c[i] + b[i + bytes] + a[i + 2 * bytes]) / 159);
        }
        CopyPixels(row.data(), source.bitsPerPixel, target.Row(y), 24, source.width);
    }
}

// A color's way down the octree: three bits for each level, of red, green and blue.
using Key = uint32_t;
constexpr Key KeyCount = 1 << 24;

constexpr std::array<Key, 256> SpreadBits = [] {
    std::array<Key, 256> spread = {};
    for (Key value = 0; value < 256; ++value) {
        for (int bit = 0; bit < 8; ++bit)
            spread[value] |= (value >> bit & 1) << 3 * bit;
    }
    return spread;
}();

Key KeyOf(const uint8_t* pixel)
{
    return SpreadBits[pixel[0]] << 2 | SpreadBits[pixel[1]] << 1 | SpreadBits[pixel[2]];
}

PaletteColor ColorOf(Key key)
{
    const auto gather = [](Key bits) { // every third
        bits &= 0x249249;
        bits = (bits | bits >> 2) & 0x0C30C3;
        bits = (bits | bits >> 4) & 0x00F00F;
        return static_cast<uint8_t>(bits | bits >> 8);
    };
    return {gather(key >> 2), gather(key >> 1), gather(key)};
}

// Counts the pixels of each color into the table. Returns the colors that there are, ascending.
std::vector<Key> CountColors(const CVX_Image& image, uint32_t* table)
{
    constexpr Key block = 512;
    std::vector<uint8_t> is_touched(KeyCount / block);
    for (const uint8_t *pixel = image.pixels.begin(), *end = image.pixels.end(); pixel != end; pixel += 3) {
        const Key key = KeyOf(pixel);
        ++table[key];
        is_touched[key / block] = true;
    }
    std::vector<Key> keys;
    for (Key first = 0; first < KeyCount; first += block) {
        for (Key key = first; is_touched[first / block] && key < first + block; ++key) {
            if (table[key] > 0)
                keys.push_back(key);
        }
    }
    return keys;
}

// Nodes are only where colors part. The children of a node lie side by side.
class Octree {
public:
    // The keys ascend; the table holds the number of pixels of each.
    Octree(std::span<const Key> keys, const uint32_t* counts) : keys_(keys), counts_(counts), leaves_(keys.size())
    {
        nodes_.reserve(2 * keys.size());
        Build(nodes_.emplace_back(), keys, 0);
    }

    // Each pass removes all leaves of the least weight, so fewer may be left.
    void PruneTo(size_t leaves)
    {
        while (leaves_ > leaves)
            Prune(nodes_[0], nodes_[0].weight, 0);
    }

    std::vector<PaletteColor> GetColors() const
    {
        std::vector<PaletteColor> colors;
        CollectColors(nodes_[0], colors);
        return colors;
    }

private:
    struct Node {
        uint64_t weight = 0;    // of the lightest leaf
        uint32_t first_key = 0; // its colors follow this one until they have so many pixels
        uint32_t pixels = 0;
        uint32_t first_child = 0;
        uint8_t child_count = 0;
        uint8_t level = 0; // how many low bits of a channel its colors may differ in
    };

    std::span<Node> GetChildren(const Node& node) { return {nodes_.data() + node.first_child, node.child_count}; }

    static void MakeLeaf(Node& node, int parent_level)
    {
        node.child_count = 0;
        node.weight = uint64_t(node.pixels) << 2 * parent_level;
    }

    void UpdateWeight(Node& node) { node.weight = std::ranges::min(GetChildren(node), {}, &Node::weight).weight; }

    void Build(Node& node, std::span<const Key> keys, int parent_level)
    {
        node.first_key = static_cast<uint32_t>(keys.data() - keys_.data());
        if (keys.size() == 1) {
            node.pixels = counts_[keys[0]];
            return MakeLeaf(node, parent_level);
        }
        node.level = static_cast<uint8_t>((std::bit_width(keys.front() ^ keys.back()) + 2) / 3);
        const Key below = (Key(1) << 3 * (node.level - 1)) - 1;
        std::array<std::span<const Key>, 8> parts;
        while (!keys.empty()) {
            const std::span<const Key> part(keys.begin(), std::ranges::upper_bound(keys, keys.front() | below));
            parts[node.child_count++] = part;
            keys = keys.subspan(part.size());
        }
        node.first_child = static_cast<uint32_t>(nodes_.size());
        nodes_.resize(nodes_.size() + node.child_count);
        for (size_t i = 0; Node & child : GetChildren(node)) {
            Build(child, parts[i++], node.level);
            node.pixels += child.pixels;
        }
        UpdateWeight(node);
    }

    // False when the node is to go. Its pixels still count for the nodes above.
    bool Prune(Node& node, uint64_t threshold, int parent_level)
    {
        if (node.weight > threshold)
            return true;
        if (node.child_count == 0) {
            --leaves_;
            return false;
        }
        const std::span<Node> children = GetChildren(node);
        node.child_count = 0;
        for (Node& child : children) {
            if (Prune(child, threshold, node.level))
                children[node.child_count++] = child;
        }
        leaves_ += node.child_count == 0 ? 1 : 0;
        if (node.child_count > 1)
            UpdateWeight(node);
        else if (node.child_count == 1 && children[0].child_count > 0)
            node = children[0];
        else
            MakeLeaf(node, parent_level);
        return true;
    }

    PaletteColor GetMeanColor(const Node& node) const
    {
        uint64_t red = 0, green = 0, blue = 0;
        for (uint64_t index = node.first_key, pixels = 0; pixels < node.pixels; ++index) {
            const PaletteColor color = ColorOf(keys_[index]);
            const uint64_t count = counts_[keys_[index]];
            red += count * color.red, green += count * color.green, blue += count * color.blue;
            pixels += count;
        }
        return {uint8_t(red / node.pixels), uint8_t(green / node.pixels), uint8_t(blue / node.pixels)};
    }

    void CollectColors(const Node& node, std::vector<PaletteColor>& out) const
    {
        if (node.child_count == 0)
            out.push_back(GetMeanColor(node));
        for (int i = 0; i < node.child_count; ++i)
            CollectColors(nodes_[node.first_child + i], out);
    }

    std::span<const Key> keys_;
    const uint32_t* counts_;
    std::vector<Node> nodes_; // the root first; they never move
    size_t leaves_;
};

PaletteColor FindNearest(const std::vector<PaletteColor>& palette, PaletteColor color)
{
    PaletteColor nearest;
    int least = INT32_MAX;
    for (const PaletteColor& entry : palette) {
        const int red = entry.red - color.red, green = entry.green - color.green, blue = entry.blue - color.blue;
        if (const int distance = red * red + green * green + blue * blue; distance < least) {
            least = distance;
            nearest = entry;
        }
    }
    return nearest;
}

} // namespace

bool CVX_ImageFilterQuantize2::ApplyTo(const CVX_Image& source, CVX_Image& target) const
{
    PixelBuffer cells(KeyCount * sizeof(uint32_t)); // one for each color there is
    std::ranges::fill(cells, 0);
    uint32_t* const table = static_cast<uint32_t*>(static_cast<void*>(cells.data()));
    CVX_Image result;
    if (source.IsEmpty() || source.bitsPerPixel < 24 || !table || !result.Allocate(source.width, source.height, 24))
        return false;
    Smooth(source, result);

    const std::vector<Key> keys = CountColors(result, table);
    const size_t wanted = std::clamp(colors, 1, 256);
    Octree tree(keys, table);
    tree.PruneTo(wanted);
    std::vector<PaletteColor> palette = tree.GetColors();
    std::ranges::stable_sort(palette, {}, [](PaletteColor color) { return color.red + color.green + color.blue; });
    result.SetPalette(palette);

    // From here on the table holds what each color becomes.
    if (palette.size() < wanted)
        palette.emplace_back();
    for (const Key key : keys)
        table[key] = std::bit_cast<uint32_t>(FindNearest(palette, ColorOf(key)));
    for (uint8_t *pixel = result.pixels.begin(), *end = result.pixels.end(); pixel != end; pixel += 3)
        std::memcpy(pixel, &table[KeyOf(pixel)], 3);

    result.dpiX = source.dpiX;
    result.dpiY = source.dpiY;
    target = std::move(result);
    return true;
}
