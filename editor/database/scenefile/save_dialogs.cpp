/*
 * Asks the user under which name and in which database a scene, the selected elements or one
 * element should be saved, and lets them set the save options. The save dialogs only return a
 * decision; accepted names go into the scene element or the caller's vn_AskedName. Each save
 * dialog fills a SaveDialog, calls showDatabase() to measure the space, then handles events until
 * one of them ends the loop. The browser answers through globals: VN_pDbiout holds the chosen
 * database, VN_dbed the listed elements. A newly chosen database therefore reaches the caller only
 * through VN_pDbiout.
 */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <string>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/selected_scene.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/model/graflist.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/thread.h"
#include "core/system/tokens.h"
#include "core/system/user.h"
#include "dialogs/save.h"
#include "dialogs/save_options.h"
#include "dialogs/save_scene.h"
#include "dialogs/save_selected.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/rows.h"
#include "editor/database/scenefile.h"
#include "editor/ui/dialog.h"

namespace
{

constexpr float lowSpace = 5; // megabytes

// Common part of the dialogs: the database in which the element is saved, and the space left there
struct SaveDialog {
    __VN_Dialog *dialog;
    VN_DbInfo *db;
    int spaceItem, titleItem;
    const char *inDanger; // second line of the question if space is low
    // Stays 0 without a database; acceptsSpace() tests db first, so this 0 never counts as a full
    // disk.
    float space = 0;

    // Must run before acceptsSpace() and again after each change of db, because the space is
    // measured only here.
    void showDatabase()
    {
        if (!db)
            return;
        space = vn_dbMShowSpaceLeft(db->path, dialog, spaceItem);
        VN_setItemTitle(dialog, titleItem, (std::string("Saving in Database <") + db->name + ">").c_str());
    }

