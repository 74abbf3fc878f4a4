// The installed effects. Each is a file NAME.cus in a folder of its module. NAME may end in a version, like ".v12".

#include <limits.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"

namespace fs = std::filesystem;

// SHOWN_NOWHERE serves both as the number in a description and as the menu number, so menuNumber
// passes it through unchanged. Names are cut to MOST_LETTERS, so two files that agree up to there
// conflict in registerEffect.
enum { SHOWN_NOWHERE = -100, MOST_LETTERS = 39 };

// Returns the menu for the number in an effect's description. Other versions of the system have more menus: an effect
// for one of those goes into the module's menu of custom effects, or of similar commands.
static int menuNumber(const __VN_CustomStatus *module, int slot)
{
    // The position in a table is the number from the description, so entries can't be reordered.
    // In `tools`, 2 gives menu 825, while 11 is past the end and gives the fallback 952.
    static const std::vector<int> model = {4,   10,  25,  30,   40,   50,  80,  81,
                                           100, 110, 125, 140,  150,  160, 193, SHOWN_NOWHERE,
                                           222, 252, 600, 1002, 1765, 2099};
    static const std::vector<int> motion = {4,   10,  25,  30,  40,  125, 130,  140,  150,
                                            160, 666, 700, 705, 708, 719, 723,  730,  735,
                                            736, 740, 741, 742, 750, 778, 2049, 2099, 6510};
    static const std::vector<int> matter = {4,   10,  25,  30,  40,  45,  55,  125, 140, 150,
                                            160, 600, 610, 655, 888, 905, 909, 994, 1002};
    static const std::vector<int> tools = {940, 300, 825, 878, 879, 952, 954, 962, 964, 970, 980};
    static const std::vector<int> actor = {4,   10,   25,   30,   40,   125,  140,  150,  160, 600,
                                           723, 1002, 6100, 6150, 6151, 6200, 6250, 6300, 6400};
    constexpr int custom = 2099, materials = 905, getPicture = 952, simulate = 6150;
    // The cast makes a negative number huge, so it takes the fallback too and one comparison is
    // enough.
    const auto at = [slot](const std::vector<int> &menus, int fallback) {
        return size_t(slot) < menus.size() ? menus[size_t(slot)] : fallback;
    };
    // This has to be tested first, or SHOWN_NOWHERE would end up in a fallback menu. Modules
    // without a table of their own use the one for motion.
    return slot == SHOWN_NOWHERE     ? slot
           : module == &VN_cusModel  ? at(model, custom)
           : module == &VN_cusMatter ? at(matter, materials)
           : module == &VN_cusTools  ? at(tools, getPicture)
           : module == &VN_cusActor  ? at(actor, simulate)
                                     : at(motion, custom);
}

// ---- Names and versions

int VN_cusEffectGetVersion(const char *name, int *baseLength)
{
    const std::string text = name ? name : "";
    // The last ".v" counts: "a.v1.v3" is version 3 of "a.v1".
    const size_t dot = text.rfind(".v");
    // Stands for "no version", being above INT_MAX. strtoul returns the same value for a number
    // that is too large, so that case needs no code of its own.
    unsigned long version = ULONG_MAX;
    // Something must follow the ".v", so "fire.v" is a name without a version.
    if (dot != text.npos && dot + 2 < text.size()) {
        char *stop;
        version = strtoul(text.c_str() + dot + 2, &stop, 10); // also accepts "+7"
        // Text behind the number makes all of it part of the name: "fire.v12b" has no version.
        version = *stop ? ULONG_MAX : version;
    }
    const bool hasVersion = version <= unsigned(INT_MAX);
    // "fire.v12" gives length 4 and version 12, "fire" gives length 4 and version 0. Version 0 and
    // no version look alike in the result; only the length tells them apart.
    if (baseLength)
        *baseLength = int(hasVersion ? dot : text.size());
    return hasVersion ? int(version) : 0;
}

// The view points into `name` and is valid only as long as that text.
static std::string_view baseOf(const char *name)
{
    int length;
    VN_cusEffectGetVersion(name, &length);
    return {name, size_t(length)};
}

static custom_effect_list_struct *latestOf(const __VN_CustomStatus *module, const char *name)
{
    // Finding any one version is enough, because registerEffect and makeLatest keep `latest` the
    // same in all versions of an effect.
    const std::string_view base = baseOf(name);
    custom_effect_list_struct *entry =
        vn_cusFindRegistered(module, [=](const auto *effect) { return baseOf(effect->name) == base; });
    return entry ? entry->latest : nullptr;
}

// `name` may itself carry a version, which is ignored. If several modules have the effect, the
// order of vn_cusModules decides.
custom_effect_list_struct *vn_cusEffectGetLatest(const char *name)
{
    for (const __VN_CustomStatus *module : vn_cusModules)
        if (custom_effect_list_struct *latest = latestOf(module, name))
            return latest;
    return nullptr;
}

