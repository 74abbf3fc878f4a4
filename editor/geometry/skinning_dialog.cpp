/*
 * Asks in a modal dialog how a skin is to be laid, and turns the answers into newly allocated
 * skinning data. The file keeps the choices in one static variable: a click changes them, and then
 * the items are set again from them. The numbers are read from their fields only on OK, before the
 * dialog is closed. Cancelling or a failed allocation brings back the former choices, so the next
 * opening starts from the last confirmed ones.
 */
#include <algorithm>

#include "core/construction/skinning.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "dialogs/skinning.h"
#include "editor/geometry/skinning_dialog.h"
#include "editor/ui/dialog.h"

using enum dialogs::skinning::Item;

namespace
{
// The choices with which the dialog opens the next time
struct Choices {
    int surface = 1; // 0: polygons
    // These are indexes of buttons within their groups; chosenData() maps two of them to library
    // constants through its tables.
    int splineType = 2, nurbsType = 2, parametrisation = 0;
    int cap = 0, close = 0;
};

// A group of radio buttons for one choice. They are used for NURBS sections or for splines, as `nurbs` says.
struct Group {
    int first, count;
    int Choices::*choice;
    bool nurbs;
};
} // namespace

static Choices choices;

static constexpr Group groups[] = {{SPLINE_TYPES, 3, &Choices::splineType, false},
                                   {NURBS_TYPES, 3, &Choices::nurbsType, true},
                                   {PARAMETRISATIONS, 4, &Choices::parametrisation, true}};

static void show(__VN_Dialog *dialog, bool isNurbs)
{
    // Only the surface kind that matches the sections can be chosen; the button of the other kind
    // is cleared and greyed.
    const int surface = isNurbs ? NURBS : PATCH, other = isNurbs ? PATCH : NURBS;
    VN_setStateItem(dialog, MESH, !choices.surface);
    VN_setStateItem(dialog, surface, choices.surface);
    VN_setStateItem(dialog, other, 0);
    VN_setStateGhost(dialog, surface, 0);
    VN_setStateGhost(dialog, other, 1);

    for (const Group &group : groups)
        for (int i = 0; i < group.count; ++i) {
            const bool isUsable = group.nurbs == isNurbs;
            // A button is lit only if its group fits the sections and a surface is wanted. With
            // polygons chosen, the groups show nothing but stay clickable, and the index is
            // remembered.
            VN_setStateItem(dialog, group.first + i,
                            isUsable && choices.surface && choices.*group.choice == i);
            VN_setStateGhost(dialog, group.first + i, !isUsable);
        }

    VN_setStateItem(dialog, CLOSE, choices.close);
    VN_setStateItem(dialog, CAP, !choices.surface && choices.cap);
    VN_setStateGhost(dialog, CAP, choices.surface);
    for (int item : {STEPS_LABEL, STEPS})
        VN_setStateGhost(dialog, item, !choices.surface);
}

static void click(int item, bool isNurbs)
{
    if (item == MESH)
        choices.surface = 0;
    if (item == (isNurbs ? NURBS : PATCH))
        choices.surface = 1;
    if (item == CAP && !choices.surface)
        choices.cap = !choices.cap;
    if (item == CLOSE)
        choices.close = !choices.close;
    // Clicking a type also switches from polygons to a surface. For example, the third button of a
    // group has item first + 2 and stores 2.
    for (const Group &group : groups)
        if (group.nurbs == isNurbs && item >= group.first && item < group.first + group.count) {
            choices.surface = 1;
            choices.*group.choice = item - group.first;
        }
}

static __VN_SkinningData *chosenData(__VN_Dialog *dialog, bool isNurbs)
{
    static constexpr int splineTypes[] = {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_CARDINAL,
                                          VN_SPLINETYPE_BSPLINE};
    static constexpr int16_t parametrisations[] = {VN_KNOTS_NON_UNIFORM, VN_KNOTS_UNIFORM,
                                                   VN_KNOTS_CHORD_LENGTH, VN_KNOTS_CENTRIPETAL};
    __VN_SkinningData *data = VN_skinningDataAllocate();
    if (!data)
        return nullptr;

    data->CLOSE = int16_t(choices.close);
    data->IS_PATCH = int16_t(choices.surface);
    data->NRB_TYPE = int16_t(choices.nurbsType);
    if (isNurbs)
        data->NRB_UNIFORMITY = parametrisations[choices.parametrisation];
    else
        data->SPL_TYPE = splineTypes[choices.splineType];

    if (choices.surface) {
        // An empty, zero or negative entry must not reach the construction, so the least number is
        // 1.
        data->STEP = std::max(VN_getTexedLong(dialog, STEPS), 1);
    } else {
        data->SUBDIVISION = std::max(VN_getTexedLong(dialog, SUBDIVISION), 1);
        data->CAP = int16_t(choices.cap);
    }
    return data;
}

int vn_dialogSkinning(__VN_SkinningData **out, int nurbs)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;

    // Clicks write straight into the static choices, so a copy is needed to take them back.
    const Choices former = choices;
    show(dialog, nurbs);
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
        if (item > 0) {
            click(item, nurbs);
            show(dialog, nurbs);
        }

    __VN_SkinningData *data = item == OK ? chosenData(dialog, nurbs) : nullptr;
    VN_dialogClose(dialog);
    if (!data) {
        // This also covers OK when no data could be allocated; *out is then left untouched.
        choices = former;
        return 0;
    }
    *out = data;
    return 1;
}
