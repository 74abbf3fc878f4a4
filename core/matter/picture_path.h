#pragma once

#include <string>

#include "core/system/process.h"

// What a texture without a picture has as its name
inline constexpr char vn_noPicture[] = "NO_NAME";

// The file of a texture's picture, by its name: in the texture directory, unless the name begins with "/".
inline std::string vn_picturePath(const std::string &name)
{
    return name.starts_with('/') ? name : std::string(VN_texturePath ? VN_texturePath : ".") + "/" + name;
}
