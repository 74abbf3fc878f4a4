// The triangles that a model is rendered with

#include <algorithm>

#include "core/database/elemdict.h"
#include "core/deform/metaball.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "core/render/frame.h"
#include "core/system/temporary_value.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/subelement.h"
#include "sceneapi/vertices.h"

// Sets *count only for types that have triangles; for others it returns QLN_ERR_LINES_ONLY without
// reporting. Callers therefore set their count to 0 first. `geometry` must be of the class that
// `type` stands for, since the casts don't check it.
static int countTriangles(VN_ModelType type, void *geometry, int *count)
{
    switch (type) {
    case VN_MODELTYPE_META_SYSTEM: {
        auto *system = static_cast<VN_MetaSystem *>(geometry);
        // The polygons of a metaball system belong to its computed surface, so that is requested
        // before nbPolygons is read.
        VN_metaSysGetSurface(system, VN_META_WITHOUT_NORMALS, VN_META_FINE_STEP);
        *count = system->nbPolygons;
        return 0;
    }
    case VN_MODELTYPE_MESH:
        *count = VN_meshNbTriangles(static_cast<VN_Mesh *>(geometry));
        return 0;
    case VN_MODELTYPE_PATCH:
        *count = VN_patchNbTriangles(static_cast<VN_Patch *>(geometry));
        return 0;
    case VN_MODELTYPE_FACE:
        *count = VN_faceNbTriangles(static_cast<VN_Face *>(geometry));
        return 0;
    case VN_MODELTYPE_NURBS_SURFACE:
        *count = VN_nurbsSrfNoTriangles(static_cast<VN_NurbsSrf *>(geometry));
        return 0;
    default:
        return QLN_ERR_LINES_ONLY;
    }
}

// A metaball system is taken as a whole, so `which` and `index` have no effect on it. For other
// types they select the geometry, and callers answer a null result with VN_ERR_ELEMENT.
static void *geometryOf(__VN_Model *model, VN_GeomType which, int index)
{
    return model->type == VN_MODELTYPE_META_SYSTEM ? model->definition : VN_modelGetData(model, which, index);
}

int QLN_modelGetNbTriangles(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                            int *count)
{
    if (const int status = qln_refuseNull("QLN_modelGetNbTriangles():",
                                          {{scene, "scn:"}, {element, "el:"}, {count, "nb_triangles:"}}))
        return status;

    *count = 0;
    // Counts from the geometry and leaves the render arrays alone, so it also works before
    // triangles are made.
    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        void *geometry = geometryOf(model, which, index);
        return geometry ? countTriangles(model->type, geometry, count) : int(VN_ERR_ELEMENT);
    });
}

// Also clears all models below, and those that follow this one among its brothers.
static void clearTriangles(__VN_Model *first)
{
    // Brothers are handled by the loop and only sons by recursion, so the depth of the stack
    // follows the levels of the hierarchy and not the number of models.
    for (__VN_Model *model = first; model; model = model->brother) {
        vn_freeRenderArrays(model);
        clearTriangles(model->son);
    }
}

