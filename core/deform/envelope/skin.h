#pragma once

#include <stdint.h>

#include <span>
#include <vector>

#include "core/deform/envelope/bone_motion.h"

struct envvert;

// A bone that moves a point of a skin
struct vn_SkinGrip {
    int32_t bone;
    float weight; // 0.0001 to 1, which takes the point whatever earlier bones did
    float along;  // place on the bone
};

// What moves each point, in the order in which the bones act. Point i has the grips first[i] to first[i + 1]
struct vn_SkinGrips {
    uint32_t revision; // of the records that it was made from
    std::vector<__VN_Model *> bones;
    std::vector<int32_t> first;
    std::vector<vn_SkinGrip> grips;
    std::vector<vn_BoneMotion> pose; // the last one that the skin took

    std::span<const vn_SkinGrip> of(int64_t point) const
    {
        return {grips.data() + first[point], size_t(first[point + 1] - first[point])};
    }
};

// of the skin, kept until its points, joints or weights change; null: no joint holds any
vn_SkinGrips *vn_skinGrips(const __VN_Model *skin, const std::vector<vn_Bone> &bones, int nbPoints);

// Where the bones bring a point, or with `carried` one that goes along with it as if it were tied to it
VN_Vector vn_skinnedPoint(std::span<const vn_SkinGrip> grips, const std::vector<vn_BoneMotion> &motions,
                          const VN_Vector &rest, const VN_Vector &carried);

// Gives the skin a working copy with the counts of its rest geometry; false: it has no points, or they aren't its own
bool vn_skinMakeReady(__VN_Model *skin);
