#pragma once

// The types of relations, and the elements that each joins. There is one dictionary for the process, read from
// rsrc/Relations.rsrc at the start. A type has rules, numbered from 1: one for each element that a relation of the type
// takes. 15: no such type or rule

// *group: that of the passive element; chapter -1: no such type
int QLN_reldctRelSource(int relation, int *chapter, int *group);
int QLN_reldctRelDest(int relation, int rule, int *chapter, int *group);
int QLN_reldctRelRank(int relation);             // its place in the order of evaluation; 0: no such type
int QLN_reldctRelMaxArg(int relation, int rule); // how many active elements the rule takes; -1: no such type
const char *QLN_reldctRelName(int relation);     // "unknown" for no type
void QLN_reldctDump();                           // to standard error

// Replaces the dictionary, for tools that read a file of their own. Scenes can't be used until QLN_relationdictReset
int QLN_relationdictLoad(const char *rsrc_path);
int QLN_relationdictReset(); // always 0
int QLN_reldctRead(const char *path);
void QLN_reldctReset();
