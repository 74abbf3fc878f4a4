// The dialogs for the physical properties of what is selected: how a chain is simulated, what bodies are made of, how joints
// rub. They open for one item after the other, or once for all.

#include "editor/kinematics/dynamics_dialogs.h"

#include <algorithm>
#include <string>
#include <type_traits>
#include <variant>
#include <vector>

#include "core/anim/savekey.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/editor_calls.h"
#include "core/kinematics/dynamic_constraint/constraint_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"

// What the dialogs show. The check before a command fills it
static __VN_DynaChnVars chain;
static __VN_DynaMatterInfo matter;
static __VN_DynaJntInfo joint;
static bool oneByOne; // the items differ, and the user wants to see each

// What the check made for the dialogs to have something to show: it goes when the user gives nothing to it
static std::vector<__VN_Model *> prepared; // got their first properties
static bool gravityIsNew;

namespace
{
// Items, from 1; 0: the dialog has none
struct Buttons {
    int ok, cancel, okForAll, cancelForAll, standard, key;
};

struct Page {
    int number;
    Buttons buttons;
    std::vector<vn_RecordField> fields;
    bool (*fits)(const __VN_Model *model);
    void (*show)(const __VN_Model *model); // takes its values
    void (*give)(__VN_Model *model);
    void (*reset)();
    void (*key)(__VN_Model *model);
    void (*clicked)(__VN_Dialog *dialog); // before the first click, too
};
} // namespace

// ---- Chains

static void greyChain(__VN_Dialog *dialog)
{
    static constexpr struct {
        int check, first, last; // off it greys these
    } groups[] = {{6, 14, 14},  {7, 11, 13},  {7, 15, 15}, {18, 19, 22},
                  {23, 24, 25}, {23, 30, 31}, {23, 33, 33}};
    for (const auto &[check, first, last] : groups)
        for (int item = first; item <= last; ++item)
            VN_setStateGhost(dialog, item, !vn_itemIsOn(dialog, check));
    for (const int item : {8, 9, 10, 30, 31, 33}) // nothing reads them
        VN_setStateGhost(dialog, item, 1);
}

static void giveChain(__VN_Model *model)
{
    chain.fanDepth = std::clamp(chain.fanDepth, 1, 5);
    VN_dynachnvarCopy(&chain, model->chnVars, 0);
    VN_dynachnGeometryUpdate(model); // the weight is its own
    model->changed |= VN_CHANGED_DYNAMICS;
}

// ---- Matter

static constexpr float SMALLEST_DENSITY = 0.005f;

static void weigh(__VN_Dialog *dialog)
{
    for (const int item : {24, 25})
        VN_setStateGhost(dialog, item, 1);
    const float density = std::max(VN_getTexedFloat(dialog, 4), SMALLEST_DENSITY);
    VN_setTexed(dialog, 25, std::to_string(density * matter.volume).c_str());
}

// A joint is made of what its body is made of.
static void giveMatter(__VN_Model *model)
{
    matter.density = std::max(matter.density, SMALLEST_DENSITY);
    VN_dynamatterCopy(&matter, model->phyProps);
    if (const __VN_Model *body = vn_bodyOfJoint(model); body && body->phyProps)
        VN_dynamatterCopy(&matter, body->phyProps);
    VN_dynaGeometryUpdate(model);
    model->changed |= VN_CHANGED_DYNAMICS;
}

// The body may have got its own since the joint took them over.
static void showMatter(const __VN_Model *model)
{
    const __VN_Model *body = vn_bodyOfJoint(model);
    matter = body && body->phyProps ? *body->phyProps : *model->phyProps;
}

// ---- All three

