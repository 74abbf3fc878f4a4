// Decides the name and version with which a save writes an element.

#include <algorithm>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <sys/stat.h>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_versions.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/file_name.h"
#include "core/database/hieranim.h"
#include "core/database/known_files.h"
#include "core/database/listnode.h"
#include "core/database/painted_files.h"
#include "core/database/saved_state.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/kept_names.h"
#include "core/database/scenefile/save_steps.h"
#include "core/system/caught_files.h"
#include "core/system/errors.h"
#include "core/system/folder_names.h"
#include "core/system/latin.h"
#include "core/system/new_file.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/user.h"

namespace
{

VN_SaveAnswer askToSkip(int request, const std::string &element, int *ask)
{
    enum { SKIP, SKIP_ALL };
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", element.c_str());
    switch (VN_dbMRequest2(request)) {
    case SKIP:
        return VN_SAVE_SKIP;
    case SKIP_ALL:
        *ask = 0;
        return VN_SAVE_SKIP_ALL;
    default:
        return VN_SAVE_CANCEL;
    }
}

// Whether a save would write the same content that the element's file had when it was last loaded or saved
bool saysNothingNew(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const std::string &path,
                    const std::string &full)
{
    const vn_KnownFiles &known = vn_savedState(dict).files;
    if (!known.knowsContent(full) || !elem->data || vn_isFileOfScene(chapter))
        return false;
    CaughtFiles written;
    return vn_elemdictWriteElement(dict, chapter, elem, path.c_str()) == 1 &&
           known.hadContent(full, written.bytes);
}

// Asks whether to replace a file that another user has saved since it was loaded.
VN_SaveAnswer askToReplace(const std::string &element, const std::string &path)
{
    const std::string saved = vn_whoSaved(path);
    enum { CANCEL_ALL, SKIP };
    const auto question = [&] {
        return vn_dialogAskLoss(element.c_str(), (saved + ", after you loaded it.").c_str(),
                                "Skip it, or replace it by yours?", "Cancel All", "Skip", "Replace");
    };
    const std::string about = path + std::to_string(vn_fileState(path));
    constexpr int notAsked = -1;
    const int answer = VN_standaloneRenderer ? notAsked : vn_KeptAnswers::ask(about, question);
    if (answer == notAsked)
        vn_printMessage(VN_SEVERITY_WARNING, "%s %s, after it was loaded: now it is replaced.",
                        element.c_str(), saved.c_str());
    return answer == CANCEL_ALL ? VN_SAVE_CANCEL : answer == SKIP ? VN_SAVE_SKIP : VN_SAVE_ELEMENT;
}

// Shared elements keep their version, since other scenes use the same file. Its old content is kept as a backup.
VN_SaveAnswer prepareSharedFile(VN_ElemDict *dict, VN_ElemList *list, int chapter, __VN_Elem *elem,
                                VN_DbInfo *db, int *ask)
{
    const bool canWriteThere = VN_dbCheckCreateShareSubdir(db, list) >= 0;
    const VN_DbListNode *node = elem->listNode;
    const std::string file = std::string(node->subdir) + node->fullName;
    const std::string suffix = std::string(".") + VN_edGetSuffixFromChapter(chapter);
    const std::string path = VN_diskPath(db->curChapPath + file, suffix), full = path + suffix;
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s", full.c_str());
    if (!VN_dbCheckFileExistence(full.c_str()) || vn_FreshFolders::haveLost(full))
        return VN_SAVE_ELEMENT; // if it can't be written, the save fails; skipping it would lose the element

    const bool isCurrent = dict == vn_currentDict(); // otherwise files are copied between databases
    const bool isSavedByOthers = isCurrent && vn_savedState(dict).files.isSavedByOthers(full);
    const bool isLocked = !(VN_dbGetFileAccess(full.c_str()) & S_IWUSR);
    const bool hasNews = !isCurrent || !saysNothingNew(dict, chapter, elem, path, full);
    if (!hasNews && (!canWriteThere || isLocked || isSavedByOthers))
        return VN_SAVE_SKIP;
    const std::string element = std::string("...") + list->name + "/" + file + suffix;
    if (!canWriteThere || isLocked) {
        if (VN_standaloneRenderer)
            vn_printMessage(VN_SEVERITY_WARNING, "%s can't be written: it stays as it is.", element.c_str());
        if (!*ask)
            return VN_SAVE_SKIP_ALL;
        return canWriteThere ? askToSkip(VN_DBM_ASK_SKIP_SHARED, element, ask)
                             : askToSkip(VN_DBM_ASK_SKIP_WITHOUT_SHARE,
                                         std::string(list->name) + " " + node->fullName, ask);
    }
    if (const VN_SaveAnswer answer = isSavedByOthers ? askToReplace(element, full) : VN_SAVE_ELEMENT;
        answer != VN_SAVE_ELEMENT)
        return answer;

    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s.bak", path.c_str());
    const ReplaceOthersFiles replaceOthers;
    if (hasNews) // otherwise the copy would replace an older backup with the same content
        VN_dbFileMove(full.c_str(), (path + ".bak").c_str(), /*copy=*/1, /*remote=*/0, /*checkWrite=*/0);
    return VN_SAVE_ELEMENT;
}

// Identifies the files to which an answer about a name applies. A new version doesn't change the older ones, but a
// picture is replaced, so its state is included.
std::string namesakes(const VN_DbInfo *db, const VN_ElemList *list, VN_DbListNode *node, bool hasVersions)
{
    char prefixed[1024];
    VN_dbfilenameSetPrefix(prefixed, node);
    const std::string text = std::string(list->name) + " " + prefixed;
    if (hasVersions)
        return text;
    const std::string picture = VN_diskPath(db->curChapPath + std::string(prefixed) + ".pic");
    return text + " " + std::to_string(vn_fileState(picture));
}

struct NextVersion {
    int major; // below 0: the database has no file with this name
    std::vector<std::string> superfluous;
};

NextVersion findNext(VN_DbInfo *db, VN_ElemList *list, __VN_Elem *elem, const FileVersions *files)
{
    char prefixed[1024];
    VN_dbfilenameSetPrefix(prefixed, elem->listNode);

    NextVersion next;
    auto *old = vn_saveOptNoOldVer ? nullptr : &next.superfluous;
    const char *precision = elem->listNode->prec;
    const std::string folder = vn_folderInChapter(elem->listNode);
    next.major = files ? vn_dbfileCheckExistence2(db, prefixed, precision, list, old, *files, folder)
                       : vn_dbfileCheckExistence(db, prefixed, precision, list, old, folder);

    // An unreadable file may become available again, and older descriptions refer to it, so its version isn't reused.
    if (elem->standIn && elem->listNode->vers)
        next.major = std::max(next.major, atoi(elem->listNode->vers) + 1);
    return next;
}

// Whether an animation file belongs to an element that the scene has saved before. Such a file is new after undo or
// after its first key, but its name belongs to this scene, so the user isn't asked.
bool isAnimationOfOwn(VN_ElemDict *dict, int chapter, __VN_Elem *elem)
{
    int ownersChapter;
    const __VN_Elem *owner =
        chapter == chapters::animation ? vn_animFileOwner(dict, elem, &ownersChapter) : nullptr;
    return owner && owner->isNew != VN_ELEM_MADE;
}

// Tells who has saved the file about which the user is asked: a picture being painted on, or the latest version of a
// scene. Empty: no other user
std::string savedByOthers(const VN_DbInfo *db, int chapter, const __VN_Elem *elem)
{
    if (chapter == chapters::pictures) {
        char prefixed[1024];
        VN_dbfilenameSetPrefix(prefixed, elem->listNode);
        return vn_savedMeanwhile(VN_diskPath(std::string(db->curChapPath) + prefixed, ".pic") + ".pic");
    }
    const std::string latest = chapter == chapters::scenes ? vn_latestFile(db, elem) : "",
                      path = VN_diskPath(db->curChapPath) + latest;
    return latest.empty() || vn_isOfThisUser(path) ? "" : vn_whoSaved(path) + ".";
}

void setVersion(VN_DbListNode *node, int major)
{
    VN_strSet(&node->vers, std::to_string(major).c_str());
}

} // namespace

