// Files of scenes and elements in a database, by their names

#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>

#include <filesystem>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_versions.h"
#include "core/database/dbdir/scene_uses.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elementfile.h"
#include "core/database/listnode.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/new_file.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "sceneapi/database.h"
#include "sceneapi/element.h"
#include "sceneapi/element_files.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/scene_table.h"

// Clients with dictionaries of their own may define this function; nothing here needs it.
extern "C" __attribute__((weak)) void QLN_elmdctQLN2VANT(int dict);

// A weak function that nobody defines has a null address, so the test tells whether the client has
// one. Callers do this before they use the dictionary themselves.
static void tellClient(int dict)
{
    if (QLN_elmdctQLN2VANT)
        QLN_elmdctQLN2VANT(dict);
}

// --- scenes

// The setup file of the scene that was read last, "" for none. When a client only carries scenes from one database to
// another, the settings aren't in memory, so the file itself goes with the scene that is written next.
static std::string setupFile;

// Entering the chapter sets db->curChapPath, so it has to come before the path is put together. It
// also leaves the database in that chapter, and whoever needs another one must enter it again. The
// name follows without a "/", so curChapPath has to end with one.
static std::string setupPath(VN_DbInfo *db, const __VN_Elem *elem)
{
    qln_enterChapter(db, "SETUP_VANT");
    return VN_diskPath(std::string(db->curChapPath) + elem->listNode->fullName + ".sts");
}

// The file that a name means, without its suffix. A name without a version means the first one, as it does in writing.
static std::string sceneFile(VN_DbInfo *db, const char *scene)
{
    // For "opening" the file "opening.dsc" wins if it exists, then "opening.1-0.dsc". If neither
    // is there the name is returned unchanged, and the caller fails on the name that the client
    // gave.
    const std::string name = scene, first = name + ".1-0";
    qln_enterChapter(db, "SCENES");
    const auto isThere = [db](const std::string &file) {
        return VN_dbCheckFileExistence(VN_diskPath(db->curChapPath + file + ".dsc").c_str()) != 0;
    };
    return !isThere(name) && isThere(first) ? first : name;
}

