// The dialogs for position limits and rotation limits

#include <span>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/kinematics/constraint/limit.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "dialogs/position_limit.h"
#include "dialogs/rotation_limit.h"
#include "editor/kinematics/constraint/limit_dialogs.h"
#include "editor/matter/pick_command.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"

namespace
{
// One side of a limit: a check box that switches it on, and the number for the limit
struct LimitFields {
    // Both are item numbers in the dialog, not values; fieldsOf() ties them to the members of the
    // limit.
    int check, number;
};
} // namespace

// Greys the numbers that have no effect.
static void greySides(__VN_Dialog *dialog, std::span<const LimitFields> sides, bool haveEffect)
{
    // The check boxes are read from the dialog and not from the limit, so call this only after the
    // dialog shows the current state.
    for (const LimitFields &side : sides) {
        VN_setStateGhost(dialog, side.check, !haveEffect);
        VN_setStateGhost(dialog, side.number, !haveEffect || !vn_itemIsOn(dialog, side.check));
    }
}

// sides: the lower and the upper one for each axis
template <class Limit> // VN_RelPosLimData, VN_RelRotLimData
static std::vector<vn_RecordField> fieldsOf(Limit &limit, std::span<const LimitFields> sides)
{
    // The fields point into `limit`, so it must stay where it is for as long as they are used.
    std::vector<vn_RecordField> fields;
    for (int i = 0; i < 6; ++i) {
        // `sides` must have six entries, with the lower before the upper one for each axis. For
        // example, i = 3 gives axis 1 and upper, which is maxActive[1] and maxLimit[1].
        const int axis = i / 2;
        const bool upper = i % 2;
        fields.push_back({sides[i].check, &(upper ? limit.maxActive : limit.minActive)[axis]});
        fields.push_back({sides[i].number, &(upper ? limit.maxLimit : limit.minLimit)[axis]});
    }
    return fields;
}

// ---- Positions

static VN_RelPosLimData *limitOfSelection()
{
    // The first selected model that has a limit with data decides; further ones are ignored. The
    // result points at the data of the relation itself, so writing to it changes the limit in the
    // scene.
    for (const __VN_GrafNode *node : vn_selectedNodes())
        if (__VN_Model *model = vn_modelOf(node))
            if (const VN_ARelation *rel = vn_constraintOf(model, VN_REL_POSITION_LIMIT); rel && rel->data)
                return static_cast<VN_RelPosLimData *>(rel->data);
    return nullptr;
}

bool vn_positionLimitDialog()
{
    using enum dialogs::position_limit::Item;
    static constexpr LimitFields sides[] = {{X_HAS_LOWER, X_LOWER}, {X_HAS_UPPER, X_UPPER},
                                            {Y_HAS_LOWER, Y_LOWER}, {Y_HAS_UPPER, Y_UPPER},
                                            {Z_HAS_LOWER, Z_LOWER}, {Z_HAS_UPPER, Z_UPPER}};

    // The dialog edits the copy, so that cancelling leaves the present limit as it was.
    VN_RelPosLimData *present = limitOfSelection(), entered;
    vn_poslimSetDefault(&entered);
    if (present)
        entered = *present;
    std::vector<vn_RecordField> fields = fieldsOf(entered, sides);
    // The choices come in pairs that share one member: REFERENCE stands for 0 in isRefWorld and
    // WORLD for 1, and likewise SPHERE and BOX in isAreaBox.
    fields.insert(fields.end(), {{RADIUS, &entered.limitRadius},
                                 {WIDTH, &entered.dampingWidth},
                                 {STRENGTH, &entered.dampingStrength},
                                 {REFERENCE, &entered.isRefWorld, VN_CHOICE, 0},
                                 {WORLD, &entered.isRefWorld, VN_CHOICE, 1},
                                 {SPHERE, &entered.isAreaBox, VN_CHOICE, 0},
                                 {BOX, &entered.isAreaBox, VN_CHOICE, 1}});
    const auto grey = [](__VN_Dialog *dialog) {
        // A box uses the sides and a sphere the radius, so one of the two groups is always grey.
        const int isBox = vn_itemIsOn(dialog, BOX);
        VN_setStateGhost(dialog, RADIUS, isBox);
        greySides(dialog, sides, isBox);
    };

    const bool accepted = vn_runDialog(
        DIALOG,
        [&](__VN_Dialog *dialog) {
            // A new limit takes its radius from what the dialog's own field holds. This must come
            // before vn_recordShow(), which writes the record into the fields.
            if (!present)
                entered.limitRadius = VN_getTexedFloat(dialog, RADIUS);
            vn_recordShow(dialog, fields);
            for (const int item : {REFERENCE, WORLD})
                VN_setStateGhost(dialog, item, present != nullptr); // an existing limit keeps its reference
            grey(dialog);
        },
        [&](__VN_Dialog *dialog, int item) {
            // The click is handled first, because grey() reads the state of the buttons that it
            // may change.
            vn_recordClick(dialog, fields, item);
            grey(dialog);
        },
        [&](__VN_Dialog *dialog) { vn_recordStore(dialog, fields); });
    if (!accepted)
        return false;
    // Only a new limit is applied this way. If it needs a reference, the caller lets the user pick
    // one, and the scene isn't refreshed here.
    if (!present && vn_poslimApply(&entered)) // true: it needs a reference
        return true;

    if (present) {
        *present = entered;
        // Must follow the assignment, which copies the former flag from `entered`.
        present->isSettled = 0;
    }
    VN_sceneRefresh();
    return false;
}

