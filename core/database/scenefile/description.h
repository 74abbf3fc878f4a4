#pragma once

#include <stdio.h>

#include <string>
#include <vector>

struct VN_DbInfo;
struct VN_ElemDict;
struct VN_RelDict;
struct __VN_Elem;

// A scene's description is the text file "name.dsc" in SCENES. It lists the elements of the scene by the names of
// their files, their relations, and what no element file holds: where the schematic shows an element, its wire
// colour and display, the placement of a root model, the range of frames.
//
//     SDSC3.7
//     ELEMENTS
//         CHAPTER MODELS NBELEM 2
//            car-body.1-0 ROOT ;
//            car-wheel.3-0 ;
//         EndOfCHAPTER
//     EndOfELEMENTS
//     RELATIONS
//         CHAPTER MODELS CHAPTER MODELS
//            1 0 110 ;
//         EndOfCHAPTER
//     EndOfRELATIONS
//     ENVIRONMENT
//         CHAPTER MODELS
//            0 SCHEM 4 0 0 SRT 1 1 1 0 0 0 0 0 0 ;
//            1 SCHEM 4 -2 0 USR ;
//         EndOfCHAPTER
//         PLAYCTRL ... EndOfPLAYCTRL
//     EndOfENVIRONMENT
//
// Behind ELEMENTS an element is known by its chapter and the number of its line there, from 0. A relation's line
// gives source, destination and id, then what differs from the usual: NOTACT, the number of the rule from 2, its
// data (reldata.h), and for relations that belong together those that follow the first, from SUBREL to
// EndOfSUBREL.

// Finds the elements that one description lists by their numbers there.
class ElementNumbers
{
  public:
    void add(int chapter, int number, int index);
    int find(int chapter, int number) const; // the element's index, -1 none

  private:
    std::vector<std::vector<int>> indexes;
};

void tellCutDescription(const char *path);
std::vector<std::string> includedScenes(const char *path); // by name with version; none when it can't be read

// A description may list other scenes. The first element of a sub-scene reads its description; others of the same
// name copy what that one brought: the elements at once, the relations when the including scene is complete.
// False: one of them was cut. Those that are gone stay out.
bool expandSubScenes(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, int scene, int depth);
void relateCopiedSubScenes(VN_ElemDict *dict, VN_RelDict *rd, int scene);

// To see whether anything has changed: elements, relations and looks as they stand in the description, without what follows
// the views and the frame. Where an element was saved alone, the description on the disk still names its former version
void vn_describeTies(FILE *file, VN_ElemDict *dict);
