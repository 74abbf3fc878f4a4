// Spreadsheet views: their content, updates after changes of the scene, and loading their setups

#include <algorithm>
#include <string.h>
#include <string>
#include <utility>

#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/settings.h"
#include "core/database/spreadsheet/query.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/database/chosen_file.h"
#include "editor/database/scenefile.h"
#include "editor/spreadsheet.h"
#include "editor/spreadsheet/sheet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/keymode.h"
#include "editor/ui/message_field.h"
#include "editor/ui/status.h"
#include "editor/view/refresh.h"

// Keeps spreadsheet views in step with the scene and with their setups. A view owns a pointer to
// its setup, which holds the query, and to its sheet, which holds the cells; run connects them by
// executing the query and rebuilding the sheet. The setup's dirty flag and the sheet's count of
// dictionary changes decide whether a later update repeats the query or just reads the attributes
// again. The rest passes drawing, mouse and selection events to the sheet, and loads, shares and
// releases setups.
static bool isSpreadsheet(const __VN_Grafport *view)
{
    return view && view->camera && view->camera->viewType == VN_VIEW_SPREADSHEET;
}

// Calls `visit` for one view or, if it is null, for all active spreadsheets.
template <class Visit>
static void eachSpreadsheet(__VN_Grafport *only, const Visit &visit)
{
    // A given view that isn't a spreadsheet is ignored; it doesn't widen the call to all views.
    if (only) {
        if (isSpreadsheet(only))
            visit(only);
        return;
    }
    for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);)
        if (isSpreadsheet(view))
            visit(view);
}

static constexpr int REDRAW_ALL = VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR;

static void redraw(__VN_Grafport *view)
{
    VN_refreshSystem(view, nullptr, REDRAW_ALL | VN_REFRESH_SWAP);
    VN_refreshSystem(view, nullptr, REDRAW_ALL);
}

// ---- Content

static void run(__VN_Grafport *view, VN_ElemDict *dict)
{
    VN_SprdSetup *setup = view->sprdSetup;
    if (!setup)
        return;
    // The sheet is created by the first run and reused by later ones.
    if (!view->sheet)
        view->sheet = new __VN_StructSpdsheet(view);

    // A query with a mistake isn't run. The sheet is built from an empty result instead, so that
    // it doesn't go on showing the elements of an earlier query.
    const bool valid = !vn_sprdInvalidQuery(&setup->root);
    view->sheet->build(setup->root, valid ? vn_sprdRun(dict, setup->root) : std::vector<vn_SprdFound>());
    // VN_sprdUpdateViewContent compares this count with the dictionary's to find out whether the
    // result is out of date.
    view->sheet->changes = dict ? dict->changes : 0;
    setup->dirty = 0;
}

static void tellWhatWasFound(const __VN_Grafport *view)
{
    if (!view->sheet || !view->sprdSetup)
        return;
    // An empty result has two possible causes, so the query is checked again to choose the
    // message.
    if (!view->sheet->nbFound)
        return VN_statusDisplayMessage(vn_sprdInvalidQuery(&view->sprdSetup->root)
                                           ? "SPREADSHEET : The query has a mistake."
                                           : "SPREADSHEET : No elements found with current query.",
                                       VN_SEVERITY_WARNING);
    const std::string message =
        "SPREADSHEET : Main Query found " + std::to_string(view->sheet->nbFound) + " elements.";
    VN_statusDisplayMessage(message.c_str(), VN_SEVERITY_STATUS);
}

void VN_sprdExec(__VN_Grafport *view, VN_ElemDict *dict, int isRedrawn)
{
    if (!isSpreadsheet(view))
        return;
    run(view, dict);
    tellWhatWasFound(view);
    if (isRedrawn)
        redraw(view);
}

// Chooses between doing nothing, reading the attributes again and running the query, from the
// cheapest to the most expensive.
void VN_sprdUpdateViewContent(__VN_Grafport *view)
{
    VN_ElemDict *dict = vn_currentDict();
    // A hidden view is left alone. Its dirty flag stays set, so the query runs once the view is
    // visible and updated again.
    VN_SprdSetup *setup = isSpreadsheet(view) && view->visible ? view->sprdSetup : nullptr;
    if (!dict || !setup)
        return;

    // A dirty setup or a missing sheet counts as a request, so that even an ON_REQUEST view gets
    // its first content.
    const bool isAsked = VN_isSupraModeValid(VN_KEYMODE_REFRESH_SCENE) ||
                         VN_isSupraModeValid(VN_KEYMODE_REFRESH_ALL) || setup->dirty || !view->sheet;
    if (setup->updateMode == VN_SPRD_ON_REQUEST && !isAsked)
        return;
    // With an unchanged count the cells still stand for the right elements. If the query ran at 12
    // and the count is still 12, the attributes are read again; at 13 the query is repeated.
    if (view->sheet && !setup->dirty && view->sheet->changes == dict->changes)
        return view->sheet->refresh(setup->updateMode == VN_SPRD_SELECTED_CELLS);
    // The scene's update list is put in order before the query reads the dictionary.
    if (dict->updList.dirty)
        VN_sceneUpdateTopolist();
    run(view, dict);
}

