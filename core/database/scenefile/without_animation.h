#pragma once

#include <stddef.h>

#include <unordered_set>
#include <vector>

struct __VN_Elem;
struct __VN_Model;
struct custom_effect_list_struct;
struct custom_value_struct;
struct VN_ARelation;
struct VN_ElemDict;

// While it lives, all values of a scene that its animation gives are 0: f-curves, expressions, paths, constraints, effects. So
// a scene that was only played is as it was. Nothing may be evaluated meanwhile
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
    void clearEffect(const custom_effect_list_struct &effect);
    void clearValues(custom_value_struct *first);
    void clearPlace(int chapter, void *object, unsigned parts);
    void clearDriven(int chapter, const __VN_Elem *elem, const VN_ARelation &relation);

    struct Piece {
        void *place;
        size_t size, start; // in `kept`
    };
    std::vector<Piece> pieces;
    std::vector<char> kept;
    std::unordered_set<const __VN_Model *> shaped;
};
