// The database manager deletes, moves and copies the files of elements

#include <algorithm>
#include <memory>
#include <set>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scenefile.h"
#include "core/system/new_file.h"
#include "core/system/progress.h"
#include "core/system/question.h"
#include "core/system/replace_files.h"
#include "core/system/text.h"

// A list of files outside of the database never counts as pictures here, whatever chapter number
// comes with it.
static bool isPictures(const VN_ElemList *list, int chapter)
{
    return list->kind != VN_STORED_OUTSIDE &&
           (chapter == chapters::pictures || chapter == chapters::renderPictures);
}

// Outside of the database the folder itself must be writable; otherwise the database decides.
static bool mayWrite(VN_DbInfo *db, const VN_ElemList *list)
{
    return list->kind == VN_STORED_OUTSIDE ? access(list->outsideDir, W_OK) == 0
                                           : VN_dbDatabaseCheckAccess(db, W_OK);
}

// --- deleting

int VN_dbMFilesDelete(VN_DbInfo *db, VN_ElemDict *dict, VN_ElemList *list, int chapter, VN_Textlist *picked,
                      int sceneOnly, VN_ElemList *users)
{
    const bool isOutside = list->kind == VN_STORED_OUTSIDE, hasPictures = isPictures(list, chapter);
    if (!mayWrite(db, list))
        return isOutside ? VN_DBM_PATH_NOT_WRITABLE : VN_DBM_DATABASE_NOT_WRITABLE;
    // Scenes have their own function, which gets no destination here. Files outside are treated as
    // plain files, even if the chapter number is that of the scenes.
    if (!isOutside && chapter == chapters::scenes) {
        return VN_dbMSceneFilesMoveDel(db, /*dst=*/nullptr, dict, /*dstDict=*/nullptr, list,
                                       /*dstList=*/nullptr, picked, /*copy=*/0, /*del=*/1, /*pics=*/0,
                                       sceneOnly, /*remote=*/0, /*ask=*/0, /*force=*/0, /*rename=*/0,
                                       /*name=*/nullptr);
    }

    PickedFiles files(picked, list);
    const PickedFiles::Count count = files.count();
    if (count.all == 0)
        return VN_DBM_NOTHING_SELECTED;
    // Refused only if all selected files are locked. If 2 of 5 are, the operation goes on with the
    // other 3.
    if (count.locked == count.all)
        return VN_DBM_LOCKED_FOR_DELETE;
    files.dropLocked();

    // The plan can be repeated, so it must give a sensible result when it starts with files that
    // it has already reduced; areConfirmed keeps the answer while the files are the same. Used
    // files are dropped before the question, which thus concerns only what will be deleted.
    // Pictures and outside files aren't searched for in scenes.
    if (!vn_planUnderLock(db, [&] {
            return (hasPictures || isOutside || files.dropUsed(db, users) > 0) &&
                   files.areConfirmed(db, hasPictures ? VN_DBM_ASK_DELETE_PICTURES
                                          : isOutside ? VN_DBM_ASK_DELETE_FILES
                                                      : VN_DBM_ASK_DELETE);
        }))
        return VN_DBM_DELETE_CANCELLED;

    int result = hasPictures ? VN_DBM_PICTURES_DELETED
                 : isOutside ? VN_DBM_FILES_DELETED
                             : VN_DBM_UNUSED_DELETED;
    // An error doesn't stop the loop, and later successes don't hide it: the caller gets the code
    // of the last failure.
    files.each([&](const __VN_Textnode *, __VN_Elem *elem) {
        const int deleted = VN_dbfileDelete(db, list, elem, /*addSuffix=*/1, /*allFrames=*/1);
        if (deleted <= 0)
            result = deleted < 0 ? VN_DBM_LOCKED_FOR_DELETE : VN_DBM_DELETE_FAILED;
    });
    return result;
}

// --- moving and copying

namespace
{

// Source or destination of a transfer
struct TransferEnd {
    VN_DbInfo *db;
    VN_ElemDict *dict;
    VN_ElemList *list;
    int chapter;
    // Empty until enter() has been called.
    std::string directory; // ends in "/"

