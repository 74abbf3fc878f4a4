/*
 * Reads and changes the polygons and edges of a mesh that callers name by handles. Most calls
 * refuse null arguments, let qln_withMeshParts find the mesh and check the handles, and then fill
 * the caller's arrays at the place of each good handle; bad ones have the kind QLN_PART_NONE and
 * are skipped. Setting normals is the involved case: it writes corner normals, averages them on
 * creased meshes, and remembers per thread what was given, so that a later call can average with
 * it. Setting marks differs too, as it reaches beyond the mesh of the handles to the model's other
 * geometries.
 */
#include "sceneapi/polygon.h"

#include <algorithm>
#include <deque>
#include <vector>

#include "core/database/settings.h"
#include "sceneapi/mesh_parts.h"
#include "sceneapi/types.h"

// Calls work(record, place in the arrays) for each handle that names a polygon or an edge.
template <class Work>
static int eachPolygon(const qln_MeshParts &call, Work work)
{
    return qln_withMeshParts(call, QLN_PART_POLYGON, [&](__VN_Elem *, __VN_Model *, const VN_Mesh *mesh) {
        // Nothing is written for a bad handle. A caller of eachPolygon that promises a value for
        // those as well must fill its array beforehand, as QLN_polygonGetNbHoles does.
        for (int i = 0; i < call.count; ++i)
            if (call.handles[i].kind != QLN_PART_NONE)
                work(mesh->polygons[call.handles[i].index], i);
        return 0;
    });
}

// Works as eachPolygon does, but for handles of edges, whose records come from vn_meshEdge.
template <class Work>
static int eachEdge(const qln_MeshParts &call, Work work)
{
    return qln_withMeshParts(call, QLN_PART_EDGE, [&](__VN_Elem *, __VN_Model *, const VN_Mesh *mesh) {
        for (int i = 0; i < call.count; ++i)
            if (call.handles[i].kind != QLN_PART_NONE)
                work(vn_meshEdge(mesh, call.handles[i].index), i);
        return 0;
    });
}

// --- edges

int QLN_edgeGetVertexIndices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                             int *startVertex, int *endVertex)
{
    if (const int status = qln_refuseNull("QLN_edgeGetVertexIndices():", {{endVertex, "endVertex:"},
                                                                          {startVertex, "startVertex:"},
                                                                          {sub_el, "sub_el:"},
                                                                          {el, "el:"},
                                                                          {scene, "scn:"}}))
        return status;

    return eachEdge({"QLN_edgeGetVertexIndices():", scene, el, nb, sub_el}, [=](const VN_Edge &edge, int i) {
        startVertex[i] = edge.vertex1;
        endVertex[i] = edge.vertex2;
    });
}

int QLN_edgeGetPolygonIndices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                              int *polygon)
{
    if (const int status =
            qln_refuseNull("QLN_edgeGetPolygonIndices():",
                           {{polygon, "polygon:"}, {sub_el, "sub_el:"}, {el, "el:"}, {scene, "scn:"}}))
        return status;

    return eachEdge({"QLN_edgeGetPolygonIndices():", scene, el, nb, sub_el}, [=](const VN_Edge &edge, int i) {
        // Two places for each edge: the edge of handle 3 fills polygon[6] and polygon[7]. The
        // index is computed as size_t, because twice a large `i` wouldn't fit in an int.
        polygon[2 * size_t(i)] = edge.polygon1;
        polygon[2 * size_t(i) + 1] = edge.polygon2;
    });
}

int QLN_edgeGetNbPolygons(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          int *nbPolygons)
{
    if (const int status =
            qln_refuseNull("QLN_edgeGetNbPolygons():",
                           {{nbPolygons, "nbPolygons:"}, {sub_el, "sub_el:"}, {el, "el:"}, {scene, "scn:"}}))
        return status;

    // Bad handles are skipped later, so their 0 has to be there first. A negative `nb` fills
    // nothing.
    std::fill_n(nbPolygons, std::max(nb, 0), 0);
    return eachEdge({"QLN_edgeGetNbPolygons():", scene, el, nb, sub_el},
                    [=](const VN_Edge &, int i) { nbPolygons[i] = 2; });
}

// --- normals

