// Saving a scene: its elements first, then the description that names them. So a description on disk is always
// complete, and a save that fails leaves the one before with all its files.

#include "core/database/autosave.h"
#include "core/database/scenefile.h"

#include <errno.h>
#include <stdlib.h>

#include <optional>
#include <string>
#include <vector>

#include "core/anim/expression.h"
#include "core/construction/live_surface.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_versions.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/file_name.h"
#include "core/database/listnode.h"
#include "core/database/reldict.h"
#include "core/database/scene_files.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/kept_names.h"
#include "core/database/scenefile/merged_materials.h"
#include "core/database/scenefile/selected_scene.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/model/unsaved.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/new_file.h"
#include "core/system/status.h"

namespace
{

// The icons of hybrid effects stay out of a save: the effects live outside of the scene.
class HybridIcons
{
  public:
    explicit HybridIcons(VN_ElemDict *dict)
    {
        if (!anyHybrid())
            return;
        const VN_ElemList &models = dict->chapters[VN_cid.id[VN_CHAP_MODELS]];
        for (int i = 0; i < models.nbElems; ++i)
            if (models.elems[i]->deleteState == VN_ELEM_LIVE &&
                isHybrid(static_cast<__VN_Model *>(models.elems[i]->data))) {
                models.elems[i]->deleteState = VN_ELEM_UNWRITTEN;
                hidden.push_back(models.elems[i]);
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
    enum { HYBRID = 4 };

    static bool anyHybrid()
    {
        for (const __VN_CustomStatus *module :
             {&VN_cusModel, &VN_cusMotion, &VN_cusActor, &VN_cusMatter, &VN_cusTools})
            if (module->sceneEffects)
                for (const auto *effect = module->sceneEffects->next; effect; effect = effect->next)
                    if (effect->kind == HYBRID)
                        return true;
        return false;
    }

    static bool isHybrid(__VN_Model *model)
    {
        if (!model || model->role != VN_ALGO_CUS_ICON)
            return false;
        __VN_CustomStatus *module;
        const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(model, &module);
        return effect && effect->kind == HYBRID;
    }

    std::vector<__VN_Elem *> hidden;
};

} // namespace

// Of the scene, if it is the one that was loaded: whoever saves an older one makes it the latest. Else 0
static int latestVersion(const VN_DbInfo *db, const __VN_Elem *elem)
{
    const VN_DbListNode *node = elem->listNode;
    const std::string scene = vn_folderInChapter(node) + node->fullName;
    const std::string latest = VN_findSceneFile(db->path, VN_utf8FromLatin(VN_sceneOfFile(scene)));
    return latest == VN_utf8FromLatin(scene) + ".dsc" ? atoi(node->vers) : 0;
}

static int writeScene(VN_DbInfo *db, VN_ElemDict *dict, __VN_Elem *scene, int backup, int selectedOnly,
                      const char *oldName, int noNameCheck)
{
    const int former = latestVersion(db, scene);
    int ask = 1; // until the user wants no more questions
    std::vector<std::string> superfluous;
    if (!VN_dbCheckWriteDescriptionFile(db, dict, &VN_RD, scene, noNameCheck, &ask, &superfluous))
        return 0;

    VN_elemdictChangeDscName(dict, 0, scene->listNode->name, 1, oldName != nullptr, oldName);
    VN_dbCheckDuplicateNames(dict);
    VN_elemdictCheckSetupElem(dict);
    if (!VN_elemdictSaveElements(dict, db, selectedOnly, backup, -1, &ask))
        return 0;

    VN_dbSetChapter(db, "SCENES");
    VN_dbfilepathBuild(db);
    const int use = noNameCheck ? VERSION_REPLACES : backup ? 0 : VERSION_COMPARED;
    errno = 0;
    if (!vn_writeVersion(db, VN_cid.id[VN_CHAP_SCENES], scene->listNode, use, former, superfluous, [=] {
            return VN_dbWriteDescriptionFile(db, dict, &VN_RD, scene, 0, selectedOnly) != 0;
        })) {
        vn_tellSaveFailure(errno);
        return 0;
    }
    if (!backup && !selectedOnly)
        vn_edResetDirtyFlags();
    return 1;
}

static void tellBrokenFormulas(const std::vector<std::string> &names)
{
    std::string list;
    for (const std::string &name : names)
        list += (list.empty() ? "" : ", ") + name;
    VN_statusNotice(VN_SEVERITY_WARNING, "Formulas that read objects which aren't selected",
                    "stay out of the scene:", list.c_str());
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

int VN_dbSaveScene(VN_DbInfo *db, VN_ElemDict *dict, int backup, int selectedOnly, const char *oldName,
                   int noNameCheck)
{
    if (!db || !dict)
        return 0;

    if (dict == vn_currentDict())
        vn_endEditedRelations();
    const vn_UsersValues values(dict);
    int saved;
    ++savesUnderWay;
    ++nbSaves;
    {
        const HybridIcons hybrids(dict);
        const vn_WithoutMergedMaterials unmerged(dict);
        tellEffects(VN_CUS_STATE_PRE_SAVE);
        __VN_Elem *scene = VN_elemdictCreateDefaultDsc(dict);
        KeptNames names(dict);
        AllOrNone files;
        VN_edGetElementsGrafNodeInfo(dict);
        if (dict == vn_currentDict())
            vn_edGetDirtyFlags(dict); // some callers mark elements, others only their objects
        std::optional<SelectedScene> selection;
        if (selectedOnly)
            selection.emplace(dict);
        saved = scene && writeScene(db, dict, scene, backup, selectedOnly, oldName, noNameCheck);
        if (saved)
            files.keep();
        if (selectedOnly)
            names.restore(true); // the open scene isn't that of the selection
        else if (saved && !backup)
            names.settle();
        if (hybrids.any() && !backup)
            VN_statusDisplayMessage("Hybrid F/X are not saved with the scene.\n", VN_SEVERITY_WARNING);
        if (saved && selection && !selection->broken.empty())
            tellBrokenFormulas(selection->broken);
    }
    tellEffects(VN_CUS_STATE_POST_SAVE);
    --savesUnderWay;
    if (saved && !backup && !selectedOnly && dict == vn_currentDict())
        vn_noteSave();

    return saved;
}

int VN_dbSaveScenePIPE(VN_ElemDict *dict, int selectedOnly)
{
    VN_DbInfo *db = VN_pDbiout;
    if (!dict || !db || !VN_pipe)
        return 0;

    const vn_WithoutMergedMaterials unmerged(dict);
    const vn_UsersValues values(dict);
    VN_pipedFiles = 1;
    __VN_Elem *scene = VN_elemdictCreateDefaultDsc(dict);
    VN_edGetElementsGrafNodeInfo(dict);
    std::optional<SelectedScene> selection;
    if (selectedOnly)
        selection.emplace(dict);
    VN_dbCheckDuplicateNames(dict);
    VN_elemdictCheckSetupElem(dict);

    // The reader needs the description first, which clears the selection once it is written.
    int saved = scene && VN_dbWriteDescriptionFile(db, dict, &VN_RD, scene, 0, selectedOnly);
    if (selectedOnly)
        selection.emplace(dict);
    int ask = 1;
    saved = saved && VN_elemdictSaveElements(dict, db, selectedOnly, 1, -1, &ask);
    VN_pipedFiles = 0;
    return saved;
}
