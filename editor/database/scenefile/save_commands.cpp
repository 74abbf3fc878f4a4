// The save commands of the menus, and saves of single files by other modules. They ask for the place and the name.

#include <memory>
#include <stdio.h>
#include <string>
#include <unistd.h>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/scene_uses.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/kept_names.h"
#include "core/database/scenefile/load_steps.h"
#include "core/database/scenefile/selected_scene.h"
#include "core/matter/texture2d.h"
#include "core/matter/udf.h"
#include "core/system/latin.h"
#include "core/system/long_work.h"
#include "core/system/new_file.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/rows.h"
#include "editor/database/scenefile.h"
#include "editor/database/scenefile/ask_file.h"

// Provides the database in which the user saved last. The next load starts there, too.
static bool provideDatabase(VN_ElemDict *dict)
{
    if (!dict || !vn_dbProvideDatabase(dict, &VN_pDbiout))
        return false;
    VN_pDbiin = VN_pDbiout;
    return true;
}

static bool mayWriteChapter(VN_ElemDict *dict, int chapter)
{
    VN_dbSetChapter(VN_pDbiout, dict->chapters[chapter].name);
    VN_dbfilepathBuild(VN_pDbiout);
    return VN_dbChapterCheckAccess(VN_pDbiout, W_OK);
}

// Returns whether the elements of a chapter can be written; -1: of all chapters. If the user lets a missing chapter be
// made, the result is still false: the dialog is shown again, and the user can save then.
static bool checkAccess(VN_ElemDict *dict, int chapter)
{
    if (!VN_dbDatabaseCheckAccess(VN_pDbiout, W_OK)) {
        const bool isGone = access(VN_pDbiout->path, F_OK) != 0;
        VN_dialogRequest("Impossible to save in Database:", VN_pDbiout->name,
                         isGone ? "Its folder is gone." : "You do not have the proper access ", "Ok");
        return false;
    }

    bool isAccessible = true;
    for (int i = 0; i < dict->nbChapters; ++i) {
        VN_ElemList *list = &dict->chapters[i];
        const bool isNeeded = chapter == -1 ? VN_elemlistCountValidElems(list) > 0 : chapter == i;
        if (!isNeeded || list->kind != VN_STORED_IN_DATABASE || mayWriteChapter(dict, i))
            continue;

        isAccessible = false;
        const std::string line = std::string("Impossible to save in Chapter: ") + list->name;
        if (VN_dbChapterCheckAccess(VN_pDbiout, F_OK)) { // the chapter exists, so none can be created
            VN_dialogRequest(line.c_str(), "You do not have the proper access ", "", "Ok");
            break;
        }
        if (VN_dialogRequest2(line.c_str(), "It cannot be found or write access is denied",
                              "Ok to try to create the chapter?", "Ok", "Cancel") != 0)
            break;
        VN_dbDatabaseCreateAChapter(dict, VN_pDbiout, i, /*noRecord=*/0);
    }
    return isAccessible;
}

// --- The scene or the selected elements

static bool confirmScene(VN_ElemDict *dict, __VN_Elem *scene, int *selectedOnly)
{
    do {
        if (!VN_dialogAskSaveScene(dict, VN_pDbiout, scene, selectedOnly))
            return false;
    } while (!checkAccess(dict, /*chapter=*/-1));
    return true;
}

static bool confirmSelected(VN_ElemDict *dict, int chapter)
{
    do {
        if (!VN_dialogAskSaveSelected(dict, VN_pDbiout, chapter))
            return false;
    } while (!checkAccess(dict, chapter));
    return true;
}

// Restores the picture names of all textures after selected objects were saved with copies of the pictures.
class KeptPictures
{
  public:
    explicit KeptPictures(VN_ElemDict *dict)
    {
        const VN_ElemList &list = dict->chapters[chapters::textures2D];
        for (int i = 0; i < list.nbElems; ++i)
            if (__VN_LclMap *texture = vn_texture2DOf(list.elems[i]); texture && texture->picName)
                kept.emplace_back(texture, texture->picName);
    }
    ~KeptPictures()
    {
        for (const auto &[texture, picture] : kept)
            VN_strSet(&texture->picName, picture.c_str());
    }
    KeptPictures(const KeptPictures &) = delete;
    KeptPictures &operator=(const KeptPictures &) = delete;

  private:
    std::vector<std::pair<__VN_LclMap *, std::string>> kept;
};

