#pragma once

#include <stdint.h>
#include <string>

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Mesh;

// Models in the file formats of other programs. Readers return a new hierarchy that belongs to no scene, or null after
// a message; vn_sceneTakeModel adds it to the current scene. Paths may lack the suffix, and its case doesn't matter.

enum VN_ModelFile : int32_t {
    VN_MODEL_FILE_NONE,
    VN_MODEL_FILE_WAVEFRONT, // .obj
    VN_MODEL_FILE_VERTIGO,   // .pol
    VN_MODEL_FILE_MOVIE      // .mov
};
VN_ModelFile vn_modelFileKind(const std::string &path); // by its suffix

// Reads a file of any kind. The mesh of a Vertigo file becomes a model with the file's name
__VN_Model *vn_foreignModelRead(const char *path, VN_ModelFile kind);

// Reads PATH.obj and the material libraries that it names: polygons become meshes, groups become null models.
// orderMeshes: all polygons of a mesh are made to face the same side
__VN_Model *vn_objectReadWavefront(const char *path, int orderMeshes);

// Writes the model and its descendants as PATH.obj, and PATH.mtl if they have materials, in world coordinates. True:
// done. Curves other than linear and cardinal ones are written as lines
bool vn_objectWriteWavefront(__VN_Model *root, const char *path);

// Writes all visible models of the current scene to one file; `name` is the scene's name
bool vn_sceneWriteWavefront(const char *name, const char *path);

// PATH.pol: one mesh whose faces may have holes. It is written in world coordinates; 1: done
VN_Mesh *vn_readVertigoModel(const char *path);
int vn_writeVertigoModel(__VN_Model *model, VN_Mesh *mesh, const char *path);

// Reads PATH.mov: a mesh for each part that consists of triangles and quadrilaterals. The first is the parent of
// all others. verbose: prints the counts
__VN_Model *vn_movieToVantor(const char *path, int verbose);

// A hierarchy that is in no scene, with its materials; may be null
void vn_foreignModelDispose(__VN_Model **root);

// Adds a hierarchy with its materials to the scene. Null: this failed, and the caller still owns the hierarchy
__VN_GrafNode *vn_sceneTakeModel(__VN_Model *root, bool select);

// Places the scene's camera so that the model and its descendants fill the picture.
void vn_placeCameraFor(__VN_Model *root);
