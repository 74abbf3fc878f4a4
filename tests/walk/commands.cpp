/*
 * Builds a list of commands by walking the editor's own menus, button groups, number fields,
 * title-bar gadgets and status boxes, then carries out single ones as a simulated user. A Command
 * is either an event to queue or a series of Press records, which stepsOf turns into pointer and
 * button steps when act runs it. The remaining functions prepare such a run: they select objects,
 * find points to click, and match a mode's prompt to objects. They share the editor's global
 * views, lists and active event, and also curveChoice, which allCommands fills and showCurves
 * needs, so allCommands must run first.
 */
#include "tests/walk/commands.h"

#include <algorithm>
#include <set>
#include <utility>

#include "core/database/elemdict.h"
#include "core/database/settings.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/model/view/pick.h"
#include "core/system/event.h"
#include "editor/dopesheet/draw.h"
#include "editor/schematic.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/event.h"
#include "editor/ui/menu.h"
#include "editor/ui/module.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "tests/walk/meant_objects.h"

using namespace gl;

namespace
{

// Constructing a std::string from a null pointer is undefined, so a null label becomes an empty
// string.
std::string plain(const char *label)
{
    return label ? label : "";
}

Command curveChoice;

struct List {
    std::vector<Command> commands = {};
    // Three sorts of keys share this set: a menu id with an entry index, a group id with -1 for a
    // plain button, and -100 minus a group id with a control index for a field. What a later
    // module repeats stays listed under the first module that had it.
    std::set<std::pair<int, int>> known = {}; // menus and entries that several modules share

    // Descends into submenus and joins the titles on the way, so the entry All in a submenu Model
    // below the button F-curve is named "F-curve, Model, All". The loop stops before the menu's
    // last entry: a count of 4 gives entries 0 to 2.
    void addMenu(int module, const __VN_Menu *menu, const std::string &above)
    {
        for (int i = 0; i < menu->count - 1; ++i) {
            const VN_MenuEntry &entry = menu->entries[i];
            // The insertion into known is the last condition, so an entry that is ghosted in one
            // module isn't marked there and can still be added from another.
            if (entry.submenu)
                addMenu(module, entry.submenu, above + ", " + plain(entry.submenu->title));
            else if (!entry.ghost && !entry.custom && known.insert({menu->id, i}).second)
                commands.push_back({above + ", " + plain(entry.label), module, menu->id, i});
        }
    }
    void addModule(int module)
    {
        // The callback returns false even for a group it has added, so that no group ends the
        // search as a match.
        findGroup(VN_network[module].canvas, PanelOrder::FIRST, [this, module](const VN_Group &group) {
            if (isTransformGroup(group.id))
                addFields(module, group);
            // The label below is read from the first control, so an empty group must be dropped
            // before that.
            if (group.count < 1 || isTransformGroup(group.id))
                return false;
            const std::string label = plain(group.controls[0].label);
            // A group with a menu is represented by its entries; one without is a single button,
            // marked by entry -1.
            if (const __VN_Menu *menu = groupMenu(group))
                addMenu(module, menu, label);
            else if (known.insert({group.id, -1}).second)
                commands.push_back({label, module, group.id, -1});
            return false;
        });
    }

    // Adds the number fields of scaling, rotation and translation, which are below their names, and the corner that
    // asks for all three.
    void addFields(int module, const VN_Group &group)
    {
        // The first field that is already known ends the loop, so a group shared by modules is
        // added once. Group id 7 gives the key -107, which keeps fields apart from menus and
        // buttons with ids from 0 up.
        for (int i = 0; i < group.count && known.insert({-100 - group.id, i}).second; ++i) {
            const VN_Control &control = group.controls[i];
            // The point is in the middle of the control's width and a quarter of the way from y1
            // to y2: 10 for 0 and 40. Slot -1 means that stepsOf takes it as it is, without adding
            // a view's corner.
            commands.push_back({"Field, " + plain(control.label),
                                module,
                                -1,
                                -1,
                                {{-1, {(control.x1 + control.x2) / 2, (3 * control.y1 + control.y2) / 4}}}});
            if (i == 0)
                commands.push_back({"Fields, " + plain(control.label),
                                    module,
                                    -1,
                                    -1,
                                    {{-1, {control.x1 + 3, control.y2 - 3}}}});
        }
    }