int vn_askForSaveName(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem,
                      const std::function<int(const char *title, vn_AskedName *name)> &ask)
{
    const VN_DbListNode *node = elem->listNode;
    const std::string former = node->name ? node->name : "",
                      title = std::string("Save ") + VN_elemdictGetChapName(dict, chapter);
    vn_AskedName name = {node->prefix ? node->prefix : "", former, db, chapter};
    const int result = ask(title.c_str(), &name);
    if (result == 1 && VN_elemdictChangeName(dict, chapter, elem, name.prefix.c_str(), name.name.c_str()))
        vn_edAnimElemChangeName(elem, chapter, former.c_str(), node->prefix, node->name);
    return result;
}

bool vn_isFileOfScene(int chapter)
{
    constexpr VN_ChapKind kinds[] = {VN_CHAP_SETUP_VANT, VN_CHAP_SETUP_CHANNELS, VN_CHAP_SETUP_FLOCK,
                                     VN_CHAP_EXPRESSIONS};
    return std::any_of(std::begin(kinds), std::end(kinds),
                       [=](VN_ChapKind kind) { return chapter == VN_cid.id[kind]; });
}

VN_SaveAnswer VN_dbFindSaveName(VN_ElemDict *dict, VN_ElemList *list, int chapter, __VN_Elem *elem,
                                VN_DbInfo *db, int *ask, int renameHierarchy, const FileVersions *files,
                                std::vector<std::string> *superfluous)
{
    if (VN_pipedFiles)
        return VN_SAVE_ELEMENT;
    if (elem->shared) {
        if (renameHierarchy)
            vn_elemdictSetNamesFromHierarchy(dict, list, elem, chapter);
        return prepareSharedFile(dict, list, chapter, elem, db, ask);
    }

    VN_DbListNode *node = elem->listNode;
    NextVersion next = findNext(db, list, elem, files);
    const char *first = "New", *usual = "exists in database...";
    const bool isNamed = vn_isFileOfScene(chapter) || isAnimationOfOwn(dict, chapter, elem);
    const bool hasVersions = chapter != chapters::pictures;
    while (*ask && !isNamed && elem->isNew == VN_ELEM_MADE && next.major >= 0 && !VN_standaloneRenderer) {
        enum { RENAME, SAVE, SAVE_ALL, CANCEL_ALL };
        const std::string line =
            std::string(first) + " " + list->name + " " + (hasVersions ? node->fullName : node->name);
        const std::string savedBy = savedByOthers(db, chapter, elem);
        const char *second = savedBy.empty() ? usual : savedBy.c_str();
        const auto question = [&] {
            const int answer =
                hasVersions ? VN_dialogRequest34(line.c_str(), second, "Change Name or Save New Version?",
                                                 "Rename", "Save", "Save All", "Cancel All")
                            : VN_dialogRequest34(line.c_str(), second, "Change Name or Replace It?", "Rename",
                                                 "Replace", "Replace All", "Cancel All");
            if (answer == RENAME)
                vn_askForSaveName(dict, db, chapter, elem, vn_dialogAskName);
            return answer;
        };
        const int answer = vn_KeptAnswers::ask(namesakes(db, list, node, hasVersions), question, RENAME);
        if (answer == CANCEL_ALL)
            return VN_SAVE_CANCEL;
        if (answer == SAVE_ALL)
            *ask = 0;
        if (answer != RENAME) // also the result if the user can't be asked, since a new version does no harm
            break;

        first = "Sorry,";
        usual = "also exists in database...";
        next = findNext(db, list, elem, files);
    }

    if (renameHierarchy)
        vn_elemdictSetNamesFromHierarchy(dict, list, elem, chapter);

    // The scene API sets the version of new names itself.
    const bool keepVersion = VN_standaloneRenderer && !VN_emergencySaving();
    if (next.major >= 0)
        setVersion(node, next.major);
    else if (!keepVersion && node->vers)
        setVersion(node, /*major=*/1);
    node->fullName = VN_dbFormatFullName(node); // checks the characters, since it becomes part of a path
    if (superfluous)
        superfluous->insert(superfluous->end(), next.superfluous.begin(), next.superfluous.end());

    return VN_SAVE_ELEMENT;
}

int VN_dbCheckWriteDescriptionFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *, __VN_Elem *scene,
                                   int noNameCheck, int *ask, std::vector<std::string> *superfluous)
{
    VN_ElemList *list = &dict->chapters[chapters::scenes];
    VN_dbSetChapter(db, list->name);
    VN_dbfilepathBuild(db);
    VN_dbDatabaseCreateAChapter(dict, db, chapters::scenes, /*noRecord=*/1); // the database may not have it
    VN_dbInfoGetNbVersions(db, list->name, /*reread=*/1);

    return noNameCheck || VN_dbFindSaveName(dict, list, chapters::scenes, scene, db, ask,
                                            /*renameHierarchy=*/1, nullptr, superfluous) != VN_SAVE_CANCEL;
}
