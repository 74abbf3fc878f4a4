#pragma once

#include <vector>

#include "core/system/vector.h"

struct __VN_Model;

// Puts a skeleton back into its rest pose, permanently, together with the models that limit its points. The caller
// updates the hierarchy afterwards. siblings 1: includes siblings of the model
void VN_envelopSkelPosReset(__VN_Model *model, int siblings);

// Holds the skeleton of an envelope in its rest pose as long as this object exists. Models that are added to the
// skeleton meanwhile don't change
class vn_SkeletonAtRest
{
  public:
    explicit vn_SkeletonAtRest(__VN_Model *envelope);
    ~vn_SkeletonAtRest();
    vn_SkeletonAtRest(const vn_SkeletonAtRest &) = delete;
    vn_SkeletonAtRest &operator=(const vn_SkeletonAtRest &) = delete;

  private:
    struct Pose {
        __VN_Model *bone;
        VN_Vector scaling, rotation, translation;
    };

    void putAtRest(__VN_Model *model, bool siblings);
    void update() const;

    __VN_Model *envelope;
    std::vector<Pose> formerPoses; // the poses to restore
};
