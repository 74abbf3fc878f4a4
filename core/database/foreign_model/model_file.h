#pragma once

#include <new>
#include <string>

#include "core/database/foreign_model.h"

// The names of model files, and their texts.

std::string vn_withoutModelSuffix(const std::string &path, VN_ModelFile kind);
std::string vn_withModelSuffix(const std::string &path,
                               VN_ModelFile kind); // once, in small letters unless it has one

// The file that is there of that name, with or without suffix. False: there is none, and errno says why
bool vn_readModelFile(const std::string &path, VN_ModelFile kind, std::string *text);

// What readers have allocated to fill it. Without memory they end by std::bad_alloc
template <class Record>
Record *vn_allocated(Record *made, size_t count = 1)
{
    if (!made && count > 0)
        throw std::bad_alloc();
    return made;
}

// Elements have files of their name: without folders, and without the characters that file names can't have. Other
// programs write UTF-8.
std::string vn_foreignElementName(const char *name, const char *otherwise);
