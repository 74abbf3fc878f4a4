#pragma once

#include <string>

// Texts of the system are Latin-1, on the screen as in files. Names of files and folders are UTF-8, as shells have them.

// Texts that aren't UTF-8, or have letters that Latin-1 lacks, stay as they are.
std::string VN_latinFromUtf8(const std::string &text);

// For shells and other programs. A text may be made of parts in both forms
std::string VN_utf8FromLatin(const std::string &text);

// The file or folder that a path means, whose parts may be in either form. Older versions have made some with names in
// Latin-1: they are found. What isn't there yet gets its name in UTF-8. The path is whole, with the file's suffix:
//
//     FILE *file = fopen(VN_diskPath(directory + element + ".hrc").c_str(), "rb");
std::string VN_diskPath(const std::string &path);

// The same where the suffix follows later
std::string VN_diskPath(const std::string &path, const std::string &suffix);
