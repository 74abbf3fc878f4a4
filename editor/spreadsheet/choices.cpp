/*
 * Flattens the tree of queries in a setup, and the tree of attribute groups in VN_ATD, into rows
 * for list views. For the attributes, chaptersOf first finds which chapters a query can reach, and
 * addAttributes then walks the groups and leaves out those that mayHave rules out. The rows point
 * into the setup and the dictionary instead of holding copies, so a list must be built anew after
 * subqueries are added or removed, or after a group is opened or closed. If the chapters can't be
 * narrowed down, the code shows too many attributes rather than too few.
 */
#include "editor/spreadsheet/choices.h"

#include <stdio.h>
#include <string.h>

#include <algorithm>

#include "core/anim/fcurve_types.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"

// ---- Queries

static void addQueries(__VN_SprdSetupGroup *group, __VN_SprdSetupGroup *parent, const std::string &path,
                       std::vector<vn_SprdQueryRow> *rows)
{
    // The row goes in before those of its subqueries, which gives the order parent, then children.
    // Numbers start at 1 and each level appends one: the second subquery of the first has the path
    // "1.2.".
    rows->push_back({group, parent, path});
    for (size_t i = 0; i < group->subs.size(); ++i)
        addQueries(&group->subs[i], group, path + std::to_string(i + 1) + ".", rows);
}

std::vector<vn_SprdQueryRow> vn_sprdQueries(VN_SprdSetup *setup)
{
    std::vector<vn_SprdQueryRow> rows;
    addQueries(&setup->root, /*parent=*/nullptr, /*path=*/"", &rows);
    return rows;
}

std::string vn_sprdQueryText(const vn_SprdQueryRow &row)
{
    const __VN_SprdSetupGroup &group = *row.group;
    // The main query follows no relation, so it has neither path nor direction to show. Others
    // read like "1.2. name (relation F): text", with B for a relation followed backward.
    if (!row.parent)
        return group.name + ": " + group.query.text;
    return row.path + " " + group.name + " (" + VN_reldictGetRelName(&VN_RD, group.relation) +
           (group.forward ? " F): " : " B): ") + group.query.text;
}

bool vn_sprdListsParts(const __VN_SprdSetupGroup &group)
{
    return group.relation == VN_REL_CONTROL_VERTICES || group.relation == VN_REL_FCURVE_KEYS;
}

// After an edit the setup matches neither a saved nor a predefined one, so these two marks go
// whenever the others are set.
void vn_sprdMarkEdited(VN_SprdSetup *setup)
{
    setup->dirty = setup->modified = 1;
    setup->saved = setup->predefined = 0;
}

// ---- Attributes

std::string vn_sprdAttributeName(const VN_AttGrpIndex &index)
{
    const VN_Attribute *attribute = VN_attdictAttributeGetByIndex(&VN_ATD, &index);
    // The order protects the access: the component is checked against nbFcvs before it is used as
    // an index into fcvNames. Whatever fails gives an empty name.
    const bool known = attribute && index.component >= 0 && index.component < attribute->nbFcvs &&
                       attribute->fcvNames && attribute->fcvNames[index.component];
    return known ? attribute->fcvNames[index.component] : "";
}

// Returns the chapters whose elements the query can find. Empty: all chapters
static std::vector<int> chaptersOf(const __VN_SprdSetupGroup &group)
{
    std::vector<int> chapters;
    if (group.relation >= 0) {
        // Rules are numbered from 1, so the last number is included.
        for (int rule = 1; rule <= VN_reldictGetRelNbRules(&VN_RD, group.relation); ++rule) {
            int source, dest, sourceGroup, destGroup, rank, fanout;
            if (!VN_reldictGetRelAttributes(&VN_RD, group.relation, rule, /*unused=*/0, &source, &dest,
                                            &sourceGroup, &destGroup, &rank, &fanout))
                continue;
            // Following the relation forward arrives at the rule's destination, backward at its
            // source. A chapter may be added twice, which doesn't matter as the list is only
            // searched.
            const int reached = group.forward ? dest : source;
            // One rule that reaches any chapter lifts the restriction, whatever the other rules
            // say.
            if (reached == VN_ANY_CHAPTER)
                return {};
            chapters.push_back(reached);
        }
        return chapters;
    }

    // Without a relation only the conditions can tell the chapter, and only a single "chptyp"
    // clause that tests for equality with a known name does so. A second such clause, another
    // operator or an unknown name gives the empty list, thus all chapters.
    int nbKinds = 0;
    for (const VN_SprdClause &clause : group.query.clauses) {
        if (clause.attribute != "chptyp")
            continue;
        int type = VN_enmdictEnumTypeGetName(&VN_EVD, "ChapterType");
        const VN_EnumVal *value = VN_enmdictEnumValGetByCode(&VN_EVD, type, clause.value.c_str());
        if (++nbKinds > 1 || clause.oper != VN_EXPNODE_EQ || !value)
            return {};
        chapters = {value->id};
    }
    return chapters;
}

