/*
 * Runs the connections of a channel setup as expressions in the scene, samples the parameters they
 * drive and turns the samples into f-curve keys. start comes first: it gives each driver an
 * element and installs the connections that may run. During the run, evaluate updates the scene,
 * and the recording methods then append samples to the current pass of each connection. The shared
 * state is the list of connections, where a negative serial means that the expression is not
 * installed at the moment. keep writes the keys; the destructor removes the remaining expressions
 * and resets the parameters whose values were not kept.
 */
#include "editor/devices/live_connections.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/anim/access_info.h"
#include "core/anim/attribute_value.h"
#include "core/anim/expression.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/channel/setup.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/settings.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/system/errors.h"
#include "core/system/status.h"

LiveConnections::LiveConnections(_vn_Chns &channels) : setup(channels)
{
    for (_vn_ChnDrv &driver : setup.drivers)
        for (_vn_ChnDof &dof : driver.dofs)
            dof.silent =
                false; // left from an earlier run: only drivers reset it, and takes are played without them
}

// ---- Start

bool LiveConnections::canRun(const channel_item_strct &connection) const
{
    // Reading channels needs capture to be on, and driving one needs control. A connection to an
    // object's parameter also needs the object to be selected, which is why followSelection has to
    // test all connections again; channels and settings do not depend on the selection.
    const bool drivesChannel = vn_chnIsChannel(vn_chnTarget(connection));
    if (!connection.active || !connection.valid || (!setup.capture && vn_chnReads(connection, {-1, -1})) ||
        (!setup.control && drivesChannel))
        return false;
    // One switched-off driver is enough to rule the connection out, whether it is read or driven.
    for (int i = 0; i < int(setup.drivers.size()); ++i)
        if (!setup.drivers[size_t(i)].on && vn_chnUses(connection, {i, -1}))
            return false;
    return drivesChannel || vn_chnDrivesSetting(connection) || vn_chnIsSelected(vn_chnDrivenNode(connection));
}

static VN_ElemList &driverElements()
{
    return vn_currentDict()->chapters[chapters::channelDrivers];
}

void LiveConnections::addDrivers()
{
    driverElements().kind = VN_STORED_IN_DATABASE;
    for (int i = 0; i < int(setup.drivers.size()); ++i)
        refs.push_back({&setup, i});
    // A second loop, because the elements receive the addresses of the entries: refs has to be
    // complete first, so that no push_back can move an entry that is already in use.
    for (_vn_ChnDrvRef &ref : refs)
        VN_elemdictAddElem(vn_currentDict(), chapters::channelDrivers,
                           vn_dbListNodeNamed(nullptr, vn_chnDriverName(setup, ref.driver).c_str()), &ref);
}

// Replaces a channel by a parameter of its driver's element. Any type of parameter will do, as it only decides where
// the relations are stored.
static void replaceByParameter(VN_ExpNopNode *leaf)
{
    // The channel {2, 5} becomes a parameter of element 2 with access {5, 0, 0}, which relies on
    // addDrivers adding the elements in the order of the drivers. Both numbers are read before the
    // swap, which leaves the old contents in the temporary tree.
    const vn_ExpTree fresh = vn_expNewLeaf(VN_EXPNOP_ARG);
    VN_ExpArgNode &arg = *fresh->leaf->data.arg;
    arg.chapter = chapters::channelDrivers;
    arg.elemIndex = leaf->data.pair[0];
    arg.fcvType = VN_FCV_MODEL_TRANSLATION_X;
    arg.access = {leaf->data.pair[1], 0, 0};
    std::swap(*leaf, *fresh->leaf);
}

// Reads a parameter. withAdded false: subtracts what other formulas add, since they will add it again.
static bool valueOf(__VN_Elem *elem, const VN_ExpArgNode &parameter, bool withAdded, float *value)
{
    VN_AttributeValue read = {};
    if (!VN_edElementStaticValueGet(elem, parameter.chapter, parameter.fcvType, &parameter.access, &read,
                                    parameter.name))
        return false;
    *value = VN_getAttrValInFloat(&read);
    // If the parameter reads 12 and other formulas add 2 to it, the result is 10.
    if (!withAdded)
        *value -= vn_exprAdded(elem, parameter.fcvType, parameter.access, parameter.name).x;
    // Infinite values and NaN count as failure, so sample never stores them and they cannot end up
    // in keys.
    return std::isfinite(*value);
}

