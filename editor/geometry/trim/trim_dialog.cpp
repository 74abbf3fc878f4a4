/*
 * Trims a NURBS surface with a closed curve, or projects the curve onto it, under control of a
 * dialog. The command takes the selected surface and a picked curve; the dialog turns its settings
 * into trimming data and builds a trim on a copy of the surface. A change of the projection, the
 * surface or the curve builds the trim anew, while a preview computes its images and lists them,
 * so that the user can leave some out. OK performs the trim and either copies the curves to the
 * surface or stores the result in a second model that follows it.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <utility>

#include "core/anim/updlist.h"
#include "core/construction/live_surface.h"
#include "core/construction/live_trim.h"
#include "core/construction/model_digest.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/genlist.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "dialogs/nurbs_curve_information.h"
#include "dialogs/trim_nurbs_surface.h"
#include "editor/geometry/trim/drawn_curves.h"
#include "editor/geometry/trim/trim_command.h"
#include "editor/matter/pick_command.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"

namespace
{
using enum dialogs::trim_nurbs_surface::Item;
enum { CUSTOM_DIRECTION = 3, CUSTOM_CENTRE = 1 }; // indexes in their groups

// Settings of the projection in the dialog
struct Settings {
    // This decides which group counts: `centre` if true, `direction` if false. The other group
    // keeps its index but shows no chosen button.
    bool isPerspective = false;
    vn_Choice direction = {DIRECTION, /*count=*/4, /*chosen=*/2}, centre = {CENTRE, 2}, frame = {FRAME, 2},
              region = {REGION, 3};
    // This starts as the Z axis, and readFields() accepts no zero vector, so it can be used as a
    // direction at any time.
    VN_Dvector customDirection = {0, 0, 1};
    VN_DblPnt customCentre = {0, 0, 0};

    void show(__VN_Dialog *dialog) const;
    void handleClick(__VN_Dialog *dialog, int item);
    void readFields(__VN_Dialog *dialog);
    void fill(__VN_TrimmingData *data) const;
};

// Lines in the views that show where the curve is projected to. They are drawn by the curve, in its own space.
class Arrows
{
  public:
    ~Arrows() { hide(); }
    void show(__VN_Model *curve, const Trim &trim);
    void hide();

  private:
    static constexpr int MAX_ARROWS = 5;
    std::array<VN_DblPnt, MAX_ARROWS> starts, ends;
    // These pointers lead into the object's own arrays, and the curve points to `segments`, so the
    // object must stay in place while its lines are shown.
    VN_NurbsSegments segments = {0, starts.data(), ends.data()};
    __VN_Model *shownBy = nullptr;
};

// Trims a copy of the surface, so nothing has changed until the user accepts. The surface itself shows the preview.
class TrimDialog
{
  public:
    TrimDialog(__VN_GrafNode *selected, __VN_Model *shown, surfaceOpType kind);
    void run();
    bool updateIfChanged(); // called after each drawing of the dialog, and when the scene has changed

  private:
    VN_NurbsSrf *surface() const { return static_cast<VN_NurbsSrf *>(source->definition); }
    uint64_t digest() const;
    void make();
    void drop();
    void hidePreview();
    void handleItem(int item);
    bool preview();
    void excludeUnselected();
    void apply();
    void keep(__VN_TrimmingData *data, bool isMet); // isMet: the curve meets the surface
    void showInPlaceOfSource(bool isMet);

    __VN_GrafNode *const node;
    // The source isn't const because the constructor replaces it if the user selected a follower.
    __VN_Model *source, *const curve;
    const surfaceOpType operation;
    Settings settings;
    __VN_Dialog *dialog = nullptr;

    // The result is a model of its own, which follows the source and the curve; false: the source itself is changed
    bool isLive = false;
    __VN_Model *follower = nullptr; // trimmed model that follows the source; null: there is none yet
    __VN_Model *previewModel = nullptr; // the model that shows the preview
    // The dialog owns this copy until keep() hands it to a model. The trim refers to it, so the
    // trim has to be destroyed first.
    VN_NurbsSrf *result = nullptr;
    Trim *trim = nullptr;
    // The digest of the surface and curve from which make() last built the trim; another value
    // means that the trim is out of date.
    uint64_t madeFromDigest = 0;
    Arrows arrows;
    vn_CurveNames images;
};

