// Sorts a scene for its evaluation. What is sorted are groups of relations (vn_Group).
//
// - Needs: a group needs those to which its relations lead: of curves, of the father, of models that are followed. Some
//   of these aren't complete without others, which are needed, too (group_needs.cpp). Where no stored relation leads,
//   as from a rope to its winch, sceneelem/implicit_relations.cpp adds one for the time of the sort. Relations of
//   symmetries are turned round (symmetry_order.h), and those that are switched off lead nowhere.
// - Order: each group comes after all that it needs (depth_first.h). A group that needs itself is a cycle. But models
//   on planes and their parts may need each other: the parts are evaluated at the place that the model has before the
//   plane moves it.
// - Nodes: those of a group have the order of its relations, except that a model is placed before it is turned towards
//   something, and expressions come in the order in which they read each other (GroupSteps).

#include <tuple>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/expression/expression_update.h"
#include "core/anim/expression/users_values.h"
#include "core/anim/updlist/group_needs.h"
#include "core/anim/updlist/relation_traits.h"
#include "core/anim/updlist/resting.h"
#include "core/anim/updlist/symmetry_order.h"
#include "core/anim/updlist/updlist_index.h"
#include "core/anim/updlist/updlist_sort.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/model/model.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/process.h"

static constexpr int WITH_SENTINEL = 4; // in VN_viewerUpdOpt

// Consecutive relations with the same type and serial number are evaluated together: the three curves of a translation,
// or all that a model is constrained by.
static int endOfRun(const VN_RelList *list, int first)
{
    const VN_ARelation *relation = list->rels[first];
    int end = first + 1;
    while (end < list->nbRels && list->rels[end]->id == relation->id &&
           list->rels[end]->serial == relation->serial)
        ++end;
    return end;
}

enum { WITHOUT_DATA, WITH_DATA };

// Adds a node for the run that begins at a relation.
static bool addNode(VN_ElemDict *dict, VN_UpdList *list, const vn_Group &group, int start, bool withData)
{
    const int id = group.relations->rels[start]->id;
    const VN_ARelation *data = nullptr;
    VN_UpdElem *inputs = nullptr;
    int nbInputs = 0;
    for (int i = start, end = endOfRun(group.relations, start); i < end; ++i) {
        const VN_ARelation *rel = group.relations->rels[i];
        const __VN_Elem *target = vn_liveTarget(dict, rel);
        if (!target)
            continue;
        inputs = vn_updlistAddArgument(inputs, &nbInputs, rel, target->data, VN_edGetFcvFromRelation(rel));
        // An expression also has data for each of its inputs.
        if (withData && rel->data && (id != VN_REL_EXPRESSION_LINK || rel->chapter == chapters::expressions))
            data = rel;
    }
    return vn_updlistAddNode(list, group.chapter, group.elem->index, group.elem, id, data, group.group,
                             nbInputs, inputs);
}

namespace
{
// The group to which a relation leads. Without an element: the relation leads nowhere
vn_Group targetOf(VN_ElemDict *dict, const VN_ARelation &rel,
                  VN_Relations __VN_Elem::*side = &__VN_Elem::forward)
{
    __VN_Elem *elem = rel.active ? vn_liveTarget(dict, &rel) : nullptr;
    return elem ? vn_groupOf(elem, rel.chapter, rel.group, side) : vn_Group();
}

// Visits one group of an element or, if `group` is below 0, all that are enabled.
bool visitGroups(VN_Relations __VN_Elem::*side, int chapter, __VN_Elem *elem, int group, auto visit)
{
    for (int g = 0; g < (elem->*side).nbGroups; ++g)
        if (const vn_Group each = vn_groupOf(elem, chapter, g, side);
            each && (group < 0 ? each.relations->enabled != 0 : g == group) && !visit(each))
            return false;
    return true;
}

// The own work of a group: a VN_UpdStep, one of these, or from 0 on the first relation of a run that becomes a node
enum { BEGIN_PARTS = -1, END_PARTS = -2 };

// Lists the steps of one group: for each run of relations what it needs, then its node
struct GroupSteps {
    VN_RelDict *const rd;
    VN_ElemDict *const dict;
    const vn_OtherNeeds &needs;
    const vn_Group &group;
    vn_Steps &steps;
    const bool onlyNeeds;

