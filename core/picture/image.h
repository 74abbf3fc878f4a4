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
// Operations answer 1 for done and 0 for refused. Who makes an image deletes it.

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
    int32_t photoMetric = 1; // 1 RGB, 2 RGBA, 4 ABGR in memory, 5 colour-mapped
};

// An image in memory. Columns and rows count from 0, row 0 is the first of the buffer, and nobody checks them.
// Getters leave out null pointers. Samples are 0 to 255, 0 to 65535 or 0 to 1.
class VN_ImageMem : public VN_Image
{
  public:
    virtual void *getBuffer();
    virtual int setSize(int width, int height) = 0;

    // Copy the rectangle at (x, y) of this image to or from another one. What lies outside this image is left out,
    // and the answer is 0
    virtual int readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy);
    virtual int writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy);

    virtual void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a) = 0;
    virtual void setPixel(int x, int y, uint8_t r, uint8_t g, uint8_t b, uint8_t a) = 0;

    // These work through the two above
    virtual void getPixel(int x, int y, uint16_t *r, uint16_t *g, uint16_t *b, uint16_t *a);
    virtual void setPixel(int x, int y, uint16_t r, uint16_t g, uint16_t b, uint16_t a);
    virtual void getPixel(int x, int y, float *r, float *g, float *b, float *a);
    virtual void setPixel(int x, int y, float r, float g, float b, float a);
    // Samples of 1, 2 or 4 bytes behind the pointers; a null one sets 0, and alpha to opaque
    virtual void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a, int sampleSize);
    virtual void setPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a, int sampleSize);
    virtual void getPixel(int x, int y, float *grey);
    virtual void setPixel(int x, int y, float grey);

    // Of colour-mapped images; others ignore them
    virtual int getCPixel(int x, int y);
    virtual void setCPixel(int x, int y, int index);
    virtual void getColorIndexValue(int index, uint8_t *r, uint8_t *g, uint8_t *b);
    virtual void setColorIndexValue(int index, uint8_t r, uint8_t g, uint8_t b);
    virtual void copyColorMap(int first, int last, int toFirst, VN_ImageMem *to); // what fits into both maps
    virtual void generateColorIndex(VN_ImageMem *from); // the map for an image; then writeTile it
    virtual int getIndexMaxValue();
    virtual void setIndexMaxValue(int n);
    void *buffer = nullptr;
};

// 4 bytes a pixel in the true byte order alpha, blue, green, red
class VN_ImageABGR : public VN_ImageMem
{
  public:
    VN_ImageABGR(int width, int height);
    ~VN_ImageABGR() override;
    int setSize(int width, int height) override;
    int readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy) override;
    int writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy) override;
    int readTile(int x, int y, int w, int h, VN_ImageABGR *to, int dx, int dy); // whole rows
    int writeTile(int x, int y, int w, int h, VN_ImageABGR *from, int sx, int sy);
    using VN_ImageMem::getPixel, VN_ImageMem::setPixel;
    void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a) override;
    void setPixel(int x, int y, uint8_t r, uint8_t g, uint8_t b, uint8_t a) override;
};

// A buffer of uint16_t indexes into a map of `colours` entries. The last entry is never chosen for a colour. Colours
// are matched without their two lowest bits; alpha reads 255.
class VN_ImageCMAP : public VN_ImageMem
{
  public:
    VN_ImageCMAP(int colours, int width, int height);
    ~VN_ImageCMAP() override;
    int setSize(int width, int height) override;
    int readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy) override;
    int writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy) override;
    int readTile(int x, int y, int w, int h, VN_ImageCMAP *to, int dx, int dy); // the indexes as they are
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
    int32_t fastMatch = 1; // writeTile looks first among entries of about the same colour; 0: among all
    int32_t indexMax;      // = colours - 1

  private:
    int nearest(int r, int g, int b, int shift) const;
};

// An image file; the classes come from format modules. Open, setCurrentImage where there are several, readHeader,
// readImage; or set what the header shall hold, writeHeader, writeImage. Setters answer 0 for what the format can't
// hold.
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
    virtual int readImage(VN_ImageMem *image); // of the file's size
    virtual int writeImage(VN_ImageMem *image);
    virtual int readHeader() = 0;
    virtual int writeHeader() = 0;
    virtual int readRow(VN_ImageMem *image, int row) = 0;
    virtual int writeRow(VN_ImageMem *image, int row) = 0;
    void setDescription(const char *text);
    void setFileName(const char *text);
    int32_t planarConfig = 0, compression = 0;
    int32_t rowOrder = 1;                             // rows come 1 from the first, 0 from the last
    char *description = nullptr, *fileName = nullptr; // owned
    int32_t numberOfImages = 1, currentImage = 0;
};

// A format that modules bring. The constructor registers it; one whose name is taken stays nameless and unknown.
// Names and extensions match in any case.
class VN_ImageFileFormat
{
  public:
    VN_ImageFileFormat(const char *name, const char *extension);
    virtual ~VN_ImageFileFormat();
    virtual VN_ImageFile *createImage();
    virtual int checkSignature(uint8_t *header); // of the first 1024 bytes, 0 behind a shorter file
    virtual int haveSignature();                 // 0: the format is found by name or extension only
    virtual int writeEnabled();
    void addExtension(const char *extension);
    static VN_ImageFileFormat *findByName(const char *name);
    static VN_ImageFileFormat *findByExtension(const char *fileName);
    static VN_ImageFileFormat *findBySignature(uint8_t *header);
    static VN_ImageFileFormat *findByIndex(int index);                              // null past the last one
    static VN_ImageFileFormat *whichFormat(const char *fileName, const char *name); // of a file to read
    static void init();
    char *name;
    char **extensions;
    int32_t extensionCount;
    static VN_ImageFileFormat **formatList;
    static int32_t formatCounter;
};

// Kinds of image processing that modules bring; nothing here calls them.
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

// Loads the format modules, once: all "xyName.so" in the folders of VN_IMAGE_PATH, else in 3D/dso/vnl below
// VN_LOCATION, or without that beside this library. Each is started by its function extern "C" VN_Nameregister(),
// which makes its formats.
void VN_ImageInit();

// Open files; close, then delete them. Null on failure. "-" is standard input or output.
VN_ImageFile *VN_ImageOpenFile(const char *name,
                               const char *format); // by content, else by format or extension
VN_ImageFile *VN_ImageCreateFile(const char *name, const char *format); // by format, else by extension
bool vn_isForeignImage(const char *name); // by its extension; not the system's own pictures
