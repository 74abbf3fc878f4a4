/*
 * Turns words of the relation resource file and of effect operators into numbers, groups, scopes,
 * conditions and whole attributes. The functions share one buffer, VN_dbInToken: VN_fileTokenRead
 * fills it and the vn_wordTo functions interpret what it holds, so a word must be used before the
 * next one is read. Conditions and enumerated types are looked up in the global dictionaries
 * VN_ATD and VN_EVD, so what they name must have been entered there earlier. vn_readAttribute
 * drives the static readers along one attribute and frees the partial result if the file ends too
 * soon.
 */
#include "core/database/reldict/relation_words.h"

#include <algorithm>
#include <charconv>
#include <ctype.h>
#include <stdlib.h>
#include <string.h>
#include <string>
#include <string_view>
#include <strings.h>
#include <vector>

#include "core/anim/attribute_value.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

// Stands for INF as a fan-out and also caps the curve count that a file may ask for.
static const int noLimit = 32767;

bool vn_wordIs(const char *word)
{
    return strcmp(VN_dbInToken, word) == 0;
}

// The word that matched stays in VN_dbInToken, so callers tell the alternatives apart with
// vn_wordIs. Skipped words are lost: if none of the words follows, the rest of the file is
// consumed.
bool vn_skipToWord(FILE *file, std::initializer_list<const char *> words)
{
    while (VN_fileTokenRead(file))
        if (std::any_of(words.begin(), words.end(), vn_wordIs))
            return true;

    return false;
}

// False means that there was no word to read, and *number is then unchanged. A word that isn't a
// number gives 0 and true.
bool vn_readNumber(FILE *file, int *number)
{
    if (!VN_fileTokenRead(file))
        return false;

    *number = atoi(VN_dbInToken);
    return true;
}

// The caller owns the copy. *name isn't touched on failure, so set it to null beforehand if it
// will be freed regardless.
bool vn_readName(FILE *file, char **name)
{
    if (!VN_fileTokenRead(file))
        return false;

    *name = strdup(VN_dbInToken);
    return true;
}

void vn_upperCaseWord()
{
    // The cast matters because toupper() is undefined for negative values, which a plain char can
    // have.
    for (char *c = VN_dbInToken; *c; ++c)
        *c = toupper(static_cast<unsigned char>(*c));
}

int vn_wordToChapter(VN_ElemDict *dict)
{
    return vn_wordIs("*") ? VN_ANY_CHAPTER : VN_elemdictAddList(dict, VN_dbInToken);
}

int vn_wordToGroup()
{
    // The order counts: a word with a long form must stand among the first six, since the loop
    // below stops there for "RELGR_" words. "RELGR_GEOM" is compared from its seventh character
    // and matches GEOM, while "RELGR_SCAL" gives -1.
    static const struct {
        const char *word;
        int group;
    } words[] = {
        {"PARAM", VN_RELGR_PARAM},   {"TRANSFO", VN_RELGR_TRANSFO}, {"GEOM", VN_RELGR_GEOM},
        {"RENDER", VN_RELGR_RENDER}, {"CUSTOM", VN_RELGR_CUSTOM},   {"OTHER", VN_RELGR_OTHER},
        {"SCAL", VN_RELGR_TRANSFO},  {"ROTN", VN_RELGR_TRANSFO},    {"TRANSL", VN_RELGR_TRANSFO},
    };

    // The last three words have no long form, "RELGR_" with the word.
    const bool isLong = strncmp(VN_dbInToken, "RELGR_", 6) == 0;
    for (int i = 0; i < (isLong ? 6 : 9); ++i)
        if (strcmp(words[i].word, VN_dbInToken + (isLong ? 6 : 0)) == 0)
            return words[i].group;

    return -1;
}

int vn_wordToScope()
{
    if (vn_wordIs("N") || vn_wordIs("NODE"))
        return VN_SCOPE_NODE;
    if (vn_wordIs("B") || vn_wordIs("BRANCH"))
        return VN_SCOPE_BRANCH;
    return vn_wordIs("TREE") ? VN_SCOPE_TREE : VN_SCOPE_UNSET;
}

