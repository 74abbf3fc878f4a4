// The lists of the database manager: the files of a chapter, the selected ones, and the scenes that use them

#include <algorithm>
#include <optional>
#include <stdio.h>
#include <string.h>
#include <string>
#include <sys/stat.h>
#include <utility>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_scan.h"
#include "core/database/dbdir/manager.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/known_files.h"
#include "core/database/listnode.h"
#include "core/matter/udf.h"
#include "core/system/alloc.h"
#include "core/system/latin.h"
#include "core/system/question.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "core/system/user.h"

// When nonzero, vn_dbMConfirmed agrees without a dialog and vn_dbAskAbout runs its question
// directly, bypassing the kept answers. vn_dbAskForName doesn't look at it.
int32_t VN_dbtStandalone;

// --- finding files

std::vector<__VN_Elem *> vn_dbElementsOfRow(const VN_ElemList *list, __VN_Elem *row)
{
    // nextInSequence counts from 1 so that 0 can end the chain: a value of 5 leads to elems[4].
    // The chain must not loop back, or the walk wouldn't end.
    std::vector<__VN_Elem *> elems = {row};
    while (const int next = elems.back()->nextInSequence)
        elems.push_back(list->elems[next - 1]);
    return elems;
}

// One file without the owner's write bit locks the whole row, because a sequence is handled as a
// unit. An element without a list node counts as locked too.
bool vn_dbIsLocked(const VN_ElemList *list, __VN_Elem *row)
{
    return std::ranges::any_of(vn_dbElementsOfRow(list, row), [](const __VN_Elem *elem) {
        return !elem->listNode || !(elem->listNode->mode & S_IWUSR);
    });
}

// Includes the dot. Files outside of databases are listed with their suffix.
static std::string endingOf(const VN_ElemList *list, const __VN_Elem *elem)
{
    // The element's own extension takes precedence over the suffix of the list.
    const char *suffix = elem->extension ? elem->extension : list->suffix;
    const bool isInName =
        list->kind == VN_STORED_OUTSIDE || !suffix || !*suffix || strcmp(suffix, "all") == 0;
    return isInName ? "" : std::string(".") + suffix;
}

// Needs an element with a list node. The subdir must bring its own trailing slash: path "/db",
// list "pic", subdir "a/", name "x.1" and suffix "pic" give "/db/pic/a/x.1.pic".
std::string vn_dbPathOf(const VN_DbInfo *db, const VN_ElemList *list, const __VN_Elem *elem)
{
    const VN_DbListNode *node = elem->listNode;
    const std::string folder =
        list->kind == VN_STORED_OUTSIDE ? list->outsideDir : std::string(db->path) + "/" + list->name;
    return VN_diskPath(folder + (folder.ends_with('/') ? "" : "/") + (node->subdir ? node->subdir : "") +
                       (node->fullName ? node->fullName : "") + endingOf(list, elem));
}

// Takes a picture path without its file ending and returns it with the frame number stripped, or
// an empty string if it belongs to no sequence.
std::string vn_dbSequenceOf(const std::string &picture)
{
    // A slash after the last dot means that the dot belongs to a folder, as in "shots.2/sky", so
    // there is no frame number. Without any dot, both searches yield npos and the number check
    // decides.
    if (picture.find('/', picture.rfind('.')) != picture.npos || VN_strGetSeqNum(picture.c_str()) < 0)
        return "";
    std::string name = picture;
    const std::string sequence = VN_strStripDigit(name.data());
    return sequence == picture ? "" : sequence;
}

// A single picture yields its one path, whether or not the file exists. A sequence yields just the
// files found on disk, so the result can be empty.
std::vector<std::string> vn_dbFramesOf(const std::string &picture)
{
    const std::string sequence = vn_dbSequenceOf(picture);
    if (sequence.empty())
        return {VN_diskPath(picture + ".pic")};

    std::vector<std::string> files;
    // Without a slash, rfind gives npos and adding 1 wraps to 0, so the whole string is the name
    // and the root is empty.
    const size_t name = picture.rfind('/') + 1;
    const std::string wanted = VN_latinFromUtf8(sequence.substr(name));
    const FileScan scan{.root = picture.substr(0, name), .match = FileMatch::suffix, .argument = "pic"};
    scanFiles(scan, [&](const FoundFile &file) {
        if (vn_dbSequenceOf(file.name.substr(0, file.name.rfind('.'))) == wanted)
            files.push_back(file.path);
    });
    return files;
}

// Agreement is answer 1, the second button, which suits codes with the buttons "Cancel" and "Ok".
// In a "Yes", "No" request the same number means no.
bool vn_dbMConfirmed(int code, int number1, int number2)
{
    constexpr int ok = 1;
    return VN_dbtStandalone || VN_dbMRequest2(code, number1, number2) == ok;
}