    // Adds the gadgets in the title bars, after something was marked in their view, and places in the views that show
    // no scene.
    void addViews()
    {
        const struct {
            int slot, kind;
            const char *name;
        } kinds[] = {{VN_SLOT_FCURVES, VN_VIEW_FCURVES, "F-curve view"},
                     {VN_SLOT_SCHEMATIC, VN_VIEW_SCHEMATIC, "Schematic"},
                     {VN_SLOT_DOPESHEET, VN_VIEW_DOPESHEET, "Dope sheet"},
                     {VN_SLOT_SPREADSHEET, VN_VIEW_SPREADSHEET, "Spreadsheet"}};
        const VN_Irect &frame = changingView().frame;
        const int width = frame.xmax - frame.xmin;
        for (const auto &kind : kinds) {
            // Positions in a view count from its upper left corner, so y is negative. In a view
            // 400 wide, this drags from 200 to 300, 85 below the top.
            const Press marks = {kind.slot, {width / 2, -85}, {width * 3 / 4, -85}};
            // Grows with each copy gadget that is met, so that a paste gadget visited later has
            // something to paste.
            std::vector<Press> copies = {marks};
            vn_eachGadget(kind.kind, [&](const VN_Gadget &gadget, VN_GadgetExtent place) {
                if (place.x + place.width > width - 20)
                    return; // only visible in larger views
                const Press press = {kind.slot, {place.x + place.width / 2, -10}};
                std::vector<Press> presses = gadget.part == VN_PART_PASTE ? copies : std::vector{marks};
                presses.push_back(press);
                if (gadget.part == VN_PART_COPY)
                    copies.push_back(press);
                commands.push_back(
                    {std::string(kind.name) + ", " + gadget.label, VN_MODULE_MOTION, -1, -1, presses});
            });
            // The left edge of the viewport is read while the dope sheet is shown, and the
            // schematic is put back afterwards. The frame's edge is subtracted because stepsOf
            // adds it again: with edges at 100 and 0 and a state width of 20, x is 90.
            if (kind.slot == VN_SLOT_DOPESHEET) { // each row has a switch beside its keys
                vn_windowCameraMenuSet(&changingView(), kind.slot);
                const int x = changingView().viewport.xmin - frame.xmin - vn_dopeStateWidth / 2;
                vn_windowCameraMenuSet(&changingView(), VN_SLOT_SCHEMATIC);
                // Gives six switches, from -40 down to -140.
                for (int y = -40; y > -160; y -= 20)
                    commands.push_back({"Dope sheet, switch at " + std::to_string(y),
                                        VN_MODULE_MOTION,
                                        -1,
                                        -1,
                                        {{kind.slot, {x, y}}}});
            }
            constexpr int columns = 5, rows = 3;
            for (int i = 0; i < columns * rows; ++i)
                for (const auto &[button, how] :
                     {std::pair(LEFTMOUSE, "left"), std::pair(MIDDLEMOUSE, "middle"),
                      std::pair(RIGHTMOUSE, "right")}) {
                    // Multiplication comes before division, so the columns are spread in sevenths
                    // of the width. In a view 700 wide, i = 7 is column 2 of row 1, at 15 + 200 =
                    // 215 and -40 - 45 = -85.
                    const ScreenPoint position = {15 + i % columns * width / 7, -40 - i / columns * 45};
                    // The position makes the name unique within the view, and the test recognises
                    // plain clicks by the " at " in it.
                    commands.push_back({std::string(kind.name) + ", " + how + " at " +
                                            std::to_string(position.x) + " " + std::to_string(position.y),
                                        VN_MODULE_MOTION,
                                        -1,
                                        -1,
                                        {{kind.slot, position, {}, button}}});
                }
        }
    }

