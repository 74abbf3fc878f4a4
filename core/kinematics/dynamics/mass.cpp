// Computes mass and inertia of bodies from their geometry and density.

#include <algorithm>

#include "core/construction/model_mesh.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/contact_axes.h"
#include "core/kinematics/dynamics/matrix3.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/scaling.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/temporary_value.h"

// Gives flat models some volume, too.
static constexpr double SMALLEST_VOLUME = 0.005;
static constexpr double FLAT = 0.0001, SMALLEST_THICKNESS = 0.005;
static constexpr float SMALLEST_DENSITY = 1e-6f;

// These rounded values influence all results. More exact ones would change the motion of existing simulations.
static constexpr double A_THIRD = 0.3333, BALL = 4.189; // BALL: volume of a ball with radius 1

namespace
{
// A volume or a mass, with its centre
struct Solid {
    double amount = 0;
    VN_Dvector centre = {0, 0, 0};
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

static Box widened(Box box)
{
    for (int i = 0; i < 3; ++i)
        if ((&box.max.x)[i] - (&box.min.x)[i] < FLAT)
            (&box.max.x)[i] = (&box.min.x)[i] + SMALLEST_THICKNESS;
    return box;
}

static double volumeOf(const Box &box)
{
    const VN_Dvector side = box.max - box.min;
    return side.x * side.y * side.z;
}

// ---- Inertia tensors. They fit the contact shape, a box or a sphere: with the inertia of a box, a ball would roll too
// slowly

// The tensor from the integrals of products of coordinates
static vn_Matrix3 inertiaOf(const vn_Matrix3 &products)
{
    return vn_diagonal(products.x.x + products.y.y + products.z.z) - products;
}

// The tensor about the origin of a point mass at `position`
static vn_Matrix3 inertiaAt(double mass, VN_Dvector position)
{
    return inertiaOf({position * position.x, position * position.y, position * position.z}) * mass;
}

// The tensor of a box with density 1 about a point
static vn_Matrix3 inertiaOfBox(const Box &flat, VN_Dvector about)
{
    const Box box = widened(flat);
    const VN_Dvector min = box.min - about, max = box.max - about, centre = (min + max) * 0.5;
    const double volume = volumeOf(box);
    const auto square = [=](double from, double to) {
        return A_THIRD * volume * (from * from + from * to + to * to);
    };
    vn_Matrix3 products = {centre * (centre.x * volume), centre * (centre.y * volume),
                           centre * (centre.z * volume)};
    products.x.x = square(min.x, max.x);
    products.y.y = square(min.y, max.y);
    products.z.z = square(min.z, max.z);

    // Smaller boxes count as this volume
    vn_Matrix3 inertia = inertiaOf(products) * std::max(1.0, SMALLEST_VOLUME / volume);
    const double most = std::max({inertia.x.x, inertia.y.y, inertia.z.z});
    for (double *value : {&inertia.x.x, &inertia.y.y, &inertia.z.z})
        *value = std::max(*value, 0.003 * most); // or a needle would spin wildly about its axis at a touch
    return inertia;
}

// ---- Volumes

// Without scaling. For open meshes the sum over the polygons has no meaning; results outside of the box count as no
// volume.
static Solid solidMesh(VN_Mesh *mesh, const Box &box)
{
    float volume, surface;
    VN_Vector middle;
    VN_meshComputesVolumeSurface(mesh, &volume, &surface);
    VN_meshCentroid(mesh, &middle);

    const double amount = fabs(double(volume)); // below 0 if the surface is turned inside out
    const VN_Dvector c = toDouble(middle);
    const bool fits = amount <= volumeOf(box) * 1.001 && c.x >= box.min.x && c.x <= box.max.x &&
                      c.y >= box.min.y && c.y <= box.max.y && c.z >= box.min.z && c.z <= box.max.z;
    return fits ? Solid{amount, c} : Solid{};
}

// Uses one step per span, so that the display quality of a surface doesn't change its mass.
static double volumeOfSurface(__VN_Model *model, const Box &box, int32_t &uStep, int32_t &vStep)
{
    const TemporaryValue u(uStep, 1), v(vStep, 1);
    VN_Mesh *mesh = vn_modelShownMesh(model);
    const double volume = mesh ? solidMesh(mesh, box).amount : 0;
    VN_meshDispose(&mesh);
    return volume;
}

// Without scaling. The bounding box must be up to date
static Solid solidOf(__VN_Model *model)
{
    const Box box = {toDouble(model->bmin), toDouble(model->bmax)};
    const double ball = BALL * pow(model->radius, 3);
    const VN_Dvector middle = (box.min + box.max) * 0.5;
    Solid solid = {0, middle};
    switch (void *shown = model->definition; shown ? model->type : VN_MODELTYPE_NULL) {
    case VN_MODELTYPE_MESH:
        solid = solidMesh(static_cast<VN_Mesh *>(shown), box);
        break;
    case VN_MODELTYPE_PATCH:
        solid.amount = volumeOfSurface(model, box, static_cast<VN_Patch *>(shown)->uStep,
                                       static_cast<VN_Patch *>(shown)->vStep);
        break;
    case VN_MODELTYPE_NURBS_SURFACE:
        solid.amount = volumeOfSurface(model, box, static_cast<VN_NurbsSrf *>(shown)->uNoStep,
                                       static_cast<VN_NurbsSrf *>(shown)->vNoStep);
        break;
    case VN_MODELTYPE_METABALL:
        solid.amount = ball;
        break;
    default:
        break;
    }
    if (solid.amount > 0)
        return solid;
    return {std::min(volumeOf(widened(box)), ball), middle};
}

static double scaledVolume(const Solid &solid, VN_Vector scaling)
{
    return std::max(fabs(solid.amount * scaling.x * scaling.y * scaling.z), SMALLEST_VOLUME);
}

float VN_modelVolume(__VN_Model *model, int scaled)
{
    return float(scaledVolume(solidOf(model), scaled ? model->gscl : VN_Vector{1, 1, 1}));
}

// ---- Single models

namespace
{
// Holds a model's points in its own axes, without deformation by quick stretch, as long as this object exists. Below a
// branch lattice, points are normally in the axes of the lattice's model. The stretching must not count, since it
// depends on the motion in the last run.
class PointsAtHome
{
  public:
    explicit PointsAtHome(__VN_Model *model)
        : model(model), definition(model->definition), space(model->latdep)
    {
        const vn_GeometryKind *kind = vn_geometryKind(model->type);
        const bool stretched = VN_quickStretchActive(model) != 0;
        if (!kind || !definition || !space || (space == model && !stretched))
            return;
        if (void *copy = stretched ? vn_modelUnstretched(model) : kind->copy(definition)) {
            vn_modelToOwnSpace(model, model->type, copy);
            model->definition = copy;
            model->latdep = model;
        }
    }
    PointsAtHome(const PointsAtHome &) = delete;
    ~PointsAtHome()
    {
        if (model->definition != definition)
            vn_geometryKind(model->type)->dispose(model->definition);
        model->definition = definition;
        model->latdep = space;
    }

