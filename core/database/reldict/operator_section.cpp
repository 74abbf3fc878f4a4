// OPERATOR sections. An operator creates or changes result elements by argument elements, and may have attributes. Such
// sections are in the relation resource file and, with other fields, in the description files of custom effects.

#include "core/database/reldict.h"

#include <algorithm>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <strings.h>
#include <vector>

#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict/relation_words.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

static const int noLimit = 32767;

namespace
{
// A result or an argument.
struct Param {
    char *name = nullptr;
    int chapter = 0, group = 0;
    int rank = 50;
    int fanout = 1;          // most elements for the parameter, in an effect
    int maxFanout = noLimit; // most relations
    int dopeDisp = 0;
    int noNode = 0, transfoFirst = 0; // attributes for the update list
    int scope = VN_SCOPE_NODE;
    VN_AttribCond *cond = nullptr;
    char *message = nullptr;
    bool isNew = false;
};

class OperatorReader
{
  public:
    OperatorReader(VN_ElemDict *elemDict, VN_RelDict *relDict, VN_AttributeDict *attDict, FILE *from,
                   const custom_effect_list_struct *customEffect, bool isCustom)
        : dict(elemDict), rd(relDict), atd(attDict), file(from), effect(customEffect), custom(isCustom)
    {
    }

    bool readHeader();
    bool readLines();

  private:
    bool atLine() const;
    bool atEnd() const;
    bool nextLine();
    bool readGroup(Param *param);
    bool readParam(Param *param, bool isArgument);
    bool readExtras(Param *param);
    bool readFanout(Param *param);
    bool readResult();
    bool readArgument();
    bool readAttribute();
    void createGroup();
    void addRule(const Param &result, const Param &argument);

    VN_ElemDict *dict;
    VN_RelDict *rd;
    VN_AttributeDict *atd;
    FILE *file;
    const custom_effect_list_struct *effect;
    bool custom;

    int id = VN_REL_CUSTOM_EFFECT;
    std::string name, module;
    int rank = 50;
    int render = 0;
    std::vector<Param> results, arguments;
    __VN_AttribGroup *group = nullptr; // contains the operator's attributes
};
} // namespace

// Keeps a record for the life of the process, since the rules of an effect's operator point to it.
template <class Record>
static Record *keepForever(Record *record)
{
    static auto *kept = new std::vector<Record *>;
    kept->push_back(record);
    return record;
}

static bool refuse(const char *reason)
{
    VN_error(VN_ERR_ERROR, reason);
    return false;
}

static bool refuseWithStatus(const char *reason)
{
    VN_statusDisplayMessage(reason, VN_SEVERITY_ERROR);
    return refuse(reason);
}

// Words for scope, number of uses, kind and rendering. Only the last has an effect.
static bool isHeaderWord()
{
    static const char *const words[] = {
        "N",        "NODE",     "B",         "BRANCH",  "TREE",        "SINGLE",       "MULTI",
        "NO_OP",    "CV_BASED", "GENERATOR", "CREATOR", "SPATIAL_DEF", "SUBSTITUTION", "BIDIRECTIONAL",
        "RENDERING"};
    return std::any_of(std::begin(words), std::end(words), vn_wordIs);
}

// Afterwards VN_dbInToken contains the first word of the lines.
bool OperatorReader::readHeader()
{
    if (custom) {
        name = effect && effect->name ? effect->name : "";
        module = effect && effect->module ? effect->module->name : "";
        if (!VN_cusParseOperatorOptions(file, const_cast<custom_effect_list_struct *>(effect), &rank))
            return refuse("Error parsing operator options in .cus file");
        return true;
    }

    if (!vn_readNumber(file, &id) || !VN_fileTokenRead(file))
        return false;
    name = VN_dbInToken;
    while (VN_fileTokenRead(file)) {
        if (!isHeaderWord())
            return true;
        render |= vn_wordIs("RENDERING");
    }
    return false;
}

bool OperatorReader::atEnd() const
{
    return vn_wordIs("OPERATOR") || vn_wordIs("EndOfOPERATOR") || vn_wordIs("EndOfOPERATORS") ||
           (custom && vn_wordIs("_END"));
}

// Lines begin with RES or NEWRES for a result, ARG for an argument, OAT for an attribute of the operator.
bool OperatorReader::atLine() const
{
    return vn_wordIs("RES") || vn_wordIs("ARG") || vn_wordIs("OAT") || (custom && vn_wordIs("NEWRES"));
}

