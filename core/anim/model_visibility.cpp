// Whether models are visible, which is stored in their nodes. If VN_useHiddenForMatte is set, a model may also be
// visible only in the matte, which is stored in marks of its element.

#include <vector>

#include "core/anim/attribute_value/parameter.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/sceneelem.h"
#include "core/deform/metaball.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"

// The two matte marks exclude each other, and vn_elemMatteState looks at them only while SHOWN is
// set. With neither mark, a shown model is visible as usual.
enum { SHOWN = 2, HIDDEN_MATTE = 0x80, SHOWN_MATTE = 0x100 }; // bits of __VN_Elem::dispState

int vn_elemMatteState(const __VN_Elem *elem)
{
    if (!(elem->dispState & SHOWN))
        return VN_MATTE_HIDDEN;
    if (elem->dispState & HIDDEN_MATTE)
        return VN_MATTE_ONLY_HIDDEN;
    return elem->dispState & SHOWN_MATTE ? VN_MATTE_ONLY_SHOWN : VN_MATTE_SHOWN;
}

// Rounds a curve's value to a state: below 1.5 clears both marks, 1.5 up to 2.5 sets HIDDEN_MATTE,
// and from 2.5 on SHOWN_MATTE. The SHOWN bit isn't touched, so 0 alone doesn't hide the element.
void vn_elemSetMatte(__VN_Elem *elem, float value)
{
    const int matte = value < 1.5f ? 0 : value < 2.5f ? HIDDEN_MATTE : SHOWN_MATTE;
    elem->dispState = (elem->dispState & ~(HIDDEN_MATTE | SHOWN_MATTE)) | matte;
}

// The state is kept in the node, the model and the element. All three are set here so that they
// agree.
static void setShown(__VN_GrafNode *node, __VN_Model *model, __VN_Elem *elem, bool shown)
{
    const int32_t display = shown ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
    if (node->display != display)
        vn_metaHiddenOrShown(model); // only then, since each frame comes here
    node->display = display;
    model->shown = shown;
    elem->dispState = shown ? elem->dispState | SHOWN : elem->dispState & ~SHOWN;
}

void VN_modelSetHiddenParam(__VN_GrafNode *node, __VN_Model *model, __VN_Elem *elem, int display, int branch)
{
    const bool shown = display == VN_NODE_SHOWN;
    if (!branch) {
        setShown(node, model, elem, shown);
        return;
    }

    // Models below a model without a node aren't in the views either.
    const std::vector<VN_TreeElem> tree = vn_elemdictTree(vn_currentDict(), elem);
    // Relies on elem coming first and on parents coming before their children, since reached of
    // the parent is read below. A model that isn't reached cuts off everything under it, even
    // models that have nodes.
    std::vector<bool> reached(tree.size());
    for (size_t i = 0; i < tree.size(); ++i) {
        auto *member = i == 0 ? model : vn_modelOf(tree[i].elem);
        __VN_GrafNode *own = i == 0 ? node : VN_findGlData(vn_currentGrafList(), member, VN_GRAF_MODEL);
        reached[i] = own && member && (i == 0 || reached[tree[i].parent]);
        if (reached[i])
            setShown(own, member, tree[i].elem, shown);
    }
}

void VN_modelPropagateMatteParam(__VN_Model *model, float matte)
{
    model->matte = matte;
    for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
        son->matte = matte;
}

// Gives one of the VN_MATTE states if VN_useHiddenForMatte is set, else 1 or 0. A model without an
// element or node counts as 0.
bool vn_modelGetVisible(__VN_Model *model, VN_AttributeValue *value)
{
    if (VN_useHiddenForMatte) {
        const __VN_Elem *elem = vn_elementOf(model);
        value->value.f = elem ? float(vn_elemMatteState(elem)) : 0;
    } else {
        const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
        value->value.f = node && node->display == VN_SHOW_VISIBLE;
    }
    return true;
}

bool vn_modelSetVisible(__VN_Model *model, float value, bool branch)
{
    __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
    __VN_Elem *elem = vn_elementOf(model);
    if (!node || !elem)
        return true;

    // In matte mode the states from 1 upwards are all shown, so the limit is 0.5. Otherwise
    // exactly 1 is needed, and 0.9 hides the model.
    const bool shown = VN_useHiddenForMatte ? value >= 0.5f : value == 1.0f;
    VN_modelSetHiddenParam(node, model, elem, shown ? VN_NODE_SHOWN : VN_NODE_HIDDEN, branch);
    // The marks are set for hidden models too, but have no effect until the model is shown.
    if (VN_useHiddenForMatte)
        vn_elemSetMatte(elem, value);
    return true;
}
