// Constraints and dynamics: relations between objects that hold, move or turn each other.

#include "core/database/sceneelem.h"

#include <iterator>

#include "core/anim/element_anim.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"

// Both constraints of a camera or light are stored at its interest. The relation tells whether the object or its
// interest is constrained.
static int constraintRelation(VN_GrafType type, int kind)
{
    // For models, the requested kind is itself the relation id.
    if (vn_graftypeIsModel(type))
        return kind;
    // This case must come before the general mapping, which sees only the type and would give the
    // same relation for an up vector as for any other kind.
    if (vn_kindOfNode(type) == VN_CHAP_CAMERAS && kind == VN_REL_UP_VECTOR_CONSTRAINT)
        return VN_REL_CAMERA_UP_VECTOR;
    return VN_relGetConsRelFromGrafType(type);
}

// Tries a camera, then a light, and only then searches the chapter of the type for the data.
// Setting and relaxing a constraint both find the source of the relation here, so they agree on
// where it is stored.
__VN_Elem *vn_edConstrainedElem(void *item, VN_GrafType type)
{
    if (VN_Camera *camera = vn_cameraOf(item, type))
        return vn_elementOf(camera);
    if (light *lamp = vn_lightOf(item, type))
        return vn_elementOf(lamp);
    return VN_elemdictGetElemFromData(vn_currentDict(), VN_dbGrafType2Chapter(type), item, nullptr);
}

// The index of an interest is that of its own element. For other objects it is that of their first element.
static int targetIndex(void *target, VN_GrafType type)
{
    if (type == VN_GRAF_CAMERA_INTEREST || type == VN_GRAF_SPOT_INTEREST)
        return vn_indexOf(vn_edConstrainedElem(target, type));
    return VN_elemdictFindElemByData(vn_currentDict(), VN_dbGrafType2Chapter(type), target);
}

// A result of 0 means that nothing was changed and that `data` wasn't taken over. After that
// check, `data` belongs to the first relation, or is freed if that relation can't be added.
int VN_edElementSetConstraint(void *item, VN_GrafType itemType, void *target, VN_GrafType targetType,
                              int kind, void *data)
{
    VN_ElemDict *dict = vn_currentDict();
    const int id = constraintRelation(itemType, kind);
    if (!dict || !item || id < 0 || !VN_ikValidConstraint(item, itemType, target, targetType))
        return 0;

    const int source = vn_indexOf(vn_edConstrainedElem(item, itemType)),
              dest = targetIndex(target, targetType);
    const int from = VN_dbGrafType2Chapter(itemType), to = VN_dbGrafType2Chapter(targetType);
    constexpr int secondRule = 2;
    if (!VN_elemdictAddUnCompleteRelation(dict, &VN_RD, from, to, source, dest, id, /*rule=*/1,
                                          /*position=*/0, data))
        vn_relFreeData(id, to, dest, data);
    // The tangent constraint needs a relation for each of two rules. The second gets no data, so
    // that only one relation owns it.
    if (id == VN_REL_TANGENT_CONSTRAINT)
        VN_elemdictAddUnCompleteRelation(dict, &VN_RD, from, to, source, dest, id, secondRule);
    // Comes after the relations were added, so that followers aren't invalidated while the
    // constraint is still missing.
    if (__VN_Model *model = vn_modelOf(item, itemType))
        vn_invKinInvalidateFollowers(model);

    return 1;
}

// Removes the constraint whatever its target is. The result is 0 only without a dictionary or a
// matching relation; an object without an element has nothing to remove and gives 1.
int VN_edElementRelaxConstraint(void *item, VN_GrafType itemType, int kind)
{
    VN_ElemDict *dict = vn_currentDict();
    const int id = constraintRelation(itemType, kind);
    if (!dict || id < 0)
        return 0;

    __VN_Elem *elem = vn_edConstrainedElem(item, itemType);
    if (!elem)
        return 1;

    const int chapter = VN_dbGrafType2Chapter(itemType);
    // Has to be determined before the removal, since afterwards no such relation is left to count.
    const bool isMovedByCluster = (id == VN_REL_CLUSTER_CENTRE || id == VN_REL_CLUSTER_CENTRE_MATRIX) &&
                                  VN_elemdictRelationsCount(dict, elem, VN_FORWARD, VN_RELGR_GEOM,
                                                            /*otherGroup=*/-1, id, chapters::models) > 0;
    VN_elemdictRemoveRelationId(dict, &VN_RD, elem->index, id);

    // Models whose clusters aren't moved any more don't need a separate deformed geometry.
    __VN_Model *model = isMovedByCluster ? vn_modelOf(item, itemType) : nullptr;
    // Something else may still deform the model, and then the working copy has to stay.
    if (model && !VN_isModelDeformed(model))
        VN_modelDeleteDefinition(model, VN_WORKING_COPY);

    VN_edCheckAnimFileDispose(elem, chapter);
    return 1;
}