int QLN_polygonGetNormals(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          QLN_DVector *normal)
{
    if (const int status =
            qln_refuseNull("QLN_polygonGetNormals():",
                           {{normal, "normal:"}, {el, "el:"}, {sub_el, "sub_el:"}, {scene, "scn:"}}))
        return status;

    // Gives the normal of the polygon itself, not those of its corners. So it doesn't return what
    // QLN_polygonSetNormals was given.
    return eachPolygon({"QLN_polygonGetNormals():", scene, el, nb, sub_el},
                       [=](const VN_Polygon &polygon, int i) { qln_putVector(&normal[i], polygon.normal); });
}

namespace
{
// The normals that callers have given to the polygons of a mesh. Polygons keep the normals of their vertices, and
// corners average those of the polygons round them. So without this record a polygon's normal would be lost when its
// neighbour gets one.
struct GivenNormals {
    // Serves as the key: a record is used only for a mesh whose vn_meshState still equals this
    // value. Once the mesh has another state, the normals no longer count.
    uint64_t state; // of the mesh when the normals were given
    std::vector<VN_Vector> normals;
};
} // namespace

// Newest first, and one list for each thread, so no lock is needed. Normals given in one thread
// aren't known in another.
static thread_local std::deque<GivenNormals> givenBefore;

// Gives one normal for each polygon, to start from: those of the record for the mesh's present
// state, or else the polygons' own. A record's vector is moved out, not copied, and
// QLN_polygonSetNormals stores it again after its changes.
static std::vector<VN_Vector> normalsOf(VN_Mesh *mesh)
{
    const uint64_t state = vn_meshState(mesh);
    for (GivenNormals &given : givenBefore)
        if (given.state == state)
            return std::move(given.normals);

    std::vector<VN_Vector> normals;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        normals.push_back(mesh->polygons[i].normal);
    return normals;
}

// Averages the corners of the polygons in `given`. VN_meshComputesVertexNormal takes no normals as
// an argument, so the given ones are put into the polygons for a while and replaced again at the
// end. `normals` must have an entry for each polygon of the mesh.
static void averageCorners(VN_Mesh *mesh, const std::vector<VN_Vector> &normals, int nb,
                           const QLN_SubElem *given)
{
    for (int i = 0; i < mesh->nbPolygons; ++i)
        mesh->polygons[i].normal = normals[i];
    for (int i = 0; i < nb; ++i) {
        if (given[i].kind == QLN_PART_NONE)
            continue;
        const VN_Polygon &polygon = mesh->polygons[given[i].index];
        // Only real corners have a vertex to average at. The separators before holes have a
        // negative one and are passed over.
        for (int k = 0; k < polygon.nbNodes; ++k)
            if (polygon.nodes[k].vertex >= 0)
                VN_meshComputesVertexNormal(mesh, polygon.nodes[k].vertex);
    }
    // The polygons still hold the borrowed normals here. Computing them anew for the whole mesh
    // removes these, while the averaged corners stay.
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
}

int QLN_polygonSetNormals(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          const QLN_DVector *normal)
{
    if (const int status =
            qln_refuseNull("QLN_polygonSetNormals():",
                           {{scene, "scn:"}, {el, "el:"}, {sub_el, "sub_el:"}, {normal, "normal:"}}))
        return status;
    // Checked before the mesh is touched, so one bad number leaves all the polygons as they were.
    if (const int status = qln_refuseInfinite("QLN_polygonSetNormals():", nb, normal))
        return status;

    return qln_withMeshParts(
        {"QLN_polygonSetNormals():", scene, el, nb, sub_el}, QLN_PART_POLYGON,
        [=](__VN_Elem *elem, __VN_Model *model, VN_Mesh *mesh) {
            vn_meshNeedCornerNormals(mesh);
            // Read before the loop below writes any corner, because the record is found by the
            // state that the mesh has now.
            std::vector<VN_Vector> normals = normalsOf(mesh);
            // The normals of corners are about to matter, so the mesh may no longer count as
            // faceted. The cast is there because ~ works on an int.
            mesh->flags &= uint16_t(~VN_MESH_FACETED);
            for (int i = 0; i < nb; ++i) {
                if (sub_el[i].kind == QLN_PART_NONE)
                    continue;
                VN_Polygon &polygon = mesh->polygons[sub_el[i].index];
                const VN_Vector givenNormal = {float(normal[i].x), float(normal[i].y), float(normal[i].z)};
                // Kept for the record and for averageCorners, while the loop below sets the
                // corners at once. If two handles name the same polygon, the later one wins.
                normals[sub_el[i].index] = givenNormal;
                for (int k = 0; k < polygon.nbNodes; ++k)
                    polygon.nodes[k].normal = givenNormal;
            }
            // Without this flag the corners keep exactly the normal that they were given.
            if (mesh->flags & VN_MESH_CREASED)
                averageCorners(mesh, normals, nb, sub_el);
            vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
            elem->dirty = 1;

            constexpr size_t mostMeshes = 8;
            // The state is taken after all changes to the mesh, so that the next call finds this
            // record. Say polygon A gets a normal in one call and its neighbour B in the next: the
            // second call averages their shared corners with A's given normal, not with its
            // computed one.
            givenBefore.push_front({vn_meshState(mesh), std::move(normals)});
            // Cuts off the oldest records at the back. std::min keeps resize from adding empty
            // ones while there are fewer than eight.
            givenBefore.resize(std::min(givenBefore.size(), mostMeshes));
            return 0;
        });
}

