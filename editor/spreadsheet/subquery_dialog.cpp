// Adds a subquery, which follows one relation from the elements that its parent query finds.

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <map>
#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/spreadsheet/query.h"
#include "core/dialog/dialog.h"
#include "dialogs/new_subquery.h"
#include "editor/spreadsheet/choices.h"
#include "editor/ui/dialog.h"
#include "editor/ui/text_rows.h"

using enum dialogs::new_subquery::Item;

// Asks for a relation and a direction, then appends a subquery for them to the given group. The
// relation table supplies the choices: relationsFrom keeps the rules that canFollow accepts, and
// canFollow compares chapters with fitsChapter, where VN_ANY_CHAPTER on either side fits
// everything. The dialog works through its name field, so clicking a row just fills in a name,
// which is then looked up like a typed one. The group stays unchanged until OK is pressed with a
// known relation.
static bool fitsChapter(int a, int b)
{
    return a == b || a == VN_ANY_CHAPTER || b == VN_ANY_CHAPTER;
}

// Returns whether the relation can start or end at elements that the query finds.
static bool canFollow(const __VN_SprdSetupGroup &group, const VN_RelRule &rule)
{
    // The animation chapter is closed as a destination except for the two curve relations. Ids
    // below 1 are refused here, as they are again when OK is pressed.
    const bool isForCurves = rule.id == VN_REL_ANY_FCURVE || rule.id == VN_REL_FCURVE_KEYS;
    if (rule.id < 1 || (rule.dstChapter == chapters::animation && !isForCurves))
        return false;
    if (group.relation == VN_REL_ANY_FCURVE)
        return rule.id == VN_REL_FCURVE_KEYS;
    // A negative relation puts no limit on the chapter, so each rule that got this far fits.
    if (group.relation < 0)
        return true;
    // The search goes on after a rule with the right id whose chapter doesn't fit, because another
    // rule may have the same id. Example: a rule from A to B that is followed backward reaches A,
    // so a relation with A at either end is accepted.
    for (int i = 0; i < VN_RD.count; ++i) {
        const VN_RelRule &groupRule = VN_RD.rules[i];
        const int reached = group.forward ? groupRule.dstChapter : groupRule.srcChapter;
        if (groupRule.id == group.relation &&
            (fitsChapter(reached, rule.srcChapter) || fitsChapter(reached, rule.dstChapter)))
            return true;
    }
    return false;
}

static std::map<std::string, int> relationsFrom(const __VN_SprdSetupGroup &group)
{
    // The map sorts the names for the list, and emplace keeps the first id if a name occurs twice.
    // A group that lists parts gets an empty map.
    std::map<std::string, int> relations;
    if (!vn_sprdListsParts(group))
        for (int i = 0; i < VN_RD.count; ++i)
            if (canFollow(group, VN_RD.rules[i]))
                relations.emplace(VN_RD.rules[i].name, VN_RD.rules[i].id);
    return relations;
}

static std::string chapterName(int chapter)
{
    const char *name = chapter == VN_ANY_CHAPTER ? "*" : VN_elemdictGetChapName(vn_currentDict(), chapter);
    return name ? name : "?";
}

static std::string describe(int relation, bool forward)
{
    const int index = VN_reldictGetRelIndexFromId(&VN_RD, relation);
    if (index < 0)
        return "";
    const VN_RelRule &rule = VN_RD.rules[index];
    return chapterName(rule.srcChapter) + (forward ? " -> " : " <- ") + chapterName(rule.dstChapter);
}

static std::string typedName(__VN_Dialog *dialog)
{
    char *text = nullptr;
    // The text is copied before it is freed, and a null text becomes an empty name.
    VN_getTexed(dialog, NAME, &text);
    const std::string name = text ? text : "";
    free(text);
    return name;
}

bool vn_sprdAddSubquery(__VN_SprdSetupGroup *group)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;

    const std::map<std::string, int> relations = relationsFrom(*group);
    std::vector<std::string> names;
    for (const auto &relation : relations)
        names.push_back(relation.first);
    int item = 0;
    bool forward = true, added = false;
    {
        // The inner block destroys the rows before the dialog they belong to is closed.
        vn_TextRows rows(dialog, RELATIONS);
        rows.set(names);
        VN_setTexed(dialog, NAME, "??");
        VN_setItemTitle(dialog, MESSAGE, names.empty() ? "No Relation. Cannot Create a Subquery." : "");
        VN_setStateItem(dialog, FORWARD, 1);
        VN_setStateItem(dialog, BACKWARD, 0);
        VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
        while (item != CANCEL && !added) {
            item = VN_dialogGetEvent(dialog);
            if (item == FORWARD || item == BACKWARD) {
                forward = item == FORWARD;
                VN_setStateItem(dialog, FORWARD, forward);
                VN_setStateItem(dialog, BACKWARD, !forward);
            }
            if (item == RELATIONS && rows.clicked() >= 0)
                VN_setTexed(dialog, NAME, names[size_t(rows.clicked())].c_str());
            // Read after the click was handled, so that a clicked row counts in the same turn.
            const std::string name = typedName(dialog);
            const int relation = VN_reldictGetRelIdByName(&VN_RD, name.c_str());
            if (item == RELATIONS || item == FORWARD || item == BACKWARD)
                VN_setItemTitle(dialog, MESSAGE, describe(relation, forward).c_str());
            if (item != OK)
                continue;
            // With no relation to offer, OK closes the dialog and the result is false.
            if (names.empty())
                break;
            // An unknown name keeps the dialog open for another try.
            if (relation < 1) {
                VN_setItemTitle(dialog, MESSAGE,
                                name == "??" ? "Select a Relation first." : "Unknown relation ...");
                continue;
            }
            __VN_SprdSetupGroup sub;
            sub.name = name;
            sub.relation = relation;
            sub.forward = forward;
            vn_sprdSetQuery(&sub.query, vn_sprdAllElements);
            vn_sprdSetDefaultFields(&sub);
            group->subs.push_back(std::move(sub));
            added = true;
        }
    }
    VN_dialogClose(dialog);
    return added;
}
