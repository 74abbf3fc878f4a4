/*
 * Keeps a second set of a skin's weights and point colours, which can be compared with the skin or
 * traded with it. The constructor clones the point list of each joint that has one, and the
 * destructor frees the lists the copy then holds. An exchange trades list pointers and colours in
 * both directions, so a second one brings the first state back for the joints that still exist.
 */
#include "core/deform/envelope/weights_copy.h"

#include <algorithm>
#include <utility>

#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/records.h"
#include "core/deform/envelope/skeleton.h"
#include "core/model/control_points.h"

static std::vector<int> coloursOf(__VN_Model *skin)
{
    std::vector<int> colours(size_t(vn_nbControlPoints(skin->definition, skin->type)));
    for (size_t i = 0; i < colours.size(); ++i)
        colours[i] = VN_envelopVrtColGet(skin, int(i));
    return colours;
}

vn_WeightsCopy::vn_WeightsCopy(__VN_Model *skin) : colours(coloursOf(skin))
{
    for (const vn_Bone &bone : vn_bonesOf(skin, VN_envelopSkelRoot(skin)))
        if (const envlist *list = vn_bonePoints(bone.model, skin))
            weights.push_back({bone.model, bone.model->serial, VN_envelopVertCopy(list->verts)});
}

vn_WeightsCopy::~vn_WeightsCopy()
{
    for (BoneWeights &each : weights)
        vn_envelopVertListDispose(&each.points);
}

// Floats are compared exactly. Both lists must end together, so a list that is only the beginning
// of the other counts as different.
static bool isSame(const envvert *a, const envvert *b)
{
    for (; a && b; a = a->next, b = b->next)
        if (a->vertex != b->vertex || a->param != b->param || a->dist != b->dist || a->weight != b->weight)
            return false;
    return !a && !b;
}

bool vn_WeightsCopy::isOf(__VN_Model *skin) const
{
    // Counts the joints that have points, in the order the constructor met them. With 3 saved
    // joints and 2 present ones it ends at 2, and the last check fails.
    size_t i = 0;
    for (const vn_Bone &bone : vn_bonesOf(skin, VN_envelopSkelRoot(skin)))
        if (const envlist *list = vn_bonePoints(bone.model, skin)) {
            if (i == weights.size() || weights[i].bone != bone.model ||
                !isSame(weights[i].points, list->verts))
                return false;
            ++i;
        }
    return i == weights.size() && coloursOf(skin) == colours;
}

void vn_WeightsCopy::exchange(__VN_Model *skin, const std::function<void()> &movePoints)
{
    std::vector<int> formerColours = coloursOf(skin);
    for (const vn_Bone &bone : vn_bonesOf(skin, VN_envelopSkelRoot(skin))) {
        const auto saved = std::find_if(weights.begin(), weights.end(), [&](const BoneWeights &each) {
            // The saved address is only compared, not followed, as its joint may be gone; the
            // serial is read from the living one.
            return each.bone == bone.model && each.serial == bone.model->serial;
        });
        envlist *list = vn_bonePoints(bone.model, skin);
        if (saved != weights.end() && list)
            std::swap(list->verts, saved->points);
    }
    vn_envelopRecordsChanged();

    if (movePoints)
        movePoints();
    // Comes after movePoints, so that nothing done there to the points or the pose can replace
    // these colours.
    for (size_t i = 0; i < colours.size(); ++i)
        vn_envelopVrtColSet(skin, int(i), colours[i]);
    colours = std::move(formerColours);
}
