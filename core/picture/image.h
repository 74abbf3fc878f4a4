#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

class VN_Image;
class VN_ImageABGR;
class VN_ImageCMAP;
class VN_ImageFile;
class VN_ImageFileFormat;
class VN_ImageMem;
class VN_ImageProcType;

// row 0 is the first of the buffer; tiles answer 0 when clipped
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

class VN_ImageMem : public VN_Image
{
  public:
    virtual void *getBuffer();
    virtual int setSize(int width, int height) = 0;
    virtual int readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy);
    virtual int writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy);
    virtual void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a) = 0;
    virtual void setPixel(int x, int y, uint8_t r, uint8_t g, uint8_t b, uint8_t a) = 0;
    // this and the next five work through the two above, in all classes
    virtual void getPixel(int x, int y, uint16_t *r, uint16_t *g, uint16_t *b, uint16_t *a);
    virtual void setPixel(int x, int y, uint16_t r, uint16_t g, uint16_t b, uint16_t a);
    virtual void getPixel(int x, int y, float *r, float *g, float *b, float *a);
    virtual void setPixel(int x, int y, float r, float g, float b, float a);
    virtual void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a, int sampleSize);
    virtual void setPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a, int sampleSize);
    virtual void getPixel(int x, int y, float *grey);
    virtual void setPixel(int x, int y, float grey);
    virtual int getCPixel(int x, int y);
    virtual void setCPixel(int x, int y, int index);
    virtual void getColorIndexValue(int index, uint8_t *r, uint8_t *g, uint8_t *b);
    virtual void setColorIndexValue(int index, uint8_t r, uint8_t g, uint8_t b);
    virtual void copyColorMap(int first, int last, int toFirst, VN_ImageMem *to);
    virtual void generateColorIndex(VN_ImageMem *from);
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
    using VN_ImageMem::getPixel, VN_ImageMem::setPixel;
    void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a) override;
    void setPixel(int x, int y, uint8_t r, uint8_t g, uint8_t b, uint8_t a) override;
};

// buffer of uint16_t indexes
class VN_ImageCMAP : public VN_ImageMem
{
  public:
    VN_ImageCMAP(int colours, int width, int height);
    ~VN_ImageCMAP() override;
    int setSize(int width, int height) override;
    int readTile(int x, int y, int w, int h, VN_ImageMem *to, int dx, int dy) override;
    int writeTile(int x, int y, int w, int h, VN_ImageMem *from, int sx, int sy) override;
    using VN_ImageMem::getPixel, VN_ImageMem::setPixel;
    void getPixel(int x, int y, uint8_t *r, uint8_t *g, uint8_t *b, uint8_t *a) override;
    void setPixel(int x, int y, uint8_t r, uint8_t g, uint8_t b, uint8_t a) override;
    int getCPixel(int x, int y) override;
    void setCPixel(int x, int y, int index) override;
    void getColorIndexValue(int index, uint8_t *r, uint8_t *g, uint8_t *b) override;
    void setColorIndexValue(int index, uint8_t r, uint8_t g, uint8_t b) override;
    void copyColorMap(int first, int last, int toFirst, VN_ImageMem *to) override;
    void generateColorIndex(VN_ImageMem *from) override;
    int getIndexMaxValue() override;
    void setIndexMaxValue(int n) override;
    uint8_t *redMap, *greenMap, *blueMap;
    int32_t fastMatch = 1;
    int32_t indexMax; // = colours - 1
};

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
    virtual int readImage(VN_ImageMem *image);
    virtual int writeImage(VN_ImageMem *image);
    virtual int readHeader() = 0;
    virtual int writeHeader() = 0;
    virtual int readRow(VN_ImageMem *image, int row) = 0;
    virtual int writeRow(VN_ImageMem *image, int row) = 0;
    void setDescription(const char *text);
    void setFileName(const char *text);
    int32_t planarConfig = 0, compression = 0, rowOrder = 1;
    char *description = nullptr, *fileName = nullptr;
    int32_t numberOfImages = 1, currentImage = 0;
};

// the constructor registers it
class VN_ImageFileFormat
{
  public:
    VN_ImageFileFormat(const char *name, const char *extension);
    virtual ~VN_ImageFileFormat();
    virtual VN_ImageFile *createImage();
    virtual int checkSignature(uint8_t *header);
    virtual int haveSignature();
    virtual int writeEnabled();
    void addExtension(const char *extension);
    static VN_ImageFileFormat *findByName(const char *name);
    static VN_ImageFileFormat *findByExtension(const char *fileName);
    static VN_ImageFileFormat *findBySignature(uint8_t *header);
    static VN_ImageFileFormat *findByIndex(int index); // null past the last one
    static VN_ImageFileFormat *whichFormat(const char *fileName, const char *name);
    static void init();
    char *name;
    char **extensions;
    int32_t extensionCount;
    static VN_ImageFileFormat **formatList;
    static int32_t formatCounter;
};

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

void VN_ImageInit(); // loads the format modules, once

// null format: by content; close, then delete; null on failure
VN_ImageFile *VN_ImageOpenFile(const char *name, const char *format);

// null format: by the name's suffix; likewise
VN_ImageFile *VN_ImageCreateFile(const char *name, const char *format);
