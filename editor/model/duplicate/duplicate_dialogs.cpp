// The dialogs of the duplicating commands

#include <math.h>
#include <stddef.h>
#include <string.h>

#include <algorithm>
#include <vector>

#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/model_types.h"
#include "core/system/alloc.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/duplicate_from_animation.h"
#include "dialogs/duplication_options.h"
#include "dialogs/repetitive_transformation.h"
#include "editor/anim/plot_commands.h"
#include "editor/model/duplicate.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/number_fields.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"

// ---- Steps from one copy to the next

int VN_dialogRepetitiveTransformation(const char *title, __VN_RepetitionData **data, int showCount)
{
    // Rotations are kept in radians but typed in degrees: 90 in the dialog becomes about 1.5708 in
    // the record.
    constexpr float radian = 0.0174532925f;
    using enum dialogs::repetitive_transformation::Item;
    // The record is handed over before the dialog runs, so the caller owns it even if the dialog
    // is cancelled; it then holds one copy without any change of size, angle or place.
    auto *steps = *data = static_cast<__VN_RepetitionData *>(VN_calloc(1, sizeof(__VN_RepetitionData)));
    *steps = {1, {1, 1, 1}, {}, {}};
    // The fields for x, y and z are found by adding 1 and 2 to the first item, so the three items
    // have to be numbered in a row in the dialog.
    const vn_NumberField numbers[] = {{SCALING, &steps->scaling.x, "%g"},
                                      {SCALING + 1, &steps->scaling.y, "%g"},
                                      {SCALING + 2, &steps->scaling.z, "%g"},
                                      {ROTATION, &steps->rotation.x, "%g", radian},
                                      {ROTATION + 1, &steps->rotation.y, "%g", radian},
                                      {ROTATION + 2, &steps->rotation.z, "%g", radian},
                                      {TRANSLATION, &steps->translation.x, "%g"},
                                      {TRANSLATION + 1, &steps->translation.y, "%g"},
                                      {TRANSLATION + 2, &steps->translation.z, "%g"}};
    return vn_runDialog(
        DIALOG,
        [=, &numbers](__VN_Dialog *dialog) {
            VN_setTitle(dialog, title);
            for (const int item : {COUNT_LABEL, COUNT})
                VN_scrollSetVisible(dialog, item, showCount);
            // Set even when the field is hidden, because the count is read back from it in any
            // case. A caller that doesn't show the count thus gets 1.
            VN_setTexed(dialog, COUNT, "1");
            vn_numberFieldsShow(dialog, numbers);
        },
        [](__VN_Dialog *, int) {},
        [=, &numbers](__VN_Dialog *dialog) {
            steps->count = VN_getTexedLong(dialog, COUNT);
            vn_numberFieldsStore(dialog, numbers);
        });
}

// ---- A range of frames

namespace
{
// The values being edited. They are separate from the caller's variables, which change only after
// the range was accepted.
struct Range {
    float start, end, step;
    int32_t copies, byStep;
};
} // namespace

// Returns false so that isPossible can show its message and refuse in one statement.
static bool refuse(const char *line1, const char *line2, const char *line3 = "")
{
    VN_dialogRequest(line1, line2, line3, "Ok");
    return false;
}

static bool isPossible(const Range &range)
{
    const auto isWhole = [](float value) { return value == floorf(value); };
    // Written as a negation so that a step that is not a number is refused, too. The step and the
    // number of copies are both checked, whichever of them the user has chosen to go by.
    if (!(range.step > 0))
        return refuse("The frame step must", "be greater than 0.");
    // A step of 2.5 fails here, since its floor is 2. Start and end are tested as well, because a
    // whole step from a fractional start would still miss the whole frames.
    if (VN_glbAnim.wholeFramesOnly && !(isWhole(range.step) && isWhole(range.start) && isWhole(range.end)))
        return refuse("You are in image-image", "timing method.", "Use integer.");
    if (range.copies < 1)
        return refuse("The number of copy must", "be greater than 0.");
    if (range.start < float(VN_frameStart))
        return refuse("Frame start must be greater or ", "equal than the real first frame.");
    if (range.end > float(VN_frameEnd))
        return refuse("Frame end must be smaller or ", "equal than the real last frame.");
    // Equal start and end pass. Together with the two tests above, an accepted range lies within
    // the scene and isn't reversed.
    if (range.end < range.start)
        return refuse("Frame start must be smaller or equal", "than frame end without being",
                      "greater than the real last frame.");
    return true;
}

