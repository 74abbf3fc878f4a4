// Sorts a scene for its evaluation. Each group of an element's relations is visited once: first all that its relations
// lead to, then the group itself is turned into nodes. So a node comes after all that it reads.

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
#include "core/anim/updlist/many_followers.h"
#include "core/anim/updlist/resting.h"
#include "core/anim/updlist/symmetry_order.h"
#include "core/anim/updlist/update_node.h"
#include "core/anim/updlist/updlist_index.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"

static constexpr int WITH_SENTINEL = 4; // in VN_viewerUpdOpt
static constexpr int DEEPEST = 100;

static bool takesPart(const VN_ElemDict *dict, int chapter)
{
    return chapter >= 0 && chapter < dict->nbChapters &&
           dict->chapters[chapter].kind == VN_STORED_IN_DATABASE;
}

// The element at the other end of the relation, or null if it was deleted or isn't evaluated.
static __VN_Elem *liveTarget(VN_ElemDict *dict, const VN_ARelation *rel)
{
    __VN_Elem *elem = takesPart(dict, rel->chapter) ? vn_elementAt(dict, *rel) : nullptr;
    return elem && elem->deleteState == VN_ELEM_LIVE ? elem : nullptr;
}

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
        if (const __VN_Elem *target = liveTarget(dict, list->rels[i]))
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
        : rd(relDict), dict(elemDict), list(updList), forward(forwards), walkOnly(onlyWalk)
    {
        if (forward)
            findHeadsAndBooleans();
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

    // Heads on planes come first, since one may follow something that follows its own hand.
    bool restingHeads(bool selectedOnly)
    {
        for (size_t i = 0; i < heads.size(); ++i) {
            __VN_Elem *head = heads[i];
            const bool wanted = head && size_t(head->index) == i && (!selectedOnly || head->selected);
            if (wanted && !element(chapters::models, head, VN_RELGR_TRANSFO))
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
        if (turnsTowards(id) || (id == VN_REL_ORIENTATION_CONSTRAINT && hasGoal(visit))) {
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
            return addExpressions(visit, run) && (onlyPlaces(id) || addTurners(visit)) &&
                   addRun(visit, run, visit.next);
        if (visit.expressions < 0)
            visit.expressions = run;
        return true;
    }

    void findHeadsAndBooleans()
    {
        const VN_ElemList &models = dict->chapters[chapters::models];
        for (__VN_Elem *elem : vn_liveElements(models)) {
            if (vn_relCheck(&elem->forward, VN_RELGR_GEOM, VN_REL_ANIMATED_BOOLEAN) >= 0)
                booleans.insert(elem);
            const auto holds = [&](int id) { return vn_relCheck(&elem->forward, VN_RELGR_TRANSFO, id) >= 0; };
            if (!holds(VN_REL_ORDER_ROOT_LEAF) && !holds(VN_REL_ORDER_ROOT_SHAPE))
                continue;
            heads.resize(size_t(models.nbElems));
            for (const VN_TreeElem &part : vn_elemdictTree(dict, elem))
                heads[size_t(part.elem->index)] = elem;
        }
    }

    // The head to which a part belongs, if the visit of the head is in this state. Null: there is no head, or its visit
    // is in another state
    __VN_Elem *restingHead(int chapter, const __VN_Elem *part, int group, Mark mark) const
    {
        if (heads.empty() || chapter != chapters::models || group != VN_RELGR_TRANSFO)
            return nullptr;
        __VN_Elem *head = heads[size_t(part->index)];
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
        __VN_Elem *target = VN_reldictIsRelActive(rd, rel->id, 1) ? liveTarget(dict, rel) : nullptr;
        if (!target)
            return true;

        // Bodies may be obstacles for each other, so they are simulated together after everything else is placed. A nail
        // also holds chains that aren't simulated, so it comes first if it doesn't depend on its chain.
        if (vn_relGetDynConsType(rel->id) >= 0) {
            if (rel->id == VN_REL_NAIL_CONSTRAINT && !walkOnly && forward && rel->active)
                beginNeeded(visit, rel, target, VN_RELGR_TRANSFO);
            return true;
        }

        if (__VN_Elem *head = rel->active ? headToBegin(rel->chapter, target, rel->group) : nullptr) {
            --visit.next; // this relation is followed again afterwards
            open({head, rel->chapter, rel->group, &head->forward.groups[rel->group], visit.depth,
                  visit.tolerant});
            return true;
        }

        if (!walkOnly && forward && rel->active) {
            const std::array<Need, 2> needs = alsoNeeded(visit, rel, target);
            if ((rel->group == VN_RELGR_GEOM || needs[0].group == VN_RELGR_GEOM) &&
                waitsForItsPlace(target)) {
                __VN_Elem *head = headToBegin(rel->chapter, target, VN_RELGR_TRANSFO);
                beginBefore(visit, rel, head ? head : target, VN_RELGR_TRANSFO);
                return true;
            }
            for (const auto &[needed, group] : needs)
                if (needed && beginNeeded(visit, rel, needed, group))
                    return true;
        }

        if (leadsToParts(rel) && !walkOnly && visit.parts < 0 && !beginParts(visit))
            return false;

        __builtin_prefetch(target->data); // the type of a curve is read soon, and is rarely in the cache
        const bool self = target == visit.elem;
        const bool model = visit.chapter == chapters::models;
        if (!walkOnly && self && rel->active && rel->id == VN_REL_CUSTOM_EFFECT && model &&
            visit.group == VN_RELGR_TRANSFO && rel->group == VN_RELGR_TRANSFO &&
            !addStep(visit, VN_UPD_MODEL_MATRICES))
            return false;

        VN_Relations *side = sideOf(target);
        VN_RelList *relations =
            rel->group >= 0 && rel->group < side->nbGroups ? &side->groups[rel->group] : nullptr;
        if (relations && rel->active && relations->nbRels > 0 && relations != visit.relations)
            visited.reads.push_back({visit.number, relations});
        if (relations && relations->visit == IN_PROGRESS)
            return self || !rel->active || visit.tolerant || leadsToParts(rel);
        if (!rel->active || (relations && relations->visit == DONE))
            return true;

        // Fathers don't count as levels, since a hierarchy may be visited from below. Neither do expressions, since
        // many may depend on each other in a row.
        const bool level = rel->id != VN_REL_PARENT_LINK && rel->id != VN_REL_EXPRESSION_LINK;
        const int depth = visit.depth + level;
        if (depth > DEEPEST) {
            vn_printMessage(VN_SEVERITY_WARNING, "TopoSort: help! level > 100...");
            return false;
        }
        if (!forward)
            target->selected = 1;
        if (!relations || relations->nbRels == 0)
            return true;

        // In scenes of older versions a head may depend on its own parts.
        const bool tolerant = visit.tolerant || leadsToParts(rel) || rel->id == VN_REL_ORDER_SHAPE_MODEL ||
                              rel->chapter == chapters::channelDrivers ||
                              restingHead(rel->chapter, target, rel->group, IN_PROGRESS);
        open({target, rel->chapter, rel->group, relations, depth, tolerant});
        return true;
    }

    // Visits a group first. The relation is followed again afterwards
    void beginBefore(Visit &visit, const VN_ARelation *rel, __VN_Elem *elem, int group)
    {
        --visit.next;
        open({elem, rel->chapter, group, &elem->forward.groups[group], visit.depth, true});
    }

    // Notes that the visited group also needs this one, unless that would close a cycle. Returns whether its visit was
    // begun
    bool beginNeeded(Visit &visit, const VN_ARelation *rel, __VN_Elem *elem, int group)
    {
        const VN_Relations &side = elem->forward;
        if (group >= side.nbGroups || side.groups[group].nbRels == 0 || leadsBack(&side.groups[group]))
            return false;
        if (side.groups[group].visit == NOT_VISITED) {
            beginBefore(visit, rel, elem, group);
            return true;
        }
        visited.reads.push_back({visit.number, &side.groups[group]});
        return false;
    }

    // Zips and held points are brought from the world into the model's own space. Booleans replace the place. Placing a
    // model may deform it anew, which undoes its effects.
    bool waitsForItsPlace(const __VN_Elem *elem) const
    {
        const VN_Relations &side = elem->forward;
        const auto holds = [&](int id) { return vn_relCheck(&side, VN_RELGR_GEOM, id) >= 0; };
        return side.nbGroups > VN_RELGR_TRANSFO && side.groups[VN_RELGR_TRANSFO].visit == NOT_VISITED &&
               side.groups[VN_RELGR_TRANSFO].nbRels > 0 &&
               (booleans.contains(elem) || holds(VN_REL_SURFACE_ZIP) || holds(VN_REL_CLUSTER_CENTRE) ||
                holds(VN_REL_CLUSTER_CENTRE_MATRIX) || holds(VN_REL_CUSTOM_EFFECT));
    }

    struct Need {
        __VN_Elem *elem = nullptr; // null: nothing
        int group = VN_RELGR_TRANSFO;
    };

    // What a relation needs besides the groups to which it leads
    std::array<Need, 2> alsoNeeded(const Visit &visit, const VN_ARelation *rel, __VN_Elem *target) const
    {
        const bool model = rel->chapter == chapters::models;
        Need need;
        switch (rel->id) {
        case VN_REL_NODE_LATTICE: // has its keys there
        case VN_REL_BRANCH_LATTICE:
        case VN_REL_BOUND_PLANE: // a boat stands on the present shape of the sea
        case VN_REL_PIVOT_PLANE:
        case VN_REL_NORMAL_CONSTRAINT:
        case VN_REL_EXPLICIT_PATH:
            need = {target, VN_RELGR_GEOM};
            break;
        case VN_REL_PARENT_LINK: // chains are evaluated from their root to the hand
            break;
        default:
            if (model && rel->id > 0)
                need.elem = handOf(rel->chapter, vn_modelOf(target));
            break;
        }
        if (model && !need.elem && booleans.contains(target))
            need = {target, VN_RELGR_GEOM}; // which also places the result
        const bool readsShape = rel->group == VN_RELGR_GEOM || need.group == VN_RELGR_GEOM;
        return {need,
                {model && readsShape && rel->id > 0 ? benderOf(visit, target) : nullptr, VN_RELGR_GEOM}};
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
                const __VN_Elem *target = rel->active ? liveTarget(dict, rel) : nullptr;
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

    // Whether the relation leads from a head on a plane to its parts, which in turn depend on the head
    static bool leadsToParts(const VN_ARelation *rel)
    {
        return rel->id == VN_REL_ORDER_ROOT_LEAF || rel->id == VN_REL_ORDER_ROOT_SHAPE;
    }

    // The parts are evaluated at the place that the head's own animation gives it.
    bool beginParts(Visit &visit)
    {
        if (!addTurners(visit) || !addStep(visit, VN_UPD_MODEL_MATRICES))
            return false;
        visit.parts = list->count;
        return true;
    }

    // The plane moves all parts with the head. If something holds a part elsewhere, the parts have to be evaluated
    // again, with all that depends on them in between.
    void repeatParts(const Visit &head)
    {
        const int end = list->count;
        const auto isOfHead = [&](const VN_UpdNode &node) {
            return node.chapter == head.chapter && wholeOf(node.chapter, node.element) == head.elem;
        };
        const auto isHeld = [&](const VN_UpdNode &node) {
            return isOfHead(node) && node.element != head.elem->index && !goesAlong(node, head.elem);
        };
        if (std::none_of(list->nodes + head.parts, list->nodes + end, isHeld))
            return;

        std::unordered_set<const __VN_Elem *> moved = {head.elem};
        for (int i = head.parts; i < end; ++i) {
            VN_UpdNode &node = list->nodes[i];
            if (node.element == head.elem->index && node.chapter == head.chapter && node.group == head.group)
                continue;
            const __VN_Elem *whole = wholeOf(node.chapter, node.element);
            const auto follows = [&](const VN_UpdElem &input) {
                return moved.contains(wholeOf(input.chapter, input.element));
            };
            if (moved.contains(whole) || std::any_of(node.inputs, node.inputs + node.nbInputs, follows)) {
                node.carrier = head.elem->index;
                moved.insert(whole);
            }
        }
    }

    // The element that moves another with it: the head on a plane for its parts, else the root of the hierarchy
    const __VN_Elem *wholeOf(int chapter, int index) const
    {
        const __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
        if (!elem || chapter != chapters::models)
            return elem;
        const __VN_Elem *head = heads[size_t(index)];
        const __VN_Elem *whole = head ? head : VN_elemdictGetElem(dict, chapter, elem->hierRoot);
        return whole ? whole : elem;
    }

    static bool hasPlace(int chapter)
    {
        return chapter == chapters::models || chapter == chapters::cameras || chapter == chapters::lights ||
               chapter == chapters::waves;
    }

    // Whether a node of a part only needs elements that move with the head. Chains don't, since their goals are in the
    // world.
    bool goesAlong(const VN_UpdNode &node, const __VN_Elem *head) const
    {
        switch (node.relation) {
        case VN_ATTR_MODEL_TRANSLATION:
            return !vn_movesByGoal(vn_modelOf(&node));
        case VN_REL_IK_GOAL:
        case VN_REL_UP_VECTOR_CONSTRAINT:
        case VN_REL_PREFERRED_AXIS:
        case VN_REL_POSITION_LIMIT:
        case VN_REL_ROTATION_LIMIT:
        case VN_REL_CUSTOM_EFFECT:
        case VN_REL_EXPRESSION_LINK:
            return false;
        default:
            return std::none_of(node.inputs, node.inputs + node.nbInputs, [&](const VN_UpdElem &input) {
                return hasPlace(input.chapter) && wholeOf(input.chapter, input.element) != head;
            });
        }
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
            if (!liveTarget(dict, rel))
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

    static bool turnsTowards(int id)
    {
        return id == VN_REL_DIRECTION_CONSTRAINT || id == VN_REL_TANGENT_CONSTRAINT ||
               id == VN_REL_NORMAL_CONSTRAINT;
    }

    // Whether the model is a hand or foot, whose orientation can only be set after its goal has turned the joints above
    static bool hasGoal(const Visit &visit)
    {
        return visit.group == VN_RELGR_TRANSFO && visit.chapter == chapters::models &&
               vn_relCheck(&visit.elem->forward, VN_RELGR_TRANSFO, VN_REL_IK_GOAL) >= 0;
    }

    // False for relations that also turn the model or depend on its rotation, which come after those that turn it
    // towards something.
    static bool onlyPlaces(int id)
    {
        return id == VN_REL_CLUSTER_CONSTRAINT || id == VN_REL_UP_VECTOR_CONSTRAINT ||
               id == VN_REL_PREFERRED_AXIS || id == VN_REL_POSITION_LIMIT || id == VN_REL_IK_GOAL;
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
            repeatParts(visit);

        const bool wave = visit.chapter == chapters::waves;
        if (visit.nodes == 0 || (!wave && visit.chapter != chapters::models))
            return true;
        if (visit.group == VN_RELGR_TRANSFO)
            return addStep(visit, wave ? VN_UPD_WAVE_MATRICES : VN_UPD_MODEL_MATRICES);
        return visit.group != VN_RELGR_GEOM || addStep(visit, VN_UPD_END_OF_GEOMETRY);
    }

    VN_RelDict *rd;
    VN_ElemDict *dict;
    VN_UpdList *list;
    bool forward, walkOnly;
    std::vector<__VN_Elem *> heads; // for each model the head on a plane that it belongs to; may be empty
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

static void finish(const VN_ElemDict *dict, VN_UpdList *list, int walkOnly)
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
static bool sortChapters(VN_RelDict *reldict, VN_ElemDict *dict, VN_UpdList *list, int walkOnly,
                         int selectedOnly, VN_UpdVisits *visits)
{
    Sort sort(reldict, dict, list, true, walkOnly);
    if (!sort.restingHeads(selectedOnly))
        return false;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (takesPart(dict, chapter) &&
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

// Whether a model has a dependency that isn't stored as a relation, and that may include any other part of its
// hierarchy: see VN_dbCheckExtraUnToldRelation
static bool ordersHierarchy(const __VN_Elem *elem, const __VN_Model *model)
{
    if (model->type == VN_MODELTYPE_JOINT || model->role != VN_ALGO_NONE || model->envRole ||
        model->envInfo || model->branchSplFit || model->branchPtchFit || model->nbBranchLat > 0 ||
        model->waves)
        return true;
    if (elem)
        for (VN_ARelation &relation : vn_relations(elem->forward))
            switch (relation.id) {
            case VN_REL_BOUND_PLANE:
            case VN_REL_PIVOT_PLANE:
            case VN_REL_EXTRUDED_SURFACE:
            case VN_REL_REVOLVED_SURFACE:
            case VN_ATTR_BRANCH_VISIBLE:
                return true;
            default:
                break;
            }
    return false;
}

// All elements of a hierarchy if it contains such a model, else none
static std::vector<const __VN_Elem *> orderedTree(__VN_Model *root)
{
    std::vector<const __VN_Elem *> tree;
    bool isOrdered = false;
    for (__VN_Model *node = root; node; node = VN_modelNextSon(root, node)) {
        const __VN_Elem *elem = vn_elementOf(node);
        isOrdered |= ordersHierarchy(elem, node);
        if (elem)
            tree.push_back(elem);
    }
    return isOrdered ? tree : std::vector<const __VN_Elem *>();
}

using ElemSet = std::unordered_set<const __VN_Elem *>;

static bool isModel(VN_ElemDict *dict, const __VN_Elem *elem)
{
    return VN_elemdictGetElem(dict, chapters::models, elem->index) == elem;
}

// The elements that may depend on the given ones, if `side` is the backward relations, or on which these may depend. In
// a hierarchy with such a model any element may depend on any other.
static ElemSet listLinked(VN_ElemDict *dict, std::vector<const __VN_Elem *> open,
                          VN_Relations __VN_Elem::*side)
{
    ElemSet found(open.begin(), open.end());
    std::unordered_set<const __VN_Model *> seenRoots;
    const auto add = [&](const __VN_Elem *elem) {
        if (elem && found.insert(elem).second)
            open.push_back(elem);
    };
    while (!open.empty()) {
        const __VN_Elem *elem = open.back();
        open.pop_back();
        for (VN_ARelation &relation : vn_relations(elem->*side))
            add(liveTarget(dict, &relation));

        __VN_Model *model = isModel(dict, elem) ? vn_modelOf(elem) : nullptr;
        if (!model || (!model->father && !model->son))
            continue;
        __VN_Model *root = VN_modelRoot(model);
        if (seenRoots.insert(root).second)
            std::ranges::for_each(orderedTree(root), add);
    }
    return found;
}

// Whether a shape is made from a model or from something that hangs on it. The surfaces of a solid hang on a null,
// which has the relations to what they are made from.
static bool isMadeOf(VN_ElemDict *dict, const __VN_Elem *shape, const __VN_Elem *model)
{
    std::unordered_set<const __VN_Elem *> found = {shape};
    std::vector<const __VN_Elem *> open = {shape};
    const auto add = [&](const __VN_Elem *next) {
        if (next && found.insert(next).second)
            open.push_back(next);
    };
    while (!open.empty()) {
        const __VN_Elem *elem = open.back();
        open.pop_back();
        const __VN_Model *part = vn_modelOf(elem);
        __VN_Model *above = part ? part->father : nullptr;
        if (above && above->type == VN_MODELTYPE_NULL)
            add(vn_elementOf(above));
        if (elem->forward.nbGroups <= VN_RELGR_GEOM)
            continue;
        for (const VN_ARelation &relation : vn_relations(elem->forward.groups[VN_RELGR_GEOM])) {
            if (relation.chapter != chapters::models)
                continue;
            const __VN_Elem *source = liveTarget(dict, &relation);
            if (!source)
                continue;
            for (__VN_Model *of = vn_modelOf(source); of; of = of->father)
                if (of == model->data)
                    return true;
            add(source);
        }
    }
    return false;
}

// Whether the model is turned by a shape that is made from the model itself. Sorting doesn't see this cycle, since it
// doesn't wait for the shape.
static bool turnsByItself(VN_ElemDict *dict, const __VN_Elem *elem)
{
    for (const VN_ARelation &relation : vn_relations(elem->forward))
        if (relation.id == VN_REL_NORMAL_CONSTRAINT || relation.id == VN_REL_TANGENT_CONSTRAINT)
            if (const __VN_Elem *shape =
                    relation.chapter == chapters::models ? liveTarget(dict, &relation) : nullptr;
                shape && isMadeOf(dict, shape, elem))
                return true;
    return false;
}

static thread_local const vn_ManyFollowers *manyFollowers = nullptr;

// Also includes hierarchies with implicit dependencies, since a constraint may change these.
vn_ManyFollowers::vn_ManyFollowers(VN_ElemDict *dict, std::vector<const __VN_Elem *> followed)
{
    if (!VN_elemdictCheckCycle(&VN_RD, dict)) {
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models]))
            if (__VN_Model *model = vn_modelOf(elem); model && model->son && !model->father)
                std::ranges::copy(orderedTree(model), std::back_inserter(followed));
        sources = listLinked(dict, std::move(followed), &__VN_Elem::forward);
    }
    manyFollowers = this;
}

vn_ManyFollowers::~vn_ManyFollowers()
{
    manyFollowers = nullptr;
}

// Checks the stored relations of one element for cycles. A model on a plane waits for all that hangs on it, and there
// sorting a scene allows every relation back, so it doesn't find cycles between these.
static bool isSound(VN_RelDict *reldict, VN_ElemDict *dict, __VN_Elem *changed)
{
    return !isModel(dict, changed) ||
           (!turnsByItself(dict, changed) && Sort(reldict, dict, &dict->localUpdList, true, true)
                                                 .element(chapters::models, changed, VN_RELGR_TRANSFO));
}

int vn_elemdictClosesCycle(VN_RelDict *reldict, VN_ElemDict *dict, __VN_Elem *changed)
{
    if (manyFollowers && !manyFollowers->mayCloseCycle(changed))
        return 0;
    const ElemSet dependants = listLinked(dict, {changed}, &__VN_Elem::backward);
    for (VN_ARelation &relation : vn_relations(changed->forward)) {
        const __VN_Elem *read = liveTarget(dict, &relation);
        if (read && read != changed && dependants.contains(read))
            return VN_elemdictCheckCycle(reldict, dict) || !isSound(reldict, dict, changed);
    }
    return 0;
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