void VN_sprdRefreshSprdView(__VN_Grafport *only)
{
    eachSpreadsheet(only, [](__VN_Grafport *view) {
        if (!view->visible || !view->sheet)
            return;
        if (view->sprdSetup &&
            view->sprdSetup->updateMode != VN_SPRD_ALL_CELLS) // with ALL_CELLS, drawing refreshes it anyway
            view->sheet->refresh(/*onlySelected=*/false);
        redraw(view);
    });
}

// Just marks the setups. The query runs at the next update or execution, and run clears the mark.
void VN_sprdSetSprdDirty(__VN_Grafport *only)
{
    eachSpreadsheet(only, [](__VN_Grafport *view) {
        if (view->sprdSetup)
            view->sprdSetup->dirty = 1;
    });
}

// To be called for a view that has a sheet. The cells are read again even if the setup doesn't ask
// for a refresh of the scene.
void vn_sprdEdited(__VN_Grafport *view)
{
    view->sheet->refresh(/*onlySelected=*/false);
    if (view->sprdSetup && view->sprdSetup->refreshScene)
        VN_sceneRefresh();
}

// ---- Drawing

void vn_spdViewDraw(__VN_Grafport *view, int, int front)
{
    if (!view->sheet)
        return;
    view->sheet->noteSelection(); // it may have changed
    view->sheet->draw(front != 0);
}

void VN_spdViewSizeNew(__VN_Grafport *view)
{
    if (view->sheet)
        view->sheet->measure();
}

void VN_sprdSheetAction(VN_Event *event)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    vn_sprdShowButtons();
    if (view && view->sheet)
        view->sheet->press(*event);
}

void vn_sprdShowButtons()
{
    VN_statusDisplayMouse("Select Cell", "Edit Cell", "Switch Check");
}

// ---- The scene's selection

void VN_sprdUpdateSelect()
{
    // Selection changes while a scene is loading are passed over; drawing notes the selection
    // anyway.
    if (!VN_glbSchem.loading)
        eachSpreadsheet(nullptr, [](__VN_Grafport *view) {
            if (view->sheet)
                view->sheet->noteSelection();
        });
}

// Returns, for each row, the first object in a selected cell or, with `all`, in any cell.
static std::vector<__VN_GrafNode *> nodesOfRows(__VN_Grafport *view, bool all)
{
    std::vector<__VN_GrafNode *> nodes;
    __VN_StructSpdsheet *sheet = view->sheet;
    for (int row = 0; sheet && row < sheet->nbRows; ++row)
        for (int column = 0; column < int(sheet->columns.size()); ++column) {
            // Cells that don't count and cells without an object both give null, and the search
            // moves on to the next column.
            __VN_GrafNode *node =
                all || sheet->cell({row, column}).selected ? sheet->nodeOf({row, column}) : nullptr;
            if (!node)
                continue;
            // An object shown in several rows is listed once, in the order of the rows: A, B, A
            // gives A, B. The row is finished either way, so a second object in it is not looked
            // at.
            if (std::find(nodes.begin(), nodes.end(), node) == nodes.end())
                nodes.push_back(node);
            break;
        }
    return nodes;
}

void VN_sprdSprdSelectElems(__VN_Grafport *view, int all)
{
    VN_GrafList *list = vn_currentGrafList();
    // The list is complete before the first node is selected, so the changes made by the loop
    // can't alter which rows count.
    const std::vector<__VN_GrafNode *> nodes = nodesOfRows(view, all != 0);
    for (__VN_GrafNode *node : nodes)
        VN_selectGrafnode(list, node, VN_ONLY_NODE);
}

void VN_sprdSprdDeselectElems(__VN_Grafport *view, int all)
{
    VN_GrafList *list = vn_currentGrafList();
    const std::vector<__VN_GrafNode *> nodes = nodesOfRows(view, all != 0);
    for (__VN_GrafNode *node : nodes)
        VN_unselectGrafnode(list, node);
}

// ---- Setups

static constexpr const char *predefined[] = {
    "Model_General", "Model_Matter",   "Model_Parent", "Animation",      "Constraints_SRT",
    "Expressions",   "Matter_General", "Textures_2D",  "Textures_2D_3D", "Lights",
    "Selection",     "Hidden",         "Chains"};

