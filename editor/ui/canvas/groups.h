#pragma once

#include <string>

#include "editor/ui/canvas.h"

// The groups of controls in the two panels of a page

// Ids of some groups, as defined in rsrc/ui/panels.txt
enum VN_PanelGroup : int {
    VN_GROUP_EXIT = -100,
    VN_GROUP_SCALE = 1,
    VN_GROUP_ROTATE,
    VN_GROUP_TRANSLATE,
    VN_GROUP_SELECT,
    VN_GROUP_SINGLE = 10,
    VN_GROUP_MULTIPLE = 20,
    VN_GROUP_DUPLICATE = 130,
    VN_GROUP_DELETE = 140,
    VN_GROUP_POINT = 180,
    VN_GROUP_TAG = 190,
    VN_GROUP_CAMERA = 220,
    VN_GROUP_POLYGON = 250,
    VN_GROUP_PARENT = 520,
    VN_GROUP_CURVE_EDIT = 705
};

enum class PanelOrder { FIRST, SECOND }; // which panel is searched first

// Returns the first group for which `test` is true, or null
template <class Test>
VN_Group *findGroup(VN_Canvas *canvas, PanelOrder order, const Test &test)
{
    for (int i = 0; canvas && i < 2; ++i) {
        const bool first = (i == 0) == (order == PanelOrder::FIRST);
        VN_Group *groups = first ? canvas->groups1 : canvas->groups2;
        const int count = first ? canvas->groupCount1 : canvas->groupCount2;
        for (int g = 0; groups && g < count; ++g)
            if (test(groups[g]))
                return &groups[g];
    }
    return nullptr;
}

// Adapts the parts of a page to the size of the screen and of its font.
void vn_pageFit(VN_Canvas *canvas);
void vn_groupPlace(VN_Group *group, int zoneX1, int zoneX2); // places group and menus below vn_groupsBottom

// Whether the group is scale, rotate or translate
constexpr bool isTransformGroup(int id)
{
    return id >= VN_GROUP_SCALE && id <= VN_GROUP_TRANSLATE;
}

inline bool isPopup(const VN_Control &control)
{
    return control.kind == VN_CONTROL_SWITCHED_MENU || control.kind == VN_CONTROL_MENU;
}

// The menu of the group's first control, or null
inline __VN_Menu *groupMenu(const VN_Group &group)
{
    return group.count > 0 && isPopup(group.controls[0]) ? group.controls[0].menu : nullptr;
}

// ---- What the value fields of groups 1 to 3 show ----

struct PanelValue {
    float value;      // the number that `text` shows
    std::string text; // blanks: no value
    bool differs;     // true: the selected objects have different values
};
const PanelValue *panelValue(int group, int control); // null: the control is no value field

// The side of the square at the upper left of a value field. A click there selects only this axis
constexpr int VALUE_CORNER = 18;

// Draws the text of a field. Drawing must be set up for the main window
void drawFieldText(const VN_Group &group, const VN_Control &control, const std::string &text);
