#pragma once

#include <stddef.h>
#include <stdint.h>

#include <memory>
#include <vector>

#include "platform/gl/devices.h"
#include "platform/gl/no_input.h"
#include "platform/gl/vertex_arrays.h"

// Windows, drawing and input, in software: the same calls give the same pixels on every machine, with or without a
// display. Callers write `using namespace gl;`.
//
// There is one screen with the origin at the lower left. It has 1280 x 1024 pixels until a program asks for the size of
// its display (screen_size.h). Each thread has its own current window and draws into it; without one, drawing does
// nothing and queries return 0. Colours as words are 0xAABBGGRR; pictures and bitmaps start with their bottom row.
// Matrices are float[4][4] for row vectors, with the translation in row 3; the newest transformation is applied first.
// Wrong calls do no harm and are reported once on standard error.
//
// - Single lines, of any width and pattern: lines.cpp, which steps the pixels of all lines. Lines and points of meshes
//   and surfaces, from arrays: point_arrays/.
// - Triangles are transformed, lit and queued, then filled in bands of rows: triangle_queue.cpp, lighting.cpp,
//   triangle_fill.cpp.
// - Boxes and arcs: boxes.cpp. Text: text.cpp, glyphs.cpp. Transformation and clipping: vertices.cpp.
// - Planes of colours, depths and pop-ups: buffers.cpp. Which window covers which: windows.cpp.
// - Exchange with the X server: display.cpp, keyboard.h, queue.cpp. Several pixels for each pixel of the interface, on
//   large displays: detail.h.
namespace gl
{

enum : int { SCREEN_WIDTH = 1280, SCREEN_HEIGHT = 1024, Z_FAR = 0x7fffff };

// ---- Windows: numbers from 1; 0 and -1 mean none ----

int winopen(const char *title); // on top and current; -1: there are too many windows
int swinopen(int parent);       // a child inside its parent, which covers all planes of the parent

// These set properties of the next window that is opened.
void prefposition(int x1, int x2, int y1, int y2); // x1, x2, y1, y2, in this order
void prefsize(int width, int height);
void noborder(); // no title bar, so the user can't move it
void noport();   // no pixels, never shown

void winclose(int win); // also closes its children; if it was current, no window is current afterwards
void winset(int win);   // 0: none; unknown numbers are ignored
int winget();
void winposition(int x1, int x2, int y1, int y2); // relative to the parent for a child; all 0 hides it
void winmove(int x, int y);
void winpop(); // to the top
void winpush();
void wintitle(const char *title);
void getorigin(int *x, int *y); // on the screen, also for a child
void getsize(int *width, int *height);
void reshapeviewport(); // sets the viewport to the whole window
void screenspace();     // changes coordinates to those of the screen
void gexit();           // closes all windows

struct Image {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;

