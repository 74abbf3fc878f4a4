#include <algorithm>
#include <cmath>

#include "core/model/model.h"
#include "draw/icons.h"
#include "platform/gl/gl.h"

// Draws the bone as a double pyramid, which is thinner if the bone is shorter than a unit
void VN_skeJointDraw(__VN_Model *joint, int drawCentre)
{
    const float tip = joint->son ? joint->son->trans.x : 0,
                wide = tip != 0 ? std::min(std::abs(tip), 1.0f) / 4 : 0.25f,
                back = joint->gscl.x > 0 ? -wide : wide;
    const float points[6][3] = {{tip, 0, 0},   {0, wide, 0},      {back, 0, 0},
                                {0, -wide, 0}, {0, 0, -wide / 2}, {0, 0, wide / 2}};
    static constexpr int loops[3][4] = {{0, 1, 2, 3}, {0, 4, 2, 5}, {1, 5, 3, 4}};
    for (const auto &loop : loops) {
        gl::bgnclosedline();
        for (const int point : loop)
            gl::v3f(points[point]);
        gl::endclosedline();
    }

    if (drawCentre) {
        const int colour = gl::getcolor();
        VN_drawCenter();
        gl::color(colour);
    }
}
