// Loads, saves and deletes whole scenes

#include <string.h>

#include <optional>
#include <string>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/saved_state.h"
#include "core/database/scene_files.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/matter/texture2d.h"
#include "core/model/schematic.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/new_file.h"
#include "core/system/temporary_value.h"
#include "sceneapi/database.h"
#include "sceneapi/element.h"
#include "sceneapi/element_files.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/unseen_work.h"

// --- loading

// The file that a name means: "shot" and "shot.dsc" mean the latest version, "shot.1-0.dsc" and "shot.1-0" that
// version, and "day/shot" lies in SCENES/day. The name of a missing file comes back unchanged
static std::string resolveScene(const VN_DbInfo *db, std::string name)
{
    const size_t dot = name.rfind('.');
    const std::string suffix = dot == name.npos ? "" : name.substr(dot + 1);
    if (!suffix.empty() && VN_edGetChapterFromSuffix(vn_currentDict(), suffix.c_str()) == chapters::scenes)
        name.resize(dot);
    if (qln_hasVersion(name.c_str()))
        return name;

    const std::string latest = VN_findSceneFile(db->path, VN_utf8FromLatin(name));
    return latest.empty() ? name : latest.substr(0, latest.rfind('.'));
}

namespace
{
// A load that fails half way has already changed the core's settings and may have freed the texts that the scene's slot
// still names. So the slot takes over what the core has.
struct CopySettingsIntoSlot {
    const QLN_Scene *scene;
    ~CopySettingsIntoSlot()
    {
        qln_playCtrlGetCurrent(scene);
        qln_renCtrlGetCurrent(scene);
    }
};
} // namespace

int QLN_sceneLoad(const int *dbase, const char *name, const QLN_Scene *scene)
{
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneLoad():scn_name:");
    if (!dbase)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneLoad():db:");
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneLoad():scn:");

    const UnseenWork unseen(scene);
    return qln_inScene(scene, [&] {
        VN_DbInfo *db;
        if (const int status = QLN_databaseQLN2VANT(*dbase, &db))
            return status;
        const TemporaryValue input(VN_pDbiin, db);

        const std::string file = resolveScene(db, name);
        const CopySettingsIntoSlot copyAtEnd = {scene};
        return VN_dbLoadScene(vn_currentDict(), db, file.c_str())
                   ? 0
                   : VN_error(VN_ERR_READ_SCENE, "QLN_sceneLoad:", file.c_str());
    });
}

// --- saving

// Files hold the scene as evaluated at its current frame, since a load evaluates it there. So it is evaluated there for
// the save, and brought back afterwards to the time for which the client has evaluated it. A save by an effect that is
// called during an evaluation leaves both out.
class AsLoaded
{
  public:
    explicit AsLoaded(VN_ElemDict *dict) : former(vn_savedState(dict).evaluatedAt)
    {
        if (!VN_glbAnim.evaluating)
            VN_sceneUpdateItems(present);
    }
    ~AsLoaded()
    {
        if (VN_glbAnim.evaluating || !former || *former == present)
            return;
        const TemporaryValue frame(VN_frameCurrent, VN_secToFrame(*former));
        VN_sceneUpdateItems(*former);
    }
    AsLoaded(const AsLoaded &) = delete;
    AsLoaded &operator=(const AsLoaded &) = delete;

  private:
    const std::optional<float> former;
    const float present = VN_frameToSec(VN_frameCurrent);
};

static int saveScene(VN_DbInfo *db, bool noNameCheck, const char *caller)
{
    VN_ElemDict *dict = vn_currentDict();
    const AsLoaded whileSaved(dict);
    vn_schematicPlaceMade(dict);
    VN_globalMapListBuild();
    vn_dbListPictures(dict);
    LockWhenWriting lock(db);
    const int saved = VN_dbSaveScene(db, dict, /*backup=*/0, /*selectedOnly=*/0, nullptr, noNameCheck);
    lock.end();
    vn_dbUnlistPictures(dict);
    if (saved) {
        if (!dict->db) // a scene that has a database stays with it: this file may be a copy for another one
            dict->db = db;
        return 0;
    }

    const __VN_Elem *scene = VN_elemdictGetElemFromScene(dict, nullptr);
    return VN_error(VN_ERR_WRITE_SCENE, caller, scene ? scene->listNode->fullName : "");
}

int QLN_sceneSave(const int *dbase, const QLN_Scene *scene)
{
    if (!dbase)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneSave():db:");
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneSave():scn:");

    const ShowNoLists quiet(qln_isUnseen(scene));
    return qln_inScene(scene, [&] {
        VN_DbInfo *db;
        if (const int status = QLN_databaseQLN2VANT(*dbase, &db))
            return status;

        const TemporaryValue output(VN_pDbiout, db);
        return saveScene(db, /*noNameCheck=*/false, "QLN_sceneSave()");
    });
}

