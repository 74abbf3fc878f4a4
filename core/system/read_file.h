#pragma once

#include <stdio.h>

#include <string>

// Databases and pictures may come from other people, and a pipe or a device among them would block its reader for good.
// So files are opened by these functions: without waiting, and only if they are regular files.

// A file was shorter than it should be, or had only zeros, as after a power cut. Readers of a scene's files set this.
// Callers that want to know clear it before. Loads run on one thread
inline bool vn_fileWasCut = false;

// For the main thread. Null: there is no such file, or something that isn't a regular file, which is reported as
// damaged; errno says why
FILE *vn_openToRead(const char *path);

// Reads the whole file; false where vn_openToRead gives null
bool vn_readFile(const std::string &path, std::string *bytes);

// Returns the descriptor, or -1. No messages, so any thread may call this
int vn_openRegularFile(const char *path);
