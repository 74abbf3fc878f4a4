// The pages of splines and faces

#include <deque>
#include <stdio.h>

#include <string>
#include <vector>

#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/textlist.h"
#include "dialogs/face_contours.h"
#include "dialogs/face_information.h"
#include "dialogs/spline_information.h"
#include "editor/info_dialog.h"
#include "editor/info_dialog/page.h"
#include "editor/ui/dialog/run_dialog.h"

// ---- Splines

void vn_dialogSplineInfo(__VN_GrafNode *node)
{
    using enum dialogs::spline_information::Item;
    static constexpr vn_InfoItems items = vn_infoItems<dialogs::spline_information::Item>();
    __VN_Model *model = vn_modelOf(node);
    const auto *spline = static_cast<const VN_Spline *>(model->definition);
    vn_InfoPage page(items, node, /*triangles=*/-1);
    __VN_Dialog *dialog = page.dialog;
    if (!dialog)
        return;

    VN_setItemTitle(dialog, TYPE, VN_splName[spline->type]);
    VN_setItemTitle(dialog, KEYS, std::to_string(spline->nbKey).c_str());
    VN_setItemTitle(dialog, CLOSED, spline->closed ? "yes" : "no");
    vn_showTension(dialog, TENSION, spline->tension);
    VN_setTexed(dialog, STEPS, std::to_string(spline->step).c_str());
    VN_setStateItem(dialog, PHANTOM, spline->phantom != 0);
    // A result of 0 from next() ends the loop; page.accepted then tells whether the values are to
    // be used.
    while (const int item = page.next())
        if (item == PHANTOM)
            vn_flipItem(dialog, PHANTOM);
    if (!page.accepted)
        return;

    // Fetched again because the geometry may have been replaced while the page was open, which
    // would leave the earlier pointer stale.
    spline = static_cast<const VN_Spline *>(model->definition);
    const float tension = vn_typedTension(dialog, TENSION, spline->tension);
    const int steps = vn_typedCount(dialog, STEPS), phantom = vn_itemIsOn(dialog, PHANTOM);
    // Without a change, nothing goes into the history and the geometry is not touched.
    if (tension == spline->tension && steps == spline->step && phantom == (spline->phantom != 0))
        return;

    // Must come before the loop below, so that the history gets the values from before the change.
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
    int iterator = 0;
    // The settings go to each definition of the model, so that its shapes keep the same tension,
    // steps and phantom flag as the base. The iterator has to start at 0.
    while (auto *shape = static_cast<VN_Spline *>(VN_modelNextDefGet(model, &iterator))) {
        shape->tension = tension;
        shape->step = steps;
        shape->phantom = int16_t(phantom);
        // Comes after the new tension is stored, so that the matrix is computed from it.
        VN_splineUpdateMatrix(shape);
        VN_splineTouch(shape);
    }
    VN_modelTouchGeometry(model);
    vn_checkScene();
}

// ---- The contours of a face

namespace
{
// The rows of the list of contours. The entries point to the characters of the texts, so this
// object must outlive the view's use of them.
struct ContourList {
    // A deque, because push_back leaves its existing elements in place. A vector could move the
    // strings when it grows, and the characters of a short string move with it, leaving the
    // entries' pointers dangling.
    std::deque<std::string> texts;
    std::vector<__VN_Textnode> entries;

    explicit ContourList(const VN_Face &face)
    {
        // In a spline face nbHoles leaves out the exterior; in the other kind it includes it. With
        // nbHoles at 2, a spline face gets the rows EXTERIOR, HOLE # 1 and HOLE # 2, the other
        // kind only the first two.
        const int count = face.isSpline ? face.nbHoles + 1 : face.nbHoles;
        for (int i = 0; i < count; ++i) {
            char text[32];
            snprintf(text, sizeof text, "HOLE #%2d", i);
            texts.push_back(i == 0 ? "EXTERIOR" : text);
            entries.push_back({});
            entries.back().text = texts.back().data();
            // Row 0 starts selected, which matches the initial shown = 0 in both face dialogs.
            entries.back().selected = i == 0;
        }
    }
};
// The item numbers of one dialog, so that showContour can serve both face dialogs.
struct ContourItems {
    int title, type, points;
};
} // namespace

// contour: 0 is the exterior in both kinds of faces
static VN_Spline *splineOf(VN_Face *face, int contour)
{
    // vn_faceSpline counts the holes from 0 and takes -1 for the exterior, hence the shift by one.
    // A null result tells callers to use nurbsCurves[contour] instead, where the exterior is index
    // 0 and no shift is needed.
    return face->isSpline ? vn_faceSpline(face, contour - 1) : nullptr;
}

static void showContour(__VN_Dialog *dialog, const ContourItems &items, VN_Face *face, int contour,
                        const ContourList &list)
{
    const VN_Spline *spline = splineOf(face, contour);
    const std::string type = spline ? VN_splName[spline->type] : vn_orderName(face->nurbsCurves[contour].dir);
    const int points = spline ? spline->nbKey : face->nurbsCurves[contour].dir.noPoints;
    VN_setItemTitle(dialog, items.title, ("** " + list.texts[size_t(contour)] + "  **").c_str());
    VN_setItemTitle(dialog, items.type, type.c_str());
    VN_setItemTitle(dialog, items.points, std::to_string(points).c_str());
}

