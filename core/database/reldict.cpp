/*
 * Keeps a table of relation rules and answers questions about them by relation id. Rules sit in
 * one growing array in the order they were added, and a hash map leads from an id to the stretch
 * of the array with that type's rules. A dictionary is initialised first, then filled rule by
 * rule. Lookups by id go through the map, and questions about a type as a whole mostly read just
 * its first rule. Switching types on or off works on the global dictionary VN_RD, whichever
 * dictionary the other calls are given.
 */
#include "core/database/reldict.h"

#include <stdlib.h>
#include <string.h>
#include <unordered_map>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/growing_array.h"

VN_RelDict VN_RD;

// The rules of a type are consecutive, beginning with the first one that has its id.
namespace
{
// The defaults stand for an unknown type: a loop from first to first + count then runs zero times,
// so callers need no separate test.
struct RuleRange {
    int first = -1;
    int count = 0;
};
} // namespace

struct VN_RelTypes {
    std::unordered_map<int, RuleRange> ranges;
};

// Looks up with find, because operator[] would add an empty entry for each unknown id. A null
// dictionary, or one without rules yet, gives the empty range.
static RuleRange rulesOf(const VN_RelDict *rd, int id)
{
    if (!rd || !rd->types)
        return {};

    const auto entry = rd->types->ranges.find(id);
    return entry == rd->types->ranges.end() ? RuleRange() : entry->second;
}

// null: no such type
static const VN_RelRule *firstRule(const VN_RelDict *rd, int id)
{
    // The pointer leads into the rules array, which may move when a rule is added, so don't keep
    // it across VN_reldictAddRelation.
    const RuleRange range = rulesOf(rd, id);
    return range.count > 0 ? &rd->rules[range.first] : nullptr;
}

// Overwrites the fields without freeing anything, so a filled dictionary has to go through
// VN_reldictDispose instead.
void VN_reldictInit(VN_RelDict *rd)
{
    *rd = {};
    rd->lastId = -1;
}

void VN_reldictDispose(VN_RelDict *rd)
{
    for (int i = 0; i < rd->count; ++i)
        free(rd->rules[i].name);
    free(rd->rules);
    delete rd->types;

    // Clears the freed pointers and the count, so the dictionary can be filled again or disposed
    // of twice.
    VN_reldictInit(rd);
}

// Returns the index of the new rule, or -1 if the array can't grow; the name then still belongs to
// the caller. Add the rules of one type directly after each other, since the lookups by id see one
// unbroken range.
int VN_reldictAddRelation(VN_RelDict *rd, char *name, int id, int srcChap, int dstChap, int srcGrp,
                          int dstGrp, int rank, int fanout, int dope, int noNode, int transfoFirst, int copy,
                          VN_cusRelInfo *cus, int render)
{
    if (!growArray(rd->rules, rd->count))
        return -1;

    VN_RelRule &rule = rd->rules[rd->count];
    rule = {};
    rule.id = id;
    // Without copy the dictionary takes over the string itself and later releases it with free, so
    // it must come from malloc or strdup and not be a literal.
    rule.name = copy && name ? strdup(name) : name;
    rule.srcChapter = srcChap;
    rule.dstChapter = dstChap;
    rule.srcGroup = srcGrp;
    rule.dstGroup = dstGrp;
    rule.rank = rank;
    rule.fanout = fanout;
    rule.dopeDisp = dope;
    rule.noNode = noNode;
    rule.transfoFirst = transfoFirst;
    rule.active = 1;
    rule.depActive = 1;
    rule.render = render;
    if (cus) {
        rule.cus = *cus;
    } else {
        rule.cus.resFanout = 1;
        rule.cus.argFanout = 1;
    }

    if (!rd->types)
        rd->types = new VN_RelTypes;
    // rd->count is still the index of the new rule here. Adding ids 5, 5, 7 to an empty dictionary
    // gives 5 the range {0, 2} and 7 the range {2, 1}: the second 5 extends its range because 0 +
    // 1 equals the count 1.
    RuleRange &range = rd->types->ranges[id];
    if (range.count == 0)
        range = {rd->count, 1};
    else if (range.first + range.count == rd->count)
        range.count++;

    return rd->count++;
}