__VN_CustomStatus *VN_cusGetStatusByName(const char *name)
{
    for (__VN_CustomStatus *module : vn_cusModules)
        if (vn_textsEqual(name, module->name))
            return module;
    return nullptr;
}

// Compares the whole name with its version: "fire" doesn't find "fire.v2". Use
// vn_cusEffectGetLatest for that.
custom_effect_list_struct *VN_cusStatusGetEffectByName(__VN_CustomStatus *module, const char *name)
{
    if (!module || !name)
        return nullptr;
    return vn_cusFindRegistered(module, [=](const auto *effect) { return strcmp(effect->name, name) == 0; });
}

custom_effect_list_struct *VN_cusGetEffectByName(const char *name, __VN_CustomStatus **module)
{
    if (module)
        *module = nullptr;
    // The order matters if two modules have an effect of the same name. VN_cusChns isn't searched.
    for (__VN_CustomStatus *from : {&VN_cusMotion, &VN_cusModel, &VN_cusActor, &VN_cusTools, &VN_cusMatter})
        if (custom_effect_list_struct *effect = VN_cusStatusGetEffectByName(from, name)) {
            if (module)
                *module = from;
            return effect;
        }
    return nullptr;
}

custom_effect_list_struct *VN_cusFindEffect(__VN_CustomStatus *module, const char *name)
{
    custom_effect_list_struct *effect = VN_cusStatusGetEffectByName(module, name);
    // The description is read at the first use. The entry is returned even if that fails, so a
    // caller that needs its commands has to check `loaded`.
    if (effect && !effect->loaded)
        VN_cusLoadEffect(module, effect);
    return effect;
}

// ---- Finding installed effects

static custom_menu_list_struct *menuOf(__VN_CustomStatus *module, int number)
{
    custom_menu_list_struct *last = &module->menus;
    // Stops at the entry before the wanted one, or at the last one, where a new menu can be
    // attached.
    while (last->next && last->next->menu != number)
        last = last->next;
    // Assigns within the condition, so the number is set only if there was memory. Otherwise the
    // result is null, which registerEffect checks.
    if (!last->next &&
        (last->next = static_cast<custom_menu_list_struct *>(VN_calloc(1, sizeof(custom_menu_list_struct)))))
        last->next->menu = number;
    return last->next;
}

// Makes a version the latest one for all versions of the effect. It is in `menu`.
static void makeLatest(__VN_CustomStatus *module, custom_menu_list_struct *menu,
                       custom_effect_list_struct *old, custom_effect_list_struct *latest)
{
    // `shown` counts the effects of a menu that are the latest version. Say fire.v1 is in menu A
    // and fire.v2 arrives in menu B: B goes up by one, A goes down by one, and both versions then
    // point to fire.v2.
    ++menu->shown;
    // Versions of one effect may be in different menus, so all are searched. Without an older
    // version nothing is left to do, as a new effect already points to itself.
    for (custom_menu_list_struct *each = old ? module->menus.next : nullptr; each; each = each->next)
        for (custom_effect_list_struct *effect = each->effects.next; effect; effect = effect->next)
            if (effect->latest == old) {
                each->shown -= effect == old;
                effect->latest = latest;
            }
}

static void registerEffect(__VN_CustomStatus *module, const fs::path &path, int slot)
{
    const std::string fileName = path.stem(), name = fileName.substr(0, MOST_LETTERS);
    if (const custom_effect_list_struct *known = VN_cusStatusGetEffectByName(module, name.c_str())) {
        // Finding the same file again is normal when folders are scanned once more, and gives no
        // message. For a different file the one registered first stays.
        if (path.parent_path() != known->folder || fileName != known->fileName)
            vn_printMessage(VN_SEVERITY_WARNING, "Ignoring %s which conflicts with %s/%s.cus", path.c_str(),
                            known->folder, known->fileName);
        return;
    }
    if (slot < 0 && slot != SHOWN_NOWHERE) {
        vn_printMessage(VN_SEVERITY_WARNING, "Custom effect %s names menu %d, which doesn't exist",
                        name.c_str(), slot);
        // The effect is still registered, so it can be found by name.
        slot = SHOWN_NOWHERE;
    }

    // Has to be looked up before the new effect is in the list, or it could find the new one
    // itself.
    custom_effect_list_struct *old = latestOf(module, name.c_str());
    custom_menu_list_struct *menu = menuOf(module, menuNumber(module, slot));
    custom_effect_list_struct *effect = menu ? vn_cusEffectCreate() : nullptr;
    if (!effect)
        return;
    effect->kind = module == &VN_cusChns ? VN_CUS_DRIVER : VN_CUS_PLAIN;
    effect->name = stringCopy(name.c_str());
    // The name may have been cut, so the full one is kept to find the file again.
    effect->fileName = stringCopy(fileName.c_str());
    effect->folder = stringCopy(path.parent_path().c_str());
    effect->dialog.kind = module->module;
    effect->module = module;
    custom_effect_list_struct *last = &menu->effects;
    while (last->next)
        last = last->next;
    last->next = effect;

    // Versions are compared as numbers. Sorted by path, fire.v12 is registered before fire.v9; the
    // latter then just points to fire.v12. If the versions are equal, the earlier one stays the
    // latest.
    if (!old || VN_cusEffectGetVersion(old->name, /*baseLength=*/nullptr) <
                    VN_cusEffectGetVersion(effect->name, /*baseLength=*/nullptr))
        makeLatest(module, menu, old, effect);
    else
        effect->latest = old;
}

