// Edits the weights of joints for single points, keeps their sum within 100 percent, and shows them as colours.

#include <algorithm>

#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/bone_motion.h"
#include "core/model/control_points.h"
#include "core/model/graflist/colour.h"

// ---- Colours, in bits 8 to 11 of a point's flags

static const int32_t *const colours[] = {&VN_select1WM, &VN_select2WM, &VN_select3WM, &VN_select4WM,
                                         &VN_select5WM, &VN_select6WM, &VN_select7WM};

static bool findFlags(__VN_Model *model, int point, vn_PointRun *run)
{
    return model && model->type != VN_MODELTYPE_FACE &&
           vn_findPointRun(model->definition, model->type, &point, run) >= 0 && run->flags;
}

template <class Flags>
static void setColour(void *record, int index)
{
    // Clears all four colour bits before it sets the new index, and leaves the other flags alone:
    // index 3 is stored as 0x300.
    auto *flags = static_cast<Flags *>(record);
    *flags = Flags((*flags & ~0xF00u) | unsigned(index) << 8);
}

void vn_envelopVrtColSet(__VN_Model *model, int point, int colour)
{
    vn_PointRun run;
    if (!findFlags(model, point, &run))
        return;

    const auto *match = std::find_if(std::begin(colours), std::end(colours),
                                     [colour](const int32_t *each) { return *each == colour; });
    // Index 0 means that the point has no colour of its own, and a colour missing from the table
    // ends up there too. VN_envelopVrtColGet therefore reports it as VN_objectWM.
    const int index = match == std::end(colours) ? 0 : int(match - colours) + 1;
    char *flags = run.flags + size_t(point) * run.flagStride;
    if (run.rational)
        setColour<uint32_t>(flags, index);
    else
        setColour<uint16_t>(flags, index);
}

int VN_envelopVrtColGet(__VN_Model *model, int point)
{
    vn_PointRun run;
    if (!findFlags(model, point, &run))
        return VN_objectWM;

    const char *flags = run.flags + size_t(point) * run.flagStride;
    const uint32_t bits = run.rational ? *reinterpret_cast<const uint32_t *>(flags)
                                       : *reinterpret_cast<const uint16_t *>(flags);
    // Three bits are enough for the indices 0 to 7, and the mask keeps the access below within the
    // seven entries of the table.
    const int index = bits >> 8 & 7;
    return index ? *colours[index - 1] : VN_objectWM;
}

// ---- Weights

static envvert *recordOf(envlist *list, int point)
{
    envvert *vertex = list->verts;
    while (vertex && vertex->vertex != point)
        vertex = vertex->next;
    return vertex;
}

static float editedWeight(float old, float weight, VN_WeightEdit edit)
{
    // Scaling takes a change in percent: 40 with -25 gives 30. Any edit other than adding or
    // scaling replaces the old weight. The result stays within 0 to 100, so 80 with 30 added gives
    // 100.
    if (edit == VN_WEIGHT_ADD)
        weight += old;
    else if (edit == VN_WEIGHT_SCALE)
        weight = old + old * weight * 0.01f;
    return weight > 0 ? std::min(weight, 100.0f) : 0.0f;
}

