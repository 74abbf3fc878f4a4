/*
 * Keeps lists of image formats and processing types, fills them with what modules register at run
 * time, and picks the format that handles a given file. Constructors enter their object in a list
 * under a unique name, and destructors take it out. VN_ImageInit must run before a search, since
 * the find functions see only what is registered so far; the functions that open or create a file
 * call it themselves. Reading goes by the first bytes of the file and falls back on names and
 * extensions, while writing goes by names and extensions alone.
 */
#include <dirent.h>
#include <dlfcn.h>
#include <stdlib.h>
#include <string.h>
#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <utility>

#include "core/picture/image.h"
#include "core/picture/image_modules.h"
#include "core/system/alloc.h"
#include "core/system/installation.h"
#include "core/system/plain_numbers.h"
#include "core/system/read_file.h"
#include "core/system/text.h"

VN_ImageFileFormat **VN_ImageFileFormat::formatList = nullptr;
int32_t VN_ImageFileFormat::formatCounter = 0;
VN_ImageProcType **VN_ImageProcType::procList = nullptr;
int32_t VN_ImageProcType::procCount = 0;

// --- registries: arrays in the order in which modules register

template <class Entry>
static Entry *findNamed(Entry *const *list, int count, const char *name)
{
    // Case doesn't matter. A null name matches nothing, and so does an empty list, whose array may
    // be null.
    for (int i = 0; i < count; ++i)
        if (name && strcasecmp(list[i]->name, name) == 0)
            return list[i];

    return nullptr;
}

// Adds an entry to the list. Returns a new copy of its name, or null if the name is taken or memory runs out.
template <class Entry>
static char *enter(Entry *entry, const char *name, Entry ***list, int32_t *count)
{
    // The first entry keeps the name: a later one with the same name in other case, "TIFF" after
    // "tiff", stays out of the list.
    if (!name || findNamed(*list, *count, name))
        return nullptr;

    char *copy = stringCopy(name);
    Entry **grown = static_cast<Entry **>(VN_realloc(*list, (*count + 1) * sizeof(Entry *)));
    // If only the copy of the name failed, the array may have moved already, so its new address is
    // kept. The count stays as it was, and the spare slot is never read.
    if (!copy || !grown) {
        *list = grown ? grown : *list;
        free(copy);
        return nullptr;
    }
    *list = grown;
    // Only the pointer is stored, as the object is still under construction here; its name is set
    // when this function returns.
    grown[(*count)++] = entry;

    return copy;
}

VN_ImageFileFormat::VN_ImageFileFormat(const char *formatName, const char *extension)
    : name(enter(this, formatName, &formatList, &formatCounter)), extensions(nullptr), extensionCount(0)
{
    // Without a name the format isn't in the list, so it gets no extension either.
    if (name)
        addExtension(extension);
}

VN_ImageFileFormat::~VN_ImageFileFormat()
{
    // Closes the gap and keeps the order of the others. An object that was never entered removes
    // nothing.
    VN_ImageFileFormat **end = std::remove(formatList, formatList + formatCounter, this);
    formatCounter = int32_t(end - formatList);
    if (formatCounter == 0) {
        free(formatList);
        formatList = nullptr;
    }

    VN_strListDestroy(extensions, extensionCount);
    free(name);
}

void VN_ImageFileFormat::addExtension(const char *extension)
{
    VN_strListAppend(extension, &extensions, &extensionCount);
}

VN_ImageFile *VN_ImageFileFormat::createImage()
{
    // A format that doesn't override this can be found, but open() then fails with null.
    return nullptr;
}

int VN_ImageFileFormat::checkSignature(uint8_t *)
{
    // Together with haveSignature() returning 1, this means that a format must override one of the
    // two to be found by whichFormat: either it knows its signature, or it says that it has none.
    return 0;
}

int VN_ImageFileFormat::haveSignature()
{
    return 1;
}

int VN_ImageFileFormat::writeEnabled()
{
    return 1;
}

void VN_ImageFileFormat::init() {}

VN_ImageProcType::VN_ImageProcType(const char *typeName) : name(enter(this, typeName, &procList, &procCount))
{
}

VN_ImageProcType::~VN_ImageProcType()
{
    procCount = int32_t(std::remove(procList, procList + procCount, this) - procList);
    free(name);
}

const char *VN_ImageProcType::getParamDescription()
{
    return "";
}

VN_ImageProcType *VN_ImageProcType::findByName(const char *name)
{
    return findNamed(procList, procCount, name);
}

