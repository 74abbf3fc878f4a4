// What bodies weigh, and how they resist turning: from their geometry and density.

#include <algorithm>

#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/matrix3.h"
#include "core/model/scaling.h"

// Flat things have some weight too.
static constexpr double SMALLEST_VOLUME = 0.005;
static constexpr double SMALLEST_THICKNESS = 0.005;
static constexpr float SMALLEST_DENSITY = 1e-6f;

namespace
{
// A volume or a mass. The tensor of inertia is about the centre
struct Solid {
    double amount = 0;
    VN_Dvector centre = {0, 0, 0};
    vn_Matrix3 inertia = {};
};

struct Box {
    VN_Dvector min, max;
};
} // namespace

static Box scaledBox(const __VN_Model *model)
{
    const VN_Dvector a = toDouble(vn_scaleTimes(model->bmin, model->gscl));
    const VN_Dvector b = toDouble(vn_scaleTimes(model->bmax, model->gscl));
    return {{std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)},
            {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}};
}

// From the integrals of the products of the coordinates. Also the way back: it is its own inverse but for a factor
static vn_Matrix3 inertiaOf(const vn_Matrix3 &products)
{
    return vn_diagonal(products.x.x + products.y.y + products.z.z) - products;
}

// What a mass at that distance has about the origin
static vn_Matrix3 inertiaAt(double mass, VN_Dvector place)
{
    return inertiaOf({place * place.x, place * place.y, place * place.z}) * mass;
}

static Solid solidBox(const Box &box)
{
    VN_Dvector side = box.max - box.min;
    side = {std::max(side.x, SMALLEST_THICKNESS), std::max(side.y, SMALLEST_THICKNESS),
            std::max(side.z, SMALLEST_THICKNESS)};
    const double volume = side.x * side.y * side.z;
    const VN_Dvector squares = {side.x * side.x, side.y * side.y, side.z * side.z};
    return {volume, (box.min + box.max) * 0.5, inertiaOf(vn_diagonal(squares * (volume / 12)))};
}

static Solid solidBall(double radius)
{
    const double volume = 4 * M_PI / 3 * radius * radius * radius;
    return {volume, {0, 0, 0}, vn_diagonal(0.4 * volume * radius * radius)};
}

// Sums the tetrahedra between the origin and the triangles of all polygons. Those that the surface turns away from count
// below zero.
static Solid solidMesh(const VN_Mesh *mesh, VN_Vector scaling)
{
    double volume = 0;
    VN_Dvector first = {0, 0, 0};
    vn_Matrix3 second = {};
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        const auto corner = [&](int node) {
            return toDouble(vn_scaleTimes(mesh->vertices[polygon.nodes[node].vertex].position, scaling));
        };
        vn_eachLoop(polygon, [&](int from, int to) {
            for (int node = from; node <= to; ++node)
                if (!vn_meshHasVertex(mesh, polygon.nodes[node].vertex))
                    return true;
            const VN_Dvector a = corner(from);
            for (int node = from + 1; node < to; ++node) {
                const VN_Dvector b = corner(node), c = corner(node + 1), sum = a + b + c;
                const double weight = dot(a, cross(b, c));
                volume += weight / 6;
                first += sum * (weight / 24);
                for (const VN_Dvector p : {a, b, c, sum})
                    second += vn_Matrix3{p * p.x, p * p.y, p * p.z} * (weight / 120);
            }
            return true;
        });
    }
    if (volume == 0)
        return {};

    const double side = volume < 0 ? -1 : 1; // a surface may be turned inside out
    const VN_Dvector centre = first * (1 / volume);
    return {side * volume, centre, inertiaOf(second) * side - inertiaAt(side * volume, centre)};
}

