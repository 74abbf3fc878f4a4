/*
 * Finds values that a user has set on animated objects, and puts them in place of the curves'
 * values while the scene is evaluated. The constructor walks the items on paths and then the
 * curves of the current dictionary, and compares what is shown now with the list noted after the
 * last evaluation and with what the curves give at this frame. What matches neither is kept,
 * together with the curve's value at that time. evaluate() then hands these entries to an
 * Override, which marks the curves as held, and whose destructor notes the new results before it
 * releases the curves. The noted list and its hasNewValues flag lie in the dictionary's saved
 * state, so separate HandValues objects share them.
 */
#include "core/model/history/hand_values.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <set>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/expression.h"
#include "core/anim/savekey/keying.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/resting.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/playctrl.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history/curves_of_element.h"

using namespace history;

// The curve's value at the current frame
static float keyedValue(const fcurve *curve)
{
    fcurve probe = *curve; // a copy, since reading a curve changes its caches
    return VN_fcurveValue(&probe, VN_frameToSec(VN_frameCurrent), VN_READ_ACTIVE_RANGE);
}

// The tolerance is absolute up to 1 and relative beyond it, scaled by the second argument: against
// 200 a difference up to about 0.002 counts as equal, against 0.01 one up to 0.00001.
static bool differ(float value, float other)
{
    constexpr float rounding = 1e-5f;
    return std::fabs(value - other) > rounding * std::max(1.0f, std::fabs(other));
}

namespace
{
// The present value where a curve would set it
struct ShownValue {
    const vn_CurveTarget *target;
    double field; // in the unit of the record
    float value;  // in the unit of the curve
};
} // namespace

// The position that the model's translation curves would set: for an effector, its goal. Joints also move with their
// chain, and then still have the position of their keys
static VN_Vector positionInCurves(__VN_Model *model)
{
    if (vn_isChainJoint(model))
        return vn_placementForKeys(model, VN_ATTR_MODEL_TRANSLATION);
    return vn_movesByGoal(model) ? vn_goalOf(model) : vn_positionInCurves(model);
}

// None: the user can't set this value
static std::optional<ShownValue> shownFor(const __VN_Elem *owner, int chapter, int relation,
                                          const fcurve *curve)
{
    // Each step may end the search: a curve without a value or target, a field that isn't a float,
    // or a target that finds no record all give an empty result, so callers skip the curve.
    __VN_Model *model = vn_modelOf(owner, chapter);
    const vn_CurveTarget *target = vn_hasCurveValue(curve) ? vn_curveTarget(relation, curve->type) : nullptr;
    // For scenes the record is looked up in the global VN_defaultControl, not in the element's own
    // data.
    const bool isOfScene = chapter == chapters::scenes;
    const void *record = target && target->field.type == vn_FieldType::Float
                             ? target->table->recordOf(isOfScene ? static_cast<void *>(&VN_defaultControl)
                                                                 : owner->data.object)
                             : nullptr;
    if (!record)
        return {};
    // A translation comes from positionInCurves instead of the record, because the record of a
    // joint or effector may hold a place that its curves don't set. Field and value are then the
    // same number.
    if (model && relation == VN_ATTR_MODEL_TRANSLATION) {
        VN_Vector position = positionInCurves(model);
        const float value = vn_axis(position, target->component);
        return ShownValue{target, value, value};
    }
    return ShownValue{target, vn_fieldNumber(record, target->field, /*index=*/0),
                      vn_valueForCurve(*target, record)};
}

