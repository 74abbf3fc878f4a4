// Joins two surfaces into a new one, at borders that the user picks.

#include <algorithm>
#include <optional>
#include <utility>

#include "core/construction/patch_merge.h"
#include "core/deform/cluster.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/merge_patches.h"
#include "draw/geometry.h"
#include "editor/geometry/model_command.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"

namespace
{
// A picked border of a surface
struct Border {
    __VN_Model *model;
    // Stays at its default for patches, where nothing reads it: showBorder returns early for them,
    // and mergePatches uses `direction` and `line` instead.
    vn_NurbsBorder nurbs = VN_BORDER_U_START;

    // For patches: the picked line, and the numbers of points and the types along the line and across it
    int direction = 0, line = 0; // direction 0: a line along U
    // canJoin requires `points` to be equal on both sides, while `across` may differ: it just
    // limits how many rows can overlap. For a line along U, `points` is the patch's number of
    // points in U and `across` the number in V.
    int points = 0, across = 0;
    VN_SplineType type{}, typeAcross{};
};
} // namespace

static void complain(const char *why)
{
    VN_statusDisplayMessage(why, VN_SEVERITY_ERROR);
}

// Turns a hit on a grid line into one of the four borders. The hit gives the parameter of a line,
// and the half of the range in which it lies decides between start and end. The result is empty,
// after a message, if no grid line was hit or the surface is closed both ways.
static std::optional<Border> nurbsBorder(__VN_Model *model, int sample)
{
    auto *srf = static_cast<VN_NurbsSrf *>(model->definition);
    int kind = VN_LINE_NONE, curve;
    double parameter = 0;
    VN_nurbsSrfIndHit(srf, sample, /*alongLine=*/0, &kind, &curve, &parameter);
    bool inV = kind == VN_LINE_CONSTANT_V;
    if (!inV && kind != VN_LINE_CONSTANT_U) {
        complain("You did not pick a grid line.");
        return {};
    }
    // On a tube closed in U, a picked line of constant U can't lead to a border. The second query
    // then gets the parameter along that line, and the direction flips to V, so that `parameter`
    // and `inV` belong together again.
    if ((inV ? srf->vDir : srf->uDir).closed) { // a tube only has borders at its ends
        VN_nurbsSrfIndHit(srf, sample, /*alongLine=*/1, &kind, &curve, &parameter);
        inV = !inV;
    }
    const VN_NurbsDir &dir = inV ? srf->vDir : srf->uDir;
    // Still closed after the flip: the surface closes in both directions, like a torus, and has no
    // border at all.
    if (dir.closed) {
        complain("The surface should be open");
        return {};
    }
    // With a range from 0 to 4 the middle is 2: a pick at 3 gives the end, a pick at 1 the start.
    // Exactly 2 counts as the start.
    const bool isEnd = parameter > (dir.start + dir.end) / 2;
    return Border{.model = model,
                  .nurbs = inV     ? isEnd ? VN_BORDER_V_END : VN_BORDER_V_START
                           : isEnd ? VN_BORDER_U_END
                                   : VN_BORDER_U_START};
}

static std::optional<Border> patchBorder(__VN_Model *model, int sample)
{
    const auto *patch = static_cast<const VN_Patch *>(model->definition);
    const int ofULines = patch->uLinePoints * patch->nbULines, direction = sample >= ofULines;
    // The test looks at the other direction on purpose: a line along U can be a border if the
    // patch is open in V, and the other way round.
    if (direction ? patch->uClosed : patch->vClosed) {
        complain("The surface should be open");
        return {};
    }
    if (!direction)
        return Border{.model = model,
                      .line = sample / patch->uLinePoints,
                      .points = patch->uNbPoints,
                      .across = patch->vNbPoints,
                      .type = patch->uType,
                      .typeAcross = patch->vType};
    return Border{.model = model,
                  .direction = 1,
                  .line = patch->nbULines + (sample - ofULines) / patch->vLinePoints,
                  .points = patch->vNbPoints,
                  .across = patch->uNbPoints,
                  .type = patch->vType,
                  .typeAcross = patch->uType};
}

