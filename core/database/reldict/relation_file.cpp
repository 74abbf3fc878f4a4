// The relation resource file: enumerated types, the attributes of elements with their f-curves, and the types of
// relations. Files older than version 3.49 are a plain table of relation rules.

#include "core/database/reldict.h"

#include <stdlib.h>
#include <string.h>

#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/reldict/relation_words.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

static void readEnumType(VN_EnumValDict *evd, FILE *file)
{
    char *name = nullptr;
    if (!vn_readName(file, &name))
        return;

    VN_EnumValType *type = vn_enmdictAddEnumType(evd, name);
    while (vn_skipToWord(file, {"ENM", "EndOfENUM"}) && vn_wordIs("ENM")) {
        int id;
        char *code = nullptr, *label = nullptr;
        if (vn_readNumber(file, &id) && vn_readName(file, &code) && vn_readName(file, &label))
            vn_enmdictAddValue(type, id, code, label);
        else
            free(code);
    }
}

static void readEnumTypes(VN_EnumValDict *evd, FILE *file)
{
    if (!vn_skipToWord(file, {"ENUM_VALUES"}))
        return;
    while (vn_skipToWord(file, {"ENUM", "EndOfENUM_VALUES"}) && vn_wordIs("ENUM"))
        readEnumType(evd, file);
}

namespace
{
// The owner of the lines in an ELEMENT or SUBELEMENT block.
struct Block {
    __VN_AttribGroup *group = nullptr;
    int chapter = -1; // -1: an ELEMENT block, which belongs to no single chapter
};
} // namespace

static Block readTopBlock(VN_AttributeDict *atd, FILE *file)
{
    char *name = nullptr;
    if (!vn_readName(file, &name))
        return {};

    vn_attdictAddAttribGroup(atd, name, /*cond=*/nullptr, VN_ATTRIB_OF_ELEMENT);
    return {VN_attdictAttribGroupGetByName(atd, name), -1};
}

// SUBELEMENT name OF parent
static Block readSubBlock(VN_ElemDict *dict, VN_AttributeDict *atd, FILE *file)
{
    char *name = nullptr;
    if (!vn_readName(file, &name))
        return {};

    Block block;
    if (vn_skipToWord(file, {"OF"}) && VN_fileTokenRead(file)) {
        block.group =
            vn_attdictAttribSubGroupGetByName(VN_attdictAttribGroupGetByName(atd, VN_dbInToken), name);
        block.chapter = VN_elemdictFindListByName(dict, name);
        if (block.chapter < 0)
            block.chapter = VN_elemdictFindListByName(dict, VN_dbInToken);
    }
    free(name);
    return block;
}

// SUB number name condition
static void readSubGroup(FILE *file, __VN_AttribGroup *group)
{
    int unused;
    char *name = nullptr;
    if (!vn_readNumber(file, &unused) || !vn_readName(file, &name))
        return;

    VN_AttribCond *cond = nullptr;
    if (VN_fileTokenRead(file) && !vn_wordToCondition(&cond))
        vn_printMessage(VN_SEVERITY_WARNING, "Invalid Condition Token [%s]", VN_dbInToken);
    if (!vn_attdictAddAttribSubGroup(group, name, cond))
        free(name);
}

// Reads an attribute and the relation that connects its curves with an element. False: the file ends within the line.
static bool readElementAttribute(VN_RelDict *rd, VN_AttributeDict *atd, FILE *file, const Block &block)
{
    VN_Attribute attrib;
    if (!vn_readAttribute(file, &attrib, /*brief=*/false)) {
        VN_error(VN_ERR_ERROR, "Error reading attribute in .cus file");
        return false;
    }
    if (!block.group) { // the group wasn't declared
        vn_freeAttribute(&attrib);
        return true;
    }

    attrib.owner = block.chapter;
    vn_attdictAddAttribute(atd, block.group, &attrib);
    VN_reldictAddRelation(rd, attrib.name, attrib.id, block.chapter, chapters::animation, attrib.relGroup,
                          VN_RELGR_PARAM, attrib.rank, attrib.fanout, attrib.dopeDisp, /*noNode=*/0,
                          /*transfoFirst=*/0,
                          /*copy=*/1, /*cus=*/nullptr, /*render=*/0);
    return true;
}

// Reads a block. Everything before its first attribute is skipped.
static bool readBlock(VN_ElemDict *dict, VN_RelDict *rd, VN_AttributeDict *atd, FILE *file)
{
    const Block block = vn_wordIs("ELEMENT") ? readTopBlock(atd, file) : readSubBlock(dict, atd, file);

    if (!vn_skipToWord(file, {"EAT", "EndOfELEMENT", "EndOfSUBELEMENT"}))
        return false;
    while (vn_wordIs("EAT") || vn_wordIs("SUB")) {
        if (vn_wordIs("SUB"))
            readSubGroup(file, block.group);
        else if (!readElementAttribute(rd, atd, file, block))
            return false;
        if (!vn_skipToWord(file, {"EAT", "SUB", "EndOfELEMENT", "EndOfSUBELEMENT"}))
            return false;
    }
    return true;
}

