/*
 * Brings models from files of other programs into a scene and writes models or whole scenes back
 * out. The kind of file is worked out from its name, and that choice decides which reader or
 * writer runs. Each call that takes a scene refuses null arguments first and then works with that
 * scene made current, turning handles into models or a new model into a handle.
 */
#include "sceneapi/foreign.h"

#include <filesystem>
#include <string>

#include "core/construction/model_mesh.h"
#include "core/database/elemdict.h"
#include "core/database/foreign_model.h"
#include "core/database/sceneelem.h"
#include "core/geometry/mesh.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "sceneapi/in_scene.h"

int QLN_isModelFile(const char *file)
{
    return file && vn_modelFileKind(file) != VN_MODEL_FILE_NONE;
}

int QLN_sceneExportTakes(const char *file)
{
    return file && vn_modelFileKind(file) == VN_MODEL_FILE_WAVEFRONT;
}

int QLN_modelImport(const QLN_Scene *scene, const char *file, QLN_Elem *root)
{
    if (!scene || !file || !root)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_modelImport()");

    return qln_inScene(scene, [&] {
        __VN_Model *model = vn_foreignModelRead(file, vn_modelFileKind(file));
        if (!model)
            return VN_error(VN_ERR_READ_ELEMENT, "QLN_modelImport()", file);

        int chapter, index;
        // The model becomes part of the scene before a handle can be made: its chapter and index
        // are looked up through the node that this returns.
        __VN_GrafNode *node = vn_sceneTakeModel(model, /*select=*/false);
        if (!node || !VN_elemdictFindElemFromGrafNode(node, &chapter, &index))
            return VN_error(VN_ERR_INTERNAL, "build/foreign", __LINE__);
        QLN_elemInit(root, scene->dictIndex, chapter, index, /*groupid=*/-1);
        return 0;
    });
}

int QLN_sceneAim(const QLN_Scene *scene, const QLN_Elem *el)
{
    if (!scene || !el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneAim()");

    return qln_inScene(scene, [&] {
        __VN_Elem *elem;
        __VN_Model *model;
        const int status = qln_elemGetModel(scene, el, &elem, &model);
        // The camera moves only if the handle led to a model; otherwise the status says why not
        // and the view stays.
        if (status == 0)
            vn_placeCameraFor(model);
        return status;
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
        const VN_ModelFile kind = vn_modelFileKind(file);
        bool isWritten = false;
        // A Wavefront file is written from the model itself, a Vertigo file from a mesh made for
        // it. Any other kind, or a model that gives no mesh, leaves isWritten false and ends as
        // VN_ERR_WRITE_ELEMENT.
        if (kind == VN_MODEL_FILE_WAVEFRONT)
            isWritten = vn_objectWriteWavefront(model, file);
        else if (VN_Mesh *mesh = kind == VN_MODEL_FILE_VERTIGO ? vn_modelShownMesh(model) : nullptr) {
            isWritten = vn_writeVertigoModel(model, mesh, file);
            // The mesh belongs to this function, so it is disposed of whether or not the writing
            // succeeded.
            VN_meshDispose(&mesh);
        }
        return isWritten ? 0 : VN_error(VN_ERR_WRITE_ELEMENT, "QLN_modelExport()", file);
    });
}

int QLN_sceneExport(const QLN_Scene *scene, const char *file)
{
    if (!scene || !file)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_sceneExport()");

    return qln_inScene(scene, [&] {
        // The scene's name in the file is the file name without folder and suffix:
        // models/house.obj gives house.
        const std::string name = std::filesystem::path(file).stem();
        // The format is tested first, so a file of another kind isn't opened for writing.
        const bool isWritten = QLN_sceneExportTakes(file) && vn_sceneWriteWavefront(name.c_str(), file);
        return isWritten ? 0 : VN_error(VN_ERR_WRITE_ELEMENT, "QLN_sceneExport()", file);
    });
}
