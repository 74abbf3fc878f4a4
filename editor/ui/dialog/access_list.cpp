// The lists of dialogs: their rows, and which rows are visible and selected

#include <algorithm>
#include <vector>

#include "core/dialog/items.h"
#include "core/model/view.h"
#include "core/system/alloc.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "editor/database/icons.h"
#include "editor/ui/dialog/draw.h"
#include "platform/gl/gl.h"

// Has to equal ROW in draw_text.cpp, which paints the rows that are counted here.
constexpr int rowHeight = 20;

// Outside RGB mode the list of a dialog goes to the pop-up planes. The normal planes are selected
// again afterwards, so that later drawing by the caller doesn't land in the pop-up planes.
static void drawFrame(VN_Scroll *item, bool inDialog)
{
    const bool isPopup = inDialog && !VN_rgbmode;
    if (isPopup)
        gl::drawmode(gl::PUPDRAW);
    vn_scrollTextViewFrameDraw(item, inDialog);
    if (isPopup)
        gl::drawmode(gl::NORMALDRAW);
}

// Keeps the pointer to the entries instead of copying them, so the array has to stay valid as long
// as the list shows it. Items without list data are left alone.
void vn_texViewSet(VN_Scroll *item, __VN_Textnode *entries, int count, int topRow, int redraw, int inDialog)
{
    auto *view = vn_dataOf<VN_TextView>(item);
    if (!view)
        return;

    const int height = item->y2 - item->y1;
    view->entries = entries;
    // A null array counts as empty and a negative count as 0, so loops up to count never touch a
    // missing array.
    view->count = entries ? std::max(count, 0) : 0;
    view->arrowState = 0;
    // Rounded down to whole rows: a height of 110 gives 5 rows and leaves 10 pixels over.
    view->visibleRows = height / rowHeight;
    view->scrollable = view->visibleRows > 0 && view->count > view->visibleRows;
    // A list that fits stays at its top. Otherwise any entry may come first, even the last one;
    // drawRow leaves the rows after the end blank.
    view->topRow = view->scrollable ? std::clamp(topRow, 0, view->count - 1) : 0;

    // The scroll bar is sized for the list filled up to whole pages. 46 of its pixels are arrows and margins.
    view->thumbScale = 0;
    if (view->visibleRows > 0 && view->count > 0) {
        const int pages = (view->count + view->visibleRows - 1) / view->visibleRows;
        const float visiblePart = float(height) / float(pages * view->visibleRows * rowHeight);
        // The thumb's height is divided by the visible rows, so this is pixels per row, and
        // drawBar multiplies it by topRow and visibleRows. With height 100, 5 visible rows and 12
        // entries there are 3 pages, visiblePart is 1/3, and the scale is 54 / 3 / 5 = 3.6.
        view->thumbScale = visiblePart * float(height - 46) / float(view->visibleRows);
    }

    if (redraw)
        drawFrame(item, inDialog);
}

void VN_setTexView(__VN_Dialog *dialog, int item, int count, __VN_Textnode *entries, int topRow)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    // Set without drawing, because drawFrame neither selects the dialog's window nor checks that
    // the dialog is open. vn_dialogRedraw below does both.
    vn_texViewSet(scroll, entries, count, topRow, /*redraw=*/0, /*inDialog=*/1);
    if (vn_dataOf<VN_TextView>(scroll))
        vn_dialogRedraw(dialog, scroll);
}

void VN_setTexview(__VN_Dialog *dialog, int item, int count, __VN_Textnode *entries)
{
    VN_setTexView(dialog, item, count, entries, /*topRow=*/0);
}

void VN_setTexViewList(__VN_Dialog *dialog, int item, __VN_Textnode *entries)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    if (auto *view = vn_dataOf<VN_TextView>(scroll)) {
        // The count, top row and scroll bar stay as they were, so the new array needs at least as
        // many entries as the old count.
        view->entries = entries;
        vn_dialogRedraw(dialog, scroll);
    }
}

// ---- Selected rows

static std::vector<int> selectedRows(const __VN_Textnode *entries, int count)
{
    // Filled in ascending order, so rows[0] is the topmost selected entry.
    std::vector<int> rows;
    for (int i = 0; entries && i < count; ++i)
        if (entries[i].selected)
            rows.push_back(i);
    return rows;
}