static std::vector<vn_ChnRef> inputsOf(const channel_item_strct &connection)
{
    std::vector<vn_ChnRef> read;
    vn_expEachLeaf(connection.formula.source(), [&](vn_ChnLeaf *leaf) {
        if (vn_chnIsChannel(leaf))
            read.push_back({leaf->data.pair[0], leaf->data.pair[1]});
    });
    return read;
}

// Undo finds changed placements by itself, but not all other values, such as whether an object is hidden. A camera or
// spot is hidden together with its interest.
static void saveHistory(const VN_ExpArgNode &parameter, __VN_Elem *elem)
{
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        if (node->data == elem->data)
            vn_grafnodeSaveHistoryDisplay(node);
    const VN_ElemIdentity identity = {parameter.chapter, elem->index, -1, elem};
    VN_AttGrpIndex attribute;
    if (VN_fcvGetRelGrpFromType(parameter.fcvType) != VN_RELGR_TRANSFO &&
        VN_attdictGetGrpIndexFromFcurve(&VN_ATD, parameter.fcvType, &attribute))
        VN_sprdSaveHistory(&identity, &attribute);
}

void LiveConnections::install(const channel_item_strct &connection)
{
    // Works on a copy, since the connection must keep its channel leaves: it is still shown,
    // compared and installed again with them.
    vn_ChnFormula formula(connection.formula);
    vn_expEachLeaf(formula.get()->root, [](VN_ExpNopNode *leaf) {
        if (leaf->kind == VN_EXPNOP_CHANNEL)
            replaceByParameter(leaf);
    });
    const VN_ExpArgNode &target = *vn_expTargetOf(formula.get());
    __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), target.chapter, target.elemIndex);
    VN_elemdictResetCurrFlag(elem, VN_REL_EXPRESSION_LINK);
    const VN_ARelation *relation = VN_edElementSetExpression(formula.get(), nullptr, /*index=*/-1);
    if (!relation)
        return;
    // From here the installed relation owns the formula. On the early return above, the copy is
    // still owned here and goes with the variable.
    formula.release();

    // A connection that is installed again after a pause or a change of selection gets only a new
    // serial; its start value and samples stay. Entries are recognised by address, so the setup's
    // list of connections must not be changed during a run.
    const auto former = std::ranges::find(connections, &connection, &Live::connection);
    if (former != connections.end()) {
        former->serial = relation->serial;
        return;
    }
    vn_ChnLeaf *leaf = vn_chnTarget(connection);
    // A connection that joins late gets empty passes for those it missed, so that the same index
    // means the same pass in all connections.
    const size_t passes = connections.empty() ? 1 : connections.front().passes.size();
    // The parameter pointer leads into the connection's own formula, not into the copy that was
    // handed over. It is null when a channel is driven, and such connections are neither sampled
    // nor reset.
    Live &live = connections.emplace_back(
        Live{&connection, elem, vn_chnIsParameter(leaf) ? leaf->data.arg : nullptr, relation->serial,
             /*isPaused=*/false,
             /*startValue=*/0, inputsOf(connection), std::vector<std::vector<Sample>>(passes)});
    if (live.parameter) {
        valueOf(elem, *live.parameter, /*withAdded=*/false, &live.startValue);
        saveHistory(*live.parameter, elem);
    }
}

bool LiveConnections::start()
{
    // Validation sets the flag that canRun reads, and the elements of the drivers must exist
    // before formulas refer to them.
    vn_chnValidate(setup);
    addDrivers();
    for (const channel_item_strct &connection : setup.items)
        if (canRun(connection))
            install(connection);
    return canResume();
}

bool LiveConnections::followSelection()
{
    // Everything is uninstalled first, then whatever may run now is installed. Connections of
    // objects that are no longer selected stay in the list with their samples and start values,
    // for keep and the destructor.
    for (Live &live : connections)
        if (live.serial >= 0)
            uninstall(live);
    for (const channel_item_strct &connection : setup.items)
        if (canRun(connection))
            install(connection);
    vn_elemdictSetChanged(vn_currentDict());
    return canResume();
}

void LiveConnections::pause()
{
    // Marks only what was installed, so that resume does not bring back connections that the
    // selection had already ended.
    for (Live &live : connections)
        if (live.serial >= 0) {
            uninstall(live);
            live.isPaused = true;
        }
    vn_elemdictSetChanged(vn_currentDict());
}

