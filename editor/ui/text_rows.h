#pragma once

#include <string>
#include <vector>

#include "core/dialog/items.h"
#include "core/system/textlist.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"

// The rows of a text view in an open dialog. The view only borrows the texts, so a vn_TextRows must end before the
// dialog is closed.
class vn_TextRows
{
  public:
    vn_TextRows(__VN_Dialog *dialog, int item) : dialog(dialog), item(item) {}
    vn_TextRows(const vn_TextRows &) = delete;
    ~vn_TextRows() { VN_setTexview(dialog, item, /*count=*/0, nullptr); }

    // Keeps the scroll position if the number of rows stays the same, and with `keepsScroll` in any case. drawMark:
    // draws a mark behind each text, see __VN_Textnode::drawMark
    void set(std::vector<std::string> rows,
             void (*drawMark)(__VN_Textnode *entries, int index, int x, int y) = nullptr,
             bool keepsScroll = false)
    {
        const bool isSameCount = rows.size() == texts.size();
        const auto *view = vn_dataOf<VN_TextView>(dialog, item);
        const int top = keepsScroll && view ? view->topRow : 0;
        texts = std::move(rows);
        entries.assign(texts.size(), {});
        for (size_t i = 0; i < texts.size(); ++i) {
            entries[i].text = texts[i].data();
            entries[i].drawMark = drawMark;
        }
        if (isSameCount)
            VN_setTexViewList(dialog, item, entries.data());
        else
            VN_setTexView(dialog, item, int(entries.size()), entries.data(), top);
    }

    // Redraws the rows. selected(row) and greyed(row) return their new states
    template <class Selected, class Greyed>
    void mark(Selected selected, Greyed greyed)
    {
        for (int i = 0; i < int(entries.size()); ++i) {
            entries[i].selected = selected(i);
            entries[i].kind = greyed(i);
        }
        VN_setTexViewList(dialog, item, entries.data());
    }
    template <class Selected>
    void mark(Selected selected)
    {
        mark(selected, [](int) { return 0; });
    }

    // Returns the row of the click that the dialog has just reported, whether or not it is selected; -1: below the last
    // row
    int clicked() const
    {
        const int row = VN_activeDialEvent->x;
        return row >= 0 && row < int(entries.size()) ? row : -1;
    }

    // Returns all selected rows, for lists with multiple selection
    std::vector<int> marked() const
    {
        std::vector<int> rows;
        for (int i = 0; i < int(entries.size()); ++i)
            if (entries[i].selected)
                rows.push_back(i);
        return rows;
    }

    // Returns the row that the user selected, unless rows were selected otherwise since; -1: none
    int chosen() const
    {
        const int row = VN_getTexviewSel(dialog, item);
        return row >= 0 && row < int(entries.size()) ? row : -1;
    }

  private:
    __VN_Dialog *dialog;
    int item;
    std::vector<std::string> texts;
    std::vector<__VN_Textnode> entries;
};
