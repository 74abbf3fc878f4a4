// Transforms one camera or light in one pass. Both have a position and, except for point lights, an interest, which can
// be moved separately.

#include <cmath>

#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"
#include "editor/matter/camera.h"
#include "editor/model/transform/objects.h"
#include "editor/model/transform/panel_numbers.h"
#include "editor/ui/canvas.h"

// Angles are calculated in radians and converted only for display in the panel.
static constexpr float DEGREES = 57.29577951308232f;

// Rotates about the origin. To turn about another point, pass the offset from that point and add
// the point to the result, as turnSpot does.
static VN_Vector turned(VN_Vector point, const VN_Vector &angles)
{
    float rotation[4][4];
    VN_matrixXyzRotation(&angles, rotation);
    VN_vectorMultiplyMatrix(&point, rotation, &point, /*count=*/1);
    return point;
}

// ---- Lights ----

// A sphere or disk has a single size: the axis that the user scales sets it.
static void scaleArea(const ObjectTransform &pass, light *lig)
{
    const bool absolute = pass.absolute || pass.typed;
    const VN_Vector change = pass.valueFrom(lig->areaScaling);
    VN_Vector size = lig->areaScaling;
    if (lig->areaType == VN_AREA_RECTANGLE) {
        // A zero leaves this side unchanged, and the sign is dropped: a width of 4 scaled by -0.5
        // becomes 2.
        if (change.x != 0)
            size.x = std::fabs(absolute ? change.x : size.x * change.x);
        if (change.y != 0)
            size.y = std::fabs(absolute ? change.y : size.y * change.y);
    } else {
        // The scaled axis is the first that differs from its neutral value, which is the present
        // size for typed numbers and otherwise 1. With a radius of 3 and factors of 1, 2, 1, x is
        // passed over, y supplies the 2, and the radius becomes 6.
        const VN_Vector former = absolute && pass.typed ? lig->areaScaling : VN_Vector{1, 1, 1};
        const float chosen = change.x != former.x ? change.x : change.y != former.y ? change.y : change.z;
        const float radius = std::fabs(absolute ? chosen : size.x * chosen);
        size = {radius, radius, radius};
    }
    lig->areaScaling = size;
    VN_lightValidateAreaScaling(lig);
    vn_showInPanel(VN_CELL_SCALE_X, size);
}

static void turnArea(const ObjectTransform &pass, light *lig)
{
    lig->areaRotation = pass.changed(lig->areaRotation, pass.valueFrom(lig->areaRotation));
    VN_lightValidateAreaRotation(lig);
    vn_showInPanel(VN_CELL_ROTATE_X, lig->areaRotation * DEGREES);
}

// Typed angles correspond to those in the panel: the light points along the -Z axis that they define.
static void turnSpot(const ObjectTransform &pass, light *lig)
{
    // The interest is placed anew at its old distance from the light, so only the direction
    // changes. With all angles 0 and a distance of 5, it ends up 5 units from the light along -Z.
    if (pass.absolute || pass.typed) {
        float placement[4][4];
        vn_lightPlacementMatrix(lig, placement);
        VN_Vector angles = {};
        // The present angles are the starting point for valueFrom, because the light stores two
        // points and no angles.
        VN_matrixExtractXyzRotation(placement, &angles);
        const float distance = length(lig->interest - lig->position);
        lig->interest = lig->position + turned({0, 0, -distance}, pass.valueFrom(angles));
    } else {
        vn_addLigRot(lig, &pass.value);
    }
    vn_showLightRotation(lig);
}

// The type of the node tells which end of the light moves. Absolute values replace the
// coordinates, while relative ones are added to them.
static void moveLight(const ObjectTransform &pass, light *lig, VN_GrafType type)
{
    const bool absolute = pass.absolute || pass.typed;
    if (type == VN_GRAF_SPOT_INTEREST) {
        if (absolute)
            lig->interest = pass.valueFrom(lig->interest);
        else
            VN_addLitTrans(lig, &pass.value);
        return vn_showLightInterest(lig);
    }
    if (absolute)
        lig->position = pass.valueFrom(lig->position);
    else if (type == VN_GRAF_INFINITE)
        lig->position += pass.value;
    else
        VN_addLigTrans(lig, &pass.value);
    vn_showLightPosition(lig);
}

// An interest has no rotation of its own, so that case returns before the light is marked as
// changed. An area light turns its area only while the area is selected; otherwise the rotation
// turns the light itself.
void vn_transformLight(ObjectTransform &pass, const __VN_GrafNode *node)
{
    light *lig = vn_lightOf(node);
    if (pass.kind == SCALING)
        scaleArea(pass, lig);
    else if (pass.kind == TRANSLATION)
        moveLight(pass, lig, node->type);
    else if (node->type == VN_GRAF_SPOT_INTEREST)
        return;
    else if (lig->area && lig->areaSelected)
        turnArea(pass, lig);
    else
        turnSpot(pass, lig);

    // The outline of an area light moves with the light.
    if (lig->area)
        VN_lightValidateAreaType(lig);
    lig->dirty = 1;
    pass.redrawsAll = true;
}

// ---- Cameras ----

static bool looksThrough(const VN_Camera *camera)
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);)
        if (view->camera == camera)
            return true;
    return false;
}

void vn_transformCamera(ObjectTransform &pass, const __VN_GrafNode *node)
{
    VN_Camera *camera = vn_cameraOf(node);
    const bool isInterest = node->type == VN_GRAF_CAMERA_INTEREST;
    const bool absolute = pass.absolute || pass.typed;
    if (pass.kind == TRANSLATION) {
        // A reference, so that the assignment below writes straight into the camera.
        VN_Vector &position = isInterest ? camera->interest : camera->position;
        if (absolute)
            position = pass.valueFrom(position);
        else if (isInterest)
            VN_addCitTrans(camera, &pass.value);
        else
            VN_addCamTrans(camera, &pass.value);
        isInterest ? VN_displayCitTrans(camera) : VN_displayCamTrans(camera);
    } else if (isInterest) {
        camera->interest = turned(camera->interest, pass.valueFrom({})); // about the world's origin
        VN_displayCitTrans(camera);
    } else if (absolute) {
        // Returns before the redraw request, since the camera has not changed.
        return VN_statusDisplayMessage("Direct Entry of Camera Roll not supported", VN_SEVERITY_WARNING);
    } else {
        VN_addCamRot(camera, &pass.value);
        VN_displayCamRot(camera);
    }
    // A camera's movement alters the whole picture only of a view that looks through it. The |=
    // keeps a request made earlier in the same pass.
    pass.redrawsAll |= looksThrough(camera);
}
