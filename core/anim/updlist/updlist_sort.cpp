// Sorts a scene for its evaluation, depth first.
//
// What is sorted are the groups of relations of all elements (VN_RelGroup), since a model is placed, shaped and given
// its values in separate steps. A group is visited once: first all groups that it needs, then its own relations are
// turned into nodes. So a node comes after all that it reads.
//
// A group needs
// - the groups to which its relations lead: those of curves, of the father, of models that are followed or copied;
// - groups to which no stored relation leads. A hand needs the root of its chain, an envelope its skeleton, and a model
//   on a plane its parts. Relations for these exist only during a sort (sceneelem/implicit_relations.cpp). Those of
//   symmetries are turned round, from the follower to its leader (symmetry_order.h);
// - other groups without which the first ones aren't complete (alsoNeeded): the shape of a followed surface besides its
//   place, the hand that turns a followed joint, the model whose deformation also bends a followed one. Such a need is
//   dropped if it closes a cycle.
//
// Relations that are switched off lead nowhere. Neither do those between simulated bodies, which are evaluated together
// at the end. relation_traits.h lists what else is special about some types of relations.
//
// A group that needs itself is a cycle, which ends the sort. This doesn't hold for models on planes and their parts,
// which depend on each other: the parts are evaluated at the place that the model has before the plane moves it.
//
// The nodes of a group have the order of its relations, with two exceptions: a model is placed before it is turned
// towards something, and expressions come in the order in which they read each other.

#include <algorithm>
#include <array>
#include <iterator>
#include <span>
#include <stdlib.h>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/expression/expression_update.h"
#include "core/anim/expression/users_values.h"
#include "core/anim/updlist/plane_heads.h"
#include "core/anim/updlist/relation_traits.h"
#include "core/anim/updlist/resting.h"
#include "core/anim/updlist/symmetry_order.h"
#include "core/anim/updlist/update_node.h"
#include "core/anim/updlist/updlist_index.h"
#include "core/anim/updlist/updlist_sort.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dso.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"

static constexpr int WITH_SENTINEL = 4; // in VN_viewerUpdOpt
static constexpr int DEEPEST = 100;

// Consecutive relations with the same type and serial number are evaluated together: the three curves of a translation,
// or all that a model is constrained by.
static bool sameRun(const VN_ARelation *a, const VN_ARelation *b)
{
    return a->id == b->id && a->serial == b->serial;
}

static int endOfRun(const VN_RelList *list, int first)
{
    int end = first + 1;
    while (end < list->nbRels && sameRun(list->rels[first], list->rels[end]))
        ++end;
    return end;
}

static VN_UpdElem *inputsOf(VN_ElemDict *dict, const VN_RelList *list, int first, int end, int *count)
{
    VN_UpdElem *inputs = nullptr;
    for (int i = first; i < end; ++i)
        if (const __VN_Elem *target = vn_liveTarget(dict, list->rels[i]))
            inputs = vn_updlistAddArgument(inputs, count, list->rels[i], target->data,
                                           VN_edGetFcvFromRelation(list->rels[i]));
    return inputs;
}

