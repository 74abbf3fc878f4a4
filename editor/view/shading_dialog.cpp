// The settings of shaded views: textures, icons, smooth edges, and what isn't drawn while something moves

#include <stdio.h>

#include <algorithm>
#include <utility>

#include "core/database/elemdict.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "dialogs/hardware_render_setup.h"
#include "draw/gl_definitions.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/shading_dialog.h"
#include "platform/gl/gl.h"

using enum dialogs::hardware_render_setup::Item;

// One button of each group is on.
static constexpr struct {
    // Both ends belong to the group, and its items must be numbered without gaps, as choose steps
    // through them.
    int first, last;
} radioGroups[] = {{PLAIN_BLENDING, ALPHA_BLENDING},
                   {ON_SELECTED, ON_ALL},
                   {NO_TILES, TILES},
                   {FIRST_OPTIMIZE, LAST_OPTIMIZE},
                   {EVERY_LOCAL, CURRENT_LOCAL}};

// Switches on the chosen button and the others of its group off: TILES turns NO_TILES off. An item
// outside all groups changes nothing, so clicked can pass whatever item it gets.
static void choose(__VN_Dialog *dialog, int chosen)
{
    for (const auto &group : radioGroups)
        for (int item = group.first; chosen >= group.first && chosen <= group.last && item <= group.last;
             ++item)
            VN_setStateItem(dialog, item, item == chosen);
}

// In paint mode, the user can't change which textures are shown and whether they are tiled.
static void greyTextures(__VN_Dialog *dialog, bool painting)
{
    // Read from the dialog, not from the settings, so the greying follows clicks that aren't
    // stored yet.
    const int off = !vn_itemIsOn(dialog, TEXTURES);
    for (const int item : {PLAIN_BLENDING, ALPHA_BLENDING, FIRST_OPTIMIZE, OF_MODELS, OF_MATERIALS})
        VN_setStateGhost(dialog, item, off);
    for (const int item : {ON_SELECTED, ON_ALL, NO_TILES, TILES})
        VN_setStateGhost(dialog, item, off || painting);
    // The choice of local textures needs both TEXTURES and OF_MATERIALS.
    for (const int item : {EVERY_LOCAL, CURRENT_LOCAL})
        VN_setStateGhost(dialog, item, off || !vn_itemIsOn(dialog, OF_MATERIALS));
}

static void fill(__VN_Dialog *dialog, const VN_GraphicProps &props)
{
    // The settings lie in two places: some in props itself, others in the block that glbVar points
    // to. accept writes to both.
    const VN_GpropsGbl &shared = *props.glbVar;
    char text[64];
    snprintf(text, sizeof text, "%d", shared.patch_lod);
    VN_setTexed(dialog, DETAIL, text);
    snprintf(text, sizeof text, "%1.6f", double(props.highlightWidth));
    VN_setTexed(dialog, HIGHLIGHT_WIDTH, text);

    // A value outside 0 to 2 is shown as 1, and accept then stores 1 in its place.
    const bool isKnown = props.optimize >= 0 && props.optimize <= 2;
    choose(dialog, shared.blending ? ALPHA_BLENDING : PLAIN_BLENDING);
    choose(dialog, props.texture.selected ? ON_SELECTED : ON_ALL);
    choose(dialog, shared.tiling ? TILES : NO_TILES);
    choose(dialog, FIRST_OPTIMIZE + (isKnown ? props.optimize : 1));
    choose(dialog, shared.lclCurrentOnly ? CURRENT_LOCAL : EVERY_LOCAL);

    const std::pair<int, int> toggles[] = {{TEXTURES, props.texture.active},
                                           {OF_MODELS, shared.glbTextures},
                                           {OF_MATERIALS, shared.lclTextures},
                                           {SMOOTH, props.antialias},
                                           {ICONS, props.icons},
                                           {MATTE, props.material.matte || props.showGmatte}};
    for (const auto &[item, state] : toggles)
        VN_setStateItem(dialog, item, state != 0);
    for (const int item : {SMOOTH, ICONS, MATTE, HIGHLIGHT_WIDTH, HIGHLIGHT_LABEL})
        VN_setStateGhost(dialog, item, props.paintMode);
    // A matte material shows MATTE as on whatever showGmatte holds, so the user can't change it.
    // This must follow the loop, which would otherwise remove the greying outside paint mode.
    if (props.material.matte)
        VN_setStateGhost(dialog, MATTE, /*ghost=*/1);
    // Comes last because it reads the states of TEXTURES and OF_MATERIALS set above.
    greyTextures(dialog, props.paintMode);
}

