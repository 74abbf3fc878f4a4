/*
 * Puts scaling, rotation and translation of models and lights into the cells of the control panel,
 * and computes the middle of a model's tagged points. What the light and model functions display
 * goes through vn_showInPanel, which fills three neighbouring cells. Angles are handled in radians
 * and become degrees only on their way into the cells. The model functions also hand their value
 * back, so callers can read it without touching the panel.
 */
#include "editor/model/transform/panel_numbers.h"

#include <algorithm>
#include <cmath>

#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/geometry/bound.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/point_flag.h"
#include "core/matter/light.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/transform/edited_points.h"
#include "core/model/transform/objects.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/groups.h"

static constexpr float DEGREES = 57.29577951308232f; // in a radian

// --- values in the panel

void vn_showLightPosition(light *lig)
{
    vn_showInPanel(VN_CELL_TRANSLATE_X, lig->position);
}

// Uses the same three cells as the position, so whichever of the two is shown last stays visible.
void vn_showLightInterest(light *lig)
{
    vn_showInPanel(VN_CELL_TRANSLATE_X, lig->interest);
}

void vn_showLightRotation(light *lig)
{
    float matrix[4][4];
    vn_lightPlacementMatrix(lig, matrix);

    // The angles are taken from the light's placement matrix, in radians.
    VN_Vector angles = {};
    VN_matrixExtractXyzRotation(matrix, &angles);
    vn_showInPanel(VN_CELL_ROTATE_X, angles * DEGREES);
}

void vn_showInPanel(int firstCell, VN_Vector v)
{
    // `firstCell` must be the x cell of a group, since y and z go into the next two: 3 fills 3, 4
    // and 5.
    VN_controlSet(firstCell, v.x);
    VN_controlSet(firstCell + 1, v.y);
    VN_controlSet(firstCell + 2, v.z);
}

// The values of a model: those of its place on a curve or surface if it has one, else its own, along the axes that the
// user chose

static VN_Vector showValue(const VN_Vector &value, float factor, VN_SuperCell firstCell, bool show)
{
    if (show)
        vn_showInPanel(firstCell, {value.x * factor, value.y * factor, value.z * factor});
    // The factor affects the display only: for a quarter turn the panel shows 90, but the caller
    // gets 1.5708.
    return value;
}

VN_Vector VN_displayModelScal(__VN_Model *model, int show)
{
    // A place on a surface takes precedence over one on a curve.
    const VN_PtchFitting *surface = VN_modelPatchFitting(model, nullptr);
    const VN_SplFitting *curve = VN_modelSplineFitting(model, nullptr);
    return showValue(surface ? surface->scaling
                     : curve ? curve->scaling
                             : model->scal,
                     /*factor=*/1, VN_CELL_SCALE_X, show);
}

VN_Vector VN_displayModelRot(__VN_Model *model, int show)
{
    const VN_PtchFitting *surface = VN_modelPatchFitting(model, nullptr);
    const VN_SplFitting *curve = VN_modelSplineFitting(model, nullptr);
    // On a curve the rotation is a single angle, which appears as z; x and y are 0.
    return showValue(surface ? surface->rotation
                     : curve ? VN_Vector{0, 0, curve->rotation}
                             : vn_modelShownAngles(model),
                     DEGREES, VN_CELL_ROTATE_X, show);
}

VN_Vector VN_displayModelTrans(__VN_Model *model, int show)
{
    const VN_PtchFitting *surface = VN_modelPatchFitting(model, nullptr);
    const VN_SplFitting *curve = VN_modelSplineFitting(model, nullptr);
    return showValue(surface ? surface->translation
                     : curve ? curve->translation
                             : vn_modelShownPosition(model),
                     /*factor=*/1, VN_CELL_TRANSLATE_X, show);
}

// Takes the middle of the bounding box, not the average: tagged points at x = 0, 1 and 10 give 5.
// Each point is converted before it enters the box, because the box depends on the axes along
// which it is measured.
VN_Vector vn_middleOfTagged(__VN_Model *model)
{
    float toShown[4][4];
    vn_matrixToShownAxes(model, toShown);
    VN_Bound box = vn_emptyBound;
    const auto add = [&](VN_Vector point) {
        VN_vectorMultiplyMatrix(&point, toShown, &point, /*count=*/1);
        vn_include(&box, point);
    };

    void *geometry = vn_editedGeometry(model);
    vn_PointRun run;
    // A lattice comes first: if the model has one, its points count and those of the geometry are
    // ignored.
    if (const VN_Lattice *lattice = VN_modelLattice(model, nullptr)) {
        for (int i = 0; i < int(lattice->nx) * lattice->ny * lattice->nz; ++i)
            if (lattice->flags[i] & VN_POINT_TAGGED)
                add(lattice->points[i]);
    } else if (model->type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(geometry);
        for (const int32_t vertex : *vn_meshTaggedVertices(mesh))
            add(mesh->vertices[vertex].position);
    } else {
        for (int i = 0; vn_pointRun(geometry, model->type, i, &run); ++i)
            for (int index = 0; index < run.count; ++index)
                if (vn_isTagged(run, index))
                    add(vn_readPosition(run, index));
    }
    return vn_middleOf(box);
}

void VN_refreshCounter()
{
    VN_refreshAllControls();
}

void VN_resetCounter()
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list || !list->lastSelected)
        return VN_refreshAllControls();
    // Three cells form a group: cell 5 gives 5 / 3 = 1 and 5 % 3 = 2, the third field of the
    // second group, rotation.
    for (int cell = VN_CELL_SCALE_X; cell <= VN_CELL_TRANSLATE_Z; ++cell)
        VN_controlSetStr(VN_GROUP_SCALE + cell / 3, cell % 3, "  ...");
}
