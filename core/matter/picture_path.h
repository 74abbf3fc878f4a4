#pragma once

#include <string>

#include "core/matter/texture2d.h"
#include "core/system/latin.h"
#include "core/system/process.h"

// What a texture without a picture has as its name
inline constexpr char vn_noPicture[] = "NO_NAME";

// Told by the load of a scene and again by its render; who hears both shows it once
inline constexpr char vn_pictureIsMissing[] = "The picture %s is missing: a default one takes its place";

inline bool vn_tellsMissingPicture(const std::string &text)
{
    const std::string sentence = vn_pictureIsMissing;
    const size_t name = sentence.find("%s");
    return text.starts_with(sentence.substr(0, name)) && text.ends_with(sentence.substr(name + 2));
}

inline const char *vn_textureInWords(const __VN_LclMap &texture)
{
    return texture.name && *texture.name ? texture.name : "without a name";
}

inline constexpr char vn_namesNoPicture[] =
    "The texture %s is damaged: it names no picture, and a default one takes its place";

// The file of a texture's picture, by its name: in the texture directory, unless the name begins with "/".
inline std::string vn_picturePath(const std::string &name)
{
    return VN_diskPath(
        name.starts_with('/') ? name : std::string(VN_texturePath ? VN_texturePath : ".") + "/" + name,
        ".pic");
}
