#include "core/model/history/hand_values.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/expression.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/playctrl.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/history/curves_of_element.h"

using namespace history;

// The joint or effector of an element, whose translation curves set its goal. Null: another kind of object
static const __VN_Model *movedByGoal(const __VN_Elem *owner, int chapter)
{
    const __VN_Model *model = vn_modelOf(owner, chapter);
    return model && vn_movesByGoal(model) ? model : nullptr;
}

// Whether the user has set a value, which is in the unit of the record. It may also be the curve's value at another
// frame, which playing has left there
static bool isByHand(const fcurve *curve, const vn_CurveTarget &target, double value)
{
    const auto gives = [&](float number) { return value == double(vn_curveFormed(target, number)); };
    fcurve probe = *curve; // a copy, since reading a curve changes its caches
    return !gives(curve->lastValue) && !gives(VN_fcurveValue(&probe, VN_frameToSec(VN_frameCurrent), 1));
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

// None: the user can't set this value
static std::optional<ShownValue> shownFor(const __VN_Elem *owner, int chapter, int relation,
                                          const fcurve *curve)
{
    const __VN_Model *part = movedByGoal(owner, chapter);
    const vn_CurveTarget *target = vn_saysSomething(curve) ? vn_curveTarget(relation, curve->type) : nullptr;
    const bool isOfScene = chapter == chapters::scenes;
    const void *record = target && target->field.type == vn_FieldType::Float
                             ? target->table->recordOf(isOfScene ? static_cast<void *>(&VN_defaultControl)
                                                                 : owner->data.object)
                             : nullptr;
    if (!record)
        return {};
    if (part && relation == VN_ATTR_MODEL_TRANSLATION) {
        VN_Vector goal = vn_goalOf(part);
        const float place = vn_axis(goal, target->component);
        return ShownValue{target, place, place};
    }
    if (part && !vn_isChainJoint(part))
        return {};
    return ShownValue{target, vn_fieldNumber(record, target->field, 0), vn_curveValue(*target, record)};
}

// Calls visit(owner, chapter, relation, curve, shown) for each value of the scene that a curve sets
template <class Visit>
static void eachShown(const Visit &visit)
{
    const vn_UsersValues users(vn_currentDict());
    for (const VN_ChapKind kind :
         {VN_CHAP_MODELS, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS, VN_CHAP_WAVES, VN_CHAP_MATERIALS,
          VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D, VN_CHAP_SCENES}) {
        const int chapter = VN_cid.id[kind];
        const VN_ElemList *list = vn_elemdictChapter(vn_currentDict(), chapter);
        for (const __VN_Elem *owner : vn_liveElements(list))
            if (owner->data || kind == VN_CHAP_SCENES)
                eachCurve(owner, [&](const VN_ARelation &relation, const fcurve *curve) {
                    if (const std::optional<ShownValue> shown = shownFor(owner, chapter, relation.id, curve))
                        visit(owner, chapter, relation.id, curve, *shown);
                });
    }
}

vn_AnimatedValues history::animatedValues()
{
    vn_AnimatedValues values;
    eachShown([&](const __VN_Elem *owner, int, int, const fcurve *curve, const ShownValue &shown) {
        values.emplace_back(owner->data.object, curve->type, shown.value);
    });
    return values;
}

HandValues::HandValues(vn_AnimatedValues former) : frame(VN_frameCurrent)
{
    std::ranges::sort(former);
    eachShown(
        [&](const __VN_Elem *owner, int chapter, int relation, const fcurve *curve, const ShownValue &shown) {
            const vn_AnimatedValue value(owner->data.object, curve->type, shown.value);
            if (isByHand(curve, *shown.target, shown.field) && !std::ranges::binary_search(former, value))
                values.push_back(
                    {{chapter, owner->index, owner->data.object}, relation, curve->type, shown.value});
        });
}

HandValues::Override::Override(const HandValues &values)
{
    if (values.frame != VN_frameCurrent)
        return;
    for (const HandValue &each : values.values)
        eachCurve(each.owner.find(), [&](const VN_ARelation &relation, fcurve *curve) {
            if (relation.id != each.relation || curve->type != each.type || curve->held)
                return;
            curve->held = 1;
            curve->lastTime = VN_frameToSec(VN_frameCurrent);
            curve->lastValue = each.value;
            curves.emplace_back(curve, &each);
        });
}

static void release(fcurve *curve)
{
    curve->held = 0;
    VN_fcurveValue(curve, VN_frameToSec(VN_frameCurrent), 1); // stores the new value for the next step
}

bool HandValues::Override::releaseMoved()
{
    const vn_UsersValues users(vn_currentDict());
    return std::erase_if(curves, [](const auto &each) {
               constexpr float rounding = 1e-5f;
               const auto [curve, wanted] = each;
               const __VN_Elem *owner = wanted->owner.find();
               const std::optional<ShownValue> shown =
                   owner ? shownFor(owner, wanted->owner.chapter, wanted->relation, curve) : std::nullopt;
               const bool isMoved = shown && std::fabs(shown->value - wanted->value) >
                                                 rounding * std::max(1.0f, std::fabs(wanted->value));
               if (isMoved)
                   release(curve);
               return isMoved;
           }) > 0;
}

HandValues::Override::~Override()
{
    for (const auto &[curve, wanted] : curves)
        release(curve);
}