    // True if saving may go on. The tests run from left to right, so the question appears only for
    // a known database with 0 up to just under 5 megabytes: 4.9 asks, 5 and -1 don't. Answer 0 is
    // the first button, "Ok".
    bool acceptsSpace() const
    {
        const bool isUnknown = space < 0; // the folder may be gone, which the user is told later
        return !db || isUnknown || space >= lowSpace ||
               VN_dialogRequest2("Disk space is very low.", inDanger, "Continue to save?", "Ok", "Cancel") ==
                   0;
    }
};

// The chapter is passed by value, so a change that the browser makes to it is lost here. The two
// strings it returns are not needed, but they belong to this function and must be freed.
bool browse(VN_DbInfo *db, int chapter, int level)
{
    char *directory = nullptr, *suffix = nullptr;
    const int accepted = VN_dialogDatabases(
        db, &VN_dbed, &chapter, VN_DBMODE_PLACE, level, /*nbSuffixes=*/0, /*suffixes=*/nullptr,
        /*multiple=*/0, /*canBeViewed=*/0, /*lastLevel=*/nullptr, &directory, &suffix);
    free(directory);
    free(suffix);
    return accepted;
}

// The browser stores the chosen database in VN_pDbiout.
bool chooseDatabase(const SaveDialog &save)
{
    // Choosing the same database again counts as no choice, which spares the callers a new
    // measurement.
    return browse(save.db, VN_dbcid.id[VN_CHAP_SCENES], VN_DBLEVEL_DATABASES) && VN_pDbiout &&
           VN_pDbiout != save.db;
}

void switchDatabase(SaveDialog *save)
{
    if (!chooseDatabase(*save))
        return;
    save->db = VN_pDbiout;
    save->showDatabase();
}

// Without a node both fields stay as they are. A node without a prefix clears that field, while a
// node without a name leaves the name field alone.
void showNames(__VN_Dialog *dialog, int prefixItem, int nameItem, const VN_DbListNode *node)
{
    if (node) // the field still has the prefix of the last dialog
        VN_setTexed(dialog, prefixItem, node->prefix ? node->prefix : "");
    if (node && node->name)
        VN_setTexed(dialog, nameItem, node->name);
}

// Lets the user choose the name of an element that is already on disk.
void browseNames(const SaveDialog &save, int chapter, int prefixItem, int nameItem)
{
    if (!save.db)
        return;

    // The headers must be in VN_dbed before the browser opens, since the loop below looks for the
    // user's choice in that list.
    VN_dbMElemHeadersGet(save.db, &VN_dbed, chapter, /*recurse=*/1);
    browse(save.db, chapter, VN_DBLEVEL_ELEMENTS);
    VN_ElemList *listed = &VN_dbed.chapters[chapter];
    // The selected flags decide, not the result of browse(). If several elements are flagged, the
    // last one stays in the fields.
    for (int i = 0; i < listed->nbElems; ++i)
        if (listed->elems[i]->selected)
            showNames(save.dialog, prefixItem, nameItem, listed->elems[i]->listNode);
    // Only now, because showNames() reads the list nodes of these elements.
    VN_elemlistDispose(listed, /*keepSelectedNodes=*/0);
}

bool isNamed(const std::string &name)
{
    if (!VN_emptyString(name.c_str()))
        return true;
    VN_statusDisplayMessage("No name specified for save operation.", VN_SEVERITY_ERROR);
    return false;
}

// Scenes that were never saved have "no_prefix" and "no_name" in their fields.
bool isSceneName(const std::string &prefix, const std::string &name)
{
    // The empty name is tested first, then the prefix, then the name. With both placeholders still
    // in place the user is asked for the prefix first, and for the name at the next attempt. An
    // empty prefix passes.
    if (!isNamed(name))
        return false;
    if (prefix == "no_prefix")
        VN_dialogRequest("Please give a prefix to the scene", "name. A blank prefix is also valid.", "",
                         "Ok");
    else if (name == "no_name")
        VN_dialogRequest("Please give a name to the scene", "", "", "Ok");
    else
        return true;
    return false;
}

// Returns why there is nothing to save in this chapter; null: something is selected.
const char *whatIsMissing(VN_ElemDict *dict, int chapter, std::string *buffer)
{
    // Types left out of a rule are zero. The loop at the end relies on reading them as VN_GRAF_ANY
    // to stop after the first pair.
    struct Rule {
        VN_ChapKind chapter;
        VN_GrafType types[4]; // one of these must be selected; they are checked in pairs
        const char *message;
    };
    static constexpr Rule rules[] = {
        {VN_CHAP_CAMERAS, {VN_GRAF_CAMERA_INTEREST}, "No CAMERA interest selected."},
        {VN_CHAP_LIGHTS,
         {VN_GRAF_INFINITE, VN_GRAF_POINT, VN_GRAF_SPOT_INTEREST, VN_GRAF_SUN},
         "No SPOTLIGHT interest or LIGHT selected."},
        {VN_CHAP_MATERIALS, {VN_GRAF_MATERIAL}, "No valid element selected."},
        {VN_CHAP_TEXTURES2D, {VN_GRAF_TEXTURE2D}, "No valid element selected."},
        {VN_CHAP_TEXTURES3D, {VN_GRAF_TEXTURE3D}, "No valid element selected."},
        {VN_CHAP_WAVES, {VN_GRAF_WAVE}, "No valid element selected."},
    };
    // Used for every chapter that has no rule above and isn't handled separately below.
    static constexpr Rule models = {VN_CHAP_MODELS, {VN_GRAF_MODEL}, "No ROOT model selected."};

    if (chapter == chapters::animation)
        return vn_edIsAnimRootElemSelected(dict) ? nullptr : "No animated ROOT element selected.";

    // The message for these chapters contains the chapter's name, so it is built in the caller's
    // buffer. The returned pointer is valid only as long as that string lives unchanged.
    for (const VN_ChapKind kind : {VN_CHAP_SHAPES, VN_CHAP_CLUSTERS, VN_CHAP_LATTICES})
        if (chapter == VN_cid.id[kind]) {
            *buffer =
                std::string("No ") + VN_elemdictGetChapName(dict, chapter) + " associated to selected models";
            return VN_edCountSelectedElemInChap(dict, chapter) > 0 ? nullptr : buffer->c_str();
        }

    const Rule *rule = &models;
    for (const Rule &candidate : rules)
        if (chapter == VN_cid.id[candidate.chapter])
            rule = &candidate;
    VN_GrafList *nodes = &VN_grafLists[VN_procData->grafIndex];
    // For lights, i = 0 counts infinite and point lights and i = 2 counts spot interests and suns.
    // One hit in either pair is enough.
    for (int i = 0; i < 4 && rule->types[i] != VN_GRAF_ANY; i += 2)
        if (VN_graflistTypeCount(nodes, rule->types[i], rule->types[i + 1], nullptr) > 0)
            return nullptr;
    return rule->message;
}

} // namespace