static const Page &pageOf(int number)
{
    static const Page pages[] = {
        {6100,
         {1, 2, 3, 0, 4, 32},
         {{6, &chain.posLock},
          {7, &chain.rotLock},
          {8, &chain.posLockX},
          {9, &chain.posLockY},
          {10, &chain.posLockZ},
          {11, &chain.rotLockX},
          {12, &chain.rotLockY},
          {13, &chain.rotLockZ},
          {14, &chain.followTrans},
          {15, &chain.followRot},
          {17, &chain.gravityActive},
          {18, &chain.collisionActive},
          {20, &chain.contactKind, VN_CHOICE, VN_CONTACTKIND_SPHERE},
          {21, &chain.contactKind, VN_CHOICE, VN_CONTACTKIND_BOX},
          {22, &chain.contactKind, VN_CHOICE, VN_CONTACTKIND_GEOMETRY},
          {23, &chain.windActive},
          {24, &chain.windType, VN_CHOICE, 2},
          {25, &chain.windType, VN_CHOICE, 1},
          {27, &chain.geomUpdate},
          {30, &chain.fanDepth}},
         [](const __VN_Model *model) { return model->chnVars && !vn_isMovedByChain(model); },
         [](const __VN_Model *model) { VN_dynachnvarCopy(model->chnVars, &chain, 0); },
         giveChain,
         [] { VN_dynachnvarSetDefault(&chain, chain.posLock); },
         VN_savekeyDynamicSetup,
         greyChain},
        {6110,
         {22, 23, 21, 28, 19, 20},
         {{4, &matter.density},
          {8, &matter.elast},
          {12, &matter.mu_s},
          {16, &matter.mu_k},
          {24, &matter.volume},
          {25, &matter.mass},
          {29, &matter.contactKind, VN_CHOICE, VN_CONTACTKIND_GEOMETRY},
          {30, &matter.contactKind, VN_CHOICE, VN_CONTACTKIND_BOX},
          {31, &matter.contactKind, VN_CHOICE, VN_CONTACTKIND_SPHERE},
          {32, &matter.contactKind, VN_CHOICE, VN_CONTACTKIND_CHAIN}},
         [](const __VN_Model *model) { return model->phyProps != nullptr; },
         showMatter,
         giveMatter,
         [] { VN_dynamatterSetDefault(&matter); },
         VN_savekeyPhysicalProps,
         weigh},
        {6120,
         {1, 2, 16, 17, 0, 0},
         {{5, &joint.friction[0]}, {9, &joint.friction[1]}, {13, &joint.friction[2]}},
         [](const __VN_Model *model) { return model->jntInfo && !vn_isMovedByChain(model); },
         [](const __VN_Model *model) { joint = *model->jntInfo; },
         [](__VN_Model *model) {
             *model->jntInfo = joint;
             model->changed |= VN_CHANGED_DYNAMICS;
         },
         [] { VN_dynajntpropSetDefault(&joint); },
         nullptr,
         [](__VN_Dialog *) {}}};
    return number == 6100 ? pages[0] : number == 6110 ? pages[1] : pages[2];
}

// What is attached to a selected joint belongs to it.
static std::vector<__VN_GrafNode *> selectedNodes()
{
    std::vector<__VN_GrafNode *> nodes;
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next) {
        __VN_Model *model = vn_grafnodeModel(node);
        if (!model || node->selected == VN_SELECTED_NOT)
            continue;
        const __VN_Model *top = model;
        while (top->father && top->father->type != VN_MODELTYPE_JOINT)
            top = top->father;
        const __VN_GrafNode *above = model->type != VN_MODELTYPE_JOINT && top->father
                                         ? VN_findGlData(vn_currentGrafList(), top->father, VN_GRAF_MODEL)
                                         : nullptr;
        if (!above || above->selected == VN_SELECTED_NOT)
            nodes.push_back(node);
    }
    return nodes;
}

struct Item {
    __VN_GrafNode *node;
    __VN_GrafNode *selected; // that stands for it
};

// Those that the page is about. A root has no matter itself: it stands for the joints of its chain.
static std::vector<Item> itemsFor(const Page &page)
{
    std::vector<Item> items;
    const auto add = [&](__VN_GrafNode *node, __VN_GrafNode *selected) {
        if (node && page.fits(vn_grafnodeModel(node)) &&
            std::ranges::find(items, node, &Item::node) == items.end())
            items.push_back({node, selected});
    };
    for (__VN_GrafNode *node : selectedNodes()) {
        const __VN_Model *model = vn_grafnodeModel(node);
        if (page.number == 6110 && vn_modelIsChainRoot(model))
            vn_eachBody(model, [&](__VN_Model *joint) {
                add(VN_findGlData(vn_currentGrafList(), joint, VN_GRAF_MODEL), node);
            });
        else
            add(node, node);
    }
    return items;
}