// names: those before the user renamed the scene
static bool saveScene(VN_ElemDict *dict, VN_DbInfo *db, const char *oldName, KeptNames &names)
{
    const bool isSaved =
        VN_dbCopyScenePictures(dict, db, /*selectedOnly=*/0) &&
        VN_dbSaveScene(db, dict, /*backup=*/0, /*selectedOnly=*/0, oldName, /*noNameCheck=*/0);
    if (isSaved)
        names.keepNewNames();
    names.restore(); // before elements are deleted
    vn_dbUnlistPictures(dict);
    return isSaved;
}

// Saves the selected objects as a new scene. The open scene isn't changed.
static bool saveSelectedScene(VN_ElemDict *dict, VN_DbInfo *db, const char *oldName, KeptNames &names)
{
    bool isSaved;
    {
        const KeptPictures pictures(dict);
        isSaved = VN_dbCopyScenePictures(dict, db, /*selectedOnly=*/1) &&
                  VN_dbSaveScene(db, dict, /*backup=*/0, /*selectedOnly=*/1, oldName, /*noNameCheck=*/0);
    }
    names.restore(/*alsoRenamed=*/true);
    vn_dbUnlistPictures(dict);
    return isSaved;
}

// The scene keeps its own pictures. isCopy: saves a copy to another database, while it also keeps its files and names
static bool saveSelected(VN_ElemDict *dict, VN_DbInfo *db, int chapter, bool isCopy, KeptNames &names)
{
    const bool bringsPictures =
        dict->db != db && (chapter == chapters::models || chapter == chapters::textures2D);
    bool isSaved;
    {
        const KeptPictures pictures(dict);
        isSaved = !bringsPictures || VN_dbCopyScenePictures(dict, db, /*selectedOnly=*/1);
        int ask = 1;
        AllOrNone files;
        vn_selectWithInterests(dict);
        isSaved =
            isSaved && VN_elemdictSaveElements(dict, db, /*selectedOnly=*/1, /*backup=*/0, chapter, &ask);
        if (isSaved)
            files.keep(vn_isNamedIn(db));
    }
    if (!isSaved || isCopy) {
        names.restore(/*alsoRenamed=*/true);
    } else {
        names.keepNewNames();
        vn_edResetDirtyFlags();
    }
    if (bringsPictures)
        vn_dbUnlistPictures(dict);
    return isSaved;
}

static std::string prefixedName(const __VN_Elem *elem)
{
    char name[1024];
    VN_dbfilenameSetPrefix(name, elem->listNode);
    return name;
}

void VN_dialogSaveInDatabase(int wholeScene, int chapter)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;
    VN_makeUDFArrayRelations();
    if (!VN_warningIfPlottingRequired(dict) || !provideDatabase(dict))
        return;

    VN_DbInfo *const former = VN_pDbiout;
    int selectedOnly = !wholeScene;
    std::string oldName;
    __VN_Elem *scene = nullptr;
    if (wholeScene) {
        VN_elemdictCheckSetupElem(dict);
        scene = VN_elemdictCreateDefaultDsc(dict);
        if (!scene || !scene->listNode)
            return;
        oldName = scene->listNode->name ? scene->listNode->name : "";
    }
    KeptNames names(dict);
    const bool isConfirmed =
        wholeScene ? confirmScene(dict, scene, &selectedOnly) : confirmSelected(dict, chapter);
    VN_DbInfo *const db = std::exchange(VN_pDbiout, former); // the dialog may have changed it
    if (!isConfirmed)
        return;
    const bool isCopy = selectedOnly && (wholeScene || (dict->db && dict->db != db));
    if (!isCopy)
        VN_pDbiout = db;

    if (dict->db != db)
        VN_elemdictSetNewFlag(dict, /*from=*/-1, VN_ELEM_MADE);
    vn_edGetDirtyFlags(dict);
    VN_globalMapListBuild();

    const vn_LongWork work("Saving");
    const std::string wanted = scene ? prefixedName(scene) : std::string();
    LockWhenWriting lock(db);
    const bool isSaved = !wholeScene    ? saveSelected(dict, db, chapter, isCopy, names)
                         : selectedOnly ? saveSelectedScene(dict, db, oldName.c_str(), names)
                                        : saveScene(dict, db, oldName.c_str(), names);
    lock.end();
    // The next save goes to the database of the scene, not to that of a copy
    VN_pDbiout = isSaved && !isCopy ? db : former;
    if (!isSaved)
        return VN_displayStatusMessage("Nothing was saved");
    if (!isCopy)
        dict->db = db;
    std::string text = std::string("Selected ") + (wholeScene ? "objects" : dict->chapters[chapter].name);
    if (!selectedOnly)
        text = VN_elemdictCreateDefaultDsc(dict)->listNode->fullName;
    text += std::string(" saved in ") + db->name;
    if (wholeScene && selectedOnly) {
        const std::string missed = vn_missedBySelection(dict);
        text += " as " + wanted + (missed.empty() ? "" : ", without " + missed);
    }
    if (!wholeScene && chapter == chapters::models) {
        if (vn_isAnyInstanceSelected(dict))
            text = "Saved. For other scenes, \"Expand Instances\" first.";
        else if (vn_isAnyBentModelSelected(dict))
            text = "Saved. For other scenes, freeze what bends it first.";
    }
    VN_displayStatusMessage(text.c_str());
}

