#pragma once

#include <stddef.h>

#include <unordered_set>
#include <vector>

struct __VN_Elem;
struct __VN_Model;
struct custom_value_struct;
struct VN_ARelation;
struct VN_ElemDict;

// While it lives, the values that curves and formulas give are 0, and so is what each frame finds anew. Nothing may be evaluated
// meanwhile
class WithoutAnimation
{
  public:
    explicit WithoutAnimation(VN_ElemDict *dict);
    ~WithoutAnimation();
    WithoutAnimation(const WithoutAnimation &) = delete;
    WithoutAnimation &operator=(const WithoutAnimation &) = delete;

    bool givesShape(const __VN_Model *model) const { return shaped.count(model) > 0; }

  private:
    template <class Value>
    void clear(Value &value);
    void clearBytes(void *place, size_t size);
    void clearState(const __VN_Elem *elem, __VN_Model *model);
    void clearHeldVertices(__VN_Model *model);
    void clearValues(custom_value_struct *first);
    void clearDriven(int chapter, const __VN_Elem *elem, const VN_ARelation &relation);

    struct Piece {
        void *place;
        size_t size, start; // in `kept`
    };
    std::vector<Piece> pieces;
    std::vector<char> kept;
    std::unordered_set<const __VN_Model *> shaped;
};
