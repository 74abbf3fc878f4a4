// The list of curve names, in the upper right corner of each view with curves. Named selections that contain curves are
// listed first. A click selects a row. The rows are made again for each use, as curves can be added and deleted at any
// time.

#include <algorithm>
#include <vector>

#include "core/anim/edited_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/model/named_selection.h"
#include "core/model/view.h"
#include "core/system/hardware.h"
#include "core/system/textlist.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/module/client.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

int32_t VN_showFcvGrps = 1;

// ---- Rows. Each has a pointer to its node, and shows a text that the node owns

static bool holdsCurves(const __VN_GrafNode *node)
{
    const __VN_Elem *elem = vn_elementOf(vn_selectionOf(node));
    if (elem)
        for (VN_ARelation &relation : vn_relations(elem->forward))
            if (relation.chapter == chapters::animation)
                return true;
    return false;
}

static __VN_Textnode rowOf(__VN_GrafNode *node, char *text, bool isHidden)
{
    __VN_Textnode row = {};
    row.selected = node->selected != VN_SELECTED_NOT;
    row.kind = isHidden;
    row.text = text;
    row.value = reinterpret_cast<intptr_t>(node);
    row.user = &node->colour;
    return row;
}

static __VN_GrafNode *nodeOf(const __VN_Textnode &row)
{
    return reinterpret_cast<__VN_GrafNode *>(row.value);
}

// Lists named selections and curves. Graph lists start with the newest node, so the order is reversed.
static std::vector<__VN_Textnode> &currentRows()
{
    static std::vector<__VN_Textnode> rows;
    rows.clear();
    for (__VN_GrafNode *node : vn_nodes(VN_scngl))
        if (fcurve *fcv = vn_curveOf(node); fcv && node->type == VN_GRAF_FCURVE)
            rows.push_back(rowOf(node, fcv->name, !fcv->shown));
    const VN_GrafList *objects = VN_showFcvGrps ? vn_currentGrafList() : nullptr;
    for (__VN_GrafNode *node : vn_nodes(objects))
        if (node->type == VN_GRAF_SELECTION && node->data && holdsCurves(node))
            rows.push_back(rowOf(node, vn_selectionOf(node)->name, /*isHidden=*/false));
    std::reverse(rows.begin(), rows.end());
    return rows;
}

// ---- The list of a view

static constexpr int ROW_HEIGHT = 20, SCROLL_BAR_WIDTH = 20, LEAST_WIDTH = 110, MARGIN = 5, LEAST_ROWS = 2;

static int widthFor(const std::vector<__VN_Textnode> &rows)
{
    const int font = gl::getfont();
    gl::font(VN_irisf);
    int width = LEAST_WIDTH;
    for (const __VN_Textnode &row : rows)
        width = std::max(width, gl::strwidth(row.text) + 2 * MARGIN);
    gl::font(font);
    return width;
}

// Returns the list, as high as its rows or as the view. Null: there are no rows, or the view is too small.
static VN_Scroll *listOf(const __VN_Grafport *view)
{
    static VN_TextView texts[4];
    static VN_Scroll items[4];
    const VN_Irect &area = view->viewport;
    std::vector<__VN_Textnode> &rows = currentRows();
    if (rows.empty() || area.ymax - area.ymin < ROW_HEIGHT || area.xmax - area.xmin < SCROLL_BAR_WIDTH)
        return nullptr;

    const int index = view->position & 3, height = ROW_HEIGHT * std::max(int(rows.size()), LEAST_ROWS);
    VN_Scroll &item = items[index];
    item.type = VN_ITEM_TEXTVIEW;
    item.data = &texts[index];
    item.visible = 1;
    item.x1 = std::max(area.xmin, area.xmax - SCROLL_BAR_WIDTH - widthFor(rows));
    item.x2 = area.xmax - SCROLL_BAR_WIDTH;
    item.y1 = std::max(area.ymin, area.ymax - height - 1);
    item.y2 = area.ymax;
    texts[index].multiSelect = VN_scngl && VN_scngl->multiSelect;
    vn_texViewSet(&item, rows.data(), int(rows.size()), texts[index].topRow);
    return &item;
}

void VN_fcvScrollBuild()
{
    vn_refreshFcurves();
}

void VN_displayfcvScroll(__VN_Grafport *view)
{
    const InMainWindow current;
    if (VN_Scroll *item = listOf(view)) {
        const auto *text = static_cast<const VN_TextView *>(item->data);
        vn_texViewSet(item, text->entries, text->count, text->topRow, /*redraw=*/1);
    }
}

int vn_inWFcvList(__VN_Grafport *view, int x, int y)
{
    const VN_Scroll *list = listOf(view);
    return list && x >= list->x1 && x <= list->x2 + SCROLL_BAR_WIDTH && y >= list->y1 && y <= list->y2;
}

// ---- Clicks

// Selects the contents of a named selection instead of the former selection, or deselects them.
static void clickSelection(__VN_GrafNode *clicked, const std::vector<__VN_Textnode> &rows)
{
    if (clicked->selected) {
        VN_nselectionSelectContent(clicked, VN_SELECT_OFF);
        clicked->selected = VN_SELECTED_NOT;
    } else {
        const bool adds = vn_shiftHeld() && VN_scngl->multiSelect && !VN_clearSelectedFcv;
        for (const __VN_Textnode &row : rows)
            if (nodeOf(row)->type == VN_GRAF_SELECTION && !adds)
                nodeOf(row)->selected = VN_SELECTED_NOT;
        if (!adds)
            VN_graflistUnselectAll(VN_scngl);
        VN_nselectionSelectContent(clicked, VN_SELECT_ON);
        clicked->selected = VN_SELECTED_NODE;
    }
    vn_showSelectionButtons();
}

// Selects the curves of the rows that the user has marked in the list.
static void selectMarked(const std::vector<__VN_Textnode> &rows)
{
    for (const int selected : {0, 1})
        for (const __VN_Textnode &row : rows) {
            __VN_GrafNode *node = nodeOf(row);
            if (node->type != VN_GRAF_FCURVE || row.selected != selected || !node->selected == !selected)
                continue;
            if (selected)
                VN_selectGrafnode(VN_scngl, node, VN_ONLY_NODE);
            else
                VN_unselectGrafnode(VN_scngl, node);
        }
}

void vn_fcvTxtLstHandler(__VN_Grafport *view, int x, int y)
{
    VN_Scroll *item = VN_scngl && view->active && !VN_supraMode ? listOf(view) : nullptr;
    if (!item)
        return;
    const InMainWindow current;
    if (x > item->x2) {
        vn_handleSliderView(item, x, y, /*inDialog=*/0);
        return VN_fcvScrollBuild();
    }

    const auto *text = static_cast<const VN_TextView *>(item->data);
    const int line = (item->y2 - y) / ROW_HEIGHT + text->topRow;
    if (line < 0 || line >= text->count)
        return;
    const std::vector<__VN_Textnode> rows(text->entries, text->entries + text->count);
    if (nodeOf(rows[size_t(line)])->type == VN_GRAF_SELECTION) {
        clickSelection(nodeOf(rows[size_t(line)]), rows);
    } else {
        vn_scrollHandleTextView(item, /*inDialog=*/0, x, y);
        selectMarked({text->entries, text->entries + text->count});
    }
    VN_fcvScrollBuild();
}
