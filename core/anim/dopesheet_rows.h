#pragma once

#include <string>
#include <vector>

struct __VN_Elem;
struct fcurve;

// The lists in the dope sheet: objects, which can be opened to show their relations, which can be opened to show their
// curves. Names are read from the elements and not stored.

// One instance of a relation
struct vn_DopeCurve {
    int relation;      // VN_RelationType
    int chapter, elem; // the related element: a curve in ANIMATION, or the other end of a constraint
    int serial;        // of the constraint, expression or effect that the relation belongs to; -1: none
};

// All relations of a type, or a part of a model with its curves: its shapes, a cluster or a lattice
struct vn_DopeRelation {
    int id;            // VN_RelationType
    int chapter, elem; // the owner of the curves: the object itself, or the element of the part
    bool open = false;
    std::vector<vn_DopeCurve> curves; // empty: only other objects of the branch have such curves
};

// The values of __VN_Elem::dopeState, which keeps rows open until they are listed again. An open relation is noted in
// the elements of its curves
enum vn_DopeExpansion : int { VN_DOPE_CLOSED = 0, VN_DOPE_ITEM_OPEN = 3, VN_DOPE_RELATION_OPEN = 4 };

enum class vn_DopeKind { SCENE, SELECTION, OBJECT };

struct vn_DopeItem {
    vn_DopeKind kind;
    int chapter, elem;
    bool listed = false;   // it has rows
    bool isBranch = false; // also stands for the objects below it
    bool open = false;
    std::vector<vn_DopeRelation> relations;
    std::vector<int> members; // indexes of the items that it stands for
};

// A row's place on the vertical axis, which goes downwards from 0
struct vn_DopeRow {
    int item, relation, curve; // indexes; -1: the row stands for the whole object or relation
    int bottom, top;

    bool isSame(const vn_DopeRow &other) const
    {
        return item == other.item && relation == other.relation && curve == other.curve;
    }
};

extern std::vector<vn_DopeItem> vn_dopeItems;
extern std::vector<vn_DopeRow> vn_dopeRows; // from top to bottom
extern vn_DopeRow vn_dopeZoneRow;           // valid while the zone is shown

void vn_dopeLayOut(); // makes new rows after something was opened or closed; the zone moves with its row

// The row at a height, or null. above: the space for names above the first row belongs to that row
const vn_DopeRow *vn_dopeRowAt(float height, bool above = false);

void vn_dopeShowZone(const vn_DopeRow &row, int start, int end);
void vn_dopeHideZone(); // also evaluates the rest of the scene at the current frame

inline const vn_DopeItem &vn_itemOf(const vn_DopeRow &row)
{
    return vn_dopeItems[size_t(row.item)];
}

__VN_Elem *vn_dopeElem(int chapter, int elem);  // null: deleted
__VN_Elem *vn_dopeOwner(int chapter, int elem); // the element by whose name users know the keys, or null
fcurve *vn_dopeFcurve(const vn_DopeCurve &curve);
std::string vn_dopeName(int chapter, int elem);
std::string vn_dopeName(const vn_DopeRelation &relation);
bool vn_dopeIsPart(int relation); // the relation leads to a part of the model

// ---- Compares relations, to find those that a row stands for in other objects

bool vn_dopeIsLike(const vn_DopeRelation &relation, const vn_DopeRelation &chosen);
bool vn_dopeIsLike(const vn_DopeRelation &relation, size_t curve, const vn_DopeRelation &chosen,
                   size_t chosenCurve);
