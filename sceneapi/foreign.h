#pragma once

struct QLN_Elem;
struct QLN_Scene;

// Models in files of other programs. The suffix tells the format, in small letters or capitals: .obj (Wavefront), .pol
// (Vertigo), .mov (Movie.BYU).

int QLN_isModelFile(const char *file);      // 1 if the suffix is one of these
int QLN_sceneExportTakes(const char *file); // 1 if the format can hold a whole scene: .obj

// Adds the models of a file to the scene, with their materials. `root` gets the handle of the hierarchy's root.
// VN_ERR_READ_ELEMENT: nothing could be read
int QLN_modelImport(const QLN_Scene *scene, const char *file, QLN_Elem *root);

// Moves the scene's camera so that the model and all below it fill the picture: for scenes that are made from a file
int QLN_sceneAim(const QLN_Scene *scene, const QLN_Elem *el);

// Writes the model and, in an .obj file, all models below it. .mov files can only be read. VN_ERR_WRITE_ELEMENT: the
// file can't be written
int QLN_modelExport(const QLN_Scene *scene, const QLN_Elem *el, const char *file);

// Writes all visible models of the scene into one .obj file, in their places at the current frame.
// VN_ERR_WRITE_ELEMENT: the file can't be written
int QLN_sceneExport(const QLN_Scene *scene, const char *file);
