#pragma once

struct QLN_Elem;
struct QLN_Scene;

// Paths of cameras, lights and their interests: what the functions of camera.h and light.h share

struct qln_ObjectPath {
    int (*verify)(const QLN_Scene *, const QLN_Elem *); // checks the element that follows the path
    const char *argument;                               // the name of that element in messages, with a colon
    int translation, constraint, path;                  // types of relations
    int curve;                                          // type of the f-curve of its progress
};

// `function` is the caller's name
int qln_objectPathCreate(const char *function, const qln_ObjectPath &kind, const QLN_Scene *scene,
                         const QLN_Elem *path, const QLN_Elem *follower);
int qln_objectPathGetTiming(const char *function, const qln_ObjectPath &kind, const QLN_Scene *scene,
                            const QLN_Elem *path, const QLN_Elem *passive, float *start, float *end);
int qln_objectPathSetTiming(const char *function, const qln_ObjectPath &kind, const QLN_Scene *scene,
                            const QLN_Elem *path, const QLN_Elem *passive, float start, float end);