// The text in about is the key of the answer, so it must name everything that the answer depends
// on.
int vn_dbAskAbout(const std::string &about, const std::function<int()> &question)
{
    return VN_dbtStandalone ? question() : vn_KeptAnswers::ask(about, question);
}

// The node changes only when the question runs and its dialog is accepted; a cancelled dialog
// returns 0 and leaves both names as they were.
bool vn_dbAskForName(const char *title, const std::string &source, VN_DbListNode *node)
{
    const auto question = [=] {
        vn_AskedName asked = {node->prefix ? node->prefix : "", node->name ? node->name : ""};
        if (!vn_dialogAskName(title, &asked))
            return 0;
        VN_strSet(&node->prefix, asked.prefix.c_str());
        VN_strSet(&node->name, asked.name.c_str());
        return 1;
    };
    return vn_KeptAnswers::ask("Rename " + source, question) != 0;
}

std::string vn_dbFileSuffix(const VN_DbInfo *db, int chapter)
{
    return db->type == VN_DB_SHADER_LIBRARY ? VN_getCustomSuffix(chapter)
                                            : VN_edGetSuffixFromChapter(chapter);
}

// --- selected files

int PickedFiles::size() const
{
    return entries ? entries->count : 0;
}

// Unchecked: i must be below size(), which also rules out null entries.
__VN_Textnode *PickedFiles::entry(int i) const
{
    return &entries->entries[i];
}

// The value of a text node is an index into the elements of the list. Rows that aren't selected,
// or whose value lies outside 0 to nbElems - 1, give null.
__VN_Elem *PickedFiles::selectedElem(int i) const
{
    const __VN_Textnode &node = entries->entries[i];
    return node.selected && node.value >= 0 && node.value < list->nbElems ? list->elems[node.value] : nullptr;
}

// Counts rows, not files: a sequence of ten frames adds 1 to all, and 1 to locked even if several
// frames are locked.
PickedFiles::Count PickedFiles::count() const
{
    Count count;
    each([&](const __VN_Textnode *, __VN_Elem *elem) {
        ++count.all;
        count.locked += vn_dbIsLocked(list, elem);
    });
    return count;
}

void PickedFiles::dropLocked()
{
    each([this](__VN_Textnode *node, __VN_Elem *elem) {
        if (vn_dbIsLocked(list, elem))
            node->selected = 0;
    });
}

// Keeps only the unused rows selected and returns their number. With three rows picked and one in
// use, it returns 2 and leaves users alone; with all three in use, it returns 0 and users receives
// the scenes.
int PickedFiles::dropUsed(VN_DbInfo *db, VN_ElemList *users)
{
    // Flags left from earlier work are cleared first, so that just the picked rows enter the check
    // marked.
    for (int i = 0; i < list->nbElems; ++i)
        list->elems[i]->workFlag = list->elems[i]->selected = 0;
    each([](const __VN_Textnode *, __VN_Elem *elem) { elem->workFlag = elem->selected = 1; });

    VN_ElemList scenes;
    VN_elemlistInit(&scenes);
    VN_dbfileCheckElements(db, list, &scenes, /*progress=*/1); // clears workFlag of those in use
    int nbUnused = 0;
    each([&](__VN_Textnode *node, const __VN_Elem *elem) {
        node->selected = elem->workFlag != 0;
        nbUnused += node->selected;
    });
    // After the swap, the dispose below releases the former content of users, which must therefore
    // be an initialised list.
    if (nbUnused == 0 && users)
        std::swap(*users, scenes);
    VN_elemlistDispose(&scenes, /*keepSelectedNodes=*/0);

    return nbUnused;
}

// Builds one key per file from the code, the path and the file's state, so a file whose state has
// changed gets a new key. If no file has a state, nothing is asked and the result is true.
bool PickedFiles::areConfirmed(const VN_DbInfo *db, int code) const
{
    std::vector<std::string> states;
    each([&](const __VN_Textnode *, __VN_Elem *row) {
        for (const __VN_Elem *elem : vn_dbElementsOfRow(list, row)) {
            const std::string path = vn_dbPathOf(db, list, elem);
            if (const uint64_t state = vn_fileState(path)) // otherwise another user has just deleted the file
                states.push_back(std::to_string(code) + " " + path + " " + std::to_string(state));
        }
    });
    // Shared by all keys, so the user sees at most one dialog here however many files need an
    // answer. The first refusal ends the loop.
    std::optional<int> answer;
    return std::ranges::all_of(states, [&](const std::string &state) {
        return vn_dbAskAbout(state, [&] { return answer ? *answer : *(answer = vn_dbMConfirmed(code)); });
    });
}

// --- lists

