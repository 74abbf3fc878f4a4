// Textures with a list of pictures: a text file with one name in each line, the first for frame 1.

#include <string.h>

#include <sstream>
#include <string>

#include "core/anim/updlist/update_node.h"
#include "core/matter/texture2d.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "core/system/text.h"

// Returns 1 if the texture already has this picture.
static int setFramePicture(__VN_LclMap *texture, const char *name)
{
    if (!texture || !name || (texture->frameName && strcmp(texture->frameName, name) == 0))
        return 1;

    VN_strSet(&texture->frameName, name);
    return 0;
}

// Reads the name in a line, without blanks around it and without ".pic"; false if there is no such line.
static bool readLine(const char *path, int number, std::string *name)
{
    std::string list;
    if (!path || !vn_readFile(path, &list))
        return false;
    std::istringstream file(list);
    for (int line = 0; line < number; ++line)
        if (!std::getline(file, *name))
            return false;

    const char *stripped = VN_stripPicExtension(name->data());
    *name = std::string(stripped ? stripped : "");
    return true;
}

int vn_texture2DPictureListUpdate(__VN_LclMap *texture, int frame)
{
    if (!texture)
        return 1;

    std::string name;
    if (frame < 1 || !texture->anim || !readLine(texture->picName, frame, &name))
        name = std::string(VN_resdir ? VN_resdir : "") + "/noIcon";
    return name.empty() || setFramePicture(texture, name.c_str());
}
