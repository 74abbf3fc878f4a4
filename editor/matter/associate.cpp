/*
 * Lets the user pick a material, 2D texture or 3D texture and applies it to the selection, as the
 * operation says. Each command picks first and stops if nothing was picked, then goes through the
 * selection, tells what couldn't be done and finally checks the scene. Materials go to the models
 * from vn_selectedForLooks, whereas textures go through vn_forSelected, whose callback works on
 * the model if it gets one and on the material otherwise. A material whose texture needs
 * coordinates leads to a dialog for the projection.
 */
#include "core/dialog/dialog.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "dialogs/uv_projection.h"
#include "editor/matter/associate.h"
#include "editor/matter/pick_command.h"
#include "editor/ui/dialog.h"

// The user chooses a projection from which texture coordinates are made. Returns its method; 0: none.
static int askProjection()
{
    using enum dialogs::uv_projection::Item;
    // The order must follow the item numbers from XY to SPHERICAL without gaps, because the chosen
    // item minus XY is the index into this table.
    static constexpr struct {
        int item, method;
    } choices[] = {{XY, VN_T2D_XY},
                   {XZ, VN_T2D_XZ},
                   {YZ, VN_T2D_YZ},
                   {CYLINDRICAL, VN_T2D_CYLINDRICAL},
                   {SPHERICAL, VN_T2D_SPHERICAL}};

    // The standalone renderer has nobody to ask, so it gets 0, just as when the dialog can't be
    // opened or is cancelled.
    __VN_Dialog *dialog = VN_standaloneRenderer ? nullptr : VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;

    // The loop starts as if XY had been clicked, so its first pass switches XY on and the others
    // off before it waits for the user.
    int chosen = XY, event = chosen;
    VN_dialogDraw(dialog);
    do {
        if (event >= XY && event <= SPHERICAL) {
            chosen = event;
            for (const auto &choice : choices)
                VN_setStateItem(dialog, choice.item, choice.item == chosen);
        }
        event = VN_dialogGetEvent(dialog);
    } while (event != CANCEL && event != OK);
    VN_dialogClose(dialog);

    // For example, YZ is two after XY, so index 2 gives VN_T2D_YZ. Cancelling ignores the choice.
    return event == OK ? choices[chosen - XY].method : 0;
}

// Returns false if the model keeps its materials.
static bool add(__VN_Model *model, __VN_Material *material)
{
    // If the model refuses the material, no projection is asked for, and the caller explains why.
    if (!VN_materialAssociate(model, material, /*force=*/0, /*askProjection=*/1))
        return false;
    // This runs for each model, so three selected models can bring up the dialog three times. The
    // result is passed on even if it is 0.
    if (vn_hasUvTexture(model, material))
        vn_projectUvTexture(model, material, askProjection());
    return true;
}

static void tellMissing(const char *name)
{
    // The name can be null, and %s needs a string.
    vn_printMessage(VN_SEVERITY_WARNING, "The selection doesn't have \"%s\".", name ? name : "");
}

// The work is done inside the conditions: the operation is tested first, so at most one of the
// three calls runs, and a branch is entered only if that call fails. A success passes through
// silently. Keep the operation on the left of each &&, or the wrong call would run too.
static void applyToModel(__VN_Model *model, __VN_Material *material, int operation)
{
    if (operation == VN_PICK_ADD && !add(model, material)) {
        VN_displayStatusMessage(model->type == VN_MODELTYPE_MESH
                                    ? "Select polygons, or first disassociate its material."
                                    : "Take its material off first, by \"Disassociate\".");
    } else if (operation == VN_PICK_REMOVE &&
               !VN_materialDisassociate(model, material, /*relax=*/1, /*askReset=*/1)) {
        vn_printMessage(VN_SEVERITY_MESSAGE, "Cannot disass. global mat %s for model %s", material->name,
                        model->name ? model->name : "");
    } else if (operation == VN_PICK_CURRENT && !VN_materialSetCurrent(model, material)) {
        tellMissing(material->name);
    }
}

void vn_materialDialAssociate(VN_Event *event, int operation)
{
    __VN_GrafNode *picked = vn_pickNode(event, VN_GRAF_MATERIAL, "You must pick a material..");
    if (!picked)
        return;

    // The selection is read after the pick. If it holds no suitable model, the command ends before
    // the flash, so a flash means that there is something to work on.
    const std::vector<__VN_Model *> models = vn_selectedForLooks();
    if (models.empty())
        return;

    vn_flashNodes({picked});
    for (__VN_Model *model : models)
        applyToModel(model, vn_materialOf(picked), operation);
    // Done once after all models rather than for each, as both calls deal with more than one
    // model.
    vn_checkScene();
    VN_cleanUpTriangle(/*onlySelected=*/1);
}

// Removes a picked texture from the selection, or makes it current. Only the editors and the copy commands add
// textures.

int vn_texture2DDialAssociate(VN_Event *event, int operation)
{
    __VN_GrafNode *picked = vn_pickNode(event, VN_GRAF_TEXTURE2D, "You must pick a 2D texture..");
    if (!picked)
        return 1;

    __VN_LclMap *texture = vn_texture2DOf(picked);
    // Collects the nodes that really changed. They flash together after the loop, along with the
    // picked texture, and nothing flashes if there was no change.
    std::vector<__VN_GrafNode *> changed;
    vn_forSelected([&](__VN_GrafNode *node, __VN_Model *model, __VN_Material *material) {
        // Stays 0 for an operation that is neither removal nor current, so such a call changes
        // nothing and tells nothing.
        int isChanged = 0;
        if (operation == VN_PICK_REMOVE)
            isChanged = model ? VN_texture2Dgdisassociate(model, texture, VN_REPORT_MISSING)
                              : VN_texture2Dldisassociate(material, texture, VN_REPORT_MISSING);
        else if (operation == VN_PICK_CURRENT)
            isChanged =
                model ? vn_texture2DgSetCurrent(model, texture) : vn_texture2DlSetCurrent(material, texture);
        // Only a failed "current" is told here. The removals get VN_REPORT_MISSING, so a second
        // message would repeat theirs.
        if (isChanged)
            changed.push_back(node);
        else if (operation == VN_PICK_CURRENT)
            tellMissing(texture->name);
    });
    if (!changed.empty()) {
        changed.push_back(picked);
        vn_flashNodes(changed);
    }
    vn_checkScene();
    return 0;
}

int vn_texture3DDialAssociate(VN_Event *event, int operation)
{
    __VN_GrafNode *picked = vn_pickNode(event, VN_GRAF_TEXTURE3D, "You must pick a 3D texture..");
    if (!picked)
        return 0;

    __VN_Texture3D *texture = vn_texture3DOf(picked);
    // Unlike the 2D command, this one flashes only the picked node, and does so before the work,
    // whatever comes of it.
    vn_flashNodes({picked});
    vn_forSelected([=](__VN_GrafNode *, __VN_Model *model, __VN_Material *material) {
        // A null model means that the selected node is a material, so the next branch can use the
        // material without a test.
        if (operation == VN_PICK_ADD && model)
            vn_texture3Dgassociate(model, texture);
        else if (operation == VN_PICK_ADD)
            vn_texture3Dlassociate(material, texture);
        else if (!(model ? VN_texture3Dgdisassociate(model, texture, VN_END_RELATION)
                         : VN_texture3Dldisassociate(material, texture, VN_END_RELATION)))
            tellMissing(texture->name);
    });
    vn_checkScene();
    return 0;
}