// --- corners

int QLN_polygonGetNbCtrlVertices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                 int *nb_vtx)
{
    if (const int status =
            qln_refuseNull("QLN_polygonGetNbCtrlVertices():",
                           {{scene, "scn:"}, {el, "el:"}, {sub_el, "sub_el:"}, {nb_vtx, "nb_vtx:"}}))
        return status;

    // The count includes the separators before holes, so it is just the count that
    // QLN_polygonGetCtrlVertices expects in `nb_vtx`.
    return eachPolygon({"QLN_polygonGetNbCtrlVertices():", scene, el, nb, sub_el},
                       [=](const VN_Polygon &polygon, int i) { nb_vtx[i] = polygon.nbNodes; });
}

int QLN_polygonGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el1,
                               const int *nb_vtx, QLN_SubElem *sub_el2)
{
    const char *function = "QLN_polygonGetCtrlVertices():";
    if (const int status = qln_refuseNull(function, {{scene, "scn:"},
                                                     {el, "el:"},
                                                     {sub_el1, "sub_el1:"},
                                                     {nb_vtx, "nb_vtx:"},
                                                     {sub_el2, "sub_el2:"}}))
        return status;

    return qln_withMeshParts(
        {function, scene, el, nb, sub_el1}, QLN_PART_POLYGON,
        [=](__VN_Elem *, __VN_Model *, const VN_Mesh *mesh) {
            int nbGood = 0;
            bool miscounted = false;
            QLN_SubElem *slots = sub_el2;
            for (int i = 0; i < nb; ++i) {
                QLN_SubElem &polygon = sub_el1[i];
                // `room` is the number of slots that the caller set aside for this polygon. A
                // negative count is taken as none.
                const int room = std::max(nb_vtx[i], 0);
                const bool valid = polygon.kind != QLN_PART_NONE;
                // A bad handle has no corners to count, so its whole room is filled with handles
                // of the kind QLN_PART_NONE.
                const int corners = valid ? mesh->polygons[polygon.index].nbNodes : room;
                // Never writes more than the room, nor more than there are corners. With room for
                // 4 and a triangle, three slots are filled and the fourth is left as it was.
                for (int j = 0; j < std::min(room, corners); ++j) {
                    slots[j] = qln_subElement(el, polygon.geom, polygon.shape,
                                              valid ? QLN_PART_CORNER : QLN_PART_NONE, polygon.index);
                    slots[j].index2 = j;
                }
                // Moves on by the room and not by the corners, so that a wrong count for one
                // polygon doesn't shift the handles of those after it.
                slots += room;
                // A bad handle keeps the status that it already has. For a good one, a wrong count
                // is noted in its status, and it isn't counted as good.
                if (valid) {
                    polygon.status = room == corners ? 0 : int(QLN_ERR_COUNT);
                    miscounted |= room != corners;
                    nbGood += room == corners;
                }
            }
            // Reported once, however many polygons were miscounted. What the call returns is
            // decided by qln_subElementsResult from the number of good ones.
            if (miscounted)
                VN_error(QLN_ERR_COUNT, "QLN_polygonGetCtrlVertices(): Incorrect vertex count given for one "
                                        "or more polygons.");
            return qln_subElementsResult(function, nb, nbGood);
        });
}

