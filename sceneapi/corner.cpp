/*
 * Reads and writes what polygon meshes store at their corners, and makes handles for corners from
 * vertex numbers. Calls that take handles pass through withCorners(), which finds the mesh and
 * checks the handles before any work is done. Normals, texture coordinates and colours then go
 * through eachCorner(), which turns down vertices without a polygon; indices and positions have
 * loops of their own, as such vertices have these too. Readers hand most values to LoopValues,
 * which also supplies those of separators, while writers end in writeCorners(), which marks the
 * model as changed. A value stands in the caller's arrays at the same place as its handle in the
 * list.
 */
#include "sceneapi/corner.h"

#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "core/construction/model_mesh.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "sceneapi/attachment.h"
#include "sceneapi/mesh.h"
#include "sceneapi/mesh_parts.h"
#include "sceneapi/types.h"
#include "sceneapi/vertices.h"

static bool isLoose(const QLN_SubElem &handle)
{
    return handle.index == -1; // a vertex without polygon, by its number
}

// Checks nothing: the handle must have passed isThere() and must not be loose, as index -1 would
// point before the array. The reference leads into the mesh itself, so writers change the mesh
// through it.
static VN_Node &cornerOf(const VN_Mesh *mesh, const QLN_SubElem &handle)
{
    return mesh->polygons[handle.index].nodes[handle.index2];
}

// Takes both forms of handle: index -1 with index2 7 gives vertex 7, while index 3 with index2 7
// gives the vertex at the eighth node of polygon 3. The result is -1 if that node is a separator.
static int vertexOf(const VN_Mesh *mesh, const QLN_SubElem &handle)
{
    return isLoose(handle) ? handle.index2 : cornerOf(mesh, handle).vertex;
}

// The handle must name the same element as the call, since its numbers would otherwise be held
// against the wrong mesh. Negative index2 is refused for both forms at once.
static bool isThere(const QLN_Elem *el, const VN_Mesh *mesh, const QLN_SubElem &handle)
{
    if (handle.kind != QLN_PART_CORNER || handle.ed != el->ed || handle.chapid != el->chapid ||
        handle.elemid != el->elemid || handle.index2 < 0)
        return false;
    // What index2 counts depends on the form: vertices of the mesh for a loose handle, nodes of
    // one polygon for others.
    if (isLoose(handle))
        return handle.index2 < mesh->nbVertices;
    // The polygon number is tested first because the last condition uses it to look up the
    // polygon.
    return handle.index >= 0 && handle.index < mesh->nbPolygons &&
           handle.index2 < mesh->polygons[handle.index].nbNodes;
}

static int verify(const qln_MeshParts &call, const VN_Mesh *mesh)
{
    const QLN_SubElem *first = call.handles, *end = first + call.count;
    // With this flag set, a list of nothing but loose vertices is refused as a whole. std::all_of
    // is also true for an empty list, so that is refused here too.
    if (qln_verifyFlagGet(QLN_VERIFY_MODELS) && std::all_of(first, end, isLoose))
        return VN_error(VN_ERR_SUBELEMENTS, "qln_polygonVerify():");

    return qln_subElementsVerify(
        "polyCtrlVertexVerify():", call.count, call.handles, [&](const QLN_SubElem &handle) {
            return isThere(call.element, mesh, handle)
                       ? 0
                       : VN_error(QLN_ERR_SUBELEMENT, "Vertex Subelement does not belong to Polygon.");
        });
}

// Calls work(element's record, model, mesh) if at least one handle is good. Returns its status, or QLN_ERR_SUBELEMENT
// if that is 0 and some handles are bad.
template <class Work>
static int withCorners(const qln_MeshParts &call, Work work)
{
    return qln_withMeshOfParts(call, [&](__VN_Elem *elem, __VN_Model *model, VN_Mesh *mesh) {
        const int verified = verify(call, mesh);
        // QLN_ERR_SUBELEMENT means that some handles are good, so the work goes ahead: with one
        // bad handle among three, the other two are still served. Any other error ends the call
        // before the mesh is read or changed.
        if (verified != 0 && verified != QLN_ERR_SUBELEMENT)
            return verified;
        const int status = work(elem, model, mesh);
        // An error from the work outranks the one from the check, which is passed on only if the
        // work returned 0.
        return status ? status : verified;
    });
}

