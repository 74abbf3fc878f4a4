// Converts a picture to the system's own format, which textures need.
//
//     texture_file PICTURE TEXTURE.pic
//
// PICTURE is a PNG or any other format that the system has a module for (formats/).

#include <stdio.h>

#include <memory>

#include "core/picture/image.h"
#include "samples/usage.h"

static bool convert(const char *from, const char *to)
{
    const std::unique_ptr<VN_ImageFile> source(VN_ImageOpenFile(from, nullptr));
    if (!source || !source->readHeader())
        return false;
    VN_ImageABGR image(source->width, source->height);
    if (!source->readImage(&image))
        return false;

    const std::unique_ptr<VN_ImageFile> texture(VN_ImageCreateFile(to, "vantor"));
    if (!texture)
        return false;
    texture->setWidth(source->width);
    texture->setHeight(source->height);
    texture->setPhotoMetric(source->photoMetric);
    return texture->writeHeader() && texture->writeImage(&image);
}

int main(int count, char **arguments)
{
    if (const auto status =
            tellUsage(count, arguments, 2, 2,
                      "texture_file PICTURE TEXTURE.pic\n"
                      "Turns a picture, as a PNG, into one that textures of scenes can show."))
        return *status;

    if (convert(arguments[1], arguments[2]))
        return 0;
    fprintf(stderr, "texture_file: %s can't be turned into %s.\n", arguments[1], arguments[2]);
    return 1;
}
