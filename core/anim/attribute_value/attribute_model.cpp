// The attributes of models that don't depend on the type of their geometry.

#include "core/anim/attribute_value/attribute_group.h"
#include "core/deform/envelope.h"
#include "core/geometry/nurbs.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/model/transform/edited_points.h"

// --- models

static bool readVisible(const vn_AttributeAccess &access)
{
    // In this mode the attribute reports the matte state of the element, and the node in the scene
    // isn't consulted.
    if (VN_useHiddenForMatte)
        return vn_attributeStoreNumber(access, vn_elemMatteState(access.elem));

    // Visibility belongs to the model's node in the current scene, not to the model. Without such
    // a node the read fails, which differs from reading 0 for a hidden model.
    const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), access.elem->data, VN_GRAF_MODEL);
    return node && vn_attributeStoreNumber(access, node->display == VN_SHOW_VISIBLE);
}

int VN_modelAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    const __VN_Model *model = access ? access.record<__VN_Model>() : nullptr;
    if (!model)
        return 0;

    // Reads the model's own position: an effector's goal may be elsewhere
    float placement;
    // The caller chooses the coordinate system by setting it in the value before the call. If
    // vn_modelPlacement declines the id, placement stays unset and the attribute is read by the
    // switch below.
    if (value->type == VN_TYP_COORD &&
        vn_modelPlacement(model, access.id, value->value.coord.system, &placement))
        return vn_attributeStoreNumber(access, placement);

    switch (access.id) {
    case VN_FCV_MODEL_TYPE:
        return vn_attributeStoreNumber(access, model->type);
    case VN_FCV_MODEL_ALGORITHM:
        return vn_attributeStoreNumber(access, model->role);
    // Node and branch share one field, so both ids read the same number.
    case VN_FCV_NODE_MATTE:
    case VN_FCV_BRANCH_MATTE:
        return vn_attributeStoreNumber(access, model->matte);
    case VN_FCV_RENDER_EXCLUDED:
        return vn_attributeStoreNumber(access, model->matteMode);
    case VN_FCV_NODE_VISIBLE:
    case VN_FCV_BRANCH_VISIBLE:
        return readVisible(access);
    default:
        return vn_attributeStaticGet(access);
    }
}

int VN_modelAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWrite(elem, index, value);
    if (!access || !access.elem->data)
        return 0;

    // vn_attributeToWrite doesn't compare types, so the value may be a plain number even if the
    // attribute is a coordinate. Its coordinate system then means nothing, and the global one is
    // used instead.
    const bool placed = access.attribute->type == VN_TYP_COORD && value->type == VN_TYP_COORD;
    return vn_attributeStaticSet(access, placed ? value->value.coord.system : QLN_COORDSYS_GLOBAL);
}

// --- mass, friction and other properties of dynamic bodies

int VN_physicalAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // No id is treated specially in this group: the f-curve type alone leads to the parameter, for
    // reading as for writing.
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    return access ? vn_attributeStaticGet(access) : 0;
}

int VN_physicalAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWrite(elem, index, value);
    return access ? vn_attributeStaticSet(access, QLN_COORDSYS_GLOBAL) : 0;
}

// --- geometry of any kind

int VN_geomAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    if (!access)
        return 0;

    switch (access.id) {
    // Counts are worked out from the geometry at each read instead of being looked up as a
    // parameter.
    case VN_FCV_VERTEX_COUNT:
        return vn_attributeStoreNumber(access, VN_elemGetNbVertices(access.elem, elem->chapter, /*shape=*/0));
    case VN_FCV_TRIANGLE_COUNT:
        // An element without data reads successfully as 0 triangles; it isn't reported as a
        // failure.
        return vn_attributeStoreNumber(
            access, access.elem->data ? VN_modelNbTriangles(access.record<__VN_Model>()) : 0);
    default:
        return vn_attributeStaticGet(access);
    }
}

int VN_geomAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWrite(elem, index, value);
    // The vertex count follows from the geometry, so it is refused here even if the dictionary
    // would permit writing it.
    return access && access.id != VN_FCV_VERTEX_COUNT ? vn_attributeStaticSet(access, QLN_COORDSYS_GLOBAL)
                                                      : 0;
}

int VN_bboxAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // A row names the type of its first component only. The other components have the types that
    // follow it, as in vn_CurveTable::add.
    static constexpr vn_Param<__VN_Model> corners[] = {
        {VN_FCV_BOX_MINIMUM_X, VN_FIELD(__VN_Model, bmin)},
        {VN_FCV_BOX_MAXIMUM_X, VN_FIELD(__VN_Model, bmax)},
    };

    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    auto *model = access ? access.record<__VN_Model>() : nullptr;
    if (!model)
        return 0;

    VN_modelComputeBounding(model); // its points may have moved since the last time
    vn_valueReset(value);
    return vn_paramGet(corners, access.id, model, value);
}

