/*
 * Reads a scene's text description in one forward pass and turns it into elements, relations and
 * display settings in the dictionaries. The section readers share a Reading and the global buffer
 * VN_dbInToken, which the next token overwrites, so a word that is needed later has to be copied
 * first. The order is fixed: ELEMENTS fills the table from numbers to indexes, then sub-scenes are
 * expanded, and then RELATIONS and ENVIRONMENT look elements up by number. During those two
 * sections `current` points to the Reading, so that lookups through VN_dbGetElemFromDscTokenId use
 * its table. Lines that don't fit are left out, whereas a file that ends too early makes the
 * result false.
 */
#include "core/database/scenefile/description.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>

#include "core/anim/expression.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/reldict/relation_words.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/model/schematic/tree.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_icon.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/latin.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

// Grows the table as needed and fills gaps with -1, so that skipped numbers count as unknown. In
// an empty table, chapter 2 with number 3 creates three lists, the last of which has four entries:
// -1, -1, -1 and the index.
void ElementNumbers::add(int chapter, int number, int index)
{
    if (chapter < 0 || number < 0)
        return;
    if (size_t(chapter) >= indexes.size())
        indexes.resize(size_t(chapter) + 1);
    std::vector<int> &known = indexes[chapter];
    if (size_t(number) >= known.size())
        known.resize(size_t(number) + 1, -1);

    // If two elements have the same number, the first one in the chapter is used.
    int &lowest = known[number];
    // -1 marks a free entry and has to be tested first, because it is lower than any index.
    // Numbers repeat when a chapter has several NBELEM blocks, since each block counts from 0:
    // indexes 7 and then 4 leave 4.
    if (lowest < 0 || index < lowest)
        lowest = index;
}

// The numbers come straight from the file, so both have to be compared with the table's sizes
// before they are used as indexes.
int ElementNumbers::find(int chapter, int number) const
{
    const bool isKnown = chapter >= 0 && size_t(chapter) < indexes.size() && number >= 0 &&
                         size_t(number) < indexes[chapter].size();
    return isKnown ? indexes[chapter][number] : -1;
}

namespace
{

// The state of one description while it is read. The pointers are borrowed:
// VN_elemdictExpandDscFile opens the file and closes it again.
struct Reading {
    FILE *file;
    VN_ElemDict *dict;
    VN_RelDict *rd;
    int scene; // index in SCENES
    // -1 until the header is read. addRelation needs it to tell the old form of cluster relations
    // from the present one.
    float version;
    ElementNumbers numbers;
};

// The description that is being read. Relation data also contains numbers of elements, but has readers of its own.
const Reading *current = nullptr;

// The number in VN_dbInToken
int number()
{
    // A word without digits gives 0, not an error.
    return int(strtol(VN_dbInToken, nullptr, 10));
}

// Names become part of paths, so a name with a "/" would lead out of its chapter or out of the database.
bool isPlainName(const char *name)
{
    return !strchr(name, '/') && strcmp(name, "..") != 0;
}

void refuseName(const char *name)
{
    vn_printMessage(VN_SEVERITY_WARNING, "A scene can't name files outside of its database: %s", name);
}

void tellMissing(const char *element, const char *what)
{
    vn_printMessage(VN_SEVERITY_ERROR, "The scene has a %s for an element that it doesn't list: %s", what,
                    element);
}

// Reads the words of a line up to its ";".
class Line
{
  public:
    // The buffer already holds the first word of the line. If that is the ";", the line counts as
    // ended and nothing more is read from the file.
    explicit Line(FILE *stream) : file(stream), hasEnded(isEnd()) {}

    bool next()
    {
        // Once the line has ended, further calls read nothing. A caller that expects nine values
        // but finds two therefore doesn't take words from the next line.
        if (!hasEnded)
            hasEnded = !VN_fileTokenRead(file) || isEnd();
        return !hasEnded;
    }

    bool read(float *value) // false: there is no number
    {
        // At the end of the line the value keeps what it had. A word that is no number gives 0,
        // because from_chars leaves its target alone when it finds nothing to convert.
        if (!next())
            return false;
        *value = 0;
        const char *end = VN_dbInToken + strlen(VN_dbInToken);
        // from_chars doesn't depend on the locale's decimal point. It stops at the first character
        // that doesn't fit, so "2.5x" is read as 2.5.
        return std::from_chars(VN_dbInToken, end, *value).ec == std::errc() && std::isfinite(*value);
    }

    // Relations within the line of another one end with a ";", too.
    void skip()
    {
        // Without the jump, the first inner ";" would end the line, and the rest of the group
        // would be read as new lines.
        while (next())
            if (vn_wordIs("SUBREL"))
                VN_fileTokenReach(file, "EndOfSUBREL", ';');
    }

    // hasEnded can't answer this, as it is also set when reading fails.
    bool wasClosed() const { return isEnd(); } // false: the file ended within the line

