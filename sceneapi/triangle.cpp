/*
 * Answers queries about the triangles that a model already has for rendering: their materials,
 * their corners, and the indices, positions, normals and texture coordinates of those corners.
 * Handles hold numbers and no pointers, so each query goes through withTriangles(), which tests
 * them against the model's render arrays before an array is read with them. Texture queries pass
 * through withPairs() as well, which has the coordinates made first. Nothing here makes triangles,
 * so QLN_modelGetTriangles() has to come before.
 */
#include "sceneapi/triangle.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/subelement.h"
#include "sceneapi/vertices.h"

// Tests that each handle names this very element, has the expected kind and has an index inside
// renTri. The corner number index2 counts only for corners, where it must be 0, 1 or 2. With 12
// triangles, index 11 passes and index 12 gives QLN_ERR_SUBELEMENT.
static int verify(const char *function, const QLN_Elem *el, const __VN_Model *model, int kind, int nb,
                  QLN_SubElem *handles)
{
    return qln_subElementsVerify(function, nb, handles, [=](const QLN_SubElem &handle) {
        const bool belongs = handle.ed == el->ed && handle.chapid == el->chapid &&
                             handle.elemid == el->elemid && handle.kind == kind && handle.index >= 0 &&
                             handle.index < model->nbRenTri &&
                             (kind == QLN_PART_TRIANGLE || (handle.index2 >= 0 && handle.index2 <= 2));
        return belongs ? 0 : int(QLN_ERR_SUBELEMENT);
    });
}

// Calls work(model) if there are triangles and at least one handle is good. Returns its status, or QLN_ERR_SUBELEMENT
// if that is 0 and some handles are bad.
template <class Work>
static int withTriangles(const QLN_Scene *scn, const QLN_Elem *el, int kind, int nb, QLN_SubElem *handles,
                         Work work)
{
    return qln_withModel(scn, el, [&](__VN_Elem *, __VN_Model *model) {
        // This comes before the handles are tested, because their indexes mean nothing without the
        // arrays.
        if (!model->renTri || !model->renVrt)
            return VN_error(QLN_ERR_NO_TRIANGLES,
                            "Tesselation is invalid or out of date with respect to the model");
        const int verified =
            verify(kind == QLN_PART_TRIANGLE ? "triangleVerify(): " : "triangleCtrlVertexVerify(): ", el,
                   model, kind, nb, handles);
        // QLN_ERR_SUBELEMENT means that some handles are still usable, so the work goes on with
        // those, and each loop has to skip handles without a kind. Another failure ends the call
        // here.
        if (verified != 0 && verified != QLN_ERR_SUBELEMENT)
            return verified;
        const int status = work(model);
        return status ? status : verified;
    });
}

// Expects as many handles as the model has triangles. With another number it fills the entries
// that both counts cover and returns QLN_ERR_COUNT, which then takes precedence over
// QLN_ERR_SUBELEMENT from bad handles.
int QLN_triangleGetMaterials(const QLN_Scene *scn, const QLN_Elem *el, int nbTriangles,
                             QLN_SubElem *triangles, QLN_Elem *materials)
{
    if (const int status =
            qln_refuseNull("QLN_triangleGetMaterials(): ",
                           {{scn, "scn:"}, {el, "el1:"}, {triangles, "triangles:"}, {materials, "el2:"}}))
        return status;

    return withTriangles(scn, el, QLN_PART_TRIANGLE, nbTriangles, triangles, [=](const __VN_Model *model) {
        std::unordered_map<__VN_Material *, int> indexes; // there are few materials and many triangles
        for (int i = 0; i < std::min(nbTriangles, model->nbRenTri); ++i) {
            // The entry in `materials` stays as the caller left it, so results keep the same
            // positions as their handles.
            if (triangles[i].kind == QLN_PART_NONE)
                continue;
            __VN_Material *material = model->renTri[triangles[i].index].material;
            // The index of a material is looked up only when the material first occurs; later
            // triangles take it from the map. A null material is put in with -1 and keeps that
            // value, which becomes the `elemid` that tells the caller there is no material.
            const auto [entry, isNew] = indexes.try_emplace(material, -1);
            if (isNew && material)
                entry->second = vn_indexOf(vn_elementOf(material));
            QLN_elemInit(&materials[i], el->ed, scn->chapIds.id[VN_CHAP_MATERIALS], entry->second,
                         /*groupid=*/-1);
        }
        return nbTriangles == model->nbRenTri ? 0 : VN_error(QLN_ERR_COUNT, "Incorrect triangle count given");
    });
}

