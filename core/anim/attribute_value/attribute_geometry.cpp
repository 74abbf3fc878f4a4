// The attributes of each kind of geometry, for example those of a patch, a mesh or a metaball.

#include <algorithm>
#include <cmath>

#include "core/anim/attribute_value/attribute_group.h"
#include "core/construction/closing.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball_engine.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/edited_models.h"
#include "core/model/history.h"
#include "core/model/model.h"

namespace
{
// set() acts on this: FIXED makes it refuse, REBUILT makes it save the history before the write
// and update the model after it. With STORED, anything beyond the member and the dirty mark is
// left to the caller.
enum Change {
    FIXED,  // can't be written
    STORED, // only the member changes
    REBUILT // the surface is computed again
};

// An attribute, the member that holds it, and what happens when it is written
struct Row {
    // Compared with the id in the access. The first match wins, so an id should stand only once in
    // a table.
    int id;
    vn_Field field;
    Change change;
    // With 1 here an order of 4 reads as degree 3. set() doesn't add it back, so it belongs only
    // in rows that are FIXED, as in the tables below.
    int less = 0; // subtracted from the member when it is read: a degree is the order less 1
};

// An access that has also been resolved to a model and its geometry of a known type. The default
// state, with both pointers null, stands for failure.
template <class Geometry>
struct GeometryAccess : vn_AttributeAccess {
    __VN_Model *model = nullptr;
    Geometry *geometry = nullptr;

    // Hides the test of the base type, so one check covers the element, the model's type and its
    // definition.
    explicit operator bool() const { return geometry != nullptr; }
};
} // namespace

// The model's working geometry if it is of this type
template <class Geometry>
static GeometryAccess<Geometry> geometryOf(const vn_AttributeAccess &access, VN_ModelType type)
{
    // A failed access gives a null model, so one test below covers both.
    auto *model = access ? access.record<__VN_Model>() : nullptr;
    // The type must match, because the cast below trusts it: definition is an untyped pointer.
    if (!model || model->type != type || !model->definition)
        return {};

    return {access, model, static_cast<Geometry *>(model->definition)};
}

template <class Geometry>
static GeometryAccess<Geometry> toRead(VN_ModelType type, const VN_ElemIdentity *elem,
                                       const VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return geometryOf<Geometry>(vn_attributeToRead(elem, index, value), type);
}

template <class Geometry>
static GeometryAccess<Geometry> toWrite(VN_ModelType type, const VN_ElemIdentity *elem,
                                        const VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // Differs from toRead() in asking for write access to a value of the attribute's own type, so
    // the setters below need no type test.
    return geometryOf<Geometry>(vn_attributeToWriteSameType(elem, index, value), type);
}

// Changes a setting in all definitions of the model: the original, all shapes and the working copy, since it belongs to
// the model as a whole. Files don't store the working copy.
template <class Geometry, class Edit>
static void eachGeometry(const GeometryAccess<Geometry> &access, Edit edit)
{
    // The position in the walk, which VN_modelNextDefGet moves on. It must start at 0, and a null
    // result ends the loop.
    int next = 0;
    while (void *geometry = VN_modelNextDefGet(access.model, &next))
        edit(static_cast<Geometry *>(geometry));
}

template <size_t N>
static const Row *find(const Row (&rows)[N], int id)
{
    // Gives null for an id that isn't in the table; get() and set() turn that into 0 and false.
    const Row *row = std::find_if(rows, rows + N, [=](const Row &r) { return r.id == id; });
    return row == rows + N ? nullptr : row;
}

template <class Geometry, size_t N>
static int get(const Row (&rows)[N], const GeometryAccess<Geometry> &access)
{
    // The access is tested here, so callers may pass on a failed one without looking at it.
    const Row *row = access ? find(rows, access.id) : nullptr;
    return row ? vn_attributeStoreNumber(access,
                                         vn_fieldNumber(access.geometry, row->field, /*index=*/0) - row->less)
               : 0;
}

