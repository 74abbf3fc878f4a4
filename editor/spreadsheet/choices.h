#pragma once

#include <string>
#include <vector>

#include "core/database/spreadsheet.h"

struct __VN_AttribGroup;
struct VN_AttGrpIndex;
struct VN_Attribute;
struct VN_SprdSetup;

// Lists of choices for the dialogs of a spreadsheet setup

// The queries of a setup: each subquery follows its parent query
struct vn_SprdQueryRow {
    __VN_SprdSetupGroup *group, *parent; // parent: null for the main query
    std::string path;                    // "1.2."
};
std::vector<vn_SprdQueryRow> vn_sprdQueries(VN_SprdSetup *setup);
std::string vn_sprdQueryText(const vn_SprdQueryRow &row);

// Returns whether the query lists vertices or keys. These have no relations of their own.
bool vn_sprdListsParts(const __VN_SprdSetupGroup &group);

// The attributes, in groups that can be opened and closed. An attribute has a row for each of its values.
struct vn_SprdAttributeRow {
    __VN_AttribGroup *group;       // for headings, otherwise null
    const VN_Attribute *attribute; // null for a heading
    VN_AttGrpIndex index;
    std::string text, name; // name: of the value, as used in conditions
};

// Returns the attributes of elements that the query can find.
std::vector<vn_SprdAttributeRow> vn_sprdAttributes(const __VN_SprdSetupGroup &group);

std::string vn_sprdAttributeName(const VN_AttGrpIndex &index); // "rotx"

// Sets the default columns of a new query.
void vn_sprdSetDefaultFields(__VN_SprdSetupGroup *group);

// Asks for a relation and adds a subquery that follows it. Returns false if none was added.
bool vn_sprdAddSubquery(__VN_SprdSetupGroup *group);

void vn_sprdMarkEdited(VN_SprdSetup *setup);
