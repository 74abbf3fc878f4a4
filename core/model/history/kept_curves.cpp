/*
 * Copies the f-curves and relation switches of an element and puts them back later. A digest
 * stands for the whole state: of() computes it first and copies nothing if it is 0, and two states
 * are equal if their digests are. apply() pairs the kept curves with the present ones by type,
 * exchanges the keys that differ, adds missing curves and removes left-over ones, and then sets
 * the switches of the other relations. Some curves belong to something else, such as a path, and
 * are only added or removed under conditions.
 */
#include "core/model/history/kept_curves.h"

#include <algorithm>
#include <set>
#include <string.h>
#include <utility>

#include "core/anim/path.h"
#include "core/anim/path/path_item.h"
#include "core/database/reldict.h"
#include "core/model/graflist.h"
#include "core/model/history/relations.h"

using namespace history;

// The order of the words counts, since each result goes into the next product. A product carries
// bits only upwards, so the shift brings the upper half down again. Zero stays zero: sum 0 and
// word 0 give 0.
static uint64_t mixed(uint64_t sum, uint64_t word)
{
    sum = (sum ^ word) * 0x9e3779b97f4a7c15;
    return sum ^ (sum >> 32);
}

// Packs two small values into one word by their bytes, for example two 4-byte ints into 8 bytes.
// The word starts at 0, so that bytes left over by smaller types have a fixed value.
template <class A, class B>
static uint64_t mixed(uint64_t sum, A a, B b)
{
    static_assert(sizeof a + sizeof b <= sizeof(uint64_t));
    uint64_t word = 0;
    memcpy(&word, &a, sizeof a);
    memcpy(reinterpret_cast<char *>(&word) + sizeof a, &b, sizeof b);
    return mixed(sum, word);
}

// `sum` is the digest so far, so calls can be chained over several curves. The snapshot in
// curve->aux isn't included; callers that want it add it with a call of its own.
uint64_t history::digestOf(const fcurve *curve, uint64_t sum)
{
    sum = mixed(sum, curve->type, curve->nbKeys);
    // Two fields share an int as its lower and upper 16 bits, so swapped values differ: 1 and 2
    // give 1 + 131072 = 131073, but 2 and 1 give 2 + 65536 = 65538.
    sum = mixed(sum, curve->preExtrap | curve->postExtrap << 16, curve->flags | curve->interp << 16);
    for (const VN_Fcvkey *key = curve->keys, *end = key + curve->nbKeys; key < end; ++key) {
        sum = mixed(sum, key->time, key->value);
        sum = mixed(sum, key->rightSlope, key->leftSlope);
        // The highlight depends on the present frame.
        const int type = key->keyType & ~VN_KEY_HIGHLIGHT & 0xffff;
        sum = mixed(sum, key->slopeFlags | key->interp << 16, type | key->tag << 16);
        // The path point counts for path keys only. For other keys -1 takes its place, so that a
        // change of the unused field is no change of the curve.
        sum = mixed(sum, vn_fkeyType(*key) == VN_KEY_PATH ? key->pathPoint : -1, int(key->spare));
    }
    return sum;
}

// A switch that is itself a curve counts with its keys; otherwise only on or off counts, as 1 or
// 0.
static uint64_t digestOfSwitch(const VN_ARelation &relation, uint64_t sum)
{
    const fcurve *own = VN_edGetFcvFromRelation(&relation);
    return own ? digestOf(own, sum) : mixed(sum, uint64_t(relation.active != 0));
}

// Calls visit(relation) for relations of an element that don't lead to curves or expressions. Expressions are saved
// with their own switches
template <class Visit>
static void eachSwitchable(const __VN_Elem *elem, const Visit &visit)
{
    for (VN_ARelation &relation : vn_relations(elem->forward)) {
        if (relation.chapter != chapters::animation && relation.id != VN_REL_EXPRESSION_LINK &&
            !isKept(relation))
            visit(relation);
    }
}

// This is the plain state of a relation: on, with no switch curve. Such relations are neither
// digested nor stored, and applySwitches() gives relations without an entry a default Switch.
static bool alwaysActs(const VN_ARelation &relation)
{
    return relation.active && relation.fcvElem < 0;
}