static bool isAnythingSelected()
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next)
        if (node->selected != VN_SELECTED_NOT)
            return true;
    return false;
}

static void give(const Page &page, __VN_Model *model)
{
    page.give(model);
    if (std::erase_if(prepared, [=](__VN_Model *top) { return VN_modelIsFather(top, model) != 0; }))
        gravityIsNew = false;
}

static void takeBackPrepared()
{
    for (__VN_Model *model : prepared)
        vn_dynaPropertiesRemove(model);
    VN_GrafList *list = vn_currentGrafList();
    if (__VN_Model *gravity = gravityIsNew ? vn_defaultGravity() : nullptr) {
        const int recorded = vn_historyIsActive(); // it has never been there for the user
        VN_historySetActive(0);
        VN_graflistDeleteGrafnode(list, VN_findGlData(list, gravity, VN_GRAF_MODEL));
        VN_historySetActive(recorded);
    }
    prepared.clear();
    gravityIsNew = false;
}

// False: one of them can't have any, and the user knows why
static bool prepare(const std::vector<__VN_GrafNode *> &nodes)
{
    prepared.clear();
    const bool hadGravity = vn_defaultGravity() != nullptr;
    bool areSound = true;
    for (__VN_GrafNode *node : nodes) {
        __VN_Model *model = vn_grafnodeModel(node);
        const bool isNew = !model->chnVars && !model->phyProps;
        areSound = areSound && vn_dynaConfigurationCheck(model);
        if (isNew && (model->chnVars || model->phyProps))
            prepared.push_back(model);
    }
    gravityIsNew = !hadGravity && vn_defaultGravity();
    return areSound;
}

static std::vector<float> shownValues(const Page &page)
{
    std::vector<float> values;
    for (const vn_RecordField &field : page.fields)
        values.push_back(std::visit([](const auto *value) { return float(*value); }, field.value));
    return values;
}

// What all fields of the page say of a model
static std::vector<float> valuesOf(const Page &page, const __VN_Model *model)
{
    page.show(model);
    std::vector<float> values = shownValues(page);
    if (page.number == 6110)
        values[4] = values[5] = 0; // volume and mass are no matter of choice
    return values;
}

// The dialog of matter makes things physical, and joints by the root of their chain.
static const char *whyNothingFits(const Page &page)
{
    for (const __VN_GrafNode *node : selectedNodes()) {
        const __VN_Model *model = vn_grafnodeModel(node);
        if (model->chnVars || model->phyProps)
            continue;
        if (model->type == VN_MODELTYPE_JOINT)
            return "Not physical yet: use \"Matter...\" on the chain's root.";
        if (page.number != 6110 && !vn_isMovedByChain(model))
            return "Not physical yet: use \"Matter...\" on it first.";
    }
    return "No valid item among those selected.";
}

static int checkValidity(int number)
{
    const Page &page = pageOf(number);
    if (!isAnythingSelected()) {
        displayStatusWarning("An item must be selected.");
        return 0;
    }
    if (number == 6110) {
        if (!prepare(selectedNodes()))
            return 0;
        vn_eachChain([](__VN_GrafNode *, __VN_Model *each) { VN_dynachnSetChnListPtrs(each); });
    }

    oneByOne = false;
    std::vector<float> first;
    bool isAny = false;
    for (const Item &item : itemsFor(page)) {
        const std::vector<float> values = valuesOf(page, vn_grafnodeModel(item.node));
        oneByOne |= isAny && values != first;
        if (!isAny)
            first = values;
        isAny = true;
    }
    if (!isAny) {
        displayStatusWarning(whyNothingFits(page));
        return 0;
    }
    if (!oneByOne)
        return 1;

    const int answer =
        VN_dialogRequest3("Some items have different properties.", "Press Edit to edit them, or Default",
                          "to overwrite them with default values.", "Edit", "Default", "Cancel");
    oneByOne = answer == 0;
    if (answer == 1)
        page.reset();
    return answer == 0 || answer == 1;
}

int vn_dynadialogCheckValidity(int number)
{
    const int goesOn = checkValidity(number);
    if (!goesOn) {
        takeBackPrepared();
        vn_refreshAll();
    }
    return goesOn;
}

enum Answer { TAKE, LEAVE, TAKE_FOR_ALL, LEAVE_ALL };

