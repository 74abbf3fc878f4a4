#pragma once

#include <initializer_list>
#include <stdio.h>

struct VN_AttribCond;
struct VN_Attribute;
struct VN_ElemDict;

// Reads the words that the relation resource file and the operator sections of custom effects have in common. Each
// function reads one word, or the rest of its line, and leaves the last word in VN_dbInToken.

bool vn_wordIs(const char *word);                                          // compares VN_dbInToken
bool vn_skipToWord(FILE *file, std::initializer_list<const char *> words); // false: end of file
bool vn_readNumber(FILE *file, int *number);
bool vn_readName(FILE *file, char **name); // a new text
void vn_upperCaseWord();

// The chapter that is named in VN_dbInToken, created if it is missing; VN_ANY_CHAPTER for "*"
int vn_wordToChapter(VN_ElemDict *dict);
int vn_wordToGroup(); // -1: unknown
int vn_wordToScope(); // VN_Scope

// Reads a condition such as COND(lightType=SPOT,POINT) from VN_dbInToken. True: read, false: no condition. *cond is
// null for COND(), which always holds; otherwise the caller calls free() for it and for its values.
bool vn_wordToCondition(VN_AttribCond **cond);

// Reads an attribute after EAT or OAT. brief: in the short form that effects use. False: the file ends within it
bool vn_readAttribute(FILE *file, VN_Attribute *attrib, bool brief);
void vn_freeAttribute(VN_Attribute *attrib);
