// Stores the registered effects by module, and their instances by scene.

#include <algorithm>
#include <array>
#include <iterator>
#include <memory>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <utility>
#include <vector>

#include "core/database/relation.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_icon.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/installation.h"
#include "core/system/thread.h"

// Keeps the instances of each scene in one list per module and fills the module records at the
// start. A scene's slot number is the index of its dictionary, and the slot holds one sentinel for
// each module. VN_cusStatMotionPointersUpdate points the modules' sceneEffects to the sentinels of
// the current scene, so it has to run whenever VN_procData->dictIndex changes. Slots are emptied
// but not removed, which keeps the numbers of other scenes valid. VN_cusInit adds a slot before it
// sets up and scans the modules.
__VN_CustomStatus VN_cusModel, VN_cusMotion, VN_cusMatter, VN_cusTools, VN_cusActor, VN_cusChns;
// One count per scene, with the same index as `scenes`. Both grow together in
// VN_cusStatPersistentListsAdd.
std::vector<int32_t> vn_cusPostDef;
int32_t vn_cusReadingAnim = 0;

namespace
{

// The modules in the order of their numbers. The first environment variable that is set gives the folders.
const struct Module {
    // The position in this table becomes the module's number, which is also its index into Heads.
    __VN_CustomStatus *status;
    const char *name;
    const char *variables[2];
    const char *folders;
    const char *installed; // folder of the effects that come with the system
} modules[] = {
    {&VN_cusModel,
     "Model",
     {"VN_CUSTOM_MODEL", "CUSTOM_MODEL"},
     "/usr/vantor/custom/model",
     "/3D/custom/model"},
    {&VN_cusMotion,
     "Motion",
     {"VN_CUSTOM_MOTION", "CUSTOM_MOTION"},
     "/usr/vantor/custom/motion",
     "/3D/custom/motion"},
    {&VN_cusMatter,
     "Matter",
     {"VN_CUSTOM_MATTER", "CUSTOM_MATTER"},
     "/usr/vantor/custom/matter",
     "/3D/custom/matter"},
    {&VN_cusTools,
     "Tools",
     {"VN_CUSTOM_TOOLS", "CUSTOM_TOOLS"},
     "/usr/vantor/custom/tools",
     "/3D/custom/tools"},
    {&VN_cusActor,
     "Actor",
     {"VN_CUSTOM_ACTOR", "CUSTOM_ACTOR"},
     "/usr/vantor/custom/actor",
     "/3D/custom/actor"},
    {&VN_cusChns, "Channels", {"VN_CHNLDRIVER", nullptr}, "/usr/vantor/chnlDriver/bin", nullptr},
};

// The sentinels of each scene's instances in all modules, by the index of the scene's dictionary. Null: the scene was
// deleted. Never freed, because the process may end while scenes exist.
using Heads = std::array<custom_effect_list_struct, std::size(modules)>;
// Each Heads is allocated on its own, so the sentinels stay where they are when the vector grows.
// The modules' sceneEffects point right at them.
std::vector<std::unique_ptr<Heads>> &scenes = *new std::vector<std::unique_ptr<Heads>>;

std::string foldersOf(const Module &module)
{
    // A variable that is set replaces the whole list of folders, including the installed ones. The
    // second variable counts only if the first isn't set.
    for (const char *variable : module.variables)
        if (const char *chosen = variable ? getenv(variable) : nullptr)
            return chosen;
    // The installed folders come before the fixed one, joined by a colon. Channels has no
    // installed folder, so it gets just "/usr/vantor/chnlDriver/bin".
    return module.installed ? vn_installedFolders(module.installed) + ":" + module.folders : module.folders;
}

} // namespace

// ---- Instances of the scenes

int VN_cusStatPersistentListsAdd()
{
    const int slot = int(scenes.size());
    scenes.push_back(std::make_unique<Heads>());
    vn_cusPostDef.push_back(0);
    // The current scene may be the one that just got its slot; until now its index was out of
    // range and its pointers were null.
    VN_cusStatMotionPointersUpdate();
    return slot;
}

