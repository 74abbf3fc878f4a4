// The database manager's operations on whole scenes: they delete, move or copy the description, the files that it uses
// and, on request, the pictures. Files that other scenes use aren't moved or deleted.

#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_versions.h"
#include "core/database/dbdir/manager.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/dbdir/picture_copies.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/file_name.h"
#include "core/database/kept_frames.h"
#include "core/database/known_files.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/matter/picture_path.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/progress.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/textlist.h"

namespace
{

// Prefixes and names that the user has given to transferred files, by the path of the original
using GivenNames = std::map<std::string, std::pair<std::string, std::string>>;

// The settings of one request, shared by all the scenes picked for it. With neither copy nor del
// set, the request is a move. A deletion doesn't use dst and dstDict. The struct is passed by
// non-const reference where names are decided, because questions may change on the way and then
// holds for the files and scenes that follow.
struct Operation {
    VN_DbInfo *src, *dst;
    VN_ElemDict *dstDict;
    bool copy, del, pictures, sceneOnly, remote, ask, noNameCheck, rename;
    const char *newName;
    int questions = 1; // 0: the user wants no more questions about names

    int cancelled() const { return del ? VN_DBM_DELETE_CANCELLED : VN_DBM_MOVE_CANCELLED; }
};

// A file of the scene
struct File {
    int chapter;
    // Points into the dictionary of the Description, so it is valid only as long as that lives.
    __VN_Elem *elem;
    std::string source; // whole path
    bool isMovable;     // writable, and no other scene uses it
};

// The description of a scene, read into a separate dictionary. The open scene's range of frames, which every
// description sets, is restored.
class Description
{
  public:
    // Reads the description at once. The caller must look at isWhole before it relies on the
    // elements, since a description that was read only in part gives an incomplete list of files.
    Description(VN_DbInfo *db, const __VN_Elem *picked)
    {
        VN_ChapIds ids;
        VN_elemdictInit(&dict);
        VN_elemdictLoadChapters(&dict, &ids, /*isScene=*/0);

        VN_DbListNode *node = VN_dbScnGetListNode(picked->listNode->fullName, nullptr, /*cutSuffix=*/1);
        // The full name has no folder in it, so the folder is taken over separately.
        VN_strSet(&node->subdir, picked->listNode->subdir);
        scene =
            VN_elemdictGetElem(&dict, chapters::scenes, VN_elemdictAddElem(&dict, chapters::scenes, node));
        isWhole = VN_elemdictExpandDscFile(db, &dict, &VN_RD, /*scene=*/0, scene, /*depth=*/0);

        // eachFileElement takes only elements whose hierLevel is 0, so the hierarchies must be up
        // to date before the files are listed.
        VN_elemdictUpdateHierInfo(&dict, chapters::models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
        VN_elemdictUpdateHierInfo(&dict, chapters::cameras, VN_RELGR_TRANSFO, VN_REL_CAMERA_PAIR);
        VN_elemdictUpdateHierInfo(&dict, chapters::lights, VN_RELGR_TRANSFO, VN_REL_LIGHT_PAIR);
    }
    ~Description() { VN_elemdictDispose(&dict, /*keepSelectedNodes=*/0); }
    // A copy would dispose of the same dictionary twice, and the pointers kept in File and Plan
    // would still lead to the first one.
    Description(const Description &) = delete;
    Description &operator=(const Description &) = delete;

    VN_ElemDict dict;
    __VN_Elem *scene;
    bool isWhole;

  private:
    // As a member it is constructed before the constructor's body reads the description, and
    // destroyed after the destructor's body has disposed of the dictionary.
    const vn_KeptFrames frames;
};

} // namespace

// Makes the chapter the current one of db, which the calls that follow it rely on, and returns its
// path. The path is returned by value, so it stays as it is when another chapter is entered.
static std::string enterChapter(VN_DbInfo *db, const VN_ElemList &list)
{
    VN_dbSetChapter(db, list.name);
    VN_dbfilepathBuild(db);
    return db->curChapPath;
}

// Visits the elements that have a file of their own: those at the top of a hierarchy, in chapters
// stored in the database. Pictures are left out because choosePictures and copyPictures handle
// them.
template <class Visit>
static void eachFileElement(VN_ElemDict *dict, Visit visit)
{
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (dict->chapters[chapter].kind == VN_STORED_IN_DATABASE && chapter != chapters::pictures)
            for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
                if (elem->hierLevel == 0 && elem->listNode)
                    visit(chapter, elem);
}

// Finds the scene's files, and marks those that may be moved or deleted
static std::vector<File> findFiles(const Operation &op, Description &description, int *missing)
{
    std::vector<File> files;
    // One counter for each chapter. Only the first element of a chapter finds 0 there, so the
    // subdirectories are read once, even if the scene has fifty models.
    std::vector<int> prepared(size_t(description.dict.nbChapters));
    eachFileElement(&description.dict, [&](int chapter, __VN_Elem *elem) {
        if (chapter == chapters::scenes && elem != description.scene)
            return; // an included scene is not transferred
        VN_ElemList *list = &description.dict.chapters[chapter];
        enterChapter(op.src, *list);
        if (!prepared[size_t(chapter)]++)
            VN_dbChapterGetSubDirs(op.src, list, /*recurse=*/1);

        const char *subdir = nullptr;
        // The path that was found is taken from VN_dBWorkFnameExt, a buffer shared with other
        // code, and so is copied into the File before the next search. A file that isn't found is
        // only counted and doesn't enter the list.
        if (!VN_dbFileFindInChapter(op.src, &description.dict, list, chapter, elem, &subdir, /*retry=*/0)) {
            ++*missing;
            return;
        }
        elem->listNode->mode = VN_dbGetFileAccess(VN_dBWorkFnameExt);
        // A first value, which only considers locks. The check of the whole dictionary below comes
        // before workFlag is read for isMovable, which is why isMovable is still false when the
        // File is added.
        elem->workFlag = elem->selected = !vn_dbIsLocked(list, elem);
        files.push_back({chapter, elem, VN_dBWorkFnameExt, false});
    });

    // A copy removes nothing from the source, so the search for other users is skipped and no file
    // counts as movable.
    if (!op.copy) {
        VN_ElemList scenes;
        VN_elemlistInit(&scenes);
        VN_dbfileCheckDictElements(op.src, &description.dict, &scenes, /*progress=*/1);
        VN_elemlistDispose(&scenes, /*keepSelectedNodes=*/0);
    }
    for (File &file : files)
        file.isMovable = !op.copy && file.elem->workFlag;
    return files;
}

// --- pictures

// Decides the names of the pictures that the user wants at the destination. Textures aren't read yet, so for a numbered
// picture its whole sequence is copied
static std::vector<VN_DbListNode *> choosePictures(const Operation &op, Description &description,
                                                   PictureCopies *copies)
{
    // The returned nodes still belong to the description's dictionary. Thus a new path set in
    // copyPictures is also the one that is written with the description.
    const VN_ElemList &list = description.dict.chapters[chapters::pictures];
    std::vector<VN_DbListNode *> pictures;
    for (__VN_Elem *elem : vn_liveElements(list))
        if (elem->listNode)
            pictures.push_back(elem->listNode);
    const int count = int(pictures.size());
    if (count == 0)
        return {};
    if (op.del) {
        if (!VN_dbtStandalone)
            vn_dbMRequest(VN_DBM_PICTURES_STAY, count);
        return {};
    }

    // The description still has the former paths if the database was moved.
    for (VN_DbListNode *node : pictures) {
        __VN_LclMap texture = {};
        texture.anim = VN_T2D_NUMBERED;
        // The node lends its path to a temporary texture, so that the function for textures can
        // adapt it. The second swap gives the string, perhaps a new one, back to the node, and the
        // texture is left without one.
        std::swap(texture.picName, node->subdir);
        vn_texture2DUseOwnDatabase(op.src, &description.dict, &texture);
        std::swap(texture.picName, node->subdir);
    }

    // The answer to the request is compared with these values directly, so their order must agree
    // with that of the request's choices.
    enum { COPY, COPY_ALL, LEAVE };
    // Without a user to ask, the pictures option decides: all are copied or none.
    const int answer = !VN_dbtStandalone ? VN_dbMRequest2(VN_DBM_ASK_TAKE_PICTURES, count)
                       : op.pictures     ? COPY_ALL
                                         : LEAVE;
    if (answer == LEAVE)
        return {};

    const std::string directory = enterChapter(op.dst, list);
    *copies = PictureCopies(directory);
    // Pictures that are already in the destination's picture chapter are registered as kept and
    // leave the list, so they aren't copied onto themselves. The predicate has this side effect,
    // which is fine because it is applied exactly once to each element.
    std::erase_if(pictures, [&](const VN_DbListNode *node) {
        const bool isThere = vn_picturePath(node->subdir).starts_with(VN_diskPath(directory));
        if (isThere)
            copies->keep(node->subdir);
        return isThere;
    });
    for (const VN_DbListNode *node : pictures) {
        bool replaces = false;
        // Only COPY asks about names that are taken. With COPY_ALL no question appears, and
        // replaces stays false.
        if (answer == COPY && copies->isNameTaken(node->subdir, /*isSequence=*/true)) {
            constexpr int yes = 0;
            const auto question = [&] {
                snprintf(vn_dbMLine, sizeof vn_dbMLine, "Picture \"%s\" already exist",
                         (directory + VN_shortName(node->subdir)).c_str());
                return VN_dbMRequest2(VN_DBM_ASK_OVERWRITE_PICTURE);
            };
            // The namesakes serve as the key of the question. The first answer, number 0, means
            // yes.
            replaces = vn_dbAskAbout(copies->namesakes(node->subdir, /*isSequence=*/true), question) == yes;
        }
        copies->add(node->subdir, /*isSequence=*/true, replaces);
    }
    return pictures;
}

// Pictures are always copied, even if the scene is moved, since other scenes may use them. The description gets the
// names of the copies.
static void copyPictures(const Operation &op, const std::vector<VN_DbListNode *> &pictures,
                         PictureCopies *copies)
{
    if (pictures.empty())
        return;
    // Called before the other files are transferred, because the description and the copied
    // textures need the final names of the pictures.
    const int count = int(pictures.size());
    int number = 0, failed = 0;
    VN_dialogInProgressOpen("Transfering Pictures... Please wait.");
    for (VN_DbListNode *node : pictures) {
        // Shows the share that is finished before this picture: for the third of four, 2 * 100 / 4
        // = 50.
        VN_dialogInProgressSet(node->subdir, float(number++) * 100 / float(count));
        // The name of the copy is looked up by the former path, so it must be fetched before the
        // node's path is replaced. If copying fails, the node keeps its former path and the scene
        // is transferred all the same.
        if (copies->copy(node->subdir, /*isSequence=*/true, op.remote))
            VN_strSet(&node->subdir, copies->nameOf(node->subdir, /*isSequence=*/true).c_str());
        else
            ++failed;
    }
    VN_dialogInProgressClose();
    // The lambda captures the numbers by value, so the message can also be shown after this
    // function has returned.
    if (failed > 0 && !VN_dbtStandalone)
        LockWhenWriting::tell([=] { vn_dbMRequest(VN_DBM_PICTURES_FAILED, failed, count); });
}

// --- questions

enum DeletedFiles { NOTHING = -1, EVERYTHING, DESCRIPTION_ONLY };

// Returns one of DeletedFiles. The caller treats each negative value as a refusal.
static int askWhatToDelete(const Operation &op, int movable, int kept)
{
    // The flag converts to the right value: false is 0, EVERYTHING, and true is 1,
    // DESCRIPTION_ONLY.
    if (VN_dbtStandalone)
        return op.sceneOnly;

    snprintf(vn_dbMLine, sizeof vn_dbMLine, "About to delete %d files (and keep %d files)", movable, kept);
    const int answer = VN_dialogRequest3(vn_dbMLine, "Continue the operation OR Delete",
                                         "only the scene file OR Cancel?", "Continue", "Scn Only", "Cancel");
    // The buttons count from 0, so "Cancel" gives 2. This and any other unexpected answer become
    // NOTHING.
    return answer == EVERYTHING || answer == DESCRIPTION_ONLY ? answer : int(NOTHING);
}

// An answer is only valid for the file in its present state.
static std::string describeFile(const std::string &path)
{
    return path + " " + std::to_string(vn_fileState(path));
}

// Puts back a name that was noted for this original. Prefix and name are replaced but not the
// version, and fullName is left to the caller. An unknown source changes nothing.
static void recallName(const GivenNames &names, const std::string &source, VN_DbListNode *node)
{
    const auto known = names.find(source);
    if (known == names.end())
        return;
    VN_strSet(&node->prefix, known->second.first.c_str());
    VN_strSet(&node->name, known->second.second.c_str());
}

// Notes the name for a later recallName. A missing prefix is stored as an empty one, while the
// name must not be null.
static void noteName(GivenNames &names, const std::string &source, const VN_DbListNode *node)
{
    names[source] = {node->prefix ? node->prefix : "", node->name};
}

// Setups and expressions belong to one scene, and get its name.
static void nameSetups(Description &description, const std::string &oldName)
{
    // Needs the scene's final name in its node and the former one in oldName. If "walk" becomes
    // "run", setups called "walk" become "run" too, while one called "jump" stays. They keep their
    // own versions, and fullName is built again from the parts.
    const VN_DbListNode *scene = description.scene->listNode;
    eachFileElement(&description.dict, [&](int chapter, const __VN_Elem *elem) {
        VN_DbListNode *node = elem->listNode;
        if (!vn_isFileOfScene(chapter) || oldName != node->name)
            return;
        VN_strSet(&node->prefix, scene->prefix);
        VN_strSet(&node->name, scene->name);
        node->fullName = VN_dbFormatFullName(node);
    });
}

// Decides the scene's new name: 0, or the code for what was refused
static int nameScene(Operation &op, Description &description, const std::string &source, GivenNames &names)
{
    VN_DbListNode *node = description.scene->listNode;
    // A copy, because the node's name may change below while the elements that bear the former
    // name must still be found.
    const std::string oldName = node->name;
    // The folder is only kept in another database, whose top may have another scene with this name.
    if (op.remote || strcmp(op.src->path, op.dst->path) == 0)
        VN_strSet(&node->subdir, "");
    // A name typed by the user takes precedence over newName. If neither applies, the scene keeps
    // its name.
    if (op.rename) {
        if (!vn_dbAskForName("Rename Scene", source, node))
            return VN_DBM_TRANSFER_CANCELLED;
    } else if (op.newName) {
        char prefix[1024], name[1024], vers[1024], prec[1024], suffix[1024];
        // Splits the given name into its parts. The suffix isn't taken over, since a description's
        // file always ends in ".dsc".
        dbfilenameExpand(op.newName, prefix, name, vers, prec, suffix);
        VN_strSet(&node->prefix, prefix);
        VN_strSet(&node->name, name);
        VN_strSet(&node->vers, vers);
        VN_strSet(&node->prec, prec);
    }
    // A name noted earlier for this source replaces the prefix and name just set. fullName is
    // built afterwards, because both the check and the path below depend on it.
    recallName(names, source, node);
    node->fullName = VN_dbFormatFullName(node);

    // The check gets the address of questions, so that a wish for no more questions reaches the
    // elements named later.
    if (!op.noNameCheck &&
        !VN_dbCheckWriteDescriptionFile(op.dst, &description.dict, &VN_RD, description.scene,
                                        /*noNameCheck=*/0, &op.questions))
        return VN_DBM_MOVE_CANCELLED;
    // Noted only after the check has accepted the name, so a refused one isn't recalled.
    noteName(names, source, node);
    const std::string path = VN_diskPath(enterChapter(op.dst, description.dict.chapters[chapters::scenes]) +
                                         vn_folderInChapter(node) + node->fullName + ".dsc");
    // The key contains the state of the existing file, so consent to overwrite it doesn't extend
    // to a file that somebody has written there since.
    if (op.ask && VN_dbCheckFileExistence(path.c_str())) {
        const auto question = [&] {
            snprintf(vn_dbMLine, sizeof vn_dbMLine, "%s", path.c_str());
            return vn_dbMConfirmed(VN_DBM_ASK_OVERWRITE_SCENE);
        };
        if (!vn_dbAskAbout("Overwrite " + describeFile(path), question))
            return VN_DBM_TRANSFER_CANCELLED;
    }
    // Both calls look for the former name, so they come last, when nothing can be refused any more
    // and the new name is settled.
    VN_elemdictChangeDscName(&description.dict, /*unused=*/0, node->name, /*fillEmpty=*/0, /*replaceOld=*/1,
                             oldName.c_str());
    nameSetups(description, oldName);

    return 0;
}

// --- files

// Renames an element if the other database has one with the same name. False: the user cancels
static bool nameElement(Operation &op, const File &file, GivenNames &names)
{
    // Only for elements other than the scene itself, which nameScene handles. The destination's
    // versions are read again first, so that the name is compared with the files that are there
    // now.
    VN_ElemList *list = &op.dstDict->chapters[file.chapter];
    enterChapter(op.dst, *list);
    VN_dbInfoGetNbVersions(op.dst, list->name, /*reread=*/1);
    file.elem->isNew = VN_ELEM_MADE; // in the other database
    recallName(names, file.source, file.elem->listNode);
    if (VN_dbFindSaveName(op.dstDict, list, file.chapter, file.elem, op.dst, &op.questions,
                          /*renameHierarchy=*/0, nullptr, nullptr) == VN_SAVE_CANCEL)
        return false;
    // The name may have been changed by the user, so it is noted after the search. Any result
    // other than VN_SAVE_CANCEL counts as consent.
    noteName(names, file.source, file.elem->listNode);
    return true;
}

// Changes the path of the picture in the file of a copied texture.
static void useCopiedPicture(const Operation &op, PictureCopies &pictures, const std::string &file)
{
    // The functions that read and write textures take the path without its suffix. If the texture
    // can't be read, its copied file is left as it is.
    const std::string base = file.substr(0, file.rfind('.'));
    __VN_LclMap *texture = VN_elemdictReadTexture2D(base.c_str());
    if (!texture)
        return;
    // Kept before the path is adapted, so that the comparison below also notices a change made by
    // the adaptation alone.
    const std::string former = texture->picName ? texture->picName : "";
    vn_texture2DUseOwnDatabase(op.src, op.dstDict, texture);
    // A script names a list of pictures, which copyList handles. Other pictures are looked up
    // among the copies, as a sequence if they are numbered. An empty result means that there is no
    // copy, and the path stays.
    const std::string copy = !texture->picName ? ""
                             : texture->anim == VN_T2D_SCRIPT
                                 ? pictures.copyList(texture->picName)
                                 : pictures.nameOf(texture->picName, texture->anim == VN_T2D_NUMBERED);
    if (!copy.empty())
        VN_strSet(&texture->picName, copy.c_str());
    // The file is only written if its path really differs from the one that was read.
    if (texture->picName && former != texture->picName)
        VN_elemdictWriteTexture2D(base.c_str(), texture);
    VN_txt2dDispose(nullptr, &texture);
}

// Moves or copies one file other than the description into the destination, along with its icon.
// The result depends on the file alone, so a missing icon isn't a failure.
static bool transferElement(const Operation &op, PictureCopies &pictures, const File &file)
{
    const std::string directory = enterChapter(op.dst, op.dstDict->chapters[file.chapter]);
    const std::string target =
        VN_diskPath(directory + file.elem->listNode->fullName + "." + vn_dbFileSuffix(op.src, file.chapter));
    // In a move, files that must stay in the source are copied instead. With 8 files of which 2
    // aren't movable, 6 are moved and 2 copied.
    const int copy = op.copy || !file.isMovable;
    // The file goes directly into the chapter's folder, so the description, written later, must
    // not name the former subfolder.
    VN_strSet(&file.elem->listNode->subdir, "");
    if (!VN_dbFileMove(file.source.c_str(), target.c_str(), copy, op.remote, /*checkWrite=*/1))
        return false;
    VN_dbFileMoveIcon(file.source.c_str(), target.c_str(), copy, op.remote);
    // The picture's path is changed in the new file, so the original texture isn't touched even if
    // it stays in use.
    if (file.chapter == chapters::textures2D && !op.remote)
        useCopiedPicture(op, pictures, target);

    return true;
}

static bool deleteFile(const std::string &path)
{
    // A file that no longer exists counts as a failure, just like one that can't be removed.
    return VN_dbCheckFileExistence(path.c_str()) && unlink(path.c_str()) == 0;
}

static bool writeDescription(const Operation &op, Description &description, const std::string &source)
{
    const std::string directory = enterChapter(op.dst, description.dict.chapters[chapters::scenes]);
    VN_DbListNode *node = description.scene->listNode;
    // The folder must exist before the description is written into it.
    if (!op.remote)
        vn_provideFolder(op.dst, node);
    const std::string target = VN_diskPath(directory + node->subdir + node->fullName + ".dsc");
    // A remote description is sent as the unchanged source file. Otherwise it is written anew from
    // the dictionary, which by now holds the new names and paths. The source is copied even in a
    // move, since processScene deletes it after success.
    const bool isWritten =
        op.remote ? VN_dbFileMove(source.c_str(), target.c_str(), /*copy=*/1, /*remote=*/1, /*checkWrite=*/0)
                  : VN_dbWriteDescriptionFile(op.dst, &description.dict, &VN_RD, description.scene,
                                              /*unused=*/0, /*selectedOnly=*/0);
    if (isWritten)
        VN_dbFileMoveIcon(source.c_str(), target.c_str(), op.copy, op.remote);
    return isWritten;
}

namespace
{

// The plan for one scene
struct Plan {
    // Members are destroyed in reverse order, so the description, declared first, outlives the
    // pointers that pictures and files hold into its dictionary.
    Plan(VN_DbInfo *db, const __VN_Elem *picked) : description(db, picked) {}

