#pragma once

#include <memory>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "core/model/history/curves_of_element.h"

namespace history
{

// An end of a relation. Elements may get another index while undo keeps their objects. Clusters, lattices, f-curves and
// named selections are made anew, so they are found by their owner and their number, name or kind instead of their
// address. A RelationEnd must be made while its object exists
struct RelationEnd {
    RelationEnd(int ofChapter, int ofIndex, void *ofObject);

    __VN_Elem *find() const;
    bool isSame(const RelationEnd &other) const;

    int chapter, index;
    void *object;

  private:
    void noteCurve(const __VN_Elem *elem);
    __VN_Elem *findCurve() const;
    __VN_Elem *findSelection() const;

    __VN_Model *model = nullptr;               // the owner, of a cluster or lattice
    uint32_t cluster = 0;                      // the cluster's number
    std::string name;                          // the cluster's name
    int lattice = 0;                           // VN_REL_NODE_LATTICE or VN_REL_BRANCH_LATTICE
    std::shared_ptr<const RelationEnd> driven; // the element that a curve drives
    int curve = 0;                             // the curve's type
    int32_t selection = 0;                     // the serial number of a named selection
};

// Relations of the scene at the time when they were added, with their switches and settings
class Relations
{
  public:
    void add(__VN_Elem *source, int chapter, int group, int index); // does nothing if it was added before
    void addAll(__VN_Elem *source, int chapter, int id, int serial = -1); // serial -1: any
    void restore(); // adds missing relations again, each at its old place among its kind

    // Replaces the relations `now` of the element by these, and brings the objects up to date. Types of relations that
    // are equal in both aren't touched
    void replace(__VN_Elem *elem, int chapter, const Relations &now);

    struct SavedRelation {
        bool joinsSame(const SavedRelation &other) const;
        bool operator==(const SavedRelation &other) const; // same ends and same settings
        RelationEnd from, to;
        int fromGroup, toGroup, id, serial;
        Switch relationSwitch;
        std::string data; // settings as scene files store them
        int index;        // in its group at the source
    };
    const std::vector<SavedRelation> &all() const { return relations; }

  private:
    std::vector<SavedRelation> relations;
    std::set<std::tuple<const __VN_Elem *, int, int>> added;
};

// Whether the comparison holds relations of this kind. Others are made anew with their objects, or are saved with
// hierarchies, curves, materials and textures
bool isKept(const VN_ARelation &relation);

// Whether objects keep pointers or lists of their own for such relations, which vn_useRelated makes from the relations
bool isKnownToObject(int id);

} // namespace history