static bool mayHave(const std::vector<int> &chapters, const VN_AttribCond *cond)
{
    // Only a condition on "Chapter" can be judged here; a group with another condition or none is
    // kept. The range of attrib is checked before it indexes attribs.
    if (chapters.empty() || !cond || cond->attrib < 0 || cond->attrib >= VN_ATD.nbAttribs ||
        strcmp(VN_ATD.attribs[cond->attrib].name, "Chapter") != 0)
        return true;
    // One common chapter is enough: {2, 5} against the values {5, 7} keeps the group.
    return std::any_of(chapters.begin(), chapters.end(), [=](int chapter) {
        return std::find(cond->values, cond->values + cond->nbValues, chapter) !=
               cond->values + cond->nbValues;
    });
}

static void addAttributes(__VN_AttribGroup *group, const std::vector<int> &chapters, int level,
                          std::vector<vn_SprdAttributeRow> *rows)
{
    // Groups for vertices and keys are passed over below the top level. They appear when
    // vn_sprdAttributes starts the walk at them, with level 0.
    const bool ofParts = !strcmp(group->name, "CtrlVertex") || !strcmp(group->name, "FcvKey");
    // Returning here drops the whole branch, because the subgroups are reached only through their
    // parent.
    if (group->type != VN_ATTRIB_OF_ELEMENT || (ofParts && level > 0) || !mayHave(chapters, group->cond))
        return;

    const std::string indent(size_t(2 * level), ' ');
    rows->push_back({group, nullptr, {}, (group->collapsed ? "+" : "-") + indent + group->name, ""});
    if (group->collapsed)
        return;
    // Null asks for the first attribute, and each one found is passed back to get the next until
    // null returns.
    for (const VN_Attribute *attribute = nullptr;
         (attribute = VN_attdictAttGrpGetAttrib(&VN_ATD, group, attribute));)
        for (int i = 0; i < attribute->nbFcvs; ++i) {
            VN_AttGrpIndex index = attribute->index;
            // Works on a copy of the index, so that each value gets a row of its own: an attribute
            // with three values yields components 0, 1 and 2.
            index.component = i;
            const std::string name = vn_sprdAttributeName(index);
            char text[128];
            snprintf(text, sizeof text, "%s   %-8s (%s)", indent.c_str(), name.c_str(), attribute->name);
            rows->push_back({nullptr, attribute, index, text, name});
        }
    for (int i = 0; i < group->nbSubs; ++i)
        addAttributes(&group->subs[i], chapters, level + 1, rows);
}

std::vector<vn_SprdAttributeRow> vn_sprdAttributes(const __VN_SprdSetupGroup &group)
{
    std::vector<vn_SprdAttributeRow> rows;
    if (vn_sprdListsParts(group)) {
        const bool vertices = group.relation == VN_REL_CONTROL_VERTICES;
        if (__VN_AttribGroup *parts =
                VN_attdictAttribGroupGetByName(&VN_ATD, vertices ? "CtrlVertex" : "FcvKey")) {
            // A closed group would give only its heading. This opens it in the shared dictionary,
            // so it stays open afterwards.
            parts->collapsed = 0;
            addAttributes(parts, {}, /*level=*/0, &rows);
        }
        return rows;
    }
    for (int i = 0; i < VN_ATD.nbGroups; ++i)
        addAttributes(&VN_ATD.groups[i], chaptersOf(group), /*level=*/0, &rows);
    return rows;
}

// Appends to the fields without clearing them, so it is meant for a query that has none yet. Types
// that the dictionary doesn't know are left out.
void vn_sprdSetDefaultFields(__VN_SprdSetupGroup *group)
{
    std::vector<int> types = {VN_FCV_CHAPTER, VN_FCV_ELEMENT_NAME};
    if (group->relation == VN_REL_CONTROL_VERTICES)
        types = {VN_FCV_VERTEX_INDEX, VN_FCV_VERTEX_POSITION_X, VN_FCV_VERTEX_POSITION_Y,
                 VN_FCV_VERTEX_POSITION_Z};
    else if (group->relation == VN_REL_FCURVE_KEYS)
        types = {VN_FCV_KEY_INDEX, VN_FCV_KEY_FRAME, VN_FCV_KEY_VALUE};

    for (const int type : types) {
        VN_AttGrpIndex index;
        if (VN_attdictGetGrpIndexFromFcurve(&VN_ATD, type, &index))
            group->fields.push_back({index, VN_attdictAttribGetDefWidth(&VN_ATD, &index)});
    }
}