void LiveConnections::resume()
{
    for (Live &live : connections)
        if (std::exchange(live.isPaused, false))
            install(*live.connection);
    vn_elemdictSetChanged(vn_currentDict());
}

bool LiveConnections::canResume()
{
    // Also true for an empty list, so a run without any usable connection ends here with a
    // message.
    if (isIdle()) {
        vn_printMessage(VN_SEVERITY_ERROR, "No valid channel items to update");
        return false;
    }
    // After a cycle all expressions are removed, but the elements of the drivers remain until the
    // destructor runs.
    if (VN_elemdictCheckCycle(&VN_RD, vn_currentDict())) {
        vn_printMessage(VN_SEVERITY_ERROR, "The connections form a cycle: the run was cancelled.");
        for (Live &live : connections)
            if (live.serial >= 0)
                uninstall(live);
        return false;
    }
    return true;
}

bool LiveConnections::drivesObjects() const
{
    return std::ranges::any_of(connections,
                               [](const Live &live) { return live.serial >= 0 && live.parameter; });
}

bool LiveConnections::isIdle() const
{
    return std::ranges::all_of(connections, [](const Live &live) { return live.serial < 0; });
}

std::vector<std::vector<vn_ChnRef>> LiveConnections::inputs() const
{
    std::vector<std::vector<vn_ChnRef>> all;
    for (const Live &live : connections)
        all.push_back(live.inputs);
    return all;
}

std::vector<int> LiveConnections::drivers() const
{
    std::vector<int> needed;
    for (int i = 0; i < int(setup.drivers.size()); ++i)
        if (std::ranges::any_of(connections, [=](const Live &live) {
                return live.serial >= 0 && vn_chnUses(*live.connection, {i, -1});
            }))
            needed.push_back(i);
    return needed;
}

// ---- End

void LiveConnections::uninstall(Live &live) const
{
    // When a channel is driven, install has made the target a parameter of the driver's element,
    // so the relation is found in that chapter.
    const int chapter = live.parameter ? live.parameter->chapter : chapters::channelDrivers;
    vn_expUninstall(vn_currentDict(), live.target, chapter, live.target->index, live.serial);
    live.serial = -1;
}

LiveConnections::~LiveConnections()
{
    for (Live &live : connections) {
        // Values also go back after keep if the connection's devices gave nothing. The serial does
        // not matter here: connections that the selection has ended are reset as well.
        if (live.parameter && (!kept || isSilent(live))) {
            // Other formulas may add to the value.
            const vn_WithUsersValues users(vn_currentDict(), live.target->data.object);
            VN_AttributeValue value = {VN_TYP_FLOAT, {.f = live.startValue}};
            VN_edElementStaticValueSet(live.target, live.parameter->chapter, live.parameter->fcvType,
                                       &live.parameter->access, &value, /*unused=*/0, live.parameter->name);
        }
        if (live.serial >= 0)
            uninstall(live);
    }
    // Comes after the loop, since the expressions removed there may refer to these elements.
    VN_elemlistDisposeElements(&driverElements(), /*keepSelectedNodes=*/0);
    driverElements().kind = VN_STORED_NOWHERE;
    vn_elemdictSetChanged(vn_currentDict());
}

// ---- Recording

void LiveConnections::evaluate(float time)
{
    VN_frameCurrent = VN_secToFrame(time);
    VN_sceneUpdateItems(time);
}

const _vn_ChnDof &LiveConnections::dof(vn_ChnRef channel) const
{
    return setup.drivers[size_t(channel.driver)].dofs[size_t(channel.dof)];
}

// Gets the time of the newest value that the connection reads. Returns false if there is no new value.
bool LiveConnections::lastTime(const Live &live, float *time) const
{
    *time = -1;
    // Takes the latest of the fresh times: with fresh values at 0.40 and 0.44 the result is 0.44,
    // even if a stale one lies at 0.50. The initial -1 stands for none, so a fresh value at time 0
    // counts.
    for (const vn_ChnRef channel : live.inputs)
        if (dof(channel).fresh)
            *time = std::max(*time, dof(channel).time);
    return *time >= 0;
}

