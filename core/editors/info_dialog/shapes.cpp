// The shapes of a model: one can be looked at, some removed, and their blending chosen.

#include <deque>
#include <string>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/shape.h"
#include "core/editors/fcurve_editor.h"
#include "core/editors/info_dialog.h"
#include "core/editors/playbox.h"
#include "core/graphic/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/errors.h"
#include "core/ui/status.h"
#include "core/ui/textlist.h"
#include "core/view/settings/dialog.h"
#include "core/view/view.h"

enum : int { OK = 1, CANCEL, LIST, REMOVE = 5, NORMALISED = 7, AS_THEY_ARE };
static constexpr int weights[] = {NORMALISED, AS_THEY_ARE};

namespace
{
// What is left of them while the dialog is open
struct Shapes {
    // Stays in ascending order, as rows are only ever erased; removeAllBut depends on that.
    std::vector<int> numbers; // of the model, from 1
    // A deque, because entries point into these strings: growing it at the end moves no string,
    // while a growing vector would leave the pointers dangling.
    std::deque<std::string> texts;
    std::vector<__VN_Textnode> entries;

    explicit Shapes(int count)
    {
        for (int i = 0; i < count; ++i)
            numbers.push_back(i + 1);
        list(-1);
    }
    // Rebuilds all rows. Labels count rows from 0 and are not model numbers: with numbers {1, 3}
    // left, the rows read shape0 and shape1. -1 selects no row.
    void list(int selected)
    {
        texts.clear();
        entries.clear();
        for (size_t i = 0; i < numbers.size(); ++i) {
            texts.push_back("shape" + std::to_string(i));
            entries.push_back({});
            entries.back().text = texts.back().data();
            entries.back().selected = int(i) == selected;
        }
    }
    int selected() const
    {
        for (size_t i = 0; i < entries.size(); ++i)
            if (entries[i].selected)
                return int(i);
        return -1;
    }
};
} // namespace

// Translates the row into the model's number, so row 1 of {1, 3} shows definition 3; without a
// selection definition 0 is shown. The numbers hold because the model loses no shape before OK.
static void showShape(__VN_Model *model, const Shapes &shapes)
{
    const int selected = shapes.selected();
    if (VN_modelSetCurrentDefinition(model, selected < 0 ? 0 : shapes.numbers[size_t(selected)]))
        VN_refreshAllUnderDialog(1);
}

static void removeAllBut(__VN_Model *model, const std::vector<int> &kept)
{
    // Definition 0 is not a listed shape, hence the one less. Rows can only disappear, so equal
    // counts mean that nothing was removed.
    const int count = model->nbdef - 1;
    if (int(kept.size()) == count)
        return;
    // From the last one: the numbers before it stay.
    for (int shape = count, left = int(kept.size()) - 1; shape > 0; --shape)
        if (left >= 0 && kept[size_t(left)] == shape) {
            // With four shapes and {1, 3} kept, 4 goes, 3 stays, 2 goes and 1 stays.
            --left;
        } else {
            VN_removeShapeWeightFcurve(model, shape);
            VN_shapeRemoveKey(model, shape);
        }
    if (model->nbdef < 2)
        VN_edDisposeShape(model);
    if (__VN_Elem *elem = VN_edGetElemFromShape(model, nullptr))
        VN_updateWeightFcvNames(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS);
    VN_fcvScrollBuild();
    VN_sceneRefresh();
}

// Returns the row selected at OK, counted after removals and not a model number, or -1 for cancel,
// no selection, no shapes or no dialog.
int VN_dialogShapeInfo(__VN_GrafNode *node)
{
    __VN_Model *model = node ? vn_grafnodeModel(node) : nullptr;
    if (!model)
        return -1;
    if (model->nbdef < 2) {
        VN_displayStatusMessage("No shapes found for this model");
        return -1;
    }
    __VN_Dialog *dialog = VN_dialogOpen(6802);
    if (!dialog)
        return -1;

    Shapes shapes(model->nbdef - 1);
    // Rebuilding can reallocate the entries, so the dialog must be given the new array each time.
    const auto list = [&](int selected) {
        shapes.list(selected);
        VN_setTexview(dialog, LIST, int(shapes.entries.size()), shapes.entries.data());
    };
    list(-1);
    vn_chooseRadio(dialog, weights, weights[model->shapeWeight != 0]);
    for (const int item : weights)
        VN_setStateGhost(dialog, item, !model->orgdef);
    dialog->ownWindow = 1;
    VN_dialDraw(dialog, 1);

    int item = 0;
    while (item != OK && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        const int selected = shapes.selected();
        if (item == NORMALISED || item == AS_THEY_ARE) {
            vn_chooseRadio(dialog, weights, item);
        } else if (item == LIST) {
            showShape(model, shapes);
        } else if (item == REMOVE && selected < 0) {
            VN_displayStatusError("You must first select a shape.");
        } else if (item == REMOVE) {
            // Uses the old label, so it has to come before the rows are rebuilt.
            VN_displayStatus(("Shape '" + shapes.texts[size_t(selected)] + "' has been removed.").c_str());
            shapes.numbers.erase(shapes.numbers.begin() + selected);
            // The next shape moves up into the selected row. After the last of three rows goes,
            // min(2, 1) selects row 1; after the only one goes, the result is -1.
            list(std::min(selected, int(shapes.numbers.size()) - 1));
            showShape(model, shapes);
        }
    }
    const int chosen = item == OK ? shapes.selected() : -1;
    // Read while the dialog is still open.
    const int asTheyAre = vn_itemIsOn(dialog, AS_THEY_ARE);
    // The rows belong to this function, so the dialog lets go of them before it closes.
    VN_setTexview(dialog, LIST, 0, nullptr);
    VN_dialogClose(dialog);
    if (item == OK) {
        if (model->shapeWeight != asTheyAre) {
            model->shapeWeight = int16_t(asTheyAre);
            vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        }
        removeAllBut(model, shapes.numbers);
        vn_checkScene();
    }
    // Needed after cancel too, as looking at shapes may have changed the current definition.
    VN_refreshAll(1);
    return chosen;
}