void VN_dbMElemHeadersGet(VN_DbInfo *db, VN_ElemDict *dict, int chapter, int recurse)
{
    VN_ElemList *list = &dict->chapters[chapter];
    VN_dbSetChapter(db, list->name);
    VN_dbfilepathBuild(db);

    // A suffix set on the list overrides the chapter's default, except in shader libraries, which
    // use the custom suffix of the chapter.
    const bool ownSuffix = db->type != VN_DB_SHADER_LIBRARY && list->suffix;
    const std::string suffix = ownSuffix ? list->suffix : vn_dbFileSuffix(db, chapter);
    VN_dbChapterListElements(db, dict, suffix.c_str(), chapter, /*parse=*/1, recurse);
    VN_dbChapterGetSubDirs(db, list, recurse);
}

// Both buffers must hold at least sizeof VN_dBWorkFname bytes; longer paths are cut. For
// "/db/pic/x.1.pic", name gets "/db/pic/x.1" and nameExt the full path. If the ending is part of
// the stored name, both are equal.
void vn_dbMElemBuildName(VN_DbInfo *db, VN_ElemList *list, int, __VN_Elem *elem, char *name, char *nameExt)
{
    constexpr size_t capacity = sizeof VN_dBWorkFname;
    const std::string path = vn_dbPathOf(db, list, elem);
    snprintf(name, capacity, "%s", path.substr(0, path.size() - endingOf(list, elem).size()).c_str());
    snprintf(nameExt, capacity, "%s", path.c_str());
}

// Unlike PickedFiles::dropUsed, this checks the entire list and discards the scenes found. It
// returns the result of the check, not the number of unused elements.
int VN_dbMFlagUnused(VN_DbInfo *db, VN_ElemList *list, int progress)
{
    for (int i = 0; i < list->nbElems; ++i)
        list->elems[i]->workFlag = list->elems[i]->selected = 1;

    VN_ElemList scenes;
    VN_elemlistInit(&scenes);
    const int result = VN_dbfileCheckElements(db, list, &scenes, progress); // clears workFlag of those in use
    VN_elemlistDispose(&scenes, /*keepSelectedNodes=*/0);

    for (int i = 0; i < list->nbElems; ++i)
        list->elems[i]->selected = list->elems[i]->workFlag;
    return result;
}

// --- one file by its name

VN_Textlist *VN_dbMBuildTextlistFromName(const char *name)
{
    auto *list = name ? static_cast<VN_Textlist *>(VN_calloc(1, sizeof(VN_Textlist))) : nullptr;
    if (!list)
        return nullptr;

    list->count = 1;
    // The second one ends the list
    list->entries = static_cast<__VN_Textnode *>(VN_calloc(2, sizeof(__VN_Textnode)));
    // The value stays 0 from the calloc, which is the index of the only element in a list that
    // VN_dbMBuildElemDictFromName has filled.
    list->entries[0].selected = 1;
    list->entries[0].text = strdup(name);

    return list;
}

// The list is emptied before the file is looked up, so it is empty after a failure as well. A
// directory returns 1 but adds no element.
int VN_dbMBuildElemDictFromName(const char *name, VN_DbInfo *db, VN_ElemDict *, VN_ElemList *list,
                                int chapter, int trySuffix)
{
    VN_elemlistDispose(list, /*keepSelectedNodes=*/0);
    VN_strSet(&list->suffix, VN_edGetSuffixFromChapter(chapter));

    struct stat status;
    // No slash is inserted, so curChapPath has to end with one.
    const std::string path = VN_diskPath(db->curChapPath + std::string(name));
    const std::string withSuffix =
        VN_diskPath(db->curChapPath + std::string(name) + "." + VN_edGetSuffixFromChapter(chapter));
    // The second stat runs only if the first fails and trySuffix is set. Either way, status
    // describes the file that was found, and the node below takes its time and mode from it.
    if (stat(path.c_str(), &status) != 0 && (!trySuffix || stat(withSuffix.c_str(), &status) != 0))
        return 0;

    if (!S_ISDIR(status.st_mode)) {
        // The folder keeps its trailing slash, as vn_dbPathOf expects: "a/b.1" splits into "a/"
        // and "b.1". A name without a slash gets an empty folder.
        const std::string text = VN_latinFromUtf8(name), folder = text.substr(0, text.rfind('/') + 1);
        VN_DbListNode *node = VN_dbScnGetListNode(text.c_str() + folder.size(), nullptr, /*cutSuffix=*/1);
        VN_strSet(&node->subdir, folder.c_str());
        node->time = status.st_mtime;
        // The low 16 bits include the owner's write bit that vn_dbIsLocked tests.
        node->mode = int32_t(status.st_mode & 0xFFFF);
        VN_elemlistAddElem(list, node, nullptr, nullptr, /*sceneId=*/0, /*dscId=*/-1, /*makeGroups=*/1,
                           /*reuseSlot=*/0);
    }
    return 1;
}
