#pragma once

struct __VN_Model;
struct vn_CopiedBranch;
struct VN_Plane;

// Mirror images of models.

// Returns the mirror image, in the world, of a model alone or with its branch. The image is new, has no father and
// isn't in the scene. Null: the plane has no normal
__VN_Model *VN_modelSymmetry(__VN_Model *model, const VN_Plane *plane, int branch);
__VN_Model *VN_modelSymmetry(__VN_Model *model, const VN_Plane *plane, int branch,
                             const vn_CopiedBranch &copied);

// Returns the first instance that can't be mirrored, or null if all can. An instance can't if it shows rotated parts,
// if it has sons of its own, or under classic scaling
const __VN_Model *vn_unmirrorableInstance(__VN_Model *model, bool branch);

// Also mirrors what the image and the models below it got from their originals after VN_modelSymmetry: lattices,
// shapes, clusters and keys of their placement
void vn_modelMirrorCopied(__VN_Model *original, __VN_Model *image, const VN_Plane *plane);
