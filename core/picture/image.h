#pragma once

#include <stdint.h>
#include <stdio.h>

class VN_Image;
class VN_ImageABGR;
class VN_ImageCMAP;
class VN_ImageFile;
class VN_ImageFileFormat;
class VN_ImageMem;
class VN_ImageProcType;

// Images of any format, read and written through format modules that are loaded at run time:
//
//     VN_ImageFile *file = VN_ImageOpenFile(name, nullptr);
//     if (!file)
//         return 0;
//     if (file->readHeader()) {
//         VN_ImageABGR image(file->width, file->height);
//         if (file->readImage(&image))
//             ...
//     }
//     file->close();
//     delete file;
//
// Functions return 1 for done and 0 for refused. The caller deletes the images that it creates.

// The samples of a pixel: in this order in memory, or numbers of colours in a map
enum vn_PhotoMetric : int32_t { VN_PHOTO_RGB = 1, VN_PHOTO_RGBA = 2, VN_PHOTO_ABGR = 4, VN_PHOTO_MAPPED = 5 };

class VN_Image
{
  public:
    virtual ~VN_Image() = default;
    virtual int setWidth(int n);
    virtual int setHeight(int n);
    virtual int setSamplesPerPixel(int n);
    virtual int setBitsPerSample(int n);
    virtual int setBytesPerSample(int n);
    virtual int setPhotoMetric(int n);
    int32_t width = 0, height = 0, samplesPerPixel = 3, bitsPerSample = 8;
    int32_t photoMetric = VN_PHOTO_RGB; // a vn_PhotoMetric
};

// An image in memory. Columns and rows count from 0 and are not checked; row 0 is the first one in the buffer. Pointers
// to samples may be null in getters. Samples are 0 to 255, 0 to 65535 or 0 to 1, depending on their type.
class VN_ImageMem : public VN_Image
{
  public:
    virtual void *getBuffer();
    virtual int setSize(int width, int height) = 0;

    // Copy the rectangle at (x, y) of this image to or from another image. Pixels beyond the width or height of this
    // image are left out, and 0 is returned
    virtual int readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy);
    virtual int writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy);

    virtual void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a) = 0;
    virtual void setPixel(int x, int y, uint8_t r, uint8_t g, uint8_t b, uint8_t a) = 0;

    // These work through the 8-bit functions above
    virtual void getPixel(int x, int y, uint16_t *r, uint16_t *g, uint16_t *b, uint16_t *a);
    virtual void setPixel(int x, int y, uint16_t r, uint16_t g, uint16_t b, uint16_t a);
    virtual void getPixel(int x, int y, float *r, float *g, float *b, float *a);
    virtual void setPixel(int x, int y, float r, float g, float b, float a);
    // sampleSize: 1, 2 or 4 bytes, the size of the samples that the pointers lead to. In setPixel, a null pointer means
    // 0, for alpha opaque
    virtual void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a, int sampleSize);
    virtual void setPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a, int sampleSize);
    virtual void getPixel(int x, int y, float *grey);
    virtual void setPixel(int x, int y, float grey);

    // For images with a colour map; other images ignore these calls
    virtual int getCPixel(int x, int y);
    virtual void setCPixel(int x, int y, int index);
    virtual void getColorIndexValue(int index, uint8_t *r, uint8_t *g, uint8_t *b);
    virtual void setColorIndexValue(int index, uint8_t r, uint8_t g, uint8_t b);
    // Copies entries that both colour maps have
    virtual void copyColorMap(int first, int last, int toFirst, VN_ImageMem *to);
    // Makes a map for the colours of `from`; writeTile then copies the pixels
    virtual void generateColorIndex(VN_ImageMem *from);
    virtual int getIndexMaxValue();
    virtual void setIndexMaxValue(int n);
    void *buffer = nullptr;
};

// 4 bytes per pixel, in memory in the order alpha, blue, green, red
class VN_ImageABGR : public VN_ImageMem
{
  public:
    VN_ImageABGR(int width, int height);
    ~VN_ImageABGR() override;
    int setSize(int width, int height) override;
    int readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy) override;
    int writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy) override;
    int readTile(int x, int y, int w, int h, VN_ImageABGR *to, int dx, int dy); // copies whole rows at once
    int writeTile(int x, int y, int w, int h, VN_ImageABGR *from, int sx, int sy);
    using VN_ImageMem::getPixel, VN_ImageMem::setPixel;
    void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a) override;
    void setPixel(int x, int y, uint8_t r, uint8_t g, uint8_t b, uint8_t a) override;
};

