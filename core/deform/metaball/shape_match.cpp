/*
 * Pairs the balls of one metaball system with those of another, then gives the first system the
 * second one's placements, weights and exponents. Creation fills two lists of equal length, with
 * positions scaled to each system's own box so that systems of different size can be compared.
 * Pairing, by hand or automatic, links entries by index in both directions. Applying follows those
 * indices without checking them, so pairing has to be complete by then. It adds balls where the
 * first system has too few, and sets surplus ones to weight 0 instead of deleting them.
 */
#include "core/deform/metaball/shape_match.h"

#include <algorithm>
#include <cfloat>
#include <stdlib.h>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball_engine.h"
#include "core/geometry/bound.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/placement.h"
#include "core/model/transform.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"

// ---- The lists

static std::vector<vn_ShapeBall> ballsOf(const VN_MetaSystem *system)
{
    float toSystem[4][4];
    vn_worldToPlacement(system->owner->gmat, toSystem);

    std::vector<vn_ShapeBall> balls;
    VN_Bound box = vn_emptyBound;
    for (const VN_Metaball *ball : vn_metaBallsOf(system)) {
        VN_Vector position;
        VN_vectorMultiplyMatrix(&ball->owner->gtrs, toSystem, &position, /*count=*/1);
        vn_include(&box, position);
        balls.push_back({ball->owner, position});
    }

    constexpr float ROOM = 0.001f; // smallest size of the box, since it may be flat
    // Needs a second pass, since the box is known only after the last ball. With x from 2 to 6, a
    // ball at 4 gets 2 / 4.001, just under 0.5; in a flat direction the result is 0 / 0.001 = 0.
    for (vn_ShapeBall &ball : balls) {
        const VN_Vector from = ball.position - vn_lowOf(box), size = vn_highOf(box) - vn_lowOf(box);
        ball.position = {from.x / (size.x + ROOM), from.y / (size.y + ROOM), from.z / (size.z + ROOM)};
    }
    return balls;
}

vn_ShapeMatch vn_metaShapeMatchCreate(VN_MetaSystem *system, VN_MetaSystem *target)
{
    vn_ShapeMatch match = {system, target, ballsOf(system), ballsOf(target)};
    const size_t count = std::max(match.balls.size(), match.targets.size());
    // With 5 balls and 3 targets, two targets are appended that have a null model and partner -1.
    // The fillers are thus at the end of the list, which vn_metaShapeMatchApply makes use of.
    match.balls.resize(count);
    match.targets.resize(count);
    return match;
}

// Expects both entries to be free: a former partner isn't told and would keep its link to them.
void vn_metaShapePair(vn_ShapeMatch &match, int ball, int target)
{
    match.balls[ball].partner = target;
    match.targets[target].partner = ball;
}

void vn_metaShapeUnpair(vn_ShapeMatch &match, int ball)
{
    if (match.balls[ball].partner >= 0)
        match.targets[match.balls[ball].partner].partner = -1;
    match.balls[ball].partner = -1;
}

// The ball without a partner that has the smallest key; entries without a model come last
template <class Key>
static int firstFree(const std::vector<vn_ShapeBall> &balls, Key key)
{
    int first = -1;
    float least = FLT_MAX;
    for (int i = 0; i < int(balls.size()); ++i) {
        if (balls[i].partner >= 0)
            continue;
        // The keys used here stay below 100: random ones are under 1, and with coordinates from 0
        // to 1 a sum of two lengths is at most about 3.5. Real balls therefore go first, and on
        // equal keys the lowest index wins.
        const float value = balls[i].model ? key(balls[i]) : 100;
        if (value < least) {
            least = value;
            first = i;
        }
    }
    return first;
}

// Starts at one corner of the box, and pairs each ball with the target nearest to the same position.
void vn_metaShapeMatchAuto(vn_ShapeMatch &match, bool random)
{
    for (;;) {
        const int ball = firstFree(match.balls, [&](const vn_ShapeBall &one) {
            return random ? float(drand48()) : length(one.position);
        });
        // The lists are equally long and paired one to one, so while a ball is free a target is
        // free too, and the index found below isn't -1.
        if (ball < 0)
            return;
        const VN_Vector position = match.balls[ball].position;
        // Adding the distance from the corner favours the target nearer to it. For a ball at 0.5
        // on the x axis, targets at 0.3 and 0.7 are equally near, but their keys are 0.5 and 0.9,
        // so the first is taken.
        const int target = firstFree(match.targets, [&](const vn_ShapeBall &one) {
            return random ? float(drand48()) : length(one.position - position) + length(one.position);
        });
        vn_metaShapePair(match, ball, target);
    }
}

// ---- Labels

static std::string shortened(const std::string &text, size_t longest, size_t kept)
{
    return text.size() > longest ? text.substr(0, kept) + "..." : text;
}

