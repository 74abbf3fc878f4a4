/*
 * Hands out single NURBS control points to clients. Curves and surfaces share one reader, which
 * checks the index before it writes anything, so *vertex is unchanged on an error.
 */
#include "core/construction/control_vertex.h"

#include "core/geometry/nurbs/nurbs_span.h"
#include "core/model/model_types.h"
#include "core/system/errors.h"

static int readVertex(const VN_NurbsPoint *points, int count, int index, VN_CtrlVertex *vertex)
{
    if (index < 0 || index >= count)
        return VN_ERR_VERTEX_INDEX;

    const VN_NurbsPoint &point = points[index];
    // The position is given in Cartesian form, with the weight beside it as stored.
    const VN_Dvector position = vn_cartesian(point);
    *vertex = {position.x, position.y, position.z, point.w, point.flags};
    return 0;
}

int VN_nurbsCrvGetCtrlVertex(const __VN_NurbsCrv *curve, int index, VN_CtrlVertex *vertex)
{
    return readVertex(curve->points, curve->dir.noPoints, index, vertex);
}

int VN_nurbsSrfGetCtrlVertex(const VN_NurbsSrf *srf, int index, VN_CtrlVertex *vertex)
{
    return readVertex(srf->points, srf->noPoints, index, vertex);
}