Settings remembered[2]; // by operation
TrimDialog *running;    // callbacks of the toolkit only get the dialog

int updateRunning(__VN_Dialog *)
{
    return running->updateIfChanged();
}
} // namespace

// ---- Choices

void Settings::show(__VN_Dialog *dialog) const
{
    VN_setStateItem(dialog, PARALLEL, !isPerspective);
    VN_setStateItem(dialog, PERSPECTIVE, isPerspective);
    for (int i = 0; i < direction.count; ++i)
        VN_setStateItem(dialog, direction.first + i, !isPerspective && i == direction.chosen);
    for (int i = 0; i < centre.count; ++i)
        VN_setStateItem(dialog, centre.first + i, isPerspective && i == centre.chosen);
    frame.show(dialog);
    region.show(dialog);

    // Three fields and their three labels
    for (int i = 0; i < 6; ++i) {
        VN_setStateGhost(dialog, DIRECTION_X + i, isPerspective || direction.chosen != CUSTOM_DIRECTION);
        VN_setStateGhost(dialog, CENTRE_X + i, !isPerspective || centre.chosen != CUSTOM_CENTRE);
    }
    // The loop relies on consecutive item numbers from FRAME to FRAME_LABEL. The frame is greyed
    // for a centre at the origin, as fill() then uses the surface's space anyway.
    for (int item = FRAME; item <= FRAME_LABEL; ++item)
        VN_setStateGhost(dialog, item, isPerspective && centre.chosen != CUSTOM_CENTRE);
}

static void writeFields(__VN_Dialog *dialog, int first, const VN_Dvector &value)
{
    for (int i = 0; i < 3; ++i) {
        char text[64];
        snprintf(text, sizeof text, "%f", i == 0 ? value.x : i == 1 ? value.y : value.z);
        VN_setTexed(dialog, first + i, text);
    }
}

static VN_Dvector fields(__VN_Dialog *dialog, int first)
{
    return {VN_getTexedFloat(dialog, first), VN_getTexedFloat(dialog, first + 1),
            VN_getTexedFloat(dialog, first + 2)};
}

void Settings::readFields(__VN_Dialog *dialog)
{
    customCentre = fields(dialog, CENTRE_X);
    const VN_Dvector typed = fields(dialog, DIRECTION_X);
    constexpr double SMALL = 1e-6;
    // One large enough component will do: (0, 0, 0.001) is accepted, but (0, 0, 0.0000001) is
    // refused and the last good direction is written back into the fields.
    if (std::max({std::fabs(typed.x), std::fabs(typed.y), std::fabs(typed.z)}) >= SMALL) {
        customDirection = typed;
        return;
    }
    writeFields(dialog, DIRECTION_X, customDirection);
    displayStatusWarning("Illegal projection direction (0, 0, 0) ignored.");
}

void Settings::handleClick(__VN_Dialog *dialog, int item)
{
    // A click on a direction also selects the parallel projection, and one on a centre the
    // perspective one, so the user needn't switch the method first.
    if (direction.handleClick(dialog, item) || item == PARALLEL)
        isPerspective = false;
    if (centre.handleClick(dialog, item) || item == PERSPECTIVE)
        isPerspective = true;
    frame.handleClick(dialog, item);
    region.handleClick(dialog, item);
    show(dialog);
}

void Settings::fill(__VN_TrimmingData *data) const
{
    // The order is that of the direction buttons; index 3 is CUSTOM_DIRECTION.
    const VN_Dvector directions[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, customDirection};
    const bool isAtOrigin = isPerspective && centre.chosen != CUSTOM_CENTRE;
    data->projMethod = isPerspective ? trimProjPerspective : trimProjParallel;
    data->paraAxis = directions[direction.chosen];
    data->perspAxis = isAtOrigin ? VN_DblPnt{0, 0, 0} : customCentre;
    const trimCoordType local = isPerspective ? trimCoordSurface : trimCoordCurve;
    // With frame 0, a parallel direction is in the curve's space and a custom centre in the
    // surface's; frame 1 makes both global. The origin ignores the frame and stays in the
    // surface's space.
    data->coordType = isAtOrigin || frame.chosen == 0 ? local : trimCoordGlobal;
    // The index is cast directly, so the region buttons must keep the order of the trimOpType
    // values.
    data->trimRegion = trimOpType(region.chosen);
}

