#pragma once

#include <string>

#include "core/database/foreign_model.h"

// The names of model files, and their texts.

std::string vn_withoutModelSuffix(const std::string &path, VN_ModelFile kind);
std::string vn_withModelSuffix(const std::string &path,
                               VN_ModelFile kind); // once, in small letters unless it has one

// The file that is there of that name, with or without suffix. False: there is none, and errno says why
bool vn_readModelFile(const std::string &path, VN_ModelFile kind, std::string *text);

// Elements have files of their name: without folders, and without the characters that file names can't have. Other
// programs write UTF-8.
std::string vn_foreignElementName(const char *name, const char *otherwise);
