// Icons of forces and controls that act on bodies, and marks at centres of mass.

#include <algorithm>
#include <math.h>

#include "core/database/settings.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/model/model.h"
#include "core/model/scaling.h"
#include "core/system/vector_operators.h"
#include "draw/icons.h"
#include "platform/gl/gl.h"

namespace
{
// Draws line icons for forces, speed controls, fans, winds and nails, and computes the boxes
// around them. VN_dynaConstraintDraw moves to the icon's global position, turns by its global
// rotation and picks a drawer by role. It never scales the matrix by the model, so each drawer
// turns the scaling values into lengths itself. VN_dynaConstraintBounding goes the other way and
// divides drawn lengths by the scaling, so a change to an icon's size must be made in both.
// KeepMatrix pushes the matrix when made and pops it at the end of its scope, on early returns
// too.
class KeepMatrix
{
  public:
    KeepMatrix() { gl::pushmatrix(); }
    ~KeepMatrix() { gl::popmatrix(); }
    KeepMatrix(const KeepMatrix &) = delete;
};
} // namespace

// gl::v3f reads three floats from the address it gets, so x, y and z must lie side by side in
// VN_Vector.
static void drawStrip(std::initializer_list<VN_Vector> points)
{
    gl::bgnline();
    for (const VN_Vector &point : points)
        gl::v3f(&point.x);
    gl::endline();
}

// ---- Centres of mass

// Half the mark's length along each axis. It is no longer than the body, or marks would hide scenes measured in metres.
static VN_Vector markSize(__VN_Model *model)
{
    const bool isDynamic = model->role == VN_ALGO_DYN_CHAIN || model->role == VN_ALGO_DYN_MODEL;
    const float usual = isDynamic ? 1.5f : 0.5f;
    // Half the body's size in global scale. A chain whose body measures 4 by 1 by 1 gets half
    // lengths of 2, 0.5 and 0.5, and the mark becomes 1.5, 0.5 and 0.5.
    const VN_Vector body = vn_scaleTimes(vn_sizeUnscaled(model), model->gscl) * 0.5f;
    if (body.x == 0 && body.y == 0 && body.z == 0) // without geometry
        return {usual, usual, usual};
    return {std::min(fabsf(body.x), usual), std::min(fabsf(body.y), usual), std::min(fabsf(body.z), usual)};
}

// The centre is taken in the model's turned frame but not multiplied by its scaling, since only
// position and rotation are applied before it.
static void drawCentre(__VN_Model *model, const VN_Vector &centre)
{
    const KeepMatrix pushed;
    gl::translate(model->gtrs.x, model->gtrs.y, model->gtrs.z);
    gl::multmatrix(model->grot);
    gl::translate(centre.x, centre.y, centre.z);
    const VN_Vector size = markSize(model);
    gl::scale(size.x, size.y, size.z);
    VN_drawNullObj(/*withCentre=*/0);
    // The mark's scaling applies to this box too: where the mark reaches 1.5, the box reaches
    // 0.15.
    const VN_Vector min = {-0.1f, -0.1f, -0.1f}, max = {0.1f, 0.1f, 0.1f};
    VN_drawBox(&min, &max);
}

void VN_dynaCdmDraw(__VN_Model *model)
{
    if (model->type == VN_MODELTYPE_JOINT && !VN_shwSke)
        return;
    // A model with both kinds of data gets two marks, one for each centre.
    if (model->phyProps)
        drawCentre(model, model->phyProps->cdm);
    if (model->chnVars && model->type != VN_MODELTYPE_NULL)
        drawCentre(model, model->chnVars->cdm); // the centre of mass of the model with all its descendants
}

// ---- Icons

static void drawLetter(char letter)
{
    // Undoes the turn and the shift, so that the arrow drawn afterwards still starts at the icon's
    // origin.
    const KeepMatrix pushed;
    gl::rot(45, 'y');
    gl::translate(0.2f, -0.35f, 0);
    if (letter == 'G') {
        drawStrip({{0.1f, 0.1f, 0},
                   {-0.1f, 0.1f, 0},
                   {-0.1f, -0.1f, 0},
                   {0.1f, -0.1f, 0},
                   {0.1f, -0.03f, 0},
                   {0.07f, -0.03f, 0}});
    } else {
        drawStrip({{0.1f, 0.1f, 0}, {-0.1f, 0.1f, 0}, {-0.1f, -0.1f, 0}});
        drawStrip({{-0.1f, 0.03f, 0}, {0.08f, 0.03f, 0}});
    }
}