// A buffer of uint16_t indexes into a map of `colours` entries. Colours are matched without their two lowest bits, and
// never to the last entry. Alpha always reads as 255.
class VN_ImageCMAP : public VN_ImageMem
{
  public:
    VN_ImageCMAP(int colours, int width, int height);
    ~VN_ImageCMAP() override;
    int setSize(int width, int height) override;
    int readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy) override;
    int writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy) override;
    int readTile(int x, int y, int w, int h, VN_ImageCMAP *to, int dx, int dy); // copies indexes unchanged
    int writeTile(int x, int y, int w, int h, VN_ImageCMAP *from, int sx, int sy);
    using VN_ImageMem::getPixel, VN_ImageMem::setPixel;
    void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a) override;
    void setPixel(int x, int y, uint8_t r, uint8_t g, uint8_t b, uint8_t a) override;
    void setPixel(int x, int y, uint16_t r, uint16_t g, uint16_t b, uint16_t a) override;
    int getCPixel(int x, int y) override;
    void setCPixel(int x, int y, int index) override;
    void getColorIndexValue(int index, uint8_t *r, uint8_t *g, uint8_t *b) override;
    void setColorIndexValue(int index, uint8_t r, uint8_t g, uint8_t b) override;
    void copyColorMap(int first, int last, int toFirst, VN_ImageMem *to) override;
    void generateColorIndex(VN_ImageMem *from) override;
    int getIndexMaxValue() override;
    void setIndexMaxValue(int n) override;
    uint8_t *redMap, *greenMap, *blueMap;
    int32_t fastMatch = 1; // 1: writeTile first searches entries of about the same colour; 0: always all
    int32_t indexMax;      // = colours - 1

  private:
    int nearest(int r, int g, int b, int shift) const;
};

// An image file; format modules provide the classes. To read: open, setCurrentImage if there are several images,
// readHeader, readImage. To write: create, set the properties of the header, writeHeader, writeImage. Setters return 0
// for values that the format can't store.
class VN_ImageFile : public VN_Image
{
  public:
    ~VN_ImageFile() override;
    virtual int setPlanarConfig(int n);
    virtual int setCompression(int n);
    virtual void setNumberOfImages(int n);
    virtual int setCurrentImage(int n);
    virtual void getColorIndexValue(int index, uint8_t *r, uint8_t *g, uint8_t *b);
    virtual void setColorIndexValue(int index, uint8_t r, uint8_t g, uint8_t b);
    virtual int getUsedColors();
    virtual int getIndexMaxValue();
    virtual void setIndexMaxValue(int n);
    virtual int openStream(FILE *stream, const char *mode) = 0;
    virtual int openFile(const char *name, const char *mode) = 0;
    virtual void close() = 0;
    virtual int readImage(VN_ImageMem *image); // the image must have the size of the file
    virtual int writeImage(VN_ImageMem *image);
    virtual int readHeader() = 0;
    virtual int writeHeader() = 0;
    virtual int readRow(VN_ImageMem *image, int row) = 0;
    virtual int writeRow(VN_ImageMem *image, int row) = 0;
    void setDescription(const char *text);
    void setFileName(const char *text);
    int32_t planarConfig = 0, compression = 0;
    int32_t rowOrder = 1;                             // 1: the first row is stored first, 0: the last
    char *description = nullptr, *fileName = nullptr; // owned
    int32_t numberOfImages = 1, currentImage = 0;
};

// A format that a module provides. The constructor registers the format; if its name is taken, the new format has no
// name and is never found. Names and extensions match in upper and lower case.
class VN_ImageFileFormat
{
  public:
    VN_ImageFileFormat(const char *name, const char *extension);
    virtual ~VN_ImageFileFormat();
    virtual VN_ImageFile *createImage();
    virtual int checkSignature(uint8_t *header); // the file's first 1024 bytes, filled up with 0
    virtual int haveSignature();                 // 0: the format is found only by its name or extension
    virtual int writeEnabled();
    void addExtension(const char *extension);
    static VN_ImageFileFormat *findByName(const char *name);
    static VN_ImageFileFormat *findByExtension(const char *fileName);
    static VN_ImageFileFormat *findBySignature(uint8_t *header);
    static VN_ImageFileFormat *findByIndex(int index);                              // null after the last one
    static VN_ImageFileFormat *whichFormat(const char *fileName, const char *name); // of an existing file
    static void init();
    char *name;
    char **extensions;
    int32_t extensionCount;
    static VN_ImageFileFormat **formatList;
    static int32_t formatCounter;
};

// Image processing that modules provide; the system itself doesn't use it.
class VN_ImageProcType
{
  public:
    VN_ImageProcType(const char *name);
    virtual ~VN_ImageProcType();
    virtual void *createProc() = 0;
    virtual const char *getParamDescription();
    static VN_ImageProcType *findByName(const char *name);
    static VN_ImageProcType *findByIndex(int index);
    static void init();
    char *name;
    static VN_ImageProcType **procList;
    static int32_t procCount;
};

class VN_ImageProc
{
  public:
    virtual ~VN_ImageProc() = default;
    virtual void *process() = 0;
    virtual int readParam(const char *text);
};

// Loads the format modules, once: all files "xyName.so" in the folders of VN_IMAGE_PATH. Without that variable they are
// in 3D/dso/vnl below VN_LOCATION, or beside this library. Each module has a function extern "C" VN_Nameregister(),
// which creates its formats.
void VN_ImageInit();

// Open a file; call close() on it, then delete it. Null: failed. "-" means standard input or output.
// The content tells the format, or else `format` or the extension
VN_ImageFile *VN_ImageOpenFile(const char *name, const char *format);
VN_ImageFile *VN_ImageCreateFile(const char *name, const char *format); // null format: chosen by extension
bool vn_isForeignImage(const char *name); // checks the extension; false for the system's own pictures
