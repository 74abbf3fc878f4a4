/*
 * Links instances to their masters through relations between their elements, and answers questions
 * about these links. The relation runs from instance to master, so the master of an instance is
 * found forward, and whether a model is a master is read from its backward relations. The same
 * backward relations tell which parts of a hidden master are left out of its instances, because a
 * live boolean or trimmed surface stands for them. The searches share one walk with its own stack,
 * and the test for cycles follows instances into their masters with a stack of such walks. The
 * role of a model and the relation are set separately, and the searches look at the role first.
 */
#include "core/model/instance.h"
#include "core/model/graflist.h"

#include <unordered_set>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/geometry/boolean.h"
#include "core/kinematics/algo_type.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/schematic.h"

static __VN_Model *masterOf(VN_ElemDict *dict, const __VN_Elem *instance)
{
    const std::vector<__VN_Elem *> masters =
        vn_relationTargets(dict, instance, VN_RELGR_CUSTOM, VN_REL_INSTANCE_MASTER, chapters::models);
    return masters.empty() ? nullptr : vn_modelOf(masters.front());
}

void VN_instSetRelation(__VN_Model *instance, __VN_Model *master)
{
    VN_ElemDict *dict = vn_currentDict();
    // Asked before the relation is added, since that relation itself makes the model a master. The
    // schematic is thus told only when the first instance appears.
    const int former = VN_modelIsMaster(master);
    __VN_Elem *masterElem = vn_elementOf(master);
    const __VN_Elem *elem = vn_elementOf(instance);
    if (!masterElem || !elem)
        return;

    VN_elemdictAddRelation(dict, &VN_RD, elem->index, masterElem->index, VN_REL_INSTANCE_MASTER, /*rule=*/1,
                           /*position=*/0);
    if (!former && !vn_schematicNoRefreshFlag)
        VN_schematicHierOperation(/*view=*/nullptr, dict, masterElem, chapters::models, VN_SCHEMATIC_LINKED);
}

__VN_Model *VN_modelMasterFromInstance(__VN_Model *instance)
{
    return masterOf(vn_currentDict(), vn_elementOf(instance));
}

__VN_Model *VN_elemdictModelMasterFromInstance(VN_ElemDict *dict, __VN_Model *instance)
{
    if (!dict || !instance)
        return nullptr;

    return masterOf(dict, VN_elemdictGetElemFromData(dict, chapters::models, instance, nullptr));
}

int VN_modelIsMaster(__VN_Model *model)
{
    const __VN_Elem *elem = vn_elementOf(model);
    // vn_relCheck gives a negative number if there is no such relation, and 0 is a valid result.
    return elem && vn_relCheck(&elem->backward, VN_RELGR_CUSTOM, VN_REL_INSTANCE_MASTER) >= 0;
}

// Whether a live boolean or trimmed surface is made from the model and shown in its place
static bool isReplaced(__VN_Model *model)
{
    const __VN_Elem *elem = vn_elementOf(model);
    const auto makes = [elem](int relation) {
        return vn_relCheck(&elem->backward, VN_RELGR_GEOM, relation) >= 0;
    };
    // The test of `elem` must stay in front, because the lambda reads through it. The trim
    // relation counts for NURBS surfaces only; other models with that relation are still shown.
    return elem && (makes(VN_REL_ANIMATED_BOOLEAN) ||
                    (model->type == VN_MODELTYPE_NURBS_SURFACE && makes(VN_REL_TRIM_OR_PROJECTION)));
}

// Whether a live boolean cuts this body away from the other one
static bool isCutter(__VN_Model *model)
{
    VN_ElemDict *dict = vn_currentDict();
    const int boolean = VN_REL_ANIMATED_BOOLEAN;
    const __VN_Elem *elem = vn_elementOf(model);
    if (!elem)
        return false;
    for (__VN_Elem *result : vn_relationSources(dict, elem, VN_RELGR_GEOM, boolean, chapters::models)) {
        // The first body of the boolean is the one that is kept. In A minus B, relation 0 leads to
        // A, so A fails the index test below and B is a cutter. One such boolean is enough,
        // whatever else the body is used for.
        const VN_ARelation *body = VN_elemdictGetRelation(dict, result, boolean, chapters::models, /*n=*/0);
        const auto *data = body ? static_cast<const VN_RelAnimBoolData *>(body->data) : nullptr;
        if (data && data->operation == VN_BOOLEAN_DIFFERENCE && body->elem != elem->index)
            return true;
    }
    return false;
}

// A cutter is hidden with all that hangs on it. Models that hang on other bodies are still shown beside the result.
static bool hangsOnCutter(const __VN_Model *part, const __VN_Model *master)
{
    __VN_Model *father = part->father;
    // Starts at the father, so the part itself isn't tested, and stops at the master, which
    // doesn't count even if it is a cutter. With master M, cutter C below it and P below C, the
    // walk for P stops at C and gives true. If it runs out of fathers, the answer is false.
    while (father && father != master && !isCutter(father))
        father = father->father;
    return father && father != master;
}

bool vn_InstanceSight::shows(__VN_Model *part, bool isPartVisible) const
{
    // A visible part needs no further test. A hidden one is shown only if the master is hidden
    // too, and then the master itself is shown even if a boolean is made from it.
    return isShown && (isPartVisible ||
                       (master && (part == master || (!isReplaced(part) && !hangsOnCutter(part, master)))));
}

