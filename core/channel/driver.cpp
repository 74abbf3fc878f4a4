// The drivers of a setup: their channels and names. When they change, connections are updated.

#include <stdlib.h>

#include <algorithm>

#include "core/anim/expression/expression_tree.h"
#include "core/channel/setup.h"
#include "core/system/text.h"

// ---- Channels by their number in the whole setup

int vn_chnFirstChannel(const _vn_Chns &setup, int driver)
{
    int first = 0;
    // The sum stops before `driver`, so the number of drivers is a valid argument too and gives
    // the total. With drivers of 3, 2 and 4 channels, driver 2 begins at 3 + 2 = 5.
    for (int i = 0; i < driver; ++i)
        first += int(setup.drivers[size_t(i)].dofs.size());
    return first;
}

int vn_chnCountChannels(const _vn_Chns &setup)
{
    return vn_chnFirstChannel(setup, int(setup.drivers.size()));
}

_vn_ChnDof *vn_chnChannel(_vn_Chns &setup, int channel)
{
    // Takes off the channels of the drivers passed until the rest falls within one. With drivers
    // of 3, 2 and 4 channels, channel 4 becomes 4 - 3 = 1, the second channel of driver 1. A
    // negative number stays negative and gives null.
    for (_vn_ChnDrv &driver : setup.drivers) {
        if (channel >= 0 && channel < int(driver.dofs.size()))
            return &driver.dofs[size_t(channel)];
        channel -= int(driver.dofs.size());
    }
    return nullptr;
}

// ---- Changes of the driver list

// Visits the channels in the connection's formula: visit(driver, its channel), which may change these numbers.
template <class Visit>
static void eachChannelLeaf(channel_item_strct &connection, Visit visit)
{
    if (connection.formula.get())
        vn_expEachLeaf(connection.formula.get()->root, [&](VN_ExpNopNode *leaf) {
            if (leaf->kind == VN_EXPNOP_CHANNEL)
                visit(leaf->data.pair[0], leaf->data.pair[1]);
        });
}

bool vn_chnAddDriver(_vn_Chns &setup, _vn_ChnDrv driver)
{
    if (vn_chnCountChannels(setup) + int(driver.dofs.size()) > vn_mostChannels ||
        setup.drivers.size() >= vn_mostDrivers)
        return false;
    setup.drivers.push_back(std::move(driver));
    return true;
}

void vn_chnRemoveDriver(_vn_Chns &setup, int index)
{
    // Must come before the renumbering: afterwards, a connection to the driver behind would carry
    // `index` itself and be erased by mistake.
    std::erase_if(setup.items, [=](const auto &item) { return vn_chnUses(item, {index, /*dof=*/-1}); });
    // If driver 1 of four is removed, 2 becomes 1 and 3 becomes 2, while 0 stays.
    for (channel_item_strct &connection : setup.items) // the drivers behind it move up
        eachChannelLeaf(connection, [=](int32_t &driver, int32_t &) { driver -= driver > index; });
    setup.drivers.erase(setup.drivers.begin() + index);
}

// Returns the new index of each old channel: that of the new channel with the same name or, if there is none, the
// next free one. An index beyond the end of `current` means that the channel is gone.
static std::vector<int> newIndexes(const std::vector<_vn_ChnDof> &old, const std::vector<_vn_ChnDof> &current)
{
    std::vector<int> indexes(old.size(), -1);
    std::vector<bool> taken(current.size());
    // Names go first, and a new channel that is taken isn't given out again. So of several
    // channels with the same name, the first old one gets the first new one, the second the
    // second.
    for (size_t i = 0; i < old.size(); ++i)
        for (size_t j = 0; j < current.size() && indexes[i] < 0; ++j)
            if (!taken[j] && old[i].name == current[j].name) {
                indexes[i] = int(j);
                taken[j] = true;
            }

    size_t next = 0;
    // From {A, B, C} to {C, X}: C gets 0 by name, A the free 1, and B gets 2, which is past the
    // end. `next` keeps growing, so channels that are gone still get different indexes.
    for (int &index : indexes) {
        if (index >= 0)
            continue;
        while (next < current.size() && taken[next])
            ++next;
        index = int(next++);
    }
    return indexes;
}