// Calls visit(owner, chapter, relation, curve, shown) for each value of the scene that a curve sets
template <class Visit>
static void eachShown(const Visit &visit)
{
    const vn_WithUsersValues users(vn_currentDict());
    for (const VN_ChapKind kind :
         {VN_CHAP_MODELS, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS, VN_CHAP_WAVES, VN_CHAP_MATERIALS,
          VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_SCENES}) {
        const int chapter = VN_cid.id[kind];
        const VN_ElemList *list = vn_elemdictChapter(vn_currentDict(), chapter);
        // Elements without data are passed over except for scenes, whose values don't come from
        // the element.
        for (const __VN_Elem *owner : vn_liveElements(list))
            if (owner->data || kind == VN_CHAP_SCENES)
                eachCurve(owner, [&](const VN_ARelation &relation, const fcurve *curve) {
                    if (const std::optional<ShownValue> shown = shownFor(owner, chapter, relation.id, curve))
                        visit(owner, chapter, relation.id, curve, *shown);
                });
    }
}

// Calls visit(node, item, pathCurve) for each item on a path
template <class Visit>
static void eachOnPath(const Visit &visit)
{
    const vn_WithUsersValues users(vn_currentDict());
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        __VN_Model **path = vn_pathSlot(node->data, node->type);
        const VN_PathItem item = path && *path ? vn_pathItem(node->data, node->type) : VN_PathItem{};
        const fcurve *pathCurve = item ? vn_pathItemCurve(item, item.kind->path) : nullptr;
        // A path curve without keys gives no percentage to compare with, so its item is left out.
        if (pathCurve && pathCurve->nbKeys > 0)
            visit(*node, item, pathCurve);
    }
}

static VN_Vector positionOf(const VN_PathItem &item)
{
    return item.model ? positionInCurves(item.model) : *item.position;
}

static vn_AnimatedValue shownAxis(const VN_PathItem &item, int axis)
{
    // The axis is added to firstAxis to form the type, so the three coordinates of one item stay
    // distinct entries under the same record.
    VN_Vector position = positionOf(item);
    return {item.record, item.kind->firstAxis + axis, vn_axis(position, axis)};
}

// When no place is found at this percentage there is nothing to compare with, and the item counts
// as being on its path. The constructor then keeps no position for it.
static bool isOnPath(const VN_PathItem &item, float percentage)
{
    VN_Vector position;
    return !vn_findPlaceOnPath(item, percentage, &position) || vn_isSamePosition(position, positionOf(item));
}

// All values that curves set, as they are now
static vn_AnimatedValues animatedValues()
{
    // Items on paths come before curves, the same order as in the constructor, whose cursor can
    // thus step through the noted list without searching.
    vn_AnimatedValues values;
    eachOnPath([&](const __VN_GrafNode &, const VN_PathItem &item, const fcurve *) {
        for (int axis = 0; axis < 3; ++axis)
            values.push_back(shownAxis(item, axis));
    });
    eachShown([&](const __VN_Elem *owner, int, int, const fcurve *curve, const ShownValue &shown) {
        values.emplace_back(owner->data.object, curve->type, shown.value);
    });
    return values;
}

// Notes what the last evaluation gave.
static void noteValues(vn_AnimatedValues values)
{
    vn_SavedState &state = vn_savedState(vn_currentDict());
    state.evaluatedValues = std::move(values);
    state.hasNewValues = false;
}

static bool hasNewValues()
{
    return vn_currentDict() && vn_savedState(vn_currentDict()).hasNewValues;
}

