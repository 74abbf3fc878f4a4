#pragma once

#include <string>

struct VN_DbInfo;

// Textures show pictures of the system's own format. When the user chooses a picture of another format, it is converted
// into the database under a free name, which the texture stores.

// Returns the name of a picture in the system's own format: the given name if the picture has that format or can't be
// found, else that of the converted file. With `isNumbered` the whole sequence is converted. "": the format is unknown,
// or the file can't be read or written; the user has been told. The picture goes into `db` if possible, else into a
// current database
std::string vn_pictureInOwnFormat(const std::string &name, bool isNumbered, VN_DbInfo *db = nullptr);