  private:
    static bool isEnd() { return VN_dbInToken[0] == ';'; }

    FILE *file;
    bool hasEnded;
};

// ---- ELEMENTS

struct Chapter {
    // -1: the chapter was refused, or none has been named yet.
    int index;
    // The names of pictures may contain slashes and blanks. In a hierarchy, elements without ROOT
    // get level 1 and roots get 0.
    bool isPicture, isHierarchy;
};

void addElement(Reading &in, const Chapter &chapter, const std::string &name, const std::string &alias,
                bool isRoot, int position)
{
    // The caller counts the lines, so an element that is refused here still uses up its number,
    // and those after it keep theirs.
    if (!chapter.isPicture && !isPlainName(name.c_str())) {
        refuseName(name.c_str());
        return;
    }

    // The node is made from the last part of a picture's path, while subdir gets all of it:
    // "wood/oak.1-0" gives a node for "oak.1-0" with the subdir "wood/oak.1-0".
    const size_t slash = chapter.isPicture ? name.rfind('/') : name.npos;
    VN_DbListNode *node = VN_dbScnGetListNode(slash == name.npos ? name.c_str() : &name[slash + 1],
                                              alias.c_str(), /*cutSuffix=*/0);
    if (!node)
        return;
    if (chapter.isPicture)
        VN_strSet(&node->subdir, name.c_str());

    const int index = VN_elemdictAddElem(in.dict, chapter.index, node, /*data=*/nullptr, /*grafNode=*/nullptr,
                                         in.scene, position);
    __VN_Elem *elem = VN_elemdictGetElem(in.dict, chapter.index, index);
    if (!elem)
        return;
    elem->hierLevel = chapter.isHierarchy && !isRoot;
    elem->minorVersion = atoi(node->prec);
    // Marks the element as part of the load in progress. findNumber and
    // VN_elemdictExpandDescriptions pass over elements without this mark.
    elem->isNew = VN_ELEM_LOADING;
    // Relations and placements find the element through this entry, so it has to be made before
    // those sections are read.
    in.numbers.add(chapter.index, position, index);
}

// Reads the lines after NBELEM. False: the file ended.
bool readElementLines(Reading &in, const Chapter &chapter, const char *sceneAlias)
{
    const int count = number();
    for (int position = 0; position < count; ++position) {
        if (!VN_fileTokenRead(in.file))
            return false;
        // The end word has been consumed here. Looking for it again, as below, would run on into
        // the next chapter.
        if (vn_wordIs("EndOfCHAPTER")) // fewer elements than announced
            return true;
        // The name has to be copied, because reading the rest of the line overwrites the buffer.
        std::string name = VN_dbInToken;

        // The scene's alias comes before the element's own: "left" and "ALIAS arm" make "leftarm".
        std::string alias = sceneAlias ? sceneAlias : "";
        bool isRoot = false;
        Line line(in.file);
        while (line.next()) {
            if (vn_wordIs("ALIAS") && line.next())
                alias += VN_dbInToken;
            else if (vn_wordIs("ROOT"))
                isRoot = true;
            else if (chapter.isPicture) // the path of a picture may contain blanks
                name += std::string(" ") + VN_dbInToken;
        }
        if (!line.wasClosed())
            return false;
        // A line that consists of a ";" adds nothing but still uses up its number.
        if (name[0] != ';')
            addElement(in, chapter, name, alias, isRoot, position);
    }
    // If there are more lines than NBELEM announced, the rest are passed over.
    return VN_fileTokenReach(in.file, "EndOfCHAPTER", ';');
}

bool isOneOf(const char *name, std::initializer_list<const char *> names)
{
    return std::any_of(names.begin(), names.end(),
                       [=](const char *listed) { return strcmp(name, listed) == 0; });
}

// The chapter named in the buffer, which is added if the dictionary doesn't have it. Later versions have more chapters,
// but only damaged files have thousands.
Chapter findOrAddChapter(VN_ElemDict *dict)
{
    constexpr int mostChapters = 1000;
    const char *name = VN_dbInToken;
    // At the limit, chapters that the dictionary already has can still be found; only new ones are
    // refused.
    if (dict->nbChapters >= mostChapters && VN_elemdictFindListByName(dict, name) < 0)
        return {-1, false, false};
    if (!isPlainName(name)) {
        refuseName(name);
        return {-1, false, false};
    }
    return {VN_elemdictAddList(dict, name), isOneOf(name, {"PICTURES"}),
            isOneOf(name, {"MODELS", "LIGHTS", "CAMERAS", "EXPRESSIONS"})};
}

// Each function that reads a section returns whether it reached the end of the section.
bool readElements(Reading &in, const char *sceneAlias)
{
    VN_fileTokenReach(in.file, "ELEMENTS", ';');
    Chapter chapter = {-1, false, false};
    while (VN_fileTokenRead(in.file)) {
        if (vn_wordIs("EndOfELEMENTS"))
            return true;
        if (vn_wordIs("CHAPTER") && VN_fileTokenRead(in.file)) {
            chapter = findOrAddChapter(in.dict);
            // The whole refused chapter is passed over, so that none of its words can be taken for
            // a keyword.
            if (chapter.index < 0)
                VN_fileTokenReach(in.file, "EndOfCHAPTER", ';');
        } else if (vn_wordIs("NBELEM") && VN_fileTokenRead(in.file) && chapter.index >= 0) {
            if (!readElementLines(in, chapter, sceneAlias))
                return false;
        }
    }
    return false;
}

// ---- RELATIONS

struct Relation {
    // One relation while its line is read. `data` is a plain pointer without a destructor: each
    // path has to hand it over to the dictionary or call disposeData. An index of -1 means that
    // the chapter or element wasn't found.
    int srcChapter = -1, dstChapter = -1;
    int source = -1, dest = -1;
    int id = 0;
    int rule = 0; // 0: not in the file
    int position = 0;
    // Ties together the relations of one line: the first one gets the number, and addFollowing
    // copies it to the others.
    int serial = -1;
    int group = -1; // the source's group, for an expression
    int active = 1;
    void *data = nullptr;
};

bool findElement(const Reading &in, int chapter, int *index)
{
    return VN_dbGetElemFromDscTokenId(in.dict, chapter, in.scene, VN_dbInToken, index) != nullptr;
}

// The dictionary's function expects a relation, so a temporary one carries the two fields. The id
// must still be the one that the data was read with. Clearing the pointer keeps the data from
// being freed twice.
void disposeData(Relation &rel)
{
    VN_ARelation holder = {};
    holder.id = rel.id;
    holder.data = rel.data;
    VN_elemdictDisposeRelationData(&holder);
    rel.data = nullptr;
}

void readData(const Reading &in, Relation &rel)
{
    // If a relation has a second RELDATA, it replaces the first, which would otherwise be lost
    // without being freed.
    disposeData(rel);
    rel.data = VN_elemdictReadRelationData(in.file, rel.id);
}

bool addSerial(const Reading &in, const Relation &rel, int srcGroup, int dstGroup, int rule,
               bool checkFanout = true)
{
    return VN_elemdictAddSerialRelation(in.dict, in.rd, rel.srcChapter, rel.dstChapter, srcGroup, dstGroup,
                                        rel.source, rel.dest, rel.id, rel.serial, rule, rel.position,
                                        rel.data, rel.active, checkFanout);
}

// Needs data, and of an expression: both callers test the pointer and the id before they get here.
int curveGroup(const Relation &rel)
{
    return vn_exprRelationGroup(static_cast<VN_ExprRelData *>(rel.data)->fcvType);
}

// Replaces old names of effects and modules by the present ones.
void updateEffectName(VN_CustomRelData *data)
{
    if (!data->moduleName)
        return;

    const std::string word = VN_dbInToken; // reading the effect changes the buffer
    const custom_effect_list_struct *effect = VN_cusPrepareEffect(data->moduleName, data->effectName);
    snprintf(VN_dbInToken, sizeof VN_dbInToken, "%s", word.c_str());

    // If the effect isn't found, or has no name or module, the names from the file stay.
    if (effect && effect->name)
        VN_strSet(&data->effectName, effect->name);
    if (effect && effect->module)
        VN_strSet(&data->moduleName, effect->module->name);
}

// Adds an effect's relation that has data. Its dscId is the number of the icon among the models,
// as text, and is resolved to the index iconElem. The serial number is derived from the icon
// instead of being drawn anew.
bool addOperator(const Reading &in, Relation &rel)
{
    auto *data = static_cast<VN_CustomRelData *>(rel.data);
    updateEffectName(data);
    if (!data->dscId ||
        !VN_dbGetElemFromDscTokenId(in.dict, chapters::models, in.scene, data->dscId, &data->iconElem)) {
        vn_printMessage(VN_SEVERITY_WARNING, "Custom icon not found in dictionary");
        return false;
    }
    rel.serial = VN_cusIconSetSerialId(data->iconElem);
    return addSerial(in, rel, data->resGroup, data->argGroup, std::max(rel.rule, 1));
}

bool addPlain(const Reading &in, const Relation &rel)
{
    // Without data, the rule's number is the place of an object in the list of those that an effect's icon reads.
    const bool isPlaced = rel.id == VN_REL_CUSTOM_EFFECT;
    // An effect with the number 3 and no data gets rule 1 and position 3. Other types with 3 get
    // rule 3 and position 0, and without a number rule 1.
    const int rule = isPlaced ? 1 : std::max(rel.rule, 1), position = isPlaced ? rel.rule : 0;
    if (VN_reldictCheckUnCompleteRelation(in.rd, rel.id))
        return VN_elemdictAddUnCompleteRelation(in.dict, in.rd, rel.srcChapter, rel.dstChapter, rel.source,
                                                rel.dest, rel.id, rule, position, rel.data, rel.active);
    return VN_elemdictAddCompleteRelation(in.dict, in.rd, rel.source, rel.dest, rel.id, rule, position,
                                          rel.data, rel.active);
}

// Tests a single rule. One that leads from models to any chapter accepts a model with a light but
// refuses a light as the source. The exclusion of animation below comes first and applies even
// where a rule allows any chapter.
bool ruleFits(const Reading &in, const Relation &rel, int rule)
{
    int source = -1, dest = -1;
    VN_reldictGetRelAttributes(in.rd, rel.id, rule, /*unused=*/0, &source, &dest, nullptr, nullptr, nullptr,
                               nullptr);

    // Descriptions only relate objects with animation files, which connect the function curves later.
    if (rel.srcChapter == chapters::animation ||
        (rel.dstChapter == chapters::animation && rel.id != VN_REL_SELECTION_MEMBER &&
         !vn_isAnimFileRelation(rel.id)))
        return false;
    return (source == VN_ANY_CHAPTER || source == rel.srcChapter) &&
           (dest == VN_ANY_CHAPTER || dest == rel.dstChapter);
}

// Whether the chapters fit the relation's type. Objects are later cast to the type that their relations require, so a
// wrong chapter could make a light be used as a curve. Effects check their own rules. rule 0: any
bool mayJoin(const Reading &in, const Relation &rel, int rule)
{
    // Call this once both elements are found, because the message below reads their names.
    const int count = VN_reldictGetRelNbRules(in.rd, rel.id);
    if (rel.id == VN_REL_CUSTOM_EFFECT || count == 0 || rule > count)
        return true; // checked when the relation is added
    // With three rules, rule 0 tries 1 to 3, and rule 2 tries only itself.
    for (int i = std::max(rule, 1); i <= (rule > 0 ? rule : count); ++i)
        if (ruleFits(in, rel, i))
            return true;

    const auto name = [&in](int chapter, int index) {
        return in.dict->chapters[chapter].name + std::string(" ") +
               VN_elemdictGetElem(in.dict, chapter, index)->listNode->fullName;
    };
    vn_printMessage(VN_SEVERITY_ERROR, "%s and %s can't have the relation %s (%d): it is left out",
                    name(rel.srcChapter, rel.source).c_str(), name(rel.dstChapter, rel.dest).c_str(),
                    VN_reldictGetRelName(in.rd, rel.id), rel.id);
    return false;
}

// False: the relation wasn't added, and the reader still owns its data.
bool addRelation(const Reading &in, Relation &rel)
{
    // The chapters are checked before anything casts the data or looks at the type.
    if (!mayJoin(in, rel, std::max(rel.rule, 1)))
        return false;

    constexpr int formerRelation = 208; // only old files contain it
    switch (rel.id) {
    case VN_REL_IK_GOAL: // created again from the models
    case VN_REL_IK_ORDER:
    case VN_REL_GLOBAL_ENVELOPE:
    case formerRelation:
        // False also makes readRelation free the data and pass over the relations that follow in
        // the line.
        return false;
    case VN_REL_MODEL_ENVELOPE: // likewise, except the user's setting for when a skin follows its skeleton
        return rel.source == rel.dest && addPlain(in, rel);
    case VN_REL_EXPRESSION_LINK:
        if (!rel.data)
            return false;
        // serial and group are stored in rel because readFollowing gets it as `first` and passes
        // both on to the relations after it.
        rel.serial = VN_elemdictGetRelSerialNumber();
        rel.group = curveGroup(rel);
        return addSerial(in, rel, rel.group, rel.group, /*rule=*/1);
    case VN_REL_CLUSTER_CENTRE:
        // A file of version 2.5 has this as a plain relation; in one of version 3.7 it is tied to
        // others by a serial number, like the matrix type below.
        if (in.version < 2.99913f)
            return addPlain(in, rel);
        [[fallthrough]];
    case VN_REL_CLUSTER_CENTRE_MATRIX:
        rel.serial = VN_elemdictGetRelSerialNumber();
        return addSerial(in, rel, VN_RELGR_GEOM, VN_RELGR_TRANSFO, /*rule=*/1);
    case VN_REL_SHADER_REFERENCE: {
        // Here the serial number comes from the line itself (readRelationItems), and the groups
        // come from the rule instead of being constants.
        int srcGroup = -1, dstGroup = -1;
        VN_reldictGetRelAttributes(in.rd, rel.id, rel.rule, /*unused=*/0, nullptr, nullptr, &srcGroup,
                                   &dstGroup, nullptr, nullptr);
        return addSerial(in, rel, srcGroup, dstGroup, rel.rule, /*checkFanout=*/false);
    }
    case VN_REL_CUSTOM_EFFECT:
        // The data decides what the line means: with it an effect's operator, without it an object
        // in the icon's list.
        return rel.data ? addOperator(in, rel) : addPlain(in, rel);
    default:
        return addPlain(in, rel);
    }
}

// Adds a relation that follows `first` within the same line.
bool addFollowing(const Reading &in, const Relation &first, Relation &rel)
{
    rel.serial = first.serial;
    // These relations have no rule number in the file, so it is enough if one of the type's rules
    // fits.
    if (!mayJoin(in, rel, /*rule=*/0))
        return false;

    constexpr int secondRule = 2;
    switch (rel.id) {
    case VN_REL_EXPRESSION_LINK:
        // All relations of the group start from the same source, so they use the first one's
        // source group. The destination's group comes from their own data, which has to be tested
        // before curveGroup reads it.
        return rel.data && addSerial(in, rel, first.group, curveGroup(rel), /*rule=*/1);
    case VN_REL_CLUSTER_CENTRE:
    case VN_REL_CLUSTER_CENTRE_MATRIX:
        // The counterpart of the first relation, which joined GEOM with TRANSFO by rule 1.
        return addSerial(in, rel, VN_RELGR_GEOM, VN_RELGR_PARAM, secondRule);
    default:
        return VN_elemdictAddUnCompleteRelation(in.dict, in.rd, rel.srcChapter, rel.dstChapter, rel.source,
                                                rel.dest, rel.id, /*rule=*/0, /*position=*/0, rel.data,
                                                rel.active);
    }
}

void readFollowing(const Reading &in, const Relation &first)
{
    // The template for each relation of the group. It keeps the first one's source, id, serial
    // number and active state, so a NOTACT before SUBREL applies to all of them.
    Relation blank = first;
    // The first relation's data belongs to the dictionary by now. If the copies shared it,
    // disposeData would free it under the dictionary.
    blank.data = nullptr;
    blank.dest = -1;
    blank.rule = 0;
    blank.dstChapter = VN_elemdictFindListByName(in.dict, "MODELS");

    Relation rel = blank;
    while (VN_fileTokenRead(in.file) && !vn_wordIs("EndOfSUBREL")) {
        if (vn_wordIs("CHAP") && VN_fileTokenRead(in.file)) {
            rel.dstChapter = VN_elemdictFindListByName(in.dict, VN_dbInToken);
        } else if (vn_wordIs("ELEM") && VN_fileTokenRead(in.file)) {
            findElement(in, rel.dstChapter, &rel.dest);
        } else if (vn_wordIs("RELDATA")) {
            readData(in, rel);
        } else if (VN_dbInToken[0] == ';') {
            // findElement sets dest to -1 if the element is missing, so a relation without a
            // destination ends here, too.
            if (rel.dest < 0 || !addFollowing(in, first, rel))
                disposeData(rel);
            // A chapter stays valid until the next CHAP: "CHAP LIGHTS ELEM 0 ; ELEM 1 ;" joins the
            // source with lights 0 and 1.
            blank.dstChapter = rel.dstChapter;
            rel = blank;
        }
    }
    // Data that was read after the last ";" belongs to no relation.
    disposeData(rel);
}

// Reads what follows the two elements. True: other relations follow within the line.
bool readRelationItems(const Reading &in, Line &line, Relation &rel)
{
    // For this type "5 2" means serial number 5 and rule 2. For the others the first number is
    // already the rule, and further numbers are ignored.
    bool hasSerial = rel.id != VN_REL_SHADER_REFERENCE; // the line of this type also contains a serial number
    while (line.next()) {
        // The line stays open here. readRelation deals with the group and then goes on to the
        // line's own ";".
        if (vn_wordIs("SUBREL"))
            return true;
        if (vn_wordIs("NOTACT"))
            rel.active = 0;
        else if (vn_wordIs("RELDATA") && rel.rule != 0 && rel.id != VN_REL_CUSTOM_EFFECT)
            VN_fileTokenReach(in.file, "EndOfRELDATA", ';'); // only the first rule has data
        else if (vn_wordIs("RELDATA"))
            readData(in, rel);
        else if (!hasSerial) {
            rel.serial = number();
            hasSerial = true;
        } else if (rel.rule == 0)
            rel.rule = number();
    }
    return false;
}

// Reads a line; the word in the buffer is the number of the source.
void readRelation(const Reading &in, int srcChapter, int dstChapter)
{
    // Whichever way this ends, the line has to be used up, since readRelations takes the next word
    // for a keyword or a source. In "1 0 110 ;" element 1 is the source, 0 the destination and 110
    // the id; the rule stays 0 and is treated as 1.
    Relation rel;
    rel.srcChapter = srcChapter;
    rel.dstChapter = dstChapter;
    Line line(in.file);
    if (!findElement(in, srcChapter, &rel.source)) {
        // The message has to come before skip(), which overwrites the number in the buffer.
        tellMissing(VN_dbInToken, "relation");
        line.skip();
        return;
    }
    if (!line.next())
        return;
    if (!findElement(in, dstChapter, &rel.dest)) {
        tellMissing(VN_dbInToken, "relation");
        line.skip();
        return;
    }
    if (!line.next())
        return;
    rel.id = number();

    const bool hasFollowing = readRelationItems(in, line, rel);
    const bool isAdded = addRelation(in, rel);
    // The relations that follow need the serial number of the first. If that one is left out, so
    // is the whole group.
    if (hasFollowing && isAdded)
        readFollowing(in, rel);
    else if (hasFollowing)
        VN_fileTokenReach(in.file, "EndOfSUBREL", ';');
    // Data of an added relation belongs to the dictionary and must not be freed here.
    if (!isAdded)
        disposeData(rel);
    line.skip();
}

bool readRelations(const Reading &in)
{
    VN_fileTokenReach(in.file, "RELATIONS", ';');
    int source = -1, dest = -1;
    // CHAPTER words come in pairs, source before destination. Starting again with the source after
    // a relation or an EndOfCHAPTER keeps a missing half from swapping all later pairs.
    bool sourceNext = true;
    // A read may fail although the end word is in the buffer, so the word is tested before the
    // file counts as cut.
    while (VN_fileTokenRead(in.file) || vn_wordIs("EndOfRELATIONS")) {
        if (vn_wordIs("EndOfRELATIONS"))
            return true;
        if (vn_wordIs("EndOfCHAPTER")) {
            sourceNext = true;
        } else if (vn_wordIs("CHAPTER") && VN_fileTokenRead(in.file)) {
            (sourceNext ? source : dest) = VN_elemdictFindListByName(in.dict, VN_dbInToken);
            sourceNext = !sourceNext;
        } else {
            readRelation(in, source, dest);
            sourceNext = true;
        }
    }
    return false;
}

// ---- ENVIRONMENT

void readEnvironmentLine(const Reading &in, int chapter)
{
    // Words that aren't known here are ignored one by one, so a line with additional items still
    // gives its known ones.
    Line line(in.file);
    int index;
    __VN_Elem *elem = VN_dbGetElemFromDscTokenId(in.dict, chapter, in.scene, VN_dbInToken, &index);
    if (!elem) {
        tellMissing(VN_dbInToken, "placement");
        line.skip();
        return;
    }

    while (line.next()) {
        if (vn_wordIs("SCHEM")) {
            line.read(&elem->schemX);
            line.read(&elem->schemY);
            if (line.next())
                elem->schemHidden = number();
        } else if (vn_wordIs("SRT")) {
            elem->hasSrt = 1;
            for (float &value : elem->srt)
                line.read(&value);
        } else if (vn_wordIs("GOAL")) {
            bool isWhole = true; // the chain's bends in its file are better than a wrong goal
            // A goal uses the first three values of srt. &= calls read() even after a bad number,
            // so that all three words are consumed and the next item starts at the right one.
            for (float &value : std::span(elem->srt, 3))
                isWhole &= line.read(&value);
            elem->hasSrt = isWhole ? vn_srtIsGoal : 0;
        } else if (vn_wordIs("SHARED")) {
            // The digest is hexadecimal: "ff" is 255.
            if (line.next())
                elem->sharedFileDigest = strtoull(VN_dbInToken, nullptr, 16);
        } else if (vn_wordIs("USR"))
            elem->schemFlags |= VN_SCHEM_USER_PLACED;
        else if (vn_wordIs("WIRECOL"))
            VN_dbReadElementWireColor(elem, in.file);
        else if (vn_wordIs("DISPLAY"))
            VN_dbReadElementDisplay(elem, in.file);
    }
}

// Adds the scene's setup, unless there is one.
void addSetup(const Reading &in)
{
    const int chapter = VN_elemdictFindListByName(in.dict, "SETUP_VANT");
    // A later SETUP finds the element that the first one added and changes nothing.
    if (chapter < 0 || VN_elemlistCountValidElems(&in.dict->chapters[chapter]) > 0)
        return;
    if (!isPlainName(VN_dbInToken)) {
        refuseName(VN_dbInToken);
        return;
    }
    VN_DbListNode *node = VN_dbScnGetListNode(VN_dbInToken, /*extra=*/nullptr, /*cutSuffix=*/0);
    const int index = VN_elemdictAddElem(in.dict, chapter, node, /*data=*/nullptr, /*grafNode=*/nullptr,
                                         /*sceneId=*/0, /*dscId=*/0);
    if (__VN_Elem *elem = VN_elemdictGetElem(in.dict, chapter, index))
        elem->isNew = VN_ELEM_LOADING;
}

bool readEnvironment(const Reading &in)
{
    VN_fileTokenReach(in.file, "ENVIRONMENT", ';');
    // Lines before the first CHAPTER have no chapter, so their elements count as missing.
    int chapter = -1;
    // As in readRelations, the end word counts even if reading it reports the end of the file.
    while (VN_fileTokenRead(in.file) || vn_wordIs("EndOfENVIRONMENT")) {
        if (vn_wordIs("EndOfENVIRONMENT"))
            return true;
        if (vn_wordIs("CHAPTER") && VN_fileTokenRead(in.file))
            chapter = VN_elemdictFindListByName(in.dict, VN_dbInToken);
        else if (vn_wordIs("PLAYCTRL"))
            VN_dbReadPlayControlInfo(in.file);
        else if (vn_wordIs("SETUP") && VN_fileTokenRead(in.file))
            addSetup(in);
        else if (!vn_wordIs("RENDER_SETUP") && !vn_wordIs("EndOfCHAPTER"))
            readEnvironmentLine(in, chapter);
    }
    return false;
}

// ---- The whole file

} // namespace