static void readElementAttributes(VN_ElemDict *dict, VN_RelDict *rd, VN_AttributeDict *atd, FILE *file)
{
    if (!vn_skipToWord(file, {"ELEMENTS_ATTRIBUTES"}))
        return;
    while (vn_skipToWord(file, {"ELEMENT", "SUBELEMENT", "EndOfELEMENTS_ATTRIBUTES"}) &&
           !vn_wordIs("EndOfELEMENTS_ATTRIBUTES"))
        if (!readBlock(dict, rd, atd, file))
            return;
}

// Reads the operators: types of relations, each with its rules.
static bool readOperators(VN_ElemDict *dict, VN_RelDict *rd, VN_AttributeDict *atd, FILE *file)
{
    if (!vn_skipToWord(file, {"OPERATORS"}) || !vn_skipToWord(file, {"OPERATOR", "EndOfOPERATORS"}))
        return false;

    bool isRead = true;
    while (isRead && !vn_wordIs("EndOfOPERATORS")) {
        isRead = VN_reldictReadOneOperator(dict, rd, atd, file, /*custom=*/0, /*effect=*/nullptr);
        if (isRead && vn_wordIs("EndOfOPERATOR")) // else the next OPERATOR has been read already
            isRead = vn_skipToWord(file, {"OPERATOR", "EndOfOPERATORS"});
    }
    return isRead;
}

int VN_reldictReadNewRelations(VN_ElemDict *dict, VN_RelDict *rd, VN_AttributeDict *atd, VN_EnumValDict *evd,
                               FILE *file)
{
    readEnumTypes(evd, file);
    readElementAttributes(dict, rd, atd, file);
    return readOperators(dict, rd, atd, file);
}

// Reads one rule of the table, whose id is in VN_dbInToken. False: the file ends within the rule.
static bool readOldRule(VN_ElemDict *dict, VN_RelDict *rd, FILE *file, bool hasUpdateColumns)
{
    const int id = atoi(VN_dbInToken);
    char *name = nullptr;
    if (!vn_readName(file, &name))
        return false;

    int chapters[2] = {}, groups[2] = {};
    bool isWhole = true;
    for (int &chapter : chapters) {
        isWhole = isWhole && VN_fileTokenRead(file);
        chapter = isWhole ? vn_wordToChapter(dict) : -1;
    }
    for (int &group : groups) {
        isWhole = isWhole && VN_fileTokenRead(file);
        group = isWhole ? vn_wordToGroup() : -1;
    }

    // Rank, fan-out and dope-sheet display; in newer files also noNode, transfoFirst, and a number that isn't used.
    int numbers[6] = {};
    for (int i = 0; i < (hasUpdateColumns ? 6 : 3); ++i)
        isWhole = isWhole && vn_readNumber(file, &numbers[i]);
    if (!isWhole) {
        free(name);
        return false;
    }

    if (groups[0] < 0 || groups[1] < 0)
        VN_error(VN_ERR_RELATION_GROUP, "reldictReadRelations()", name);
    for (int end = 0; end < 2; ++end)
        if (chapters[end] == -1)
            VN_error(VN_ERR_RELATION_CHAPTER, "reldictReadRelations()", end == 0 ? "source" : "destination",
                     name);

    if (chapters[1] == -1)
        free(name);
    else
        VN_reldictAddRelation(rd, name, id, chapters[0], chapters[1], groups[0], groups[1], numbers[0],
                              numbers[1], numbers[2], numbers[3], numbers[4], /*copy=*/0, /*cus=*/nullptr,
                              /*render=*/0);
    return true;
}

static void readOldRules(VN_ElemDict *dict, VN_RelDict *rd, FILE *file, bool hasUpdateColumns)
{
    if (!vn_skipToWord(file, {"RELATIONS"}))
        return;
    while (VN_fileTokenRead(file) && !vn_wordIs("EndOfRELATIONS"))
        if (!readOldRule(dict, rd, file, hasUpdateColumns))
            return;
}

int VN_reldictReadRelations(VN_ElemDict *dict, VN_RelDict *rd, const char *path)
{
    FILE *file = path ? vn_openToRead(path) : nullptr;
    if (!file)
        return 0;

    float version = -1.0f;
    const bool hasTag = VN_dbfileReadAscHeader(file, &version) == 0x5352454C; // "SREL"
    if (version >= 3.49) {
        VN_enmdictDispose(&VN_EVD);
        VN_attdictDispose(&VN_ATD);
        VN_reldictReadNewRelations(dict, rd, &VN_ATD, &VN_EVD, file);
        VN_attdictSortAttribFromFcurveIds(&VN_ATD);
        VN_attdictUpdateIndexes(&VN_ATD);
    } else {
        readOldRules(dict, rd, file, /*hasUpdateColumns=*/hasTag); // files without the tag are older
    }

    fclose(file);
    return 1;
}

int VN_dbLoadRelationDictionary(VN_ElemDict *dict, VN_RelDict *rd, const char *path, int report)
{
    const int read = VN_reldictReadRelations(dict, rd, path);
    if (!read && report)
        VN_error(VN_ERR_OPEN_RESOURCE, "dbLoadRelationDictionary()", path ? path : "");

    VN_attdictSetFctsPointers(&VN_ATD);
    return read;
}