// Returns nothing both for a miss and for a refused surface. pickTwo treats them alike and waits
// for the next pick, so a wrong click loses neither the command nor the first border.
static std::optional<Border> pickBorder(const VN_Event *event, const std::optional<Border> &first)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    // If both surfaces have an edge there, the first one must not be picked again.
    __VN_GrafNode *node = vn_pickForSelected(
        view, [&](const __VN_GrafNode *each) { return !first || vn_modelOf(each) != first->model; });
    __VN_Model *model = vn_modelOf(node);
    int sample = 0;
    // Nothing was under the mouse, so there is no message.
    if (!model)
        return {};
    const bool isNurbs = model->type == VN_MODELTYPE_NURBS_SURFACE;
    // The order of the tests matters: the grid is searched for a sample only once the model is
    // known to be a surface of the right type and not the first one again. This also lets the two
    // functions below cast the definition without a check of their own.
    if (!isNurbs && model->type != VN_MODELTYPE_PATCH)
        complain("Model type must be a surface");
    else if (first && first->model->type != model->type)
        complain("This surface has a different type");
    else if (first && first->model == model)
        complain("You can't merge the same surface");
    else if (VN_graflistHitSelectionOnGrafNode(view, &sample, node))
        return isNurbs ? nurbsBorder(model, sample) : patchBorder(model, sample);
    return {};
}

// Used for patches, after pickBorder has made sure that both are patches. Borders of 6 points fit
// together even if one patch is 4 points deep and the other 9.
static bool canJoin(const Border &a, const Border &b)
{
    if (a.type != b.type || a.typeAcross != b.typeAcross)
        complain("This surface has a different type");
    else if (a.points != b.points)
        complain("This surface has a different number of points");
    else
        return true;
    return false;
}

// ---- Patches ----

namespace
{
struct Overlap {
    int32_t isOn = 0, rows = 0; // 0: the borders become one
    float weight = 0.5f;
};
} // namespace

// Holds the answers between calls. The dialog's fields point straight into it, so it must outlive
// the dialog.
static Overlap remembered;

// Returns false if cancelled.
static bool askForOverlap(int most, Overlap *overlap)
{
    using enum dialogs::merge_patches::Item;
    // Two buttons share one number: JOIN stands for the value 0 and OVERLAP for 1.
    const vn_RecordField fields[] = {{JOIN, &remembered.isOn, VN_CHOICE, 0},
                                     {OVERLAP, &remembered.isOn, VN_CHOICE, 1},
                                     {ROWS, &remembered.rows},
                                     {WEIGHT, &remembered.weight}};
    // Rows can be set once overlap is on. The weight needs at least one row as well, since
    // mergePatches passes a weight of 0 when there are no rows.
    const auto grey = [=](__VN_Dialog *dialog) {
        const bool on = vn_itemIsOn(dialog, OVERLAP);
        for (int item = ROWS; item < WEIGHT + 4; ++item) // with the label of the weight
            VN_setStateGhost(dialog, item, !on || (item >= WEIGHT && VN_getTexedLong(dialog, ROWS) < 1));
    };
    const bool accepted = vn_runDialog(
        DIALOG,
        [&](__VN_Dialog *dialog) {
            // The last merge may have had deeper patches: 6 remembered rows become 4 if `most` is
            // 4 now. This comes before the values are shown, so that they fit the slider's range.
            remembered.rows = std::min(remembered.rows, most);
            VN_setSliderMinMaxf(dialog, ROWS, 0, float(most));
            vn_recordShow(dialog, fields);
            grey(dialog);
        },
        [&](__VN_Dialog *dialog, int item) {
            // The click is handled first, because grey() reads the state that it leaves in the
            // dialog.
            vn_recordClick(dialog, fields, item);
            grey(dialog);
        },
        [&](__VN_Dialog *dialog) { vn_recordStore(dialog, fields); });
    *overlap = {remembered.isOn, std::clamp(remembered.rows, 0, most),
                std::clamp(remembered.weight, 0.f, 1.f)};
    // `overlap` is filled even after a cancel, but mergePatches then returns without reading it.
    return accepted;
}