// --- Single files, which the caller writes

static void setPath(VN_ElemDict *dict, int chapter, VN_DbListNode *node, const char *suffix)
{
    VN_dbSetChapter(VN_pDbiout, dict->chapters[chapter].name);
    VN_dbfilepathBuild(VN_pDbiout);

    char prefixed[1024]; // pictures have no versions
    VN_dbfilenameSetPrefix(prefixed, node);
    const char *name = chapter == chapters::pictures ? prefixed : node->fullName;
    const std::string path =
        VN_diskPath(std::string(VN_pDbiout->curChapPath) + name, std::string(".") + suffix);
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", path.c_str());
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s.%s", path.c_str(), suffix);
}

static int saveElement(VN_ElemDict *dict, int chapter, __VN_Elem *elem, char **name, const char *suffix,
                       bool several, std::shared_ptr<LockWhenWriting> *lock)
{
    int answer;
    do {
        answer = vn_dialogAskSaveAnywhere(dict, chapter, elem, several);
        if (answer != 1)
            return answer;
    } while (!checkAccess(dict, chapter));

    VN_ElemList *list = &dict->chapters[chapter];
    VN_dbSetChapter(VN_pDbiout, list->name);
    VN_dbfilepathBuild(VN_pDbiout);
    VN_dbInfoGetNbVersions(VN_pDbiout, list->name, /*reread=*/1);
    elem->listNode->fullName = VN_dbFormatFullName(elem->listNode);
    auto newLock = std::make_shared<LockWhenWriting>(VN_pDbiout);
    if (!vn_planUnderLock(VN_pDbiout, [&] {
            int ask = 1; // asks even after "Replace All", which was the answer for the file that existed then
            return VN_dbFindSaveName(dict, list, chapter, elem, VN_pDbiout, &ask, /*renameHierarchy=*/1,
                                     /*files=*/nullptr, /*superfluous=*/nullptr) != VN_SAVE_CANCEL;
        }))
        return several ? 2 : 0;

    if (lock)
        *lock = std::move(newLock);
    newLock.reset(); // ending the lock changes VN_dBWorkFname, too
    setPath(dict, chapter, elem->listNode, suffix);
    VN_strSet(name, elem->listNode->name);
    return 1;
}

int VN_dbSaveElement(int chapter, char **name, const char *suffix, int several,
                     std::shared_ptr<LockWhenWriting> *lock)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!provideDatabase(dict))
        return 0;

    __VN_Elem elem;
    VN_elemdictInitElem(&elem);
    elem.listNode = vn_dbListNodeNamed(nullptr, *name);
    const int answer = elem.listNode ? saveElement(dict, chapter, &elem, name, suffix, several, lock) : 0;
    VN_dbListNodeFree(elem.listNode);
    return answer;
}

int VN_dbSaveFile(int chapter, int nbSuffixes, const char *const *suffixes, int *level, int keepDb, int mode,
                  char **name, char **directory, char **suffix)
{
    if (name)
        *name = nullptr;
    if (!provideDatabase(vn_currentDict()))
        return 0;

    if (mode == -1)
        mode = vn_dbIsPictureChapter(chapter) ? VN_DBMODE_SAVE_PICTURE : VN_DBMODE_SAVE;
    VN_AskedFile asked = {mode == VN_DBMODE_SAVE_FILE ? -1 : chapter, mode, *level, nbSuffixes, suffixes};
    const bool isConfirmed = vn_dbAskForFile(&VN_pDbiout, keepDb, &asked, name, directory, suffix);
    *level = asked.level;
    return isConfirmed;
}