// Returns 1 if the user accepts a possible range. On cancel, or if the dialog can't be opened, it
// returns 0 and leaves the caller's values alone.
int VN_dialogCopiesVsSteps(const char *title, float *start, float *end, float *step, int *copies, int *byStep)
{
    static bool isFirst = true; // the first time, the range of the whole scene is proposed
    using enum dialogs::duplicate_from_animation::Item;
    // std::clamp needs a lower limit that isn't above the upper one, hence the maximum. In a scene
    // from 1 to 100, a remembered end of 250 is proposed as 100.
    const float sceneStart = float(VN_frameStart), sceneEnd = float(std::max(VN_frameStart, VN_frameEnd));
    Range range = {isFirst ? sceneStart : std::clamp(*start, sceneStart, sceneEnd),
                   isFirst ? sceneEnd : std::clamp(*end, sceneStart, sceneEnd), *step, *copies, *byStep};
    // BY_STEP and BY_NUMBER are two buttons for one value: the first stands for 1, the second for
    // 0.
    const vn_RecordField fields[] = {{START, &range.start},
                                     {END, &range.end},
                                     {STEP, &range.step},
                                     {COPIES, &range.copies},
                                     {BY_STEP, &range.byStep, VN_CHOICE, 1},
                                     {BY_NUMBER, &range.byStep, VN_CHOICE, 0}};
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;
    // Cleared once the dialog is open, so a failed opening doesn't count as the first time, but a
    // cancelled dialog does.
    isFirst = false;
    VN_setTitle(dialog, title);
    vn_recordShow(dialog, fields);
    VN_dialogDraw(dialog);

    int item = 0;
    bool isAccepted = false;
    // Cancel ends the loop through its condition. OK ends it only with a possible range; otherwise
    // the dialog stays open with what was typed, and is drawn again after the message.
    while (!isAccepted && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        if (item != OK) {
            vn_recordClick(dialog, fields, item);
            continue;
        }
        // The fields have to be stored before the check, which reads the range and not the dialog.
        vn_recordStore(dialog, fields);
        isAccepted = isPossible(range);
        if (!isAccepted)
            VN_dialogDraw(dialog);
    }
    VN_dialogClose(dialog);
    if (!isAccepted)
        return 0;
    *start = range.start;
    *end = range.end;
    *step = range.step;
    *copies = range.copies;
    *byStep = range.byStep;
    return 1;
}

void vn_duplicateFromAnimation(int instance)
{
    VN_DuplicSettings &options = VN_glbDuplic;
    // Both conditions are tested before the dialog opens, so that nobody fills it in for nothing.
    if (VN_glbManip.target != VN_MANIP_OBJ)
        return displayStatusWarning("You must be in Mode Object");
    if (vn_selectedModels(VN_WALK_ALL).empty())
        return displayStatusWarning("An object must be selected.");
    // The dialog writes straight into the settings, which is how the range is remembered for the
    // next call.
    if (!VN_dialogCopiesVsSteps("Duplicate From Animation", &options.startFrame, &options.endFrame,
                                &options.frameStep, &options.nbCopies, &options.byStep))
        return;

    // Taken after the dialog, so that the accepted range outlives this function while the flags
    // cleared below return to their former values.
    const TemporaryValue former(options); // these copies aren't animated
    for (int32_t *animation :
         {&options.materialAnim, &options.txt2dLclAnim, &options.txt3dLclAnim, &options.txt2dGlbAnim,
          &options.txt3dGlbAnim, &options.latticeAnim, &options.klusterAnim, &options.transfoAnim,
          &options.shapeAnim, &options.deformAnim})
        *animation = 0;
    const float range = options.endFrame - options.startFrame;
    // The first and the last copy stand at the ends of the range, so n copies have n - 1 gaps: 4
    // copies from frame 1 to 100 are 99 / 3 = 33 frames apart, at 1, 34, 67 and 100. A single copy
    // gets a step of 0, which avoids a division by zero.
    VN_duplicateFromAnim(options.byStep         ? options.frameStep
                         : options.nbCopies > 1 ? range / float(options.nbCopies - 1)
                                                : 0,
                         instance);
    // Several copies spread over an empty range share one frame. The small limit allows for
    // rounding in the subtraction.
    if (!options.byStep && options.nbCopies > 1 && range <= 0.0001f)
        displayStatusWarning("All your copies are at the same place.");
}