    bool isOutside() const { return list->kind == VN_STORED_OUTSIDE; }

    // Fills in the directory. It is a copy of the path, because source and destination may share
    // one database, and entering the second changes curChapPath.
    void enter()
    {
        if (isOutside()) {
            directory = std::string(list->outsideDir) + "/";
            return;
        }
        VN_dbSetChapter(db, list->name);
        VN_dbfilepathBuild(db);
        directory = db->curChapPath;
    }
};

// The request of the user, together with what planning and transferring add to it. The suffix must
// be known before the first Parcel is made, since its constructor reads it.
struct Transfer {
    TransferEnd from, to;
    bool copy, remote, ask, keepNames, rename;
    const char *newName;
    VN_ElemList *users; // gets the scenes that use the files, if these can't be moved; may be null
    std::string suffix; // of the destination's chapter, with its dot
    int questions = 1;  // 0: the user wants no more questions about names
    // Filled by transferParcel, so that a second file with the same target can't overwrite the
    // first in one operation.
    std::set<std::string> written = {}; // paths
};

// The files of a row, and an element with the name that they get at the destination
class Parcel
{
  public:
    Parcel(const Transfer &transfer, __VN_Elem *row) : row(row)
    {
        // The parcel has a node of its own, so that a new name or version doesn't change the entry
        // in the source list.
        VN_elemdictInitElem(&elem);
        elem.listNode = VN_dbListNodeAllocate();
        VN_dbListNodeCopyInfo(row->listNode, elem.listNode);
        elem.minorVersion = row->minorVersion;

        for (const __VN_Elem *frame : vn_dbElementsOfRow(transfer.from.list, row))
            sources.push_back(vn_dbPathOf(transfer.from.db, transfer.from.list, frame));
        // Outside of databases there is no chapter to tell pictures by, so the name decides.
        isPicture = isPictures(transfer.from.list, transfer.from.chapter) ||
                    isPictures(transfer.to.list, transfer.to.chapter) ||
                    (transfer.from.isOutside() && vn_dbNameIsPicture(row->listNode->fullName));
        // Pictures keep their names everywhere, and other files when they go from one outside
        // folder to another.
        keepsName = isPicture || (transfer.from.isOutside() && transfer.to.isOutside());
        hasVersions = !isPicture && !transfer.to.isOutside();
        // A dot before the file's name belongs to a folder. In "/a.b/car" the name begins at 5 and
        // the dot is at 2, so there is no suffix.
        const size_t name = sources[0].rfind('/') + 1, dot = sources[0].rfind('.');
        const std::string sourceEnding = dot == std::string::npos || dot < name ? "" : sources[0].substr(dot);
        // A file that comes into a chapter from outside gets the suffix of that chapter; in all
        // other cases it keeps its own.
        ending = transfer.from.isOutside() && hasVersions ? transfer.suffix : sourceEnding;
        // Takes the name from the path without folder and suffix: "/a/walk.12.pic" gives
        // "walk.12".
        if (keepsName)
            VN_strSet(&elem.listNode->fullName,
                      sources[0].substr(name, sources[0].size() - name - sourceEnding.size()).c_str());
    }
    ~Parcel() { VN_dbListNodeFree(elem.listNode); }
    // A copy would free the same node a second time.
    Parcel(const Parcel &) = delete;

    bool isSequence() const { return sources.size() > 1; }

    // The frames of a sequence keep their names.
    vn_NewFiles targetsIn(const std::string &directory) const
    {
        // A single file gets the name in the node, so this must be called again after the node has
        // changed.
        if (!isSequence())
            return {directory + elem.listNode->fullName + ending};
        vn_NewFiles files;
        for (const std::string &source : sources)
            files.push_back(directory + source.substr(source.rfind('/') + 1));
        return files;
    }

    // Identifies the parcel when the plan is repeated, see nameParcels.
    const __VN_Elem *const row;
    std::vector<std::string> sources;
    vn_NewFiles targets; // empty: the files stay where they are
    std::string ending;  // the suffix of the new name
    bool isPicture, keepsName, hasVersions;
    __VN_Elem elem;
};

} // namespace