// Files store counts in 16 bits.
template <class Geometry, size_t N>
static bool set(const Row (&rows)[N], const GeometryAccess<Geometry> &access)
{
    // As in get(), a failed access or an unknown id is caught here, so callers can return the
    // result directly.
    const Row *row = access ? find(rows, access.id) : nullptr;
    if (!row || row->change == FIXED)
        return false;

    // This must come before the loop, or the history would hold the new state instead of the one
    // to go back to.
    if (row->change == REBUILT)
        VN_modelSaveHistoryGeometry(access.elem->grafNode,
                                    VN_GEOTARGET_GEOMETRY); // other fields may change too
    // Read once, before the loop, so every definition gets the same number.
    const double number = vn_attributeNumber(access);
    // Only attributes of integer type are bounded: 0 becomes 1 and 40000 becomes 32767. Others are
    // stored as given.
    const bool count = access.attribute->type == VN_TYP_INTEGER;
    eachGeometry(access, [&](Geometry *geometry) {
        vn_fieldSetNumber(geometry, row->field, /*index=*/0,
                          count ? std::clamp(number, 1.0, 32767.0) : number);
    });
    // The update follows the loop, when all definitions already hold the new number.
    if (row->change == REBUILT)
        VN_modelUpdateAll(access.model, /*surfaces=*/1, /*definitions=*/1);
    access.elem->dirty = 1;
    return true;
}

// Opening or closing a curve or surface also changes its keys or knots.
template <class Geometry>
static bool setClosed(const GeometryAccess<Geometry> &access, bool isClosed, bool inV = false)
{
    // vn_toggleClosed flips the state, so it may run only if the wanted state differs from the
    // present one. Without this test, closing a closed curve would open it. Any number but 0 means
    // closed.
    if ((vn_attributeNumber(access) != 0) != isClosed)
        vn_changeDefinitions(access.elem->grafNode,
                             [&](void *geometry) { vn_toggleClosed(access.model, geometry, inV); });
    // Reached also when nothing had to be toggled: asking for the present state counts as success.
    access.elem->dirty = 1;
    return true;
}

// --- patches

static constexpr Row patchRows[] = {
    {VN_FCV_PATCH_POINTS_U, VN_FIELD(VN_Patch, uNbPoints), FIXED},
    {VN_FCV_PATCH_POINTS_V, VN_FIELD(VN_Patch, vNbPoints), FIXED},
    {VN_FCV_PATCH_SPLINES_U, VN_FIELD(VN_Patch, uType), REBUILT},
    {VN_FCV_PATCH_SPLINES_V, VN_FIELD(VN_Patch, vType), REBUILT},
    {VN_FCV_PATCH_CLOSED_U, VN_FIELD(VN_Patch, uClosed), REBUILT},
    {VN_FCV_PATCH_CLOSED_V, VN_FIELD(VN_Patch, vClosed), REBUILT},
    {VN_FCV_PATCH_TENSION_U, VN_FIELD(VN_Patch, uTension), REBUILT},
    {VN_FCV_PATCH_TENSION_V, VN_FIELD(VN_Patch, vTension), REBUILT},
    {VN_FCV_PATCH_STEPS_U, VN_FIELD(VN_Patch, uStep), REBUILT},
    {VN_FCV_PATCH_STEPS_V, VN_FIELD(VN_Patch, vStep), REBUILT},
    {VN_FCV_PATCH_CURVES_U, VN_FIELD(VN_Patch, uCurve), REBUILT},
    {VN_FCV_PATCH_CURVES_V, VN_FIELD(VN_Patch, vCurve), REBUILT},
    {VN_FCV_PATCH_CAPS_U_START, VN_FIELD(VN_Patch, capUStart), REBUILT},
    {VN_FCV_PATCH_CAPS_V_START, VN_FIELD(VN_Patch, capVStart), REBUILT},
    {VN_FCV_PATCH_CAPS_U_END, VN_FIELD(VN_Patch, capUEnd), REBUILT},
    {VN_FCV_PATCH_CAPS_V_END, VN_FIELD(VN_Patch, capVEnd), REBUILT},
};

