// The dialogs that make a named selection and that show its contents.

#include <stdlib.h>
#include <string.h>

#include <string>

#include "core/anim/dopesheet_rows.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/model/current_scene.h"
#include "core/model/named_selection.h"
#include "core/system/text.h"
#include "dialogs/named_selection.h"
#include "dialogs/set_named_selection.h"
#include "editor/fcurve_editor.h"
#include "editor/model/named_selection_dialogs.h"
#include "editor/ui/dialog.h"
#include "editor/ui/text_rows.h"

// ---- Making a named selection

using enum dialogs::set_named_selection::Item;

// Null unless the count is exactly 1. With no selection node or with several, there is no single
// one to update, and the caller then ghosts UPDATE.
static __VN_GrafNode *selectedSelection()
{
    __VN_GrafNode *node = nullptr;
    return VN_graflistTypeCount(vn_currentGrafList(), VN_GRAF_SELECTION, VN_GRAF_ANY, &node) == 1 ? node
                                                                                                  : nullptr;
}

static void offerName(__VN_Dialog *dialog, VN_NselType type)
{
    // Each type has its own base name and counter. Since this sets the text field, switching the
    // type also replaces a name that the user has already typed.
    const bool isTag = type == VN_NSEL_USERTAG;
    VN_setTexed(dialog, NAME,
                VN_elemdictGetNewNameId(vn_currentDict(), chapters::selections, isTag ? "user_tag" : "select",
                                        isTag ? &vn_userTagCounter : &vn_nselCounter, /*usePrefixes=*/0));
}

// A user tag contains only objects.
static void showKind(__VN_Dialog *dialog, VN_NselType type, const vn_NselKinds &kinds)
{
    // SELECTION and USER_TAG are set as opposites here, so one of them is on. The three kinds are
    // ghosted for a user tag, because the caller fixes them for that type.
    const bool isTag = type == VN_NSEL_USERTAG;
    VN_setStateItem(dialog, SELECTION, !isTag);
    VN_setStateItem(dialog, USER_TAG, isTag);
    VN_setStateItem(dialog, NODES, kinds.nodes);
    VN_setStateItem(dialog, CLUSTERS, kinds.clusters);
    VN_setStateItem(dialog, CURVES, kinds.curves);
    for (const int item : {NODES, CLUSTERS, CURVES})
        VN_setStateGhost(dialog, item, isTag);
}

static int state(__VN_Dialog *dialog, int item)
{
    // Starts at 0, so the item counts as off if the call writes no value.
    int value = 0;
    VN_getStateItem(dialog, item, &value);
    return value;
}

// A save makes names unique anyway, but undo can't give back a name that two selections have.
static void makeNameUnique(VN_NamedSelection *selection)
{
    // An empty name falls back to "select". The string is a copy, so it stays valid whatever the
    // naming below does with selection->name.
    const std::string wanted = vn_textIsEmpty(selection->name) ? "select" : selection->name;
    vn_edNameElement(vn_elementOf(selection), chapters::selections, wanted.c_str());
}