// --- one control vertex

static double *coordinate(VN_CtrlVertex *vertex, int id)
{
    // Returns a pointer so that the same choice serves for reading and for writing. Null means
    // that the id isn't one of the four numbers of a vertex, as for its index or its tag.
    switch (id) {
    case VN_FCV_VERTEX_POSITION_X:
        return &vertex->x;
    case VN_FCV_VERTEX_POSITION_Y:
        return &vertex->y;
    case VN_FCV_VERTEX_POSITION_Z:
        return &vertex->z;
    case VN_FCV_VERTEX_WEIGHT:
        return &vertex->w;
    default:
        return nullptr;
    }
}

static bool hasVertex(const vn_AttributeAccess &access)
{
    // The sub number of the identity is the vertex, counted from 0: with 8 vertices, 0 to 7 pass.
    // The functions below use it as an index without checking it again.
    return access && access.elem->data && access.identity->sub >= 0 &&
           access.identity->sub < VN_elemGetNbVertices(access.elem, access.identity->chapter, /*shape=*/0);
}

// The point that the editor's point tools change. For a deformed model it is a point of the undeformed geometry, which
// is deformed again afterwards.
static bool findEdited(const vn_AttributeAccess &access, vn_PointRun *run, int *index)
{
    // Fails for elements of other chapters and for models whose type has no geometry kind. Reading
    // and writing then go through VN_edGetCtrlVertex and VN_edSetCtrlVertex.
    auto *model = access.identity->chapter == chapters::models ? access.record<__VN_Model>() : nullptr;
    void *geometry = model && vn_geometryKind(model->type) ? vn_editedGeometry(model) : nullptr;
    *index = access.identity->sub;
    // The index goes in as the number within the whole geometry and is passed by pointer, so that
    // vn_findPointRun can turn it into the place within the run that vn_readPoint and
    // vn_writePosition take.
    return geometry && vn_findPointRun(geometry, model->type, index, run) >= 0;
}

static bool readVertex(const vn_AttributeAccess &access, VN_CtrlVertex *vertex)
{
    vn_PointRun run;
    int index;
    if (findEdited(access, &run, &index)) {
        *vertex = vn_readPoint(run, index);
        return true;
    }
    // This function reports success as 0, unlike the accessors, hence the comparison.
    return VN_edGetCtrlVertex(vn_currentDict(), access.elem, access.identity->chapter, QLN_GEOM_CURRENT,
                              /*shape=*/0, access.identity->sub, vertex) == 0;
}

int VN_ctrlVertxAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    if (!hasVertex(access))
        return 0;

    VN_CtrlVertex vertex = {};
    // The pointer leads into the local vertex, which is still zero here. The number may be taken
    // from it only after readVertex has filled the vertex, and the order of the conditional
    // expression ensures that.
    if (const double *number = coordinate(&vertex, access.id))
        return readVertex(access, &vertex) ? vn_attributeStoreNumber(access, *number) : 0;
    if (access.id == VN_FCV_VERTEX_INDEX)
        return vn_attributeStoreNumber(access, elem->sub);

    int16_t tagged = 0;
    // With get set, the call writes the state into tagged; if it fails, nothing is stored.
    if (access.id == VN_FCV_VERTEX_TAGGED &&
        !VN_ctrlVertexGetSetTagged(access.record<__VN_Model>(), elem->sub, /*get=*/1, &tagged))
        return 0;
    return vn_attributeStoreNumber(access, tagged);
}

// Changes one number of a vertex by reading the whole vertex, replacing the number and writing all
// of it back. Setting y to 3 at (1, 2, 0) therefore writes (1, 3, 0).
static bool moveVertex(const vn_AttributeAccess &access)
{
    VN_CtrlVertex vertex = {};
    double *number = coordinate(&vertex, access.id);
    // The vertex must be read before the new number is put in, or reading would overwrite it.
    if (!number || !readVertex(access, &vertex))
        return false;

    *number = vn_attributeNumber(access);
    vn_PointRun run;
    int index;
    if (findEdited(access, &run, &index)) {
        // Tests the vertex with the new number in it and before anything is written, so a refusal
        // leaves the geometry unchanged. Written as a negation, the test also refuses a NaN, which
        // "w <= 0" would let through.
        if (run.rational && !(vertex.w > 0))
            return false;
        // vn_writePosition gets only x, y and z, so the weight is stored separately. Runs that
        // aren't rational have no place for one.
        if (run.rational)
            reinterpret_cast<VN_NurbsPoint *>(vn_pointAt(run, index))->w = vertex.w;
        vn_writePosition(run, index, {float(vertex.x), float(vertex.y), float(vertex.z)});

        auto *model = access.record<__VN_Model>();
        // The calls from here to VN_modelTouchGeometry must follow the write. For a deformed model
        // only the undeformed point has changed so far, and what is derived from it still has the
        // old place.
        vn_editedPointsMoved(vn_editedGeometry(model), model->type);
        vn_envelopMarkMoved(model, access.identity->sub);
        vn_pointsSettled(model);
        VN_modelTouchGeometry(model);
        return true;
    }
    return VN_edSetCtrlVertex(vn_currentDict(), access.elem, access.identity->chapter, QLN_GEOM_CURRENT,
                              /*shape=*/0, access.identity->sub, &vertex) == 0;
}