// Changes the weight of a joint for a point, and returns it. Reduces the weights of other joints if the sum is too
// large.
static float setShare(__VN_Model *envelope, __VN_Model *root, __VN_Model *joint, int point,
                      const VN_Vector &world, float weight, VN_WeightEdit edit)
{
    float jointWeight = 0.0f, others = 0.0f;
    std::vector<envvert *> otherRecords;
    for (const vn_Bone &bone : vn_bonesOf(envelope, root)) {
        envlist *list = vn_bonePoints(bone.model, envelope);
        envvert *vertex = list ? recordOf(list, point) : nullptr;
        // Records of the other joints are only gathered here, because their share depends on the
        // final weight of `joint`, which may come later in the list.
        if (bone.model != joint) {
            if (vertex) {
                otherRecords.push_back(vertex);
                others += vertex->weight;
            }
            continue;
        }

        // A joint that doesn't hold the point yet gets a record at the head of its list, provided
        // that it has a list for this envelope. Scaling creates none, as a weight of 0 would stay
        // 0.
        if (list && !vertex && edit != VN_WEIGHT_SCALE && (vertex = VN_envelopVertAllocate())) {
            *vertex = {point, 0, 0, 0, list->verts};
            // `param` is the position along the bone, which the grips later pass on to the bone's
            // motion, so a new record needs it as well as its weight.
            vertex->param = vn_envelopBoneDist(world, joint->gtrs, vn_boneEnd(joint)->gtrs, &vertex->dist);
            list->verts = vertex;
        }
        if (vertex)
            jointWeight = vertex->weight = editedWeight(vertex->weight, weight, edit);
    }

    // Without a joint nothing is available, and all weights of the point drop to 0. With the joint
    // at 70 and others at 40 and 20, 30 is left for 60, so they become 20 and 10. A sum below 100
    // is not filled up. The division is reached only if `others` is above 0.
    const float available = joint ? 100.0f - jointWeight : 0.0f;
    if (others > available)
        for (envvert *vertex : otherRecords)
            vertex->weight *= available / others;
    // The weights were changed in place, which the cached grips can't notice by themselves.
    vn_envelopRecordsChanged();
    return jointWeight;
}

static bool worldOf(__VN_Model *envelope, int point, VN_Vector *world)
{
    vn_PointRun run;
    // Takes the point from the rest geometry, not from the posed copy, and places it with the
    // envelope's matrix in the world.
    if (!envelope || envelope->nbdef == 0 ||
        vn_findPointRun(envelope->data[0], envelope->type, &point, &run) < 0)
        return false;
    *world = vn_transformPoint(envelope->gmat, vn_readPosition(run, point));
    return true;
}

void VN_envelopVertWeightUpdate(__VN_Model *envelope, __VN_Model *root, __VN_Model *joint, int point,
                                float weight, VN_WeightEdit edit, const vn_WeightReach *reach)
{
    VN_Vector world;
    if (!root || !worldOf(envelope, point, &world))
        return;

    if (reach && joint) {
        float distance;
        vn_envelopBoneDist(world, joint->gtrs, vn_boneEnd(joint)->gtrs, &distance);
        // The weight falls off with the distance from the bone. With a reach of 10, a factor of
        // 0.1 and a point at distance 4, a weight of 80 becomes 80 * 6 * 0.1 = 48. Beyond the
        // reach the minimum keeps the multiplier from turning negative.
        weight *= std::max(reach->distance - distance, 0.0001f) * reach->factor;
    }
    const float share = setShare(envelope, root, joint, point, world, weight, edit);
    if (!joint)
        vn_envelopVrtColSet(envelope, point, VN_objectWM);
    else if (share > 50)
        vn_envelopVrtColSet(envelope, point, vn_jointColour(joint));
}

void VN_envelopWeightUpdate(__VN_Model *envelope, __VN_Model *root, __VN_Model *joint, float weight,
                            VN_WeightEdit edit)
{
    // Point -1 stands for the whole envelope, whose saved rest position in the world is used to
    // measure the distance to the bone. Without a saved rest pose nothing happens.
    if (envelope && root && envelope->envRest)
        setShare(envelope, root, joint, /*point=*/-1, envelope->envRest->translation, weight, edit);
}

void VN_envelopVertDistMinMaxCompute(__VN_Model *envelope, __VN_Model *joint, int point, float *min,
                                     float *max)
{
    VN_Vector world;
    if (!joint || !worldOf(envelope, point, &world))
        return;

    float distance;
    // Only widens the range, so the caller sets `min` and `max` before the first point and can
    // gather many points in a row. Both stay unchanged if there is no joint or the point isn't
    // found.
    vn_envelopBoneDist(world, joint->gtrs, vn_boneEnd(joint)->gtrs, &distance);
    *min = std::min(*min, distance);
    *max = std::max(*max, distance);
}
