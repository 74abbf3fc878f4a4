#pragma once

#include <string>

struct VN_DbInfo;

// Textures show pictures of the system's own format. One of another program is converted when it is chosen, into the
// database under a free name, and is known by that from then on.

// The name of the own picture: the one that was given, if it is one already or can't be found, or that of the new file. A
// numbered picture takes the others of its sequence along. "": it has no known format, can't be read, or written there; the user knows.
// db: it goes there rather than into the current databases, if it can
std::string vn_ownPicture(const std::string &name, bool isNumbered, VN_DbInfo *db = nullptr);