// Runs of separators count as one and empty pieces are dropped: "COND(lightType=SPOT,POINT)" split
// at "(=,)" gives COND, lightType, SPOT and POINT.
static std::vector<std::string> split(std::string_view text, const char *separators)
{
    std::vector<std::string> pieces;
    for (size_t start = 0; (start = text.find_first_not_of(separators, start)) != text.npos;) {
        // The last piece may have no separator after it; npos is then cut down to the length of
        // the text.
        const size_t end = std::min(text.find_first_of(separators, start), text.size());
        pieces.emplace_back(text.substr(start, end - start));
        start = end;
    }
    return pieces;
}

bool vn_wordToCondition(VN_AttribCond **cond)
{
    *cond = nullptr;
    const std::vector<std::string> pieces = split(VN_dbInToken, "(=,)");
    if (pieces.empty() || strcasecmp(pieces[0].c_str(), "COND") != 0)
        return false;
    // COND() is a valid word without a condition, so *cond stays null and the result is still
    // true.
    if (pieces.size() < 2)
        return true;

    int attrib = 0;
    while (attrib < VN_ATD.nbAttribs && strcasecmp(VN_ATD.attribs[attrib].name, pieces[1].c_str()) != 0)
        ++attrib;
    // An unknown attribute still yields a condition, with attribute -1 and each value -1.
    if (attrib == VN_ATD.nbAttribs)
        attrib = -1;
    const int type = attrib >= 0 ? VN_ATD.attribs[attrib].enumType : -1;
    const VN_EnumValType *values = type >= 0 && type < VN_EVD.nbTypes ? &VN_EVD.types[type] : nullptr;

    VN_AttribCond *made = static_cast<VN_AttribCond *>(VN_calloc(1, sizeof(VN_AttribCond)));
    made->attrib = attrib;
    // The first two pieces are COND and the attribute, so COND(lightType=SPOT,POINT) has 4 - 2 = 2
    // values.
    made->nbValues = pieces.size() - 2;
    made->values = static_cast<int32_t *>(VN_calloc(made->nbValues, sizeof *made->values));
    for (int i = 0; i < made->nbValues; ++i) {
        made->values[i] = -1;
        // Runs backwards without a break, so the first of several equal codes wins. A code that
        // isn't found leaves -1.
        for (int v = values ? values->nbValues - 1 : -1; v >= 0; --v)
            if (strcasecmp(values->values[v].code, pieces[i + 2].c_str()) == 0)
                made->values[i] = values->values[v].id;
    }

    *cond = made;
    return true;
}

static int wordToAccess()
{
    return (strchr(VN_dbInToken, 'R') ? VN_ACCESS_READ : 0) |
           (strchr(VN_dbInToken, 'W') ? VN_ACCESS_WRITE : 0) |
           (strchr(VN_dbInToken, 'A') ? VN_ACCESS_ANIMATE : 0);
}

// Reads FLT, INT ..., or ENM with the name of its enumerated type in parentheses. anyCase allows small letters, but not
// in the name of the type.
static void wordToType(VN_Attribute *attrib, bool anyCase)
{
    static const struct {
        const char *word;
        int type;
    } words[] = {{"FLT", VN_TYP_FLOAT},  {"BOO", VN_TYP_BOOLEAN}, {"INT", VN_TYP_INTEGER},
                 {"STR", VN_TYP_STRING}, {"COORD", VN_TYP_COORD}, {"COL", VN_TYP_COLOR}};
    // The lengths passed below include the terminator for plain words, which must therefore match
    // whole. ENM is compared by its three letters alone, because the type name follows in the same
    // word.
    auto isType = [=](const char *text, const char *word, size_t length) {
        return (anyCase ? strncasecmp : strncmp)(text, word, length) == 0;
    };

    // Unknown words keep this type.
    attrib->type = VN_TYP_FLOAT;
    for (const auto &[word, type] : words)
        if (isType(VN_dbInToken, word, strlen(word) + 1))
            attrib->type = type;

    if (isType(VN_dbInToken, "ENM", 3)) {
        const std::vector<std::string> pieces = split(VN_dbInToken, "()");
        const bool hasName = pieces.size() > 1;
        attrib->type = hasName ? VN_TYP_ENUMERATED : VN_TYP_INTEGER;
        attrib->enumType = hasName ? VN_enmdictEnumTypeGetName(&VN_EVD, pieces[1].c_str()) : 0;
    }
}

