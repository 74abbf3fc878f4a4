// What acts on a body besides other bodies: gravity, forces, wind, fans and nails.

#include <algorithm>

#include "core/geometry/mesh.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/model/scaling.h"

// ---- What the wind meets

static vn_Matrix3 turnBetween(const __VN_Model *model, const __VN_Model *axes)
{
    return vn_matrixFrom<4>(axes->grot) * transposed(vn_matrixFrom<4>(model->grot));
}

// The faces of its box, each cut `depth` times in half both ways, in the axes of the body
static void addPatchesOfBox(const __VN_Model *model, const __VN_Model *body, int depth,
                            std::vector<vn_Patch> &patches)
{
    const VN_Vector scaling = model->gscl * 0.5f;
    const VN_Vector middle = vn_scaleTimes(model->bmin + model->bmax, scaling),
                    side = vn_scaleTimes(model->bmax - model->bmin, scaling);
    const VN_Dvector place = toDouble(vn_pointInto(body, vn_pointOutOf(model, middle)));
    const vn_Matrix3 turn = turnBetween(model, body);
    const double half[3] = {fabs(side.x), fabs(side.y), fabs(side.z)};
    const int cells = 1 << std::clamp(depth, 0, 5);
    for (int axis = 0; axis < 3; ++axis)
        for (const double face : {-1.0, 1.0})
            for (int i = 0; i < cells; ++i)
                for (int j = 0; j < cells; ++j) {
                    const int u = (axis + 1) % 3, v = (axis + 2) % 3;
                    double at[3], normal[3] = {};
                    normal[axis] = face;
                    at[axis] = face * half[axis];
                    at[u] = half[u] * ((2 * i + 1.0) / cells - 1);
                    at[v] = half[v] * ((2 * j + 1.0) / cells - 1);
                    patches.push_back({place + turn * VN_Dvector{at[0], at[1], at[2]},
                                       turn * VN_Dvector{normal[0], normal[1], normal[2]},
                                       4 * half[u] * half[v] / (cells * cells)});
                }
}

// 0: it has no surface
static int addPatchesOfSurface(__VN_Model *model, const __VN_Model *body, std::vector<vn_Patch> &patches)
{
    VN_Mesh *mesh = VN_modelConvertToMesh(model);
    if (!mesh)
        return 0;

    VN_meshTriangulate(mesh, 1);
    const double side = model->gscl.x * model->gscl.y * model->gscl.z < 0 ? -1 : 1;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        if (polygon.nbNodes != 3)
            continue;
        VN_Dvector corner[3];
        for (int k = 0; k < 3; ++k) {
            const VN_Vector point = mesh->vertices[polygon.nodes[k].vertex].position;
            corner[k] = toDouble(vn_pointInto(body, vn_pointOutOf(model, vn_scaleTimes(point, model->gscl))));
        }
        const VN_Dvector across = cross(corner[1] - corner[0], corner[2] - corner[0]);
        if (const double size = length(across); size > 0)
            patches.push_back(
                {(corner[0] + corner[1] + corner[2]) * (1 / 3.0), across * (side / size), size / 2});
    }
    VN_meshDispose(&mesh);
    return 1;
}

// A joint meets the wind with what is attached to it, or with its bone; a dynamic model with all its solids.
static std::vector<vn_Patch> patchesOf(__VN_Model *body, const __VN_DynaChnVars &chain)
{
    std::vector<vn_Patch> patches;
    const auto add = [&](__VN_Model *model) {
        if (chain.windType != 2 || !addPatchesOfSurface(model, body, patches))
            addPatchesOfBox(model, body, chain.fanDepth, patches);
    };
    __VN_Model *start = body->type == VN_MODELTYPE_JOINT ? vn_bodyOfJoint(body) : body;
    if (start && start->phyProps)
        vn_eachBeside(start, [&](__VN_Model *model) {
            if (model != start && vn_modelIsChainRoot(model))
                return false;
            if (model->phyProps && model->type != VN_MODELTYPE_NULL)
                add(model);
            return true;
        });
    if (patches.empty())
        addPatchesOfBox(body, body, chain.fanDepth, patches);
    return patches;
}

// ---- A body and what acts on it

static VN_Dvector gravityOf(const __VN_Model *model, bool *own)
{
    VN_Vector sum = {};
    int count = 0;
    *own = false;
    for (const __VN_DynaConstrInfo *entry = model->consList; entry; entry = entry->next) {
        if (!entry->model ||
            (entry->type != VN_DYNCONS_GRAVITY && (entry->type != VN_DYNCONS_DEF_GRAVITY || *own)))
            continue;
        *own |= entry->type == VN_DYNCONS_GRAVITY;
        sum += vn_constraintDirection(entry->model, nullptr, 1, 1);
        ++count;
    }
    return toDouble(count ? sum * (1.0f / float(count)) : sum);
}

