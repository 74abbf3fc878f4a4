// The undo history: steps in the order in which they were done. A step holds one saved state, or all states that a
// command saved between VN_historyOpenCluster and VN_historyCloseCluster.

#include "core/model/history.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include <typeindex>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/updlist/resting.h"
#include "core/construction/live_surface.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/known_values.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/edits.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/scene_changes.h"
#include "core/model/history/state.h"
#include "core/model/history/step.h"
#include "core/model/model.h"
#include "core/model/on_scene.h"
#include "core/model/schematic.h"
#include "core/system/check.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/status.h"

using namespace history;

int32_t VN_historyActive = 0;

// Never destroyed: at the end of the process, the scene to which the steps belong has already been deleted.
static std::deque<Step> &steps = *new std::deque<Step>;
static size_t nbUndoable = 0; // number of steps that can be undone; the steps behind them can be redone
static int maxSteps = 50;
static bool isRecording = true;
static bool isGroupOpen = false, groupHasStep = false;
static std::optional<std::string> command;  // name of the user's command; none: no command is open
static std::vector<Setting> settingsBefore; // as they were before the command
static int frameBefore = 0;
static std::optional<Selection> selectedBefore;
static std::optional<HandValues> handValuesBefore;
static vn_Rests restsBefore;
// Undone steps that come back if the command turns out to change nothing
static std::deque<Step> &undoneSteps = *new std::deque<Step>;
static std::optional<vn_SchematicLayout> formerLayout; // before the step that is about to begin

// The scene to which the steps belong, as indexes in VN_elemDicts and VN_grafLists. Effects may work on other scenes
// meanwhile.
static int homeDict = -1, homeGraf = -1;

static bool isAtHome()
{
    return homeDict == VN_procData->dictIndex || !VN_elemdictExists(homeDict);
}

static void moveToCurrentScene()
{
    homeDict = VN_procData->dictIndex;
    homeGraf = VN_procData->grafIndex;
}

// Calls work() in the scene of the steps, since freeing a step also removes elements of that scene.
template <class Work>
static void atHome(const Work &work)
{
    if (isAtHome())
        return work();
    const vn_OnScene scene(homeDict, homeGraf);
    work();
}

void VN_historySetActive(int on)
{
    isRecording = on != 0;
    if (isRecording && steps.empty())
        moveToCurrentScene();
}

bool vn_historyIsActive()
{
    return isRecording;
}

bool history::records()
{
    return isRecording && !VN_historyActive && isAtHome();
}

void history::keepSchematicLayout()
{
    if (records() && !isGroupOpen)
        formerLayout = vn_schematicLayout();
}

int VN_historyOpenCluster()
{
    if (isGroupOpen)
        return 0;

    keepSchematicLayout();
    isGroupOpen = true;
    groupHasStep = false;
    return 1;
}

bool vn_historyClusterIsOpen()
{
    return isGroupOpen;
}

static void keepNewest(size_t count)
{
    while (steps.size() > count) {
        const Step oldest = std::move(steps.front());
        steps.pop_front();
        nbUndoable -= nbUndoable > 0;
    }
}

// Largest memory for all steps together. The newest step is always kept
static size_t maxBytes()
{
    static const size_t most = std::max(size_t(256) << 20, size_t(vn_usableMemory()) / 4);
    return most;
}

static size_t fewestReported = SIZE_MAX; // the smallest number of kept steps of which the user was informed

// Called when the newest step is complete.
static void limitSteps()
{
    keepNewest(size_t(maxSteps));
    if (steps.empty())
        return;
    steps.back().bytes = steps.back().sceneChanges ? steps.back().sceneChanges->bytes() : 0;
    for (const auto *states : {&steps.back().newObjects, &steps.back().states})
        for (const auto &state : *states)
            steps.back().bytes += state->bytes();
    size_t sum = 0, kept = 0;
    for (auto step = steps.rbegin(); step != steps.rend(); ++step, ++kept)
        if ((sum += step->bytes) > maxBytes() && kept > 0) {
            keepNewest(kept);
            if (kept < fewestReported)
                vn_printMessage(VN_SEVERITY_MESSAGE, "Memory is short: only the last %s be undone.",
                                kept == 1 ? "one can" : (std::to_string(kept) + " can").c_str());
            fewestReported = std::min(fewestReported, kept);
            return;
        }
}

int VN_historyCloseCluster()
{
    formerLayout.reset();
    if (isGroupOpen && groupHasStep)
        limitSteps();
    if (isGroupOpen && (groupHasStep || !isRecording))
        vn_countEdit();
    return std::exchange(isGroupOpen, false);
}

