#pragma once

#include <stdio.h>

#include <string>

// Databases and pictures come from others, and a pipe or a device among them would hold their reader for good. So what
// they hold is opened here: without waiting, and only when it is a regular file.

// For the main thread. Null: there is none, or something else lies there, which is told as damaged; errno says why
FILE *vn_openToRead(const char *path);
bool vn_readFile(const std::string &path, std::string *bytes); // the whole of it; false as above

// The descriptor, or -1. Tells nothing, so that any thread may ask
int vn_openRegularFile(const char *path);