// ---- Duplication options

namespace
{
// Three radio buttons that set two flags
struct Sharing {
    // The first of three buttons with successive numbers; the button at item + i stands for choice
    // i.
    int item;
    int32_t *copy, *share;
    // Stands in for the two flags while the dialog is open. It is derived from them when the
    // dialog is filled and split into them again on acceptance.
    int32_t choice;
    enum : int { COPY, SHARE, NEITHER }; // the choices, in the order of the buttons
};
} // namespace

// Reads the buttons in the dialog and not the settings, which are out of date while the user
// clicks. It therefore has to run again after each change of a button.
static void greyOptions(__VN_Dialog *dialog)
{
    using enum dialogs::duplication_options::Item;
    const auto grey = [=](int item, bool greyed) { VN_setStateGhost(dialog, item, greyed); };
    const auto isOn = [=](int item) { return vn_itemIsOn(dialog, item); };
    const bool materials = isOn(COPY_MATERIALS), animation = isOn(MATERIALS_ANIMATION);
    for (const int item : {MATERIALS_ANIMATION, LOCAL_2D_LABEL, COPY_LOCAL_2D, SHARE_LOCAL_2D, LOCAL_3D_LABEL,
                           COPY_LOCAL_3D, SHARE_LOCAL_3D, NO_LOCAL_3D})
        grey(item, !materials);
    // Animation of local textures depends on three things at once: the materials are copied, their
    // animation is copied, and the textures themselves are copied rather than shared.
    grey(LOCAL_2D_ANIMATION, !materials || !animation || !isOn(COPY_LOCAL_2D));
    grey(LOCAL_3D_ANIMATION, !materials || !animation || !isOn(COPY_LOCAL_3D));
    // Each first item is of use only while the second is on. The last two pairs concern the
    // connection: a null for the remaining copies makes sense only when copies go to the parents
    // of their sources.
    constexpr int withCopy[][2] = {
        {GLOBAL_2D_ANIMATION, COPY_GLOBAL_2D}, {GLOBAL_3D_ANIMATION, COPY_GLOBAL_3D},
        {LATTICES_ANIMATION, COPY_LATTICES},   {CLUSTERS_ANIMATION, COPY_CLUSTERS},
        {OTHERWISE, TO_SOURCES_PARENT},        {CREATE_NULL, TO_SOURCES_PARENT}};
    for (const auto &[item, copy] : withCopy)
        grey(item, !isOn(copy));
}