// Null: no view shows the file
static __VN_GrafNode *iconOfFile(const VN_ARelation &curve)
{
    const __VN_Elem *file = animationFileOf(curve.elem);
    return file ? file->grafNode : nullptr;
}

// Setting the lowest bit after each step keeps the sum from being 0, which is reserved for an
// element with nothing to keep. An element without curves still gets another digest than 0 if one
// of its relations is switched.
uint64_t KeptCurves::digestOf(const __VN_Elem *elem, bool withSnapshots)
{
    uint64_t sum = 0;
    eachCurve(elem, [&](const VN_ARelation &relation, const fcurve *curve) {
        const __VN_GrafNode *icon = iconOfFile(relation);
        sum = history::digestOf(curve, mixed(sum, relation.id, icon ? icon->colour : -1));
        sum = digestOfSwitch(relation, sum) | 1;
        if (withSnapshots && curve->aux)
            sum = history::digestOf(curve->aux, sum) | 1;
    });
    eachSwitchable(elem, [&](const VN_ARelation &relation) {
        if (!alwaysActs(relation))
            sum = digestOfSwitch(relation, mixed(sum, relation.id, relation.elem)) | 1;
    });
    return sum;
}

std::shared_ptr<const KeptCurves> KeptCurves::of(const __VN_Elem *elem)
{
    // Snapshots are left out here, so a state kept before a snapshot was taken equals one kept
    // after it.
    const uint64_t digest = digestOf(elem);
    if (digest == 0)
        return nullptr;
    auto kept = std::make_shared<KeptCurves>();
    kept->digest = digest;
    eachCurve(elem, [&](const VN_ARelation &relation, const fcurve *curve) {
        kept->copies.emplace_back(relation, curve);
        // There is one colour for the whole element: if its curves lie in files with different
        // icons, the last one counts.
        if (const __VN_GrafNode *icon = iconOfFile(relation))
            kept->colour = icon->colour;
    });
    eachSwitchable(elem, [&](const VN_ARelation &relation) {
        if (!alwaysActs(relation))
            kept->switchedRelations.push_back(
                {relation.id, relation.chapter, relation.elem, relation.serial, Switch(&relation)});
    });
    return kept;
}

size_t KeptCurves::bytes() const
{
    int64_t keys = 0;
    // Follows `aux`, so snapshots count as well: a curve of 10 keys with a snapshot of 10 keys
    // adds 20.
    for (const SwitchedCurve &each : copies)
        for (const fcurve *curve = each.copy.get(); curve; curve = curve->aux)
            keys += curve->nbKeys;
    return size_t(keys) * sizeof(VN_Fcvkey);
}

// False for curves that are saved with what they belong to: a path, shapes, clusters, the keys of a lattice
static bool standsAlone(const fcurve *curve)
{
    int relation = -1, rule = 0, serial;
    VN_fcvGetRelInfo(curve->type, &relation, &rule, &serial);
    return rule <= 1 || (relation >= VN_REL_NODE_CURVE_FITTING && relation <= VN_REL_QUICK_STRETCH);
}

// The relation to the path if the curve is a path curve, which tells how far along the path an item is; else -1
static int pathRelationOf(const fcurve *curve)
{
    const VN_PathKind *kind = vn_pathKindOfPathCurve(curve->type);
    return kind ? kind->path : -1;
}

// A path curve can only be restored while the path exists.
static bool canBeRestored(const fcurve *curve, const __VN_Elem *elem)
{
    const int relation = pathRelationOf(curve);
    return standsAlone(curve) ||
           (relation >= 0 &&
            !vn_relationTargets(vn_currentDict(), elem, VN_RELGR_TRANSFO, relation, chapters::models)
                 .empty());
}

// A path curve may be removed, since it has no use without the path.
static bool canBeRemoved(const fcurve *curve)
{
    return standsAlone(curve) || pathRelationOf(curve) >= 0;
}

bool KeptCurves::SwitchedRelation::isTo(const VN_ARelation &relation) const
{
    return id == relation.id && chapter == relation.chapter && elem == relation.elem &&
           serial == relation.serial;
}

