// The dialog for the shapes of a model: it shows and removes shapes, and sets how they are blended.

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/shape.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "dialogs/shapes.h"
#include "editor/fcurve_editor.h"
#include "editor/info_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/text_rows.h"

using enum dialogs::shapes::Item;
// Index 0 is the button for a shapeWeight of 0 and index 1 the one for other values, so the order
// of the two entries matters.
static constexpr int weightButtons[] = {NORMALISED, AS_THEY_ARE}; // by __VN_Model::shapeWeight

// Names count rows from 0, while the model numbers its shapes from 1. After the first of three
// shapes is removed, row 0 is again "shape0" but stands for shape 2.
static std::string nameOf(int row)
{
    return "shape" + std::to_string(row);
}

// The numbers in kept must ascend, because they are matched from the back while shape counts down.
// With four shapes and kept {1, 3}, shape 4 is removed, 3 is kept, 2 is removed and 1 is kept.
static void removeAllBut(__VN_Model *model, const std::vector<int> &kept)
{
    // Definition 0 is not a shape, so nbdef is one more than the number of shapes.
    const int count = model->nbdef - 1;
    if (int(kept.size()) == count)
        return;
    // Start with the last shape, so that the numbers of those before it stay valid.
    for (int shape = count, lastKept = int(kept.size()) - 1; shape > 0; --shape)
        if (lastKept >= 0 && kept[size_t(lastKept)] == shape) {
            --lastKept;
        } else {
            VN_removeShapeWeightFcurve(model, shape);
            VN_shapeRemoveKey(model, shape);
        }
    if (model->nbdef < 2)
        VN_edDisposeShape(model);
    // Done after the removals, since the shapes behind a removed one have moved to lower numbers.
    if (__VN_Elem *elem = VN_edGetElemFromShape(model, nullptr))
        VN_updateWeightFcvNames(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS);
    VN_sceneRefresh();
}

// Returns the row chosen when the user pressed OK, or -1 if none was chosen, the dialog was
// cancelled or it could not open. The row counts the shapes that are left, so after the removals
// row r is shape r + 1 of the model.
int VN_dialogShapeInfo(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return -1;
    if (model->nbdef < 2) {
        VN_displayStatusMessage("No shapes found for this model");
        return -1;
    }
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return -1;

    vn_chooseRadio(dialog, weightButtons, weightButtons[model->shapeWeight != 0]);
    for (const int item : weightButtons)
        VN_setStateGhost(dialog, item, !model->orgdef); // without orgdef, shapes have no weights
    dialog->ownWindow = 1;

    // REMOVE takes numbers out of this list and leaves the model's shapes alone. They are removed
    // after OK, so Cancel keeps them.
    std::vector<int> remaining(size_t(model->nbdef - 1)); // numbers of the model's shapes, from 1
    std::iota(remaining.begin(), remaining.end(), 1);
    int item = 0, chosen = -1;
    {
        vn_TextRows rows(dialog, LIST);
        const auto listShapes = [&](int selected) {
            std::vector<std::string> names;
            for (size_t i = 0; i < remaining.size(); ++i)
                names.push_back(nameOf(int(i)));
            rows.set(names);
            rows.mark([=](int row) { return row == selected; });
        };
        // Translates the row to the model's own number: with remaining {1, 3}, row 1 shows
        // definition 3. Without a chosen row it shows definition 0.
        const auto showShape = [&] {
            const int selected = rows.chosen();
            VN_modelSetCurrentDefinition(model, selected < 0 ? 0 : remaining[size_t(selected)]);
        };
        listShapes(-1);
        VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
        while (item != OK && item != CANCEL) {
            item = VN_dialogGetEvent(dialog);
            const int selected = rows.chosen();
            if (item == NORMALISED || item == AS_THEY_ARE) {
                vn_chooseRadio(dialog, weightButtons, item);
            } else if (item == LIST) {
                showShape();
            } else if (item == REMOVE && selected < 0) {
                VN_displayStatusError("A shape must be selected.");
            } else if (item == REMOVE) {
                VN_displayStatus(("Shape '" + nameOf(selected) + "' has been removed.").c_str());
                remaining.erase(remaining.begin() + selected);
                // The shape that moves into the freed row becomes the chosen one. If the last of
                // three rows goes, min(2, 1) picks row 1; if no shape is left, the result is -1
                // and nothing is marked.
                listShapes(std::min(selected, int(remaining.size()) - 1));
                showShape();
            }
        }
        if (item == OK)
            chosen = rows.chosen();
    }
    // The button has to be read while the dialog is still open.
    const int asTheyAre = vn_itemIsOn(dialog, AS_THEY_ARE);
    VN_dialogClose(dialog);
    if (item == OK) {
        if (model->shapeWeight != asTheyAre) {
            vn_modelSaveHistoryBlending(model);
            model->shapeWeight = int16_t(asTheyAre);
            vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        }
        removeAllBut(model, remaining);
        vn_checkScene();
    }
    return chosen;
}