int QLN_dbSceneRead(int dbase, int dict, const char *scene)
{
    tellClient(dict);
    VN_DbInfo *db;
    if (const int status = qln_databaseGetInfo(dbase, &db, "QLN_dbSceneRead()"))
        return status;
    // Has to come before VN_elemDicts[dict] is used, since -1 would reach in front of the array.
    if (dict == -1 || !scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_dbSceneRead()");

    // Stays the current database for reading after the call, even if the scene can't be loaded.
    VN_pDbiin = db;
    const QLN_Scene handle = qln_sceneOfDict(dict);
    return qln_inScene(&handle, [&] {
        if (!VN_dbLoadScene(VN_elemDicts[dict], db, sceneFile(db, scene).c_str()))
            return VN_error(VN_ERR_READ_SCENE, "QLN_dbSceneRead()", scene);

        // Looked at only after loading, when the dictionary holds the scene's setup. The file is
        // named after that element's list node, so one without a node can't be followed.
        const VN_ElemList &setups = VN_elemDicts[dict]->chapters[chapters::vantSetups];
        if (setups.nbElems > 0 && setups.elems[0]->listNode)
            setupFile = setupPath(db, setups.elems[0]);
        return 0;
    });
}

// The file is already there when the scene goes back to where it came from.
static bool copySetupFile(VN_DbInfo *db, VN_ElemDict *dict)
{
    // Relies on the setup element that writeElementsAndDescription leaves in the dictionary as
    // long as setupFile isn't empty. The name comes from this element, so the copy may be called
    // differently from its source.
    const std::string target = setupPath(db, dict->chapters[chapters::vantSetups].elems[0]);
    std::error_code error;
    // copy_file sets the error anew, so whatever equivalent reports about a target that doesn't
    // exist yet is forgotten. Copying a file onto itself would be an error, hence the comparison.
    if (!std::filesystem::equivalent(setupFile, target, error))
        std::filesystem::copy_file(setupFile, target, std::filesystem::copy_options::overwrite_existing,
                                   error);
    if (error)
        return false;

    // The file goes with a single written scene. After a failure the path is kept, so that writing
    // can be tried again.
    setupFile.clear();

    return true;
}

static constexpr int deformedGeometry = 2; // a mode for writing: geometry as it is deformed now

static bool writeElementsAndDescription(VN_ElemDict *dict, VN_DbInfo *db, __VN_Elem *scene, bool force,
                                        int *ask, const std::vector<std::string> &superfluous)
{
    // Comes first because it can change the names of elements, and both the check for duplicates
    // and the saving must see the final ones.
    VN_elemdictChangeDscName(dict, /*unused=*/0, scene->listNode->name, /*fillEmpty=*/1, /*replaceOld=*/0,
                             nullptr);
    VN_dbCheckDuplicateNames(dict); // the scene's prefix may give an element the name of another one
    VN_ElemList *setups = &dict->chapters[chapters::vantSetups];
    // Setups from before are dropped, and the dictionary is then checked for its setup element
    // anew.
    VN_elemlistDisposeElements(setups, /*keepSelectedNodes=*/0);
    VN_elemdictCheckSetupElem(dict);
    // Without a file to copy, the scene must not name a setup, since no file would be written for
    // it.
    if (setupFile.empty())
        VN_elemlistDisposeElements(setups, /*keepSelectedNodes=*/0);

    // The elements go before the description that refers to them. If one can't be saved, no
    // description is written.
    if (!VN_elemdictSaveElements(dict, db, /*selectedOnly=*/0, /*backup=*/1, /*chapter=*/-1, ask))
        return false;
    // Saving the elements may have left the database in another chapter, and the description
    // belongs in this one.
    qln_enterChapter(db, "SCENES");
    // The description is written by the function passed here, while vn_writeVersion deals with the
    // version and the superfluous files found in the plan. Without `force`, no replacing is asked
    // for.
    return vn_writeVersion(
        db, chapters::scenes, scene->listNode, force ? VERSION_REPLACES : 0, /*former=*/0, superfluous, [=] {
            return VN_dbWriteDescriptionFile(db, dict, &VN_RD, scene, /*unused=*/0, /*selectedOnly=*/0) != 0;
        });
}

int QLN_dbSceneWrite(int dbase, int dict, const char *name, int force, int mode)
{
    tellClient(dict);
    VN_DbInfo *db;
    if (const int status = qln_databaseGetInfo(dbase, &db, "QLN_dbSceneWrite()"))
        return status;
    if (dict == -1 || !name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_dbSceneWrite()");

    // Set only after the arguments are checked, so a refused call leaves the current database for
    // writing as it was.
    VN_pDbiout = db;
    const QLN_Scene handle = qln_sceneOfDict(dict);
    return qln_inScene(&handle, [&] {
        __VN_Elem *scene = VN_elemdictCreateDefaultDsc(VN_elemDicts[dict]);
        // Made before the scene's name is changed below, and told to keep the new name only once
        // the plan has succeeded.
        ElementRename rename(scene);
        qln_setFileName(scene->listNode, name);
        // The full name is put together from the parts that qln_setFileName has just set, so it
        // must follow that call.
        scene->listNode->fullName = VN_dbFormatFullName(scene->listNode);

        const auto write = [&] {
            // Shared by the plan and the saving of the elements, so what the first puts into it
            // reaches the second.
            int ask = 1;
            std::vector<std::string> superfluous;
            // The list is cleared inside the function, so that running the plan again doesn't
            // collect the same files twice.
            if (!vn_planUnderLock(db, [&] {
                    superfluous.clear();
                    return VN_dbCheckWriteDescriptionFile(db, VN_elemDicts[dict], &VN_RD, scene, force, &ask,
                                                          &superfluous) != 0;
                }))
                return false;
            rename.keep();

            // keep() is reached only if the elements, the description and, where there is one, the
            // setup file have all been written. Each failure leaves the block without it.
            AllOrNone files;
            // Mode 2 gives 1, any other mode 0. It has to be set before the elements are saved.
            const TemporaryValue deformed(VN_saveCurrGeom, mode == deformedGeometry ? 1 : 0);
            // The setup file comes last, since its name depends on the setup element prepared
            // during the writing.
            if (!writeElementsAndDescription(VN_elemDicts[dict], db, scene, force, &ask, superfluous) ||
                (!setupFile.empty() && !copySetupFile(db, VN_elemDicts[dict])))
                return false;
            files.keep(vn_isNamedIn(db));
            return true;
        };
        LockWhenWriting lock(db);
        // The work is in a function of its own so that its local objects, `files` among them, are
        // gone before the lock ends. The error is reported only after that.
        const bool isWritten = write();
        lock.end();
        return isWritten ? 0 : VN_error(VN_ERR_WRITE_SCENE, "QLN_dbSceneWrite()", name);
    });
}

int QLN_dbSceneDelete(int dbase, const char *scene, int mode)
{
    VN_DbInfo *db;
    if (const int status = qln_databaseGetInfo(dbase, &db, "QLN_dbSceneDelete()"))
        return status;
    // Mode 0 is refused before any file is looked for.
    if (!mode || !scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_dbSceneDelete()");

    // The name is resolved as for reading: "opening" deletes version 1-0 if there is no file
    // without a version.
    return qln_deleteScene(db, sceneFile(db, scene).c_str(), mode, /*sceneOnly=*/false,
                           "QLN_dbSceneDelete()");
}

// --- elements

QLN_Elem *QLN_dbElemRead(int dbase, int dict, int chapter, const char *element, QLN_Elem *elem)
{
    tellClient(dict);
    VN_DbInfo *db;
    if (qln_databaseGetInfo(dbase, &db, "QLN_dbElemRead()") != 0)
        return nullptr;
    // Must come before the next test, which already reads the dictionary's number of chapters.
    if (!VN_elemdictExists(dict) || !element) {
        VN_error(VN_ERR_BAD_ARGUMENT, "QLN_dbElemRead()");
        return nullptr;
    }
    // With ten chapters 0 to 9 are valid, except the one for scenes, which QLN_dbSceneRead is for.
    if (chapter < 0 || chapter >= VN_elemDicts[dict]->nbChapters || chapter == chapters::scenes) {
        VN_error(VN_ERR_CHAPTER, "QLN_dbElemRead()", chapter);
        return nullptr;
    }

    VN_pDbiin = db;
    const QLN_Scene handle = qln_sceneOfDict(dict);
    int index = -1;
    const int status = qln_inScene(&handle, [&] {
        VN_DbListNode *file = VN_dbScnGetListNode(element, nullptr, /*cutSuffix=*/1);
        return qln_readElement(VN_elemDicts[dict], db, chapter, file, "QLN_dbElemRead()", &index);
    });

    // The index is used only after a successful reading; until then it is -1, and a failure
    // returns null without touching the caller's handle.
    return status == 0 ? QLN_elemInit(elem, dict, chapter, index, /*groupid=*/-1) : nullptr;
}

int QLN_dbElemWrite(int dbase, const QLN_Elem *elem, int mode)
{
    VN_DbInfo *db;
    if (const int status = qln_databaseGetInfo(dbase, &db, "QLN_dbElemWrite()"))
        return status;
    VN_ElemDict *dict;
    VN_ElemList *list;
    __VN_Elem *element;
    // Fills dict, list and element, which have no values before. The handle's dictionary index is
    // also read only after this test.
    if (const int status = QLN_elemTestArgument(elem, /*dictionary=*/-1, &dict, &list, &element,
                                                /*wantedChapter=*/-1, "QLN_dbElemWrite()", /*report=*/1))
        return status;

    // Both checks are passed by now, so a wrong handle doesn't change the current database.
    VN_pDbiout = db;
    const TemporaryValue deformed(VN_saveCurrGeom, mode == deformedGeometry ? 1 : 0);
    const QLN_Scene handle = qln_sceneOfDict(elem->ed);
    return qln_inScene(&handle,
                       [&] { return qln_writeElement(dict, db, elem, element, "QLN_dbElemWrite()"); });
}

int QLN_dbElemGetVersionInfo(int dbase, const char *chapter, const char *element, int *oldest, int *latest,
                             int *count)
{
    VN_DbInfo *db;
    if (const int status = qln_databaseGetInfo(dbase, &db, "QLN_dbElemGetVersionInfo()"))
        return status;
    if (!chapter || !element)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_dbElemGetVersionInfo()");

    qln_enterChapter(db, chapter);
    // "props/cube" gives the folder "props/". Without a "/" rfind returns npos, which wraps round
    // to 0 when 1 is added, so the folder is empty.
    const std::string name = element, folder = name.substr(0, name.rfind('/') + 1);
    // Skips the folder in the text, so the node is made from "cube" alone and gets its folder
    // separately.
    VN_DbListNode *node = VN_dbScnGetListNode(element + folder.size(), nullptr, /*cutSuffix=*/1);
    VN_strSet(&node->subdir, VN_latinFromUtf8(folder).c_str());
    const int highest = VN_dbfileFindElemLatestVersion(db, node, /*update=*/0, oldest, count);
    VN_dbListNodeFree(node);
    // Also set when no version is found, to the negative result. The pointer may be null.
    if (latest)
        *latest = highest;

    return highest < 0 ? VN_error(VN_ERR_NO_VERSION, "QLN_dbElemGetVersionInfo()", element) : 0;
}

char *QLN_dbElemGetVersionName(const char *element, int version)
{
    if (!element)
        return nullptr;

    VN_DbListNode *node = VN_dbScnGetListNode(element, nullptr, /*cutSuffix=*/1);
    // Versions below 1 count as 1. Only this part is replaced, so "shot.1-0" with version 3
    // becomes "shot.3-0".
    VN_strSet(&node->vers, std::to_string(std::max(version, 1)).c_str());
    node->fullName = VN_dbFormatFullName(node);
    // The node is freed next, so the caller gets a copy of its own.
    char *name = strdup(node->fullName);
    VN_dbListNodeFree(node);

    return name;
}

void QLN_dbNoOldVersionsFlag(int on)
{
    VN_elemdictSetSaveOptions(vn_saveOptNoMatTxt, on);
}

// --- locks

static int lockPath(int dbase, const char *chapter, const char *element, const char *caller,
                    std::string *path)
{
    VN_DbInfo *db;
    if (const int status = qln_databaseGetInfo(dbase, &db, caller))
        return status;
    if (!chapter || !element)
        return VN_error(VN_ERR_BAD_ARGUMENT, caller);

    qln_enterChapter(db, chapter);
    // The caller gives just the chapter's name, so its index, and from that the suffix, is looked
    // up in the default scene's dictionary. For element "cube.1-0" the path ends in "cube.1-0."
    // and that suffix.
    const int index =
        VN_elemdictFindListByName(VN_elemDicts[qln_sceneTable->defaultScene.dictIndex], chapter);
    *path = VN_diskPath(std::string(db->curChapPath) + element + "." + VN_edGetSuffixFromChapter(index));

    return 0;
}

int QLN_dbElemIsLocked(int dbase, const char *chapter, const char *element)
{
    std::string path;
    // Locked means that the owner's right to write is missing. Wrong arguments give 0 here, since
    // the return value has no room for a status; the message is all that tells them apart from an
    // unlocked file.
    return lockPath(dbase, chapter, element, "QLN_dbElemIsLocked()", &path) == 0 &&
           !(VN_dbGetFileAccess(path.c_str()) & S_IWUSR);
}

int QLN_dbElemSetLock(int dbase, const char *chapter, const char *element, int lock)
{
    std::string path;
    if (const int status = lockPath(dbase, chapter, element, "QLN_dbElemSetLock()", &path))
        return status;

    // The core's function returns nonzero for success, the opposite of the status returned here.
    return VN_dbSetFileLock(path.c_str(), lock) ? 0
                                                : VN_error(VN_ERR_LOCK, "QLN_dbElemSetLock()", path.c_str());
}

// --- how many versions a chapter keeps

int QLN_dbChapGetKeepVersions(int, int)
{
    VN_error(VN_ERR_NOT_IMPLEMENTED, "QLN_dbChapGetKeepVersions()");
    // The result would be a count, so the failure is told by a number that can't be one.
    return -1;
}

int QLN_dbChapSetKeepVersions(int, int, int)
{
    return VN_error(VN_ERR_NOT_IMPLEMENTED, "QLN_dbChapSetKeepVersions()");
}

// --- scenes of a newer version

void QLN_sceneVersionCheckInstall(VN_VersionCheckHook hook)
{
    VN_sceneversioncheckInstall(hook);
}

static int qln_sceneVersionAccept()
{
    // Accepts whatever scene it is asked about.
    return 1;
}

void QLN_sceneVersionCheckIgnore()
{
    // Takes the place of a hook that was installed before, as both functions set it through the
    // same call.
    VN_sceneversioncheckInstall(qln_sceneVersionAccept);
}
