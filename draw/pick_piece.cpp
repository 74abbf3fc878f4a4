/*
 * Finds the piece under the pointer with GL's pick mode: each piece is drawn under a number as its
 * name, and GL reports the names that touched a square. vn_pickPiece first tries all pieces with a
 * wide square, then only the survivors with growing smaller ones.
 */
#include "draw/pick_piece.h"

#include <algorithm>
#include <vector>

#include "core/model/view.h"
#include "draw/view_projection.h"
#include "platform/gl/gl.h"

// Returns the pieces that touch the square of pixels round the pointer.
static std::vector<int> piecesWithin(int pixels, __VN_Grafport *view, const float matrix[4][4], int count,
                                     const std::function<void(int piece)> &draw)
{
    constexpr int NAMES = 32767; // names have 16 bits
    std::vector<int> pieces;
    // For each hit the number of names, which is 1, and the name.
    std::vector<short> records(size_t(2 * std::clamp(count, 0, NAMES)));
    // Names start at 0 in each batch, so `first` is added to them afterwards. With 40000 pieces
    // the second batch starts at 32767, and its name 5 means piece 32772.
    for (int first = 0; first < count; first += std::min(NAMES, count - first)) {
        gl::initnames();
        gl::pushmatrix();
        gl::pick(records.data(), int(records.size()), pixels);
        VN_setProjectionMatrix(view);
        gl::multmatrix(matrix);
        for (int i = 0; i < std::min(NAMES, count - first); ++i) {
            gl::loadname(short(i));
            draw(first + i);
        }
        const int hits = gl::endpick(records.data());
        gl::popmatrix();

        for (int i = 0; i < hits; ++i)
            pieces.push_back(first + records[size_t(2 * i + 1)]);
    }
    return pieces;
}

int vn_pickPiece(__VN_Grafport *view, const float matrix[4][4], int count,
                 const std::function<void(int piece)> &draw)
{
    constexpr int REACH = 10;
    const std::vector<int> near = piecesWithin(REACH, view, matrix, count, draw);
    // The squares are 1, 3, 5, 7 and 9 pixels wide. Pieces are now counted by their place in
    // `near`, so results have to be translated back through it.
    for (int pixels = 1; pixels < REACH && near.size() > 1; pixels += 2) {
        const std::vector<int> nearest =
            piecesWithin(pixels, view, matrix, int(near.size()), [&](int i) { draw(near[size_t(i)]); });
        if (!nearest.empty())
            return near[size_t(nearest[0])];
    }
    return near.empty() ? -1 : near[0];
}
