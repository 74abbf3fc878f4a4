// The page of a polygon mesh: its size, and how its normals are computed

#include <math.h>
#include <stdio.h>

#include <string>

#include "core/anim/updlist.h"
#include "core/construction/live_surface.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/geometry/mesh.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "dialogs/polygon_mesh_information.h"
#include "editor/info_dialog/page.h"
#include "editor/ui/dialog/run_dialog.h"

using enum dialogs::polygon_mesh_information::Item;
// Shows the size of a polygon mesh and lets the user choose between faceted, averaged and exact
// normals. vn_dialogMeshInfo() fills the page from the first definition, collects the choices in
// the dialog alone, and changes the model only after acceptance. It then saves the history and
// applies the choice to each definition of the model through setNormals(). The former state is
// kept in local variables, against which the answers are compared to decide what has to be
// recomputed.
static constexpr int normalItems[] = {FACETED, AVERAGED, EXACT};

// Looks for an edge that lacks a polygon on one side. Edges count from 1, and those with a
// negative first vertex are skipped. A single triangle is open, since its three edges have one
// polygon each, while a cube is closed. A mesh without edges counts as closed.
static bool isClosed(VN_Mesh *mesh)
{
    for (int i = 1; i <= mesh->nbEdges; ++i) {
        const VN_Edge &edge = vn_meshEdge(mesh, i);
        if (edge.vertex1 >= 0 && (edge.polygon1 < 0 || edge.polygon2 < 0))
            return false;
    }
    return true;
}

static void showSize(__VN_Dialog *dialog, VN_Mesh *mesh)
{
    VN_setItemTitle(dialog, POLYGONS, std::to_string(mesh->nbPolygons).c_str());
    VN_setItemTitle(dialog, EDGES, std::to_string(mesh->nbEdges).c_str());
    VN_setItemTitle(dialog, VERTICES, std::to_string(mesh->nbVertices).c_str());
    VN_setItemTitle(dialog, CLOSED, isClosed(mesh) ? "Yes" : "No");

    float volume = 0, surface = 0;
    VN_meshComputesVolumeSurface(mesh, &volume, &surface);
    char text[64];
    snprintf(text, sizeof text, "%11.8g (*)", double(volume));
    VN_setItemTitle(dialog, VOLUME, text);
    snprintf(text, sizeof text, "%11.8g (*)", double(surface));
    VN_setItemTitle(dialog, SURFACE, text);
}

// choice: one of normalItems
static void setNormals(VN_Mesh *mesh, int choice, float angle)
{
    // Faceting only sets a flag. The crease flag and the angle stay as they were.
    if (choice == FACETED) {
        mesh->flags |= VN_MESH_FACETED;
    } else if (choice == EXACT) {
        mesh->flags &= ~(VN_MESH_FACETED | VN_MESH_CREASED);
    } else {
        // The angle is in degrees and the factor turns it into radians, so 60 gives a cosine of
        // 0.5. Both must be stored before the two calls below, which get nothing but the mesh to
        // work from.
        mesh->flags &= ~VN_MESH_FACETED;
        mesh->creaseAngle = angle;
        mesh->creaseCos = cosf(angle * 0.0174532925f);
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    }
    vn_meshChanged(mesh);
}

// Volume and surface are marked by (*), since the model's scaling isn't in them.
static void showScalingNote(const __VN_Model *model)
{
    // Without scaling each of the first three rows has length 1. A row of (2, 0, 0) has the
    // squared length 4, so the note appears. One such row is enough, hence the return.
    for (int axis = 0; axis < 3; ++axis) {
        const float *row = model->gmat[axis];
        if (fabsf(row[0] * row[0] + row[1] * row[1] + row[2] * row[2] - 1) > 1e-4f)
            return VN_displayStatusMessage("(*) in the model's own units, without its scaling");
    }
}

void vn_dialogMeshInfo(__VN_GrafNode *node)
{
    static constexpr vn_InfoItems items = vn_infoItems<dialogs::polygon_mesh_information::Item>();
    __VN_Model *model = vn_modelOf(node);
    auto *mesh = static_cast<VN_Mesh *>(model->definition);
    vn_InfoPage page(items, node, VN_meshNbTriangles(mesh));
    __VN_Dialog *dialog = page.dialog;
    if (!dialog)
        return;

    // The faceted flag is tested first because a mesh can carry both flags.
    const int before = mesh->flags & VN_MESH_FACETED   ? FACETED
                       : mesh->flags & VN_MESH_CREASED ? AVERAGED
                                                       : EXACT;
    // Reduced to 0 or 1, to be comparable with the state of the check box.
    const int processedBefore = (mesh->flags & VN_MESH_KEEPS_NORMALS) != 0;
    showSize(dialog, mesh);
    showScalingNote(model);
    char text[64];
    snprintf(text, sizeof text, "%5f", double(mesh->creaseAngle));
    VN_setTexed(dialog, ANGLE, text);
    // Read back from the field, because the six decimals written there can differ from the stored
    // angle. Comparing with this value later shows whether the user typed another one.
    const float shownAngle = VN_getTexedFloat(dialog, ANGLE);
    VN_setItemTitle(dialog, HOW,
                    before == FACETED    ? "Normals are faceted"
                    : before == AVERAGED ? "Normals have been averaged"
                                         : "Normals have been computed exactly");
    vn_chooseRadio(dialog, normalItems, before);
    VN_setStateGhost(dialog, ANGLE, before != AVERAGED);
    VN_setStateGhost(dialog, EXACT, (mesh->flags & VN_MESH_CREASED) != 0); // the exact normals are lost
    VN_setStateItem(dialog, PROCESS, processedBefore);

    int choice = before;
    while (const int item = page.next()) {
        if (item == PROCESS) {
            vn_flipItem(dialog, PROCESS);
        } else if (item == FACETED || item == AVERAGED || item == EXACT) {
            vn_chooseRadio(dialog, normalItems, choice = item);
            VN_setStateGhost(dialog, ANGLE, choice != AVERAGED);
        }
    }
    if (!page.accepted)
        return;

    // Averaged normals are computed again even if the choice is the same, since the angle may be
    // new.
    const bool hasNewNormals = choice != before || choice == AVERAGED;
    const int process = vn_itemIsOn(dialog, PROCESS);
    if (hasNewNormals || process != processedBefore) {
        // The history has to be saved before the first flag changes, or an undo would return to
        // the new state.
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        const float angle = VN_getTexedFloat(dialog, ANGLE);
        // Inside this branch it can be true only for averaged normals that were accepted without
        // any change.
        const bool isAsBefore = choice == before && angle == shownAngle && process == processedBefore;
        int iterator = 0;
        // A model can have several definitions, and all get the same normals and the same
        // processing flag.
        while (auto *shape = static_cast<VN_Mesh *>(VN_modelNextDefGet(model, &iterator))) {
            if (hasNewNormals)
                setNormals(shape, choice, angle);
            shape->flags =
                process ? shape->flags | VN_MESH_KEEPS_NORMALS : shape->flags & ~VN_MESH_KEEPS_NORMALS;
        }
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        if (isAsBefore) // else the relation that makes the mesh would end, as after an edit
            vn_rememberSurface(model);
    }
    // A new matte alone also needs this update, although the geometry was left alone.
    if (hasNewNormals || page.matteChanged) {
        VN_modelTouchDefinition(model);
        if (page.elem)
            VN_itemUpdate(chapters::models, page.elem->index, vn_evaluatedTime());
    }
    vn_checkScene();
}
