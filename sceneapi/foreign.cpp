#include "sceneapi/foreign.h"

#include <string>

#include "core/database/elemdict.h"
#include "core/database/foreign_model.h"
#include "core/database/sceneelem.h"
#include "core/geometry/mesh.h"
#include "core/graphic/graflist.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/model.h"
#include "sceneapi/types.h"

static __VN_Model *readMesh(const std::string &path)
{
    VN_Mesh *mesh = vn_readVertigoModel(path.c_str());
    if (!mesh)
        return nullptr;
    const std::string name = path.substr(path.rfind('/') + 1);

    return VN_modelGetNode(mesh, VN_MODELTYPE_MESH, name.c_str());
}

static std::string suffixOf(const std::string &file)
{
    return file.size() > 4 ? file.substr(file.size() - 4) : "";
}

int QLN_modelImport(const QLN_Scene *scene, const char *file, QLN_Elem *root)
{
    if (!scene || !file || !root)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_modelImport()");

    return qln_inScene(scene, [&] {
        const std::string name = file, suffix = suffixOf(name),
                          path = name.substr(0, name.size() - suffix.size());
        __VN_Model *model = suffix == ".obj"   ? vn_objectReadWavefront(path.c_str(), 0)
                            : suffix == ".pol" ? readMesh(path)
                            : suffix == ".mov" ? vn_movieToVantor(file, 0)
                                               : nullptr;
        if (!model)
            return VN_error(VN_ERR_READ_ELEMENT, "QLN_modelImport()", file);

        int chapter, index;
        __VN_GrafNode *node = vn_sceneTakeModel(model);
        if (!node || !VN_elemdictFindElemFromGrafNode(node, &chapter, &index))
            return VN_error(VN_ERR_INTERNAL, "build/foreign", __LINE__);
        QLN_elemInit(root, scene->dictIndex, chapter, index, -1);
        return 0;
    });
}

int QLN_modelExport(const QLN_Scene *scene, const QLN_Elem *el, const char *file)
{
    if (!scene || !el || !file)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_modelExport()");

    return qln_inScene(scene, [&] {
        __VN_Elem *elem;
        __VN_Model *model;
        if (const int status = qln_elemGetModel(scene, el, &elem, &model))
            return status;
        const std::string name = file, suffix = suffixOf(name),
                          path = name.substr(0, name.size() - suffix.size());
        int done = 0;
        if (suffix == ".obj")
            done = vn_objectWriteWavefront(model, path.c_str());
        else if (VN_Mesh *mesh = suffix == ".pol" ? VN_modelConvertToMesh(model) : nullptr) {
            done = vn_writeVertigoModel(model, mesh, path.c_str());
            VN_meshDispose(&mesh);
        }
        return done ? 0 : VN_error(VN_ERR_WRITE_ELEMENT, "QLN_modelExport()", file);
    });
}
