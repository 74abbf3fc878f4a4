// Removes constraints of objects, and constraints of other objects to them.

#include <algorithm>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"

// Relaxes constraints from both sides: those that a node itself has, and those that other models
// have to a model. Each constraint is one or more relations, stored forward at the constrained
// element and found backward from the element it refers to. Removal goes by serial where a
// relation has one, so that others with the same id stay. Otherwise, it goes by id or by the pair
// of elements. Counting and testing read the same forward relations, so they reflect a removal at
// once.
static constexpr int modelConstraints[] = {VN_REL_POSITION_CONSTRAINT,
                                           VN_REL_ORIENTATION_CONSTRAINT,
                                           VN_REL_DIRECTION_CONSTRAINT,
                                           VN_REL_SCALING_CONSTRAINT,
                                           VN_REL_BOUND_PLANE,
                                           VN_REL_PIVOT_PLANE,
                                           VN_REL_POSITION_LIMIT,
                                           VN_REL_ROTATION_LIMIT,
                                           VN_REL_TANGENT_CONSTRAINT,
                                           VN_REL_CLUSTER_CONSTRAINT,
                                           VN_REL_NORMAL_CONSTRAINT,
                                           VN_REL_TWO_POINT_CONSTRAINT,
                                           VN_REL_THREE_POINT_CONSTRAINT,
                                           VN_REL_CLUSTER_CENTRE,
                                           VN_REL_UP_VECTOR_CONSTRAINT,
                                           VN_REL_PREFERRED_AXIS,
                                           VN_REL_CLUSTER_CENTRE_MATRIX};

// Removes by id alone, whatever the constraints refer to. Models go through the whole table, other
// items only through two ids. A null item is ignored.
void VN_itemRelaxConstraint(void *item, VN_GrafType type)
{
    if (!item)
        return;
    if (!vn_graftypeIsModel(type)) {
        for (const int id : {VN_REL_POSITION_CONSTRAINT, VN_REL_UP_VECTOR_CONSTRAINT})
            VN_edElementRelaxConstraint(item, type, id);
        return;
    }
    for (const int id : modelConstraints)
        VN_edElementRelaxConstraint(item, type, id);
}

// ---- Removing some constraints

// True for constraints that consist of several relations, for several points, or for a cluster and its model.
static bool isOneWhole(int id)
{
    // Matters twice: relaxTo removes all relations of such an id together, and vn_countConstraints
    // counts them as one.
    return id == VN_REL_TWO_POINT_CONSTRAINT || id == VN_REL_THREE_POINT_CONSTRAINT ||
           id == VN_REL_CLUSTER_CONSTRAINT || id == VN_REL_TANGENT_CONSTRAINT;
}

// The ids that vn_relaxConstraintTo, vn_countConstraints and vn_isConstrained go through. For a
// type without constraints the list is empty, so their loops do nothing.
static std::vector<int> constraintsOf(VN_GrafType type)
{
    if (vn_graftypeIsModel(type))
        return {std::begin(modelConstraints), std::end(modelConstraints)};
    std::vector<int> ids;
    // A negative id means that this type has no constraint relation of its own.
    if (const int id = VN_relGetConsRelFromGrafType(type); id >= 0)
        ids.push_back(id);
    if (vn_kindOfNode(type) == VN_CHAP_CAMERAS)
        ids.push_back(VN_REL_CAMERA_UP_VECTOR);
    return ids;
}

// Chooses the narrowest removal that leaves no partial constraint behind. The relation must start
// at elem, which lies in the given chapter.
static void relaxTo(__VN_Elem *elem, int chapter, const VN_ARelation &rel)
{
    VN_ElemDict *dict = vn_currentDict();
    // Serials start at 1. If an element has relations of one id with serials 1 and 2, removing
    // serial 2 leaves the other in place.
    if (rel.serial >= 1)
        VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapter, elem->index, rel.id, rel.serial);
    else if (isOneWhole(rel.id))
        VN_elemdictRemoveRelationId(dict, &VN_RD, elem->index, rel.id);
    else
        VN_elemdictRemoveUncompleteRelPair(dict, &VN_RD, chapter, rel.chapter, elem->index, rel.elem, rel.id,
                                           /*rule=*/1, /*unused=*/0, /*serial=*/-1);
}

