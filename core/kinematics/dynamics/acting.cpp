// Everything that acts on a body except other bodies: gravity, forces, wind, fans and nails.

#include <algorithm>

#include "core/construction/model_mesh.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/polygon.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/model/scaling.h"

// ---- Surfaces for the wind

static vn_Matrix3 turnBetween(const __VN_Model *model, const __VN_Model *axes)
{
    return vn_matrixFrom<4>(axes->grot) * transposed(vn_matrixFrom<4>(model->grot));
}

// Adds the faces of the model's box, in the axes of the body
static void addPatchesOfBox(const __VN_Model *model, const __VN_Model *body, std::vector<vn_Patch> &patches)
{
    const VN_Vector scaling = model->gscl * 0.5f;
    const VN_Vector middle = vn_scaleTimes(model->bmin + model->bmax, scaling),
                    side = vn_scaleTimes(model->bmax - model->bmin, scaling);
    const VN_Dvector position = toDouble(vn_pointToModel(body, vn_pointToWorld(model, middle)));
    const vn_Matrix3 axes = transposed(turnBetween(model, body));
    const VN_Dvector out[3] = {axes.x, axes.y, axes.z};
    const double half[3] = {fabs(side.x), fabs(side.y), fabs(side.z)};
    for (int axis = 0; axis < 3; ++axis)
        for (const double face : {-1.0, 1.0}) {
            const int u = (axis + 1) % 3, v = (axis + 2) % 3;
            const VN_Dvector centre = position + out[axis] * (face * half[axis]), along = out[u] * half[u],
                             across = out[v] * half[v];
            patches.push_back({{centre - along - across, centre + along - across, centre + along + across,
                                centre - along + across},
                               centre,
                               out[axis] * face,
                               4 * half[u] * half[v]});
        }
}

// False: the model has no surface
static bool addPatchesOfSurface(__VN_Model *model, const __VN_Model *body, std::vector<vn_Patch> &patches)
{
    const vn_MeshPtr mesh(VN_modelConvertToMesh(model));
    if (!mesh)
        return false;

    VN_meshTriangulate(mesh.get());
    const double side = model->gscl.x * model->gscl.y * model->gscl.z < 0 ? -1 : 1;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        if (polygon.nbNodes != 3)
            continue;
        VN_Dvector corner[3];
        for (int k = 0; k < 3; ++k) {
            const VN_Vector point = mesh->vertices[polygon.nodes[k].vertex].position;
            corner[k] =
                toDouble(vn_pointToModel(body, vn_pointToWorld(model, vn_scaleTimes(point, model->gscl))));
        }
        const VN_Dvector across = cross(corner[1] - corner[0], corner[2] - corner[0]);
        if (const double size = length(across); size > 0)
            patches.push_back({{corner[0], corner[1], corner[2]},
                               (corner[0] + corner[1] + corner[2]) * (1 / 3.0),
                               across * (side / size),
                               size / 2});
    }
    return true;
}

// The surfaces of a joint are those of the models attached to it, or of its bone; a dynamic model has those of all its
// solids.
static std::vector<vn_Patch> patchesOf(__VN_Model *body, const __VN_DynaChnVars &chain)
{
    std::vector<vn_Patch> patches;
    const auto add = [&](__VN_Model *model) {
        if (chain.windType != VN_WIND_ON_POLYGONS || !addPatchesOfSurface(model, body, patches))
            addPatchesOfBox(model, body, patches);
    };
    __VN_Model *start = body->type == VN_MODELTYPE_JOINT ? vn_bodyOfJoint(body) : body;
    if (start && start->phyProps)
        vn_eachPartFrom(start, [&](__VN_Model *model) {
            if (model != start && vn_modelIsChainRoot(model))
                return false;
            if (model->phyProps && model->type != VN_MODELTYPE_NULL)
                add(model);
            return true;
        });
    if (patches.empty())
        addPatchesOfBox(body, body, patches);
    return patches;
}

// ---- Collecting what acts on a body

static VN_Dvector gravityOf(const __VN_Model *model, bool *hasOwnGravity)
{
    VN_Vector sum = {};
    int count = 0;
    *hasOwnGravity = false;
    for (const __VN_DynaConstrInfo *entry = model->consList; entry; entry = entry->next) {
        if (!entry->model ||
            (entry->type != VN_DYNCONS_GRAVITY && (entry->type != VN_DYNCONS_DEF_GRAVITY || *hasOwnGravity)))
            continue;
        *hasOwnGravity |= entry->type == VN_DYNCONS_GRAVITY;
        sum += vn_constraintDirection(entry->model, /*axes=*/nullptr, /*axis=*/1, /*scaled=*/true);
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
        bool hasOwnGravity;
        acted.gravity = gravityOf(model, &hasOwnGravity);
        if (!hasOwnGravity && model != chain.model)
            acted.gravity = gravityOf(chain.model, &hasOwnGravity);
        chain.vars->gravity = toFloat(acted.gravity);
    }
    if (windy && chain.vars->windActive)
        acted.patches = patchesOf(model, *chain.vars);
    return acted;
}

// ---- Forces

namespace
{
// Wind and fans blow along the X axis of their icon. A fan only acts in front of it, and weaker with the distance.
class Wind
{
  public:
    explicit Wind(const __VN_DynaConstrInfo &entry)
        : fan(entry.type == VN_DYNCONS_FAN), turn(vn_matrixFrom<4>(entry.model->grot)),
          position(toDouble(entry.model->gtrs)), reach(fabs(entry.model->scal.x)),
          strength(fabs(entry.model->scal.y)), halfWidth(fabs(entry.model->scal.z))
    {
    }