int VN_reldictGetRelIndexFromId(VN_RelDict *rd, int id)
{
    return rulesOf(rd, id).first;
}

const char *VN_reldictGetRelName(VN_RelDict *rd, int id)
{
    const VN_RelRule *rule = firstRule(rd, id);
    return rule ? rule->name : "unknown";
}

// Compares the names in the order of adding, so if types share a name, the earliest one wins.
// Returns -1 if none matches.
int VN_reldictGetRelIdByName(VN_RelDict *rd, const char *name)
{
    if (!name)
        return -1;

    for (int i = 0; i < rd->count; ++i)
        if (rd->rules[i].name && strcmp(rd->rules[i].name, name) == 0)
            return rd->rules[i].id;

    return -1;
}

int VN_reldictGetRelNbRules(VN_RelDict *rd, int id)
{
    return rulesOf(rd, id).count;
}

int VN_reldictGetRelAttributes(VN_RelDict *rd, int id, int rule, int, int *srcChap, int *dstChap, int *srcGrp,
                               int *dstGrp, int *rank, int *fanout)
{
    const RuleRange range = rulesOf(rd, id);
    // Rules are numbered from 1 here, and anything lower means the first. With a range {4, 2},
    // rule 2 reads index 5, while rule 3 returns 0 and leaves the outputs untouched. An unknown
    // type has count 0, so it fails the same test.
    const int number = rule < 1 ? 1 : rule;
    if (number > range.count)
        return 0;

    const VN_RelRule &relRule = rd->rules[range.first + number - 1];
    auto setIfWanted = [](int *out, int value) {
        if (out)
            *out = value;
    };
    setIfWanted(srcChap, relRule.srcChapter);
    setIfWanted(dstChap, relRule.dstChapter);
    setIfWanted(srcGrp, relRule.srcGroup);
    setIfWanted(dstGrp, relRule.dstGroup);
    setIfWanted(rank, relRule.rank);
    setIfWanted(fanout, relRule.fanout);

    return 1;
}

int VN_reldictGetRelChapGrp(VN_RelDict *rd, int id, int *srcGrp)
{
    const VN_RelRule *rule = firstRule(rd, id);
    if (srcGrp)
        *srcGrp = rule ? rule->srcGroup : 0;

    return rule ? rule->srcChapter : -1;
}

int VN_reldictGetRelRank(VN_RelDict *rd, int id)
{
    const VN_RelRule *rule = firstRule(rd, id);
    return rule ? rule->rank : 0;
}

int VN_reldictGetRelRenderFlag(VN_RelDict *rd, int id)
{
    const VN_RelRule *rule = firstRule(rd, id);
    return rule ? rule->render : 0;
}

int reldictGetRelDopeDisp(VN_RelDict *rd, int id)
{
    const VN_RelRule *rule = firstRule(rd, id);
    return rule ? rule->dopeDisp : 0;
}

// Returns the number of the first fitting rule, counted from 1 as VN_reldictGetRelAttributes
// expects. Chapters may match through the wildcard, but groups must be equal. If nothing fits, the
// result is also 1 and *fanout keeps its value, so set it before the call.
int vn_reldictGetRelSub(VN_RelDict *rd, int id, int srcChap, int dstChap, int srcGrp, int dstGrp, int *fanout)
{
    auto fits = [](int ruleChapter, int chapter) {
        return ruleChapter == VN_ANY_CHAPTER || ruleChapter == chapter;
    };

    const RuleRange range = rulesOf(rd, id);
    for (int i = 0; i < range.count; ++i) {
        const VN_RelRule &rule = rd->rules[range.first + i];
        if (fits(rule.srcChapter, srcChap) && fits(rule.dstChapter, dstChap) && rule.srcGroup == srcGrp &&
            rule.dstGroup == dstGrp) {
            if (fanout)
                *fanout = rule.fanout;
            return i + 1;
        }
    }

    return 1;
}