// Returns 1 if the scene should be saved; it then already has its new name in the dictionary.
// Returns 0 if the user cancels, refuses to save on a nearly full disk, or the dialog can't be
// opened.
int VN_dialogAskSaveScene(VN_ElemDict *dict, VN_DbInfo *db, __VN_Elem *scene, int *selectedOnly)
{
    using enum dialogs::save_scene::Item;
    *selectedOnly = 0;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;

    SaveDialog save{dialog, db, SPACE_LEFT, DATABASE_NAME, "The scene might be incomplete."};
    showNames(dialog, PREFIX, NAME, scene->listNode);
    save.showDatabase();
    VN_dialogDraw(dialog);

    int result = 0;
    for (bool isOpen = true; isOpen;) {
        const int event = VN_dialogGetEvent(dialog);
        // Done after every event, before the fields are read, so the user sees the names in the
        // form in which they will be saved.
        vn_showNamesAsSaved(dialog, PREFIX, NAME);
        if (event == SAVE_SELECTED && !vn_isAnySelected(dict)) {
            VN_statusDisplayMessage("Nothing is selected at the top of its hierarchy.", VN_SEVERITY_ERROR);
        } else if (event == SAVE || event == SAVE_SELECTED) {
            // Refusing here ends the dialog like Cancel, whereas a bad name below keeps it open
            // for another try.
            if (!save.acceptsSpace())
                break;
            const std::string prefix = vn_typedText(dialog, PREFIX), name = vn_typedText(dialog, NAME);
            if (!isSceneName(prefix, name))
                continue;
            // The new name must not alter whether the scene counts as new, so the flag is kept
            // across the renaming.
            const int isNew = scene->isNew;
            VN_elemdictChangeName(dict, chapters::scenes, scene, prefix.c_str(), name.c_str());
            scene->isNew = isNew;
            *selectedOnly = event == SAVE_SELECTED;
            result = 1;
            isOpen = false;
        } else if (event == CANCEL) {
            isOpen = false;
        } else if (event == BROWSE) {
            browseNames(save, VN_dbcid.id[VN_CHAP_SCENES], PREFIX, NAME);
        } else if (event == DATABASE && chooseDatabase(save)) {
            // The browser has already overwritten VN_pDbiout, so a database of another type has to
            // be replaced there by the dialog's own.
            if (VN_pDbiout->type == VN_DB_SCENES) {
                save.db = VN_pDbiout;
                save.showDatabase();
            } else {
                VN_pDbiout = save.db;
                VN_dialogRequest("Please use a scene database,", "not a shader library...", "", "Ok");
            }
        } else if (event == OPTIONS) {
            VN_dialogSaveOptions();
            // The options dialog was on top of this one, so draw it again.
            VN_dialogDraw(dialog);
        }
    }
    VN_dialogClose(dialog);

    return result;
}

int VN_dialogAskSaveSelected(VN_ElemDict *dict, VN_DbInfo *db, int chapter)
{
    using enum dialogs::save_selected::Item;
    // The selection is collected before whatIsMissing() looks at it, and with nothing to save no
    // dialog opens.
    VN_edGetSelectedElements(dict);
    // Declared outside the condition because the message may point into it.
    std::string buffer;
    if (const char *missing = whatIsMissing(dict, chapter, &buffer)) {
        VN_statusDisplayMessage(missing, VN_SEVERITY_ERROR);
        return 0;
    }

    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;
    SaveDialog save{dialog, db, SPACE_LEFT, DATABASE_NAME, "The element might be incomplete."};
    VN_setTitle(dialog, (std::string("Save Selected ") + VN_elemdictGetChapName(dict, chapter)).c_str());
    save.showDatabase();
    VN_dialogDraw(dialog);

    int event;
    // Only Save and Cancel end the loop; events other than DATABASE are ignored.
    while ((event = VN_dialogGetEvent(dialog)) != SAVE && event != CANCEL)
        if (event == DATABASE)
            switchDatabase(&save);
    // The question about space comes only after Save, for the database chosen last, and "Cancel"
    // there gives 0.
    const int result = event == SAVE && save.acceptsSpace();
    VN_dialogClose(dialog);

    return result;
}