// Calls work(corner, place in the arrays) for each corner. `complaint` is the message for vertices without a corner.
template <class Work>
static int eachCorner(const qln_MeshParts &call, const VN_Mesh *mesh, const char *complaint, Work work)
{
    int nbGood = 0;
    bool hasLoose = false;
    for (int i = 0; i < call.count; ++i) {
        QLN_SubElem &handle = call.handles[i];
        // cornerOf() below has no range check, so handles that failed the check must have kind 0
        // by now.
        if (handle.kind == 0)
            continue;
        // The verdict is written into the caller's handle, which lets the caller tell which
        // vertices were left out when the status concerns the whole list.
        handle.status = isLoose(handle) ? VN_ERR_ERROR : VN_ERR_NONE;
        if (isLoose(handle)) {
            hasLoose = true;
            continue;
        }
        // The place is that in the caller's list, not a count of good handles. With a loose handle
        // at 1, the corners at 0 and 2 are passed with 0 and 2.
        work(cornerOf(mesh, handle), i);
        ++nbGood;
    }
    // Reported once, however many loose vertices there are. The status comes from the counts
    // below: five handles, of which one is blank and one loose, give 5 and 3.
    if (hasLoose)
        VN_error(VN_ERR_ERROR, (std::string(call.function) + " " + complaint).c_str());
    return qln_subElementsResult(call.function, call.count, nbGood);
}

// ---- Reading. A separator has no values of its own and reads as the first corner of the loop before it

// Gets the values of corners and separators in their order, and calls put(index, value) for each.
template <class Value, class Put>
class LoopValues
{
  public:
    explicit LoopValues(Put put) : put(put) {}

    // Loops are those of the handle list, not of the mesh. For the corners A, B, a separator, C, D
    // and a separator, the values put are A, B, A, C, D, C. If the list begins in the middle of a
    // loop, the separator reads as the first corner that was listed.
    void addSeparator(int index)
    {
        // Before the first corner there is no value to give. The place is left open, and
        // addCorner() fills it once a corner comes; without any corner it stays unwritten.
        if (hasStart)
            put(index, start);
        isNextStart = true;
    }

    void addCorner(int index, const Value &value)
    {
        // If the first corner comes at place 2, its value also goes to places 0 and 1. The loop
        // does not ask what stood there, so places of blank or loose handles before the first
        // corner are filled as well.
        for (int i = 0; isFirst && i < index; ++i)
            put(i, value); // separators before the first corner have no earlier one to read as
        isFirst = false;

        put(index, value);
        // Later corners of a loop leave the start alone; the next separator needs the first one.
        if (isNextStart)
            start = value;
        hasStart = true;
        isNextStart = false;
    }

  private:
    Put put;
    Value start = {};
    // isNextStart begins as true so that the very first corner opens a loop without a separator
    // before it.
    bool hasStart = false, isNextStart = true, isFirst = true;
};

// For each handle, put(index, value) gets the value that get(corner) returns.
template <class Get, class Put>
static int readCorners(const qln_MeshParts &call, const char *complaint, Get get, Put put)
{
    return withCorners(call, [&](__VN_Elem *, __VN_Model *, const VN_Mesh *mesh) {
        // The type of the values is whatever get() returns; decltype does not call it. The object
        // lives for one call, so no start is carried over to the next list.
        LoopValues<decltype(get(VN_Node())), Put> loops(put);
        return eachCorner(call, mesh, complaint, [&](const VN_Node &corner, int i) {
            // A vertex number of -1 marks a separator among the nodes. Loose handles, which have
            // -1 as their polygon, do not get here, as eachCorner() drops them.
            if (corner.vertex == -1)
                loops.addSeparator(i);
            else
                loops.addCorner(i, get(corner));
        });
    });
}

int qln_polyCtrlVertexGetIndices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                 int *vtx_idx)
{
    if (const int status =
            qln_refuseNull("qln_polyCtrlVertexGetIndices():",
                           {{scene, "scn:"}, {el, "el:"}, {sub_el, "sub_el:"}, {vtx_idx, "vtx_idx:"}}))
        return status;

    // Done before the handles are checked, so that blank and bad ones read as -1, even if the call
    // ends early.
    std::fill_n(vtx_idx, std::max(nb, 0), -1);
    return withCorners({"qln_polyCtrlVertexGetIndices():", scene, el, nb, sub_el},
                       [=](__VN_Elem *, __VN_Model *, const VN_Mesh *mesh) {
                           // Separators keep the -1 of their node here instead of reading as
                           // another corner, and loose handles give their own number.
                           for (int i = 0; i < nb; ++i)
                               if (sub_el[i].kind != 0)
                                   vtx_idx[i] = vertexOf(mesh, sub_el[i]);
                           return 0;
                       });
}