HandValues::HandValues() : frame(VN_frameCurrent)
{
    if (!vn_currentDict())
        return;
    // With the flag set, the noted list is older than the last evaluation and would make each
    // newly computed value look like the user's. The present values become the new basis, and this
    // object stays empty.
    if (hasNewValues()) {
        noteValues(animatedValues()); // the user has set none of them
        return;
    }
    // The values come in the order in which they were noted, so they are only sorted and searched if one has changed.
    vn_AnimatedValues &evaluated = vn_savedState(vn_currentDict()).evaluatedValues;
    auto next = evaluated.begin();
    bool isSorted = false;
    // Looks up a value at the cursor first and searches on a miss. With A, B, C noted and A, X, C
    // present, A matches and moves the cursor to B; X differs, so the list is sorted and searched
    // in vain; C is then found at the cursor or by another search. The sort changes the saved list
    // itself, but not which values it contains.
    const auto isEvaluated = [&](const vn_AnimatedValue &value) {
        if (next == evaluated.end() || *next != value) {
            if (!isSorted && !std::ranges::is_sorted(evaluated))
                std::ranges::sort(evaluated);
            isSorted = true;
            next = std::ranges::lower_bound(evaluated, value);
        }
        const bool isKnown = next != evaluated.end() && *next == value;
        // Adds one on a match and nothing otherwise, so after a miss the next value is compared
        // with the entry where the search ended.
        next += isKnown;
        return isKnown;
    };
    eachOnPath([&](const __VN_GrafNode &node, const VN_PathItem &item, const fcurve *pathCurve) {
        if (isEvaluated(shownAxis(item, 0)) && isEvaluated(shownAxis(item, 1)) &&
            isEvaluated(shownAxis(item, 2)))
            return;
        // A place that differs from the noted one may still be what the curve gives, for instance
        // after its keys were changed to match. Then nothing has to be kept.
        if (const float curveValue = keyedValue(pathCurve); !isOnPath(item, curveValue))
            positions.push_back(
                {{item.chapter, item.index, item.record}, node.type, positionOf(item), curveValue});
    });
    eachShown(
        [&](const __VN_Elem *owner, int chapter, int relation, const fcurve *curve, const ShownValue &shown) {
            if (isEvaluated({owner->data.object, curve->type, shown.value}))
                return;
            // The curve's value is converted to the unit of the record before the comparison, so
            // that an exact test is possible with what the field holds.
            if (const float curveValue = keyedValue(curve);
                shown.field != double(vn_valueInRecord(*shown.target, curveValue)))
                values.push_back({{chapter, owner->index, owner->data.object},
                                  relation,
                                  curve->type,
                                  shown.value,
                                  curveValue});
        });
}

void HandValues::keepOnly(const HandValues &former)
{
    // Serves both lists, which differ in how two values are compared. A parameter is identified by
    // its object and curve type; the value isn't part of the key, so one that was changed again is
    // still recognised.
    const auto keepKnown = [](auto &present, const auto &before, const auto &isSame) {
        const auto parameterOf = [](const auto &each) {
            return std::pair(each.owner.object, int(each.type));
        };
        // Not searched one by one, since the user may have moved all objects of a large scene
        std::map<std::pair<void *, int>, decltype(before.data())> known;
        for (const auto &each : before)
            known.emplace(parameterOf(each), &each);
        std::erase_if(present, [&](auto &each) {
            const auto same = known.find(parameterOf(each));
            // An unchanged value takes over the older curve value. If `former` has 5 over a curve
            // at 3, and the curve now gives 4, the entry 5 over 4 becomes 5 over 3; Override then
            // sees 4 against 3 and leaves the curve alone. A value changed to 6 meanwhile stays 6
            // over 4 and is applied.
            if (same != known.end() && isSame(*same->second, each))
                each.curveValue = same->second->curveValue;
            return same == known.end();
        });
    };
    keepKnown(values, former.values,
              [](const HandValue &a, const HandValue &b) { return a.value == b.value; });
    keepKnown(positions, former.positions, [](const HandPosition &a, const HandPosition &b) {
        return vn_isSamePosition(a.position, b.position);
    });
}

void HandValues::evaluate() const
{
    // Has to live through both updates, since its destructor ends the holding. If the frame has
    // changed it holds nothing, and this is a plain evaluation.
    Override overridden(*this);
    VN_sceneFrameUpdate(VN_frameCurrent);
    if (overridden.releaseMoved())
        VN_sceneFrameUpdate(VN_frameCurrent);
}

