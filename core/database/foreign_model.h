#pragma once

struct VN_Mesh;
struct __VN_GrafNode;
struct __VN_Model;

// Models in the files of other programs. What is read is a hierarchy of its own, in no scene yet: null when it failed,
// which has been told. vn_sceneTakeModel makes it part of the current scene.

// PATH.obj with the material libraries that it names: polygons become meshes, groups null models. orderMeshes: polygons
// are turned to the same side
__VN_Model *vn_objectReadWavefront(const char *path, int orderMeshes);

// The model and all below it as PATH.obj, with PATH.mtl where it has materials; places in the world. 1 done. Curves that
// are no lines or cardinals are drawn as lines
int vn_objectWriteWavefront(__VN_Model *root, const char *path);

// PATH.pol: one mesh, faces with their holes. Writing takes places in the world; 1 done
VN_Mesh *vn_readVertigoModel(const char *path);
int vn_writeVertigoModel(__VN_Model *model, VN_Mesh *mesh, const char *path);

// The whole name of a Movie.BYU file: a mesh for each part of triangles and quadrilaterals, the first one the father of
// all others. verbose: tells the counts
__VN_Model *vn_movieToVantor(const char *path, int verbose);

void vn_foreignModelDispose(__VN_Model **root); // one that no scene has taken, with its materials; null allowed
__VN_GrafNode *vn_sceneTakeModel(__VN_Model *root); // with its materials; null: it stays the caller's

void vn_dialogModelReadWavefront();
void vn_dialogModelReadVertigo();
void vn_dialogModelReadMovie();
void vn_dialogModelWriteWavefront();
void vn_dialogModelWriteVertigo();
