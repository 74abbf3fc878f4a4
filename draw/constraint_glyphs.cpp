// Glyphs of a model's constraints: dashed lines and a crossed cylinder beside the model, in world space.

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope/skeleton.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "draw/graphic_start.h"
#include "draw/planes.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"

// Vectors that are shorter have no direction
static constexpr float SHORTEST = 1e-4f;

namespace
{
// Turns on the dashed style for one scope. The former style is read before the constructor body
// changes it, and the destructor puts it back at every return. Copying is barred because a second
// object would restore the style too early.
class Dashes
{
  public:
    Dashes() : before(gl::getlstyle()) { gl::setlinestyle(VN_STYLE_DASHED); }
    ~Dashes() { gl::setlinestyle(before); }
    Dashes(const Dashes &) = delete;

  private:
    const int before;
};
} // namespace

static float currentTime()
{
    return float(VN_frameCurrent) / VN_frameRate;
}

static void drawLine(const VN_Vector &from, const VN_Vector &to)
{
    gl::bgnline();
    gl::v3f(&from.x);
    gl::v3f(&to.x);
    gl::endline();
}

// The positions of the elements that constrain the model; none while the constraint is switched off
static std::vector<VN_Vector> targetsOf(__VN_Model *model, VN_RelationType relation,
                                        const VN_ARelation **first = nullptr)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(model);
    // The time passed here makes an animated constraint follow the current frame. An empty result
    // covers a model without an element as well as a constraint that is off.
    if (!elem ||
        !VN_edIsItemConstrained(dict, model, chapters::models, relation, /*atTime=*/1, currentTime()))
        return {};

    std::vector<VN_Vector> targets;
    const VN_RelList &relations = elem->forward.groups[VN_RELGR_TRANSFO];
    for (const VN_ARelation &each : vn_relations(relations)) {
        // The transformation group holds relations of other kinds too, so those are skipped, as
        // are targets that have no data.
        const __VN_Elem *target = each.id == relation ? vn_elementAt(dict, each) : nullptr;
        if (!target || !target->data)
            continue;

        VN_Vector position = VN_origin;
        const VN_GrafType type =
            each.chapter == chapters::models ? VN_GRAF_MODEL : VN_dbChapter2GrafType(each.chapter, each.elem);
        VN_constrLocation(target->data, type, &position);
        // Must run before push_back, since an empty list marks the first accepted target. The
        // caller's pointer is thus set whenever the result isn't empty, which
        // vn_drawDirectionGlyph relies on.
        if (first && targets.empty())
            *first = &each;
        targets.push_back(position);
    }
    return targets;
}

// ---- Targets that turn a chain

// Draws a crossed cylinder round the joint. It is two units long and one unit wide, but smaller if it would be longer
// than the bone
static void drawCrossedCylinder(const __VN_Model &joint, VN_Vector direction)
{
    if (length(direction) <= SHORTEST)
        return;

    const VN_Vector &centre = joint.gtrs;
    // Half the length, as the cylinder reaches from -size to size. A bone of 1.2 gives 0.6, so the
    // cylinder is just as long as the bone; a bone of 5 gives 1, as does a bone length of 0.
    const float bone = vn_boneLength(&joint), size = bone > 0 ? std::min(bone / 2, 1.0f) : 1;
    float upright[4][4], turned[4][4];
    direction *= 1 / length(direction);
    VN_matrixZAlign(&direction, upright);
    // The transpose of a rotation is its inverse. The aligning matrix is therefore used backwards,
    // to lay a cylinder built along z along the direction.
    VN_matrixTranspose(upright, turned);
    gl::pushmatrix();
    gl::translate(centre.x, centre.y, centre.z);
    gl::multmatrix(turned);
    gl::scale(size, size, size);

    constexpr int crosses = 3;
    for (int i = 0; i < crosses; ++i) {
        // The angles are 0, 60 and 120 degrees. Half a turn is enough, because both lines of a
        // cross run through the centre to the opposite side: at 0 degrees from (0.5, 0, 1) to
        // (-0.5, 0, -1), and from (0.5, 0, -1) to (-0.5, 0, 1).
        const float angle = float(i) * std::numbers::pi_v<float> / crosses, x = std::cos(angle) / 2,
                    y = std::sin(angle) / 2;
        drawLine({x, y, 1}, {-x, -y, -1});
        drawLine({x, y, -1}, {-x, -y, 1});
    }
    gl::translate(0, 0, -1);
    gl::circ(0, 0, 0.5f);
    // The origin already sits at -1, so a step of 2 brings it to the other end at 1.
    gl::translate(0, 0, 2);
    gl::circ(0, 0, 0.5f);
    gl::popmatrix();
}

namespace
{
// Where a target pulls the first joint of a chain, by the chain's last solution. The joint's own roll may turn this
// direction away from the target.
struct Pull {
    VN_Vector tip;  // at the same distance as the target
    VN_Vector axis; // of the crossed cylinder
    bool turnedAside;

    Pull(const __VN_Model *joint, const VN_Vector &target)
        : tip(target), axis(target - joint->gtrs), turnedAside(false)
    {
        // Without a solution the tip stays on the target and the axis points at it.
        if (!joint->invKin)
            return;
        const VN_Vector &rolled = joint->invKin->rolledUpVectorDir, &plain = joint->invKin->upVectorDir;
        // Scales the rolled direction to the target's distance: with a distance of 6 and a rolled
        // length of 2 the factor is 3. This has to come before the axis is replaced below, since
        // the axis still holds the offset to the target here.
        if (length(rolled) > SHORTEST)
            tip = joint->gtrs + rolled * (length(axis) / length(rolled));
        if (length(plain) > SHORTEST)
            axis = plain;
        turnedAside = length(tip - target) > SHORTEST;
    }
};
} // namespace