vn_ActedBody vn_actedBody(vn_Chain &chain, int index)
{
    vn_ActedBody acted;
    acted.chain = &chain;
    acted.index = index;
    __VN_Model *model = chain.bodies[index].model;
    bool windy = false;
    const auto actBy = [&](const __VN_Model *owner) {
        for (__VN_DynaConstrInfo *entry = owner->consList; entry; entry = entry->next) {
            if (!entry->model || !entry->active || entry->surfContact)
                continue;
            if (entry->type != VN_DYNCONS_GRAVITY && entry->type != VN_DYNCONS_DEF_GRAVITY)
                acted.forces.push_back(entry);
            windy |= entry->type == VN_DYNCONS_WIND || entry->type == VN_DYNCONS_FAN;
        }
    };
    actBy(model);
    if (model != chain.model)
        actBy(chain.model);

    if (chain.vars->gravityActive) {
        bool own;
        acted.gravity = gravityOf(model, &own);
        if (!own && model != chain.model)
            acted.gravity = gravityOf(chain.model, &own);
        chain.vars->gravity = toFloat(acted.gravity);
    }
    if (windy && chain.vars->windActive)
        acted.patches = patchesOf(model, *chain.vars);
    return acted;
}

// ---- Forces

namespace
{
// Wind and fans blow along the X axis of their icon, a fan only in front of it and less the farther away.
class Wind
{
  public:
    explicit Wind(const __VN_DynaConstrInfo &entry)
        : fan(entry.type == VN_DYNCONS_FAN), turn(vn_matrixFrom<4>(entry.model->grot)),
          place(toDouble(entry.model->gtrs)), reach(fabs(entry.model->scal.x)),
          strength(fabs(entry.model->scal.y)), halfWidth(fabs(entry.model->scal.z))
    {
    }

    VN_Dvector direction() const { return turn.x; }

    double at(VN_Dvector point) const
    {
        if (!fan)
            return strength;
        const VN_Dvector own = turn * (point - place);
        const bool blown = own.x > 0 && own.x < reach && fabs(own.y) <= halfWidth && fabs(own.z) <= halfWidth;
        return blown ? strength * (1 - own.x / reach) : 0;
    }

  private:
    bool fan;
    vn_Matrix3 turn; // rows: the axes
    VN_Dvector place;
    double reach, strength, halfWidth;
};
} // namespace

static void addForce(vn_Body &body, VN_Dvector point, VN_Dvector force)
{
    body.force += force;
    body.torque += cross(point - body.place, force);
}

static void blow(vn_ActedBody &acted, const Wind &wind)
{
    vn_Body &body = acted.body();
    for (const vn_Patch &patch : acted.patches) {
        const VN_Dvector place = vn_pointOf(body, patch.centre);
        const VN_Dvector normal = body.turn * patch.normal;
        const double facing = dot(wind.direction(), normal);
        if (facing < 0)
            addForce(body, place, normal * (facing * patch.area * wind.at(place)));
    }
}

void vn_gatherForces(vn_ActedBody &acted)
{
    vn_Body &body = acted.body();
    const VN_Dvector centre = body.place + body.turn * body.centre;
    body.force = body.torque = {0, 0, 0};
    addForce(body, centre, acted.gravity * body.mass);
    for (const __VN_DynaConstrInfo *entry : acted.forces) {
        if (entry->type == VN_DYNCONS_FORCE)
            addForce(body, centre, toDouble(vn_constraintDirection(entry->model, nullptr, 1, 1)));
        else if (entry->type == VN_DYNCONS_WIND || entry->type == VN_DYNCONS_FAN)
            blow(acted, Wind(*entry));
    }
}

// ---- Nails

void vn_holdNails(vn_ActedBody &acted, double step)
{
    const __VN_Model *model = acted.body().model;
    for (const __VN_DynaConstrInfo *entry : acted.forces) {
        const float stiffness = entry->model->gscl.y;
        if (entry->type != VN_DYNCONS_NAIL || stiffness <= 0)
            continue;

        // A place along the bone is pulled to the nail, without swinging past it.
        vn_Body &body = acted.body();
        const __VN_Model *end = model->type == VN_MODELTYPE_JOINT ? model->son : nullptr;
        const double along = end ? length(vn_pointInto(model, end->gtrs)) : 0;
        const VN_Dvector held =
            vn_pointOf(body, {std::clamp(double(entry->model->gscl.x), 0.0, 1.0) * along, 0, 0});
        const VN_Dvector way = toDouble(entry->model->gtrs) - held;
        const VN_Dvector nailSpeed =
            entry->model->kineInfo ? toDouble(entry->model->kineInfo->v) : VN_Dvector{0, 0, 0};
        const double time = 0.004 / stiffness + step;
        const VN_Dvector wanted = nailSpeed + way * (1 / time) - vn_speedAt(body, held);
        vn_chainPush(*acted.chain, acted.index, held,
                     inverse(vn_chainGives(*acted.chain, acted.index, held)) * wanted);
    }
}