// An open mesh encloses nothing: what its polygons add up to may lie anywhere.
static bool fits(const Solid &solid, const Box &box)
{
    const VN_Dvector side = box.max - box.min, &c = solid.centre;
    return solid.amount > SMALLEST_VOLUME && solid.amount <= side.x * side.y * side.z * 1.001 &&
           c.x >= box.min.x && c.x <= box.max.x && c.y >= box.min.y && c.y <= box.max.y && c.z >= box.min.z &&
           c.z <= box.max.z && solid.inertia.x.x > 0 && solid.inertia.y.y > 0 && solid.inertia.z.z > 0;
}

static Solid solidOf(__VN_Model *model, VN_Vector scaling, const Box &box)
{
    Solid solid;
    switch (model->type) {
    case VN_MODELTYPE_MESH:
        if (model->definition)
            solid = solidMesh(static_cast<const VN_Mesh *>(model->definition), scaling);
        break;
    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_NURBS_SURFACE:
        if (VN_Mesh *mesh = VN_modelConvertToMesh(model)) {
            solid = solidMesh(mesh, scaling);
            VN_meshDispose(&mesh);
        }
        break;
    case VN_MODELTYPE_METABALL:
        solid = solidBall(model->radius * std::cbrt(fabs(double(scaling.x) * scaling.y * scaling.z)));
        break;
    default:
        break;
    }
    if (!fits(solid, box))
        solid = solidBox(box);

    if (solid.amount >= SMALLEST_VOLUME)
        return solid;

    // A smaller one counts as a cube: at the least touch it would spin out of all bounds.
    const double half = std::cbrt(SMALLEST_VOLUME) / 2;
    const VN_Dvector corner = {half, half, half};
    return solidBox({solid.centre - corner, solid.centre + corner});
}

float VN_modelVolume(__VN_Model *model, int scaled)
{
    const VN_Vector scaling = scaled ? model->gscl : VN_Vector{1, 1, 1};
    const Box box = {toDouble(vn_scaleTimes(model->bmin, scaling)),
                     toDouble(vn_scaleTimes(model->bmax, scaling))};
    return float(solidOf(model, scaling, box).amount);
}

// ---- One model by itself

// A bone has no geometry: its box lies along it, up to the next joint.
static void boundBone(__VN_Model *joint)
{
    const float length = joint->son ? joint->son->trans.x : 1.0f;
    const float half = std::min(0.5f, 0.25f * fabsf(length));
    joint->bmin = {std::min(length, 0.0f), -half, -half};
    joint->bmax = {std::max(length, 0.0f), half, half};
    joint->radius = joint->hradius = std::max(fabsf(length), half);
    joint->flags |= VN_MARK_BOUNDED;
}

static void writeTensors(const Solid &body, float atOrigin[3][3], float atCentre[3][3])
{
    vn_matrixTo<3>(body.inertia, atCentre);
    vn_matrixTo<3>(body.inertia + inertiaAt(body.amount, body.centre), atOrigin);
}

static void writeMatter(__VN_Model *model, const Solid &body, float volume)
{
    __VN_DynaMatterInfo &matter = *model->phyProps;
    matter.volume = volume;
    matter.mass = float(body.amount);
    matter.cdm = toFloat(body.centre);
    writeTensors(body, matter.inertie, matter.inertieCdm);
    model->changed |= VN_CHANGED_DYNAMICS;
}

static Solid weighByItself(__VN_Model *model)
{
    if (model->type == VN_MODELTYPE_NULL)
        return {};
    if (model->type == VN_MODELTYPE_JOINT)
        boundBone(model);
    else
        VN_modelComputeBounding(model);

    Solid body = solidOf(model, model->gscl, scaledBox(model));
    const double volume = body.amount, density = std::max(model->phyProps->density, SMALLEST_DENSITY);
    body.amount *= density;
    body.inertia = body.inertia * density;
    writeMatter(model, body, float(volume));
    return body;
}

// ---- Several models as one body

// A joint weighs what its body does.
static bool countsItself(const __VN_Model *model)
{
    const __VN_Model *body = vn_bodyOfJoint(model);
    return model->phyProps && !(body && body->phyProps);
}

