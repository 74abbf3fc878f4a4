// The shear of compensated models. Scaling, rotation and translation can only represent matrices with perpendicular
// axes, so the true directions of the Y and Z axes are stored separately.

#include <algorithm>

#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/kinematics/classic_scaling.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// ---- Computing and applying the shear

static VN_Vector axisOf(const float matrix[4][4], int axis)
{
    return {matrix[axis][0], matrix[axis][1], matrix[axis][2]};
}

// Relative to the model's own rotation, so that the shear turns with the model
static VN_Vector deltaOf(const float matrix[4][4], const __VN_Model *model, int axis, float scaling)
{
    VN_Vector direction = axisOf(matrix, axis);
    const float size = length(direction);
    if (size == 0)
        return {};

    direction = direction * (scaling < 0 ? -1 / size : 1 / size);
    const VN_Vector along = axisOf(model->mrot, axis), delta = direction - along;
    if (length(delta) < 0.00001f)
        return {};
    return {dot(delta, axisOf(model->mrot, 0)), dot(delta, axisOf(model->mrot, 1)),
            dot(delta, axisOf(model->mrot, 2))};
}

void VN_modelCompensateAngle(const float matrix[4][4], __VN_Model *model)
{
    model->cComp[0] = deltaOf(matrix, model, /*axis=*/1, model->scal.y);
    model->cComp[1] = deltaOf(matrix, model, /*axis=*/2, model->scal.z);
}

static VN_Vector shearedAxis(const __VN_Model *model, int axis, VN_Vector delta, float scaling)
{
    const VN_Vector sheared = axisOf(model->mrot, axis) + delta.x * axisOf(model->mrot, 0) +
                              delta.y * axisOf(model->mrot, 1) + delta.z * axisOf(model->mrot, 2);
    const float size = length(sheared);
    return size > 0 ? sheared * (scaling / size) : VN_Vector{};
}

// ---- Keys of the shear

// The first item at or after the frame
static VN_CompInfoItem *findFrom(const VN_CompInfoList &list, float frame)
{
    return std::lower_bound(
        list.items, list.items + list.count, frame,
        [](const VN_CompInfoItem &item, float wanted) { return float(item.frame) < wanted; });
}

// Linear between two keys, constant outside.
static VN_CompInfoItem keyedAt(const VN_CompInfoList &list, float frame)
{
    const VN_CompInfoItem *next = findFrom(list, frame);
    if (next == list.items + list.count)
        return next[-1];
    if (next == list.items)
        return *next;

    const VN_CompInfoItem &last = next[-1];
    const float share = (frame - float(last.frame)) / float(next->frame - last.frame);
    return {last.frame, last.deltaY + (next->deltaY - last.deltaY) * share,
            last.deltaZ + (next->deltaZ - last.deltaZ) * share};
}

void VN_modelCompensateLocalCoord(__VN_Model *parent, __VN_Model *model)
{
    // Outside an evaluation, uses the shear from the last change of the parent.
    VN_CompInfoItem shear = {VN_frameCurrent, model->cComp[0], model->cComp[1]};
    if (VN_glbAnim.evaluating && model->cCompList && model->cCompList->count > 0)
        shear = keyedAt(*model->cCompList, vn_evaluatedTime() * VN_frameRate);

    VN_modelUpdateMatrix(model);
    const VN_Vector y = shearedAxis(model, /*axis=*/1, shear.deltaY, model->scal.y);
    const VN_Vector z = shearedAxis(model, /*axis=*/2, shear.deltaZ, model->scal.z);
    std::copy_n(&y.x, 3, model->gmat[1]);
    std::copy_n(&z.x, 3, model->gmat[2]);
    VN_matrixMultiply(model->gmat, parent->gmat, model->gmat);
}

// Stores an item in order of frames, and replaces one for the same frame
static void storeShear(__VN_Model *model, const VN_CompInfoItem &item)
{
    if (!model->cCompList)
        model->cCompList = static_cast<VN_CompInfoList *>(VN_calloc(1, sizeof(VN_CompInfoList)));
    VN_CompInfoList *list = model->cCompList;
    if (!list)
        return;

    const auto index = findFrom(*list, float(item.frame)) - list->items;
    if (index < list->count && list->items[index].frame == item.frame) {
        list->items[index] = item;
        return;
    }

    const size_t size = (size_t(list->count) + 1) * sizeof(VN_CompInfoItem);
    auto *items = static_cast<VN_CompInfoItem *>(VN_realloc(list->items, size));
    if (!items)
        return;
    std::copy_backward(items + index, items + list->count, items + list->count + 1);
    items[index] = item;
    list->items = items;
    ++list->count;
}

void VN_savekeyCompensateInfo(__VN_Model *model, fcurve *)
{
    for (__VN_Model *son = model ? model->son : nullptr; son; son = son->brother)
        storeShear(son, {VN_frameCurrent, son->cComp[0], son->cComp[1]});
}

// ---- Copying and freeing

void vn_classicSetShearKeys(__VN_Model *model, const VN_CompInfoItem *items, int count)
{
    VN_classicMdlCompInfoDispose(&model->cCompList);
    for (int i = 0; i < count; ++i)
        storeShear(model, items[i]);
}

void VN_classicModelCompInfoCopy(__VN_Model *source, __VN_Model *target)
{
    // Other flags describe the target itself, such as whose geometry it has.
    target->flags = (target->flags & ~uint32_t(VN_MARK_COMPENSATED)) | (source->flags & VN_MARK_COMPENSATED);
    std::copy_n(source->cComp, 2, target->cComp);
    VN_matrixCopy(source->cRot, target->cRot);

    const VN_CompInfoList *keys = source->cCompList;
    vn_classicSetShearKeys(target, keys ? keys->items : nullptr, keys ? keys->count : 0);
}

void VN_classicMdlCompInfoDispose(VN_CompInfoList **list)
{
    if (!list || !*list)
        return;

    free((*list)->items);
    free(*list);
    *list = nullptr;
}