int VN_ptchAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return get(patchRows, toRead<VN_Patch>(VN_MODELTYPE_PATCH, elem, index, value));
}

int VN_ptchAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // The numbers of points are refused. Every other patch row is REBUILT, so each accepted write
    // saves the history and updates the model.
    return set(patchRows, toWrite<VN_Patch>(VN_MODELTYPE_PATCH, elem, index, value));
}

// --- splines

static constexpr Row splineRows[] = {
    {VN_FCV_SPLINE_KEYS, VN_FIELD(VN_Spline, nbKey), FIXED},
    {VN_FCV_SPLINE_BASIS, VN_FIELD(VN_Spline, type), STORED},
    {VN_FCV_SPLINE_CLOSED, VN_FIELD(VN_Spline, closed), STORED},
    {VN_FCV_SPLINE_TENSION, VN_FIELD(VN_Spline, tension), STORED},
    {VN_FCV_SPLINE_STEPS, VN_FIELD(VN_Spline, step), STORED},
    {VN_FCV_SPLINE_PHANTOM, VN_FIELD(VN_Spline, phantom), STORED},
};

int VN_splAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return get(splineRows, toRead<VN_Spline>(VN_MODELTYPE_SPLINE, elem, index, value));
}

int VN_splAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const auto access = toWrite<VN_Spline>(VN_MODELTYPE_SPLINE, elem, index, value);
    // Closing may add or remove keys, so it never reaches the table, whose row for it serves only
    // for reading.
    if (access && access.id == VN_FCV_SPLINE_CLOSED)
        return setClosed(access, access.geometry->closed);
    // The rows of splines are STORED, for which set() saves no history, so it is saved here, ahead
    // of the write.
    if (access)
        VN_modelSaveHistoryGeometry(access.elem->grafNode,
                                    VN_GEOTARGET_GEOMETRY); // keys at both ends may change
    if (!set(splineRows, access))
        return 0;

    // set() has written to every definition, so each one needs its matrix computed anew, not just
    // the working copy.
    eachGeometry(access, [](VN_Spline *spline) {
        VN_splineUpdateMatrix(spline);
        VN_splineTouch(spline);
    });
    // Splines don't go through VN_modelUpdateAll, so the model has to be marked as changed here.
    vn_modelMarkChanged(access.model, VN_CHANGED_GEOMETRY);
    return 1;
}

// --- faces

int VN_faceAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const auto access = toRead<VN_Face>(VN_MODELTYPE_FACE, elem, index, value);
    if (!access)
        return 0;

    switch (access.id) {
    case VN_FCV_FACE_HOLES: // NURBS faces include their outer contour in nbHoles
        return vn_attributeStoreNumber(access, access.geometry->nbHoles - !access.geometry->isSpline);
    case VN_FCV_FACE_OF_SPLINES:
        return vn_attributeStoreNumber(access, access.geometry->isSpline);
    default:
        return 0;
    }
}

// A face has no attribute that can be changed.
int VN_faceAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // Nothing is written. The result is 1 if the access leads to a face and 0 otherwise.
    return bool(toWrite<VN_Face>(VN_MODELTYPE_FACE, elem, index, value));
}

// --- meshes

static constexpr Row meshRows[] = {
    {VN_FCV_MESH_POLYGONS, VN_FIELD(VN_Mesh, nbPolygons), FIXED},
    {VN_FCV_MESH_EDGES, VN_FIELD(VN_Mesh, nbEdges), FIXED},
    {VN_FCV_MESH_VERTICES, VN_FIELD(VN_Mesh, nbVertices), FIXED},
    {VN_FCV_MESH_CREASE_ANGLE, VN_FIELD(VN_Mesh, creaseAngle), STORED},
};

static int meshFlag(int id)
{
    // Gives the bit in the mesh's flags that belongs to the attribute, or 0 if it isn't a flag.
    // Callers use the 0 to go on to the table.
    return id == VN_FCV_MESH_NORMALS ? VN_MESH_KEEPS_NORMALS : id == VN_FCV_MESH_FLAG2 ? VN_MESH_FACETED : 0;
}

