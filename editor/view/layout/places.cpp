#include "core/model/view.h"
#include "editor/view/layout.h"
#include "editor/view/view.h"

// Layout files have their own numbers for the places of the views.
__VN_Grafport *vn_getLayoutWindow(int index)
{
    static constexpr int positions[] = {0, VN_FIRST_POSITION,     0, VN_FIRST_POSITION + 2,
                                        0, VN_FIRST_POSITION + 1, 0, VN_FIRST_POSITION + 3};
    const int wanted = index > 0 && index < 8 ? positions[index] : 0;
    if (wanted == 0)
        return nullptr;

    __VN_Grafport *view = nullptr;
    while (VN_windowGetNext(&view))
        if (view->position == wanted)
            return view;
    return nullptr;
}
