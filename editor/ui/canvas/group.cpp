// Groups of controls beside the views: reading, layout and search

#include <algorithm>
#include <ctype.h>
#include <stdlib.h>

#include "core/dialog/menu.h"
#include "core/dialog/resource_text.h"
#include "core/system/alloc.h"
#include "core/system/tokens.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/menu.h"

int32_t vn_zonGrpHoff = 3, vn_zonGrpVoff = 3, vn_grpCtrHoff = 3, vn_grpCtrVoff = 2, vn_zonPopHoff = 4,
        vn_ctrPopVoff = 0, vn_tPFamillyW = 119, vn_tPFamillyH = 24, vn_sFFamillyW = 119, vn_sFFamillyH = 42;
// The lower edge of the group placed last. vn_groupPlace starts there and moves it down, so groups
// are stacked in the order of the calls, and it has to be set to the top of the zone before the
// first one.
int32_t vn_groupsBottom;
int32_t vn_left_box = 14, vn_right_box = 113, vn_top_box = 17;

// ---- Reading ----

static void readControl(FILE *file, VN_Control *control, __VN_CustomStatus **lists, int listCount, int module)
{
    control->id = nextNumber(file);
    control->kind = nextNumber(file);
    char *label = vn_stringReading(file);
    // The label is on the same line as the kind, after a blank.
    const char *text = label ? label : "";
    // The cast is needed because isspace is undefined for negative values, which a char beyond
    // ASCII can have.
    while (isspace(static_cast<unsigned char>(*text)))
        ++text;
    vn_checkForMnemonic(text, &control->label, control->mnemonic, &control->mnemonicPos,
                        &control->mnemonicType);
    free(label);
    // The menu's description follows its control in the file, so it has to be read here, before
    // the next control.
    if (isPopup(*control))
        control->menu = vn_popupRead(file, lists, listCount, module);
}

// Places the controls below each other from the top of the group, at the edge of the screen
static void placeControls(VN_Group *group, int zoneX1, int zoneX2, int width, int height)
{
    // Works downwards, as y grows upwards. With a gap of 2 and a height of 24, a group whose top
    // is at 500 has its first control from 474 to 498 and the second from 448 to 472.
    int top = group->y2;
    for (int i = 0; i < group->count; ++i) {
        VN_Control &control = group->controls[i];
        control.x1 = group->side ? group->x2 - vn_grpCtrHoff - width : group->x1 + vn_grpCtrHoff;
        control.x2 = control.x1 + width;
        control.y2 = top - vn_grpCtrVoff;
        control.y1 = control.y2 - height;
        top = control.y1;
        vn_popupPrepared(control.menu, (group->side ? zoneX1 : zoneX2) - vn_zonPopHoff,
                         control.y2 - vn_ctrPopVoff);
    }
}

void vn_groupPlace(VN_Group *group, int zoneX1, int zoneX2)
{
    // The first control decides the size for the whole group, so controls of both sizes can't be
    // mixed in one. An empty group counts as buttons.
    const int kind = group->count > 0 ? group->controls[0].kind : VN_CONTROL_BUTTON;
    const bool isButton =
        kind == VN_CONTROL_BUTTON || kind == VN_CONTROL_SWITCHED_MENU || kind == VN_CONTROL_MENU;
    const int width = isButton ? vn_tPFamillyW : vn_sFFamillyW,
              height = isButton ? vn_tPFamillyH : vn_sFFamillyH;
    group->x1 = zoneX1 + (group->side ? vn_zonGrpHoff : 0);
    group->x2 = zoneX2 - (group->side ? 0 : vn_zonGrpHoff);
    group->y2 = vn_groupsBottom - vn_zonGrpVoff;
    // There is a gap above each control and one more below the last. Two buttons of height 24 with
    // gaps of 2 need 2 * 26 + 2 = 54; an empty group is 2 high.
    group->y1 = group->y2 - group->count * (vn_grpCtrVoff + height) - vn_grpCtrVoff;
    vn_groupsBottom = group->y1;
    placeControls(group, zoneX1, zoneX2, width, height);
}