  private:
    __VN_Model *model;
    void *definition;
    __VN_Model *space;
};
} // namespace

// A bone has no geometry: its box reaches along it to the next joint.
static void boundBone(__VN_Model *joint)
{
    constexpr float half = 0.5f;
    const float length = joint->son ? joint->son->trans.x : 1.0f;
    joint->bmin = {std::min(length, 0.0f), -half, -half};
    joint->bmax = {std::max(length, 0.0f), half, half};
    joint->radius = std::max(fabsf(length), half);
    joint->flags |= VN_MARK_BOUNDED;
}

static void writeTensors(const Solid &body, const vn_Matrix3 &inertia, float atOrigin[3][3],
                         float atCentre[3][3])
{
    vn_matrixTo<3>(inertia, atCentre);
    vn_matrixTo<3>(inertia + inertiaAt(body.amount, body.centre), atOrigin);
}

// Raises small values, since small bodies would spin wildly at the least touch.
static vn_Matrix3 raisedInertia(const vn_Matrix3 &inertia)
{
    const auto raiseSmall = [](double value) {
        return value != 0 && fabs(value) < 0.5 ? copysign(0.5, value) : value;
    };
    const auto row = [=](VN_Dvector r) { return VN_Dvector{raiseSmall(r.x), raiseSmall(r.y), raiseSmall(r.z)}; };
    return {row(inertia.x), row(inertia.y), row(inertia.z)};
}

static Solid weighByItself(__VN_Model *model)
{
    if (model->type == VN_MODELTYPE_NULL)
        return {};
    const PointsAtHome points(model);
    if (model->type == VN_MODELTYPE_JOINT)
        boundBone(model);
    else
        VN_modelComputeBounding(model);

    __VN_DynaMatterInfo &matter = *model->phyProps;
    const double density = std::max(matter.density, SMALLEST_DENSITY);
    const Solid solid = solidOf(model);
    const double volume = scaledVolume(solid, model->gscl);
    const Solid body = {volume * density, toDouble(vn_scaleTimes(toFloat(solid.centre), model->gscl))};

    const Box box = scaledBox(model);
    matter.volume = float(volume);
    matter.mass = float(body.amount);
    matter.cdm = toFloat(body.centre);
    vn_matrixTo<3>(raisedInertia(inertiaOfBox(box, {0, 0, 0}) * density), matter.inertie);
    vn_matrixTo<3>(raisedInertia(inertiaOfBox(box, body.centre) * density), matter.inertieCdm);
    model->changed |= VN_CHANGED_DYNAMICS;
    return body;
}

// ---- Several models as one body

// False for a joint with an attached body, whose mass counts instead.
static bool countsItself(const __VN_Model *model)
{
    const __VN_Model *body = vn_bodyOfJoint(model);
    return model->phyProps && !(body && body->phyProps);
}

// Calls visit(corner) for the corners of a model's scaled box, in the axes of another model
template <class Visit>
static void eachCornerIn(const __VN_Model *axes, const __VN_Model *model, Visit visit)
{
    const Box box = scaledBox(model);
    for (int corner = 0; corner < 8; ++corner) {
        const VN_Dvector position = {corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y,
                                     corner & 4 ? box.max.z : box.min.z};
        visit(vn_pointToModel(axes, vn_pointToWorld(model, toFloat(position))));
    }
}

static constexpr Box NOWHERE = {{1e10, 1e10, 1e10}, {-1e10, -1e10, -1e10}};

static void addPoint(Box &box, VN_Vector p)
{
    box.min = {std::min<double>(box.min.x, p.x), std::min<double>(box.min.y, p.y),
               std::min<double>(box.min.z, p.z)};
    box.max = {std::max<double>(box.max.x, p.x), std::max<double>(box.max.y, p.y),
               std::max<double>(box.max.z, p.z)};
}

static Box boxIn(const __VN_Model *axes, const __VN_Model *model)
{
    if (model == axes)
        return scaledBox(model);
    Box box = NOWHERE;
    eachCornerIn(axes, model, [&](VN_Vector p) { addPoint(box, p); });
    return box;
}

namespace
{
struct MassProperties {
    Solid solid;
    vn_Matrix3 inertia = {}; // about the centre of mass
    double volume = 0;
};
} // namespace

// The tensor of a part about a point, in the axes of the first model
static vn_Matrix3 inertiaOfPart(const __VN_Model *first, const __VN_Model *part, VN_Dvector about)
{
    const __VN_DynaMatterInfo &matter = *part->phyProps;
    const double density = std::max(matter.density, SMALLEST_DENSITY);
    const __VN_Model *chain = first; // models attached to a joint have no chnVars, so go up to the root
    while (chain && !chain->chnVars)
        chain = chain->father;
    const int kind = chain ? vn_contactKindOf(&matter, chain) : matter.contactKind;
    if (kind != VN_CONTACTKIND_SPHERE)
        return inertiaOfBox(boxIn(first, part), about) * density;

    const double radius = vn_BoundingSphere(part).radius;
    const VN_Vector centre = vn_pointToModel(first, vn_pointToWorld(part, matter.cdm));
    return vn_diagonal(0.4 * matter.mass * radius * radius) +
           inertiaAt(matter.mass, toDouble(centre) - about);
}

// The mass of a model with all models below, in its axes. Other chains below are left out, since they are simulated
// separately.
static MassProperties weighTogether(__VN_Model *first)
{
    std::vector<const __VN_Model *> parts;
    MassProperties total;
    auto &[mass, centre] = total.solid;
    vn_eachPartFrom(first, [&](__VN_Model *model) {
        if (model != first && vn_modelIsChainRoot(model))
            return false;
        if (!countsItself(model))
            return true;

        const Solid part = weighByItself(model);
        parts.push_back(model);
        mass += part.amount;
        centre +=
            toDouble(vn_pointToModel(first, vn_pointToWorld(model, toFloat(part.centre)))) * part.amount;
        total.volume += model->phyProps->volume;
        return true;
    });
    if (mass > 0)
        centre *= 1 / mass;
    for (const __VN_Model *part : parts)
        total.inertia += inertiaOfPart(first, part, centre);
    return total;
}

// Sets the box of a joint from the body attached to it
static void setBoxFromBody(__VN_Model *joint, const __VN_Model *body)
{
    Box box = NOWHERE;
    float reach = 0;
    eachCornerIn(joint, body, [&](VN_Vector corner) {
        const VN_Vector p = vn_scaleOver(corner, joint->gscl, 1e-4f);
        addPoint(box, p);
        reach = std::max(reach, length(p));
    });
    joint->bmin = toFloat(box.min);
    joint->bmax = toFloat(box.max);
    joint->radius = joint->hradius = reach;
    joint->flags |= VN_MARK_BOUNDED;
}

void VN_dynaGeometryUpdate(__VN_Model *model)
{
    if (!model || !model->phyProps)
        return;

    if (model->type != VN_MODELTYPE_JOINT) {
        const MassProperties total = weighTogether(model);
        if (__VN_DynaChnVars *chain = model->chnVars) {
            chain->mass = float(total.solid.amount);
            chain->cdm = toFloat(total.solid.centre);
            writeTensors(total.solid, total.inertia, chain->inertie, chain->inertieCdm);
        }
        return;
    }

    __VN_Model *body = vn_bodyOfJoint(model);
    if (!body || !body->phyProps) {
        weighByItself(model);
        return;
    }
    MassProperties bodyTotal = weighTogether(body);
    const vn_Matrix3 turn = vn_matrixFrom<4>(model->grot) * transposed(vn_matrixFrom<4>(body->grot));
    bodyTotal.solid.centre =
        toDouble(vn_pointToModel(model, vn_pointToWorld(body, toFloat(bodyTotal.solid.centre))));
    bodyTotal.inertia = turn * bodyTotal.inertia * transposed(turn);

    VN_dynamatterCopy(body->phyProps, model->phyProps);
    __VN_DynaMatterInfo &matter = *model->phyProps;
    matter.volume = float(bodyTotal.volume);
    matter.mass = float(bodyTotal.solid.amount);
    matter.cdm = toFloat(bodyTotal.solid.centre);
    writeTensors(bodyTotal.solid, bodyTotal.inertia, matter.inertie, matter.inertieCdm);
    model->changed |= VN_CHANGED_DYNAMICS;
    setBoxFromBody(model, body);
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
        centre += vn_pointToWorld(body, body->phyProps->cdm) * body->phyProps->mass;
    });
    if (vn_isRootOfJoints(chain) && mass > 0) {
        chain->chnVars->mass = mass;
        chain->chnVars->cdm = vn_pointToModel(chain, centre * (1 / mass));
    }
}

static void boundObstacles(const __VN_Model *owner)
{
    for (const __VN_DynaConstrInfo *entry = owner->consList; entry; entry = entry->next)
        if (entry->type == VN_DYNCONS_OBSTACLE && entry->model) {
            const PointsAtHome points(entry->model);
            VN_modelComputeBounding(entry->model);
        }
}

void VN_dynachnObstacleBoundingUpdate(__VN_Model *chain)
{
    boundObstacles(chain);
    vn_eachBody(chain, boundObstacles);
}