// Returns what VN_dialogSaveElement does
static int askForName(const char *title, vn_AskedName *asked, bool several = false, bool canMove = false)
{
    using enum dialogs::save::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;

    SaveDialog save{dialog, asked->db, SPACE_LEFT, DATABASE_NAME, "The file might be incomplete."};
    VN_setTitle(dialog, title);
    VN_setTexed(dialog, PREFIX, asked->prefix.c_str()); // the fields still have the names of the last dialog
    VN_setTexed(dialog, NAME, asked->name.c_str());
    save.showDatabase();
    // When several elements are saved in turn, the prefix can't be edited, Cancel only skips to
    // the next element, and a separate button ends the whole series.
    VN_scrollSetVisible(dialog, PREFIX_LABEL, !several);
    VN_scrollSetVisible(dialog, PREFIX, !several);
    VN_scrollSetVisible(dialog, DATABASE, canMove);
    VN_scrollSetVisible(dialog, CANCEL_ALL, several);
    VN_setItemTitle(dialog, CANCEL, several ? "Next" : "Cancel");
    VN_dialogDraw(dialog);

    // 0: cancelled or skipped, 1: save under the names in asked, 2: cancel all. Only 1 changes
    // asked.
    int result = 0;
    for (bool isOpen = true; isOpen;) {
        const int event = VN_dialogGetEvent(dialog);
        vn_showNamesAsSaved(dialog, PREFIX, NAME);
        if (event == SAVE) {
            if (!save.acceptsSpace())
                break;
            std::string name = vn_typedText(dialog, NAME);
            // Comes before the test for an empty name: "sky.pic" becomes "sky", and ".pic" alone
            // becomes empty and is rejected.
            if (asked->chapter == chapters::pictures && name.ends_with(".pic"))
                name.resize(name.size() - 4); // files of pictures always get this suffix
            if (!isNamed(name))
                continue;
            // The hidden field still holds the prefix set at the start; clearing it makes the line
            // below read an empty one.
            if (several)
                VN_setTexed(dialog, PREFIX, "");
            asked->prefix = vn_typedText(dialog, PREFIX);
            asked->name = name;
            result = 1;
            isOpen = false;
        } else if (event == CANCEL) {
            isOpen = false;
        } else if (event == BROWSE) {
            browseNames(save, asked->chapter, PREFIX, NAME);
            VN_dialogDraw(dialog);
        } else if (event == DATABASE) {
            switchDatabase(&save);
            VN_dialogDraw(dialog);
        } else if (event == CANCEL_ALL) {
            result = 2;
            isOpen = false;
        }
    }
    VN_dialogClose(dialog);

    return result;
}

bool vn_dialogAskSaveName(const char *title, vn_AskedName *name)
{
    // Result 2 can't be told from a cancel here, but its button is hidden unless several elements
    // are saved.
    return askForName(title, name) == 1;
}

// Starts at the database in VN_pDbiout and shows the button for choosing another.
int vn_dialogAskSaveAnywhere(VN_ElemDict *dict, int chapter, __VN_Elem *elem, bool several)
{
    return vn_askForSaveName(dict, VN_pDbiout, chapter, elem, [=](const char *title, vn_AskedName *name) {
        return askForName(title, name, several, /*canMove=*/true);
    });
}

// Unlike vn_dialogAskSaveAnywhere(), stays with the given database: the button for changing it is
// hidden.
int VN_dialogSaveElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem, int several)
{
    return vn_askForSaveName(dict, db, chapter, elem, [=](const char *title, vn_AskedName *name) {
        return askForName(title, name, several);
    });
}

void VN_dialogSaveOptions()
{
    using enum dialogs::save_options::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    // Working copies: the clicks below change only these and the buttons, and Cancel drops them.
    int leavesOutMaterials, keepsVersions;
    VN_elemdictGetSaveOptions(&leavesOutMaterials, &keepsVersions);
    VN_setStateItem(dialog, LEAVE_OUT, leavesOutMaterials);
    VN_setStateItem(dialog, KEEP_VERSIONS, keepsVersions);
    VN_dialogDraw(dialog);

    int event;
    while ((event = VN_dialogGetEvent(dialog)) != OK && event != CANCEL) {
        if (event == LEAVE_OUT) {
            leavesOutMaterials = !leavesOutMaterials;
            VN_setStateItem(dialog, LEAVE_OUT, leavesOutMaterials);
        }
        if (event == KEEP_VERSIONS) {
            keepsVersions = !keepsVersions;
            VN_setStateItem(dialog, KEEP_VERSIONS, keepsVersions);
        }
    }
    if (event == OK)
        VN_elemdictSetSaveOptions(leavesOutMaterials, keepsVersions);
    VN_dialogClose(dialog);
}
