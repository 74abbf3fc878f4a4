/*
 * Runs the frame shared by the information pages of models. The constructor opens the dialog and
 * fills the common items from the model, and the page then adds its own before next() draws it.
 * next() deals with clicks on the frame itself, hands the others to the page, and on OK renames
 * the element and applies the matte before it closes the dialog and returns 0. An item number of 0
 * marks an item that a page lacks, and the code for it is then skipped. The helpers at the end
 * read and show numbers so that rounding or odd input doesn't disturb the stored values.
 */
#include "editor/info_dialog/page.h"

#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/text.h"
#include "editor/deform/cluster_dialogs.h"
#include "editor/info_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/refresh.h"

// Returns a letter for each kind of change, with blanks for those that aren't set.
static std::string changeLetters(uint32_t changed)
{
    // The letters keep fixed places, which tells the two T apart: the third is translation, the
    // seventh textures. Scaling and geometry together give "S  G" followed by five blanks.
    static constexpr struct {
        VN_ModelChange change;
        char letter;
    } kinds[] = {{VN_CHANGED_SCALING, 'S'},  {VN_CHANGED_ROTATION, 'R'},  {VN_CHANGED_TRANSLATION, 'T'},
                 {VN_CHANGED_GEOMETRY, 'G'}, {VN_CHANGED_HIERARCHY, 'H'}, {VN_CHANGED_MATERIALS, 'M'},
                 {VN_CHANGED_TEXTURES, 'T'}, {VN_CHANGED_DYNAMICS, 'D'},  {VN_CHANGED_TAGS, 'F'}};
    if (!changed)
        return "no";
    std::string text;
    for (const auto &kind : kinds)
        text += changed & kind.change ? kind.letter : ' ';
    return text;
}

// The members are initialised in the order of their declaration, so `model` is ready when `elem`
// is looked up from it. `items` is a reference, and the caller's object must exist as long as the
// page.
vn_InfoPage::vn_InfoPage(const vn_InfoItems &items, __VN_GrafNode *node, int triangles)
    : dialog(VN_dialogOpen(items.dialog)), node(node), model(vn_modelOf(node)), elem(vn_elementOf(model)),
      items(items)
{
    if (dialog)
        fill(triangles);
}

void vn_InfoPage::fill(int triangles)
{
    // A model in the scene is shown with the name and prefix of its list node. Without an element,
    // the model's own name is used and the prefix stays empty.
    const VN_DbListNode *listNode = elem ? elem->listNode : nullptr;
    const char *name = listNode ? listNode->name : model->name;
    VN_setTexed(dialog, items.name, name ? name : "");
    VN_setTexed(dialog, items.prefix, listNode && listNode->prefix ? listNode->prefix : "");
    // The prefix can't be edited if there is no element to rename or if the element is shared.
    VN_setStateGhost(dialog, items.prefix, !elem || elem->shared);

    if (items.relatives) {
        int item = items.relatives;
        // The items lie relativesStep apart. Starting at item 10 with a step of 2, father, brother
        // and son go to items 10, 12 and 14.
        for (const __VN_Model *relative : {model->father, model->brother, model->son}) {
            VN_setItemTitle(dialog, item, relative && relative->name ? relative->name : "nil");
            item += items.relativesStep;
        }
    }
    // Pages that show relatives get a letter for each kind of change, the others just "Yes" or
    // "No".
    if (items.changes)
        VN_setItemTitle(dialog, items.changes,
                        items.relatives  ? changeLetters(model->changed).c_str()
                        : model->changed ? "Yes"
                                         : "No");
    if (items.selectedAs)
        fillTriangles(triangles);

    if (items.matte) {
        char text[64];
        snprintf(text, sizeof text, "%1.6f", double(model->matte));
        VN_setTexed(dialog, items.matte, text);
        VN_setStateItem(dialog, items.holdOut, model->matteMode == 1);
        greyMatte();
    }

    if (items.clusters)
        VN_setStateGhost(dialog, items.clusters, !model->klusters);
    // The shapes can be opened only from two definitions on; with one there is nothing to choose
    // from.
    if (items.shapes)
        VN_setStateGhost(dialog, items.shapes, model->nbdef < 2);
}

void vn_InfoPage::fillTriangles(int ofNode)
{
    const bool isBranch = node->selected == VN_SELECTED_HEAD;
    // A branch is counted here, and the number given by the page is then ignored. A negative
    // number means unknown and is shown as "-".
    const int count = isBranch ? VN_modelNbTrianglesBranch(model) : ofNode;
    VN_setItemTitle(dialog, items.selectedAs, isBranch ? "BRANCH" : "NODE");
    VN_setItemTitle(dialog, items.triangles, count < 0 ? "-" : std::to_string(count).c_str());
    if (items.trianglesLabel)
        for (const int item : {items.triangles, items.trianglesLabel})
            VN_setStateGhost(dialog, item, !isBranch);
}