// Returns whether the joint has up vector targets, so that the caller can fall back on the
// preferred axis. Just the first target counts. Later joints of a chain get the cylinder alone,
// while the first one also gets the lines between joint, effector and tip.
static bool drawUpVector(__VN_Model *joint, bool isFirst)
{
    const std::vector<VN_Vector> targets = targetsOf(joint, VN_REL_UP_VECTOR_CONSTRAINT);
    if (targets.empty())
        return false;

    const Dashes dashes;
    const VN_Vector &position = joint->gtrs, &target = targets.front();
    if (!isFirst) {
        vn_setGlyphColour(VN_color12, VN_select7WM);
        drawCrossedCylinder(*joint, target - position);
        return true;
    }

    const Pull pull(joint, target);
    int steps;
    const __VN_Model *effector =
        VN_invKinGetSubChainEffector(joint->son, VN_ACTIVE_CONSTRAINTS, currentTime(), &steps);
    // A chain without an active effector still shows the pull and the cylinder, but no lines to
    // the effector.
    if (effector) {
        vn_setGlyphColour(VN_color5, VN_select2WM);
        drawLine(position, effector->gtrs);
    }
    vn_setGlyphColour(VN_color10, VN_select3WM);
    if (effector)
        drawLine(pull.tip, effector->gtrs);
    drawLine(pull.tip, position);
    if (pull.turnedAside)
        drawLine(pull.tip, target);
    drawCrossedCylinder(*joint, pull.axis);
    return true;
}

static void drawPreferredAxis(__VN_Model *joint, bool isFirst)
{
    const std::vector<VN_Vector> targets = targetsOf(joint, VN_REL_PREFERRED_AXIS);
    const VN_Vector &position = joint->gtrs;
    const Dashes dashes;
    if (!isFirst) {
        if (targets.empty())
            return;
        vn_setGlyphColour(VN_color12, VN_select7WM);
        return drawCrossedCylinder(*joint, targets.front() - position);
    }

    vn_setGlyphColour(VN_color2, VN_select1WM);
    // The first joint gets a cylinder even without a target. Its axis is then the father's z axis
    // in world space, or the world's own z axis for a joint without father, unless the solution in
    // Pull supplies another.
    if (targets.empty()) {
        VN_Vector across = VN_zAxis;
        if (joint->father)
            VN_vectorMultiplyMatrix(&across, joint->father->grot, &across, 1);
        return drawCrossedCylinder(*joint, Pull(joint, position + across).axis);
    }
    const Pull pull(joint, targets.front());
    drawLine(position, pull.tip);
    if (pull.turnedAside)
        drawLine(targets.front(), pull.tip);
    drawCrossedCylinder(*joint, pull.axis);
}

// An up vector constraint takes precedence: the preferred axis is drawn only if drawUpVector found
// no targets, so the two cylinders never overlap.
void vn_drawChainGlyph(__VN_Model *joint)
{
    if (joint->type != VN_MODELTYPE_JOINT || !vn_elementOf(joint))
        return;

    const vn_KeepPlanes kept;
    int steps;
    const bool isFirst =
        joint == VN_invKinGetSubChainFirstJnt(joint, VN_ACTIVE_CONSTRAINTS, currentTime(), &steps);
    if (!drawUpVector(joint, isFirst))
        drawPreferredAxis(joint, isFirst);
}

// ---- Direction constraints

// One line, towards the middle of all targets
void vn_drawDirectionGlyph(__VN_Model *model)
{
    const VN_ARelation *relation = nullptr;
    const std::vector<VN_Vector> targets = targetsOf(model, VN_REL_DIRECTION_CONSTRAINT, &relation);
    if (targets.empty())
        return;

    const vn_KeepPlanes kept;
    const VN_Vector position = {model->gmat[3][0], model->gmat[3][1], model->gmat[3][2]};
    VN_Vector sum = {0, 0, 0}, direction = {0, 0, 0};
    for (const VN_Vector &target : targets) {
        const VN_Vector offset = target - position;
        sum += offset;
        // Unit offsets give near and far targets the same say in the direction, while the plain
        // sum gives the length. Offsets (10, 0, 0) and (0, 2, 0) make a line at 45 degrees that is
        // about 5.1 long, half the length of (10, 2, 0).
        direction += length(offset) > SHORTEST ? offset * (1 / length(offset)) : offset;
    }
    // Targets on opposite sides can cancel out, and then there is nothing to normalise.
    if (length(direction) > SHORTEST)
        direction *= 1 / length(direction);

    // The relation is set here because there is at least one target. Its data alone picks the
    // colour, even with several targets, and missing data counts as free.
    const auto *data = static_cast<const VN_RelDirData *>(relation->data);
    switch (data ? data->limitReached : VN_LIMIT_FREE) {
    case VN_LIMIT_FREE:
        vn_setGlyphColour(VN_color2, VN_select1WM);
        break;
    case VN_LIMIT_DAMPED:
        vn_setGlyphColour(VN_color6, VN_select6WM);
        break;
    default:
        vn_setGlyphColour(VN_color5, VN_select2WM);
    }
    const Dashes dashes;
    drawLine(position, position + direction * (length(sum) / float(targets.size())));
}