// In the axes of a model. Another chain below is simulated by itself.
static Solid weighTogether(__VN_Model *start, const __VN_Model *axes, float *volume)
{
    std::vector<Solid> parts;
    Solid whole;
    *volume = 0;
    vn_eachBeside(start, [&](__VN_Model *model) {
        if (model != start && vn_modelIsChainRoot(model))
            return false;
        if (!countsItself(model))
            return true;

        Solid part = weighByItself(model);
        if (model != axes) {
            const vn_Matrix3 turn = vn_matrixFrom<4>(axes->grot) * transposed(vn_matrixFrom<4>(model->grot));
            part.centre = toDouble(vn_pointInto(axes, vn_pointOutOf(model, toFloat(part.centre))));
            part.inertia = turn * part.inertia * transposed(turn);
        }
        parts.push_back(part);
        whole.amount += part.amount;
        whole.centre += part.centre * part.amount;
        *volume += model->phyProps->volume;
        return true;
    });
    if (whole.amount > 0)
        whole.centre *= 1 / whole.amount;
    for (const Solid &part : parts)
        whole.inertia += part.inertia + inertiaAt(part.amount, part.centre - whole.centre);
    return whole;
}

// The box of a body in the axes of the joint that it is attached to
static void takeBox(__VN_Model *joint, const __VN_Model *body)
{
    const Box own = scaledBox(body);
    VN_Vector min = {1e10f, 1e10f, 1e10f}, max = {-1e10f, -1e10f, -1e10f};
    float reach = 0;
    for (int corner = 0; corner < 8; ++corner) {
        const VN_Dvector at = {corner & 1 ? own.max.x : own.min.x, corner & 2 ? own.max.y : own.min.y,
                               corner & 4 ? own.max.z : own.min.z};
        const VN_Vector p =
            vn_scaleOver(vn_pointInto(joint, vn_pointOutOf(body, toFloat(at))), joint->gscl, 1e-4f);
        min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
        reach = std::max(reach, length(p));
    }
    joint->bmin = min;
    joint->bmax = max;
    joint->radius = joint->hradius = reach;
    joint->flags |= VN_MARK_BOUNDED;
}

void VN_dynaGeometryUpdate(__VN_Model *model)
{
    if (!model || !model->phyProps)
        return;

    float volume;
    if (model->type != VN_MODELTYPE_JOINT) {
        const Solid whole = weighTogether(model, model, &volume);
        if (__VN_DynaChnVars *chain = model->chnVars) {
            chain->mass = float(whole.amount);
            chain->cdm = toFloat(whole.centre);
            writeTensors(whole, chain->inertie, chain->inertieCdm);
        }
        return;
    }

    __VN_Model *body = vn_bodyOfJoint(model);
    if (!body || !body->phyProps) {
        weighByItself(model);
        return;
    }
    const Solid whole = weighTogether(body, model, &volume);
    VN_dynamatterCopy(body->phyProps, model->phyProps);
    writeMatter(model, whole, volume);
    takeBox(model, body);
}

void VN_dynachnGeometryUpdate(__VN_Model *chain)
{
    if (!chain || !chain->chnVars)
        return;

    float mass = 0;
    VN_Vector centre = {};
    vn_eachBody(chain, [&](__VN_Model *body) {
        VN_dynaGeometryUpdate(body);
        mass += body->phyProps->mass;
        centre += vn_pointOutOf(body, body->phyProps->cdm) * body->phyProps->mass;
    });
    if (vn_isRootOfJoints(chain) && mass > 0) {
        chain->chnVars->mass = mass;
        chain->chnVars->cdm = vn_pointInto(chain, centre * (1 / mass));
    }
}

static void boundObstacles(const __VN_Model *owner)
{
    for (const __VN_DynaConstrInfo *entry = owner->consList; entry; entry = entry->next)
        if (entry->type == VN_DYNCONS_OBSTACLE && entry->model)
            VN_modelComputeBounding(entry->model);
}

void VN_dynachnObstacleBoundingUpdate(__VN_Model *chain)
{
    boundObstacles(chain);
    vn_eachBody(chain, boundObstacles);
}