// Reads one bound and returns its VN_BoundKind. Advisory bounds begin with "~".
static int readBound(std::string_view text, float *bound)
{
    if (text.empty())
        return VN_BOUND_NONE;

    const bool isAdvisory = text[0] == '~';
    text.remove_prefix(isAdvisory);
    // from_chars takes the end of the text explicitly, which is needed because a string_view into
    // the range has no terminator of its own.
    std::from_chars(text.data(), text.data() + text.size(), *bound);
    return isAdvisory ? VN_BOUND_ADVISORY : VN_BOUND_HARD;
}

// Reads a range such as [0,1], (0,360) or [~-1,]. False: it isn't a range, and the attribute has no bounds.
static bool readRange(std::string_view text, VN_Attribute *attrib)
{
    const size_t comma = text.find(','), open = text.find_first_of("[(");
    // npos is the largest size_t, so the second test also catches a missing opening bracket.
    if (comma == text.npos || open > comma)
        return false;
    const std::string_view lower = text.substr(open + 1, comma - open - 1), rest = text.substr(comma + 1);
    const size_t close = rest.find_first_of("])");
    const std::string_view upper = rest.substr(0, close);
    if ((!rest.empty() && close == rest.npos) || upper == "~")
        return false;

    attrib->minIncl = text[open] == '[';
    // With nothing after the comma, close is npos; testing rest.empty() first keeps it from being
    // used as an index.
    attrib->maxIncl = rest.empty() || rest[close] == ']';
    attrib->minKind = lower == "~" ? VN_BOUND_NONE : readBound(lower, &attrib->min);
    attrib->maxKind = readBound(upper, &attrib->max);

    // Bounds that are excluded from the range are replaced by the nearest value within it.
    const float step = attrib->type == VN_TYP_FLOAT ? 0.0001f : attrib->type == VN_TYP_INTEGER ? 1.0f : 0.0f;
    // Uses the type, so wordToType must run before. (0,360) becomes 1 to 359 for INT and about
    // 0.0001 to 359.9999 for FLT.
    if (attrib->minKind && !attrib->minIncl)
        attrib->min += step;
    if (attrib->maxKind && !attrib->maxIncl)
        attrib->max -= step;
    return true;
}

// Reads `count` pieces, which are separated by commas or blanks. store() gets each piece and its index.
template <class Store>
static bool readList(FILE *file, int count, Store store)
{
    // The list may spread over several words, as in "1,2" and "3" for a count of 3. Surplus pieces
    // in the last word are dropped, and a count of 0 reads nothing.
    for (int stored = 0; stored < count;) {
        if (!VN_fileTokenRead(file))
            return false;
        // The pieces live only during this loop, so store() must copy any text it keeps.
        for (const std::string &piece : split(VN_dbInToken, ","))
            if (stored < count)
                store(stored++, piece.c_str());
    }
    return true;
}

// Reads a text in quotes, which may be long and contain line breaks. Null: the next word is no quoted text.
static char *readDescription(FILE *file)
{
    const int first = VN_fileSkipBlanks(file);
    if (feof(file))
        return nullptr;
    if (first != '"') {
        // Puts the character back so that the next reader gets its word whole.
        ungetc(first, file);
        return nullptr;
    }

    std::string text;
    // c is an int so that EOF differs from every character. The end of the file closes the text
    // just as a quote does.
    for (int c = getc(file); c != '"' && c != EOF; c = getc(file))
        text += static_cast<char>(c);
    return strdup(text.c_str());
}

static bool readWord(FILE *file, bool anyCase)
{
    if (!VN_fileTokenRead(file))
        return false;
    if (anyCase)
        vn_upperCaseWord();
    return true;
}