bool LiveConnections::isSilent(const Live &live) const
{
    // The first test is needed because all_of is true for an empty list: a formula that reads no
    // channel is never silent. One channel that delivers is enough as well.
    return !live.inputs.empty() &&
           std::ranges::all_of(live.inputs, [this](vn_ChnRef channel) { return dof(channel).silent; });
}

std::string LiveConnections::silentChannels() const
{
    std::vector<std::string> names;
    for (const Live &live : connections)
        for (const vn_ChnRef channel : live.inputs) {
            const std::string name = vn_chnDriverName(setup, channel.driver) + "." + dof(channel).name;
            if (live.parameter && isSilent(live) && std::ranges::find(names, name) == names.end())
                names.push_back(name);
        }
    // For three silent channels this gives the first name and " and 2 more".
    return names.empty()       ? ""
           : names.size() == 1 ? names[0]
                               : names[0] + " and " + std::to_string(names.size() - 1) + " more";
}

static float tolerance()
{
    // Converts the key tolerance from frames to seconds: 0.25 at 25 frames per second gives 0.01.
    return VN_glbAnim.keyTolerance / VN_frameRate;
}

// Keeps only the last value for each moment.
void LiveConnections::sample(Live &live, float time)
{
    float value;
    const bool withAdded =
        vn_expChangesItsValue(live.connection->formula.get()); // its own sum belongs to the keys
    if (live.serial < 0 || !live.parameter || !valueOf(live.target, *live.parameter, withAdded, &value))
        return;
    std::vector<Sample> &pass = live.passes.back();
    // With a last sample at 1.00 and a tolerance of 0.01, a value at 1.02 is appended, one at
    // 1.005 replaces the last value but keeps the time 1.00, and one at 0.98 is dropped. So the
    // times in a pass always increase, on which endRefining and keep rely.
    if (pass.empty() || time > pass.back().time + tolerance())
        pass.push_back({time, value});
    else if (time >= pass.back().time - tolerance())
        pass.back().value = value;
}

void LiveConnections::beginPass(float time)
{
    for (Live &live : connections)
        sample(live, time);
}

void LiveConnections::record(float time, float start)
{
    // Connections without channels are sampled at each step, the others only when a channel has a
    // fresh value. That value is placed at the device's time, counted from start but never later
    // than the present: start 2, device time 0.5 and present 2.4 give 2.4.
    for (Live &live : connections) {
        float sampled;
        if (live.inputs.empty())
            sample(live, time);
        else if (lastTime(live, &sampled))
            sample(live, std::min(start + sampled, time));
        else
            continue;
        live.hasNewValues = true;
    }
}

void LiveConnections::endPass(float time, bool isDeviceLost)
{
    // If a device was lost before it gave this connection anything in this pass, the pass is
    // emptied, so that keep leaves the existing keys in its range alone.
    for (Live &live : connections)
        if (!isSilent(live) && (live.hasNewValues || !isDeviceLost))
            sample(live, time);
        else
            live.passes.back().clear();
    endPass();
}

void LiveConnections::recordMoment(float time)
{
    for (Live &live : connections)
        if (!isSilent(live))
            sample(live, time);
    endPass();
}

// Records a value that came in between two steps of the run. Connections that read a channel without a new value keep
// the values of the steps.
void LiveConnections::refine(float time)
{
    // Stricter than record, where one fresh channel is enough.
    for (Live &live : connections)
        if (!live.inputs.empty() &&
            std::ranges::all_of(live.inputs, [this](vn_ChnRef channel) { return dof(channel).fresh; }))
            sample(live, time);
}

void LiveConnections::endRefining(size_t passes, bool isWhole)
{
    for (Live &live : connections) {
        // The finer passes lie behind the first ones, so with 2 passes, number 2 refines number 0
        // and number 3 refines number 1. Samples before the first finer one stay and the rest are
        // exchanged. If the refining is not whole, the finer passes are just dropped. With isWhole
        // set, each connection must hold at least twice the given number of passes.
        for (size_t i = 0; isWhole && i < passes; ++i)
            if (const std::vector<Sample> &finer = live.passes[passes + i]; !finer.empty()) {
                std::vector<Sample> &pass = live.passes[i]; // starts before the first value of the device
                const float first = finer.front().time - tolerance();
                pass.erase(std::ranges::lower_bound(pass, first, {}, &Sample::time), pass.end());
                pass.insert(pass.end(), finer.begin(), finer.end());
            }
        live.passes.resize(passes);
        live.passes.emplace_back();
    }
}

