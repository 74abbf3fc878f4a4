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

static bool giveVisible(const vn_AttributeAccess &at)
{
    if (VN_useHiddenForMatte)
        return vn_attributeStoreNumber(at, vn_elemFourStates(at.elem));

    const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), at.elem->data, VN_GRAF_MODEL);
    return node && vn_attributeStoreNumber(at, node->display == VN_SHOW_VISIBLE);
}

int VN_modelAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToRead(elem, index, value);
    const __VN_Model *model = at ? at.record<__VN_Model>() : nullptr;
    if (!model)
        return 0;

    // Reads the model's own position: an effector's goal may be elsewhere
    float placement;
    if (value->type == VN_TYP_COORD && vn_modelPlacement(model, at.id, value->value.coord.system, &placement))
        return vn_attributeStoreNumber(at, placement);

    switch (at.id) {
    case VN_FCV_MODEL_TYPE:
        return vn_attributeStoreNumber(at, model->type);
    case VN_FCV_MODEL_ALGORITHM:
        return vn_attributeStoreNumber(at, model->role);
    case VN_FCV_NODE_MATTE:
    case VN_FCV_BRANCH_MATTE:
        return vn_attributeStoreNumber(at, model->matte);
    case VN_FCV_RENDER_EXCLUDED:
        return vn_attributeStoreNumber(at, model->matteMode);
    case VN_FCV_NODE_VISIBLE:
    case VN_FCV_BRANCH_VISIBLE:
        return giveVisible(at);
    default:
        return vn_attributeStaticGet(at);
    }
}

int VN_modelAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToWrite(elem, index, value);
    if (!at || !at.elem->data)
        return 0;

    const bool placed = at.attribute->type == VN_TYP_COORD && value->type == VN_TYP_COORD;
    return vn_attributeStaticSet(at, placed ? value->value.coord.system : QLN_COORDSYS_GLOBAL);
}

// --- mass, friction and other properties of dynamic bodies

int VN_physicalAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToRead(elem, index, value);
    return at ? vn_attributeStaticGet(at) : 0;
}

int VN_physicalAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToWrite(elem, index, value);
    return at ? vn_attributeStaticSet(at, QLN_COORDSYS_GLOBAL) : 0;
}

// --- geometry of any kind

int VN_geomAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToRead(elem, index, value);
    if (!at)
        return 0;

    switch (at.id) {
    case VN_FCV_VERTEX_COUNT:
        return vn_attributeStoreNumber(at, VN_elemGetNbVertices(at.elem, elem->chapter, /*shape=*/0));
    case VN_FCV_TRIANGLE_COUNT:
        return vn_attributeStoreNumber(at, at.elem->data ? VN_modelNbTriangles(at.record<__VN_Model>()) : 0);
    default:
        return vn_attributeStaticGet(at);
    }
}

int VN_geomAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToWrite(elem, index, value);
    return at && at.id != VN_FCV_VERTEX_COUNT ? vn_attributeStaticSet(at, QLN_COORDSYS_GLOBAL) : 0;
}

int VN_bboxAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    static constexpr vn_Param<__VN_Model> corners[] = {
        {VN_FCV_BOX_MINIMUM_X, VN_FIELD(__VN_Model, bmin)},
        {VN_FCV_BOX_MAXIMUM_X, VN_FIELD(__VN_Model, bmax)},
    };

    const vn_AttributeAccess at = vn_attributeToRead(elem, index, value);
    auto *model = at ? at.record<__VN_Model>() : nullptr;
    if (!model)
        return 0;

    VN_modelComputeBounding(model); // its points may have moved since the last time
    vn_valueReset(value);
    return vn_paramGet(corners, at.id, model, value);
}

// --- one control vertex

static double *coordinate(VN_CtrlVertex *vertex, int id)
{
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

static bool hasVertex(const vn_AttributeAccess &at)
{
    return at && at.elem->data && at.identity->sub >= 0 &&
           at.identity->sub < VN_elemGetNbVertices(at.elem, at.identity->chapter, /*shape=*/0);
}

// The point that the editor's point tools change. For a deformed model it is a point of the undeformed geometry, which
// is deformed again afterwards.
static bool findEdited(const vn_AttributeAccess &at, vn_PointRun *run, int *index)
{
    auto *model = at.identity->chapter == chapters::models ? at.record<__VN_Model>() : nullptr;
    void *geometry = model && vn_geometryKind(model->type) ? vn_editedGeometry(model) : nullptr;
    *index = at.identity->sub;
    return geometry && vn_findPointRun(geometry, model->type, index, run) >= 0;
}

static bool readVertex(const vn_AttributeAccess &at, VN_CtrlVertex *vertex)
{
    vn_PointRun run;
    int index;
    if (findEdited(at, &run, &index)) {
        *vertex = vn_readPoint(run, index);
        return true;
    }
    return VN_edGetCtrlVertex(vn_currentDict(), at.elem, at.identity->chapter, QLN_GEOM_CURRENT, /*shape=*/0,
                              at.identity->sub, vertex) == 0;
}

int VN_ctrlVertxAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToRead(elem, index, value);
    if (!hasVertex(at))
        return 0;

    VN_CtrlVertex vertex = {};
    if (const double *number = coordinate(&vertex, at.id))
        return readVertex(at, &vertex) ? vn_attributeStoreNumber(at, *number) : 0;
    if (at.id == VN_FCV_VERTEX_INDEX)
        return vn_attributeStoreNumber(at, elem->sub);

    int16_t tagged = 0;
    if (at.id == VN_FCV_VERTEX_TAGGED &&
        !VN_ctrlVertexGetSetTagged(at.record<__VN_Model>(), elem->sub, /*get=*/1, &tagged))
        return 0;
    return vn_attributeStoreNumber(at, tagged);
}