std::string vn_metaShapeLabel(const __VN_Model *model, size_t width)
{
    // The width must be at least 3, since the subtraction is unsigned. At width 10, a name of 11
    // characters becomes 7 characters and three dots.
    return model ? shortened(model->name, width, width - 3) : "(null)";
}

std::string vn_metaShapePairLabel(const vn_ShapeMatch &match, int ball)
{
    const auto label = [](const __VN_Model *model) {
        return model ? shortened(model->name, 14, 12) : std::string("(null)");
    };
    std::string text = label(match.balls[ball].model);
    text.resize(15, ' ');
    const int partner = match.balls[ball].partner;
    return text + "<- " + (partner < 0 ? "--------" : label(match.targets[partner].model));
}

// ---- The new shape

static const vn_ShapeBall &nearest(const std::vector<vn_ShapeBall> &balls, VN_Vector position)
{
    // The list must not be empty. Entries without a model rank last, so one is returned only if no
    // entry has a model.
    return *std::ranges::min_element(balls, {}, [&](const vn_ShapeBall &ball) {
        return ball.model ? length(ball.position - position) : FLT_MAX;
    });
}

static VN_Metaball *recordOf(const __VN_Model *model)
{
    return static_cast<VN_Metaball *>(model->data[0]);
}

static void placeLike(__VN_Model *model, const __VN_Model *source)
{
    VN_modelSetState(model, &source->scal, &source->vrot, &source->trans);
}

static void copyShape(VN_Metaball *ball, const VN_Metaball *source, double weight)
{
    ball->weight = weight;
    ball->ratio = VC_ratioFromWeight(weight);
    std::copy_n(source->exponents, 3, ball->exponents);
}

// The frames of the keys after and before the current frame, taken from the system's first ball
static std::vector<int> neighbourKeys(const vn_ShapeMatch &match)
{
    __VN_Elem *elem = vn_elementOf(match.balls[0].model);
    const fcurve *curve = elem ? VN_edFindFcv(elem, VN_RELGR_GEOM, VN_ATTR_METABALL_FIELD) : nullptr;
    std::vector<int> frames;
    int frame;
    if (curve && VN_fcurveNextKey(curve, VN_frameCurrent, &frame))
        frames.push_back(frame);
    if (curve && VN_fcurvePreviousKey(curve, VN_frameCurrent, &frame))
        frames.push_back(frame);
    return frames;
}

// Adds a ball at the place of an existing one, with size 0 in the neighbouring keys, so that it grows from there.
static __VN_Model *addBall(VN_MetaSystem *system, const __VN_Model *beside, const std::vector<int> &keys)
{
    VN_GrafList *list = vn_currentGrafList();
    __VN_Model *model = vn_newMetaballModel();
    __VN_GrafNode *node = model ? VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_SELECTED) : nullptr;
    if (!node)
        return nullptr;
    if (__VN_GrafNode *father = VN_findGlData(list, system->owner, VN_GRAF_MODEL))
        VN_modelCreateParent(father, node, VN_KEEP_SELECTION);

    placeLike(model, beside);
    copyShape(recordOf(model), recordOf(beside), /*weight=*/0);
    for (const int frame : keys) {
        VN_metaballSaveInternalParameters(recordOf(model), frame);
        // VN_savekeyObjectAll takes no frame, so the current frame is set to that of the key while
        // it runs.
        const TemporaryValue now(VN_frameCurrent, frame);
        VN_savekeyObjectAll(model);
    }
    return model;
}

void vn_metaShapeMatchApply(vn_ShapeMatch &match)
{
    if (match.balls.empty() || !match.balls[0].model || !match.targets[0].model)
        return;

    const std::vector<vn_ShapeBall> before = match.balls; // new balls are placed beside these only
    const std::vector<int> keys = neighbourKeys(match);
    for (const vn_ShapeBall &ball : before)
        if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), ball.model, VN_GRAF_MODEL)) {
            VN_modelSaveHistoryTransform(node, VN_SONS_STAY, VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
            VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        }
    // Runs backwards so that the fillers at the end come first: addBall copies the placement of an
    // existing ball, which must not yet have moved to its target.
    for (size_t i = match.balls.size(); i-- > 0;) {
        vn_ShapeBall &ball = match.balls[i];
        const vn_ShapeBall &partner = match.targets[ball.partner];
        // The new model is stored in the match, so applying the same match again doesn't add
        // another ball.
        if (!ball.model)
            ball.model = addBall(match.system, nearest(before, partner.position).model, keys);
        if (!ball.model)
            continue;

        // A ball whose partner has no model moves to the nearest real target and gets weight 0
        // there, so it vanishes into that target.
        const __VN_Model *source =
            partner.model ? partner.model : nearest(match.targets, ball.position).model;
        placeLike(ball.model, source);
        copyShape(recordOf(ball.model), recordOf(source), partner.model ? recordOf(source)->weight : 0);
    }
    VN_metaballTouch(nullptr, match.system);
}