// Draws an arrow's shaft along Y, which starts with a small pyramid. side: 1, or -1 for an arrow that points down
static void drawShaft(float length, float side)
{
    drawStrip({{0, 0, 0}, {0, length, 0}});
    const VN_Vector apex = {0, 0.2f * side, 0};
    const VN_Vector base[] = {{0.2f, 0, 0}, {0, 0, 0.2f}, {-0.2f, 0, 0}, {0, 0, -0.2f}};
    // Each strip outlines one side face. The remainder joins the last base corner to the first:
    // for i = 3 the second corner is base[0].
    for (int i = 0; i < 4; ++i)
        drawStrip({apex, base[i], base[(i + 1) % 4], apex});
}

// back is the height of the head's four corners and has to lie between the tip and the origin
// side: 0.8 for a tip at 1, -0.8 for a tip at -1.
static void drawHead(float length, float back)
{
    for (const VN_Vector &corner :
         {VN_Vector{0.2f, back, 0}, {0, back, 0.2f}, {-0.2f, back, 0}, {0, back, -0.2f}})
        drawStrip({{0, length, 0}, corner});
}

static void drawArrow(float length)
{
    const float side = length >= 0 ? 1 : -1;
    drawShaft(length, side);
    drawHead(length, length - 0.2f * side);
}

// For controls that set a speed. The arrow is never shorter than 1
static void drawSpeedArrow(float speed, bool turns)
{
    // Adding side lengthens the arrow by 1 in its own direction, so speed 0 gives 1, speed 2 gives
    // 3 and speed -2 gives -3. Zero counts as upwards.
    const float side = speed >= 0 ? 1 : -1, length = speed + side, back = length - 0.2f * side;
    drawShaft(length, side);
    if (!turns) {
        drawHead(length, back);
        return;
    }
    drawStrip({{0.2f, back, 0}, {-0.2f, back, 0}});
    drawStrip({{0, back, 0.2f}, {0, back, -0.2f}});
    // Nothing here undoes this move. The caller's KeepMatrix does, so whatever is drawn after this
    // call under the same matrix would be shifted.
    gl::translate(0, back, 0);
    gl::circ(0, 0, 0.2f);
    // Each circle starts from the same matrix, because the push is inside the loop. With the one
    // before, they lie in three planes at right angles and look like a ball.
    for (const char axis : {'x', 'y'}) {
        const KeepMatrix pushed;
        gl::rot(90, axis);
        gl::circ(0, 0, 0.2f);
    }
}

// A circle round the fan's axis, at a position on the axis
static void drawRing(float at, float radius)
{
    const KeepMatrix pushed;
    gl::translate(0, 0, at);
    gl::circ(0, 0, radius);
}

static void drawFan(const __VN_Model *icon, bool isFan)
{
    // The fan's length follows scal.x, while a wind always reaches 10. The blades' radius is a
    // quarter of scal.y: 4 gives 1.
    const float reach = isFan ? fabsf(icon->scal.x) : 10, blade = 0.25f * fabsf(icon->scal.y),
                width = fabsf(icon->scal.z);
    {
        const KeepMatrix pushed;
        // The angle is shared, so each fan or wind drawn during a simulation advances it for the
        // others as well. The remainder keeps it below 360: 358 becomes 1.777.
        if (VN_glbAnim.simulating)
            vn_dynaFanAngle = fmodf(vn_dynaFanAngle + 3.777f, 360);
        gl::rot(vn_dynaFanAngle, 'x');
        // Turns Z onto the icon's X axis, so the positions given to drawRing are the x values used
        // for the straight lines below.
        gl::rot(90, 'y');
        gl::circ(0, 0, blade);
        // Four blades. Angles are in tenths of a degree.
        for (int angle = 350; angle < 3600; angle += 900)
            gl::arcf(0, 0, blade, angle, angle + 200);
        if (isFan) {
            drawRing(0.1f, blade);
            drawRing(2, width);
            drawRing(2.4f, width);
        }
        drawRing(-0.1f, 0.6f);
        drawRing(-0.8f, 0.6f);
    }

    drawStrip({{0.1f, 0, 0}, {reach, 0, 0}});
    // These lines are drawn after the turning matrix is popped, so the housing stands still while
    // the blades turn. out picks one of four sides, and at() places a point at a distance from the
    // axis on that side.
    for (const VN_Vector &out : {VN_Vector{0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}}) {
        const auto at = [&](float x, float radius) { return VN_Vector{x, out.y * radius, out.z * radius}; };
        drawStrip({at(-0.1f, 0.6f), at(-0.8f, 0.6f)});
        if (isFan)
            drawStrip({at(0.1f, blade), at(2, width), at(2.4f, width)});
    }
}