static bool moveVertex(const vn_AttributeAccess &at)
{
    VN_CtrlVertex vertex = {};
    double *number = coordinate(&vertex, at.id);
    if (!number || !readVertex(at, &vertex))
        return false;

    *number = vn_attributeNumber(at);
    vn_PointRun run;
    int index;
    if (findEdited(at, &run, &index)) {
        if (run.rational && !(vertex.w > 0))
            return false;
        if (run.rational)
            reinterpret_cast<VN_NurbsPoint *>(vn_pointAt(run, index))->w = vertex.w;
        vn_writePosition(run, index, {float(vertex.x), float(vertex.y), float(vertex.z)});

        auto *model = at.record<__VN_Model>();
        vn_pointsMoved(vn_editedGeometry(model), model->type);
        vn_envelopMarkMoved(model, at.identity->sub);
        vn_pointsSettled(model);
        VN_modelTouchGeometry(model);
        return true;
    }
    return VN_edSetCtrlVertex(vn_currentDict(), at.elem, at.identity->chapter, QLN_GEOM_CURRENT, /*shape=*/0,
                              at.identity->sub, &vertex) == 0;
}

int VN_ctrlVertxAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToWrite(elem, index, value);
    if (!hasVertex(at))
        return 0;

    auto *model = at.record<__VN_Model>();
    auto tagged = int16_t(vn_attributeNumber(at));
    const bool done = at.id == VN_FCV_VERTEX_TAGGED
                          ? VN_ctrlVertexGetSetTagged(model, elem->sub, /*get=*/0, &tagged) != 0
                          : moveVertex(at);
    if (done)
        VN_modelUpdateAll(model, /*surfaces=*/1, /*definitions=*/1);
    return done;
}

// --- parts of kinematic and dynamic chains

// The settings for an effector's rotation are stored at its father.
static const VN_InvKin *fatherOfEffector(const __VN_Model *model)
{
    return vn_modelIsEffector(model) && model->father ? model->father->invKin : nullptr;
}

int VN_chainAttrGetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    static constexpr vn_Param<VN_InvKin> preferred[] = {
        {VN_FCV_PREFERRED_ROTATION_X, VN_FIELD(VN_InvKin, prot), VN_FORM_DEGREES}};

    const vn_AttributeAccess at = vn_attributeToRead(elem, index, value);
    auto *model = at ? at.record<__VN_Model>() : nullptr;
    if (!model)
        return 0;

    if (at.id == VN_FCV_CHAIN_KIND) {
        const __VN_Model *root = vn_modelIsSkeletonPart(model) ? VN_skeChainRoot(model) : nullptr;
        return root && root->invKin ? vn_attributeStoreNumber(at, root->invKin->chainType) : 0;
    }
    if (at.id == VN_FCV_EFFECTOR_ROTATION) {
        const VN_InvKin *father = fatherOfEffector(model);
        return father ? vn_attributeStoreNumber(at, father->chainType) : 0;
    }
    return vn_paramGet(preferred, at.id, model->type == VN_MODELTYPE_JOINT ? model->invKin : nullptr, value);
}

int VN_chainAttrSetValue(VN_ElemIdentity *elem, VN_AttGrpIndex *index, VN_AttributeValue *value)
{
    const vn_AttributeAccess at = vn_attributeToWrite(elem, index, value);
    auto *model = at ? at.record<__VN_Model>() : nullptr;
    if (!model)
        return 0;

    const auto angle = float(vn_valueNumber(value, VN_FORM_DEGREES));
    switch (at.id) {
    case VN_FCV_PREFERRED_ROTATION_X:
        return VN_invKinResetPrefAngle(model, VN_GROUPTYPE_X, {angle, 0, 0});
    case VN_FCV_PREFERRED_ROTATION_Y:
        return VN_invKinResetPrefAngle(model, VN_GROUPTYPE_Y, {0, angle, 0});
    case VN_FCV_PREFERRED_ROTATION_Z:
        return VN_invKinResetPrefAngle(model, VN_GROUPTYPE_Z, {0, 0, angle});
    case VN_FCV_EFFECTOR_ROTATION:
        return VN_effectorSetRotationCns(model, int(vn_attributeNumber(at)));
    default:
        return 0;
    }
}