void VN_dialogSetNamedSelection()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    // Looked up once, before the events. The ghosting of UPDATE and its handling below thus refer
    // to the same node.
    __VN_GrafNode *present = selectedSelection();
    // The starting kinds and type come from the states that the opened dialog already has. From
    // here on these variables are the truth, and the items are set from them.
    vn_NselKinds kinds = {state(dialog, NODES) != 0, state(dialog, CLUSTERS) != 0,
                          state(dialog, CURVES) != 0};
    VN_NselType type = state(dialog, SELECTION) ? VN_NSEL_SELECTION : VN_NSEL_USERTAG;
    VN_setStateGhost(dialog, UPDATE, !present);
    offerName(dialog, type);
    showKind(dialog, type, kinds);
    VN_dialogDraw(dialog);

    // An event is handled in the switch before the condition sees it, so OK and UPDATE do their
    // work and then end the loop. CANCEL ends it without a change.
    for (int item = 0; item != OK && item != CANCEL && item != UPDATE;) {
        item = VN_dialogGetEvent(dialog);
        switch (item) {
        case NODES:
        case CLUSTERS:
        case CURVES: {
            // The reference selects one of the three flags, so the assignment below flips the
            // stored flag and shows its new value at once. With curves off, a click on CURVES sets
            // kinds.curves to true and the item to on.
            bool &kind = item == NODES ? kinds.nodes : item == CLUSTERS ? kinds.clusters : kinds.curves;
            VN_setStateItem(dialog, item, kind = !kind);
            break;
        }
        case SELECTION:
        case USER_TAG:
            type = item == USER_TAG ? VN_NSEL_USERTAG : VN_NSEL_SELECTION;
            // Going back to SELECTION doesn't restore the earlier choice: nodes stays on, clusters
            // and curves stay off until the user clicks them.
            if (type == VN_NSEL_USERTAG)
                kinds = {/*nodes=*/true, /*clusters=*/false, /*curves=*/false};
            offerName(dialog, type);
            showKind(dialog, type, kinds);
            break;
        case UPDATE:
            if (present)
                vn_nselectionSetContent(present, kinds, /*isNew=*/0);
            break;
        case OK: {
            char *name = nullptr;
            VN_getTexed(dialog, NAME, &name);
            // If no node is created, the dialog closes without a further step. Otherwise the name
            // is settled first and the content is filled in after it, with isNew 1 instead of the
            // 0 that UPDATE passes.
            if (__VN_GrafNode *node = vn_nselectionCreate(name, type)) {
                makeNameUnique(vn_selectionOf(node));
                vn_nselectionSetContent(node, kinds, /*isNew=*/1);
            }
            break;
        }
        default:
            break;
        }
    }
    VN_dialogClose(dialog);
}

// ---- Showing a named selection

static std::vector<std::string> rowsOf(const __VN_Elem *elem)
{
    // One row for each forward relation of the element. A member that can't be found, or that has
    // no list node, still gets a row with an empty name.
    std::vector<std::string> rows;
    for (const VN_ARelation &rel : vn_relations(elem->forward)) {
        const __VN_Elem *member = vn_elementAt(vn_currentDict(), rel);
        const char *name = member && member->listNode ? member->listNode->fullName : nullptr;
        char row[40];
        // The name is padded or cut to 17 characters, so the second column lines up. "ball" gets
        // 13 spaces of padding, then the separating space, then for example "FCV". The longest row
        // has 17 + 1 + 3 = 21 characters and fits the buffer.
        snprintf(row, sizeof row, "%-17.17s %s", name ? name : "",
                 rel.chapter == chapters::animation  ? "FCV"
                 : rel.chapter == chapters::clusters ? "CLS"
                                                     : "");
        rows.push_back(row);
    }
    return rows;
}

// The element needs a list node, since its prefix is read. The address of the name is passed on,
// so the text stored afterwards is the one that the call leaves there. On refusal the field shows
// the old name again and the result false keeps the dialog open.
static bool rename(__VN_Dialog *dialog, VN_NamedSelection *selection, __VN_Elem *elem)
{
    using enum dialogs::named_selection::Item;
    char *name = nullptr;
    VN_getTexed(dialog, NAME, &name);
    const bool accepted = VN_edElementChangeName(elem, chapters::selections, elem->listNode->prefix, &name);
    if (accepted)
        VN_strSet(&selection->name, name);
    else
        VN_setTexed(dialog, NAME, selection->name);
    free(name);
    return accepted;
}

void VN_dialogNamedSelections(__VN_GrafNode *node)
{
    using enum dialogs::named_selection::Item;
    VN_NamedSelection *selection = vn_selectionOf(node);
    // A selection without an element has no relations to list, so no dialog is opened for it.
    __VN_Elem *elem = vn_elementOf(selection);
    __VN_Dialog *dialog = elem ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return;

    {
        // The enclosing block ends the life of the rows before VN_dialogClose, so they don't
        // outlive the dialog that they were made with.
        vn_TextRows rows(dialog, LIST);
        rows.set(rowsOf(elem));
        VN_setTexed(dialog, NAME, selection->name);
        VN_dialogDraw(dialog);
        int item;
        // The name is tried only on OK, as && stops before rename for other items. CANCEL leaves
        // the name as it was.
        do
            item = VN_dialogGetEvent(dialog);
        while (item != CANCEL && !(item == OK && rename(dialog, selection, elem)));
    }
    VN_dialogClose(dialog);
}
