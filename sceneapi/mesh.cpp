/*
 * Builds meshes from arrays of vertices and polygons, replaces the geometry of existing ones, and
 * gives access to their normals, polygons and edges. Creating and editing share one path: the
 * arrays are gathered in a Description, meshVerifyArgs() checks them, newMesh() builds a mesh from
 * them, and the model takes it over or it is disposed of. The other functions go through
 * withMesh(), which makes the scene current, checks the handle and finds the geometry asked for.
 * The flag for checking models decides how thoroughly handles and arrays are examined.
 */
#include "sceneapi/mesh.h"

#include <algorithm>

#include "core/database/elemdict.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/accessor.h"
#include "sceneapi/mesh_parts.h"
#include "sceneapi/model.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/subelement.h"
#include "sceneapi/types.h"

// While models aren't checked, this passes without looking at the handle. Otherwise an error from
// reading the type goes back unchanged, and a model of another type gives QLN_ERR_ELEMENT_KIND.
int qln_meshVerify(const QLN_Scene *scene, const QLN_Elem *el)
{
    if (!qln_verifyFlagGet(QLN_VERIFY_MODELS))
        return 0;

    int type = 0;
    if (const int status = QLN_modelGetType(scene, el, &type))
        return status;
    return type == VN_MODELTYPE_MESH
               ? 0
               : VN_error(QLN_ERR_ELEMENT_KIND, "qln_meshVerify(): Model is not a Mesh");
}

// --- from the caller's description

namespace
{
// The caller's arrays, which are only borrowed. The corners of all polygons lie end to end in one
// array: with nbCorners {4, 3}, corners has 7 entries and the second polygon begins at corners[4].
struct Description {
    int nbVertices;
    const QLN_DVector *vertices;
    int nbPolygons;
    const int *nbCorners; // for each polygon
    const int *corners;
};
} // namespace

static constexpr int maxCorners = 65535; // the most that files can count

// Checks the arrays before anything is built. The limit on corners holds in every mode, whereas
// the lower bounds of the counts and the range of the vertex indices are looked at only if models
// are checked.
static int meshVerifyArgs(const Description &given)
{
    if (const int status = qln_refuseNull("meshVerifyArgs():", {{given.vertices, "pvecVertices:"},
                                                                {given.nbCorners, "pnCtrlVertices:"},
                                                                {given.corners, "piCtrlVertexIndices:"}}))
        return status;

    const bool thorough = qln_verifyFlagGet(QLN_VERIFY_MODELS);
    if (thorough && given.nbVertices < 1)
        return VN_error(VN_ERR_BAD_ARGUMENT, "nVertices:");
    if (thorough && given.nbPolygons < 1)
        return VN_error(VN_ERR_BAD_ARGUMENT, "nPolygons:");
    if (const int status = qln_refuseInfinite("meshVerifyArgs():", given.nbVertices, given.vertices))
        return status;

    // The sum needs 64 bits: 40000 polygons of 65535 corners, each within the limit, make
    // 2621400000, more than an int can hold.
    int64_t nbCorners = 0;
    for (int i = 0; i < given.nbPolygons; ++i) {
        if (given.nbCorners[i] > maxCorners || (thorough && given.nbCorners[i] < 1))
            return VN_error(VN_ERR_BAD_ARGUMENT, "pnCtrlVertices:");
        nbCorners += given.nbCorners[i];
    }

    // Accepts -1 besides true indices: with 8 vertices, -1 to 7 pass and 8 is refused. Without
    // thorough checks the loop doesn't run at all.
    for (int64_t i = 0; thorough && i < nbCorners; ++i)
        if (given.corners[i] < -1 || given.corners[i] >= given.nbVertices)
            return VN_error(VN_ERR_BAD_ARGUMENT, "piCtrlVertexIndices");

    return 0;
}

