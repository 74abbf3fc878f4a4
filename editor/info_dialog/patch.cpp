// The page of a bicubic patch: how finely it is drawn, its tensions, and which borders are capped

#include <string>

#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "dialogs/patch_information.h"
#include "editor/info_dialog/capping.h"
#include "editor/info_dialog/page.h"

using enum dialogs::patch_information::Item;

namespace
{
struct Settings { // each in u and v
    int lines[2], steps[2];
    float tension[2];

    // Compares every field exactly, the tensions too. This works only because read() returns the
    // stored tension, not the rounded text of the field, if it wasn't changed.
    bool operator==(const Settings &) const = default;
};
} // namespace

static void showSteps(__VN_Dialog *dialog, const VN_Patch &patch)
{
    // The item for v directly follows that for u, as with the other pairs of this page.
    VN_setTexed(dialog, STEPS, std::to_string(patch.uStep).c_str());
    VN_setTexed(dialog, STEPS + 1, std::to_string(patch.vStep).c_str());
}

static void showPatch(__VN_Dialog *dialog, const VN_Patch &patch)
{
    // Each array holds u at index 0 and v at index 1, matching the offsets added to the item
    // numbers in the loop.
    const VN_SplineType types[] = {patch.uType, patch.vType};
    const int points[] = {patch.uNbPoints, patch.vNbPoints}, closed[] = {patch.uClosed, patch.vClosed},
              lines[] = {patch.uCurve, patch.vCurve};
    const float tension[] = {patch.uTension, patch.vTension};
    for (int i = 0; i < 2; ++i) {
        VN_setItemTitle(dialog, TYPES + i, VN_splName[types[i]]);
        VN_setItemTitle(dialog, POINTS + i, std::to_string(points[i]).c_str());
        VN_setItemTitle(dialog, CLOSED + i, closed[i] ? "yes" : "no");
        VN_setTexed(dialog, LINE_STEPS + i, std::to_string(lines[i]).c_str());
        vn_showTension(dialog, TENSIONS + i, tension[i]);
    }
    showSteps(dialog, patch);
}

// Reads the fields. A tension that the user hasn't changed is exactly that of the patch.
static Settings read(__VN_Dialog *dialog, const VN_Patch &patch)
{
    Settings typed = {};
    const float tension[] = {patch.uTension, patch.vTension};
    for (int i = 0; i < 2; ++i) {
        typed.lines[i] = vn_typedCount(dialog, LINE_STEPS + i);
        typed.steps[i] = vn_typedCount(dialog, STEPS + i);
        // Needs the tension of the patch as it is now, since the field alone can't tell a rounded
        // value from a typed one.
        typed.tension[i] = vn_typedTension(dialog, TENSIONS + i, tension[i]);
    }
    return typed;
}

static void showTriangles(__VN_Dialog *dialog, const VN_Patch &patch, const __VN_GrafNode &node)
{
    if (node.selected == VN_SELECTED_HEAD) // the triangles of the whole branch are shown
        return;
    const Settings typed = read(dialog, patch);
    // The typed steps go into a copy, so that the model keeps its own until the page is accepted.
    // Lines and tensions aren't carried over for the count.
    VN_Patch sized = patch;
    sized.uStep = typed.steps[0];
    sized.vStep = typed.steps[1];
    VN_setItemTitle(dialog, TRIANGLES, std::to_string(VN_patchNbTriangles(&sized)).c_str());
}

// Called for each definition of the model with the same settings, so shapes that differed in
// steps, lines or tension are alike afterwards.
static void apply(VN_Patch *patch, const Settings &settings, const vn_CappingItems &capping)
{
    patch->uCurve = settings.lines[0];
    patch->vCurve = settings.lines[1];
    patch->uStep = settings.steps[0];
    patch->vStep = settings.steps[1];
    patch->uTension = settings.tension[0];
    patch->vTension = settings.tension[1];
    // Untouched caps are left alone, and so each definition keeps its own.
    if (!capping.changed())
        return;
    // The order must be that in which the caps were given to `capping` when the page was opened: u
    // start, u end, v start, v end.
    int16_t *const caps[] = {&patch->capUStart, &patch->capUEnd, &patch->capVStart, &patch->capVEnd};
    for (size_t i = 0; i < 4; ++i)
        *caps[i] = int16_t(capping.caps[i]);
    // Follows the loop above because the patch should already hold its new caps here.
    capping.eachSide([&](int side) { VN_patchForceCapping(patch, side, VN_CAP_AT_MEAN); });
}

void vn_dialogPatchInfo(__VN_GrafNode *node)
{
    static constexpr vn_InfoItems items = vn_infoItems<dialogs::patch_information::Item>();
    __VN_Model *model = vn_modelOf(node);
    const auto *patch = static_cast<const VN_Patch *>(model->definition);
    vn_InfoPage page(items, node, VN_patchNbTriangles(static_cast<VN_Patch *>(model->definition)));
    __VN_Dialog *dialog = page.dialog;
    if (!dialog)
        return;

    showPatch(dialog, *patch);
    // Takes the caps as they were on opening; changed() tells later whether they have to be
    // written back.
    vn_CappingItems capping(CAPPING, {patch->capUStart, patch->capUEnd, patch->capVStart, patch->capVEnd},
                            patch->uClosed, patch->vClosed);
    capping.show(dialog);
    while (const int item = page.next()) {
        patch = static_cast<const VN_Patch *>(model->definition); // the geometry may have been replaced
        // Must precede showTriangles(), which reads the steps from the fields. If the render setup
        // has changed them, the old text would give the wrong number and would be written back on
        // OK.
        if (item == RENDER_SETUP)
            showSteps(dialog, *patch);
        capping.click(dialog, item);
        // Counted after each click that reaches the page, whether or not the steps have changed.
        showTriangles(dialog, *patch, *node);
    }
    if (!page.accepted)
        return;

    // Fetched once more, as the frame may have handled clicks since the pointer was last set in
    // the loop.
    patch = static_cast<const VN_Patch *>(model->definition);
    // Taken from the patch as it is after the loop, not as it was on opening, so steps changed
    // meanwhile by the render setup and shown again don't count as typed.
    const Settings before = {
        {patch->uCurve, patch->vCurve}, {patch->uStep, patch->vStep}, {patch->uTension, patch->vTension}};
    const Settings typed = read(dialog, *patch);
    // With steps of 8 and 8 and a tension of 0.33333 shown as 0.3333, an untouched page gives
    // equal settings, and OK neither adds to the history nor updates the model.
    const bool changed = !(typed == before) || capping.changed();
    if (changed) {
        // Has to precede the loop, while the definitions still hold their old settings.
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        int iterator = 0;
        while (auto *shape = static_cast<VN_Patch *>(VN_modelNextDefGet(model, &iterator)))
            apply(shape, typed, capping);
        // Called once after all definitions are written, not for each of them.
        VN_modelUpdateAll(model, /*surfaces=*/1, /*definitions=*/1);
    }
    // Also reached when the settings are unchanged, but not after cancelling.
    vn_checkScene();
}
