// Saves a scene: first its elements, then the description that names them. So a description on the disk is always
// complete, and a failed save leaves the former one with all its files.

#include "core/database/autosave.h"
#include "core/database/scenefile.h"

#include <errno.h>
#include <stdlib.h>
#include <string.h>

#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/construction/live_surface.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_versions.h"
#include "core/database/dbdir/scene_uses.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/file_name.h"
#include "core/database/listnode.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/scene_files.h"
#include "core/database/sceneelem.h"
#include "core/database/sceneelem/repair.h"
#include "core/database/scenefile/kept_names.h"
#include "core/database/scenefile/merged_materials.h"
#include "core/database/scenefile/save_steps.h"
#include "core/database/scenefile/selected_scene.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/model/unsaved.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/new_file.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"

namespace
{

// Hides the icons of hybrid effects during a save, since these effects aren't part of the scene.
class HybridIcons
{
  public:
    explicit HybridIcons(VN_ElemDict *dict)
    {
        if (!anyHybrid())
            return;
        const VN_ElemList &models = dict->chapters[chapters::models];
        for (__VN_Elem *elem : vn_liveElements(models))
            if (isHybrid(vn_modelOf(elem))) {
                elem->deleteState = VN_ELEM_UNWRITTEN;
                hidden.push_back(elem);
            }
    }
    ~HybridIcons()
    {
        for (__VN_Elem *elem : hidden)
            elem->deleteState = VN_ELEM_LIVE;
    }
    HybridIcons(const HybridIcons &) = delete;
    HybridIcons &operator=(const HybridIcons &) = delete;

    bool any() const { return !hidden.empty(); }

  private:
    static bool anyHybrid()
    {
        for (const __VN_CustomStatus *module :
             {&VN_cusModel, &VN_cusMotion, &VN_cusActor, &VN_cusMatter, &VN_cusTools})
            if (module->sceneEffects)
                for (const auto *effect = module->sceneEffects->next; effect; effect = effect->next)
                    if (effect->kind == VN_CUS_HYBRID)
                        return true;
        return false;
    }

    static bool isHybrid(__VN_Model *model)
    {
        if (!model || model->role != VN_ALGO_CUS_ICON)
            return false;
        __VN_CustomStatus *module;
        const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(model, &module);
        return effect && effect->kind == VN_CUS_HYBRID;
    }

    std::vector<__VN_Elem *> hidden;
};

} // namespace

// --- versions that other users have saved

std::string vn_latestFile(const VN_DbInfo *db, const __VN_Elem *elem)
{
    const VN_DbListNode *node = elem->listNode;
    const std::string scene = VN_utf8FromLatin(VN_sceneOfFile(vn_folderInChapter(node) + node->fullName));
    const std::string latest = VN_findSceneFile(db->path, scene);
    return VN_sceneOfFile(VN_utf8FromLatin(latest)) == scene ? latest : ""; // it is in another folder
}

// The scene's version if it was loaded from the latest file, else 0. An older version becomes the latest one by saving
// it, even without changes
static int versionIfLatest(const __VN_Elem *elem, const std::string &latest)
{
    const VN_DbListNode *node = elem->listNode;
    return latest == VN_utf8FromLatin(vn_folderInChapter(node) + node->fullName) + ".dsc" ? atoi(node->vers)
                                                                                          : 0;
}

static constexpr char notInYours[] = "What changed there isn't in your scene,",
                      becomesLatest[] = "which becomes the latest. Old ones go in time.";

static std::string pathOfScene(const VN_DbInfo *db, const std::string &file)
{
    return VN_diskPath(std::string(db->path) + "/SCENES") + "/" + file;
}

namespace
{

// The version on the disk that the new one will follow. If another user has saved it, its changes would be missing in
// the new one, so the user is asked before the save. Programs without an editor only show a message
class FollowedVersion
{
  public:
    FollowedVersion(VN_ElemDict *dict, VN_DbInfo *db, __VN_Elem *scene) : dict(dict), db(db), scene(scene) {}