// ---- Arrows

void Arrows::show(__VN_Model *curve, const Trim &trim)
{
    // A curve shown before may still point to `segments`, which is about to be refilled.
    hide();
    auto *shape = static_cast<__VN_NurbsCrv *>(curve->definition);
    double matrix[4][4], inverse[4][4];
    std::copy_n(&trim.crvMatrix[0][0], 16, &matrix[0][0]);
    if (!VN_matrixInverseDouble(matrix, inverse))
        return;
    // Takes a vector back through the curve's matrix, since the curve draws the lines in its own
    // space. With w = 1 a point is also translated; with w = 0 a direction is only turned and
    // scaled.
    const auto toCurve = [&](const VN_Dvector &v, double w) {
        const auto column = [&](int i) {
            return v.x * inverse[0][i] + v.y * inverse[1][i] + v.z * inverse[2][i] + w * inverse[3][i];
        };
        return VN_Dvector{column(0), column(1), column(2)};
    };

    VN_Dvector middle = {};
    // On a closed curve the end repeats the start, so the range is divided by 5: from 0 to 1 the
    // samples lie at 0, 0.2, 0.4, 0.6 and 0.8. An open curve is divided by 4, which puts the last
    // sample on its end.
    const double step =
        (shape->dir.end - shape->dir.start) / (shape->dir.closed ? MAX_ARROWS : MAX_ARROWS - 1);
    for (int i = 0; i < MAX_ARROWS; ++i) {
        starts[size_t(i)] = VN_nurbsCrvValue(shape, shape->dir.start + i * step);
        middle += starts[size_t(i)] * (1.0 / MAX_ARROWS);
    }
    // A perspective projection gets a line from each sample to the centre. A parallel one gets a
    // single line through the mean of the samples, reaching 1000 times the direction both ways.
    if (trim.projType == trimProjPerspective) {
        ends.fill(toCurve(trim.center, 1));
        segments.count = MAX_ARROWS;
    } else {
        constexpr double LONG = 1000;
        const VN_Dvector offset = toCurve(trim.direction, 0) * LONG;
        starts[0] = middle + offset;
        ends[0] = middle - offset;
        segments.count = 1;
    }
    shape->auxRef = &segments;
    shownBy = curve;
}

void Arrows::hide()
{
    // The shape is looked up again, as the curve may have new geometry since show(). Its reference
    // is cleared only if it is still the one set here.
    __VN_NurbsCrv *shape = shownBy ? vn_modelNurbsCrv(shownBy) : nullptr;
    if (shape && shape->auxRef == &segments)
        shape->auxRef = nullptr;
    shownBy = nullptr;
}

// ---- The trim

static __VN_GrafNode *nodeOf(__VN_Model *model)
{
    return VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
}

static __VN_Model *followerOf(__VN_Model *source)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(source);
    // The source's backward relations lead to the model trimmed from it. A negative index means
    // that there is no such relation.
    const int index = elem ? vn_relCheck(&elem->backward, VN_RELGR_GEOM, VN_REL_TRIM_OR_PROJECTION) : -1;
    if (index < 0)
        return nullptr;
    const VN_ARelation &relation = *elem->backward.groups[VN_RELGR_GEOM].rels[index];
    const __VN_Elem *trimmed = vn_elementAt(dict, relation);
    __VN_Model *model = vn_modelOf(trimmed);
    // The model found may no longer hold a NURBS surface; then it can't take further curves.
    return model && model->type == VN_MODELTYPE_NURBS_SURFACE && model->definition ? model : nullptr;
}

