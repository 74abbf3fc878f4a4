#pragma once

#include <charconv>
#include <stdint.h>
#include <string>
#include <string_view>
#include <vector>

#include "core/matter/scene_text.h"
#include "core/system/vector.h"

// The text of an object's group, which may have millions of lines. Pieces of it are composed on all cores, and written
// in their order.
class vn_GroupText
{
  public:
    vn_GroupText &operator<<(std::string_view piece)
    {
        piece.copy(room(piece.size()), piece.size());
        used += piece.size();
        return *this;
    }
    template <size_t size>
    vn_GroupText &operator<<(const char (&literal)[size])
    {
        return *this << std::string_view(literal, size - 1);
    }
    vn_GroupText &operator<<(char c)
    {
        *room(1) = c;
        ++used;
        return *this;
    }
    vn_GroupText &operator<<(int64_t number)
    {
        char *start = room(24);
        used += size_t(std::to_chars(start, start + 24, number).ptr - start);
        return *this;
    }
    vn_GroupText &operator<<(int number) { return *this << int64_t{number}; }

    // Writes six decimals
    vn_GroupText &operator<<(double number)
    {
        constexpr size_t longest = 400;
        char *start = room(longest);
        used +=
            size_t(std::to_chars(start, start + longest, number, std::chars_format::fixed, 6).ptr - start);
        return *this;
    }

    // Writes a vector as a line of its own. Vectors are numbered from 0 in their group
    vn_GroupText &operator<<(VN_Vector v);

    // Writes the text to the tracer and empties the buffer
    void send()
    {
        vn_mrpipeWrite({bytes.data(), used});
        used = 0;
    }

  private:
    char *room(size_t size)
    {
        if (bytes.size() - used < size)
            bytes.resize(2 * bytes.size() + size + 256);
        return bytes.data() + used;
    }

    std::string bytes; // the buffer; its first `used` bytes are the text
    size_t used = 0;
};

// Composes the text of `count` items by calls of compose(out, first, last). While the cores compose some batches, one
// thread writes those that are ready
template <class Compose>
void vn_writeBatches(int64_t count, const Compose &compose)
{
    constexpr int64_t batchSize = 2048, batchesAtOnce = 32;
    std::vector<vn_GroupText> parts{size_t{batchesAtOnce}}, ready{size_t{batchesAtOnce}};
    const auto writeReady = [&ready] {
        for (vn_GroupText &part : ready)
            part.send();
    };
    for (int64_t start = 0; start < count; start += batchSize * batchesAtOnce) {
        const int64_t end = std::min(count, start + batchSize * batchesAtOnce);
        VN_parallelFor(1 + (end - start + batchSize - 1) / batchSize, 1, [&](int64_t i, int64_t) {
            const int64_t first = start + (i - 1) * batchSize;
            if (i == 0)
                writeReady();
            else
                compose(parts[size_t(i - 1)], first, std::min(first + batchSize, end));
        });
        parts.swap(ready);
    }
    writeReady();
}