static std::vector<int> selectedRows(const __VN_Dialog *dialog, int item)
{
    const auto *view = vn_dataOf<VN_TextView>(dialog, item);
    return view ? selectedRows(view->entries, view->count) : std::vector<int>();
}

static const __VN_Textnode *firstSelected(const __VN_Dialog *dialog, int item)
{
    const std::vector<int> rows = selectedRows(dialog, item);
    // A row can only have been found if the item has list data, so the view isn't tested again.
    // The result points into the list's own array.
    return rows.empty() ? nullptr : &vn_dataOf<VN_TextView>(dialog, item)->entries[rows[0]];
}

// If the list shows icons, the selection is that of the icon list.
int VN_getTexviewSel(__VN_Dialog *dialog, int item)
{
    const VN_Scroll *scroll = vn_dialogItem(dialog, item);
    const auto *view = vn_dataOf<VN_TextView>(scroll);
    std::vector<int> rows = selectedRows(dialog, item);
    // A list without entries of its own but with an attachment is an icon list; the row is then an
    // index into the icons. The result is -1 if nothing is selected.
    if (view && view->count == 0 && scroll->attachment) {
        int count = 0;
        const __VN_Textnode *icons = VN_dbGetIconList(scroll->attachment, &count);
        rows = selectedRows(icons, count);
    }
    return rows.empty() ? -1 : rows[0];
}

int VN_setTexviewSel(__VN_Dialog *dialog, int item, int entry, int value, int redraw)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    auto *view = vn_dataOf<VN_TextView>(scroll);
    if (!view || !view->entries || entry < 0 || entry >= view->count)
        return 0;

    // With single selection all other rows are cleared even if value is 0, so deselecting any
    // entry leaves nothing selected.
    if (!view->multiSelect)
        for (int i = 0; i < view->count; ++i)
            view->entries[i].selected = 0;
    view->entries[entry].selected = value;
    if (redraw)
        vn_dialogRedraw(dialog, scroll);
    return 1;
}

int VN_getTexviewNumSel(__VN_Dialog *dialog, int item)
{
    return int(selectedRows(dialog, item).size());
}

void VN_getTexviewMultSel(__VN_Dialog *dialog, int item, int *count, int **entries)
{
    // One int more than needed is allocated, so the size isn't zero when nothing is selected. If
    // the allocation gives null, the count becomes 0 and nothing is copied.
    const std::vector<int> rows = selectedRows(dialog, item);
    *entries = static_cast<int *>(VN_calloc(rows.size() + 1, sizeof(int)));
    *count = *entries ? int(rows.size()) : 0;
    std::copy_n(rows.begin(), *count, *entries);
}

void VN_getTexviewType(__VN_Dialog *dialog, int item, int *kind)
{
    // The kind 0 is given both for an entry of that kind and when nothing is selected.
    const __VN_Textnode *entry = firstSelected(dialog, item);
    *kind = entry ? entry->kind : 0;
}

void VN_getTexviewEntry(__VN_Dialog *dialog, int item, char **text)
{
    const __VN_Textnode *entry = firstSelected(dialog, item);
    *text = entry ? stringCopy(entry->text) : nullptr;
}

// ---- Visible rows

int VN_textviewGetTopItem(__VN_Dialog *dialog, int item)
{
    const auto *view = vn_dataOf<VN_TextView>(dialog, item);
    return view ? view->topRow : 0;
}

void VN_textviewSetTopItem(__VN_Dialog *dialog, int item, int row)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    if (auto *view = vn_dataOf<VN_TextView>(scroll)) {
        // Stops at the last full page: 12 entries with 5 visible rows allow top rows 0 to 7. A
        // list shorter than its page stays at 0.
        view->topRow = std::clamp(row, 0, std::max(0, view->count - view->visibleRows));
        vn_dialogRedraw(dialog, scroll);
    }
}

int VN_getTexviewNbVisRows(__VN_Dialog *dialog, int item)
{
    const auto *view = vn_dataOf<VN_TextView>(dialog, item);
    return view ? view->visibleRows : 0;
}

// The row below the last whole one counts as visible, since a part of it can be seen.
int VN_texViewItemIsVisible(VN_Scroll *item, int entry)
{
    const auto *view = vn_dataOf<VN_TextView>(item);
    // With top row 4 and 5 visible rows, entries 4 to 9 pass. The entry isn't compared with the
    // count.
    return view && entry >= view->topRow && entry <= view->topRow + view->visibleRows;
}