VN_ImageProcType *VN_ImageProcType::findByIndex(int index)
{
    return index >= 0 && index < procCount ? procList[index] : nullptr;
}

void VN_ImageProcType::init() {}

int VN_ImageProc::readParam(const char *)
{
    return 0;
}

// --- finding the format

static const char *extensionOf(const char *fileName)
{
    // The result points into fileName. "walk.7.tif" gives "tif", and a name without a dot gives
    // "".
    const char *dot = strrchr(fileName, '.');
    return dot ? dot + 1 : "";
}

static bool hasExtension(const VN_ImageFileFormat &format, const char *extension)
{
    const PlainNumbers letters; // in a Turkish locale, "TIF" wouldn't match "tif"
    return std::any_of(format.extensions, format.extensions + format.extensionCount,
                       [extension](const char *own) { return strcasecmp(own, extension) == 0; });
}

VN_ImageFileFormat *VN_ImageFileFormat::findByName(const char *name)
{
    return findNamed(formatList, formatCounter, name);
}

VN_ImageFileFormat *VN_ImageFileFormat::findByIndex(int index)
{
    // An index past the end gives null, so callers can count up from 0 until they get null.
    return index >= 0 && index < formatCounter ? formatList[index] : nullptr;
}

VN_ImageFileFormat *VN_ImageFileFormat::findByExtension(const char *fileName)
{
    const char *extension = extensionOf(fileName);
    for (int i = 0; i < formatCounter; ++i)
        if (hasExtension(*formatList[i], extension))
            return formatList[i];

    return nullptr;
}

VN_ImageFileFormat *VN_ImageFileFormat::findBySignature(uint8_t *header)
{
    // The first match in the order of registration wins. checkSignature gets no length, so
    // whichFormat passes a buffer of fixed size, padded with zeros.
    for (int i = 0; i < formatCounter; ++i)
        if (formatList[i]->haveSignature() && formatList[i]->checkSignature(header))
            return formatList[i];

    return nullptr;
}

static constexpr size_t headerSize = 1024;

// A pipe can't be read twice, so its content is copied to a temporary file, which then replaces standard input.
static bool spoolStandardInput()
{
    FILE *spool = tmpfile();
    if (!spool)
        return false;

    char block[65536];
    while (const size_t nbRead = fread(block, 1, sizeof block, stdin))
        if (fwrite(block, 1, nbRead, spool) != nbRead)
            break;
    // Flushing comes before dup2, because standard input then reads the file through its
    // descriptor and would miss what is still in the buffer. If copying failed, dup2 isn't
    // reached.
    const bool isWhole =
        !ferror(stdin) && fflush(spool) == 0 && !ferror(spool) && dup2(fileno(spool), STDIN_FILENO) >= 0;
    // The duplicated descriptor keeps the temporary file alive after this.
    fclose(spool);
    // Both descriptors share one file position, which is at the end after writing. This moves it
    // to the start and clears the end-of-file mark of stdin.
    rewind(stdin);

    return isWhole;
}

// Reads the first bytes of a file, and restores the position of standard input. Returns the number of bytes.
static size_t peek(const char *fileName, uint8_t *header)
{
    if (strcmp(fileName, "-") != 0) {
        FILE *file = vn_openToRead(fileName);
        const size_t nbRead = file ? fread(header, 1, headerSize, file) : 0;
        if (file)
            fclose(file);
        return nbRead;
    }

    // A negative position means that the stream can't seek, as with a pipe.
    if (ftello(stdin) < 0 && !spoolStandardInput())
        return 0;
    // The start needn't be 0 if standard input is a file that was partly read before.
    const off_t start = ftello(stdin);
    const size_t nbRead = fread(header, 1, headerSize, stdin);
    fseeko(stdin, start, SEEK_SET);

    return nbRead;
}

VN_ImageFileFormat *VN_ImageFileFormat::whichFormat(const char *fileName, const char *name)
{
    uint8_t header[headerSize] = {};
    // An empty or unreadable file has no format, even if the caller names one.
    if (!fileName || peek(fileName, header) == 0)
        return nullptr;
    if (VN_ImageFileFormat *result = findBySignature(header))
        return result;

    // Formats with a signature are left out, since they would have been recognised by it.
    const char *extension = extensionOf(fileName);
    for (int i = 0; i < formatCounter; ++i) {
        VN_ImageFileFormat *format = formatList[i];
        if (format->haveSignature())
            continue;
        // Name and extension count equally, so an earlier format with a matching extension wins
        // over a later one with the given name. An empty extension is skipped, or it could match a
        // format registered with "".
        if ((name && strcasecmp(format->name, name) == 0) || (*extension && hasExtension(*format, extension)))
            return format;
    }

    return nullptr;
}