void LiveConnections::endPass()
{
    // Each connection gets the new pass, even if it recorded nothing, so that the indexes of the
    // passes stay in step.
    for (Live &live : connections) {
        live.passes.emplace_back();
        live.hasNewValues = false;
    }
}

// ---- Keys

// Returns whether the parameter can have its own f-curve. The curves of other types belong to other elements, or mean
// something other than the parameter's value.
static bool canHaveCurve(int fcvType)
{
    static constexpr int others[] = {
        VN_FCV_MODEL_PATH,          VN_FCV_CAMERA_PATH,         VN_FCV_INTEREST_PATH,
        VN_FCV_LIGHT_PATH,          VN_FCV_LIGHT_INTEREST_PATH, VN_FCV_WAVE_PATH,
        VN_FCV_SHAPE_INTERPOLATION, VN_FCV_SHAPE_WEIGHTS,       VN_FCV_CLUSTER_INTERPOLATION,
        VN_FCV_CLUSTER_WEIGHTS,     VN_FCV_CUSTOM_VALUE};
    return std::ranges::find(others, fcvType) == std::end(others);
}

static fcurve *provideCurve(__VN_Elem *elem, const VN_ExpArgNode &parameter)
{
    int relation, group, found;
    fcurve *curve = VN_edElementStaticFcvGet(elem, parameter.fcvType, &parameter.access, &relation, &group,
                                             parameter.name, &found);
    // An existing curve is used whatever its type; the type only decides whether a new one may be
    // added. The result can be null.
    return curve || !canHaveCurve(parameter.fcvType) ? curve : VN_fcurveCheckAdd(elem, parameter.fcvType);
}

void LiveConnections::keep(const Live &live)
{
    // Checked before the curve is provided, so a connection without samples does not create an
    // empty one.
    const auto isEmpty = [](const std::vector<Sample> &pass) { return pass.empty(); };
    if (!live.parameter || std::ranges::all_of(live.passes, isEmpty))
        return;
    fcurve *curve = provideCurve(live.target, *live.parameter);
    if (!curve) {
        vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" has no animation that could be recorded",
                        live.connection->formula.text(live.connection->formula.target()).c_str());
        return;
    }
    if (curve->nbKeys > 0)
        VN_fcvSnapshot(curve);

    std::vector<VN_Fcvkey> keys(curve->keys, curve->keys + curve->nbKeys);
    for (const std::vector<Sample> &pass : live.passes) {
        if (pass.empty())
            continue;
        const float first = pass.front().time - tolerance(), last = pass.back().time + tolerance();
        // Replaces the old keys under the pass, with the tolerance at both ends. With keys at 0,
        // 1, 2 and 3 and a pass from 1 to 2, the keys at 0 and 3 remain and the samples go between
        // them. Where passes overlap, the later one wins.
        std::erase_if(keys, [=](const VN_Fcvkey &key) { return key.time >= first && key.time <= last; });
        auto next = std::ranges::upper_bound(keys, first, {}, &VN_Fcvkey::time);
        for (const Sample &sample : pass) {
            VN_Fcvkey key = {};
            key.interp = pass.size() > 1 ? int16_t(VN_INTERP_LINEAR)
                                         : curve->interp; // stays when the key is initialised
            VN_fkeyInitialize(&key);
            key.time = sample.time;
            key.value = sample.value;
            // insert can move the keys in memory, so the position is taken from its result.
            // Stepping past the new key keeps the keys in order of time.
            next = keys.insert(next, key) + 1;
        }
    }
    vn_fcurveSetKeys(curve, keys.data(), int(keys.size()));
    // Slopes and limits are worked out from the keys, so both calls must follow vn_fcurveSetKeys.
    VN_fcurveDefaultSlope(curve);
    VN_fcvMinMaxValue(curve);
    vn_fcurveSetChanged(curve);
}

void LiveConnections::keep()
{
    vn_KnownValues *values = vn_trackedValues(vn_currentDict());
    for (Live &live : connections) {
        keep(live);
        // Starts again with one empty pass, so that a second call does not write the same samples
        // once more.
        live.passes = {{}};
        // Silent connections are left out because the destructor puts their start values back.
        if (values && live.parameter && !isSilent(live))
            values->noteSetByUser(*vn_currentDict(), live.target);
    }
    kept = true;
}
