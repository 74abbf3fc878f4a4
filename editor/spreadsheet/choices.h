#pragma once

#include <string>
#include <vector>

#include "core/database/spreadsheet.h"

struct __VN_AttribGroup;
struct VN_AttGrpIndex;
struct VN_Attribute;
struct VN_SprdSetup;

// What the dialogs of a setup let the user choose from

// The queries of a setup, each behind the one above it
struct vn_SprdQueryRow {
    __VN_SprdSetupGroup *group, *above; // null above the main query
    std::string path;                   // "1.2."
};
std::vector<vn_SprdQueryRow> vn_sprdQueries(VN_SprdSetup *setup);
std::string vn_sprdQueryText(const vn_SprdQueryRow &row);

// Of vertices and of keys, which have no relations of their own
bool vn_sprdListsParts(const __VN_SprdSetupGroup &group);

// Attributes by their groups, which open and close. One row for each value of an attribute
struct vn_SprdAttributeRow {
    __VN_AttribGroup *group;       // of a heading, else null
    const VN_Attribute *attribute; // null for a heading
    VN_AttGrpIndex index;
    std::string text, name; // name: of the value, as conditions have it
};

// Those that elements have which the query can find. above: the query that it hangs under, or null
std::vector<vn_SprdAttributeRow> vn_sprdAttributes(const __VN_SprdSetupGroup &group);

std::string vn_sprdAttributeName(const VN_AttGrpIndex &index); // "rotx"

// The columns of a new query
void vn_sprdSetDefaultFields(__VN_SprdSetupGroup *group);

// Asks for a relation, and adds a subquery that follows it. False: none was added
bool vn_sprdAddSubquery(__VN_SprdSetupGroup *group);

void vn_sprdMarkEdited(VN_SprdSetup *setup);
