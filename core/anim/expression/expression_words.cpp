/*
 * Holds the tables of operators, special words and element kinds that formulas are made of, and
 * translates between their texts and their codes. Searches by text give a row or a chapter kind,
 * while a chapter's id gives the code to write. For dialogs, one function lists the descriptions
 * of a table and another returns the text for a chosen row, so both depend on the same order of
 * rows. The tables are constant, and nothing is kept between calls except in the lists handed to
 * callers.
 */
#include "core/anim/expression/expression_words.h"

#include <stdio.h>
#include <string.h>

#include <algorithm>
#include <iterator>

#include "core/anim/expression/expression_functions.h"
#include "core/anim/expression_parse.h"
#include "core/system/alloc.h"
#include "core/system/text.h"
#include "core/system/textlist.h"

// The order must follow VN_ExpNodeTypes, as the type is the index. In "a + b * c" the 6 of "*"
// against the 5 of "+" makes the product the inner node. Each assignment other than "=" starts
// with the character of its operator, which writing a record relies on.
const vn_ExpOperator vn_expOperators[] = {
    {"", 0},  {"=", 0},  {"+=", 0}, {"-=", 0}, {"*=", 0}, {"/=", 0},   {"+", 5},  {"-", 5},
    {"*", 6}, {"/", 6},  {"%", 6},  {"", 0},   {"", 0},   {"LIKE", 3}, {"==", 3}, {"!=", 3},
    {"<", 4}, {"<=", 4}, {">", 4},  {">=", 4}, {"&&", 2}, {"||", 1},
};

const vn_ExpWord vn_expWords[] = {
    {"Current Frame", "Fc", "", VN_EXPNOP_FRAME_CURRENT, 0},
    {"First Frame", "Fs", "", VN_EXPNOP_FRAME_START, 0},
    {"Last Frame", "Fe", "", VN_EXPNOP_FRAME_END, 0},
    {"Current Time", "T", "", VN_EXPNOP_TIME, 0},
    {"Random: 0 or 1", "randBool", "( [<seed>] )", VN_EXPNOP_RANDOM, VN_EXPRANDOM_BOOL},
    {"Random: 0.0 to 1.0", "rand_0_1", "( [<seed>] )", VN_EXPNOP_RANDOM, VN_EXPRANDOM_UNIT},
    {"User-Defined Random", "RAND", "( [<seed>] , <min> , <max> )", VN_EXPNOP_RANDOM, VN_EXPRANDOM_RANGE},
    {"PI", "PI", "", VN_EXPNOP_PI, 0},
    {"E", "E", "", VN_EXPNOP_E, 0},
    {"TRUE", "TRUE", "", VN_EXPNOP_TRUE, 0},
    {"FALSE", "FALSE", "", VN_EXPNOP_FALSE, 0},
    {"Linear Interp.", "LinearInterp", "", VN_EXPNOP_LINEAR_INTERP, 0},
    {"Spline Interp.", "SplineInterp", "", VN_EXPNOP_SPLINE_INTERP, 0},
    {"FORWARD", "FORWARD", "", VN_EXPNOP_FORWARD, 0},
    {"BACKWARD", "BACKWARD", "", VN_EXPNOP_BACKWARD, 0},
};

int vn_expFindWord(const std::string &name)
{
    // The whole name has to match, including upper and lower case: "E" is a word, "e" is not.
    const auto *match = std::find_if(std::begin(vn_expWords), std::end(vn_expWords),
                                     [&](const auto &word) { return word.name == name; });
    return match == std::end(vn_expWords) ? -1 : int(match - vn_expWords);
}

// --- kinds of elements

static constexpr struct {
    const char *code;
    VN_ChapKind chapter;
} elementKinds[] = {{"MOD", VN_CHAP_MODELS},     {"MAT", VN_CHAP_MATERIALS},      {"T2D", VN_CHAP_TEXTURES2D},
                    {"T3D", VN_CHAP_TEXTURES3D}, {"CAM", VN_CHAP_CAMERAS},        {"LIG", VN_CHAP_LIGHTS},
                    {"WAV", VN_CHAP_WAVES},      {"CHN", VN_CHAP_SETUP_CHANNELS}, {"SCENE", VN_CHAP_SCENES}};

int vn_expChapterKind(const char *code)
{
    // With three letters compared, "SCENE" is found by "SCE", and text after the code does no
    // harm, as in "CAM arg1". New codes must differ in their first three letters.
    for (const auto &kind : elementKinds)
        if (strncmp(code, kind.code, 3) == 0)
            return kind.chapter;
    return -1;
}

void VN_getObjTypeFromChapid(int chapter, char *text)
{
    // "MOD " is the answer for models and also for chapters that the loop does not match, among
    // them setup channels, which are left out on purpose. The buffer needs room for vn_expKindSize
    // characters.
    strcpy(text, "MOD ");
    for (const auto &kind : elementKinds)
        if (chapter == VN_cid.id[kind.chapter] && kind.chapter != VN_CHAP_SETUP_CHANNELS)
            snprintf(text, vn_expKindSize, "%s ", kind.code);
}

// --- for the dialogs

template <class Row, size_t N>
static int describe(const Row (&rows)[N], __VN_Textnode **list)
{
    // Lists of texts end with a zero record.
    *list = static_cast<__VN_Textnode *>(VN_calloc(N + 1, sizeof **list));
    // The extra record stays zero and ends the list. If there is no memory, the list is null and
    // the number 0.
    for (size_t i = 0; *list && i < N; ++i)
        (*list)[i].text = stringCopy(rows[i].description);
    return *list ? N : 0;
}

template <class Row, size_t N>
static std::string nameWithHelp(const Row (&rows)[N], int row)
{
    return row >= 0 && row < int(N) ? std::string(rows[row].name) + rows[row].help : std::string();
}

int vn_getPredefTokenListDial(__VN_Textnode **list)
{
    return describe(vn_expWords, list);
}

int vn_getFctListDial(__VN_Textnode **list)
{
    return describe(vn_expFunctions, list);
}

std::string vn_getPredefValidToken(int row)
{
    const std::string text = nameWithHelp(vn_expWords, row);
    // The blank separates the word from what is added next; a bad row stays empty.
    return text.empty() ? text : text + " ";
}

std::string vn_getFctText(int row)
{
    return nameWithHelp(vn_expFunctions, row);
}
