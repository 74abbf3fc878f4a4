// The dialog in which the user chooses several lights or models of the scene for an effect.

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/matter/light.h"
#include "core/matter/light/kinds.h"
#include "core/matter/light_types.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/lights_or_models_list.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/pane.h"
#include "editor/ui/dialog.h"
#include "platform/gl/no_input.h"

namespace
{
using enum dialogs::lights_or_models_list::Item;

// Runs the dialog once for one chapter. Call ask first and takeRows last, because takeRows gives
// the pane's rows away and leaves null in their place.
class ElementChoice
{
  public:
    ElementChoice(__VN_Dialog *shown, VN_DbInfo *db, VN_ElemDict *dict, int chapter,
                  const std::vector<VN_GrafType> &offered)
        : dialog(shown), pane(shown, {ROWS, TITLE}, VN_DBMODE_INFORMATION, db, dict), lights(offered)
    {
        pane.chapter = chapter;
        pane.hasParent = false;
    }

    bool ask();
    VN_Textlist *takeRows();

  private:
    bool isOffered(const __VN_Elem *elem) const;

    __VN_Dialog *const dialog;
    VN_DbPane pane;
    // This is a reference, so the caller's vector must outlive the object.
    const std::vector<VN_GrafType> &lights; // types of nodes whose lights are offered
};
} // namespace

// A spot light consists of two elements. Only the lower one is offered.
bool ElementChoice::isOffered(const __VN_Elem *elem) const
{
    const light *shown = vn_lightOf(elem);
    // The light types restrict the lights chapter alone. In other chapters, and for an element
    // without a light, the answer is yes.
    if (pane.chapter != chapters::lights || !shown)
        return true;
    return vn_isLightType(shown->type) &&
           std::find(lights.begin(), lights.end(), vn_lightKind(shown->type).node) != lights.end() &&
           (shown->type != VN_LIGHT_SPOT || elem->hierLevel > 0);
}

bool ElementChoice::ask()
{
    if (pane.chapter == chapters::lights)
        VN_setDialogTitle(dialog, "Lights List");
    if (pane.chapter == chapters::models)
        VN_setDialogTitle(dialog, "Models List");
    if (auto *view = vn_dataOf<VN_TextView>(dialog, ROWS))
        view->multiSelect = 1;
    // The function captures this, so the object must stay where it is while the pane can still
    // call it.
    pane.offers = [this](const __VN_Elem *elem) { return isOffered(elem); };
    pane.goTo(VN_DBLEVEL_ELEMENTS);
    VN_dialogDraw(dialog);
    // CANCEL and OK end the loop. Other events are handled or ignored and the next one is awaited.
    // An exception also leaves the loop.
    for (;;)
        switch (VN_dialogGetEvent(dialog)) {
        case CANCEL:
            return false;
        case OK:
            return true;
        case ROWS:
            pane.click();
            break;
        case OPTIONS:
            vn_dbEditListOptions(pane);
            break;
        case FIND:
            vn_dbListSearch(pane);
            break;
        }
}

// Returns the rows with the names of their elements as texts, for example "shop-car".
VN_Textlist *ElementChoice::takeRows()
{
    for (int i = 0; i < pane.rows->count; ++i) {
        // The value of a row is an index into the elements of the pane's list, so the rows must
        // still belong to that list here.
        __VN_Textnode &row = pane.rows->entries[i];
        const VN_DbListNode *node = pane.list()->elems[row.value]->listNode;
        char name[2048];
        VN_dbFormatPrefixName(name, node->prefix, node->name);
        // Only the text is replaced. The selection marks stay, so the caller can tell which rows
        // were chosen.
        VN_strSet(&row.text, name);
    }
    return std::exchange(pane.rows, nullptr);
}

VN_Textlist *vn_shaderSelectDatabaseElements(VN_DbInfo *db, VN_ElemDict *dict, int chapter,
                                             const std::vector<VN_GrafType> &lights, int *cancelled)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    // Without a dialog the result is null and *cancelled keeps the value it had.
    if (!dialog)
        return nullptr;
    ElementChoice choice(dialog, db, dict, chapter, lights);
    *cancelled = 1;
    // If the exception interrupts ask, the 1 set above remains and the choice counts as cancelled.
    try {
        *cancelled = !choice.ask();
    } catch (const gl::NoInput &) { // the display was closed
    }
    VN_dialogClose(dialog);
    // The rows are returned after a cancel too, so the caller has to check *cancelled.
    return choice.takeRows();
}