// A negative wantedId stands for all ids that the type of the node can have. Nothing happens
// unless both nodes have elements in the dictionary. The relation is looked up once per id, and
// ids without a relation to the reference are skipped.
void vn_relaxConstraintTo(__VN_GrafNode *node, __VN_GrafNode *reference, int wantedId)
{
    int chapter, index, otherChapter, otherIndex;
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
    if (!elem || !VN_elemdictFindTrueElemFromGrafNode(reference, &otherChapter, &otherIndex))
        return;

    for (const int id : wantedId < 0 ? constraintsOf(node->type) : std::vector{wantedId}) {
        const VN_ARelation *rel = VN_elemdictGetRelationFromIds(vn_currentDict(), elem, id, otherChapter,
                                                                otherIndex, /*serial=*/-1);
        if (!rel)
            continue;
        // Passes a copy, since the removal changes the relations that rel points into. Don't use
        // rel after this line.
        relaxTo(elem, chapter, VN_ARelation(*rel));

        // The working copy was only needed for moving the clusters.
        const bool movesClusters = id == VN_REL_CLUSTER_CENTRE || id == VN_REL_CLUSTER_CENTRE_MATRIX;
        __VN_Model *model = movesClusters ? vn_modelOf(node) : nullptr;
        // A model that is still deformed needs its working copy, so this is asked only after the
        // relation is gone.
        if (model && !VN_isModelDeformed(model))
            VN_modelDeleteDefinition(model, VN_WORKING_COPY);
    }
    // Done once after the loop, also if no id matched.
    VN_edCheckAnimFileDispose(elem, chapter);
}

// Counts forward relations only, so those of other elements to this one don't matter. A null
// element has none.
static int countRelations(const __VN_Elem *elem, int id, bool withClusters)
{
    int count = 0;
    if (elem)
        for (const VN_ARelation &rel : vn_relations(elem->forward)) {
            count += rel.id == id && (withClusters || rel.chapter != chapters::clusters);
        }
    return count;
}

// Relations to clusters are left out. With two position constraints to models and a two-point
// constraint made of two relations to models, the result is 2 + 1 = 3.
int vn_countConstraints(__VN_GrafNode *node)
{
    int chapter, index, count = 0;
    const __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
    for (const int id : constraintsOf(node->type)) {
        const int relations = countRelations(elem, id, /*withClusters=*/false);
        count += isOneWhole(id) ? relations > 0 : relations;
    }
    return count;
}

// Unlike vn_countConstraints, this includes relations to clusters. So a model whose only position
// constraint is to a cluster is constrained, although its count is 0.
bool vn_isConstrained(__VN_GrafNode *node)
{
    int chapter, index;
    const __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
    const std::vector<int> ids = constraintsOf(node->type);
    return std::any_of(ids.begin(), ids.end(),
                       [elem](int id) { return countRelations(elem, id, /*withClusters=*/true) > 0; });
}

// Only from the first model that has this constraint to `model`
static void releaseConstrained(__VN_Model *model, int id)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);
    int index = -1;
    // Searches backward from the reference, so target is the constrained element and index is its
    // place among the models. The removals below need that index, not the one of the reference.
    const __VN_Elem *target = elem ? VN_elemdictFindRelatedElem(dict, elem, VN_BACKWARD, VN_RELGR_TRANSFO, id,
                                                                chapters::models, nullptr, &index)
                                   : nullptr;
    if (!target)
        return;

    // Reads the relation at which the search above stopped, so no other search from elem may come
    // between them.
    const VN_ARelation *rel = VN_elemdictGetCurRelation(dict, elem, VN_BACKWARD, VN_RELGR_TRANSFO);
    if (rel && rel->serial >= 1)
        VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapters::models, index, id, rel->serial);
    else
        VN_elemdictRemoveRelationId(dict, &VN_RD, index, id);

    __VN_Model *constrained = vn_modelOf(target);
    if ((id == VN_REL_CLUSTER_CENTRE || id == VN_REL_CLUSTER_CENTRE_MATRIX) && constrained) {
        // The copy goes first, so that the dependencies are updated for a model that no longer has
        // it.
        VN_modelDeleteDefinition(constrained, VN_WORKING_COPY);
        VN_modelUpdateDependency(constrained, nullptr);
    }
}

// Frees other models from this one, for example before it disappears. Its own constraints stay.
// Returns 0 if the item is no model or no simulated model refers to it.
int VN_constraintRelaxFromData(void *item, VN_GrafType type)
{
    __VN_Model *model = vn_modelOf(item, type);
    if (!model)
        return 0;

    for (const int id : {VN_REL_TWO_POINT_CONSTRAINT, VN_REL_THREE_POINT_CONSTRAINT, VN_REL_CLUSTER_CENTRE,
                         VN_REL_CLUSTER_CENTRE_MATRIX})
        releaseConstrained(model, id);

    // Finds the simulated models through relations. Checking all models would be too slow when a scene is emptied model
    // by model.
    int released = 0;
    const __VN_Elem *elem = vn_elementOf(model);
    // Relies on the ids of the dynamic relations being consecutive: an id inserted between these
    // two is searched as well.
    for (int id = VN_REL_DEFAULT_GRAVITY; id <= VN_REL_DYNAMIC_OBSTACLE; ++id)
        for (const __VN_Elem *moved :
             vn_relationSources(vn_currentDict(), elem, VN_RELGR_TRANSFO, id, chapters::models))
            if (__VN_Model *owner = vn_modelOf(moved); owner && owner->consList)
                released = VN_dynaConstraintRelaxFromData(owner, model);
    return released;
}
