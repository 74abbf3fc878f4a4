// Commands on the list of a scene's elements: rename them, and select them in the views.

#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "core/anim/edited_curves.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/stand_ins.h"
#include "core/dialog/dialog.h"
#include "core/matter/udf.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model_types.h"
#include "core/model/named_selection.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/number.h"
#include "dialogs/prefix.h"
#include "editor/anim/dialogs.h"
#include "editor/database/dialogs/commands.h"
#include "editor/info_dialog.h"
#include "editor/matter/udf.h"
#include "editor/ui/dialog.h"

using std::string;

// Carries out the commands on the elements of a scene: setting prefixes and substitution ids,
// selecting in the views, folding hierarchies and opening the dialog of one element. A command
// gets its elements from the rows through elements(), or is given an index in pane.list(). It then
// changes the elements, their list nodes or the selection of the scene in memory. Commands that
// alter what the list shows end with showChanges(), which carries the selection over to the new
// rows.
static std::vector<__VN_Elem *> elements(const VN_DbPane &pane, bool selectedOnly)
{
    std::vector<__VN_Elem *> result;
    for (int i = 0; i < pane.rows->count; ++i)
        if (pane.rows->entries[i].value >= 0 && (pane.rows->entries[i].selected || !selectedOnly))
            result.push_back(pane.list()->elems[pane.rows->entries[i].value]);
    return result;
}

// Rows and elements have separate selections, so that of the rows is stored in the elements before
// the list is shown anew. Nothing is read again, as the changes are in memory.
static void showChanges(VN_DbPane &pane)
{
    pane.selectElementsOfRows();
    pane.show(/*readsAgain=*/false, /*keepsTop=*/true);
}

// ---- Names

// Sets the prefix of whole hierarchies. Stops at the first name that is taken, which the user was told.
static void setPrefix(const VN_DbPane &pane, const std::vector<__VN_Elem *> &elems, const char *prefix)
{
    for (__VN_Elem *elem : elems) {
        // Elements below a root are skipped because they get the prefix through their root.
        if (elem->hierLevel > 0 || elem->shared || !elem->listNode ||
            vn_isNamedByUnreadFile(pane.dict, pane.chapter, elem))
            continue;
        // VN_edElementChangeName() gets the address of the pointer, so it is given a copy and not
        // the string that the node holds. Whatever the pointer holds afterwards is freed here.
        char *name = stringCopy(elem->listNode->name);
        const int isRenamed = VN_edElementChangeName(elem, pane.chapter, prefix, &name);
        free(name);
        if (!isRenamed)
            return;
    }
}

void vn_dbEditPrefix(VN_DbPane &pane)
{
    using enum dialogs::prefix::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    VN_setItemTitle(dialog, MESSAGE, "");
    VN_dialogDraw(dialog);

    std::vector<__VN_Elem *> elems;
    // Owns the checked prefix beyond the loop; each new attempt frees the one before.
    std::unique_ptr<char, void (*)(void *)> text(nullptr, free);
    int item;
    // The loop is left by CANCEL, or with a valid prefix and at least one root that isn't shared.
    // Otherwise a message appears and the dialog stays open for another attempt.
    while ((item = VN_dialogGetEvent(dialog)) != CANCEL) {
        if (item != ALL && item != SELECTED)
            continue;
        char *typed = nullptr;
        VN_getTexed(dialog, PREFIX, &typed);
        text.reset(VN_dbnameCheckValidity(typed, /*isPrefix=*/1));
        elems = elements(pane, item == SELECTED);
        // The prefix is judged before the elements. An empty selection ends in the second message,
        // since none_of() is true for an empty range.
        if (!text) {
            VN_setItemTitle(dialog, MESSAGE, "Invalid prefix");
        } else if (std::none_of(elems.begin(), elems.end(), [](const __VN_Elem *elem) {
                       return elem->hierLevel == 0 && !elem->shared;
                   })) {
            VN_setItemTitle(dialog, MESSAGE, "Only roots that aren't shared get a prefix.");
        } else {
            break;
        }
    }
    VN_dialogClose(dialog);
    // After CANCEL, text may be null and elems may be left from a rejected attempt, so neither may
    // be used.
    if (item != CANCEL)
        setPrefix(pane, elems, text.get());
    showChanges(pane);
}

void vn_dbEditSubstitution(VN_DbPane &pane)
{
    using enum dialogs::number::Item;
    const std::vector<__VN_Elem *> elems = elements(pane, /*selectedOnly=*/true);
    // The first element provides the initial number below, so the list must not be empty.
    if (elems.empty())
        return pane.tell(VN_DBM_NOTHING_SELECTED);
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    VN_setDialogTitle(dialog, "Set Substitution Id");
    VN_setItemTitle(dialog, LABEL, "New Id");
    VN_setTexed(dialog, NUMBER, std::to_string(elems[0]->minorVersion).c_str());
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != CANCEL && item != APPLY) {
    }
    // The field has to be read while the dialog is still open. Negative input becomes 0: -3 gives
    // 0.
    const int number = std::max(0, VN_getTexedLong(dialog, NUMBER));
    VN_dialogClose(dialog);
    for (__VN_Elem *elem : elems) {
        if (item != APPLY || !elem->listNode)
            continue;
        // The history has to be saved while the element still has its old number. The chapter
        // passed is chapters::models and not pane.chapter, so the pane has to show models.
        vn_elementSaveHistoryName(elem, chapters::models);
        elem->minorVersion = number;
        // The number is kept both in the element and as text in its node: 7 gives minorVersion 7
        // and prec "7". The full name is formatted from the node, so prec must be set first.
        VN_strSet(&elem->listNode->prec, std::to_string(number).c_str());
        elem->listNode->fullName = VN_dbFormatFullName(elem->listNode);
        elem->isNew = VN_ELEM_MADE;
    }
    showChanges(pane);
}