int QLN_polygonGetNbHoles(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                          int *nb_holes)
{
    if (const int status =
            qln_refuseNull("QLN_polygonGetNbHoles():",
                           {{scene, "scn:"}, {el, "el:"}, {sub_el, "sub_el:"}, {nb_holes, "nb_holes:"}}))
        return status;

    std::fill_n(nb_holes, std::max(nb, 0), 0);
    return eachPolygon(
        {"QLN_polygonGetNbHoles():", scene, el, nb, sub_el}, [=](const VN_Polygon &polygon, int i) {
            // Each hole is preceded by a node whose vertex is -1, so counting these counts the
            // holes. Nodes with the vertices 0 1 2 3 -1 4 5 6 make one hole.
            nb_holes[i] = int(std::count_if(polygon.nodes, polygon.nodes + polygon.nbNodes,
                                            [](const VN_Node &corner) { return corner.vertex == -1; }));
        });
}

// --- marks

static int getMarks(const char *function, const QLN_Scene *scene, const QLN_Elem *el, int nb,
                    QLN_SubElem *sub_el, short *flags, uint16_t mark)
{
    if (const int status =
            qln_refuseNull(function, {{flags, "flags:"}, {el, "el:"}, {sub_el, "sub_el:"}, {scene, "scn:"}}))
        return status;

    // Gives the bit itself and not 0 or 1, so callers should compare with 0. Places of bad handles
    // keep what the caller had in them.
    return eachPolygon({function, scene, el, nb, sub_el},
                       [=](const VN_Polygon &polygon, int i) { flags[i] = short(polygon.flags & mark); });
}

static int setMarks(const char *function, const QLN_Scene *scene, const QLN_Elem *el, int nb,
                    QLN_SubElem *sub_el, const short *flags, uint16_t mark)
{
    if (const int status =
            qln_refuseNull(function, {{flags, "flags:"}, {el, "el:"}, {sub_el, "sub_el:"}, {scene, "scn:"}}))
        return status;

    return qln_withMeshParts({function, scene, el, nb, sub_el}, QLN_PART_POLYGON,
                             [=](__VN_Elem *, __VN_Model *model, VN_Mesh *) {
                                 // VN_modelNextDefGet keeps its place in `iterator`, which starts
                                 // at 0, and returns null after the last geometry.
                                 int iterator = 0;
                                 while (void *definition = VN_modelNextDefGet(model, &iterator)) {
                                     auto *mesh = static_cast<VN_Mesh *>(definition);
                                     for (int i = 0; i < nb; ++i) {
                                         // The handles were checked against one mesh only. Another
                                         // geometry of the model may have fewer polygons, so the
                                         // index is compared again for each.
                                         if (sub_el[i].kind == QLN_PART_NONE ||
                                             sub_el[i].index >= mesh->nbPolygons)
                                             continue;
                                         uint16_t &marks = mesh->polygons[sub_el[i].index].flags;
                                         // Any value but 0 sets the mark, and 0 clears it. The
                                         // other bits stay as they are.
                                         marks = uint16_t(flags[i] ? marks | mark : marks & ~mark);
                                     }
                                     // Once for each mesh, when all its marks are in place.
                                     VN_meshUpdatePolygonLists(mesh);
                                 }
                                 VN_shwPol = 1; // so that the selected polygons are seen
                                 return 0;
                             });
}

int QLN_polygonGetSelected(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                           short *flags)
{
    return getMarks("QLN_polygonGetSelected:", scene, el, nb, sub_el, flags, VN_POLYGON_SELECTED);
}

int QLN_polygonSetSelected(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                           const short *flags)
{
    return setMarks("QLN_polygonSetSelected:", scene, el, nb, sub_el, flags, VN_POLYGON_SELECTED);
}

int QLN_polygonGetHighlight(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                            short *flags)
{
    return getMarks("QLN_polygonGetHighlight:", scene, el, nb, sub_el, flags, VN_POLYGON_HIGHLIGHTED);
}

int QLN_polygonSetHighlight(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                            const short *flags)
{
    // setMarks only asks whether a value is 0, so what QLN_polygonGetHighlight gave can be passed
    // back as it is.
    return setMarks("QLN_polygonSetHighlight:", scene, el, nb, sub_el, flags, VN_POLYGON_HIGHLIGHTED);
}