int VN_meshAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const auto access = toRead<VN_Mesh>(VN_MODELTYPE_MESH, elem, index, value);
    if (!access)
        return 0;
    // Flags come first because they are single bits, which a row with a field can't describe.
    if (const int flag = meshFlag(access.id))
        return vn_attributeStoreNumber(access, (access.geometry->flags & flag) != 0);
    // Must run before get(), which takes nbEdges from the mesh as it stands.
    if (access.id == VN_FCV_MESH_EDGES)
        vn_meshNeedLinks(access.geometry);
    if (access.id != VN_FCV_MESH_VOLUME && access.id != VN_FCV_MESH_SURFACE)
        return get(meshRows, access);

    // Neither is a member of the mesh. One call computes both at each read, and the one asked for
    // is stored.
    float volume, surface;
    VN_meshComputesVolumeSurface(access.geometry, &volume, &surface);
    return vn_attributeStoreNumber(access, access.id == VN_FCV_MESH_VOLUME ? volume : surface);
}

static void creaseAnew(const GeometryAccess<VN_Mesh> &access)
{
    eachGeometry(access, [](VN_Mesh *mesh) {
        // The angle is in degrees and the factor is pi / 180, so 60 degrees gives a cosine of 0.5.
        // The cosine is kept beside the angle and must follow each change of it.
        mesh->creaseCos = float(std::cos(mesh->creaseAngle * 0.0174532925));
        // Definitions without the flag get only the new cosine. The return leaves the lambda, not
        // the loop, so the next definition is still handled.
        if (!(mesh->flags & VN_MESH_CREASED))
            return;
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    });
    // The flag of the working geometry alone decides whether the model is marked.
    if (access.geometry->flags & VN_MESH_CREASED)
        vn_modelMarkChanged(access.model, VN_CHANGED_MATERIALS);
}

int VN_meshAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const auto access = toWrite<VN_Mesh>(VN_MODELTYPE_MESH, elem, index, value);
    if (!access)
        return 0;

    if (const int flag = meshFlag(access.id)) {
        eachGeometry(access, [&](VN_Mesh *mesh) {
            // The bit is cleared first and then set only for a number other than 0, so the other
            // flags keep their state.
            const int others = mesh->flags & ~flag;
            mesh->flags = uint16_t(vn_attributeNumber(access) != 0 ? others | flag : others);
        });
        // The flags bypass set(), which would otherwise mark the element.
        access.elem->dirty = 1;
    } else if (!set(meshRows, access)) {
        return 0;
    } else {
        // The crease angle is the only mesh row that can be written, so success here means that
        // the angle was set and everything derived from it is due.
        creaseAnew(access);
    }
    return 1;
}

// --- NURBS curves

static constexpr Row curveRows[] = {
    {VN_FCV_CURVE_POINTS, VN_FIELD(__VN_NurbsCrv, dir.noPoints), FIXED},
    {VN_FCV_CURVE_DEGREE, VN_FIELD(__VN_NurbsCrv, dir.order), FIXED, 1},
    {VN_FCV_CURVE_CLOSED, VN_FIELD(__VN_NurbsCrv, dir.closed), STORED},
    {VN_FCV_CURVE_STEPS, VN_FIELD(__VN_NurbsCrv, noStep), STORED},
    {VN_FCV_CURVE_KNOTS, VN_FIELD(__VN_NurbsCrv, uniformity), STORED},
};

int VN_crvAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // The degree is read from the order: a curve of order 4 gives 3.
    return get(curveRows, toRead<__VN_NurbsCrv>(VN_MODELTYPE_NURBS_CURVE, elem, index, value));
}

int VN_crvAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const auto access = toWrite<__VN_NurbsCrv>(VN_MODELTYPE_NURBS_CURVE, elem, index, value);
    // Closing goes to setClosed() because the knots change with it. A failed access takes the
    // other branch, where set() returns false.
    return access && access.id == VN_FCV_CURVE_CLOSED ? setClosed(access, access.geometry->dir.closed)
                                                      : set(curveRows, access);
}

