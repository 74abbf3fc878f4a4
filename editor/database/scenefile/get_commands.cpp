// Commands that load from databases, and dialogs in which the user chooses files for other modules to read.

#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <set>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/scene_info.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/load_steps.h"
#include "core/dialog/dialog.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/system/collected_errors.h"
#include "core/system/long_work.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/scene_information.h"
#include "editor/anim/dialogs.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/rows.h"
#include "editor/database/scenefile.h"
#include "editor/database/scenefile/ask_file.h"
#include "editor/ui/dialog.h"

// ---- Load into the scene

static std::vector<__VN_Elem *> enteredElements(VN_ElemDict *dict, VN_ChapKind kind)
{
    // The mark VN_ELEM_LOADING tells what was just taken from a database from what the scene held
    // before. loadChosen() therefore calls this after entering the chosen elements and before
    // loading them.
    std::vector<__VN_Elem *> result;
    for (__VN_Elem *elem : vn_liveElements(vn_chapterOfKind(dict, kind)))
        if (elem->isNew == VN_ELEM_LOADING)
            result.push_back(elem);
    return result;
}

static std::set<const __VN_GrafNode *> selectedNodes()
{
    std::set<const __VN_GrafNode *> selected;
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        if (node->selected != VN_SELECTED_NOT)
            selected.insert(node);
    return selected;
}

// Unselects the nodes that were selected before a scene was loaded, unless the loaded scene has no selection.
static void selectOnlyLoaded(const std::set<const __VN_GrafNode *> &selectedBefore)
{
    // Equal sets mean that the load selected nothing new, so the old selection stays. Otherwise
    // the old nodes go: with A and B selected before and A, B and C now, C remains. The old
    // pointers are just compared, not followed.
    if (selectedNodes() == selectedBefore)
        return;
    VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list))
        if (node->selected != VN_SELECTED_NOT && selectedBefore.contains(node))
            VN_unselectGrafnode(list, node);
    VN_graflistCheckMulti();
}

// Takes the elements selected in the browser's dictionary VN_dbed into the scene's dictionary,
// then loads what was entered there. The filter matters just for structure keys and animation,
// latestVersions just for the other chapters.
static void loadChosen(VN_ElemDict *dict, int chapter, bool latestVersions, bool filter)
{
    // Has to be counted before the chosen elements enter the same dictionary, or the scene could
    // seem open because of them.
    const bool isOpen = VN_elemlistCountValidElems(&dict->chapters[chapters::models]) > 0;
    VN_elemdictAddSelElemsFromDb(dict, &VN_dbed);
    VN_elemdictMoveElemsFromOutsideChapter(dict);
    if (chapter == chapters::structKeys || chapter == chapters::animation) {
        VN_dbLoadHierAnimFromDict(dict, chapter, filter);
        return;
    }

    const vn_LongWork work("Loading");
    const vn_CollectedErrors errors;
    // The models and the selection are noted before the load, as afterwards new and old could no
    // longer be told apart.
    const std::vector<__VN_Elem *> models = enteredElements(dict, VN_CHAP_MODELS);
    const std::set<const __VN_GrafNode *> selectedBefore = selectedNodes();
    // isScene is initialized before loaded, so it can be passed to the load. One entered scene
    // element is enough to load everything as a scene.
    const int isScene = !enteredElements(dict, VN_CHAP_SCENES).empty(),
              loaded = VN_dbLoadElementsFromDict(dict, VN_pDbiin, isScene, latestVersions);
    vn_throwIfStopped();
    // A scene added to an open one leaves VN_pDbiout alone, so the combined scene is still saved
    // where the open one belongs.
    if (loaded && isScene && !isOpen)
        VN_pDbiout = VN_pDbiin;            // save it where it came from, not where the last scene went
    if (!loaded && errors.texts.empty())   // otherwise the user has seen the reason
        VN_displayStatusError("The scene can't be loaded");
    // With nothing selected before, any selection now comes from the load and there is nothing to
    // take back.
    if (loaded && isScene && !selectedBefore.empty())
        selectOnlyLoaded(selectedBefore);
    if (loaded && isScene && isOpen)
        VN_displayStatusMessage("The scene was added to the one that was open");
    // What follows is for models loaded without a scene: they become the selection.
    if (!loaded || isScene || models.empty())
        return;
    std::vector<__VN_GrafNode *> nodes;
    // A model can be without a node in the scene, and such a one can't be selected.
    for (const __VN_Elem *elem : models)
        if (elem->grafNode)
            nodes.push_back(elem->grafNode);
    vn_selectOnlyMade(nodes);
    if (errors.texts.empty())
        VN_displayStatusMessage("For bends, constraints and formulas use \"Get, Scene\".");
}