// Skips words until the next line or the end of the operator, beginning with the current word.
bool OperatorReader::nextLine()
{
    for (;;) {
        if (custom && !vn_wordIs("EndOfOPERATOR") && !vn_wordIs("EndOfOPERATORS"))
            vn_upperCaseWord();
        if (atLine() || atEnd())
            return true;
        if (!VN_fileTokenRead(file))
            return false;
    }
}

bool OperatorReader::readLines()
{
    if (!nextLine())
        return false;

    while (!atEnd()) {
        const bool isRead = vn_wordIs("ARG")   ? readArgument()
                            : vn_wordIs("OAT") ? readAttribute()
                                               : readResult();
        if (!isRead || !VN_fileTokenRead(file) || !nextLine())
            return false;
    }

    if (custom)
        VN_attdictUpdateIndexes(atd);
    return true;
}

bool OperatorReader::readGroup(Param *param)
{
    if (!VN_fileTokenRead(file))
        return false;
    if (custom)
        vn_upperCaseWord();

    param->group = vn_wordToGroup();
    return param->group >= 0 || (custom && refuseWithStatus("Unrecognized group id read in .cus file"));
}

bool OperatorReader::readParam(Param *param, bool isArgument)
{
    int unused;
    if (!custom && !vn_readNumber(file, &unused))
        return false;
    if (!VN_fileTokenRead(file))
        return false;
    param->name = custom ? keepForever(strdup(VN_dbInToken)) : nullptr;

    if (!VN_fileTokenRead(file))
        return false;
    if (custom)
        vn_upperCaseWord();
    param->chapter = vn_wordToChapter(dict);
    if (!readGroup(param))
        return false;

    if (custom)
        return (!isArgument || vn_readNumber(file, &param->transfoFirst)) && readExtras(param);
    if (!vn_readNumber(file, &param->rank))
        return false;
    if (!isArgument)
        return true;

    if (!VN_fileTokenRead(file))
        return false;
    param->maxFanout = vn_wordIs("INF") ? noLimit : atoi(VN_dbInToken);
    return vn_readNumber(file, &param->dopeDisp) && vn_readNumber(file, &param->noNode) &&
           vn_readNumber(file, &param->transfoFirst) && VN_fileTokenRead(file);
}

// Reads the options of a parameter in an effect: scope, condition, prompt for picking, and number of elements.
bool OperatorReader::readExtras(Param *param)
{
    if (!VN_fileTokenRead(file))
        return false;
    vn_upperCaseWord();
    param->scope = vn_wordToScope();

    if (!VN_fileTokenRead(file))
        return false;
    if (vn_wordToCondition(&param->cond) && param->cond)
        keepForever(param->cond);

    const int first = VN_fileSkipBlanks(file);
    if (first != '"' && first != '-') {
        if (!feof(file))
            ungetc(first, file);
        return true;
    }
    if (first == '"') {
        // The message consists of words up to the one that ends with a quote. They are joined by single blanks.
        std::string message;
        bool isClosed = false;
        while (!isClosed && VN_fileTokenRead(file)) {
            std::string word = VN_dbInToken;
            isClosed = word.back() == '"';
            if (isClosed)
                word.pop_back();
            message += (message.empty() ? "" : " ") + word;
        }
        param->message = keepForever(strdup(message.c_str()));
    }

    return readFanout(param);
}

// Reads MAX and a number. Any other word belongs to the next line.
bool OperatorReader::readFanout(Param *param)
{
    const long offset = ftell(file);
    if (!VN_fileTokenRead(file) || strcasecmp(VN_dbInToken, "MAX") != 0) {
        fseek(file, offset, SEEK_SET);
        return true;
    }

    if (!VN_fileTokenRead(file))
        return false;
    const bool isNumber = strspn(VN_dbInToken, "0123456789") == strlen(VN_dbInToken);
    if (strcasecmp(VN_dbInToken, "INF") == 0)
        param->fanout = noLimit;
    else if (isNumber)
        param->fanout = atoi(VN_dbInToken);
    else if (!vn_wordIs("-"))
        return refuse("Error reading fanout in OPERATOR section in .cus file");
    return true;
}

bool OperatorReader::readResult()
{
    if (custom && !arguments.empty())
        return refuse("Result declared after argument in operator definition in .cus file");

    Param result;
    result.isNew = vn_wordIs("NEWRES");
    if (!readParam(&result, /*isArgument=*/false))
        return refuse("Error reading operator result in .cus file");

    // One name may be used for several groups of the same chapter.
    auto clashes = [&](const Param &other) {
        return strcmp(other.name, result.name) == 0 &&
               (other.isNew != result.isNew || other.chapter != result.chapter ||
                other.group == result.group);
    };
    if (custom && std::any_of(results.begin(), results.end(), clashes))
        return refuseWithStatus("Result name already used in operator definition in .cus file");

    results.push_back(result);
    return true;
}

