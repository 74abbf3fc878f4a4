// The dialogs for the physical properties of the selection: the simulation of chains, the matter of bodies, and the
// friction of joints. They open for each item in turn, or once for all.

#include "editor/kinematics/dynamics_dialogs.h"

#include <algorithm>
#include <string>
#include <type_traits>
#include <unordered_set>
#include <variant>
#include <vector>

#include "core/anim/savekey.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/dynamic_constraint/constraint_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/chain_settings.h"
#include "dialogs/joint.h"
#include "dialogs/matter.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"

// Values that the dialogs show. The check before a command sets them.
static __VN_DynaChnVars chain;
static __VN_DynaMatterInfo matter;
static __VN_DynaJntInfo joint;
static bool oneByOne; // the items differ, and the user wants to edit each

// Properties that the check has added so that the dialogs can show them. They are removed if the user doesn't set any.
static std::vector<__VN_Model *> prepared; // models that had no properties before
static bool gravityIsNew;

namespace
{
// Items that only some dialogs have; 0: not there
struct Buttons {
    int ok, cancel, okForAll, cancelForAll, standard, key;
};

struct Page {
    int number;
    Buttons buttons;
    std::vector<vn_RecordField> fields;
    bool (*fits)(const __VN_Model *model);
    void (*readFrom)(const __VN_Model *model); // reads the values of the model
    void (*writeTo)(__VN_Model *model);       // writes the values to the model
    void (*reset)();
    void (*key)(__VN_Model *model);
    void (*update)(
        __VN_Dialog *dialog); // greys items and shows computed numbers, at the start and after each click
};
} // namespace

// ---- Chains

static void greyChain(__VN_Dialog *dialog)
{
    using enum dialogs::chain_settings::Item;
    static constexpr struct {
        int check, first, last; // if the check box is off, these items are greyed
    } groups[] = {{ATTACHED, FOLLOW_TRANSLATION, FOLLOW_TRANSLATION},
                  {FIXED_ROTATION, FIXED_X, FIXED_Z},
                  {FIXED_ROTATION, FOLLOW_ROTATION, FOLLOW_ROTATION},
                  {COLLISIONS, CONTACT, GEOMETRY},
                  {WIND, PER_FACE, PER_BODY},
                  {WIND, FAN_DEPTH, FAN_DEPTH_ARROWS},
                  {WIND, FAN_DEPTH_LABEL, FAN_DEPTH_LABEL}};
    for (const auto &[check, first, last] : groups)
        for (int item = first; item <= last; ++item)
            VN_setStateGhost(dialog, item, !vn_itemIsOn(dialog, check));
    for (const int item : {ATTACHED_X, ATTACHED_Y, ATTACHED_Z, FAN_DEPTH, FAN_DEPTH_ARROWS,
                           FAN_DEPTH_LABEL}) // these aren't used
        VN_setStateGhost(dialog, item, 1);
}

static void writeChain(__VN_Model *model)
{
    chain.fanDepth = std::clamp(chain.fanDepth, 1, 5);
    VN_dynachnvarCopy(&chain, model->chnVars, VN_KEEP_SIMULATION);
    VN_dynachnGeometryUpdate(model); // the weight isn't copied, but follows from the geometry
    model->changed |= VN_CHANGED_DYNAMICS;
}

// ---- Matter

static constexpr float SMALLEST_DENSITY = 0.005f;

static void weigh(__VN_Dialog *dialog)
{
    using enum dialogs::matter::Item;
    for (const int item : {VOLUME, MASS})
        VN_setStateGhost(dialog, item, 1);
    const float density = std::max(VN_getTexedFloat(dialog, DENSITY), SMALLEST_DENSITY);
    VN_setTexed(dialog, MASS, std::to_string(density * matter.volume).c_str());
}

// Sets the matter of a model. The body of a joint gets the same matter.
static void writeMatter(__VN_Model *model)
{
    matter.density = std::max(matter.density, SMALLEST_DENSITY);
    VN_dynamatterCopy(&matter, model->phyProps);
    if (const __VN_Model *body = vn_bodyOfJoint(model); body && body->phyProps)
        VN_dynamatterCopy(&matter, body->phyProps);
    VN_dynaGeometryUpdate(model);
    model->changed |= VN_CHANGED_DYNAMICS;
}

// Reads the matter of a joint from its body, which may have changed since the joint got it.
static void readMatter(const __VN_Model *model)
{
    const __VN_Model *body = vn_bodyOfJoint(model);
    matter = body && body->phyProps ? *body->phyProps : *model->phyProps;
}

// ---- All three

