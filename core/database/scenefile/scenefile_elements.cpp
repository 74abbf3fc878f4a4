// Saves the elements of a dictionary: decides which must be written and under which names, and writes their files.

#include "core/database/scenefile.h"

#include <errno.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>

#include <algorithm>
#include <optional>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_versions.h"
#include "core/database/dbdir/scene_uses.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elementfile.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/file_name.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/load_elements.h"
#include "core/database/scenefile/load_steps.h"
#include "core/database/scenefile/save_steps.h"
#include "core/database/scenefile/stand_ins.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/folder_names.h"
#include "core/system/long_work.h"
#include "core/system/new_file.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"

void FormerVersions::note(VN_DbListNode *node)
{
    versions.emplace_back(node, node->vers ? std::optional<std::string>(node->vers) : std::nullopt);
}

void FormerVersions::restore()
{
    for (const auto &[node, version] : std::exchange(versions, {})) {
        VN_strSet(&node->vers, version ? version->c_str() : nullptr);
        node->fullName = VN_dbFormatFullName(node);
    }
}

static constexpr int allChapters = -1; // for Save::filter

// Whether elements of the chapter have no files, or files that other functions write.
static bool isWrittenElsewhere(int chapter)
{
    return chapter == chapters::scenes || chapter == chapters::pictures ||
           chapter == chapters::renderPictures;
}

static void enterChapter(VN_DbInfo *db, const char *name)
{
    VN_dbSetChapter(db, name);
    VN_dbfilepathBuild(db);
    VN_dbInfoGetNbVersions(db, name, /*reread=*/1);
}

namespace
{

enum class Outcome { done, cancelled, failed };

struct Save {
    VN_ElemDict *dict;
    VN_DbInfo *db;
    bool selectedOnly, backup;
    int filter; // chapter, or allChapters
    int *ask;
    std::optional<NamedByScenes> uses; // nothing if the save goes into a stream
    FormerVersions former = {};
    std::unordered_set<const __VN_Elem *> untouched = {}; // result of vn_untouchedStandIns
    std::unordered_set<const __VN_Elem *> written = {};
    vn_SceneDigest now = {}, before = {}; // digests of the scene now and in its files; both empty if unknown
    int error = 0;                        // errno of the failed write
    SceneSteps *scene = nullptr;          // null: saves only elements
    std::unordered_set<const __VN_Elem *> ofFormerTime = {}; // those written by WhereGoalsAreReached
};

// An element to be written; its name and version are decided
struct NextFile {
    __VN_Elem *elem;
    int former = 0; // the element's version before this save; 0: none
    std::vector<std::string> superfluous = {};
};

// The elements of a chapter to be written
struct Batch {
    int chapter;
    std::vector<NextFile> files;
};

} // namespace

static bool isAdmitted(const Save &save, int chapter)
{
    return save.filter == allChapters || save.filter == chapter;
}

// Only the root of a hierarchy has a file.
static bool hasFile(int chapter, const __VN_Elem *elem)
{
    return (elem->data || vn_isFileOfScene(chapter)) && elem->deleteState == VN_ELEM_LIVE &&
           elem->hierLevel == 0 && elem->listNode;
}

// All change marks of a hierarchy
static uint32_t changesOf(VN_ElemDict *dict, __VN_Elem *root)
{
    uint32_t changes = 0;
    for (const VN_TreeElem &node : vn_elemdictTree(dict, root))
        if (const __VN_Model *model = vn_modelOf(node.elem))
            changes |= model->changed;
    return changes;
}

static bool wasOnlyMoved(VN_ElemDict *dict, __VN_Elem *root)
{
    const uint32_t changes = changesOf(dict, root);
    return changes && !(changes & ~VN_ONLY_MOVED);
}

