// What the user does in the schematic: clicks, its layout dialog, the colours of nodes

#include <utility>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/editor_calls.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/schematic.h"
#include "core/model/schematic/tree.h"
#include "core/model/view.h"
#include "editor/info_dialog.h"
#include "editor/schematic.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/view/gadgets.h"
#include "platform/gl/devices.h"

// ---- Clicks

int32_t VN_schematicMode = 0;

void VN_schematicAction(__VN_Grafport *view, __VN_GrafNode *node)
{
    int chapter = -1;
    __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, &chapter, nullptr);
    if (!elem)
        return;

    VN_ElemDict *dict = vn_currentDict();
    bool changed = false;
    const int button = VN_activeEvent->code;
    if (button == gl::LEFTMOUSE && !(elem->schemFlags & VN_SCHEM_COLLAPSED)) {
        VN_dialogGrafNodeInfo(node);
        changed = node->type == VN_GRAF_SELECTION; // its name may be another
    } else if (button == gl::LEFTMOUSE)
        changed = VN_schematicHierOperation(view, dict, elem, chapter, VN_SCHEMATIC_EXPAND);
    else if (button == gl::MIDDLEMOUSE)
        changed = VN_schematicHierOperation(view, dict, elem, chapter, VN_SCHEMATIC_COLLAPSE);
    if (changed)
        vn_refreshAll();
}

void VN_schemTurnOffOpnCls()
{
    if (!std::exchange(VN_schematicMode, 0))
        return;
    for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);)
        if (view->camera->viewType == VN_VIEW_SCHEMATIC)
            VN_windowGadjet(view, VN_PART_NONE, 1);
}

void VN_schemSetDefaultColors()
{
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next)
        VN_schemSetDefaultColor(node);
    vn_refreshAll();
}

// ---- The layout dialog

enum : int { LAYOUT_DIALOG = 10022, OK = 1, CANCEL = 2, FORGET_USER_PLACES = 11 };

using Setting = int32_t VN_SchemSettings::*;

static constexpr struct {
    int item;
    Setting setting;
    int value;
} choices[] = {{25, &VN_SchemSettings::organisation, 0}, {26, &VN_SchemSettings::organisation, 1},
               {28, &VN_SchemSettings::repartition, 0},  {29, &VN_SchemSettings::repartition, 1},
               {4, &VN_SchemSettings::relDisplay, 0},    {5, &VN_SchemSettings::relDisplay, 1},
               {6, &VN_SchemSettings::relDisplay, 2},    {14, &VN_SchemSettings::sortType, 0},
               {15, &VN_SchemSettings::sortType, 1},     {16, &VN_SchemSettings::sortType, 2},
               {21, &VN_SchemSettings::prefixOption, 0}, {22, &VN_SchemSettings::prefixOption, 1},
               {23, &VN_SchemSettings::prefixOption, 2}};

static constexpr struct {
    int item;
    Setting setting;
} switches[] = {{8, &VN_SchemSettings::update},         {9, &VN_SchemSettings::autoScroll},
                {10, &VN_SchemSettings::parallelLinks}, {30, &VN_SchemSettings::useDefColours},
                {31, &VN_SchemSettings::autoClean},     {32, &VN_SchemSettings::recoverEmpties}};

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

static void change(VN_SchemSettings *settings, int item)
{
    for (const auto &each : choices)
        if (each.item == item)
            settings->*each.setting = each.value;
    for (const auto &each : switches)
        if (each.item == item)
            settings->*each.setting = !(settings->*each.setting);
}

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
    __VN_Dialog *dialog = view && dict ? VN_dialogOpen(LAYOUT_DIALOG) : nullptr;
    if (!dialog)
        return;

    VN_SchemSettings settings = VN_glbSchem;
    showSettings(dialog, settings);
    VN_dialDraw(dialog, 1);
    int item = 0;
    while (item != OK && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        if (item == FORGET_USER_PLACES)
            forgetUserPlaces(dict);
        change(&settings, item);
        showSettings(dialog, settings);
    }
    VN_dialogClose(dialog);
    if (item == CANCEL)
        return;

    const VN_SchemSettings former = VN_glbSchem;
    for (const auto &each : choices)
        VN_glbSchem.*each.setting = settings.*each.setting;
    for (const auto &each : switches)
        VN_glbSchem.*each.setting = settings.*each.setting;

    using S = VN_SchemSettings;
    if (former.organisation != settings.organisation) // they are meant for the other direction
        forgetUserPlaces(dict);
    if (differs(former, settings, {&S::organisation, &S::repartition, &S::sortType}))
        VN_schematicSort(view, dict, 0);
    else if (differs(former, settings, {&S::relDisplay, &S::parallelLinks, &S::prefixOption}))
        vn_refreshAll();
}
