#pragma once

struct __VN_Model;
struct VN_Plane;

// Mirror images of models.

// The mirror image in the world of a model alone or with its branch: new, a root, not in the scene. Null: the plane has
// no normal
__VN_Model *VN_modelSymmetry(__VN_Model *model, const VN_Plane *plane, int branch);

// Of these the first instance that can't be mirrored: it shows parts that are turned, has some of its own, or scaling is classical.
// Null: all can
const __VN_Model *vn_instanceWithoutImage(__VN_Model *model, int branch);

// What the image and the models below it got from their originals since: lattices, shapes, clusters and keys of their
// placement are mirrored, too
void vn_modelMirrorCopied(__VN_Model *original, __VN_Model *image, const VN_Plane *plane);