namespace
{
enum Mark { NOT_VISITED, IN_PROGRESS, DONE, REACHED }; // REACHED: only during a search for a way back

// Groups that are being visited are on an explicit stack instead of the call stack, since hierarchies may be thousands
// of levels deep.
class Sort
{
  public:
    Sort(VN_RelDict *relDict, VN_ElemDict *elemDict, VN_UpdList *updList, bool forwards, bool onlyWalk)
        : rd(relDict), dict(elemDict), list(updList), forward(forwards), walkOnly(onlyWalk),
          heads(forwards ? elemDict : nullptr)
    {
        if (!forward)
            return;
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models]))
            if (vn_relCheck(&elem->forward, VN_RELGR_GEOM, VN_REL_ANIMATED_BOOLEAN) >= 0)
                booleans.insert(elem);
    }

    ~Sort() { clearMarks(); }
    Sort(const Sort &) = delete;

    // Ends the sort and returns its visits.
    VN_UpdVisits takeVisits()
    {
        clearMarks();
        return std::move(visited);
    }

    // Visits one group of an element or, if `group` is below 0, all that are enabled. Returns false for a cycle.
    bool element(int chapter, __VN_Elem *elem, int group)
    {
        VN_Relations *side = sideOf(elem);
        for (int g = 0; g < side->nbGroups; ++g) {
            VN_RelList &relations = side->groups[g];
            const bool wanted = group < 0 ? relations.enabled != 0 : g == group;
            if (wanted && relations.nbRels > 0 && relations.visit == NOT_VISITED && !visit(chapter, elem, g))
                return false;
        }
        return true;
    }

    bool chapter(int number, bool rootsOnly, bool selectedOnly)
    {
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[number])) {
            const bool wanted = (!rootsOnly || elem->hierLevel == 0) && (!selectedOnly || elem->selected);
            if (wanted && !element(number, elem, -1))
                return false;
        }
        return true;
    }

    // Heads on planes come first, since one may follow something that follows its own hand. The model above a head may
    // not, so it is visited before.
    bool restingHeads(bool selectedOnly)
    {
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models])) {
            if (heads.headOf(elem->index) != elem || (selectedOnly && !elem->selected))
                continue;
            const __VN_Model *model = vn_modelOf(elem);
            __VN_Elem *above = model && model->father ? vn_elementOf(model->father) : nullptr;
            if ((above && !element(chapters::models, above, VN_RELGR_TRANSFO)) ||
                !element(chapters::models, elem, VN_RELGR_TRANSFO))
                return false;
        }
        return true;
    }

  private:
    struct Visit {
        __VN_Elem *elem;
        int chapter, group;
        VN_RelList *relations;
        int depth;
        bool tolerant;  // relations back to groups in progress don't count as cycles
        int number = 0; // in the order of visits
        int run = 0;    // first relation of the run that is being visited
        int next = 0;
        int expressions = -1; // first run of expressions whose nodes aren't made yet
        int turners = -1; // first run that turns the model towards something, which needs its position first
        int turnersEnd = -1;
        int limit = -1; // run that limits the rotation which the turners set
        int nodes = 0;
        int parts = -1; // for a head that rests on a plane: the first node of the parts on which it rests
    };

    void clearMarks()
    {
        for (VN_RelList *group : visited.groups)
            group->visit = NOT_VISITED;
    }

    VN_Relations *sideOf(__VN_Elem *elem) const { return forward ? &elem->forward : &elem->backward; }

    void open(const Visit &visit)
    {
        visit.relations->visit = IN_PROGRESS;
        visits.push_back(visit);
        visits.back().number = int(visited.groups.size());
        visited.groups.push_back(visit.relations);
    }

    bool visit(int chapter, __VN_Elem *elem, int group)
    {
        __VN_Elem *head = headToBegin(chapter, elem, group);
        return (!head || run(chapter, head, VN_RELGR_TRANSFO)) &&
               (sideOf(elem)->groups[group].visit != NOT_VISITED || run(chapter, elem, group));
    }

    bool run(int chapter, __VN_Elem *elem, int group)
    {
        open({elem, chapter, group, &sideOf(elem)->groups[group], 0, false});
        while (!visits.empty())
            if (!step(visits.back())) {
                for (const Visit &broken : visits)
                    broken.relations->visit = DONE;
                visits.clear();
                return false;
            }
        return true;
    }

    bool step(Visit &visit)
    {
        const VN_RelList *relations = visit.relations;
        const bool atEnd = visit.next == relations->nbRels;
        if (visit.next > visit.run &&
            (atEnd || !sameRun(relations->rels[visit.next - 1], relations->rels[visit.next]))) {
            return endRun(visit);
        }
        return atEnd ? close(visit) : follow(visit, relations->rels[visit.next++]);
    }

    // Ends a run of relations. Expressions are collected first, since their order depends on what they read of their
    // own element.
    bool endRun(Visit &visit)
    {
        const int run = std::exchange(visit.run, visit.next), id = visit.relations->rels[run]->id;
        if (walkOnly)
            return true;
        if (vn_relationIs(id, VN_TURNS) || (vn_relationIs(id, VN_TURNS_HANDS) && hasGoal(visit))) {
            if (visit.turners < 0)
                visit.turners = run;
            visit.turnersEnd = visit.next;
            return true;
        }
        if (id == VN_REL_ROTATION_LIMIT && visit.turners >= 0 && hasGoal(visit)) {
            visit.limit = run;
            return true;
        }
        if (id != VN_REL_EXPRESSION_LINK)
            return addExpressions(visit, run) && (vn_relationIs(id, VN_ONLY_PLACES) || addTurners(visit)) &&
                   addRun(visit, run, visit.next);
        if (visit.expressions < 0)
            visit.expressions = run;
        return true;
    }

    // The head to which a part belongs, if the visit of the head is in this state. Null: there is no head, or its visit
    // is in another state
    __VN_Elem *restingHead(int chapter, const __VN_Elem *part, int group, Mark mark) const
    {
        __VN_Elem *head =
            group == VN_RELGR_TRANSFO && chapter == chapters::models ? heads.headOf(part->index) : nullptr;
        return head && head->forward.groups[group].visit == mark ? head : nullptr;
    }

    // A head rests on its plane with all its parts, and they move with it. So the head has to be visited before
    // anything that reads one of its parts.
    __VN_Elem *headToBegin(int chapter, const __VN_Elem *part, int group) const
    {
        return restingHead(chapter, part, group, NOT_VISITED);
    }

    // May open another visit, which makes the reference `visit` invalid.
    bool follow(Visit &visit, const VN_ARelation *rel)
    {
        __VN_Elem *target = VN_reldictIsRelActive(rd, rel->id, 1) ? vn_liveTarget(dict, rel) : nullptr;
        if (!target)
            return true;

        // Bodies may be obstacles for each other, so they are simulated together after everything else is placed. A nail
        // also holds chains that aren't simulated, so it comes first if it doesn't depend on its chain.
        if (vn_relGetDynConsType(rel->id) >= 0) {
            if (rel->id == VN_REL_NAIL_CONSTRAINT && !walkOnly && forward && rel->active)
                beginNeeded(visit, rel, target, VN_RELGR_TRANSFO);
            return true;
        }

        if (rel->active && beginOthers(visit, rel, target))
            return true;

        const bool toParts = vn_relationIs(rel->id, VN_LEADS_TO_PARTS);
        if (toParts && !walkOnly && visit.parts < 0 && !beginParts(visit))
            return false;

        __builtin_prefetch(target->data); // the type of a curve is read soon, and is rarely in the cache
        const bool isSelf = target == visit.elem;
        const bool isModel = visit.chapter == chapters::models;
        if (!walkOnly && isSelf && rel->active && rel->id == VN_REL_CUSTOM_EFFECT && isModel &&
            visit.group == VN_RELGR_TRANSFO && rel->group == VN_RELGR_TRANSFO &&
            !addStep(visit, VN_UPD_MODEL_MATRICES))
            return false;

        VN_Relations *side = sideOf(target);
        VN_RelList *relations =
            rel->group >= 0 && rel->group < side->nbGroups ? &side->groups[rel->group] : nullptr;
        if (relations && rel->active && relations->nbRels > 0 && relations != visit.relations)
            visited.reads.push_back({visit.number, relations});
        if (relations && relations->visit == IN_PROGRESS)
            return isSelf || !rel->active || visit.tolerant || toParts;
        if (!rel->active || (relations && relations->visit == DONE))
            return true;

        const int depth = visit.depth + !vn_relationIs(rel->id, VN_SAME_LEVEL);
        if (depth > DEEPEST) {
            vn_printMessage(VN_SEVERITY_WARNING, "TopoSort: help! level > 100...");
            return false;
        }
        if (!forward)
            target->selected = 1;
        if (!relations || relations->nbRels == 0)
            return true;

        // In scenes of older versions a head may depend on its own parts.
        const bool tolerant = visit.tolerant || vn_relationIs(rel->id, VN_MAY_LEAD_BACK) ||
                              rel->chapter == chapters::channelDrivers ||
                              restingHead(rel->chapter, target, rel->group, IN_PROGRESS);
        open({target, rel->chapter, rel->group, relations, depth, tolerant});
        return true;
    }

    // Begins to visit a group that has to come before the one to which the relation leads. Returns false if there is none
    // left
    bool beginOthers(Visit &visit, const VN_ARelation *rel, __VN_Elem *target)
    {
        if (__VN_Elem *head = headToBegin(rel->chapter, target, rel->group)) {
            beginBefore(visit, rel, head, rel->group, visit.tolerant);
            return true;
        }
        if (walkOnly || !forward)
            return false;

        const std::array<Need, 2> needs = alsoNeeded(visit, rel, target);
        if ((rel->group == VN_RELGR_GEOM || needs[0].group == VN_RELGR_GEOM) && waitsForItsPlace(target)) {
            __VN_Elem *head = headToBegin(rel->chapter, target, VN_RELGR_TRANSFO);
            beginBefore(visit, rel, head ? head : target, VN_RELGR_TRANSFO, true);
            return true;
        }
        return std::ranges::any_of(needs, [&](const Need &need) {
            return need.elem && beginNeeded(visit, rel, need.elem, need.group);
        });
    }

    // Visits a group first. The relation is followed again afterwards
    void beginBefore(Visit &visit, const VN_ARelation *rel, __VN_Elem *elem, int group, bool tolerant)
    {
        --visit.next;
        open({elem, rel->chapter, group, &elem->forward.groups[group], visit.depth, tolerant});
    }

    // Notes that the visited group also needs this one, unless that would close a cycle. Returns whether its visit was
    // begun
    bool beginNeeded(Visit &visit, const VN_ARelation *rel, __VN_Elem *elem, int group)
    {
        const VN_Relations &side = elem->forward;
        if (group >= side.nbGroups || side.groups[group].nbRels == 0 || leadsBack(&side.groups[group]))
            return false;
        if (side.groups[group].visit == NOT_VISITED) {
            beginBefore(visit, rel, elem, group, true);
            return true;
        }
        visited.reads.push_back({visit.number, &side.groups[group]});
        return false;
    }

    // Whether the model's shape can only be computed once the model is placed, which hasn't begun
    static bool waitsForItsPlace(const __VN_Elem *elem)
    {
        const VN_Relations &side = elem->forward;
        if (side.nbGroups <= VN_RELGR_GEOM || side.groups[VN_RELGR_TRANSFO].visit != NOT_VISITED ||
            side.groups[VN_RELGR_TRANSFO].nbRels == 0)
            return false;
        for (const VN_ARelation &rel : vn_relations(side.groups[VN_RELGR_GEOM]))
            if (vn_relationIs(rel.id, VN_SHAPES_IN_WORLD))
                return true;
        return false;
    }

    struct Need {
        __VN_Elem *elem = nullptr; // null: nothing
        int group = VN_RELGR_TRANSFO;
    };

    // What a relation needs besides the groups to which it leads
    std::array<Need, 2> alsoNeeded(const Visit &visit, const VN_ARelation *rel, __VN_Elem *target) const
    {
        const bool isModel = rel->chapter == chapters::models;
        Need need;
        if (vn_relationIs(rel->id, VN_READS_SHAPE))
            need = {target, VN_RELGR_GEOM};
        else if (isModel && rel->id > 0 &&
                 rel->id != VN_REL_PARENT_LINK) // sons in a chain come before its hand
            need.elem = handOf(rel->chapter, vn_modelOf(target));
        if (isModel && !need.elem && booleans.contains(target))
            need = {target, VN_RELGR_GEOM}; // which also places the result
        const bool readsShape = rel->group == VN_RELGR_GEOM || need.group == VN_RELGR_GEOM;
        return {need,
                {isModel && readsShape && rel->id > 0 ? benderOf(visit, target) : nullptr, VN_RELGR_GEOM}};
    }

    __VN_Elem *handOf(int chapter, const __VN_Model *joint) const
    {
        const __VN_Model *hand = vn_handOf(joint);
        return hand ? VN_elemdictGetElem(dict, chapter, hand->elem) : nullptr;
    }

    // The model above that bends the followed one anew in each frame, but not the follower. Null: none
    __VN_Elem *benderOf(const Visit &visit, const __VN_Elem *followed) const
    {
        const __VN_Model *model = vn_modelOf(followed), *follower = vn_modelOf(visit.elem, visit.chapter);
        const __VN_Model *bender = model ? model->latdep : nullptr;
        if (!bender || bender == model || (follower && follower->latdep == bender))
            return nullptr;
        return VN_elemdictGetElem(dict, chapters::models, bender->elem);
    }

    // Whether a group depends on one that is being visited, as the sea does if its waves come from the boat on it. Heads
    // on planes don't count: their parts are evaluated at the place that the head has then
    bool leadsBack(VN_RelList *group) const
    {
        std::vector<VN_RelList *> needed;
        const auto reach = [&](VN_RelList *next) {
            if (next->visit == NOT_VISITED) {
                next->visit = REACHED;
                needed.push_back(next);
            }
        };
        reach(group);
        const auto leadsDirectlyBack = [&](const VN_RelList *from) {
            for (const VN_ARelation *rel : std::span(from->rels, size_t(from->nbRels))) {
                const __VN_Elem *target = rel->active ? vn_liveTarget(dict, rel) : nullptr;
                if (!target || rel->group < 0 || rel->group >= target->forward.nbGroups)
                    continue;
                VN_RelList *next = &target->forward.groups[rel->group];
                if (next->visit == IN_PROGRESS &&
                    restingHead(rel->chapter, target, rel->group, IN_PROGRESS) != target)
                    return true;
                reach(next);
            }
            return false;
        };
        bool found = false;
        for (size_t i = 0; i < needed.size() && !found; ++i)
            found = leadsDirectlyBack(needed[i]);
        for (VN_RelList *each : needed)
            each->visit = NOT_VISITED;
        return found;
    }

    // The parts are evaluated at the place that the head's own animation gives it.
    bool beginParts(Visit &visit)
    {
        if (!addTurners(visit) || !addStep(visit, VN_UPD_MODEL_MATRICES))
            return false;
        visit.parts = list->count;
        return true;
    }

    bool addNode(const Visit &visit, int relation, const VN_ARelation *withData, int group, int nbInputs,
                 VN_UpdElem *inputs)
    {
        const int place = list->count;
        const bool added = vn_updlistAddNode(list, visit.chapter, visit.elem->index, visit.elem, relation,
                                             withData, group, nbInputs, inputs);
        if (list->count > place) {
            list->nodes[place].visit = visit.number;
            if (relation == VN_REL_EXPRESSION_LINK)
                vn_exprBindNode(dict, &list->nodes[place]);
        }
        return added;
    }

    bool addStep(const Visit &visit, int step)
    {
        const int group = step == VN_UPD_END_OF_GEOMETRY ? VN_RELGR_GEOM : VN_RELGR_TRANSFO;
        return addNode(visit, step, nullptr, group, 0, nullptr);
    }

    bool addRun(Visit &visit, int run, int end)
    {
        const VN_RelList *relations = visit.relations;
        const int id = relations->rels[run]->id;
        int noNode = 0, matricesFirst = 0;
        vn_reldictGetRelUpdlattr(rd, id, &noNode, &matricesFirst);
        if (noNode || visit.group == VN_RELGR_RENDER || !VN_reldictIsRelActive(rd, id, 1))
            return true;

        bool live = false, active = false;
        const VN_ARelation *withData = nullptr;
        for (int i = end - 1; i >= run; --i) {
            const VN_ARelation *rel = relations->rels[i];
            if (!vn_liveTarget(dict, rel))
                continue;
            live = true;
            active |= rel->active != 0;
            // An expression also has data for each of its inputs.
            const bool own = id != VN_REL_EXPRESSION_LINK || rel->chapter == chapters::expressions;
            if (!withData && rel->data && own)
                withData = rel;
        }
        if (live && matricesFirst && !addStep(visit, VN_UPD_MODEL_MATRICES))
            return false;
        if (!active)
            return true;

        int nbInputs = 0;
        VN_UpdElem *inputs = inputsOf(dict, relations, run, end, &nbInputs);
        visit.nodes++;
        return addNode(visit, id, withData, visit.group, nbInputs, inputs);
    }

    // Whether the model is a hand or foot, whose orientation can only be set after its goal has turned the joints above
    static bool hasGoal(const Visit &visit)
    {
        return visit.group == VN_RELGR_TRANSFO && visit.chapter == chapters::models &&
               vn_relCheck(&visit.elem->forward, VN_RELGR_TRANSFO, VN_REL_IK_GOAL) >= 0;
    }

    bool addTurners(Visit &visit)
    {
        int run = std::exchange(visit.turners, -1);
        for (int end; run >= 0 && run < visit.turnersEnd; run = end) {
            end = endOfRun(visit.relations, run);
            if (!addRun(visit, run, end))
                return false;
        }
        const int limit = std::exchange(visit.limit, -1);
        return limit < 0 || addRun(visit, limit, endOfRun(visit.relations, limit));
    }

    bool addExpressions(Visit &visit, int end)
    {
        const int first = std::exchange(visit.expressions, -1);
        if (first < 0)
            return true;
        for (const vn_ExprRun &run :
             vn_exprOrder(visit.relations, first, end, visit.chapter, visit.elem->index)) {
            const bool placed = !run.readsOwnPlace || visit.group != VN_RELGR_TRANSFO ||
                                visit.chapter != chapters::models || addStep(visit, VN_UPD_MODEL_MATRICES);
            if (!placed || (run.isAboutTurns && !addTurners(visit)) ||
                !addRun(visit, run.first, endOfRun(visit.relations, run.first)))
                return false;
        }
        return true;
    }

    bool close(Visit &done)
    {
        if (!addExpressions(done, done.next) || !addTurners(done))
            return false;
        const Visit visit = done;
        visits.pop_back();
        visit.relations->visit = DONE;
        if (visit.parts >= 0)
            heads.markHeldParts(list, visit.parts, visit.elem);

        const bool isWave = visit.chapter == chapters::waves;
        if (visit.nodes == 0 || (!isWave && visit.chapter != chapters::models))
            return true;
        if (visit.group == VN_RELGR_TRANSFO)
            return addStep(visit, isWave ? VN_UPD_WAVE_MATRICES : VN_UPD_MODEL_MATRICES);
        return visit.group != VN_RELGR_GEOM || addStep(visit, VN_UPD_END_OF_GEOMETRY);
    }

    VN_RelDict *rd;
    VN_ElemDict *dict;
    VN_UpdList *list;
    bool forward, walkOnly;
    const vn_PlaneHeads heads;
    std::unordered_set<const __VN_Elem *> booleans; // live ones; each relation asks for them
    std::vector<Visit> visits;
    VN_UpdVisits visited;
};

