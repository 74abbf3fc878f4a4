#pragma once

#include <string>

// The system's texts are Latin-1, on the screen and in files. Names of files and folders are UTF-8, as in shells.

// Texts that aren't UTF-8, or have letters that Latin-1 lacks, come back unchanged.
std::string VN_latinFromUtf8(const std::string &text);

// For shells and other programs. The text may mix parts in both encodings
std::string VN_utf8FromLatin(const std::string &text);

// The name on disk of the file or folder that a path means. The parts of the path may be in either encoding. Older
// versions of the system have created names in Latin-1, and these are found, too. A name that doesn't exist yet is
// UTF-8. The path includes the file's suffix:
//
//     FILE *file = fopen(VN_diskPath(directory + element + ".hrc").c_str(), "rb");
std::string VN_diskPath(const std::string &path);

// The same for callers that add the suffix themselves
std::string VN_diskPath(const std::string &path, const std::string &suffix);