// Handles of triangles that the caller still has name nothing after this, until
// QLN_modelGetTriangles() makes triangles again.
int QLN_modelClearTriangles(const QLN_Scene *scene, const QLN_Elem *element)
{
    if (const int status = qln_refuseNull("QLN_modelClearTriangles(): ", {{scene, "scn:"}, {element, "el:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        clearTriangles(model);
        return 0;
    });
}

// Calls work() while the model has the materials and textures that it inherits. Returns QLN_ERR_NO_MATERIAL if it has
// no material.
template <class Work>
static int withLooks(__VN_Model *model, Work work)
{
    VN_ElemDict *dict = vn_currentDict();
    // The count starts from 0 each time, otherwise every call would add the model's textures once
    // more.
    model->nbTxt = 0;
    for (const __VN_LclMap *texture = model->txt; texture; texture = texture->next)
        ++model->nbTxt;
    VN_initTxtCnt(dict); // counts the textures of materials
    VN_propagate(dict);
    VN_setUvWrapFlags(dict);

    // Has to be read before VN_renExit(), which takes away inherited materials again. A model
    // whose only material comes from its parent would otherwise seem to have none.
    const bool hasMaterial = model->nbMtrl > 0;
    if (hasMaterial)
        work();
    // Runs with or without a material, because VN_propagate() has handed things down in both
    // cases.
    VN_renExit(nullptr, /*freeCoords=*/0); // removes what was inherited
    return hasMaterial ? 0 : VN_error(QLN_ERR_NO_MATERIAL, "Model has no material");
}

static int requireTriangles(const __VN_Model *model)
{
    return model->renTri && model->renVrt
               ? 0
               : VN_error(QLN_ERR_NO_TRIANGLES,
                          "Tesselation is invalid or out of date with respect to the model");
}

// Makes the render arrays for one geometry of the model. The steps inside withLooks() return no
// status, so success is judged afterwards by whether the arrays exist.
static int triangulate(__VN_Model *model, void *geometry)
{
    const int status = withLooks(model, [=] {
        // VN_makeVertices() takes the model and not a geometry, so the chosen geometry stands in
        // as the model's definition until the end of this block. For a metaball system it is the
        // definition itself and nothing changes.
        const TemporaryValue shown(model->definition, geometry);
        VN_makeVertices(model, /*detail=*/-1); // -1: the surface's own detail
        // Needs the vertices from the step before, as it gives them their texture coordinates.
        VN_textureVerts(model);
    });
    return status ? status : requireTriangles(model);
}

// Renews the texture coordinates of triangles that exist, and fails with QLN_ERR_NO_TRIANGLES if
// there are none. The scene is made current first because withLooks() works on the current
// dictionary.
int qln_makeTextureVertices(const QLN_Scene *scene, __VN_Model *model)
{
    if (const int status = qln_refuseNull("qln_makeTextureVertices():", {{scene, "scn:"}, {model, "mdl:"}}))
        return status;
    return qln_inScene(scene, [=] {
        const int status = requireTriangles(model);
        return status ? status : withLooks(model, [=] { VN_textureVerts(model); });
    });
}

int QLN_modelGetTriangles(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                          int count, QLN_SubElem *triangles)
{
    if (const int status = qln_refuseNull("QLN_modelGetTriangles():",
                                          {{scene, "scn:"}, {element, "el:"}, {triangles, "triangles:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        void *geometry = geometryOf(model, which, index);
        int expected = 0;
        if (!geometry)
            return int(VN_ERR_ELEMENT);
        // The number itself isn't used further. The call refuses types without triangles, and it
        // does so before anything is cleared, so a refused request leaves existing triangles as
        // they were.
        if (const int status = countTriangles(model->type, geometry, &expected))
            return status;

        // Triangles of the models below and of the brothers that follow go as well, and only this
        // model gets new ones.
        clearTriangles(model);
        if (const int status = triangulate(model, geometry))
            return status;
        // With 12 triangles and a count of 10, the first 10 handles are filled and the result is
        // QLN_ERR_COUNT. The triangles stay made, so the caller can ask again with the right
        // count.
        for (int i = 0; i < std::min(count, model->nbRenTri); ++i)
            triangles[i] = qln_subElement(element, which, index, QLN_PART_TRIANGLE, i);
        return count == model->nbRenTri ? 0 : VN_error(QLN_ERR_COUNT, "Incorrect triangle count given");
    });
}

// --- their corners

int QLN_modelGetNbTriVertices(const QLN_Scene *scene, const QLN_Elem *element, int *count)
{
    if (const int status = qln_refuseNull("QLN_modelGetNbTriVertices():",
                                          {{scene, "scn:"}, {element, "el:"}, {count, "nb_tri_vertices:"}}))
        return status;

    *count = 0;
    // Doesn't require triangles: the result is whatever number the model holds, with status 0.
    return qln_withModel(scene, element, [&](__VN_Elem *, const __VN_Model *model) {
        *count = model->nbRenVrt;
        return 0;
    });
}

int QLN_modelGetTriVertices(const QLN_Scene *scene, const QLN_Elem *element, int count, QLN_DVector *vertices)
{
    if (const int status = qln_refuseNull("QLN_modelGetTriVertices():",
                                          {{scene, "scn:"}, {element, "el:"}, {vertices, "vertices:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, const __VN_Model *model) {
        const int mismatch =
            count == model->nbRenVrt ? 0 : VN_error(QLN_ERR_COUNT, "Incorrect vertex count given");
        // With renVrt null, requireTriangles() is certain to fail, and its status replaces that of
        // the count.
        if (!model->renVrt)
            return requireTriangles(model);

        for (int i = 0; i < std::min(count, model->nbRenVrt); ++i) {
            const VN_Vector &position = model->renVrt[i].position;
            // Vertices are points without a weight, so w is 1.
            vertices[i] = {position.x, position.y, position.z, 1};
        }
        return mismatch;
    });
}
