// Selects polygons by a rectangle, by tagged points, or all at once.

#include <algorithm>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "draw/view_projection.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/mesh_command/shown_meshes.h"
#include "editor/matter/pick_command.h"
#include "editor/ui/event.h"
#include "editor/view/view.h"

static constexpr const char *onlyMeshes = " Polygon selection can be used only with polygon mesh.";

// Turns vertex flags into a polygon selection: the tagging call works from the vertices that carry
// the given flags, and the loop applies the button to each polygon marked as changed. The left
// button adds it, the middle one removes it, the right one toggles it. Another button leaves the
// selection as it is.
bool vn_selectPolygonsByVertices(__VN_Model *model, int button, int flags)
{
    bool hasPolygons = false;
    vn_forShownMeshes(model, [&](VN_Mesh *mesh) {
        if (VN_meshTagPolygonByVertex(mesh, flags))
            hasPolygons = true;
        for (int i = 0; i < mesh->nbPolygons; ++i) {
            uint16_t &polygonFlags = mesh->polygons[i].flags;
            if (polygonFlags & VN_POLYGON_CHANGED && button == VN_buttonLeft)
                polygonFlags |= VN_POLYGON_SELECTED;
            else if (polygonFlags & VN_POLYGON_CHANGED && button == VN_buttonMiddle)
                polygonFlags &= uint16_t(~VN_POLYGON_SELECTED);
            else if (polygonFlags & VN_POLYGON_CHANGED && button == VN_buttonRight)
                polygonFlags ^= VN_POLYGON_SELECTED;
            // Cleared for each polygon, whatever the button, so that no mark is left over for the
            // next selection.
            polygonFlags &= uint16_t(~VN_POLYGON_CHANGED);
        }
        // Has to follow the loop, because the lists must agree with the final flags.
        // VN_meshRefFrameCreate looks at polygonList, not at the flags.
        VN_meshUpdatePolygonLists(mesh);
    });

    if (hasPolygons) {
        vn_modelMarkChanged(model, VN_CHANGED_TAGS);
    } else {
        VN_statusDisplayMessage("There are no selected polygons...", VN_SEVERITY_WARNING);
        VN_statusDisplayMessage("Polygon Selection", VN_SEVERITY_MODE);
    }
    return hasPolygons;
}

// Calls select(node, model) for each selected mesh. Tells the user if other models are selected.
template <class Select>
static void forSelectedMeshes(Select select)
{
    for (__VN_GrafNode *node : vn_selectedNodes()) {
        __VN_Model *model = vn_modelOf(node);
        if (vn_modelIsMesh(model))
            select(node, model);
        else
            displayStatusWarning(onlyMeshes);
    }
}

void VN_tagSelectPolygonMode(VN_Event *event)
{
    forSelectedMeshes([&](__VN_GrafNode *node, __VN_Model *model) {
        // Must precede the selection, or the history would get the state after the change.
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        vn_selectPolygonsByVertices(model, event->code, VN_VERTEX_TAGGED);
    });
}

void VN_rectSelectPolygonMode(VN_Event *event)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    int left, right, bottom, top;
    VN_screenRectangleGet(view, &left, &right, &bottom, &top);

    forSelectedMeshes([&](__VN_GrafNode *node, __VN_Model *model) {
        float matrix[4][4];
        // Leads from the model's own space through world space to the screen. It is the same for
        // all vertices of the model, so it is computed once.
        VN_matrixMultiply(model->latdep->gmat, view->camera->screenMatrix, matrix);
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);

        // The displayed definition is tested, so a deformed mesh is selected by the form that the
        // user sees.
        const auto *mesh = static_cast<VN_Mesh *>(model->definition);
        // Sets or clears the mark under the same index in all shapes and the deformed copy. Shapes
        // without a vertex of this index are passed over.
        const auto mark = [&](int vertex, bool on) {
            vn_forShownMeshes(model, [&](VN_Mesh *shown) {
                if (uint16_t *flags =
                        vn_meshHasVertex(shown, vertex) ? &shown->vertices[vertex].flags : nullptr)
                    *flags =
                        uint16_t(on ? *flags | VN_VERTEX_IN_RECTANGLE : *flags & ~VN_VERTEX_IN_RECTANGLE);
            });
        };
        for (int i = 0; i < mesh->nbVertices; ++i) {
            int x, y;
            VN_pointProjection(&mesh->vertices[i].position, matrix, &x, &y);
            // The borders count as inside: with left = 10 and right = 20, x = 10 and x = 20 are
            // in, x = 21 is not. Vertices outside are cleared rather than skipped.
            mark(i, x >= left && x <= right && y >= bottom && y <= top);
        }
        vn_selectPolygonsByVertices(model, event->code, VN_VERTEX_IN_RECTANGLE);
        // The marks serve only the call above, so they are removed once the polygons are selected.
        for (int i = 0; i < mesh->nbVertices; ++i)
            mark(i, false);
    });
}

// ---- Frames

int VN_meshRefFrameCreate()
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list || list->multiSelect) {
        displayStatusWarning("A reference frame needs single selection mode.");
        return 0;
    }

    if (__VN_GrafNode *node = list->lastSelected) {
        __VN_Model *model = vn_modelOf(node);
        VN_Mesh *mesh = vn_modelIsMesh(model) ? static_cast<VN_Mesh *>(model->data[model->curdef]) : nullptr;
        if (!mesh)
            displayStatusWarning("Reference frames can only be created with mesh objects");
        else if (!mesh->polygonList)
            displayStatusWarning("No polygons selected to create reference frame.");
        else
            vn_makeReferenceFrames(list, model, mesh);
    }
    // Also returned when nothing is selected or a warning was shown. 0 stands for a missing list
    // or multiple selection.
    return 1;
}

void vn_makeReferenceFrames(VN_GrafList *list, const __VN_Model *model, VN_Mesh *mesh)
{
    // Must run before the loop, which reads the frame of each entry.
    VN_meshGetSelPolCoordSys(&mesh->polygonList, mesh);
    std::vector<__VN_Model *> frames;
    for (const __VN_MeshListNode *entry = mesh->polygonList; entry; entry = entry->next) {
        float world[4][4];
        VN_matrixMultiply(entry->frame, model->gmat, world);
        VN_Vector scaling, angles = {0, 0, 0}, position;
        VN_matrixExtractTransformations(world, &scaling, &angles, &position);
        // A polygon whose model can't be allocated is skipped, and the others still get theirs.
        if (__VN_Model *frame = VN_modelAllocate("null")) {
            VN_modelSetState(frame, &scaling, &angles, &position);
            frames.push_back(frame);
        }
    }
    for (__VN_Model *frame : frames) {
        // Inside the loop, so each new frame replaces the one before it as the selection: after
        // three polygons, the third frame is left selected.
        vn_unselectAll();
        VN_graflistAddData(list, frame, VN_GRAF_MODEL, VN_ADD_SELECTED);
    }
}