static void drawNail(float along, float stiffness)
{
    {
        // The cross is stretched by stiffness along Y only, but the diagonals below by stiffness
        // in all directions, hence two separate matrices.
        const KeepMatrix pushed;
        gl::scale(along, stiffness, along);
        VN_drawNullObj(/*withCentre=*/0);
    }
    const KeepMatrix pushed;
    gl::scale(stiffness, stiffness, stiffness);
    drawStrip({{-0.7f, 0.7f, -0.7f}, {0.7f, -0.7f, 0.7f}});
    drawStrip({{0.7f, 0.7f, -0.7f}, {-0.7f, -0.7f, 0.7f}});
    drawStrip({{-0.7f, 0.7f, 0.7f}, {0.7f, -0.7f, -0.7f}});
}

void VN_dynaConstraintDraw(__VN_Model *icon)
{
    const KeepMatrix pushed;
    gl::translate(icon->gtrs.x, icon->gtrs.y, icon->gtrs.z);

    // Letters stay upright even if the icon is turned.
    if (icon->role == VN_ALGO_GRAVITY || icon->role == VN_ALGO_DEF_GRAVITY)
        drawLetter('G');
    else if (icon->role == VN_ALGO_FORCE)
        drawLetter('F');

    gl::multmatrix(icon->grot);
    switch (icon->role) {
    case VN_ALGO_GRAVITY:
    case VN_ALGO_DEF_GRAVITY:
    case VN_ALGO_FORCE:
        // A hundredth of the scaling: 250 gives an arrow of 2.5, and a negative value points it
        // down.
        drawArrow(float(icon->scal.y * 0.01));
        break;
    case VN_ALGO_LIN_CONTROL:
    case VN_ALGO_ANG_CONTROL:
        drawSpeedArrow(icon->scal.y, icon->role == VN_ALGO_ANG_CONTROL);
        break;
    case VN_ALGO_FAN:
    case VN_ALGO_WIND:
        drawFan(icon, icon->role == VN_ALGO_FAN);
        break;
    case VN_ALGO_NAIL:
        drawNail(icon->gscl.x, icon->gscl.y);
        break;
    default:
        break;
    }
}

// ---- Bounding boxes, which the icon's scaling makes as large as the drawn icon

void VN_dynaConstraintBounding(__VN_Model *icon, VN_Vector *min, VN_Vector *max)
{
    // The boxes of fan, wind and nail divide by these values, so zero must not get through.
    const VN_Vector scaling = {vn_keepFromZero(icon->scal.x, 1e-4f), vn_keepFromZero(icon->scal.y, 1e-4f),
                               vn_keepFromZero(icon->scal.z, 1e-4f)};
    const auto cover = [&](VN_Vector from, VN_Vector to) {
        *min = from;
        *max = to;
    };
    switch (icon->role) {
    case VN_ALGO_GRAVITY:
    case VN_ALGO_FORCE:
    case VN_ALGO_DEF_GRAVITY:
        // Height 0.01 times the scaling equals the arrow's length: for scal.y = 250 both are 2.5.
        return cover({-1, 0, -1}, {1, 0.01f, 1});
    case VN_ALGO_LIN_CONTROL:
    case VN_ALGO_ANG_CONTROL:
        return cover({-1, 0, -1}, {1, 1, 1});
    case VN_ALGO_FAN: {
        // The wider of blades and rings decides. With scalings y = 4 and z = 2 the blades reach 1
        // and the rings 2, so y is 0.5 and z is 1, which scale back to 2.
        const float radius = std::max(0.25f * fabsf(scaling.y), fabsf(scaling.z)), y = radius / scaling.y,
                    z = radius / scaling.z;
        // The sign of x cancels a negative scaling, because drawFan uses the absolute length and
        // draws towards positive X.
        return cover({0, -y, -z}, {scaling.x > 0 ? 1.0f : -1.0f, y, z});
    }
    case VN_ALGO_WIND: {
        const float width = 0.25f * scaling.y / scaling.z;
        // Dividing by the scaling cancels it, which leaves the fixed reach of 10.
        return cover({0, -0.25f, -width}, {10 / scaling.x, 0.25f, width});
    }
    case VN_ALGO_NAIL: {
        const float size = std::max(fabsf(scaling.x), fabsf(scaling.y));
        return cover({-1, -size / scaling.y, -size / scaling.z}, {1, size / scaling.y, size / scaling.z});
    }
    default:
        return;
    }
}