// Looks for the three end words in the raw text, without parsing it. Each search starts where the
// previous word was found, so they also have to be in this order.
bool VN_dbDescriptionIsWhole(const char *path)
{
    std::string text;
    vn_readFile(path, &text);
    size_t position = 0;
    for (const char *end : {"EndOfELEMENTS", "EndOfRELATIONS", "EndOfENVIRONMENT"})
        position = std::min(text.find(end, position), text.size());
    return position < text.size();
}

std::vector<std::string> includedScenes(const char *path)
{
    std::vector<std::string> names;
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(path), fclose);
    bool isInScenes = false;
    while (file && VN_fileTokenRead(file.get()) && !vn_wordIs("EndOfELEMENTS")) {
        if (vn_wordIs("CHAPTER") && VN_fileTokenRead(file.get())) {
            isInScenes = vn_wordIs("SCENES");
        } else if (vn_wordIs("NBELEM")) {
            // Consumes the count, which would otherwise be taken for the name of a scene.
            VN_fileTokenRead(file.get());
        } else if (isInScenes && !vn_wordIs("EndOfCHAPTER")) {
            if (isPlainName(VN_dbInToken))
                names.push_back(VN_dbInToken);
            // The first word of a line is the name. The rest, such as ALIAS, has to be passed over
            // before the next name can be read.
            Line(file.get()).skip();
        }
    }
    return names;
}

