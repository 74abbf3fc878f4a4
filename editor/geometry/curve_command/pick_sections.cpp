// Makes surfaces over curves that the user picks one after the other: a patch between four curves, and a skin over
// many.

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/construction/four_sided.h"
#include "core/construction/skinning.h"
#include "core/construction/skinning/skin.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/sceneelem.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/long_work.h"
#include "core/system/manipulation.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/skinning_dialog.h"
#include "editor/model/commands.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// Warns the user, but keeps the texts for the mouse buttons, as the picking goes on.
static bool refuse(const char *why)
{
    // Callers decide what a refusal means: mayFollow() returns this false as its own answer, while
    // vn_fourSided() ignores it and sets its own flag.
    displayStatusWarning(why);
    return false;
}

// ---- Between four curves

static bool fillBetweenNurbs(__VN_Model **curves, __VN_Model **surface, char *message,
                             __VN_FourSidedData **data)
{
    // With a fault in the curves the user isn't asked for settings. The data then stays null, and
    // the creating call below still runs, so that its result and message reach fillBetween() in
    // the usual way.
    if (!vn_fourSidedFault(curves))
        vn_nurbsFourSidedDialog(data);
    return vn_createFourSidedNurbs(curves, surface, message, /*interactive=*/1, data);
}

// Adds the new surface, which follows its curves if the user has switched that on. Tells the user if it can't be made.
static void fillBetween(std::vector<__VN_Model *> &curves)
{
    __VN_Model *surface = nullptr;
    __VN_FourSidedData *data = nullptr;
    char message[256] = "";
    // The first curve decides for all four, as vn_fourSided() accepts only curves of the same
    // type.
    const bool isMade = curves[0]->type == VN_MODELTYPE_SPLINE
                            ? vn_createFourSidedPatch(curves.data(), &surface, message)
                            : fillBetweenNurbs(curves.data(), &surface, message, &data);
    // Takes over the data before the first return, so that it is freed on failure too. For splines
    // it is null.
    std::unique_ptr<__VN_FourSidedData, void (*)(void *)> ownedData(data, free);
    if (!isMade || !surface) {
        // The text "Cancel" stands for the user's own decision, which needs no warning.
        if (strcmp(message, "Cancel") != 0)
            vn_warnUser(message);
        return;
    }
    vn_addNewModel(surface); // relations are kept between models of the scene
    // The relation takes the data over by release(); without a relation, ownedData frees it at the
    // end.
    if (VN_glbManip.modellingRelation)
        VN_edModelSetFourSided(surface, curves.data(), ownedData.release());
}

// Runs its own event loop until four different curves of one type are picked. Returns 0 if the
// user cancels or mixes the types, and 1 once four are picked, even if no surface could be made of
// them.
int vn_fourSided(VN_Event *)
{
    VN_GrafList *list = vn_currentGrafList();
    // The loop below has no return of its own, so that cancelling also leads to
    // VN_SupraKeyEnable().
    VN_SupraKeyDisable();
    if (list->lastSelected)
        vn_unselectAll();
    VN_statusDisplayMouse("Pick curve", "Pick curve", "Cancel");
    VN_statusDisplayMessage("", VN_SEVERITY_MODE);

    std::vector<__VN_Model *> curves;
    // Serves twice: the pick gets it as its condition, and the picked node is tested with it
    // again, to tell a wrong model from a curve.
    const auto isFurtherCurve = [&](const __VN_GrafNode *node) {
        const __VN_Model *model = vn_modelOf(node);
        return model && (model->type == VN_MODELTYPE_SPLINE || model->type == VN_MODELTYPE_NURBS_CURVE) &&
               !std::count(curves.begin(), curves.end(), model);
    };
    bool isCancelled = false;
    while (curves.size() < 4 && !isCancelled) {
        const VN_Event *event = vn_nextPick();
        isCancelled = !event;
        if (!event)
            continue;
        const __VN_GrafNode *node =
            vn_pickForSelected(static_cast<__VN_Grafport *>(event->data), isFurtherCurve);
        __VN_Model *model = vn_modelOf(node);
        // A click on nothing or on a curve that is already picked is passed over without a
        // message, and the loop waits for the next one.
        if (!model || std::count(curves.begin(), curves.end(), model))
            continue;
        if (!isFurtherCurve(node)) {
            refuse("A curve must be selected.");
        } else if (!curves.empty() && model->type != curves[0]->type) {
            // Unlike a click on a model that is no curve, which only warns, a curve of the other
            // type ends the whole command.
            refuse("You MUST select the same type of curves");
            isCancelled = true;
        } else {
            curves.push_back(model);
            VN_graflistHiliteData(list, model);
            VN_statusDisplayMessage("Pick next curve in clock-wise order ", VN_SEVERITY_MODE);
        }
    }
    VN_SupraKeyEnable();
    if (!isCancelled) {
        const vn_LongWork work("Creating the surface");
        fillBetween(curves);
        vn_checkScene();
    }
    vn_refreshSelected();
    return !isCancelled;
}