    VN_Dvector direction() const { return turn.x; }

    // The force on a patch that faces the wind, and where it acts. 0: the wind misses the patch
    double pressOn(const vn_Body &body, const vn_Patch &patch, VN_Dvector *point) const
    {
        *point = vn_bodyPointToWorld(body, patch.centre);
        if (!fan)
            return strength * patch.area;

        std::vector<VN_Dvector> blown;
        for (const VN_Dvector &corner : patch.corners)
            blown.push_back(turn * (vn_bodyPointToWorld(body, corner) - position));
        const double limits[3][2] = {{0, reach}, {-halfWidth, halfWidth}, {-halfWidth, halfWidth}};
        for (int axis = 0; axis < 3; ++axis)
            for (const int side : {0, 1})
                blown = vn_clipped(blown, axis, limits[axis][side], side ? -1 : 1);

        // Computes area and centre of the clipped polygon from its triangles. The strength is linear, so its value at
        // the centre is the mean.
        VN_Dvector middle = {0, 0, 0};
        double area = 0;
        for (size_t i = 2; i < blown.size(); ++i) {
            const double size = length(cross(blown[i - 1] - blown[0], blown[i] - blown[0])) / 2;
            middle += (blown[0] + blown[i - 1] + blown[i]) * (size / 3);
            area += size;
        }
        if (!(area > 0))
            return 0;
        middle = middle * (1 / area);
        *point = position + timesTransposed(middle, turn);
        return strength * (1 - middle.x / reach) * area;
    }

  private:
    bool fan;
    vn_Matrix3 turn; // its rows are the axes of the icon
    VN_Dvector position;
    double reach, strength, halfWidth;
};
} // namespace

static void addForce(vn_Body &body, VN_Dvector point, VN_Dvector force)
{
    body.force += force;
    body.torque += cross(point - body.position, force);
}

static void blow(vn_ActedBody &acted, const Wind &wind)
{
    vn_Body &body = acted.body();
    for (const vn_Patch &patch : acted.patches) {
        const VN_Dvector normal = body.turn * patch.normal;
        const double facing = dot(wind.direction(), normal);
        if (facing >= 0)
            continue;
        VN_Dvector point;
        const double press = wind.pressOn(body, patch, &point);
        addForce(body, point, normal * (facing * press));
    }
}

void vn_gatherForces(vn_ActedBody &acted)
{
    vn_Body &body = acted.body();
    const VN_Dvector centre = body.position + body.turn * body.centre;
    body.force = body.torque = {0, 0, 0};
    addForce(body, centre, acted.gravity * body.mass);
    for (const __VN_DynaConstrInfo *entry : acted.forces) {
        if (entry->type == VN_DYNCONS_FORCE)
            addForce(body, centre,
                     toDouble(vn_constraintDirection(entry->model, /*axes=*/nullptr, /*axis=*/1,
                                                     /*scaled=*/true)));
        else if (entry->type == VN_DYNCONS_WIND || entry->type == VN_DYNCONS_FAN)
            blow(acted, Wind(*entry));
    }
}

// ---- Nails

// Icons with a size of 0 get a very small one when they are placed, since their matrix needs an inverse.
static constexpr float NO_SIZE = 1e-3f;

// How far a nail yields, in units of the response of the body alone. A chain can't follow in every direction: if it is
// straight, not along itself. Without yielding, the impulse in such a direction would be infinite.
static constexpr double YIELD = 0.05;

void vn_holdNails(vn_ActedBody &acted, double step)
{
    const __VN_Model *model = acted.body().model;
    for (const __VN_DynaConstrInfo *entry : acted.forces) {
        const float stiffness = entry->model->gscl.y;
        if (entry->type != VN_DYNCONS_NAIL || stiffness <= NO_SIZE)
            continue;

        // Pulls a point on the bone towards the nail, so that it doesn't swing past the nail.
        vn_Body &body = acted.body();
        const __VN_Model *end = model->type == VN_MODELTYPE_JOINT ? model->son : nullptr;
        const double along = end ? length(vn_pointToModel(model, end->gtrs)) : 0;
        const float share = entry->model->gscl.x > NO_SIZE ? std::min(entry->model->gscl.x, 1.0f) : 0;
        const VN_Dvector held = vn_bodyPointToWorld(body, {share * along, 0, 0});
        const VN_Dvector offset = toDouble(entry->model->gtrs) - held;
        const VN_Dvector nailSpeed =
            entry->model->kineInfo ? toDouble(entry->model->kineInfo->v) : VN_Dvector{0, 0, 0};
        // Bones that turn too far in a step fly apart or tremble, so a nail far away pulls only by a small part of the
        // bone in each step.
        const double slowest = along > 0 ? 40 * step * length(offset) / along : 0;
        const double time = std::max(0.004 / stiffness + step, slowest);
        const VN_Dvector wanted = nailSpeed + offset * (1 / time) - vn_speedAt(body, held);
        const vn_Matrix3 gives =
            vn_chainResponse(*acted.chain, acted.index, held) + vn_diagonal(YIELD / body.mass);
        vn_chainPush(*acted.chain, acted.index, held, inverse(gives) * wanted);
    }
}