    // oldName: the scene's name before the user changed it. False: the user cancels the save
    bool ask(const char *oldName);

    // Accepts the latest version of a new scene, since the question about its name already says that the scene exists
    void acceptNamesake()
    {
        if (const uint64_t state = stateOf(vn_latestFile(db, scene)))
            accepted.try_emplace(name(), state);
    }

    // Tells the user if the saved version follows one of another process that `ask` didn't mention: it was saved during
    // this save, or the program has no editor. expected: the version that was planned; a lower one means that nothing
    // was written. isNew: the scene was created here, so an older scene of the same user with this name isn't mentioned
    void tell(const std::string &latest, int expected, bool isNew) const;

  private:
    std::string name() const { return VN_sceneOfFile(scene->listNode->fullName); }
    uint64_t stateOf(const std::string &file) const
    {
        return file.empty() ? 0 : vn_fileState(pathOfScene(db, file));
    }
    bool isOthers(const std::string &file) const
    {
        const auto known = accepted.find(name());
        return (known == accepted.end() || stateOf(file) != known->second) &&
               vn_savedState(dict).files.isSavedByOthers(pathOfScene(db, file));
    }

    VN_ElemDict *const dict;
    VN_DbInfo *const db;
    __VN_Elem *const scene;
    // By name of the scene: vn_fileState of the version that the user has accepted
    std::map<std::string, uint64_t> accepted;
};

} // namespace

bool FollowedVersion::ask(const char *oldName)
{
    enum { CANCEL, NEW_NAME, SAVE };
    for (std::string latest; latest = vn_latestFile(db, scene), !latest.empty() && isOthers(latest);) {
        if (scene->isNew == VN_ELEM_MADE && !accepted.contains(name()))
            return true; // the question about the name of a new scene follows (acceptNamesake)
        const uint64_t asked = stateOf(latest);
        const bool hasOldName = !oldName || !*oldName || strcmp(scene->listNode->name, oldName) == 0;
        const std::string line = name() + " " + vn_whoSaved(pathOfScene(db, latest)) +
                                 (hasOldName ? ", after your version." : ".");
        const auto question = [&] {
            const int answer =
                vn_dialogAskLoss(line.c_str(), notInYours, becomesLatest, "Cancel", "New Name...", "Save");
            if (answer == NEW_NAME)
                vn_askForSaveName(dict, db, chapters::scenes, scene, vn_dialogAskName);
            return answer;
        };
        const int answer = vn_KeptAnswers::ask(latest + std::to_string(asked), question, NEW_NAME);
        if (answer == CANCEL)
            return false;
        if (answer == SAVE)
            accepted[name()] = asked;
        else if (answer != NEW_NAME)
            return true; // the user can't be asked, and a new version does no harm
    }
    return true;
}

void FollowedVersion::tell(const std::string &latest, int expected, bool isNew) const
{
    const VN_DbListNode *saved = scene->listNode;
    const int version = atoi(saved->vers);
    if (version < expected) // the scene was unchanged, so it kept its version
        return;
    std::string before = VN_utf8FromLatin(VN_sceneOfFile(vn_folderInChapter(saved) + saved->fullName) + "." +
                                          std::to_string(version - 1) + "-" + saved->prec + ".dsc");
    if (stateOf(before) == 0)
        before = latest;
    if (!before.empty() && isOthers(before) && !(isNew && vn_isOfThisUser(pathOfScene(db, before))))
        vn_printMessage(VN_SEVERITY_WARNING, "%s %s: what changed there isn't in %s.",
                        VN_latinFromUtf8(before.substr(0, before.size() - 4)).c_str(),
                        vn_whoSaved(pathOfScene(db, before)).c_str(), saved->fullName);
}

// --- saving the scene

static constexpr int unused = 0; // for parameters that have no effect

namespace
{

// The name and version with which the scene is saved
struct NextScene {
    std::string latest; // file of the latest version before this save
    int former = 0;     // result of versionIfLatest
    bool isNew = false;
    std::vector<std::string> superfluous;
};

} // namespace

