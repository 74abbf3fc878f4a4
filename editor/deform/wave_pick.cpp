// The user picks waves and models.

#include "editor/deform/wave_pick.h"

#include "core/database/chapters.h"
#include "core/deform/wave.h"
#include "core/model/graflist.h"
#include "core/model/graflist/selected_last.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/motion/constrain.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"

// Shows what the mouse buttons do while the user picks.
class MousePrompt
{
  public:
    MousePrompt(const char *left, const char *middle, const char *right)
    {
        VN_statusDisplayMouse(left, middle, right);
    }
    ~MousePrompt() { VN_statusDisplayMouse(former[0], former[1], former[2]); }
    MousePrompt(const MousePrompt &) = delete;

  private:
    const char *const former[3] = {VN_currentLeftmouse, VN_currentMiddlemouse, VN_currentRightmouse};
};

wave_list_struct *vn_waveFindFromSelection()
{
    return vn_waveOf(vn_selectedLast(VN_CHAP_WAVES));
}

// Waits until the user picks a node for which accepts() is true. Returns null if the user does something else.
template <class Accepts>
static __VN_GrafNode *pickNode(bool rightCancels, const Accepts &accepts)
{
    const MousePrompt prompt("Pick", "Pick", rightCancels ? "Cancel" : "Pick");
    while (const VN_Event *event = VN_getEvent()) {
        if (event->type == VN_EVENT_NONE)
            continue;
        if (event->type != VN_EVENT_VIEW)
            VN_gotcha = 1; // the user chose another command, which the module handles
        if (event->type != VN_EVENT_VIEW || (rightCancels && event->code == VN_buttonRight))
            return nullptr;

        __VN_GrafNode *node = vn_pickForSelected(static_cast<__VN_Grafport *>(event->data), accepts);
        if (node && accepts(node))
            return node;
    }
    return nullptr;
}

__VN_Model *vn_waveGetMdl()
{
    __VN_GrafNode *node = pickNode(/*rightCancels=*/true, vn_modelOf);
    __VN_Model *model = vn_modelOf(node);
    if (model && model->type != VN_MODELTYPE_META_SYSTEM && model->type != VN_MODELTYPE_METABALL)
        VN_flashObject(node, 5);
    return model;
}

wave_list_struct *vn_waveGetWave()
{
    __VN_GrafNode *node = pickNode(/*rightCancels=*/true, vn_waveOf);
    if (node)
        VN_flashObject(node, 5);
    return vn_waveOf(node);
}

__VN_Model *waveGetSpl()
{
    const auto isSpline = [](const __VN_GrafNode *node) {
        const __VN_Model *model = vn_modelOf(node);
        return model && model->type == VN_MODELTYPE_SPLINE;
    };
    __VN_GrafNode *node = pickNode(/*rightCancels=*/false, isSpline);
    return vn_modelOf(node);
}