static Page chainPage()
{
    using enum dialogs::chain_settings::Item;
    return {DIALOG,
            {OK, CANCEL, OK_FOR_ALL, 0, DEFAULT, KEY},
            {{ATTACHED, &chain.posLock},
             {FIXED_ROTATION, &chain.rotLock},
             {ATTACHED_X, &chain.posLockX},
             {ATTACHED_Y, &chain.posLockY},
             {ATTACHED_Z, &chain.posLockZ},
             {FIXED_X, &chain.rotLockX},
             {FIXED_Y, &chain.rotLockY},
             {FIXED_Z, &chain.rotLockZ},
             {FOLLOW_TRANSLATION, &chain.followTrans},
             {FOLLOW_ROTATION, &chain.followRot},
             {GRAVITY, &chain.gravityActive},
             {COLLISIONS, &chain.collisionActive},
             {SINGLE_POINT, &chain.contactKind, VN_CHOICE, VN_CONTACTKIND_SPHERE},
             {BOUNDING_BOX, &chain.contactKind, VN_CHOICE, VN_CONTACTKIND_BOX},
             {GEOMETRY, &chain.contactKind, VN_CHOICE, VN_CONTACTKIND_GEOMETRY},
             {WIND, &chain.windActive},
             {PER_FACE, &chain.windType, VN_CHOICE, VN_WIND_ON_POLYGONS},
             {PER_BODY, &chain.windType, VN_CHOICE, VN_WIND_ON_BODY},
             {UPDATE_GEOMETRY, &chain.geomUpdate},
             {FAN_DEPTH, &chain.fanDepth}},
            [](const __VN_Model *model) { return model->chnVars && !vn_isMovedByChain(model); },
            [](const __VN_Model *model) { VN_dynachnvarCopy(model->chnVars, &chain, VN_KEEP_SIMULATION); },
            writeChain,
            [] { VN_dynachnvarSetDefault(&chain, chain.posLock); },
            VN_savekeyDynamicSetup,
            greyChain};
}

static Page matterPage()
{
    using enum dialogs::matter::Item;
    return {DIALOG,
            {OK, CANCEL, OK_FOR_ALL, CANCEL_ALL, DEFAULT, KEY},
            {{DENSITY, &matter.density},
             {ELASTICITY, &matter.elast},
             {STATIC_FRICTION, &matter.mu_s},
             {KINETIC_FRICTION, &matter.mu_k},
             {VOLUME, &matter.volume},
             {MASS, &matter.mass},
             {GEOMETRY, &matter.contactKind, VN_CHOICE, VN_CONTACTKIND_GEOMETRY},
             {BOUNDING_BOX, &matter.contactKind, VN_CHOICE, VN_CONTACTKIND_BOX},
             {SINGLE_POINT, &matter.contactKind, VN_CHOICE, VN_CONTACTKIND_SPHERE},
             {AS_THE_CHAIN, &matter.contactKind, VN_CHOICE, VN_CONTACTKIND_AS_CHAIN}},
            [](const __VN_Model *model) { return model->phyProps != nullptr; },
            readMatter,
            writeMatter,
            [] { VN_dynamatterSetDefault(&matter); },
            VN_savekeyPhysicalProps,
            weigh};
}

static Page jointPage()
{
    using enum dialogs::joint::Item;
    return {DIALOG,
            {OK, CANCEL, OK_FOR_ALL, CANCEL_ALL, 0, 0},
            {{FRICTION_X, &joint.friction[0]},
             {FRICTION_Y, &joint.friction[1]},
             {FRICTION_Z, &joint.friction[2]}},
            [](const __VN_Model *model) { return model->jntInfo && !vn_isMovedByChain(model); },
            [](const __VN_Model *model) { joint = *model->jntInfo; },
            [](__VN_Model *model) {
                *model->jntInfo = joint;
                model->changed |= VN_CHANGED_DYNAMICS;
            },
            [] { VN_dynajntpropSetDefault(&joint); },
            nullptr,
            [](__VN_Dialog *) {}};
}

static const Page &pageOf(int number)
{
    static const Page pages[] = {chainPage(), matterPage(), jointPage()};
    return *std::ranges::find(pages, number, &Page::number);
}

// Returns the selected nodes, without those attached to a selected joint, which belong to the joint. Chains that hang
// from it don't.
static std::vector<__VN_GrafNode *> selectedNodes()
{
    std::vector<__VN_GrafNode *> nodes;
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list)) {
        __VN_Model *model = vn_modelOf(node);
        if (!model || node->selected == VN_SELECTED_NOT)
            continue;
        const __VN_Model *top = model;
        while (top->father && top->father->type != VN_MODELTYPE_JOINT)
            top = top->father;
        const __VN_GrafNode *above = model->type != VN_MODELTYPE_JOINT && top->father
                                         ? VN_findGlData(vn_currentGrafList(), top->father, VN_GRAF_MODEL)
                                         : nullptr;
        if (!above || above->selected == VN_SELECTED_NOT || vn_modelIsChainRoot(model))
            nodes.push_back(node);
    }
    return nodes;
}