void VN_dialogGetFromDatabase(int chapter, int mode)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !vn_dbProvideDatabase(dict, &VN_pDbiin))
        return;
    if (mode == VN_DBMODE_EXCHANGE)
        return VN_dialogDbExchange(VN_pDbiin, &VN_dbed);

    // Loading the latest versions and loading with a filter are variants of VN_DBMODE_LOAD. The
    // browser is told just the plain mode, and the two flags carry the difference on to
    // loadChosen().
    const bool isLatest = mode == VN_DBMODE_LOAD_LATEST, isFiltered = mode == VN_DBMODE_LOAD_FILTERED;
    // A negative chapter starts the browser in the list of chapters and permits several choices;
    // chapter 3, say, starts in its elements and permits one. The requested chapter is copied
    // because the dialog gets the address of the other and may change it.
    const int browsed = isLatest || isFiltered ? int(VN_DBMODE_LOAD) : mode,
              level = chapter < 0 ? VN_DBLEVEL_CHAPTERS : VN_DBLEVEL_ELEMENTS, requestedChapter = chapter;
    // In modes other than these two, nothing is loaded here, whatever the dialog returns.
    if (VN_dialogDatabases(
            VN_pDbiin, &VN_dbed, &chapter, browsed, level, /*nbSuffixes=*/0, /*suffixes=*/nullptr,
            /*multiple=*/requestedChapter < 0,
            /*canBeViewed=*/0, /*lastLevel=*/nullptr, /*directory=*/nullptr, /*suffix=*/nullptr) &&
        (browsed == VN_DBMODE_LOAD || browsed == VN_DBMODE_LOAD_ELEMENT))
        loadChosen(dict, requestedChapter, isLatest, isFiltered);
}

// ---- Files for other modules

// Returns whether an element is selected in the browser's list, and its name. Disposes of the list.
static bool takeChosen(VN_ElemList *listed, char **name)
{
    // A selected row without a list node doesn't count as chosen. If several rows are selected,
    // the name is that of the last one.
    bool isChosen = false;
    for (int i = 0; i < listed->nbElems; ++i)
        if (listed->elems[i]->selected && listed->elems[i]->listNode) {
            isChosen = true;
            if (name)
                VN_strSet(name, listed->elems[i]->listNode->fullName);
        }
    // Comes after the names were read, since they belong to the list nodes of this list.
    VN_elemlistDispose(listed, /*keepSelectedNodes=*/0);
    return isChosen;
}

bool vn_dbAskForFile(VN_DbInfo **db, bool keepsDb, VN_AskedFile *asked, char **name, char **directory,
                     char **suffix)
{
    // The dialog may put another database in *db, so the caller's is remembered here for the end.
    VN_DbInfo *const former = *db;
    if (VN_pDbLib)
        *db = VN_pDbLib;
    // The level goes in twice: by value as the start, and by address to receive where the user
    // ended. The chapter may change as well, and the code below uses both new values.
    bool isConfirmed = VN_dialogDatabases(*db, &VN_dbed, &asked->chapter, asked->mode, asked->level,
                                          asked->nbSuffixes, asked->suffixes, asked->several,
                                          asked->canBeViewed, &asked->level, directory, suffix);
    if (isConfirmed) {
        // Remembered for the next call, by whichever function it comes. A cancelled dialog leaves
        // the former choice in place.
        VN_pDbLib = *db;
        const bool isElement = asked->level == VN_DBLEVEL_ELEMENTS;
        // The level at which the user ended decides which list holds the choice. A confirmed
        // dialog without a selected row counts as not confirmed.
        isConfirmed = takeChosen(isElement ? &VN_dbed.chapters[asked->chapter]
                                           : &vn_chapterOfKind(&VN_dbed, VN_CHAP_OUTSIDE_DB_FILES),
                                 isElement ? name : nullptr);
        // A file outside the database is named after its path: "/home/maps/oak.pic" gives
        // "oak.pic", and a path without a slash is taken whole.
        if (isConfirmed && !isElement && name) {
            const char *slash = strrchr(VN_dBWorkFname, '/');
            VN_strSet(name, slash ? slash + 1 : VN_dBWorkFname);
        }
    }
    // The former database may have left the directory of databases while the dialog was open. Its
    // index is then negative, and *db stays at the chosen one rather than going back to an entry
    // that is gone.
    if (!keepsDb && VN_dbDirGetDatabaseIndex(&VN_dbdir, former) >= 0)
        *db = former;
    return isConfirmed;
}

