// Information about the operators of custom effects. All of them have the id VN_REL_CUSTOM_EFFECT, and each is a
// sequence of rules: a block for each argument with a rule for each result. A result or argument that uses several
// relation groups has several rules with the same name, its instances.

#include "core/database/reldict.h"

#include <string.h>

#include "core/database/relation_types.h"
#include "core/opensyst/custom_dso.h"

static bool isSame(const char *a, const char *b)
{
    return a == b || (a && b && strcmp(a, b) == 0);
}

static const VN_RelRule *ruleAt(const VN_RelDict *rd, int i)
{
    return rd && i >= 0 && i < rd->count ? &rd->rules[i] : nullptr;
}

static const VN_RelRule *operatorRuleAt(const VN_RelDict *rd, int i)
{
    const VN_RelRule *rule = ruleAt(rd, i);
    return rule && rule->id == VN_REL_CUSTOM_EFFECT ? rule : nullptr;
}

static bool sameOperator(const VN_RelRule &a, const VN_RelRule &b)
{
    return b.id == VN_REL_CUSTOM_EFFECT && isSame(a.name, b.name) && isSame(a.cus.module, b.cus.module);
}

static bool sameArgument(const VN_RelRule &a, const VN_RelRule &b)
{
    return a.dstGroup == b.dstGroup && isSame(a.cus.argName, b.cus.argName);
}

// Counts the rules from rule i on, `step` apart, that belong to the same operator and for which match(rule i, that
// rule) is true. Stops at the first other rule. 0: rule i belongs to no operator.
template <class Match>
static int countRules(const VN_RelDict *rd, int i, int step, Match match)
{
    const VN_RelRule *first = operatorRuleAt(rd, i);
    int count = 0;
    while (first && ruleAt(rd, i + count * step) && sameOperator(*first, rd->rules[i + count * step]) &&
           match(*first, rd->rules[i + count * step]))
        ++count;

    return count;
}

int VN_reldictGetRelIndexFromName(VN_RelDict *rd, const char *module, const char *effect)
{
    if (!rd || !module || !effect)
        return -1;

    for (int i = 0; i < rd->count; ++i) {
        const VN_RelRule &rule = rd->rules[i];
        if (rule.cus.module && isSame(rule.cus.module, module) && isSame(rule.name, effect))
            return i;
    }

    return -1;
}

int VN_reldictGetNbRes(VN_RelDict *rd, int i)
{
    return countRules(rd, i, /*step=*/1, sameArgument);
}

int VN_reldictGetNbArgs(VN_RelDict *rd, int i)
{
    return countRules(rd, i, VN_reldictGetNbRes(rd, i), [](auto &, auto &) { return true; });
}

int VN_reldictGetNbResInstances(VN_RelDict *rd, int i)
{
    return countRules(rd, i, /*step=*/1, [](const VN_RelRule &a, const VN_RelRule &b) {
        return sameArgument(a, b) && isSame(a.cus.resName, b.cus.resName);
    });
}

int VN_reldictGetNbArgInstances(VN_RelDict *rd, int i)
{
    return countRules(rd, i, VN_reldictGetNbRes(rd, i), [](const VN_RelRule &a, const VN_RelRule &b) {
        return a.srcGroup == b.srcGroup && isSame(a.cus.argName, b.cus.argName) &&
               isSame(a.cus.resName, b.cus.resName);
    });
}

// Counts how many different names follow each other in `count` rules from i on, `step` apart.
static int countNames(const VN_RelDict *rd, int i, int step, int count, char *VN_cusRelInfo::*name)
{
    int names = count > 0;
    for (int instance = 1; instance < count; ++instance)
        names +=
            !isSame(rd->rules[i + instance * step].cus.*name, rd->rules[i + (instance - 1) * step].cus.*name);

    return names;
}

int VN_reldictGetNbDistinctRes(VN_RelDict *rd, int i)
{
    return countNames(rd, i, /*step=*/1, VN_reldictGetNbRes(rd, i), &VN_cusRelInfo::resName);
}

int VN_reldictGetNbDistinctArgs(VN_RelDict *rd, int i)
{
    return countNames(rd, i, VN_reldictGetNbRes(rd, i), VN_reldictGetNbArgs(rd, i), &VN_cusRelInfo::argName);
}

int VN_reldictGetNextDistinctRes(VN_RelDict *rd, int i)
{
    return operatorRuleAt(rd, i) ? i + VN_reldictGetNbResInstances(rd, i) : -1;
}