static void mergePatches(const Border &a, const Border &b)
{
    Overlap overlap;
    // canJoin has found the types across equal, so looking at the first patch is enough. For other
    // types no dialog appears, and the merge gets no join flag, no rows and no weight.
    const bool hasChoice = a.typeAcross == VN_SPLINETYPE_BSPLINE || a.typeAcross == VN_SPLINETYPE_CARDINAL;
    if (hasChoice && !askForOverlap(std::min(a.across, b.across), &overlap))
        return;
    vn_statusWork("Merging the surfaces, please wait...");

    // The new patch gets copies of the clusters of both patches. The merge renumbers their points.
    __VN_Model *models[] = {a.model, b.model};
    kluster *own[2], *copies[2];
    for (int i = 0; i < 2; ++i) {
        // Each patch carries its copied clusters during the merge, while its own list waits in
        // `own`, out of reach of the renumbering.
        copies[i] =
            VN_modelklusterListDuplicate(models[i], /*applyMatrix=*/1, /*makesElement=*/1, /*withAnim=*/1);
        own[i] = std::exchange(models[i]->klusters, copies[i]);
    }
    // Overlap with 3 rows and weight 0.5 is passed as false, 3, 0.5. Joined borders are passed as
    // true, 0, 0.
    VN_Patch *merged =
        VN_mergeTwoPatchs(models, a.direction, a.line, b.direction, b.line, hasChoice && !overlap.isOn,
                          overlap.isOn ? overlap.rows : 0, overlap.isOn && overlap.rows ? overlap.weight : 0);
    // The lists are read back from the models, as the merge may have changed where they start.
    // After a failure the copies are disposed of while they are still attached. Restoring `own`
    // must come last, or the surfaces would lose their own clusters.
    for (int i = 0; i < 2; ++i) {
        copies[i] = models[i]->klusters;
        if (!merged)
            VN_klusterDisposeAll(models[i]);
        models[i]->klusters = own[i];
    }
    if (!merged)
        return;
    __VN_Model *model = VN_modelGetNode(merged, VN_MODELTYPE_PATCH, "pmerge");
    vn_addNewModel(model);
    vn_copyLooks(vn_looksOf(a.model), model, VN_LOOKS_BY_CORNERS);
    // The new model takes over both lists of copies as one. The looks above come from the first
    // surface alone.
    VN_klusterListAssignToModel(model, VN_klusterListMerge(copies[0], copies[1]));
    VN_clusterModelUpdate(model);
}

// ---- The command ----

static void prompt(const char *text)
{
    // The first two buttons get the same text, since pickBorder doesn't look at which button was
    // pressed.
    VN_statusDisplayMouse(text, text, "Cancel");
}

// Highlights the border on a NURBS surface, since the user can't see which end is nearer to the picked place.
static void showBorder(const Border &border, bool isShown)
{
    if (border.model->type != VN_MODELTYPE_NURBS_SURFACE)
        return;
    auto *srf = static_cast<VN_NurbsSrf *>(border.model->definition);
    const bool inV = border.nurbs == VN_BORDER_V_START || border.nurbs == VN_BORDER_V_END,
               isEnd = border.nurbs == VN_BORDER_U_END || border.nurbs == VN_BORDER_V_END;
    const VN_NurbsDir &dir = inV ? srf->vDir : srf->uDir;
    srf->highlighted = isShown;
    srf->pickDirection = inV;
    // Both get the same value; pickDirection tells in which direction it was taken.
    srf->pickU = srf->pickV = isEnd ? dir.end : dir.start;
    vn_refreshChanged();
    // Drawn at once, or the second border would not be visible during the pause in pickTwo.
    vn_refreshNow();
}

static void pickTwo()
{
    std::optional<Border> first;
    prompt("Pick edge 1st surface");
    while (const VN_Event *event = vn_nextPick()) {
        const std::optional<Border> border = pickBorder(event, first);
        if (!border)
            continue;
        if (!first) {
            first = border;
            showBorder(*border, /*isShown=*/true);
            // showBorder does nothing for patches, so the whole model is highlighted instead.
            if (border->model->type != VN_MODELTYPE_NURBS_SURFACE)
                VN_graflistHiliteData(vn_currentGrafList(), border->model);
            prompt("Pick edge 2nd surface");
        } else if (border->model->type == VN_MODELTYPE_NURBS_SURFACE) {
            // pickBorder lets through a second surface of the first one's type only, so both are
            // NURBS here. Both highlights are cleared before the dialog opens.
            showBorder(*border, /*isShown=*/true);
            VN_pause(/*seconds=*/1);
            showBorder(*border, /*isShown=*/false);
            showBorder(*first, /*isShown=*/false);
            return vn_dialogBlendNurbsSrf(first->model, first->nurbs, border->model, border->nurbs);
        } else if (canJoin(*first, *border)) {
            // If canJoin refuses, the first border stays and the loop waits for another second
            // surface.
            return mergePatches(*first, *border);
        }
    }
    // Reached when the user cancels: a first NURBS border would otherwise stay highlighted.
    if (first)
        showBorder(*first, /*isShown=*/false);
}

void vn_patchMerge(VN_Event *)
{
    if (vn_currentGrafList()->multiSelect) {
        VN_systemNotice("To merge surfaces,", "you must be in single selection mode.", "");
        return;
    }
    // Must be paired with the enabling below. Cancelling returns from pickTwo like a finished
    // merge does, so both ways get there.
    VN_SupraKeyDisable();
    VN_statusDisplayMessage("Merge surfaces", VN_SEVERITY_MODE);
    pickTwo();
    VN_SupraKeyEnable();
    vn_checkScene();
    vn_refreshContents();
}
