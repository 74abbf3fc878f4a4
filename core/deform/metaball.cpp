/*
 * Creates, copies and frees the records of metaballs and their systems, and discards a system's
 * surface when something in it changes. A change of a ball goes up through the models to the
 * nearest system, whose stored surface and triangles are then dropped. Records start zeroed, so
 * their lists and pointers are empty until other code fills them. VN_metaballInit must fill the
 * table of outlines before it is read.
 */
#include "core/deform/metaball.h"

#include <cmath>
#include <stdlib.h>

#include "core/model/graflist/display_triangles.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"

float VN_metaCircle[141][24][2];

// Keeps the sign of x, since std::pow gives NaN for a negative base with a fractional exponent.
static float power(double x, double exponent)
{
    return float(std::copysign(std::pow(std::fabs(x), exponent), x));
}

void VN_metaballInit()
{
    for (int row = 0; row < 141; ++row)
        for (int point = 0; point < 24; ++point) {
            // Points are 15 degrees apart on a superellipse. Row 20 has the exponent 2 / 2 = 1, a
            // circle. Row 0 has 2, a diamond: at 45 degrees both coordinates are 0.5. Row 140 has
            // 0.25, which gives about 0.917 there, nearly a square.
            const double angle = M_PI / 12.0 * point, exponent = 2.0 / (1.0 + 0.05 * row);
            VN_metaCircle[row][point][0] = power(std::sin(angle), exponent);
            VN_metaCircle[row][point][1] = power(std::cos(angle), exponent);
        }
}

VN_Metaball *VN_metaballAllocate(__VN_Model *owner)
{
    auto *ball = static_cast<VN_Metaball *>(VN_calloc(1, sizeof(VN_Metaball)));
    if (!ball)
        return nullptr;

    ball->owner = owner;
    for (int i = 0; i < 4; ++i)
        ball->matrix[i][i] = 1.0f;
    ball->ratio = 0.5;
    ball->weight = 2.0;
    for (double &exponent : ball->exponents)
        exponent = 2.0;
    return ball;
}

VN_Metaball *VN_metaballCopy(VN_Metaball *ball, __VN_Model *model)
{
    VN_Metaball *copy = ball ? VN_metaballAllocate(model) : nullptr;
    if (!copy)
        return nullptr;

    VN_matrixCopy(ball->matrix, copy->matrix);
    copy->ratio = ball->ratio;
    copy->weight = ball->weight;
    for (int axis = 0; axis < 3; ++axis)
        copy->exponents[axis] = ball->exponents[axis];
    return copy;
}

void VN_metaballDispose(VN_Metaball **ball)
{
    if (!ball || !*ball)
        return;

    // The group's list points to the ball without owning it, and would otherwise keep a pointer to
    // freed memory.
    if ((*ball)->group)
        vn_metaGroupRemoveBall((*ball)->group, *ball);
    free(*ball);
    *ball = nullptr;
}

VN_MetaSystem *VN_metaSystemAllocate()
{
    auto *system = static_cast<VN_MetaSystem *>(VN_calloc(1, sizeof(VN_MetaSystem)));
    if (!system)
        return nullptr;

    system->step = 0.5f;
    system->fineStep = 0.25f;
    return system;
}

VN_MetaSystem *vn_metaSystemCopy(VN_MetaSystem *system, __VN_Model *owner)
{
    VN_MetaSystem *copy = system ? VN_metaSystemAllocate() : nullptr;
    if (!copy)
        return nullptr;

    // Only settings are copied. The surface arrays stay null, since each system frees its own.
    copy->step = system->step;
    copy->fineStep = system->fineStep;
    copy->shown = system->shown;
    copy->owner = owner;
    return copy;
}

void VN_metaSystemDispose(VN_MetaSystem **slot)
{
    if (!slot || !*slot)
        return;

    VN_MetaSystem *system = *slot;
    vn_metaSystemDropSurface(system);
    // Each call takes the first entry off the list, which ends the loop. Deleting a group also
    // deletes its pairs, so the second loop handles those that are left.
    while (system->groups)
        vn_metaSystemDeleteGroup(system, system->groups);
    while (system->unblends)
        vn_metaUnblendRemove(system, system->unblends);
    *slot = nullptr;
}

__VN_Model *VN_metaballGetParentSystem(VN_Metaball *ball)
{
    __VN_Model *model = ball && ball->owner ? ball->owner->father : nullptr;
    while (model && model->type != VN_MODELTYPE_META_SYSTEM)
        model = model->father;
    return model;
}

void VN_metaballTouch(VN_Metaball *ball, VN_MetaSystem *system)
{
    if (!system) {
        const __VN_Model *above = VN_metaballGetParentSystem(ball);
        system = above ? static_cast<VN_MetaSystem *>(above->definition) : nullptr;
    }
    // A ball outside any system has no surface to drop.
    if (!system)
        return;

    vn_metaSystemDropSurface(system);
    VN_removeTriangle(system->owner, VN_MODEL_ALONE);
}

void vn_metaHiddenOrShown(const __VN_Model *model)
{
    if (model && model->type == VN_MODELTYPE_METABALL)
        VN_metaballTouch(static_cast<VN_Metaball *>(model->definition), /*system=*/nullptr);
    else if (model && model->type == VN_MODELTYPE_META_SYSTEM)
        VN_metaballTouch(/*ball=*/nullptr, static_cast<VN_MetaSystem *>(model->definition));
}