// The path, without suffix, for an element that has got its new name: in the chapter's folder of the database, or
// without a database in the folder of the given path.
static std::string targetPath(VN_DbInfo *db, int chapter, __VN_Elem *elem, const char *path)
{
    const std::string name = elem->listNode->fullName;
    if (db && chapter == chapters::scenes) { // the scene may go into a folder below
        qln_enterChapter(db, "SCENES");
        return ElementPath(db, chapter, elem->listNode).base;
    }
    if (db)
        return std::string(db->path) + "/" + VN_chapInfoFromChapId(chapter)->name + "/" + name;

    const char *slash = QLN_extractPathSeparator(path);
    return slash ? std::string(path, slash + 1) + name : name;
}

// Without an element the scene itself is saved.
static int elementToSave(const QLN_Elem *el, int *chapter, __VN_Elem **elem)
{
    *chapter = el ? el->chapid : chapters::scenes;
    if (el)
        return QLN_elemQLN2VANT(el, elem);

    *elem = VN_elemdictGetElemFromScene(vn_currentDict(), nullptr);
    return *elem ? 0 : VN_error(VN_ERR_INTERNAL, "build/scene", __LINE__);
}

int qln_saveAs(const int *dbase, const QLN_Scene *scene, const QLN_Elem *el, const char *file)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_saveAs():scn:");
    if (!file)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_saveAs():fileName:");

    const char *slash = QLN_extractPathSeparator(file);
    if (!dbase && !el)
        return VN_error(VN_ERR_ERROR, "qln_saveAs(): Both db and el cannot be NULL at the same time");
    if (dbase && slash)
        return VN_error(VN_ERR_ERROR, "qln_saveAs(): If saving to a database, cannot use a path");

    const ShowNoLists quiet(dbase && qln_isUnseen(scene));
    return qln_inScene(scene, [&] {
        VN_DbInfo *db = nullptr;
        if (dbase)
            if (const int status = QLN_databaseQLN2VANT(*dbase, &db))
                return status;
        const TemporaryValue output(VN_pDbiout, db ? db : VN_pDbiout);

        int chapter;
        __VN_Elem *elem;
        if (const int status = elementToSave(el, &chapter, &elem))
            return status;

        const ElementRename rename(elem);
        if (const int status = QLN_filenameExpand(slash ? slash + 1 : file, elem->listNode))
            return status;
        if (!elem->listNode->name || !*elem->listNode->name)
            return VN_error(VN_ERR_BAD_ARGUMENT, "qln_saveAs():fileName:");
        elem->listNode->fullName = VN_dbFormatFullName(elem->listNode);

        const std::string suffix = std::string(".") + VN_edGetSuffixFromChapter(chapter);
        const std::string path = VN_diskPath(targetPath(db, chapter, elem, file), suffix);
        const std::string full = path + suffix;
        const auto isTaken = [&] { return VN_dbCheckFileExistence(full.c_str()) != 0; };
        LockWhenWriting lock(db);
        if (!vn_planUnderLock(db, [&] { return !isTaken(); }))
            return VN_error(VN_ERR_FILE_EXISTS, "qln_saveAs():", full.c_str());
        if (!el)
            return saveScene(db, /*noNameCheck=*/true, "qln_saveAs():");

        const UnlessTaken claim(full); // the lock of databases doesn't cover other folders
        const int status = qln_saveAnElement(vn_currentDict(), chapter, elem, path.c_str());
        return claim.taken() ? VN_error(VN_ERR_FILE_EXISTS, "qln_saveAs():", full.c_str()) : status;
    });
}

int QLN_sceneSaveAs(const int *dbase, const QLN_Scene *scene, const char *name)
{
    return qln_saveAs(dbase, scene, nullptr, name);
}

int QLN_elementSaveAs(const int *dbase, const QLN_Scene *scene, const QLN_Elem *el, const char *file)
{
    return qln_saveAs(dbase, scene, el, file);
}

// --- deleting

int QLN_sceneDelete(const int *dbase, const char *name, int sceneOnly)
{
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneDelete():scn_name:");
    if (!dbase)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneDelete():db:");

    VN_DbInfo *db;
    if (const int status = QLN_databaseQLN2VANT(*dbase, &db))
        return status;

    // A load finds a scene in any folder below SCENES. To delete it, the name has to tell the folder.
    const std::string file = resolveScene(db, name);
    if (file.find('/') != file.npos && !strchr(name, '/'))
        return VN_error(VN_ERR_DELETE_SCENE, "QLN_sceneDelete()", name);
    return qln_deleteScene(db, file.c_str(), /*mode=*/1, sceneOnly, "QLN_sceneDelete()");
}
