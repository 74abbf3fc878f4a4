#pragma once

#include <string>

// Texts of the system are Latin-1, on the screen as in files. Shells and the folders of today have UTF-8.

// Texts that aren't UTF-8, or have letters that Latin-1 lacks, stay as they are.
std::string VN_latinFromUtf8(const std::string &text);

// The path that the user means who typed it: folders and files that exist under the UTF-8 form of their names only
std::string vn_typedPath(const std::string &path);