int VN_reldictGetNextDistinctArg(VN_RelDict *rd, int i)
{
    return operatorRuleAt(rd, i) ? i + VN_reldictGetNbArgInstances(rd, i) * VN_reldictGetNbRes(rd, i) : -1;
}

enum OperatorPart : bool { ARGUMENT, RESULT };

// The first value among the instances that isn't null, or null.
template <class Value>
static Value firstOf(VN_RelDict *rd, int i, bool result, Value VN_cusRelInfo::*member)
{
    const int count = result ? VN_reldictGetNbResInstances(rd, i) : VN_reldictGetNbArgInstances(rd, i);
    const int step = result ? 1 : VN_reldictGetNbRes(rd, i);
    for (int instance = 0; instance < count; ++instance)
        if (Value value = rd->rules[i + instance * step].cus.*member)
            return value;

    return nullptr;
}

const char *VN_reldictGetResPickMessage(VN_RelDict *rd, int i)
{
    return firstOf(rd, i, RESULT, &VN_cusRelInfo::resMessage);
}

const char *VN_reldictGetArgPickMessage(VN_RelDict *rd, int i)
{
    return firstOf(rd, i, ARGUMENT, &VN_cusRelInfo::argMessage);
}

VN_AttribCond *VN_reldictGetResCond(VN_RelDict *rd, int i)
{
    return firstOf(rd, i, RESULT, &VN_cusRelInfo::resCond);
}

VN_AttribCond *VN_reldictGetArgCond(VN_RelDict *rd, int i)
{
    return firstOf(rd, i, ARGUMENT, &VN_cusRelInfo::argCond);
}

int VN_reldictGetChap(VN_RelDict *rd, int i, int result)
{
    const VN_RelRule *rule = ruleAt(rd, i);
    return !rule ? -1 : result ? rule->srcChapter : rule->dstChapter;
}

int VN_reldictGetGrp(VN_RelDict *rd, int i, int result)
{
    const VN_RelRule *rule = ruleAt(rd, i);
    return !rule ? -1 : result ? rule->srcGroup : rule->dstGroup;
}

VN_AttribCond *VN_reldictGetCond(VN_RelDict *rd, int i, int result)
{
    const VN_RelRule *rule = ruleAt(rd, i);
    return !rule ? nullptr : result ? rule->cus.resCond : rule->cus.argCond;
}

int VN_reldictGetScope(VN_RelDict *rd, int i, int result)
{
    const VN_RelRule *rule = ruleAt(rd, i);
    return !rule ? -1 : result ? rule->cus.resScope : rule->cus.argScope;
}

const char *VN_reldictGetName(VN_RelDict *rd, int i, int result)
{
    const VN_RelRule *rule = ruleAt(rd, i);
    return !rule ? nullptr : result ? rule->cus.resName : rule->cus.argName;
}

int VN_reldictGetMaxFanout(VN_RelDict *rd, int i, int result)
{
    const VN_RelRule *rule = ruleAt(rd, i);
    return !rule ? -1 : result ? rule->cus.resFanout : rule->cus.argFanout;
}

int VN_reldictIsNewSrc(VN_RelDict *rd, int i)
{
    const VN_RelRule *rule = ruleAt(rd, i);
    return rule ? rule->cus.newResult : -1;
}

int VN_reldictGetRelRankByIndex(VN_RelDict *rd, int i)
{
    const VN_RelRule *rule = ruleAt(rd, i);
    return rule ? rule->rank : -1;
}

int VN_reldictOpParamInstanceGetGrp(VN_RelDict *rd, int i, int n, int result)
{
    return VN_reldictGetGrp(rd, i + (result ? n : n * VN_reldictGetNbRes(rd, i)), result);
}

int VN_reldictCusGetRelAttributes(VN_RelDict *rd, const VN_CustomRelData *data, int rule, int *rank,
                                  int *fanout)
{
    // If the effect isn't installed here, its relations are kept for machines where it is.
    const int first = data ? VN_reldictGetRelIndexFromName(rd, data->moduleName, data->effectName) : -1;
    if (first < 0) {
        constexpr int usualRank = 50, noLimit = 32767;
        *rank = usualRank;
        *fanout = noLimit;
        return 1;
    }

    const int number = rule < 1 ? 1 : rule;
    const VN_RelRule *relRule = ruleAt(rd, first + number - 1);
    if (!relRule || (number > 1 && !sameOperator(rd->rules[first], *relRule)))
        return 0;

    *rank = relRule->rank;
    *fanout = relRule->fanout;
    return 1;
}