// Whether an element must be written. Changes are found by comparing digests. Elements that are marked as changed are
// written in any case, and their files dropped again if nothing is new.
static bool isToWrite(const Save &save, int chapter, __VN_Elem *elem)
{
    if (!hasFile(chapter, elem))
        return false;
    if (save.selectedOnly)
        return elem->selected;
    if (save.backup || elem->isNew || vn_elementDiffers(save.dict, chapter, elem, save.now, save.before))
        return true;
    const bool isMarkedByNobody = elem->dirty == vn_dirtySinceLoad || vn_edIsAlwaysDirty(chapter) ||
                                  (chapter == chapters::models && wasOnlyMoved(save.dict, elem));
    return elem->dirty && !(isMarkedByNobody && save.before.of(chapter, elem->index) != 0);
}

// Finds a file that another user has moved, for example by sharing the element. Searches the same folders as a load,
// and gives the element the new place.
static bool followFile(const Save &save, int chapter, __VN_Elem *elem)
{
    VN_ElemList *list = &save.dict->chapters[chapter];
    const char *folder = nullptr;
    VN_dbChapterGetSubDirs(save.db, list, /*recurse=*/1);
    if (!VN_dbFileFindInChapter(save.db, save.dict, list, chapter, elem, &folder, /*retry=*/0))
        return false;
    VN_DbListNode *node = elem->listNode;
    if (folder)
        VN_strSet(&node->subdir, folder);
    const std::string prefix = node->prefix ? node->prefix : "";
    VN_elemdictPropagatePrfxAndShare(save.dict, chapter, elem->index,
                                     prefix.empty() ? nullptr : prefix.c_str(),
                                     vn_folderInChapter(node).starts_with("SHARE"));
    return true;
}

// Whether an unchanged element must still be written, because the database doesn't have its file, or has a different
// one with the same name. Moved files are followed. Shared files are the same for all scenes, whichever user has
// saved them.
static bool lacksOwnFile(const Save &save, int chapter, __VN_Elem *elem)
{
    if (!save.uses || save.backup || elem->isNew == VN_ELEM_MADE)
        return true;
    const char *origin = elem->listNode->origin;
    if (origin && strcmp(origin, save.db->path) != 0)
        return true;
    const ElementPath path(save.db, chapter, elem->listNode);
    struct stat status; // one call is enough for readable files, of which there may be thousands
    if (stat(path.full.c_str(), &status) != 0 || vn_FreshFolders::haveLost(path.full) ||
        (!(status.st_mode & S_IROTH) && !VN_dbCheckFileExistence(path.full.c_str())))
        return !followFile(save, chapter, elem);
    const vn_KnownFiles &files = vn_savedState(save.dict).files;
    return !elem->shared && !files.knowsContent(path.full) && files.isUnknown(status);
}

// Whether the element has an unedited stand-in, since its file can't be read here. Undo may mark it as changed
// nevertheless
static bool isUntouched(const Save &save, int chapter, __VN_Elem *elem)
{
    return save.untouched.contains(elem) ||
           (elem->standIn && chapter == chapters::models && save.before.of(chapter, elem->index) != 0 &&
            !vn_elementDiffers(save.dict, chapter, elem, save.now, save.before));
}

static std::vector<__VN_Elem *> chooseElements(const Save &save, int chapter)
{
    std::vector<__VN_Elem *> chosen;
    const VN_ElemList &list = save.dict->chapters[chapter];
    for (int i = 0; i < list.nbElems; ++i) {
        __VN_Elem *elem = list.elems[i];
        if (isUntouched(save, chapter, elem))
            continue;
        const bool isGone = hasFile(chapter, elem) && lacksOwnFile(save, chapter, elem);
        const bool isWanted = isToWrite(save, chapter, elem) || (!save.selectedOnly && isGone);
        if (isWanted && !vn_elemCheckRestrictedSave(save.dict, chapter, elem, /*deep=*/1))
            chosen.push_back(elem);
    }
    return chosen;
}

// --- animation

