#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/database/fileheader.h"
#include "core/system/vector.h"

struct VN_DbInfo;
struct VN_DbListNode;

int QLN_databaseLoad(const char *path, int *dbase);  // handle from 1; 40 no database there
int QLN_databaseGetCurrent(int *dbase, int input);   // input 1: read from, 0: written to; *dbase 0 = none
int QLN_databaseQLN2VANT(int dbase, VN_DbInfo **db); // borrowed

// *latest new
int qln_elementGetLatestVersion(const char *element, VN_DbInfo *db, const char *chapter, char **latest);

// buffers of strlen(file) + 2
void QLN_dbfilenameExpand(const char *file, char *prefix, char *name, char *vers, char *prec, char *suffix);

// new texts for its prefix, name, vers, prec
int QLN_filenameExpand(const char *file, VN_DbListNode *node);
char *QLN_extractPathSeparator(const char *path); // last "/" inside `path`, or null
void QLN_sceneVersionCheckInstall(VN_VersionCheckHook hook);