void vn_dialogDuplicationOptions()
{
    using enum dialogs::duplication_options::Item;
    VN_DuplicSettings &options = VN_glbDuplic;
    Sharing sharings[] = {{COPY_MATERIALS, &options.materialDup, &options.materialShr, 0},
                          {COPY_LOCAL_3D, &options.txt3dLclDup, &options.txt3dLclShr, 0},
                          {COPY_GLOBAL_3D, &options.txt3dGlbDup, &options.txt3dGlbShr, 0}};
    // The fields hold pointers into the settings and, further down, to the choices in `sharings`,
    // so both have to stay in place until the dialog is closed.
    std::vector<vn_RecordField> fields = {{MATERIALS_ANIMATION, &options.materialAnim},
                                          {LOCAL_2D_ANIMATION, &options.txt2dLclAnim},
                                          {LOCAL_3D_ANIMATION, &options.txt3dLclAnim},
                                          {GLOBAL_2D_ANIMATION, &options.txt2dGlbAnim},
                                          {GLOBAL_3D_ANIMATION, &options.txt3dGlbAnim},
                                          {LATTICES_ANIMATION, &options.latticeAnim},
                                          {TRANSFORMATION_ANIMATION, &options.transfoAnim},
                                          {SHAPES_ANIMATION, &options.shapeAnim},
                                          {CLUSTERS_ANIMATION, &options.klusterAnim},
                                          {DEFORMATIONS_ANIMATION, &options.deformAnim},
                                          {CREATE_NULL, &options.createNull},
                                          {MERGE_VERTICES, &options.keepsJoined}};
    const auto choice = [&](int item, int32_t *value, int is) {
        fields.push_back({item, value, VN_CHOICE, is});
    };
    // These are pairs of buttons: the item itself means 1 and the next one means 0.
    for (const auto &[item, value] : {std::pair(int(COPY_LOCAL_2D), &options.txt2dLclDup),
                                      std::pair(int(COPY_GLOBAL_2D), &options.txt2dGlbDup),
                                      std::pair(int(COPY_LATTICES), &options.latticeDup),
                                      std::pair(int(COPY_USER_DATA), &options.userDataDup),
                                      std::pair(int(COPY_CLUSTERS), &options.klusterDup),
                                      std::pair(int(DEFORMED), &options.copyDeformed)}) {
        choice(item, value, 1);
        choice(item + 1, value, 0);
    }
    // The button's offset is the value stored, so the order of the buttons has to match the values
    // of connectionTo and of Sharing. With i = 1, for example, the middle button of each group is
    // tied to the value 1.
    for (int i = 0; i < 3; ++i) {
        choice(CONNECTIONS + i, &options.connectionTo, i);
        for (Sharing &sharing : sharings)
            choice(sharing.item + i, &sharing.choice, i);
    }

    const auto show = [&](__VN_Dialog *dialog) {
        // If both flags are set, copying wins and the dialog shows that button.
        for (Sharing &sharing : sharings)
            sharing.choice = *sharing.copy    ? Sharing::COPY
                             : *sharing.share ? Sharing::SHARE
                                              : Sharing::NEITHER;
        vn_recordShow(dialog, fields);
        greyOptions(dialog);
    };
    // Clear and Defaults change the settings while the dialog is still open, so a cancel has to
    // put everything back from this copy.
    const VN_DuplicSettings former = options;
    const bool accepted = vn_runDialog(
        DIALOG, show,
        [&](__VN_Dialog *dialog, int item) {
            if (item == CLEAR || item == DEFAULTS) {
                vn_recordStore(dialog, fields); // keeps the other options as they are in the dialog
                // Relies on the order of the fields in VN_DuplicSettings: what stands before
                // connectionTo becomes 0, while connectionTo and the fields behind it are kept.
                if (item == CLEAR)
                    // The flags for copies come first
                    memset(&options, 0, offsetof(VN_DuplicSettings, connectionTo));
                else
                    VN_duplicationInfoInit(/*full=*/0);
                // Derives the choices from the changed flags again; otherwise the buttons would
                // still show the old state.
                show(dialog);
            } else if (vn_recordClick(dialog, fields, item)) {
                greyOptions(dialog);
            }
        },
        [&](__VN_Dialog *dialog) {
            // Brings the choices up to date, which the loop then turns into flags. At most one
            // flag of a pair is set, and neither for the third button.
            vn_recordStore(dialog, fields);
            for (const Sharing &sharing : sharings) {
                *sharing.copy = sharing.choice == Sharing::COPY;
                *sharing.share = sharing.choice == Sharing::SHARE;
            }
        });
    if (!accepted)
        options = former;
}
