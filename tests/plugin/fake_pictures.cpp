// Picture files as these tests need them: a comment, two sizes and the pixels.

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "core/picture/picture.h"

// Written and read as it lies in memory: 81 characters, one byte of padding and two sizes make 86
// bytes, followed directly by the pixels.
struct Header {
    char comment[81];
    int16_t width, height;
};

// Returns 1 on success. The comment may have at most 80 characters, as its end mark must fit too.
int VN_pictureRGBAWrite(const char *name, VN_PictureRGBA *picture, const char *comment)
{
    FILE *file = fopen(name, "wb");
    if (!file)
        return 0;
    Header header{{}, picture->width, picture->height};
    strcpy(header.comment, comment);
    fwrite(&header, sizeof header, 1, file);
    fwrite(picture->pixels, 4, size_t{1} * picture->width * picture->height, file);
    // Closing writes out what is still buffered, so its result counts.
    return fclose(file) == 0;
}

// On success the file stays open at the first pixel, and the caller has to close it and free the
// zeroed channel list.
int VN_pictureOpenFile(const char *name, FILE **file, VN_Picture *picture, float *, char *comment,
                       chanals **list)
{
    *file = fopen(name, "rb");
    Header header;
    if (!*file || fread(&header, sizeof header, 1, *file) != 1)
        return 0;
    picture->width = header.width;
    picture->height = header.height;
    strcpy(comment, header.comment);
    *list = static_cast<chanals *>(calloc(1, sizeof(chanals)));
    return 1;
}

// Returns 1 only if all pixels that the header announces were read. The pixel memory comes from
// malloc and passes to the caller.
int VN_pictureReadRGBA(const char *name, VN_PictureRGBA *picture)
{
    FILE *file = fopen(name, "rb");
    Header header;
    if (!file)
        return 0;
    int done = fread(&header, sizeof header, 1, file);
    const size_t count = size_t{1} * header.width * header.height;
    picture->width = header.width;
    picture->height = header.height;
    picture->pixels = static_cast<uint32_t *>(malloc(4 * count));
    done = done && fread(picture->pixels, 4, count, file) == count;
    fclose(file);
    return done;
}
