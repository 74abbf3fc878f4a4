// Reads elements from files and writes them

#include "sceneapi/element_files.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <filesystem>
#include <initializer_list>
#include <optional>

#include "core/anim/expression.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "sceneapi/database.h"
#include "sceneapi/element.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/unlisted_database.h"
#include "sceneapi/unseen_work.h"

// --- names

static constexpr char *VN_DbListNode::*nameTexts[] = {&VN_DbListNode::prefix, &VN_DbListNode::name,
                                                      &VN_DbListNode::vers, &VN_DbListNode::prec};

// Remembers the four texts of the name, in the order of nameTexts, so that the destructor can undo
// a rename. A null text is remembered as an empty one, because a std::string can't be made from
// null.
ElementRename::ElementRename(__VN_Elem *elem) : elem(elem)
{
    for (char *VN_DbListNode::*text : nameTexts)
        former.push_back(elem->listNode->*text ? elem->listNode->*text : "");
}

// Unless `kept` is set, the former name comes back on every way out of the scope. The element
// therefore has to outlive this object.
ElementRename::~ElementRename()
{
    if (kept)
        return;

    for (size_t i = 0; i < former.size(); ++i)
        VN_strSet(&(elem->listNode->*nameTexts[i]), former[i].c_str());
    // Built last, because it is put together from the parts that were just restored.
    elem->listNode->fullName = VN_dbFormatFullName(elem->listNode);
}

// The path is built from the chapter, so the order is fixed. Code that reads curChapPath, as
// QLN_elementDelete does, needs this call before.
void qln_enterChapter(VN_DbInfo *db, const char *chapter)
{
    VN_dbSetChapter(db, chapter);
    VN_dbfilepathBuild(db);
}

// The chapter of a file, by its suffix, and the place of the dot before the suffix
static int getChapIdFromSuffix(const std::string &file, int *chapter, size_t *dot)
{
    *dot = file.rfind('.');
    // A slash behind the last dot means that the dot belongs to a folder: in "props.d/crate" the
    // file itself has no suffix.
    if (*dot == file.npos || file.find('/', *dot) != file.npos)
        return VN_error(VN_ERR_READ_ELEMENT, "getChapIdFromSuffix()", file.c_str());

    *chapter = VN_edGetChapterFromSuffix(vn_currentDict(), file.c_str() + *dot + 1);
    // A suffix that no chapter has gives a negative number. Scenes are refused too, since they
    // aren't single elements.
    if (*chapter < 0 || *chapter == chapters::scenes)
        return VN_error(VN_ERR_CHAPTER, "getChapIdFromSuffix()", *chapter);

    return 0;
}

// Looks behind the last dot alone: true for "crate.1-0", false for "crate" and for
// "crate.1-0.hrc". The name must not be null.
bool qln_hasVersion(const char *name)
{
    const char *dot = strrchr(name, '.');
    return dot && VN_dbCheckVersionString(dot + 1, nullptr, nullptr);
}

// On success *latest is a text that the caller frees.
int qln_elementGetLatestVersion(const char *element, VN_DbInfo *db, const char *chapter, char **latest)
{
    if (!element)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elementGetLatestVersionelementName:");
    if (!db)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elementGetLatestVersiondbi:");
    if (!chapter)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elementGetLatestVersionchapterName:");
    if (!latest)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elementGetLatestVersionlatestVersion:");

    // A name with a version has no suffix, so a dot in it can't be taken for the beginning of one.
    const std::string name = std::string(element) + (qln_hasVersion(element) ? "" : ".0-0");
    // The search runs in the database's current chapter, so that has to be set first. It stays set
    // afterwards.
    qln_enterChapter(db, chapter);
    *latest = VN_dbfileFindLatestVersion(db, name.c_str());

    // No result is reported as a lack of memory, not as a missing file.
    return *latest ? 0 : VN_error(VN_ERR_MEMORY, "qln_elementGetLatestVersion");
}

// --- reading