int VN_dbGetFiles(int chapter, int nbSuffixes, const char *const *suffixes, int multiple, int canBeViewed,
                  int level, int mode, char **name, char **directory, char **suffix)
{
    // Set before the first return, so the caller can free the name whatever the result. An old
    // string isn't freed here.
    if (name)
        *name = nullptr;
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || !vn_dbProvideDatabase(dict, &VN_pDbiin))
        return 0;
    if (mode == -1)
        mode = vn_dbIsPictureChapter(chapter) ? VN_DBMODE_LOAD_PICTURE : VN_DBMODE_LOAD_ELEMENT;
    // The level is a copy, so the caller doesn't learn where the user ended.
    VN_AskedFile asked = {chapter, mode, level, nbSuffixes, suffixes, multiple, canBeViewed};
    return vn_dbAskForFile(&VN_pDbiin, /*keepsDb=*/false, &asked, name, directory, suffix);
}

int VN_dbGetElement(int chapter, char **name, const char *suffix, int level)
{
    // The suffix of the chapter, or that of shader libraries, is offered anyway.
    const int nbSuffixes = suffix && strcmp(suffix, "all") == 0;
    // The name arrives in a string of its own, so that the caller's *name keeps its value when the
    // user cancels.
    char *chosen = nullptr;
    // The address of the parameter serves as an array of one string. It counts for "all"; for
    // another suffix or null the number is 0.
    const int confirmed =
        VN_dbGetFiles(chapter, nbSuffixes, &suffix, /*multiple=*/0, /*canBeViewed=*/0, level, /*mode=*/-1,
                      name ? &chosen : nullptr, /*directory=*/nullptr, /*suffix=*/nullptr);
    if (confirmed && name)
        VN_strSet(name, chosen);
    free(chosen);
    return confirmed;
}

// ---- Elements of the scene

int32_t vn_selected_chapid = -1, vn_selected_elemid = -1;

// Updates the elements for the dialogs, which show what is selected in the views and what a save would write.
static VN_ElemDict *gatherElements()
{
    VN_ElemDict *dict = vn_currentDict();
    if (dict) {
        vn_edGetDirtyFlags(dict);
        VN_edGetSelectedElements(dict);
        VN_globalMapListBuild();
    }
    return dict;
}

void VN_dialogInfoElemInDatabase()
{
    VN_ElemDict *dict = gatherElements();
    if (!dict)
        return;
    // A copy, so what the dialog writes to it doesn't change the dictionary's last chapter. If
    // that is negative, the list of chapters is shown first.
    int chapter = dict->list.listLastChapter;
    VN_dialogDatabases(VN_pDbiin, dict, &chapter, VN_DBMODE_INFORMATION,
                       chapter < 0 ? VN_DBLEVEL_CHAPTERS : VN_DBLEVEL_ELEMENTS, /*nbSuffixes=*/0,
                       /*suffixes=*/nullptr,
                       /*multiple=*/1,
                       /*canBeViewed=*/0, /*lastLevel=*/nullptr, /*directory=*/nullptr, /*suffix=*/nullptr);
}

void VN_dialogGetElemInDatabase(int chapter, int *pickedChapter, int *pickedIndex)
{
    // The choice comes back through these two variables. Without the reset, a cancelled dialog
    // would return the previous choice; now it gives -1 and -1, as does a missing dictionary.
    vn_selected_chapid = vn_selected_elemid = -1;
    if (VN_ElemDict *dict = gatherElements())
        VN_dialogDatabases(VN_pDbiin, dict, &chapter, VN_DBMODE_INSERT, VN_DBLEVEL_ELEMENTS, /*nbSuffixes=*/0,
                           nullptr,
                           /*multiple=*/0, /*canBeViewed=*/0, /*lastLevel=*/nullptr, /*directory=*/nullptr,
                           /*suffix=*/nullptr);
    *pickedChapter = vn_selected_chapid;
    *pickedIndex = vn_selected_elemid;
}