TrimDialog::TrimDialog(__VN_GrafNode *selected, __VN_Model *shown, surfaceOpType kind)
    : node(selected), source(vn_modelOf(selected)), curve(shown), operation(kind), settings(remembered[kind])
{
    // If the user selected a trimmed follower, the dialog works on its source and keeps the
    // selected model as the follower. Otherwise an existing follower is looked up only while
    // modelling relations are on.
    if (__VN_Model *original = vn_trimSource(source))
        follower = std::exchange(source, original);
    else if (VN_glbManip.modellingRelation)
        follower = followerOf(source);
    // A follower stays live even if the setting has been switched off since it was made.
    isLive = follower || VN_glbManip.modellingRelation;
}

uint64_t TrimDialog::digest() const
{
    vn_Digest digest;
    // The type is tested first because the scene can change while the dialog is open, and
    // surface() casts without a check.
    if (source->type == VN_MODELTYPE_NURBS_SURFACE && source->definition)
        digest.addTrimmed(*surface());
    digest.add(source->latdep->gmat, sizeof source->latdep->gmat);
    vn_digestCurve(&digest, curve);
    return digest.value();
}

void TrimDialog::make()
{
    drop();
    // The digest is stored before anything can fail. Otherwise updateIfChanged() would try a
    // failing build again at each drawing.
    madeFromDigest = digest();
    if (source->type != VN_MODELTYPE_NURBS_SURFACE || !source->definition || !vn_modelNurbsCrv(curve))
        return;

    __VN_TrimmingData data = {};
    data.surfOperator = operation;
    settings.fill(&data);
    // Copying the follower rather than the source keeps the curves with which it was trimmed
    // earlier.
    result = VN_nurbsSrfCopy(follower ? static_cast<VN_NurbsSrf *>(follower->definition) : surface());
    trim = vn_trimFrom(data, result, source, curve);
    // A null trim marks the failure for the other methods; the copy in `result` remains until the
    // next drop().
    if (!trim)
        return;

    // Show the preview on the follower if it isn't deformed, since usually the source is hidden.
    const bool isUndeformed = follower && follower->nbdef == 1 && follower->definition == follower->data[0];
    previewModel = isUndeformed && nodeOf(follower)->display != VN_SHOW_HIDDEN ? follower : source;
    trim->shape = static_cast<VN_NurbsSrf *>(previewModel->definition);
    arrows.show(curve, *trim);
}

void TrimDialog::hidePreview()
{
    // The shape that showed the preview may be gone, so the trim is pointed at its own surface
    // before the preview is switched off.
    if (trim && previewModel->definition != trim->shape)
        trim->shape = trim->srf; // the model has new geometry
    vn_nurbsTrimShowPreview(trim, /*show=*/0);
    images.clear(dialog, LIST);
}

void TrimDialog::drop()
{
    // The preview and the arrows are taken off the models before the trim and its surface are
    // destroyed. This also empties the list, so the dialog must still be open.
    hidePreview();
    arrows.hide();
    VN_nurbsTrimDestroy(&trim);
    VN_nurbsSrfDispose(&result);
}

bool TrimDialog::updateIfChanged()
{
    if (digest() != madeFromDigest)
        make();
    return true;
}

bool TrimDialog::preview()
{
    hidePreview();
    if (!trim)
        VN_displayStatusError("Previewing operation failed.");
    if (!trim || !vn_nurbsTrimPreview(trim)) // it has told the user why
        return false;
    // Every image starts selected, which means that it is used; deselecting a row leaves its image
    // out.
    images.add(operation, trim->orientList->count, /*selected=*/true);
    images.show(dialog, LIST);
    vn_nurbsTrimShowPreview(trim, /*show=*/1);
    if (trim->orientList->count == 0)
        displayStatusWarning("No trimmed curves on surface.");
    // Finding no image counts as success, so that apply() can still keep a live trim whose curve
    // doesn't meet the surface yet.
    return true;
}

static std::vector<CurveOrient *> imagesOf(const Trim &trim)
{
    std::vector<CurveOrient *> images;
    const GenListElem *elem = trim.orientList ? trim.orientList->head : nullptr;
    for (int i = 0; elem && i < trim.orientList->count; ++i, elem = elem->next)
        images.push_back(static_cast<CurveOrient *>(elem->data));
    return images;
}