// The triangles may be any selection in any order, since their number isn't compared with that of
// the model. `ctrl_vertices` needs room for three times nbTriangles.
int QLN_triangleGetCtrlVertices(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                                int nbTriangles, QLN_SubElem *triangles, QLN_SubElem *ctrl_vertices)
{
    if (const int status = qln_refuseNull(
            "QLN_triangleGetCtrlVertices(): ",
            {{scn, "scn:"}, {el, "el:"}, {triangles, "triangles:"}, {ctrl_vertices, "ctrl_vertices:"}}))
        return status;

    return withTriangles(scn, el, QLN_PART_TRIANGLE, nbTriangles, triangles, [=](const __VN_Model *) {
        for (int i = 0; i < nbTriangles; ++i)
            for (int corner = 0; corner < 3; ++corner) {
                // Corners of triangle i take the places from 3 * i on, so corner 1 of triangle 2
                // is at 7. The sum is done in size_t, so a large number of triangles can't
                // overflow int.
                QLN_SubElem &handle = ctrl_vertices[3 * size_t(i) + size_t(corner)];
                // A triangle without a kind still fills its three places, but with kind 0. The
                // corner queries skip such handles, and the places of the other triangles don't
                // shift.
                handle = qln_subElement(el, geom, index, triangles[i].kind ? QLN_PART_TRIANGLE_CORNER : 0,
                                        triangles[i].index);
                handle.index2 = corner;
            }
        return 0;
    });
}

// ---- Corners

static const VN_RVertex *vertexOf(const __VN_Model *model, const QLN_SubElem &corner)
{
    // Reads both arrays without a test, so the corner must have passed verify() and still have a
    // kind.
    return model->renTri[corner.index].vertex[corner.index2];
}

// Gives the position of each corner's vertex in the model's renVrt array, which is also the order
// in which QLN_modelGetTriVertices() lists positions. Corners that point to the same vertex get
// the same number, and a corner without a kind gets -1.
int qln_triCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                                int *vtx_idx)
{
    if (const int status =
            qln_refuseNull("qln_triCtrlVertexGetIndices(): ",
                           {{scn, "scn:"}, {el, "el:"}, {vertices, "vertices:"}, {vtx_idx, "vtx_idx:"}}))
        return status;

    return withTriangles(scn, el, QLN_PART_TRIANGLE_CORNER, nb, vertices, [=](const __VN_Model *model) {
        // The vertex pointers of triangles point into renVrt, so the difference of the pointers is
        // the index.
        for (int i = 0; i < nb; ++i)
            vtx_idx[i] = vertices[i].kind ? int(vertexOf(model, vertices[i]) - model->renVrt) : -1;
        return 0;
    });
}

// Does the work for positions and normals alike; `member` selects which vector of the vertex is
// read. Only x, y and z are written, so w keeps the caller's value, and so does the whole entry of
// a corner without a kind.
static int getVectors(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                      QLN_DVector *result, VN_Vector VN_RVertex::*member)
{
    return withTriangles(scn, el, QLN_PART_TRIANGLE_CORNER, nb, vertices, [=](const __VN_Model *model) {
        for (int i = 0; i < nb; ++i)
            if (vertices[i].kind) {
                const VN_Vector &vector = vertexOf(model, vertices[i])->*member;
                result[i].x = vector.x;
                result[i].y = vector.y;
                result[i].z = vector.z;
            }
        return 0;
    });
}

int qln_triCtrlVertexGetPositions(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                                  QLN_DVector *pos)
{
    const int status = qln_refuseNull("qln_triCtrlVertexGetPositions(): ",
                                      {{scn, "scn:"}, {el, "el:"}, {vertices, "vertices:"}, {pos, "pos:"}});
    // Null arguments are refused here and not in getVectors(), so that the message carries the
    // name of the public function and of its own argument.
    return status ? status : getVectors(scn, el, nb, vertices, pos, &VN_RVertex::position);
}

int qln_triCtrlVertexGetNormals(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                                QLN_DVector *normals)
{
    const int status =
        qln_refuseNull("qln_triCtrlVertexGetNormals(): ",
                       {{scn, "scn:"}, {el, "el:"}, {vertices, "vertices:"}, {normals, "normals:"}});
    return status ? status : getVectors(scn, el, nb, vertices, normals, &VN_RVertex::normal);
}

// ---- Texture coordinates: a vertex has a pair for each texture of its triangle's material, then for each of the model