// Renews the full name after a change of its parts: with version and precision for a chapter with
// versions, otherwise only prefix and name, such as "car-wheel".
static void setFullName(VN_DbListNode *node, bool withVersion)
{
    if (withVersion) {
        node->fullName = VN_dbFormatFullName(node);
        return;
    }
    char name[1024];
    VN_dbFormatPrefixName(name, node->prefix, node->name);
    VN_strSet(&node->fullName, name);
}

// 0, or the code for what the user has refused
static int chooseName(const Transfer &transfer, Parcel &parcel)
{
    VN_DbListNode *node = parcel.elem.listNode;
    // The frames keep their names in any case, so instead of a new name the user is asked to agree
    // with that.
    if (transfer.rename && parcel.isSequence())
        return vn_dbMConfirmed(VN_DBM_ASK_SEQUENCE_KEEPS_NAME) ? 0 : VN_DBM_TRANSFER_CANCELLED;

    if (transfer.rename) {
        if (!vn_dbAskForName("Rename Element", parcel.sources[0], node))
            return VN_DBM_MOVE_CANCELLED;
    } else if (transfer.newName) {
        // The name may contain a version and a precision. They replace those of the source, and
        // findTargets may still change the version.
        char prefix[1024], name[1024], vers[1024], prec[1024], suffix[1024];
        dbfilenameExpand(transfer.newName, prefix, name, vers, prec, suffix);
        VN_strSet(&node->prefix, prefix);
        VN_strSet(&node->name, name);
        VN_strSet(&node->vers, vers);
        VN_strSet(&node->prec, prec);
    } else if (parcel.keepsName) {
        // Returns before the full name is formatted anew, which would replace the name that the
        // constructor took from the file.
        return 0;
    }
    setFullName(node, parcel.hasVersions);
    return 0;
}

static bool transferParcel(Transfer &transfer, const Parcel &parcel)
{
    const vn_NewFiles &targets = parcel.targets;
    // Outside of databases, two versions of an element get the same name.
    for (const std::string &path : targets)
        if (!transfer.written.insert(path).second)
            return false;
    // Locked means that the file's mode is known and the owner may not write. Mode 0 doesn't count
    // as locked.
    const auto isLocked = [](const std::string &path) {
        const int mode = VN_dbGetFileAccess(path.c_str());
        return mode != 0 && !(mode & S_IWUSR);
    };
    // All targets are checked before the first file is moved, so a locked frame can't leave half a
    // sequence at the destination.
    if (std::ranges::any_of(targets, isLocked)) // not all files could be transferred
        return false;
    const ReplaceOthersFiles replacesColleagues; // the files of other users, too: the user has agreed
    bool isTransferred = true;
    // VN_dbFileMove stands before && so that the remaining frames are still transferred after one
    // has failed. The parcel counts as transferred only if all of them were.
    for (size_t i = 0; i < targets.size(); ++i)
        isTransferred =
            VN_dbFileMove(parcel.sources[i].c_str(), targets[i].c_str(), transfer.copy, transfer.remote,
                          /*checkWrite=*/1) &&
            isTransferred;
    if (isTransferred && !parcel.isPicture) // pictures contain their icon
        VN_dbFileMoveIcon(parcel.sources[0].c_str(), targets[0].c_str(), transfer.copy, transfer.remote);
    return isTransferred;
}

using Parcels = std::vector<std::unique_ptr<Parcel>>;

// If the plan is repeated, names that the user has given are kept.
static int nameParcels(const Transfer &transfer, PickedFiles &files, Parcels *parcels)
{
    // Takes the parcels of the former plan and rebuilds the list in the order of the present
    // selection. Parcels whose files are no longer selected are destroyed at the end.
    Parcels formerParcels = std::exchange(*parcels, {});
    int refused = 0;
    files.each([&](const __VN_Textnode *, __VN_Elem *elem) {
        if (refused)
            return;
        // The test for null skips parcels that have already been moved to the new list.
        const auto entry = std::ranges::find_if(
            formerParcels, [=](const auto &parcel) { return parcel && parcel->row == elem; });
        const bool isNew = entry == formerParcels.end();
        Parcel &parcel =
            *parcels->emplace_back(isNew ? std::make_unique<Parcel>(transfer, elem) : std::move(*entry));
        // Permissions are tested in each plan, also for parcels that are kept, because they may
        // have changed in the meantime.
        const auto isReadOnly = [](const std::string &path) { return access(path.c_str(), W_OK) != 0; };
        const bool isFixed =
            vn_dbIsLocked(transfer.from.list, elem) || std::ranges::any_of(parcel.sources, isReadOnly);
        // Only a move needs write access to the source; a locked file can be copied. After the
        // first refusal the other files are passed over, so the user gets no more questions.
        refused = !transfer.copy && isFixed ? VN_DBM_NO_ACCESS_TO_SOURCE
                  : isNew                   ? chooseName(transfer, parcel)
                                            : 0;
    });
    return refused;
}

