#pragma once

#include <initializer_list>
#include <stdio.h>

struct VN_AttribCond;
struct VN_Attribute;
struct VN_ElemDict;

// The words that the relation resource file shares with the operator sections of custom effects. Each function
// reads one word, or the line it names, and leaves the last word in VN_dbInToken.

bool vn_isWord(const char *word);                                          // in VN_dbInToken
bool vn_skipToWord(FILE *file, std::initializer_list<const char *> words); // false at the end of the file
bool vn_readNumber(FILE *file, int *number);
bool vn_readName(FILE *file, char **name); // a new text
void vn_upperCaseWord();

// the chapter named by the word in VN_dbInToken, made when missing; -10 for "*"
int vn_wordToChapter(VN_ElemDict *dict);
int vn_wordToGroup(); // -1 unknown
int vn_wordToScope(); // VN_Scope

// A condition such as COND(lightType=SPOT,POINT), in VN_dbInToken: 1 read, 0 no condition. *cond is null
// for COND(), which always holds; else new, one free() for it and one for its values.
int vn_wordToCondition(VN_AttribCond **cond);

// what follows EAT or OAT; brief: as effects write it. False when the file ends in it
bool vn_readAttribute(FILE *file, VN_Attribute *attrib, bool brief);
void vn_freeAttribute(VN_Attribute *attrib);