// ---- Over many

namespace
{
// A section of a skin: the curve of a model, or the outer contour of its face
struct Section {
    // Both pointers belong to the model. If both are null, the model is no curve, and mayFollow()
    // refuses it; if both are set, the spline counts.
    VN_Spline *spline;
    __VN_NurbsCrv *nurbs;
    bool hasHoles, isClosed;

    explicit Section(const __VN_Model *model) : spline(vn_modelSpline(model)), nurbs(vn_modelNurbsCrv(model))
    {
        const auto *face =
            model->type == VN_MODELTYPE_FACE ? static_cast<const VN_Face *>(model->definition) : nullptr;
        // With isSpline set, a count of 1 already means a hole; for other faces holes begin at a
        // count of 2.
        hasHoles = face && face->nbHoles > (face->isSpline ? 0 : 1);
        // A face counts as closed whatever its spline says. Without a face, spline or NURBS curve
        // the result is false.
        isClosed = face || (spline ? spline->closed : nurbs && nurbs->dir.closed);
    }
    bool isVisible() const
    {
        // A NURBS curve needs at least as many points as its order: with order 4, three points
        // give no curve, four give the first piece.
        return spline ? VN_splineNbSegment(spline) > 0 : nurbs && nurbs->dir.noPoints >= nurbs->dir.order;
    }
};

// The nodes stand in the order of the skin and aren't owned. As the user can delete them between
// two events, forgetDeleted() must run before their models are read.
struct Skin {
    std::vector<__VN_GrafNode *> sections;

    bool mayFollow(const Section &next) const;
    void forgetDeleted();
    void select() const;
    bool build();
};
} // namespace

static std::optional<Skin> skin; // exists while its sections are picked

// Compares the candidate with the first section only. That is enough, since each later section had
// to match the first one as well.
bool Skin::mayFollow(const Section &next) const
{
    constexpr const char *unlikeEnds = "the curves must ALL be open or closed";
    // Comes before the test for visibility, which would also fail without a curve, but give the
    // user the wrong reason.
    if (!next.spline && !next.nurbs)
        return refuse("A curve must be selected.");
    if (!next.isVisible())
        return refuse("The curve must have a visible segment.");
    if (sections.empty())
        return true;
    const Section first(vn_modelOf(sections[0]));
    // The negations turn the pointers into yes or no, so that a spline beside a NURBS curve is
    // refused. After this, both sections have the same kind of pointer, which the comparisons
    // below rely on.
    if (!first.spline != !next.spline)
        return refuse("You must select the same type of curves");
    if (next.spline)
        return next.spline->nbKey != first.spline->nbKey
                   ? refuse("This curve has a different number of points")
               : next.spline->type != first.spline->type ? refuse("This curve has a different type")
               : next.isClosed != first.isClosed         ? refuse(unlikeEnds)
                                                         : true;
    // The number of points may differ here, unlike with splines: a curve of 5 points may follow
    // one of 8 if both have order 4 and both are open or both closed.
    return first.nurbs->dir.order != next.nurbs->dir.order
               ? refuse("You must select curves with the same degree.")
           : next.isClosed != first.isClosed ? refuse(unlikeEnds)
                                             : true;
}

void Skin::forgetDeleted()
{
    std::vector<const __VN_GrafNode *> present;
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        present.push_back(node);
    // Only compares addresses, as a deleted node must not be read.
    std::erase_if(sections, [&](const __VN_GrafNode *section) {
        return std::find(present.begin(), present.end(), section) == present.end();
    });
}

// Selects the sections to show them to the user.
void Skin::select() const
{
    VN_GrafList *list = vn_currentGrafList();
    VN_clearSelection();
    // Must be on before several nodes are selected one by one; build() turns it off again when the
    // mode ends.
    VN_graflistSetMultiSelection(list, /*on=*/1);
    for (__VN_GrafNode *section : sections)
        VN_selectGrafnode(list, section, VN_ONLY_NODE);
}

// Whether a skin over closed sections would show its inside; in reverse order they show the outside. Flat rings have
// neither, so the user chooses their side by the order.
static bool isInsideOut(const std::vector<__VN_Model *> &sections)
{
    // If no mesh can be made, both stay 0, the comparison below is false, and the order is kept.
    float volume = 0, surface = 0;
    // The caps close the mesh, without which it would enclose no volume whose sign could be
    // judged.
    if (const vn_MeshPtr solid{
            vn_skin2Mesh(sections.data(), int(sections.size()), {.subdivision = 5, .cap = true})})
        VN_meshComputesVolumeSurface(solid.get(), &volume, &surface);
    // The surface to the power of 1.5 grows like a volume, so the limit fits any size. A cube with
    // edges of 2 has a surface of 24 and a limit of about -0.012: turned inside out, its volume of
    // -8 lies far below. Flat rings stay near 0 and are not reversed.
    return volume < -1e-4f * std::pow(surface, 1.5f);
}

