#pragma once

// Which types of relations there are, and what each joins. The dictionary is one for the process, read from
// rsrc/Relations.rsrc at the start. A type has rules, numbered from 1: one for each element that a relation of the type
// takes. 15: no such type or rule

int QLN_reldctRelSource(int relation, int *chapter,
                        int *group); // of the passive element; chapter -1 for no type
int QLN_reldctRelDest(int relation, int rule, int *chapter, int *group);
int QLN_reldctRelRank(int relation);             // in the order of evaluation; 0 for no type
int QLN_reldctRelMaxArg(int relation, int rule); // how many active elements it takes; -1 for no type
const char *QLN_reldctRelName(int relation);     // "unknown" for no type
void QLN_reldctDump();                           // to standard error

// Other dictionaries, for tools that read a file of their own. No scene can be worked on between the two
int QLN_relationdictLoad(const char *rsrc_path);
int QLN_relationdictReset(); // always 0
int QLN_reldctRead(const char *path);
void QLN_reldctReset();
