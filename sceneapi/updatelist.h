#pragma once

struct QLN_Elem;
struct QLN_Scene;

// The order in which the elements of a scene are brought up to date: one entry for each relation that drives an
// element, with the active elements that it reads. A scene has a list of its own here, apart from the core's:
//
//     int nb;
//     QLN_updatelistGet(&scene);
//     QLN_updatelistGetNbElements(&scene, &nb);
//     std::vector<QLN_Elem> elements(nb);
//     QLN_updatelistGetElements(&scene, nb, elements.data());
//     QLN_updatelistEvalScene(&scene, 0.5f);

int QLN_updatelistGet(const QLN_Scene *scene); // makes it anew; 63 a cycle, and the former one stays
int QLN_updatelistClear(const QLN_Scene *scene);

// nb: how many the caller expects. 75 there are more or fewer; what fits is filled in
int QLN_updatelistGetNbElements(const QLN_Scene *scene, int *nb);
int QLN_updatelistGetElements(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_updatelistGetRelations(const QLN_Scene *scene, int nb, int *rels);
int QLN_updatelistGetNbActiveElements(const QLN_Scene *scene, int nb, int *nbActive);

// Entry after entry, each with as many places as nbActive gives it
int QLN_updatelistGetActiveElements(const QLN_Scene *scene, int nb, const int *nbActive, QLN_Elem *els);

// Runs through the list, which is first made anew when the scene's elements or relations have changed
int QLN_updatelistEvalScene(const QLN_Scene *scene, float seconds);
int QLN_updatelistEvalElement(const QLN_Scene *scene, const QLN_Elem *el,
                              float seconds); // with what it needs