// Copies the positions, which are narrowed from double to float. The count is set only once the
// array exists; on failure newMesh() disposes of the mesh.
static bool fillVertices(VN_Mesh *mesh, const Description &given)
{
    mesh->vertices = VN_vertexAllocate(given.nbVertices);
    if (!mesh->vertices)
        return false;

    mesh->nbVertices = given.nbVertices;
    for (int i = 0; i < given.nbVertices; ++i) {
        const QLN_DVector &v = given.vertices[i];
        mesh->vertices[i].position = {float(v.x), float(v.y), float(v.z)};
    }
    return true;
}

// Gives each polygon its own array of nodes. It can fail partway, with some polygons filled and
// others not; newMesh() then disposes of the whole mesh.
static bool fillPolygons(VN_Mesh *mesh, const Description &given)
{
    mesh->polygons = VN_polygonAllocate(given.nbPolygons);
    if (!mesh->polygons)
        return false;

    mesh->nbPolygons = given.nbPolygons;
    // Moves on through the shared array and isn't reset between polygons, so each one starts where
    // the last ended. For counts of 4 and 3, the first polygon takes entries 0 to 3 and the second
    // 4 to 6.
    const int *corner = given.corners;
    for (int i = 0; i < given.nbPolygons; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        polygon.nodes = VN_polygonNodeAllocate(given.nbCorners[i]);
        if (!polygon.nodes)
            return false;
        polygon.nbNodes = given.nbCorners[i];
        for (int j = 0; j < polygon.nbNodes; ++j)
            polygon.nodes[j].vertex = *corner++;
    }
    return true;
}

// Makes a mesh, which the caller owns; null without memory
static VN_Mesh *newMesh(const Description &given, int *status)
{
    VN_Mesh *mesh = VN_meshAllocate();
    if (!mesh) {
        *status = VN_error(VN_ERR_MEMORY, "Mesh");
        return nullptr;
    }
    // The polygons are tried only if the vertices succeeded, and either failure ends in the same
    // cleanup.
    if (!fillVertices(mesh, given) || !fillPolygons(mesh, given)) {
        VN_meshDispose(&mesh);
        *status = VN_error(VN_ERR_ERROR, "Error allocating memory.");
        return nullptr;
    }
    // Comes last, when vertices and polygons are both in place.
    VN_meshUpdate(mesh);

    return mesh;
}

int QLN_meshCreate(const QLN_Scene *scene, int nVertices, const QLN_DVector *pvecVertices, int nPolygons,
                   const int *pnCtrlVertices, const int *piCtrlVertexIndices, QLN_Elem *pelmMsh)
{
    if (const int status = qln_refuseNull("QLN_meshCreate():", {{scene, "pscn:"},
                                                                {pvecVertices, "pvecVertices:"},
                                                                {pnCtrlVertices, "pnCtrlVertices:"},
                                                                {piCtrlVertexIndices, "piCtrlVertexIndices:"},
                                                                {pelmMsh, "pelmMsh:"}}))
        return status;
    const Description given = {nVertices, pvecVertices, nPolygons, pnCtrlVertices, piCtrlVertexIndices};
    // Done before the scene is entered, so bad arrays change nothing in it.
    if (const int status = meshVerifyArgs(given))
        return status;

    return qln_inScene(scene, [&] {
        int status = 0;
        VN_Mesh *mesh = newMesh(given, &status);
        if (!mesh)
            return status;

        // On success the new model owns the mesh. On failure it is still ours and has to be
        // disposed of here.
        if (!qln_elemCreateModel(scene, mesh, VN_MODELTYPE_MESH, pelmMsh)) {
            VN_meshDispose(&mesh);
            return VN_error(VN_ERR_INTERNAL, "build/mesh", __LINE__);
        }
        return 0;
    });
}

// Edits the original geometry, which has index 0.
int QLN_meshEdit(const QLN_Scene *scene, const QLN_Elem *pelmMsh, int nVertices,
                 const QLN_DVector *pvecVertices, int nPolygons, const int *pnCtrlVertices,
                 const int *piCtrlVertexIndices)
{
    return QLN_meshEditExtended(scene, pelmMsh, QLN_GEOM_ORIGINAL, /*index=*/0, nVertices, pvecVertices,
                                nPolygons, pnCtrlVertices, piCtrlVertexIndices);
}