void tellCutDescription(const char *path)
{
    vn_printMessage(VN_SEVERITY_ERROR, "The scene description is not complete: %s", path);
}

namespace
{

// False: the client refuses a scene of a newer version.
bool acceptVersion(float version)
{
    // 3.7 as a float is about 3.70000005, which is greater than the double 3.7. The limit is
    // slightly higher so that files of version 3.7 don't count as newer.
    if (!VN_glbSchem.loading || !(version > 3.700001))
        return true;

    // to_chars writes no terminator, so the array is zeroed and its last byte is kept free. With
    // six digits, the float for 3.8 appears as "3.8" rather than 3.79999995.
    char text[32] = {};
    std::to_chars(text, text + sizeof text - 1, double(version), std::chars_format::general, 6);
    if (!VN_standaloneRenderer) {
        vn_printMessage(VN_SEVERITY_WARNING,
                        "This scene has been saved with version %s of Lumacast.\nReading might skip unknown "
                        "data.",
                        text);
        return true;
    }
    // Only this check can refuse the scene. Without it, a warning is given and reading goes on.
    if (VN_sceneversioncheckExists())
        return VN_sceneversioncheckExec() != 0;
    vn_printMessage(
        VN_SEVERITY_WARNING,
        "WARNING: This scene has been saved with version %s of Lumacast.\n Reading might skip unknown "
        "data.",
        text);
    return true;
}

bool readDescription(Reading &in, VN_DbInfo *db, const char *alias, int depth)
{
    VN_dbfileReadAscHeader(in.file, &in.version);
    if (!acceptVersion(in.version))
        return false;

    const std::string path = VN_dBWorkFnameExt; // sub-scenes overwrite VN_dBWorkFnameExt
    bool isWhole = readElements(in, alias);
    // Has to run after ELEMENTS, which lists the sub-scenes, and before `current` is set: reading
    // a nested description sets the pointer itself and leaves it null.
    const bool partsAreWhole = expandSubScenes(db, in.dict, in.rd, in.scene, depth);

    current = &in;
    // The call comes before isWhole, so that the section is read even if the previous one was cut.
    // The same applies to the environment.
    isWhole = readRelations(in) && isWhole;
    // addOperator has used the table for this description's icons. Its entries mustn't carry over
    // to the next description.
    VN_cusIconClearSerialIdTable();
    isWhole = readEnvironment(in) && isWhole;
    current = nullptr;
    if (VN_pipedFiles)
        getc(in.file); // the line break after the last line, so that the next file starts at its first byte

    relateCopiedSubScenes(in.dict, in.rd, in.scene);
    if (!isWhole)
        tellCutDescription(path.c_str());
    // The message above concerns this file alone, but an incomplete sub-scene makes the result
    // false as well.
    return isWhole && partsAreWhole;
}

} // namespace