// --- NURBS surfaces

static constexpr Row surfaceRows[] = {
    {VN_FCV_SURFACE_POINTS_U, VN_FIELD(VN_NurbsSrf, uDir.noPoints), FIXED},
    {VN_FCV_SURFACE_POINTS_V, VN_FIELD(VN_NurbsSrf, vDir.noPoints), FIXED},
    {VN_FCV_SURFACE_DEGREE_U, VN_FIELD(VN_NurbsSrf, uDir.order), FIXED, 1},
    {VN_FCV_SURFACE_DEGREE_V, VN_FIELD(VN_NurbsSrf, vDir.order), FIXED, 1},
    {VN_FCV_SURFACE_CLOSED_U, VN_FIELD(VN_NurbsSrf, uDir.closed), REBUILT},
    {VN_FCV_SURFACE_CLOSED_V, VN_FIELD(VN_NurbsSrf, vDir.closed), REBUILT},
    {VN_FCV_SURFACE_STEPS_U, VN_FIELD(VN_NurbsSrf, uNoStep), REBUILT},
    {VN_FCV_SURFACE_STEPS_V, VN_FIELD(VN_NurbsSrf, vNoStep), REBUILT},
    {VN_FCV_SURFACE_CURVES_U, VN_FIELD(VN_NurbsSrf, uCurveDraw), REBUILT},
    {VN_FCV_SURFACE_CURVES_V, VN_FIELD(VN_NurbsSrf, vCurveDraw), REBUILT},
    {VN_FCV_SURFACE_CAPS_U_START, VN_FIELD(VN_NurbsSrf, uStartCap), REBUILT},
    {VN_FCV_SURFACE_CAPS_V_START, VN_FIELD(VN_NurbsSrf, vStartCap), REBUILT},
    {VN_FCV_SURFACE_CAPS_U_END, VN_FIELD(VN_NurbsSrf, uEndCap), REBUILT},
    {VN_FCV_SURFACE_CAPS_V_END, VN_FIELD(VN_NurbsSrf, vEndCap), REBUILT},
    {VN_FCV_SURFACE_KNOTS, VN_FIELD(VN_NurbsSrf, uniformity), REBUILT},
};

int VN_srfAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    return get(surfaceRows, toRead<VN_NurbsSrf>(VN_MODELTYPE_NURBS_SURFACE, elem, index, value));
}

int VN_srfAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const auto access = toWrite<VN_NurbsSrf>(VN_MODELTYPE_NURBS_SURFACE, elem, index, value);
    // A failed access also goes to set(), which refuses it, so the geometry can be used without a
    // test below.
    if (!access || (access.id != VN_FCV_SURFACE_CLOSED_U && access.id != VN_FCV_SURFACE_CLOSED_V))
        return set(surfaceRows, access);

    // A surface with trims must keep its parameter range, and capped ends can't be joined.
    const VN_NurbsSrf &srf = *access.geometry;
    const bool inV = access.id == VN_FCV_SURFACE_CLOSED_V;
    // Only the caps of the direction in question matter: caps in U don't keep V from closing. The
    // refusal comes before the present state is compared, so it holds for opening as well.
    if (srf.noTrims || (inV ? srf.vStartCap || srf.vEndCap : srf.uStartCap || srf.uEndCap))
        return 0;
    return setClosed(access, inV ? srf.vDir.closed : srf.uDir.closed, inV);
}

// --- metaballs: ratio and weight determine each other

static constexpr vn_Param<VN_Metaball> exponents[] = {
    {VN_FCV_METABALL_FIELD1, VN_FIELD(VN_Metaball, exponents)}};