    void addStatusArea()
    {
        const struct {
            const char *name;
            VN_Irect box;
        } boxes[] = {{"Colour box", colourBox()},
                     {"Play box", playBox()},
                     {"Mode box", modeBox()},
                     {"Frame box", vn_screenZones.frameBox},
                     {"Timeline", vn_screenZones.timeline}};
        // One, three and five sixths are the centres of three equal parts: a box from 60 to 120 is
        // pressed at 70, 90 and 110.
        for (const auto &[name, box] : boxes)
            for (const int sixth : {1, 3, 5}) {
                const ScreenPoint position = {box.xmin + (box.xmax - box.xmin) * sixth / 6,
                                              (box.ymin + box.ymax) / 2};
                commands.push_back({std::string(name) + ", " + std::to_string(sixth) + "/6",
                                    VN_MODULE_MODEL,
                                    -1,
                                    -1,
                                    {{-1, position}}});
            }
    }
};

// The pointer is moved before the button goes down, and the button is released last, so that a
// drag happens while it is held.
std::vector<Step> stepsOf(const Press &press)
{
    const VN_Irect &frame = changingView().frame;
    const ScreenPoint origin = press.slot < 0 ? ScreenPoint{0, 0} : ScreenPoint{frame.xmin, frame.ymax};
    const auto over = [origin](ScreenPoint position) {
        return pointer(origin.x + position.x, origin.y + position.y);
    };
    std::vector<Step> steps = {over(press.from), gl::press(press.button)};
    // An end of 0, 0 stands for a plain click. A drag passes through the midpoint, so the program
    // sees movement before the end is reached.
    if (press.to.x || press.to.y)
        steps.insert(steps.end(), {over({(press.from.x + press.to.x) / 2, (press.from.y + press.to.y) / 2}),
                                   over(press.to)});
    steps.push_back(release(press.button));
    return steps;
}

} // namespace

std::vector<Command> allCommands()
{
    List list;
    // Modules are entered in turn before their canvas is read, and the order decides which module
    // a shared command is run in.
    for (int module = 0; module < VN_MODULE_COUNT; ++module) {
        enterModule(module);
        list.addModule(module);
    }
    // addViews measures the changing view and returns it to the schematic, so the module and view
    // are settled before it.
    enterModule(VN_MODULE_MODEL);
    vn_windowCameraMenuSet(&changingView(), VN_SLOT_SCHEMATIC);
    list.addViews();
    list.addStatusArea();
    curveChoice = *std::ranges::find(list.commands, "F-curve, Model, All", &Command::name);
    return list.commands;
}

void enterModule(int module)
{
    VN_active = module;
    VN_clientActivate(module, /*views=*/1);
    VN_Event *event = nullptr;
    // An empty script, so that the module handles its pending events without any simulated press.
    play({});
    VN_moduleRun(module, &event);
}

// A name matches a node by the node's own name or by that of its icon, and "camera" matches each
// camera node, so one name can select several. Names without a match are ignored. Nodes are taken
// in the order of the list, whatever the order of the names.
void select(const std::vector<std::string> &names)
{
    VN_GrafList *list = vn_currentGrafList();
    VN_graflistUnselectAll(list);
    // Set before the first node is selected, so that several names can be selected together.
    VN_graflistSetMultiSelection(list, names.size() > 1);
    for (__VN_GrafNode *node = list->first; node; node = node->next) {
        const char *own = VN_grafnodeGetName(node);
        const bool isCamera = node->type == VN_GRAF_CAMERA;
        for (const std::string &name : names)
            if ((own && name == own) || (isCamera && name == "camera") || name == nameOfIcon(node))
                VN_selectGrafnode(list, node, VN_ONLY_NODE);
    }
}

__VN_Grafport &changingView()
{
    return VN_template.views[2];
}