static void clicked(__VN_Dialog *dialog, int item, bool painting)
{
    if (VN_getStateGhost(dialog, item) == VN_STATE_GHOSTED)
        return;
    choose(dialog, item);
    for (const int toggle : {TEXTURES, OF_MODELS, OF_MATERIALS, SMOOTH, ICONS, MATTE})
        if (item == toggle)
            vn_flipItem(dialog, item);
    // Other items are greyed by these two, so the greying is worked out again when one of them
    // flips.
    if (item == TEXTURES || item == OF_MATERIALS)
        greyTextures(dialog, painting);
}

static void accept(__VN_Dialog *dialog, VN_GraphicProps *props)
{
    VN_GpropsGbl &shared = *props->glbVar;
    const auto isOn = [=](int item) { return vn_itemIsOn(dialog, item); };
    // When neither of the first two buttons is on, the value is 2.
    props->optimize = isOn(FIRST_OPTIMIZE) ? 0 : isOn(FIRST_OPTIMIZE + 1) ? 1 : 2;
    props->texture.active = isOn(TEXTURES);
    props->texture.selected = isOn(ON_SELECTED);
    props->antialias = isOn(SMOOTH);
    // Becomes 0 only if smooth edges are on and the display has multisampling, otherwise 1.
    props->anti_lev = !(props->antialias && gl::getgdesc(gl::GD_MULTISAMPLE) > 0);
    props->icons = isOn(ICONS);
    // A greyed MATTE may show the material's state, which must not be stored as showGmatte.
    if (VN_getStateGhost(dialog, MATTE) != 1)
        props->showGmatte = isOn(MATTE);
    props->highlightWidth = VN_getTexedFloat(dialog, HIGHLIGHT_WIDTH);
    // The icons also decide the background and the grid: with icons a grey background and a grid,
    // without them black and no grid.
    props->clearColor = props->icons ? VN_RGBA{0.502f, 0.502f, 0.44f, 1} : VN_RGBA{0, 0, 0, 1};
    props->showGrid = props->icons;

    shared.blending = isOn(ALPHA_BLENDING);
    shared.tiling = isOn(TILES);
    shared.glbTextures = isOn(OF_MODELS);
    shared.lclTextures = isOn(OF_MATERIALS);
    shared.lclCurrentOnly = isOn(CURRENT_LOCAL);
    // A negative level of detail is stored as 0.
    shared.patch_lod = std::max(VN_getTexedLong(dialog, DETAIL), 0);
}

void VN_dialogHardShade(VN_GraphicProps *props)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    fill(dialog, *props);
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    // The loop ends only with EXIT, and the settings are then always stored; there is no way to
    // cancel. No event, or one of type NONE, counts as item 0.
    for (int item = 0; item != EXIT;) {
        const VN_Event *event = VN_dialogHandleEvent(dialog);
        item = event && event->type != VN_EVENT_DIALOG_NONE ? event->code : 0;
        clicked(dialog, item, props->paintMode);
    }
    // A copy, not a reference, since accept overwrites the block through the same pointer.
    const VN_GpropsGbl before = *props->glbVar;
    const int hadTextures = props->texture.active;
    // Reads the items, so the dialog must still be open.
    accept(dialog, props);
    VN_dialogClose(dialog);

    const VN_GpropsGbl &shared = *props->glbVar;
    // Textures are reset only if a setting they depend on really changed; choosing other local
    // textures doesn't count.
    if (shared.blending != before.blending || shared.tiling != before.tiling ||
        props->texture.active != hadTextures)
        VN_txtReset(vn_currentDict(), props);
    // The stored triangles are dropped for all models, not just the selected ones, when the level
    // of detail changes.
    if (shared.patch_lod != before.patch_lod)
        VN_cleanUpTriangle(/*onlySelected=*/0);
}