int VN_metaballAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const auto access = toRead<VN_Metaball>(VN_MODELTYPE_METABALL, elem, index, value);
    if (!access)
        return 0;

    const VN_Metaball *ball = access.geometry;
    switch (access.id) {
    case VN_FCV_METABALL_WEIGHT:
        return vn_attributeStoreNumber(access, ball->weight);
    case VN_FCV_METABALL_RATIO:
        return vn_attributeStoreNumber(access, ball->ratio);
    case VN_FCV_METABALL_INVERSE:
        // The reciprocal of the ratio, so 0.25 reads as 4. Below 0.0001 a fixed 999 replaces the
        // division, which also covers a ratio of 0.
        return vn_attributeStoreNumber(access, ball->ratio < 0.0001 ? 999 : 1 / ball->ratio);
    default:
        // The exponents are read through a table of parameters, which fills the value itself.
        return vn_paramGet(exponents, access.id, ball, value);
    }
}

static bool setRatio(VN_Metaball *ball, double ratio)
{
    // The ratio leads and the weight follows. Both must be written together, since each is read
    // from its own member.
    ball->ratio = ratio;
    ball->weight = VC_weightFromRatio(ratio);
    return true;
}

int VN_metaballAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const auto access = toWrite<VN_Metaball>(VN_MODELTYPE_METABALL, elem, index, value);
    if (!access)
        return 0;

    // Done once ahead of the switch, so it covers the weight, both forms of the ratio and the
    // exponents.
    VN_metaballTouch(access.geometry, /*system=*/nullptr);
    const double number = vn_attributeNumber(access);
    switch (access.id) {
    case VN_FCV_METABALL_WEIGHT:
        // Here the weight leads and the ratio follows, the reverse of setRatio().
        access.geometry->weight = number;
        access.geometry->ratio = VC_ratioFromWeight(number);
        return 1;
    case VN_FCV_METABALL_RATIO:
        return setRatio(access.geometry, number);
    case VN_FCV_METABALL_INVERSE:
        // The bounds keep the divisor away from 0 and the ratio below 1: 4 gives 0.25, 0 gives
        // about 0.999 and 5000 gives about 0.001.
        return setRatio(access.geometry, 1 / std::clamp(number, double(1.001f), 999.0));
    default:
        return vn_paramSet(exponents, access.id, access.geometry, value);
    }
}

// --- metaball systems

static constexpr Row systemRows[] = {
    {VN_FCV_META_CELL1, VN_FIELD(VN_MetaSystem, step), STORED},
    {VN_FCV_META_CELL2, VN_FIELD(VN_MetaSystem, fineStep), STORED},
    {VN_FCV_META_FLAG, VN_FIELD(VN_MetaSystem, shown), STORED},
    {VN_FCV_META_COUNT, VN_FIELD(VN_MetaSystem, nbPolygons), FIXED},
};

static int countBalls(const __VN_Model *system)
{
    int count = 0;
    // Looks only at direct sons; sons of other types are passed over, and nothing below them is
    // counted.
    for (const __VN_Model *son = system->son; son; son = son->brother)
        count += son->type == VN_MODELTYPE_METABALL;
    return count;
}

int VN_metaElementAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const auto access = toRead<VN_MetaSystem>(VN_MODELTYPE_META_SYSTEM, elem, index, value);
    if (!access)
        return 0;
    // The number of balls is no member of the system: it is counted among the model's sons at each
    // read.
    if (access.id == VN_FCV_META_BALLS)
        return vn_attributeStoreNumber(access, countBalls(access.model));
    if (access.id != VN_FCV_META_VOLUME && access.id != VN_FCV_META_SURFACE)
        return get(systemRows, access);

    // Both start at 0, so a result that the call leaves alone reads as 0.
    float volume = 0, surface = 0;
    VN_metaSystemVolumeSurface(access.geometry, &volume, &surface);
    return vn_attributeStoreNumber(access, access.id == VN_FCV_META_VOLUME ? volume : surface);
}

int VN_metaElementAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const auto access = toWrite<VN_MetaSystem>(VN_MODELTYPE_META_SYSTEM, elem, index, value);
    // The test guards only the use of the geometry here; set() checks the access again. The ball
    // is null because the whole system is meant.
    if (access)
        VN_metaballTouch(/*ball=*/nullptr, access.geometry);
    // The rows that can be written are STORED, so set() neither saves history nor updates the
    // model. The number of polygons is refused.
    return set(systemRows, access);
}