// Kinds of dynamic constraints, by relation from VN_REL_DEFAULT_GRAVITY to VN_REL_DYNAMIC_OBSTACLE.
static const int dynamicKinds[] = {VN_DYNCONS_DEF_GRAVITY, VN_DYNCONS_GRAVITY, VN_DYNCONS_FORCE,
                                   VN_DYNCONS_WIND,        VN_DYNCONS_FAN,     VN_DYNCONS_NAIL,
                                   VN_DYNCONS_OBSTACLE};
// The table is indexed by the distance from the first relation, so the ids must be consecutive and
// in the order of the table. Only the length is checked here; a change in the order of the ids
// would go unnoticed.
static_assert(std::size(dynamicKinds) == VN_REL_DYNAMIC_OBSTACLE - VN_REL_DEFAULT_GRAVITY + 1);

// Gives -1 for relations outside the dynamic range. For example, VN_REL_DEFAULT_GRAVITY + 3
// selects entry 3, VN_DYNCONS_WIND.
int vn_relGetDynConsType(int id)
{
    const bool isDynamic = id >= VN_REL_DEFAULT_GRAVITY && id <= VN_REL_DYNAMIC_OBSTACLE;
    return isDynamic ? dynamicKinds[id - VN_REL_DEFAULT_GRAVITY] : -1;
}

// Inverts vn_relGetDynConsType by trying each id in the range, so that both directions rely on the
// same table. An unknown kind gives -1.
static int vn_relGetDynConsRelation(int kind)
{
    for (int id = VN_REL_DEFAULT_GRAVITY; id <= VN_REL_DYNAMIC_OBSTACLE; ++id)
        if (vn_relGetDynConsType(id) == kind)
            return id;

    return -1;
}

// The kind selects the relation id, so VN_edRelaxDynaConstraint needs the same kind to find the
// relation again.
void VN_edSelectDynaConstraint(__VN_Model *model, __VN_Model *constraint, int kind)
{
    const __VN_Elem *source = vn_elementOf(model), *dest = vn_elementOf(constraint);
    if (source && dest)
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, source->index, dest->index,
                               vn_relGetDynConsRelation(kind));
}

void VN_edRelaxDynaConstraint(__VN_Model *model, __VN_Model *constraint, int kind)
{
    const __VN_Elem *source = vn_elementOf(model), *dest = vn_elementOf(constraint);
    if (source && dest)
        VN_elemdictRemoveRelationPair(vn_currentDict(), &VN_RD, source->index, dest->index,
                                      vn_relGetDynConsRelation(kind));
}

// Dynamics concern a single model, so the relation leads from the model to itself. The first
// parameter is ignored.
void VN_edElementSetDynamics(__VN_Model *, __VN_Model *model)
{
    if (const __VN_Elem *elem = vn_elementOf(model))
        VN_elemdictAddRelation(vn_currentDict(), &VN_RD, elem->index, elem->index, VN_REL_MODEL_DYNAMICS);
}

void VN_edElementRelaxDynamics(__VN_Model *, __VN_Model *model)
{
    // Needs no target, as the relation can only lead back to the same model.
    if (const __VN_Elem *elem = vn_elementOf(model))
        VN_elemdictRemoveRelationId(vn_currentDict(), &VN_RD, elem->index, VN_REL_MODEL_DYNAMICS);
}

// A curve may switch the relation on and off. Without a curve it is always on.
static bool holdsAt(VN_ElemDict *dict, const VN_ARelation *rel, float time)
{
    // An inactive relation doesn't hold, whatever its curve says.
    if (!rel->active)
        return false;

    const __VN_Elem *curve = VN_elemdictGetElem(dict, chapters::animation, rel->fcvElem);
    // The call needs a place for this value, but only its result matters here.
    float switchTime;
    return !curve || VN_activationFcvCheckTime(vn_curveOf(curve), time, &switchTime);
}

// If `atTime` is 0, `time` is ignored, and a relation counts even while it is inactive or switched
// off by its curve.
int VN_edIsItemConstrained(VN_ElemDict *dict, void *item, int chapter, int id, int atTime, float time)
{
    const __VN_Elem *elem = vn_elementOf(item, chapter);
    // The groups are an array of nbGroups entries, so this test must come before the access to the
    // transformation group.
    if (!dict || !elem || elem->forward.nbGroups <= VN_RELGR_TRANSFO)
        return 0;

    const VN_RelList &list = elem->forward.groups[VN_RELGR_TRANSFO];
    for (const VN_ARelation &rel : vn_relations(list)) {
        // Relations whose other element can't be found don't count. The search goes on after a
        // relation that is switched off, since another one with the same id may hold.
        if (rel.id == id && vn_elementAt(dict, rel) && (!atTime || holdsAt(dict, &rel, time)))
            return 1;
    }
    return 0;
}
