#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct VN_GraphicProps;

// Draws a scene into a GL window of the client:
//
//     VN_GraphicProps *props;
//     QLN_gpropsAlloc(&props);
//     QLN_gpropsSetDisplayMode(props, QLN_DRAW_SHADED);
//     QLN_grStateInit(&scene, props);     // then, for each picture
//     QLN_grClear(props);
//     QLN_sceneDraw(&scene, &camera, props);

// --- Drawing settings

int QLN_gpropsAlloc(VN_GraphicProps **props);   // new settings, owned by the client
int QLN_gpropsDispose(VN_GraphicProps **props); // sets *props to null
int QLN_gpropsReset(VN_GraphicProps *props);    // start values; no callback that stops the drawing
int QLN_gpropsDump(VN_GraphicProps *props);     // prints them to standard output
enum : int { QLN_DRAW_WIRE, QLN_DRAW_SHADED, QLN_DRAW_TEXTURED, QLN_DRAW_MATTE };
int QLN_gpropsSetDisplayMode(VN_GraphicProps *props, int mode); // one of QLN_DRAW_
int QLN_gpropsSetAntialias(VN_GraphicProps *props, int on);
int QLN_gpropsSetAntialiasLevel(VN_GraphicProps *props, int level);
int QLN_gpropsSetShowIcon(VN_GraphicProps *props, int on);
int QLN_gpropsSetShowGmatte(VN_GraphicProps *props, int on);
int QLN_gpropsSetTextureModel(VN_GraphicProps *props, int selected); // = 1: textures only on selected models

// These two settings are shared by all records
int QLN_gpropsSetTextureBlending(VN_GraphicProps *props, int type);
int QLN_gpropsSetSurfacePrecision(VN_GraphicProps *props, int precision);

int QLN_gpropsGetAntialias(VN_GraphicProps *props, int *on);
int QLN_gpropsGetAntialiasLevel(VN_GraphicProps *props, int *level);
int QLN_gpropsGetShowIcon(VN_GraphicProps *props, int *on);
int QLN_gpropsGetShowGmatte(VN_GraphicProps *props, int *on);
int QLN_gpropsGetTextureModel(VN_GraphicProps *props, int *selected);
int QLN_gpropsGetTextureBlending(VN_GraphicProps *props, int *type);
int QLN_gpropsGetSurfacePrecision(VN_GraphicProps *props, int *precision);

// --- Drawing

int QLN_grStateInit(const QLN_Scene *scene, VN_GraphicProps *props);
// Updates only what the scene marks as changed
int QLN_glStateInitLowLevel(const QLN_Scene *scene, VN_GraphicProps *props);
int QLN_initGraphic(const QLN_Scene *scene, VN_GraphicProps *props); // only lights, materials and textures
int QLN_grStateReset(const QLN_Scene *scene, VN_GraphicProps *props);
int QLN_grClear(VN_GraphicProps *props);
int QLN_grGetDrawingMethod(int *method); // 0 IRIS GL, 1 OpenGL
// Makes the surfaces of all shown models. Call this before drawing them
int QLN_preprocessALL(const QLN_Scene *scene, VN_GraphicProps *props);

// Draws through a camera. Null: through the current projection
int QLN_sceneDraw(const QLN_Scene *scene, const QLN_Elem *camera, VN_GraphicProps *props);

// Draws without a camera. project 1: first sets the projection of the scene's current camera
int QLN_sceneDrawDirect(const QLN_Scene *scene, int project, VN_GraphicProps *props);
int QLN_modelTouch(const QLN_Elem *el); // has the model's triangles made anew

// Draws one model. With `option` 1 also the models below it
int QLN_elementDraw(const QLN_Scene *scene, const QLN_Elem *elem, int option, VN_GraphicProps *props);

// --- Functions for what a client draws itself

int QLN_grStringDraw(const char *text, const float *colour, int x, int y); // the window is 1000 wide and high
int QLN_grViewport(int x, int y, int width, int height);
int QLN_glLighting(int on);
int QLN_glColor4fv(const float *colour);
int QLN_glLineStipple(int factor, int pattern, int on); // `factor` counts as 1
int QLN_zbuffer(int on);
int QLN_glMmodeMviewing();
int QLN_performanceDraw(const char *label); // writes the drawing speed over the scene
