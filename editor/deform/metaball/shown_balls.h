#pragma once

#include "core/model/current_scene.h"
#include "core/model/model_types.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog.h"

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Event;
struct VN_GrafList;

// Lets a dialog use the selection to show in the views what it edits. At the end, nothing is selected.
class vn_ShownBalls
{
  public:
    vn_ShownBalls() : list(vn_currentGrafList()), multiSelect(list->multiSelect)
    {
        VN_graflistUnselectAll(list);
        list->multiSelect = 1;
    }
    vn_ShownBalls(const vn_ShownBalls &) = delete;
    ~vn_ShownBalls()
    {
        VN_graflistUnselectAll(list);
        list->multiSelect = multiSelect;
    }

    // Selects these models and deselects all others.
    template <class Models>
    void show(const Models &models)
    {
        VN_graflistUnselectAll(list);
        for (__VN_Model *model : models)
            if (__VN_GrafNode *node = model ? VN_findGlData(list, model, VN_GRAF_MODEL) : nullptr)
                VN_selectGrafnode(list, node, VN_ONLY_NODE);
    }

  private:
    VN_GrafList *list;
    int32_t multiSelect;
};

// Closes the dialog while the user picks a model in a view, and opens it again. Returns null if none was picked.
inline __VN_Model *vn_pickBesideDialog()
{
    VN_dialogClosedTmp();
    VN_Event *event = nullptr;
    const __VN_GrafNode *node = VN_pickGrafNode(&event, /*abortButtons=*/0);
    VN_dialogOpenTmp();
    return vn_modelOf(node);
}