VN_Textlist *VN_dialogSelectElements(int chapter, const std::vector<VN_GrafType> &lights, const char *names,
                                     int *confirmed)
{
    *confirmed = 0;
    VN_ElemDict *dict = vn_currentDict();
    VN_ElemList *list = vn_elemdictChapter(dict, chapter);
    if (!list)
        return nullptr;
    // The given names alone decide what is marked at the start, so an earlier selection in this
    // chapter is lost.
    for (int i = 0; i < list->nbElems; ++i)
        list->elems[i]->selected = 0;
    char **words = nullptr;
    int count = 0, cancelled = 0;
    VN_strStripString(names ? names : "", " ,", &words, &count);
    // Names without a live element in the chapter are skipped silently. With "oak, pine" and no
    // pine in the scene, just oak is marked.
    for (int i = 0; i < count; ++i)
        if (__VN_Elem *elem = vn_elemdictLiveElem(dict, chapter, VN_getElemId(words[i], dict, chapter)))
            elem->selected = 1;
    VN_strListDestroy(words, count);

    VN_Textlist *rows = vn_shaderSelectDatabaseElements(VN_pDbiin, dict, chapter, lights, &cancelled);
    *confirmed = rows && !cancelled;
    // The rows are returned even after a cancel, so the caller must look at *confirmed and not
    // merely test for null.
    return rows;
}

// ---- Information on the scene

static void showCounts(__VN_Dialog *dialog, int item, VN_ElemDict *dict, VN_Textlist **lines)
{
    std::vector<std::string> texts;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        const VN_ElemList &list = dict->chapters[chapter];
        int roots = 0, elements = 0;
        for (const __VN_Elem *elem : vn_liveElements(list)) {
            // Elements of every level count, roots just those of level 0: one model with two
            // children adds 1 to the roots and 3 to the elements.
            ++elements;
            roots += elem->hierLevel == 0;
        }
        char line[256];
        snprintf(line, sizeof line, "%-15s: %-5d %-5d", list.name, roots, elements);
        texts.push_back(line);
    }
    *lines = vn_textListOf(texts);
    for (int i = 0; i < (*lines)->count; ++i)
        (*lines)->entries[i].selected = 0;
    VN_setTexview(dialog, item, (*lines)->count, (*lines)->entries);
}

// Returns false if the name is taken.
static bool renameScene(VN_ElemDict *dict, __VN_Elem *scene, const char *prefix, const char *name)
{
    // Copied, because the change of name below may replace the string in the list node.
    const std::string former = scene->listNode->name ? scene->listNode->name : "";
    vn_sceneSaveHistoryName();
    if (!VN_elemdictChangeName(dict, chapters::scenes, scene, prefix, name))
        return false;
    // A new prefix alone leaves the name equal, and then the second step is skipped.
    if (former != scene->listNode->name)
        VN_elemdictChangeDscName(dict, /*unused=*/0, scene->listNode->name, /*fillEmpty=*/0, /*replaceOld=*/1,
                                 former.c_str());
    return true;
}

// Without a node, this shows the scene element of the dictionary, which is created if need be.
// Nodes other than scenes are ignored.
void VN_dialogDescrInfo(__VN_GrafNode *node)
{
    using enum dialogs::scene_information::Item;
    VN_ElemDict *dict = vn_currentDict();
    if (!dict || (node && node->type != VN_GRAF_SCENE))
        return;
    int chapter = -1, index = -1;
    __VN_Elem *scene =
        node ? VN_elemdictFindElemFromGrafNode(node, &chapter, &index) : VN_elemdictCreateDefaultDsc(dict);
    // One test covers a missing scene, a missing list node and a dialog that can't be opened.
    __VN_Dialog *dialog = scene && scene->listNode ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return;

    VN_Textlist *lines = nullptr;
    VN_setTexed(dialog, PREFIX, scene->listNode->prefix ? scene->listNode->prefix : "");
    VN_setTexed(dialog, NAME, scene->listNode->name ? scene->listNode->name : "");
    VN_setItemTitle(dialog, TRIANGLES, std::to_string(VN_sceneTriangleSize()).c_str());
    showCounts(dialog, COUNTS, dict, &lines);
    VN_dialogDraw(dialog);
    for (int item; (item = VN_dialogGetEvent(dialog)) != CANCEL;) {
        if (item != OK)
            continue;
        char *prefix = nullptr, *name = nullptr;
        VN_getTexed(dialog, PREFIX, &prefix);
        VN_getTexed(dialog, NAME, &name);
        // An empty or taken name keeps the dialog open for another try; a successful renaming ends
        // the loop.
        const bool isNamed = !vn_textIsEmpty(name) && renameScene(dict, scene, prefix, name);
        free(prefix);
        free(name);
        if (isNamed)
            break;
    }
    VN_dialogClose(dialog);
    // The view was given the entries of these lines, so it is emptied before they are disposed of.
    VN_setTexview(dialog, COUNTS, 0, nullptr);
    VN_textListDispose(&lines);
}