// Keeps pointers into `values`, which therefore must outlive this object and stay unmodified.
HandValues::Override::Override(const HandValues &values)
{
    if (values.frame != VN_frameCurrent)
        return;
    // The loop adds at most one entry for each position, so this capacity is enough and the
    // entries never move.
    positions.reserve(values.positions.size()); // curves point to them
    for (const HandPosition &each : values.positions) {
        const __VN_Elem *owner = each.owner.find();
        const VN_PathItem item = owner ? vn_pathItem(owner->data.object, each.type) : VN_PathItem{};
        fcurve *pathCurve = item && *item.path ? vn_pathItemCurve(item, item.kind->path) : nullptr;
        // A curve that already has a held position belongs to another Override and is left to it,
        // so that this destructor doesn't release it too early.
        if (pathCurve && !pathCurve->heldPosition && !differ(keyedValue(pathCurve), each.curveValue))
            pathCurve->heldPosition =
                &positions.emplace_back(pathCurve, vn_HeldPosition{item, each.position}).second;
    }
    for (const HandValue &each : values.values)
        eachCurve(each.owner.find(), [&](const VN_ARelation &relation, fcurve *curve) {
            if (relation.id != each.relation || curve->type != each.type || curve->held ||
                differ(keyedValue(curve), each.curveValue))
                return;
            curve->held = 2; // at all times, since speeds are measured between this frame and earlier ones
            curve->lastTime = VN_frameToSec(VN_frameCurrent);
            curve->lastValue = each.value;
            curves.emplace_back(curve, &each);
        });
}

// The mark is cleared before the read, so that the keys and not the held value decide the result.
static void release(fcurve *curve)
{
    curve->held = 0;
    VN_fcurveValue(curve, VN_frameToSec(VN_frameCurrent),
                   VN_READ_ACTIVE_RANGE); // stores the new value for the next step
}

bool HandValues::Override::releaseMoved()
{
    const vn_WithUsersValues users(vn_currentDict());
    // Released entries leave the list, so the destructor doesn't release them again and
    // withoutHeld counts their values as evaluated. An entry whose owner can't be found isn't
    // counted as moved and stays held until the end.
    size_t moved = std::erase_if(curves, [](const auto &each) {
        const auto [curve, wanted] = each;
        const __VN_Elem *owner = wanted->owner.find();
        const std::optional<ShownValue> shown =
            owner ? shownFor(owner, wanted->owner.chapter, wanted->relation, curve) : std::nullopt;
        const bool isMoved = shown && differ(shown->value, wanted->value);
        if (isMoved)
            release(curve);
        return isMoved;
    });
    // These entries are only unlinked, not erased, because erasing would shift the others to which
    // curves still point.
    for (const auto &[pathCurve, held] : positions)
        if (pathCurve->heldPosition && !vn_isSamePosition(positionOf(held.item), held.position)) {
            pathCurve->heldPosition = nullptr;
            ++moved;
        }
    return moved > 0;
}

// Leaves out what the user has set.
vn_AnimatedValues HandValues::Override::withoutHeld(vn_AnimatedValues all) const
{
    std::set<std::pair<const void *, int>> held; // records, and types of curves
    for (const auto &[curve, wanted] : curves)
        held.emplace(wanted->owner.object, curve->type);
    for (const auto &[pathCurve, place] : positions)
        for (int axis = 0; pathCurve->heldPosition && axis < 3; ++axis)
            held.emplace(place.item.record, place.item.kind->firstAxis + axis);
    // A held value must not be noted as evaluated, or the next HandValues would take it for the
    // curve's result and lose it. Left out, it is found again as differing from its curve.
    std::erase_if(all, [&](const vn_AnimatedValue &value) {
        return held.contains({std::get<0>(value), std::get<1>(value)});
    });
    return all;
}

HandValues::Override::~Override()
{
    // Has to come before the releases: withoutHeld recognises held places by the pointers that the
    // next loop clears.
    if (hasNewValues())
        noteValues(withoutHeld(animatedValues()));
    for (const auto &[pathCurve, held] : positions)
        pathCurve->heldPosition = nullptr;
    for (const auto &[curve, wanted] : curves)
        release(curve);
}