int VN_elemdictExpandDscFile(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, int scene, __VN_Elem *elem,
                             int depth)
{
    // 0 is the scene itself and 1 its sub-scenes. The limit also stops scenes that include each
    // other.
    if (depth >= 2) {
        vn_printMessage(VN_SEVERITY_ERROR, "ERROR - ExpandDscFile: One sub-level of scene for now!!!");
        return 0;
    }

    std::string path = VN_dBWorkFnameExt;
    // Without a database, the caller must have put the path into VN_dBWorkFnameExt.
    if (db) {
        VN_dbSetChapter(db, "SCENES");
        VN_dbfilepathBuild(db);
        path = VN_diskPath(std::string(db->curChapPath) + elem->listNode->subdir + elem->listNode->fullName +
                           ".dsc");
        snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s", path.c_str());
    }
    const int scenes = VN_elemdictFindListByName(dict, "SCENES");
    // All piped descriptions come one after the other through the same stream, so it isn't closed
    // below. The path then serves for messages only.
    FILE *file = VN_pipedFiles ? VN_pipe : vn_openToRead(path.c_str());
    if (!file) {
        if (depth > 0) // the scene is loaded and saved without it
            vn_printMessage(VN_SEVERITY_ERROR, "The scene includes another one that can't be read: %s",
                            path.c_str());
        return 0;
    }

    bool isRead = false;
    if (scenes >= 0) {
        // The flag is set before reading and keeps VN_elemdictExpandDescriptions from reading this
        // scene again.
        if (__VN_Elem *sceneElem = VN_elemdictGetElem(dict, scenes, scene))
            sceneElem->workFlag = 1;
        Reading in = {file, dict, rd, scene, /*version=*/-1, {}};
        // The alias of a sub-scene becomes the prefix of its elements' aliases.
        isRead = readDescription(in, db, elem->listNode ? elem->listNode->extra : nullptr, depth);
    }
    if (!VN_pipedFiles)
        fclose(file);

    return isRead;
}

