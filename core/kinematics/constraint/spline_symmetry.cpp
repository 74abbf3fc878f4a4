// Splines that mirror themselves: their keys form half cycles, and each tagged key has a counterpart in every half
// cycle.

#include <algorithm>

#include "core/database/sceneelem.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

// Null: the model is no such spline
static const VN_RelSymmData *ownSymmetry(__VN_Model *model)
{
    VN_RelSymmData *data;
    const __VN_Elem *partner =
        VN_symmetryGetElem(model, /*index=*/nullptr, &data, VN_ONLY_PROPAGATING, VN_GET_PARTNER);
    // Only a spline that is its own partner mirrors itself. The data is read only if a partner was
    // found, since it may be unset otherwise.
    return partner && partner == vn_elementOf(model) ? data : nullptr;
}

static VN_Spline *splineOf(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_SPLINE ? static_cast<VN_Spline *>(model->definition) : nullptr;
}

// With a start of 2 and a half cycle of 4 keys, keys 2 to 5 are in an even half, 6 to 9 in an odd
// one. The length must not be 0.
static bool isInOddHalf(const VN_RelSymmData &data, int64_t key)
{
    return (key - data.fStrt) / data.hcLen % 2 != 0;
}

void VN_symmetryCheckTagPropagation(__VN_Model *model)
{
    VN_Spline *spline = splineOf(model);
    if (!spline)
        return;

    // Old marks are cleared even if the spline has no symmetry any more, or they would still move
    // keys.
    for (int i = 0; i < spline->nbKey; ++i)
        spline->keys[i].flags &= uint16_t(~VN_POINT_MIRRORS);
    const VN_RelSymmData *data = ownSymmetry(model);
    if (!data)
        return;

    // The cycle may begin before the first key and end after the last one.
    const int64_t half = data->hcLen, start = data->fStrt;
    // The end is exclusive. A start of 2, half cycles of 4 keys and a duration of 1 give 2 + 4 * 2
    // = 10, if there are that many keys.
    const int64_t end = std::min<int64_t>(start + half * (data->fDurn + int64_t(1)), spline->nbKey);
    const auto across =
        uint16_t(VN_POINT_MIRRORS_0 << std::clamp(data->plane, int32_t(VN_MIRROR_XY), int32_t(VN_MIRROR_YZ)));
    for (int tagged = 0; tagged < spline->nbKey; ++tagged) {
        if (!(spline->keys[tagged].flags & VN_POINT_TAGGED))
            continue;
        int64_t key = start + (tagged - start) % half;
        // Moves on by whole half cycles to the first key that exists. With a start of -6, a length
        // of 4 and key 1 tagged, -3 becomes 1.
        if (key < 0)
            key += (-key + half - 1) / half * half;
        for (; key < end; key += half)
            if (uint16_t &flags = spline->keys[key].flags; !(flags & VN_POINT_TAGGED))
                flags |= isInOddHalf(*data, key) ? across | VN_POINT_MIRRORS_ODD : across;
    }
}

static void move(VN_SplineKey &key, VN_Vector offset)
{
    key.inHandle += offset;
    key.position += offset;
    key.outHandle += offset;
}

// Needs the marks from VN_symmetryCheckTagPropagation. Tagged keys are not moved here.
void VN_symmetrySplinePropagate(__VN_Model *model, const VN_Vector *displacement)
{
    VN_Spline *spline = splineOf(model);
    const VN_RelSymmData *data = spline ? ownSymmetry(model) : nullptr;
    if (!data)
        return;

    // The half cycle of the first tagged key is the one in which the displacement applies
    // unmirrored.
    int firstTagged = 0;
    while (firstTagged < spline->nbKey && !(spline->keys[firstTagged].flags & VN_POINT_TAGGED))
        ++firstTagged;
    if (firstTagged == spline->nbKey)
        firstTagged = 0;

    // Along the direction of the cycle, keys aren't mirrored. So the motion in one half cycle also moves all that
    // follow.
    VN_Vector offset = *displacement;
    VN_Vector carried = {data->plane == VN_MIRROR_XY ? offset.x : 0, 0,
                         data->plane == VN_MIRROR_YZ ? offset.z : 0};
    bool odd = isInOddHalf(*data, firstTagged), seen = false;
    for (int i = 0; i < spline->nbKey; ++i) {
        VN_SplineKey &key = spline->keys[i];
        if (key.flags & VN_POINT_TAGGED) {
            seen = true;
        } else if (key.flags & VN_POINT_MIRRORS) {
            // For the XY plane and a displacement of (1, 2, 3) in the first half, the next one
            // moves by (2, 2, -3), the one after by (3, 2, 3).
            if (isInOddHalf(*data, i) != odd) {
                odd = !odd;
                if (data->plane == VN_MIRROR_XY) {
                    carried.x += displacement->x;
                    offset = {carried.x, offset.y, -offset.z};
                } else if (data->plane == VN_MIRROR_XZ) {
                    offset.y = -offset.y;
                } else {
                    carried.z += displacement->z;
                    offset = {-offset.x, offset.y, carried.z};
                }
            }
            move(key, offset);
        } else if (seen) {
            // Unmarked keys after a tagged one only follow along the cycle. Those before it stay.
            move(key, carried);
        }
    }
}