// An equal switch is left alone. Otherwise the old switch curve is removed before the wanted
// switch is applied, so that the two don't meet on one relation.
static void setSwitch(Switch wanted, VN_ARelation &relation, __VN_Elem *elem, int chapter)
{
    if (wanted.isOf(&relation))
        return;
    vn_edRemoveSwitchCurve(&relation, elem->data, chapter);
    wanted.apply(&relation, elem, chapter);
}

void KeptCurves::applySwitches(const KeptCurves *curves, __VN_Elem *elem, int chapter)
{
    std::vector<VN_ARelation *> relations; // collected first, since restoring a switch adds relations
    eachSwitchable(elem, [&](VN_ARelation &relation) { relations.push_back(&relation); });
    for (VN_ARelation *relation : relations) {
        // Stays at its default if no entry fits or `curves` is null, which resets relations that
        // have been switched since.
        Switch wanted;
        for (size_t i = 0; curves && i < curves->switchedRelations.size(); ++i)
            if (curves->switchedRelations[i].isTo(*relation))
                wanted = curves->switchedRelations[i].relationSwitch;
        setSwitch(wanted, *relation, elem, chapter);
    }
}

// Adds the paths that the curves of an element drive
static void addPaths(const __VN_Elem *elem, std::set<const __VN_Model *> *paths)
{
    eachCurve(elem, [paths](const VN_ARelation &relation, fcurve *curve) {
        if (vn_pathKindOfRelation(relation.id))
            paths->insert(vn_findPathSplineOwner(curve));
    });
}

void KeptCurves::apply(const KeptCurves *curves, __VN_Elem *elem, int chapter,
                       std::set<const __VN_Model *> *paths)
{
    // Called here and again after the changes, because paths driven by removed curves can only be
    // found now, and those driven by restored curves only then.
    addPaths(elem, paths);
    // Taken before curves are added, so that what is left in the list after the loop is just what
    // the kept state lacks.
    std::vector<std::pair<VN_ARelation *, fcurve *>> present;
    eachCurve(elem, [&](VN_ARelation &relation, fcurve *curve) { present.emplace_back(&relation, curve); });

    for (size_t i = 0; curves && i < curves->copies.size(); ++i) {
        // A copy, because exchange() below changes it, while the kept curves must stay as they are
        // for later use.
        SwitchedCurve wanted = curves->copies[i];
        if (!wanted.copy)
            continue;
        // A present curve leaves the list once it is paired. With two kept curves of one type and
        // one present curve, the first kept one takes it and the second counts as missing.
        const auto same = std::ranges::find_if(
            present, [&](const auto &each) { return each.second->type == wanted.copy.get()->type; });
        if (same == present.end()) {
            if (canBeRestored(wanted.copy.get(), elem))
                applyCurve(wanted, elem, chapter);
            continue;
        }
        const auto [relation, own] = *same;
        if (history::digestOf(wanted.copy.get(), /*sum=*/0) != history::digestOf(own, /*sum=*/0))
            wanted.copy.exchange(own);
        setSwitch(wanted.relationSwitch, *relation, elem, chapter);
        // Has to follow setSwitch(), which may change relation->active.
        own->active = own->shown = relation->active;
        present.erase(same);
    }
    for (const auto &[relation, curve] : present)
        if (canBeRemoved(curve)) {
            vn_edRemoveSwitchCurve(relation, elem->data, chapter);
            vn_edFcvRemoveCurve(elem->data, chapter, curve);
        }
    applySwitches(curves, elem, chapter);
    if (curves && curves->colour)
        eachCurve(elem, [curves](const VN_ARelation &relation, const fcurve *) {
            if (__VN_GrafNode *icon = iconOfFile(relation))
                icon->colour = *curves->colour;
        });
    addPaths(elem, paths);

    // The names of weight curves contain their numbers, which may have changed.
    if (chapter == chapters::shapes)
        VN_updateWeightFcvNames(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS);
    else if (chapter == chapters::clusters)
        VN_updateWeightFcvNames(elem, VN_RELGR_GEOM, VN_ATTR_CLUSTER_WEIGHTS);
}
