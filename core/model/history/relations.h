#pragma once

#include <memory>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "core/model/history/curves_of_element.h"

namespace history
{

// An element may get another place, but not another object. Clusters, lattices, f-curves and named selections are made anew:
// one of that number or name, or of that kind, is the same for its owner, whatever stands at their addresses by now. So their
// ends are made while they are there
struct End {
    End(int ofChapter, int ofIndex, void *ofObject);

    __VN_Elem *find() const;
    bool isSame(const End &other) const;

    int chapter, index;
    void *object;

  private:
    void noteCurve(const __VN_Elem *elem);
    __VN_Elem *findCurve() const;
    __VN_Elem *findSelection() const;

    __VN_Model *model = nullptr;       // of a cluster or lattice
    uint32_t cluster = 0;              // its number
    std::string name;                  // and its name
    int lattice = 0;                   // VN_REL_NODE_LATTICE or VN_REL_BRANCH_LATTICE
    std::shared_ptr<const End> driven; // by a curve
    int curve = 0;                     // its type
    std::string selection;             // the name of one
};

// Relations of the scene as they were, with what switches them and with their settings
class Relations
{
  public:
    void add(__VN_Elem *source, int chapter, int group, int place);       // each once
    void addAll(__VN_Elem *source, int chapter, int id, int serial = -1); // -1: any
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

// Whether the net holds such relations. Others are made anew with their objects, or are the affair of hierarchies, curves,
// materials and textures
bool isKept(const VN_ARelation &relation);

// Whether objects have pointers or lists of their own for what such relations tell, which vn_useRelated makes from them
bool isKnownToObject(int id);

} // namespace history
