/*
 * Turns a face into render triangles by way of temporary meshes, which are disposed of before the
 * return.
 */
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/render_arrays.h"
#include "core/geometry/triangles.h"

void VN_face2triangle(VN_Face *ref, VN_Face *face, __VN_Material **mat, int elem, int *nbVrt,
                      VN_RVertex **vrt, int *nbTri, tn **tri)
{
    // Comes first, since a failed conversion returns early.
    vn_RenderArrays{nbVrt, vrt, nbTri, tri}.clear();

    VN_Mesh *mesh = VN_faceConvertToMesh(face);
    if (!mesh)
        return;

    // Without a separate reference, or if its conversion fails, the mesh serves as its own.
    VN_Mesh *refMesh = ref && ref != face ? VN_faceConvertToMesh(ref) : nullptr;
    VN_meshTriangles(refMesh ? refMesh : mesh, mesh, mat ? 1 : 0, mat, elem, nbVrt, vrt, nbTri, tri);
    VN_meshDispose(&refMesh);
    VN_meshDispose(&mesh);
}

void VN_convertFace2triangle(VN_Face *ref, VN_Face *face, __VN_Material *mat, int elem, int *nbVrt,
                             VN_RVertex **vrt, int *nbTri, tn **tri)
{
    // The address of the parameter acts as a list of one material, valid only during this call.
    VN_face2triangle(ref, face, mat ? &mat : nullptr, elem, nbVrt, vrt, nbTri, tri);
}
