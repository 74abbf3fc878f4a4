#pragma once

struct QLN_Elem;
struct QLN_Scene;

// Models in files of other programs, known by their suffix in small letters or capitals: .obj (Wavefront), .pol
// (Vertigo), .mov (Movie.BYU).

int QLN_isModelFile(const char *file);      // 1 by its name
int QLN_sceneExportTakes(const char *file); // 1 such a file can have a whole scene: .obj

// Into the scene, with their materials; `root` becomes the handle of the hierarchy's root. 48: nothing could be read
int QLN_modelImport(const QLN_Scene *scene, const char *file, QLN_Elem *root);

// The scene's camera sees the model and all below it, as large as they can be: for scenes that are made of a file
int QLN_sceneAim(const QLN_Scene *scene, const QLN_Elem *el);

// The model and, in an .obj file, all below it. .mov files are only read. 49: it can't be written
int QLN_modelExport(const QLN_Scene *scene, const QLN_Elem *el, const char *file);

// All models that the scene shows, in one .obj file, as they stand at its current frame. 49: it can't be written
int QLN_sceneExport(const QLN_Scene *scene, const char *file);