void vn_cusStatPersistentListsFree(int scene)
{
    // Only the sentinels go. The empty slot remains, and vn_cusInstancesOf returns null for it
    // from now on.
    if (scene >= 0 && scene < int(scenes.size()))
        scenes[size_t(scene)].reset();
}

void VN_cusStatMotionPointersUpdate()
{
    const int scene = VN_procData->dictIndex;
    // A negative index, one without a slot and a deleted scene all give null, and then every
    // module's sceneEffects becomes null.
    Heads *heads = scene >= 0 && scene < int(scenes.size()) ? scenes[size_t(scene)].get() : nullptr;
    for (size_t i = 0; i < std::size(modules); ++i)
        modules[i].status->sceneEffects = heads ? &(*heads)[i] : nullptr;
}

bool vn_cusHasInstances()
{
    return std::any_of(std::begin(modules), std::end(modules), [](const Module &module) {
        // Instances of Channels don't count. The sentinel itself isn't an instance, so it is its
        // successor that matters.
        return module.status != &VN_cusChns && module.status->sceneEffects &&
               module.status->sceneEffects->next;
    });
}

int vn_cusGetNbPostDefFX()
{
    const int scene = VN_procData->dictIndex;
    return scene >= 0 && scene < int(vn_cusPostDef.size()) ? vn_cusPostDef[size_t(scene)] : 0;
}

void vn_cusAddNbPostDefFX(int change)
{
    const int scene = VN_procData->dictIndex;
    // Never falls below 0: a count of 1 with a change of -1 gives 0, and a further -1 leaves it at
    // 0.
    if (scene >= 0 && scene < int(vn_cusPostDef.size()))
        vn_cusPostDef[size_t(scene)] = std::max(vn_cusPostDef[size_t(scene)] + change, 0);
}

custom_effect_list_struct *vn_cusInstancesOf(int scene, const __VN_CustomStatus *module)
{
    const Heads *heads = scene >= 0 && scene < int(scenes.size()) ? scenes[size_t(scene)].get() : nullptr;
    // Works for any scene, not just the current one. It returns the first real instance, without
    // the sentinel.
    return heads && module ? (*heads)[size_t(module->module)].next : nullptr;
}

// ---- Start

void VN_cusInit()
{
    VN_cusStatPersistentListsAdd();
    for (const Module &module : modules) {
        __VN_CustomStatus &status = *module.status;
        // The reset below would clear the pointer to the current scene's sentinel, so it is
        // carried over.
        custom_effect_list_struct *instances = status.sceneEffects;
        status = {};
        status.sceneEffects = instances;
        status.module = int32_t(&module - modules);
        strcpy(status.name, module.name);
        // Static because status.folders points into these strings, which must outlive this
        // function.
        static std::array<std::string, std::size(modules)> folders;
        folders[size_t(status.module)] = foldersOf(module);
        status.folders = folders[size_t(status.module)].c_str();
        // Scanning comes last, when the record has its number, name and folders.
        VN_cusScan(&status);
    }
}

// ---- Reading a scene

int VN_cusReadingAnimModel()
{
    return vn_cusReadingAnim;
}

static std::vector<std::pair<int, int>> serialNumbers; // pairs of icon and serial number

int VN_cusIconSetSerialId(int icon)
{
    // An icon that is asked for again during the same load gets the number it was given the first
    // time, so all its relations share one.
    for (const auto &[known, serial] : serialNumbers)
        if (known == icon)
            return serial;
    serialNumbers.emplace_back(icon, VN_elemdictGetRelSerialNumber());
    return serialNumbers.back().second;
}

void VN_cusIconClearSerialIdTable()
{
    // Icon indices mean something only within one load, so the pairs must not be carried over to
    // the next.
    serialNumbers.clear();
}