    // Counts the scene's own file too. Of 12 files with 9 movable, kept() gives 3.
    int movable() const { return int(std::ranges::count(files, true, &File::isMovable)); }
    int kept() const { return int(files.size()) - movable(); }

    Description description;
    std::vector<VN_DbListNode *> pictures = {}; // those to be copied
    PictureCopies copies = PictureCopies();
    std::vector<File> files = {};
    bool sceneOnly = false;
};

} // namespace

// Examines the files and asks the user all questions. 0, or the code for what the user has refused
static int askAboutFiles(Operation &op, Plan &plan, GivenNames &names)
{
    Description &description = plan.description;
    // Deleting only the description doesn't need the list of files, so it is still possible if the
    // description can't be read in full.
    if (!description.isWhole && !(op.del && op.sceneOnly))
        return VN_DBM_SCENE_FAILED; // the list of its files is incomplete

    plan.pictures = choosePictures(op, description, &plan.copies);
    int missing = 0;
    plan.files = findFiles(op, description, &missing);
    // Missing files aren't in the plan. If the user goes on, the rest is processed without them.
    if (missing > 0 && !vn_dbMConfirmed(VN_DBM_ASK_FILES_MISSING, missing))
        return op.cancelled();

    const auto isSceneFile = [&](const File &file) { return file.elem == description.scene; };
    const auto sceneFile = std::ranges::find_if(plan.files, isSceneFile);
    // Empty if the scene's own file is among the missing ones.
    const std::string source = sceneFile == plan.files.end() ? "" : sceneFile->source;
    if (!op.copy) {
        const int movable = plan.movable(), kept = plan.kept();
        // With nothing to move or delete, the operation ends here, except for a deletion of the
        // description alone that was requested without a user interface.
        if (movable == 0 && !(VN_dbtStandalone && op.del && op.sceneOnly)) {
            if (!VN_dbtStandalone)
                vn_dbMRequest(VN_DBM_SCENE_STILL_USED);
            return op.cancelled();
        }
        const auto question = [&] {
            return op.del ? askWhatToDelete(op, movable, kept)
                   : vn_dbMConfirmed(VN_DBM_ASK_MOVE_SCENE, movable, kept) ? int(EVERYTHING)
                                                                           : int(NOTHING);
        };
        // The two counts are part of the key, so the question is asked anew when another scene has
        // begun or ceased to use some of the files.
        const int answer = vn_dbAskAbout(
            describeFile(source) + " " + std::to_string(movable) + " " + std::to_string(kept), question);
        if (answer < 0)
            return op.del ? VN_DBM_DELETE_CANCELLED : VN_DBM_TRANSFER_CANCELLED;
        plan.sceneOnly = answer == DESCRIPTION_ONLY;
    }
    // A deletion gives no names, so it is fully decided at this point.
    if (op.del)
        return 0;
    if (const int refused = nameScene(op, description, source, names))
        return refused;
    for (const File &file : plan.files) // all names are needed before the first file is transferred
        if (!op.remote && !isSceneFile(file) && !nameElement(op, file, names))
            return op.cancelled();
    return 0;
}

static int processScene(Operation &op, const __VN_Elem *picked)
{
    // The plan is built inside the lambda, and emplace discards an earlier one if the lambda runs
    // again. The names are kept outside, so they survive that and needn't be typed twice.
    std::optional<Plan> plan;
    GivenNames names;
    int refused = 0;
    // The lock concerns the database whose files will change: the source for a deletion, otherwise
    // the destination.
    if (!vn_planUnderLock(op.del ? op.src : op.dst, [&] {
            refused = askAboutFiles(op, plan.emplace(op.src, picked), names);
            return refused == 0;
        })) {
        if (refused == VN_DBM_SCENE_FAILED && !VN_dbtStandalone)
            LockWhenWriting::tell([scene = std::string(picked->listNode->fullName)] {
                VN_dialogRequest((scene + " can't be read.").c_str(),
                                 "Perhaps somebody has deleted or moved it.", "", "Ok");
            });
        // If planning failed although askAboutFiles refused nothing, the result is the general
        // code for a cancelled operation.
        return refused ? refused : op.cancelled();
    }
    // These names refer to the plan's members and aren't copies.
    auto &[description, pictures, copies, files, sceneOnly] = *plan;
    const int movable = plan->movable(), kept = plan->kept();

    copyPictures(op, pictures, &copies);

    int succeeded = 0, failed = 0;
    const File *sceneFile = nullptr;
    VN_dialogInProgressOpen("Transfering files... Please wait");
    for (const File &file : files) {
        if (file.elem == description.scene) {
            sceneFile = &file;
            continue;
        }
        // In a deletion, files that must stay are passed over and count neither as success nor as
        // failure.
        if (op.del && (sceneOnly || !file.isMovable))
            continue;

        const bool isDone = op.del ? deleteFile(file.source) : transferElement(op, copies, file);
        (isDone ? succeeded : failed) += 1;
        VN_dialogInProgressSet(file.elem->listNode->fullName, float(succeeded) * 100 / float(files.size()));
    }

    // The description comes last. It isn't deleted if one of its files couldn't be transferred.
    bool isDescribed = failed == 0 && sceneFile && (op.copy || sceneFile->isMovable);
    // If writing fails, isDescribed becomes false and the source is not deleted below, so the
    // scene still has a description.
    if (isDescribed && !op.del)
        isDescribed = writeDescription(op, description, sceneFile->source);
    // For a deletion this is the only step. For a move it follows the writing of the new
    // description.
    if (isDescribed && !op.copy)
        isDescribed = deleteFile(sceneFile->source);
    (isDescribed ? succeeded : failed) += 1;
    VN_dialogInProgressClose();

    if (failed > 0 && !VN_dbtStandalone)
        LockWhenWriting::tell([=] { vn_dbMRequest(VN_DBM_SCENE_FAILED, failed); });
    if (failed > 0)
        return VN_DBM_SCENE_FAILED;
    // Returned before the text with the counts is made, since those describe the whole plan and
    // not just the one file deleted.
    if (sceneOnly)
        return VN_DBM_SCENE_FILE_DELETED;
    // Files that stay in the source are the copied ones in a transfer. A copy of 8 files has none
    // movable and gives "8 files copied, 0 files moved".
    snprintf(vn_dbMText, sizeof vn_dbMText,
             op.del ? "%d files kept, %d files deleted" : "%d files copied, %d files moved", kept, movable);
    return op.del ? VN_DBM_SCENE_DELETED : VN_DBM_SCENE_TRANSFERRED;
}

// Checks the request as a whole, then processes the picked scenes one by one. The code returned is
// that of the last scene processed, so a refusal or failure of an earlier one appears only in the
// messages shown for it.
int VN_dbMSceneFilesMoveDel(VN_DbInfo *src, VN_DbInfo *dst, VN_ElemDict *, VN_ElemDict *dstDict,
                            VN_ElemList *sceneList, VN_ElemList *, VN_Textlist *picked, int copy, int del,
                            int pics, int scn, int remote, int ask, int force, int rename, const char *name)
{
    Operation op = {.src = src,
                    .dst = dst,
                    .dstDict = dstDict,
                    .copy = copy != 0,
                    .del = del != 0,
                    .pictures = pics != 0,
                    .sceneOnly = scn != 0,
                    .remote = remote != 0,
                    .ask = ask != 0,
                    .noNameCheck = force != 0,
                    .rename = rename != 0,
                    .newName = name};
    // dst may be null here, and the kinds are then not compared.
    if (dst && src->type != dst->type)
        return VN_DBM_DATABASE_KINDS_DIFFER;

    PickedFiles scenes(picked, sceneList);
    const PickedFiles::Count count = scenes.count();
    if (count.all == 0)
        return VN_DBM_NOTHING_SELECTED;
    // Locked scenes are refused only if no other was picked. Otherwise they are dropped and the
    // rest is processed. A copy may include them.
    if (!copy && count.locked == count.all)
        return del ? VN_DBM_LOCKED_FOR_DELETE : VN_DBM_LOCKED_FOR_MOVE;
    if (!copy)
        scenes.dropLocked();
    if (!copy && !VN_dbDatabaseCheckAccess(src, W_OK))
        return VN_DBM_NO_ACCESS_TO_SOURCE;
    if (!remote && !del) {
        if (!VN_dbDatabaseCheckAccess(dst, W_OK))
            return VN_DBM_NO_ACCESS_TO_DESTINATION;
        // The chapter must be entered first, because the access check below gets only the database
        // and not the chapter.
        enterChapter(dst, *sceneList);
        VN_dbInfoGetNbVersions(dst, sceneList->name, /*reread=*/1);
        if (!VN_dbChapterCheckAccess(dst, W_OK))
            return VN_DBM_NO_ACCESS_TO_CHAPTER;
    }

    int result = 1;
    const bool isSilent = remote || VN_dbtStandalone;
    scenes.each([&](__VN_Textnode *node, const __VN_Elem *elem) {
        // Marked before the scene is processed, so it also holds for one that the user then
        // refuses.
        node->isDone = 1;
        if (!copy)
            node->selected = 0;
        if (!isSilent)
            vn_printMessage(VN_SEVERITY_WARNING, "Processing scene %s", elem->listNode->fullName);
        result = processScene(op, elem);
    });
    if (!isSilent)
        VN_statusDisplayMessage("", VN_SEVERITY_WARNING);

    return result;
}
