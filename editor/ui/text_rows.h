#pragma once

#include <string>
#include <vector>

#include "core/dialog/items.h"
#include "core/system/textlist.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"

// What a text view of an open dialog shows, row by row. The view only borrows it: end it before the dialog is closed.
class vn_TextRows
{
  public:
    vn_TextRows(__VN_Dialog *dialog, int item) : dialog(dialog), item(item) {}
    vn_TextRows(const vn_TextRows &) = delete;
    ~vn_TextRows() { VN_setTexview(dialog, item, 0, nullptr); }

    // As many rows as before stay scrolled as they are, and with `stays` any number. drawMark: behind the text of each, a
    // __VN_Textnode::drawMark
    void set(std::vector<std::string> rows,
             void (*drawMark)(__VN_Textnode *entries, int index, int x, int y) = nullptr, bool stays = false)
    {
        const bool isSameCount = rows.size() == texts.size();
        const auto *view = vn_dataOf<VN_TextView>(dialog, item);
        const int top = stays && view ? view->topRow : 0;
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

    // Redraws the rows as they are to be: selected(row), greyed(row)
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

    // The row of the click that the dialog has just reported; -1 below them all. Marked rows don't matter
    int clicked() const
    {
        const int row = VN_activeDialEvent->x;
        return row >= 0 && row < int(entries.size()) ? row : -1;
    }

    // All rows that are marked, where several can be
    std::vector<int> marked() const
    {
        std::vector<int> rows;
        for (int i = 0; i < int(entries.size()); ++i)
            if (entries[i].selected)
                rows.push_back(i);
        return rows;
    }

    // The row that the user selected, as long as nothing else marked rows; -1 none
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
