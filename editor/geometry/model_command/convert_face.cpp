// Converts a face to a new model beside it: a mesh, or a face with other curves.

#include "editor/geometry/model_command/convert_face.h"

#include <stdio.h>

#include <algorithm>
#include <memory>
#include <string>

#include "core/construction/surface_of_curves.h"
#include "core/dialog/dialog.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/convert_face.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"

namespace
{
// Turns the shape that a face model shows into a new model and adds it to the current scene.
// vn_convertFace takes a copy of the shown face, ask lets the user set the steps of its curves
// directly in that copy, and the conversion picked in target works from it, so cancelling just
// drops the copy. A spline face numbers its exterior -1 and its holes from 0. A NURBS face numbers
// its curves from 0, exterior first, and counts the exterior in nbHoles too.
struct FaceDisposer {
    void operator()(VN_Face *face) const { VN_faceDispose(&face); }
};
using FacePtr = std::unique_ptr<VN_Face, FaceDisposer>;

using enum dialogs::convert_face::Item;
// Compared with target.chosen, so the order must match the three dialog items that start at
// FIRST_TARGET.
enum Target { TO_MESH, TO_LINEAR, TO_NURBS };
vn_Choice target = {FIRST_TARGET, 3}; // kept for the next time

// The copy of the face that is converted, and the curve whose steps are shown
struct FaceQuestion {
    VN_Face *face;
    // first keeps the initial value while curve follows the selection, so curve - first is the row
    // in the list and, above 0, the hole's number.
    int curve, first = curve;
    VN_Textlist *rows = nullptr;

    int32_t &steps() const
    {
        // Returned by reference, so read() writes straight into the face that is converted.
        return face->isSpline ? vn_faceSpline(face, curve)->step : face->nurbsCurves[curve].noStep;
    }
    // Returns the text of a curve's row in the list.
    std::string row(int number) const
    {
        // For NURBS curves the row shows the number of points, not the steps that are edited.
        const int count =
            face->isSpline ? vn_faceSpline(face, number)->step : face->nurbsCurves[number].dir.noPoints;
        char text[64];
        if (number == first)
            snprintf(text, sizeof text, "Exterior   %d", count);
        else
            snprintf(text, sizeof text, "Hole # %2d  %d", number - first, count);
        return text;
    }
    std::string name() const
    {
        return curve == first ? "Exterior :" : "Hole # " + std::to_string(curve - first) + ":";
    }

    void show(__VN_Dialog *dialog) const
    {
        VN_setItemTitle(dialog, CONTOUR, name().c_str());
        VN_setTexed(dialog, STEPS, std::to_string(steps()).c_str());
    }
    void read(__VN_Dialog *dialog) const
    {
        // Entering 0 gives 1, and 40000 gives 32767.
        steps() = std::clamp(VN_getTexedLong(dialog, STEPS), 1, int(INT16_MAX));
    }
    static void click(__VN_Dialog *dialog, int item, void *data)
    {
        auto *question = static_cast<FaceQuestion *>(data);
        target.handleClick(dialog, item);
        const int chosen = item == CONTOURS ? VN_getTexviewSel(dialog, CONTOURS) : -1;
        if (chosen < 0)
            return;
        // The field still belongs to the former curve here, so its steps must be stored before
        // curve changes and show() overwrites the field.
        question->read(dialog);
        VN_strSet(&question->rows->entries[question->curve - question->first].text,
                  question->row(question->curve).c_str());
        question->curve = question->first + chosen;
        question->show(dialog);
    }
};
} // namespace

// Returns the face with NURBS curves. Null: a curve has too few keys.
static VN_Face *withNurbsCurves(VN_Face *face)
{
    if (!face->isSpline)
        return VN_faceCopy(face);
    FacePtr made(VN_faceAllocate());
    if (!made)
        return nullptr;
    made->isSpline = 0;
    // One more than nbHoles, for the exterior.
    made->nurbsCurves =
        static_cast<__VN_NurbsCrv *>(VN_calloc(size_t(face->nbHoles) + 1, sizeof(__VN_NurbsCrv)));
    for (int curve = -1; made->nurbsCurves && curve < face->nbHoles; ++curve) {
        const VN_Spline *spline = vn_faceSpline(face, curve);
        const vn_NurbsCrvPtr nurbs(VN_spline2NurbsCrvKeepCurve(vn_faceSpline(face, curve)));
        if (!nurbs) {
            const bool hasOuterKeys =
                spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
            vn_printMessage(VN_SEVERITY_WARNING, "You need more than %d point(s).", hasOuterKeys ? 3 : 1);
            return nullptr;
        }
        // nbHoles is both the next free index and the final count: with two holes, curves -1, 0
        // and 1 go to 0, 1 and 2, and nbHoles ends at 3.
        VN_nurbsCrvInit(&made->nurbsCurves[made->nbHoles++], nurbs.get());
    }
    // Still zero if the curve array couldn't be allocated, as the loop is then skipped.
    return made->nbHoles ? made.release() : nullptr;
}

static bool ask(VN_Face *face)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;
    // With two holes, a spline face runs from -1 to 1 and a NURBS face from 0 to 2, three rows
    // either way.
    FaceQuestion question = {face, face->isSpline ? -1 : 0};
    std::vector<std::string> rows;
    for (int curve = question.first; curve < face->nbHoles; ++curve)
        rows.push_back(question.row(curve));
    VN_Textlist *list = question.rows = vn_textListOf(rows);
    for (int i = 0; i < list->count; ++i)
        list->entries[i].selected = i == 0;
    VN_setTexview(dialog, CONTOURS, list->count, list->entries);
    target.show(dialog);
    question.show(dialog);
    const bool isAccepted = vn_askDialog(dialog, OK, CANCEL, FaceQuestion::click, &question);
    // Clicks store steps only when another row is chosen, so the curve shown last is read here.
    question.read(dialog);
    // Takes the entries out of the view before their list is disposed of.
    VN_setTexview(dialog, CONTOURS, /*count=*/0, /*entries=*/nullptr);
    VN_textListDispose(&list);
    return isAccepted;
}

__VN_GrafNode *vn_convertFace(__VN_Model *model)
{
    const FacePtr face(static_cast<VN_Face *>(vn_modelShownCopy(model)));
    // A NURBS face without curves has no exterior to ask about.
    if (!face || (!face->isSpline && face->nbHoles < 1) || !ask(face.get()))
        return nullptr;

    // The cast gives the branches a common type, as mesh and face pointers don't convert to each
    // other.
    void *made =
        target.chosen == TO_MESH     ? static_cast<void *>(VN_faceConvertToMesh(face.get(), /*cleanup=*/1))
        : target.chosen == TO_LINEAR ? VN_faceConvertToLinear(face.get(), /*steps=*/-1, /*cleanup=*/0)
                                     : withNurbsCurves(face.get());
    __VN_Model *converted =
        made ? VN_modelGetNode(made, target.chosen == TO_MESH ? VN_MODELTYPE_MESH : VN_MODELTYPE_FACE, "face")
             : nullptr;
    if (!converted)
        return nullptr;
    VN_modelCopyTransformation(model, converted);
    __VN_GrafNode *node =
        VN_graflistAddData(vn_currentGrafList(), converted, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    vn_copyLooks(vn_looksOf(model), converted, VN_LOOKS_MOVING);
    return node;
}