void TrimDialog::excludeUnselected()
{
    if (!trim)
        return;
    const std::vector<CurveOrient *> trimImages = imagesOf(*trim);
    // Rows and images have the same order. The double bound leaves the images alone when the list
    // has been emptied.
    for (size_t i = 0; i < trimImages.size() && i < images.entries.size(); ++i)
        trimImages[i]->excluded = !images.entries[i].selected;
}

// ---- The dialog

// Uses the dialog for curves, but only lets the user change the number of steps.
void vn_askCurveSteps(const __VN_Model *model, __VN_NurbsCrv *curve)
{
    using enum dialogs::nurbs_curve_information::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    const int degree = curve->dir.order - 1;
    const bool hasOrderName = degree >= 1 && degree <= 6,
               hasKnotsName = curve->uniformity >= 0 && curve->uniformity < 5;
    VN_setTexed(dialog, NAME, model->name);
    VN_setTexed(dialog, PREFIX, "");
    VN_setItemTitle(dialog, CHANGES, model->changed ? "Yes" : "No");
    VN_setItemTitle(dialog, POINTS, std::to_string(curve->dir.noPoints).c_str());
    VN_setItemTitle(dialog, CLOSED, curve->dir.closed ? "yes" : "no");
    // The names are indexed from degree 1: order 4 has degree 3 and uses entry 2. Degrees outside
    // 1 to 6 are shown as numbers.
    VN_setItemTitle(dialog, ORDER,
                    hasOrderName ? VN_NURBS_ORDER_NAME[degree - 1] : std::to_string(degree).c_str());
    VN_setItemTitle(dialog, KNOTS, hasKnotsName ? NURBS_KNOTS_NAME[curve->uniformity] : "");
    VN_setItemTitle(dialog, SELECTED_AS, "NODE");
    VN_setItemTitle(dialog, TRIANGLES, "-");
    VN_setTexed(dialog, STEPS, std::to_string(curve->noStep).c_str());
    const int greyed[] = {NAME, PREFIX, CLUSTERS, SHAPES, TRIANGLES_LABEL, TRIANGLES};
    for (const int item : greyed)
        VN_setStateGhost(dialog, item, /*ghost=*/1);
    // A typed -8 gives 8 steps and 0 gives 1, so the curve has at least one step.
    if (vn_askDialog(dialog, OK, CANCEL))
        curve->noStep = std::max(std::abs(VN_getTexedLong(dialog, STEPS)), 1);
    // The items are enabled again after OK and Cancel alike, for other uses of the same dialog.
    for (const int item : greyed)
        VN_setStateGhost(dialog, item, /*ghost=*/0);
}

void TrimDialog::handleItem(int item)
{
    const bool isField =
        (item >= DIRECTION_X && item < DIRECTION_X + 3) || (item >= CENTRE_X && item < CENTRE_X + 3);
    if (item < 1 || isField) // fields are read when the user leaves them
        return;

    // The resulting data are compared rather than the buttons. Changing the frame while the centre
    // is at the origin gives the same data, for example, and so doesn't cost the user the preview.
    __VN_TrimmingData before = {}, now = {};
    settings.fill(&before);
    // Typed values are read before the click is handled, so any button, OK included, takes over
    // what is in the fields.
    settings.readFields(dialog);
    settings.handleClick(dialog, item);
    settings.fill(&now);
    // The region doesn't affect the projection, so the present trim simply takes the new value and
    // keeps its images.
    if (trim)
        trim->trimOp = now.trimRegion;
    const bool isProjectionChanged = before.projMethod != now.projMethod ||
                                     before.coordType != now.coordType ||
                                     memcmp(&before.paraAxis, &now.paraAxis, sizeof now.paraAxis) != 0 ||
                                     memcmp(&before.perspAxis, &now.perspAxis, sizeof now.perspAxis) != 0;
    if (item == CURVE && vn_modelNurbsCrv(curve))
        vn_askCurveSteps(curve, vn_modelNurbsCrv(curve));
    // The number of steps may have changed with CURVE, though the settings are the same.
    if (isProjectionChanged || item == CURVE)
        make();
    if (item == PREVIEW)
        preview();
    if (item == LIST)
        excludeUnselected();
}