// The objects whose materials, textures and so on the newest step holds, since a command may ask about each of
// thousands of objects
namespace
{
struct SavedObjects {
    using Objects = std::unordered_set<const void *>;
    Objects created, parented, materials, textures, shapes, geometry;

    void add(const State &state)
    {
        created.insert(state.newObject());
        parented.insert(state.parentedModel());
        materials.insert(state.materialOwner());
        textures.insert(state.textureOwner());
        shapes.insert(state.shapeOwner());
        geometry.insert(state.geometryOwner());
    }
};
} // namespace
static SavedObjects &savedObjects = *new SavedObjects;

// Returns the step into which a state is saved
static Step &openStep()
{
    // After a new change, undone steps can't be redone. The newest is dropped first, since it may need objects of older
    // steps.
    while (steps.size() > nbUndoable) {
        Step undone = std::move(steps.back());
        steps.pop_back();
        if (command)
            undoneSteps.push_front(std::move(undone));
    }

    if (!VN_elemdictExists(homeDict))
        moveToCurrentScene();
    if (!isGroupOpen || !groupHasStep || steps.empty()) {
        savedObjects = {};
        Step &step = steps.emplace_back();
        step.name = command.value_or("");
        step.selectedBefore = selectedBefore;
        step.handValuesBefore = handValuesBefore;
        step.layout = formerLayout ? std::move(*formerLayout) : vn_schematicLayout();
        formerLayout.reset();
    }
    groupHasStep = true;
    nbUndoable = steps.size();
    return steps.back();
}

// A state that was just made equals the scene with the user's values. If it equals only the values that formulas show,
// its constructor lacks a vn_WithUsersValues.
static bool holdsUsersValues(const State &state)
{
    if (vn_hasUsersValues(vn_currentDict()) || !state.isIdle())
        return true;
    const vn_WithUsersValues users(vn_currentDict());
    return state.isIdle();
}

void history::save(std::unique_ptr<State> state)
{
    VN_CHECK(holdsUsersValues(*state));
    Step &step = openStep();
    savedObjects.add(*state);
    step.states.push_back(std::move(state));
    if (!isGroupOpen)
        limitSteps();
}

void history::saveFirst(std::unique_ptr<State> state)
{
    VN_CHECK(holdsUsersValues(*state));
    Step &step = openStep();
    savedObjects.add(*state);
    step.newObjects.push_back(std::move(state));
    if (!isGroupOpen)
        limitSteps();
}

static bool stepHolds(const SavedObjects::Objects &objects, const void *object)
{
    return isGroupOpen && groupHasStep && !steps.empty() && objects.contains(object);
}

bool history::stepHoldsNew(const void *object)
{
    return stepHolds(savedObjects.created, object);
}

bool history::stepHoldsMaterials(const void *model)
{
    return stepHolds(savedObjects.materials, model);
}

bool history::stepHoldsTextures(const void *owner)
{
    return stepHolds(savedObjects.textures, owner);
}

bool history::stepHoldsShapes(const void *model)
{
    return stepHolds(savedObjects.shapes, model);
}

bool history::stepHoldsGeometry(const void *model)
{
    return stepHolds(savedObjects.geometry, model);
}

bool history::stepHoldsParenting(const void *model)
{
    return stepHolds(savedObjects.parented, model);
}

static void forgetUndone()
{
    while (!undoneSteps.empty()) {
        const Step undone = std::move(undoneSteps.back());
        undoneSteps.pop_back();
    }
}

// The objects whose values later states hold. An earlier state of the same objects has to be kept together with them
class Subjects
{
  public:
    bool overlap(const State &state) const
    {
        const std::vector<Subject> own = of(state);
        return std::ranges::any_of(own, [this](const Subject &each) { return known.contains(each); });
    }
    void add(const State &state)
    {
        for (const Subject &each : of(state))
            known.insert(each);
    }

  private:
    using Subject = std::pair<std::type_index, const void *>;

    static std::vector<Subject> of(const State &state)
    {
        // Several kinds of states hold points, so they count as one kind here.
        if (const void *model = state.geometryOwner() ? state.geometryOwner() : state.shapeOwner())
            return {{typeid(State), model}};
        std::vector<Subject> all;
        for (const void *subject : state.subjects())
            all.emplace_back(typeid(state), subject);
        if (all.empty())
            all.emplace_back(typeid(state), nullptr);
        return all;
    }

    std::set<Subject> known;
};