// ---- Rotations

static void warnOfCrossed(const VN_RelRotLimData &limit, int *isCrossed)
{
    // Tells the user only when the state changes, so that further clicks don't repeat the warning.
    // The caller keeps isCrossed from one click to the next.
    const int isNowCrossed = vn_rotlimCheckMinMax(&limit);
    if (isNowCrossed != *isCrossed)
        VN_statusDisplayMessage(isNowCrossed ? "Min > Max" : "",
                                isNowCrossed ? VN_SEVERITY_WARNING : VN_SEVERITY_STATUS);
    *isCrossed = isNowCrossed;
}

void vn_rotationLimitDialog()
{
    using enum dialogs::rotation_limit::Item;
    static constexpr LimitFields sides[] = {{X_HAS_LOWER, X_LOWER}, {X_HAS_UPPER, X_UPPER},
                                            {Y_HAS_LOWER, Y_LOWER}, {Y_HAS_UPPER, Y_UPPER},
                                            {Z_HAS_LOWER, Z_LOWER}, {Z_HAS_UPPER, Z_UPPER}};

    __VN_GrafNode *node = nullptr;
    // Sets `node`, which is used only if exactly one model is selected.
    const int count = vn_countSelectedModels(&node);
    if (count != 1)
        return VN_displayStatusError(count ? "One model must be selected." : "A model must be selected.");

    __VN_Model *model = vn_modelOf(node);
    VN_RelRotLimData entered;
    vn_rotlimSetDefault(&entered);
    if (const VN_ARelation *rel = vn_constraintOf(model, VN_REL_ROTATION_LIMIT); rel && rel->data)
        entered = *static_cast<VN_RelRotLimData *>(rel->data);
    // Cleared in the copy, which may have brought the flag from the present limit.
    entered.isSettled = 0;
    std::vector<vn_RecordField> fields = fieldsOf(entered, sides);
    fields.insert(fields.end(), {{WIDTH, &entered.dampingWidth}, {STRENGTH, &entered.dampingStrength}});

    // Starts as not crossed, so the first click warns if the limits of the model already are.
    int isCrossed = 0;
    const bool accepted = vn_runDialog(
        DIALOG,
        [&](__VN_Dialog *dialog) {
            vn_recordShow(dialog, fields);
            greySides(dialog, sides, /*haveEffect=*/true);
        },
        [&](__VN_Dialog *dialog, int item) {
            vn_recordClick(dialog, fields, item);
            // Numbers that were typed must reach `entered` first. Otherwise showing the record
            // again after SET_MIN or SET_MAX would replace them with the older ones, and the check
            // for crossed limits would miss them.
            vn_recordStore(dialog, fields);
            if (item == SET_MIN || item == SET_MAX) {
                vn_rotlimFromCurrent(&entered, model, /*upper=*/item == SET_MAX);
                vn_recordShow(dialog, fields);
            }
            greySides(dialog, sides, /*haveEffect=*/true);
            warnOfCrossed(entered, &isCrossed);
        },
        [&](__VN_Dialog *dialog) { vn_recordStore(dialog, fields); });
    if (!accepted)
        return;
    // Used for a new limit and a changed one alike, unlike in the position dialog, which
    // overwrites the present data itself.
    vn_rotlimApply(node, &entered);
    VN_sceneRefresh();
}