// Replaces one geometry of a model with a mesh built anew from the arrays; nothing of the old
// vertices or polygons is carried over here.
int QLN_meshEditExtended(const QLN_Scene *scene, const QLN_Elem *pelmMsh, VN_GeomType geom, int index,
                         int nVertices, const QLN_DVector *pvecVertices, int nPolygons,
                         const int *pnCtrlVertices, const int *piCtrlVertexIndices)
{
    if (const int status =
            qln_refuseNull("QLN_meshEditExtended():", {{scene, "pscn:"},
                                                       {pelmMsh, "pelmMsh:"},
                                                       {pvecVertices, "pvecVertices:"},
                                                       {pnCtrlVertices, "pnCtrlVertices:"},
                                                       {piCtrlVertexIndices, "piCtrlVertexIndices:"}}))
        return status;
    const Description given = {nVertices, pvecVertices, nPolygons, pnCtrlVertices, piCtrlVertexIndices};
    if (const int status = meshVerifyArgs(given))
        return status;

    return qln_inScene(scene, [&] {
        // The handle is checked and resolved before the mesh is built, so these early returns have
        // nothing to dispose of.
        if (const int status = qln_meshVerify(scene, pelmMsh))
            return status;
        __VN_Elem *elem;
        __VN_Model *model;
        if (const int status = qln_elemGetModel(scene, pelmMsh, &elem, &model))
            return status;

        int status = 0;
        VN_Mesh *mesh = newMesh(given, &status);
        if (!mesh)
            return status;
        // Status 0 means that the model has taken the mesh over. After any other status it still
        // belongs to this function, which disposes of it and returns the error.
        status = qln_modelEditSubstituteExtended(model, geom, index, mesh);
        if (status)
            VN_meshDispose(&mesh);
        return status;
    });
}

// --- normals

// Calls work(element, model, mesh) for a handle, with the scene made current.
template <class Work>
static int withMesh(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index, Work work)
{
    // An error in the check or the lookup is returned before `work` is called, so the lambdas can
    // count on having an element, a model and a mesh.
    return qln_inScene(scene, [&] {
        if (const int status = qln_meshVerify(scene, el))
            return status;

        __VN_Elem *elem;
        __VN_Model *model;
        void *data;
        if (const int status = qln_modelGetData(scene, el, geom, index, &elem, &model, &data))
            return status;
        // qln_modelGetData() gives untyped data for any kind of model; that it is a mesh follows
        // from the model's type, which is why qln_meshVerify() comes first.
        return work(elem, model, static_cast<VN_Mesh *>(data));
    });
}

// Sets the flags of one mesh. An unknown value is refused with the mesh untouched.
static int setNormals(VN_Mesh *mesh, int flag)
{
    switch (flag) {
    case QLN_NORMALS_FACETED:
        // VN_MESH_CREASED may stay set beside this flag; QLN_meshGetNormalsFlag() tests for
        // faceted first, so the mesh still reads as faceted.
        mesh->flags |= VN_MESH_FACETED;
        return 0;
    case QLN_NORMALS_CREASED:
        // The faceted flag has to go, or it would hide the creased one. Hard edges are found
        // before the vertex normals, in the same order as in QLN_meshComputeNormals().
        mesh->flags = uint16_t((mesh->flags & ~VN_MESH_FACETED) | VN_MESH_CREASED);
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        return 0;
    case QLN_NORMALS_KEPT:
        // Clears both flags and computes nothing, so the normals that the mesh has stay as they
        // are.
        mesh->flags &= uint16_t(~(VN_MESH_FACETED | VN_MESH_CREASED));
        return 0;
    default:
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_meshSetNormalsFlag():  flag");
    }
}