// Adds dependencies that aren't stored as relations, for the time of one sort. The scene doesn't count as changed.
class ImplicitRelations
{
  public:
    ImplicitRelations(VN_ElemDict *elemDict, bool wanted)
        : dict(wanted ? elemDict : nullptr), scene(elemDict->updList.dirty),
          local(elemDict->localUpdList.dirty), modified(elemDict->modified), changes(elemDict->changes)
    {
        if (dict)
            VN_dbCheckExtraUnToldRelation(dict, 1);
    }

    ~ImplicitRelations()
    {
        if (!dict)
            return;
        VN_dbCheckExtraUnToldRelation(dict, 0);
        dict->updList.dirty = scene;
        dict->localUpdList.dirty = local;
        dict->modified = modified;
        dict->changes = changes;
    }

  private:
    VN_ElemDict *dict;
    int scene, local, modified, changes;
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

// Visits roots first, so that hierarchies are listed from the top.
static bool sortChapters(VN_RelDict *reldict, VN_ElemDict *dict, VN_UpdList *list, bool walkOnly,
                         bool selectedOnly, VN_UpdVisits *visits)
{
    Sort sort(reldict, dict, list, true, walkOnly);
    if (!sort.restingHeads(selectedOnly))
        return false;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (vn_takesPart(dict, chapter) &&
            (!sort.chapter(chapter, true, selectedOnly) || !sort.chapter(chapter, false, selectedOnly)))
            return false;
    *visits = sort.takeVisits();
    return true;
}

// If sorting by leaders gives a cycle, sorts by the stored relations. Only these decide whether a scene has a cycle.
template <class DoSort>
static bool sortByLeaders(VN_ElemDict *dict, vn_LeadersFirst::Rule rule, DoSort sort)
{
    vn_LeadersFirst leaders(dict, rule);
    return sort() || (leaders.giveUp() && sort());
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
        return sortChapters(reldict, dict, list, walkOnly, selectedOnly, &visits);
    };
    {
        const ImplicitRelations implicit(dict, !selectedOnly);
        if (!(walkOnly || selectedOnly ? sort() : sortByLeaders(dict, vn_LeadersFirst::ANIMATED_LEAD, sort)))
            return 0;
    }
    if (!walkOnly)
        addSentinel(list);
    finish(dict, list, walkOnly);
    if (!walkOnly && !selectedOnly) {
        vn_updlistIndex(list)->visits = std::move(visits);
        vn_restForgetOthers(dict);
        vn_exprForgetOthers(dict);
    }
    return 1;
}

