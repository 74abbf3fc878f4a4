// The channel setup of the current scene: its creation, and how it is loaded and saved with the scene.

#include "core/channel/setup.h"

#include <unistd.h>

#include <algorithm>
#include <utility>

#include "core/anim/expression/expression_tree.h"
#include "core/anim/expression_parse.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Holds the current channel setup and, after a load, the one it displaced. VN_chnSetupGet()
// installs a new setup and sets the former aside, VN_chnUpdateItems() turns formula texts into
// trees, and VN_chnSetupMerge() can then join the two. Merging reads the trees, so the update must
// come before it. The setup set aside lives until the next load or merge.
_vn_Chns *vn_vantChn = nullptr;
_vn_Chns *vn_chnPrevSetup = nullptr;

_vn_Chns *VN_chnGetChannelSetup()
{
    return vn_vantChn;
}

// Doesn't dispose of the former setup: the caller must still hold it, or it is lost.
void VN_chnSetChannelSetup(_vn_Chns *setup)
{
    vn_vantChn = setup;
}

// Every setup has the mouse, if its driver is installed.
static void addMouse(_vn_Chns &setup)
{
    _vn_ChnDrv mouse;
    mouse.name = "mouse";
    // Tested first, so that a missing program is passed over without the message of a failed
    // vn_chnDescribe(). The setup then has no driver at all.
    if (access(vn_chnProgram(mouse).c_str(), X_OK) == 0 && vn_chnDescribe(&mouse))
        vn_chnAddDriver(setup, mouse);
}

void VN_chnInitialisation()
{
    if (vn_vantChn)
        return;
    vn_vantChn = new _vn_Chns;
    addMouse(*vn_vantChn);
}

// Gives "" rather than null if there is no scene or name. Otherwise the text belongs to the
// scene's list node, so copy it to keep it longer.
const char *vn_chnSceneName()
{
    const __VN_Elem *scene = VN_edGetElemFromScene(nullptr);
    return scene && scene->listNode && scene->listNode->name ? scene->listNode->name : "";
}

void vn_chnReset(_vn_Chns &setup)
{
    // Connections name their drivers by index, so the two lists must be emptied together.
    setup.drivers.clear();
    setup.items.clear();
    setup.fastInput = setup.showFrameRate = false;
    addMouse(setup);
}

// Null is allowed, and occurs when the first load finds no setup set aside.
void vn_chnDispose(_vn_Chns *setup)
{
    delete setup;
}

// A setup without drivers counts too, as when the mouse driver isn't installed. Changed settings
// of the mouse channels make no difference.
static bool isDefault(const _vn_Chns &setup)
{
    return setup.items.empty() &&
           (setup.drivers.empty() || (setup.drivers.size() == 1 && setup.drivers[0].name == "mouse"));
}

int VN_chnSetupDefault()
{
    return !vn_vantChn || isDefault(*vn_vantChn);
}

// ---- Loading and saving with the scene

int VN_chnSetupSave(const char *path)
{
    VN_chnInitialisation();
    return vn_chnWriteSetup(path, *vn_vantChn);
}

// Drivers describe themselves only when they are first needed, so that opening a scene starts no programs.
void VN_chnSetupGet(const char *path)
{
    VN_chnInitialisation();
    // If A is current and B is loaded, A is set aside; loading C next sets B aside and deletes A.
    _vn_Chns *former = std::exchange(vn_vantChn, new _vn_Chns);
    vn_chnDispose(std::exchange(vn_chnPrevSetup, former));
    // After a failed read the new setup is still empty, so it gets the mouse like any fresh one.
    if (!vn_chnReadSetup(path, vn_vantChn, /*withDescriptions=*/false))
        addMouse(*vn_vantChn);
}

void VN_chnUpdateItems(int newOnly)
{
    if (!vn_vantChn)
        return;

    // This switch is global to the expression code, so it is set back to 0 after the parsing.
    VN_expCheckNewObjOnly(newOnly);
    std::erase_if(vn_vantChn->items, [](channel_item_strct &connection) {
        if (connection.text.empty())
            return false;
        // Clearing the text marks the connection as parsed, and the next call leaves it alone. One
        // whose formula has a fault is removed.
        connection.formula = vn_ChnFormula(vn_chnParse(std::exchange(connection.text, "")));
        return !connection.formula.get();
    });
    VN_expCheckNewObjOnly(0);
    vn_chnValidate(*vn_vantChn);
}

