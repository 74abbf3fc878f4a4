// The icons of gravity, forces, wind, fans and nails, and their directions.

#include <algorithm>
#include <iterator>

#include "core/database/sceneelem.h"
#include "core/kinematics/dynamic_constraint/constraint_type.h"
#include "core/kinematics/dynamics/body.h"
#include "core/model/transform.h"

// A single angle for the whole program, not one per icon: VN_dynaConstraintGet sets it back to 0
// whenever it creates a wind or a fan.
float vn_dynaFanAngle = 0;

// Lengths are in centimetres, so 910 is roughly the gravity of the earth.
static constexpr vn_ConstraintIcon icons[] = {
    {VN_DYNCONS_DEF_GRAVITY, VN_ALGO_DEF_GRAVITY, "defgrav", {1, -910, 1}},
    {VN_DYNCONS_GRAVITY, VN_ALGO_GRAVITY, "grav", {1, -910, 1}},
    {VN_DYNCONS_FORCE, VN_ALGO_FORCE, "force", {1, 100, 1}},
    {VN_DYNCONS_WIND, VN_ALGO_WIND, "wind", {10, 4, 2}},
    {VN_DYNCONS_FAN, VN_ALGO_FAN, "fan", {10, 4, 1}},
    {VN_DYNCONS_NAIL, VN_ALGO_NAIL, "nail", {0, 1, 1}},
};

// Returns the first entry that fits, as a pointer into the static table, so it stays valid for the
// whole run and must not be freed.
template <class Fits>
static const vn_ConstraintIcon *findIcon(Fits fits)
{
    const auto *icon = std::find_if(std::begin(icons), std::end(icons), fits);
    return icon == std::end(icons) ? nullptr : icon;
}

const vn_ConstraintIcon *vn_constraintIcon(int type)
{
    return findIcon([=](const vn_ConstraintIcon &icon) { return icon.type == type; });
}

const vn_ConstraintIcon *vn_constraintIconOfRole(int role)
{
    return findIcon([=](const vn_ConstraintIcon &icon) { return icon.role == role; });
}

// Searches the scene's nodes on each call instead of keeping a pointer, so a deleted icon can't be
// returned. The first match wins.
__VN_Model *vn_defaultGravity()
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node);
            model && model->type == VN_MODELTYPE_NULL && model->role == VN_ALGO_DEF_GRAVITY)
            return model;
    return nullptr;
}

__VN_Model *VN_dynaConstraintGet(int type, int select)
{
    const vn_ConstraintIcon *icon = vn_constraintIcon(type);
    VN_GrafList *list = vn_currentGrafList();
    if (!icon || !list)
        return nullptr;
    // A default gravity that exists is returned as it is: its scaling isn't reset and `select` has
    // no effect.
    if (type == VN_DYNCONS_DEF_GRAVITY)
        if (__VN_Model *present = vn_defaultGravity())
            return present;

    __VN_Model *model = VN_modelAllocate(VN_edModelGetNewName(icon->name));
    if (!model)
        return nullptr;
    // vn_defaultGravity recognizes the icon by this role. Without it, each request for the default
    // gravity would add another one.
    model->role = icon->role;
    model->scal = icon->scaling;
    if (type == VN_DYNCONS_WIND || type == VN_DYNCONS_FAN)
        vn_dynaFanAngle = 0;

    VN_graflistAddData(list, model, VN_GRAF_MODEL, select);
    VN_modelUpdateSonState(nullptr, model, VN_MODEL_ALONE);
    return model;
}

// A matrix row is an axis of the icon in the world, and with `scaled` its length carries the
// strength. For example, axis 1 of an unturned gravity icon without a parent gives (0, -910, 0).
VN_Vector vn_constraintDirection(const __VN_Model *icon, const __VN_Model *axes, int axis, bool scaled)
{
    // Uses gmat, since gscl loses the sign of a scaling under classic scaling.
    const float *row = scaled ? icon->gmat[axis] : icon->grot[axis];
    return vn_directionToModel(axes, {row[0], row[1], row[2]});
}
