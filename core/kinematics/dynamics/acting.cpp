// What acts on a body besides other bodies: gravity, forces, wind, fans and nails; and the shapes that stand for its models.

#include <algorithm>

#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics/mesh_surface.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/model/scaling.h"

// ---- Shapes

static vn_Matrix3 turnBetween(const __VN_Model *model, const __VN_Model *axes)
{
    return vn_matrixFrom<4>(axes->grot) * transposed(vn_matrixFrom<4>(model->grot));
}

static vn_Shape shapeAt(const __VN_Model *model, const __VN_Model *axes, VN_Vector middle)
{
    vn_Shape shape;
    shape.place = toDouble(vn_pointInto(axes, vn_pointOutOf(model, middle)));
    shape.turn = turnBetween(model, axes);
    return shape;
}

static vn_Shape ballAround(const __VN_Model *model, const __VN_Model *axes)
{
    vn_Shape shape = shapeAt(model, axes, {});
    shape.kind = VN_SHAPE_BALL;
    shape.radius = model->radius * vn_largest(model->gscl);
    return shape;
}

static vn_Shape boxAround(const __VN_Model *model, const __VN_Model *axes)
{
    vn_Shape shape = shapeAt(model, axes, vn_scaleTimes((model->bmin + model->bmax) * 0.5f, model->gscl));
    shape.kind = VN_SHAPE_BOX;
    const VN_Vector half = vn_scaleTimes((model->bmax - model->bmin) * 0.5f, model->gscl);
    shape.half = {fabs(half.x), fabs(half.y), fabs(half.z)};
    shape.radius = length(shape.half);
    return shape;
}

static vn_Shape surfaceOf(__VN_Model *model, const __VN_Model *axes)
{
    const std::shared_ptr<const vn_MeshSurface> surface = vn_meshSurface(model);
    if (!surface)
        return boxAround(model, axes);

    vn_Shape shape = shapeAt(model, axes, {});
    shape.kind = VN_SHAPE_MESH;
    shape.mesh = surface;
    for (const VN_Dvector &point : surface->points)
        shape.radius = std::max(shape.radius, length(point));
    return shape;
}

vn_Shape vn_shapeOf(__VN_Model *model, const __VN_Model *axes, int kind)
{
    return kind == VN_CONTACTKIND_SPHERE ? ballAround(model, axes)
           : kind == VN_CONTACTKIND_BOX  ? boxAround(model, axes)
                                         : surfaceOf(model, axes);
}

vn_Shape vn_obstacleShape(__VN_Model *model, const __VN_Model *axes, int obstacleKind)
{
    switch (obstacleKind) {
    case VN_OBSTACLE_SPHERE:
        return ballAround(model, axes);
    case VN_OBSTACLE_BOX:
        return boxAround(model, axes);
    case VN_OBSTACLE_GEOMETRY:
        return surfaceOf(model, axes);
    default: {
        const float top = std::max(model->bmin.y * model->gscl.y, model->bmax.y * model->gscl.y);
        vn_Shape plane = shapeAt(model, axes, {0, top, 0});
        plane.kind = VN_SHAPE_PLANE;
        return plane;
    }
    }
}

// ---- What the wind meets

// The faces of a box, each cut `depth` times in half both ways
static std::vector<vn_Patch> patchesOfBox(const vn_Shape &box, int depth)
{
    std::vector<vn_Patch> patches;
    const int cells = 1 << std::clamp(depth, 0, 5);
    for (int axis = 0; axis < 3; ++axis)
        for (const double side : {-1.0, 1.0})
            for (int i = 0; i < cells; ++i)
                for (int j = 0; j < cells; ++j) {
                    const int u = (axis + 1) % 3, v = (axis + 2) % 3;
                    const double *half = &box.half.x;
                    double at[3], normal[3] = {};
                    normal[axis] = side;
                    at[axis] = side * half[axis];
                    at[u] = half[u] * ((2 * i + 1.0) / cells - 1);
                    at[v] = half[v] * ((2 * j + 1.0) / cells - 1);
                    patches.push_back({box.place + box.turn * VN_Dvector{at[0], at[1], at[2]},
                                       box.turn * VN_Dvector{normal[0], normal[1], normal[2]},
                                       4 * half[u] * half[v] / (cells * cells)});
                }
    return patches;
}

