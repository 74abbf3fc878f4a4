// The cameras of the views, and the views that show a camera

#include <algorithm>
#include <iterator>

#include "core/geometry/mesh.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// A type's place in this list is also the index of its camera in vn_camDefaults, whose size
// follows the list. Moving an entry therefore moves its default camera too.
static constexpr int viewTypes[] = {VN_VIEW_FRONT,       VN_VIEW_TOP,          VN_VIEW_RIGHT,
                                    VN_VIEW_PERSPECTIVE, VN_VIEW_ORTHOGRAPHIC, VN_VIEW_FCURVES,
                                    VN_VIEW_SCHEMATIC,   VN_VIEW_DOPESHEET,    VN_VIEW_SPREADSHEET};
enum : int { NB_DEFAULTS = std::size(viewTypes) };

VN_Camera vn_camDefaults[NB_DEFAULTS];

// VN_VIEW_PERSPECTIVE gives 3, for instance. An unlisted type prints an error and gives 0, the
// front view, so the result can be used as an index in either case.
int VN_camIdConvert(int viewType)
{
    const int *match = std::find(std::begin(viewTypes), std::end(viewTypes), viewType);
    if (match != std::end(viewTypes))
        return int(match - viewTypes);

    vn_printMessage(VN_SEVERITY_ERROR, "Unexpected default in file '%s' at line %d:\n   %s",
                    "system/sys_camera", __LINE__, "Camera unknown");
    return 0;
}

// Returns 0 for a null camera only. An unknown type still returns 1, with the front view's camera.
int VN_camGetDefaultFromId(int viewType, VN_Camera *camera)
{
    if (!camera)
        return 0;

    *camera = vn_camDefaults[VN_camIdConvert(viewType)];
    return 1;
}

int camIsActive(int viewType)
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);)
        if (view->camera && view->camera->viewType == viewType)
            return 1;
    return 0;
}

void VN_changeCameraAspect(VN_Camera *camera, int format)
{
    VN_camAspSet(camera, format);
}

// --- looking straight at a polygon

void vn_arbitraryView()
{
    const __VN_GrafNode *node = vn_currentGrafList() ? vn_currentGrafList()->lastSelected : nullptr;
    const __VN_Model *model = vn_modelOf(node);
    VN_Camera *camera = VN_procData->camera;
    const auto *mesh =
        model && model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(model->definition) : nullptr;
    // The count has to be at least 1 because the modulo below divides by it.
    if (!camera || !mesh || mesh->nbPolygons < 1)
        return VN_statusDisplayMessage("Select a mesh, and the polygon to look at.", VN_SEVERITY_WARNING);

    // If no polygon is selected, the search stops at nbPolygons and the modulo turns that into the
    // first one: with 6 polygons, 6 % 6 = 0.
    int chosen = 0;
    while (chosen < mesh->nbPolygons && !(mesh->polygons[chosen].flags & VN_POLYGON_SELECTED))
        ++chosen;
    const VN_Polygon &polygon = mesh->polygons[chosen % mesh->nbPolygons];
    const float(*toWorld)[4] = (model->latdep ? model->latdep : model)->gmat;
    float forNormals[4][4];
    VN_Vector position, normal;
    // Normals go through the transposed inverse, since the plain matrix would tilt them off the
    // polygon when the model is scaled unevenly.
    VN_matrixTransposeInverse(toWorld, forNormals);
    VN_vectorMultiplyMatrix(&polygon.normal, forNormals, &normal, 1);
    VN_vectorMultiplyMatrix(&mesh->vertices[polygon.nodes[0].vertex].position, toWorld, &position, 1);
    // Written as a negation so that a NaN length is refused as well; the length is a divisor
    // below.
    if (!(length(normal) > 0))
        return VN_statusDisplayMessage("The polygon has no area.", VN_SEVERITY_WARNING);

    // Measured before the interest moves, so the camera stays as far from its target as it was. At
    // distance 50 and a normal of length 2, the normal is multiplied by 25.
    const float distance = length(camera->position - camera->interest);
    camera->interest = position;
    camera->position = position + normal * (distance / length(normal));
}