int qln_readElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, VN_DbListNode *file, const char *caller,
                    int *index)
{
    // Copied before the node goes to the dictionary, because the message at the end still needs
    // the name.
    const std::string name = file->fullName ? file->fullName : "";
    *index = VN_elemdictAddElem(dict, chapter, file);
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, *index);
    if (!elem)
        return VN_error(VN_ERR_MEMORY, caller);

    // If the file is missing, a load would put a default object in its place.
    const char *subdir;
    // The element is already in the dictionary here; now its file is looked for in the chapter's
    // folder and, with recurse, in the folders below.
    qln_enterChapter(db, dict->chapters[chapter].name);
    VN_dbChapterGetSubDirs(db, &dict->chapters[chapter], /*recurse=*/1);
    const bool exists =
        VN_dbFileFindInChapter(db, dict, &dict->chapters[chapter], chapter, elem, &subdir, /*retry=*/0);

    // The load call below gets no element number, so the element is marked before it.
    elem->isNew = VN_ELEM_LOADING;
    // A load that reports success isn't enough: the element may have been deleted on the way, and
    // then this counts as a failure.
    if (exists && VN_dbLoadElementsFromDict(dict, db, /*wholeScene=*/0, /*latestVersions=*/0) &&
        elem->deleteState == VN_ELEM_LIVE)
        return 0;

    // Code that goes through the live elements expects a record behind each.
    if (elem->deleteState == VN_ELEM_LIVE && !elem->data)
        VN_elemdictElementSetDeleteFlag(dict, elem, chapter, *index, /*del=*/1);
    // *index still names the slot that was added, also after a failure.
    return VN_error(VN_ERR_READ_ELEMENT, caller, name.c_str());
}

// A file of the database; a name without version means the latest one
static int fileInDatabase(VN_DbInfo *db, int chapter, const std::string &name, VN_DbListNode **file)
{
    // Stays null if the name has a version of its own. Then the name is used as it is, and free()
    // does nothing.
    char *latest = nullptr;
    if (!qln_hasVersion(name.c_str())) {
        const char *directory = VN_elemdictGetChapName(vn_currentDict(), chapter);
        if (const int status = qln_elementGetLatestVersion(name.c_str(), db, directory, &latest))
            return status;
    }
    *file = VN_dbScnGetListNode(VN_latinFromUtf8(latest ? latest : name).c_str(), nullptr, /*cutSuffix=*/0);
    free(latest);

    return 0;
}

// An element from another folder keeps the folder and the whole name of its file, so that its scene finds it again.
static VN_DbListNode *fileOutside(const std::string &path)
{
    // A path that is already absolute replaces VN_cwd in this join. "props/crate.1-0.hrc" gives
    // the file name "crate.1-0.hrc" and the folder props below the working directory.
    const std::filesystem::path full = std::filesystem::path(VN_cwd) / path;
    VN_DbListNode *file =
        VN_dbScnGetListNode(VN_latinFromUtf8(full.filename()).c_str(), nullptr, /*cutSuffix=*/0);
    VN_strSet(&file->subdir, full.parent_path().c_str());
    return file;
}

// Finds the database and the chapter, makes a list node for the file, and lets qln_readElement add
// and load the element. If a step before that fails, `el` stays as it was.
int QLN_elementLoad(const int *dbase, const QLN_Scene *scene, const char *name, QLN_Elem *el)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementLoad():scn:");
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementLoad():name:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementLoad():el:");

    const UnseenWork unseen(scene);
    return qln_inScene(scene, [&] {
        VN_DbInfo *db = VN_pDbiin;
        if (dbase)
            if (const int status = QLN_databaseQLN2VANT(*dbase, &db))
                return status;
        // Declared outside the `if` because db points into it until the end, and before `input`,
        // so that VN_pDbiin gets its old value back before this database goes away.
        std::optional<UnlistedDatabase> unlisted;
        if (!db)
            db = unlisted.emplace(VN_cwd).db;
        const TemporaryValue input(VN_pDbiin, db);

        int chapter;
        size_t dot;
        // Comes before the file is looked up, because a database keeps each chapter in its own
        // folder and `dot` tells where the suffix begins.
        if (const int status = getChapIdFromSuffix(name, &chapter, &dot))
            return status;

        VN_DbListNode *file = dbase ? nullptr : fileOutside(name);
        // The database is asked without the suffix: "crate.1-0.hrc" has its last dot at 9, which
        // leaves "crate.1-0". A file outside keeps its suffix.
        if (dbase)
            if (const int status = fileInDatabase(db, chapter, std::string(name, dot), &file))
                return status;

        int index;
        const int status = qln_readElement(vn_currentDict(), db, chapter, file, "QLN_elementLoad:", &index);
        // Filled even if the reading failed, so a handle that was set is no proof of success; the
        // status is.
        QLN_elemInit(el, scene->dictIndex, chapter, index, /*groupid=*/-1);
        return status;
    });
}

// --- writing

static int hierarchyRelation(int chapter)
{
    // Tells which relation makes the hierarchy in a chapter. 0 stands for chapters without one.
    switch (vn_chapterKind(chapter)) {
    case VN_CHAP_MODELS:
        return VN_REL_PARENT_LINK;
    case VN_CHAP_CAMERAS:
        return VN_REL_CAMERA_PAIR;
    case VN_CHAP_LIGHTS:
        return VN_REL_LIGHT_PAIR;
    default:
        return 0;
    }
}