int qln_polyCtrlVertexGetPositions(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                   QLN_DVector *pos)
{
    if (const int status = qln_refuseNull("qln_polyCtrlVertexGetPositions():",
                                          {{scene, "scn:"}, {el, "el:"}, {sub_el, "sub_el:"}, {pos, "pos:"}}))
        return status;

    return withCorners({"qln_polyCtrlVertexGetPositions():", scene, el, nb, sub_el},
                       [=](__VN_Elem *, __VN_Model *, const VN_Mesh *mesh) {
                           const auto put = [=](int i, const VN_Vector &v) { qln_putVector(&pos[i], v); };
                           // Not done by readCorners(), which would turn down loose vertices
                           // although they have a position. A loose vertex counts as a corner here
                           // and can thus be the start that a later separator reads as.
                           LoopValues<VN_Vector, decltype(put)> loops(put);
                           for (int i = 0; i < nb; ++i) {
                               if (sub_el[i].kind == 0)
                                   continue;
                               const int vertex = vertexOf(mesh, sub_el[i]);
                               // This can only be a separator, as isThere() has refused loose
                               // handles with a negative number.
                               if (vertex == -1)
                                   loops.addSeparator(i);
                               else
                                   loops.addCorner(i, mesh->vertices[vertex].position);
                           }
                           return 0;
                       });
}

int qln_polyCtrlVertexGetNormals(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                 QLN_DVector *normal)
{
    if (const int status =
            qln_refuseNull("qln_polyCtrlVertexGetNormals():",
                           {{scene, "scn:"}, {el, "el:"}, {sub_el, "sub_el:"}, {normal, "normal:"}}))
        return status;

    return readCorners(
        {"QLN_ctrlVertexGetNormals():", scene, el, nb, sub_el},
        "Normals are only valid for mesh vertices that belong to at least 1 polygon.",
        [](const VN_Node &corner) { return corner.normal; },
        [=](int i, const VN_Vector &v) { qln_putVector(&normal[i], v); });
}

int qln_polyCtrlVertexGetUVTxtCoords(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                     float *uTxt, float *vTxt)
{
    if (const int status = qln_refuseNull(
            "qln_polyCtrlVertexGetUVTxtCoords():",
            {{scene, "scn:"}, {el, "el:"}, {sub_el, "sub_el:"}, {uTxt, "uTxt:"}, {vTxt, "vTxt:"}}))
        return status;

    // u and v travel as a pair, so a separator gets both from the same corner.
    return readCorners(
        {"QLN_ctrlVertexGetUVTxtCoords():", scene, el, nb, sub_el},
        "UVTxtCoords are only valid for mesh vertices that belong to at least 1 polygon.",
        [](const VN_Node &corner) { return std::pair(corner.u, corner.v); },
        [=](int i, const std::pair<float, float> &uv) {
            uTxt[i] = uv.first;
            vTxt[i] = uv.second;
        });
}

static int refuseNullColours(const qln_MeshParts &call, const unsigned char *red, const unsigned char *green,
                             const unsigned char *blue, const unsigned char *alpha)
{
    return qln_refuseNull(call.function, {{call.scene, "scn:"},
                                          {call.element, "el:"},
                                          {call.handles, "sub_el:"},
                                          {red, "red:"},
                                          {green, "green:"},
                                          {blue, "blue:"},
                                          {alpha, "alpha:"}});
}