void vn_groupRead(FILE *file, int zoneX1, int zoneX2, VN_Group *group, __VN_CustomStatus **lists,
                  int listCount, int moduleSlot)
{
    *group = {};
    group->id = nextNumber(file);
    group->side = nextNumber(file);
    // A negative count becomes 0, and a large one is limited before it determines the size of the
    // allocation.
    const int count = std::clamp(nextNumber(file), 0, 32767);
    group->controls = static_cast<VN_Control *>(VN_calloc(size_t(count), sizeof(VN_Control)));
    // group->count grows with the controls read, so it never exceeds what was allocated. If the
    // memory can't be had it stays 0, and if the file ends early the group is just shorter.
    while (group->controls && group->count < count && !feof(file))
        readControl(file, &group->controls[group->count++], lists, listCount, moduleSlot);
    // Only possible after reading, since the number of controls and the kind of the first one
    // determine the size.
    vn_groupPlace(group, zoneX1, zoneX2);
}

// ---- Finding ----

VN_Group *vn_groupFind(int id)
{
    return findGroup(VN_activeCanvas, PanelOrder::FIRST,
                     [&](const VN_Group &group) { return group.id == id; });
}

template <class Place>
static bool contains(const Place &place, int x, int y)
{
    return x >= place.x1 && x <= place.x2 && y >= place.y1 && y <= place.y2;
}

static int partOf(const VN_Control &control, int x, int y)
{
    if (control.kind != VN_CONTROL_VALUE)
        return VN_PART_LABEL;
    // The corner at the upper left is tested first, so it wins wherever it overlaps the value box.
    if (x <= control.x1 + VALUE_CORNER && y >= control.y2 - VALUE_CORNER)
        return VN_PART_CORNER;
    const bool inBox = x >= control.x1 + vn_left_box && x <= control.x1 + vn_right_box &&
                       y >= control.y1 + 4 && y <= control.y1 + vn_top_box;
    return inBox ? VN_PART_VALUE_BOX : VN_PART_LABEL;
}

void vn_groupFindIt(VN_Canvas *canvas, int zone, int x, int y, VN_Group **group, VN_Control **control,
                    int *part)
{
    *group = nullptr;
    *control = nullptr;
    *part = 0;
    if (!canvas)
        return;

    VN_Group *groups = zone == 0 ? canvas->groups2 : canvas->groups1;
    // Without groups the end equals the null start, so the search finds nothing and the results
    // stay empty.
    VN_Group *end = groups + (groups ? (zone == 0 ? canvas->groupCount2 : canvas->groupCount1) : 0);
    VN_Group *match = std::find_if(groups, end, [&](const VN_Group &each) { return contains(each, x, y); });
    if (match == end)
        return;
    *group = match;
    // If the point lies in a gap between controls, the caller still gets the group, with a null
    // control and part 0.
    for (int i = 0; i < match->count; ++i)
        if (contains(match->controls[i], x, y)) {
            *control = &match->controls[i];
            *part = partOf(**control, x, y);
            return;
        }
}

int vn_groupMnemonicFindIt(VN_Canvas *canvas, int key, VN_mnemonicsTypes type, VN_Group **group,
                           VN_Control **control, int *part)
{
    char letter = '?';
    VN_keyboardToCar(key, /*shift=*/0, /*caps=*/0, &letter);
    *control = nullptr;
    *part = 0;
    *group = findGroup(canvas, PanelOrder::FIRST, [&](const VN_Group &each) {
        // The loop stops at the first match, and returning true then ends the search over the
        // groups, so of several controls with the same letter the first in panel order wins.
        for (int i = 0; i < each.count && !*control; ++i) {
            VN_Control &candidate = each.controls[i];
            // Controls without a mnemonic are excluded even if the caller asks for
            // VN_MNEMONIC_NONE. The key is translated without shift and caps, so the control's
            // letter is compared in lower case.
            if (candidate.mnemonicType == type && type != VN_MNEMONIC_NONE &&
                tolower(static_cast<unsigned char>(candidate.mnemonic[0])) == letter)
                *control = &candidate;
        }
        return *control != nullptr;
    });
    return *group != nullptr;
}