int VN_elemdictTopoSortElement(VN_RelDict *reldict, VN_ElemDict *dict, int chapter, int index, int group,
                               int walkOnly)
{
    VN_UpdList *list = &dict->localUpdList;
    VN_updlistDispose(list);
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    if (elem && group < 0 && !walkOnly && vn_updlistTakeNeeded(&dict->updList, elem, list)) {
        list->dirty = 0;
        return 1;
    }
    const auto sort = [&] {
        VN_updlistDispose(list);
        return Sort(reldict, dict, list, true, walkOnly).element(chapter, elem, group);
    };
    if (elem) {
        const ImplicitRelations implicit(dict, true);
        if (!(walkOnly ? sort() : sortByLeaders(dict, vn_LeadersFirst::ANIMATED_LEAD, sort)))
            return 0;
    }
    finish(dict, list, walkOnly);
    return 1;
}

// Selects all elements that depend on a selected one.
static bool selectDependants(VN_RelDict *reldict, VN_ElemDict *dict, int group)
{
    Sort sort(reldict, dict, &dict->localUpdList, false, true);
    bool sound = true;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            if (elem->selected)
                sound &= sort.element(chapter, elem, group);
    return sound;
}

int VN_elemdictTopoSortSelectedElements(VN_RelDict *reldict, VN_ElemDict *dict, int group, int implicit,
                                        int walkOnly)
{
    VN_UpdList *list = &dict->localUpdList;
    VN_updlistDispose(list);
    const auto sort = [=] {
        return (selectDependants(reldict, dict, group) || !implicit) &&
               VN_elemdictTopoSort(reldict, dict, list, walkOnly, 1);
    };
    bool sorted;
    {
        const ImplicitRelations relations(dict, implicit);
        sorted = implicit ? sortByLeaders(dict, vn_LeadersFirst::SELECTED_LEAD, sort) : sort();
    }
    list->dirty = !sorted || walkOnly;
    return sorted;
}