void TrimDialog::run()
{
    dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    const bool trims = operation == surfaceOpTrim;
    VN_setTitle(dialog, trims ? "Trim NURBS Surface" : "Project on NURBS Surface");
    for (int item = REGION; item <= REGION_LABEL; ++item)
        VN_scrollSetVisible(dialog, item, trims);
    writeFields(dialog, DIRECTION_X, settings.customDirection);
    writeFields(dialog, CENTRE_X, settings.customCentre);
    settings.show(dialog);
    // With multiple selection, the user can leave out any number of images.
    static_cast<VN_TextView *>(dialog->item(LIST).data)->multiSelect = 1;
    // The hook set below reads this pointer, so it must be set before the first drawing.
    running = this;
    make();
    dialog->ownWindow = 1;
    dialog->changeHook = updateRunning; // called when the dialog is drawn
    VN_dialogDraw(dialog);

    int item;
    while ((item = VN_dialogGetEvent(dialog)) != CANCEL) {
        // OK is handled like other items before the loop ends, which reads the fields a last time.
        // Cancel skips this.
        handleItem(item);
        if (item == OK)
            break;
    }
    if (item == OK) {
        // Only confirmed settings are remembered, separately for trimming and projecting.
        remembered[operation] = settings;
        apply();
    }
    // The hook goes first, so that no later drawing can build a trim again. Then drop() empties
    // the list, for which it needs the open dialog.
    dialog->changeHook = nullptr;
    drop();
    VN_dialogClose(dialog);
    dialog = nullptr;
    running = nullptr;
    if (item == OK)
        VN_updateGeometryRelation(); // other models may follow the changed surface
}

// ---- The result

void TrimDialog::apply()
{
    // make() starts a trim without images, so if the user hasn't previewed the present projection,
    // this is done now. An existing preview is kept with its exclusions.
    if (!trim || (!trim->orientList && !preview()))
        return;

    // Store which curves the user left out, for later trims with the same data.
    const std::vector<CurveOrient *> trimImages = imagesOf(*trim);
    __VN_TrimmingData *data = VN_trimmingDataAllocate();
    if (!data)
        return;
    settings.fill(data);
    data->surfOperator = operation;
    data->projCurve = static_cast<int16_t *>(VN_calloc(unsigned(trimImages.size()), sizeof(int16_t)));
    // There is one entry for each image, in list order: three images with the second one left out
    // give 0, 1, 0.
    for (size_t i = 0; data->projCurve && i < trimImages.size(); ++i)
        data->projCurve[data->nbProjCurve++] = trimImages[i]->excluded;

    hidePreview();
    // This is false if there are no images or all were left out. Then there is nothing to trim,
    // but a live result is still kept, as the curve may meet the surface later.
    const bool isMet = std::any_of(trimImages.begin(), trimImages.end(),
                                   [](const CurveOrient *image) { return !image->excluded; });
    const bool isRefused = isMet && !VN_nurbsTrimTrim(trim); // the user was told why
    if (!isRefused && (isMet || isLive))
        return keep(data, isMet);
    VN_trimmingDataDispose(&data);
}

