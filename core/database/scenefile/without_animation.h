#pragma once

#include <stddef.h>

#include <initializer_list>
#include <unordered_set>
#include <vector>

#include "core/model/model_types.h"

class vn_BlendPoints;
struct __VN_Elem;
struct __VN_Model;
struct custom_value_struct;
struct VN_ElemDict;
struct VN_NurbsDir;

// While an object of this class exists, all values that each frame computes again are 0: values of shaders and effects
// that curves set, lattices between their keys, and the state of limits. Don't evaluate the scene meanwhile
class WithoutAnimation
{
  public:
    explicit WithoutAnimation(VN_ElemDict *dict);
    ~WithoutAnimation();
    WithoutAnimation(const WithoutAnimation &) = delete;
    WithoutAnimation &operator=(const WithoutAnimation &) = delete;

    // Whether the model's shape is computed from other models, so that it doesn't count as the user's work
    bool hasComputedShape(const __VN_Model *model) const { return shaped.count(model) > 0; }

  private:
    template <class Value>
    void clear(Value &value);
    void clearBytes(void *address, size_t size);
    void clearState(const __VN_Elem *elem, __VN_Model *model);
    void clearHeldPoints(__VN_Model *model);
    void clearPoint(const vn_BlendPoints &points, int point);
    void clearWhatFollowsPoints(VN_ModelType type, void *geometry);
    void clearKnots(int uniformity, std::initializer_list<VN_NurbsDir *> directions);
    void clearValues(custom_value_struct *first);

    struct Piece {
        void *address;
        size_t size, start; // in `kept`
    };
    std::vector<Piece> pieces;
    std::vector<char> kept;
    std::unordered_set<const __VN_Model *> shaped;
};
