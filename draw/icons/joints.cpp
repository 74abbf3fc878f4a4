#include <numbers>

#include "core/model/model.h"
#include "draw/icons.h"
#include "platform/gl/gl.h"

// Draws the bone as a double pyramid
void VN_skeJointDraw(__VN_Model *joint, int drawCentre)
{
    const float tip = joint->son ? joint->son->trans.x : 0, back = joint->gscl.x > 0 ? -0.25f : 0.25f;
    const float points[6][3] = {{tip, 0, 0},    {0, 0.25f, 0},   {back, 0, 0},
                                {0, -0.25f, 0}, {0, 0, -0.125f}, {0, 0, 0.125f}};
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
