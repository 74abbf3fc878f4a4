#pragma once

#include <stdio.h>

#include <string>

// Databases and pictures come from others, and a pipe or a device among them would hold their reader for good. So what
// they hold is opened here: without waiting, and only when it is a regular file.

// A file ended before what it holds, or has only zeros, as after a power cut. Set by the readers of a scene's files,
// cleared by who wants to know; loads work on one thread
inline bool vn_fileWasCut = false;

// For the main thread. Null: there is none, or something else lies there, which is told as damaged; errno says why
FILE *vn_openToRead(const char *path);
bool vn_readFile(const std::string &path, std::string *bytes); // the whole of it; false as above

// The descriptor, or -1. Tells nothing, so that any thread may ask
int vn_openRegularFile(const char *path);
