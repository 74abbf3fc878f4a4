// The pages of metaballs and their systems

#include <algorithm>
#include <math.h>
#include <stdio.h>

#include <array>
#include <optional>
#include <string>

#include "core/database/playctrl.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball_engine.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "dialogs/metaball.h"
#include "dialogs/metaball_system.h"
#include "editor/info_dialog.h"
#include "editor/info_dialog/page.h"
#include "editor/ui/dialog/run_dialog.h"

// Runs the pages for metaball systems and for single balls. The page of a system reads its fields
// once, on acceptance. The page of a ball works on the ball itself: BallItems turns typed text
// into weight, ratio, scaling and exponents, and vn_dialogMetaballInfo() moves whole shapes in and
// out of the ball so that the views show either the typed or the former one. Both pages save the
// history before the final values are written, and then mark the model as changed.
static std::string textOf(const char *format, double value)
{
    char text[64];
    snprintf(text, sizeof text, format, value);
    return text;
}

// ---- Systems

void VN_dialogMetaballSettings(VN_MetaSystem *system)
{
    using enum dialogs::metaball_system::Item;
    static constexpr vn_InfoItems items = {
        .dialog = DIALOG, .name = NAME, .prefix = PREFIX, .ok = OK, .cancel = CANCEL};
    __VN_GrafNode *node =
        system && system->owner ? VN_findGlData(vn_currentGrafList(), system->owner, VN_GRAF_MODEL) : nullptr;
    if (!node)
        return;
    vn_InfoPage page(items, node, /*triangles=*/-1);
    __VN_Dialog *dialog = page.dialog;
    if (!dialog)
        return;

    int balls = 0;
    // The search starts from null and goes on from the last son. The comparison adds 1 for each
    // ball and 0 for other sons.
    for (__VN_Model *each = nullptr; (each = VN_modelNextSon(system->owner, each));)
        balls += each->type == VN_MODELTYPE_METABALL;
    float volume = 0, surface = 0;
    if (system->nbPolygons)
        VN_metaSystemVolumeSurface(system, &volume, &surface);
    const std::string cells = textOf("%6.4f", double(system->step)),
                      fineCells = textOf("%6.4f", double(system->fineStep));
    VN_setTexed(dialog, CELLS, cells.c_str());
    VN_setTexed(dialog, FINE_CELLS, fineCells.c_str());
    VN_setStateItem(dialog, SHOWN, system->shown);
    VN_setItemTitle(dialog, BALLS, std::to_string(balls).c_str());
    VN_setItemTitle(dialog, VERTICES, (std::to_string(system->nbVertices) + " (*)").c_str());
    VN_setItemTitle(dialog, TRIANGLES, (std::to_string(system->nbPolygons) + " (*)").c_str());
    VN_setItemTitle(dialog, VOLUME,
                    system->nbPolygons ? textOf("%11.8g (*)", double(volume)).c_str() : "0.0");
    VN_setItemTitle(dialog, SURFACE,
                    system->nbPolygons ? textOf("%11.8g (*)", double(surface)).c_str() : "0.0");
    while (const int item = page.next())
        if (item == SHOWN)
            vn_flipItem(dialog, SHOWN);
    if (!page.accepted)
        return;

    // Cells of size 0 would make an endless loop.
    const auto size = [dialog](int item, float before) {
        // The field shows four decimals, so an untouched one may not give back the exact size. A
        // step of 0.33333 is shown as 0.3333, differs by far less than 0.001, and so stays
        // 0.33333.
        const float typed = VN_getTexedFloat(dialog, item);
        return typed > 0 && fabsf(typed - before) > 0.001f ? typed : before;
    };
    const float step = size(CELLS, system->step), fineStep = size(FINE_CELLS, system->fineStep);
    const auto shown = int16_t(vn_itemIsOn(dialog, SHOWN));
    // Untouched sizes come back unchanged from the function above, so an exact comparison works,
    // and no history step is made for nothing.
    if (step == system->step && fineStep == system->fineStep && shown == system->shown)
        return;
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
    system->step = step;
    system->fineStep = fineStep;
    system->shown = shown;
    VN_metaballTouch(nullptr, system);
    vn_modelMarkChanged(system->owner, VN_CHANGED_GEOMETRY);
}