int QLN_polyCtrlVertexGetColors(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                unsigned char *red, unsigned char *green, unsigned char *blue,
                                unsigned char *alpha)
{
    const qln_MeshParts call = {"QLN_polyCtrlVertexGetColors():", scene, el, nb, sub_el};
    if (const int status = refuseNullColours(call, red, green, blue, alpha))
        return status;

    return readCorners(
        call, "VertexColors are only valid for mesh vertices that belong to at least 1 polygon.",
        [](const VN_Node &corner) { return corner.color; },
        [=](int i, uint32_t colour) {
            // Red is the lowest byte and alpha the highest: 0x80FF4020 gives red 32, green 64,
            // blue 255 and alpha 128.
            red[i] = uint8_t(colour);
            green[i] = uint8_t(colour >> 8);
            blue[i] = uint8_t(colour >> 16);
            alpha[i] = uint8_t(colour >> 24);
        });
}

// ---- Writing

// set(corner, index) writes one value. finish(model, mesh) comes last and returns whether the other shapes could
// follow.
template <class Set, class Finish>
static int writeCorners(const qln_MeshParts &call, const char *complaint, Set set, Finish finish)
{
    return withCorners(call, [&](__VN_Elem *elem, __VN_Model *model, VN_Mesh *mesh) {
        // Separators are written like other nodes, with the value at their own place; LoopValues
        // plays no part in writing.
        const int status = eachCorner(call, mesh, complaint, set);
        // On this status the model is not marked as changed. Any other status goes on, since
        // corners may have been written even if some handles were turned down.
        if (status == VN_ERR_SUBELEMENTS)
            return status;
        // Comes after the loop because it passes on the finished corners. If it fails, the marks
        // below are still set, as this mesh has already changed, and its error replaces the status
        // of the loop.
        const bool followed = finish(model, mesh);
        vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
        elem->dirty = 1;
        return followed
                   ? status
                   : VN_error(VN_ERR_ERROR,
                              (std::string(call.function) + " Another shape of the model has other polygons")
                                  .c_str());
    });
}

int qln_polyCtrlVertexSetNormals(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                 const QLN_DVector *normal)
{
    if (const int status =
            qln_refuseNull("qln_polyCtrlVertexSetNormals():",
                           {{scene, "scn:"}, {el, "el:"}, {sub_el, "sub_el:"}, {normal, "normal:"}}))
        return status;
    // Tested before the first write, so a refused call leaves the mesh as it was. The test is not
    // given the handles: values at places of blank handles count too.
    if (const int status = qln_refuseInfinite("QLN_ctrlVertexSetNormals():", nb, normal))
        return status;

    return writeCorners(
        {"QLN_ctrlVertexSetNormals():", scene, el, nb, sub_el},
        "Normals can only be set for mesh vertices that belong to at least 1 polygon.",
        [=](VN_Node &corner, int i) {
            corner.normal = {float(normal[i].x), float(normal[i].y), float(normal[i].z)};
        },
        [](__VN_Model *, VN_Mesh *mesh) {
            // Cleared for the whole mesh, even if the normal of a single corner was set. Other
            // shapes are not touched, so there is nothing that could fail to follow.
            mesh->flags &= uint16_t(~(VN_MESH_FACETED | VN_MESH_CREASED));
            return true;
        });
}

// The numbers are passed as the last argument, so their order matters: COPY_COLOURS is 2.
enum { COPY_COORDINATES = 1, COPY_COLOURS }; // of VN_meshUpdateDefinitions

int QLN_polyCtrlVertexSetUVTxtCoords(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                     const float *uTxt, const float *vTxt)
{
    if (const int status = qln_refuseNull(
            "QLN_polyCtrlVertexSetUVTxtCoords():",
            {{scene, "scn:"}, {el, "el:"}, {sub_el, "sub_el:"}, {uTxt, "uTxt:"}, {vTxt, "vTxt:"}}))
        return status;
    // Both arrays are tested before either is used; a bad v would otherwise be found after u had
    // been written.
    for (const float *coordinates : {uTxt, vTxt})
        if (const int status = qln_refuseInfinite("QLN_ctrlVertexSetUVTxtCoords():", nb, coordinates))
            return status;

    return writeCorners(
        {"QLN_ctrlVertexSetUVTxtCoords():", scene, el, nb, sub_el},
        "UVTxtCoords can only be set for mesh vertices that belong to at least 1 polygon.",
        [=](VN_Node &corner, int i) {
            corner.u = uTxt[i];
            corner.v = vTxt[i];
        },
        [](__VN_Model *model, VN_Mesh *mesh) {
            // The function returns 0 on failure, which writeCorners() turns into its error about
            // another shape.
            return VN_meshUpdateDefinitions(model, mesh, COPY_COORDINATES) != 0;
        });
}

