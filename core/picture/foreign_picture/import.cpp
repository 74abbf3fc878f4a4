// For effects only; the system's own programs use the table in formats.cpp.

#include "core/picture/foreign_picture.h"
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/foreign_picture/decoders.h"
#include "core/picture/picture.h"

// Converts files of other programs to the system's own format and back.

static bool import(const char *from, const char *suffix, bool (*decode)(ByteReader &, VN_Picture *),
                   const char *to, const char *comment)
{
    VN_Picture picture;
    // Only the result 1 leads on to the writing, so a file that cannot be decoded leaves an
    // existing target untouched.
    if (readForeign(from, suffix, &picture, decode, REFUSE_CUT_FILE) != 1)
        return false;

    // The result is kept until the picture has been disposed of, so the planes are released
    // whether or not the writing succeeds.
    const bool isDone = VN_pictureWrite(to, &picture, comment);
    VN_pictureDispose(&picture);

    return isDone;
}

// Write is anything that can be called with a pointer to the picture and returns an int. That int
// is passed on unchanged; 0 can also mean that the source could not be read.
template <class Write>
static int exportPicture(const char *from, Write write)
{
    VN_Picture picture;
    if (!VN_pictureRead(from, &picture))
        return 0;

    const int isWritten = write(&picture);
    VN_pictureDispose(&picture);

    return isWritten;
}

int VN_pictureImportAlias(const char *from, const char *to, const char *comment)
{
    return import(from, ".als", decodeAlias, to, comment);
}

int VN_pictureImportArtisan(const char *from, const char *to, const char *comment)
{
    return import(from, ".art", decodeArtisan, to, comment);
}

int VN_pictureImportAurora(const char *from, const char *to, const char *comment)
{
    return import(from, ".sim", decodeAurora, to, comment);
}

int VN_pictureImportEverest(const char *from, const char *to, const char *comment)
{
    return import(from, ".ima", decodeEverest, to, comment);
}

int VN_pictureExportAlias(const char *from, const char *to)
{
    // The lambda keeps only the pointer to the name, which is enough because it is called before
    // exportPicture returns.
    return exportPicture(from, [to](VN_Picture *picture) { return VN_pictureWriteAlias(to, picture); });
}

int VN_pictureExportArtisan(const char *from, const char *to)
{
    return exportPicture(from, [to](VN_Picture *picture) { return VN_pictureWriteArtisan(to, picture); });
}

int VN_pictureExportAurora(const char *from, const char *to, int alpha)
{
    // Calls writeAurora directly, since the writer with only a name and a picture has no parameter
    // for alpha.
    return exportPicture(from, [=](VN_Picture *picture) { return writeAurora(to, picture, alpha); });
}

int VN_pictureExportEverest(const char *from, const char *to)
{
    return exportPicture(from, [to](VN_Picture *picture) { return VN_pictureWriteEverest(to, picture); });
}
