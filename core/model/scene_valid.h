#pragma once

// Checks the scene that the calling thread works on. Faults that the sanitized build finds here would otherwise show up
// much later and elsewhere.

// Describes the first fault of the dictionary, the graph list, or the hierarchies, meshes and NURBS of models. The text
// is valid until the next call. Null: there is no fault, or no scene
const char *vn_sceneFault();

// To be called at the end of each command that adds or removes parts of a scene and, with `all`, of each load. In the
// sanitized build a fault ends the process. Large scenes are checked less often, and their large meshes only with `all`
void vn_checkScene(bool all = false);