// Brings hierLevel up to date, which the writing functions read to tell roots from children. False
// means that the chapter has no hierarchy and nothing was done.
bool qln_updateHierarchyInfo(VN_ElemDict *dict, int chapter)
{
    const int relation = hierarchyRelation(chapter);
    if (relation)
        VN_elemdictUpdateHierInfo(dict, chapter, VN_RELGR_TRANSFO, relation);

    return relation != 0;
}

// Kinds with other ways of storage are ruled out by name; the rest must be marked as stored in the
// database.
static bool haveFilesOfTheirOwn(const VN_ElemDict *dict, int chapter)
{
    const VN_ChapKind kind = vn_chapterKind(chapter);
    return kind != VN_CHAP_SCENES && kind != VN_CHAP_PICTURES && kind != VN_CHAP_RENDER_PICTURES &&
           dict->chapters[chapter].kind == VN_STORED_IN_DATABASE;
}

int qln_writeElement(VN_ElemDict *dict, VN_DbInfo *db, const QLN_Elem *el, __VN_Elem *elem,
                     const char *caller)
{
    // Has to come before hierLevel is read, or a model that got or lost its parent since the last
    // update would be judged by its old level.
    qln_updateHierarchyInfo(dict, el->chapid);
    if (elem->hierLevel != 0)
        return VN_error(VN_ERR_WRITE_NON_ROOT, caller, elem->listNode->fullName);
    if (!haveFilesOfTheirOwn(dict, el->chapid))
        return VN_error(VN_ERR_WRITE_ELEMENT, caller, elem->listNode->fullName);

    // The save call writes what is selected in the chapter, so an element that was still selected
    // would be written as well. The former selection isn't restored.
    const VN_ElemList &list = dict->chapters[el->chapid];
    for (int i = 0; i < list.nbElems; ++i)
        list.elems[i]->selected = 0;
    elem->selected = 1;

    int ask = 1;
    LockWhenWriting lock(db);
    const int saved = VN_elemdictSaveElements(dict, db, /*selectedOnly=*/1, /*backup=*/0, el->chapid, &ask);
    // Ends the lock before a failure is reported, not at the end of the function.
    lock.end();
    return saved ? 0 : VN_error(VN_ERR_WRITE_ELEMENT, caller, elem->listNode->fullName);
}

// Finds the database and the element, and makes the database the current output while
// qln_writeElement runs.
int QLN_elementSave(const int *dbase, const QLN_Scene *scene, const QLN_Elem *el)
{
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementSave():el:");
    if (!dbase)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementSave():dbase:");
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementSave():scn:");

    // Stands outside qln_inScene, so it also covers the switch to the scene and back.
    const ShowNoLists quiet(qln_isUnseen(scene));
    return qln_inScene(scene, [&] {
        VN_DbInfo *db;
        __VN_Elem *elem;
        if (const int status = QLN_databaseQLN2VANT(*dbase, &db))
            return status;
        if (const int status = QLN_elemQLN2VANT(el, &elem))
            return status;

        // Puts the former output database back when the lambda returns, also after an error.
        const TemporaryValue output(VN_pDbiout, db);
        return qln_writeElement(vn_currentDict(), db, el, elem, "QLN_elementSave()");
    });
}

// Writes one element straight to a path. Unlike qln_writeElement it leaves the selection alone,
// takes no lock and doesn't test whether the chapter has files of its own.
int qln_saveAnElement(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *path)
{
    if (!dict)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_saveAnElement():ped:");
    if (!elem)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_saveAnElement():plm:");
    if (!path)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_saveAnElement():saveName:");

    qln_updateHierarchyInfo(dict, chapter);
    if (elem->hierLevel != 0)
        return VN_error(VN_ERR_WRITE_NON_ROOT, "qln_saveAnElement()", path);

    // Has to live until the element is written, so it is a named object and not a temporary one.
    const vn_WithUsersValues users(dict);
    // A positive result means success; 0 is a failure just like a negative number.
    if (vn_elemdictWriteElement(dict, chapter, elem, path) <= 0)
        return VN_error(VN_ERR_WRITE_ELEMENT, "qln_saveAnElement()", path);

    return 0;
}

// --- deleting

