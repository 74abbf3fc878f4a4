#pragma once

struct QLN_Elem;
struct QLN_Scene;

// The order in which the elements of a scene are updated: one entry for each relation that drives an element, with the
// active elements that the relation reads. The scene API has a list of its own for each scene, apart from the core's:
//
//     int nb;
//     QLN_updatelistGet(&scene);
//     QLN_updatelistGetNbElements(&scene, &nb);
//     std::vector<QLN_Elem> elements(nb);
//     QLN_updatelistGetElements(&scene, nb, elements.data());
//     QLN_updatelistEvalScene(&scene, 0.5f);

// Makes the list anew; VN_ERR_CYCLE: relations form a cycle, and the former list stays
int QLN_updatelistGet(const QLN_Scene *scene);
int QLN_updatelistClear(const QLN_Scene *scene);

// nb: how many entries the caller has room for. QLN_ERR_COUNT: there are more or fewer, and as many as fit are filled
// in
int QLN_updatelistGetNbElements(const QLN_Scene *scene, int *nb);
int QLN_updatelistGetElements(const QLN_Scene *scene, int nb, QLN_Elem *els);
int QLN_updatelistGetRelations(const QLN_Scene *scene, int nb, int *rels);
int QLN_updatelistGetNbActiveElements(const QLN_Scene *scene, int nb, int *nbActive);

// The active elements, entry after entry; entry i has nbActive[i] places
int QLN_updatelistGetActiveElements(const QLN_Scene *scene, int nb, const int *nbActive, QLN_Elem *els);

// Evaluates the scene by the list. If elements or relations have changed, the list is made anew before. Hidden models
// that nothing depends on stay as they are
int QLN_updatelistEvalScene(const QLN_Scene *scene, float seconds);
// Evaluates one element, hidden or not, with all that it depends on
int QLN_updatelistEvalElement(const QLN_Scene *scene, const QLN_Elem *el, float seconds);