// Order and number count as well, since connections refer to channels by number.
static bool sameChannels(const _vn_ChnDrv &a, const _vn_ChnDrv &b)
{
    return std::ranges::equal(a.dofs, b.dofs, [](const _vn_ChnDof &one, const _vn_ChnDof &other) {
        return one.name == other.name && one.type == other.type && one.on == other.on &&
               one.offset == other.offset && one.scale == other.scale && one.min == other.min &&
               one.max == other.max;
    });
}

// The place of the same driver in the setup. Adds the driver if it is missing. -1: there are too many
static int findOrAddDriver(_vn_Chns &setup, const _vn_ChnDrv &driver)
{
    for (size_t i = 0; i < setup.drivers.size(); ++i) {
        if (setup.drivers[i].name != driver.name)
            continue;
        if (sameChannels(setup.drivers[i], driver))
            return int(i);
        if (setup.drivers[i].dofs.size() == driver.dofs.size())
            vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" driver repeated because channels do not match",
                            driver.name.c_str());
    }
    return vn_chnAddDriver(setup, driver) ? int(setup.drivers.size()) - 1 : -1;
}

static void merge(_vn_Chns &setup, _vn_Chns &added)
{
    std::vector<int> indexes;
    // Maps driver numbers of `added` to those of `setup`. If mouse, glove joins mouse, tablet,
    // glove is appended as 2 and the map is 0, 2; a leaf with driver 1 then becomes 2. A driver
    // that doesn't fit gives -1, and its connections are dropped.
    for (const _vn_ChnDrv &driver : added.drivers)
        indexes.push_back(findOrAddDriver(setup, driver));

    for (channel_item_strct &connection : added.items) {
        bool fits = true;
        vn_expEachLeaf(connection.formula.get()->root, [&](VN_ExpNopNode *leaf) {
            if (leaf->kind == VN_EXPNOP_CHANNEL) {
                int32_t &driver = leaf->data.pair[0];
                driver = indexes[size_t(driver)];
                fits &= driver >= 0;
            }
        });
        // Taken before the connection is moved away, since the message needs it afterwards.
        const std::string target = connection.formula.text(connection.formula.target());
        if (!fits || !vn_chnAddConnection(setup, std::move(connection)))
            vn_printMessage(VN_SEVERITY_WARNING,
                            "Duplicate channel connection found (discarded) for destination \"%s\".",
                            target.c_str());
    }
}

int VN_chnSetupMerge()
{
    if (!vn_vantChn || !vn_chnPrevSetup)
        return 0;

    _vn_Chns *loaded = vn_vantChn;
    // The earlier setup becomes the base, so its connection wins where both drive one target. If
    // it is only a default, the loaded setup replaces it whole. Either way `loaded` ends as the
    // one to delete.
    vn_vantChn = std::exchange(vn_chnPrevSetup, nullptr);
    if (isDefault(*vn_vantChn))
        std::swap(vn_vantChn, loaded);
    else if (!isDefault(*loaded))
        merge(*vn_vantChn, *loaded);
    vn_chnDispose(loaded);
    vn_chnValidate(*vn_vantChn);
    return 1;
}

// ---- The menus of the Motion module

void VN_getChnMenuState(int *capture, int *control, int *frameRate, int *viewTools)
{
    VN_chnInitialisation();
    *capture = vn_vantChn->capture;
    *control = vn_vantChn->control;
    *frameRate = vn_vantChn->showFrameRate;
    *viewTools = vn_vantChn->viewTools;
}

// Creates no setup, unlike VN_getChnMenuState(): without one the values are dropped.
void VN_setChnMenuState(int capture, int control, int frameRate, int viewTools)
{
    if (!vn_vantChn)
        return;
    vn_vantChn->capture = capture;
    vn_vantChn->control = control;
    vn_vantChn->showFrameRate = frameRate;
    vn_vantChn->viewTools = viewTools;
}
