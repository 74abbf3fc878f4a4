#include "draw/pick_piece.h"

#include <algorithm>

#include "core/model/view.h"
#include "draw/view_projection.h"
#include "platform/gl/gl.h"

int vn_pickPiece(__VN_Grafport *view, const float matrix[4][4], int count,
                 const std::function<void(int piece)> &draw)
{
    constexpr int NAMES = 32767; // names have 16 bits
    for (int first = 0; first < count; first += std::min(NAMES, count - first)) {
        short record[2] = {}; // room for the first hit, the only one of interest
        gl::initnames();
        gl::pushmatrix();
        gl::pick(record, 2);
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
