#pragma once

struct QLN_Elem;
struct QLN_Scene;

// Cameras, lights and their interests that follow curves: what the calls of camera.h and light.h have in common

struct qln_ObjectPath {
    int (*verify)(const QLN_Scene *, const QLN_Elem *); // of the follower
    const char *argument;                               // its name in messages, with a colon
    int translation, constraint, path;                  // relations
    int curve;                                          // type of the curve that says how far it is
};

// `function` is the caller's name
int qln_objectPathCreate(const char *function, const qln_ObjectPath &kind, const QLN_Scene *scene,
                         const QLN_Elem *path, const QLN_Elem *follower);
int qln_objectPathGetTiming(const char *function, const qln_ObjectPath &kind, const QLN_Scene *scene,
                            const QLN_Elem *path, const QLN_Elem *passive, float *start, float *end);
int qln_objectPathSetTiming(const char *function, const qln_ObjectPath &kind, const QLN_Scene *scene,
                            const QLN_Elem *path, const QLN_Elem *passive, float start, float end);