static std::vector<vn_Patch> patchesOfSurface(const vn_Shape &shape)
{
    std::vector<vn_Patch> patches;
    const vn_MeshSurface &surface = *shape.mesh;
    for (const vn_MeshSurface::Triangle &triangle : surface.triangles) {
        const VN_Dvector a = surface.points[triangle.corner[0]], b = surface.points[triangle.corner[1]],
                         c = surface.points[triangle.corner[2]];
        patches.push_back({shape.place + shape.turn * ((a + b + c) * (1 / 3.0)), shape.turn * triangle.normal,
                           length(cross(b - a, c - a)) / 2});
    }
    return patches;
}

// ---- A body and what acts on it

static vn_Part partOf(__VN_Model *model, const __VN_Model *body, const __VN_DynaMatterInfo *matter,
                      const __VN_DynaChnVars &chain)
{
    vn_Part part;
    part.model = model;
    part.matter = matter;
    part.box = boxAround(model, body);
    part.shape = vn_shapeOf(
        model, body, matter->contactKind == VN_CONTACTKIND_CHAIN ? chain.contactKind : matter->contactKind);
    return part;
}

// A joint touches with what is attached to it, or with its bone; a dynamic model with all its solids.
static std::vector<vn_Part> partsOf(__VN_Model *body, const __VN_DynaChnVars &chain)
{
    std::vector<vn_Part> parts;
    __VN_Model *start = body->type == VN_MODELTYPE_JOINT ? vn_bodyOfJoint(body) : body;
    if (start && start->phyProps)
        vn_eachBeside(start, [&](__VN_Model *model) {
            if (model != start && vn_modelIsChainRoot(model))
                return false;
            if (model->phyProps && model->type != VN_MODELTYPE_NULL)
                parts.push_back(partOf(model, body, model->phyProps, chain));
            return true;
        });
    if (parts.empty())
        parts.push_back(partOf(body, body, body->phyProps, chain));
    return parts;
}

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
    acted.parts = partsOf(model, *chain.vars);

    bool windy = false;
    const auto actBy = [&](const __VN_Model *owner) {
        for (__VN_DynaConstrInfo *entry = owner->consList; entry; entry = entry->next) {
            if (!entry->model || !entry->active)
                continue;
            if (entry->surfContact)
                acted.obstacles.push_back(entry);
            else if (entry->type != VN_DYNCONS_GRAVITY && entry->type != VN_DYNCONS_DEF_GRAVITY)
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
        for (vn_Part &part : acted.parts) {
            const vn_Shape surface = chain.vars->windType == 2 ? surfaceOf(part.model, model) : vn_Shape{};
            part.patches =
                surface.mesh ? patchesOfSurface(surface) : patchesOfBox(part.box, chain.vars->fanDepth);
        }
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
    for (const vn_Part &part : acted.parts)
        for (const vn_Patch &patch : part.patches) {
            const VN_Dvector normal = body.turn * patch.normal;
            const double facing = dot(wind.direction(), normal);
            if (facing >= 0)
                continue;
            const VN_Dvector point = body.place + body.turn * patch.centre;
            addForce(body, point, normal * (facing * patch.area * wind.at(point)));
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
            body.place +
            body.turn * VN_Dvector{std::clamp(double(entry->model->gscl.x), 0.0, 1.0) * along, 0, 0};
        const VN_Dvector way = toDouble(entry->model->gtrs) - held;
        const VN_Dvector nailSpeed =
            entry->model->kineInfo ? toDouble(entry->model->kineInfo->v) : VN_Dvector{0, 0, 0};
        const double time = 0.004 / stiffness + step;
        const VN_Dvector wanted = nailSpeed + way * (1 / time) - vn_speedAt(body, held);
        vn_chainPush(*acted.chain, acted.index, held,
                     inverse(vn_chainGives(*acted.chain, acted.index, held)) * wanted);
    }
}