    const VN_RelList *const relations = group.relations;
    int expressions = -1;          // first run of expressions that aren't listed yet
    std::vector<int> turners = {}; // runs that turn the model, which has to be placed first
    bool hasNodes = false, hasParts = false;

    void list()
    {
        for (int start = 0, end; start < relations->nbRels; start = end) {
            end = endOfRun(relations, start);
            if (VN_reldictIsRelActive(rd, relations->rels[start]->id, /*dependent=*/1))
                for (int i = start; i < end; ++i)
                    if (const vn_Group to = targetOf(dict, *relations->rels[i]); to.elem)
                        addNeeds(relations->rels[i]->id, to);
            if (!onlyNeeds)
                endRun(start);
        }
        endGroup();
    }

    void addNeeds(int relation, const vn_Group &to)
    {
        if (to.chapter == chapters::animation)
            __builtin_prefetch(to.elem->data); // the type of a curve is read soon, and is rarely in the cache
        else
            needs.list(group, relation, to, onlyNeeds, steps);
        if (vn_leadsToParts(relation) && !std::exchange(hasParts, true)) {
            // The parts are evaluated at the place that the head's own animation gives it.
            addTurners();
            add(VN_UPD_MODEL_MATRICES);
            add(BEGIN_PARTS);
        }
        if (relation == VN_REL_CUSTOM_EFFECT && to.relations == relations && group.placesModel())
            add(VN_UPD_MODEL_MATRICES); // the effect moves its own model
        if (to && vn_relGetDynConsType(relation) < 0) {
            steps.push_back(vn_needOf(group, relation, to));
            if (needs.heads.headOf(to)) // in scenes of older versions a head may depend on its own parts
                steps.back().traits |= VN_MAY_LEAD_BACK;
        }
    }

    void add(int work)
    {
        if (!onlyNeeds)
            steps.push_back({group, VN_OWN_WORK, work});
    }

    // Whether the model is a hand or foot, which is placed by turning the joints above, and can only be turned then
    bool hasGoal() const
    {
        return group.placesModel() &&
               vn_relCheck(&group.elem->forward, VN_RELGR_TRANSFO, VN_REL_IK_GOAL) >= 0;
    }

    // Expressions are collected first, since their order depends on what they read of their own element.
    void endRun(int start)
    {
        const int id = relations->rels[start]->id;
        const bool mayTurnHand =
            id == VN_REL_ORIENTATION_CONSTRAINT || (id == VN_REL_ROTATION_LIMIT && !turners.empty());
        if (id == VN_REL_EXPRESSION_LINK) {
            if (expressions < 0)
                expressions = start;
        } else if (vn_relationIs(id, VN_TURNS) || (mayTurnHand && hasGoal())) {
            turners.push_back(start);
        } else {
            addExpressions(start);
            if (!vn_relationIs(id, VN_ONLY_PLACES))
                addTurners();
            addRun(start);
        }
    }

    void addTurners()
    {
        for (const int start : std::exchange(turners, {}))
            addRun(start);
    }

    void addExpressions(int end)
    {
        const int first = std::exchange(expressions, -1);
        if (first < 0)
            return;
        for (const vn_ExprRun &run : vn_exprOrder(relations, first, end, group.chapter, group.elem->index)) {
            if (run.readsOwnPosition && group.placesModel())
                add(VN_UPD_MODEL_MATRICES);
            if (run.isAboutTurns)
                addTurners();
            addRun(run.first);
        }
    }