// ---- Balls

namespace
{
using enum dialogs::metaball::Item;
constexpr int FIELD_STEP = 4; // items from one field to the next, with arrows and a slider between them

// The values of a ball that the dialog can change, as a copy to put back later. The scaling
// belongs to the model, but is included because typing a size changes it.
struct Shape {
    double weight, ratio;
    std::array<double, 3> exponents;
    VN_Vector scaling;
};

// Returns the number with as many decimals as fit into the field.
std::string fieldText(double value)
{
    // Cuts the text to nine characters, but not before the decimal point: 123.456 becomes
    // 123.45600, while 1234567890.5 keeps all its ten digits and loses only the decimals.
    constexpr size_t ROOM = 9;
    std::string text = textOf("%1.6f", value);
    return text.substr(0, std::max(ROOM, text.find('.')));
}

// The fields of a ball. Weight, ratio and size are three ways to set the same value, so each changes the others.
class BallItems
{
  public:
    // The ball is a reference to the model's definition, so changes take effect there at once. The
    // model must be a metaball and outlive this object.
    BallItems(__VN_Dialog *dialog, __VN_Model *model)
        : dialog(dialog), model(model), ball(*static_cast<VN_Metaball *>(model->definition))
    {
        show();
    }

    // Takes what the user has changed since the last call. Returns false if there is nothing new.
    bool applyTyped()
    {
        // If several of these three were typed at once, the first in this order wins, and show()
        // overwrites the others. Exponents are independent and are taken in every case.
        if (isTyped(WEIGHT)) {
            ball.weight = valueOf(WEIGHT);
            ball.ratio = VC_ratioFromWeight(ball.weight);
        } else if (isTyped(RATIO)) {
            ball.ratio = std::clamp(valueOf(RATIO), 0.0, 0.999);
            ball.weight = VC_weightFromRatio(ball.ratio);
        } else if (isTyped(SIZE)) {
            // The limits keep the ratio below 1 and above 0. The scaling makes up for the new
            // ratio: with a ratio of 0.5 and a typed size of 4, the model is scaled by 2 and the
            // ratio becomes 0.25. The least ratio keeps the scale from becoming 0.
            const double size = std::clamp(valueOf(SIZE), 1.001, 999.0);
            const auto scale = float(std::max(ball.ratio, LEAST_RATIO) * size);
            const VN_Vector uniform = {scale, scale, scale};
            VN_modelAddScaling(model, &uniform, VN_ONLY_NODE, VN_POINTS_FOLLOW);
            ball.ratio = 1 / size;
            ball.weight = VC_weightFromRatio(ball.ratio);
        } else if (!isTyped(FIELD) && !isTyped(FIELD + FIELD_STEP) && !isTyped(FIELD + 2 * FIELD_STEP)) {
            return false;
        }
        for (int i = 0; i < 3; ++i)
            if (isTyped(FIELD + i * FIELD_STEP))
                ball.exponents[i] = valueOf(FIELD + i * FIELD_STEP);
        VN_metaballTouch(&ball, nullptr);
        show();
        return true;
    }

    Shape shape() const
    {
        return {
            ball.weight, ball.ratio, {ball.exponents[0], ball.exponents[1], ball.exponents[2]}, model->scal};
    }
    // Leaves the fields and their remembered texts alone, so the dialog can go on showing typed
    // values while the ball has another shape.
    void setShape(const Shape &shape)
    {
        ball.weight = shape.weight;
        ball.ratio = shape.ratio;
        std::copy(shape.exponents.begin(), shape.exponents.end(), ball.exponents);
        VN_modelSetScaling(model, &shape.scaling, VN_ONLY_NODE, VN_POINTS_FOLLOW);
        VN_metaballTouch(&ball, nullptr);
    }

  private:
    static constexpr double LEAST_RATIO = 0.0001;
    __VN_Dialog *dialog;
    __VN_Model *model;
    VN_Metaball &ball;
    std::array<std::string, 6> shown;

    // The exponents follow the three linked fields: FIELD + 8 is the third of them and gets index
    // 5.
    static size_t indexOf(int item)
    {
        return item == WEIGHT  ? 0
               : item == RATIO ? 1
               : item == SIZE  ? 2
                               : size_t(3 + (item - FIELD) / FIELD_STEP);
    }
    double valueOf(int item) const { return double(VN_getTexedFloat(dialog, item)); }
    // Compares texts rather than numbers, so rounding in the field doesn't count as typing.
    bool isTyped(int item) const { return fieldText(valueOf(item)) != shown[indexOf(item)]; }