static bool writeScene(VN_DbInfo *db, VN_ElemDict *dict, __VN_Elem *scene, bool backup, bool selectedOnly,
                       const char *oldName, bool noNameCheck, SceneSteps *steps)
{
    int ask = 1; // 0 once the user wants no more questions
    const bool isAsked = !VN_standaloneRenderer && !backup;
    FollowedVersion followed(dict, db, scene);
    NextScene next;
    std::string prefix = oldName ? oldName : ""; // of elements that are named after the scene
    int fillsEmptyPrefixes = 1;                  // only once: the user may rename elements later
    steps->plan = [&](FormerVersions &versions) {
        if (isAsked && !followed.ask(oldName))
            return false;
        versions.note(scene->listNode);
        next = {};
        next.latest = vn_latestFile(db, scene);
        next.former = versionIfLatest(scene, next.latest);
        next.isNew = scene->isNew == VN_ELEM_MADE;
        if (isAsked && next.isNew)
            followed.acceptNamesake();
        if (!VN_dbCheckWriteDescriptionFile(db, dict, &VN_RD, scene, noNameCheck, &ask, &next.superfluous))
            return false;
        if (isAsked && next.isNew) // the user may have renamed the scene
            followed.acceptNamesake();

        VN_elemdictChangeDscName(dict, unused, scene->listNode->name, std::exchange(fillsEmptyPrefixes, 0),
                                 oldName != nullptr, prefix.c_str());
        prefix = scene->listNode->name;
        VN_dbCheckDuplicateNames(dict);
        vn_nameSetups(dict, db);
        return true;
    };
    if (!vn_saveElementsOfScene(dict, db, selectedOnly, backup, &ask, steps))
        return false;

    VN_dbSetChapter(db, "SCENES");
    VN_dbfilepathBuild(db);
    const int use = noNameCheck || backup ? 0 : VERSION_COMPARED, expected = atoi(scene->listNode->vers);
    errno = 0;
    const auto write = [=] {
        return VN_dbWriteDescriptionFile(db, dict, &VN_RD, scene, unused, selectedOnly) != 0;
    };
    if (!vn_writeVersion(db, chapters::scenes, scene->listNode, use, next.former, next.superfluous, write)) {
        vn_tellSaveFailure(errno);
        return false;
    }
    if (!backup)
        followed.tell(next.latest, expected, next.isNew);
    if (!backup && !selectedOnly) {
        const ElementPath written(db, chapters::scenes, scene->listNode);
        vn_savedState(dict).files.add(written.full);
        vn_savedState(dict).files.addContent(written.full);
        vn_edResetDirtyFlags();
    }
    return true;
}

// Notes the saved state. Elements that the user has skipped still count as unsaved.
static void noteSave(VN_ElemDict *dict, const SceneSteps &steps)
{
    std::optional<vn_SceneDigest> &digest = vn_savedState(dict).digest;
    const std::optional<vn_SceneDigest> former = steps.skipped.empty() ? std::nullopt : digest;
    vn_noteSave();
    for (const auto &[chapter, root] : steps.skipped)
        for (int i = 0; former && digest && i < dict->chapters[chapter].nbElems; ++i)
            if (const __VN_Elem *elem = dict->chapters[chapter].elems[i];
                elem == root || elem->hierRoot == root->index)
                digest->copyElement(*former, chapter, elem);
}

static void tellBrokenFormulas(const std::vector<std::string> &names)
{
    std::string list;
    for (const std::string &name : names)
        list += (list.empty() ? "" : ", ") + name;
    LockWhenWriting::tell([=] {
        VN_dialogNotice(VN_SEVERITY_WARNING, "Formulas that read objects which aren't selected",
                        "stay out of the scene:", list.c_str());
    });
}

static void tellEffects(VN_CusCallState state)
{
    if (vn_cusHasInstances())
        VN_cusSceneSave(state);
}

static int savesUnderWay = 0, nbSaves = 0;