// Reads the number after the keyword Menu. Returns false if there is none.
static bool readSlot(FILE *file, int *slot)
{
    char word[80];
    // The limit of 79 leaves room for the final zero; a longer word arrives in pieces.
    while (fscanf(file, "%79s", word) == 1)
        if (strcmp(word, "Menu") == 0)
            return fscanf(file, "%d", slot) == 1;
    return false;
}

void vn_cusRegisterFile(__VN_CustomStatus *module, const char *path)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(path), fclose);
    int slot;
    // A file that can't be opened is passed over without a message. `slot` is read only after
    // readSlot has set it.
    if (!file)
        return;
    if (readSlot(file.get(), &slot))
        registerEffect(module, path, slot);
    else
        vn_printMessage(VN_SEVERITY_WARNING, "Custom effect %s does not have Menu keyword!",
                        fs::path(path).stem().c_str());
}

void VN_cusScan(__VN_CustomStatus *module)
{
    const std::string folders = module->folders ? module->folders : "";
    for (size_t start = 0, end; start < folders.size(); start = end + 1) {
        // Folders are separated by colons. For "/a:/b" the first round covers 0 to 2. The next
        // starts at 3, where no colon is left, so `end` becomes the length 5 and the loop ends.
        end = std::min(folders.find(':', start), folders.size());
        std::vector<fs::path> files;
        // With this argument a folder that can't be opened gives an empty listing instead of an
        // exception, and the scan goes on with the next one.
        std::error_code missing;
        for (const fs::directory_entry &entry :
             fs::directory_iterator(folders.substr(start, end - start), missing))
            if (entry.path().extension() == ".cus")
                files.push_back(entry.path());
        // The system lists files in no certain order. As the first of two conflicting files wins,
        // sorting makes the outcome repeatable. Earlier folders still win over later ones.
        std::sort(files.begin(), files.end());
        for (const fs::path &path : files)
            vn_cusRegisterFile(module, path.c_str());
    }
}

// ---- Reading a description again

static bool isUsedInAnyScene(const custom_effect_list_struct *effect)
{
    // Looks through the scenes of all dictionaries. Instances are separate copies, so they are
    // compared by name and not by address.
    for (int i = 0; i < VN_nbElemDicts; ++i)
        for (const custom_effect_list_struct *instance = vn_cusInstancesOf(i, effect->module); instance;
             instance = instance->next)
            if (strcmp(instance->name, effect->name) == 0)
                return true;
    return false;
}

// Renames the operator to begin with a blank, so that it isn't found and can be defined again.
void vn_cusRetireOperator(const char *module, const char *effect)
{
    if (__VN_AttribGroup *group =
            VN_attdictGetAttGrpByPath(&VN_ATD, (std::string(module) + "/" + effect).c_str()))
        group->name[0] = ' ';

    const int first = VN_reldictGetRelIndexFromName(&VN_RD, module, effect);
    // Rules of the same name are expected to stand next to each other: the loop begins at the
    // first and ends at the first that differs. A negative index means that there is none.
    for (int i = std::max(first, 0); first >= 0 && i < VN_RD.count; ++i) {
        const VN_RelRule &rule = VN_RD.rules[i];
        if (rule.id != VN_REL_CUSTOM_EFFECT || !vn_textsEqual(rule.name, effect) ||
            !vn_textsEqual(rule.cus.module, module))
            break;
        rule.name[0] = ' ';
    }
}

// Returns 1 once the effect is unloaded, -1 if it can't be. The file itself isn't read here, but
// when the effect is next made ready.
int VN_cusReinit(custom_effect_list_struct *effect, const char *module)
{
    if (!effect || !module)
        return -1;
    // Instances share the dialog of the registered effect, which unloading frees.
    if (isUsedInAnyScene(effect)) {
        static const char reason[] = "Delete the effect before its .cus file is read anew.";
        VN_statusDisplayMessage(reason, VN_SEVERITY_WARNING);
        VN_error(VN_ERR_WARNING, reason);
        return -1;
    }

    vn_cusUnload(effect);
    return 1;
}