static void shareMaster(__VN_Model *source, __VN_Model *copy)
{
    __VN_Model *master = source->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(source) : nullptr;
    if (!master)
        return;

    // VN_instSetRelation leaves the role alone, so it is set here, and only when a master was
    // found.
    VN_instSetRelation(copy, master);
    copy->role = VN_ALGO_INSTANCE;

    // The copy got its line colour before it became an instance.
    VN_GrafList *list = vn_currentGrafList();
    const __VN_GrafNode *from = VN_findGlData(list, source, VN_GRAF_MODEL);
    __VN_GrafNode *to = VN_findGlData(list, copy, VN_GRAF_MODEL);
    if (from && to)
        to->colour = from->colour;
}

void VN_copyInstanceRelation(__VN_Model *source, __VN_Model *copy, int siblings)
{
    if (!source || !copy)
        return;
    if (!siblings)
        shareMaster(source, copy);

    // Both trees have the same shape, so they are walked depth first side by side.
    int level = 0;
    // `level` counts the steps below the first pair and keeps the climb from going above it. For a
    // root with sons A and B, and a below A, the order is A, a, B; then the level is 0 again and
    // the walk ends, unless brothers are wanted. Where only one of the two has sons, they are
    // skipped.
    while (true) {
        if (source->son && copy->son) {
            source = source->son;
            copy = copy->son;
            ++level;
        } else {
            while (level > 0 && !copy->brother) {
                source = source->father;
                copy = copy->father;
                --level;
            }
            source = source->brother;
            copy = copy->brother;
            if (!source || !copy || (level == 0 && !siblings))
                return;
        }
        shareMaster(source, copy);
    }
}

__VN_Model *VN_instanceSetMasterDependency(__VN_Model *model, __VN_Model *master)
{
    if (!model || !master)
        return nullptr;

    __VN_Model *former = model->latdep;
    // If the model already depends on the master, its sons aren't looked at either.
    if (former == master)
        return former;

    model->latdep = master;
    for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
        if (son->latdep != son)
            son->latdep = master;

    return former;
}

// ---- Searches

// Walks over a hierarchy; the brothers of a model come before its sons. siblings: also over the brothers of the first
// model.
namespace
{
struct Walk {
    // With siblings, `top` is null and matches no model, so the brothers of the first model are
    // followed too.
    explicit Walk(__VN_Model *root, bool siblings) : top(siblings ? nullptr : root), pending{root} {}

    __VN_Model *next()
    {
        while (!pending.empty()) {
            __VN_Model *model = pending.back();
            pending.pop_back();
            if (!model)
                continue;
            // The brother is pushed last and so comes out first. For a root R with sons A and B,
            // and a below A, the order is R, A, B, a. Null links are pushed as well and dropped
            // above.
            pending.push_back(model->son);
            if (model != top)
                pending.push_back(model->brother);
            return model;
        }
        return nullptr;
    }

    const __VN_Model *top;
    std::vector<__VN_Model *> pending;
};
} // namespace

__VN_Model *VN_findInstanceInHierarchy(__VN_Model *model, __VN_Model *context, int all)
{
    // Every call starts again at the first model and sets no mark. Unless the caller marks the
    // result as visited, the next call finds the same instance.
    Walk walk(model, context != nullptr);
    while (__VN_Model *result = walk.next())
        if (result->role == VN_ALGO_INSTANCE && (all || !(result->flags & VN_MARK_INSTANCE_VISITED)))
            return result;

    return nullptr;
}

void VN_instanceInitializeVisit()
{
    const VN_GrafList *list = vn_currentGrafList();
    // Goes through the list of nodes, not a hierarchy, so only models with a node in the current
    // scene are reset.
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        if (!vn_graftypeIsModel(node->type))
            continue;
        __VN_Model *model = vn_modelOf(node);
        if (model->role == VN_ALGO_INSTANCE)
            model->flags &= ~uint32_t(VN_MARK_INSTANCE_VISITED | VN_MARK_EXPANDING);
    }
}

// The hierarchy would contain itself if an instance in it, or in a master reached from it, shows
// `target` or one of its ancestors. For a target below M, a model with an instance of N is refused
// if N contains an instance of M.
int vn_instanceCheckCycle(__VN_Model *target, __VN_Model *model, __VN_Model *context)
{
    std::unordered_set<const __VN_Model *> above, checked;
    for (const __VN_Model *father = target; father; father = father->father)
        above.insert(father);

    // Visits each master once, since masters may contain instances of each other many times.
    std::vector<Walk> walks{Walk(model, context != nullptr)};
    while (!walks.empty()) {
        __VN_Model *next = walks.back().next();
        if (!next) {
            walks.pop_back();
            continue;
        }

        __VN_Model *master = next->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(next) : nullptr;
        // `above` never holds null, so models without a master don't match.
        if (above.count(master))
            return 1;
        // A master enters `checked` at its first instance, so the search ends even if masters
        // refer to each other in a ring. Its own brothers aren't walked, as an instance doesn't
        // show them.
        if (master && checked.insert(master).second)
            walks.emplace_back(master, /*siblings=*/false);
    }
    return 0;
}
