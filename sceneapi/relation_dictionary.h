#pragma once

// Tells which elements a relation can join. A relation leads from a passive element, such as a model, to active
// elements that act on it, such as the model's materials (relation.h). Each type of relation (VN_RelationType) has one
// or more rules, numbered from 1. A rule says which chapter and VN_RelGroup the passive element must have, and which
// ones the active elements must have.
//
// The process has one dictionary with all types, which it reads from rsrc/Relations.rsrc at the start. If there is no
// such type or rule, the functions report VN_ERR_RELATION_ID.

// Gives the chapter and group of the passive element in the first rule; -1 and 0 if there is no such type
int QLN_reldctRelSource(int relation, int *chapter, int *group);

// Gives the chapter and group of the active elements in a rule
int QLN_reldctRelDest(int relation, int rule, int *chapter, int *group);

// The place of the type in the order in which a scene's relations are evaluated; 0: no such type
int QLN_reldctRelRank(int relation);

// How many active elements a passive element can have at most; -1: no such type or rule
int QLN_reldctRelMaxArg(int relation, int rule);
const char *QLN_reldctRelName(int relation); // "unknown" if there is no such type
void QLN_reldctDump();                       // prints the dictionary to standard error

// Replaces the dictionary, for tools that read a file of their own. Scenes can't be used until QLN_relationdictReset
int QLN_relationdictLoad(const char *rsrc_path);
int QLN_relationdictReset(); // always 0

// The same functions under their older names
int QLN_reldctRead(const char *path);
void QLN_reldctReset();