int QLN_meshSetNormalsFlag(const QLN_Scene *scene, const QLN_Elem *el, int flag)
{
    if (const int status = qln_refuseNull("QLN_meshSetNormalsFlag():", {{scene, "scn:"}, {el, "el:"}}))
        return status;

    // withMesh() serves here to check the handle and find the model; its mesh is ignored, because
    // the flag goes to every definition of the model and not just the original.
    return withMesh(scene, el, QLN_GEOM_ORIGINAL, /*index=*/0,
                    [&](__VN_Elem *elem, __VN_Model *model, VN_Mesh *) {
                        int iterator = 0;
                        // The iterator starts at 0 and is moved on by each call until null ends
                        // the loop. A bad flag already fails at the first definition, so no
                        // definition is changed and the model isn't marked.
                        while (void *definition = VN_modelNextDefGet(model, &iterator))
                            if (const int status = setNormals(static_cast<VN_Mesh *>(definition), flag))
                                return status;

                        vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
                        elem->dirty = 1;

                        return 0;
                    });
}

int QLN_meshGetNormalsFlag(const QLN_Scene *scene, const QLN_Elem *el, int *flag)
{
    if (const int status =
            qln_refuseNull("QLN_meshGetNormalsFlag():", {{scene, "scn:"}, {el, "el:"}, {flag, "flag:"}}))
        return status;

    // Reads the original geometry alone, which is enough since the setter gives all definitions
    // the same flag.
    return withMesh(scene, el, QLN_GEOM_ORIGINAL, /*index=*/0,
                    [&](__VN_Elem *, __VN_Model *, const VN_Mesh *mesh) {
                        *flag = mesh->flags & VN_MESH_FACETED   ? QLN_NORMALS_FACETED
                                : mesh->flags & VN_MESH_CREASED ? QLN_NORMALS_CREASED
                                                                : QLN_NORMALS_KEPT;
                        return 0;
                    });
}

int QLN_meshComputeNormals(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index)
{
    if (const int status = qln_refuseNull("QLN_meshComputeNormals():", {{scene, "scn:"}, {el, "el:"}}))
        return status;

    // Works on the one geometry chosen by geom and index, whatever its flags are. Unlike the
    // creased case of setNormals(), it computes the polygon normals anew too, before the hard
    // edges and vertex normals.
    return withMesh(scene, el, geom, index, [&](__VN_Elem *, __VN_Model *, VN_Mesh *mesh) {
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        return 0;
    });
}

// --- parts

int QLN_meshGetPolygons(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index,
                        int nbPolygons, QLN_SubElem *sub_el)
{
    if (const int status =
            qln_refuseNull("QLN_meshGetPolygons():", {{sub_el, "sub_el:"}, {scene, "scn:"}, {el, "el:"}}))
        return status;

    return withMesh(scene, el, geom, index, [&](__VN_Elem *, __VN_Model *, const VN_Mesh *mesh) {
        // Writes no more than the array holds or the mesh has. For a mesh of 6 polygons, a count
        // of 4 fills 4 handles and a count of 10 fills 6, and both then return QLN_ERR_COUNT.
        for (int i = 0; i < std::min(nbPolygons, mesh->nbPolygons); ++i)
            sub_el[i] = qln_subElement(el, geom, index, QLN_PART_POLYGON, i);
        return nbPolygons == mesh->nbPolygons ? 0
                                              : VN_error(QLN_ERR_COUNT, "Incorrect Polygon count expected.");
    });
}

int QLN_meshGetEdges(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index, int nbEdges,
                     QLN_SubElem *sub_el)
{
    if (const int status =
            qln_refuseNull("QLN_meshGetEdges():", {{sub_el, "sub_el:"}, {scene, "scn:"}, {el, "el:"}}))
        return status;

    return withMesh(scene, el, geom, index, [&](__VN_Elem *, __VN_Model *, const VN_Mesh *mesh) {
        // Edges are numbered from 1, unlike polygons, which start at 0: in a mesh of 12 edges
        // sub_el[0] stands for edge 1 and sub_el[11] for edge 12. Code that turns these handles
        // back into array positions has to subtract the 1.
        for (int i = 0; i < std::min(nbEdges, mesh->nbEdges); ++i)
            sub_el[i] = qln_subElement(el, geom, index, QLN_PART_EDGE, i + 1);
        return nbEdges == mesh->nbEdges ? 0 : VN_error(QLN_ERR_COUNT, "Incorrect Edge count expected.");
    });
}
