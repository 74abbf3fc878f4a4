#include "draw/pick_piece.h"

#include <algorithm>

#include "core/model/view.h"
#include "draw/view_projection.h"
#include "platform/gl/gl.h"

// Returns the first piece that touches the square of pixels round the pointer; -1: none
static int pieceWithin(int pixels, __VN_Grafport *view, const float matrix[4][4], int count,
                       const std::function<void(int piece)> &draw)
{
    constexpr int NAMES = 32767; // names have 16 bits
    for (int first = 0; first < count; first += std::min(NAMES, count - first)) {
        short record[2] = {}; // room for the first hit, the only one of interest
        gl::initnames();
        gl::pushmatrix();
        gl::pick(record, 2, pixels);
        VN_setProjectionMatrix(view);
        gl::multmatrix(matrix);
        for (int i = 0; i < std::min(NAMES, count - first); ++i) {
            gl::loadname(short(i));
            draw(first + i);
        }
        const int hits = gl::endpick(record);
        gl::popmatrix();

        if (hits != 0)
            return first + record[1];
    }
    return -1;
}

int vn_pickPiece(__VN_Grafport *view, const float matrix[4][4], int count,
                 const std::function<void(int piece)> &draw)
{
    constexpr int REACH = 10;
    const int any = pieceWithin(REACH, view, matrix, count, draw);
    int nearest = -1;
    for (int pixels = 1; any >= 0 && nearest < 0 && pixels < REACH; pixels += 2)
        nearest = pieceWithin(pixels, view, matrix, count, draw);
    return nearest >= 0 ? nearest : any;
}
