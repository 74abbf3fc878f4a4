#pragma once

// Whether the scene that the calling thread works on is whole. What the sanitized build finds out here, a release would
// pay for later and somewhere else.

// The first fault of its dictionary, its graph list, the hierarchies, meshes and NURBS of its models, in words that last
// until the next call. Null: there is none, or no scene
const char *vn_sceneFault();

// Ends each command that changes what a scene consists of and, with `all`, each load. In the sanitized build a fault
// ends the process there. Large scenes are looked at more rarely, and their large meshes only with `all`
void vn_checkScene(int all = 0);