bool vn_chnReplaceDriver(_vn_Chns &setup, int index, _vn_ChnDrv driver)
{
    _vn_ChnDrv &former = setup.drivers[size_t(index)];
    // The channels of the former driver are taken off, since they make room for the new ones.
    if (vn_chnCountChannels(setup) - int(former.dofs.size()) + int(driver.dofs.size()) > vn_mostChannels)
        return false;

    const std::vector<int> indexes = newIndexes(former.dofs, driver.dofs);
    for (channel_item_strct &connection : setup.items)
        eachChannelLeaf(connection, [&](int32_t &owner, int32_t &dof) {
            if (owner == index && dof >= 0 && dof < int(indexes.size()))
                dof = indexes[size_t(dof)];
        });
    former = std::move(driver);
    // The formulas may now hold channel numbers past the end of the new list, so validation comes
    // after the new driver is in place.
    vn_chnValidate(setup);
    return true;
}

bool vn_chnMayReplace(const _vn_Chns &setup, int index, const _vn_ChnDrv &driver)
{
    const std::vector<_vn_ChnDof> &old = setup.drivers[size_t(index)].dofs;
    const std::vector<int> indexes = newIndexes(old, driver.dofs);
    for (int i = 0; i < int(old.size()); ++i) {
        const bool exists = indexes[size_t(i)] < int(driver.dofs.size());
        // A channel that is gone doesn't forbid the change. One that would turn from input to
        // output, say, does, but only while a connection uses it.
        if (exists && old[size_t(i)].type != driver.dofs[size_t(indexes[size_t(i)])].type &&
            std::ranges::any_of(setup.items, [=](const auto &item) {
                return vn_chnUses(item, {index, i});
            }))
            return false;
    }
    return true;
}

// ---- Names

static std::string namesakeSuffix(const _vn_Chns &setup, int driver)
{
    const std::string &name = setup.drivers[size_t(driver)].name;
    const auto isNamesake = [&](const _vn_ChnDrv &other) { return other.name == name; };
    const auto first = setup.drivers.begin();
    // The count up to `driver` numbers the namesakes in list order from 1: drivers joy, pad, joy
    // are called joy_1, pad and joy_2. Removing one can therefore rename the others.
    return std::count_if(first, setup.drivers.end(), isNamesake) > 1
               ? "_" + std::to_string(1 + std::count_if(first, first + driver, isNamesake))
               : "";
}

std::string vn_chnDriverName(const _vn_Chns &setup, int driver)
{
    return setup.drivers[size_t(driver)].name + namesakeSuffix(setup, driver);
}

std::string vn_chnLabel(const _vn_Chns &setup, int driver, int dof, int width)
{
    if (driver < 0 || driver >= int(setup.drivers.size()))
        return std::string("NONE").substr(0, size_t(width));

    const _vn_ChnDrv &record = setup.drivers[size_t(driver)];
    const std::string end = namesakeSuffix(setup, driver) + "." +
                            (dof >= 0 && dof < int(record.dofs.size()) ? record.dofs[size_t(dof)].name
                                                                       : "DOF" + std::to_string(dof));
    // The driver's name is cut before its suffix or the channel: "joystick" with channel "x" in
    // width 6 has room for 6 - 2 = 4 letters and gives "joys.x". If the end alone is too long, the
    // last substr cuts it.
    const int room = std::max(0, width - int(end.size()));
    return (record.name.substr(0, size_t(room)) + end).substr(0, size_t(width));
}