// Returns false if the mode ends.
bool Skin::build()
{
    // Too few sections don't end the mode: the user can go on picking.
    if (sections.size() < 2) {
        VN_dialogRequest("You must have at least", "two curves picked to skin.", "", "Ok");
        return true;
    }
    std::vector<__VN_Model *> models;
    for (__VN_GrafNode *section : sections)
        models.push_back(vn_modelOf(section));
    const Section first(models[0]);

    __VN_SkinningData *data = nullptr;
    __VN_Model *made = nullptr;
    const bool isAccepted = vn_dialogSkinning(&data, first.nurbs != nullptr) && data;
    // Frees the data also if the dialog left some behind without being accepted.
    std::unique_ptr<__VN_SkinningData, void (*)(void *)> ownedData(data, free);
    if (isAccepted) {
        const vn_LongWork work("Skinning");
        data->NB_SPLINE = int32_t(models.size());
        // Reverses the list of models, not the sections. The relation below gets the same list,
        // and so the same order as the skin.
        if (first.isClosed && isInsideOut(models))
            std::reverse(models.begin(), models.end());
        // Nothing is made in this case: the only button is "Exit", made stays null, and the mode
        // ends.
        if (!first.nurbs && models.size() == 2 && data->CLOSE && data->SPL_TYPE != VN_SPLINETYPE_LINEAR) {
            VN_dialogRequestLong("You cannot create a Closed Non-Linear Patch",
                                 "with less than 3 curves. Either:", "  - Turn the 'Close' option OFF or",
                                 "  - Select 'Patch/Linear'as Object Type or", "  - Pick more than 2 curves.",
                                 "Exit");
        } else if (!first.nurbs) {
            vn_createSkinFromSpline(models.data(), &made, data);
        } else {
            VN_createSkinFromNurbs(models.data(), &made, data);
        }
    }
    VN_clearSelection();
    VN_graflistSetMultiSelection(vn_currentGrafList(), /*on=*/0);
    if (made) {
        vn_addNewModel(made);
        if (VN_glbManip.modellingRelation)
            VN_edModelSetSkinning(made, models.data(), ownedData.release());
        vn_checkScene();
    }
    // Also reached after a cancelled dialog or a failed skin, so that vn_doSkin() drops the picks
    // in these cases too.
    return false;
}

// Called once for each event, with the picks kept in the static skin between the calls. Returns 1
// while the mode goes on and 0 when it has ended.
int vn_doSkin(VN_Event *event)
{
    if (event->type == VN_EVENT_MENU || !skin) {
        // Choosing the menu item again during the mode drops the former picks and starts anew.
        skin.emplace();
        __VN_GrafNode *selected = nullptr;
        const bool isOne = VN_graflistCountSelected(vn_currentGrafList(), &selected) == 1;
        // A single selected curve becomes the first section at once. The model is tested first,
        // because Section reads it without a check.
        if (isOne && vn_modelOf(selected) && Section(vn_modelOf(selected)).isVisible())
            skin->sections = {selected};
        else
            vn_unselectAll();
        return 1;
    }
    if (event->type == VN_EVENT_NONE)
        return 1;

    skin->forgetDeleted();
    // Any other kind of event ends the picking. With two sections or more it builds the skin, with
    // fewer it leaves quietly, whereas the right button then makes build() explain what is missing
    // and the mode goes on.
    const bool isEscape = event->type != VN_EVENT_VIEW;
    if (isEscape && skin->sections.size() < 2) {
        skin.reset();
        VN_clearSelection();
        return 0;
    }
    if (isEscape || event->code == gl::RIGHTMOUSE) {
        const bool goesOn = skin->build();
        if (!goesOn)
            skin.reset();
        return goesOn;
    }
    auto *view = static_cast<__VN_Grafport *>(event->data);
    __VN_GrafNode *node =
        event->code == gl::MIDDLEMOUSE ? vn_pickSelectedFirst(view) : vn_pickCurve(view, /*orFace=*/true);
    if (!vn_modelOf(node))
        return 1;
    std::vector<__VN_GrafNode *> &sections = skin->sections;
    const auto match = std::find(sections.begin(), sections.end(), node);
    if (event->code == gl::MIDDLEMOUSE) {
        // With sections A, B, C and D, the middle button on B leaves A, while the left button on B
        // leaves A, C and D. If the picked node is no section, match is the end and nothing is
        // removed.
        sections.erase(match, sections.end()); // removes the picked section and those after it
    } else if (match != sections.end()) {
        sections.erase(match);
    } else {
        const Section next(vn_modelOf(node));
        if (!skin->mayFollow(next))
            return 1;
        // Only a warning: the face is still added, by its outer contour.
        if (next.hasHoles)
            vn_warnUser("The hole of the face will not be considered.");
        sections.push_back(node);
    }
    skin->select();
    return 1;
}
