#pragma once

#include <stdint.h>
#include <string>

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Mesh;

// Models in the files of other programs. What is read is a hierarchy of its own, in no scene yet: null when it failed,
// which has been told. vn_sceneTakeModel makes it part of the current scene. Paths may leave out the suffix; capitals
// count the same.

enum VN_ModelFile : int32_t {
    VN_MODEL_FILE_NONE,
    VN_MODEL_FILE_WAVEFRONT, // .obj
    VN_MODEL_FILE_VERTIGO,   // .pol
    VN_MODEL_FILE_MOVIE      // .mov
};
VN_ModelFile vn_modelFileKind(const std::string &path); // by its suffix

// Of any kind: one mesh of a Vertigo file becomes a model of the file's name
__VN_Model *vn_foreignModelRead(const char *path, VN_ModelFile kind);

// PATH.obj with the material libraries that it names: polygons become meshes, groups null models. orderMeshes: polygons
// are turned to the same side
__VN_Model *vn_objectReadWavefront(const char *path, int orderMeshes);

// The model and all below it as PATH.obj, with PATH.mtl where it has materials; places in the world. 1 done. Curves that
// are no lines or cardinals are drawn as lines
int vn_objectWriteWavefront(__VN_Model *root, const char *path);

// All models that the current scene shows, in one file; name: the scene's
int vn_sceneWriteWavefront(const char *name, const char *path);

// PATH.pol: one mesh, faces with their holes. Writing takes places in the world; 1 done
VN_Mesh *vn_readVertigoModel(const char *path);
int vn_writeVertigoModel(__VN_Model *model, VN_Mesh *mesh, const char *path);

// PATH.mov: a mesh for each part of triangles and quadrilaterals, the first one the father of
// all others. verbose: tells the counts
__VN_Model *vn_movieToVantor(const char *path, int verbose);

void vn_foreignModelDispose(
    __VN_Model **root); // one that no scene has taken, with its materials; null allowed

// with its materials, perhaps selected; null: it stays the caller's
__VN_GrafNode *vn_sceneTakeModel(__VN_Model *root, int select);

// The scene's camera sees it and all below it, as large as they can be.
void vn_sceneAimAt(__VN_Model *root);
