// Handles clicks in the schematic, its layout dialog, and the colours of nodes

#include <utility>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/schematic.h"
#include "core/model/schematic/tree.h"
#include "core/model/view.h"
#include "dialogs/schematic_layout.h"
#include "editor/info_dialog.h"
#include "editor/schematic.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "editor/view/gadgets.h"
#include "platform/gl/devices.h"

// ---- Clicks

int32_t VN_schematicMode = 0;

void vn_schemShowButtons()
{
    VN_statusDisplayMouse("Open, Info", "Close", "");
}

// Looks up the element that belongs to the node and acts on it according to the mouse button. A
// node without an element is ignored.
void VN_schematicAction(__VN_Grafport *view, __VN_GrafNode *node)
{
    if (VN_schematicMode) // or the node was clicked twice
        vn_schemShowButtons();
    int chapter = -1;
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, nullptr);
    if (!elem)
        return;

    VN_ElemDict *dict = vn_currentDict();
    // The button is taken from the global active event, not from a parameter, so this has to be
    // called while the click is still that event.
    const int button = VN_activeEvent->code;
    // The left button depends on the state of the node: a collapsed one is expanded, any other one
    // shows its information. The middle button collapses without looking at the state.
    if (button == gl::LEFTMOUSE && !(elem->schemFlags & VN_SCHEM_COLLAPSED))
        VN_dialogGrafNodeInfo(node);
    else if (button == gl::LEFTMOUSE)
        VN_schematicHierOperation(view, dict, elem, chapter, VN_SCHEMATIC_EXPAND);
    else if (button == gl::MIDDLEMOUSE)
        VN_schematicHierOperation(view, dict, elem, chapter, VN_SCHEMATIC_COLLAPSE);
}

void VN_schemTurnOffOpnCls()
{
    // Clears the mode and tests its former value in one step, so a call while the mode is off does
    // nothing.
    if (!std::exchange(VN_schematicMode, 0))
        return;
    // The iteration starts from a null view, and the function moves the pointer on until there are
    // no more views.
    for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);)
        if (view->camera->viewType == VN_VIEW_SCHEMATIC)
            VN_windowGadjet(view, VN_PART_NONE, /*frontBuffer=*/1);
}

void VN_schemSetDefaultColors()
{
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list))
        VN_schemSetDefaultColor(node);
}

// ---- The layout dialog

using enum dialogs::schematic_layout::Item;

using Setting = int32_t VN_SchemSettings::*;

// One row for each button of a group. Rows with the same setting exclude each other, since they
// store different values in one field: choosing BY_WIDTH stores 2 in sortType, and showSettings
// then turns CURRENT_ORDER and BY_HEIGHT off. A new option needs only a new row here.
static constexpr struct {
    int item;
    Setting setting;
    int value;
} choices[] = {{DOWNWARDS, &VN_SchemSettings::growsRight, 0},
               {TO_THE_RIGHT, &VN_SchemSettings::growsRight, 1},
               {IN_ONE_ROW, &VN_SchemSettings::wrapsRows, 0},
               {IN_SEVERAL_ROWS, &VN_SchemSettings::wrapsRows, 1},
               {ALL, &VN_SchemSettings::relDisplay, 0},
               {OF_SELECTED, &VN_SchemSettings::relDisplay, 1},
               {SELECTED_AND_IN_VIEW, &VN_SchemSettings::relDisplay, 2},
               {CURRENT_ORDER, &VN_SchemSettings::sortType, 0},
               {BY_HEIGHT, &VN_SchemSettings::sortType, 1},
               {BY_WIDTH, &VN_SchemSettings::sortType, 2},
               {PREFIX_NEVER, &VN_SchemSettings::prefixOption, 0},
               {PREFIX_ALWAYS, &VN_SchemSettings::prefixOption, 1},
               {PREFIX_WHEN_DIFFERENT, &VN_SchemSettings::prefixOption, 2}};

// Items that are on or off independently of each other. The field itself holds the state, so no
// value is listed.
static constexpr struct {
    int item;
    Setting setting;
} switches[] = {{UPDATE, &VN_SchemSettings::update},
                {AUTOMATIC_SCROLLING, &VN_SchemSettings::autoScroll},
                {PARALLEL_LINKS, &VN_SchemSettings::parallelLinks},
                {DEFAULT_COLOURS, &VN_SchemSettings::useDefColours},
                {AUTOMATIC_CLEANING, &VN_SchemSettings::autoClean},
                {RECOVER_EMPTY_PLACES, &VN_SchemSettings::recoverEmpties}};

// Clears one bit in the elements of every chapter and leaves their other flags, such as the
// collapsed state, as they are.
static void forgetUserPlaces(VN_ElemDict *dict)
{
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            dict->chapters[chapter].elems[i]->schemFlags &= ~VN_SCHEM_USER_PLACED;
}

static void showSettings(__VN_Dialog *dialog, const VN_SchemSettings &settings)
{
    for (const auto &each : choices)
        VN_setStateItem(dialog, each.item, settings.*each.setting == each.value);
    for (const auto &each : switches)
        VN_setStateItem(dialog, each.item, settings.*each.setting != 0);
}

// Applies a click to the given settings. An item that is in neither table, such as OK, changes
// nothing. Choosing the active option again has no effect either, whereas a switch is inverted
// each time.
static void change(VN_SchemSettings *settings, int item)
{
    for (const auto &each : choices)
        if (each.item == item)
            settings->*each.setting = each.value;
    for (const auto &each : switches)
        if (each.item == item)
            settings->*each.setting = !(settings->*each.setting);
}

// Compares only the listed fields, so the caller decides which changes matter.
static bool differs(const VN_SchemSettings &a, const VN_SchemSettings &b,
                    std::initializer_list<Setting> settings)
{
    for (const Setting setting : settings)
        if (a.*setting != b.*setting)
            return true;
    return false;
}

void VN_dialogSchematicLayout(__VN_Grafport *view, VN_ElemDict *dict)
{
    __VN_Dialog *dialog = view && dict ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return;

    // The dialog works on a copy, and the global settings stay untouched until it is closed with
    // OK.
    VN_SchemSettings settings = VN_glbSchem;
    showSettings(dialog, settings);
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    int item = 0;
    while (item != OK && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        // Acts on the elements at once and not on the copy, so Cancel does not bring the places
        // back.
        if (item == FORGET_USER_PLACES)
            forgetUserPlaces(dict);
        change(&settings, item);
        // Shows all items again, because choosing one option has to turn off the others of its
        // group.
        showSettings(dialog, settings);
    }
    VN_dialogClose(dialog);
    if (item == CANCEL)
        return;

    // Kept for the comparisons below, which need the values from before the copying.
    const VN_SchemSettings former = VN_glbSchem;
    // Copies only the fields named in the tables; others in the global structure keep their
    // present values. Several rows share a field, which merely stores the same value again.
    for (const auto &each : choices)
        VN_glbSchem.*each.setting = settings.*each.setting;
    for (const auto &each : switches)
        VN_glbSchem.*each.setting = settings.*each.setting;

    using S = VN_SchemSettings;
    // Has to come before the sorting, so that the new layout no longer finds boxes marked as
    // placed by the user.
    if (former.growsRight != settings.growsRight) // placed for the other direction
        forgetUserPlaces(dict);
    // Only these three settings cause a new layout here. Changing just prefixOption, for example,
    // stores the value and leaves the boxes where they are.
    if (differs(former, settings, {&S::growsRight, &S::wrapsRows, &S::sortType}))
        VN_schematicSort(view, dict, /*selectedOnly=*/0);
}