// Removes the setup from the view, and deletes it if no other view uses it.
static void release(VN_ElemDict *dict, __VN_Grafport *view)
{
    // The view lets go of the setup first, so that the loop over all views doesn't find this view
    // as a remaining user.
    VN_SprdSetup *setup = std::exchange(view->sprdSetup, nullptr);
    for (__VN_Grafport *other = nullptr; VN_windowGetNext(&other);)
        if (other->sprdSetup == setup)
            return;
    const int index = dict && setup ? VN_elemdictFindElemByData(dict, chapters::spreadsheets, setup) : -1;
    if (index >= 0) {
        __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::spreadsheets, index);
        // The element must not keep a pointer to the setup, which is deleted below.
        elem->data = nullptr;
        VN_elemdictSetDeleteElem(dict, chapters::spreadsheets, elem, index);
    }
    delete setup;
}

// Offers to save a modified setup. Returns false if the user wants to save it but it couldn't be saved.
static bool offerToSave(VN_SprdSetup *setup)
{
    // Asks only about a setup that was modified and not saved since. The answer 1 means yes; any
    // other answer lets the caller go on without saving.
    if (!setup || !setup->modified || setup->saved ||
        VN_dialogRequest2("Current spreadsheet setup was modified.", "Do you want to save it?",
                          "Please Confirm?", "No", "Yes") != 1)
        return true;
    // If no file is chosen, saved becomes 0 and the result is false, without an error message.
    const auto file = vn_chooseElementPlace(chapters::spreadsheets, "spd", setup->name);
    setup->saved = file && VN_sprdSetupWrite(file->file.c_str(), &VN_ATD, setup, /*skipPredefined=*/0);
    if (setup->saved)
        vn_statusSaved(file->file.c_str());
    else if (file)
        VN_statusDisplayMessage("SPREADSHEET : The setup could not be saved.", VN_SEVERITY_ERROR);
    return setup->saved != 0;
}

// The user's own version of the setup takes precedence.
static std::string fileOf(const std::string &name)
{
    // For "Lights", Lights.spd is looked up by its bare name first, then in VN_resdir, or in the
    // current directory if that is null.
    const std::string file = name + ".spd";
    return VN_dbCheckFileExistence(file.c_str()) ? file
                                                 : std::string(VN_resdir ? VN_resdir : ".") + "/" + file;
}

void VN_sprdLoadPreDefSetup(__VN_Grafport *view, int setup, int redraw)
{
    // The number is a position in predefined, from 0 to 12: 3 loads "Animation".
    if (!view || setup < 0 || setup >= int(std::size(predefined)))
        return;
    if (!offerToSave(view->sprdSetup))
        return;

    const std::string name = predefined[setup];
    VN_SprdSetup *loaded = nullptr;
    // Read before the old setup is released, so that the view keeps its content if the file can't
    // be read.
    if (!VN_sprdSetupRead(fileOf(name).c_str(), &VN_ATD, &loaded))
        return VN_statusDisplayMessage(("SPREADSHEET : " + name + " can't be read.").c_str(),
                                       VN_SEVERITY_ERROR);

    VN_ElemDict *dict = vn_currentDict();
    release(dict, view);
    view->sprdSetup = loaded;
    loaded->name = name;
    // Marked as saved, so that offerToSave doesn't ask about a setup that comes from a file.
    loaded->saved = loaded->predefined = 1;
    if (dict)
        VN_elemdictAddElem(dict, chapters::spreadsheets, vn_dbListNodeNamed(nullptr, name.c_str()), loaded);
    VN_sprdExec(view, dict, redraw);
}

int VN_spdRestoreSprdsheetByName(VN_ElemDict *dict, __VN_Grafport *view, const char *fullName)
{
    if (!view || !fullName)
        return 0;
    // The short name is copied before the parts are freed; if there is none, the full name serves
    // instead.
    VN_DbListNode *parts = VN_dbScnGetListNode(fullName, nullptr, /*cutSuffix=*/0);
    const std::string name = parts && parts->name ? parts->name : fullName;
    VN_dbListNodeFree(parts);

    const int index =
        VN_elemdictFindElemByFullName(dict, chapters::spreadsheets, nullptr, fullName, /*loadedOnly=*/1);
    const __VN_Elem *elem = index >= 0 ? vn_elemdictLiveElem(dict, chapters::spreadsheets, index) : nullptr;
    if (VN_SprdSetup *setup = vn_spreadsheetOf(elem)) {
        // If the view already uses this setup, releasing it could delete the very object that is
        // assigned next.
        if (view->sprdSetup != setup)
            release(dict, view);
        view->sprdSetup = setup;
        setup->name = name;
        // Nothing is run here; dirty makes the next update execute the query.
        setup->saved = setup->dirty = 1;
        return 1;
    }
    // A name that the dictionary doesn't have loaded can still be that of a predefined setup,
    // which is then read from its file.
    for (int i = 0; i < int(std::size(predefined)); ++i)
        if (name == predefined[i]) {
            VN_sprdLoadPreDefSetup(view, i, /*redraw=*/0);
            return 1;
        }
    return 0;
}