void vn_InfoPage::greyMatte()
{
    // A model that is held out doesn't use the typed matte value on this page, so the field and
    // its label are greyed while the switch is on.
    for (const int item : {items.matte, items.matteLabel})
        VN_setStateGhost(dialog, item, vn_itemIsOn(dialog, items.holdOut));
}

void vn_InfoPage::applyMatte()
{
    const float matte = VN_getTexedFloat(dialog, items.matte);
    const int holdOut = vn_itemIsOn(dialog, items.holdOut);
    // Keep the exact value unless another one was typed, since the field shows a rounded one.
    char shown[64], typed[64];
    // Both numbers are compared as the field would show them. A stored 0.33333334 is shown as
    // 0.333333; read back, it prints as the same text, so the stored value is kept.
    snprintf(shown, sizeof shown, "%1.6f", double(model->matte));
    snprintf(typed, sizeof typed, "%1.6f", double(matte));
    const bool isTyped = std::string(shown) != typed;
    matteChanged = isTyped || holdOut != model->matteMode;
    if (!matteChanged)
        return;
    if (isTyped)
        model->matte = matte;
    model->matteMode = holdOut;
    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
}

// Renames the element. If the name is refused, the page proposes another one.
bool vn_InfoPage::rename()
{
    // A model outside the scene has no element to rename. That counts as success, or its page
    // could not be closed with OK.
    if (!elem)
        return true;
    char *prefix = nullptr, *name = nullptr;
    VN_getTexed(dialog, items.prefix, &prefix);
    VN_getTexed(dialog, items.name, &name);
    // The name has to be on the heap even if it is empty, because its address is passed on, so it
    // may be replaced, and it is freed below.
    if (!name)
        name = static_cast<char *>(calloc(1, 1));
    // Copied, since renaming may replace the text that fullName points to.
    const std::string before = elem->listNode->fullName ? elem->listNode->fullName : "";
    const bool isAccepted = VN_edElementChangeName(elem, chapters::models, prefix, &name);
    isRenamed = !vn_textsEqual(elem->listNode->fullName, before.c_str());
    if (!isAccepted) {
        // `name` may have been replaced by the proposal, which goes into the field for the user to
        // accept or change.
        VN_setTexed(dialog, items.name, name ? name : "");
        VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    }
    free(prefix);
    free(name);
    return isAccepted;
}

bool vn_InfoPage::handle(int item)
{
    // Items that the page lacks are 0 and can't match here, as next() passes on only positive
    // numbers.
    if (item == items.holdOut) {
        vn_flipItem(dialog, item);
        greyMatte();
        return true;
    }
    if (item == items.clusters)
        VN_dialogClusterInfo(node);
    else if (item == items.shapes)
        VN_dialogShapeInfo(node);
    else if (item == items.renderSetup)
        VN_dialogRenderSetup(model);
    else
        return false;
    VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    return item != items.renderSetup; // some pages show settings that it changes
}

// Must not be called again after it has returned 0, since the dialog is closed then. A page also
// has to keep calling it until that happens, because nothing else here closes the dialog.
int vn_InfoPage::next()
{
    if (!isDrawn)
        VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    isDrawn = true;

    for (;;) {
        const int item = VN_dialogGetEvent(dialog);
        // rename() runs only on OK. If it refuses the name, `accepted` stays false and the loop
        // goes on with the page still open.
        accepted = item == items.ok && rename();
        if (accepted || item == items.cancel)
            break;
        // A refused OK is kept from the page, as are events that aren't a positive item number.
        if (item > 0 && item != items.ok && !handle(item))
            return item;
    }
    if (accepted && items.matte)
        applyMatte();
    VN_dialogClose(dialog);
    if (isRenamed)
        vn_refreshContents(); // schematics and spreadsheets show the name
    return 0;
}

int vn_typedCount(__VN_Dialog *dialog, int item)
{
    constexpr int MOST = 0xffff; // limit of the file format
    // A minus sign is dropped before the limits are applied: -5 gives 5, 0 gives 1, and 70000
    // gives 65535.
    return std::clamp(abs(VN_getTexedLong(dialog, item)), 1, MOST);
}

void vn_showTension(__VN_Dialog *dialog, int item, float tension)
{
    char text[64];
    snprintf(text, sizeof text, "%6.4f", double(tension));
    VN_setTexed(dialog, item, text);
}

// The field shows a rounded value, so the exact one is kept unless another one was typed.
float vn_typedTension(__VN_Dialog *dialog, int item, float before)
{
    const float typed = VN_getTexedFloat(dialog, item);
    // The field has four decimals, so rounding shifts the value by about 0.00005 at most, which is
    // within the tolerance. A stored 0.33333 is shown as 0.3333 and comes back as 0.33333, while a
    // typed 0.34 is returned as it is.
    return typed > before - 0.0001f && typed < before + 0.0001f ? before : typed;
}