static int chainLength(const __VN_LclMap *first)
{
    int count = 0;
    for (; first; first = first->next)
        ++count;
    return count;
}

// Gives the place of a texture in a chain, counted from 0, or -1 if the handle can't be resolved
// or the texture isn't in the chain. Textures are compared by address, so an equal copy doesn't
// count, and the first match wins. The place is also the offset of the texture's pair within its
// group of pairs at a vertex.
static int indexIn(const __VN_LclMap *first, const QLN_Elem &texture)
{
    __VN_Elem *elem = nullptr;
    if (QLN_elemQLN2VANT(&texture, &elem) || !elem)
        return -1;
    for (int index = 0; first; first = first->next, ++index)
        if (vn_texture2DOf(elem) == first)
            return index;
    return -1;
}

// Calls work(model) once the model has coordinates for its present textures.
template <class Work>
static int withPairs(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *corners, Work work)
{
    // The coordinates are made after the handles are tested and before `work` reads them. Handles
    // stay usable through this because they name triangles by number.
    return withTriangles(scn, el, QLN_PART_TRIANGLE_CORNER, nb, corners, [&](__VN_Model *model) {
        const int status = qln_makeTextureVertices(scn, model);
        return status ? status : work(model);
    });
}

// Writes the pairs one after another, corner by corner, without gaps for corners that have none.
// The caller must know the total beforehand, as it is compared at the end.
int qln_triCtrlVertexGetAllLocalUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nbVertices,
                                            QLN_SubElem *ctrl_vertices, int nbTxtCoords, float *uTxt,
                                            float *vTxt)
{
    if (const int status =
            qln_refuseNull("qln_triCtrlVertexGetLocalUVTxtCoords(): ", {{scn, "scn:"},
                                                                        {el, "el:"},
                                                                        {ctrl_vertices, "ctrl_vertices:"},
                                                                        {uTxt, "uTxt:"},
                                                                        {vTxt, "vTxt:"}}))
        return status;

    return withPairs(scn, el, nbVertices, ctrl_vertices, [=](const __VN_Model *model) {
        int total = 0;
        for (int i = 0; i < nbVertices; ++i) {
            if (ctrl_vertices[i].kind == QLN_PART_NONE)
                continue;
            const __VN_Material *material = model->renTri[ctrl_vertices[i].index].material;
            const __VN_Tcoord *pairs = vertexOf(model, ctrl_vertices[i])->tcoords;
            // Only the pairs of the material's textures are taken. Those of the model's own
            // textures follow them at the same vertex and are left out.
            const int count = material && pairs ? chainLength(material->texture2D) : 0;
            // `total` goes on counting when the arrays are full, so that the comparison below sees
            // the real number. Two corners with 2 textures each make 4 pairs: if nbTxtCoords is 3,
            // the first 3 are written and the result is QLN_ERR_COUNT.
            for (int j = 0; j < count; ++j, ++total)
                if (total < nbTxtCoords) {
                    uTxt[total] = pairs[j].u;
                    vTxt[total] = pairs[j].v;
                }
        }
        return total == nbTxtCoords
                   ? 0
                   : VN_error(QLN_ERR_COUNT,
                              "qln_triCtrlVertexGetLocalUVTxtCoords(): Wrong count given for number "
                              "of texture coordinates");
    });
}

int QLN_triCtrlVertexGetLocalUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nbVertices,
                                         QLN_SubElem *ctrl_vertices, int nbTriangles, QLN_SubElem *triangles,
                                         int *nb_local_txt, QLN_Elem *textures, float *uTxt, float *vTxt)
{
    if (const int status =
            qln_refuseNull("QLN_triCtrlVertexGetLocalUVTxtCoords(): ", {{scn, "scn:"},
                                                                        {el, "el:"},
                                                                        {ctrl_vertices, "ctrl_vertices:"},
                                                                        {triangles, "triangles:"},
                                                                        {nb_local_txt, "nb_local_txt:"},
                                                                        {textures, "textures:"},
                                                                        {uTxt, "uTxt:"},
                                                                        {vTxt, "vTxt:"}}))
        return status;

    const auto read = [=](const __VN_Model *model) {
        // The textures that the caller names, by the number of the triangle
        std::unordered_map<int, std::pair<const QLN_Elem *, int>> asked;
        // `textures` is one flat list, divided by nb_local_txt. With counts 2 and 1, the first
        // triangle gets textures[0] and textures[1], and the second gets textures[2]. A negative
        // count is taken as 0.
        const QLN_Elem *first = textures;
        for (int k = 0; k < nbTriangles; ++k) {
            // If a triangle is named twice, the first naming holds. `first` moves on all the same,
            // so that the textures of later triangles are still found at the right place.
            asked.try_emplace(triangles[k].index, first, std::max(nb_local_txt[k], 0));
            first += std::max(nb_local_txt[k], 0);
        }

        size_t index = 0;
        for (int i = 0; i < nbVertices; ++i) {
            const QLN_SubElem &corner = ctrl_vertices[i];
            const __VN_Tcoord *pairs = corner.kind ? vertexOf(model, corner)->tcoords : nullptr;
            // A corner without coordinates takes no places in the output, so the pairs of the next
            // corner follow directly.
            if (!pairs)
                continue;
            const auto entry = asked.find(corner.index);
            // Each usable corner needs its triangle among `triangles`, because that is where the
            // names of its textures come from. Pairs written for earlier corners remain.
            if (entry == asked.end())
                return VN_error(QLN_ERR_SUBELEMENT, "Could not find triangle for control vertex");
            const __VN_Material *material = model->renTri[corner.index].material;
            // `index` also moves on when a texture isn't found, so the pair of that texture keeps
            // its place and its old values. A missing material is an error only if at least one
            // texture is asked for.
            for (int j = 0; j < entry->second.second; ++j, ++index) {
                if (!material)
                    return VN_error(QLN_ERR_NO_MATERIAL, "Model has no material");
                const int pair = indexIn(material->texture2D, entry->second.first[j]);
                if (pair < 0)
                    continue;
                uTxt[index] = pairs[pair].u;
                vTxt[index] = pairs[pair].v;
            }
        }
        return 0;
    };
    // There are two lists of handles to test, so the calls are nested: triangles outside, corners
    // inside. `read` runs only if each list has a usable handle, and a failure from the corners
    // takes precedence over one from the triangles.
    return withTriangles(scn, el, QLN_PART_TRIANGLE, nbTriangles, triangles,
                         [&](__VN_Model *) { return withPairs(scn, el, nbVertices, ctrl_vertices, read); });
}

int QLN_triCtrlVertexGetGlobalUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nbVertices,
                                          QLN_SubElem *ctrl_vertices, int nbTextures, QLN_Elem *textures,
                                          float *uTxt, float *vTxt)
{
    if (const int status =
            qln_refuseNull("QLN_triCtrlVertexGetGlobalUVTxtCoords(): ", {{scn, "scn:"},
                                                                         {el, "el:"},
                                                                         {ctrl_vertices, "ctrl_vertices:"},
                                                                         {textures, "textures:"},
                                                                         {uTxt, "uTxt:"},
                                                                         {vTxt, "vTxt:"}}))
        return status;

    return withPairs(scn, el, nbVertices, ctrl_vertices, [=](const __VN_Model *model) {
        std::vector<int> indexes;
        // The places of the model's textures are the same for all corners, so they are looked up
        // once. A texture that isn't found stays in the list as -1 to hold its place in the
        // output.
        for (int j = 0; j < nbTextures; ++j)
            indexes.push_back(indexIn(model->txt, textures[j]));

        int nbGood = 0;
        size_t index = 0;
        for (int i = 0; i < nbVertices; ++i) {
            const __VN_Tcoord *pairs =
                ctrl_vertices[i].kind ? vertexOf(model, ctrl_vertices[i])->tcoords : nullptr;
            // Such a corner isn't counted in nbGood and takes no places in the output.
            if (!pairs || indexes.empty())
                continue;
            ++nbGood;
            const __VN_Material *material = model->renTri[ctrl_vertices[i].index].material;
            const int nbLocal = material ? chainLength(material->texture2D) : 0;
            for (const int pair : indexes) {
                if (pair >= 0) {
                    // Pairs of the material's textures come first at a vertex, so their number is
                    // the offset to those of the model. With 2 textures in the material, the
                    // model's second texture (pair 1) is read from pairs[3]. The offset can differ
                    // from corner to corner, as triangles have their own materials.
                    uTxt[index] = pairs[nbLocal + pair].u;
                    vTxt[index] = pairs[nbLocal + pair].v;
                }
                ++index;
            }
        }
        // Corners can pass the test of handles and still lack coordinates, so the result is worked
        // out again from the corners that were really read.
        return qln_subElementsResult("QLN_triCtrlVertexGetGlobalUVTxtCoords(): ", nbVertices, nbGood);
    });
}