    uint32_t at(int x, int y) const { return pixels[static_cast<size_t>(y) * width + x]; }
};

int canvas(int width, int height); // opens and selects a window that isn't on the screen and gets no input
Image image(int win);              // the visible pixels of the window and its children, all planes combined

// ---- Configuration: takes effect at gconfig(), which keeps all other state and, where it can, the picture ----

void RGBmode();
void cmode();
void singlebuffer(); // this and doublebuffer: for the planes of the present draw mode
void doublebuffer();
void overlay(int planes);
void zbsize(int bits);
void stensize(int bits);
void acsize(int bits);
void mssize(int samples, int zBits, int stencilBits);
void gconfig();

int getdisplaymode();               // above 1: double-buffered
int getgdesc(int question);         // one of GD_, -1 for an unknown question
int getgconfig(int question);       // one of GC_
int gversion(char *version);        // needs 13 characters or more; returns 0
void glcompat(int mode, int value); // from here to minsize: accepted, but without effect
void foreground();
void subpixel(int on);
void concave(int on);
void multisample(int on);
int getmultisample();
void minsize(int width, int height);
void maxsize(int width, int height);

enum : int {
    GD_YPMAX = 1,
    GD_ZMAX = 5,
    GD_BITS_NORM_SNG_CMODE = 12,
    GD_BITS_NORM_ZBUFFER = 16,
    GD_BITS_OVER_SNG_CMODE = 17,
    GD_BITS_ACBUF = 70,
    GD_LIGHTING_TWOSIDE = 76,
    GD_MULTISAMPLE = 84,
    GD_BLENDCOLOR = 90,
    GD_COMPATIBILITY = 95, // 1 would mean that filled boxes include both corners; the answer is 0
    GD_LINESMOOTH_RGB = 1000
};
enum : int { GC_MS_ZMIN = 12, GC_MS_ZMAX = 13, GC_ZMIN = 6, GC_ZMAX = 7, GC_BITS_STENCIL = 8 };

// ---- Planes and buffers ----

// The topmost planes come first. Colour 0 is transparent in pop-up and overlay planes.
enum : int { PUPDRAW = 0x20, OVERDRAW = 0x40, NORMALDRAW = 0x10 };
enum : int { BCKBUFFER = 1, FRNTBUFFER = 2 };

void drawmode(int planes);
int getdrawmode();
void frontbuffer(int on);
void backbuffer(int on);
int getbuffer();               // BCKBUFFER and FRNTBUFFER bits
void swapbuffers();            // of the normal planes; nothing is copied
void mswapbuffers(int planes); // NORMALDRAW and OVERDRAW bits
void samebuffers();            // copies the visible buffer to the back buffer, in normal and overlay planes
void gflush();                 // shows what was drawn; swapbuffers and every query for input do the same
void finish();
void gsync(); // like gflush, and waits for the display's next frame

// Clearing obeys the clip box, the write mask and, like all drawing, the limits of the viewport.
void clear();
void czclear(uint32_t colour, int z);
void zclear();
void sclear(int value);

void zbuffer(int on);
int getzbuffer();
// Which depths or stencil values pass a test
enum : int { PASS_EQUAL = 2, PASS_LESS_OR_EQUAL = 3, PASS_ALWAYS = 7 };
void zfunction(int function);        // not PASS_EQUAL
void lsetdepth(int zNear, int zFar); // depths of the near and far plane, which may be equal
// function: not PASS_LESS_OR_EQUAL; compares the stencil value with `ref`, both masked. The last three parameters tell
// what happens to the stencil value if its test fails, if the depth test fails, and if both succeed.
enum : int { STENCIL_KEEP = 0, STENCIL_REPLACE = 2 }; // STENCIL_REPLACE: the value becomes `ref`
void stencil(int on, int ref, int function, int mask, int fail, int zFail, int pass);
// The accumulation buffer: adds or loads the picture times `value`, or returns the sum times `value` to the picture.
enum : int { SUM_CLEAR, SUM_ADD, SUM_LOAD, SUM_RETURN };
void acbuf(int operation, float value);

// ---- Matrices and viewports ----

enum : int { MSINGLE = 0, MVIEWING = 2, MTEXTURE = 3 };

// MSINGLE: projection calls replace the top of the stack. MVIEWING: they set a separate projection matrix.
void mmode(int mode);
int getmmode();
void pushmatrix();
void popmatrix();
void loadmatrix(const float matrix[4][4]);
void getmatrix(float matrix[4][4]);
void multmatrix(const float matrix[4][4]);
void translate(float x, float y, float z);
void scale(float x, float y, float z);
void rot(float degrees, char axis);                                                 // axis: 'x', 'y', 'z'
void lookat(float ex, float ey, float ez, float ax, float ay, float az, int twist); // twist: 1/10 degrees

void ortho2(float left, float right, float bottom, float top);
void ortho(float left, float right, float bottom, float top, float zNear, float zFar);
void window(float left, float right, float bottom, float top, float zNear, float zFar);
void perspective(int fovy, float aspect, float zNear, float zFar); // fovy in tenths of a degree

void viewport(int left, int right, int bottom, int top); // pixels, inclusive; also sets the clip box
void getviewport(short *left, short *right, short *bottom, short *top);
void pushviewport();
void popviewport();
void scrmask(int left, int right, int bottom, int top); // sets only the clip box
void getscrmask(short *left, short *right, short *bottom, short *top);

// ---- Objects: recorded calls for drawing, binding, matrices and viewports ----

int genobj();
void makeobj(int object);
void closeobj();
void callobj(int object);
void delobj(int object);

// The world points on the near and on the far plane behind a window pixel, by the matrices and the viewport of an
// object.
void mapw(int object, int x, int y, float *x1, float *y1, float *z1, float *x2, float *y2, float *z2);

// ---- Vertices: any number between begin and end; polygons may be concave ----

void bgnline();
void endline();
void bgnclosedline();
void endclosedline();
void bgnpolygon();
void endpolygon();
void bgntmesh();
void endtmesh();

void v2s(const short *point);
void v2i(const int *point);
void v2f(const float *point);
void v3f(const float *point);
void v3d(const double *point);
void n3f(const float *normal); // for all following vertices
void t2f(const float *coordinates);

// ---- Vertex arrays (vertex_arrays.h): many triangles in one call ----

// Lighting and placing are done once for each vertex, by all processors. This happens when the pixels are needed, with
// the state at the time of this call, so callers must not change the arrays after it.
// Where colours come from: light, the vertices, the present colour
enum : int { ARRAY_LIT, ARRAY_COLOURS, ARRAY_PLAIN };
void drawarrays(const std::shared_ptr<const Arrays> &arrays, int colouring);

// Returns false if all points lie beyond the same side of the view, so that nothing drawn between them is visible.
// stride: bytes from one point to the next
bool inview(const float *first, size_t count, size_t stride);

// ---- Lines and filled shapes ----

void move(float x, float y, float z);
void draw(float x, float y, float z);
void rdr(float x, float y, float z); // relative to the present position
void move2i(int x, int y);
void draw2i(int x, int y);
void move2s(short x, short y);
void draw2s(short x, short y);

// The corners of a box may be given in any order. Outlines and rectf include both corners; sboxfi leaves out the right
// column and the top row.
void sboxi(int x1, int y1, int x2, int y2);
void sboxs(short x1, short y1, short x2, short y2);
void recti(int x1, int y1, int x2, int y2);
void rects(short x1, short y1, short x2, short y2);
void rect(float x1, float y1, float x2, float y2);
void sboxfi(int x1, int y1, int x2, int y2);
void rectf(float x1, float y1, float x2, float y2);
void rectfs(short x1, short y1, short x2, short y2);

// Circles and arcs lie in the plane z = 0. Angles are in tenths of a degree, counter-clockwise from x; filled arcs are
// sectors.
void circ(float x, float y, float radius);
void circs(short x, short y, short radius);
void arc(float x, float y, float radius, int from, int to);
void arcs(short x, short y, short radius, int from, int to);
void circf(float x, float y, float radius);
void circfs(short x, short y, short radius);
void arcf(float x, float y, float radius, int from, int to);
void arcfs(short x, short y, short radius, int from, int to);

// ---- Colour: one colour and one write mask for each draw mode of a window ----

void color(int index);
int getcolor();
void writemask(int mask);
int getwritemask();
void mapcolor(int index, short red, short green, short blue); // of the draw mode's planes; shown at once
void getmcolor(int index, short *red, short *green, short *blue);

void RGBcolor(short red, short green, short blue); // clamped to 0..255
void gRGBcolor(short *red, short *green, short *blue);
void RGBwritemask(short red, short green, short blue);
void gRGBmask(short *red, short *green, short *blue);
void cpack(uint32_t colour);
void wmpack(uint32_t mask);
void c3s(const short *colour); // 0..255
void c4s(const short *colour);
void c3f(const float *colour); // 0..1
void c4f(const float *colour);

// With a depth cue, lines have colour 2 at zNear and fade to colour 1 at zFar.
void depthcue(int on);
void lRGBrange(int r1, int g1, int b1, int r2, int g2, int b2, int zNear, int zFar);

enum : int { LOGIC_SOURCE = 3, LOGIC_XOR = 6 }; // the new pixel: the colour, or the colour XOR the old pixel
void logicop(int operation);

enum : int {
    BF_ZERO = 0,
    BF_ONE = 1,
    BF_SA = 4,  // source alpha
    BF_MSA = 5, // 1 - source alpha
    BF_C = 11,  // the blend colour
    BF_MC = 12
};
void blendfunction(int source, int destination);
void blendcolor(float red, float green, float blue, float alpha);

enum : int { SML_OFF = 0, SML_ON = 1 };
void linesmooth(int mode); // multiplies alpha by the coverage of each pixel

// ---- Light: on while a lighting model is bound ----

enum : int { DEFMATERIAL = 0, DEFLIGHT = 100, DEFLMODEL = 200 };
enum : int { MATERIAL = 1000, LIGHT0 = 1100, LMODEL = 1200 };
enum : int {
    LMNULL = 0, // ends a list of properties, and counts as one of its numbers
    AMBIENT = 2,
    DIFFUSE = 3,
    SPECULAR = 4,
    SHININESS = 5,
    ALPHA = 7,
    LCOLOR = 101,
    POSITION = 102, // w 0: a direction
    SPOTDIRECTION = 103,
    SPOTLIGHT = 104, // exponent, and spread in degrees; 180: no spot light
    LOCALVIEWER = 201,
    TWOSIDE = 204
};
void lmdef(int kind, int number, int count, const float *properties); // a bound definition changes at once
void lmbind(int target, int number); // 0: unbinds; the present matrix places a light

// ---- Textures and fog. Lists of properties end with 0 ----

enum : int {
    TX_MINFILTER = 256,
    TX_MAGFILTER = 512,
    TX_BILINEAR = 544,
    TX_WRAP = 768,
    TX_REPEAT = 769,
    TX_CLAMP = 770,       // repeats the border pixels
    TX_MIRROR_EVEN = 771, // mirrors the even repeats, counted from 0
    TX_MIRROR_ODD = 772,
    TX_WRAP_S = 784, // like TX_WRAP, for one direction
    TX_WRAP_T = 800,
    // A texture coordinate: the texture covers nothing below 0 and beyond this one. 0: no limit
    TX_END_S = 816,
    TX_END_T = 832
};
enum : int { TV_MODULATE = 257, TV_DECAL = 259 };

// components 4: words 0xAABBGGRR. components 3: bytes blue, green, red, without padding. Pixels may be null.
void texdef2d(int number, int components, int width, int height, const void *pixels, int unused,
              const float *properties);
void texbind(int unused, int number); // 0: off
void texperiod(float s, float t);     // period after which a picture repeats on a closed surface; 0: none
void tevdef(int number, int unused, const float *properties);
void tevbind(int unused, int number);
// Generates a texture coordinate. TEXGEN_SPHERE_MAP selects how; then TEXGEN_ON starts it.
enum : int { TEXGEN_OFF = 0, TEXGEN_ON = 1, TEXGEN_SPHERE_MAP = 4 };
void texgen(int coordinate, int mode, const float *properties);
// Properties of FOG_DEFINE: start, end, red, green, blue
enum : int { FOG_OFF = 0, FOG_ON = 1, FOG_DEFINE = 3 };
void fogvertex(int mode, const float *properties);
void displacepolygon(float offset); // 1: pushes polygons back so that lines on them stay visible; 0: ends it
void sinkpolygon(float steps); // below 1024; if polygons coincide, the one with the fewest is visible; 0: off

// ---- Pixels of the window, corners included ----

void lrectwrite(int x1, int y1, int x2, int y2, const uint32_t *pixels); // in index planes: the low bits
// Returns the number of pixels read; pixels outside the window are unchanged
int lrectread(int x1, int y1, int x2, int y2, uint32_t *pixels);
void rectzoom(float x, float y);       // for lrectwrite
enum : int { READ_DRAWN, READ_FRONT }; // the buffer that is drawn into, or the front buffer
void readsource(int source);           // for lrectread
int readdisplay(int x1, int y1, int x2, int y2, uint32_t *pixels); // visible pixels of the SCREEN

// ---- Text ----

// The glyph of a character; `offset` is the index of its bottom row in the raster.
struct Fontchar {
    short offset, width, height;
    short xOffset, yOffset; // from the text position to the glyph's lower left pixel
    short advance;
};

// Rows start at the highest bit; a glyph wider than 16 pixels has several words in each row.
void defrasterfont(int number, int height, int count, const Fontchar *glyphs, int words, const short *raster);
enum : int { INTERFACE_FONT = 1, LOGO_FONT = 2, SMALL_FONT = 12 }; // built in
void font(int number);
int getfont();
int strwidth(const char *text);
int getheight();
int getdescender();                   // positive
void cmov(float x, float y, float z); // sets the text position, transformed by the matrix
void cmovi(int x, int y, int z);
void cmov2(float x, float y);
void cmov2i(int x, int y);
void cmov2s(short x, short y);
void charstr(const char *text); // advances the text position

// ---- Styles: all windows share the definitions, and each has its own present style; 0 is solid ----

void defpattern(int number, int size, const uint16_t *rows); // 16 x 16, aligned to the window's corner
void setpattern(int number);
void deflinestyle(int number, int bits); // starts with the lowest bit at the beginning of each line
void setlinestyle(int number);
int getlstyle();
void linewidth(int pixels);
int getlwidth();

enum : int { CURSOR_16 = 0, CURSOR_32 = 2 }; // 16 x 16 or 32 x 32 pixels
void curstype(int type);                     // for the next defcursor
void defcursor(int number, const uint16_t *rows);
void curorigin(int number, int x, int y);             // the hot spot, from the lower left
void setcursor(int number, int unused1, int unused2); // 0: the arrow
void curson();
void cursoff();

// ---- Picking: between begin and end, drawing changes no pixels but reports hits ----

// Each hit is a record: the number of names, then the names. The end functions return the number of records, or -1 if
// one did not fit; `size` is in words.
void gselect(short *buffer, int size); // hits: drawings inside the clip volume
int endselect(short *buffer);
// Hits: drawings in the square of pixels round the pointer
void pick(short *buffer, int size, int pixels = 10);
int endpick(short *buffer);
void initnames();
void loadname(short name);
void pushname(short name);
void popname();

// ---- Input ----

// Postpones drawing until its result is needed: this thread calls draw() once, before it waits for input, in finish,
// and before visible pixels are read
void drawlater(void (*draw)());

// Functions that wait throw NoInput (no_input.h) if no more input can come, since there is no display.
bool inputPossible(); // check this before a question to the user; if false, take the harmless answer
bool inputAwaited();  // the program waits for input, or has never read any. Thread-safe, needs no lock
bool isFree(); // no call is running. For signal handlers, which would block on a call that they interrupt

void qdevice(int device); // MOUSEX, MOUSEY: queues an entry whenever the pointer moves
void unqdevice(int device);
void tie(int button, int valuator1, int valuator2); // queues both values after button entries; 0, 0: ends it
int qread(short *value);                            // returns the device; waits for an entry
int qtest();                                        // returns the device of the first entry; 0: none
void qreset();
void qenter(int device, int value); // read before all waiting entries of devices
int qcontrol(int command, int inCount, const short *in, int outCount, short *out); // QC_; < 0: refused
enum : int { QC_GETKEYWARP = 21, QC_SETKEYWARP = 22, QC_GETMOUSEWARP = 31, QC_SETMOUSEWARP = 32 };

// The present state, whatever is in the queue.
int getbutton(int device);
int getvaluator(int device);
void getdev(int count, const short *devices, short *values);
void setvaluator(int device, int value, int min, int max); // moves the pointer and limits its range
void attachcursor(int valuator1, int valuator2);
void setbell(int loudness); // 0: off
void ringbell();

} // namespace gl