// Tries a grid of points and keeps the first one that hits each kind of object. The layout and
// zoom set here remain after the return, because the recorded points in the schematic hold only
// for them.
Clickable findClickable()
{
    VN_Camera &camera = *changingView().camera; // shows all elements in rows that fit into the view
    camera.schematicFlags = 0xffff;
    camera.fov *= 2.5f;
    VN_glbSchem.wrapsRows = 1;
    // Sorting and drawing come before the picks, which need the icons at their new places.
    VN_schematicSort(&changingView(), vn_currentDict(), /*selectedOnly=*/0);
    vn_refreshContents();
    vn_refreshNow();
    Clickable clickable;
    std::set<std::string> kinds;
    // Picking takes its position from the active event, which is overwritten for each point and
    // restored at the end.
    const VN_Event former = *VN_activeEvent;
    // The front view comes first, so a kind that is visible there isn't recorded again from the
    // schematic.
    for (__VN_Grafport *view : {&VN_template.views[0], &changingView()})
        for (int y = view->viewport.ymin + 2; y < view->viewport.ymax; y += 5)
            for (int x = view->viewport.xmin + 2; x < view->viewport.xmax; x += 8) {
                *VN_activeEvent = {VN_EVENT_VIEW, 0, LEFTMOUSE, x, y, view, 0, 0};
                __VN_GrafNode *node = VN_gLSelect(view);
                if (node && kinds.insert(kindOf(node)).second)
                    clickable.objects.insert({nameOfIcon(node), {x, y}});
            }
    const __VN_Grafport &front = VN_template.views[0];
    const int x = (front.viewport.xmin + front.viewport.xmax) / 2,
              y = (front.viewport.ymin + front.viewport.ymax) / 2;
    // A point that hits nothing is left out, so there can be fewer than three defaults, and the
    // same node can occur twice.
    for (const ScreenPoint each : {ScreenPoint{x, y}, ScreenPoint{x - 40, y - 10}, ScreenPoint{x + 30, y}}) {
        *VN_activeEvent = {VN_EVENT_VIEW, 0, LEFTMOUSE, each.x, each.y, &VN_template.views[0], 0, 0};
        if (__VN_GrafNode *node = VN_gLSelect(&VN_template.views[0]))
            clickable.byDefault.push_back(node);
    }
    *VN_activeEvent = former;
    return clickable;
}

// The user's steps are set up before the event is queued and the module runs, since the command
// takes its input during that run.
bool act(const Command &command, Visitor &visitor)
{
    std::vector<Step> first;
    for (const Press &each : command.presses) {
        const std::vector<Step> steps = stepsOf(each);
        first.insert(first.end(), steps.begin(), steps.end());
    }
    if (command.name == "Simulate, Stabilize" || command.name.starts_with("Play box")) // run until interrupted
        first.insert(first.end(), {polls(500), press(ESCKEY)});
    simulateUser(Person{[&] { return visitor.isThere(); }, [&] { return visitor.act(); }}, first);
    // A button is sent as a group event and a menu entry as a menu event. With menu -1 nothing is
    // queued, and the presses alone start the command.
    if (command.menu >= 0 && command.entry < 0)
        vn_pushQE(VN_EVENT_GROUP, command.menu, -1);
    else if (command.menu >= 0)
        vn_pushQE(VN_EVENT_MENU, command.menu, command.entry);
    VN_Event *event = nullptr;
    try {
        VN_moduleRun(command.module, &event);
    } catch (const NoInput &) {
        // The exception has left the module's loop midway, so the mode may still be active. The
        // test then continues in a new process.
        return false;
    }
    // Drops what is left of the script, so that it can't reach the next command.
    play({});
    return true;
}

bool editsCurves(const Command &command)
{
    return command.name.starts_with("Edit, ") || command.name.starts_with("F-curve view");
}

// Works on the current selection, so select must come first. The view stays on the curves, and the
// caller has to switch it back.
std::optional<ScreenPoint> showCurves()
{
    vn_windowCameraMenuSet(&changingView(), VN_SLOT_FCURVES);
    Visitor visitor(CONFIRMS);
    act(curveChoice, visitor);
    vn_refreshNow();
    __VN_Grafport &view = changingView();
    for (__VN_GrafNode *node = VN_scngl ? VN_scngl->first : nullptr; node; node = node->next) {
        // The projection must be set up for a node before its points can be hit, so nodes for
        // which that fails are skipped.
        if (node->type != VN_GRAF_FCURVE ||
            !VN_grafnodeInitProjection(&view, node, /*unused=*/0, /*selectedOnly=*/0, /*checkFitting=*/0))
            continue;
        // Searches in steps of 4 from the bottom up, away from the edges, and takes the first hit;
        // a negative result is a miss.
        for (int y = view.viewport.ymin + 20; y < view.viewport.ymax - 20; y += 4)
            for (int x = view.viewport.xmin + 100; x < view.viewport.xmax - 40; x += 4)
                if (int distance; vn_hitCurvePoint(&view, node, x, y, &distance) >= 0)
                    return ScreenPoint{x, y};
    }
    return {};
}