int QLN_polyCtrlVertexSetColors(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                const unsigned char *red, const unsigned char *green,
                                const unsigned char *blue, const unsigned char *alpha)
{
    const qln_MeshParts call = {"QLN_polyCtrlVertexSetColors():", scene, el, nb, sub_el};
    if (const int status = refuseNullColours(call, red, green, blue, alpha))
        return status;

    return writeCorners(
        call, "VertexColors can only be set for mesh vertices that belong to at least 1 polygon.",
        [=](VN_Node &corner, int i) {
            // The inverse of the reading above: red 32, green 64, blue 255 and alpha 128 give
            // 0x80FF4020. The bytes are widened first, as they would otherwise be shifted as
            // signed int, where an alpha of 128 or more does not fit.
            corner.color =
                uint32_t(alpha[i]) << 24 | uint32_t(blue[i]) << 16 | uint32_t(green[i]) << 8 | red[i];
        },
        [](__VN_Model *model, VN_Mesh *mesh) {
            return VN_meshUpdateDefinitions(model, mesh, COPY_COLOURS) != 0;
        });
}

// ---- Coordinates from a projection

static bool hasTexture(const __VN_Model *model, const __VN_LclMap *texture)
{
    // A texture can hang on the model itself or on one of its materials, whose places in the array
    // may be null.
    if (vn_textureChainHolds(model->txt, texture))
        return true;
    for (int i = 0; i < model->nbMtrl; ++i)
        if (model->mtrl[i] && vn_textureChainHolds(model->mtrl[i]->texture2D, texture))
            return true;
    return false;
}

// The three methods listed here cannot be turned into coordinates, and the caller answers them
// with VN_ERR_UV_CONVERT.
static bool isProjected(const __VN_LclMap *texture)
{
    return texture->method != VN_T2D_UV && texture->method != VN_T2D_TRACED_REFLECTION &&
           texture->method != VN_T2D_REFLECTION;
}

// Where the corners of each polygon begin in an array of all corners
static std::vector<int64_t> cornerStarts(const VN_Mesh *mesh)
{
    // A running sum with one entry more than there are polygons: polygons of 4, 3 and 5 nodes give
    // 0, 4, 7, 12. The last entry is the total. The sums are 64 bits wide because many polygons
    // together can exceed an int.
    std::vector<int64_t> starts(size_t(mesh->nbPolygons) + 1);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        starts[size_t(i) + 1] = starts[size_t(i)] + mesh->polygons[i].nbNodes;
    return starts;
}

