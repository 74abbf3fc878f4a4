// The expressions of a scene in one text file. Each follows the word EXPRESSION and the name of its element.

#include <stdio.h>

#include "core/anim/expression.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/expression_parse.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/listnode.h"
#include "core/database/scenefile.h"
#include "core/system/errors.h"
#include "core/system/fileheader.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

static const int expressionTag = 0x53455850; // "SEXP"

static bool writeExpression(FILE *file, const char *name, VN_Expression *expression)
{
    // For the name box this gives the line "EXPRESSION box ". The newline in front keeps the
    // keyword apart from the end of the preceding expression's text.
    fprintf(file, "\nEXPRESSION %s \n", name);
    return VN_expressionWrite(file, expression);
}

// Reads the name of the next expression into VN_dbInToken.
static bool findExpression(FILE *file)
{
    // False when either the keyword or a name after it is missing, which ends the loop in
    // VN_elemdictReadExpressions.
    return VN_fileTokenReach(file, "EXPRESSION", ';') && VN_fileTokenRead(file);
}

// Fills elements that already exist in the dictionary and creates none. The result is 0 in every
// case, so it doesn't tell whether anything was read.
int VN_elemdictReadExpressions(VN_ElemDict *dict, const char *path)
{
    const ElementInput input(path, "");
    if (!input.file())
        return 0;

    float version;
    VN_dbfileReadAscHeader(input.file(), &version);
    while (findExpression(input.file())) {
        const int index = VN_elemdictFindElemByFullName(dict, chapters::expressions, /*skip=*/nullptr,
                                                        VN_dbInToken, /*loadedOnly=*/1);
        // Without an element the expression's text stays unparsed, and the next search runs on to
        // the following EXPRESSION.
        __VN_Elem *elem = VN_elemdictGetElem(dict, chapters::expressions, index);
        if (!elem)
            continue;
        // The expression may also stand in an older file of the scene, if the last save couldn't read that file.
        vn_expDispose(vn_expressionOf(elem));
        // A failed read leaves null here, and the loop goes on with the next expression.
        // VN_elemdictWriteExpressions later passes over such an element.
        elem->data = VN_expressionRead(input.file());
        if (!elem->data)
            vn_printMessage(VN_SEVERITY_ERROR, "The expression %s can't be read: %s", elem->listNode->name,
                            VN_expGetParsingErrorMsg());
    }
    input.endsHere();
    return 0;
}

int VN_elemdictWriteExpressions(const char *path, VN_ElemDict *dict)
{
    ElementOutput output(path, "");
    if (!output.file())
        return 0;

    VN_dbfileWriteAscHeader(output.file(), VN_versionOutput, expressionTag);
    const VN_ElemList &list = dict->chapters[chapters::expressions];
    // The full name is written because the reader looks elements up by it. One failed expression
    // returns 0 before keep() is reached.
    for (const __VN_Elem *elem : vn_liveElements(list))
        if (elem->hierLevel == 1 && elem->data &&
            !writeExpression(output.file(), elem->listNode->fullName, vn_expressionOf(elem)))
            return 0;
    return output.keep();
}

int VN_writeAnExpression(const char *path, const char *name, VN_Expression *expr)
{
    NewFile target(path);
    if (!target.file())
        return 0;
    // The layout is that of a scene's file with a single entry, so VN_expressionLoad can read it.
    VN_dbfileWriteAscHeader(target.file(), VN_versionOutput, expressionTag);
    return writeExpression(target.file(), name, expr) && target.keep();
}

// Returns the first expression whatever its name, without attaching it to an element. Null means
// that the file didn't open, has no entry or couldn't be parsed; no message is printed here.
VN_Expression *VN_expressionLoad(const char *path)
{
    const ElementInput input(path, "");
    if (!input.file())
        return nullptr;
    float version;
    VN_dbfileReadAscHeader(input.file(), &version);
    return findExpression(input.file()) ? VN_expressionRead(input.file()) : nullptr;
}
