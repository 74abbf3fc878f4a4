/*
 * Sends a call about a list of vertex handles on to the function for their geometry. The first
 * handle that is not blank decides for the whole list, which is passed on in full, so mixed kinds
 * are not sorted out here. Null pointers are refused before that, as picking the kind already
 * reads the handles. A kind that lacks what is asked for ends in refuseKind().
 */
#include "sceneapi/control_vertex.h"

#include <algorithm>

#include "sceneapi/accessor.h"
#include "sceneapi/corner.h"
#include "sceneapi/nurbs_curve.h"
#include "sceneapi/nurbs_surface.h"
#include "sceneapi/patch.h"
#include "sceneapi/spline.h"
#include "sceneapi/triangle.h"
#include "sceneapi/types.h"

// The kind of the first handle that names something
static int kindOf(int nb, const QLN_SubElem *handles)
{
    // Blank handles are passed over: a list of QLN_PART_NONE, QLN_PART_NONE, QLN_PART_CORNER
    // counts as corners.
    for (int i = 0; i < nb; ++i)
        if (handles[i].kind != QLN_PART_NONE)
            return handles[i].kind;
    // Reached if nb is 0 or negative, or if all handles are blank.
    return 0;
}

static int refuseKind()
{
    return VN_error(QLN_ERR_SUBELEMENT, "Vertex subelements are of invalid type");
}

int QLN_ctrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                             int *vtx_idx)
{
    if (const int status =
            qln_refuseNull("QLN_ctrlVertexGetIndices(): ",
                           {{scn, "scn:"}, {el, "el:"}, {vertices, "vertices:"}, {vtx_idx, "vtx_idx:"}}))
        return status;

    // Blank handles go along too, so that vtx_idx[i] still belongs to vertices[i] in the called
    // function.
    switch (kindOf(nb, vertices)) {
    case QLN_PART_CORNER:
        return qln_polyCtrlVertexGetIndices(scn, el, nb, vertices, vtx_idx);
    case QLN_PART_TRIANGLE_CORNER:
        return qln_triCtrlVertexGetIndices(scn, el, nb, vertices, vtx_idx);
    case QLN_PART_NURBS_CURVE_POINT:
        return qln_nurbsCurveCtrlVertexGetIndices(scn, el, nb, vertices, vtx_idx);
    case QLN_PART_NURBS_SURFACE_POINT:
        return qln_nurbsSurfaceCtrlVertexGetIndices(scn, el, nb, vertices, vtx_idx);
    case QLN_PART_SPLINE_POINT:
        return qln_splineCtrlVertexGetIndices(scn, el, nb, vertices, vtx_idx);
    case QLN_PART_PATCH_POINT:
        return qln_patchCtrlVertexGetIndices(scn, el, nb, vertices, vtx_idx);
    default:
        // No other function gets to fill the numbers on this path, so they are set to "none" here.
        // std::max turns a negative nb into no writes.
        std::fill_n(vtx_idx, std::max(nb, 0), -1);
        return refuseKind();
    }
}

int QLN_ctrlVertexGetPositions(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                               QLN_DVector *pos)
{
    if (const int status =
            qln_refuseNull("QLN_ctrlVertexGetPositions(): ",
                           {{scn, "scn:"}, {el, "el:"}, {vertices, "vertices:"}, {pos, "pos:"}}))
        return status;

    // Points of splines, curves, surfaces and patches have an index above but are refused here,
    // and pos then stays as it was.
    const int kind = kindOf(nb, vertices);
    return kind == QLN_PART_CORNER            ? qln_polyCtrlVertexGetPositions(scn, el, nb, vertices, pos)
           : kind == QLN_PART_TRIANGLE_CORNER ? qln_triCtrlVertexGetPositions(scn, el, nb, vertices, pos)
                                              : refuseKind();
}

int QLN_ctrlVertexGetNormals(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                             QLN_DVector *normals)
{
    if (const int status =
            qln_refuseNull("QLN_ctrlVertexGetNormals(): ",
                           {{scn, "scn:"}, {el, "el:"}, {vertices, "vertices:"}, {normals, "normals:"}}))
        return status;

    const int kind = kindOf(nb, vertices);
    return kind == QLN_PART_CORNER            ? qln_polyCtrlVertexGetNormals(scn, el, nb, vertices, normals)
           : kind == QLN_PART_TRIANGLE_CORNER ? qln_triCtrlVertexGetNormals(scn, el, nb, vertices, normals)
                                              : refuseKind();
}

int QLN_ctrlVertexSetNormals(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                             const QLN_DVector *normal)
{
    if (const int status =
            qln_refuseNull("QLN_ctrlVertexSetNormals(): ",
                           {{scn, "scn:"}, {el, "el:"}, {sub_el, "sub_el:"}, {normal, "normal:"}}))
        return status;
    // Corners of triangles are refused here although QLN_ctrlVertexGetNormals() reads them.
    return kindOf(nb, sub_el) == QLN_PART_CORNER ? qln_polyCtrlVertexSetNormals(scn, el, nb, sub_el, normal)
                                                 : refuseKind();
}

int QLN_ctrlVertexGetUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *ctrl_vertices,
                                 int nbTxtCoords, float *uTxt, float *vTxt)
{
    if (const int status =
            qln_refuseNull("QLN_ctrlVertexGetUVTxtCoords(): ", {{scn, "scn:"},
                                                                {el, "el:"},
                                                                {ctrl_vertices, "ctrl_vertices:"},
                                                                {uTxt, "uTxt:"},
                                                                {vTxt, "vTxt:"}}))
        return status;

    const int kind = kindOf(nb, ctrl_vertices);
    // For meshes nbTxtCoords is not looked at: uTxt and vTxt need room for nb values each. For
    // triangles it is passed on, as the number of pairs then depends on the textures.
    return kind == QLN_PART_CORNER ? qln_polyCtrlVertexGetUVTxtCoords(scn, el, nb, ctrl_vertices, uTxt, vTxt)
           : kind == QLN_PART_TRIANGLE_CORNER
               ? qln_triCtrlVertexGetAllLocalUVTxtCoords(scn, el, nb, ctrl_vertices, nbTxtCoords, uTxt, vTxt)
               : refuseKind();
}