static bool isAnimationToWrite(const Save &save, __VN_Elem *anim)
{
    if (anim->deleteState != VN_ELEM_LIVE || anim->hierLevel != 0 || !anim->listNode)
        return false;
    if (save.selectedOnly && save.filter == allChapters)
        return anim->selected;
    int chapter;
    const __VN_Elem *owner = vn_animFileOwner(save.dict, anim, &chapter);
    if (!owner)
        return true;
    const bool isChosen = !save.selectedOnly || owner->selected || anim->selected;
    return owner->deleteState == VN_ELEM_LIVE &&
           ((owner->data && owner->hierLevel == 0 && isChosen) || chapter == chapters::scenes);
}

static std::vector<__VN_Elem *> chooseAnimations(const Save &save)
{
    const VN_ElemList &list = save.dict->chapters[chapters::animation];
    std::vector<__VN_Elem *> chosen(list.elems, list.elems + list.nbElems);
    std::erase_if(chosen, [&](__VN_Elem *anim) { return !isAnimationToWrite(save, anim); });
    // Animation files are always written, unless the load found incomplete files: then they are compared, too.
    std::erase_if(chosen, [&](__VN_Elem *anim) {
        return !lacksOwnFile(save, chapters::animation, anim) && !save.selectedOnly &&
               save.before.of(chapters::animation, anim->index) != 0 &&
               !vn_elementDiffers(save.dict, chapters::animation, anim, save.now, save.before);
    });
    return chosen;
}

// --- names

static bool isAnimation(int chapter)
{
    return chapter == chapters::animation;
}

static std::vector<__VN_Elem *> choose(const Save &save, int chapter)
{
    if (isAnimation(chapter))
        return chooseAnimations(save);
    const bool hasFiles =
        !isWrittenElsewhere(chapter) && save.dict->chapters[chapter].kind == VN_STORED_IN_DATABASE;
    return hasFiles && isAdmitted(save, chapter) ? chooseElements(save, chapter) : std::vector<__VN_Elem *>();
}

static void showNameCheck(const char *chapter)
{
    const std::string text =
        vn_saveOptNoOldVer ? "Checking latest versions" : std::string("Checking scenes for old ") + chapter;
    VN_dialogInProgressSetTexts(text.c_str(), "");
    VN_dialogInProgressSet("Please wait...", 0);
}

// Decides names and versions. False: the user cancels the save.
static bool decideNames(Save &save, int chapter, const std::vector<__VN_Elem *> &elems,
                        std::vector<NextFile> *files)
{
    VN_ElemList *list = &save.dict->chapters[chapter];
    showNameCheck(list->name);
    const FileVersions versions(save.db, VN_edGetSuffixFromChapter(chapter), elems, &*save.uses);
    for (__VN_Elem *elem : elems) {
        vn_provideFolder(save.db, elem->listNode);
        save.former.note(elem->listNode);
        const bool hadFile = elem->isNew != VN_ELEM_MADE || vn_isFileOfScene(chapter);
        NextFile file = {elem, hadFile && elem->listNode->vers ? atoi(elem->listNode->vers) : 0};
        const VN_SaveAnswer answer =
            vn_isWorkStopped() ? VN_SAVE_CANCEL
                               : VN_dbFindSaveName(save.dict, list, chapter, elem, save.db, save.ask,
                                                   /*renameHierarchy=*/1, &versions, &file.superfluous);
        if (answer == VN_SAVE_CANCEL)
            return false;
        if (answer == VN_SAVE_ELEMENT)
            files->push_back(std::move(file));
        else if (save.scene)
            save.scene->skipped.emplace_back(chapter, elem);
    }
    return true;
}

// The order in which a load reads chapters, which streams require: shapes and clusters need their models.
static std::vector<int> chaptersInOrder(const VN_ElemDict *dict)
{
    std::vector<int> chapters = {chapters::models};
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (chapter != chapters::models && chapter != chapters::animation && chapter != chapters::vantSetups)
            chapters.push_back(chapter);
    chapters.insert(chapters.end(), {chapters::animation, chapters::vantSetups});
    return chapters;
}