int VN_elemdictCheckCycle(VN_RelDict *reldict, VN_ElemDict *dict)
{
    return !VN_elemdictTopoSort(reldict, dict, &dict->updList, 1, 0);
}

bool vn_needsOwnPlace(VN_RelDict *reldict, VN_ElemDict *dict, __VN_Elem *model)
{
    return !Sort(reldict, dict, &dict->localUpdList, true, true)
                .element(chapters::models, model, VN_RELGR_TRANSFO);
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

static void listRuns(VN_ElemDict *dict, int chapter, int index, int group, VN_UpdList *list, bool forward)
{
    VN_updlistDispose(list);
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    const VN_Relations *side = !elem ? nullptr : forward ? &elem->forward : &elem->backward;
    if (!side || group < 0 || group >= side->nbGroups)
        return;

    const VN_RelList *relations = &side->groups[group];
    for (int first = 0; first < relations->nbRels; first = endOfRun(relations, first)) {
        int nbInputs = 0;
        VN_UpdElem *inputs = inputsOf(dict, relations, first, endOfRun(relations, first), &nbInputs);
        vn_updlistAddNode(list, chapter, index, elem, relations->rels[first]->id, nullptr, group, nbInputs,
                          inputs);
    }
}

void VN_elemdictGetAffectedByRelations(VN_ElemDict *dict, int chapter, int index, int group, VN_UpdList *list)
{
    listRuns(dict, chapter, index, group, list, true);
}

void VN_elemdictGetAffectsRelations(VN_ElemDict *dict, int chapter, int index, int group, VN_UpdList *list)
{
    listRuns(dict, chapter, index, group, list, false);
}