// Both outputs are written without a null test, and only if the type is known.
int vn_reldictGetRelUpdlattr(VN_RelDict *rd, int id, int *noNode, int *transfoFirst)
{
    const VN_RelRule *rule = firstRule(rd, id);
    if (!rule)
        return 0;

    *noNode = rule->noNode;
    *transfoFirst = rule->transfoFirst;
    return 1;
}

// Finds the first rule of the type whose destination is the animation chapter. Without one,
// *fanout becomes 1 and the result is 0.
int VN_reldictCheckRelAnim(VN_RelDict *rd, int id, int *fanout, const VN_ChapIds *ids)
{
    const RuleRange range = rulesOf(rd, id);
    for (int i = range.first; i < range.first + range.count; ++i)
        if (rd->rules[i].dstChapter == ids->id[VN_CHAP_ANIMATION]) {
            *fanout = rd->rules[i].fanout;
            return 1;
        }

    *fanout = 1;
    return 0;
}

int VN_reldictCheckUnCompleteRelation(VN_RelDict *rd, int id)
{
    const VN_RelRule *rule = firstRule(rd, id);
    return rule && (rule->srcChapter == VN_ANY_CHAPTER || rule->dstChapter == VN_ANY_CHAPTER);
}

// Adds up the fanouts of the rules with dopeDisp set: fanouts 1, 2 and 3 with dopeDisp 1, 0 and 1
// give 4.
int VN_reldictNbRelForDeactCount(VN_RelDict *rd, int id)
{
    const RuleRange range = rulesOf(rd, id);
    int count = 0;
    for (int i = range.first; i < range.first + range.count; ++i)
        if (rd->rules[i].dopeDisp)
            count += rd->rules[i].fanout;

    return count;
}

int VN_reldictIsRelActive(VN_RelDict *rd, int id, int dependent)
{
    const VN_RelRule *rule = firstRule(rd, id);
    if (!rule)
        return 0;
    // The first rule can speak for the type because VN_reldictActiveSet gives all rules in its
    // range the same value.
    return dependent ? rule->depActive : rule->active;
}

void VN_reldictActiveSet(int id, int on, int dependent)
{
    // A negative id selects every rule in the dictionary.
    const RuleRange range = id < 0 ? RuleRange{0, VN_RD.count} : rulesOf(&VN_RD, id);
    for (int i = range.first; i < range.first + range.count; ++i)
        (dependent ? VN_RD.rules[i].depActive : VN_RD.rules[i].active) = on;

    VN_ElemDict *dict = vn_currentDict();
    // Only the dependent flag marks the current dictionary's update list as dirty; changing the
    // plain active flag leaves the list as it is.
    if (dependent && dict)
        dict->updList.dirty = 1;
}

void VN_reldictDump(VN_RelDict *rd)
{
    fprintf(stderr, " Dictionary of Relations:\n--------------------------\n");
    for (int i = 0; i < rd->count; ++i) {
        const VN_RelRule &rule = rd->rules[i];
        fprintf(stderr, "%d) %s(%d) chp[%d->%d] grp[%d->%d] rk(%d) fo(%d) dd(%d) act(%d) actdep(%d)\n", i,
                rule.name ? rule.name : "", rule.id, rule.srcChapter, rule.dstChapter, rule.srcGroup,
                rule.dstGroup, rule.rank, rule.fanout, rule.dopeDisp, rule.active, rule.depActive);
    }
    fprintf(stderr, "--------------------------\n");
}

void VN_reldictCusOpDump(VN_RelDict *) {}