// --- modules

static std::string lostModules;

const std::string &VN_lostImageModules()
{
    return lostModules;
}

// Calls the function VN_Tgaregister for the file "xyTga.so".
static void startModule(const std::string &folder, const std::string &fileName)
{
    // The part from the first dot on must be exactly ".so", which leaves out "." and "..", and
    // versioned names such as "xyTga.so.1".
    const size_t dot = fileName.find('.');
    if (dot == fileName.npos || fileName.substr(dot) != ".so" || fileName.size() < 3)
        return;
    void *module = dlopen((folder + "/" + fileName).c_str(), RTLD_LAZY);
    if (!module) {
        // Begins with a space, since callers append the text to a finished sentence. Messages of
        // several modules add up.
        lostModules += std::string(" A module of formats can't be loaded: ") + dlerror() + ".";
        return;
    }

    // For "xyTga.so", the dot is at 5, so three characters from position 2 give "Tga".
    const std::string kind = fileName.substr(2, fileName.find('.', 2) - 2);
    // A library with this function stays loaded, since objects that it registers need its code;
    // one without it is closed again.
    void *start = dlsym(module, ("VN_" + kind + "register").c_str());
    if (start)
        reinterpret_cast<void (*)()>(start)();
    else
        dlclose(module);
}

static std::string moduleFolders()
{
    // The variable replaces the installed folders instead of adding to them.
    const char *path = getenv("VN_IMAGE_PATH");
    return path ? path : vn_installedFolders("/3D/dso/vnl");
}

void VN_ImageInit()
{
    static bool hasStarted = false;
    // The flag is set before the work, so a nested call returns at once, and modules that failed
    // aren't tried again.
    if (std::exchange(hasStarted, true))
        return;

    VN_ImageFileFormat::init();
    VN_ImageProcType::init();
    vn_showLibraryToModules();

    char **folders = nullptr;
    int count = 0;
    VN_strStripString(moduleFolders().c_str(), ":", &folders, &count);
    for (int i = 0; i < count; ++i) {
        DIR *folder = opendir(folders[i]);
        // A folder that can't be opened counts as empty. readdir has no fixed order, so neither
        // has the registration, which decides between formats that match equally well.
        while (const dirent *entry = folder ? readdir(folder) : nullptr)
            startModule(folders[i], entry->d_name);
        if (folder)
            closedir(folder);
    }
    VN_strListDestroy(folders, count);
}

bool vn_isForeignImage(const char *name)
{
    VN_ImageInit();
    // Judges by the name alone; the file needn't exist.
    return VN_ImageFileFormat::findByExtension(name) && strcasecmp(extensionOf(name), "pic") != 0;
}

static VN_ImageFile *open(VN_ImageFileFormat *format, const char *name, FILE *standard, const char *mode)
{
    VN_ImageFile *image = format ? format->createImage() : nullptr;
    if (!image)
        return nullptr;

    // Only the low 16 bits of the result count: 1 is success, but 0x10000 would be failure.
    const int opened =
        strcmp(name, "-") == 0 ? image->openStream(standard, mode) : image->openFile(name, mode);
    if (int16_t(opened))
        return image;
    // Deleted without close(), because nothing was opened. After success the caller owns the
    // image.
    delete image;

    return nullptr;
}

VN_ImageFile *VN_ImageOpenFile(const char *name, const char *format)
{
    VN_ImageInit();

    // The format name is only a fallback for files whose signature isn't recognised.
    return open(VN_ImageFileFormat::whichFormat(name, format), name, stdin, "rb");
}

VN_ImageFile *VN_ImageCreateFile(const char *name, const char *format)
{
    VN_ImageInit();

    // Here a known format name takes precedence over the extension. Standard output has no
    // extension, so it needs the name.
    VN_ImageFileFormat *fileFormat = VN_ImageFileFormat::findByName(format);
    if (!fileFormat && strcmp(name, "-") != 0)
        fileFormat = VN_ImageFileFormat::findByExtension(name);

    // A format that can't write ends the attempt; no other one is tried.
    return open(fileFormat && fileFormat->writeEnabled() ? fileFormat : nullptr, name, stdout, "wb");
}
