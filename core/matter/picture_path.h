#pragma once

#include <errno.h>
#include <string>
#include <unistd.h>

#include "core/matter/texture2d.h"
#include "core/system/frame_file.h"
#include "core/system/latin.h"
#include "core/system/process.h"

// The name that a texture without a picture has
inline constexpr char vn_noPicture[] = "NO_NAME";

// Printed when a scene is loaded and again when it is rendered; vn_isMissingPictureMessage lets programs show it only
// once
inline constexpr char vn_missingPictureMessage[] = "The picture %s is missing: a default one takes its place";
inline constexpr char vn_forbiddenPictureMessage[] =
    "The picture %s can't be read (Permission denied): a default one takes its place";

inline bool vn_isMissingPictureMessage(const std::string &text)
{
    for (const std::string sentence : {vn_missingPictureMessage, vn_forbiddenPictureMessage}) {
        const size_t nameStart = sentence.find("%s");
        if (text.starts_with(sentence.substr(0, nameStart)) && text.ends_with(sentence.substr(nameStart + 2)))
            return true;
    }
    return false;
}

inline const char *vn_textureInWords(const __VN_LclMap &texture)
{
    return texture.name && *texture.name ? texture.name : "without a name";
}

inline constexpr char vn_noPictureNameMessage[] =
    "The texture %s is damaged: it names no picture, and a default one takes its place";

// The file of a texture's picture, by its name: in the texture directory, unless the name begins with "/".
inline std::string vn_picturePath(const std::string &name)
{
    return VN_diskPath(
        name.starts_with('/') ? name : std::string(VN_texturePath ? VN_texturePath : ".") + "/" + name,
        ".pic");
}

// The message for a picture that can't be read: missing or forbidden
inline const char *vn_whyNoPicture(const std::string &name)
{
    const bool isForbidden =
        access(vn_frameFile(vn_picturePath(name) + ".pic").c_str(), R_OK) != 0 && errno == EACCES;
    return isForbidden ? vn_forbiddenPictureMessage : vn_missingPictureMessage;
}