// What the user has changed in a dialog, field by field
struct Change {
    const vn_RecordField *field;
    float value;
};

static std::vector<Change> changesSince(const Page &page, const std::vector<float> &before)
{
    const std::vector<float> now = shownValues(page);
    std::vector<Change> changes;
    for (size_t i = 0; i < now.size(); ++i)
        if (before.empty() || before[i] != now[i])
            changes.push_back({&page.fields[i], now[i]});
    return changes;
}

static void showWith(const Page &page, const __VN_Model *model, const std::vector<Change> &changes)
{
    page.show(model);
    for (const Change &change : changes)
        std::visit([&](auto *value) { *value = std::remove_pointer_t<decltype(value)>(change.value); },
                   change.field->value);
}

// named: whose name the title tells
static Answer ask(const Page &page, __VN_Model *model, __VN_GrafNode *named, std::vector<Change> *changes)
{
    __VN_Dialog *dialog = VN_dialogOpen(page.number);
    if (!dialog)
        return LEAVE;
    const std::string title = dialog->title ? dialog->title : "";
    const char *name = VN_grafnodeGetName(named);
    VN_setTitle(dialog, (title + ": " + (name ? name : "")).c_str());

    if (page.number == 6110) {
        VN_dynaGeometryUpdate(model);
        matter.volume = model->phyProps->volume;
        matter.mass = matter.density * matter.volume;
    }
    const Buttons &buttons = page.buttons;
    dialog->source = model;
    dialog->sourceKind = VN_SOURCE_MODEL;
    vn_recordShow(dialog, page.fields);
    page.clicked(dialog);
    vn_recordStore(dialog, page.fields); // numbers as they are shown
    std::vector<float> before = shownValues(page);
    VN_dialogDraw(dialog);
    for (;;) {
        const int item = VN_dialogGetEvent(dialog);
        if (item <= 0)
            continue;
        const Answer answer = item == buttons.ok             ? TAKE
                              : item == buttons.okForAll     ? TAKE_FOR_ALL
                              : item == buttons.cancelForAll ? LEAVE_ALL
                                                             : LEAVE;
        if (answer != LEAVE || item == buttons.cancel) {
            if (answer == TAKE || answer == TAKE_FOR_ALL)
                vn_recordStore(dialog, page.fields);
            *changes = changesSince(page, before);
            dialog->source = nullptr;
            dialog->sourceKind = VN_SOURCE_NONE;
            VN_dialogClose(dialog);
            VN_setTitle(dialog, title.c_str());
            return answer;
        }
        if (item == buttons.standard) {
            before.clear(); // all of them are meant
            page.reset();
            vn_recordShow(dialog, page.fields);
        } else if (item == buttons.key) {
            vn_recordStore(dialog, page.fields);
            give(page, model);
            page.key(model);
            vn_refreshFcurves();
        } else {
            vn_recordClick(dialog, page.fields, item);
        }
        page.clicked(dialog);
    }
}

void vn_doDialogDynamics(int number)
{
    const Page &page = pageOf(number);
    Answer answer = LEAVE;
    const __VN_GrafNode *answered = nullptr;
    std::vector<Change> changes;
    for (const auto &[node, selected] : itemsFor(page)) {
        __VN_Model *model = vn_grafnodeModel(node);
        // The joints of a chain that are alike are one question.
        if (answer != TAKE_FOR_ALL && (oneByOne || selected != answered)) {
            answered = selected;
            if (oneByOne)
                page.show(model);
            // It shows unselected while its dialog is open.
            const VN_SelectState state = node->selected;
            node->selected = VN_SELECTED_NOT;
            vn_refreshAll();
            answer = ask(page, model, oneByOne ? node : selected, &changes);
            node->selected = state;
        } else if (answer == TAKE_FOR_ALL && oneByOne) {
            showWith(page, model, changes); // what nobody touched stays its own
        }
        if (answer == TAKE || answer == TAKE_FOR_ALL) {
            give(page, model);
            if (model->chnVars) // chains of older scenes lack the relation that keeps their settings
                VN_edElementSetDynamics(model, vn_dynamicsHolder(model));
        }
        if (answer == LEAVE_ALL)
            break;
    }
    takeBackPrepared();
    vn_refreshAll();
}