bool OperatorReader::readArgument()
{
    Param argument;
    if (!readParam(&argument, /*isArgument=*/true))
        return refuse("Error reading operator argument in .cus file");

    // An argument may have the name of an existing result, since one element can be both.
    auto sameName = [&](const Param &other) { return strcmp(other.name, argument.name) == 0; };
    auto clashes = [&](const Param &other) {
        return sameName(other) && (other.chapter != argument.chapter || other.group == argument.group);
    };
    auto clashesWithResult = [&](const Param &other) {
        return sameName(other) && (other.chapter != argument.chapter || other.isNew);
    };
    if (custom && (std::any_of(arguments.begin(), arguments.end(), clashes) ||
                   std::any_of(results.begin(), results.end(), clashesWithResult)))
        return refuseWithStatus("Argument name already used in operator definition in .cus file");

    arguments.push_back(argument);
    for (const Param &result : results) {
        addRule(result, argument);
        if (!custom)
            break; // all results in a resource file share their relations
    }
    return true;
}

void OperatorReader::addRule(const Param &result, const Param &argument)
{
    VN_cusRelInfo info = {};
    if (custom) {
        info.module = keepForever(strdup(module.c_str()));
        info.resCond = result.cond;
        info.argCond = argument.cond;
        info.resName = result.name;
        info.argName = argument.name;
        info.resMessage = result.message;
        info.argMessage = argument.message;
        info.newResult = result.isNew;
        info.resFanout = result.fanout;
        info.argFanout = argument.fanout;
        info.resScope = result.scope;
        info.argScope = argument.scope;
    }

    VN_reldictAddRelation(rd, name.data(), id, result.chapter, argument.chapter, result.group, argument.group,
                          custom ? rank : result.rank, argument.maxFanout, argument.dopeDisp, argument.noNode,
                          argument.transfoFirst, /*copy=*/1, custom ? &info : nullptr, render);
}

// The attributes of an effect are in a group of their own below the group of its module.
void OperatorReader::createGroup()
{
    if (!custom) {
        vn_attdictAddAttribGroup(atd, strdup(name.c_str()), /*cond=*/nullptr, VN_ATTRIB_OF_OPERATOR);
        group = VN_attdictAttribGroupGetByName(atd, name.c_str());
        return;
    }

    if (!VN_attdictAttribGroupGetByName(atd, module.c_str()))
        vn_attdictAddAttribGroup(atd, strdup(module.c_str()), /*cond=*/nullptr, VN_ATTRIB_OF_OPERATOR);
    group = vn_attdictAddAttribSubGroup(VN_attdictAttribGroupGetByName(atd, module.c_str()),
                                        strdup(name.c_str()), /*cond=*/nullptr);
}

bool OperatorReader::readAttribute()
{
    if (!group)
        createGroup();

    VN_Attribute attrib;
    if (!vn_readAttribute(file, &attrib, custom))
        return refuse("Error reading attribute in .cus file");
    attrib.kind = VN_ATTRIB_OF_OPERATOR;
    attrib.owner = id;

    for (int i = 0; custom && i < group->nbAttribs; ++i)
        if (strcmp(atd->attribs[group->attribs[i]].name, attrib.name) == 0) {
            vn_freeAttribute(&attrib);
            return refuseWithStatus("Attribute name already used in operator definition in .cus file.");
        }
    vn_attdictAddAttribute(atd, group, &attrib);

    // Curves belong to the argument if it is a shape, cluster or lattice, else to the result.
    if (custom || results.empty())
        return true;
    int chapter = results[0].chapter;
    for (VN_ChapKind holder : {VN_CHAP_SHAPES, VN_CHAP_CLUSTERS, VN_CHAP_LATTICES})
        if (!arguments.empty() && arguments.back().chapter == VN_cid.id[holder])
            chapter = VN_cid.id[holder];
    VN_reldictAddRelation(rd, attrib.name, attrib.id, chapter, chapters::animation, attrib.relGroup,
                          VN_RELGR_PARAM, attrib.rank, attrib.fanout, attrib.dopeDisp, /*noNode=*/0,
                          /*transfoFirst=*/0,
                          /*copy=*/1, /*cus=*/nullptr, /*render=*/0);
    return true;
}

int VN_reldictReadOneOperator(VN_ElemDict *dict, VN_RelDict *rd, VN_AttributeDict *atd, FILE *file,
                              int custom, custom_effect_list_struct *effect)
{
    OperatorReader reader(dict, rd, atd, file, effect, custom);
    return reader.readHeader() && reader.readLines();
}