// Keeps the result. Takes ownership of the data.
void TrimDialog::keep(__VN_TrimmingData *data, bool isMet)
{
    if (!isLive) {
        VN_trimmingDataDispose(&data);
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        // The surface already has its geometry and only takes over the curves. The copy in
        // `result` is left for drop() to dispose of.
        return vn_copyDrawnCurves(source, *result, operation);
    }

    VN_nurbsTrimDestroy(&trim); // must be destroyed before its surface
    const bool isNew = !follower;
    if (!isNew)
        VN_modelSaveHistoryGeometry(nodeOf(follower), VN_GEOTARGET_GEOMETRY);
    // The exchange leaves `result` null, so that drop() can't dispose of a surface that was handed
    // over.
    if (!vn_modelTakeSurface(&follower, source->name, VN_MODELTYPE_NURBS_SURFACE,
                             std::exchange(result, nullptr)))
        return VN_trimmingDataDispose(&data);
    if (isNew) {
        VN_modelCopyTransformation(source->latdep, follower); // the space of its geometry
        VN_graflistAddData(vn_currentGrafList(), follower, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        vn_copyLooks(vn_looksOf(source), follower, VN_LOOKS_MOVING);
    }
    // If the user selected the follower itself, it is already the model being worked on, and the
    // source stays as it is.
    if (vn_modelOf(node) == source)
        showInPlaceOfSource(isMet);
    // The relation is added once the follower has its geometry and, if new, its place in the
    // scene. It gets the data, which aren't disposed of on this path.
    vn_trimAddRelation(follower, source, curve, data);
    vn_surfaceChanged(follower);
    vn_rememberSurface(follower);
}

// Hides the source, which would fill the hole, and selects the follower, which the user may have hidden.
void TrimDialog::showInPlaceOfSource(bool isMet)
{
    __VN_GrafNode *shown = nodeOf(follower);
    // The display state is saved before it is changed, so that an undo shows the source again.
    vn_grafnodeSaveHistoryDisplay(node);
    VN_unselectGrafnode(vn_currentGrafList(), node);
    node->display = VN_SHOW_HIDDEN;
    if (shown->display == VN_SHOW_HIDDEN) {
        vn_grafnodeSaveHistoryDisplay(shown);
        shown->display = VN_SHOW_VISIBLE;
    }
    VN_selectGrafnode(vn_currentGrafList(), shown, VN_ONLY_NODE);
    const char *look = !isMet                       ? "changes once the curve meets it"
                       : operation == surfaceOpTrim ? "shows it trimmed"
                                                    : "shows it with the curve";
    vn_printMessage(VN_SEVERITY_MESSAGE, "%s is hidden: %s %s.", source->name, follower->name, look);
}

// ---- The command

// Returns the selected NURBS surface. Null: there is none, and the user was told why.
static __VN_GrafNode *selectedSurface()
{
    __VN_GrafNode *node = nullptr;
    // `node` is used only if exactly one model is selected. A null model therefore leads to the
    // message that asks for a single surface.
    const __VN_Model *model =
        VN_graflistCountSelected(vn_currentGrafList(), &node) == 1 ? vn_modelOf(node) : nullptr;
    if (model && model->type == VN_MODELTYPE_NURBS_SURFACE && model->definition)
        return node;
    displayStatusWarning(model ? "A NURBS surface must be selected."
                               : "A single NURBS surface must be selected.");
    return nullptr;
}

// Returns null if the user cancels. Another kind of event is left to the module.
static __VN_Model *pickClosedCurve()
{
    VN_displayMouse("Pick curve", "Pick curve", "Cancel");
    // An unsuitable pick only gives a warning and the loop waits for the next one; it ends when
    // vn_nextPick() returns null.
    while (const VN_Event *event = vn_nextPick()) {
        __VN_GrafNode *node = vn_pickCurve(static_cast<__VN_Grafport *>(event->data));
        __VN_Model *model = vn_modelOf(node);
        if (!model || model->type != VN_MODELTYPE_NURBS_CURVE || !model->definition)
            displayStatusWarning("Pick a NURBS curve: \"Effect, Convert\" makes one.");
        else if (!static_cast<const __VN_NurbsCrv *>(model->definition)->dir.closed)
            displayStatusWarning("The curve must be closed: \"Curve, Open/Close\" does it.");
        else {
            vn_flashNodes({node});
            return model;
        }
    }
    return nullptr;
}

void VN_nurbsTrimOrProj(surfaceOpType operation)
{
    __VN_GrafNode *node = selectedSurface();
    if (!node)
        return;
    __VN_Model *curve = pickClosedCurve();
    // The module's own mouse hints replace those for picking, even if the user cancelled.
    VN_mdlStatusMessages();
    if (!curve)
        return;
    TrimDialog(node, curve, operation).run();
    vn_checkScene();
}