    void addRun(int start)
    {
        const int id = relations->rels[start]->id;
        int noNode = 0, matricesFirst = 0;
        vn_reldictGetRelUpdlattr(rd, id, &noNode, &matricesFirst);
        if (noNode || group.group == VN_RELGR_RENDER || !VN_reldictIsRelActive(rd, id, /*dependent=*/1))
            return;

        bool live = false, active = false;
        for (int i = start, end = endOfRun(relations, start); i < end; ++i)
            if (vn_liveTarget(dict, relations->rels[i])) {
                live = true;
                active |= relations->rels[i]->active != 0;
            }
        if (live && matricesFirst)
            add(VN_UPD_MODEL_MATRICES);
        if (active)
            add(start);
        hasNodes |= active;
    }

    void endGroup()
    {
        addExpressions(relations->nbRels);
        addTurners();
        if (hasParts)
            add(END_PARTS);
        const bool isWave = group.chapter == chapters::waves;
        if (!hasNodes || (!isWave && group.chapter != chapters::models))
            return;
        if (group.group == VN_RELGR_TRANSFO)
            add(isWave ? VN_UPD_WAVE_MATRICES : VN_UPD_MODEL_MATRICES);
        else if (group.group == VN_RELGR_GEOM)
            add(VN_UPD_END_OF_GEOMETRY);
    }
};

// Sorts groups, and turns them into an update list
struct Sort {
    using Task = vn_Group;

    VN_RelDict *const rd;
    VN_ElemDict *const dict;
    VN_UpdList *const list;
    const bool walkOnly;

    const vn_OtherNeeds needs{dict};
    std::vector<int> parts = {}; // for each head in progress: the first node of the parts on which it rests
    VN_UpdVisits visits = {};
    vn_DepthFirst<Sort> order{*this};

    // Returns false for a cycle.
    bool visitElement(int chapter, __VN_Elem *elem, int group)
    {
        return visitGroups(&__VN_Elem::forward, chapter, elem, group, [&](const vn_Group &each) {
            __VN_Elem *head = needs.heads.headOf(each);
            return (!head || order.visit(vn_groupOf(head, chapter, each.group))) && order.visit(each);
        });
    }

    bool visitScene(bool selectedOnly)
    {
        // Heads on planes come first, since one may follow something that follows its own hand. The model above a head
        // may not, so it is visited before.
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models])) {
            if (needs.heads.headOf(elem->index) != elem || (selectedOnly && !elem->selected))
                continue;
            const __VN_Model *model = vn_modelOf(elem);
            __VN_Elem *above = model ? vn_elementOf(model->father) : nullptr;
            if ((above && !visitElement(chapters::models, above, VN_RELGR_TRANSFO)) ||
                !visitElement(chapters::models, elem, VN_RELGR_TRANSFO))
                return false;
        }

        // Roots come before other elements, so that hierarchies are listed from the top.
        for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
            for (const bool rootsOnly : {true, false})
                for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
                    if (vn_takesPart(dict, chapter) && (!rootsOnly || elem->hierLevel == 0) &&
                        (!selectedOnly || elem->selected) && !visitElement(chapter, elem, VN_ALL_GROUPS))
                        return false;
        return true;
    }

    // --- for vn_DepthFirst

    void listSteps(const vn_Group &group, vn_Steps &steps)
    {
        visits.groups.push_back(group.relations);
        GroupSteps{rd, dict, needs, group, steps, walkOnly}.list();
    }

    // Heads on planes that are in progress don't count: their parts are evaluated at the place that the head has then.
    void eachNeed(const vn_Group &group, auto reach)
    {
        for (const VN_ARelation &rel : vn_relations(*group.relations))
            if (const vn_Group to = targetOf(dict, rel);
                to && (to.mark() == 0 || needs.heads.headOf(to) != to.elem))
                reach(to);
    }

    void read(int visit, const vn_Group &group) { visits.reads.push_back({visit, group.relations}); }

    bool work(int visit, const vn_Group &group, int step)
    {
        const int index = list->count;
        bool isAdded = true;
        if (step == BEGIN_PARTS) {
            parts.push_back(index);
        } else if (step == END_PARTS) {
            needs.heads.markHeldParts(list, parts.back(), group.elem);
            parts.pop_back();
        } else if (step >= 0) {
            isAdded = addNode(dict, list, group, step, WITH_DATA);
        } else {
            const int groupKind = step == VN_UPD_END_OF_GEOMETRY ? VN_RELGR_GEOM : VN_RELGR_TRANSFO;
            isAdded = vn_updlistAddNode(list, group.chapter, group.elem->index, group.elem, step,
                                        /*withData=*/nullptr, groupKind, /*nbInputs=*/0, /*inputs=*/nullptr);
        }
        if (list->count > index) {
            list->nodes[index].visit = visit;
            if (list->nodes[index].relation == VN_REL_EXPRESSION_LINK)
                vn_exprBindNode(dict, &list->nodes[index]);
        }
        return isAdded;
    }
};