// Computes the digests that show which elements differ from their files.
static void computeDigests(Save &save)
{
    const std::optional<vn_SceneDigest> &saved = vn_savedState(save.dict).digest;
    if (!saved || save.backup || save.dict != vn_currentDict())
        return;
    save.before = *saved;
    save.now = vn_sceneDigest(save.dict);
}

// Decides everything before the first file is written, so that a cancelled save changes nothing on the disk.
static bool plan(Save &save, std::vector<Batch> *batches)
{
    batches->clear();
    save.former.restore();
    if (save.scene) {
        save.scene->skipped.clear();
        if (!save.scene->plan(save.former))
            return false;
    }
    if (!VN_pipedFiles)
        save.uses.emplace(save.db);
    save.untouched = vn_untouchedStandIns(save.dict, save.db);
    computeDigests(save);
    if (!VN_dialogInProgressIsOpen())
        VN_dialogInProgressOpen("Save Elements");
    for (const int chapter : chaptersInOrder(save.dict)) {
        enterChapter(save.db, save.dict->chapters[chapter].name);
        const std::vector<__VN_Elem *> elems = choose(save, chapter);
        if (elems.empty())
            continue;
        Batch &batch = batches->emplace_back(Batch{chapter, {}});
        if (save.uses) {
            // The database may not have it
            VN_dbDatabaseCreateAChapter(save.dict, save.db, chapter, /*noRecord=*/1);
            if (!decideNames(save, chapter, elems, &batch.files))
                return false;
            continue;
        }
        for (__VN_Elem *elem : elems) {
            // Readers match the nodes of a hierarchy with their elements by name.
            if (!isAnimation(chapter))
                vn_elemdictSetNamesFromHierarchy(save.dict, &save.dict->chapters[chapter], elem, chapter);
            batch.files.push_back({elem});
        }
    }
    return true;
}

// --- files

static bool endsReachGoals(__VN_Model *top)
{
    for (__VN_Model *model = VN_modelNextSon(top, nullptr); model; model = VN_modelNextSon(top, model))
        if (const __VN_Model *end = vn_invKinUsersEnd(model);
            end && length(end->gtrs - vn_goalOf(end)) > 0.01f * length(end->trans))
            return false;
    return true;
}

namespace
{
// Older programs don't read the goals in the scene's description, and none reads those of a shared chain after another
// scene has changed its file: for held ones, loads compute them from the bends of the joints. If time has moved a
// chain's end away from its goal, the model is temporarily evaluated with the values of its former file, if the chain
// reached its goal with these. The model's present place is in the description, too.
class WhereGoalsAreReached
{
  public:
    WhereGoalsAreReached(VN_ElemDict *dict, int chapter, const __VN_Elem *elem)
        : top(chapter == chapters::models && dict == vn_currentDict() ? vn_modelOf(elem) : nullptr)
    {
        if (!top || endsReachGoals(top))
            return;
        former.emplace(dict, vn_WithoutTime::SAVE, [=](int kind, const __VN_Elem *node) {
            return kind == chapter && node->hierRoot == elem->index;
        });
        vn_modelUpdateBranch(top->father, top);
        if (!endsReachGoals(top))
            restorePresentValues();
    }
    ~WhereGoalsAreReached()
    {
        if (former)
            restorePresentValues();
    }
    WhereGoalsAreReached(const WhereGoalsAreReached &) = delete;

    explicit operator bool() const { return former.has_value(); }

  private:
    void restorePresentValues()
    {
        former.reset();
        vn_modelUpdateBranch(top->father, top);
    }

    __VN_Model *const top;
    std::optional<vn_WithoutTime> former;
};
} // namespace