void vn_dialogFaceInfo(__VN_GrafNode *node)
{
    using enum dialogs::face_information::Item;
    static constexpr ContourItems shownContour = {CONTOUR_TITLE, CONTOUR_TYPE, CONTOUR_POINTS};
    static constexpr vn_InfoItems items = vn_infoItems<dialogs::face_information::Item>();
    __VN_Model *model = vn_modelOf(node);
    auto *face = static_cast<VN_Face *>(model->definition);
    vn_InfoPage page(items, node, VN_faceNbTriangles(face));
    __VN_Dialog *dialog = page.dialog;
    if (!dialog)
        return;

    // What the user can change for one contour. The comparison lets the whole vector be checked
    // against its initial copy.
    struct Settings {
        int steps;
        float tension;
        bool operator==(const Settings &) const = default;
    };
    ContourList list(*face);
    std::vector<Settings> settings;
    for (int i = 0; i < int(list.entries.size()); ++i) {
        const VN_Spline *spline = splineOf(face, i);
        // Contours without a spline have no tension; a constant 0 here and in read() keeps them
        // from counting as changed.
        settings.push_back(spline ? Settings{spline->step, spline->tension}
                                  : Settings{face->nurbsCurves[i].noStep, 0});
    }
    const std::vector<Settings> before = settings;

    int shown = 0;
    // Stores the typed values under the contour that is shown. It must run before shown changes,
    // or the values would end up with the wrong contour. The previous tension is passed in before
    // the assignment overwrites it.
    const auto read = [&] {
        Settings &typed = settings[size_t(shown)];
        typed = {vn_typedCount(dialog, STEPS),
                 face->isSpline ? vn_typedTension(dialog, TENSION, typed.tension) : 0};
    };
    const auto show = [&](int contour) {
        shown = contour;
        showContour(dialog, shownContour, face, contour, list);
        vn_showTension(dialog, TENSION, settings[size_t(contour)].tension);
        VN_setTexed(dialog, STEPS, std::to_string(settings[size_t(contour)].steps).c_str());
    };
    VN_setTexview(dialog, LIST, int(list.entries.size()), list.entries.data());
    VN_setStateGhost(dialog, TENSION, !face->isSpline);
    show(0);
    while (const int item = page.next()) {
        face = static_cast<VN_Face *>(model->definition); // the geometry may have been replaced
        const int chosen = VN_getTexviewSel(dialog, LIST);
        // A click on the contour already shown is ignored, so the fields keep what the user has
        // typed.
        if (item == LIST && chosen >= 0 && chosen != shown) {
            read();
            show(chosen);
        }
    }
    face = static_cast<VN_Face *>(model->definition);
    // The loop stores a contour's values when the user moves to another one, so those of the last
    // one shown are still only in the fields.
    read();
    // Takes the entries away from the view, because they are destroyed with the local list when
    // this function returns.
    VN_setTexview(dialog, LIST, 0, nullptr);
    if (!page.accepted || settings == before)
        return;

    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
    int iterator = 0;
    // Contour i is the same contour in each definition, so one set of settings serves the base and
    // the shapes alike.
    while (auto *shape = static_cast<VN_Face *>(VN_modelNextDefGet(model, &iterator)))
        for (size_t i = 0; i < settings.size(); ++i) {
            VN_Spline *spline = splineOf(shape, int(i));
            if (!spline) {
                shape->nurbsCurves[i].noStep = settings[i].steps;
                continue;
            }
            spline->step = settings[i].steps;
            spline->tension = settings[i].tension;
            VN_splineUpdateMatrix(spline);
            VN_splineTouch(spline);
        }
    VN_modelTouchGeometry(model);
    vn_checkScene();
}

// The dialog in which the user chooses the contour whose points are edited
void vn_dialogFaceContours(__VN_GrafNode *node)
{
    using enum dialogs::face_contours::Item;
    static constexpr ContourItems shownContour = {CONTOUR_TITLE, CONTOUR_TYPE, CONTOUR_POINTS};
    __VN_Model *model = vn_modelOf(node);
    auto *face = static_cast<VN_Face *>(model->definition);
    ContourList list(*face);
    int shown = 0;
    const auto fill = [&](__VN_Dialog *dialog) {
        VN_setTexview(dialog, LIST, int(list.entries.size()), list.entries.data());
        showContour(dialog, shownContour, face, shown, list);
    };
    const auto clicked = [&](__VN_Dialog *dialog, int item) {
        const int chosen = VN_getTexviewSel(dialog, LIST);
        if (item == LIST && chosen >= 0 && chosen != shown) {
            showContour(dialog, shownContour, face, shown = chosen, list);
        } else if (item == EDIT) {
            // Bezier contours get their own dialog, which takes a point index in the whole face;
            // the others go to the general dialog for points, which takes a contour.
            const VN_Spline *spline = splineOf(face, shown);
            int point = 0;
            if (spline && spline->type == VN_SPLINETYPE_BEZIER) {
                // Converts point 0 of the contour to its index in the whole face, counting handles
                // too. As in splineOf, contour -1 is the exterior.
                VN_faceLocalToGlobalIndex(face, shown - 1, /*point=*/0, &point, VN_WITH_HANDLES);
                VN_dialogBezierInfo(node, point);
            } else {
                // The contour is numbered as its kind of face does it: the second row is 0 in a
                // spline face and 1 in a face of NURBS curves.
                VN_dialogPointsInfo(vn_currentGrafList(), model, spline ? shown - 1 : shown);
            }
            face = static_cast<VN_Face *>(model->definition); // Cancel replaces the geometry by a copy
            VN_dialDraw(dialog, VN_DIALOG_REDRAW);
        }
    };
    // The last callback has nothing to do, since the dialogs opened by EDIT make the changes
    // themselves.
    vn_runDialog(DIALOG, fill, clicked, [](__VN_Dialog *) {});
    if (__VN_Dialog *dialog = VN_dialogGet(DIALOG))
        VN_setTexview(dialog, LIST, 0, nullptr);
}