// The way back, from elements to those that depend on them, which get selected
struct Dependants {
    using Task = vn_Group;

    void listSteps(const vn_Group &group, vn_Steps &steps) const
    {
        for (const VN_ARelation &rel : vn_relations(*group.relations))
            if (const vn_Group to = targetOf(dict, rel, &__VN_Elem::backward);
                to.elem && VN_reldictIsRelActive(rd, rel.id, /*dependent=*/1) &&
                vn_relGetDynConsType(rel.id) < 0) {
                steps.push_back({to, VN_OWN_WORK});
                if (to)
                    steps.push_back(vn_needOf(group, rel.id, to));
            }
    }
    bool work(int, const vn_Group &dependant, int) const
    {
        dependant.elem->selected = 1;
        return true;
    }
    void read(int, const vn_Group &) const {}
    void eachNeed(const vn_Group &, auto) const {}

    VN_RelDict *rd;
    VN_ElemDict *dict;
};
} // namespace

static void finish(const VN_ElemDict *dict, VN_UpdList *list, bool walkOnly)
{
    if (!walkOnly) {
        list->dirty = 0;
        list->changes = dict->changes;
    }
    VN_cusResortUpdList(list);
    vn_updlistDropIndex(list);
}

// Adds an end mark for code that walks to the end of the list. It isn't included in `count`.
static void addSentinel(VN_UpdList *list)
{
    if (!(VN_viewerUpdOpt & WITH_SENTINEL) || list->count == 0 || !growArray(list->nodes, list->count))
        return;

    list->nodes[list->count] = {};
    list->nodes[list->count].chapter = -1;
}

// Sorts while the dictionary also has relations for dependencies that aren't stored as such. The scene doesn't count as
// changed. If sorting by leaders gives a cycle, the stored relations decide whether the scene has one.
static bool sortWithImplicit(VN_ElemDict *dict, vn_Leader rule, auto sort)
{
    auto state = std::tie(dict->updList.dirty, dict->localUpdList.dirty, dict->modified, dict->changes);
    const std::tuple<int, int, int, int> before = state;
    VN_dbCheckExtraUnToldRelation(dict, /*add=*/1);
    const std::vector<VN_ARelation *> turned = vn_addTurnedSymmetries(dict, rule);
    const bool sorted = sort();
    for (VN_ARelation *stored : turned)
        stored->active = 1;
    VN_dbCheckExtraUnToldRelation(dict, /*add=*/0);
    state = before;
    return sorted || (!turned.empty() && sortWithImplicit(dict, vn_Leader::AS_STORED, sort));
}

int VN_elemdictTopoSort(VN_RelDict *reldict, VN_ElemDict *dict, VN_UpdList *list, int walkOnly,
                        int selectedOnly)
{
    if (!list->dirty)
        return 1;

    VN_UpdVisits visits;
    const auto sort = [&] {
        if (!walkOnly)
            VN_updlistDispose(list);
        Sort groups{reldict, dict, list, walkOnly != 0};
        const bool sound = groups.visitScene(selectedOnly);
        visits = std::move(groups.visits);
        return sound;
    };
    const auto rule = walkOnly ? vn_Leader::AS_STORED : vn_Leader::ANIMATED;
    if (!(selectedOnly ? sort() : sortWithImplicit(dict, rule, sort)))
        return 0;
    if (!walkOnly)
        addSentinel(list);
    finish(dict, list, walkOnly);
    if (!walkOnly && !selectedOnly) {
        vn_updlistIndex(list)->visits = std::move(visits);
        vn_restForgetUnused(dict);
        vn_exprForgetUnused(dict);
    }
    return 1;
}