// Decides the new paths. If the user keeps an existing file, its replacement isn't transferred. 0, or the code for what
// the user has refused
static int findTargets(Transfer &transfer, const Parcels &parcels)
{
    std::vector<vn_NewFiles> targets;
    // Contains the names given in this plan, which aren't on disk yet.
    std::set<std::string> taken;
    for (const auto &parcel : parcels) {
        // Parcels get a new version only in a chapter of a local database, and only if their names
        // needn't be kept.
        const bool getsVersion = parcel->hasVersions && !transfer.keepNames && !transfer.remote;
        if (getsVersion && VN_dbFindSaveName(transfer.to.dict, transfer.to.list, transfer.from.chapter,
                                             &parcel->elem, transfer.to.db, &transfer.questions,
                                             /*renameHierarchy=*/0, nullptr, nullptr) == VN_SAVE_CANCEL)
            return VN_DBM_MOVE_CANCELLED;
        targets.push_back(parcel->targetsIn(transfer.to.directory));
        // If versions 3 and 4 of an element are transferred and both would become 8, the first
        // takes 8. The second finds it taken and becomes 9. Such a parcel is a single file, so its
        // first path is enough.
        while (getsVersion &&
               !taken.insert(targets.back()[0]).second) { // another version of the element has this name
            VN_DbListNode *node = parcel->elem.listNode;
            VN_strSet(&node->vers, std::to_string(atoi(node->vers) + 1).c_str());
            setFullName(node, /*withVersion=*/true);
            targets.back() = parcel->targetsIn(transfer.to.directory);
        }
    }
    // Asks once for all files. The answer comes back in the targets, where an empty entry means
    // that the file stays.
    if (transfer.ask && !VN_dbtStandalone && !vn_askToReplace(&targets))
        return VN_DBM_TRANSFER_CANCELLED;
    // The entries must still be in the order of the parcels, since only the index connects them.
    for (size_t i = 0; i < parcels.size(); ++i)
        parcels[i]->targets = std::move(targets[i]);
    const auto stays = [](const auto &parcel) { return parcel->targets.empty(); };
    return std::ranges::all_of(parcels, stays) ? VN_DBM_TRANSFER_CANCELLED : 0;
}

// Decides which files are transferred, and under which names. 0, or the code of the reason why none is
static int plan(Transfer &transfer, PickedFiles &files, Parcels *parcels)
{
    const auto &[db, unusedDict, list, chapter, unused] = transfer.from;
    // Files that are copied stay where scenes expect them, so only a move out of a chapter has to
    // look for users.
    if (!transfer.copy && !transfer.from.isOutside() && !isPictures(list, chapter)) {
        if (files.dropUsed(db, transfer.users) == 0)
            return VN_DBM_MOVE_STILL_USED;
        if (!files.areConfirmed(db, VN_DBM_ASK_MOVE))
            return VN_DBM_MOVE_CANCELLED;
    }
    // The destination is entered last. If both ends share a database, its current chapter must be
    // that of the destination for the check of access and the search for names below.
    transfer.from.enter();
    transfer.to.enter();
    if (!transfer.to.isOutside()) {
        // Reads the number again, since another user may have changed it.
        VN_dbInfoGetNbVersions(transfer.to.db, transfer.to.list->name, /*reread=*/1);
        if (!transfer.remote && !VN_dbChapterCheckAccess(transfer.to.db, W_OK))
            return VN_DBM_NO_ACCESS_TO_CHAPTER;
    }
    // Must come before nameParcels, which constructs the parcels with this suffix.
    transfer.suffix = "." + vn_dbFileSuffix(transfer.to.db, transfer.to.chapter);
    const int refused = nameParcels(transfer, files, parcels);
    return refused ? refused : findTargets(transfer, *parcels);
}