namespace
{
struct Item {
    __VN_GrafNode *node;
    __VN_GrafNode *selected; // the selected node that it belongs to
};
} // namespace

// Returns the items for a page. A root has no matter itself, so it is replaced by the joints of its chain.
static std::vector<Item> itemsFor(const Page &page)
{
    std::vector<Item> items;
    std::unordered_set<const __VN_GrafNode *> known;
    const auto add = [&](__VN_GrafNode *node, __VN_GrafNode *selected) {
        if (node && page.fits(vn_modelOf(node)) && known.insert(node).second)
            items.push_back({node, selected});
    };
    for (__VN_GrafNode *node : selectedNodes()) {
        const __VN_Model *model = vn_modelOf(node);
        if (page.number == dialogs::matter::DIALOG && vn_modelIsChainRoot(model))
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
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (node->selected != VN_SELECTED_NOT)
            return true;
    return false;
}

static void writeTo(const Page &page, __VN_Model *model)
{
    page.writeTo(model);
    if (std::erase_if(prepared, [=](__VN_Model *top) { return VN_modelIsFather(top, model) != 0; }))
        gravityIsNew = false;
}

static void takeBackPrepared()
{
    for (__VN_Model *model : prepared)
        vn_dynaPropertiesRemove(model);
    VN_GrafList *list = vn_currentGrafList();
    if (__VN_Model *gravity = gravityIsNew ? vn_defaultGravity() : nullptr) {
        const bool recorded = vn_historyIsActive(); // not recorded, as the user has never seen it
        VN_historySetActive(0);
        VN_graflistDeleteGrafnode(list, VN_findGlData(list, gravity, VN_GRAF_MODEL));
        VN_historySetActive(recorded);
    }
    prepared.clear();
    gravityIsNew = false;
}

// Adds missing properties. Returns false if a model can't have any, and tells the user.
static bool prepare(const std::vector<__VN_GrafNode *> &nodes)
{
    prepared.clear();
    const bool hadGravity = vn_defaultGravity() != nullptr;
    bool canSimulate = true;
    for (__VN_GrafNode *node : nodes) {
        __VN_Model *model = vn_modelOf(node);
        const bool isNew = !model->chnVars && !model->phyProps;
        canSimulate = canSimulate && vn_dynaConfigurationCheck(model);
        if (isNew && (model->chnVars || model->phyProps))
            prepared.push_back(model);
    }
    gravityIsNew = !hadGravity && vn_defaultGravity();
    return canSimulate;
}

static std::vector<float> shownValues(const Page &page)
{
    std::vector<float> values;
    for (const vn_RecordField &field : page.fields)
        values.push_back(std::visit([](const auto *value) { return float(*value); }, field.value));
    return values;
}

// Returns the values of all fields of the page for a model.
static std::vector<float> valuesOf(const Page &page, const __VN_Model *model)
{
    page.readFrom(model);
    matter.volume = matter.mass = 0; // not set by the user, but computed from the shape
    return shownValues(page);
}

// Returns why the page has no items. The dialog for matter makes models physical; joints get it by the root of their
// chain.
static const char *whyNothingFits(const Page &page)
{
    for (const __VN_GrafNode *node : selectedNodes()) {
        const __VN_Model *model = vn_modelOf(node);
        if (model->chnVars || model->phyProps)
            continue;
        if (model->type == VN_MODELTYPE_JOINT)
            return "Not physical yet: use \"Matter...\" on the chain's root.";
        if (page.number != dialogs::matter::DIALOG && !vn_isMovedByChain(model))
            return "Not physical yet: use \"Matter...\" on it first.";
    }
    return "No valid item among those selected.";
}

static bool prepareAndAsk(int number)
{
    const Page &page = pageOf(number);
    if (!isAnythingSelected()) {
        displayStatusWarning("An item must be selected.");
        return false;
    }
    if (number == dialogs::matter::DIALOG) {
        if (!prepare(selectedNodes()))
            return false;
        vn_eachChain([](__VN_GrafNode *, __VN_Model *each) { VN_dynachnSetChnListPtrs(each); });
    }

    oneByOne = false;
    std::vector<float> first;
    bool hasItems = false;
    for (const Item &item : itemsFor(page)) {
        const std::vector<float> values = valuesOf(page, vn_modelOf(item.node));
        oneByOne |= hasItems && values != first;
        if (!hasItems)
            first = values;
        hasItems = true;
    }
    if (!hasItems) {
        displayStatusWarning(whyNothingFits(page));
        return false;
    }
    if (!oneByOne)
        return true;

    const int answer =
        VN_dialogRequest3("Some items have different properties.", "Press Edit to edit them, or Default",
                          "to overwrite them with default values.", "Edit", "Default", "Cancel");
    oneByOne = answer == 0;
    if (answer == 1)
        page.reset();
    return answer == 0 || answer == 1;
}

int vn_dynadialogCheckValidity(int dialog)
{
    const bool canOpen = prepareAndAsk(dialog);
    if (!canOpen)
        takeBackPrepared();
    return canOpen;
}

namespace
{
enum Answer { ACCEPTED, CANCELLED, ACCEPTED_FOR_ALL, ALL_CANCELLED };

// A field that the user has changed in a dialog
struct Change {
    const vn_RecordField *field;
    float value;
};
} // namespace

static std::vector<Change> changesSince(const Page &page, const std::vector<float> &before)
{
    const std::vector<float> values = shownValues(page);
    std::vector<Change> changes;
    for (size_t i = 0; i < values.size(); ++i)
        if (before.empty() || before[i] != values[i])
            changes.push_back({&page.fields[i], values[i]});
    return changes;
}

static void readWithChanges(const Page &page, const __VN_Model *model, const std::vector<Change> &changes)
{
    page.readFrom(model);
    for (const Change &change : changes)
        std::visit([&](auto *value) { *value = std::remove_pointer_t<decltype(value)>(change.value); },
                   change.field->value);
}

// named: the node whose name is in the title
static Answer ask(const Page &page, __VN_Model *model, __VN_GrafNode *named, std::vector<Change> *changes)
{
    __VN_Dialog *dialog = VN_dialogOpen(page.number);
    if (!dialog)
        return CANCELLED;
    const std::string title = dialog->title ? dialog->title : "";
    const char *name = VN_grafnodeGetName(named);
    VN_setTitle(dialog, (title + ": " + (name ? name : "")).c_str());

    if (page.number == dialogs::matter::DIALOG) {
        VN_dynaGeometryUpdate(model);
        matter.volume = model->phyProps->volume;
        matter.mass = matter.density * matter.volume;
    }
    const Buttons &buttons = page.buttons;
    dialog->source = model;
    dialog->sourceKind = VN_SOURCE_MODEL;
    vn_recordShow(dialog, page.fields);
    page.update(dialog);
    vn_recordStore(dialog, page.fields); // read back, as the fields show rounded numbers
    std::vector<float> before = shownValues(page);
    VN_dialogDraw(dialog);
    for (;;) {
        const int item = VN_dialogGetEvent(dialog);
        if (item <= 0)
            continue;
        const Answer answer = item == buttons.ok             ? ACCEPTED
                              : item == buttons.okForAll     ? ACCEPTED_FOR_ALL
                              : item == buttons.cancelForAll ? ALL_CANCELLED
                                                             : CANCELLED;
        if (answer != CANCELLED || item == buttons.cancel) {
            if (answer == ACCEPTED || answer == ACCEPTED_FOR_ALL)
                vn_recordStore(dialog, page.fields);
            *changes = changesSince(page, before);
            dialog->source = nullptr;
            dialog->sourceKind = VN_SOURCE_NONE;
            VN_dialogClose(dialog);
            VN_setTitle(dialog, title.c_str());
            return answer;
        }
        if (item == buttons.standard) {
            before.clear(); // all values count as changed
            page.reset();
            vn_recordShow(dialog, page.fields);
        } else if (item == buttons.key) {
            vn_recordStore(dialog, page.fields);
            writeTo(page, model);
            page.key(model);
        } else {
            vn_recordClick(dialog, page.fields, item);
        }
        page.update(dialog);
    }
}

void vn_doDialogDynamics(int dialog)
{
    const Page &page = pageOf(dialog);
    Answer answer = CANCELLED;
    const __VN_GrafNode *answered = nullptr;
    std::vector<Change> changes;
    for (const auto &[node, selected] : itemsFor(page)) {
        __VN_Model *model = vn_modelOf(node);
        // If all joints of a chain are alike, ask only once for the chain.
        if (answer != ACCEPTED_FOR_ALL && (oneByOne || selected != answered)) {
            answered = selected;
            if (oneByOne)
                page.readFrom(model);
            // Show the node as not selected while its dialog is open.
            const TemporaryValue unselected(node->selected, VN_SELECTED_NOT);
            answer = ask(page, model, oneByOne ? node : selected, &changes);
        } else if (answer == ACCEPTED_FOR_ALL && oneByOne) {
            readWithChanges(page, model, changes); // values that the user didn't change stay as they are
        }
        if (answer == ACCEPTED || answer == ACCEPTED_FOR_ALL) {
            writeTo(page, model);
            if (model->chnVars) // chains of older scenes lack the relation that stores their settings
                VN_edElementSetDynamics(model, vn_dynamicsHolder(model));
        }
        if (answer == ALL_CANCELLED)
            break;
    }
    takeBackPrepared();
}