    void show()
    {
        // A ratio near 0 would make the division overflow or fail, so the greatest size that can
        // be typed is shown.
        const double size = ball.ratio < LEAST_RATIO ? 999 : 1 / ball.ratio;
        const std::pair<int, double> values[] = {{WEIGHT, ball.weight},
                                                 {RATIO, ball.ratio},
                                                 {SIZE, size},
                                                 {FIELD, ball.exponents[0]},
                                                 {FIELD + FIELD_STEP, ball.exponents[1]},
                                                 {FIELD + 2 * FIELD_STEP, ball.exponents[2]}};
        for (const auto &[item, value] : values) {
            VN_setTexed(dialog, item, fieldText(value).c_str());
            // Remembers what the field gives back, not what was written, since reading goes
            // through a float and may change the last decimals.
            shown[indexOf(item)] = fieldText(valueOf(item));
        }
    }
};
} // namespace

void vn_dialogMetaballInfo(__VN_Model *model)
{
    // Kept from one opening of the dialog to the next, and restored at the end if the dialog is
    // cancelled.
    static int isLive = 0;
    static constexpr vn_InfoItems items = vn_infoItems<dialogs::metaball::Item>(/*relativesStep=*/2);
    __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
    if (!node)
        return;
    vn_InfoPage page(items, node, /*triangles=*/-1);
    __VN_Dialog *dialog = page.dialog;
    if (!dialog)
        return;

    dialog->source = model;
    dialog->sourceKind = VN_SOURCE_MODEL;
    dialog->ownWindow = 1; // the views below are drawn while the dialog is open
    BallItems ball(dialog, model);
    const Shape before = ball.shape();
    const int wasLive = isLive;
    std::optional<Shape> keyed; // shape that was keyed, which is kept if the dialog is cancelled
    // What is typed while "Live" is off. The views show the former shape until it is applied.
    std::optional<Shape> waiting;
    Shape shown = before;
    VN_setStateItem(dialog, LIVE, isLive);
    while (const int item = page.next()) {
        // A waiting shape goes back into the ball before new typing is read, so that edits add up.
        // It still counts as unapplied even if this event brings nothing new, or it would be lost.
        bool isUnapplied = waiting.has_value();
        if (waiting)
            ball.setShape(*waiting);
        waiting.reset();
        isUnapplied |= ball.applyTyped();
        if (item == LIVE)
            isLive = vn_flipItem(dialog, LIVE);
        if (item == APPLY) {
            // The key is taken from the ball, so the typed values must already be in it.
            VN_metaballSaveInternalParameters(static_cast<VN_Metaball *>(model->definition), VN_frameCurrent);
            keyed = ball.shape();
        }
        if (isLive || item == APPLY) {
            shown = ball.shape();
        } else if (isUnapplied) {
            // With Live off, a weight typed as 2 over 1 is put aside here and the ball returns to
            // 1. Apply, or switching Live on, then brings back the 2 and makes it the shown shape.
            waiting = ball.shape();
            ball.setShape(shown);
        }
    }
    if (waiting)
        ball.setShape(*waiting);
    dialog->source = nullptr;
    dialog->sourceKind = VN_SOURCE_NONE;

    // Takes over text typed since the last event, on top of the waiting shape that was just put
    // back.
    if (page.accepted)
        ball.applyTyped();
    // After a cancel, the last applied shape stays because a key was made from it. Without one,
    // the ball returns to its first shape.
    const Shape after = page.accepted ? ball.shape() : keyed.value_or(before);
    ball.setShape(before); // an undo returns to this shape
    if (page.accepted || keyed) {
        // Scaling and geometry are saved separately, and the cluster joins them into one step. It
        // is closed only if it was opened here.
        const int opened = VN_historyOpenCluster();
        VN_modelSaveHistoryTransform(node, VN_SONS_STAY, VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        if (opened)
            VN_historyCloseCluster();
        ball.setShape(after);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    }
    if (!page.accepted)
        isLive = wasLive;
}