static void dropUnchanged(std::vector<std::unique_ptr<State>> &states, Subjects &later)
{
    for (auto state = states.rbegin(); state != states.rend(); ++state) {
        const bool isLast = !later.overlap(**state);
        if (isLast)
            (*state)->shrink();
        if (isLast && (*state)->isIdle())
            state->reset();
        else
            later.add(**state);
    }
    std::erase(states, nullptr);
}

// Drops states that equal the present scene, and the step if it is empty. Then the steps undone before it can still be
// redone.
static void completeStep()
{
    if (groupHasStep && !steps.empty()) {
        Step &step = steps.back();
        Subjects later;
        dropUnchanged(step.states, later);
        dropUnchanged(step.newObjects, later);
        if (step.newObjects.empty() && step.states.empty() &&
            (!step.sceneChanges || step.sceneChanges->isIdle())) {
            if (!step.layout.boxes.empty())
                vn_schematicSetLayout(step.layout); // objects that came and went have moved other boxes
            steps.pop_back();
            nbUndoable = steps.size();
            groupHasStep = false;
        }
    }
    if (groupHasStep && !steps.empty()) {
        Step &step = steps.back();
        step.selectedAfter.emplace();
        step.handValuesAfter.emplace();
        step.frameBefore = frameBefore;
        step.frameAfter = VN_frameCurrent;
        step.movedByTime = vn_savedState(vn_currentDict()).values.movedInCommand(*vn_currentDict());
        if (frameBefore == VN_frameCurrent)
            step.rests = std::move(restsBefore);
    }
    selectedBefore.reset();
    handValuesBefore.reset();
    if (!groupHasStep)
        std::move(undoneSteps.begin(), undoneSteps.end(), std::back_inserter(steps));
    else
        forgetUndone();
    undoneSteps.clear();
}

void VN_historyDispose()
{
    atHome([] {
        forgetUndone();
        keepNewest(0);
    });
    settingsBefore.clear();
    forgetNewObjects();
    forgetScene();
    fewestReported = SIZE_MAX;
    groupHasStep = false; // a group that is open begins a new step
}

void vn_historyEndOfScene(int dictIndex)
{
    if (dictIndex == homeDict)
        VN_historyDispose();
}

int vn_historyLevels()
{
    return maxSteps;
}

int vn_historySteps()
{
    return int(nbUndoable);
}

void vn_historySetLevels(int levels)
{
    maxSteps = std::max(levels, 1);
    atHome([] { keepNewest(size_t(maxSteps)); });
}

Step *history::stepToReplay(bool redo)
{
    if (redo)
        return nbUndoable < steps.size() ? &steps[nbUndoable] : nullptr;
    return nbUndoable > 0 ? &steps[nbUndoable - 1] : nullptr;
}

void history::countReplayed(bool redo)
{
    nbUndoable += redo ? 1 : -1;
}

// ---- Commands of the user

bool history::commandIsOpen()
{
    return command.has_value();
}

const HandValues *history::handValuesBeforeCommand()
{
    return handValuesBefore ? &*handValuesBefore : nullptr;
}

void history::copySettingsBefore()
{
    settingsBefore.clear();
    selectedBefore.reset();
    handValuesBefore.emplace();
    if (records()) {
        settingsBefore = copySettings();
        watchScene();
        selectedBefore.emplace();
        vn_restNoteMoved(vn_currentDict());
        restsBefore = vn_savedState(vn_currentDict()).rests;
    }
    frameBefore = VN_frameCurrent;
}

void history::dropSettingsBefore()
{
    settingsBefore.clear();
    stopWatching();
}

// Saves changed settings in front of the step's other states: they were copied before the command began, so undo has to
// restore them last.
static void saveSettings()
{
    const bool isOtherFrame = frameBefore != VN_frameCurrent;
    {
        const vn_WithoutTime still(isOtherFrame ? vn_currentDict() : nullptr, vn_WithoutTime::COMMAND);
        std::erase_if(settingsBefore, [&](const Setting &each) {
            return (isOtherFrame && each.isOfEffect) || each.state->isIdle();
        });
    }
    if (records() && !settingsBefore.empty()) {
        Step &step = openStep();
        std::vector<std::unique_ptr<State>> states;
        for (Setting &each : settingsBefore)
            states.push_back(std::move(each.state));
        step.states.insert(step.states.begin(), std::make_move_iterator(states.begin()),
                           std::make_move_iterator(states.end()));
    }
    settingsBefore.clear();
}

