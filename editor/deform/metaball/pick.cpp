/*
 * Turns a hit on a system's surface into the node of a ball. The first corner of the hit polygon
 * stands for the clicked point, and the ball whose centre lies nearest to it wins. If nothing is
 * hit, or the ball has no node in the current list, the caller gets its own node back.
 */
#include <cfloat>

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball/surface_lines.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "editor/deform/metaball.h"
#include "editor/view/pick.h"

// A click on the surface of a system selects the ball that made it.

__VN_GrafNode *VN_metaSelectSphere(__VN_Grafport *view, __VN_GrafNode *node)
{
    int polygon;
    if (!VN_graflistHitGrafnone(view, node, &polygon))
        return node;

    const __VN_Model *model = vn_modelOf(node);
    const auto *system = static_cast<const VN_MetaSystem *>(model->definition);
    VN_Vector hit = vn_metaCorner(system, polygon, /*corner=*/0);
    VN_vectorMultiplyMatrix(&hit, model->gmat, &hit, 1);

    const VN_Metaball *nearest = nullptr;
    float least = FLT_MAX;
    for (const VN_Metaball *ball : vn_metaBallsOf(system)) {
        // Row 3 of the matrix holds the translation. The owner's matrix then brings the centre
        // into the same space as `hit`; otherwise the distances would mean nothing.
        VN_Vector centre = {ball->matrix[3][0], ball->matrix[3][1], ball->matrix[3][2]};
        VN_vectorMultiplyMatrix(&centre, ball->owner->gmat, &centre, 1);
        const float distance = length(centre - hit);
        if (distance < least) {
            least = distance;
            nearest = ball;
        }
    }
    __VN_GrafNode *sphere =
        nearest ? VN_findGlData(vn_currentGrafList(), nearest->owner, VN_GRAF_MODEL) : nullptr;
    return sphere ? sphere : node;
}