static Outcome writeElement(Save &save, int chapter, const NextFile &file)
{
    __VN_Elem *const elem = file.elem;
    const WhereGoalsAreReached reached(save.dict, chapter, elem);

    // The element may be unchanged, or the scene may return to a database that has the same file.
    const bool isCompared = save.uses && !save.backup && !elem->shared;
    const int use = (elem->shared ? VERSION_REPLACES : 0) | (isCompared ? VERSION_COMPARED : 0);
    std::optional<ReplaceOthersFiles> colleagues;
    std::optional<UnlessRepeated> same; // an unchanged file stays, so other users aren't asked
    if (elem->shared && save.uses) {
        colleagues.emplace();
        same.emplace(ElementPath(save.db, chapter, elem->listNode).full);
    }
    errno = 0;
    if (!vn_writeVersion(save.db, chapter, elem->listNode, use, file.former, file.superfluous,
                         [&] { return vn_elemdictSaveElement(save.dict, save.db, chapter, elem); })) {
        save.error = errno;
        return Outcome::failed;
    }
    save.written.insert(elem);
    if (reached)
        save.ofFormerTime.insert(elem);
    if (save.uses && !save.backup) {
        const ElementPath path(save.db, chapter, elem->listNode);
        vn_KnownFiles &files = vn_savedState(save.dict).files;
        files.add(path.full);
        if (elem->shared)
            files.addContent(path.full);
    }
    return Outcome::done;
}

static Outcome writeBatch(Save &save, const Batch &batch)
{
    const std::string label = std::string("Saving ") + save.dict->chapters[batch.chapter].name +
                              (isAnimation(batch.chapter) ? " for " : " ");
    enterChapter(save.db, save.dict->chapters[batch.chapter].name);
    VN_dialogInProgressSetTexts(isAnimation(batch.chapter) ? "Save Elements" : "Saving Elements", "");
    size_t number = 0;
    for (const NextFile &file : batch.files) {
        if (vn_isWorkStopped())
            return Outcome::cancelled;
        VN_dialogInProgressSet((label + file.elem->listNode->fullName).c_str(),
                               float(++number) * 100 / float(batch.files.size()));
        if (const Outcome outcome = writeElement(save, batch.chapter, file); outcome != Outcome::done)
            return outcome;
    }
    return Outcome::done;
}

static Outcome saveAll(Save &save)
{
    std::vector<Batch> batches;
    if (!vn_planUnderLock(save.db, [&] { return plan(save, &batches); }))
        return Outcome::cancelled;
    Outcome outcome = Outcome::done;
    for (size_t i = 0; i < batches.size() && outcome == Outcome::done; ++i)
        outcome = writeBatch(save, batches[i]);
    return outcome;
}

// --- the whole save

// Notes the new database only for written elements. Other elements still have their file in their former database, even
// if this one has a file with the same name.
static void noteOrigin(const Save &save)
{
    if (!save.selectedOnly && save.filter == allChapters)
        return vn_elemdictSetOriginDB(save.dict, save.db->path);
    for (const __VN_Elem *elem : save.written)
        elem->listNode->origin = save.db->path;
}

// Whether the element is saved now. Elements left out because of the selection, an option, or because they are deleted
// still have to be saved.
static bool isSaved(const Save &save, int chapter, const __VN_Elem *elem)
{
    const VN_ElemList &list = save.dict->chapters[chapter];
    const bool inFileOfRoot = elem->hierLevel > 0 && elem->hierRoot >= 0 && elem->hierRoot < list.nbElems;
    const __VN_Elem *file = inFileOfRoot ? list.elems[elem->hierRoot] : elem;
    const bool hasOwnFile = !isWrittenElsewhere(chapter) && list.kind == VN_STORED_IN_DATABASE &&
                            file->hierLevel == 0 && file->data && file->listNode;
    return hasOwnFile ? save.written.contains(file) : !save.selectedOnly || elem->selected;
}

// Clears the marks of saved elements. The scene's own element is handled when its description is written.
static void clearMarks(const Save &save)
{
    for (int chapter = 0; chapter < save.dict->nbChapters; ++chapter) {
        const VN_ElemList &list = save.dict->chapters[chapter];
        for (int i = 0; i < list.nbElems && isAdmitted(save, chapter); ++i)
            if (chapter != chapters::scenes && isSaved(save, chapter, list.elems[i])) {
                list.elems[i]->dirty = 0;
                list.elems[i]->isNew = VN_ELEM_SETTLED;
                if (save.written.contains(list.elems[i]))
                    list.elems[i]->standIn = 0; // the element has its own file now
            }
    }
}