int vn_saveUnderWay()
{
    return savesUnderWay > 0 ? nbSaves : 0;
}

namespace
{

class UnderWay
{
  public:
    UnderWay()
    {
        ++savesUnderWay;
        ++nbSaves;
    }
    ~UnderWay() { --savesUnderWay; }
    UnderWay(const UnderWay &) = delete;
    UnderWay &operator=(const UnderWay &) = delete;
};

} // namespace

// Includes all expressions again, since an emergency save may come while the save of a selection has hidden some.
static void includeAllFormulas(VN_ElemDict *dict)
{
    const VN_ElemList &formulas = dict->chapters[chapters::expressions];
    for (int i = 0; i < formulas.nbElems; ++i)
        if (formulas.elems[i]->deleteState == VN_ELEM_UNWRITTEN)
            formulas.elems[i]->deleteState = VN_ELEM_LIVE;
}

int VN_dbSaveScene(VN_DbInfo *db, VN_ElemDict *dict, int backup, int selectedOnly, const char *oldName,
                   int noNameCheck)
{
    if (!db || !dict)
        return 0;

    if (VN_emergencySaving())
        includeAllFormulas(dict);
    if (dict == vn_currentDict())
        vn_endEditedRelations();
    const vn_WithUsersValues values(dict);
    int saved;
    SceneSteps steps;
    const UnderWay save;
    {
        const HybridIcons hybrids(dict);
        const vn_WithoutMergedMaterials unmerged(dict);
        tellEffects(VN_CUS_STATE_PRE_SAVE);
        __VN_Elem *scene = VN_elemdictCreateDefaultDsc(dict);
        KeptNames names(dict);
        AllOrNone files;
        VN_edGetElementsGrafNodeInfo(dict);
        if (dict == vn_currentDict())
            vn_edGetDirtyFlags(dict); // some functions mark elements, others only their objects
        std::optional<SelectedScene> selection;
        if (selectedOnly)
            selection.emplace(dict);
        saved = scene && writeScene(db, dict, scene, backup, selectedOnly, oldName, noNameCheck, &steps);
        if (saved)
            files.keep(vn_isNamedIn(db, ElementPath(db, chapters::scenes, scene->listNode).full));
        if (selectedOnly)
            names.restore(/*alsoRenamed=*/true); // the open scene keeps its own names
        else if (saved && !backup)
            names.keepNewNames();
        if (hybrids.any() && !backup)
            VN_statusDisplayMessage("Hybrid F/X are not saved with the scene.\n", VN_SEVERITY_WARNING);
        if (saved && selection && !selection->broken.empty())
            tellBrokenFormulas(selection->broken);
    }
    tellEffects(VN_CUS_STATE_POST_SAVE);
    if (saved && !backup && !selectedOnly && dict == vn_currentDict())
        noteSave(dict, steps);

    return saved;
}

int VN_dbSaveScenePIPE(VN_ElemDict *dict, int selectedOnly)
{
    VN_DbInfo *db = VN_pDbiout;
    if (!dict || !db || !VN_pipe)
        return 0;

    const vn_WithoutMergedMaterials unmerged(dict);
    const vn_WithUsersValues values(dict);
    const TemporaryValue piped(VN_pipedFiles, 1);
    __VN_Elem *scene = VN_elemdictCreateDefaultDsc(dict);
    VN_edGetElementsGrafNodeInfo(dict);
    std::optional<SelectedScene> selection;
    if (selectedOnly)
        selection.emplace(dict);
    VN_dbCheckDuplicateNames(dict);
    VN_elemdictCheckSetupElem(dict);

    // The reader needs the description first. Writing it clears the selection, which is therefore restored.
    int saved = scene && VN_dbWriteDescriptionFile(db, dict, &VN_RD, scene, unused, selectedOnly);
    if (selectedOnly)
        selection.emplace(dict);
    int ask = 1;
    return saved && VN_elemdictSaveElements(dict, db, selectedOnly, /*backup=*/1, /*chapter=*/-1, &ask);
}