// Saves changes that the command hasn't saved itself
static void saveSceneChanges()
{
    if (!records())
        return;
    if (std::unique_ptr<SceneChanges> sceneChanges = findSceneChanges();
        sceneChanges && (groupHasStep || !sceneChanges->isIdle()))
        openStep().sceneChanges = std::move(sceneChanges);
}

bool vn_historyBeginCommand(const char *name)
{
    if (!vn_currentDict() || !VN_historyOpenCluster()) // without a scene there is nothing to undo
        return false;
    const vn_WithUsersValues users(vn_currentDict());
    if (steps.empty())
        moveToCurrentScene();
    command = name ? name : "";
    copySettingsBefore();
    return true;
}

static void finishStep()
{
    vn_endEditedRelations();
    saveNewObjects();
    saveSettings();
    saveSceneChanges();
    completeStep();
}

void vn_historyEndCommand()
{
    {
        const vn_WithUsersValues users(vn_currentDict());
        finishStep();
        command.reset();
    }
    VN_historyCloseCluster();
}

bool vn_historyTakeBackCommand()
{
    if (!isRecording)
        return vn_historyEndCommand(), false;
    vn_historyEndCommand();
    if (!groupHasStep)
        return true;
    if (!VN_historyUndoRedo(VN_UNDO))
        return false;
    vn_historyForgetUndone();
    return true;
}

void vn_historyForgetUndone()
{
    while (steps.size() > nbUndoable) { // the newest first, as in openStep()
        const Step undone = std::move(steps.back());
        steps.pop_back();
    }
}

void vn_historyNextStep()
{
    if (!commandIsOpen())
        return;
    const vn_WithUsersValues users(vn_currentDict());
    finishStep();
    if (groupHasStep)
        limitSteps();
    groupHasStep = false;
    keepSchematicLayout();
    copySettingsBefore();
}

void vn_historyForgetChanges()
{
    if (!commandIsOpen())
        return;
    const vn_WithUsersValues users(vn_currentDict());
    copySettingsBefore();
}

void vn_historyNameStep(const char *what, const __VN_GrafNode *node, int count)
{
    const bool isToCome = command && !groupHasStep; // the command has no step yet
    if (!records() || (!isToCome && (steps.empty() || nbUndoable != steps.size())))
        return;
    std::string &name = isToCome ? *command : steps.back().name;
    const char *own = node ? VN_grafnodeGetName(const_cast<__VN_GrafNode *>(node)) : nullptr;
    const bool isInterest =
        node && (node->type == VN_GRAF_CAMERA_INTEREST || node->type == VN_GRAF_SPOT_INTEREST);
    name = what;
    if (node && count > 1)
        name += " of " + std::to_string(count) + " objects";
    else if (own)
        name += std::string(" of ") + own + (isInterest ? "'s interest" : "");
}

// ---- Objects

static const __VN_Elem *elementOf(const __VN_GrafNode *node)
{
    return VN_elemdictFindElemFromGrafNode(const_cast<__VN_GrafNode *>(node), /*chapter=*/nullptr,
                                           /*index=*/nullptr);
}

Object::Object(const __VN_GrafNode *node) : data(node->data), type(node->type)
{
    if (const __VN_Model *shown = vn_modelOf(node))
        serial = shown->serial;
    if (type != VN_GRAF_ANIMATION && type != VN_GRAF_SELECTION)
        return;
    const __VN_Elem *elem = elementOf(node);
    if (elem && elem->listNode)
        names = std::make_shared<vn_FileName>(elem->listNode);
}

__VN_GrafNode *Object::node() const
{
    __VN_GrafNode *node = data ? VN_findGlData(vn_currentGrafList(), data, type) : nullptr;
    const __VN_Model *shown = vn_modelOf(node);
    if (shown && shown->serial != serial)
        return nullptr;
    const __VN_Elem *elem = node && names ? elementOf(node) : nullptr;
    if (!names || (elem && elem->listNode && names->hasName(elem->listNode)))
        return node;
    const int chapter = VN_cid.id[vn_kindOfNode(type)];
    elem = VN_elemdictGetElem(vn_currentDict(), chapter,
                              VN_elemdictFindElemByPrjName(vn_currentDict(), chapter, /*skip=*/nullptr,
                                                           names->prefix.c_str(), names->name.c_str()));
    return elem ? elem->grafNode : nullptr;
}

bool Object::operator==(const Object &other) const
{
    return data == other.data && type == other.type && serial == other.serial &&
           (names && other.names ? names->name == other.names->name : !names == !other.names);
}

__VN_Model *Object::model() const
{
    const __VN_GrafNode *grafNode = node();
    return vn_modelOf(grafNode);
}
