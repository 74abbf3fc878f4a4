#pragma once

#include <new>
#include <string>

#include "core/database/foreign_model.h"

// Names of model files, and reading their text.

std::string vn_withoutModelSuffix(const std::string &path, VN_ModelFile kind);
// Adds the suffix in small letters, unless it has one
std::string vn_withModelSuffix(const std::string &path, VN_ModelFile kind);

// Reads a text file. On old Macintosh computers, lines ended with a carriage return; they get a line feed instead.
// False: failed, see errno
bool vn_readLines(const std::string &path, std::string *text);

// Reads the file with this name, which may lack the suffix. False: failed, see errno
bool vn_readModelFile(const std::string &path, VN_ModelFile kind, std::string *text);

// Checks a record that a reader has just allocated; throws std::bad_alloc if it is null
template <class Record>
Record *vn_allocated(Record *made, size_t count = 1)
{
    if (!made && count > 0)
        throw std::bad_alloc();
    return made;
}

// A name for an element, which is also the name of its file: it has no folders, and no characters that file names can't
// have. Other programs write UTF-8.
std::string vn_foreignElementName(const char *name, const char *otherwise);
