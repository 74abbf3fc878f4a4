#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <string>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/selected_scene.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/editor_calls.h"
#include "core/model/graflist.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/thread.h"
#include "core/system/tokens.h"
#include "editor/database/dialogs.h"
#include "editor/database/scenefile.h"
#include "editor/ui/dialog.h"

namespace
{

constexpr float lowSpace = 5; // megabytes

// What the dialogs share: where the element goes, and how much room is left there.
struct SaveDialog {
    __VN_Dialog *dialog;
    VN_DbInfo *db;
    int spaceItem, titleItem;
    const char *inDanger; // second line of the question about low space
    float space = 0;

    void showDatabase()
    {
        if (!db)
            return;
        space = vn_dbMShowSpaceLeft(db->path, dialog, spaceItem);
        VN_setItemTitle(dialog, titleItem, (std::string("Saving in Database <") + db->name + ">").c_str());
    }

    bool acceptsSpace() const
    {
        const bool isUnknown = space < 0; // its folder may be gone, which is told later
        return !db || isUnknown || space >= lowSpace ||
               VN_dialogRequest2("Disk space is very low.", inDanger, "Continue to save?", "Ok", "Cancel") ==
                   0;
    }
};

bool browse(VN_DbInfo *db, int chapter, int level)
{
    char *name = nullptr, *directory = nullptr;
    const int accepted =
        VN_dialogDatabases(db, &VN_dbed, &chapter, 0, level, 0, nullptr, 0, 0, nullptr, &name, &directory);
    free(name);
    free(directory);
    return accepted;
}

// The browser leaves the chosen database in VN_pDbiout.
bool chooseDatabase(const SaveDialog &save)
{
    return browse(save.db, VN_dbcid.id[VN_CHAP_SCENES], 0) && VN_pDbiout && VN_pDbiout != save.db;
}

void switchDatabase(SaveDialog *save)
{
    if (!chooseDatabase(*save))
        return;
    save->db = VN_pDbiout;
    save->showDatabase();
}

void showNames(__VN_Dialog *dialog, int prefixItem, int nameItem, const VN_DbListNode *node)
{
    if (node && node->prefix)
        VN_setTexed(dialog, prefixItem, node->prefix);
    if (node && node->name)
        VN_setTexed(dialog, nameItem, node->name);
}

// Takes the names of an element that is on disk already. The last one chosen wins.
void browseNames(const SaveDialog &save, int chapter, int prefixItem, int nameItem)
{
    if (!save.db)
        return;

    VN_dbMElemHeadersGet(save.db, &VN_dbed, chapter, 1);
    browse(save.db, chapter, 2);
    VN_ElemList *listed = &VN_dbed.chapters[chapter];
    for (int i = 0; i < listed->nbElems; ++i)
        if (listed->elems[i]->selected)
            showNames(save.dialog, prefixItem, nameItem, listed->elems[i]->listNode);
    VN_elemlistDispose(listed, 0);
}

bool isNamed(const std::string &name)
{
    if (!VN_emptyString(name.c_str()))
        return true;
    VN_statusDisplayMessage("No name specified for save operation.", VN_SEVERITY_ERROR);
    return false;
}

// "no_prefix" and "no_name" stand in the fields of a scene that was never saved.
bool isSceneName(const std::string &prefix, const std::string &name)
{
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

// Null when something to save is selected.
const char *whatIsMissing(VN_ElemDict *dict, int chapter, std::string *buffer)
{
    struct Rule {
        VN_ChapKind chapter;
        VN_GrafType types[4]; // of which one must be selected, in pairs
        const char *message;
    };
    static constexpr Rule rules[] = {
        {VN_CHAP_CAMERAS, {VN_GRAF_CAMERA_INTEREST}, "No CAMERA interest selected."},
        {VN_CHAP_LIGHTS,
         {VN_GRAF_INFINITE, VN_GRAF_POINT, VN_GRAF_SPOT_INTEREST, VN_GRAF_SUN},
         "No SPOTLIGHT interest or LIGHT selected."},
        {VN_CHAP_MATERIALS, {VN_GRAF_MATERIAL}, "An item must be selected."},
        {VN_CHAP_TEXTURES2D, {VN_GRAF_TEXTURE2D}, "An item must be selected."},
        {VN_CHAP_TEXTURES3D, {VN_GRAF_TEXTURE3D}, "An item must be selected."},
        {VN_CHAP_WAVES, {VN_GRAF_WAVE}, "An item must be selected."},
    };
    static constexpr Rule models = {VN_CHAP_MODELS, {VN_GRAF_MODEL}, "No ROOT model selected."};

    if (chapter == VN_cid.id[VN_CHAP_ANIMATION])
        return vn_edIsAnimRootElemSelected(dict) ? nullptr : "No animated ROOT element selected.";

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
    for (int i = 0; i < 4 && rule->types[i] != VN_GRAF_ANY; i += 2)
        if (VN_graflistTypeCount(nodes, rule->types[i], rule->types[i + 1], nullptr) > 0)
            return nullptr;
    return rule->message;
}

} // namespace

int VN_dialogSaveScene(VN_ElemDict *dict, VN_DbInfo *db, __VN_Elem *scene, int *selectedOnly)
{
    *selectedOnly = 0;
    __VN_Dialog *dialog = VN_dialogOpen(10009);
    if (!dialog)
        return 0;

    SaveDialog save{dialog, db, 11, 9, "The scene might be incomplete."};
    showNames(dialog, 6, 8, scene->listNode);
    save.showDatabase();
    VN_dialogDraw(dialog);

    int result = 0;
    for (bool open = true; open;) {
        const int event = VN_dialogGetEvent(dialog);
        if (event == 2 && !vn_isAnySelected(dict)) {
            VN_statusDisplayMessage("Nothing is selected at the top of its hierarchy.", VN_SEVERITY_ERROR);
        } else if (event == 1 || event == 2) {
            if (!save.acceptsSpace())
                break;
            const std::string prefix = vn_typedText(dialog, 6), name = vn_typedText(dialog, 8);
            if (!isSceneName(prefix, name))
                continue;
            const int isNew = scene->isNew;
            VN_elemdictChangeName(dict, VN_cid.id[VN_CHAP_SCENES], scene, prefix.c_str(), name.c_str());
            scene->isNew = isNew;
            *selectedOnly = event == 2;
            result = 1;
            open = false;
        } else if (event == 3) {
            open = false;
        } else if (event == 4) {
            browseNames(save, VN_dbcid.id[VN_CHAP_SCENES], 6, 8);
        } else if (event == 12 && chooseDatabase(save)) {
            if (VN_pDbiout->type == VN_DB_SCENES) {
                save.db = VN_pDbiout;
                save.showDatabase();
            } else {
                VN_pDbiout = save.db;
                VN_dialogRequest("Please use a scene database,", "not a shader library...", "", "Ok");
            }
        } else if (event == 14) {
            VN_dialogSaveOptions();
            VN_dialogDraw(dialog);
        }
    }
    VN_dialogClose(dialog);

    return result;
}

int VN_dialogSaveSelected(VN_ElemDict *dict, VN_DbInfo *db, int chapter)
{
    VN_edGetSelectedElements(dict);
    std::string buffer;
    if (const char *missing = whatIsMissing(dict, chapter, &buffer)) {
        VN_statusDisplayMessage(missing, VN_SEVERITY_ERROR);
        return 0;
    }

    __VN_Dialog *dialog = VN_dialogOpen(10010);
    if (!dialog)
        return 0;
    SaveDialog save{dialog, db, 6, 3, "The element might be incomplete."};
    VN_setTitle(dialog, (std::string("Save Selected ") + VN_elemdictGetChapName(dict, chapter)).c_str());
    save.showDatabase();
    VN_dialogDraw(dialog);

    int event;
    while ((event = VN_dialogGetEvent(dialog)) != 1 && event != 2)
        if (event == 4)
            switchDatabase(&save);
    const int result = event == 1 && save.acceptsSpace();
    VN_dialogClose(dialog);

    return result;
}

static int saveElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem, int several,
                       bool canMove)
{
    __VN_Dialog *dialog = VN_dialogOpen(10011);
    if (!dialog)
        return 0;

    SaveDialog save{dialog, db, 10, 8, "The file might be incomplete."};
    VN_setTitle(dialog, (std::string("Save ") + VN_elemdictGetChapName(dict, chapter)).c_str());
    showNames(dialog, 5, 7, elem->listNode);
    save.showDatabase();
    VN_scrollSetVisible(dialog, 4, !several);
    VN_scrollSetVisible(dialog, 5, !several);
    VN_scrollSetVisible(dialog, 11, canMove);
    VN_scrollSetVisible(dialog, 13, several);
    VN_setItemTitle(dialog, 2, several ? "Next" : "Cancel");
    VN_dialogDraw(dialog);

    int result = 0;
    for (bool open = true; open;) {
        const int event = VN_dialogGetEvent(dialog);
        if (event == 1) {
            if (!save.acceptsSpace())
                break;
            const std::string name = vn_typedText(dialog, 7);
            if (!isNamed(name))
                continue;
            if (several)
                VN_setTexed(dialog, 5, "");
            VN_elemdictChangeName(dict, chapter, elem, vn_typedText(dialog, 5).c_str(), name.c_str());
            result = 1;
            open = false;
        } else if (event == 2) {
            open = false;
        } else if (event == 3) {
            browseNames(save, chapter, 5, 7);
            VN_dialogDraw(dialog);
        } else if (event == 11) {
            switchDatabase(&save);
            VN_dialogDraw(dialog);
        } else if (event == 13) {
            result = 2;
            open = false;
        }
    }
    VN_dialogClose(dialog);

    return result;
}

int vn_dialogSaveElementAnywhere(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int several)
{
    return saveElement(dict, VN_pDbiout, chapter, elem, several, true);
}

// In the middle of a save: the database is settled.
int VN_dialogSaveElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem, int several)
{
    return saveElement(dict, db, chapter, elem, several, false);
}

void VN_dialogSaveOptions()
{
    __VN_Dialog *dialog = VN_dialogOpen(10020);
    if (!dialog)
        return;

    int noMatTxt, noOldVersions;
    VN_elemdictGetSaveOptions(&noMatTxt, &noOldVersions);
    VN_setStateItem(dialog, 3, noMatTxt);
    VN_setStateItem(dialog, 6, noOldVersions);
    VN_dialogDraw(dialog);

    int event;
    while ((event = VN_dialogGetEvent(dialog)) != 1 && event != 2) {
        if (event == 3)
            VN_setStateItem(dialog, 3, noMatTxt = !noMatTxt);
        if (event == 6)
            VN_setStateItem(dialog, 6, noOldVersions = !noOldVersions);
    }
    if (event == 1)
        VN_elemdictSetSaveOptions(noMatTxt, noOldVersions);
    VN_dialogClose(dialog);
}