// Notes which elements now have the same content as their files.
static void noteWritten(const Save &save)
{
    const auto isAmong = [&](const std::unordered_set<const __VN_Elem *> &files, int chapter,
                             const __VN_Elem *elem) {
        const VN_ElemList &list = save.dict->chapters[chapter];
        const int root = chapter == chapters::models ? elem->hierRoot : elem->index;
        return root >= 0 && root < list.nbElems && files.contains(list.elems[root]);
    };
    const auto isWritten = [&](int chapter, const __VN_Elem *elem) {
        return isAmong(save.written, chapter, elem);
    };
    const auto isOfFormerTime = [&](int chapter, const __VN_Elem *elem) {
        return isAmong(save.ofFormerTime, chapter, elem);
    };
    // A camera and its interest are two elements with one object, which is written once.
    std::unordered_set<const void *> objects;
    for (const __VN_Elem *elem : save.written)
        objects.insert(elem->data.object);
    vn_SavedState &state = vn_savedState(save.dict);
    state.values.noteSaved(*save.dict, [&](int chapter, const __VN_Elem *elem) {
        const bool isScene = chapter == chapters::scenes;
        return isScene ? !save.selectedOnly
                       : !isOfFormerTime(chapter, elem) &&
                             (isWritten(chapter, elem) || objects.contains(elem->data.object));
    });
    state.values.noteUsersSaved(*save.dict, isOfFormerTime);
    if (!state.digest || !save.selectedOnly) // after a whole save, the caller notes everything
        return;
    const vn_SceneDigest now = vn_sceneDigest(save.dict); // names may have changed
    for (int chapter = 0; chapter < save.dict->nbChapters; ++chapter)
        for (int i = 0; i < save.dict->chapters[chapter].nbElems; ++i)
            if (const __VN_Elem *elem = save.dict->chapters[chapter].elems[i]; isWritten(chapter, elem))
                state.digest->copyElement(now, chapter, elem);
}

void vn_tellSaveFailure(int reason)
{
    const std::string file = std::string("cannot write file \"") + VN_dBWorkFnameExt + "\".";
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", file.c_str());
    const std::string why = reason == 0 || reason == ENOSPC ? "Insufficient disk space" : strerror(reason);
    LockWhenWriting::tell(
        [=] { VN_dialogNotice(VN_SEVERITY_ERROR, (why + ",").c_str(), file.c_str(), "Save aborted."); });
}

static bool saveElements(VN_ElemDict *dict, VN_DbInfo *db, bool selectedOnly, bool backup, int chapter,
                         int *ask, SceneSteps *scene)
{
    const vn_WithUsersValues users(dict);
    Save save = {dict, db, selectedOnly, backup, chapter, ask, std::nullopt};
    save.scene = scene;
    const Outcome outcome = saveAll(save);
    // The open scene still needs its own files if a selection is saved separately or into another database.
    const bool isCopy = selectedOnly && (chapter == allChapters || (dict->db && dict->db != db));
    if (outcome == Outcome::done && !backup && !isCopy) {
        clearMarks(save);
        noteOrigin(save);
        if (dict == vn_currentDict())
            noteWritten(save);
    }
    VN_dialogInProgressClose();
    if (outcome == Outcome::failed)
        vn_tellSaveFailure(save.error);
    return outcome == Outcome::done;
}

int VN_elemdictSaveElements(VN_ElemDict *dict, VN_DbInfo *db, int selectedOnly, int backup, int chapter,
                            int *ask)
{
    return saveElements(dict, db, selectedOnly, backup, chapter, ask, nullptr);
}

bool vn_saveElementsOfScene(VN_ElemDict *dict, VN_DbInfo *db, bool selectedOnly, bool backup, int *ask,
                            SceneSteps *scene)
{
    return saveElements(dict, db, selectedOnly, backup, allChapters, ask, scene);
}