std::optional<ScreenPoint> pointOfSelected(bool isBetween)
{
    __VN_Grafport &view = VN_template.views[0];
    __VN_GrafNode *node = vn_currentGrafList()->lastSelected;
    // The projection fills the points, so it comes before their count is read. Two points are
    // required even if just the first is wanted.
    if (!node ||
        !VN_grafnodeInitProjection(&view, node, /*unused=*/0, /*selectedOnly=*/0, /*checkFitting=*/1) ||
        view.pickProjection->count < 2)
        return {};
    // Without isBetween both are the first point, and their mean is that point itself. Otherwise x
    // values of 10 and 30 give 20.
    const VN_PickPoint &first = view.pickProjection->entries[0],
                       &second = view.pickProjection->entries[isBetween ? 1 : 0];
    return ScreenPoint{(first.x + second.x) / 2, (first.y + second.y) / 2};
}

static bool isOfType(const __VN_GrafNode *node, std::initializer_list<int> types)
{
    // Nodes without a model, such as lights, give null here and match no type.
    const __VN_Model *model = vn_modelOf(node);
    return model && std::ranges::find(types, model->type) != types.end();
}

std::vector<std::string> askedFor(const std::string &prompt, const Clickable &clickable)
{
    using Node = __VN_GrafNode *;
    // The first row whose word occurs in the prompt wins, so longer phrases must stay above the
    // words they contain: "3D Texture" above "Texture", "Item with Material" above "Material". The
    // spaces around the numbers keep 300 from matching within 1300.
    static const struct {
        const char *word;
        bool (*suits)(Node node);
    } rows[] = {
        {"Item with Fcvs", [](Node node) { return kindOf(node).find(" 15000 ") != std::string::npos; }},
        {"Item with Material", [](Node node) { return kindOf(node).find(" 300 ") != std::string::npos; }},
        {"Curve",
         [](Node node) {
             return isOfType(node, {VN_MODELTYPE_SPLINE, VN_MODELTYPE_NURBS_CURVE});
         }},
        {"Chain", [](Node node) { return vn_modelOf(node) && vn_modelIsChainRoot(vn_modelOf(node)); }},
        {"Joint", [](Node node) { return isOfType(node, {VN_MODELTYPE_JOINT}); }},
        {"Anim", [](Node node) { return node->type == VN_GRAF_ANIMATION; }},
        {"3D Texture", [](Node node) { return node->type == VN_GRAF_TEXTURE3D; }},
        {"Texture",
         [](Node node) { return node->type == VN_GRAF_TEXTURE2D || node->type == VN_GRAF_TEXTURE3D; }},
        {"Material", [](Node node) { return node->type == VN_GRAF_MATERIAL; }},
        {"Light",
         [](Node node) {
             return node->type == VN_GRAF_SPOT || node->type == VN_GRAF_SPOT_INTEREST ||
                    node->type == VN_GRAF_POINT || node->type == VN_GRAF_INFINITE ||
                    node->type == VN_GRAF_SUN;
         }},
        {"Camera",
         [](Node node) { return node->type == VN_GRAF_CAMERA || node->type == VN_GRAF_CAMERA_INTEREST; }},
        {"Wave", [](Node node) { return node->type == VN_GRAF_WAVE; }}};
    const auto row = std::find_if(std::begin(rows), std::end(rows),
                                  [&](const auto &each) { return prompt.find(each.word) != prompt.npos; });
    // If no row fits, the loop below doesn't start, row is not dereferenced, and the result is
    // empty. Objects without a recorded point are left out, so callers can look up each returned
    // name in clickable.objects.
    std::vector<std::string> names;
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node && row != std::end(rows); node = node->next)
        if (const std::string name = nameOfIcon(node); row->suits(node) && clickable.objects.count(name))
            names.push_back(name);
    // Sorted so that a caller who takes the first suitable name doesn't depend on the order of the
    // list.
    std::ranges::sort(names);
    return names;
}