int VN_ctrlVertxAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWrite(elem, index, value);
    if (!hasVertex(access))
        return 0;

    auto *model = access.record<__VN_Model>();
    // The call below takes the tag by pointer in both directions, so it needs a variable.
    // moveVertex gets its own number from the access.
    auto tagged = int16_t(vn_attributeNumber(access));
    const bool done = access.id == VN_FCV_VERTEX_TAGGED
                          ? VN_ctrlVertexGetSetTagged(model, elem->sub, /*get=*/0, &tagged) != 0
                          : moveVertex(access);
    // Runs only after a successful change, so a refused value costs no update.
    if (done)
        VN_modelUpdateAll(model, /*surfaces=*/1, /*definitions=*/1);
    return done;
}

// --- parts of kinematic and dynamic chains

// Whether an effector turns with its chain is stored at its father, in chainType.
static const VN_InvKin *fatherOfEffector(const __VN_Model *model)
{
    // Null covers three cases: the model isn't an effector, it has no father, or the father has no
    // kinematic data. Callers need to test only this result.
    return vn_modelIsEffector(model) && model->father ? model->father->invKin : nullptr;
}

int VN_chainAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    // One row for the three angles. The degrees form makes the attribute show degrees, while the
    // record holds radians.
    static constexpr vn_Param<VN_InvKin> preferred[] = {
        {VN_FCV_PREFERRED_ROTATION_X, VN_FIELD(VN_InvKin, prot), VN_FORM_DEGREES}};

    const vn_AttributeAccess access = vn_attributeToRead(elem, index, value);
    auto *model = access ? access.record<__VN_Model>() : nullptr;
    if (!model)
        return 0;

    if (access.id == VN_FCV_CHAIN_KIND) {
        // The kind is kept at the root of the chain, so each part of a skeleton reports that of
        // its root. The read fails for other models, and if the root has no kinematic data.
        const __VN_Model *root = vn_modelIsSkeletonPart(model) ? VN_skeChainRoot(model) : nullptr;
        return root && root->invKin ? vn_attributeStoreNumber(access, root->invKin->chainType) : 0;
    }
    if (access.id == VN_FCV_EFFECTOR_ROTATION) {
        const VN_InvKin *father = fatherOfEffector(model);
        return father ? vn_attributeStoreNumber(access, father->chainType) : 0;
    }
    // Only joints pass their record. Other models may have kinematic data too, such as the root
    // whose chainType is read above, but it isn't taken for preferred angles.
    return vn_paramGet(preferred, access.id, model->type == VN_MODELTYPE_JOINT ? model->invKin : nullptr,
                       value);
}

int VN_chainAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess access = vn_attributeToWrite(elem, index, value);
    auto *model = access ? access.record<__VN_Model>() : nullptr;
    if (!model)
        return 0;

    const auto angle = float(vn_valueNumber(value, VN_FORM_DEGREES));
    switch (access.id) {
    // Each axis is set by its own call. The VN_ONLY_ constant names the axis that is meant, and
    // the zeros merely fill the other two places.
    case VN_FCV_PREFERRED_ROTATION_X:
        return VN_invKinResetPrefAngle(model, VN_ONLY_X, {angle, 0, 0});
    case VN_FCV_PREFERRED_ROTATION_Y:
        return VN_invKinResetPrefAngle(model, VN_ONLY_Y, {0, angle, 0});
    case VN_FCV_PREFERRED_ROTATION_Z:
        return VN_invKinResetPrefAngle(model, VN_ONLY_Z, {0, 0, angle});
    case VN_FCV_EFFECTOR_ROTATION:
        return VN_effectorSetRotationCns(model, int(vn_attributeNumber(access)));
    // The kind of the chain also ends here: it can be read by VN_chainAttrGetValue but not set.
    default:
        return 0;
    }
}
