#pragma once

#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "core/model/history/curves_of_element.h"

namespace history
{

// An element may get another place, but not another object
struct End {
    int chapter, index;
    void *object;
    __VN_Elem *find() const;
};

// Relations of the scene as they were, with what switches them and with their settings
class Relations
{
  public:
    void add(__VN_Elem *source, int chapter, int group, int place); // each once
    void addAll(__VN_Elem *source, int chapter, int id);
    void restore(); // those that are missing, each at its old place among its kind

    // The element gets these in place of `now`, and the objects know of it. Types that are alike in both stay
    void replace(__VN_Elem *elem, int chapter, const Relations &now);

    struct One {
        bool joinsSame(const One &other) const;
        bool operator==(const One &other) const; // between the same two, with the same settings
        End from, to;
        int fromGroup, toGroup, id, serial;
        Switch acting;
        std::string data; // as scenes have it
        int place;        // in its group at the source
    };
    const std::vector<One> &all() const { return relations; }

  private:
    std::vector<One> relations;
    std::set<std::tuple<const __VN_Elem *, int, int>> taken;
};

// Whether objects have pointers or lists of their own for what such relations tell, which vn_useRelated makes from them
bool isKnownToObject(int id);

} // namespace history