int VN_elemdictTopoSortElement(VN_RelDict *reldict, VN_ElemDict *dict, int chapter, int index, int group,
                               int walkOnly)
{
    VN_UpdList *list = &dict->localUpdList;
    VN_updlistDispose(list);
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    if (elem && group < 0 && !walkOnly && vn_updlistCopyNeeded(&dict->updList, elem, list)) {
        list->dirty = 0;
        return 1;
    }
    const auto sort = [&] {
        VN_updlistDispose(list);
        return Sort{reldict, dict, list, walkOnly != 0}.visitElement(chapter, elem, group);
    };
    const auto rule = walkOnly ? vn_Leader::AS_STORED : vn_Leader::ANIMATED;
    if (elem && !sortWithImplicit(dict, rule, sort))
        return 0;
    finish(dict, list, walkOnly);
    return 1;
}

// Selects all elements that depend on a selected one. Returns false for a cycle
static bool selectDependants(VN_RelDict *reldict, VN_ElemDict *dict, int group)
{
    Dependants dependants{reldict, dict};
    vn_DepthFirst order(dependants);
    bool sound = true;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            if (elem->selected)
                sound &= visitGroups(&__VN_Elem::backward, chapter, elem, group,
                                     [&](const vn_Group &each) { return order.visit(each); });
    return sound;
}

int VN_elemdictTopoSortSelectedElements(VN_RelDict *reldict, VN_ElemDict *dict, int group, int implicit,
                                        int walkOnly)
{
    VN_UpdList *list = &dict->localUpdList;
    VN_updlistDispose(list);
    const auto sort = [=] {
        return (selectDependants(reldict, dict, group) || !implicit) &&
               VN_elemdictTopoSort(reldict, dict, list, walkOnly, VN_SORT_SELECTED);
    };
    const bool sorted = implicit ? sortWithImplicit(dict, vn_Leader::SELECTED, sort) : sort();
    list->dirty = !sorted || walkOnly;
    return sorted;
}

int VN_elemdictCheckCycle(VN_RelDict *reldict, VN_ElemDict *dict)
{
    return !VN_elemdictTopoSort(reldict, dict, &dict->updList, VN_ONLY_FIND_CYCLES, VN_SORT_SCENE);
}

bool vn_needsOwnPosition(VN_RelDict *reldict, VN_ElemDict *dict, __VN_Elem *model)
{
    return !Sort{reldict, dict, &dict->localUpdList, /*walkOnly=*/true}.visitElement(chapters::models, model,
                                                                                     VN_RELGR_TRANSFO);
}

void VN_elemdictUpdListSetDirty(VN_ElemDict *dict)
{
    dict->updList.dirty = 1;
}

void VN_relTopoSortInit(VN_ElemDict *dict, int forward)
{
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
            VN_Relations &side = forward ? elem->forward : elem->backward;
            for (int group = 0; group < side.nbGroups; ++group)
                side.groups[group].cursor = side.groups[group].visit = 0;
        }
}

// --- the relations of one element

static void listRuns(VN_ElemDict *dict, int chapter, int index, int group, VN_UpdList *list,
                     VN_Relations __VN_Elem::*side)
{
    VN_updlistDispose(list);
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    if (const vn_Group listed = elem ? vn_groupOf(elem, chapter, group, side) : vn_Group())
        for (int start = 0; start < listed.relations->nbRels; start = endOfRun(listed.relations, start))
            addNode(dict, list, listed, start, WITHOUT_DATA);
}

void VN_elemdictGetAffectedByRelations(VN_ElemDict *dict, int chapter, int index, int group, VN_UpdList *list)
{
    listRuns(dict, chapter, index, group, list, &__VN_Elem::forward);
}

void VN_elemdictGetAffectsRelations(VN_ElemDict *dict, int chapter, int index, int group, VN_UpdList *list)
{
    listRuns(dict, chapter, index, group, list, &__VN_Elem::backward);
}
