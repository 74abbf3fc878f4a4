// Makes and edits Booleans that follow their two models.

#include <algorithm>
#include <vector>

#include "core/anim/updlist.h"
#include "core/construction/boolean_relation.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/geometry/boolean.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "dialogs/animated_boolean.h"
#include "dialogs/animated_boolean_settings.h"
#include "editor/geometry/model_command.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"

using enum dialogs::animated_boolean_settings::Item;

// Returns null so that a check can show its message and yield "no model" in a single expression.
static __VN_Model *refuse(const char *why)
{
    VN_statusDisplayMessage(why, VN_SEVERITY_ERROR);
    return nullptr;
}

static __VN_Model *selectedModel()
{
    const std::vector<__VN_GrafNode *> nodes = vn_selectedModels(VN_WALK_ONCE);
    return nodes.size() > 1 ? refuse("Too many models are selected.")
           : nodes.empty()  ? refuse("A model must be selected.")
                            : vn_modelOf(nodes[0]);
}

// Null passes through without a message, because selectedModel has already said what was wrong.
// The user thus sees one error and not two.
static __VN_Model *requireSurface(__VN_Model *model)
{
    return !model || vn_modelIsSurface(model) ? model : refuse("Model should be: mesh, surface or face.");
}

// first, second: the models of an existing Boolean, which the dialog names; such a Boolean can also be switched off.
static bool askForSettings(VN_RelAnimBoolData *data, const __VN_Model *first = nullptr,
                           const __VN_Model *second = nullptr)
{
    std::vector<vn_RecordField> fields = {
        {ANIMATED, &data->materialAnimated}, {EDGES, &data->removeEdges}, {VERTICES, &data->removeVertices}};
    // The three items share one variable, and each stands for one value of it: item OPERATIONS + 2
    // means VN_BOOLEAN_UNION + 2. Both the items and the operations must therefore stay numbered
    // without gaps.
    for (int i = 0; i < 3; ++i)
        fields.push_back({OPERATIONS + i, &data->operation, VN_CHOICE, VN_BOOLEAN_UNION + i});
    for (int i = 0; i < 4; ++i)
        fields.push_back({MATERIALS + i, &data->materialMode, VN_CHOICE, i});
    if (first)
        fields.push_back({ACTIVE, &data->active});

    // Both dialogs are used with the item numbers of the settings dialog, so the numbers must
    // agree in the two.
    __VN_Dialog *dialog = VN_dialogOpen(first ? DIALOG : int(dialogs::animated_boolean::DIALOG));
    if (!dialog)
        return false;
    // If materials aren't animated, their source doesn't matter.
    const auto grey = [=] {
        // Without first, the condition fails at once and nothing is greyed. The state is read from
        // the dialog itself, so this has to run after the fields are shown and again after each
        // click.
        for (int i = 0; first && i < 4; ++i)
            VN_setStateGhost(dialog, MATERIALS + i, !vn_itemIsOn(dialog, ANIMATED));
    };
    vn_recordShow(dialog, fields);
    if (first) {
        VN_setItemTitle(dialog, FIRST, first->name);
        VN_setItemTitle(dialog, SECOND, second->name);
    }
    grey();
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL) {
        vn_recordClick(dialog, fields, item);
        grey();
    }
    // The values are stored only on OK, and before the dialog is closed.
    if (item == OK)
        vn_recordStore(dialog, fields);
    VN_dialogClose(dialog);
    return item == OK;
}

int VN_dialogAnimBoolean()
{
    // Keeps the last accepted settings as the start for the next Boolean. They are kept even if
    // the user then cancels picking the second model.
    static VN_RelAnimBoolData remembered = {
        /*active=*/1, VN_BOOLEAN_UNION, VN_BOOLEAN_MATERIAL_NONE, 0, 0, 0, 0, 0, 0, 0, 0};
    __VN_Model *first = requireSurface(selectedModel());
    if (!first || !askForSettings(&remembered))
        return 0;
    VN_displayMouse("Pick a model", "Pick a model", "Cancel Operation");
    VN_Event *event = nullptr;
    if (!VN_pickGrafNode(&event, /*abortButtons=*/1))
        return 0;
    const auto isSolid = [](const __VN_GrafNode *each) { return vn_modelIsSurface(vn_modelOf(each)); };
    const __VN_GrafNode *node = vn_pickForSelected(static_cast<__VN_Grafport *>(event->data), isSolid);
    if (!node)
        return 0;
    __VN_Model *second = vn_modelOf(node);
    // The first test that fails gives the message. A model can't be combined with itself, and
    // requireSurface comes last because it needs a model to look at.
    second = !second           ? refuse("A model must be selected.")
             : second == first ? refuse("You must select a different model.")
                               : requireSurface(second);
    // Allocated only after all checks, so no earlier return has to free it. The static settings
    // are copied into it, which keeps later edits of this Boolean away from them.
    VN_RelAnimBoolData *data = second ? VN_animBoolAllocate() : nullptr;
    if (!data)
        return 0;
    *data = remembered;
    vn_unselectAll();
    vn_modelMakeBoolean(first, second, data);
    vn_checkScene();
    VN_sceneRefresh();
    return 1;
}

int VN_dialogInfoAnimBoolean()
{
    __VN_Model *result = selectedModel();
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(result);
    if (!elem)
        return 0;
    std::vector<__VN_Elem *> operands =
        vn_relationTargets(dict, elem, VN_RELGR_GEOM, VN_REL_ANIMATED_BOOLEAN, chapters::models);
    // std::unique only drops repeats that stand side by side: A A B B becomes A B, which leaves
    // two operands. The tail isn't erased, but only the first two entries are used below.
    const auto last = std::unique(operands.begin(), operands.end()); // each operand has two links
    if (last - operands.begin() < 2) {
        refuse("An animated Boolean must be selected.");
        return 0;
    }
    // Makes the link the current relation of the element, which the next call then reads. The two
    // calls must stay together, with no other search in between.
    VN_elemdictFindRelatedElem(dict, elem, VN_FORWARD, VN_RELGR_GEOM, VN_REL_ANIMATED_BOOLEAN,
                               chapters::models, /*outChapter=*/nullptr, /*outIndex=*/nullptr);
    const VN_ARelation *relation = VN_elemdictGetCurRelation(dict, elem, VN_FORWARD, VN_RELGR_GEOM);
    auto *data = static_cast<VN_RelAnimBoolData *>(relation->data);
    if (!data)
        return 0;
    // The dialog works on a copy. Cancelling leaves the Boolean as it is, and the old active flag
    // is still there for the comparison below.
    VN_RelAnimBoolData changed = *data;
    if (!askForSettings(&changed, vn_modelOf(operands[0]), vn_modelOf(operands[1])))
        return 0;
    // Only a change from off to on saves the shape. It must happen before the new settings are
    // stored, while the Boolean is still off.
    if (changed.active && !data->active) // an undo brings back the shape that it has had meanwhile
        VN_modelSaveHistoryGeometry(VN_findGlData(vn_currentGrafList(), result, VN_GRAF_MODEL),
                                    VN_GEOTARGET_GEOMETRY);
    *data = changed;
    VN_sceneRefresh();
    return 1;
}
