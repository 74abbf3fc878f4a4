#include "core/model/scene_valid.h"

#include <limits.h>

#include <algorithm>
#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/geometry/face.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/nurbs.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/system/check.h"

// Some polygons can't make a valid mesh: three that share an edge, or a hole beside its polygon. Such a mesh is
// accepted if it is still invalid after it was linked anew.
static bool isSound(VN_Mesh *mesh, bool hasMixedNormals)
{
    if (VN_validMesh(mesh, /*verbose=*/0))
        return true;

    const vn_SilenceMeshFaults silence;
    VN_Mesh *anew = VN_meshCopy(mesh);
    if (hasMixedNormals)
        VN_meshComputesPolygonNormal(anew, VN_MESH_ALL);
    bool isAllowed = hasMixedNormals && VN_validMesh(anew, /*verbose=*/0);
    if (!isAllowed) {
        vn_meshFreeLinks(anew);
        VN_meshUpdate(anew);
        isAllowed = !VN_validMesh(anew, /*verbose=*/0);
    }
    VN_meshDispose(&anew);
    return isAllowed || VN_validMesh(mesh, /*verbose=*/1);
}

static bool hasSoundMeshes(const __VN_Model *model, int mostPoints)
{
    for (int i = 0; model->type == VN_MODELTYPE_MESH && i < model->nbdef; ++i) {
        auto *mesh = static_cast<VN_Mesh *>(model->data[i]);
        if (!mesh || mesh->nbVertices > mostPoints)
            continue;
        const vn_WholeMesh wholeMesh(mesh);
        const bool isShown = i == 0 && model->nbdef > 1; // its normals are blended from those of the shapes
        if (wholeMesh.get()->edges && !isSound(wholeMesh.get(), isShown))
            return false;
    }
    return true;
}

// A curve that is still being drawn may have fewer points than its order, and so may a surface from a damaged file.
static bool isSound(const VN_NurbsDir &dir)
{
    return vn_nurbsDirValid(&dir) || (!dir.closed && dir.noPoints < dir.order);
}

static bool hasSoundNurbs(VN_ModelType type, const void *geometry)
{
    if (type == VN_MODELTYPE_NURBS_CURVE)
        return isSound(static_cast<const __VN_NurbsCrv *>(geometry)->dir);
    if (type == VN_MODELTYPE_NURBS_SURFACE) {
        const auto *srf = static_cast<const VN_NurbsSrf *>(geometry);
        const bool isCut = srf->uDir.noPoints < srf->uDir.order || srf->vDir.noPoints < srf->vDir.order;
        return isCut || (isSound(srf->uDir) && isSound(srf->vDir));
    }
    const auto *face = type == VN_MODELTYPE_FACE ? static_cast<const VN_Face *>(geometry) : nullptr;
    return !face || face->isSpline ||
           std::all_of(face->nurbsCurves, face->nurbsCurves + face->nbHoles,
                       [](const __VN_NurbsCrv &curve) { return isSound(curve.dir); });
}

static bool hasSoundNurbs(__VN_Model *model)
{
    int next = 0;
    while (const void *geometry = vn_nextShapeAsItIs(model, &next))
        if (!hasSoundNurbs(model->type, geometry))
            return false;
    return true;
}

static const char *modelFault(const __VN_Elem *elem, const __VN_GrafNode *node, int mostPoints)
{
    __VN_Model *model = vn_modelOf(node);
    if (elem->grafNode != node)
        return "has an element with another graph node";
    if (const char *fault = model->father ? nullptr : VN_modelHierarchyFault(model))
        return fault;
    if (!hasSoundNurbs(model))
        return "has NURBS that can't be drawn: their knots don't fit their points, or fall";
    return hasSoundMeshes(model, mostPoints) ? nullptr : "has a damaged mesh, as told on standard output";
}

static const char *nodeFault(VN_ElemDict *dict, const __VN_GrafNode *node, int mostPoints)
{
    if (!node->data)
        return nullptr;

    const int chapter = VN_dbGrafType2Chapter(node->type);
    const __VN_Elem *elem = VN_elemdictGetElemFromData(dict, chapter, node->data, nullptr);
    if (!elem)
        return "has no element";
    return chapter == chapters::models ? modelFault(elem, node, mostPoints) : nullptr;
}

static const char *faultOf(VN_ElemDict *dict, const VN_GrafList *list, int mostPoints)
{
    if (const char *fault = VN_elemdictFault(dict))
        return fault;
    if (const char *fault = VN_graflistFault(list))
        return fault;

    for (__VN_GrafNode *node : vn_nodes(list))
        if (const char *fault = nodeFault(dict, node, mostPoints)) {
            static thread_local std::string words;
            const char *type = VN_grafnodeTypeString(node->type), *name = VN_grafnodeGetName(node);
            words = std::string(type ? type : "A node") + " " + (name ? name : "") + " " + fault;
            return words.c_str();
        }
    return nullptr;
}

const char *vn_sceneFault()
{
    VN_ElemDict *dict = vn_currentDict();
    const VN_GrafList *list = vn_currentGrafList();
    return dict && list ? faultOf(dict, list, INT_MAX) : nullptr;
}

#ifdef LUMACAST_CHECKS

// With up to 500 elements every call checks the scene, with ten times as many every hundredth. So a command that is
// repeated a thousand times is as fast in a large scene as in a small one.
static bool isDue(const VN_ElemDict *dict)
{
    int64_t count = 0;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        count += dict->chapters[chapter].nbElems;

    static thread_local int64_t calls = 0;
    if (++calls < (count / 500) * (count / 500))
        return false;
    calls = 0;
    return true;
}

void vn_checkScene(bool all)
{
    VN_ElemDict *dict = vn_currentDict();
    const VN_GrafList *list = vn_currentGrafList();
    if (!dict || !list || (!all && !isDue(dict)))
        return;
    if (const char *fault = faultOf(dict, list, all ? INT_MAX : 5000))
        vn_checkFailed(__FILE__, __LINE__, fault);
}

#else

void vn_checkScene(bool) {}

#endif