int QLN_polyCtrlVertexComputeUVTxtCoords(const QLN_Scene *scene, const QLN_Elem *el, const QLN_Elem *t2d,
                                         int nb, QLN_SubElem *sub_el, float *uTxt, float *vTxt)
{
    if (const int status = qln_refuseNull("QLN_polyCtrlVertexComputeUVTxtCoords():", {{scene, "scn:"},
                                                                                      {el, "el:"},
                                                                                      {t2d, "t2d:"},
                                                                                      {sub_el, "sub_el:"},
                                                                                      {uTxt, "uTxt:"},
                                                                                      {vTxt, "vTxt:"}}))
        return status;

    const char *function = "QLN_polyctrlVertexComputeUVTxtCoords()";
    const qln_MeshParts call = {"QLN_ctrlVertexComputeUVTxtCoords():", scene, el, nb, sub_el};
    const qln_AttachmentCall attachmentCall = {"QLN_polyCtrlVertexComputeUVTxtCoords():", scene, el, t2d};
    return qln_withAttachment<__VN_Model>(
        attachmentCall, qln_elemGetModel, "el:", qln_texture2DKind,
        [&](__VN_Elem *, __VN_Model *, __VN_LclMap *texture) {
            return withCorners(call, [&](__VN_Elem *, __VN_Model *model, const VN_Mesh *) {
                // The texture was found by its own handle, which does not tie it to this model, so
                // that is checked here.
                if (!hasTexture(model, texture))
                    return VN_error(VN_ERR_UNRELATED_TEXTURE, function);
                if (!isProjected(texture))
                    return VN_error(VN_ERR_UV_CONVERT, function);
                // The array belongs to this call and has to be released with free(), which the
                // pointer does on each way out.
                const std::unique_ptr<float, decltype(&free)> coordinates(
                    VN_meshGetUVTextureProjection(model, texture, /*ofWorkingCopy=*/0), free);
                if (!coordinates)
                    return VN_error(VN_ERR_ERROR, "QLN_polyctrlVertexComputeUVTxtCoords(): Internal Error.");

                // The coordinates are those of the first shape, which may have fewer polygons than the shape that the
                // caller asks about.
                const auto *first =
                    static_cast<const VN_Mesh *>(QLN_modelGetData(model, QLN_GEOM_SHAPE, /*index=*/0));
                const std::vector<int64_t> starts = cornerStarts(first);
                int nbGood = 0;
                for (int i = 0; i < nb; ++i) {
                    QLN_SubElem &handle = sub_el[i];
                    if (handle.kind == 0)
                        continue;
                    // withCorners() checked the handle against the shape that was asked about, so
                    // its numbers have to be tested again for the first shape. A polygon that the
                    // first shape lacks gets VN_ERR_ERROR in its handle, and its places in uTxt
                    // and vTxt are not written.
                    const bool isCorner = !isLoose(handle) && handle.index < first->nbPolygons &&
                                          handle.index2 < first->polygons[handle.index].nbNodes;
                    handle.status = isCorner ? VN_ERR_NONE : VN_ERR_ERROR;
                    if (!isCorner)
                        continue;
                    // Two floats for each corner. With polygons of 4, 3 and 5 nodes, index 2 and
                    // index2 1 give 2 * (7 + 1) = 16, so u is float 16 and v is float 17.
                    const float *uv = coordinates.get() + 2 * (starts[size_t(handle.index)] + handle.index2);
                    uTxt[i] = uv[0];
                    vTxt[i] = uv[1];
                    ++nbGood;
                }
                return qln_subElementsResult(call.function, nb, nbGood);
            });
        });
}

// ---- From vertices to corners

int qln_meshGetCtrlVertices(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index,
                            int count, const int *indices, QLN_SubElem *sub_el)
{
    if (const int status =
            qln_refuseNull("qln_meshGetCtrlVertices():",
                           {{scene, "scn:"}, {el, "el:"}, {indices, "indices:"}, {sub_el, "sub_el:"}}))
        return status;

    return qln_withModel(scene, el, [&](__VN_Elem *, __VN_Model *model) {
        // Has to come before the cast below: the data comes without a type, and the model's type
        // is what tells that it is a mesh.
        if (model->type != VN_MODELTYPE_MESH)
            return VN_error(QLN_ERR_ELEMENT_KIND, "qln_meshVerify(): Model is not a Mesh");
        const auto *mesh = static_cast<const VN_Mesh *>(QLN_modelGetData(model, geom, index));
        if (!mesh)
            return int(VN_ERR_ELEMENT);

        // The first corner at each vertex
        std::vector<std::pair<int, int>> corners(size_t(mesh->nbVertices), {-1, -1});
        // Runs backwards so that the lowest corner is written last and stays. If vertex 5 is used
        // by node 2 of polygon 0 and node 1 of polygon 3, the entry is first 3, 1 and then 0, 2.
        for (int i = mesh->nbPolygons - 1; i >= 0; --i)
            for (int j = mesh->polygons[i].nbNodes - 1; j >= 0; --j) {
                const int vertex = mesh->polygons[i].nodes[j].vertex;
                // Also keeps out separators, whose -1 is no place in the array.
                if (vertex >= 0 && vertex < mesh->nbVertices)
                    corners[size_t(vertex)] = {i, j};
            }

        for (int i = 0; i < count; ++i) {
            const int vertex = indices[i];
            const bool isUsed =
                vertex >= 0 && vertex < mesh->nbVertices && corners[size_t(vertex)].first != -1;
            // A vertex that no polygon uses becomes a loose handle, with -1 as its polygon and its
            // own number in index2: vertex 9 gives -1, 9. Numbers out of range get the same form
            // and are not reported here; isThere() turns them down when the handle is used.
            sub_el[i] =
                qln_subElement(el, geom, index, QLN_PART_CORNER, isUsed ? corners[size_t(vertex)].first : -1);
            sub_el[i].index2 = isUsed ? corners[size_t(vertex)].second : vertex;
        }
        return 0;
    });
}
