#pragma once

#include <string>
#include <vector>

struct __VN_Elem;
struct fcurve;

// What the dope sheet lists: objects, which open into their relations, which open into their curves. Names aren't kept
// but read from the elements.

// One instance of a relation
struct vn_DopeCurve {
    int relation;      // VN_RelationType
    int chapter, elem; // where it leads: to a curve in ANIMATION, or to what a constraint names
    int serial;
};

// All relations of a type, or a part of the model with its curves: its shapes, a cluster, a lattice
struct vn_DopeRelation {
    int id;            // VN_RelationType
    int chapter, elem; // the element that the curves belong to: the item's own, or that of the part
    bool open = false;
    std::vector<vn_DopeCurve> curves; // none: another one in the branch has some
};

enum class vn_DopeKind { SCENE, SELECTION, OBJECT };

struct vn_DopeItem {
    vn_DopeKind kind;
    int chapter, elem;
    bool listed = false;   // has rows
    bool isBranch = false; // stands for what hangs on it, too
    bool open = false;
    std::vector<vn_DopeRelation> relations;
    std::vector<int> members; // items that it stands for
};

// Along the vertical axis, downwards from 0
struct vn_DopeRow {
    int item, relation, curve; // indexes; -1: the row stands for the whole item or relation
    int bottom, top;

    bool isSame(const vn_DopeRow &other) const
    {
        return item == other.item && relation == other.relation && curve == other.curve;
    }
};

extern std::vector<vn_DopeItem> vn_dopeItems;
extern std::vector<vn_DopeRow> vn_dopeRows; // from the top
extern vn_DopeRow vn_dopeZoneRow;           // holds while the zone is shown

void vn_dopeLayOut(); // after something was opened or closed: new rows; the zone moves with its row

// The row at a height, with `above` its first row's space for the name too; null none
const vn_DopeRow *vn_dopeRowAt(float height, bool above = false);

void vn_dopeShowZone(const vn_DopeRow &row, int start, int end);
void vn_dopeHideZone(); // the rest of the scene comes to the current frame again

inline const vn_DopeItem &vn_itemOf(const vn_DopeRow &row)
{
    return vn_dopeItems[size_t(row.item)];
}

__VN_Elem *vn_dopeElem(int chapter, int elem);  // live, or null
__VN_Elem *vn_dopeOwner(int chapter, int elem); // whom the user knows its keys by, or null
fcurve *vn_dopeFcurve(const vn_DopeCurve &curve);
std::string vn_dopeName(int chapter, int elem);
std::string vn_dopeName(const vn_DopeRelation &relation);
bool vn_dopeIsPart(int relation); // leads to a part of the model

// ---- Below: how these walk

bool vn_dopeIsLike(const vn_DopeRelation &relation, const vn_DopeRelation &chosen);
bool vn_dopeIsLike(const vn_DopeRelation &relation, size_t curve, const vn_DopeRelation &chosen, size_t like);