int VN_elemdictExpandDescriptions(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd)
{
    // Scenes that are added from now on are sub-scenes.
    constexpr int depth = 0;
    // Counted once, before anything is read: sub-scenes that are appended meanwhile must not be
    // expanded here as if they were main scenes.
    const int count = dict->chapters[chapters::scenes].nbElems;
    for (int i = 0; i < count; ++i) {
        __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::scenes, i);
        // The first scene that fails ends the loop, and those after it stay unread.
        if (elem && elem->deleteState == VN_ELEM_LIVE && elem->isNew == VN_ELEM_LOADING &&
            elem->workFlag == 0 && !VN_elemdictExpandDscFile(db, dict, rd, i, elem, depth))
            return 0;
    }
    return 1;
}

// The table answers for the description that is being read. For other scenes, or when none is
// being read, the elements are searched for the number they were added with, and the first match
// is used.
static int findNumber(VN_ElemDict *dict, int chapter, int scene, int wanted)
{
    if (current && current->dict == dict && current->scene == scene)
        return current->numbers.find(chapter, wanted);

    const VN_ElemList &list = dict->chapters[chapter];
    for (const __VN_Elem *elem : vn_liveElements(list))
        if (elem->isNew == VN_ELEM_LOADING && elem->dscId == wanted && elem->sceneId == scene)
            return elem->index;
    return -1;
}

static int findLive(const VN_ElemList &list)
{
    for (__VN_Elem *elem : vn_liveElements(list))
        return elem->index;
    return -1;
}

// Sets *index in any case, to -1 if nothing is found. A chapter of -1 is allowed, so callers can
// pass on the result of a failed search for a chapter. For SCENES the number is ignored and the
// first live scene is returned.
__VN_Elem *VN_dbGetElemFromDscTokenId(VN_ElemDict *dict, int chapter, int scene, const char *token,
                                      int *index)
{
    *index = -1;
    if (!dict || chapter < 0 || chapter >= dict->nbChapters)
        return nullptr;

    // The number may be followed by "@" and other parts.
    *index = chapter == chapters::scenes ? findLive(dict->chapters[chapter])
                                         : findNumber(dict, chapter, scene, int(strtol(token, nullptr, 10)));
    return *index < 0 ? nullptr : VN_elemdictGetElem(dict, chapter, *index);
}