int VN_dbMFilesMove(VN_DbInfo *src, VN_DbInfo *dst, VN_ElemDict *srcDict, VN_ElemDict *dstDict,
                    VN_ElemList *srcList, VN_ElemList *dstList, int srcChapter, int dstChapter,
                    VN_Textlist *picked, int copy, int remote, int ask, int keep, int rename,
                    const char *name, VN_ElemList *users)
{
    if (src->type != dst->type)
        return VN_DBM_DATABASE_KINDS_DIFFER;

    PickedFiles files(picked, srcList);
    const PickedFiles::Count count = files.count();
    if (count.all == 0)
        return VN_DBM_NOTHING_SELECTED;
    // Locked files prevent only a move, and here only if nothing else is selected; nameParcels
    // checks them one by one.
    if (!copy && count.locked == count.all)
        return VN_DBM_LOCKED_FOR_MOVE;
    if (!remote && !mayWrite(dst, dstList))
        return VN_DBM_NO_ACCESS_TO_DESTINATION;

    Transfer transfer = {.from = {src, srcDict, srcList, srcChapter, {}},
                         .to = {dst, dstDict, dstList, dstChapter, {}},
                         .copy = copy != 0,
                         .remote = remote != 0,
                         .ask = ask != 0,
                         .keepNames = keep != 0,
                         .rename = rename != 0,
                         .newName = name,
                         .users = users,
                         .suffix = {}};
    // Lives outside of the plan, so that a repeated plan finds the names that the user has already
    // given.
    Parcels parcels;
    // Remains if the plan isn't run at all.
    int refused = VN_DBM_MOVE_CANCELLED;
    // Locks the database that gets the files, or that of the source if they leave for an outside
    // folder. If the plan itself succeeded but the whole didn't, `refused` is 0 and the operation
    // counts as cancelled.
    if (!vn_planUnderLock(transfer.to.isOutside() ? src : dst,
                          [&] { return (refused = plan(transfer, files, &parcels)) == 0; }))
        return refused ? refused : VN_DBM_MOVE_CANCELLED;

    // Files that the user decided to keep count neither as transferred nor as failed.
    const auto wanted =
        std::ranges::count_if(parcels, [](const auto &parcel) { return !parcel->targets.empty(); });
    int succeeded = 0, failed = 0;
    const bool showsProgress = wanted > 5;
    if (showsProgress)
        VN_dialogInProgressOpen("Transfering files... Please wait");
    for (const auto &parcel : parcels) {
        if (parcel->targets.empty())
            continue;
        (transferParcel(transfer, *parcel) ? succeeded : failed) += 1;
        // Only successes advance the display: 3 of 12 files give 25 percent.
        if (showsProgress)
            VN_dialogInProgressSet(parcel->elem.listNode->fullName, float(succeeded) * 100 / float(wanted));
    }
    if (showsProgress)
        VN_dialogInProgressClose();

    // Some files may have failed while others succeeded. The message gives their number, since the
    // result below still reports a transfer.
    if (failed > 0 && !VN_dbtStandalone)
        LockWhenWriting::tell([=] { vn_dbMRequest(VN_DBM_TRANSFER_FAILED, failed); });
    if (succeeded == 0)
        return VN_DBM_TRANSFER_FAILED;
    // The caller finds the text for VN_DBM_FILES_TRANSFERRED in this global buffer.
    snprintf(vn_dbMText, sizeof vn_dbMText, "%d %s file(s) %s", succeeded, srcList->name,
             copy ? "copied" : "moved");

    return VN_DBM_FILES_TRANSFERRED;
}

int vn_dbNameIsPicture(const char *name)
{
    // Null gives 0. Upper and lower case differ, so "walk.PIC" isn't a picture.
    return name && std::string(name).ends_with(".pic");
}