// ---- Selection in the views

static void select(VN_DbPane &pane, bool isAdded)
{
    VN_GrafList *list = vn_currentGrafList();
    std::vector<__VN_GrafNode *> nodes;
    for (const __VN_Elem *elem : elements(pane, /*selectedOnly=*/true))
        if (elem->grafNode)
            nodes.push_back(elem->grafNode);
    // This return precedes any change, so the selection in the views survives when no selected row
    // has a node in the scene.
    if (!list || nodes.empty())
        return pane.tell(VN_DBM_NOTHING_SELECTED);
    if (!isAdded)
        VN_graflistUnselectAll(list);
    // Multi-selection is needed when nodes join an existing selection or when there are several. A
    // single node that replaces the selection turns it off.
    VN_graflistSetMultiSelection(list, isAdded || nodes.size() > 1);
    // A named selection stands for other nodes, so its content is selected instead of the node
    // itself.
    for (__VN_GrafNode *node : nodes)
        if (node->type == VN_GRAF_SELECTION)
            VN_nselectionSelectContent(node, VN_SELECT_ON);
        else
            VN_selectGrafnode(list, node, VN_ONLY_NODE);
    VN_graflistCheckMulti();
}

void vn_dbSelectInViews(VN_DbPane &pane)
{
    select(pane, /*isAdded=*/false);
}

void vn_dbAddToSelection(VN_DbPane &pane)
{
    select(pane, /*isAdded=*/true);
}

void vn_dbUnselectInViews(VN_DbPane &pane)
{
    pane.selectRows(/*selected=*/false);
    pane.redraw();
    // The rows are unselected even if there is no current list of nodes.
    if (VN_GrafList *list = vn_currentGrafList())
        VN_graflistUnselectAll(list);
    VN_graflistCheckMulti();
}

// ---- Hierarchies in the list

void vn_dbToggleFolding(VN_DbPane &pane, int element)
{
    const VN_ElemList *list = pane.list();
    const __VN_Elem *root = list->elems[element];
    if (root->hierLevel > 0 || !root->listNode)
        return;
    // The new state is the opposite of the root's and is given to all members, so those that
    // differed fall in line. Members are found by hierRoot, hence element must be an index in the
    // list, not the number of a row.
    const int isFolded = !root->listNode->collapsed;
    for (int i = 0; i < list->nbElems; ++i)
        if (list->elems[i]->hierRoot == element && list->elems[i]->listNode)
            list->elems[i]->listNode->collapsed = isFolded;
    showChanges(pane);
}

void vn_dbShowFolding(const VN_DbPane &pane)
{
    // The title names what the next click does, not the present state, so it must be set again
    // whenever listAllCollapsed changes.
    constexpr int BUTTON = 16;
    VN_setItemTitle(pane.dialog, BUTTON, pane.dict->list.listAllCollapsed ? "Expand All" : "Collapse All");
}

void vn_dbToggleAllFolding(VN_DbPane &pane)
{
    // The common flag decides, not the state of single hierarchies: those folded by hand are
    // brought to the same state as the rest.
    const int isFolded = !pane.dict->list.listAllCollapsed;
    pane.dict->list.listAllCollapsed = isFolded;
    for (int i = 0; i < pane.list()->nbElems; ++i)
        if (VN_DbListNode *node = pane.list()->elems[i]->listNode)
            node->collapsed = isFolded;
    vn_dbShowFolding(pane);
    showChanges(pane);
}

// ---- Single elements

void vn_dbShowElement(VN_DbPane &pane, int element)
{
    const __VN_Elem *elem = pane.list()->elems[element];
    const VN_ChapKind kind = vn_chapterKind(pane.chapter);
    if (elem->deleteState != VN_ELEM_LIVE)
        return;
    // The first case that fits wins: a node in the scene, then a shader with data, then a curve.
    // In the animation chapter only elements below a root count as curves, so a root without a
    // node gets the message.
    if (elem->grafNode)
        VN_dialogGrafNodeInfo(elem->grafNode);
    else if (vn_isShaderChapter(kind) && elem->data)
        VN_udfEditParms(vn_shaderOf(elem));
    else if (kind == VN_CHAP_ANIMATION && elem->hierLevel > 0 && elem->data) {
        fcurve *curve = vn_curveOf(elem);
        const char *owner = elem->listNode ? elem->listNode->prefix : nullptr;
        if (!*curve->name) // only editors of curves name them, when they show them
            VN_getFcurveDname(curve, owner ? owner : "");
        VN_dialogFcvInfo(curve);
    } else
        pane.tell("There is no dialog for it.");
    showChanges(pane);
}