namespace
{

// The files of a database as the database manager lists them, with one of them selected
class PickedFile
{
  public:
    // Builds a dictionary of its own with the chapters in it, so that the deletion doesn't work on
    // the elements of the current scene. Then it enters the chapter in the database, which sets
    // the paths for the calls that follow.
    PickedFile(VN_DbInfo *db, int chapter, const char *name)
        : chapter(chapter), picked(VN_dbMBuildTextlistFromName(name)), askNothing(VN_dbtStandalone, 1)
    {
        VN_ChapIds ids;
        VN_elemdictInit(&dict);
        VN_elemdictLoadChapters(&dict, &ids, /*isScene=*/0);
        list = &dict.chapters[chapter];
        qln_enterChapter(db, list->name);
    }
    // Members are destroyed after this body, so askNothing and quiet still hold while the
    // dictionary is disposed of.
    ~PickedFile()
    {
        VN_elemdictDispose(&dict, /*keepSelectedNodes=*/0);
        VN_textListDispose(&picked);
    }

    const int chapter;
    VN_ElemDict dict;
    // Points into `dict`, so an object of this class must stay where it was made.
    VN_ElemList *list;
    // The selected names. May be null, so callers test it before use.
    VN_Textlist *picked;

  private:
    const TemporaryValue<int32_t> askNothing;
    const ShowNoLists quiet;
};

} // namespace

static bool isOneOf(int code, std::initializer_list<int> codes)
{
    return std::find(codes.begin(), codes.end(), code) != codes.end();
}

// Sets up the single file as if it had been picked in the database manager, then lets the
// manager's own function delete it.
int QLN_elementDelete(const int *dbase, const char *name)
{
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementDelete():el_name:");
    if (!dbase)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementDelete():db:");

    VN_DbInfo *db;
    if (const int status = QLN_databaseQLN2VANT(*dbase, &db))
        return status;
    int chapter;
    size_t dot;
    if (const int status = getChapIdFromSuffix(name, &chapter, &dot))
        return status;

    const TemporaryValue standalone(VN_standaloneRenderer, 1);
    // Made after the suffix was checked, because the chapter is used as an index in the
    // constructor.
    PickedFile file(db, chapter, name);
    if (!file.picked || file.picked->count < 1)
        return VN_error(VN_ERR_MEMORY, "QLN_elementDelete");

    // The node gets the name without suffix, "crate.1-0" for "crate.1-0.hrc", while the picked
    // entry was made from the whole name.
    VN_DbListNode *node =
        VN_dbScnGetListNode(VN_latinFromUtf8(std::string(name, dot)).c_str(), nullptr, /*cutSuffix=*/0);
    // Needs the whole name, suffix included, and curChapPath, which the constructor of PickedFile
    // has set up.
    node->mode = VN_dbGetFileAccess((db->curChapPath + std::string(name)).c_str());
    // Ties the picked name to the element: the entry's value is what adding the node to the list
    // returned.
    file.picked->entries[0].value = VN_elemlistAddElem(file.list, node, nullptr, nullptr, /*sceneId=*/0,
                                                       /*dscId=*/-1, /*makeGroups=*/1, /*reuseSlot=*/0);

    LockWhenWriting lock(db);
    const int result = VN_dbMFilesDelete(db, &file.dict, file.list, chapter, file.picked, /*sceneOnly=*/0);
    lock.end();
    // Success has several codes, depending on what was deleted. Any other result becomes one
    // error.
    return isOneOf(result, {VN_DBM_PICTURES_DELETED, VN_DBM_UNUSED_DELETED, VN_DBM_FILES_DELETED})
               ? 0
               : VN_error(VN_ERR_DELETE_ELEMENT, "QLN_elementDelete");
}

// Like QLN_elementDelete, but the dictionary is filled from the scene's file. `mode` and
// `sceneOnly` are handed on unchanged.
int qln_deleteScene(VN_DbInfo *db, const char *scene, int mode, bool sceneOnly, const char *caller)
{
    PickedFile file(db, chapters::scenes, scene);
    // Has to succeed before anything is deleted, since the call below works on the elements that
    // this one finds.
    if (!VN_dbMBuildElemDictFromName(scene, db, &file.dict, file.list, file.chapter, /*trySuffix=*/1))
        return VN_error(VN_ERR_DELETE_SCENE, caller, scene);

    LockWhenWriting lock(db);
    // The function can also move files; without a target database and dictionary, and with copy 0,
    // it deletes.
    const int result =
        VN_dbMSceneFilesMoveDel(db, /*dst=*/nullptr, &file.dict, /*dstDict=*/nullptr, file.list,
                                /*unusedList=*/nullptr, file.picked, /*copy=*/0, mode, /*pics=*/0, sceneOnly,
                                /*remote=*/0, /*ask=*/0, /*force=*/0, /*rename=*/0, /*name=*/nullptr);
    lock.end();
    // A failure here returns its number without a message, whereas a scene that can't be read
    // gives one above.
    return isOneOf(result, {VN_DBM_SCENE_FILE_DELETED, VN_DBM_SCENE_DELETED}) ? 0 : VN_ERR_DELETE_SCENE;
}