int VN_chnMatchNames(const char *driverName, const char *dofName, int *driver, int *dof)
{
    VN_chnInitialisation();
    const _vn_Chns &setup = *vn_vantChn;
    *driver = 0;
    while (driverName && *driver < int(setup.drivers.size()) &&
           vn_chnDriverName(setup, *driver) != driverName)
        ++*driver;
    // When no name fits, `*driver` is left equal to the number of drivers, which is no valid
    // index, so callers must look at the result first.
    if (!driverName || *driver == int(setup.drivers.size()))
        return 0;
    if (!dofName)
        return 1;

    const std::vector<_vn_ChnDof> &dofs = setup.drivers[size_t(*driver)].dofs;
    const auto match = std::ranges::find(dofs, std::string(dofName), &_vn_ChnDof::name);
    *dof = int(match - dofs.begin());
    // "DOF3" stands for channel 3 of a driver whose channels weren't known when the name was made.
    return match != dofs.end() ||
           (sscanf(dofName, "DOF%d", dof) == 1 && *dof >= 0 && *dof < int(dofs.size()));
}

static const _vn_ChnDof *findChannel(const _vn_Chns *setup, int driver, int dof)
{
    return setup && driver >= 0 && driver < int(setup->drivers.size()) && dof >= 0 &&
                   dof < int(setup->drivers[size_t(driver)].dofs.size())
               ? &setup->drivers[size_t(driver)].dofs[size_t(dof)]
               : nullptr;
}

int VN_chnGetDofType(int driver, int dof)
{
    const _vn_ChnDof *record = findChannel(vn_vantChn, driver, dof);
    return record ? record->type : VN_CHN_UNUSED;
}

void VN_chnGetDriverAndDofNames(int driver, int dof, char **driverName, char **dofName)
{
    // A known driver with an unknown channel still gives its own name, with "DOF" and the number.
    // VN_chnMatchNames can read that form back once the driver has such a channel.
    const bool isKnown = vn_vantChn && driver >= 0 && driver < int(vn_vantChn->drivers.size());
    const _vn_ChnDof *record = findChannel(vn_vantChn, driver, dof);
    *driverName = stringCopy(isKnown ? vn_chnDriverName(*vn_vantChn, driver).c_str() : "NONE");
    *dofName = stringCopy(record ? record->name.c_str() : ("DOF" + std::to_string(dof)).c_str());
}

// ---- Values that formulas read and write during a run

static float calibrated(const _vn_ChnDof &dof, float value)
{
    // std::clamp needs a lower limit that doesn't exceed the upper one, hence the max: if dof.max
    // is below dof.min, the result is dof.min. With scale 10, offset 1 and limits 0 and 15, a
    // value of 2 gives 21 and is cut to 15.
    return std::clamp(value * dof.scale + dof.offset, dof.min, std::max(dof.min, dof.max));
}

static _vn_ChnDof *dofOf(const _vn_ChnDrvRef *driver, int dof, int type)
{
    auto *record =
        driver ? const_cast<_vn_ChnDof *>(findChannel(driver->setup, driver->driver, dof)) : nullptr;
    // The type must fit too, so a formula can't overwrite an input or read an output through the
    // two functions below.
    return record && record->type == type ? record : nullptr;
}

float VN_chnGetValue(_vn_ChnDrvRef *driver, int dof, float)
{
    const _vn_ChnDof *input = dofOf(driver, dof, VN_CHN_INPUT);
    // An input is stored raw and calibrated at each reading, whereas an output is stored already
    // calibrated.
    return input ? calibrated(*input, input->value) : 0.0f;
}

void VN_chnSetValue(_vn_ChnDrvRef *driver, int dof, float value)
{
    if (_vn_ChnDof *output = dofOf(driver, dof, VN_CHN_OUTPUT)) {
        output->value = calibrated(*output, value);
        // sendValues passes this mark on to the driver as `written`, and receiveValues clears it
        // again.
        output->fresh = true;
    }
}