static bool readTypeAndRange(FILE *file, VN_Attribute *attrib, bool brief)
{
    if (!VN_fileTokenRead(file))
        return false;
    wordToType(attrib, brief);

    if (!VN_fileTokenRead(file))
        return false;
    // "-" means no range. A bad range only causes a warning, and reading goes on with the next
    // word.
    if (!vn_wordIs("-") && !readRange(VN_dbInToken, attrib))
        vn_printMessage(VN_SEVERITY_WARNING, "Attribute \"%s\" : invalid range specification", attrib->name);
    return true;
}

// Reads the relation that connects the curves with their element, the curves, and a description.
static bool readCurves(FILE *file, VN_Attribute *attrib)
{
    if (!VN_fileTokenRead(file))
        return false;
    attrib->relGroup = vn_wordToGroup();
    if (!vn_readNumber(file, &attrib->rank) || !VN_fileTokenRead(file))
        return false;

    // "3" gives three curves and a fan-out of 3; INF gives a single curve with a fan-out of 32767.
    // Negative counts become 0.
    const int count = vn_wordIs("INF") ? 1 : std::clamp(atoi(VN_dbInToken), 0, noLimit);
    attrib->fanout = vn_wordIs("INF") ? noLimit : count;
    // Must come before the lists are read, since the lambdas below write straight into these
    // arrays.
    vn_attdictAllocateFcurveArray(attrib, count);

    if (!vn_readNumber(file, &attrib->dopeDisp) ||
        !readList(file, count, [=](int i, const char *piece) { attrib->fcvIds[i] = atoi(piece); }) ||
        !readList(file, count, [=](int i, const char *piece) { attrib->fcvNames[i] = strdup(piece); }))
        return false;
    attrib->description = readDescription(file);
    return true;
}

// The attributes of effects always have one curve of their own, whatever the effect declares.
static void setCustomCurve(VN_Attribute *attrib)
{
    attrib->id = VN_REL_CUSTOM_EFFECT;
    attrib->relGroup = VN_RELGR_OTHER;
    attrib->rank = 50;
    attrib->fanout = 1;
    vn_attdictAllocateFcurveArray(attrib, 1);
    attrib->fcvIds[0] = VN_REL_CUSTOM_EFFECT;
    // The curve is named after the first six characters at most: "Intensity" becomes "Intens".
    attrib->fcvNames[0] = strndup(attrib->name, 6);
}

// The full form is id, name, access, scope, type, range, group, rank, fan-out, dope-sheet display,
// curve ids, curve names and description. The brief form has just name, access, type and range,
// and setCustomCurve fills in the curve.
bool vn_readAttribute(FILE *file, VN_Attribute *attrib, bool brief)
{
    // Comes first because any later failure ends in vn_freeAttribute, which reads the count and
    // the pointers.
    vn_attdictInitAttribute(attrib);
    bool isComplete = (brief || vn_readNumber(file, &attrib->id)) && vn_readName(file, &attrib->name) &&
                      readWord(file, brief);
    if (isComplete) {
        // Taken before the next read, which replaces the access letters with the scope.
        attrib->access = wordToAccess();
        isComplete = brief || VN_fileTokenRead(file);
    }
    if (isComplete) {
        attrib->scope = brief ? int(VN_SCOPE_NODE) : vn_wordToScope();
        isComplete = readTypeAndRange(file, attrib, brief);
    }
    if (isComplete && brief)
        setCustomCurve(attrib);
    else if (isComplete)
        isComplete = readCurves(file, attrib);

    if (!isComplete)
        vn_freeAttribute(attrib);
    return isComplete;
}

// Frees what the attribute owns but not the struct itself, which is cleared so that a second call
// does nothing.
void vn_freeAttribute(VN_Attribute *attrib)
{
    for (int i = 0; i < attrib->nbFcvs; ++i)
        free(attrib->fcvNames[i]);
    free(attrib->fcvIds);
    free(attrib->fcvNames);
    free(attrib->name);
    free(attrib->description);
    *attrib = {};
}
